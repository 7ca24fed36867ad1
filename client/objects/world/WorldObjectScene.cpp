// How an object is seen: where, between two of its steps; how its body goes on; and what its movements bring about.

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/objects/world/WorldObject.h"
#include "client/render/frame/RenderFrame.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"

// --- once a frame ---------------------------------------------------------------------------------------------------

// What is far away moves its limbs less often.
void WorldObject::UpdateAnimation(float seconds) {
    constexpr float Longest = 0.25f;
    if (!isShownInPlace) PlaceInPicture();
    // A shared or paused body is not animated, but its children still have to follow it.
    if (!visual || visual->IsShared() || IsAnimationPaused()) {
        if (!children.empty()) PlaceChildren();
        return;
    }
    const double now = GameClock::GameTime();
    const auto passed = static_cast<float>(now - animTime);
    const float near = drawDistance / 4, distance = IsPlayer() ? 0 : view.distance;
    // With a drawDistance of 100, the body goes on each frame up to 25 away, about every 0.125 s
    // at 62.5, and every 0.25 s at 100. The player counts as distance 0 and so does not wait.
    const float rest = std::clamp((distance - near) / (drawDistance - near), 0.0f, 1.0f) * Longest;
    // An animTime of 0 means it has not been animated yet; that first time is let through at any
    // distance, so that it gets a pose.
    if (animTime == 0 || (distance <= drawDistance && passed >= rest)) {
        animTime = now;
        if (gaze || IsPlayer()) Gaze().Update(passed);
        visual->Animate(passed, true);
        TellStyle();
    }
    // Adds the way that the acceleration makes in this time, turned into the object's own axes: 10
    // over 0.1 s adds 0.05.
    reportedVelocity += position.GlobalToLocalVec(acceleration) * (seconds * seconds / 2);
    if (hookQueue && !hookQueue->IsEmpty()) DispatchHooks();
    // Children come last, because the animation and the effects above may have changed what they
    // hang on.
    if (!children.empty()) PlaceChildren();
}

// It stands between the last two steps, or where the last one ended once it has stopped.
void WorldObject::PlaceInPicture() {
    if (IsAttached()) return;
    const bool isMoving = known && WantsMotionUpdate() && !IsStatic();
    if (isMoving) {
        const float fraction = known->StepFraction(IsPlayer());
        // This runs backward from the newest step: a fraction of 0.25 gives 0.75, three quarters
        // of the way back to lastPosition.
        view.position.Interpolate(position, lastPosition, 1 - fraction);
        view.position.frame.origin.z += std::lerp(lastLift, lift, fraction);
    } else {
        view.position = position;
    }
    constexpr double GlideTime = 0.3;
    // Falls from 1 to 0 within 0.3 s. After 0.15 s half of glide.from is still added, so a
    // corrected object drifts to its new place instead of jumping.
    const auto left = static_cast<float>(1 - (GameClock::GameTime() - glide.begin) / GlideTime);
    if (left > 0) view.position.frame.origin += glide.from * std::min(left, 1.0f);
    // Once it neither moves nor glides, later frames skip this work until the flag is cleared.
    isShownInPlace = !isMoving && left <= 0;
}

// Made on first use and owned by the object. Code that only reads the queue has to allow for its
// being null.
AnimationEffectQueue* WorldObject::GetHookQueue() {
    if (!hookQueue) hookQueue = std::make_unique<AnimationEffectQueue>();
    return hookQueue.get();
}

// Whoever hears of one may bring about others; those wait for the next frame.
void WorldObject::DispatchHooks() {
    AnimationEffectQueue fired = *hookQueue;
    hookQueue->Flush();
    // Keys left in the queue would be begun again in the next frame.
    hookQueue->animationKeys.Clear();
    const auto begin = [this](const EffectHook& hook) {
        if (hook.stop) {
            (void)StopEffect(hook.effect);
        } else {
            (void)PlayEffectFrom(hook.effect, hook.intensity, sourceId);
        }
    };
    for (const auto& node : fired.animationKeys)
        begin(node.value);
    for (const auto& node : fired.started) {
        // Of the started effects, only those marked last are begun.
        if (node.value.last) begin(node.value);
    }
    for (const WeenieHook& hook : fired.weenieHooks) {
        if (story) story->Player().OnMotionEvent(hook.type);
    }
    for (const Impulse& push : fired.impulses) {
        if (push.jump) {
            (void)LaunchJump();
        } else {
            LaunchWithVelocity(push.vector);
        }
    }
    // Stops come after all starts, so an effect that is both begun and stopped in one frame ends
    // up stopped.
    for (const auto& node : fired.stopped)
        (void)StopEffect(node.value.effect);
}

// --- the picture ----------------------------------------------------------------------------------------------------

