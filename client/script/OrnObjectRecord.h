#pragma once

// What a script's object consists of. The record and its value slots are one block of memory, taken from a pool that
// keeps small blocks by the number of their slots.
//
// An object of a script class has its class index and slots, and may belong to a game object. A native one has a glue
// type and the object that the glue module made, and no slots.

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "client/script/OrnValue.h"
#include "core/FixedPool.h"

// A game object that has a script; the game knows what it is.
class ScriptedGameObject {
public:
    virtual ~ScriptedGameObject() = default;
};

struct OrnObjectRecord {
    static constexpr int32_t NoClass = -1;

    int32_t classIndex = NoClass;
    uint32_t glueType = 0;
    uint32_t dataId = 0;  // the stored object that this is, or 0
    uint32_t slotCount = 0;
    void* native = nullptr;

    // The game object whose script object this is; null for all others.
    ScriptedGameObject* Owner() const {
        return classIndex == NoClass ? nullptr : static_cast<ScriptedGameObject*>(native);
    }

    OrnSlot* Slots() { return reinterpret_cast<OrnSlot*>(this + 1); }
    std::span<OrnSlot> Values() { return {Slots(), slotCount}; }
};

class OrnRecordPool {
public:
    // All slots are unset.
    OrnObjectRecord* Make(uint32_t slotCount) {
        void* const memory =
            slotCount <= MostPooledSlots ? PoolOf(slotCount).Allocate() : ::operator new(Size(slotCount));
        auto* const record = new (memory) OrnObjectRecord;
        record->slotCount = slotCount;
        std::uninitialized_fill_n(record->Slots(), slotCount, OrnSlot::Unset());
        made++;
        return record;
    }
    void Free(OrnObjectRecord* record) {
        freed++;
        if (record->slotCount <= MostPooledSlots) {
            PoolOf(record->slotCount).Free(record);
        } else {
            ::operator delete(record);
        }
    }

    uint32_t Made() const { return made; }
    uint32_t Freed() const { return freed; }

private:
    static constexpr uint32_t MostPooledSlots = 32;
    static constexpr size_t Size(uint32_t slotCount) { return sizeof(OrnObjectRecord) + slotCount * sizeof(OrnSlot); }

    FixedPool& PoolOf(uint32_t slotCount) {
        auto& pool = pools[slotCount];
        if (!pool) pool = std::make_unique<FixedPool>(Size(slotCount), 4096, 64);
        return *pool;
    }

    std::array<std::unique_ptr<FixedPool>, MostPooledSlots + 1> pools;
    uint32_t made = 0;
    uint32_t freed = 0;
};
