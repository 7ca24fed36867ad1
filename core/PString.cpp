/*
 * Carries out the string operations that need a new buffer, a conversion or a search. Most changes
 * build the new text in a buffer of its own and then put it in place of the old one. Where the
 * source may lie in the string itself, the old buffer is held until the copy is done. Code page
 * conversions ask for the length first and then fill a buffer of that size.
 */
#include "core/PString.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <new>
#include <vector>

#include "platform/CodePage.h"
#include "platform/Error.h"
#include "platform/Text.h"
#include "platform/TextHash.h"

// It has no owner, since a sole owner may write.
template <class Unit>
constinit PSRefBuffer<Unit> PSRefBuffer<Unit>::empty{platform::SharedCount(0), 1, 1, {0}, {}};

// The room doubles from 2, and one more unit is for the ending zero: 4 units get a capacity of 5,
// and 5 units get 9. `length` already counts the full text, so the caller must fill it and set its
// last zero.
template <class Unit>
PSRefBuffer<Unit>* PSRefBuffer<Unit>::Allocate(uint32_t count) {
    uint64_t room = 2;
    while (count > room)
        room *= 2;
    room++;
    // With a short text the struct's padding may reach further than the units, and the whole
    // struct must fit.
    const size_t bytes = std::max(sizeof(PSRefBuffer), offsetof(PSRefBuffer, text) + room * sizeof(Unit));
    void* memory = ::operator new(bytes);
    auto* buffer = static_cast<PSRefBuffer*>(memory);
    // The memory comes raw, so the count and the atomic hash are constructed in place. The one
    // reference is the caller's.
    new (&buffer->references) platform::SharedCount(1);
    buffer->length = count + 1;
    buffer->capacity = static_cast<uint32_t>(room);
    new (&buffer->hash) std::atomic<uint32_t>(NoHash);
    buffer->text[0] = 0;
    return buffer;
}

template <class Unit>
void PSRefBuffer<Unit>::Free() {
    ::operator delete(this);
}

template <class Unit>
BasicPString<Unit>::BasicPString(View text) : buffer(&Buffer::empty) {
    if (text.empty()) return;
    std::copy_n(text.data(), text.size(), Allocate(static_cast<uint32_t>(text.size())));
}

template <class Unit>
void BasicPString<Unit>::Assign(const BasicPString& other) {
    if (buffer == other.buffer) return;
    other.buffer->AddReference();
    buffer->Release();
    buffer = other.buffer;
}

// A sole owner keeps its buffer and only forgets the hash. The shared empty buffer counts 0
// owners, so even an empty string gets its own here.
template <class Unit>
Unit* BasicPString<Unit>::MakeUnique() {
    if (buffer->references.Owners() == 1) {
        buffer->hash.store(Buffer::NoHash, std::memory_order_relaxed);
    } else {
        // The move leaves this string empty, while `shared` holds the old buffer until its units
        // are copied.
        const BasicPString shared(std::move(*this));
        std::copy_n(shared.Text(), shared.Length(), Allocate(shared.Length()));
    }
    return buffer->text;
}

template <class Unit>
Unit* BasicPString<Unit>::Allocate(uint32_t length) {
    Buffer* fresh = Buffer::Allocate(length);
    fresh->text[length] = 0;
    buffer->Release();
    buffer = fresh;
    return fresh->text;
}

template <class Unit>
uint32_t BasicPString<Unit>::VFormat(const Unit* format, platform::FormatArguments arguments) {
    // Arguments may point into this very text, so the old buffer lives until the new one is written.
    Unit shortText[256];
    const size_t length = platform::FormatTo(shortText, std::size(shortText), format, arguments);
    // The zero needs a unit too: 255 units fit, while 256 are formatted again into a buffer of the
    // measured length.
    if (length < std::size(shortText)) {
        *this = BasicPString(View(shortText, length));
    } else {
        BasicPString text;
        platform::FormatTo(text.Allocate(static_cast<uint32_t>(length)), length + 1, format, arguments);
        *this = std::move(text);
    }
    return static_cast<uint32_t>(length);
}