bool WorldObject::UpdateViewDistance(const Position& viewer) {
    if (!visual) return false;
    if (!isShownInPlace) {
        PlaceInPicture();
        if (!children.empty()) PlaceChildren();  // the server may have put it elsewhere since its body went on
    }
    // The view is filled in before the hidden test, since UpdateAnimation reads the distance of
    // hidden objects too, and GetDrawDistance below needs the view.
    view.distance = std::max(0.0f, view.position.Distance(viewer));
    view.scale = GetOuterScale();
    view.isDynamic = IsDynamic();
    view.id = id;
    if (IsHidden() || !Has(object_flag::DrawnA | object_flag::DrawnB)) return false;
    drawDistance = visual->GetDrawDistance(view);
    // As if it were nearer.
    if (TestStateFlags(seen_flag::FromAfar)) view.distance = std::min(view.distance, drawDistance / 2);
    // With a drawDistance of 80, something seen from afar at 200 is given 40 and so is still
    // shown. The player is shown at any distance.
    return IsPlayer() || view.distance < drawDistance;
}

BodyLight::Place WorldObject::LightPlace() const {
    const bool isInLight = (IsInWorld() || IsAttached()) && TestStateFlags(seen_flag::InPlaceLight);
    return {view.position, reach, GetHeight(), view.isDynamic, isInLight && !TestStateFlags(seen_flag::NotShaded)};
}

// Only static objects with a shared body have a likeness, made of setup id and z scale; the others
// return an empty one.
IDrawnObject::Likeness WorldObject::GetLikeness() const {
    const bool isLikeOthers = IsStatic() && visual && visual->IsShared() && visual->Setup();
    return isLikeOthers ? Likeness{visual->Setup()->GetID(), scale.z} : Likeness();
}

void WorldObject::ShowChildren(const std::function<void(WorldObject&)>& show) {
    for (const Child& each : children) {
        WorldObject& child = *each.object;
        // Leaving out a child leaves out its own children as well, since they are reached only
        // through show.
        if (!child.visual || child.IsHidden()) continue;
        // Distance and presence come from the parent, so that both fade and lose detail together.
        child.view.distance = view.distance;
        child.view.scale = child.GetOuterScale();
        child.view.isDynamic = true;
        child.view.id = IsPlayer() ? id : child.id;  // what he wears and holds is he himself to a click
        child.presence = presence;
        show(child);
    }
}

bool WorldObject::HasActiveEffects() const {
    return (visual && visual->HasActiveEffects()) ||
           std::ranges::any_of(children, [](const Child& each) { return each.object->HasActiveEffects(); });
}

void WorldObject::AddShadow(RenderFrame& frame) {
    wasDrawn = true;
    // Unlike in UpdateInScene, an object without a body or presence also ends the walk to its
    // children here.
    if (!visual || presence <= 0) return;
    if (light.SetUpForShadow(frame, LightPlace())) visual->AddShadow(frame, view);
    ShowChildren([&](WorldObject& child) { child.AddShadow(frame); });
}

void WorldObject::AddOutline(const RenderFrame& frame, std::vector<OutlineEdge>& out) const {
    if (visual) visual->AddOutline(frame, view, out);
}

void WorldObject::UpdateEffects(RenderFrame& frame) {
    if (visual) visual->UpdateEffects(frame, view);
    ShowChildren([&](WorldObject& child) { child.UpdateEffects(frame); });
}

void WorldObject::UpdateInScene(RenderFrame& frame, float fade) {
    wasDrawn = true;
    // This holds back only the object's own body; its children are still visited and go by their
    // own flags.
    const bool isInPicture = !TestStateFlags(seen_flag::NotMirrored) || frame.thingReach != ThingReach::Short;
    if (visual && presence > 0 && isInPicture) {
        // Light, colour and fade go into the view before Draw, which is handed that view.
        light.SetUp(frame, LightPlace());
        view.light = ColorIn(frame);
        view.color.a = fade * presence;
        (void)visual->Draw(frame, view);
    }
    ShowChildren([&](WorldObject& child) { child.UpdateInScene(frame, fade); });
    for (const auto& marker : trailMarkers) {
        // Markers stand at places of their own, so each is measured against the viewer for itself.
        if (marker->UpdateViewDistance(frame.Viewer())) marker->UpdateInScene(frame, fade);
    }
}

// --- where the server saw it ----------------------------------------------------------------------------------------

void WorldObject::SetMarkerTrail() {
    // The old markers go whether the trail is being switched on or off.
    trailMarkers.clear();
    hasMarkerTrail = !hasMarkerTrail;
}

void WorldObject::AddTrailMarker(const Position& place) {
    constexpr uint32_t Marker = 0x4000000A;
    constexpr size_t Most = 100;
    const DataID source = MapDataID(Marker, id_map::Enumerations);
    auto marker = source ? CreateFromDID(known, source, InstanceID::Null, false, true) : nullptr;
    // If no marker can be made, the trail switches itself off, or each new report would try again
    // in vain.
    if (!marker) {
        trailMarkers.clear();
        hasMarkerTrail = false;
        return;
    }
    marker->SetPosition(place);
    trailMarkers.push_back(std::move(marker));
    // The 101st marker pushes out the oldest, so 100 remain.
    if (trailMarkers.size() > Most) trailMarkers.pop_front();
}
