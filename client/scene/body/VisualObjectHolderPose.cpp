// Where the joints and parts of a body are, and what moves them.

#include <algorithm>
#include <limits>

#include "client/anim/MotionState.h"
#include "client/data/FetchData.h"
#include "client/scene/body/VisualObjectHolder.h"

// --- places ---------------------------------------------------------------------------------------------------------

void VisualObjectHolder::Forget() {
    // All below is marked too, since their places are worked out from this one's. Whoever changes
    // a pose or a placement has to call this, or the old places stay.
    ForEach([](VisualObjectHolder& each) { each.isPlaced = false; });
}

// What hangs on a joint goes with it, but does not grow with it.
AnimTransform VisualObjectHolder::PlaceOf(const SetupData::Location& at) const {
    // Asking through JointPlaces brings this holder up to date first, and through its own parent
    // all those above it.
    const std::vector<AnimTransform>& places = JointPlaces();
    const auto part = static_cast<size_t>(at.part);
    // A place that belongs to no joint hangs on the axes of the holder itself. A negative index
    // becomes huge in the cast and ends here too.
    if (part >= places.size()) return AnimTransform::Within(place, at.placement);
    return AnimTransform::Within({{places[part].origin, place.scale, places[part].rotation}}, at.placement);
}

void VisualObjectHolder::PlaceParts() const {
    // Marks and asks in one step: the work is done once after each Forget, by whoever asks first.
    // It is const for callers, which is why the places are mutable.
    if (std::exchange(isPlaced, true)) return;
    place = {};
    if (parent && location) {
        // The parent places itself first if it must, so a chain is worked out from the top down
        // even when its lowest holder is asked.
        place = parent->PlaceOf(*location);
    }
    // The pose tells joints in the holder's own axes; the loop puts them into those of the body.
    joints = pose.Places();
    for (AnimTransform& each : joints)
        each = AnimTransform::Within(place, each);
    for (size_t i = 0; i < parts.size(); i++) {
        // The bones already carry a skin's vertices, so it gets the place of the whole; with that
        // of a joint it would be moved twice. A part beyond the last joint is treated the same.
        if (parts[i]) parts[i]->SetPlace(parts[i]->IsSkin() || i >= joints.size() ? place : joints[i]);
    }
}

const std::vector<AnimTransform>& VisualObjectHolder::JointPlaces() const {
    PlaceParts();
    return joints;
}

bool VisualObjectHolder::SetPlacementAll(uint32_t id) {
    bool isGood = true;
    ForEach([&](VisualObjectHolder& each) {
        // The id is kept, as EvaluatePose hands it to the pose after each blend. A holder that
        // lacks the asked one keeps 0.
        each.placement = each.Setup() && each.Setup()->FindPlacementTrack(id) ? id : 0;
        // One failure does not end the walk: the others still get their placement, and only the
        // answer turns false.
        isGood &= each.pose.SetPlacement(each.placement);
    });
    Forget();
    return isGood;
}

const VisualObjectHolder* VisualObjectHolder::FindHolder(uint32_t id, bool isHolding,
                                                         const SetupData::Location*& found) const {
    // Each holder that is asked overwrites `found`, so it belongs to the holder that is returned,
    // and is null when none is.
    found = !Setup() ? nullptr : isHolding ? Setup()->FindLocationA(id) : Setup()->FindLocationB(id);
    if (found) return this;
    for (const auto& child : children) {
        if (const VisualObjectHolder* const holder = child->FindHolder(id, isHolding, found)) return holder;
    }
    return nullptr;
}

bool VisualObjectHolder::FindPlace(uint32_t id, bool isHolding, AnimTransform& out) const {
    const SetupData::Location* found;
    const VisualObjectHolder* const holder = FindHolder(id, isHolding, found);
    // `out` keeps its old value when nobody has the place.
    if (holder) out = holder->PlaceOf(*found);
    return holder != nullptr;
}

const VisualObjectHolder* VisualObjectHolder::FindHolderByKey(uint32_t key, uint32_t& index) const {
    // `index` counts within the setup of the holder that is returned, which need not be this one.
    if (Setup() && Setup()->FindPartIndex(key, index)) return this;
    for (const auto& child : children) {
        if (const VisualObjectHolder* const found = child->FindHolderByKey(key, index)) return found;
    }
    return nullptr;
}

bool VisualObjectHolder::FindNearestPart(const Frame& at, uint32_t& part, Frame& relative) const {
    float nearest = std::numeric_limits<float>::max();
    const std::vector<AnimTransform>& places = JointPlaces();
    for (uint32_t i = 0; i < places.size(); i++) {
        const float distance = (places[i].origin - at.origin).LengthSquared();
        // Squares compare like the distances themselves and spare the root. Of two joints equally
        // near, the one with the lower index stays.
        if (distance >= nearest) continue;
        nearest = distance;
        part = i;
    }
    // Must come before `part` is used, as the loop has not set it when there are no joints.
    if (places.empty()) return false;
    relative.SetRelative(at, Frame(places[part].origin, places[part].rotation));
    relative.origin = {};
    return true;
}

// --- movements ------------------------------------------------------------------------------------------------------

