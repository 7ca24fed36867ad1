/*
 * Keeps the state of one being or thing in the game's world: its properties, its place, who bears
 * or contains it, its way, motions, effects and script object. Changes are written into the body
 * or the qualities first and then told through the realm, so that Describe can give the same state
 * later. Put, BeTakenBy and PutInto move a thing between the ground, a hand and a container. Turn
 * carries it along the way that Walk has set and tells the script on arrival. The stamps of the
 * physics description count up along with this, so that reports can be put in order.
 */
#include "standin/game/Being.h"

#include "client/physics/paths/PathCache.h"
#include "core/ids/OtherProperties.h"
#include "core/ids/TextProperties.h"
#include "standin/game/Ground.h"
#include "standin/game/Realm.h"
#include "standin/game/RealmCalls.h"

namespace standin {

namespace {

constexpr DataID FirstClassQualities = 0x80000000;
enum BeingMessage : uint32_t {
    PlayMotion = 0x1007F,
    StopMotion = 0x10080,
    Style = 0x10082,
    Carried = 0x10087,
    TakenOut = 0x100BF,
    EffectBegins = 0x100A0,
    EffectEnds = 0x100A1,
    Look = 0x1009F,
    Target = 0x10096,
};
// Places in the array of stamps. The first counts with each position report and each change of
// hand, the second with each Put, the third only with a Put that is a journey.
enum Stamp : uint32_t { PlaceStamp, PuttingStamp, JourneyStamp };  // of a physics description

// Of its place in the class's description, or as if it had one: by its own message.
constexpr uint32_t PropertyMessage(PropertyKind kind) {
    switch (kind) {
        case PropertyKind::Int: return 0x10069;
        case PropertyKind::Bool: return 0x1006B;
        case PropertyKind::Float: return 0x1006D;
        case PropertyKind::String: return 0x1006F;
        case PropertyKind::DID: return 0x10071;
        case PropertyKind::IID: return 0x10073;
        case PropertyKind::Position: return 0x10075;
        case PropertyKind::TS: return 0x10077;
        case PropertyKind::StringInfo: return 0x100BC;
        case PropertyKind::LongInt: return 0x100D4;
        case PropertyKind::Dword: break;
    }
    return 0;
}

// Whether somebody who goes straight from one place to another comes through a passage, with room to both sides. It is
// seen from a cell's block.
bool ComesThrough(const Position& from, const Position& to, const Ray& passage, uint32_t cellId) {
    constexpr float Room = 1;
    const auto cross = [](const Vector& a, const Vector& b) { return a.x * b.y - a.y * b.x; };
    // Solves begin + share * way = at * direction, seen from above: share is how much of the way
    // is done at the crossing, at is how far along the passage it lies. From (0, 0) by (10, 0),
    // through a passage from (5, -3) along (0, 1) with length 6: begin is (-5, 3), across 10,
    // share 0.5 and at 3, which lies between 1 and 5. A passage of length 2 or less never passes.
    const Vector begin = from.frame.origin + LandDefs::BlockOffset(cellId, from.cellId) - passage.origin;
    const Vector way = from.GetOffset(to);
    const float across = cross(way, passage.direction);
    // Parallel lines have no single crossing, and the division below needs across to differ from
    // 0.
    if (std::fabs(across) < Tolerance) return false;
    const float share = cross(passage.direction, begin) / across, at = cross(way, begin) / across;
    return share >= 0 && share <= 1 && at > Room && at < passage.length - Room;
}

// Without the places past which somebody comes who goes straight on: a way leads through the middle of each passage,
// and some are as wide as a meadow.
std::vector<Position> GoStraight(const Position& from, const Path& path) {
    std::vector<Position> places, way;
    path.ToPositions(places);
    // Where the current straight stretch begins: first the start, then the last place that was
    // kept.
    const Position* here = &from;
    // Whether the straight line from here to places[end] leads through each passage from first up
    // to, but not including, end.
    const auto comesThroughAll = [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) {
            CellOrigin node;
            if (!PathCache::GetNodePlacement(path.nodes[i], node) ||
                !ComesThrough(*here, places[end], path.waypoints[i], node.cellId))
                return false;
        }
        return true;
    };
    for (size_t next = 0; next < places.size(); next++) {
        const size_t first = next;
        // Goes on as long as one straight line serves. If place 2 can be reached past 0 and 1, but
        // place 3 cannot, then 2 and 3 are kept. The last place always stays, as nothing follows
        // that could replace it.
        while (next + 1 < places.size() && comesThroughAll(first, next + 1))
            next++;
        here = &places[next];
        way.push_back(*here);
    }
    return way;
}

}  // namespace

