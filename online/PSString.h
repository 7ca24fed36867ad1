#pragma once

// The text of the online libraries: a handle to shared, counted characters. Copying a handle adds an owner and no more;
// a text is copied when one of several owners changes it.
//
// A handle always has a text. Empty ones share a single buffer, which is never freed. Without memory an assigned text
// is empty and an appended one is left out.

#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <utility>

#include "online/PSRefBuffer.h"
#include "platform/Format.h"

namespace online {

template <class Char>
class BasicPSString {
public:
    using View = std::basic_string_view<Char>;
    using Buffer = PSRefBuffer<Char>;

    BasicPSString();
    BasicPSString(const Char* text) : BasicPSString() { Assign(text); }
    explicit BasicPSString(View text) : BasicPSString() { Assign(text); }
    BasicPSString(const BasicPSString& other);
    BasicPSString(BasicPSString&& other) noexcept : BasicPSString() { std::swap(characters, other.characters); }
    BasicPSString& operator=(const BasicPSString& other);
    BasicPSString& operator=(BasicPSString&& other) noexcept;
    ~BasicPSString();

    const Char* CString() const { return characters; }
    size_t Length() const { return static_cast<size_t>(GetBuffer().length) - 1; }
    bool IsEmpty() const { return Length() == 0; }
    View GetView() const { return {characters, Length()}; }
    operator View() const { return GetView(); }
    operator platform::FormatArgument() const { return characters; }
    const Buffer& GetBuffer() const { return *Buffer::Of(characters); }

    // The place for a new text of so many characters, which the caller is to write; null when there is no memory.
    Char* Reserve(size_t count);
    void Assign(const Char* text) { Assign(text ? View(text) : View()); }
    void Assign(View text);
    void Append(View text);
    void Append(const Char* text, size_t count) {
        if (text) Append(View(text, count));
    }

    template <class... Arguments>
    static BasicPSString Format(const Char* format, const Arguments&... arguments) {
        BasicPSString text;
        text.AppendFormat(format, arguments...);
        return text;
    }
    template <class... Arguments>
    void AppendFormat(const Char* format, const Arguments&... arguments) {
        const std::initializer_list<platform::FormatArgument> list{platform::FormatArgument(arguments)...};
        AppendFormatted(format, {list.begin(), list.size()});
    }
    void AppendFormatted(const Char* format, platform::FormatArguments arguments);
    void AppendNumber(uint32_t value);

    // The characters from `first` to `last`, both included.
    BasicPSString Substring(size_t first, size_t last) const;
    // Takes away the characters of the set at the ends that are asked for.
    void Trim(bool left, bool right, View set);
    // Replaces every occurrence, from left to right, and answers how many there were.
    uint32_t ReplaceAll(View pattern, View replacement);

    bool Equals(const BasicPSString& other) const;
    friend bool operator==(const BasicPSString& a, const BasicPSString& b) { return a.Equals(b); }
    friend bool operator==(const BasicPSString& a, const Char* b) { return a.GetView() == b; }
    friend BasicPSString operator+(BasicPSString a, View b) {
        a.Append(b);
        return a;
    }

private:
    explicit BasicPSString(Buffer* owned) : characters(owned->Characters()) {}
    // Whether `count` characters fit into a buffer that nobody else sees.
    bool CanHold(size_t count) const { return GetBuffer().owners.Owners() == 1 && count < GetBuffer().capacity; }
    // Ends the text, whose characters were written in place.
    void SetLength(size_t count);

    Char* characters;
};

using PSString = BasicPSString<char>;
using PSWideString = BasicPSString<char16_t>;

// The hash by which tables find texts: never -1. It is kept with the text.
int32_t HashOf(std::string_view text);
int32_t HashOf(const PSString& text);

// Code page 0 is the process's own. What the code page lacks becomes "?"; in an unknown page all characters behind
// ASCII become their number, "<4e2d>".
PSString FromWide(std::u16string_view text, unsigned codePage = 0);
PSWideString ToWide(std::string_view text, unsigned codePage = 0);

}  // namespace online
