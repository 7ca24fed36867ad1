// What scripts do with texts: the native functions of both string types, and those of the class StringFunctions.

#include <algorithm>

#include "client/script/CaseInsensitiveWPString.h"
#include "client/script/NativeCall.h"
#include "client/script/ValueText.h"
#include "core/PackCursor.h"
#include "platform/Text.h"

namespace {

// Handed to Trim as the units to take off. The vertical tab is not among them.
constexpr const char16_t* Blanks = u" \n\r\t\f";

void ToUpper(wpstring& text) {
    if (text.IsEmpty()) return;
    char16_t* const units = text.MakeUnique();
    // Each 16-bit unit is mapped by itself, so the length stays as it is, and a character made of
    // two units is seen as two halves.
    for (uint32_t i = 0; i < text.Length(); i++)
        units[i] = platform::ToUpper(units[i]);
}

void Scramble(wpstring& text) {
    // The size is in bytes, not in units, and leaves out the ending zero: a text of 5 units gives
    // 10.
    if (!text.IsEmpty()) ScrambleText(text.MakeUnique(), text.Length() * sizeof(char16_t));
}

// Has to cover the same bytes as Scramble, so a change to the size in one belongs in the other as
// well.
void Unscramble(wpstring& text) {
    if (!text.IsEmpty()) UnscrambleText(text.MakeUnique(), text.Length() * sizeof(char16_t));
}

// Six of the script methods below test the result against 0, so for them the sign alone matters;
// the method Compare hands the number itself to the script.
int32_t Compare(const wpstring& text, const wpstring& other, bool caseSensitive) {
    return text.CompareCase(other, caseSensitive);
}

// Whether one of the words in `list` is this one, in whatever case.
bool ContainsToken(StaticReceiver, const wpstring& word, const wpstring& list) {
    // A space parts words too. A word that has one of these inside is therefore never found, as no
    // token can contain it.
    constexpr std::u16string_view separators = u" ,;";
    std::u16string_view rest = list.AsView();
    while (true) {
        // When nothing but separators is left, find_first_not_of gives npos; min turns that into
        // the remaining length, which remove_prefix can take. An empty list ends in the same way.
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
        if (rest.empty()) return false;
        // The last token has no separator behind it: npos as the length then takes all that is
        // left. The token has at least one unit, so an empty word matches nothing.
        const std::u16string_view token = rest.substr(0, rest.find_first_of(separators));
        // Whole tokens are compared: in "Iceberg, ICE" the word "ice" misses the first token and
        // matches the second.
        if (word.EqualsCase(wpstring(token), false)) return true;
        rest.remove_prefix(token.size());
    }
}

// What both string types can do. Each numbers it in its own way; 0 where it lacks it.
struct StringMethod {
    uint16_t number;
    // Differs from the other number from AppendInt on: AppendInt64 is 32 there and 8 here. The 0
    // of AppendDouble keeps it out of the table for CaseInsensitiveWPString.
    uint16_t caseInsensitiveNumber;
    const char* name;
    NativeFunction function;
};

// Named because two rows share it: scripts reach the same function by two numbers.
constexpr NativeFunction AppendHex = Native<[](wpstring& text, uint32_t value) { text.AppendString(HexText(value)); }>;

// Rows follow the first number, so the second column is out of order near the end. A new row needs
// a number that is still free in each column, or 0.
constexpr StringMethod StringMethods[] = {
    {1, 1, "Hash", Native<[](const wpstring& text) { return text.Hash(); }>},
    {2, 2, "IsEmpty", Native<[](const wpstring& text) { return text.IsEmpty(); }>},
    {3, 3, "GetLength",
     Native<[](const wpstring& text) { return OrnCount{text.Length() + 1}; }>},  // the ending zero counts
    {4, 4, "Clear", Native<[](wpstring& text) { text.Clear(); }>},
    {5, 5, "Assign", Native<[](wpstring& text, const wpstring& other) { text.Assign(other); }>},
    {6, 6, "Append", Native<[](wpstring& text, const wpstring& other) { text.AppendString(other); }>},
    {7, 7, "AppendByte", Native<[](wpstring& text, uint8_t value) { text.AppendUInt(value); }>},
    {8, 9, "AppendInt", Native<[](wpstring& text, int32_t value) { text.AppendInt(value); }>},
    {9, 10, "AppendHex", AppendHex},
    {10, 11, "AppendUInt", Native<[](wpstring& text, uint32_t value) { text.AppendUInt(value); }>},
    {11, 12, "AppendHex", AppendHex},
    {12, 13, "AppendFloat", Native<[](wpstring& text, float value) { text.AppendString(ValueText(double{value})); }>},
    {13, 14, "Find", Native<[](const wpstring& text, const wpstring& wanted) { return text.Find(wanted); }>},
    {14, 15, "Substring",
     Native<[](const wpstring& text, OrnCount first, OrnCount last) { return text.Substring(first, last); }>},
    {15, 16, "Trim", Native<[](wpstring& text) { text.Trim(Blanks); }>},
    {16, 17, "Compare", Native<Compare>},
    {17, 18, "Equals",
     Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) == 0; }>},
    {18, 19, "NotEquals",
     Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) != 0; }>},
    {19, 20, "IsLess",
     Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) < 0; }>},
    {20, 21, "IsGreater",
     Native<[](const wpstring& a, const wpstring& b, bool exact) { return 0 < Compare(a, b, exact); }>},
    {21, 22, "IsLessOrEqual",
     Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) <= 0; }>},
    {22, 23, "IsGreaterOrEqual",
     Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) >= 0; }>},
    {23, 25, "ToInt", Native<TextToInt>},
    {24, 26, "ToUInt", Native<TextToUInt>},
    {25, 27, "ToInt64", Native<TextToInt64>},
    {26, 28, "ToUInt64", Native<TextToUInt64>},
    {27, 29, "ToFloat", Native<[](const wpstring& text) { return static_cast<float>(TextToDouble(text)); }>},
    {28, 30, "Scramble", Native<Scramble>},
    {29, 31, "Unscramble", Native<Unscramble>},
    {30, 32, "ToUpper", Native<ToUpper>},
    {31, 33, "ToLower", Native<[](wpstring& text) { text.ToLower(); }>},
    {32, 8, "AppendInt64", Native<[](wpstring& text, int64_t value) { text.AppendString(ValueText(value)); }>},
    {33, 0, "AppendDouble", Native<[](wpstring& text, double value) { text.AppendString(ValueText(value)); }>},
    {34, 24, "Replace",
     Native<[](wpstring& text, const wpstring& from, const wpstring& to) { return text.Replace(from, to); }>},
};