AnimData* VisualObjectHolder::GetAnimation(DataID id) {
    if (id == 0) return nullptr;
    const auto known = std::ranges::find(animations, id, &CachedAnimation::id);
    if (known != animations.end()) {
        // The mark carries the animation through the next sweep in BlendPoseAll.
        known->isUsed = true;
        return known->animation.Get();
    }
    RefHandle<AnimData> animation = FetchData<AnimData>(id);
    // The list holds the handle, callers only a pointer, good for as long as the entry stays. A
    // failed fetch is not remembered, so the next call tries again.
    return animation ? animations.emplace_back(id, std::move(animation), true).animation.Get() : nullptr;
}

void VisualObjectHolder::ApplyBehaviorAll(std::span<const uint32_t> reversedModes) {
    // Each blender is laid out for the number of joints of its own holder, so a new setup needs
    // this again.
    ForEach([&](VisualObjectHolder& each) { each.blender.Setup(reversedModes, each.pose.Count()); });
}

void VisualObjectHolder::AccumulateMotion(MotionState& state, float weight, bool apply) {
    for (auto& [motion, entry] : state.Playing()) {
        // The map is used without a test; BlendPoseAll has left out holders that have none.
        AnimData* const animation = GetAnimation(animationMap->GetAnimation(entry.animationKey));
        if (!animation) continue;
        // Hooks are collected even when nothing is applied or the weight is 0, so what hangs on
        // the times goes on for a body that nobody sees.
        animation->CollectHooks(state.Context(), entry.time, entry, !entry.envelope);
        if (apply && entry.weight > 0)
            blender.AddToLayer(state.Context(), entry.channel, entry.weight * weight, entry.time, *animation);
    }
}

// Movements that play no longer leave the memory at once; the next ones are there before.
void VisualObjectHolder::BlendPoseAll(const AnimatedObject& object, MotionState& state, MotionState* next, float weight,
                                      bool apply) {
    ForEach([&](VisualObjectHolder& each) {
        if (!each.animationMap || !each.Setup()) return;
        // All marks are cleared, GetAnimation sets them again for what plays, and the rest is
        // thrown out below.
        for (CachedAnimation& animation : each.animations)
            animation.isUsed = false;
        each.blender.BeginFrame();
        // The two shares add up to 1: at a weight of 0.25 the old state gives 0.75 and the next
        // one 0.25.
        each.AccumulateMotion(state, next ? 1 - weight : 1, apply);
        if (next) each.AccumulateMotion(*next, weight, apply);
        // Only after both states have been gone through, or the movements of the next one would be
        // lost. It comes before the pose is evaluated, but what the blender was given is marked
        // and stays.
        std::erase_if(each.animations, [](const CachedAnimation& animation) { return !animation.isUsed; });
        if (apply) each.EvaluatePose(object);
    });
    if (apply) Forget();
}

void VisualObjectHolder::EvaluatePose(const AnimatedObject& object) {
    PoseSum sum = pose.BeginBlend();
    blender.Evaluate(object, sum);
    pose.EndBlend(placement);
}

void VisualObjectHolder::PlayPose(const MotionContext& context, std::span<const PlayedAnimation> playing) {
    if (!Setup()) return;
    // The list runs from the last layer to the first: layer 0 adds and layer 1 fills, which is
    // what the loop below picks by `adds`.
    static constexpr uint32_t ReversedModes[] = {static_cast<uint32_t>(AnimBlender::Mode::Fill),
                                                 static_cast<uint32_t>(AnimBlender::Mode::Add)};
    blender.Setup(ReversedModes, pose.Count());
    blender.BeginFrame();
    for (const PlayedAnimation& each : playing)
        blender.AddToLayer(context, each.adds ? 0 : 1, each.weight, each.phase, each.animation);
    EvaluatePose(context.visualObject);
    // Only this holder's pose has changed, but what hangs on its joints has moved with them.
    Forget();
}

// This holder answers before its children, and the search ends at the first that `ask` accepts;
// one that knows the key but is turned down does not end it. What is loaded here stays in the list
// until a sweep finds it unused.
template <class Ask>
bool VisualObjectHolder::AskAnimation(uint32_t animationKey, const Ask& ask) {
    AnimData* const animation = animationMap ? GetAnimation(animationMap->GetAnimation(animationKey)) : nullptr;
    return (animation && ask(*animation)) ||
           std::ranges::any_of(children, [&](const auto& each) { return each->AskAnimation(animationKey, ask); });
}

float VisualObjectHolder::FindAnimationRate(const MotionContext& context, uint32_t animationKey) {
    float duration = 0;
    // A length of 0 or less is turned down, so the search goes on and the division below is sound:
    // 2 seconds give 0.5 cycles.
    const bool isKnown =
        AskAnimation(animationKey, [&](AnimData& each) { return (duration = each.GetDuration(context)) > 0; });
    return isKnown ? 1 / duration : 0;
}

bool VisualObjectHolder::FindLoop(const MotionContext& context, uint32_t animationKey, float& start, float& end) {
    return AskAnimation(animationKey, [&](AnimData& each) { return each.GetLoop(context, start, end); });
}

void VisualObjectHolder::PrefetchAnimationsAll() {
    ForEach([](VisualObjectHolder& each) {
        if (each.animationMap) each.animationMap->LoadAnimations();
    });
}
