// How an object in the world comes to be, and what it is told to be.

#include "client/objects/world/WorldObject.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/data/properties/EntityDesc.h"
#include "client/objects/motion/MotionController.h"
#include "client/scene/world/CellBase.h"
#include "core/GameClock.h"
#include "core/ids/Properties.h"

// --- creation -------------------------------------------------------------------------------------------------------

std::unique_ptr<WorldObject> WorldObject::CreateFromDID(IObjectRegister* objects, DataID source, InstanceID id,
                                                        bool physical, bool simulated) {
    // Wrapped in an entity that names only the source, so that both ways of creation go through
    // Create.
    EntityDesc entity;
    entity.sourceId = source;
    return CreateFromEntity(objects, entity, id, physical, simulated);
}

std::unique_ptr<WorldObject> WorldObject::CreateFromEntity(IObjectRegister* objects, const EntityDesc& source,
                                                           InstanceID id, bool physical, bool simulated) {
    Sources path;
    // The path starts empty for each object. What is not physical shares its body by default,
    // which an entity fetched on the way may change.
    return Create(objects, source, id, physical, !physical, simulated, path);
}

std::unique_ptr<WorldObject> WorldObject::CreateFromVisualDesc(IObjectRegister* objects, const VisualDesc& look,
                                                               InstanceID id, bool physical, bool simulated) {
    auto object = std::make_unique<WorldObject>(objects);
    return object->InitFromVisualDesc(look, id, physical, simulated) ? std::move(object) : nullptr;
}

// An entity is made of what it names, and adds its own size and properties. One that leads back to itself is nothing.
std::unique_ptr<WorldObject> WorldObject::Create(IObjectRegister* objects, const EntityDesc& source, InstanceID id,
                                                 bool physical, bool shareVisual, bool simulated, Sources& path) {
    std::unique_ptr<WorldObject> object;
    if (TypeOfDataID(source.sourceId) == EntityDesc::Type) {
        // The path holds the entities already entered. If A names B and B names A, the second A
        // ends it with null instead of descending for ever.
        if (std::ranges::find(path, source.sourceId) != path.end()) return nullptr;
        path.push_back(source.sourceId);
        const auto entity = FetchData<EntityDesc>(source.sourceId);
        if (!entity) return nullptr;
        // The entity's own word replaces the choice handed down, and goes on to what it names. A
        // property that is there but cannot be read as a bool makes the whole creation fail.
        if (entity->properties.Contains(property::SharesVisual) &&
            !entity->GetProperty(property::SharesVisual, shareVisual))
            return nullptr;
        object = Create(objects, *entity, id, physical, shareVisual, simulated, path);
        if (!object) return nullptr;
    } else {
        object = std::make_unique<WorldObject>(objects);
        object->InitIdentity(id, physical, simulated);
        if (!object->InitVisual(source.sourceId, shareVisual)) return nullptr;
    }
    // Runs on the way back, innermost first, so scales multiply: an entity of size 2 named by one
    // of size 1.5 ends at 3. Properties follow the same order, and those of the outer entity are
    // applied last.
    object->SetScale(object->scale.ScaledBy(source.scale));
    if (!source.properties.Groups().empty()) (void)object->ApplyDescGroups(source.properties);
    return object;
}

std::unique_ptr<IMotionController> WorldObject::MakeController(DataID description, VisualObject& body) {
    // The cast gives null for a body without an owner as well as for one whose owner is something
    // else.
    auto* const object = dynamic_cast<WorldObject*>(body.GetOwner());  // nobody else can be moved
    return object ? MotionController::Create(description, *object) : nullptr;
}

// Has to run before FinishSetup, whose SetScale leads to TellOwnSpeeds: without the tracker made
// here, the speeds would not be passed on.
void WorldObject::InitIdentity(InstanceID newId, bool physical, bool simulated) {
    id = newId;
    SetFlag(object_flag::Static, !physical);
    if (physical && !tracker) tracker = std::make_unique<CollisionTracker>(*this);
    SetSimulated(simulated);
    SetFlag(object_flag::DrawnA, true);
}

