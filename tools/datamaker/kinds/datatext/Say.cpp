// Shows a text as the player sees it, with values from the command line.

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "client/data/DIDMapper.h"
#include "client/data/Database.h"
#include "client/data/file/DatFile.h"
#include "client/data/text/StringInfo.h"
#include "client/data/text/StringTableInfo.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"
#include "platform/CodePage.h"
#include "tools/datamaker/Command.h"

namespace {

// The data file of a language alone. Where the client has maps that lead to the language, this one makes them up.
class LanguageFile : public Database {
public:
    bool Open(const std::string& path) {
        DatFileOpenDesc desc;
        desc.name = path.c_str();
        desc.flags = DatReadOnly;
        if (!file.Open(desc)) return false;
        CreateTypeCaches();
        // Look-ups of the language begin at this id, which MakeMap answers with a map of its own.
        SetRootMapID(RootMap);
        return true;
    }
    // Close runs here because the file and the overrides of this class are gone by the time the
    // base's destructor runs.
    ~LanguageFile() override { Close(); }

protected:
    bool HasInFile(const QualifiedDataID& id) override { return file.FindFile(id.id); }
    // A map is made in memory whatever the file holds; records of other types are read from the
    // file.
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override {
        return id.type == DIDMapper::Type ? MakeMap(id.id, out) : file.ReadFile(id.id, out);
    }
    bool WriteToFile(const QualifiedDataID&, uint64_t, std::span<const uint8_t>) override { return false; }
    bool RemoveFromFile(const QualifiedDataID&) override { return false; }

private:
    static constexpr DataID RootMap = 0x28000000;

    // Makes a chain of two steps: the root map 0x28000000 leads StringTables to 0x28000001, and a
    // map with any id but the root's leads Language to a StringTableInfo record found among the
    // ids of the file. So the language is found whatever id it has.
    bool MakeMap(DataID id, DatFileBuffer& out) {
        DIDMapper map;
        if (id == RootMap) map.IDs().Insert(id_map::StringTables, RootMap + 1);
        for (const uint32_t each : file.GetFileIds()) {
            if (id != RootMap && TypeOfDataID(each) == StringTableInfo::Type)
                map.IDs().Set(string_table::Language, each);
        }
        // The buffer is made to the packed size, so the size has to be asked for before Pack
        // writes.
        out.length = map.GetPackSize();
        out.data = std::make_unique<uint8_t[]>(out.length);
        map.Pack({out.data.get(), out.length});
        return true;
    }

    DatFile file;
};

// "COUNT=3", "PRICE=2.50", "WHO=Eva [F]", or "WHO=@Guard" for a text of the same table.
bool SetValue(StringInfo& text, const std::string& argument) {
    // The first "=" divides name and value, so a value may hold more of them: "A=B=C" gives A the
    // value "B=C".
    const size_t sign = argument.find('=');
    if (sign == argument.npos) return false;
    const uint32_t name = StringHash(argument.substr(0, sign).c_str());
    const std::string value = argument.substr(sign + 1);
    char* end = nullptr;
    // `end` is left at the first character that is not part of a whole number. For "3" that is the
    // terminator, for "2.50" the point, and for "Eva" the start of the value.
    const long long whole = std::strtoll(value.c_str(), &end, 10);
    const size_t decimals = *end == '.' ? std::strspn(end + 1, "0123456789") : 0;
    if (value.starts_with('@')) {
        text.SetVariableToken(name, StringHash(value.c_str() + 1));
    } else if (!value.empty() && *end == 0) {
        text.SetVariableInt64(name, whole);
    } else if (decimals > 0 && end[decimals + 1] == 0) {
        // The count of decimals goes along with the number, because 2.5 alone would not tell that
        // "2.50" was written with two of them. For "2.50" `decimals` is 2, and end[3] has to be
        // the terminator.
        text.SetVariableFloat(name, std::strtod(value.c_str(), nullptr), static_cast<uint16_t>(decimals));
    } else {
        // What is neither a token nor wholly a number becomes a literal text. That includes an
        // empty value, "1." without decimals, and "3 coins".
        StringInfo literal;
        literal.SetLiteral(wpstring(platform::FromUtf8(value)));
        text.SetVariableStringInfo(name, std::move(literal));
    }
    return true;
}

// The result is the index, so the sentences must stand in the order of TextResult, and a new
// result needs a sentence here, or the read goes past the end of the array.
const char* Reason(TextResult result) {
    constexpr const char* reasons[] = {"",
                                       "this is no table of texts",
                                       "the table has no such text",
                                       "there is no such table",
                                       "the text should be in another table, which does not have it",
                                       "the text should be in another table, which is not there",
                                       "the text needs a value that is not given",
                                       "the text and its values do not make a sentence"};
    return reasons[static_cast<size_t>(result)];
}

bool Say(const Arguments& arguments) {
    LanguageFile file;
    if (!file.Open(arguments[0])) {
        std::fprintf(stderr, "%s: this is no data file, or another program is writing it\n", arguments[0].c_str());
        return false;
    }
    // A missing language is no reason to stop: a text that holds no numbers may still be shown.
    if (!LoadStringTableInfo()) std::fprintf(stderr, "%s: no language, and so no numbers\n", arguments[0].c_str());
    StringInfo text;
    // The table is looked up by its name among the object names of the file, while the token is
    // hashed just as SetValue hashes the names of values.
    text.SetRaw(StringHash(arguments[2].c_str()), ObjectNames(arguments[0]).Find(arguments[1]));
    for (size_t i = 3; i < arguments.size(); i++) {
        if (SetValue(text, arguments[i])) continue;
        std::fprintf(stderr, "%s: a value is written NAME=VALUE\n", arguments[i].c_str());
        return false;
    }
    wpstring shown;
    // RenderCore is called for its result, which gives the reason of a failure; the words that are
    // printed come from ToString.
    const TextResult result = text.RenderCore(shown, false);
    if (result == TextResult::Rendered) {
        std::printf("%s\n", platform::ToUtf8(text.ToString().AsView()).c_str());
    } else {
        std::fprintf(stderr, "%s %s: %s\n", arguments[1].c_str(), arguments[2].c_str(), Reason(result));
    }
    UnloadStringTableInfo();
    return result == TextResult::Rendered;
}

// Say reads arguments[0] to arguments[2] without looking at the count, so it must not run with
// fewer than three.
const Command say("say", "FILE TABLE TOKEN NAME=VALUE...", "shows a text of a language", 3, Say);

}  // namespace
