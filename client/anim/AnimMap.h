#pragma once

// Which animation a part of a visual object plays for an animation key.

#include "client/anim/AnimData.h"
#include "core/HashTable.h"

class AnimMap final : public DataObject {
public:
    static constexpr uint32_t Type = data_type::AnimMap;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override {
        return DataObject::Serialize(cursor) && animations.Serialize(cursor);
    }
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override { animations.Clear(); }

    // 0 for a key that is not there.
    DataID GetAnimation(uint32_t key) const {
        const DataID* const found = animations.Find(key);
        return found ? *found : 0;
    }
    // All of them, and those that they use, stay in memory until the map goes.
    void LoadAnimations();

    PackableHashTable<uint32_t, DataID> animations{32};

private:
    std::vector<RefHandle<AnimData>> loaded;
};
