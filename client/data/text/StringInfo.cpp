/*
 * Holds a text either as a literal or as a token of a string table with variables, and renders it
 * on demand. RenderCore formats the variables first, going down into nested texts in the same way,
 * and then lets the table fill them in. Escapes are undone only by Render, after the whole text is
 * put together. Variables are kept in bucket order, which SetVariable and ReadVariables both
 * maintain and which Serialize writes out as it stands. Nesting is limited when a variable is set
 * as well as when one is packed or read.
 */
#include "client/data/text/StringInfo.h"

#include <algorithm>
#include <bit>
#include <unordered_set>

#include "client/data/DataNames.h"
#include "client/data/Database.h"
#include "client/data/text/StringTableMetaLanguage.h"
#include "core/document/PFileNode.h"
#include "core/ids/Maps.h"

namespace {

using Language = StringTableMetaLanguage;

// An id of another type becomes 0, which stands for no table in the rest of the code.
DataID OnlyStringTable(DataID id) {
    return TypeOfDataID(id) == StringTable::Type ? id : 0;
}

// Packed variables are those of a hash table of this size, bucket after bucket.
uint32_t BucketOf(uint32_t name) {
    // Both the place of a variable and the packed order hang on this number; another size would
    // change the bytes that are written.
    return name % HashPrimeTable::Next(32);
}

}  // namespace

StringInfo::StringInfo(const TextReference& text) {
    if (text.token) {
        Set(text.token, text.table);
    } else {
        SetLiteral(text.literal, true);
    }
}

void StringInfo::Set(uint32_t newToken, uint32_t tableKey) {
    token = newToken;
    SetTable(tableKey);
}

void StringInfo::SetTable(uint32_t tableKey) {
    table = OnlyStringTable(MapDataID(tableKey, id_map::StringTables));
}

void StringInfo::SetRaw(uint32_t newToken, DataID newTable) {
    token = newToken;
    table = OnlyStringTable(newTable);
}

void StringInfo::SetTableByName(const wpstring& fileName) {
    // A name that leads to no string table leaves the present table in place, unlike SetTable,
    // which sets it to 0 for an id of another type.
    if (const DataID found = OnlyStringTable(FindDataIDByNameOfType(fileName.ToNarrow(), StringTable::Type)))
        table = found;
}

void StringInfo::SetByName(uint32_t newToken, const wpstring& fileName) {
    token = newToken;
    SetTableByName(fileName);
}

bool StringInfo::GetTableName(PString& name) const {
    if (table == 0) return false;
    name = GetDataIDNameOfType(table, StringTable::Type);
    return !name.IsEmpty();
}

void StringInfo::SetLiteral(const wpstring& text, bool isEscaped) {
    // From here on the literal wins over the token and table, which keep their values.
    isLiteral = true;
    literal = isEscaped ? Language::Escape(text) : text;
}

wpstring StringInfo::GetLiteral(bool keepTags) const {
    // Flags are stripped while the text is still escaped, the same order as in rendering.
    return Language::Unescape(keepTags ? literal : Language::StripFlags(literal));
}

void StringInfo::AddAgreementTags(bool isMasculine) {
    literal = Language::MakeItemName(literal, isMasculine);
}

void StringInfo::Clear() {
    token = 0;
    table = 0;
    isLiteral = false;
    ClearVariables();
}

void StringInfo::SetVariableFloat(uint32_t name, double value, uint16_t decimals) {
    // The bits of the double travel in the integer field that the other kinds of numbers use;
    // FormatVariable turns them back.
    SetVariable({name, Kind::Float, decimals, 1, -1, std::bit_cast<int64_t>(value), nullptr});
}

void StringInfo::SetVariableFloatFormatted(uint32_t name, double value, uint16_t decimals, bool isGrouped,
                                           int16_t radix) {
    SetVariable({name, Kind::FloatFormatted, decimals, isGrouped, radix, std::bit_cast<int64_t>(value), nullptr});
}

void StringInfo::SetVariableToken(uint32_t name, uint32_t valueToken) {
    StringInfo value;
    // The variable gets the table as it is now; one that is set later does not reach it. If there
    // is none yet, the token is looked up in the surrounding table when rendered.
    value.SetRaw(valueToken, table);
    SetVariableStringInfo(name, std::move(value));
}

void StringInfo::SetVariableTokenInTable(uint32_t name, uint32_t valueToken, uint32_t tableKey) {
    StringInfo value;
    value.Set(valueToken, tableKey);
    SetVariableStringInfo(name, std::move(value));
}

