// What scripts of game objects do in the world: how their things there move,
// what these play, and how they look. Without a place in the world there is an
// answer, too, which stands beside each question.

#include <cmath>

#include "client/glue/containers/Collections.h"
#include "client/glue/natives/WeenieNatives.h"
#include "client/objects/world/WorldObject.h"
#include "client/scene/camera/CameraManager.h"
#include "client/scene/world/LoadedWorld.h"

namespace {

// A question or an order without more to it.
template <auto ask, auto otherwise>
constexpr NativeFunction WorldAsk = Native<[](WeenieObject& object) -> std::remove_const_t<decltype(otherwise)> {
    // The type of `otherwise` settles what the script gets: with 0.0f the member's answer comes
    // back as a float, with 0u as an unsigned number, with false as a bool. An entry in the table
    // below must therefore pick its value by type as well as by meaning.
    WorldObject* const thing = object.GetWorldObject();
    return thing ? (thing->*ask)() : otherwise;
}>;
// Asks not the thing itself but the one that GetRoot gives for it, which is how GetRadius and
// GetRootRadius share one member function.
template <auto ask>
constexpr NativeFunction AskRoot = Native<[](WeenieObject& object) {
    WorldObject* const thing = object.GetWorldObject();
    return thing ? (thing->GetRoot()->*ask)() : 0.0f;
}>;
// With a value that it takes. False when there is nobody to take it.
template <auto tell, class Value>
constexpr NativeFunction Tell = Native<[](WeenieObject& object, Value value) {
    WorldObject* const thing = object.GetWorldObject();
    if (!thing) return false;
    // The call inside decltype is not run; it only tells the compiler what the member returns. A
    // member that gives a bool has its own verdict passed to the script, so false can also mean a
    // refusal. With another return type, or none, the script gets true as soon as the call was
    // made.
    if constexpr (std::is_same_v<decltype((thing->*tell)(value)), bool>) {
        return (thing->*tell)(value);
    } else {
        (thing->*tell)(value);
        return true;
    }
}>;
// Of how it is told to look.
template <auto tell, class Value>
constexpr NativeFunction TellLook = Native<[](WeenieObject& object, Value value) {
    WorldObject* const thing = object.GetWorldObject();
    return thing && (thing->Look().*tell)(value);
}>;
// Its controller's.
template <auto ask>
constexpr NativeFunction AskController = Native<[](WeenieObject& object) {
    const WorldObject* const thing = object.GetWorldObject();
    // Two things may be missing, the place and the controller, and both lead to the same default
    // Vector. HasController tells a script whether the answer will be a controller's own.
    const IMotionController* const controller = thing ? thing->GetMovementController() : nullptr;
    return controller ? (controller->*ask)() : Vector();
}>;
// A factor, which is 1 for what has no controller.
template <auto ask>
constexpr NativeFunction AskScale = Native<[](WeenieObject& object) {
    const WorldObject* const thing = object.GetWorldObject();
    // Outside the world the factor is 0, while a thing that is there without a controller goes
    // unscaled at 1. The test must come first, as the next line already uses the thing.
    if (!thing) return 0.0f;
    const IMotionController* const controller = thing->GetMovementController();
    return controller ? (controller->*ask)() : 1.0f;
}>;
// For factors that the thing itself takes, whether or not it has a controller. A NaN or an
// infinity is dropped without a word and the old factor stays; 0 and negative factors pass on to
// the member. The script gets no answer in either case.
template <auto tell>
constexpr NativeFunction SetScale = Native<[](WeenieObject& object, float factor) {
    WorldObject* const thing = object.GetWorldObject();
    if (thing && std::isfinite(factor)) (thing->*tell)(factor);
}>;

// The script goes on when the movement has come to its end, which is told by a
// number. `begin` gets the one under which the object hears of it. Without a
// place in the world the script is stopped.
template <class Begin>
OrnResult WaitForMotion(OrnContext& context, WeenieObject& object, OrnLater<int32_t> result, Begin&& begin) {
    WorldObject* const thing = object.GetWorldObject();
    if (!thing) return OrnResult::Stop;
    // The wait is remembered first, since `begin` needs its number, and since a movement that
    // ended while `begin` still ran would then find the wait in place.
    const uint32_t request = object.RememberWait(ScriptWait(context), result);
    if (begin(*thing, request)) return OrnResult::Suspend;
    // Nothing began, so no end is to be expected. The wait is taken back, or it would stay with
    // the object under a number that nobody answers.
    object.ForgetWait(request);
    return OrnResult::Stop;
}

// Works on a copy, because the record belongs to the script; its own requestId stays as the script
// left it. Whatever the script wrote there does not reach the thing, as the number is replaced for
// waiting and for mere starting alike.
BehaviorParams WithRequest(const BehaviorParams& motion, uint32_t request) {
    BehaviorParams told = motion;
    told.requestId = request;
    return told;
}

// The second argument means nothing.
template <auto push>
constexpr NativeFunction Push = Native<[](WeenieObject& object, const Vector& velocity, OrnObject) {
    WorldObject* const thing = object.GetWorldObject();
    if (thing) (thing->*push)(velocity);
    return thing != nullptr;
}>;

constexpr uint32_t NoWorld = 8;  // the answer of what would end or begin a movement

// Told later, as a hash by their ids.
using NoticedObjects = FlatTable<InstanceID, DetectionProfile>;

OrnResult RequestDetection(OrnContext& context, WeenieObject& object, const DetectionParameters& wanted,
                           OrnLater<NoticedObjects> into) {
    // This may run after the function has returned, so it holds the wait and the place for the
    // result by value. A reference to the parameter `into` would dangle by then.
    const auto answer = [wait = ScriptWait(context), into](const DetectionProfiles& found) {
        NoticedObjects noticed;
        for (const auto& node : found)
            noticed.Insert(node.key, node.value);
        wait.Answer(into, noticed);
    };
    // When LookAround declines, no answer is to come, and so the script is stopped instead of
    // being left to wait.
    return object.LookAround(wanted, answer) ? OrnResult::Suspend : OrnResult::Stop;
}

// Of something that flies: the object's script hears what goes wrong, also that it does not fly at all.
template <class Order>
bool SteerFlight(WeenieObject& object, Order&& order) {
    // The answer says whether there is a thing in the world, not whether the order was carried
    // out. For a thing without a flight the order is skipped, the script hears 5 through
    // OnRemoteResult, and the answer is still true.
    constexpr uint32_t DoesNotFly = 5;
    const WorldObject* const thing = object.GetWorldObject();
    if (!thing) return false;
    if (MissileController* const flight = thing->GetFlight()) {
        // Called before the return, so an order may refer to the caller's locals, as those of
        // SetFlightTarget and GetLaunchVelocity do.
        order(*flight);
    } else {
        object.OnRemoteResult(DoesNotFly);
    }
    return true;
}
template <auto order>
constexpr NativeFunction Steer = Native<[](WeenieObject& object) { return SteerFlight(object, order); }>;

// Two results are kept from the script: Ok, and TargetLost. Any other goes out as its bare number,
// through the same call that carries the 5 of SteerFlight.
void TellResult(WeenieObject& object, MissileResult result) {
    if (result != MissileResult::Ok && result != MissileResult::TargetLost)
        object.OnRemoteResult(static_cast<uint32_t>(result));
}

bool BeginFlight(WeenieObject& object, const MissileParameters& how, const MissileTargetingParameters& whereTo) {
    WorldObject* const thing = object.GetWorldObject();
    if (!thing) return false;
    const MissileResult result = thing->Flight().Start(how, whereTo);
    TellResult(object, result);
    // TargetLost gives false here, although TellResult keeps silent about it; for this one result
    // the script learns of the failure from the answer alone.
    return result == MissileResult::Ok;
}

// Each entry ties a number and a name to a function. They stand in groups by subject and not by
// number, with 14 after 100 and 108 after 41, so a new number has to be checked against the whole
// table. No number occurs twice.
constexpr NativeMethod WorldMethods[] = {
    // --- how it moves ---
    {3, "SetSpeedScale", SetScale<&WorldObject::SetMotionScale>},
    {4, "GetSpeedScale", AskScale<&IMotionController::GetSpeedScale>},
    {5, "SetAccelerationScale", Native<[](WeenieObject& object, float factor) {
         // This factor goes to the controller, where SetSpeedScale and SetJumpScale tell the
         // thing. Without a controller it is dropped, and for a thing in the world
         // GetAccelerationScale goes on answering 1.
         const WorldObject* const thing = object.GetWorldObject();
         IMotionController* const controller = thing ? thing->GetMovementController() : nullptr;
         if (controller && std::isfinite(factor)) controller->SetAccelerationScale(factor);
     }>},
    {6, "GetAccelerationScale", AskScale<&IMotionController::GetAccelerationScale>},
    {7, "SetJumpScale", SetScale<&WorldObject::SetJumpScale>},
    {8, "GetJumpScale", WorldAsk<&WorldObject::GetJumpScale, 0.0f>},
    {36, "AddVelocity", Push<&WorldObject::AddVelocity>},
    {37, "AddLocalVelocity", Push<&WorldObject::AddLocalVelocity>},
    {38, "PushFrom", Native<[](WeenieObject& object, InstanceID from, float speed, bool scaleByDistance, float lift) {
         WorldObject* const thing = object.GetWorldObject();
         if (thing) thing->PushFrom(from, speed, scaleByDistance, lift);
         return thing != nullptr;
     }>},
    {97, "HasController", Native<[](WeenieObject& object) {
         const WorldObject* const thing = object.GetWorldObject();
         return thing && thing->GetMovementController();
     }>},
    {98, "GetMotionInput", AskController<&IMotionController::GetMotionInput>},
    {101, "GetMotionValues", Native<[](WeenieObject& object) {
         const WorldObject* const thing = object.GetWorldObject();
         return thing ? thing->GetMotionValues() : MotionValues();
     }>},
    {102, "GetGroundMotionValues", Native<[](WeenieObject& object) {
         const WorldObject* const thing = object.GetWorldObject();
         return thing ? thing->GetGroundMotionValues() : MotionValues();
     }>},

    {99, "GetCurrentMode", WorldAsk<&WorldObject::GetCurrentMode, 0u>},
    {100, "GetMotionAcceleration", AskController<&IMotionController::GetAcceleration>},

    // --- how it flies, if it was thrown or shot ---
    {14, "LaunchFlight",
     Native<[](WeenieObject& object, const MissileParameters& how, const MissileTargetingParameters& whereTo) {
         // False here also covers a missing place, which is why the next line can use the thing
         // without a test.
         if (!BeginFlight(object, how, whereTo)) return false;
         // This is the step that BeginFlight leaves out. A script that calls BeginFlight can do it
         // later with ResumeFlight, which makes the same call.
         if (MissileController* const flight = object.GetWorldObject()->GetFlight()) flight->SetFlying(true);
         return true;
     }>},
    {15, "BeginFlight", Native<BeginFlight>},
    {16, "ResumeFlight", Steer<[](MissileController& flight) { flight.SetFlying(true); }>},
    {17, "PauseFlight", Steer<[](MissileController& flight) { flight.SetFlying(false); }>},
    {18, "EndFlight", Steer<[](MissileController& flight) { flight.Reset(InstanceID::Null); }>},
    // The number means nothing.
    {19, "SetFlightTarget", Native<[](WeenieObject& object, const MissileTargetingParameters& whereTo, uint32_t) {
         (void)SteerFlight(object,
                           [&](MissileController& flight) { TellResult(object, flight.SetTargeting(whereTo)); });
     }>},
    {20, "GetLaunchVelocity", Native<[](WeenieObject& object, const Position& from, OrnReferred<Vector> into) {
         // The answer is true for a thing in the world even when no velocity could be found.
         // Failure comes through TellResult, or as 5 without a flight, and in the latter case
         // `into` is left untouched.
         return SteerFlight(
             object, [&](MissileController& flight) { TellResult(object, flight.ComputeVelocity(from, *into)); });
     }>},
    {107, "GetFlightVelocity", Native<[](WeenieObject& object, OrnReferred<Vector> into) {
         const WorldObject* const thing = object.GetWorldObject();
         // A mere question, so unlike the orders above it does not go through SteerFlight: without
         // a flight the script gets false and OnRemoteResult is not called. `into` then keeps its
         // old value.
         const MissileController* const flight = thing ? thing->GetFlight() : nullptr;
         if (flight) *into = flight->GetLastVelocity();
         return flight != nullptr;
     }>},

    // --- what it plays; a status tells how that ended ---
    {24, "GetStyle", WorldAsk<&WorldObject::GetCurrentElement, 0u>},
    {25, "GetStyleOfBody", WorldAsk<&WorldObject::GetCurrentElement, 0u>},
    {73, "PlayStory", Native<[](WeenieObject& object, const PhysicsStory& story) {
         if (WorldObject* const thing = object.GetWorldObject()) thing->Story().Play(story);
     }>},
    {21, "WaitForStyle",
     Native<[](OrnContext& context, WeenieObject& object, uint32_t style, OrnLater<int32_t> status) {
         // The lambda may refer to `style`, since WaitForMotion calls it before returning and does
         // not keep it. The same holds for the other waits below.
         return WaitForMotion(context, object, status,
                              [&](WorldObject& thing, uint32_t request) { return thing.SetStyle(request, style); });
     }>},
    {22, "SetStyle", Tell<&WorldObject::SetStyleOnly, uint32_t>},
    {23, "SetAnimationRecord", Tell<&WorldObject::SetAnimationRecord, uint32_t>},
    {26, "GetMotionMode", WorldAsk<&WorldObject::GetMotionMode, 0u>},
    {27, "WaitForMotion",
     Native<[](OrnContext& context, WeenieObject& object, const BehaviorParams& motion, OrnLater<int32_t> status) {
         return WaitForMotion(context, object, status, [&](WorldObject& thing, uint32_t request) {
             return thing.ApplyEffectRecord(WithRequest(motion, request));
         });
     }>},
    {28, "StartMotion", Native<[](WeenieObject& object, const BehaviorParams& motion) {
         WorldObject* const thing = object.GetWorldObject();
         // The number is 0 because no wait was remembered, and the script goes on at once. The
         // braces let only a conversion without loss compile, so the member's answer arrives
         // whole.
         return thing ? uint32_t{thing->ApplyEffectRecord(WithRequest(motion, 0))} : NoWorld;
     }>},
    {29, "IsPlaying", Native<[](WeenieObject& object, uint32_t motion) {
         const WorldObject* const thing = object.GetWorldObject();
         return thing && thing->IsPlaying(motion);
     }>},
    {30, "WaitForMotionInStyle",
     Native<[](OrnContext& context, WeenieObject& object, uint32_t style, const BehaviorParams& motion,
               OrnLater<int32_t> status) {
         return WaitForMotion(context, object, status, [&](WorldObject& thing, uint32_t request) {
             return thing.ApplyEffectRecordWithStyle(style, WithRequest(motion, request));
         });
     }>},
    {31, "WaitForParameter",
     Native<[](OrnContext& context, WeenieObject& object, uint32_t parameter, float value, float seconds,
               OrnLater<int32_t> status) {
         return WaitForMotion(context, object, status, [&](WorldObject& thing, uint32_t request) {
             return thing.AnimateParameter(request, parameter, value, seconds);
         });
     }>},
    {32, "AnimateParameter", Native<[](WeenieObject& object, uint32_t parameter, float value, float seconds) {
         WorldObject* const thing = object.GetWorldObject();
         // Makes the same call as WaitForParameter, but with 0 for the number and without a wait,
         // so the script gets the member's yes or no at once.
         return thing && thing->AnimateParameter(0, parameter, value, seconds);
     }>},
    {39, "StopMotion", Native<[](WeenieObject& object, uint32_t motion) {
         WorldObject* const thing = object.GetWorldObject();
         return thing ? uint32_t{thing->VisualCommand(motion)} : NoWorld;
     }>},
    {40, "StopChannel", Native<[](WeenieObject& object, uint32_t channel) {
         WorldObject* const thing = object.GetWorldObject();
         return thing ? uint32_t{thing->StopAction(channel)} : NoWorld;
     }>},
    {41, "StopAllMotions", WorldAsk<&WorldObject::StopAllActions, false>},
    {108, "ResetMotions", WorldAsk<&WorldObject::ResetSequencer, false>},
    {69, "PlayEffect", Native<[](WeenieObject& object, uint32_t effect, float intensity) {
         WorldObject* const thing = object.GetWorldObject();
         return thing && thing->PlayEffect(effect, intensity);
     }>},
    {71, "StopEffect", Tell<&WorldObject::StopEffect, uint32_t>},
    {72, "PlayEffectFrom", Native<[](WeenieObject& object, uint32_t effect, float intensity, InstanceID source) {
         WorldObject* const thing = object.GetWorldObject();
         return thing && thing->PlayEffectFrom(effect, intensity, source);
     }>},

    // --- where it is, and how large ---
    {9, "GetPlaceBeside", Native<[](WeenieObject& object, const Frame& frame, Position& place) {
         const WorldObject* const thing = object.GetWorldObject();
         return thing && thing->PositionFromFrame(frame, place);
     }>},
    {54, "IsOutdoors", Native<[](WeenieObject& object) {
         // Only the low 16 bits of the cell's id count. With 0x12340021 they are 0x0021, which is
         // below 0x100, so the thing is outdoors; with 0x12340105 they are 0x0105, and it is in a
         // room. Without a place in the world the answer is false, which therefore does not prove
         // that it is indoors.
         constexpr uint32_t FirstRoom = 0x100;
         const WorldObject* const thing = object.GetWorldObject();
         return thing && (thing->GetCellID() & 0xFFFF) < FirstRoom;
     }>},
    {55, "IsInWorld", WorldAsk<&WorldObject::IsInWorld, false>},
    {59, "DistanceTo", Native<[](WeenieObject& object, const WeenieObject& other) {
         const WorldObject *const thing = object.GetWorldObject(), *const place = other.GetWorldObject();
         // A distance is not below 0, so -1 marks the case that either of the two is not in the
         // world. Only the other's position is handed over, and nothing of its size.
         return thing && place ? thing->DistanceTo(place->GetPosition()) : -1.0f;
     }>},
    {77, "GetRadius", WorldAsk<&WorldObject::GetRadius, 0.0f>},
    {78, "GetHeight", WorldAsk<&WorldObject::GetHeight, 0.0f>},
    {79, "GetRootRadius", AskRoot<&WorldObject::GetRadius>},
    {80, "GetRootHeight", AskRoot<&WorldObject::GetHeight>},

    // --- whom it meets, and notices ---
    {1, "RequestDetection", Native<RequestDetection>},
    {10, "SetCollisionParameters", Native<[](WeenieObject& object, const CollisionParameters& told) {
         const WorldObject* const thing = object.GetWorldObject();
         if (thing && thing->Contacts()) thing->Contacts()->SetParameters(told);
         return false;  // in any case
     }>},
    {11, "GetCollisionParameters", Native<[](WeenieObject& object, OrnReferred<CollisionParameters> into) {
         const WorldObject* const thing = object.GetWorldObject();
         if (thing && thing->Contacts()) thing->Contacts()->FillParameters(*into);
         // True only says that the thing is in the world. Without contacts `into` keeps what the
         // script had in it.
         return thing != nullptr;
     }>},
    {2, "TestLineOfSight", Native<[](WeenieObject& object, OrnReferred<LOSParameters> sight) {
         return object.GetWorldObject() && TraceLineOfSight(*sight);
     }>},
    {76, "TestRay", Native<[](WeenieObject& object, OrnReferred<LOSParameters> sight) {
         WorldObject* const thing = object.GetWorldObject();
         // Done before the thing is asked, and also when there is none, so `sight` may have
         // changed even where the answer is false.
         sight->PrepareWorkingRay();
         return thing && thing->TestRay(*sight);
     }>},
    // Whom it looks at.
    {42, "SetTarget", Native<[](WeenieObject& object, InstanceID target) {
         if (WorldObject* const thing = object.GetWorldObject()) thing->Gaze().SetTarget(target);
         return object.GetWorldObject() != nullptr;
     }>},

    // Whatever events still do to the player's view.
    {44, "ClearCameraEffects", Native<[](WeenieObject& object) {
         // Scripts of other objects may call this without effect, since the view is the player's.
         // Get() is tested because there may be no camera manager.
         if (object.IsPlayer() && CameraManager::Get()) CameraManager::Get()->ClearEffects();
     }>},

    // --- what it is told to be ---
    {12, "SetReportsContacts", Tell<&WorldObject::SetFlag04, bool>},
    {13, "SetFlag08", Tell<&WorldObject::SetFlag08, bool>},
    {81, "HasNoDetection", WorldAsk<&WorldObject::HasNoDetection, true>},
    {82, "SetNoDetection", Tell<&WorldObject::SetNoDetection, bool>},
    {83, "IsFrozen", WorldAsk<&WorldObject::IsFrozen, false>},
    {84, "SetFrozen", Tell<&WorldObject::SetFrozen, bool>},
    {85, "IsAnimationPaused", WorldAsk<&WorldObject::IsAnimationPaused, false>},
    {86, "SetAnimationPaused", Tell<&WorldObject::SetAnimationPaused, bool>},
    {87, "SetHidden", Tell<&WorldObject::SetHidden, bool>},
    {88, "SetFlag4000", Tell<&WorldObject::SetFlag4000, bool>},
    {43, "SetMarkerTrail", Native<[](WeenieObject& object) {
         WorldObject* const thing = object.GetWorldObject();
         if (thing) thing->SetMarkerTrail();
         return thing && thing->GetMarkerValue();
     }>},
    // Properties of the place where it stands.
    {74, "GetPlaceProperties", Native<[](WeenieObject& object, OrnReferred<PropertyCollection> into) {
         const WorldObject* const thing = object.GetWorldObject();
         const PropertyCollection* const properties = thing ? thing->GetCellProperties() : nullptr;
         if (properties) *into = *properties;
         return properties != nullptr;
     }>},
    {75, "GetPlaceProperty", Native<[](WeenieObject& object, uint32_t id, OrnReferred<BaseProperty> into) {
         const WorldObject* const thing = object.GetWorldObject();
         const PropertyCollection* const properties = thing ? thing->GetCellProperties() : nullptr;
         // Three things may be missing: the place in the world, its properties, and the one with
         // this id. Each leaves the next pointer null, and all end in the same false, with `into`
         // unchanged.
         const BaseProperty* const property = properties ? properties->Find(id) : nullptr;
         if (property) *into = *property;
         return property != nullptr;
     }>},

    // --- how it looks ---
    {89, "GetVisualDesc", Native<[](WeenieObject& object) {
         const WorldObject* const thing = object.GetWorldObject();
         return thing ? thing->GetDesc() : VisualDesc();
     }>},
    {90, "SetVisualDesc", TellLook<&ObjectLook::SetDescFrom, const VisualDesc&>},
    {91, "SetVisualDescID", TellLook<&ObjectLook::SetVisualDescID, uint32_t>},
    {92, "ResetVisualDesc", Native<[](WeenieObject& object) {
         WorldObject* const thing = object.GetWorldObject();
         return thing && thing->Look().SetDescID(object.GetWorldDataID());
     }>},
    {93, "MergeVisualDesc", TellLook<&ObjectLook::MergeIntoDesc, const VisualDesc&>},
    {94, "AddVisualDescTo", Native<[](WeenieObject& object, VisualDesc& other) {
         const WorldObject* const thing = object.GetWorldObject();
         // Goes the other way than MergeVisualDesc: the thing is only read, and its description is
         // merged into the script's `other`.
         return thing && other.MergeFrom(thing->GetDesc());
     }>},
    {95, "RefreshVisual", Native<[](WeenieObject& object) {
         WorldObject* const thing = object.GetWorldObject();
         return thing && thing->Look().RefreshVisual(true);
     }>},
    {96, "RebuildVisual", Tell<&WorldObject::RebuildVisual, const VisualDesc&>},
};

// Built during static initialization. Nothing here refers to it afterwards, so its constructor
// does all the work of making the table known.
const NativeType weeniePhysics(128, "WeeniePhysics", WorldMethods, NativeType::OfScriptClass);

}  // namespace
