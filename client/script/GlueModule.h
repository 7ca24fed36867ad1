#pragma once

// The engine's and the game's own types as scripts know them: by number. The machine owns native objects, but whatever
// is done to one it asks of the glue module.

#include <cstdint>

#include "client/script/OrnObjectRecord.h"
#include "core/DynArray.h"
#include "core/HashTable.h"
#include "core/PackCursor.h"

class OrnObjectTable;

using HandleList = DynArray<OrnHandle>;
using HandleMap = HashTable<uint32_t, OrnHandle>;  // from a packed object's number to its new handle

// Null for an object that was not packed with the others.
inline OrnHandle NewHandle(const HandleMap& map, OrnHandle packed) {
    const OrnHandle* const handle = map.Find(static_cast<uint32_t>(packed));
    return handle ? *handle : NullHandle;
}

class GlueModule {
public:
    virtual ~GlueModule() = default;

    // What makes objects answers null for a type that it does not know.
    virtual void* Create(uint32_t type) = 0;
    virtual void* CopyConstruct(uint32_t type, const void* source) = 0;
    // A null object is fine. False for an unknown type.
    virtual bool Destroy(uint32_t type, void* object) = 0;
    [[nodiscard]] virtual bool TypeName(uint32_t type, PString& name) const = 0;

    // For keys of containers: a bucket index, and whether two objects are the same key.
    virtual uint32_t Hash(const OrnObjectRecord& record, uint32_t bucketCount) = 0;
    virtual bool Equal(const OrnObjectRecord& a, const OrnObjectRecord& b) = 0;

    // Appends the handles that the object holds.
    virtual void EnumerateHandles(const OrnObjectRecord& record, HandleList& handles) = 0;
    // Renumbers them after the object was unpacked.
    virtual void RemapHandles(OrnObjectRecord& record, const HandleMap& map) = 0;

    // Measures or packs. False for what CreateFromBuffer could not make again.
    [[nodiscard]] virtual bool Pack(uint32_t type, void* object, PackCursor& cursor) = 0;
    // Null when the bytes make no such object.
    virtual void* CreateFromBuffer(uint32_t type, PackCursor& cursor) = 0;

    // Whether a library may be run that was compiled against this stamp of the module with this name.
    [[nodiscard]] virtual bool VersionCheck(const PString& /*module*/, const PString& /*stamp*/, PString& /*message*/) {
        return true;
    }

    // The table whose objects are made and packed at the moment, for types that hold objects themselves.
    OrnObjectTable* objects = nullptr;
};