void StringInfo::SetVariableLiteral(uint32_t name, const wpstring& text) {
    StringInfo value;
    value.SetLiteral(text, true);
    SetVariableStringInfo(name, std::move(value));
}

void StringInfo::SetVariableStringInfo(uint32_t name, StringInfo value) {
    // A value that is too deep is replaced by an empty one. What passes has at most MostLevels - 1
    // levels below it, so this text ends with no more than MostLevels.
    if (value.Levels() >= MostLevels) value = StringInfo();
    SetVariable({name, Kind::Reference, 0, 1, -1, 0, std::make_shared<const StringInfo>(std::move(value))});
}

void StringInfo::SetVariable(StringVariable variable) {
    if (variables.empty()) variables.reserve(4);
    // This finds the front of the variable's bucket. Equal names share a bucket, so an older value
    // cannot stand before that point and the search may start there.
    const auto place = std::ranges::lower_bound(variables, BucketOf(variable.name), {},
                                                [](const StringVariable& each) { return BucketOf(each.name); });
    const auto old = std::ranges::find(place, variables.end(), variable.name, &StringVariable::name);
    if (old == variables.end()) {
        variables.insert(place, std::move(variable));
    } else {
        // The old entry moves to the front of the bucket and the ones before it move back by one:
        // setting z among x, y, z gives z, x, y. A new name is inserted at the same spot.
        std::rotate(place, old, old + 1);
        *place = std::move(variable);
    }
}

// Levels of references below this one.
uint32_t StringInfo::Levels() const {
    // Numbers add nothing, so a text with only numbers has 0 levels, and one that refers to such a
    // text has 1.
    uint32_t levels = 0;
    for (const StringVariable& each : variables) {
        if (each.reference) levels = std::max(levels, each.reference->Levels() + 1);
    }
    return levels;
}

wpstring StringInfo::ToString(bool keepTags) const {
    wpstring text;
    Render(text, keepTags);
    return text;
}

bool StringInfo::Render(wpstring& out, bool keepTags) const {
    // On failure, out holds the error text of RenderCore, which ToString passes on to its caller.
    if (RenderCore(out, keepTags) != TextResult::Rendered) return false;
    out = Language::Unescape(std::move(out));
    return true;
}

// A token without a table is looked up in that of the text around it.
TextResult StringInfo::RenderCore(wpstring& out, bool keepTags, DataID outerTable) const {
    if (isLiteral) {
        // The literal comes out still escaped. A nested text that was unescaped here would be
        // unescaped a second time together with the text around it.
        out = keepTags ? literal : Language::StripFlags(literal);
        return TextResult::Rendered;
    }
    const DataID usedTable = token && !table ? outerTable : table;
    TextResult result = TextResult::NoReference;
    if (token && usedTable) {
        // The handle keeps the table alive while the variables are formatted and the text is
        // rendered.
        if (const RefHandle<StringTable> texts = FetchData<StringTable>(usedTable)) {
            RenderedValues values;
            values.Reserve(variables.size());
            for (const StringVariable& each : variables)
                values.Add(each.name, FormatVariable(each, *texts, usedTable));
            result = texts->Render(out, token, values);
        } else {
            result = TextResult::NoTable;
        }
    }
    // The error text takes the place of whatever was rendered. A text with neither literal nor
    // token ends here too, as NoReference.
    if (result != TextResult::Rendered) {
        out.Format(u"<string table error; token: 0x%08X tableDID: 0x%08X>", token, usedTable);
    } else if (!keepTags) {
        out = Language::StripFlags(std::move(out));
    }
    return result;
}

// A number that cannot be written leaves an empty place in the text.
wpstring StringInfo::FormatVariable(const StringVariable& variable, const StringTable& texts, DataID usedTable) {
    wpstring text;
    if (variable.reference) {
        // Tags are kept whatever the outer caller asked for, and go when the outer text is
        // stripped. The result is not looked at: a nested text that fails shows its error text
        // within the outer one.
        variable.reference->RenderCore(text, true, usedTable);
        return text;
    }
    double value = static_cast<double>(variable.number);
    if (variable.IsFloat()) {
        // The value is narrowed to single precision before it is written, so about seven
        // significant digits hold.
        value = static_cast<float>(std::bit_cast<double>(variable.number));
    } else if (variable.kind == Kind::UInt64 || variable.kind == Kind::UInt64Formatted) {
        // Without the cast, a number with its top bit set would come out negative: all bits set is
        // -1 when signed, but the largest uint64_t here.
        value = static_cast<double>(static_cast<uint64_t>(variable.number));
    }
    (void)texts.FormatNumber(text, value, variable.decimals, variable.isGrouped != 0, variable.radix);
    return text;
}

