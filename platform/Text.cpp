// Upper and lower case of 16-bit letters stand in two tables that the compiler makes from a short list of runs; the
// list is all there is to read or mend. Every unit beyond the tables has no case.

#include "platform/Text.h"

#include <algorithm>
#include <array>
#include <string>

#include "platform/CodePage.h"

namespace platform {

namespace {

using WideTraits = std::char_traits<char16_t>;

// Upper-case letters from first to last, `step` apart, with their lower-case ones `distance` above.
struct CaseRun {
    // Both ends belong to the run.
    char16_t first, last;
    int step, distance;
};

// With step 2 and distance 1, capitals and small letters alternate: 0x100 pairs with 0x101, 0x102
// with 0x103. The distance of 0x178 is negative, as its small letter, 0xFF, lies below it. Gaps
// are deliberate: 0xD7, between two runs, is the multiplication sign.
constexpr CaseRun CaseRuns[] = {
    // Latin
    {u'A', u'Z', 1, 32},
    {0xC0, 0xD6, 1, 32},
    {0xD8, 0xDE, 1, 32},
    {0x100, 0x12E, 2, 1},
    {0x132, 0x136, 2, 1},
    {0x139, 0x147, 2, 1},
    {0x14A, 0x176, 2, 1},
    {0x178, 0x178, 1, 0xFF - 0x178},
    {0x179, 0x17D, 2, 1},
    {0x1CD, 0x1DB, 2, 1},
    {0x1DE, 0x1EE, 2, 1},
    {0x1F8, 0x21E, 2, 1},
    {0x222, 0x232, 2, 1},
    // Greek
    {0x386, 0x386, 1, 38},
    {0x388, 0x38A, 1, 37},
    {0x38C, 0x38C, 1, 64},
    {0x38E, 0x38F, 1, 63},
    {0x391, 0x3A1, 1, 32},
    {0x3A3, 0x3AB, 1, 32},
    {0x3D8, 0x3EE, 2, 1},
    // Cyrillic
    {0x400, 0x40F, 1, 80},
    {0x410, 0x42F, 1, 32},
    {0x460, 0x480, 2, 1},
    {0x48A, 0x4BE, 2, 1},
    {0x4C1, 0x4CD, 2, 1},
    {0x4D0, 0x52E, 2, 1},
};

struct CaseTables {
    // The highest unit written is 0x52E + 1 = 0x52F. A run that goes further needs larger tables.
    std::array<char16_t, 0x530> lower{}, upper{};

    // Each unit first stands for itself, so those in no run stay unchanged. The runs then fill
    // both directions: 0x41 gives lower[0x41] = 0x61 and upper[0x61] = 0x41.
    constexpr CaseTables() {
        for (size_t unit = 0; unit < lower.size(); unit++)
            lower[unit] = upper[unit] = static_cast<char16_t>(unit);
        for (const CaseRun& run : CaseRuns) {
            for (int unit = run.first; unit <= run.last; unit += run.step) {
                lower[unit] = static_cast<char16_t>(unit + run.distance);
                upper[unit + run.distance] = static_cast<char16_t>(unit);
            }
        }
        // One way only: 0x3A3 lowers to 0x3C3, so the two small sigmas have the same capital but
        // still differ in CompareNoCase.
        upper[0x3C2] = 0x3A3;  // the sigma that ends a word
    }
};

// Being constexpr, it is built by the compiler, and a run that wrote outside the tables would not
// compile.
constexpr CaseTables Cases;

struct Range {
    char16_t first, last;
};

// Tries the ranges one after another, both ends included, so their order doesn't matter.
template <size_t Count>
bool IsWithin(const Range (&ranges)[Count], char16_t c) {
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [c](const Range& range) { return c >= range.first && c <= range.last; });
}

constexpr Range Spaces[] = {{9, 13},          {u' ', u' '},     {0x85, 0x85},     {0xA0, 0xA0},     {0x1680, 0x1680},
                            {0x2000, 0x200A}, {0x2028, 0x2029}, {0x202F, 0x202F}, {0x205F, 0x205F}, {0x3000, 0x3000}};

// Digits are not among them, and neither are the full-width Latin letters from 0xFF21 on.
constexpr Range Letters[] = {{u'A', u'Z'},     {u'a', u'z'},     {0xAA, 0xAA},     {0xB5, 0xB5},     {0xBA, 0xBA},
                             {0xC0, 0xD6},     {0xD8, 0xF6},     {0xF8, 0x2AF},    {0x370, 0x373},   {0x376, 0x377},
                             {0x37B, 0x37D},   {0x386, 0x386},   {0x388, 0x3F5},   {0x3F7, 0x481},   {0x48A, 0x52F},
                             {0x1100, 0x11FF}, {0x1E00, 0x1FBC}, {0x3041, 0x3096}, {0x30A1, 0x30FA}, {0x3131, 0x318E},
                             {0x3400, 0x4DBF}, {0x4E00, 0x9FFF}, {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}};

// Shares no unit with Letters: 0xAA, 0xB5 and 0xBA are left out here because they count as letters
// there.
constexpr Range Marks[] = {{u'!', u'/'},     {u':', u'@'},     {u'[', u'`'},     {u'{', u'~'},     {0xA1, 0xA9},
                           {0xAB, 0xB1},     {0xB4, 0xB4},     {0xB6, 0xB8},     {0xBB, 0xBB},     {0xBF, 0xBF},
                           {0xD7, 0xD7},     {0xF7, 0xF7},     {0x2010, 0x2027}, {0x2030, 0x205E}, {0x3001, 0x3003},
                           {0x3008, 0x301F}, {0xFF01, 0xFF0F}, {0xFF1A, 0xFF20}, {0xFF3B, 0xFF40}, {0xFF5B, 0xFF65}};

// Gives the difference of the first lowered units that differ: "B" against "a" is 98 - 97 = 1. The
// type of the unit picks the 8-bit or 16-bit ToLower.
template <class Unit>
int CompareLowered(const Unit* a, const Unit* b) {
    using Unsigned = std::make_unsigned_t<Unit>;
    for (;; a++, b++) {
        // Unsigned, so that bytes above 127 sort after ASCII even where char has a sign.
        const int difference = static_cast<Unsigned>(ToLower(*a)) - static_cast<Unsigned>(ToLower(*b));
        // With no difference, a zero in `a` means that `b` ends here too. A shorter text ends the
        // loop by its zero, which differs from the other's letter.
        if (difference != 0 || *a == 0) return difference;
    }
}

// In other code pages a byte above 127 may be half a character.
bool HasWesternLetters() {
    return DefaultCodePage() == 1252;
}

}  // namespace

