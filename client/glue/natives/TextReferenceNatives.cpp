// What scripts do with texts for the player, ask about forbidden words, and forget of where windows stood.

#include "client/data/EnumNames.h"
#include "client/data/UISaveLocations.h"
#include "client/data/text/StringInfo.h"
#include "client/qualities/records/CharacterTexts.h"
#include "client/script/CaseInsensitiveWPString.h"
#include "client/script/NativeCall.h"
#include "core/config/OptionTable.h"
#include "core/config/PreferencesFile.h"
#include "core/document/PFileParser.h"
#include "core/ids/Enumerations.h"
#include "core/ids/Languages.h"

namespace {

// Of a document: STRINGTABLE [ name ], STRINGTOKEN [ name ].
bool ReadReference(StringInfo& text, const wpstring& source) {
    // The tree lives for this one call: the parser fills it, FromText reads the reference out of
    // it, and it goes when the function returns.
    const auto root = MakeRef<PFileNode>();
    PFileParser parser;
    PString tokenName;
    // The order counts: FromText runs only after the whole source has parsed, so source that does
    // not parse leaves text as it was. FromText also wants a place for a token name, which is
    // dropped here.
    return parser.ParseWide(*root, source) && text.FromText(*root, tokenName);
}

// Which word the last two of these numbers mean is a guess.
constexpr NativeFunction GetToken = Member<&StringInfo::GetToken>;
// Each of the two functions stands in two rows of the table below, GetToken under 10 and 31,
// GetTable under 19 and 32. One constant for both rows keeps them from drifting apart.
constexpr NativeFunction GetTable = Member<&StringInfo::GetTable>;

// A token or a table of 0 counts as none. With token 5 and table 0, HasToken is true, HasTable is
// false, and so is IsSet, which needs both. A row has a lambda where the script's arguments or
// answer differ from those of the method, and names the method itself where they agree.
constexpr NativeMethod TextMethods[] = {
    {1, "SetVariableStringInfo", Member<&StringInfo::SetVariableTokenInTable>},
    {2, "SetVariableLiteral", Member<&StringInfo::SetVariableLiteral>},
    {3, "SetVariableInt", Member<&StringInfo::SetVariableInt>},
    {4, "SetVariableKind3", Member<&StringInfo::SetVariableIntFormatted>},
    {5, "SetVariableKind6", Member<&StringInfo::SetVariableUInt>},
    {6, "SetVariableKind7", Member<&StringInfo::SetVariableUIntFormatted>},
    {7, "SetVariableFloat", Plain<[](StringInfo& text, uint32_t name, float value, uint16_t decimals) {
         text.SetVariableFloat(name, value, decimals);
     }>},
    {8, "SetVariableKind5",
     Plain<[](StringInfo& text, uint32_t name, double value, bool isGrouped, uint16_t decimals, int16_t radix) {
         // The script gives isGrouped before decimals, while the method takes decimals first. Bool
         // and uint16_t turn into each other without an error, so a wrong order here would compile
         // and show only in the numbers that players read.
         text.SetVariableFloatFormatted(name, value, decimals, isGrouped, radix);
     }>},
    {9, "CopyVariableStringInfo",
     Plain<[](StringInfo& text, uint32_t name, const StringInfo& value) { text.SetVariableStringInfo(name, value); }>},
    {10, "GetToken", GetToken},
    {11, "SetTable", Member<&StringInfo::SetTable>},
    {12, "Set", Member<&StringInfo::Set>},
    {13, "SetTableByName", Member<&StringInfo::SetTableByName>},
    {14, "SetByName", Member<&StringInfo::SetByName>},
    {15, "SetRaw", Member<&StringInfo::SetRaw>},
    {16, "ToString", Plain<[](const StringInfo& text) { return text.ToString(); }>},
    {17, "RenderInto",
     Plain<[](const StringInfo& text, OrnReferred<wpstring> out) { return static_cast<int32_t>(text.Render(*out)); }>},
    {18, "SetLiteral", Plain<[](StringInfo& text, const wpstring& literal) { text.SetLiteral(literal); }>},
    {19, "GetTable", GetTable},
    {20, "HasToken", Plain<[](const StringInfo& text) { return text.GetToken() != 0; }>},
    {21, "HasTable", Plain<[](const StringInfo& text) { return text.GetTable() != 0; }>},
    {22, "IsSet", Plain<[](const StringInfo& text) { return text.GetToken() != 0 && text.GetTable() != 0; }>},
    {23, "IsValid", Plain<[](const StringInfo& text) { return text.IsValid(); }>},
    {24, "RenderChecked", Plain<[](const StringInfo& text) {
         // The text comes back through the argument, so the script gets whatever out holds after
         // the call, and an empty string if nothing was written to it.
         wpstring out;
         text.RenderChecked(out, false);
         return out;
     }>},
    {25, "Clear", Member<&StringInfo::Clear>},
    {26, "Equals", Member<&StringInfo::Equals>},
    {27, "NotEquals", Plain<[](const StringInfo& a, const StringInfo& b) { return !a.Equals(b); }>},
    {28, "CollectDataIds",
     Plain<[](const StringInfo& text, OrnWord, OrnReferred<QualifiedDataIDSet> out) { text.CollectDataIDs(*out); }>},
    {29, "ToStringFlagged", Plain<[](const StringInfo& text) { return text.ToString(true); }>},
    {30, "SetLiteralMode", Member<&StringInfo::AddAgreementTags>},
    {31, "GetToken", GetToken},
    {32, "GetTable", GetTable},
    {33, "SetVariableInt64", Member<&StringInfo::SetVariableInt64>},
    {34, "SetVariableKind11", Member<&StringInfo::SetVariableInt64Formatted>},
    {35, "SetVariableKind12", Member<&StringInfo::SetVariableUInt64>},
    {36, "SetVariableKind13", Member<&StringInfo::SetVariableUInt64Formatted>},
    {37, "ToCaseInsensitiveString",
     Plain<[](const StringInfo& text) { return CaseInsensitiveWPString(text.ToString()); }>},
    {38, "FromText", Plain<[](StringInfo& text, OrnReferred<wpstring> source) {
         // Scripts get a number here: 1 when the reference was read, 0 when the source did not
         // parse or held no reference.
         return static_cast<int32_t>(ReadReference(text, *source));
     }>},
};

constexpr NativeMethod TabooMethods[] = {
    {1, "CheckText", Plain<[](StaticReceiver, const wpstring& text, bool isLenient) {
         // Fetch serves only as a test that there is a table, since CheckCharacters is called on
         // the class and not on what Fetch gave. Without a table the answer is Failed, and the
         // text is not looked at.
         return static_cast<int32_t>(TabooTable::Fetch()
                                         ? TabooTable::CheckCharacters(text, isLenient, NameCharacters::OfPlayer())
                                         : TabooResult::Failed);
     }>},
    {2, "FilterText",
     Plain<[](StaticReceiver, const wpstring& text, uint32_t list, uint32_t part, OrnReferred<wpstring> pattern) {
         // Unlike in CheckText, the search runs on the fetched table itself, so it is kept in a
         // local until the search is over. Without one the answer is Failed and pattern stays as
         // the script passed it.
         const auto table = TabooTable::Fetch();
         return static_cast<int32_t>(
             table ? table->FindTabooWord(text, list, static_cast<TabooTable::Part>(part), *pattern)
                   : TabooResult::Failed);
     }>},
    // Answers whether the name had to be written anew.
    {3, "FindWord", Plain<[](StaticReceiver, OrnWord, const wpstring& text, OrnReferred<wpstring> out) {
         // 0 has two meanings: the name could stay as it was, or there was no table. In the second
         // case NormalizeName is not called and out is untouched, so a script must not take out
         // for the name after a 0.
         return static_cast<int32_t>(TabooTable::Fetch() && TabooTable::NormalizeName(text, *out));
     }>},
};

// Through this table scripts can only forget the stored places; it has no row to read or set one.
constexpr NativeMethod WindowMethods[] = {
    {1, "ClearLocations", Member<&UISaveLocations::Clear>},
};

const NativesOf<StringInfo> texts(TextMethods);
// These methods take a StaticReceiver and no object, so the type is given its number and name here
// instead of being found by a C++ class as texts and windows are.
const NativeType tabooWords(107, "TabooTableAdaptor", TabooMethods);
const NativesOf<UISaveLocations> windows(WindowMethods);

}  // namespace