TextResult StringInfo::RenderChecked(wpstring& out, bool keepTags) const {
    wpstring text;
    const TextResult result = RenderCore(text, keepTags);
    if (result == TextResult::Rendered) {
        out.Format(u"(%s)", text);
    } else {
        // The error text from RenderCore stays behind in the local string; this one gives the
        // reason as well.
        out.Format(u"<could not render string: table 0x%08X token 0x%08X. Reason = %d>", table, token, result);
    }
    return result;
}

bool StringInfo::IsValid(bool isDeep) const {
    if (isLiteral) return true;
    if (token == 0) return false;
    const RefHandle<StringTable> texts = FetchData<StringTable>(table);
    if (!texts || !texts->FindEntry(token)) return false;
    // Only references can fail the deep check; numbers pass.
    return !isDeep || std::ranges::all_of(variables, [](const StringVariable& each) {
        return !each.reference || each.reference->IsValidDeep();
    });
}

bool StringInfo::Equals(const StringInfo& other) const {
    if (this == &other) return true;
    if (token != other.token || table != other.table || isLiteral != other.isLiteral) return false;
    if (isLiteral) return literal == other.literal;
    // The order is left out of account, because variables of one bucket stand by when they were
    // set, not by name.
    return variables.size() == other.variables.size() && std::ranges::is_permutation(variables, other.variables);
}

bool StringInfo::StringVariable::operator==(const StringVariable& other) const {
    // Floats are compared by their bits, so 0.0 and -0.0 differ. Shared references are equal at
    // once; others are compared by content, down through their own variables.
    return name == other.name && kind == other.kind && decimals == other.decimals && isGrouped == other.isGrouped &&
           radix == other.radix && number == other.number &&
           (reference == other.reference || (reference && other.reference && *reference == *other.reference));
}

uint32_t StringInfo::Hash(uint32_t bucketCount) const {
    if (isLiteral) return literal.Hash() % bucketCount;
    // Variables do not count, so texts that differ only in them share a bucket, while equal texts
    // always meet. With 10 buckets, table 27 and token 15 give 7 + 5 = 12, thus 2. The bucket
    // count must not be 0.
    return (table % bucketCount + token % bucketCount) % bucketCount;
}

void StringInfo::CollectDataIDs(QualifiedDataIDSet& out) const {
    if (isLiteral) return;
    out.Add(table);
    for (const StringVariable& each : variables) {
        if (each.reference) each.reference->CollectDataIDs(out);
    }
}

void StringInfo::CollectRedirects(QualifiedDataIDSet& out, DataID ofTable) const {
    // Only a text of the given table is looked up, but the nested ones are searched in either
    // case, since each may have a table of its own.
    if (table == ofTable) {
        const RefHandle<StringTable> texts = FetchData<StringTable>(table);
        const StringTableEntry* const entry = texts ? texts->FindEntry(token) : nullptr;
        if (entry) out.Add(entry->redirect);
    }
    for (const StringVariable& each : variables) {
        if (each.reference) each.reference->CollectRedirects(out, ofTable);
    }
}

bool StringInfo::RequestLoad(RequestCallback& callback, uint32_t userValue) const {
    if (isLiteral) {
        // A literal needs no data, so the callback runs before this method returns, and the caller
        // must be ready for it.
        callback.OnComplete(0, RequestStatus::Loaded, userValue);
        return true;
    }
    Database* const database = GetDatabase();
    // When this gives false, the callback has not been called and no request was made.
    if (!database || token == 0 || table == 0) return false;
    QualifiedDataIDSet tables;
    // The tables of nested texts are part of the same request.
    CollectDataIDs(tables);
    database->RequestSet(request_kind::Ordinary, tables, &callback, userValue);
    return true;
}

bool StringInfo::FromText(const PFileNode& node, PString& tokenName) {
    for (const RefHandle<PFileNode>& child : node.Children()) {
        const bool isTable = child->ValueIs("STRINGTABLE");
        // An unknown keyword is only warned of and skipped, while a known one without a value ends
        // the reading. What earlier children have set stays set then.
        if (!isTable && !child->ValueIs("STRINGTOKEN")) {
            child->ReportWarning("unknown keyword");
            continue;
        }
        PFileNode* const value = child->GetSingleChild();
        const PString text = value ? value->GetString() : PString();
        if (text.IsEmpty()) {
            child->ReportError(isTable ? "corrupt string table filename data" : "corrupt string token data");
            return false;
        }
        if (isTable) {
            SetTableByName(text.ToWide());
        } else {
            tokenName = text;
            // The token is only a hash, so the name itself goes back to the caller separately.
            token = StringHashOfPString(text);
        }
    }
    return true;
}

