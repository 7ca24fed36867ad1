/*
 * Plays keyed bones into a pose and keeps their keys in shared arrays, one set for each kind of
 * key. SetBones builds everything anew: AddBone appends the keys and notes in each bone where they
 * stand, along with its first values. ForEachBone turns a phase into a time, reads the bones there
 * and hands them to Evaluate or Fill, which differ in how they weigh them. Serialize goes through
 * BoneKeys in both directions, so the arrays themselves are not stored.
 */
#include "client/anim/KeyframeAnimator.h"

#include "client/data/DataNames.h"

// What each bone that counts gives at the phase, and how much its own keys make of it.
template <class Visit>
void KeyframeAnimator::ForEachBone(float phase, uint32_t partCount, const Visit& visit) const {
    // Only the fraction of the phase counts: 2.25 with a duration of 4 gives time 1, and a phase
    // of exactly 1 is back at 0.
    float time = (phase - std::floor(phase)) * duration;
    // Written this way round, it also catches a time that is no number, which FindKey could not
    // place.
    if (!(time > 0)) time = 0;
    const uint32_t count = std::min(BoneCount(), partCount);
    for (uint32_t i = 0; i < count; i++) {
        const Bone& bone = bones[i];
        const float weight = bone.hasMovingWeight ? weights.At(bone.weight, time) : bone.startWeight;
        // Bones whose keys are out of order drop out here as well, since AddBone leaves their
        // start weight at 0.
        if (weight == 0) continue;
        AnimTransform transform = bone.start;
        if (bone.scale.Moves()) transform.scale = scales.At(bone.scale, time);
        if (bone.offset.Moves()) transform.origin = offsets.At(bone.offset, time);
        if (bone.rotation.Moves()) transform.rotation = rotations.At(bone.rotation, time);
        visit(i, weight, transform);
    }
}

void KeyframeAnimator::Evaluate(const MotionContext&, float weight, float phase, PoseSum& pose) {
    if (weight == 0) return;
    ForEachBone(phase, pose.PartCount(), [&](uint32_t part, float ownWeight, AnimTransform& transform) {
        // Opposite quaternions turn alike, but their sum is nothing. Below a root, keys are made to go together.
        if (pose.IsRoot(part)) {
            // A negative dot product means that the two lie in opposite halves and would partly
            // cancel. The negated quaternion is the same rotation, so only the sum changes.
            const Quaternion &added = transform.rotation, &sum = pose.transforms[part].rotation;
            if (added.w * sum.w + added.x * sum.x + added.y * sum.y + added.z * sum.z < 0)
                transform.rotation = {-added.w, -added.x, -added.y, -added.z};
        }
        pose.Add(part, transform, weight * ownWeight);
    });
}

void KeyframeAnimator::Fill(float weight, float phase, bool countsByKeys, PoseSum& pose) const {
    ForEachBone(phase, pose.PartCount(), [&](uint32_t part, float ownWeight, const AnimTransform& transform) {
        pose.Add(part, transform, countsByKeys ? weight * ownWeight : weight);
    });
}

bool KeyframeAnimator::CollectHooks(const MotionContext&, float phase, EffectTrack& track, bool wrap) {
    if (hooks) hooks->CollectUpTo(wrap ? WrappedPhase(phase) : phase, track);
    return true;
}

bool KeyframeAnimator::Validate(uint32_t partCount, DataID ownId, std::vector<PString>& reports) {
    if (BoneCount() == partCount) return true;
    reports.emplace_back().Format("[%s] expected [%d] bones and found [%d].", GetDataIDName(ownId), partCount,
                                  BoneCount());
    return false;
}

void KeyframeAnimator::AddBone(const BoneKeys& keys) {
    Bone& bone = bones.emplace_back();
    // All four lists are added before the results are looked at, so KeysOf can give back even the
    // keys of a bone that does not count.
    const bool areInOrder[] = {scales.Add(keys.scale, bone.scale), offsets.Add(keys.offset, bone.offset),
                               rotations.Add(keys.rotation, bone.rotation), weights.Add(keys.weight, bone.weight)};
    if (!std::ranges::all_of(areInOrder, std::identity())) return;
    // Add answers true only for a list with a first key at time 0, so the index 0 exists in all
    // four.
    bone.start = {{keys.offset[0].offset, keys.scale[0].scale, keys.rotation[0].rotation}};
    bone.startWeight = keys.weight[0].weight;
    bone.hasMovingWeight = bone.weight.Moves();
}

BoneKeys KeyframeAnimator::KeysOf(uint32_t index) const {
    const Bone& bone = bones[index];
    return {scales.KeysOf(bone.scale), offsets.KeysOf(bone.offset), rotations.KeysOf(bone.rotation),
            weights.KeysOf(bone.weight)};
}

void KeyframeAnimator::SetBones(const std::vector<BoneKeys>& keys) {
    bones.clear();
    // Bones hold positions in these arrays, so both have to be emptied together.
    scales = {};
    offsets = {};
    rotations = {};
    weights = {};
    for (const BoneKeys& each : keys)
        AddBone(each);
}

bool KeyframeAnimator::Serialize(PackCursor& cursor) {
    std::vector<BoneKeys> keys;
    for (uint32_t i = 0; i < BoneCount() && !cursor.IsUnPacking(); i++)
        keys.push_back(KeysOf(i));
    // The flag goes ahead of the hooks and tells the reader whether any follow. ReadBinaryKeys
    // reads the same three fields in the same order, so a change here has to be made there too.
    uint32_t hasHooks = hooks.has_value();
    if (!PackFields(cursor, duration, keys, hasHooks)) return false;
    if (cursor.IsUnPacking()) {
        SetBones(keys);
        hooks.reset();
        if (hasHooks) hooks.emplace();
    }
    return !hasHooks || hooks->Serialize(cursor);
}
