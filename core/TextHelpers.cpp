/*
 * Converts, splits, wraps and matches texts in functions that share no state. Several walk a view
 * that shrinks from the front, and clamp each step to what is left, so that a short last piece
 * ends the loop.
 */
#include "core/TextHelpers.h"

#include <algorithm>
#include <string_view>

#include "platform/Number.h"

PString EnsureTrailingNewline(const wpstring& text) {
    PString line = ToNarrowString(text);
    // An empty text has no line feed either and becomes a single one.
    if (!line.AsView().ends_with('\n')) line.Append("\n");
    return line;
}

bool WildcardMatch(const char* text, const char* pattern) {
    // Only the last star needs another try: what stood before it has matched, and any later star can take up the rest.
    const char* behindStar = nullptr;
    // Where the text taken up by the last star ends in the current try.
    const char* starText = nullptr;
    while (*text || *pattern) {
        if (*pattern == '*') {
            behindStar = ++pattern;
            starText = text;
        } else if (*pattern && (*pattern == '?' || platform::ToLower(*pattern) == platform::ToLower(*text))) {
            pattern++;
            // A "?" at the end of the text uses up the pattern only; the text pointer must not
            // pass the closing zero.
            if (*text) text++;
        } else if (behindStar && *starText) {
            // Lets the star take one character more and starts over behind it. For "aab" and
            // "*ab", the first try fails at the second letter, and the next one, from there,
            // matches.
            pattern = behindStar;
            text = ++starText;
        } else {
            return false;
        }
    }
    return true;
}

void SplitString(const PString& text, char separator, StringList& out) {
    std::string_view rest = text.AsView();
    while (!rest.empty()) {
        const size_t end = std::min(rest.find(separator), rest.size());
        out.Append(PString(rest.substr(0, end)));
        // Skips the separator too, if there is one. "a,,b," gives "a", an empty piece and "b".
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
}

void WrapFixedWidth(PString& text, uint32_t width) {
    // With no width the loop below would never advance.
    if (width == 0) return;
    PString lines;
    // The view looks into `text` itself, which may therefore be replaced only after the loop.
    // "abcde" at width 2 becomes "ab", "cd" and "e", each with its line feed; line feeds already
    // there count as characters.
    for (std::string_view rest = text.AsView(); !rest.empty();
         rest.remove_prefix(std::min<size_t>(width, rest.size()))) {
        lines.Append(rest.substr(0, width));
        lines.Append("\n");
    }
    text = std::move(lines);
}

void StripNewlines(PString& text) {
    text.Replace("\n", "");
}

PString MakeIdentifier(const PString& text) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    // "7up!" becomes "_7up_". An empty text begins with its closing zero, which is no digit, and
    // stays empty.
    PString name(isDigit(*text.Text()) ? "_" : "");
    name.AppendString(text);
    char* const first = name.MakeUnique();
    std::replace_if(
        first, first + name.Length(),
        [&](char c) { return !isDigit(c) && !(c >= 'a' && c <= 'z') && !(c >= 'A' && c <= 'Z'); }, '_');
    return name;
}

const char16_t* WideStrChrUnescaped(const char16_t* text, char16_t wanted, char16_t escape) {
    for (const char16_t* at = text; *at; at++) {
        // The first character has nothing before it to read, so it counts as unescaped.
        if (*at == wanted && (at == text || at[-1] != escape)) return at;
    }
    return nullptr;
}

void BytesToHex(std::span<const uint8_t> bytes, PString& out) {
    if (bytes.empty()) return out.Clear();
    char* digit = out.Allocate(static_cast<uint32_t>(bytes.size() * 2));
    // The high half comes first: 0x3F is written as "3f".
    for (const uint8_t byte : bytes) {
        *digit++ = "0123456789abcdef"[byte >> 4];
        *digit++ = "0123456789abcdef"[byte & 15];
    }
}

bool HexToBytes(const PString& text, std::span<uint8_t> room, uint32_t& length) {
    length = 0;
    for (std::string_view rest = text.AsView(); !rest.empty(); rest.remove_prefix(std::min<size_t>(2, rest.size()))) {
        // An odd last digit is followed by a zero and parsed alone: "abc" gives 0xAB and 0x0C.
        const char digits[] = {rest[0], rest.size() > 1 ? rest[1] : '\0', '\0'};
        platform::NumberEnd stop;
        const uint32_t byte = platform::ParseUInt32(digits, 16, &stop);
        if (stop.end == digits || length == room.size()) return false;
        room[length++] = static_cast<uint8_t>(byte);
    }
    return true;
}
