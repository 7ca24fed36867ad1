// References to texts, with the tables and the languages behind them.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "client/data/DataNames.h"
#include "client/data/text/StringInfo.h"
#include "client/data/text/StringTableInfo.h"
#include "core/document/PFileParser.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"
#include "platform/CodePage.h"
#include "tests/support/MemoryDatabase.h"

namespace {

constexpr DataID Labels = 0x25000001, Common = 0x25000002;
// A key is not the id of a table. It is looked up in the map of string tables, which the fixture
// fills for both keys.
constexpr uint32_t LabelsKey = 0x41000018, CommonKey = 0x40000008;
constexpr DataID English = 0x58000001, German = 0x58000002, French = 0x58000003;

// "You have <COUNT> coins."
StringTableEntry Entry(std::u16string_view text) {
    StringTableEntry entry;
    // Cuts the text at its variables: "<A> of <B>" gives the pieces "", " of " and "" and the
    // variables A and B. Every < needs its >, because the step past it is what moves the loop on.
    for (size_t mark; (mark = text.find(u'<')) != text.npos; text.remove_prefix(text.find(u'>') + 1)) {
        const std::u16string name(text.substr(mark + 1, text.find(u'>') - mark - 1));
        entry.pieces.emplace_back(text.substr(0, mark));
        entry.variables.push_back(StringHashW(name.c_str()));
        entry.variableNames.emplace_back(name);
    }
    // The remainder is added even when it is empty, so there is one piece more than there are
    // variables.
    entry.pieces.emplace_back(text);
    return entry;
}

// Has no text of its own. The same token is looked up in the other table.
StringTableEntry Redirect(DataID table) {
    StringTableEntry entry;
    entry.redirect = table;
    return entry;
}

class StringInfoTest : public testing::Test {
protected:
    // One object is changed step by step and stored three times, so a language keeps what it does
    // not set anew: French has the decimal comma and the letters for the genders from German.
    StringInfoTest() {
        StringTableInfo language;
        language.radix = 10;
        language.groupSize = 3;
        language.digits = u"0123456789abcdef";
        language.decimalSeparator = u".";
        language.groupSeparator = u",";
        language.negativePattern = u"-%s";
        // The index is a count: with [1] set, 1 takes the singular, and with [0] set, as in
        // French, 0 does too.
        language.singularFlags[1] = 1;
        database.Put(English, language);

        language.decimalSeparator = u",";
        language.groupSeparator = u".";
        // The pattern comes from data and must not be handled as a real format. Besides %s, which
        // takes the number, just %% is understood, so %d and %n appear in the result as they
        // stand.
        language.negativePattern = u"minus %s%%%d%n";
        language.singularFlags[2] = 1;
        language.masculineLetters = u"m";
        language.feminineLetters = u"f";
        database.Put(German, language);

        language.groupSeparator = u" ";
        language.negativePattern = u"-%s";
        language.singularFlags[0] = 1;
        database.Put(French, language);

        database.Map(LabelsKey, id_map::StringTables, Labels);
        database.Map(CommonKey, id_map::StringTables, Common);
        Speak(English);
    }
    // The loaded language is global and would otherwise be there for the next test.
    ~StringInfoTest() override { UnloadStringTableInfo(); }

    // The map is changed first, because loading finds the language through it. ASSERT_TRUE needs a
    // function without a result, so the constructor could not use it directly.
    void Speak(DataID language) {
        database.Map(string_table::Language, id_map::StringTables, language);
        ASSERT_TRUE(LoadStringTableInfo());
    }
    // Storing under the same id again replaces the table, which lets one reference be shown in
    // several languages.
    void Put(DataID id, std::vector<std::pair<const char*, StringTableEntry>> entries) {
        StringTable table;
        for (auto& [name, entry] : entries)
            table.AddEntry(StringHash(name), entry);
        database.Put(id, table);
    }
    static StringInfo Text(const char* name, uint32_t table = LabelsKey) {
        StringInfo text;
        text.Set(StringHash(name), table);
        return text;
    }
    static std::string Shown(const StringInfo& text) { return platform::ToUtf8(text.ToString().AsView()); }

