// What an object carries: at a place where something can be held, or on one of its parts. What hangs on another object
// has left the world, and stands where that one is drawn.

#include <algorithm>

#include "client/anim/AnimSystemTable.h"
#include "client/objects/world/WorldObject.h"
#include "core/ids/MotionParameters.h"

namespace {

// A frame among the axes of another one, which is stretched.
Frame Within(const Frame& outer, const Frame& inner, const Vector& scale) {
    // The scale stretches only the inner origin, before the outer frame turns and moves it; the
    // rotations are just multiplied, outer first. With an unturned outer frame at (5, 0, 0), an
    // inner origin of (1, 0, 0) and a scale of 2, the result lies at (7, 0, 0).
    return {outer.LocalToGlobal(inner.origin.ScaledBy(scale)),
            Quaternion::Multiply(outer.GetRotation(), inner.GetRotation())};
}

}  // namespace

// Null for an object nobody carries; it never answers with the object itself.
WorldObject* WorldObject::GetTopParent() const {
    WorldObject* top = parent;
    while (top && top->parent)
        top = top->parent;
    return top;
}

// Looks only at what hangs directly on this object.
WorldObject* WorldObject::FindChild(InstanceID childId) const {
    const auto found = std::ranges::find(children, childId, [](const Child& each) { return each.object->id; });
    return found == children.end() ? nullptr : found->object;
}

// Direct children are tried first, then each child's own tree in depth.
WorldObject* WorldObject::FindDescendant(InstanceID childId) const {
    if (WorldObject* const child = FindChild(childId)) return child;
    for (const Child& each : children) {
        if (WorldObject* const found = each.object->FindDescendant(childId)) return found;
    }
    return nullptr;
}

// --- attaching ------------------------------------------------------------------------------------------------------

// Itself, and the longest chain of what it carries.
uint32_t WorldObject::CountLevels() const {
    // A thing that carries nothing counts as 1.
    uint32_t below = 0;
    for (const Child& each : children)
        below = std::max(below, each.object->CountLevels());
    return below + 1;
}

// Not on itself. All that walks such a tree goes no deeper than this lets it grow.
bool WorldObject::MayHangOn(const WorldObject* newParent) const {
    constexpr uint32_t MostLevels = 32;
    const WorldObject* carrier = newParent;
    // Starts with the height of its own tree and adds one for each carrier upwards. A thing with
    // one layer of children (2) hung on a carrier that is itself carried (2 more) makes 4 levels.
    // Meeting itself on the way up ends the walk with a carrier left over, which refuses a ring.
    uint32_t levels = CountLevels();
    for (; carrier && carrier != this; levels++)
        carrier = carrier->parent;
    return newParent && !carrier && levels <= MostLevels;
}

// Its old carrier lets it go first, so that it never hangs in two places. Whoever hears that it leaves may put it
// elsewhere, and then that holds.
bool WorldObject::Hang(WorldObject* newParent, Hold hold, uint32_t place, const Frame& frame, bool offsetOnly) {
    constexpr float Soon = 0.5f;
    if (!MayHangOn(newParent)) return false;
    if (parent) Detach();
    if (!parent) LeaveWorld();
    // Detach and LeaveWorld can set off callbacks, so everything is asked again: it may hang
    // elsewhere, be back in the world, or the new carrier may now hang on it. Returning false here
    // does not restore the old carrier.
    if (parent || IsInWorld() || !MayHangOn(newParent)) return false;
    parent = newParent;
    parent->children.push_back({this, hold, place, frame, offsetOnly});
    // Makes the next PlaceChildren also set the opacity of what is held in the hands.
    parent->placesChildren = true;
    if (known) known->ReturnToWorld(id);
    if (ClassifyInstanceId(id) != InstanceKind::Local) (void)AnimateParameter(0, motion_parameter::Opacity, 1, Soon);
    // Comes after the fade to 1 above, so that under water the fade to 0 is the last word.
    parent->PlaceChildren();
    return true;
}

bool WorldObject::AttachTo(WorldObject* newParent, uint32_t point) {
    // The point is checked only if the carrier has a visual and a point was named. A null carrier
    // passes here and is refused by Hang.
    if (newParent && newParent->visual && point != NoPoint && !newParent->HasHoldingPoint(point)) return false;
    if (!Hang(newParent, Hold::AtPoint, point, {}, false)) return false;
    (void)SetStyle(0, parent->GetCurrentElement());
    return true;
}