bool StringInfo::Serialize(PackCursor& cursor, uint32_t levels) {
    // The local copies serve both directions: when writing they carry the values out, when reading
    // they receive them. The head is token, table, count and literal flag; the literal follows
    // only if the flag is set, then the variables.
    auto count = static_cast<uint16_t>(variables.size());
    auto literalFlag = static_cast<uint16_t>(isLiteral);
    if (!PackUInt32(cursor, token) || !PackUInt32(cursor, table) || !PackUInt16(cursor, count) ||
        !PackUInt16(cursor, literalFlag)) {
        return false;
    }
    isLiteral = literalFlag != 0;
    table = OnlyStringTable(table);
    if (isLiteral && !PackWideString(cursor, literal)) return false;
    // The count is taken as signed, so 0x8000 and above turn negative and no variable is read.
    if (cursor.IsUnPacking()) return ReadVariables(cursor, static_cast<int16_t>(count), levels);
    for (StringVariable& each : variables)
        each.Serialize(cursor, levels);
    return true;
}

// Puts them where setting them one by one would, in less time.
bool StringInfo::ReadVariables(PackCursor& cursor, int32_t count, uint32_t levels) {
    std::vector<StringVariable> read;
    for (; count > 0; count--) {
        StringVariable& variable = read.emplace_back();
        // The present variables are not touched until everything is read, so a failure here leaves
        // them as they were.
        if (!variable.Serialize(cursor, levels)) return false;
        // A variable of unknown kind still counts as one of those announced, but is not kept.
        if (!variable.IsKnown()) read.pop_back();
    }
    if (read.empty()) return true;
    // Setting one by one puts the newest at the front of its bucket, so the last read must come
    // first and the present ones last. The sort is stable and keeps that order within a bucket; of
    // equal names, the first stays. Reading x1, y, x2 into a bucket that holds z gives x2, y, x1,
    // z, and then x2, y, z.
    std::ranges::reverse(read);
    std::ranges::move(variables, std::back_inserter(read));
    std::ranges::stable_sort(read, {}, [](const StringVariable& each) { return BucketOf(each.name); });
    std::unordered_set<uint32_t> names;
    std::erase_if(read, [&names](const StringVariable& each) { return !names.insert(each.name).second; });
    variables = std::move(read);
    return true;
}

// Of a kind that nobody knows, there is nothing behind the head. The odd kinds of numbers say how they are written.
bool StringInfo::StringVariable::Serialize(PackCursor& cursor, uint32_t levels) {
    if (!PackUInt32(cursor, name) || !PackUInt16(cursor, kind)) return false;
    cursor.Align();
    if (kind == Kind::Reference) {
        // Reading fills a fresh object, so a nested text that others share is not changed. Writing
        // needs the cast only because one method serves both directions.
        const auto nested =
            cursor.IsUnPacking() ? std::make_shared<StringInfo>() : std::const_pointer_cast<StringInfo>(reference);
        // Each nested text gets one level less, which bounds the recursion whatever the data hold:
        // with 2 levels, a text may hold a text that holds a text, and a reference in the
        // innermost is refused.
        if (levels == 0 || !nested->Serialize(cursor, levels - 1)) return false;
        reference = nested;
    } else if (IsKnown()) {
        const bool isSigned = kind == Kind::Int || kind == Kind::IntFormatted;
        const bool isShort = isSigned || kind == Kind::UInt || kind == Kind::UIntFormatted;
        if (!cursor.Copy(&number, isShort ? 4 : 8)) return false;
        // Four bytes fill only half of the number. The cast carries the sign into the other half:
        // on a little-endian machine, 4294967295 becomes -1.
        if (isSigned) number = static_cast<int32_t>(number);
        if (IsFloat() && !PackUInt16(cursor, decimals)) return false;
        const bool hasFormat = static_cast<uint16_t>(kind) % 2 == 1;
        if (hasFormat && !(PackUInt32(cursor, isGrouped) && PackUInt16(cursor, radix))) return false;
    }
    cursor.Align();
    return true;
}
