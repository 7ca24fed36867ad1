/*
 * Blends the transforms of a figure's parts and derives from them places in the figure and
 * matrices for its skin. A blend runs from BeginBlend, which clears the sums, through the
 * additions of the caller to EndBlend, which makes averages of them in the same storage. Places
 * and matrices are worked out at the first question and kept until the transforms change, so
 * whatever changes these must call Forget.
 */
#include "client/anim/SkeletonPose.h"

#include <utility>

void SkeletonPose::SetSetup(RefHandle<SetupData> newSetup) {
    setup = std::move(newSetup);
    const size_t count = setup ? setup->hierarchy.size() : 0;
    transforms.assign(count, {});
    weights.assign(count, 0);
    places.assign(count, {});
    skinMatrices.assign(count, {});
    Forget();
    if (setup && !SetPlacement(0)) SetPlacement(SetupData::PlacementTrack::Rest);
}

bool SkeletonPose::SetPlacement(uint32_t placement) {
    const SetupData::PlacementTrack* const track = setup ? setup->FindPlacementTrack(placement) : nullptr;
    if (!track || track->keys.size() != transforms.size()) return false;
    transforms = track->keys;
    Forget();
    return true;
}

PoseSum SkeletonPose::BeginBlend() {
    // The sum refers to the members themselves, so the setup must not be null, nor be replaced
    // before EndBlend.
    PoseSum sum{transforms, weights, *setup};
    sum.Clear();
    return sum;
}

void SkeletonPose::EndBlend(uint32_t placement) {
    const SetupData::PlacementTrack* const track = setup->FindPlacementTrack(placement);
    for (size_t i = 0; i < transforms.size(); i++) {
        AnimTransform& transform = transforms[i];
        if (weights[i] < Tolerance) {
            transform = track && i < track->keys.size() ? track->keys[i] : AnimTransform();
        } else {
            // Origins of 2 at weight 1 and 5 at weight 0.5 add up to 4.5, and divided by 1.5 give
            // 3. Rotations added this way lose their unit length, hence the normalizing.
            transform.Scale(1 / weights[i]);
            transform.rotation.Normalize();
        }
    }
    Forget();
}

const std::vector<AnimTransform>& SkeletonPose::Places() const {
    if (std::exchange(hasPlaces, true)) return places;
    for (uint32_t i = 0; i < Count(); i++) {
        const int32_t parent = setup->GetParentIndex(i);
        // Relies on parents having lower indices than their children, as the parent's place must
        // be done by now.
        places[i] = parent == SetupData::Joint::NoParent
                        ? transforms[i]
                        : AnimTransform::Within(places[static_cast<uint32_t>(parent)], transforms[i]);
    }
    return places;
}

const std::vector<Matrix4>& SkeletonPose::SkinMatrices() const {
    if (std::exchange(hasMatrices, true)) return skinMatrices;
    const std::vector<Matrix4>& restInverses = setup->RestInverses();
    for (uint32_t i = 0; i < Count(); i++) {
        const int32_t parent = setup->GetParentIndex(i);
        transforms[i].Apply(skinMatrices[i], true);
        if (parent != SetupData::Joint::NoParent)
            skinMatrices[i] = skinMatrices[i] * skinMatrices[static_cast<uint32_t>(parent)];
    }
    // This needs a pass of its own: children multiply by their parent's matrix, which must not
    // contain the rest inverse yet.
    for (uint32_t i = 0; i < std::min<size_t>(Count(), restInverses.size()); i++)
        skinMatrices[i] = restInverses[i] * skinMatrices[i];
    return skinMatrices;
}

std::vector<Matrix4> SkeletonPose::SkinMatricesWithout(uint32_t part) const {
    // A copy, so that the kept matrices stay whole.
    std::vector<Matrix4> matrices = SkinMatrices();
    Matrix4 shrunk;
    shrunk.SetScale(0, 0, 0);
    shrunk.SetRow(3, Places()[part].origin);
    for (uint32_t i = part; i < Count(); i++) {
        if (setup->HangsOn(i, part)) matrices[i] = shrunk;
    }
    return matrices;
}
