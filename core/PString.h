#pragma once

// The texts of the client: PString of 8-bit characters and wpstring of UTF-16 units.
//
// A string is one pointer to a shared PSRefBuffer. Copies share the buffer; whoever changes a string first makes the
// buffer its own (MakeUnique), so copies may be handed from thread to thread. What must stay true:
//
//  - The pointer is never null. All empty strings of one width share one buffer that is neither counted nor freed, and
//    that exists before any code runs: strings may be globals in any file.
//  - `length` counts the ending zero, and text[length - 1] is that zero.
//  - A buffer is written only while it has one owner, and its cached hash is forgotten then.

#include <atomic>
#include <compare>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "core/StringHash.h"
#include "platform/Format.h"
#include "platform/SharedCount.h"

template <class Unit>
struct PSRefBuffer {
    static constexpr uint32_t NoHash = 0xFFFFFFFF;

    platform::SharedCount references;
    uint32_t length;
    uint32_t capacity;
    std::atomic<uint32_t> hash;  // 28 bits, or NoHash while nobody asked
    Unit text[1];                // as many as `capacity` says

    static PSRefBuffer empty;
    // Room for `count` units by the rule 3, 5, 9, 17, ...: repeated appends grow geometrically. Holds "" at first.
    static PSRefBuffer* Allocate(uint32_t count);

    void AddReference() {
        if (this != &empty) references.Add();
    }
    void Release() {
        if (this != &empty && references.Release() == 0) Free();
    }

private:
    void Free();
};

template <class Unit>
class BasicPString {
public:
    using View = std::basic_string_view<Unit>;
    using OtherUnit = std::conditional_t<sizeof(Unit) == 1, char16_t, char>;
    static constexpr bool IsWide = sizeof(Unit) == 2;

    constexpr BasicPString() : buffer(&Buffer::empty) {}
    BasicPString(const Unit* text) : BasicPString(text ? View(text) : View()) {}
    BasicPString(View text);
    BasicPString(const BasicPString& other) : buffer(other.buffer) { buffer->AddReference(); }
    BasicPString(BasicPString&& other) noexcept : buffer(other.buffer) { other.buffer = &Buffer::empty; }
    ~BasicPString() { buffer->Release(); }

    BasicPString& operator=(const BasicPString& other) { return Assign(other), *this; }
    BasicPString& operator=(BasicPString&& other) noexcept {
        std::swap(buffer, other.buffer);
        return *this;
    }
    BasicPString& operator=(const Unit* text) { return AssignText(text), *this; }

    const Unit* Text() const { return buffer->text; }
    View AsView() const { return View(buffer->text, Length()); }
    uint32_t Length() const { return buffer->length - 1; }
    uint32_t Capacity() const { return buffer->capacity; }
    bool IsEmpty() const { return buffer->length == 1; }
    bool SharesBufferWith(const BasicPString& other) const { return buffer == other.buffer; }

    void Assign(const BasicPString& other);
    void AssignText(const Unit* text) { *this = BasicPString(text); }
    void Clear() { *this = BasicPString(); }

    // Makes the buffer this string's own and answers its text for writing; the length stays.
    Unit* MakeUnique();
    // A fresh text of `length` units for the caller to fill; the old one is gone.
    Unit* Allocate(uint32_t length);

    // printf-style, in the dialect of platform/Format.h. All answer the length of the formatted text.
    uint32_t VFormat(const Unit* format, platform::FormatArguments arguments);
    template <class... Arguments>
    uint32_t Format(const Unit* format, const Arguments&... arguments) {
        const std::initializer_list<platform::FormatArgument> list{platform::FormatArgument(arguments)...};
        return VFormat(format, {list.begin(), list.size()});
    }
    template <class... Arguments>
    uint32_t AppendFormat(const Unit* format, const Arguments&... arguments) {
        BasicPString text;
        const uint32_t length = text.Format(format, arguments...);
        AppendString(text);
        return length;
    }

