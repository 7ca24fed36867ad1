// Movements (tools/datamaker/ANIMATIONS.md): the poses of a text, or keys as programs write them. Hooks come from the
// text beside it.

#include <cmath>

#include "client/anim/AnimData.h"
#include "client/anim/KeyframeAnimator.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/anim/Movement.h"

namespace {

// A movement of 1.5 seconds gets 45 steps; one of more than 20 seconds gets 600 all the same,
// further apart.
constexpr float PosesPerSecond = 30;
constexpr float MostPoses = 600;

// What nobody sees: a hair's breadth, and the tenth of a degree.
bool IsNear(const Vector& a, const Vector& b) {
    return (a - b).LengthSquared() < 0.0004f * 0.0004f;
}
bool IsNear(const Quaternion& a, const Quaternion& b) {
    // The cosine is that of half the angle between the two. Its sign is dropped because a
    // quaternion and its negative turn alike.
    const float cosine = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
    return std::fabs(cosine) > 0.9999996f;
}
Vector Between(const Vector& a, const Vector& b, float part) {
    return a + (b - a) * part;
}
Quaternion Between(const Quaternion& a, const Quaternion& b, float part) {
    return Quaternion::Slerp(a, b, part);
}

// Marks those between the two that a line from one to the other would miss.
template <class Value>
void KeepNeeded(const std::vector<Value>& values, size_t first, size_t last, std::vector<bool>& isKept) {
    for (size_t i = first + 1; i < last; i++) {
        const float part = static_cast<float>(i - first) / static_cast<float>(last - first);
        if (IsNear(values[i], Between(values[first], values[last], part))) continue;
        // Splits in the middle, not at the worst value. There is a value between the two here, so
        // the middle differs from both and the halves get smaller, until neighbours end it.
        const size_t middle = (first + last) / 2;
        isKept[middle] = true;
        KeepNeeded(values, first, middle, isKept);
        KeepNeeded(values, middle, last, isKept);
        return;
    }
}

// Thins out evenly spaced values to the keys that are needed, with times from 0 to seconds. There
// must be at least two values: the times are divided by their count less one. MakeKeys passes
// three or more.
template <class Key, class Value>
std::vector<Key> KeysOf(const std::vector<Value>& values, float seconds, Value Key::*member) {
    std::vector<bool> isKept(values.size());
    isKept.front() = isKept.back() = true;
    KeepNeeded(values, 0, values.size() - 1, isKept);
    // Nothing between the ends was needed and the ends are alike, so the value stands still and
    // one key tells it.
    if (std::ranges::count(isKept, true) == 2 && IsNear(values.front(), values.back())) isKept.back() = false;
    std::vector<Key> keys;
    for (size_t i = 0; i < values.size(); i++) {
        if (!isKept[i]) continue;
        keys.emplace_back().*member = values[i];
        keys.back().time = seconds * static_cast<float>(i) / static_cast<float>(values.size() - 1);
    }
    return keys;
}

// Takes poses of all bones at even times, then thins each bone's offsets and rotations on their
// own, so that a bone that only turns gets a single offset key.
void MakeKeys(Movement& movement, KeyframeAnimator& made) {
    made.duration = movement.Seconds();
    const auto steps = static_cast<size_t>(std::clamp(std::ceil(made.duration * PosesPerSecond), 2.0f, MostPoses));
    std::vector<std::vector<AnimTransform>> poses;
    for (size_t i = 0; i <= steps; i++)
        poses.push_back(movement.PoseAt(static_cast<float>(i) / static_cast<float>(steps)));

    // A bone has the same index in the weights, in each pose and here.
    std::vector<BoneKeys> bones(movement.Weights().size());
    for (size_t i = 0; i < bones.size(); i++) {
        std::vector<Vector> offsets;
        std::vector<Quaternion> rotations;
        for (const std::vector<AnimTransform>& pose : poses) {
            offsets.push_back(pose[i].origin);
            const Quaternion& turn = pose[i].rotation;
            // Of the two that turn alike, the same one for all movements, so that they can be blended.
            rotations.push_back(turn.w < 0 ? Quaternion{-turn.w, -turn.x, -turn.y, -turn.z} : turn);
        }
        // Scale and weight do not change over the movement, so they get one key each.
        AnimAssetKey still;
        still.weight = movement.Weights()[i];
        bones[i] = {{ScaleKey(still)},
                    KeysOf(offsets, made.duration, &OffsetKey::offset),
                    KeysOf(rotations, made.duration, &RotationKey::rotation),
                    {WeightKey(still)}};
    }
    made.SetBones(bones);
}

bool MakeMovement(DataMaker& maker, PFileNode& document, KeyframeAnimator& made) {
    if (!maker.AddLikeness(document)) return false;
    const PFileNode* const figure = document.FindChild("figure");
    // Without a figure the text holds the keys themselves, and no poses are worked out.
    if (!figure) return made.ReadSourceDocument(document);
    PFileNode figureDocument;
    if (!maker.ReadDocument(figure->GetChildString(0).AsView(), figureDocument) || !maker.AddLikeness(figureDocument))
        return false;
    const Skeleton skeleton(figureDocument);
    if (skeleton.Bones().empty()) return maker.Fail("a figure without bones cannot move");
    Movement movement(skeleton, document);
    // A constructor returns nothing, so what went wrong in it is looked up at the document, before
    // keys are made from what was read.
    if (document.Diagnostics() && document.Diagnostics()->errors) return false;
    MakeKeys(movement, made);
    // Follows MakeKeys, which has asked the movement for all its poses by then.
    movement.TellStretched();
    return true;
}

const SourceKind movements({".anm"}, [](DataMaker& maker, const Source& source) {
    PFileNode* const document = maker.Document();
    auto keys = std::make_unique<KeyframeAnimator>();
    if (!document || !MakeMovement(maker, *document, *keys)) return false;
    std::vector<PString> reports;
    keys->LoadHooks(source.path.c_str(), reports);
    // All reports are told before it gives up, and nothing is stored.
    if (!reports.empty()) {
        for (const PString& each : reports)
            maker.Fail(each.Text());
        return false;
    }
    AnimData made;
    made.animator = std::move(keys);
    return maker.Store(made);
});

// Read with the movement that it belongs to.
const SourceKind hooks({".anminfo"}, [](DataMaker&, const Source&) { return true; });

}  // namespace
