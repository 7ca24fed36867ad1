#include "client/script/StringNatives.h"

#include "client/script/ValueText.h"
#include "core/PackCursor.h"
#include "platform/Text.h"

namespace {

constexpr const char16_t* Blanks = u" \n\r\t\f";

void ToUpper(wpstring& text) {
    if (text.IsEmpty()) return;
    char16_t* const units = text.MakeUnique();
    for (uint32_t i = 0; i < text.Length(); i++)
        units[i] = platform::ToUpper(units[i]);
}

void Scramble(wpstring& text) {
    if (!text.IsEmpty()) ScrambleText(text.MakeUnique(), text.Length() * sizeof(char16_t));
}

void Unscramble(wpstring& text) {
    if (!text.IsEmpty()) UnscrambleText(text.MakeUnique(), text.Length() * sizeof(char16_t));
}

int32_t Compare(const wpstring& text, const wpstring& other, bool caseSensitive) {
    return text.CompareCase(other, caseSensitive);
}

// Whether one of the words in `list` is this one, in whatever case.
bool ContainsToken(StaticReceiver, const wpstring& word, const wpstring& list) {
    constexpr std::u16string_view separators = u" ,;";
    std::u16string_view rest = list.AsView();
    while (true) {
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
        if (rest.empty()) return false;
        const std::u16string_view token = rest.substr(0, rest.find_first_of(separators));
        if (word.EqualsCase(wpstring(token), false)) return true;
        rest.remove_prefix(token.size());
    }
}

// The method's number in wpstring and in CaseInsensitiveWPString; 0 where a type lacks it.
struct StringNative {
    uint16_t number;
    uint16_t caseInsensitiveNumber;
    OrnNative function;
};

constexpr OrnNative AppendHex = Native<[](wpstring& text, uint32_t value) { text.AppendString(HexText(value)); }>;

constexpr StringNative Natives[] = {
    {1, 1, Native<[](const wpstring& text) { return text.Hash(); }>},
    {2, 2, Native<[](const wpstring& text) { return text.IsEmpty(); }>},
    {3, 3, Native<[](const wpstring& text) { return text.Length() + 1; }>},  // the ending zero counts
    {4, 4, Native<[](wpstring& text) { text.Clear(); }>},
    {5, 5, Native<[](wpstring& text, const wpstring& other) { text.Assign(other); }>},
    {6, 6, Native<[](wpstring& text, const wpstring& other) { text.AppendString(other); }>},
    {7, 7, Native<[](wpstring& text, uint8_t value) { text.AppendUInt(value); }>},
    {8, 9, Native<[](wpstring& text, int32_t value) { text.AppendInt(value); }>},
    {9, 10, AppendHex},
    {10, 11, Native<[](wpstring& text, uint32_t value) { text.AppendUInt(value); }>},
    {11, 12, AppendHex},
    {12, 13, Native<[](wpstring& text, float value) { text.AppendString(ValueText(double{value})); }>},
    {13, 14, Native<[](const wpstring& text, const wpstring& wanted) { return text.Find(wanted); }>},
    {14, 15, Native<[](const wpstring& text, uint32_t first, uint32_t last) { return text.Substring(first, last); }>},
    {15, 16, Native<[](wpstring& text) { text.Trim(Blanks); }>},
    {16, 17, Native<Compare>},
    {17, 18, Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) == 0; }>},
    {18, 19, Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) != 0; }>},
    {19, 20, Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) < 0; }>},
    {20, 21, Native<[](const wpstring& a, const wpstring& b, bool exact) { return 0 < Compare(a, b, exact); }>},
    {21, 22, Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) <= 0; }>},
    {22, 23, Native<[](const wpstring& a, const wpstring& b, bool exact) { return Compare(a, b, exact) >= 0; }>},
    {23, 25, Native<TextToInt>},
    {24, 26, Native<TextToUInt>},
    {25, 27, Native<TextToInt64>},
    {26, 28, Native<TextToUInt64>},
    {27, 29, Native<[](const wpstring& text) { return static_cast<float>(TextToDouble(text)); }>},
    {28, 30, Native<Scramble>},
    {29, 31, Native<Unscramble>},
    {30, 32, Native<ToUpper>},
    {31, 33, Native<[](wpstring& text) { text.ToLower(); }>},
    {32, 8, Native<[](wpstring& text, int64_t value) { text.AppendString(ValueText(value)); }>},
    {33, 0, Native<[](wpstring& text, double value) { text.AppendString(ValueText(value)); }>},
    {34, 24, Native<[](wpstring& text, const wpstring& from, const wpstring& to) { return text.Replace(from, to); }>},
};

constexpr NativeEntry StaticNatives[] = {
    {0x1ACE0001, Native<ContainsToken>},
    {0x1ACE0002, Native<[](StaticReceiver, const wpstring& text) { return text; }>},
};

}  // namespace

std::span<const NativeEntry> StringNatives() {
    static const std::vector<NativeEntry> all = [] {
        std::vector<NativeEntry> entries(std::begin(StaticNatives), std::end(StaticNatives));
        for (const StringNative& native : Natives) {
            entries.push_back({GlueTypeId::String << 16 | native.number, native.function});
            if (!native.caseInsensitiveNumber) continue;
            entries.push_back(
                {GlueTypeId::CaseInsensitiveString << 16 | native.caseInsensitiveNumber, native.function});
        }
        return entries;
    }();
    return all;
}
