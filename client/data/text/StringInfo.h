#pragma once

// A text for the player, wherever it is stored, sent or held: no words of any language, but a token of a string table
// and the values that the text there shows. Or it is a literal text, which somebody typed or was named; that one is
// shown as it is, except that a tag at its end ("Eva [F]") only tells other texts how to speak of it.
//
// Values are numbers, or references themselves, down to 64 levels. They are kept in the order in which they are packed:
// by the remainder of their names' hashes, and the newest first among equals.

#include <memory>
#include <vector>

#include "client/data/text/StringTable.h"
#include "core/TextReference.h"

class PFileNode;
class RequestCallback;

class StringInfo : public PackObj {
public:
    StringInfo() = default;
    StringInfo(const TextReference& text);

    // Tables are given by their keys in the map of string tables. What is no string table counts as none.
    void Set(uint32_t newToken, uint32_t tableKey);
    void SetTable(uint32_t tableKey);
    void SetRaw(uint32_t newToken, DataID newTable);
    // By the name of the table's source. A name that is not known changes nothing.
    void SetTableByName(const wpstring& fileName);
    void SetByName(uint32_t newToken, const wpstring& fileName);
    // Token, table and values stay. Escaped, the text has no marks and no tag.
    void SetLiteral(const wpstring& text, bool isEscaped = false);
    // The tag for a name of that gender, in place of the one that is there.
    void AddAgreementTags(bool isMasculine);
    void Clear();

    uint32_t GetToken() const { return token; }
    DataID GetTable() const { return table; }
    bool GetTableName(PString& name) const;
    bool IsLiteral() const { return isLiteral; }
    wpstring GetLiteral(bool keepTags = false) const;

    // Values by the hashes of their names; a new one replaces the old. Plain numbers are grouped and have the table's
    // radix, as do all with a radix below 0.
    void SetVariableInt(uint32_t name, int32_t value) { SetNumber(name, Kind::Int, value); }
    void SetVariableUInt(uint32_t name, uint32_t value) { SetNumber(name, Kind::UInt, value); }
    void SetVariableInt64(uint32_t name, int64_t value) { SetNumber(name, Kind::Int64, value); }
    void SetVariableUInt64(uint32_t name, uint64_t value) {
        SetNumber(name, Kind::UInt64, static_cast<int64_t>(value));
    }
    void SetVariableIntFormatted(uint32_t name, int32_t value, bool isGrouped, int16_t radix) {
        SetNumber(name, Kind::IntFormatted, value, isGrouped, radix);
    }
    void SetVariableUIntFormatted(uint32_t name, uint32_t value, bool isGrouped, int16_t radix) {
        SetNumber(name, Kind::UIntFormatted, value, isGrouped, radix);
    }
    void SetVariableInt64Formatted(uint32_t name, int64_t value, bool isGrouped, int16_t radix) {
        SetNumber(name, Kind::Int64Formatted, value, isGrouped, radix);
    }
    void SetVariableUInt64Formatted(uint32_t name, uint64_t value, bool isGrouped, int16_t radix) {
        SetNumber(name, Kind::UInt64Formatted, static_cast<int64_t>(value), isGrouped, radix);
    }
    // Shown with the precision of a float.
    void SetVariableFloat(uint32_t name, double value, uint16_t decimals);
    void SetVariableFloatFormatted(uint32_t name, double value, uint16_t decimals, bool isGrouped, int16_t radix);
    // A token of the same table.
    void SetVariableToken(uint32_t name, uint32_t valueToken);
    void SetVariableTokenInTable(uint32_t name, uint32_t valueToken, uint32_t tableKey);
    // Levels that are too deep are left out.
    void SetVariableStringInfo(uint32_t name, StringInfo value);
    // The text has no meaning in the language, whatever stands in it.
    void SetVariableLiteral(uint32_t name, const wpstring& text);
    void SetVariableLiteralNarrow(uint32_t name, const PString& text) { SetVariableLiteral(name, text.ToWide()); }
    void ClearVariables() { variables.clear(); }
    uint32_t VariableCount() const { return static_cast<uint32_t>(variables.size()); }

    // The text in the player's language. There always is one: it may say what is missing.
    wpstring ToString(bool keepTags = false) const;
    // The same, and whether it is what was meant.
    bool Render(wpstring& out, bool keepTags = false) const;
    // Tells why not. Escapes are still in the text.
    TextResult RenderCore(wpstring& out, bool keepTags) const { return RenderCore(out, keepTags, 0); }
    // For developers: the text in brackets, or the reason by number.
    TextResult RenderChecked(wpstring& out, bool keepTags) const;

    // The entry exists; deep, so do those of all values.
    bool IsValid(bool isDeep = false) const;
    bool IsValidDeep() const { return IsValid(true); }
    // Two literal texts are equal whatever their values.
    bool Equals(const StringInfo& other) const;
    friend bool operator==(const StringInfo& a, const StringInfo& b) { return a.Equals(b); }
    // For tables whose keys are texts; values do not count.
    uint32_t Hash(uint32_t bucketCount) const;

    // The string tables that the text needs.
    void CollectDataIDs(QualifiedDataIDSet& out) const;
    // The tables to which entries of one table redirect.
    void CollectRedirects(QualifiedDataIDSet& out, DataID ofTable) const;
    // Calls back when the tables are loaded: at once for a literal text. False, and no call, when there is no text.
    bool RequestLoad(RequestCallback& callback, uint32_t userValue) const;

    // The keywords STRINGTABLE and STRINGTOKEN below the node. Errors are told there.
    [[nodiscard]] bool FromText(const PFileNode& node, PString& tokenName);

    // Reading adds to the values that are there.
    bool Serialize(PackCursor& cursor) override { return Serialize(cursor, MostLevels); }

private:
    static constexpr uint32_t MostLevels = 64;

    // Packed by these numbers.
    enum class Kind : uint16_t {
        Int = 2,
        IntFormatted = 3,
        Float = 4,
        FloatFormatted = 5,
        UInt = 6,
        UIntFormatted = 7,
        Reference = 9,
        Int64 = 10,
        Int64Formatted = 11,
        UInt64 = 12,
        UInt64Formatted = 13,
    };
    struct StringVariable {
        uint32_t name = 0;
        Kind kind{};
        uint16_t decimals = 0;
        uint32_t isGrouped = 1;
        int16_t radix = -1;
        int64_t number = 0;  // of a float, the bits of a double
        std::shared_ptr<const StringInfo> reference;

        bool IsKnown() const { return kind >= Kind::Int && kind <= Kind::UInt64Formatted && kind != Kind{8}; }
        bool IsFloat() const { return kind == Kind::Float || kind == Kind::FloatFormatted; }
        bool operator==(const StringVariable& other) const;
        bool Serialize(PackCursor& cursor, uint32_t levels);
    };

    bool Serialize(PackCursor& cursor, uint32_t levels);
    bool ReadVariables(PackCursor& cursor, int32_t count, uint32_t levels);
    TextResult RenderCore(wpstring& out, bool keepTags, DataID outerTable) const;
    static wpstring FormatVariable(const StringVariable& variable, const StringTable& texts, DataID usedTable);
    void SetNumber(uint32_t name, Kind kind, int64_t number, bool isGrouped = true, int16_t radix = -1) {
        SetVariable({name, kind, 0, isGrouped, radix, number, nullptr});
    }
    void SetVariable(StringVariable variable);
    uint32_t Levels() const;

    uint32_t token = 0;
    DataID table = 0;
    std::vector<StringVariable> variables;
    bool isLiteral = false;
    wpstring literal;
};
