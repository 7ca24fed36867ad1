// What is to be known of a language, one for each data file of texts:
//
//     radix [ 10 ]  digits [ 0123456789abcdef ]  decimal [ . ]  group [ , ]  group_size [ 3 ]  negative [ "-%s" ]
//     singular [ 1 ]                  # which of these counts take the singular: 0 1 -1 more less
//     masculine [ mn ]                # the letters that M and F stand for in tags
//     feminine [ fn ]
//     item [ v mfnp s ]               # which letters the tag of an item takes from its prefix, name and suffix
//     settings [ 1 0 0 ... ]          # up to twenty numbers: defaults of options, and the looks of input methods

#include "client/data/text/StringTableInfo.h"

#include "core/document/KeywordBlockParser.h"
#include "platform/CodePage.h"
#include "tools/datamaker/DataMaker.h"

namespace {

using Parser = KeywordBlockParser<StringTableInfo>;

wpstring TextOf(PFileNode& node) {
    return wpstring(platform::FromUtf8(node.GetString().AsView()));
}

Parser::Handler Text(wpstring StringTableInfo::*member) {
    return [member](StringTableInfo& info, PFileNode& node) { return info.*member = TextOf(*node.GetChild(0)), true; };
}

template <class T>
Parser::Handler Number(T StringTableInfo::*member) {
    return [member](StringTableInfo& info, PFileNode& node) {
        int32_t number = 0;
        const bool isNumber = node.GetChild(0)->GetInt(number);
        info.*member = static_cast<T>(number);
        if (!isNumber) node.ReportError("this is no number");
        return isNumber;
    };
}

bool ReadSingular(StringTableInfo& info, PFileNode& node) {
    constexpr const char* counts[] = {"0", "1", "-1", "more", "less"};
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const auto* count = std::ranges::find_if(counts, [&](const char* each) { return child->ValueIs(each); });
        if (count == std::end(counts)) return child->ReportError("counts are 0, 1, -1, more and less"), false;
        info.singularFlags[count - counts] = 1;
    }
    return true;
}

bool ReadItemLetters(StringTableInfo& info, PFileNode& node) {
    for (uint32_t i = 0; i < 3; i++)
        info.itemLetters[i] = TextOf(*node.GetChild(i));
    return true;
}

bool ReadSettings(StringTableInfo& info, PFileNode& node) {
    for (uint32_t i = 0; i < node.ChildCount(); i++) {
        if (!node.GetChild(i)->GetUInt(info.settings[i])) return node.ReportError("these are numbers"), false;
    }
    return true;
}

Parser MakeParser() {
    constexpr KeywordRules one{.leastNodes = 1, .mostNodes = 1};
    constexpr KeywordRules needed{.isRequired = true, .leastNodes = 1, .mostNodes = 1};
    Parser parser;
    parser.AddKeyword("radix", Number(&StringTableInfo::radix), needed);
    parser.AddKeyword("digits", Text(&StringTableInfo::digits), needed);
    parser.AddKeyword("decimal", Text(&StringTableInfo::decimalSeparator), needed);
    parser.AddKeyword("negative", Text(&StringTableInfo::negativePattern), needed);
    parser.AddKeyword("group", Text(&StringTableInfo::groupSeparator), one);
    parser.AddKeyword("group_size", Number(&StringTableInfo::groupSize), one);
    parser.AddKeyword("padding", Number(&StringTableInfo::zeroPadding), one);
    parser.AddKeyword("least_digits", Number(&StringTableInfo::minimumDigits), one);
    parser.AddKeyword("masculine", Text(&StringTableInfo::masculineLetters), one);
    parser.AddKeyword("feminine", Text(&StringTableInfo::feminineLetters), one);
    parser.AddKeyword("singular", ReadSingular, {.mostNodes = 5});
    parser.AddKeyword("item", ReadItemLetters, {.leastNodes = 3, .mostNodes = 3});
    parser.AddKeyword("settings", ReadSettings, {.mostNodes = 20});
    return parser;
}

const RecordKind<StringTableInfo> stringTableInfo([](DataMaker&, PFileNode& document, StringTableInfo& info) {
    return MakeParser().Parse(document, info);
});

}  // namespace
