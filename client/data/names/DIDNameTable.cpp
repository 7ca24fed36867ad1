/*
 * Keeps two indexes over the same names: `ids` leads from a name to its id across all types, and
 * each type's record leads from an id back to its name and knows the largest id. AddName fills
 * both and is the only way in, also for Serialize when it reads. Names are normalized on the way
 * in and before a lookup, so the two always meet in the same spelling.
 */
#include "client/data/names/DIDNameTable.h"

#include "core/Paths.h"

namespace {

// Whether the name is as it is kept: without a folder, and in lower case. Most are.
bool IsNormal(std::string_view name) {
    bool isNormal = true;
    for (const char c : name)
        isNormal &= c >= 0 && (c < 'A' || c > 'Z') && c != '/' && c != '\\' && c != ':';
    return isNormal;
}

// "ui/Actions.EMP" becomes "actions.emp". A name that is normal already is only copied.
PString Normalized(const PString& name) {
    PString normalized(name);
    if (IsNormal(name.AsView())) return normalized;
    PathStripDirectory(normalized);
    normalized.ToLower();
    return normalized;
}

}  // namespace

bool DIDNameTable::IsNameOf(const PString& name, uint32_t type) {
    const uint32_t told = TypeOfExtension(name);
    return told ? told == type : GetDataTypeInfo(type).OwnExtension().empty();
}

bool DIDNameTable::AddName(const PString& name, DataID id, uint32_t type) {
    const PString key = Normalized(name);
    // Everything is tested before the table is touched, so a name refused here leaves no trace.
    if (!id || key.IsEmpty() || !GetDataTypeInfo(type).type || !IsNameOf(key, type)) return false;
    // A known name counts as success even when it comes with another id; the first id stays.
    if (!ids.Insert(key, id)) return true;

    TypeRecord& record = types[type];
    // The id has a name already. The new name stays in `ids`, so both lead to the id, while
    // GetName goes on giving the first.
    if (!record.names.Insert(id, key)) return false;
    record.names.GrowIfCrowded();
    record.maxDataID = std::max(record.maxDataID, id);
    return true;
}

DataID DIDNameTable::FindDataID(const PString& name) const {
    // A normal name is looked up without a copy. Otherwise the temporary lives to the end of the
    // statement, which is long enough, as the result points at the id and not at the text.
    const DataID* const id = ids.Find(IsNormal(name.AsView()) ? name.AsView() : Normalized(name).AsView());
    return id ? *id : 0;
}

// The reference is into the table or to a shared empty string; Clear ends the life of the former.
const PString& DIDNameTable::GetName(DataID id, uint32_t type) const {
    static const PString none;
    const auto record = types.find(type);
    const PString* const name = record == types.end() ? nullptr : record->second.names.Find(id);
    return name ? *name : none;
}

void DIDNameTable::RegisterType(uint32_t type, const PString& typeName) {
    PString& known = types[type].typeName;
    if (known.IsEmpty()) known = typeName;
}

DataID DIDNameTable::GetMaxDataID(uint32_t type) const {
    const auto record = types.find(type);
    return record == types.end() ? 0 : record->second.maxDataID;
}

void DIDNameTable::Clear() {
    ids.Clear();
    types.clear();
}

bool DIDNameTable::Serialize(PackCursor& cursor) {
    auto count = static_cast<uint32_t>(types.size());
    constexpr uint32_t SmallestType = 12;
    if (!PackCount(cursor, count, SmallestType)) return false;
    if (cursor.IsUnPacking()) {
        Clear();
        while (count > 0 && UnPackType(cursor))
            count--;
        // Zero only when each type was read. After a failure, what came before it stays in the
        // table.
        return count == 0;
    }
    for (auto& [type, record] : types) {
        uint32_t number = type, nameCount = record.names.Count();
        // Fields and their order must match UnPackType: number, type name and count, then id,
        // folder and name for each entry.
        PackFields(cursor, number, record.typeName, nameCount);
        for (auto& node : record.names) {
            PString noFolder;  // where developers keep their sources is nobody's business
            PackFields(cursor, node.key, noFolder, node.value);
        }
    }
    return true;
}

bool DIDNameTable::UnPackType(PackCursor& cursor) {
    uint32_t type = 0, count = 0;
    PString typeName;
    constexpr uint32_t SmallestName = 12;
    if (!PackFields(cursor, type, typeName) || !PackCount(cursor, count, SmallestName)) return false;
    RegisterType(type, typeName);
    for (; count > 0; count--) {
        DataID id = 0;
        PString folder, name;
        if (!PackFields(cursor, id, folder, name)) return false;
        // The result does not count: a name that is refused is left out, and reading goes on.
        AddName(name, id, type);
    }
    return true;
}