bool WorldObject::AttachToID(InstanceID newParent, uint32_t point) {
    // False as well if there is nothing to look the id up in.
    return known && AttachTo(known->FindWorldObject(newParent), point);
}

bool WorldObject::AttachWith(WorldObject* newParent, uint32_t point, uint32_t part, const Vector& offset,
                             bool offsetOnly) {
    // A point of 0 means that the part is used instead.
    return Hang(newParent, point ? Hold::AtPoint : Hold::AtPart, point ? point : part, Frame(offset, {}), offsetOnly);
}

bool WorldObject::AttachToNearestPoint(WorldObject* newParent) {
    if (!newParent || !newParent->visual) return false;
    const Position& there = newParent->GetWorldPosition();
    const Vector whole = newParent->GetEffectiveScale();
    float nearest = std::numeric_limits<float>::max();
    uint32_t part = 0;
    Frame found, relative;
    // Parts are numbered from 0 without gaps; the first number not found ends the search.
    for (uint32_t i = 0; newParent->visual->FindPartPlace(i, found); i++) {
        const Position place(there.cellId, Within(there.frame, found, whole));
        const float distance = place.DistanceSquared(position);
        // On equal distances the part with the lower number stays.
        if (distance >= nearest) continue;
        nearest = distance;
        part = i;
        // Its present pose, told in the axes of the part, so that hanging there does not make it
        // jump. It has to be worked out before Hang, since PlaceChildren overwrites the position.
        relative = Frame(place.GlobalToLocalVec(place.GetOffset(position)),
                         Quaternion::Multiply(place.frame.GetRotation().Conjugate(), position.frame.GetRotation()));
    }
    // Still at the maximum means no part was found, and then nothing is changed.
    return nearest != std::numeric_limits<float>::max() && Hang(newParent, Hold::AtPart, part, relative, false);
}

// Only cuts the link on both sides and goes back to the usual style; it does not put the object
// back into the world. The last sibling takes the freed slot, so the order of the children is not
// kept.
void WorldObject::Detach() {
    if (!parent) return;
    std::vector<Child>& siblings = parent->children;
    const auto own = std::ranges::find(siblings, this, &Child::object);
    if (own != siblings.end()) {
        *own = siblings.back();
        siblings.pop_back();
    }
    parent = nullptr;
    (void)SetStyle(0, GetSystemDefaultElement());
}

void WorldObject::DetachChildren() {
    // Each Detach takes its entry out of this list, so the front is asked for anew every time
    // instead of walking the list.
    while (!children.empty())
        children.front().object->Detach();
}

// --- where they are -------------------------------------------------------------------------------------------------

// Whoever is carried is as large as his carrier makes him.
Vector WorldObject::GetOuterScale() const {
    // A scale of 2 on a carrier of 1.5 gives 3.
    return parent ? scale.ScaledBy(parent->GetEffectiveScale()) : scale;
}

bool WorldObject::FindHold(const Child& child, Frame& out) const {
    // Without a visual or a named point the frame is left as the caller gave it. PlaceChildren
    // gives an empty one, so the child stands at the carrier's own origin.
    if (!visual || (child.hold == Hold::AtPoint && child.place == NoPoint)) return true;
    return child.hold == Hold::AtPoint ? visual->FindHoldingPoint(child.place, out)
                                       : visual->FindPartPlace(child.place, out);
}

// Works from the drawn position of this object, so that has to be set before the call. It then
// goes down the tree, each child being placed before what it carries.
void WorldObject::PlaceChildren() {
    constexpr uint32_t Hands[] = {1, 2};
    constexpr float Soon = 0.5f;
    for (const Child& each : children) {
        Frame hold;
        // If the point or part cannot be found, the child and all it carries stay where they were
        // last placed.
        if (!FindHold(each, hold)) continue;
        // Drops the turning of the hold itself; the child still turns with the carrier as a whole.
        if (each.offsetOnly) hold = Frame(hold.origin, {});
        WorldObject& child = *each.object;
        child.view.position.cellId = view.position.cellId;
        // The carrier's scale moves the hold outwards, while the child's own offset from the hold
        // is not stretched.
        child.view.position.frame =
            Within(Within(view.position.frame, hold, GetEffectiveScale()), each.frame, {1, 1, 1});
        child.view.distance = view.distance;
        // The last position is set along with it, so being carried leaves no difference between
        // the two.
        child.position = child.lastPosition = child.view.position;
        // Nobody swims with a thing in his hand.
        const bool isInHand = each.hold == Hold::AtPoint && std::ranges::find(Hands, each.place) != std::end(Hands);
        // Only in the first pass after the flag was set, so the fade is not started anew each time
        // the children are placed.
        if (placesChildren && isInHand && ClassifyInstanceId(child.id) != InstanceKind::Local) {
            const bool isUnderWater = GetMotionMode() == motion_state::Submerged;
            (void)child.AnimateParameter(0, motion_parameter::Opacity, isUnderWater ? 0.0f : 1.0f, Soon);
        }
        child.PlaceChildren();
    }
    placesChildren = false;
}

