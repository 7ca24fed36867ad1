/*
 * Packs an animation as its animator's type id followed by the animator's own data, and lets
 * animations refer to one another by id, fetched on demand.
 */
#include "client/anim/AnimData.h"

#include "client/data/FetchData.h"

static const DataClass animData(AnimData::Type, NewDataObject<AnimData>);

bool AnimData::Serialize(PackCursor& cursor) {
    uint32_t typeId = animator ? animator->GetTypeId() : 0;
    if (!DataObject::Serialize(cursor) || !PackUInt32(cursor, typeId)) return false;
    // The id has to be read first, as it picks the class that unpacks the rest.
    if (cursor.IsUnPacking()) animator = CreateDBAnimator(typeId);
    return animator && animator->Serialize(cursor);
}

void AnimData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    if (animator) animator->CollectDependencies(out);
}

bool AnimData::CopyTo(DataObject& target) const {
    auto& other = static_cast<AnimData&>(target);
    other.animator = animator ? animator->Clone() : nullptr;
    return other.animator != nullptr;
}

AnimData* AnimReference::Get() {
    if (!loaded && id) {
        loaded = FetchData<AnimData>(id);
        // This call then answers null, and the next one fetches anew.
        if (loaded && loaded->IsBeingAsked()) loaded.Release();
    }
    return loaded.Get();
}

void AnimReference::CollectAnimations(std::vector<DataID>& out) {
    // The id is listed even when the animation cannot be fetched.
    out.push_back(id);
    if (AnimData* const animation = Get()) animation->CollectAnimations(out);
}

bool AnimReference::Uses(DataID animation) {
    if (id == animation) return true;
    AnimData* const own = Get();
    return own && own->UsesAnimation(animation);
}

bool AnimReference::Validate(uint32_t partCount, std::vector<PString>& reports, bool whenMissing) {
    AnimData* const animation = Get();
    return animation ? animation->Validate(partCount, reports) : whenMissing;
}

bool AnimReference::Serialize(PackCursor& cursor) {
    // The id is about to change, and Get would go on answering with the animation of the old one.
    if (cursor.IsUnPacking()) loaded.Release();
    return PackUInt32(cursor, id);
}