    // The text may be a piece of this string itself.
    void Append(View text) {
        Buffer* const own = buffer;
        const size_t oldLength = own->length - 1;
        const size_t newLength = oldLength + text.size();
        if (newLength >= own->capacity || own->references.Owners() != 1) {
            return AppendToFresh(text);
        }
        own->hash.store(Buffer::NoHash, std::memory_order_relaxed);
        own->length = static_cast<uint32_t>(newLength) + 1;
        CopyPiece(own->text + oldLength, text.data(), text.size() * sizeof(Unit));
        own->text[newLength] = 0;
    }
    void Append(const Unit* text, uint32_t length) { Append(View(text, length)); }
    void AppendString(const BasicPString& other);
    void AppendInt(int32_t number);
    void AppendUInt(uint32_t number);
    static BasicPString Concat(const BasicPString& a, const BasicPString& b);

    bool Equals(const BasicPString& other) const { return buffer == other.buffer || AsView() == other.AsView(); }
    bool NotEquals(const BasicPString& other) const { return !Equals(other); }
    // -1, 0 or 1 by unsigned units, or below, at or above 0 without regard to case.
    int CompareCase(const BasicPString& other, bool caseSensitive) const;
    bool EqualsCase(const BasicPString& other, bool caseSensitive) const {
        return CompareCase(other, caseSensitive) == 0;
    }
    friend bool operator==(const BasicPString& a, const BasicPString& b) { return a.Equals(b); }
    friend bool operator==(const BasicPString& a, const Unit* b) { return a.AsView() == View(b); }
    friend std::strong_ordering operator<=>(const BasicPString& a, const BasicPString& b) {
        return a.CompareCase(b, true) <=> 0;
    }

    // The 28-bit hash by which string-keyed tables choose a bucket; computed once for each buffer.
    uint32_t Hash() const {
        const uint32_t known = buffer->hash.load(std::memory_order_relaxed);
        return known != Buffer::NoHash ? known : ComputeHash();
    }

    // Drops the characters of `set` from the front, the back or both.
    void Trim(BasicPString set, bool front = true, bool back = true);
    // Answers the number of replacements. An empty `from` matches nothing.
    uint32_t Replace(const BasicPString& from, const BasicPString& to);
    void ToLower();
    // The units from `start` to `end`, both included; `end` may lie behind the text.
    BasicPString Mid(uint32_t start, uint32_t end) const;

    // The index of the first occurrence, -1 when there is none.
    int32_t Find(const BasicPString& wanted) const;
    BasicPString Substring(uint32_t start, uint32_t end) const requires IsWide { return Mid(start, end); }

    // Text that cannot be converted to 16 bits gives a message that says so; a character that the code page lacks makes
    // every character above 127 a "<%04x>".
    BasicPString<char16_t> ToWide(unsigned codePage = 0) const requires(!IsWide);
    BasicPString<char> ToNarrow(unsigned codePage = 0) const requires IsWide;

private:
    using Buffer = PSRefBuffer<Unit>;

    // Most pieces that texts are made of are short: two overlapping words are quicker than a call.
    static void CopyPiece(void* to, const void* from, size_t bytes) {
        if constexpr (IsWide) {
            std::memcpy(to, from, bytes);
        } else if (bytes >= 8 && bytes <= 16) {
            CopyEnds<uint64_t>(to, from, bytes);
        } else if (bytes >= 4 && bytes < 8) {
            CopyEnds<uint32_t>(to, from, bytes);
        } else {
            std::memcpy(to, from, bytes);
        }
    }
    template <class Word>
    static void CopyEnds(void* to, const void* from, size_t bytes) {
        const size_t lastAt = bytes - sizeof(Word);
        Word first, last;
        std::memcpy(&first, from, sizeof(Word));
        std::memcpy(&last, static_cast<const char*>(from) + lastAt, sizeof(Word));
        std::memcpy(to, &first, sizeof(Word));
        std::memcpy(static_cast<char*>(to) + lastAt, &last, sizeof(Word));
    }

    uint32_t ComputeHash() const;
    void AppendToFresh(View text);

    Buffer* buffer;
};

using PString = BasicPString<char>;
using wpstring = BasicPString<char16_t>;

inline uint32_t StringHashOfPString(const PString& text) {
    return StringHash(text.Text());
}
inline uint32_t StringHashOfWpstring(const wpstring& text) {
    return StringHashW(text.Text());
}

extern template struct PSRefBuffer<char>;
extern template struct PSRefBuffer<char16_t>;
extern template class BasicPString<char>;
extern template class BasicPString<char16_t>;
