// Labels for the player: 100,000 texts, half of them with two values. The peer has the same texts as patterns of its
// own, and gets the values put in by hand.

#include <fmt/xchar.h>

#include "bench/Bench.h"
#include "client/data/text/StringInfo.h"
#include "client/data/text/StringTableInfo.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"
#include "tests/support/MemoryDatabase.h"

namespace {

constexpr uint32_t Labels = 100'000;
// Each text serves 100 labels.
constexpr uint32_t Entries = 1000;
constexpr DataID Table = 0x25000001, Language = 0x58000001;
constexpr uint32_t Count = StringHash("COUNT"), Owner = StringHash("OWNER");

struct Text {
    uint32_t token;
    std::u16string pattern;  // the peer's
    bool hasValues;
};

// Fills the database with the string table and the digits of the language, and returns the same
// texts as patterns. Texts with odd numbers have values.
std::vector<Text> MakeTexts(MemoryDatabase& database) {
    std::vector<Text> texts;
    StringTable table;
    for (uint32_t i = 0; i < Entries; i++) {
        const std::string number = std::to_string(i);
        const std::u16string name(number.begin(), number.end());
        Text& text = texts.emplace_back(Text{StringHash(("ID_Label_" + number).c_str()), {}, i % 2 == 1});
        StringTableEntry entry;
        if (text.hasValues) {
            // One piece more than there are variables: a value goes into each gap. Number 7 reads
            // "You have ", COUNT, " pieces of cloth number 7 from ", OWNER, ".".
            entry.pieces = {u"You have ", wpstring(u" pieces of cloth number " + name + u" from "), u"."};
            entry.variables = {Count, Owner};
            text.pattern = u"You have {} pieces of cloth number " + name + u" from {}.";
        } else {
            text.pattern = u"Choose what to do with the thing number " + name;
            entry.pieces = {wpstring(text.pattern)};
        }
        table.AddEntry(text.token, std::move(entry));
    }
    database.Put(Table, table);
    database.Map(string_table::Interface, id_map::StringTables, Table);

    StringTableInfo language;
    language.radix = 10;
    language.digits = u"0123456789";
    database.Put(Language, language);
    database.Map(string_table::Language, id_map::StringTables, Language);
    // Comes after both tables are stored and mapped, so that they can be found.
    LoadStringTableInfo();
    return texts;
}

// Sets only the token, the table and the values; the benchmark times ToString(), which gives the
// finished text. Numbers stay below 100,000 and fit the signed type.
StringInfo MakeLabel(const Text& text, uint32_t number) {
    StringInfo label;
    label.Set(text.token, string_table::Interface);
    if (text.hasValues) {
        label.SetVariableInt(Count, static_cast<int32_t>(number));
        label.SetVariableLiteral(Owner, u"Evangeline");
    }
    return label;
}

}  // namespace

int main() {
    MemoryDatabase database;
    const std::vector<Text> texts = MakeTexts(database);
    // Picks the text by the same remainder as the labels do, so format(i) must equal label i: 1007
    // takes text 7 and puts in 1007.
    const auto format = [&texts](uint32_t number) {
        const Text& text = texts[number % Entries];
        return text.hasValues ? fmt::format(text.pattern, number, std::u16string_view(u"Evangeline"))
                              : fmt::format(text.pattern);
    };

    std::vector<StringInfo> labels;
    for (uint32_t i = 0; i < Labels; i++)
        labels.push_back(MakeLabel(texts[i % Entries], i));
    // Every label is checked against the peer before the timing, so both are known to do the same
    // work.
    for (uint32_t i = 0; i < Labels; i++) {
        if (labels[i].ToString().AsView() != format(i)) return 1;
    }

    bench::Compare(
        "100,000 labels",
        [&] {
            for (const StringInfo& label : labels)
                bench::Keep(label.ToString());
        },
        [&] {
            for (uint32_t i = 0; i < Labels; i++)
                bench::Keep(format(i));
        });
    // Undoes LoadStringTableInfo() while the database still exists.
    UnloadStringTableInfo();
}