bool WorldObject::InitVisual(DataID source, bool shareVisual) {
    // This counts as success, with no body and the source unchecked, so later code has to expect a
    // null visual.
    if (!Bodies()) return true;  // nobody here has one
    const uint32_t type = TypeOfDataID(source);
    if (type != SetupData::Type && type != VisualDesc::Type) return false;
    visual = Bodies()->GetVisualObject(this, source, shareVisual);
    // Only a body of its own has its description remembered; GetDesc stays empty for a shared one.
    if (type == VisualDesc::Type && !shareVisual) (void)Look().SetDescID(source);
    return FinishSetup();
}

bool WorldObject::InitFromVisualDesc(const VisualDesc& told, InstanceID newId, bool physical, bool simulated) {
    (void)Look().SetDescFrom(told);
    InitIdentity(newId, physical, simulated);
    if (!Bodies()) return true;
    VisualDesc whole;
    // A description that cannot be merged leaves the handle empty, and FinishSetup then reports
    // the failure.
    visual = GetDesc().Merge(whole) ? Bodies()->CreateVisualObject(this, whole) : RefHandle<VisualObject>();
    return FinishSetup();
}

bool WorldObject::FinishSetup() {
    if (!visual) return false;
    // Set before SetScale, which reads it to decide on NonUniformScale. The scale itself does not
    // change there; it is given again so that reach is measured with the body that now exists.
    SetFlag(object_flag::HasPolygons, visual->HasPolygons());
    SetScale(scale);
    animTime = GameClock::GameTime();
    return true;
}

// Whoever comes down no faster than after a jump has not fallen.
void WorldObject::TellOwnSpeeds() {
    constexpr float Slack = 1.1f;
    const IMotionController* const controller = GetMovementController();
    if (!tracker || !controller) return;
    const float ahead = GetGroundMotionValues().GetValue(MotionValues::SpeedAhead) * controller->GetSpeedScale();
    // The slack allows a tenth more than the jump: a jump speed of 5 is told as 5.5.
    tracker->SetOwnSpeeds(ahead, Slack * GetJumpSpeed());
}

WorldObject::~WorldObject() {
    // Cleared first, so that nothing done while it is taken apart reaches the owner through this
    // object.
    owner = nullptr;
    detection.reset();
    // Children keep a plain pointer to their parent, so they have to be let go before it is gone.
    DetachChildren();
    Detach();
    links.Clear();
    // The pointer is emptied before the cell is told, so whoever asks during Leave already finds
    // the object out of the world.
    if (CellBase* const left = std::exchange(cell, nullptr)) left->Leave(this);
    // A shared body serves others too, so its owner is left alone.
    if (visual && !visual->IsShared()) visual->SetOwner(nullptr);
}

// --- its parts ------------------------------------------------------------------------------------------------------

ObjectLook& WorldObject::Look() {
    if (!look) look = std::make_unique<ObjectLook>(*this);
    return *look;
}

// Whoever stands still takes no steps, in which he would notice how far away the player is.
bool WorldObject::IsHeard() const {
    // Whoever is carried goes by his carrier, and so on up to the topmost.
    if (parent) return parent->IsHeard();
    const bool isAside =
        IsStatic() ? isCellBusy : Is(state_bit::FarFromPlayer) || MeasurePlayerDistance().value_or(0) > PlayersReach;
    return !isAside && (IsInWorld() || HasFlag10000000());
}

const VisualDesc& WorldObject::GetDesc() const {
    // One empty description serves all who have no look, so reading does not create one as Look()
    // would.
    static const VisualDesc nothing;
    return look ? look->GetDesc() : nothing;
}

