/*
 * Gathers the types that joined the list into a table by number, and answers what the machine asks
 * about native objects through the function pointers in the type's row. A number without a row
 * gets an empty set of abilities, so that requests for it end in null, false, 0 or nothing done.
 * The table reads the list once, when it is made, so types must have joined before. The objects
 * pointer must be set before anything is created, unpacked or remapped, since it is passed on by
 * reference.
 */
#include "client/script/GlueTypes.h"

#include "client/script/CaseInsensitiveWPString.h"
#include "client/script/PackBuffer.h"
#include "client/script/VMData.h"
#include "platform/Require.h"

namespace {

// Making, copying and destroying stay as Of derives them; the rest is set here by the string's own
// functions.
constexpr GlueAbilities StringAbilities() {
    GlueAbilities can = GlueAbilities::Of<wpstring>();
    can.serialize = [](void* text, PackCursor& cursor) {
        return PackWideString(cursor, *static_cast<wpstring*>(text));
    };
    can.hash = [](const void* text, uint32_t bucketCount) {
        // The remainder is a bucket index: a hash of 130 with 64 buckets gives 2. The count must
        // not be 0.
        return static_cast<const wpstring*>(text)->Hash() % bucketCount;
    };
    can.equal = [](const void* a, const void* b) {
        return *static_cast<const wpstring*>(a) == *static_cast<const wpstring*>(b);
    };
    return can;
}

const GlueType<PackBuffer> packBuffers(80, "PackBuffer");
const GlueType<VMData> vmData(115, "VMData");
const GlueType<wpstring> strings(GlueTypeId::String, "wpstring", StringAbilities());
const GlueType<CaseInsensitiveWPString> caseInsensitiveStrings(GlueTypeId::CaseInsensitiveString,
                                                               "CaseInsensitiveWPString");

}  // namespace

GlueTable::GlueTable() {
    HashTable<PString, uint32_t> names;
    for (const GlueTypeRow* type = GlueTypeRow::Newest(); type; type = type->next) {
        // Numbers are sparse: 6863 alone makes the table 6864 places long. The places between stay
        // null, which Of and TypeName check for.
        if (type->id >= rows.size()) rows.resize(type->id + 1);
        // The exchange puts the row in and gives back what stood there. Only if that was null is
        // the name tried too, so either clash leads to the failure below.
        const bool isNew = !std::exchange(rows[type->id], type) && names.Insert(type->name, type->id);
        names.GrowIfCrowded();
        if (isNew) continue;
        PString fault;
        fault.Format("the number %u of the script type %s is taken, or its name", type->id, type->name);
        platform::FailRequirement(fault.Text(), std::source_location::current());
    }
}

void* GlueTable::Create(uint32_t type) {
    const GlueAbilities& can = Of(type);
    return can.create ? can.create(*objects) : nullptr;
}

void* GlueTable::CopyConstruct(uint32_t type, const void* source) {
    const GlueAbilities& can = Of(type);
    // A null source gives null, just like a type that cannot be copied.
    return can.copy && source ? can.copy(source) : nullptr;
}

bool GlueTable::Destroy(uint32_t type, void* object) {
    const GlueAbilities& can = Of(type);
    if (can.destroy && object) can.destroy(object);
    // Tells whether the type can be destroyed, not whether anything was: a null object of a known
    // type gives true.
    return can.destroy != nullptr;
}

bool GlueTable::TypeName(uint32_t type, PString& name) const {
    const bool isKnown = type < rows.size() && rows[type];
    // For an unknown type the caller's name stays as it was.
    if (isKnown) name = rows[type]->name;
    return isKnown;
}

uint32_t GlueTable::Hash(const OrnObjectRecord& record, uint32_t bucketCount) {
    const GlueAbilities& can = Of(record.glueType);
    // 0 is a real bucket, which all objects without a hash share.
    return can.hash && record.native ? can.hash(record.native, bucketCount) : 0;
}

bool GlueTable::Equal(const OrnObjectRecord& a, const OrnObjectRecord& b) {
    const GlueAbilities& can = Of(a.glueType);
    // The numbers must match first, so a String and a CaseInsensitiveString are different keys
    // even with the same text. After that, one row serves for both objects.
    return a.glueType == b.glueType && can.equal && a.native && b.native && can.equal(a.native, b.native);
}

void GlueTable::EnumerateHandles(const OrnObjectRecord& record, HandleList& handles) {
    const GlueAbilities& can = Of(record.glueType);
    if (can.enumerateHandles && record.native) can.enumerateHandles(record.native, handles);
}

void GlueTable::RemapHandles(OrnObjectRecord& record, const HandleMap& map) {
    const GlueAbilities& can = Of(record.glueType);
    if (can.remapHandles && record.native) can.remapHandles(record.native, map, *objects);
}

bool GlueTable::Pack(uint32_t type, void* object, PackCursor& cursor) {
    const GlueAbilities& can = Of(type);
    return can.serialize && object && can.serialize(object, cursor);
}

void* GlueTable::CreateFromBuffer(uint32_t type, PackCursor& cursor) {
    const GlueAbilities& can = Of(type);
    if (!can.serialize) return nullptr;
    // Called without a check, as destroy is below: abilities that have serialize must have these
    // two as well.
    void* const object = can.create(*objects);
    if (object && can.serialize(object, cursor)) return object;
    // An object that was read only in part goes the way its type prescribes, so one that counts
    // its owners is released, not deleted.
    can.destroy(object);
    return nullptr;
}