bool WorldObject::GetHoldingPointPosition(uint32_t point, const Frame& frame, Position& out) const {
    Frame place;
    // Even when the point is not found, the caller gets the object's own position along with the
    // false.
    out = position;
    if (!visual || !visual->FindHoldingPoint(point, place)) return false;
    out.cellId = view.position.cellId;
    // Unlike in PlaceChildren, the given frame is stretched by the scale too.
    out.frame = Within(Within(view.position.frame, place, GetEffectiveScale()), frame, GetEffectiveScale());
    return true;
}

// --- what they do together ------------------------------------------------------------------------------------------

bool WorldObject::SetStyle(uint32_t request, uint32_t style) {
    // False only says that there is no visual. A paused or impossible change is told through the
    // motion status, and the answer is still true.
    if (!visual) return false;
    if (IsAnimationPaused()) return TellMotionStatus(request, motion_status::Paused), true;
    SetUpdateAnimation(true);
    // The earlier request is ended before the new style is tried, so it counts as interrupted even
    // if the new one proves impossible.
    TellMotionStatus(std::exchange(styleRequest, 0), motion_status::Interrupted);
    if (!visual->SetElement(style)) return TellMotionStatus(request, motion_status::Impossible), true;
    styleRequest = request;
    // If the style is already reached, the request is answered as done at once.
    TellStyle();
    if (owner) owner->OnStyleChange(style);
    // Goes by index and asks for the size each time, because the callbacks on the way may change
    // the list. The children get request 0, for which TellStyle reports nothing.
    for (size_t i = 0; i < children.size(); i++)
        (void)children[i].object->SetStyle(0, style);
    return true;
}

// Once it is at what it was told to be at.
void WorldObject::TellStyle() {
    if (styleRequest && GetCurrentElement() == visual->GetTargetElement())
        TellMotionStatus(std::exchange(styleRequest, 0), motion_status::Done);
}

// Otherwise he would be in his usual style.
bool WorldObject::IsFighting() const {
    // The target counts and not the current style, so the answer changes as soon as a change is
    // accepted.
    const uint32_t style = visual ? visual->GetTargetElement() : 0;
    return style && style != GetSystemDefaultElement();
}

void WorldObject::UpdateAnimationTree(float seconds) {
    UpdateAnimation(seconds);
    // By index, so that a list changed during an update does not leave a dangling iterator.
    for (size_t i = 0; i < children.size(); i++)
        children[i].object->UpdateAnimationTree(seconds);
}

// Of what it carries, those at that point, or at any if it is 0.
bool WorldObject::SwitchParts(uint32_t holdingPoint, bool on) {
    // A shared visual is left alone, since hiding its parts would show on everything that uses it.
    if (!visual || visual->IsShared()) return false;
    visual->Root().SetShownAll(on);
    for (const Child& each : children) {
        // Things held on a part are passed over, even when the point is 0. The same point is
        // handed further down the tree.
        if (each.hold == Hold::AtPoint && (holdingPoint == 0 || each.place == holdingPoint))
            (void)each.object->SwitchParts(holdingPoint, on);
    }
    return true;
}

void WorldObject::AnimateChildren(float value, float seconds) {
    AnimateChildrenParameter(motion_parameter::Opacity, value, seconds);
}

// Reaches only the direct children, and a child that cannot do it is passed over silently.
void WorldObject::AnimateChildrenParameter(uint32_t parameter, float value, float seconds) {
    for (const Child& each : children)
        (void)each.object->AnimateParameter(0, parameter, value, seconds);
}
