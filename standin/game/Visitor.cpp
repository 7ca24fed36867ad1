/*
 * Joins a player's being in the realm to his connection. LookAround compares what is in sight with
 * what his client has been told, and shows or forgets the difference; a Sight keeps the stamps for
 * each being. What the client sends passes through TakeInOrder, and his movements through Move,
 * which checks them before the realm hears of them. The constructor takes the body from the
 * character, and Remember writes it back.
 */
#include "standin/game/Visitor.h"

#include "client/objects/PlayerReports.h"
#include "client/qualities/motion/MovementParameters.h"
#include "core/MessageStamp.h"
#include "core/ids/TextProperties.h"
#include "standin/game/Ground.h"
#include "standin/game/KeptValues.h"
#include "standin/game/Realm.h"
#include "tools/show/qualities/QualitiesPrinter.h"

namespace standin {

namespace {

constexpr uint16_t WorldQueue = 1;
enum Kind : uint64_t { Numbered = 0x01, OfObject = 0x02, Plain = 0x03, Newest = 0x83 };  // of a message: its order
enum VisitorMessage : uint32_t {
    PlayerIdentified = 0x10060,
    CreateObject = 0x10058,
    DeleteObject = 0x100C2,
    AllProperties = 0x10068,
    PlaceUpdate = 0x10086,
};

// Metres. Who has come into sight stays in it for a while.
constexpr float SightBegins = 250, SightEnds = 300;

// The kind takes the top byte of the id, so the rest must fit into 56 bits: Numbered with rest 5
// gives 0x0100000000000005.
standin::Message Make(uint64_t kind, uint64_t rest, Bytes data) {
    standin::Message message;
    message.id = kind << 56 | rest;
    message.queue = WorldQueue;
    message.data = std::move(data);
    return message;
}

// On this side of him, since he turns to whoever comes; or else round him, where a well or a bench is in the way.
Position PlaceBefore(const Position& his, const Position& from, float aside) {
    constexpr float Table = 1.2f;  // how high things lie above the floor of a room
    // All eight directions are tried at the near distance before the farther one.
    for (const float before : {1.5f, 2.5f}) {
        for (const float round : {0.0f, 45.0f, -45.0f, 90.0f, -90.0f, 135.0f, -135.0f, 180.0f}) {
            Position place = his;
            place.SetHeading(Heading(from.HeadingTo(his).GetDegrees() + round));
            // The heading points from the comer to him, so a step back along it lies on the
            // comer's side. With a shift aside the line to him changes, hence the new heading
            // afterwards.
            place.TranslateLocal({aside, -before, 0});
            place.SetHeading(place.HeadingTo(his));
            // Outdoors a step may lead into another cell; where there is none, the next direction
            // is tried.
            if (LandDefs::IsOutdoor(place.cellId) && !place.AdjustToOutside()) continue;
            // He may stand on a slope, and a thing lies higher. On a bridge there is no way below it.
            Position onGround = place;
            ground::Settle(onGround);
            if (ground::IsOpen(onGround)) return onGround;
            // Where the ground is not open, feels its way down from the height of the thing in
            // steps of 15 cm, as far as a table is high.
            for (float below = 0; below < Table; below += 0.15f, place.frame.origin.z -= 0.15f) {
                if (ground::IsOpen(place)) return place;
            }
        }
    }
    // Nothing was open: the other's own place, which a caller must be ready to get.
    return his;
}

}  // namespace

// He looks, and is called, as the player wanted it.
Visitor::Visitor(Realm& world, const ThingText& text, Session& client, Character& played)
    : Being(world, played.entry.id, text), connection(client), character(played) {
    body.visual = character.entry.visual;
    body.physics.position = character.place;
    // A character without a cell has no place yet and gets the first one from the text.
    if (!character.place.cellId && !text.at.empty()) {
        // Not in the way of who came before him.
        constexpr uint64_t Rows = 4;
        // Spreads newcomers over a grid of 4 by 4, a metre apart. Id 22 gives number 6, thus 2
        // along x and 1 along y. Ids that differ by 16 share a spot.
        const uint64_t number = static_cast<uint64_t>(id) % (Rows * Rows);
        const auto& [x, y, heading, above] = text.at[0];
        body.physics.position = ground::PlaceAt(x + static_cast<float>(number % Rows),
                                                y + static_cast<float>(number / Rows), heading, above);
    }
    ForEachOwnProperty(character.qualities, [this]<PropertyKind kind>(uint32_t property, const auto& value) {
        GetQualities().Set<kind>(property, value);
    });
    StringInfo name;
    name.SetLiteral(character.entry.name, true);
    // Set after the kept properties, so that the name of the entry prevails over one among them.
    GetQualities().SetStringInfo(text_property::Name, name);
}

void Visitor::Keep(const PString& name, const PackBuffer& values) {
    KeepValues(Script()->Machine(), character.kept, name, values);
    character.isNews = true;
}

PackBuffer Visitor::GetKept(const PString& name) const {
    return FindValues(Script()->Machine(), character.kept, name);
}

// The counterpart of the constructor: place and qualities go back to the character, along with the
// things he has.
void Visitor::Remember() {
    character.place = GetPlace();
    character.qualities.Assign(GetQualities());
    character.things = realm.CollectThings(*this, true);
    character.isNews = true;
}

void Visitor::Arrive() {
    // The client is told which id is his before the object with that id is described.
    connection.Send(Make(Plain, realm.NextSerial(), Said(PlayerIdentified, id, Realm::Region)));
    Show(*this);
}

// --- whom it sees ---

Visitor::Sight* Visitor::Find(const Being& other) {
    // An entry outlives Forget with isTold cleared, so null means never told or told no longer.
    const auto found = sights.find(other.id);
    return found != sights.end() && found->second.isTold ? &found->second : nullptr;
}

bool Visitor::Sees(const Being& other) const {
    return const_cast<Visitor*>(this)->Find(other) != nullptr;
}

GlueMessageHeader Visitor::HeaderOf(InstanceID other, Sight& sight) {
    return {other, sight.instance, ++sight.sequence};
}

GlueMessageHeader Visitor::Name(const Being& other) const {
    // Unlike HeaderOf, this uses up no sequence number. Instance 0 stands for one who was never
    // shown.
    const auto found = sights.find(other.id);
    return {other.id, found == sights.end() ? uint16_t{0} : found->second.instance, 0};
}

// Whoever carries it comes first. His client goes on with the object that it has of himself.
void Visitor::Show(Being& other) {
    // Goes up the chain of bearers until one is already seen. The order matters, because the
    // description below names the bearer's instance.
    if (Being* const bearer = other.Bearer(); bearer && !Sees(*bearer)) Show(*bearer);
    // A new entry gets the count of entries so far as its line: 0, then 1, and so on. TellPlace
    // needs it to keep the reports of different beings apart.
    Sight& sight = sights.try_emplace(other.id, static_cast<uint32_t>(sights.size())).first->second;
    // Each new showing is a new instance, except when the player himself is shown again. Move
    // compares the instance his client reports with this one, so raising it would make his reports
    // look old.
    if (&other != this || !sight.isTold) sight.instance++;
    sight.isTold = true;
    CreateObjectBody told = other.Describe();
    told.physics.instanceStamp = sight.instance;
    told.physics.messageSequence = sight.sequence;
    if (const Being* const bearer = other.Bearer()) told.physics.parent.stamp = Name(*bearer).instanceStamp;
    connection.Send(Make(Plain, realm.NextSerial(), Said(CreateObject, told)));
    &other == this ? Tell(AllProperties, GetQualities()) : other.TellProperties(*this);
}

void Visitor::Forget(const Being& other) {
    TellOf(other, DeleteObject);
    // The entry itself stays, so that the next showing counts on from the old instance.
    if (Sight* const sight = Find(other)) sight->isTold = false;
}

bool Visitor::IsInSight(const Being& other) const {
    // Contained things have no distance: they are in sight if he carries them, if their container
    // is open to him, or if they are open themselves.
    if (other.Container() != InstanceID::Null)
        return other.Container() == id || open.contains(other.Container()) || open.contains(other.id);
    const Position place = other.GetPlace();
    // Two limits keep someone at the edge from flickering: at 270 metres one already seen stays,
    // while another does not appear yet. Without a cell nobody is in sight.
    return place.cellId && place.Distance(GetPlace()) < (Sees(other) ? SightEnds : SightBegins);
}

void Visitor::LookAround() {
    realm.ForEachBeing([this](Being& other) {
        // Acts only where sight and what was told differ, so a call without changes sends nothing.
        if (&other == this || IsInSight(other) == Sees(other)) return;
        Sees(other) ? Forget(other) : Show(other);
    });
}

void Visitor::OpenContainer(InstanceID container, bool on) {
    on ? (void)open.insert(container) : (void)open.erase(container);
    // Opening or closing shows or removes the contents at once, without waiting for the next look.
    LookAround();
}

void Visitor::TellAnew(InstanceID other) {
    Being* const known = realm.Find(other);
    if (known && Sees(*known)) Show(*known);
}

// --- what he does ---

std::vector<standin::Message> Visitor::TakeInOrder(standin::Message&& message) {
    std::vector<standin::Message> due;
    // Only the Numbered kind waits for its turn; all others are due at once.
    if (message.id >> 56 != Numbered) {
        due.push_back(std::move(message));
        return due;
    }
    const auto number = static_cast<uint16_t>(message.id >> 32);
    const size_t size = message.data.size();
    // Drops numbers already heard and those already waiting. The size was taken beforehand, since
    // the message is moved from here.
    if (IsLater(number, heard) && early.try_emplace(number, std::move(message)).second) earlyBytes += size;
    // Hands out all that now follows without a gap. If 7 was heard and 9 waits, the arrival of 8
    // yields 8 and 9. The cast lets 0 follow 65535.
    while (auto next = early.extract(static_cast<uint16_t>(heard + 1))) {
        heard++;
        earlyBytes -= next.mapped().data.size();
        due.push_back(std::move(next.mapped()));
    }
    // Clients that are in order send a missing one again long before so much waits for it.
    constexpr size_t MostEarly = 10'000, MostBytes = 4 << 20;
    // Ends the connection when too much piles up behind a gap. A leaving one stays so, even if
    // this call finds little waiting.
    connection.isLeaving |= early.size() > MostEarly || earlyBytes > MostBytes;
    return due;
}

void Visitor::Move(const PlayerMovementRecord& told) {
    constexpr float Fastest = 30, Slack = 10;  // metres a second; metres
    const PhysicsDesc& physics = body.physics;
    const Sight* const self = Find(*this);
    // Of a time when he did not know yet where he was put.
    const bool isOld = !self || told.instanceStamp != self->instance ||
                       IsNewerStamp(physics.stamps[1], told.stamps[0]) ||
                       IsNewerStamp(physics.stamps[2], told.stamps[1]);
    if (isOld) return;
    const double now = realm.Now();
    // How far he may have come since the last accepted move: 70 metres after 2 seconds, and never
    // more than 310, however long he was silent.
    const float reach = Slack + Fastest * static_cast<float>(std::min(now - lastMove, 10.0));
    const bool isSound = told.place.IsValid() && told.velocity.IsFinite() && told.wish.IsFinite() &&
                         (!physics.position.cellId || physics.position.Distance(told.place) < reach);
    // Leaves the report unused and puts him where the realm last had him. One without a cell is
    // spared the test of distance, as there is nothing to measure from.
    if (!isSound) return Put(Position(physics.position));
    lastMove = now;
    // Who walks off ends what he was at.
    if (told.hasMoved) std::erase_if(body.physics.motions, [](const BehaviorParams& each) { return each.clearable; });
    body.physics.position = told.place;
    body.physics.position.SetHeading(told.heading);
    const uint32_t flags =
        (told.hasMoved ? PositionUpdate::OwnMove : 0u) | (told.hasJumped ? PositionUpdate::Moves : 0u);
    isWalking = told.wish.Length() > 0.1f;  // directions travel in bytes
    // The client's time is held within the last second: at 100, a report of 98.2 counts as 99. One
    // that is not finite counts as now, because clamp would let NaN through.
    Report(std::isfinite(told.time) ? std::clamp(told.time, now - 1, now) : now, told.wish, flags, told.velocity);
}

// Tries the open place before the other, then the other's own place. The assignment within the
// second call matters, since the target and the turning below must fit the way that was found.
// Empty when neither can be reached.
std::optional<MovementParameters> Visitor::WayTo(const Position& from, const Position& his, float aside) {
    constexpr float There = 0.45f;
    Position place = PlaceBefore(his, from, aside);
    std::vector<Position> way = FindWay(from, place);
    if (way.empty()) way = FindWay(from, place = his);
    if (way.empty()) return {};
    List<Position> places;
    for (const Position& each : way)
        places.Append(each);
    MovementParameters movement;
    movement.SetTargetPosition(place);
    // On the very spot of the other there is no direction to face, so he turns only if he ends
    // more than 0.45 metres away.
    movement.SetFlag(MovementParameters::TurnsToHeading, place.Distance(his) > There);
    movement.SetSlowDistance(There);
    movement.SetWaypoints(std::move(places));
    return movement;
}

// False when there is no way, and then nothing is sent.
bool Visitor::SendTo(const Being& other, float aside) {
    const auto way = WayTo(GetPlace(), other.GetPlace(), aside);
    if (way) Send(*way);
    return way.has_value();
}

// Names the being instead of a place, so no way is sought here and the target may move on.
void Visitor::SendAfter(const Being& other) {
    constexpr float Beside = 1;
    MovementParameters movement;
    movement.SetTargetObject(other.id);
    movement.SetSlowDistance(Beside);
    movement.SetFlag(MovementParameters::Repeats, true);
    Send(movement);
}

void Visitor::SetSpeedScale(float factor) {
    constexpr uint32_t SpeedScale = 0x10092;
    // An unchanged factor is not sent again, so this may be called freely.
    if (body.physics.motionScale == factor) return;
    body.physics.motionScale = factor;
    realm.TellSeers(*this, SpeedScale, factor);
}

void Visitor::TurnTo(const Being& other) {
    // Turning him while he walks would interfere with his own steps.
    if (isWalking) return;
    MovementParameters movement;
    movement.SetTargetObject(other.id);
    movement.SetFlag(MovementParameters::TurnsToHeading, true);
    Send(movement);
}

void Visitor::Send(const MovementParameters& movement) {
    constexpr uint32_t PlayerMotion = 0x10083;
    // The stamp rises with each movement, so the client can tell a newer one from an older.
    TellOf(*this, PlayerMotion, movement, ++body.physics.stamps[3]);
}

void Visitor::LookAside(float pitch, float heading) {
    constexpr uint32_t Looks = 0x100C9;
    // Checked before anything is stored, as the values go on to the other clients.
    if (!std::isfinite(pitch) || !std::isfinite(heading)) return;
    body.physics.gazePitch = pitch;
    body.physics.gazeHeading = heading;
    realm.TellOthers(*this, Looks, pitch, heading);
}

// --- how it is told ---

void Visitor::SendToPlayer(Bytes message) {
    // The number lies above the low 32 bits, where TakeInOrder also looks for it in what the
    // client sends.
    connection.Send(Make(Numbered, uint64_t{++toPlayer} << 32 | realm.NextSerial(), std::move(message)));
}

void Visitor::SendOrdered(Bytes message) {
    connection.Send(Make(OfObject, realm.NextSerial(), std::move(message)));
}

void Visitor::TellPlace(const Being& other, const PositionUpdate& update) {
    Sight* const sight = Find(other);
    if (!sight) return;
    const GlueMessageHeader header{other.id, sight->instance, 0};
    // The low half names the being by its line, the high half counts its reports, so a later
    // report about the same being has the higher id. The header's sequence stays 0, and the count
    // in Sight is not used up.
    connection.Send(Make(Newest, uint64_t{++sight->reports} << 32 | sight->line, Said(PlaceUpdate, header, update)));
}

}  // namespace standin