template <class Unit>
void BasicPString<Unit>::AppendToFresh(View text) {
    // Nothing to add, so a shared buffer may stay shared.
    if (text.empty()) return;
    const BasicPString old(std::move(*this));  // `text` may lie in it
    Unit* const joined = Allocate(old.Length() + static_cast<uint32_t>(text.size()));
    std::memcpy(joined, old.Text(), old.Length() * sizeof(Unit));
    std::memcpy(joined + old.Length(), text.data(), text.size() * sizeof(Unit));
}

template <class Unit>
void BasicPString<Unit>::AppendString(const BasicPString& other) {
    if (IsEmpty()) {
        Assign(other);
    } else {
        Append(other.AsView());
    }
}

template <class Unit>
void BasicPString<Unit>::AppendInt(int32_t number) {
    if (number < 0) {
        const Unit minus = '-';
        Append(View(&minus, 1));
    }
    // Negating as unsigned also serves the smallest number: -2147483648 becomes 2147483648, which
    // int32_t cannot hold.
    AppendUInt(number < 0 ? 0u - static_cast<uint32_t>(number) : static_cast<uint32_t>(number));
}

template <class Unit>
void BasicPString<Unit>::AppendUInt(uint32_t number) {
    // The largest number, 4294967295, has ten digits. They are written from the back, and the loop
    // runs once even for 0.
    Unit digits[10];
    Unit* first = std::end(digits);
    do {
        *--first = static_cast<Unit>('0' + number % 10);
        number /= 10;
    } while (number);
    Append(View(first, static_cast<size_t>(std::end(digits) - first)));
}

// `both` first shares the buffer of `a`, so appending makes a fresh one and `a` stays unchanged.
// If one text is empty, the result shares the buffer of the other.
template <class Unit>
BasicPString<Unit> BasicPString<Unit>::Concat(const BasicPString& a, const BasicPString& b) {
    BasicPString both(a);
    both.AppendString(b);
    return both;
}

template <class Unit>
int BasicPString<Unit>::CompareCase(const BasicPString& other, bool caseSensitive) const {
    // Only pointers are passed here, while the comparison below goes by the stored lengths.
    if (!caseSensitive) return platform::CompareNoCase(Text(), other.Text());
    const int order = AsView().compare(other.AsView());
    return (order > 0) - (order < 0);
}

// Threads sharing the buffer may get here together. They compute the same number from the same
// text, so relaxed order is enough.
template <class Unit>
uint32_t BasicPString<Unit>::ComputeHash() const {
    const uint32_t hash = platform::TextHash(AsView());
    buffer->hash.store(hash, std::memory_order_relaxed);
    return hash;
}

template <class Unit>
void BasicPString<Unit>::Trim(BasicPString set, bool front, bool back) {
    View kept = AsView();
    // When every unit is in the set, the search gives npos and the minimum removes all. Below,
    // npos + 1 wraps to 0, which likewise leaves nothing.
    if (front) kept.remove_prefix(std::min(kept.find_first_not_of(set.AsView()), kept.size()));
    if (back) kept.remove_suffix(kept.size() - (kept.find_last_not_of(set.AsView()) + 1));
    // An unchanged text keeps its buffer and its cached hash.
    if (kept.size() != Length()) *this = BasicPString(kept);
}

// Matches are collected first, without overlap, so the result is allocated once. Replacing "X" by
// "YY" in "aXbX" gives 4 + 2 * 2 - 2 * 1 = 6 units. This string changes last, so `from` and `to`
// may be the string itself.
template <class Unit>
uint32_t BasicPString<Unit>::Replace(const BasicPString& from, const BasicPString& to) {
    if (from.IsEmpty()) return 0;
    std::vector<size_t> matches;
    const View text = AsView();
    for (size_t at = text.find(from.AsView()); at != View::npos; at = text.find(from.AsView(), at + from.Length())) {
        matches.push_back(at);
    }
    if (matches.empty()) return 0;

    BasicPString result;
    Unit* out = result.Allocate(
        static_cast<uint32_t>(text.size() + matches.size() * to.Length() - matches.size() * from.Length()));
    size_t done = 0;
    for (const size_t match : matches) {
        out = std::copy(text.begin() + done, text.begin() + match, out);
        out = std::copy_n(to.Text(), to.Length(), out);
        done = match + from.Length();
    }
    std::copy(text.begin() + done, text.end(), out);
    *this = std::move(result);
    return static_cast<uint32_t>(matches.size());
}

