#pragma once

// Script objects by number. It keeps them alive: not as containers do, which the collector looks into, but by pinning
// them, so that a VMData may lie anywhere in the engine.

#include <cstdint>
#include <memory>

#include "client/script/OrnValue.h"
#include "core/HashTable.h"
#include "core/PackObj.h"

class OrnObjectTable;

class VMData : public PackObj {
public:
    explicit VMData(OrnObjectTable& table) : objects(table) {}
    VMData(const VMData& other) : PackObj(other), objects(other.objects) { Copy(other); }
    VMData& operator=(const VMData& other) { return Copy(other), *this; }
    ~VMData() override { Clear(); }

    void Set(uint32_t key, OrnHandle object);
    // Null when there is none.
    OrnHandle Get(uint32_t key) const {
        const OrnHandle* const found = handles.Find(key);
        return found ? *found : NullHandle;
    }
    bool Has(uint32_t key) const { return handles.Contains(key); }
    // False when it was not there.
    bool Remove(uint32_t key);
    void Clear();
    void Copy(const VMData& other);

    // Objects are packed with everything that they refer to. One that leads back to this VMData finds it empty.
    bool Serialize(PackCursor& cursor) override;

private:
    void Drop(OrnHandle object);

    OrnObjectTable& objects;
    HashTable<uint32_t, OrnHandle> handles{4};
    bool isPacking = false;
};