// The qualities get an id of their own from the low 16 bits of the header word: 0x00120345 gives
// 0x80000345.
Being::Being(Realm& world, InstanceID ownId, const ThingText& text, PString ownName)
    : id(ownId),
      name(std::move(ownName)),
      realm(world),
      body(text.body),
      qualities(FirstClassQualities | (text.body.weenie.GetHeaderWord1() & 0xFFFF)) {
    body.id = id;
    qualities.SetWeenieDesc(&text.body.weenie);
    (void)qualities.LoadBase();  // what is like nothing else has all properties of its own
}

Being::~Being() {
    // Null when no script was ever started. Otherwise the object must forget this being, whose
    // pointer it was given in StartScript.
    OrnObjectRecord* const record = script ? script->Machine().Objects().ResidentObject(script->Object()) : nullptr;
    if (record) record->native = nullptr;  // scripts may hold its object for longer
}

bool Being::StartScript(OrnInterpreter& machine, const PString& className) {
    const int32_t index = machine.Program().ClassIndexByName(className);
    // The object gets this being as its native part, so only classes that derive from the one for
    // beings will do.
    if (!machine.Program().IsA(index, realm_call::BeingClass)) return false;
    script = OrnProcess::Create(machine, index, this, true);
    return script != nullptr;
}

// --- properties ---

void Being::OnPropertyChanged(PropertyKind kind, uint32_t property) {
    // The kind is known only at run time, the types only at compile time: this tries each kind and
    // works with the one that fits. A property that has no value now is not told at all.
    ForEachPropertyKind([&]<PropertyKind each>() {
        PropertyValue<each> value{};
        if (each != kind || !PropertyMessage(each) || !qualities.Inq<each>(property, value)) return;
        if (Visitor* const self = AsVisitor()) self->Tell(PropertyMessage(each), property, value);
        // The message about anybody has the number behind that of the player's own.
        realm.TellOthers(*this, PropertyMessage(each) + 1, property, value);
    });
}

// For somebody who is to learn the whole state: the same messages that OnPropertyChanged sends to
// others, one for each entry in the tables.
void Being::TellProperties(Visitor& to) const {
    ForEachPropertyKind([&]<PropertyKind kind>() {
        const auto* const table = PropertyMessage(kind) ? qualities.GetTable<kind>() : nullptr;
        if (!table) return;
        for (const auto& each : *table)
            to.TellOf(*this, PropertyMessage(kind) + 1, each.key, each.value);
    });
}

StringInfo Being::GetName() const {
    StringInfo name;
    (void)qualities.InqStringInfo(text_property::Name, name);
    return name;
}

// --- where it is ---

Being* Being::Bearer() const {
    // Null for what lies in no hand, but also when the realm no longer finds the bearer.
    return body.physics.parent.id == InstanceID::Null ? nullptr : realm.Find(body.physics.parent.id);
}

Position Being::GetPlace() const {
    const Being* place = this;
    // A thing in a hand is where its outermost bearer is. This ends only as long as nobody bears
    // himself, even through others, so MayCarry has to be asked before BeTakenBy.
    while (const Being* const bearer = place->Bearer())
        place = bearer;
    return place->body.physics.position;
}

bool Being::MayCarry(const Being& thing) const {
    // Goes up from this being through all who bear it. If a horse carries a rider, the rider may
    // not carry the horse; and nobody may carry himself.
    const Being* each = this;
    while (each && each != &thing)
        each = each->Bearer();
    return !each;
}

void Being::BeTakenBy(Being& bearer, uint32_t point) {
    Stop();
    // Out of the container first, so that a thing is never in a hand and in a container at once.
    if (container != InstanceID::Null) PutInto(InstanceID::Null);
    PhysicsDesc& physics = body.physics;
    physics.parent = {bearer.id, point, 0};
    physics.stamps[PlaceStamp]++;
    realm.ForEachSeer(*this, [&](Visitor& each) {
        // Made anew for each visitor, with the thing's stamp put in, so that he can order this
        // against other reports of its place.
        GlueMessageHeader parent = each.Name(bearer);
        parent.updateSequence = physics.stamps[PlaceStamp];
        constexpr uint32_t Standing = 0x40000001;
        each.TellOf(*this, Carried, parent, point, Standing);
    });
}

