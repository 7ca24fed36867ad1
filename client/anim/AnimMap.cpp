/*
 * Lists, copies and preloads the animations that a table of keys names. A copy gets the ids only,
 * and has to load its animations itself.
 */
#include "client/anim/AnimMap.h"

#include "client/data/FetchData.h"

static const DataClass animMap(AnimMap::Type, NewDataObject<AnimMap>);

void AnimMap::CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const {
    constexpr uint32_t WithoutAnimations = 0x40000009;
    if (requestKind == WithoutAnimations) return;
    for (const auto& [next, key, id] : animations)
        out.Add(id);
}

bool AnimMap::CopyTo(DataObject& target) const {
    static_cast<AnimMap&>(target).animations = animations;
    return true;
}

void AnimMap::LoadAnimations() {
    std::vector<DataID> used;
    const auto load = [this](DataID id) {
        RefHandle<AnimData> animation = FetchData<AnimData>(id);
        return animation ? loaded.emplace_back(std::move(animation)).Get() : nullptr;
    };
    for (const auto& [next, key, id] : animations) {
        // This lists the whole chain, with what the used animations use in turn, so the loop below
        // need not collect again.
        if (AnimData* const animation = load(id)) animation->CollectAnimations(used);
    }
    for (const DataID id : used)
        load(id);
}
