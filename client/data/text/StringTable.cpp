/*
 * Packs string tables and turns a token with its values into text. A token goes through Locate,
 * which follows at most one redirection and answers with a Place; Render, RenderPlain and
 * AppendRawText work on the entry found there. Render hands the values to the entry's pattern,
 * while the other two join the pieces without looking at marks. FormatNumber stands apart: it
 * merges the rules of the caller, the table and the language, and it fails until a StringTableInfo
 * is current.
 */
#include "client/data/text/StringTable.h"

#include <algorithm>

#include "client/data/Database.h"
#include "client/data/text/NumberWriter.h"
#include "core/PackFields.h"

static const DataClass stringTable(StringTable::Type, NewDataObject<StringTable>);

namespace {

constexpr uint16_t NamesFollow = 0x8000;  // in the count of pieces

bool IsRole(const wpstring& name) {
    return name == u"PRE" || name == u"NAME" || name == u"MID" || name == u"POST";
}

// Each piece has a word in front that tells whether it has any text.
bool PackPieces(PackCursor& cursor, std::vector<wpstring>& pieces, uint32_t count) {
    if (cursor.IsUnPacking()) pieces.clear();
    for (uint32_t i = 0; i < count; i++) {
        wpstring& piece = cursor.IsUnPacking() ? pieces.emplace_back() : pieces[i];
        // On reading, the record's word replaces this one. An empty piece is packed as a zero word
        // without a string, so the pieces behind it keep their places.
        uint16_t hasText = !piece.IsEmpty();
        if (!PackUInt16(cursor, hasText)) return false;
        cursor.Align();
        if (hasText && !PackWideString(cursor, piece)) return false;
    }
    return true;
}

}  // namespace

const wpstring* RenderedValues::Find(uint32_t name) const {
    const auto found = std::ranges::find(values, name, &Value::name);
    return found == values.end() ? nullptr : &found->text;
}

bool StringTableEntry::HasRoleNames() const {
    return std::ranges::count_if(variableNames, IsRole) >= 2;
}

bool StringTableEntry::Serialize(PackCursor& cursor) {
    // On reading, this comes from a still empty entry and is overwritten by the record. On
    // writing, two pieces with variables named PRE and NAME give 0x8002.
    auto pieceCount = static_cast<uint16_t>(pieces.size() | (HasRoleNames() ? NamesFollow : 0));
    if (!PackUInt32(cursor, redirect) || !PackUInt16(cursor, pieceCount)) return false;
    if (!PackPieces(cursor, pieces, pieceCount & ~NamesFollow)) return false;
    cursor.Align();
    auto variableCount = static_cast<uint16_t>(variables.size());
    if (!PackUInt16(cursor, variableCount) || !PackElements(cursor, variables, variableCount)) return false;
    cursor.Align();
    // On reading, the flag alone decides, as the names are not there yet. Names without two roles
    // among them are not written, so they are lost when the table is read again.
    return !(pieceCount & NamesFollow) || PackFields(cursor, variableNames);
}

const StringTablePattern& StringTableEntry::Pattern() const {
    // Copies of an entry share a pattern that is already built, since just the pointer is copied.
    // Pieces or variables that change afterwards would not show in it.
    if (!pattern) {
        const auto valueCount = static_cast<uint32_t>(variables.size());
        pattern = std::make_shared<const StringTablePattern>(pieces, valueCount, variableNames);
    }
    return *pattern;
}

bool StringTable::Serialize(PackCursor& cursor) {
    constexpr uint32_t SmallestEntry = 14;  // its token, and an entry without anything
    if (!DataObject::Serialize(cursor) || !PackUInt32(cursor, firstWord) || !PackUInt16(cursor, radix) ||
        !PackUInt32(cursor, zeroPadding) || !PackUInt16(cursor, minimumDigits)) {
        return false;
    }
    cursor.Align();
    uint32_t count = entries.Count();
    if (!PackCount(cursor, count, SmallestEntry)) return false;
    if (!cursor.IsUnPacking()) {
        for (auto& node : entries) {
            PackUInt32(cursor, node.key);
            node.value.Serialize(cursor);
        }
        return true;
    }
    for (; count > 0; count--) {
        uint32_t token = 0;
        StringTableEntry entry;
        if (!PackUInt32(cursor, token) || !entry.Serialize(cursor)) return false;
        AddEntry(token, std::move(entry));
    }
    return true;
}

void StringTable::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    if (requestKind == RequestWithoutRedirects) return;
    for (const auto& node : entries)
        out.Add(node.value.redirect);
}