void Being::LeaveHand() {
    PhysicsDesc& physics = body.physics;
    // Without a bearer nothing happens, so callers need not check, and no stamp is used up.
    if (physics.parent.id == InstanceID::Null) return;
    physics.parent = {};
    physics.stamps[PlaceStamp]++;
    realm.TellSeers(*this, TakenOut, physics.stamps[PlaceStamp]);
}

void Being::PutInto(InstanceID newContainer) {
    Stop();
    LeaveHand();
    // Something in a container has no place of its own in the world.
    body.physics.position = {};
    // The null id is allowed, too: it takes the thing out of its container without putting it
    // anywhere, as Put and BeTakenBy do on their way.
    container = newContainer;
    GetQualities().SetIID(other_property::Container, container);
    OnPropertyChanged(PropertyKind::IID, other_property::Container);
}

void Being::Put(const Position& place) {
    constexpr float Near = 100;  // farther away, it is a journey
    Stop();
    if (container != InstanceID::Null) PutInto(InstanceID::Null);
    LeaveHand();
    PhysicsDesc& physics = body.physics;
    // Measured before the position is replaced. Without a cell there was no place before, so it is
    // no journey, however far away the new place is.
    const bool isFar = physics.position.cellId && physics.position.Distance(place) > Near;
    physics.position = place;
    physics.stamps[PuttingStamp]++;
    physics.stamps[JourneyStamp] += isFar;
    // No time is passed in, so that of the last turn serves. Report leaves out the being itself,
    // which is why a player gets an update of his own below.
    Report(lastTurn, {});
    Visitor* const self = AsVisitor();
    if (!self) return;
    if (isFar) self->seesWorldFrom = std::numeric_limits<double>::infinity();  // his client tells when he is through
    self->TellPlace(*this, NextReport(lastTurn, {}));
}

std::vector<Position> Being::FindWay(const Position& from, const Position& goal) {
    PathFinder_Normal finder;
    // Has to be asked for, because the result is fetched by this kind below.
    finder.resultKinds = path_kind::ToGoal;
    PathCache cache;
    // An empty way means that none was found.
    if (!finder.SetStart(from) || !finder.SetGoal(goal) || cache.FindPath(finder) != PathCode::Found) return {};
    return GoStraight(from, *finder.Results().Find(path_kind::ToGoal));
}

void Being::Face(const Heading& heading) {
    body.physics.position.SetHeading(heading);
    // The empty wish says that it stands. On a way, the next Turn sets the heading again.
    Report(lastTurn, {});
}

void Being::Walk(std::deque<Position> places, float metresASecond, Way kind) {
    way = std::move(places);
    wayKind = kind;
    speed = metresASecond;
    // Lets the first step be told in the next turn instead of after the pause. The new way
    // replaces what was left of an old one.
    lastReport = 0;
}

PositionUpdate Being::NextReport(double time, const Vector& wish) {
    PhysicsDesc& physics = body.physics;
    PositionUpdate update;
    update.time = time;
    update.cellId = physics.position.cellId;
    update.origin = physics.position.frame.origin;
    update.SetFacing(physics.position.frame.GetHeading(), wish);
    // Each call uses up a stamp, so make one update for each report and give the same one to all
    // who get it.
    update.positionStamp = ++physics.stamps[PlaceStamp];
    update.forcedPositionStamp = physics.stamps[PuttingStamp];
    update.teleportStamp = physics.stamps[JourneyStamp];
    return update;
}

void Being::Report(double time, const Vector& wish, uint32_t flags, const Vector& velocity) {
    PositionUpdate update = NextReport(time, wish);
    update.flags = flags;
    update.velocity = velocity;
    realm.ForEachSeer(*this, [&](Visitor& each) {
        if (&each != this) each.TellPlace(*this, update);
    });
}