    MemoryDatabase database;
};

// The reference holds tokens and values but no words, so the same object is rendered from each
// table in turn. In the templates ^ makes the next letter a capital, #1: ties a number to the
// choice that depends on it, and braces choose by the tag in square brackets. The tag of an
// inserted text, such as [M], steers the choice and is not shown.
TEST_F(StringInfoTest, SpeaksTheLanguageOfTheTables) {
    Put(Labels, {{"Loot", Entry(u"^<WHO> takes #1:<COUNT> {his[m]|her[f]} #1:{coin[1]|coins}.")},
                 {"Guard", Entry(u"the guard [M]")}});
    StringInfo text = Text("Loot");
    text.SetVariableToken(StringHash("WHO"), StringHash("Guard"));
    text.SetVariableInt(StringHash("COUNT"), 1'234'567);
    EXPECT_EQ(Shown(text), "The guard takes 1,234,567 his coins.");
    text.SetVariableInt(StringHash("COUNT"), 1);
    EXPECT_EQ(Shown(text), "The guard takes 1 his coin.");

    Put(Labels, {{"Loot", Entry(u"^<WHO> nimmt {seine[m]|ihre[f]} #1:<COUNT> #1:{Münze[1]|Münzen}.")},
                 {"Guard", Entry(u"die Wache [F]")}});
    Speak(German);
    text.SetVariableInt(StringHash("COUNT"), 1'234'567);
    // The guard is now tagged [F], so the second choice, ihre, is taken.
    EXPECT_EQ(Shown(text), "Die Wache nimmt ihre 1.234.567 Münzen.");

    Put(Labels,
        {{"Loot", Entry(uR"(\q^<WHO>\q vend #2:{le [m]|la [f]|l'[v]}#2:<THING> \[#1:<COUNT> #1:{pièce[1]|pièces}\])")},
         {"Guard", Entry(u"étranger [Mv]")},
         {"Sword", Entry(u"épée [Fv]")},
         {"Axe", Entry(u"hache [F]")}});
    Speak(French);
    text.SetVariableToken(StringHash("THING"), StringHash("Sword"));
    // The article stands before the word that decides about it, so the value has to be known
    // before the text in front of it can be written. The sword has both F and v, and v wins: l'
    // instead of la.
    EXPECT_EQ(Shown(text), "\"Étranger\" vend l'épée [1 234 567 pièces]");
    text.SetVariableToken(StringHash("THING"), StringHash("Axe"));
    text.SetVariableInt(StringHash("COUNT"), 0);
    // The axe begins with no vowel and falls back to its gender. The escaped brackets stay in the
    // text, unlike those of a tag.
    EXPECT_EQ(Shown(text), "\"Étranger\" vend la hache [0 pièce]");
}

TEST_F(StringInfoTest, WritesNumbersAsTheLanguageWants) {
    // A radix or a minimum of -1 leaves the choice to the language, and an empty text means that
    // the number is refused.
    struct Case {
        DataID language;
        double value;
        uint32_t decimals;
        bool isGrouped;
        int16_t radix;
        int16_t minimumDigits;
        const char16_t* text;
    };
    // Rounding may carry, so 9.96 with one decimal becomes 10.0. Zeros that fill up are grouped
    // too, which makes 0,007 out of 7. The upper limit goes by characters and not by size: 1e62
    // has 63 digits, and 1e47 has 48 digits with 15 separators, again 63, so both are refused
    // while 1e22 passes.
    for (const Case& each : std::initializer_list<Case>{
             {English, 0, 0, true, -1, -1, u"0"},
             {English, 1234567, 0, true, -1, -1, u"1,234,567"},
             {English, 1000, 0, false, -1, -1, u"1000"},
             {English, -5, 0, true, -1, -1, u"-5"},
             {English, 0.5, 2, true, -1, -1, u"0.50"},
             {English, 9.96, 1, true, -1, -1, u"10.0"},
             {English, 1234.5, 0, true, -1, -1, u"1,235"},
             {English, 0.1f, 9, true, -1, -1, u"0.100000001"},
             {English, 4503599627370497, 0, false, -1, -1, u"4503599627370497"},
             {English, 1e22, 0, true, -1, -1, u"10,000,000,000,000,000,000,000"},
             {English, 255, 0, true, 16, -1, u"0xff"},
             {English, 5, 0, true, 2, -1, u"101"},
             {English, 7, 0, true, -1, 3, u"007"},
             {English, 7, 2, true, -1, 3, u"7.00"},
             {English, 7, 0, true, -1, 4, u"0,007"},
             {German, -1234.5, 1, true, -1, -1, u"minus 1.234,5%%d%n"},
             {English, 1, 21, true, -1, -1, u""},
             {English, 1, 0, true, 1, -1, u""},
             {English, 1, 0, true, 17, -1, u""},
             {English, 1e62, 0, false, -1, -1, u""},
             {English, 1e47, 0, true, -1, -1, u""},
             {English, std::numeric_limits<double>::quiet_NaN(), 0, true, -1, -1, u""},
             {English, std::numeric_limits<double>::infinity(), 0, true, -1, -1, u""},
         }) {
        Speak(each.language);
        StringTable table;
        table.zeroPadding = 1;
        table.minimumDigits = each.minimumDigits;
        wpstring text;
        const bool isWritten = table.FormatNumber(text, each.value, each.decimals, each.isGrouped, each.radix);
        // The pointer is turned into a view here, so this compares contents: the result must be
        // true exactly where a text is expected.
        EXPECT_EQ(isWritten, each.text != std::u16string_view()) << each.value;
        EXPECT_EQ(text, each.text) << platform::ToUtf8(text.AsView());
    }
    // Digits and separators belong to the language, so without one even a plain 1 cannot be
    // written.
    UnloadStringTableInfo();
    wpstring text;
    EXPECT_FALSE(StringTable().FormatNumber(text, 1, 0, true, 10));
}

// The reasons come from different depths. Reasons 1 to 3 concern the reference itself: no usable
// table, an unknown token, a table that is not there. Reasons 4 and 5 are the same troubles behind
// a redirect, 6 is a missing value and 7 a template that cannot be understood.
TEST_F(StringInfoTest, SaysWhyThereIsNoText) {
    Put(Labels, {{"Plain", Entry(u"Cancel")},
                 {"Value", Entry(u"<A> of <B>")},
                 {"Broken", Entry(u"^nothing")},
                 {"There", Redirect(Common)},
                 {"Nowhere", Redirect(Common)},
                 {"NoTable", Redirect(0x25000099)},
                 {"Ring", Redirect(Common)}});
    // Ring leads from Labels to Common and back again. It must come to an end, and it counts as
    // rendered with an empty text.
    Put(Common, {{"There", Entry(u"from afar")}, {"Ring", Redirect(Labels)}});
    struct Case {
        StringInfo text;
        int reason;
        const char* shown;
    };
    StringInfo half = Text("Value");
    // B is left without a value.
    half.SetVariableInt(StringHash("A"), 1);
    StringInfo noTable;
    // Set by id and not by key, so the reference gets past the map and fails at the table.
    noTable.SetRaw(StringHash("Plain"), 0x25000099);
    for (const Case& each : std::initializer_list<Case>{
             {Text("Plain"), 0, "Cancel"},
             {Text("There"), 0, "from afar"},
             {Text("Ring"), 0, ""},
             {StringInfo(), 1, "<string table error; token: 0x00000000 tableDID: 0x00000000>"},
             {Text("Plain", string_table::Language), 1, nullptr},  // leads to no string table
             {Text("Missing"), 2, nullptr},
             {noTable, 3, nullptr},
             {Text("Nowhere"), 4, nullptr},
             {Text("NoTable"), 5, nullptr},
             {half, 6, nullptr},
             {Text("Broken"), 7, nullptr},
         }) {
        wpstring shown, checked;
        EXPECT_EQ(each.text.Render(shown), each.reason == 0);
        EXPECT_EQ(static_cast<int>(each.text.RenderChecked(checked, false)), each.reason);
        // IsValid looks no further than the token in its own table. A bad redirect, a missing
        // value or a broken template does not make a reference invalid.
        EXPECT_EQ(each.text.IsValid(), each.reason == 0 || each.reason > 3);
        // Where no text is given, just the beginning of the message is compared, because the
        // numbers in it differ.
        if (each.shown) {
            EXPECT_EQ(Shown(each.text), each.shown);
        } else {
            EXPECT_TRUE(Shown(each.text).starts_with("<string table error; token: 0x"));
        }
    }
    wpstring checked;
    // The checked form has a message of its own, which names the reason as well.
    StringInfo().RenderChecked(checked, false);
    EXPECT_EQ(checked, u"<could not render string: table 0x00000000 token 0x00000000. Reason = 1>");
}

TEST_F(StringInfoTest, ShowsLiteralTextsAsTheyAre) {
    Put(Labels, {{"Hello", Entry(u"Hello, <WHO>!")}});
    StringInfo name;
    // The escaped brackets are text and the others a tag. ToString drops the tag, while
    // GetLiteral(true) takes away the escapes and keeps it.
    name.SetLiteral(uR"(Eva \[1\] [F])");
    EXPECT_EQ(Shown(name), "Eva [1]");
    EXPECT_EQ(name.GetLiteral(true), u"Eva [1] [F]");
    // The new tag takes the place of [F] instead of being added behind it.
    name.AddAgreementTags(true);
    EXPECT_EQ(name.ToString(true), u"Eva [1] [Mv]");

    // Whatever somebody types, it stays his own text.
    const wpstring typed = uR"([x {a|b} ^#1: \q %s%n {{item}})";
    StringInfo hello = Text("Hello");
    hello.SetVariableLiteral(StringHash("WHO"), typed);
    EXPECT_EQ(hello.ToString(), wpstring::Concat(wpstring::Concat(u"Hello, ", typed), u"!"));
    hello.SetVariableStringInfo(StringHash("WHO"), name);
    EXPECT_EQ(Shown(hello), "Hello, Eva [1]!");
}

// A reference in its packed form.
std::vector<uint8_t> Pack(const StringInfo& text) {
    std::vector<uint8_t> bytes(text.GetPackSize());
    EXPECT_EQ(text.Pack(bytes), bytes.size());
    return bytes;
}

// Values are written and read back in each of their forms, on their own and nested. The first
// sizes are checked by hand, so that writer and reader cannot drift away from the format together.
TEST_F(StringInfoTest, PacksAndUnPacks) {
    StringInfo text;
    text.SetRaw(0x11223344, Labels);
    // An empty reference has three words: the token, the table and the number of values.
    EXPECT_EQ(Pack(text).size(), 12u);
    text.SetVariableInt(1, -2);
    // Lowest byte first: the token, the table 0x25000001, one value, and then its name 1, its kind
    // 2 and the number -2.
    EXPECT_EQ(Pack(text), (std::vector<uint8_t>{0x44, 0x33, 0x22, 0x11, 1, 0, 0, 0x25, 1,    0,    0,    0,  //
                                                1,    0,    0,    0,    2, 0, 0, 0,    0xFE, 0xFF, 0xFF, 0xFF}));
    StringInfo real;
    real.SetVariableFloatFormatted(1, 1.5, 2, true, 10);
    EXPECT_EQ(Pack(real).size(), 36u);

    text.SetVariableIntFormatted(2, -3, false, 16);
    text.SetVariableUInt(3, 4'000'000'000);
    text.SetVariableUIntFormatted(4, 5, true, 2);
    text.SetVariableInt64(5, -6'000'000'000);
    text.SetVariableInt64Formatted(6, 7, false, -1);
    text.SetVariableUInt64(7, 0xFFFFFFFFFFFFFFFF);
    text.SetVariableUInt64Formatted(8, 9, false, -1);
    text.SetVariableFloat(9, 0.1, 3);
    text.SetVariableStringInfo(10, real);
    text.SetVariableLiteral(11, u"[Eva]");
    // The values lie in 47 slots by the remainder of their names, so 48 shares its slot with 1.
    text.SetVariableInt(1 + 47, 12);  // packed before 1, which is older
    text.SetVariableInt(1 + 47, 13);
    const std::vector<uint8_t> bytes = Pack(text);
    StringInfo read;
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read, text);
    // The names 1 to 11 and 48 make twelve. The second value for 48 has replaced the first.
    EXPECT_EQ(read.VariableCount(), 12u);
    // Just the sizes are compared, because values that share a slot may change places when they
    // are read.
    EXPECT_EQ(Pack(read).size(), bytes.size());
    read.SetVariableInt(5, 0);
    EXPECT_FALSE(read == text);

    // Cuts of one to three bytes are left out of the loop.
    for (size_t length = 0; length + 3 < bytes.size(); length++)
        EXPECT_FALSE(StringInfo().UnPack(std::span(bytes).first(length))) << length;
}

TEST_F(StringInfoTest, SurvivesHostileReferences) {
    // An unknown kind has no value; what follows it is read all the same.
    const std::vector<uint8_t> unknown = {0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0,
                                          8, 0, 0, 0, 2, 0, 0, 0, 2, 0, 0, 0, 5, 0, 0, 0};
    StringInfo text;
    ASSERT_TRUE(text.UnPack(unknown));
    // The count in the bytes is two, but the value of kind 8 is dropped. That the one behind it is
    // read from the right place shows that an unknown kind takes up no bytes after its name and
    // kind.
    EXPECT_EQ(text.VariableCount(), 1u);

    // A reference in a reference in a reference ...
    const auto nest = [](size_t levels) {
        std::vector<uint8_t> bytes;
        for (; levels > 0; levels--)
            for (const uint8_t byte : {0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 7, 0, 0, 0, 9, 0, 0, 0})
                bytes.push_back(byte);
        bytes.resize(bytes.size() + 12);
        return bytes;
    };
    EXPECT_TRUE(StringInfo().UnPack(nest(64)));
    // The limit is 64 levels. The much deeper one below has to be refused at the same point
    // instead of being followed to its end.
    EXPECT_FALSE(StringInfo().UnPack(nest(65)));
    EXPECT_FALSE(StringInfo().UnPack(nest(100'000)));

    // ... or made here, each twice as long as the one before.
    Put(Labels, {{"Twice", Entry(u"<X> and <X>")}});
    StringInfo grown = Text("Twice");
    grown.SetVariableInt(StringHash("X"), 1);
    for (int i = 0; i < 100; i++) {
        // The copy is needed because grown is both the text that is inserted and the one that
        // takes it.
        const StringInfo before = grown;
        grown.SetVariableStringInfo(StringHash("X"), before);
    }
    // After n steps the text would hold 2^n ones, so a hundred steps could never be written out.
    // The rendering must stop early.
    EXPECT_LT(grown.ToString().Length(), 1'000'000u);
    // What can be built here must also be readable, so setting a value has to respect the limit on
    // levels that UnPack applies.
    EXPECT_TRUE(StringInfo().UnPack(Pack(grown)));

    // As many values as there can be, in the order that is the worst for us.
    std::vector<uint8_t> many(12 + 0x7FFF * 12);
    many[8] = 0xFF, many[9] = 0x7F;
    for (uint32_t i = 0; i < 0x7FFF; i++) {
        // The first 700 names have the remainder 46, the next 700 have 45, and so on down to 0,
        // since i / 700 ends at 46. No name comes twice, as each i has a multiple of 47 of its
        // own. So the slots are filled from the last to the first, with long chains in each.
        const uint32_t name = (46 - i / 700) + i * 47;
        std::memcpy(&many[12 + i * 12], &name, 4);
        many[16 + i * 12] = 2;
    }
    EXPECT_TRUE(StringInfo().UnPack(many));
}

// The reference needs Labels for itself and Common for its variable, hence two tables. Redirects
// are gathered apart from these, for one table at a time.
TEST_F(StringInfoTest, NamesTheTablesThatItNeeds) {
    Put(Labels, {{"A", Redirect(Common)}});
    Put(Common, {{"A", Entry(u"a")}});
    StringInfo text = Text("A");
    text.SetVariableTokenInTable(1, StringHash("A"), CommonKey);
    QualifiedDataIDSet tables, redirects;
    text.CollectDataIDs(tables);
    text.CollectRedirects(redirects, Labels);
    EXPECT_EQ(tables.Count(), 2u);
    EXPECT_EQ(redirects.Count(), 1u);

    struct Listener : RequestCallback {
        void OnComplete(uint32_t, RequestStatus result, uint32_t value) override { status = result, userValue = value; }
        RequestStatus status = RequestStatus::Pending;
        uint32_t userValue = 0;
    } listener;
    // An empty reference has no table to ask for, so the request is refused.
    EXPECT_FALSE(StringInfo().RequestLoad(listener, 1));
    StringInfo literal;
    literal.SetLiteral(u"x");
    // A literal needs no table, so the listener is called before RequestLoad returns.
    EXPECT_TRUE(literal.RequestLoad(listener, 2));
    EXPECT_EQ(listener.userValue, 2u);
    EXPECT_EQ(listener.status, RequestStatus::Loaded);
}

TEST_F(StringInfoTest, ReadsItselfFromDocuments) {
    struct Names : DataNames {
        PString NameOf(DataID id, uint32_t) const override { return id == Labels ? "labels.stt" : ""; }
        // Answers for one type alone, so the reader has to ask for the name as that of a string
        // table.
        DataID Find(const PString& name, uint32_t type) const override {
            return name == "labels.stt" && type == StringTable::Type ? Labels : 0;
        }
    } names;
    DataNames::Install(&names);
    PFileNode node;
    StringInfo text;
    PString token, table;
    // The unknown entry in the middle is passed over, and the keys may be written in small
    // letters.
    ASSERT_TRUE(PFileParser().ParseString(node, "stringtable [ labels.stt ] other [ 1 ] STRINGTOKEN [ ID_Hello ]"));
    EXPECT_TRUE(text.FromText(node, token));
    EXPECT_EQ(token, "ID_Hello");
    EXPECT_EQ(text.GetToken(), StringHash("ID_Hello"));
    EXPECT_TRUE(text.GetTableName(table));
    EXPECT_EQ(table, "labels.stt");
    // A token is a single word. Two of them are refused, and the error is noted in the document.
    ASSERT_TRUE(PFileParser().ParseString(node, "STRINGTOKEN [ a b ]"));
    EXPECT_FALSE(text.FromText(node, token));
    EXPECT_EQ(node.Diagnostics()->errors, 1u);
    // The installed object is local to this test and must be withdrawn before it goes.
    DataNames::Install(nullptr);
}

TEST_F(StringInfoTest, KeepsTablesAsTheyArePacked) {
    StringTable table;
    table.radix = 16;
    table.minimumDigits = 2;
    table.zeroPadding = 0;
    for (uint32_t token = 1; token <= 100; token++)
        table.AddEntry(token, Entry(u"<A>, "));
    table.AddEntry(101, Entry(u"<PRE> <NAME>"));
    table.AddEntry(102, Entry(u"<NAME> <COUNT>"));
    // The first entry stays, which the rendering of token 1 below depends on.
    EXPECT_FALSE(table.AddEntry(1, Entry(u"another")));
    database.Put(Labels, table);

    const auto read = FetchData<StringTable>(Labels);
    ASSERT_TRUE(read);
    const auto copy = read->Clone();
    // The copy goes through the same checks as the table that was read, so a member that Clone
    // forgets shows up here.
    for (const StringTable* each : {read.Get(), static_cast<StringTable*>(copy.Get())}) {
        EXPECT_EQ(each->radix, 16);
        EXPECT_EQ(each->minimumDigits, 2);
        EXPECT_EQ(each->zeroPadding, 0);
        // The names of variables are kept where the entry needs them to tell roles apart, as PRE
        // and NAME do here.
        EXPECT_EQ(each->FindEntry(101)->variableNames.size(), 2u);
        EXPECT_EQ(each->FindEntry(102)->variableNames.size(), 0u);  // one role alone is none
        RenderedValues values;
        wpstring text;
        // Even without the value the pieces around it are written, so text is already ", " when
        // the next call appends to it.
        EXPECT_EQ(each->RenderPlain(text, 1, values), TextResult::NoValue);
        values.Add(StringHash("A"), u"7");
        EXPECT_EQ(each->RenderPlain(text, 1, values), TextResult::Rendered);
        EXPECT_EQ(each->AppendRawText(text, 1), TextResult::Rendered);
        // Three calls, one text: ", " without the value, then "7, " and then the raw pieces ", ".
        EXPECT_EQ(text, u", 7, , ");
    }

    std::vector<uint8_t> bytes(table.GetPackSize());
    table.Pack(bytes);
    // The cuts fall near the beginning, among the entries and just before the end.
    for (const size_t length : {size_t{3}, size_t{15}, size_t{60}, bytes.size() - 4})
        EXPECT_FALSE(StringTable().UnPack(std::span(bytes).first(length))) << length;
}

}  // namespace