size_t TextLength(const char16_t* text) {
    return WideTraits::length(text);
}

// A text sorts after its own beginning: "ab" against "abc" gives 0 - 99 = -99.
int CompareText(const char16_t* a, const char16_t* b) {
    while (*a == *b && *a != 0)
        a++, b++;
    return *a - *b;
}

// An empty `wanted` is found at the start; null means that there is no match.
const char16_t* FindText(const char16_t* text, const char16_t* wanted) {
    const std::u16string_view whole(text);
    const size_t place = whole.find(wanted);
    return place == whole.npos ? nullptr : text + place;
}

const char16_t* FindUnit(const char16_t* text, char16_t unit) {
    // The + 1 takes in the closing zero, so looking for 0 gives the end of the text rather than
    // null.
    return WideTraits::find(text, WideTraits::length(text) + 1, unit);
}

char ToLower(char c) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80) return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
    if (!HasWesternLetters()) return c;
    // 0xC0 becomes 0xE0. 0xD7 is the multiplication sign, which would otherwise turn into 0xF7,
    // the division sign.
    if (byte >= 0xC0 && byte <= 0xDE && byte != 0xD7) return static_cast<char>(byte + 32);
    // These three letters have their small forms 16 above: 0x8A becomes 0x9A.
    if (byte == 0x8A || byte == 0x8C || byte == 0x8E) return static_cast<char>(byte + 16);
    return byte == 0x9F ? '\xFF' : c;
}

// The mirror of ToLower. 0xDF, the sharp s, lies outside the ranges and stays, as page 1252 has no
// capital for it.
char ToUpper(char c) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x80) return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
    if (!HasWesternLetters()) return c;
    if (byte >= 0xE0 && byte <= 0xFE && byte != 0xF7) return static_cast<char>(byte - 32);
    if (byte == 0x9A || byte == 0x9C || byte == 0x9E) return static_cast<char>(byte - 16);
    return byte == 0xFF ? '\x9F' : c;
}

char16_t ToLower(char16_t c) {
    // Units from 0x530 on are returned unchanged, which also keeps the index within the table.
    return c < Cases.lower.size() ? Cases.lower[c] : c;
}

char16_t ToUpper(char16_t c) {
    return c < Cases.upper.size() ? Cases.upper[c] : c;
}

int CompareNoCase(const char* a, const char* b) {
    return CompareLowered(a, b);
}

int CompareNoCase(const char16_t* a, const char16_t* b) {
    return CompareLowered(a, b);
}

// Knows the ASCII spaces alone, while the 16-bit one also takes 0xA0 and the wider Unicode spaces.
bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

bool IsSpace(char16_t c) {
    return IsWithin(Spaces, c);
}

// ASCII digits alone; full-width ones don't count.
bool IsDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

bool IsAlpha(char16_t c) {
    return IsWithin(Letters, c);
}

bool IsPunctuation(char16_t c) {
    return IsWithin(Marks, c);
}

}  // namespace platform