ObjectGaze& WorldObject::Gaze() {
    if (!gaze) gaze = std::make_unique<ObjectGaze>(*this);
    return *gaze;
}

ObjectFlight& WorldObject::Flight() {
    // A running flight is handed out again; one that has ended is replaced by a new one. Asking
    // also switches motion updates on, so use GetFlight merely to see whether it flies.
    if (!IsRemotelyDriven()) flight = std::make_shared<ObjectFlight>(*this);
    SetUpdateMotion(true);
    return *flight;
}

ObjectStory& WorldObject::Story() {
    if (!story) story = std::make_unique<ObjectStory>(*this);
    return *story;
}

DetectionManager& WorldObject::Detection() {
    if (!detection) detection = std::make_unique<DetectionManager>(*this);
    return *detection;
}

// --- what it is told to be ------------------------------------------------------------------------------------------

void WorldObject::SetObjectFlags(uint32_t flags) {
    const uint32_t changed = objectFlags ^ flags;
    // Hidden and NoDetection keep their old values here. SetSeen returns early when a flag already
    // has the wanted value, so writing them now would leave the watchers of the cell untold.
    objectFlags = (flags & ~(object_flag::Hidden | object_flag::NoDetection)) |
                  (objectFlags & (object_flag::Hidden | object_flag::NoDetection));
    if (changed & object_flag::Hidden) SetHidden(flags & object_flag::Hidden);
    // Comes after the assignment, so a change of NoDetection has the last word on two other flags:
    // Quiet follows it, and switching it on clears ReportsContacts whatever was asked for.
    if (changed & object_flag::NoDetection) SetNoDetection(flags & object_flag::NoDetection);
}

// It has to be there for those who hear of it.
void WorldObject::SetSeen(uint32_t flag, bool on) {
    // Without a real change nobody is told, so watchers do not hear twice that it has gone or
    // come.
    if (Has(flag) == on) return;
    if (on && cell) cell->NotifyWatchers(*this, CellChange::IsGone);
    SetFlag(flag, on);
    if (!on && cell) cell->NotifyWatchers(*this, CellChange::IsThere);
}

void WorldObject::SetNoDetection(bool on) {
    // Switching NoDetection off again does not bring this flag back.
    if (on) SetFlag04(false);
    SetFlag08(on);
    SetSeen(object_flag::NoDetection, on);
}

// Whoever stops is drawn where he stands.
bool WorldObject::SetUpdateMotion(bool on) {
    if (!on && WantsMotionUpdate() && !IsStatic()) {
        // Happens only when updates go from on to off. It makes the last place equal to the
        // present one and clears the lift, so nothing is left to draw in between.
        SetPosition(position);
        reportedVelocity = {};
    }
    return SetUpdate(state_bit::WantsMotionUpdate, on);
}

void WorldObject::SetScale(const Vector& newScale) {
    // An infinite or undefined size is passed over, and the old one stays.
    if (!newScale.IsFinite()) return;
    scale = newScale;
    isShownInPlace = false;
    const Vector whole = GetEffectiveScale();
    // Judged with the scales of body and carriers included: 2, 2, 3 is uneven, 2, 2, 2 is not.
    const bool isUneven = !NearlyEqual(whole.x, whole.y) || !NearlyEqual(whole.x, whole.z);
    SetFlag(object_flag::NonUniformScale, HasPolygons() && isUneven);
    const BBox box = GetScaledBox();
    reach = 0;
    // The distance from the origin to the farthest corner of the scaled box: one from (-1, -1, 0)
    // to (1, 1, 2) gives the root of 6, about 2.45. An empty box leaves 0.
    for (int corner = 0; corner < 8 && !box.IsEmpty(); corner++)
        reach = std::max(reach, box.GetCorner(corner).Length());
    TellOwnSpeeds();
}

BBox WorldObject::GetScaledBox() const {
    return GetBoundingBox().ScaledBy(GetEffectiveScale());
}
