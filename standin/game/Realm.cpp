/*
 * Runs the world between two servers: one where characters are chosen, and one where they are
 * played. HearOutside notes a chosen character under the cookie of the connection to come, LetIn
 * makes a Visitor of it when that connection enters, and from then on Hear takes its messages.
 * Turn drives the rest by the clock: scripts that begin, movement, who notices whom, and what is
 * kept. Whoever goes is first only marked with isGone and stays in memory until TakeAwayTheGone,
 * so that loops and callers can still hold him. Start comes before the first Turn, since it loads
 * the scripts and makes the subjects.
 */
#include "standin/game/Realm.h"

#include <algorithm>
#include <cmath>

#include "client/glue/calls/ScriptCharacterGen.h"
#include "client/objects/PlayerReports.h"
#include "client/qualities/records/gmCharGenResult.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "core/ids/IntProperties.h"
#include "standin/game/Ground.h"
#include "standin/game/KeptValues.h"
#include "standin/game/RealmCalls.h"
#include "tools/show/qualities/QualitiesPrinter.h"

namespace standin {

namespace {

// What clients say.
enum RealmOpcode : uint32_t {
    LeaveForCharacters = 0x10027,
    EnterWorld = 0x1002B,
    ScriptCall = 0x10053,
    Movement = 0x1008E,
    AskForObject = 0x1008F,
    AimAt = 0x100C7,
    LookAt = 0x100C8,
    SecretScriptCall = 0x100D0,
    SceneDrawn = 0x100D1,
};

constexpr const char* OwnKeeper = "realm";  // of what belongs to no character

// The land's fonts have Latin letters. Others show as nothing, and so does a soft hyphen: a name would look like another.
bool CanBeSeen(char16_t unit) {
    constexpr char16_t SoftHyphen = 0xAD, Apostrophe = 0x2019;
    // Both ends are cut on purpose: a line break (0x0A) and a no-break space (0xA0) fail, é (0xE9)
    // passes, and a Cyrillic а (0x0430), which looks like a Latin one, fails.
    return (unit >= u' ' && unit <= u'~') || (unit > 0xA0 && unit <= 0xFF && unit != SoftHyphen) || unit == Apostrophe;
}

}  // namespace

Realm::Realm(GameServer& characterServer, GameServer& worldServer, CharacterShelf& shelf, const ThingBook& texts)
    : characters(characterServer), world(worldServer), players(shelf), things(texts) {
    players.judge = [this](const gmCharGenResult& choices, Character& made) { return Judge(choices, made); };
    // The handler that was there is copied into the new one before it is replaced, and gets what
    // the realm does not take.
    characters.hear = [this, others = characters.hear](Session& client, Message& message) {
        if (!HearOutside(client, message)) others(client, message);
    };
    world.hear = [this, others = world.hear](Session& client, Message& message) {
        Visitor* const visitor = VisitorOf(client);
        if (!visitor) return others(client, message);
        // One message that comes in may give a row of them to hear. Hear looks for the visitor
        // anew each time.
        for (Message& each : visitor->TakeInOrder(std::move(message))) {
            if (!Hear(client, each)) others(client, each);
        }
    };
    world.entered = [this](Session& client) {
        // The cookie must be one that HearOutside has noted; other connections get no character
        // here.
        if (awaited.contains(client.cookie)) LetIn(client);
    };
    world.left = [this, others = world.left](Session& client) {
        // Leave needs the being still in its place, for scripts and for what is kept. Only then
        // may it be taken away.
        if (Visitor* const visitor = VisitorOf(client)) Leave(*visitor);
        TakeAwayTheGone();  // nothing may speak to the connection any more
        others(client);
    };
}

Realm::~Realm() {
    // The shelf outlives the realm, and the former judge holds a pointer to it. This one refuses
    // whatever it is asked.
    players.judge = [](const auto&, auto&) { return false; };
}

// The order matters to scripts: things are put in their places first, then the subjects begin, and
// last the things hear that they have appeared. When it returns false, what was made until then
// stays.
bool Realm::Start(const RealmRules& rules) {
    if (!scripts.Load(rules)) return false;
    OrnInterpreter& machine = scripts.Machine();
    for (const auto& [name, text] : things.All()) {
        // Players come by themselves.
        const int32_t script = machine.Program().ClassIndexByName(text.script);
        if (machine.Program().IsA(script, realm_call::VisitorClass)) continue;
        // A text may name several places, by its own position, by points on the land and by points
        // in rooms, and each gets a being of its own. One without a place is there just for Make.
        std::vector<Position> places;
        if (text.body.physics.position.cellId) places.push_back(text.body.physics.position);
        for (const auto& [x, y, heading, above] : text.at)
            places.push_back(ground::PlaceAt(x, y, heading, above));
        for (const auto& [room, point, heading] : text.inside)
            places.push_back(ground::PlaceInRoom(room, point, heading));
        for (const Position& place : places) {
            // A place without a cell ends the start, as does a thing that cannot be made; both are
            // logged with the same words.
            Being* const being = place.cellId ? Make(name) : nullptr;
            if (!being) return scripts.Log(PString::Concat("there is no place for ", name)), false;
            // try_emplace leaves an entry that is there. With three places for one name, Find by
            // name gives the being at the first.
            named.try_emplace(name, being->id);
            being->Put(place);
        }
    }
    for (const int32_t subject : scripts.LeavesOf(realm_call::SubjectClass)) {
        subjects.push_back(OrnProcess::Create(machine, subject, nullptr, true));
        if (!subjects.back()) return false;
    }
    // A loop of its own, so that the first subject to begin can already find the others through
    // FindSubject.
    for (const auto& subject : subjects)
        realm_call::Begun.Begin(subject.get());
    BeginTheFresh();
    return true;
}

void Realm::Turn(double seconds) {
    constexpr double LookPause = 0.25, KeepingPause = 2;
    // The time is set before anything else, since beings, Hear and NoticeEachOther measure by it.
    now = seconds;
    GameClock::Update();
    GameClock::AdvanceTo(now);
    DeferredCalls().RunDue(GameClock::GameTime());

    // Beings made since the last turn, also by the calls just run, hear that they have appeared
    // before their first Turn.
    BeginTheFresh();
    ForEachBeing([this](Being& each) { each.Turn(now); });
    if (now >= nextLook) {
        // Counted from now, so a late turn is not made up for: looked at 10.1, the next look is
        // due at 10.35, and a turn at 12 looks once.
        nextLook = now + LookPause;
        ForEachVisitor([](Visitor& each) { each.LookAround(); });
        NoticeEachOther();
    }
    if (now >= nextKeeping) {
        nextKeeping = now + KeepingPause;
        KeepAll();
    }
    // Last, because the steps above may mark somebody who is still in use.
    TakeAwayTheGone();
}

// --- who is there ---

Being* Realm::Find(InstanceID id) const {
    // One who is marked as gone counts as absent, though he is still in the map.
    const auto found = beings.find(id);
    return found == beings.end() || found->second->isGone ? nullptr : found->second.get();
}

Being* Realm::Find(const PString& name) const {
    const auto found = named.find(name);
    // When the first of a name has gone the answer is null, even if others of that name are there.
    return found == named.end() ? nullptr : Find(found->second);
}

OrnHandle Realm::FindSubject(const PString& className) const {
    for (const auto& subject : subjects) {
        if (subject->Machine().ObjectClassName(subject->Object()) == className) return subject->Object();
    }
    return NullHandle;
}

Being* Realm::Add(std::unique_ptr<Being> being, const PString& script) {
    Being& added = *being;
    // The being must be in the map before its script starts, so that it can be found by its id. An
    // entry with the same id would be replaced, so callers see to it that the id is free.
    beings[added.id] = std::move(being);
    if (added.StartScript(scripts.Machine(), script)) {
        // Appeared waits for BeginTheFresh, which gives the caller time to put the being
        // somewhere.
        fresh.push_back(added.id);
        return &added;
    }
    PString line;
    line.Format("there is no class %s that derives from Being", script);
    scripts.Log(line);
    // Marked, not erased: TakeAwayTheGone removes it like the others.
    added.isGone = true;
    return nullptr;
}

// What somebody has who is not here now keeps its own.
InstanceID Realm::NewId() {
    // The numbers only go up, from 0x100000001 on, so an id is not given out twice in one run.
    // Beings that have gone but are still in the map block theirs, too.
    do {
        lastId++;
    } while (players.IsTaken(InstanceID{lastId}) || beings.contains(InstanceID{lastId}));
    return InstanceID{lastId};
}

Being* Realm::Make(const PString& name, InstanceID before) {
    const ThingText* const text = things.Find(name);
    if (!text) return nullptr;
    // A former id is taken up only if it lies in the range of NewId, is of the server's kind, and
    // no being has it, not even one that has gone. Otherwise the thing gets a new one.
    const bool isFree = static_cast<uint64_t>(before) > FirstId && ClassifyInstanceId(before) == InstanceKind::Server &&
                        !beings.contains(before);
    ThingText fresh = *text;
    // Cleared in a copy, since the text may have a place of its own and the new being shall be
    // nowhere until somebody puts it.
    fresh.body.physics.position = {};
    return Add(std::make_unique<Being>(*this, isFree ? before : NewId(), fresh, name), fresh.script);
}

// --- what is kept ---

std::vector<KeptThing> Realm::CollectThings(const Being& of, bool withHeld) {
    std::vector<KeptThing> things;
    ForEachBeing([&](const Being& each) {
        // Only what lies directly in it counts; what lies in a thing inside is not listed.
        const bool isHis = each.Container() == of.id || (withHeld && each.Bearer() == &of);
        // Without a name GiveBack could not make the thing again.
        if (!isHis || each.name.IsEmpty()) return;
        KeptThing& thing = things.emplace_back();
        thing.name = each.name;
        thing.id = each.id;
        thing.qualities = std::make_unique<Qualities>();
        thing.qualities->Assign(each.GetQualities());
    });
    return things;
}

void Realm::GiveBack(const std::vector<KeptThing>& things, const Being& owner) {
    for (const KeptThing& kept : things) {
        Being* const thing = Make(kept.name, kept.id);
        if (!thing) continue;  // nobody tells of such things any more
        ForEachOwnProperty(*kept.qualities, [&]<PropertyKind kind>(uint32_t property, const auto& value) {
            // StringInfo is passed over, so those properties stay as Make has set them.
            if constexpr (kind != PropertyKind::StringInfo) thing->GetQualities().Set<kind>(property, value);
        });
        // Into the pack, also what was held when it was collected.
        thing->PutInto(owner.id);
    }
}

void Realm::KeepContents(Being& being) {
    // What a visitor has is kept with his character instead.
    if (being.name.IsEmpty() || being.AsVisitor()) return;
    Character& keeper = players.FindKeeper(being.name.Text());
    // The things come back only the first time. A second call for the same being finds its entry
    // and gives nothing, or all would lie there twice. The pointer requires that the keeper stays
    // where it is in memory.
    if (keepers.try_emplace(being.id, &keeper).second) GiveBack(keeper.things, being);
}

void Realm::Keep(const PString& name, const PackBuffer& values) {
    Character& land = players.FindKeeper(OwnKeeper);
    KeepValues(scripts.Machine(), land.kept, name, values);
    land.isNews = true;
}

PackBuffer Realm::GetKept(const PString& name) {
    return FindValues(scripts.Machine(), players.FindKeeper(OwnKeeper).kept, name);
}

// All at once: what has gone from one to another is in one of their files, and in no more.
void Realm::KeepAll() {
    bool isAnybodyThere = false;
    ForEachVisitor([&](Visitor& each) {
        // Visitors and chests are gathered in the same call, before players.Turn, so that a thing
        // just moved from a pack to a chest is not counted in both or in neither.
        each.Remember();
        isAnybodyThere = true;
    });
    for (const auto& [id, keeper] : keepers) {
        // While no visitor is there, the contents stay as they were last gathered. The same holds
        // for a being that has gone, so its keeper does not become empty with it.
        const Being* const being = isAnybodyThere ? Find(id) : nullptr;
        if (!being) continue;
        keeper->things = CollectThings(*being, false);
        keeper->isNews = true;
    }
    players.Turn();
}

void Realm::BeginTheFresh() {
    // The list is emptied before the first script begins. Whoever is made by one of these scripts
    // goes into the new list and has his turn at the next call, and the loop is not disturbed.
    for (const InstanceID id : std::exchange(fresh, {})) {
        const Being* const being = Find(id);
        if (being) realm_call::Appeared.Begin(being->Script());
    }
}

void Realm::TakeAwayTheGone() {
    // Starts from the beginning after each removal, because what happens meanwhile may change the
    // map and spoil the iterator. With two gone there are three passes, the last of which finds
    // nobody.
    for (bool isAgain = true; std::exchange(isAgain, false);) {
        for (auto each = beings.begin(); each != beings.end(); ++each) {
            if (!each->second->isGone) continue;
            const std::unique_ptr<Being> gone = std::move(each->second);
            // The entry goes before the seers are told, since ForEachBeing would otherwise meet
            // its empty pointer. The being itself lives on in gone until they have forgotten it.
            beings.erase(each);
            ForEachSeer(*gone, [&](Visitor& seer) { seer.Forget(*gone); });
            // Without this, a later being with the same id would count as already near.
            std::erase_if(near, [&](const auto& pair) { return pair.first == gone->id || pair.second == gone->id; });
            isAgain = true;
            break;
        }
    }
}

// Whoever has noticed somebody loses him a little later, so that nobody stands on the border.
void Realm::NoticeEachOther() {
    constexpr float Later = 1.25f;
    ForEachBeing([this](Being& being) {
        if (being.notices <= 0 || !being.IsSomewhere()) return;
        ForEachVisitor([&](Visitor& visitor) {
            // Looked at again for each visitor, since a script begun for the one before may have
            // let this being vanish.
            if (&visitor == &being || being.isGone) return;
            const std::pair pair(being.id, visitor.id);
            const bool wasNear = near.contains(pair);
            // With notices at 4 metres, a visitor is noticed at 4 or less and lost only beyond 5.
            const float range = being.notices * (wasNear ? Later : 1);
            // One whose client does not show the land yet is not near, however close he stands; he
            // is noticed once that time has come.
            const bool isNear = visitor.seesWorldFrom <= now && visitor.IsSomewhere() &&
                                being.GetPlace().Distance(visitor.GetPlace()) <= range;
            if (isNear == wasNear) return;
            // The pair is changed before the script begins, so that a Leave caused by it already
            // finds the new state.
            isNear ? (void)near.insert(pair) : (void)near.erase(pair);
            (isNear ? realm_call::CameNear : realm_call::WentAway).Begin(being.Script(), {visitor.Handle()});
        });
    });
}

// --- players ---

Visitor* Realm::VisitorOf(const Session& client) {
    // Whoever is marked as gone is passed over, so after Leave the client has no visitor, even
    // before the being is taken away.
    for (const auto& [id, being] : beings) {
        Visitor* const visitor = being->isGone ? nullptr : being->AsVisitor();
        if (visitor && &visitor->connection == &client) return visitor;
    }
    return nullptr;
}

void Realm::LetIn(Session& client) {
    const InstanceID character = awaited[client.cookie];
    // Removed at once, whatever comes of it: a cookie lets somebody in a single time.
    awaited.erase(client.cookie);
    const std::string& account = world.AccountOf(client);
    const ThingText* const text = things.Find("traveller");
    Character* const played = players.Find(account, character);
    // The character is looked up again under the account of this connection, as the note holds
    // just an id.
    if (!text || !played) return world.tell(account, "has no such character");
    // One at a time, by one client.
    if (Visitor* const before = VisitorOf(client)) Leave(*before);
    if (Being* const same = Find(character)) {
        // The id may also belong to a being that nobody plays. That one simply goes.
        same->AsVisitor() ? GiveWay(*same->AsVisitor(), client) : void(same->isGone = true);
    }
    // The new visitor has the id of the character. The old being must be out of the map and
    // forgotten by its seers before Add uses that id again.
    TakeAwayTheGone();

    // Before the Visitor is made from the character, so that People and Sex are there from the
    // start.
    Recognise(*played);
    auto made = std::make_unique<Visitor>(*this, *text, client, *played);
    Visitor& visitor = *made;
    if (!Add(std::move(made), text->script)) return;
    // Needs the visitor in the map, as the things are put into him by his id. Arrive comes after
    // it, when he has them.
    GiveBack(played->things, visitor);
    visitor.Arrive();
    // The subjects hear of him now; his own Appeared comes later, with the next BeginTheFresh.
    for (const auto& subject : subjects)
        realm_call::Entered.Begin(subject.get(), {visitor.Handle()});
}

// Who plays him at another computer reads there why he has lost him.
void Realm::GiveWay(Visitor& before, const Session& next) {
    const uint64_t cookie = before.connection.cookie;
    for (const auto& [id, client] : characters.Clients()) {
        // The cookie ties his connection to the world to the one at the characters' server. A
        // client at the same address is spared: there he has come back himself.
        if (characters.CookieInWorld(*client) == cookie && client->address != next.address)
            characters.Dismiss(*client, StringHash("ID_ConnectionError_SecondLogon"));
    }
    Leave(before);
}

void Realm::Leave(Visitor& visitor) {
    ForEachBeing([&](Being& each) {
        // erase answers 1 only for a pair that was there, so just those who had noticed him hear
        // that he went.
        if (near.erase({each.id, visitor.id})) realm_call::WentAway.Begin(each.Script(), {visitor.Handle()});
    });
    for (const auto& subject : subjects)
        realm_call::Left.Begin(subject.get(), {visitor.Handle()});
    // Must come before the marks below. CollectThings passes over what has gone, and he would be
    // kept with empty packs.
    KeepAll();
    // What he carried goes with him and is made anew by GiveBack when he returns. The |= leaves
    // those marked that were so before.
    ForEachBeing([&](Being& each) { each.isGone |= each.Container() == visitor.id || each.Bearer() == &visitor; });
    // Only marked, as callers up the stack still hold the reference.
    visitor.isGone = true;
}

// By the same rules as at the client, which has shown them to the player. A changed one may tell more: a name that looks
// like somebody else's, or like two lines, and a figure that no other client can read.
bool Realm::Judge(const gmCharGenResult& choices, Character& made) {
    ScriptCharacterGen rules(&scripts.Machine());
    // CheckText gets a copy, since the choices themselves may not change here.
    gmCharGenResult written = choices;
    const bool isSound =
        std::ranges::all_of(choices.name.AsView(), CanBeSeen) &&
        std::ranges::all_of(choices.features, [](const auto& each) { return std::isfinite(each.value); });
    // Both rules answer 0 when they have nothing against it. The look of the letters and the
    // figures come first, so that the rules get no infinite number or NaN.
    if (!isSound || written.CheckText(rules) != 0 || choices.Validate(rules) != 0) return false;
    if (!choices.QueryAppearance(rules, choices.QuerySelectorData(rules), made.entry.visual)) return false;
    (void)choices.ComputePosition(rules, made.place);
    // Recognise stops at once for a character that has this property, so what was chosen here is
    // not guessed again.
    made.qualities.SetInt(int_property::People, static_cast<int32_t>(choices.race));
    made.qualities.SetInt(int_property::Sex, static_cast<int32_t>(choices.sex));
    return true;
}

// Those whom every account has from the beginning were never chosen. They are like most, and their figures tell the
// rest.
void Realm::Recognise(Character& played) {
    int32_t known = 0;
    if (played.qualities.InqInt(int_property::People, known)) return;
    constexpr uint32_t Body = 0x41000001;
    const AppearanceSet* const own = played.entry.visual.FindPart(Body);
    ScriptCharacterGen rules(&scripts.Machine());
    gmCharGenResult usual;
    FlatTable<uint32_t, std::vector<uint32_t>> races;
    // If one of these is missing nothing is set, and it is tried again the next time he comes in.
    if (!own || !rules.FillDefaults(usual) || !rules.GetRaces(races)) return;
    const uint32_t people = usual.race;
    const std::vector<uint32_t>* const sexes = races.Find(people);
    for (const uint32_t sex : sexes ? *sexes : std::vector<uint32_t>()) {
        VisualDesc figure;
        if (!figure.LoadFromDID(rules.QuerySelectorData(people, sex))) continue;
        const AppearanceSet* const body = figure.FindPart(Body);
        // The figure of each sex is loaded and its body compared with his own; the one with the
        // same setup tells his sex.
        if (!body || body->setup != own->setup) continue;
        played.qualities.SetInt(int_property::People, static_cast<int32_t>(people));
        played.qualities.SetInt(int_property::Sex, static_cast<int32_t>(sex));
    }
}

// --- what clients say ---

bool Realm::HearOutside(Session& client, const Message& message) {
    PackCursor cursor = PackCursor::ToUnPack(message.data);
    uint32_t opcode = 0;
    InstanceID character{};
    // Both fields must be there. A message too short for an id is left to the former handler, even
    // with a known opcode.
    if (!PackFields(cursor, opcode, character)) return false;
    // The character must belong to the account of this client. With another one's id the message
    // goes on to the former handler.
    if (opcode == EnterWorld && players.Find(characters.AccountOf(client), character)) {
        characters.tell(characters.AccountOf(client), "enters the world");
        // SendIntoWorld gives the cookie with which the client will come to the other server,
        // where the entered handler looks for it.
        awaited[characters.SendIntoWorld(client)] = character;
        return true;
    }
    if (opcode != LeaveForCharacters) return false;
    characters.tell(characters.AccountOf(client), "leaves the world");
    for (const auto& [id, other] : world.Clients()) {
        // The cookie tells which connection to the world is his, as the two servers have separate
        // sessions.
        if (other->cookie != characters.CookieInWorld(client)) continue;
        if (Visitor* const visitor = VisitorOf(*other)) Leave(*visitor);
    }
    characters.hasLeftWorld(characters.AccountOf(client));
    return false;  // he wants to see his characters, too
}

// True means that the message is used up. That holds for known opcodes even when their fields
// cannot be read, so half a message changes nothing and reaches no other handler.
bool Realm::Hear(Session& client, const Message& message) {
    Visitor* const visitor = VisitorOf(client);
    PackCursor cursor = PackCursor::ToUnPack(message.data);
    uint32_t opcode = 0;
    if (!visitor || !PackFields(cursor, opcode)) return false;
    InstanceID other{};
    switch (opcode) {
        case AskForObject:
            if (PackFields(cursor, other)) visitor->TellAnew(other);
            return true;
        case Movement: {
            PlayerMovementRecord movement;
            if (movement.Serialize(cursor)) visitor->Move(movement);
            return true;
        }
        case AimAt:
            if (!PackFields(cursor, other)) return true;
            // The visitor gets the id as it was sent, even if nobody has it. A script begins only
            // for a being that is there.
            visitor->LookAt(other);
            if (Being* const being = Find(other)) realm_call::LookedAt.Begin(being->Script(), {visitor->Handle()});
            return true;
        case LookAt: {
            float pitch = 0, heading = 0;
            if (PackFields(cursor, pitch, heading)) visitor->LookAside(pitch, heading);
            return true;
        }
        case ScriptCall:
        case SecretScriptCall: HearScriptCall(*visitor, cursor); return true;
        case SceneDrawn: {
            constexpr double Moment = 1.5;  // until those are there who stand in it
            // NoticeEachOther compares with this: drawn at 20, he can be noticed from 21.5 on.
            visitor->seesWorldFrom = now + Moment;
            world.tell(visitor->character.account, "sees the land");
            return true;
        }
        default: return false;
    }
}

void Realm::HearScriptCall(Visitor& from, PackCursor& cursor) {
    constexpr int64_t MostBytes = 1 << 16;  // a profile of options has a few thousand
    // Measured before anything is unpacked. Exactly 65536 bytes still pass.
    if (cursor.Remaining() > MostBytes) return world.tell(from.character.account, "says too much at once");
    uint32_t function = 0;
    PackBuffer said;
    if (!PackFields(cursor, function) || !said.Serialize(cursor)) return;
    // The subjects are asked in the order in which they were made, and the first that takes the
    // call ends the search. A false from one passes it on to the next.
    for (const auto& subject : subjects) {
        bool isHeard = false;
        const OrnObject who{from.Handle()};
        const std::array given{ScriptArgument::Of<const OrnObject&>(who), ScriptArgument::Of<const uint32_t&>(function),
                               ScriptArgument::Of<const PackBuffer&>(said)};
        const OrnResult ending = CallScript(*subject, realm_call::Hears.id, given, ScriptArgument::Of<bool>(isHeard),
                                            ScriptWaiting::Allowed);
        // One that failed has said so, and one that waits has heard it.
        if (isHeard || ending == OrnResult::Suspend || ending == OrnResult::Stop) return;
    }
    // Reached only when no subject took it, which tells whoever writes scripts that a function has
    // no listener.
    PString line;
    line.Format("nobody hears the call 0x%08x of %s", function, PString(from.character.account));
    scripts.Log(line);
}

}  // namespace standin