// Makes the table of one string type at compile time. The member pointer picks the column of
// numbers, and rows with 0 in it are left out: of the 34 rows, `number` keeps 34 and
// `caseInsensitiveNumber` 33.
template <uint16_t StringMethod::*number>
constexpr auto MethodsBy = [] {
    // The size of an array has to be a constant, so the rows are counted first. The test must
    // agree with the one in the loop: counting fewer would write past the end, counting more would
    // leave blank entries.
    constexpr size_t count = std::ranges::count_if(StringMethods, [](const auto& each) { return each.*number != 0; });
    std::array<NativeMethod, count> methods{};
    auto next = methods.begin();
    for (const StringMethod& each : StringMethods) {
        if (each.*number) *next++ = {each.*number, each.name, each.function};
    }
    return methods;
}();

// These have no text as their receiver, so each text that they work on comes as an argument.
constexpr NativeMethod StaticMethods[] = {
    {1, "ContainsToken", Native<ContainsToken>},
    {2, "CopyStringValue", Native<[](StaticReceiver, const wpstring& text) { return text; }>},
};

// Both tables come from the same rows, so a function changed in StringMethods changes for both
// types.
const NativesOf<wpstring> strings(MethodsBy<&StringMethod::number>);
const NativesOf<CaseInsensitiveWPString> caseInsensitiveStrings(MethodsBy<&StringMethod::caseInsensitiveNumber>);
const NativeType StringFunctions(6862, "StringFunctions", StaticMethods);

}  // namespace