template <class Unit>
void BasicPString<Unit>::ToLower() {
    if (IsEmpty()) return;
    Unit* const end = MakeUnique() + Length();
    for (Unit* c = end - Length(); c != end; c++) {
        if constexpr (!IsWide) {
            // The second byte of a two-byte character may look like a letter.
            if (*c < 0 && c + 1 != end && platform::IsLeadByte(0, static_cast<unsigned char>(*c))) {
                // With the loop's own step this passes both bytes. A lead byte at the very end is
                // left out, or `c` would jump past `end`.
                c++;
                continue;
            }
        }
        *c = platform::ToLower(*c);
    }
}

// Both ends count: Mid(1, 2) of "abcd" is "bc". An `end` behind the text is cut by substr.
template <class Unit>
BasicPString<Unit> BasicPString<Unit>::Mid(uint32_t start, uint32_t end) const {
    if (start >= Length() || end < start) return {};
    return BasicPString(AsView().substr(start, size_t{end} - start + 1));
}

// An empty `wanted` is found at 0.
template <class Unit>
int32_t BasicPString<Unit>::Find(const BasicPString& wanted) const {
    const size_t at = AsView().find(wanted.AsView());
    return at == View::npos ? -1 : static_cast<int32_t>(at);
}

template <class Unit>
BasicPString<char16_t> BasicPString<Unit>::ToWide(unsigned codePage) const requires(!IsWide) {
    wpstring wide;
    if (IsEmpty()) return wide;
    const char16_t* message =
        u"Could not determine number of bytes needed to convert from codepage %hu! GetLastError %d (0x%08x)\n";
    if (const size_t length = platform::ToWide(codePage, AsView(), {})) {
        if (platform::ToWide(codePage, AsView(), {wide.Allocate(static_cast<uint32_t>(length)), length})) return wide;
        message = u"Failed conversion from codepage %hu! GetLastError %d (0x%08x)\n";
    }
    // Taken before formatting, which might change the last error.
    const platform::Error error = platform::LastError();
    wide.Format(message, codePage, error, error);
    return wide;
}

// Every character that all code pages have, and the numbers of the others.
static PString SpellOut(const wpstring& text) {
    PString narrow;
    for (const char16_t unit : text.AsView()) {
        if (unit < 128) {
            const char c = static_cast<char>(unit);
            narrow.Append(&c, 1);
        } else {
            narrow.AppendFormat("<%04x>", unit);
        }
    }
    return narrow;
}

template <class Unit>
BasicPString<char> BasicPString<Unit>::ToNarrow(unsigned codePage) const requires IsWide {
    PString narrow;
    if (IsEmpty()) return narrow;
    bool usedDefault = false;
    const size_t length = platform::ToNarrow(codePage, AsView(), {}, &usedDefault);
    // Without a length, or with a character that the code page lacks, the text is spelled out:
    // U+00E9 becomes "<00e9>".
    if (!length || usedDefault) return SpellOut(*this);
    if (!platform::ToNarrow(codePage, AsView(), {narrow.Allocate(static_cast<uint32_t>(length)), length})) {
        const platform::Error error = platform::LastError();
        narrow.Format("Failed conversion to codepage %hu! GetLastError %d (0x%08x)\n", codePage, error, error);
    }
    return narrow;
}

template struct PSRefBuffer<char>;
template struct PSRefBuffer<char16_t>;
template class BasicPString<char>;
template class BasicPString<char16_t>;
