// What the rules of the world can do. README.md in sample/scripts/realm tells it with examples; who adds a row tells of
// it there.

#include <random>

#include "client/glue/containers/ScriptList.h"
#include "client/glue/natives/PropertyFunctions.h"
#include "client/qualities/motion/PhysicsStory.h"
#include "client/script/ScriptWait.h"
#include "core/GameClock.h"
#include "standin/game/Ground.h"
#include "standin/game/Realm.h"
#include "standin/game/RealmCalls.h"

// Only players have clients that could be told something.
template <>
struct NativeClass<standin::Visitor> {
    static constexpr const uint32_t* Id = nullptr;
    static standin::Visitor* From(const OrnObjectRecord& record) {
        standin::Being* const being = NativeClass<standin::Being>::From(record);
        return being ? being->AsVisitor() : nullptr;
    }
};

namespace standin {

namespace {

enum NativeMessage : uint32_t {
    PlayersScript = 0x10066,
    ObjectsScript = 0x10067,
    StoryBegins = 0x100A8,
    TargetForPlayer = 0x10096,
    TextForPlayer = 0x100C6
};

Realm& RealmOf(OrnContext& context) {
    return static_cast<RealmScripts&>(context.Machine().Services()).realm;
}

OrnObject ObjectOf(const Being* being) {
    return {being ? being->Handle() : NullHandle};
}

// A comparison by its sign would end a list of templates.
bool IsPositive(float number) {
    return number > 0;
}

using Beings = ScriptList<OrnObject>;

// --- of whoever is there ---

#define FUNCTION(number, action, Kind) \
    { number, #action #Kind, Plain<PropertyFunctions<Being, PropertyKind::Kind>::action> }
#define KIND(first, Kind) FUNCTION(first, Get, Kind), FUNCTION(first + 1, Has, Kind), FUNCTION(first + 2, Set, Kind)

constexpr NativeMethod BeingMethods[] = {
    {1, "GetId", Plain<[](Being& being) { return being.id; }>},
    {2, "GetName", Plain<[](Being& being) { return being.GetName(); }>},
    // Whoever has gone may be asked, too.
    {3, "IsThere", Plain<[](OrnContext& context, OrnObject object) {
         const OrnObjectRecord* const record = context.Machine().Objects().EntryObject(object.handle);
         const Being* const being = record ? NativeClass<Being>::From(*record) : nullptr;
         return being && !being->isGone && being->IsSomewhere();
     }>},
    {4, "Vanish", Plain<[](Being& being) { being.isGone |= !being.AsVisitor(); }>},

    {10, "GetPlace", Plain<[](Being& being) { return being.GetPlace(); }>},
    {11, "DistanceTo", Plain<[](Being& being, Being& other) { return being.GetPlace().Distance(other.GetPlace()); }>},
    {12, "Put", Plain<[](Being& being, const Position& place) {
         const bool isPlace = place.IsValid();
         if (isPlace) being.Put(place);
         return isPlace;
     }>},
    {13, "WalkTo", Plain<[](Being& being, const Position& place, float speed) {
         const bool canWalk = place.IsValid() && IsPositive(speed) && !being.AsVisitor() && being.IsSomewhere();
         if (canWalk) being.Walk({place}, speed);
         return canWalk;
     }>},
    // Round whatever stands in the way. False when there is none.
    {31, "GoTo", Plain<[](Being& being, const Position& place, float speed) {
         if (!place.IsValid() || !IsPositive(speed) || being.AsVisitor() || !being.IsSomewhere()) return false;
         const std::vector<Position> way = Being::FindWay(being.GetPlace(), place);
         if (!way.empty()) being.Walk({way.begin(), way.end()}, speed);
         return !way.empty();
     }>},
    // Positions, one after the other, where somebody has been before.
    {19, "Follow", Plain<[](OrnContext& context, Being& being, const Beings& way, float speed) {
         std::deque<Position> places;
         for (uint32_t at = way.First(); at != Beings::None; at = way.After(at)) {
             const OrnObjectRecord* const record = context.Machine().Objects().EntryObject(way[at].handle);
             const Position* const place = record ? NativeClass<Position>::From(*record) : nullptr;
             if (place && place->IsValid()) places.push_back(*place);
         }
         const bool canWalk = !places.empty() && IsPositive(speed) && !being.AsVisitor() && being.IsSomewhere();
         if (canWalk) being.Walk(std::move(places), speed, Being::Way::InFootsteps);
         return canWalk;
     }>},
    {14, "Stop", Plain<[](Being& being) { being.Stop(); }>},
    // Of the water above its feet, in metres.
    {35, "GetDepth", Plain<[](Being& being) { return ground::DepthAt(being.GetPlace()); }>},
    // A player's own client turns him.
    {15, "Face", Plain<[](Being& being, Being& other) {
         if (Visitor* const self = being.AsVisitor()) return self->TurnTo(other);
         being.Face(being.GetPlace().HeadingTo(other.GetPlace()));
     }>},
    {16, "Take", Plain<[](Being& being, Being& thing, uint32_t point) {
         const bool canTake = !thing.AsVisitor() && being.MayCarry(thing);
         if (canTake) thing.BeTakenBy(being, point);
         return canTake;
     }>},
    {17, "GetBearer", Plain<[](Being& being) { return ObjectOf(being.Bearer()); }>},
    {18, "Notice", Plain<[](Being& being, float metres) { being.notices = metres; }>},

    // Into a pack or a chest. Whoever owns or opened that sees it there.
    {26, "PutInto", Plain<[](Being& being, Being& container) {
         const bool canPut = !being.AsVisitor() && &being != &container && container.Container() != being.id;
         if (canPut) being.PutInto(container.id);
         return canPut;
     }>},
    {27, "GetContainer", Plain<[](Being& being) { return ObjectOf(being.realm.Find(being.Container())); }>},
    {28, "ListContents", Plain<[](Being& being, Beings& list) {
         list.Clear();
         being.realm.ForEachBeing([&](Being& each) {
             if (each.Container() == being.id) list.Append(ObjectOf(&each));
         });
     }>},
    {30, "KeepContents", Plain<[](Being& being) { being.realm.KeepContents(being); }>},
    {29, "GetThing", Plain<[](Being& being) { return being.name.ToWide(); }>},

    {20, "Play", Plain<[](Being& being, uint32_t motion, uint32_t times) { being.Play(motion, times); }>},
    // Until it is stopped, and meanwhile he stays where he is.
    {34, "PlayHeld", Plain<[](Being& being, uint32_t motion) { being.Play(motion, 0, Being::While::HeIsHeld); }>},
    // A motion, and what happens at its beats. What flies then the clients' scripts know (sample/scripts/hunter.orn).
    {39, "PlayStory",
     Plain<[](Being& being, const PhysicsStory& story) { being.realm.TellSeers(being, StoryBegins, story); }>},
    {21, "StopPlaying", Plain<[](Being& being, uint32_t motion) { being.StopPlaying(motion); }>},
    {33, "SetStyle", Plain<[](Being& being, uint32_t style) { being.SetStyle(style); }>},
    {22, "StartEffect",
     Plain<[](Being& being, uint32_t effect, float strength) { being.StartEffect(effect, strength); }>},
    {23, "StopEffect", Plain<[](Being& being, uint32_t effect) { being.StopEffect(effect); }>},
    {24, "LookAt", Plain<[](Being& being, Being& other) { being.LookAt(other.id); }>},
    {32, "SetLook", Plain<[](Being& being, const VisualDesc& look) { being.SetLook(look); }>},
    // With the function's number at the clients, of the object that stands for it there.
    {25, "CallClients", Plain<[](Being& being, uint32_t function, const PackBuffer& arguments) {
         being.realm.TellSeers(being, ObjectsScript, function, arguments);
     }>},

    KIND(40, Int),
    KIND(43, LongInt),
    KIND(46, Bool),
    KIND(49, Float),
    KIND(52, String),
    KIND(55, StringInfo),
    KIND(58, IID),
    KIND(61, DID),
    KIND(64, Position),
    KIND(67, TS),
};

// --- of players ---

template <PropertyKind kind>
void ShowProperty(Visitor& visitor, Being& of, uint32_t property,
                  typename PropertyFunctions<Being, kind>::Given value) {
    const PropertyValue<kind> stored = PropertyInScripts<kind>::FromScript(value);
    constexpr uint32_t NativeMessage = kind == PropertyKind::Int    ? 0x1006A
                                       : kind == PropertyKind::Bool ? 0x1006C
                                                                    : 0x100BD;
    visitor.TellOf(of, NativeMessage, property, stored);
}

constexpr NativeMethod VisitorMethods[] = {
    {1, "GetAccount", Plain<[](Visitor& visitor) { return PString(visitor.character.account).ToWide(); }>},
    // As his player made him, whatever he wears.
    {15, "GetOwnLook", Plain<[](Visitor& visitor) { return visitor.character.entry.visual; }>},
    // Seconds for which nothing has come from him. Whose line is whole is heard every other second.
    {16, "GetSilence", Plain<[](Visitor& visitor) { return visitor.connection.silence; }>},
    {2, "Sees", Plain<[](Visitor& visitor, Being& other) { return visitor.Sees(other); }>},
    // Only whoever plays can be ignored, with all his characters.
    {18, "Ignores", Plain<[](Visitor& visitor, Being& other) {
         return other.AsVisitor() && visitor.realm.Ignores(visitor, *other.AsVisitor());
     }>},
    // What belongs to his character, by names of the scripts' own. It is there again when the server begins anew.
    {9, "Keep", Plain<[](Visitor& visitor, const wpstring& name, const PackBuffer& values) {
         visitor.Keep(name.ToNarrow(), values);
     }>},
    // Empty when there is nothing of that name.
    {10, "GetKept", Plain<[](Visitor& visitor, const wpstring& name) { return visitor.GetKept(name.ToNarrow()); }>},
    // Of the player's own object, and of another one as he sees it.
    {3, "CallClient", Plain<[](Visitor& visitor, uint32_t function, const PackBuffer& arguments) {
         visitor.Tell(PlayersScript, function, arguments);
     }>},
    {4, "CallClientOf", Plain<[](Visitor& visitor, Being& of, uint32_t function, const PackBuffer& arguments) {
         visitor.TellOf(of, ObjectsScript, function, arguments);
     }>},
    {5, "ShowText",
     Plain<[](Visitor& visitor, uint32_t kind, const StringInfo& text) { visitor.Tell(TextForPlayer, kind, text); }>},
    {11, "OpenContainer",
     Plain<[](Visitor& visitor, Being& container, bool on) { visitor.OpenContainer(container.id, on); }>},
    // One that lies in somebody else's pack.
    {14, "ShowThing", Plain<[](Visitor& visitor, Being& thing, bool on) { visitor.OpenContainer(thing.id, on); }>},
    // His own client walks him, until he takes a key: round whatever stands in the way, or after somebody who may run.
    {12, "SendTo", Plain<[](Visitor& visitor, Being& other, float aside) {
         return other.IsSomewhere() && visitor.SendTo(other, aside);
     }>},
    {13, "SendAfter", Plain<[](Visitor& visitor, Being& other) {
         const bool canGo = &other != &visitor && visitor.Sees(other);
         if (canGo) visitor.SendAfter(other);
         return canGo;
     }>},
    // Of his own speeds, on land and in water.
    {19, "SetSpeedScale", Plain<[](Visitor& visitor, float factor) {
         if (std::isfinite(factor) && IsPositive(factor)) visitor.SetSpeedScale(factor);
     }>},
    // Whom he may want to select. He does, unless his options or a fight keep him from it.
    {17, "ProposeTarget",
     Plain<[](Visitor& visitor, Being& other) { visitor.TellOf(visitor, TargetForPlayer, other.id); }>},
    // For him alone the other one is so.
    {6, "ShowIntOf", Plain<ShowProperty<PropertyKind::Int>>},
    {7, "ShowBoolOf", Plain<ShowProperty<PropertyKind::Bool>>},
    {8, "ShowStringInfoOf", Plain<ShowProperty<PropertyKind::StringInfo>>},
};

// --- of the world ---

constexpr NativeMethod RealmMethods[] = {
    {1, "Find",
     Plain<[](OrnContext& context, StaticReceiver, InstanceID id) { return ObjectOf(RealmOf(context).Find(id)); }>},
    // By the name in the texts.
    {2, "FindNamed", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name) {
         return ObjectOf(RealmOf(context).Find(name.ToNarrow()));
     }>},
    {3, "Make", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name, OrnAnswer<OrnObject> made) {
         Being* const being = RealmOf(context).Make(name.ToNarrow());
         made.Set(ObjectOf(being));
         return being ? OrnResult::Continue : OrnResult::Stop;
     }>},
    // The one object of a class that derives from Subject.
    {9, "GetSubject", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name) {
         return OrnObject{RealmOf(context).FindSubject(name.ToNarrow())};
     }>},
    {4, "ListVisitors", Plain<[](OrnContext& context, StaticReceiver, Beings& list) {
         list.Clear();
         RealmOf(context).ForEachVisitor([&](Visitor& each) { list.Append(ObjectOf(&each)); });
     }>},
    // OnTurn of the subject at hand, for each. A call that is stopped ends alone.
    {10, "TurnToVisitors", Plain<[](OrnContext& context, StaticReceiver) {
         RealmOf(context).ForEachVisitor(
             [&](Visitor& each) { realm_call::Turn.Begin(context.process, {each.Handle()}); });
     }>},
    // What belongs to no character, by names of the scripts' own. It is there again when the server begins anew.
    {11, "Keep", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name, const PackBuffer& values) {
         RealmOf(context).Keep(name.ToNarrow(), values);
     }>},
    {12, "GetKept", Plain<[](OrnContext& context, StaticReceiver, const wpstring& name) {
         return RealmOf(context).GetKept(name.ToNarrow());
     }>},
    {5, "Now", Plain<[](OrnContext& context, StaticReceiver) { return RealmOf(context).Now(); }>},
    {6, "Sleep", Plain<[](OrnContext& context, StaticReceiver, double seconds) {
         ScriptWait(context).Continue(GameClock::GameTime() + seconds);
         return OrnResult::Suspend;
     }>},
    // In metres from the land's corner, on the ground; the way ahead in degrees.
    {8, "PlaceAt",
     Plain<[](StaticReceiver, float x, float y, float heading) { return ground::PlaceAt(x, y, heading); }>},
    // From 0 on.
    {7, "Random", Plain<[](StaticReceiver, int32_t below) {
         static std::minstd_rand numbers{std::random_device()()};
         return below <= 0 ? 0 : static_cast<int32_t>(numbers() % static_cast<uint32_t>(below));
     }>},
};

}  // namespace

std::unique_ptr<NativeResolver> MakeRealmNatives() {
    static const NativeType beings(realm_call::BeingClass, "Being", BeingMethods, NativeType::OfScriptClass);
    static const NativeType visitors(realm_call::VisitorClass, "Visitor", VisitorMethods, NativeType::OfScriptClass);
    static const NativeType realm(realm_call::RealmFamily, "Realm", RealmMethods);
    return std::make_unique<NativeTable>();
}

}  // namespace standin