bool StringTable::CopyTo(DataObject& target) const {
    // The cast is unchecked, so the target must be a StringTable. It must also be another object
    // than this one, because Reset empties it before the entries are copied.
    auto& copy = static_cast<StringTable&>(target);
    copy.Reset();
    copy.SetID(GetID());
    copy.firstWord = firstWord;
    copy.radix = radix;
    copy.minimumDigits = minimumDigits;
    copy.zeroPadding = zeroPadding;
    for (const auto& node : entries)
        copy.AddEntry(node.key, node.value);
    return true;
}

void StringTable::Reset() {
    entries.Clear();
    firstWord = 0;
    radix = minimumDigits = -1;
    zeroPadding = -1;
}

bool StringTable::AddEntry(uint32_t token, StringTableEntry entry) {
    const bool isNew = entries.Insert(token, std::move(entry));
    entries.GrowIfCrowded();
    return isNew;
}

// An entry behind a redirection belongs to the other table. The handle in the Place keeps that
// table, so the Place must live as long as the entry is used. A redirect in the second entry is
// not followed; its own pieces count.
StringTable::Place StringTable::Locate(uint32_t token) const {
    const StringTableEntry* const own = FindEntry(token);
    if (!own) return {TextResult::NoEntry, {}};
    if (own->redirect == 0) return {TextResult::Rendered, {}, own};
    RefHandle<StringTable> other = FetchData<StringTable>(own->redirect);
    if (!other) return {TextResult::NoOtherTable, {}};
    const StringTableEntry* const entry = other->FindEntry(token);
    return {entry ? TextResult::Rendered : TextResult::NoOtherEntry, std::move(other), entry};
}

TextResult StringTable::Render(wpstring& out, uint32_t token, const RenderedValues& values) const {
    const Place place = Locate(token);
    if (!place.entry) return place.result;
    const std::vector<uint32_t>& names = place.entry->variables;
    // With 64-bit pointers this holds 32 views of 16 bytes each. More of them go to the heap, and
    // the result is the same.
    std::byte room[512];
    std::pmr::monotonic_buffer_resource memory(room, sizeof(room));
    std::pmr::vector<std::u16string_view> texts(&memory);
    texts.reserve(names.size());
    // The pattern knows values by index, so view i must belong to variable i of the entry. One
    // missing name ends the work before anything is written to the text.
    for (const uint32_t name : names) {
        const wpstring* const text = values.Find(name);
        if (!text) return TextResult::NoValue;
        texts.push_back(text->AsView());
    }
    return place.entry->Pattern().Render(texts, out).message ? TextResult::BadEntry : TextResult::Rendered;
}

TextResult StringTable::RenderPlain(wpstring& out, uint32_t token, const RenderedValues& values) const {
    const Place place = Locate(token);
    if (!place.entry) return place.result;
    TextResult result = TextResult::Rendered;
    for (size_t i = 0; i < place.entry->pieces.size(); i++) {
        out.AppendString(place.entry->pieces[i]);
        // The last piece usually has no variable behind it: "You have " and " coins" with the one
        // value 5 give "You have 5 coins".
        if (i >= place.entry->variables.size()) continue;
        if (const wpstring* value = values.Find(place.entry->variables[i])) {
            out.AppendString(*value);
        } else {
            result = TextResult::NoValue;
        }
    }
    return result;
}

TextResult StringTable::AppendRawText(wpstring& out, uint32_t token) const {
    const Place place = Locate(token);
    if (!place.entry) return place.result;
    for (const wpstring& piece : place.entry->pieces)
        out.AppendString(piece);
    return TextResult::Rendered;
}

bool StringTable::FormatNumber(wpstring& out, double value, uint32_t decimals, bool isGrouped,
                               int16_t numberRadix) const {
    const StringTableInfo* const language = CurrentStringTableInfo();
    if (!language) return false;
    // The first rule that is not negative wins. With -1 from the caller, -1 in the table and 10 in
    // the language, the radix is 10.
    const auto rule = [](int32_t own, int32_t common) { return own >= 0 ? own : common; };
    // A 0 in the table is a rule too: it turns padding off even where the language pads, and the
    // least number of digits is then 0.
    const bool isPadded = rule(zeroPadding, language->zeroPadding) != 0;
    const NumberLayout layout{rule(numberRadix, rule(radix, language->radix)),
                              isPadded ? rule(minimumDigits, language->minimumDigits) : 0, decimals, isGrouped};
    return WriteNumber(value, layout, *language, out);
}
