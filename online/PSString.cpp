#include "online/PSString.h"

#include <algorithm>
#include <cstring>
#include <type_traits>
#include <utility>

#include "platform/CodePage.h"
#include "platform/TextHash.h"

namespace online {

namespace {

template <class Char>
struct EmptyText {
    PSRefBuffer<Char> buffer;
    Char end = 0;
};

// Texts are used until the process ends, after all destructors: so this one has none.
template <class Char>
union Undying {
    constexpr Undying() : text() {}
    ~Undying() {}
    EmptyText<Char> text;
};

template <class Char>
constinit Undying<Char> empty;

}  // namespace

template <class Char>
BasicPSString<Char>::BasicPSString() : characters(empty<Char>.text.buffer.Characters()) {}

template <class Char>
BasicPSString<Char>::BasicPSString(const BasicPSString& other) : characters(other.characters) {
    Buffer::Of(characters)->AddOwner();
}

template <class Char>
BasicPSString<Char>& BasicPSString<Char>::operator=(const BasicPSString& other) {
    return *this = BasicPSString(other);
}

template <class Char>
BasicPSString<Char>& BasicPSString<Char>::operator=(BasicPSString&& other) noexcept {
    std::swap(characters, other.characters);
    return *this;
}

template <class Char>
BasicPSString<Char>::~BasicPSString() {
    Buffer::Of(characters)->Release();
}

template <class Char>
Char* BasicPSString<Char>::Reserve(size_t count) {
    Buffer* buffer = Buffer::Make(count);
    *this = buffer ? BasicPSString(buffer) : BasicPSString();
    return buffer ? characters : nullptr;
}

template <class Char>
void BasicPSString<Char>::SetLength(size_t count) {
    Buffer* buffer = Buffer::Of(characters);
    characters[count] = 0;
    buffer->length = static_cast<int32_t>(count) + 1;
    buffer->hash = Buffer::UnknownHash;
}

template <class Char>
void BasicPSString<Char>::Assign(View text) {
    if (text.empty()) {
        *this = BasicPSString();
    } else if (CanHold(text.size())) {
        std::char_traits<Char>::move(characters, text.data(), text.size());
        SetLength(text.size());
    } else {
        // The text may be a part of the old one.
        BasicPSString old;
        std::swap(characters, old.characters);
        if (Char* place = Reserve(text.size())) std::copy(text.begin(), text.end(), place);
    }
}

template <class Char>
void BasicPSString<Char>::Append(View text) {
    if (text.empty()) return;
    const size_t length = Length();
    if (!CanHold(length + text.size())) {
        BasicPSString longer;
        Char* place = longer.Reserve(length + text.size());
        if (!place) return;
        std::copy_n(characters, length, place);
        std::copy(text.begin(), text.end(), place + length);
        std::swap(characters, longer.characters);
        return;
    }
    std::copy(text.begin(), text.end(), characters + length);
    SetLength(length + text.size());
}

template <class Char>
void BasicPSString<Char>::AppendFormatted(const Char* format, platform::FormatArguments arguments) {
    const size_t length = platform::FormatTo(static_cast<Char*>(nullptr), 0, format, arguments);
    BasicPSString text;
    Char* place = text.Reserve(length);
    if (!place) return;
    platform::FormatTo(place, length + 1, format, arguments);
    if (IsEmpty()) {
        std::swap(characters, text.characters);
    } else {
        Append(text.GetView());
    }
}

template <class Char>
void BasicPSString<Char>::AppendNumber(uint32_t value) {
    Char digits[10];
    Char* first = std::end(digits);
    do {
        *--first = static_cast<Char>('0' + value % 10);
        value /= 10;
    } while (value != 0);
    Append(View(first, std::end(digits) - first));
}

template <class Char>
BasicPSString<Char> BasicPSString<Char>::Substring(size_t first, size_t last) const {
    if (first >= Length() || last < first) return {};
    return BasicPSString(GetView().substr(first, last - first + 1));
}

template <class Char>
void BasicPSString<Char>::Trim(bool left, bool right, View set) {
    View text = GetView();
    if (left) text.remove_prefix(std::min(text.find_first_not_of(set), text.size()));
    if (right) text = text.substr(0, text.find_last_not_of(set) + 1);
    if (text.size() < Length()) Assign(text);
}

template <class Char>
uint32_t BasicPSString<Char>::ReplaceAll(View pattern, View replacement) {
    const View text = GetView();
    uint32_t count = 0;
    for (size_t at = text.find(pattern); at != View::npos && !pattern.empty(); count++) {
        at = text.find(pattern, at + pattern.size());
    }
    if (count == 0) return 0;
    BasicPSString replaced;
    Char* place = replaced.Reserve(text.size() - count * pattern.size() + count * replacement.size());
    if (!place) return 0;
    size_t from = 0;
    for (size_t at; (at = text.find(pattern, from)) != View::npos; from = at + pattern.size()) {
        place = std::copy(text.begin() + from, text.begin() + at, place);
        place = std::copy(replacement.begin(), replacement.end(), place);
    }
    std::copy(text.begin() + from, text.end(), place);
    std::swap(characters, replaced.characters);
    return count;
}

template <class Char>
bool BasicPSString<Char>::Equals(const BasicPSString& other) const {
    const Buffer &a = GetBuffer(), &b = other.GetBuffer();
    if (&a == &b) return true;
    if (a.length != b.length) return false;
    const int32_t hashA = a.hash, hashB = b.hash;
    if (hashA != hashB && hashA != Buffer::UnknownHash && hashB != Buffer::UnknownHash) return false;
    return GetView() == other.GetView();
}

template class BasicPSString<char>;
template class BasicPSString<char16_t>;

int32_t HashOf(std::string_view text) {
    return static_cast<int32_t>(platform::TextHash(text));
}

int32_t HashOf(const PSString& text) {
    auto& kept = PSString::Buffer::Of(text.CString())->hash;
    int32_t hash = kept.load(std::memory_order_relaxed);
    if (hash == PSString::Buffer::UnknownHash) {
        hash = HashOf(text.GetView());
        kept.store(hash, std::memory_order_relaxed);
    }
    return hash;
}

PSString FromWide(std::u16string_view text, unsigned codePage) {
    PSString narrow;
    if (const size_t length = platform::ToNarrow(codePage, text, {})) {
        if (char* place = narrow.Reserve(length)) platform::ToNarrow(codePage, text, {place, length});
        return narrow;
    }
    for (const char16_t c : text) {
        if (c < 128) {
            const char ascii = static_cast<char>(c);
            narrow.Append(&ascii, 1);
        } else {
            narrow.AppendFormat("<%04x>", c);
        }
    }
    return narrow;
}

PSWideString ToWide(std::string_view text, unsigned codePage) {
    PSWideString wide;
    if (const size_t length = platform::ToWide(codePage, text, {})) {
        if (char16_t* place = wide.Reserve(length)) platform::ToWide(codePage, text, {place, length});
    }
    return wide;
}

}  // namespace online