void Being::Turn(double now) {
    constexpr double Pause = 0.2;
    // The first turn has nothing to measure from and counts as no time.
    const auto seconds = static_cast<float>(lastTurn ? now - lastTurn : 0);
    lastTurn = now;
    if (way.empty()) return;
    Position& place = body.physics.position;
    // The metres that this turn allows. At speed 4 after 0.25 seconds this is 1: a place 0.4 away
    // is reached, and the 0.6 left lead a fifth of the way to the next one if that is 3 away.
    float left = speed * seconds;
    while (!way.empty()) {
        Vector offset = place.GetOffset(way.front());
        // Height does not count on the ground: Settle sets it after the steps.
        if (wayKind == Way::OverGround) offset.z = 0;
        const float distance = offset.Length();
        // A shorter offset gives no dependable direction, so the old heading stays.
        if (distance > 0.01f) place.SetHeading(Heading::FromOffset(offset));
        if (distance > left) {
            // No division by zero: distance is greater than left here, which is not negative as
            // long as the speed is not.
            place.frame.origin += offset * (left / distance);
            // A step outdoors can lead into another cell, and the cell's id has to follow.
            if (LandDefs::IsOutdoor(place.cellId)) (void)place.AdjustToOutside();
            break;
        }
        // The place from the way has a heading of its own, which would turn the walker, so his is
        // kept over the change.
        const Heading heading = place.frame.GetHeading();
        place = way.front();
        place.SetHeading(heading);
        way.pop_front();
        left -= distance;
    }
    if (wayKind == Way::OverGround) ground::Settle(place);
    const bool hasArrived = way.empty();
    // At most about five reports a second on the way, but an arrival is told at once.
    if (!hasArrived && now - lastReport < Pause) return;
    lastReport = now;
    constexpr float Running = 4;  // metres a second
    // The wish is the share of running speed: 0.5 at 2 metres a second, 1 from 4 on, and none on
    // arrival, so that it stands.
    Report(now, hasArrived ? Vector() : Vector(0, std::min(speed / Running, 1.0f), 0));
    // Comes last, when the way is empty and the end has been told, so a script can start from a
    // settled place.
    if (hasArrived) realm_call::Arrived.Begin(Script());
}

// --- what it does ---

void Being::Play(uint32_t motion, uint32_t times, While kind) {
    constexpr uint32_t Always = 1'000'000;
    BehaviorParams behavior(motion);
    // 0 times means without end, which is sent as a very large count.
    behavior.repeatCount = times ? times : Always;
    (kind == While::HeIsHeld ? behavior.hold : behavior.clearable) = 1;
    // The list holds a motion once at most. Only endless ones go in, as one with a count ends by
    // itself and is not part of the lasting state.
    std::erase_if(body.physics.motions, [motion](const BehaviorParams& each) { return each.motion == motion; });
    if (!times) body.physics.motions.push_back(behavior);
    realm.TellSeers(*this, PlayMotion, behavior);
}

void Being::StopPlaying(uint32_t motion) {
    std::erase_if(body.physics.motions, [motion](const BehaviorParams& each) { return each.motion == motion; });
    // Told even if the list did not have it, because motions with a count are not kept there.
    realm.TellSeers(*this, StopMotion, motion);
}

void Being::SetStyle(uint32_t style) {
    body.physics.style = style;
    realm.TellSeers(*this, Style, style);
}

void Being::StartEffect(uint32_t effect, float intensity) {
    // One entry for each effect: starting it again just changes its intensity.
    body.physics.effects[effect] = {intensity, InstanceID::Null};
    realm.TellSeers(*this, EffectBegins, effect, intensity);
}

void Being::StopEffect(uint32_t effect) {
    // Effects are all recorded, unlike motions, so an unknown one needs no message.
    if (!body.physics.effects.Find(effect)) return;
    body.physics.effects.Remove(effect);
    realm.TellSeers(*this, EffectEnds, effect);
}

void Being::LookAt(InstanceID target) {
    body.physics.target = target;
    realm.TellOthers(*this, Target, target);
}

void Being::SetLook(const VisualDesc& look) {
    body.visual = look;
    realm.TellSeers(*this, Look, look);
}

// Properties change in the qualities alone, and this copies them into the body. The reference
// leads to the being's own body, so call this again after changes rather than keep it.
const CreateObjectBody& Being::Describe() {
    (void)qualities.CopyWeenieDescTo(body.weenie);
    return body;
}

}  // namespace standin
