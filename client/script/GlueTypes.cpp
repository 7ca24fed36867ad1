#include "client/script/GlueTypes.h"

#include "client/script/CaseInsensitiveWPString.h"
#include "client/script/PackBuffer.h"
#include "client/script/VMData.h"

namespace {

constexpr GlueType StringType() {
    GlueType type = GlueType::Of<wpstring>(GlueTypeId::String, "wpstring");
    type.serialize = [](void* text, PackCursor& cursor) {
        return PackWideString(cursor, *static_cast<wpstring*>(text));
    };
    type.hash = [](const void* text) { return static_cast<const wpstring*>(text)->Hash(); };
    type.equal = [](const void* a, const void* b) {
        return *static_cast<const wpstring*>(a) == *static_cast<const wpstring*>(b);
    };
    return type;
}

}  // namespace

std::span<const GlueType> MachineGlueTypes() {
    static constexpr GlueType types[] = {
        GlueType::Of<PackBuffer>(GlueTypeId::PackBuffer, "PackBuffer"),
        GlueType::Of<VMData>(GlueTypeId::VMData, "VMData"),
        StringType(),
        GlueType::Of<CaseInsensitiveWPString>(GlueTypeId::CaseInsensitiveString, "CaseInsensitiveWPString"),
    };
    return types;
}

void GlueTable::Add(std::span<const GlueType> types) {
    for (const GlueType& type : types) {
        if (type.id >= rows.size()) rows.resize(type.id + 1);
        rows[type.id] = &type;
    }
}

void* GlueTable::Create(uint32_t type) {
    const GlueType* const row = Find(type);
    return row ? row->create(*objects) : nullptr;
}

void* GlueTable::CopyConstruct(uint32_t type, const void* source) {
    const GlueType* const row = Find(type);
    return row && source ? row->copy(source) : nullptr;
}

bool GlueTable::Destroy(uint32_t type, void* object) {
    const GlueType* const row = Find(type);
    if (row && object) row->destroy(object);
    return row != nullptr;
}

bool GlueTable::TypeName(uint32_t type, PString& name) const {
    const GlueType* const row = Find(type);
    if (row) name = row->name;
    return row != nullptr;
}

uint32_t GlueTable::Hash(const OrnObjectRecord& record, uint32_t bucketCount) {
    const GlueType* const row = Find(record.glueType);
    return row && row->hash && record.native ? row->hash(record.native) % bucketCount : 0;
}

bool GlueTable::Equal(const OrnObjectRecord& a, const OrnObjectRecord& b) {
    const GlueType* const row = Find(a.glueType);
    return a.glueType == b.glueType && row && row->equal && a.native && b.native && row->equal(a.native, b.native);
}

void GlueTable::EnumerateHandles(const OrnObjectRecord& record, HandleList& handles) {
    const GlueType* const row = Find(record.glueType);
    if (row && row->enumerateHandles && record.native) row->enumerateHandles(record.native, handles);
}

void GlueTable::RemapHandles(OrnObjectRecord& record, const HandleMap& map) {
    const GlueType* const row = Find(record.glueType);
    if (row && row->remapHandles && record.native) row->remapHandles(record.native, map);
}

bool GlueTable::Pack(uint32_t type, void* object, PackCursor& cursor) {
    const GlueType* const row = Find(type);
    return row && row->serialize && object && row->serialize(object, cursor);
}

void* GlueTable::CreateFromBuffer(uint32_t type, PackCursor& cursor) {
    const GlueType* const row = Find(type);
    if (!row || !row->serialize) return nullptr;
    void* const object = row->create(*objects);
    if (row->serialize(object, cursor)) return object;
    row->destroy(object);
    return nullptr;
}
