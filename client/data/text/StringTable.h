#pragma once

// The texts of one part of the game, in the player's language, by their tokens: the hashes of their names.
//
// An entry is a row of pieces, with variables between them; StringTablePattern.h tells what may stand in it. It may
// also redirect: then the table that it names has the text, under the same token. Redirections are followed once, so
// tables may refer to each other.

#include <memory>
#include <memory_resource>
#include <vector>

#include "client/data/DataObject.h"
#include "client/data/text/StringTablePattern.h"
#include "core/HashTable.h"

// Why a text cannot be shown. Messages for developers have the numbers.
enum class TextResult : uint32_t {
    Rendered = 0,
    NoReference = 1,  // neither a literal text nor a token and a table
    NoEntry = 2,
    NoTable = 3,
    NoOtherEntry = 4,  // in the table that the entry redirects to
    NoOtherTable = 5,
    NoValue = 6,  // for a variable of the entry
    BadEntry = 7,
};

// The values of an entry's variables as texts, by the hashes of their names. They are few.
class RenderedValues {
public:
    void Reserve(size_t count) { values.reserve(count); }
    // The name is new.
    void Add(uint32_t name, wpstring text) { values.push_back({name, std::move(text)}); }
    const wpstring* Find(uint32_t name) const;

private:
    struct Value {
        uint32_t name;
        wpstring text;
    };
    std::byte room[256];  // enough for most texts
    std::pmr::monotonic_buffer_resource memory{room, sizeof(room)};
    std::pmr::vector<Value> values{&memory};
};

struct StringTableEntry final : PackObj {
    DataID redirect = 0;                  // the table that has the text; 0 when it is here
    std::vector<wpstring> pieces;         // the value of variable i comes behind piece i
    std::vector<uint32_t> variables;      // hashes of their names
    std::vector<wpstring> variableNames;  // known only where they matter

    bool Serialize(PackCursor& cursor) override;
    // Names matter when two of them are roles.
    bool HasRoleNames() const;
    // Read at the first call; the entry stays as it is from then on.
    const StringTablePattern& Pattern() const;

private:
    mutable std::shared_ptr<const StringTablePattern> pattern;
};

class StringTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::StringTable;
    // A request of this kind wants the table alone.
    static constexpr uint32_t RequestWithoutRedirects = 0x40000008;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;

    // False when the token is there already.
    bool AddEntry(uint32_t token, StringTableEntry entry);
    const StringTableEntry* FindEntry(uint32_t token) const { return entries.Find(token); }

    // Without a result, `out` is as it was.
    [[nodiscard]] TextResult Render(wpstring& out, uint32_t token, const RenderedValues& values) const;
    // Appends the pieces and the values as they are. Of a value that is missing nothing is shown, and the answer tells.
    TextResult RenderPlain(wpstring& out, uint32_t token, const RenderedValues& values) const;
    // Appends the pieces alone.
    TextResult AppendRawText(wpstring& out, uint32_t token) const;

    // In the form that the language wants, as far as the table has no own rules. A negative radix is the table's.
    [[nodiscard]] bool FormatNumber(wpstring& out, double value, uint32_t decimals, bool isGrouped,
                                    int16_t numberRadix) const;

    // Rules of the table's own; below 0 the language's hold.
    int16_t radix = -1;
    int16_t minimumDigits = -1;
    int32_t zeroPadding = -1;

private:
    // Where a token's text is, whichever table has it.
    struct Place {
        TextResult result;
        RefHandle<StringTable> otherTable;
        const StringTableEntry* entry = nullptr;
    };
    Place Locate(uint32_t token) const;

    uint32_t firstWord = 0;  // kept, but of no use to the client
    HashTable<uint32_t, StringTableEntry> entries{32};
};
