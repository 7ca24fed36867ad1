#pragma once

// The server's world: who and what is there, and the players who have come into it. Its rules are scripts
// (sample/scripts/realm/README.md); here is only what all rules need: that everybody is told of those whom he sees.
//
// Whatever a client sends is doubted here, or by the scripts, who read it value by value.

#include <map>
#include <set>

#include "standin/game/CharacterShelf.h"
#include "standin/game/RealmScripts.h"
#include "standin/game/ThingBook.h"
#include "standin/game/Visitor.h"

namespace standin {

class Realm {
public:
    static constexpr uint32_t Region = 1;  // all of it lies in one

    // All of them must live as long.
    Realm(GameServer& characterServer, GameServer& worldServer, CharacterShelf& players, const ThingBook& things);
    Realm(const Realm&) = delete;
    Realm& operator=(const Realm&) = delete;
    ~Realm();

    // False when there are no rules, or nothing can be done by them.
    bool Start(const RealmRules& rules);
    void Turn(double now);
    // Writes who has what, and where he is.
    void KeepAll();

    // --- who is there ---
    Being* Find(InstanceID id) const;
    // Of those that are there from the beginning: the first of its name.
    Being* Find(const PString& name) const;
    // Null when there is none.
    OrnHandle FindSubject(const PString& className) const;
    // Another one like a thing of the texts; null when nobody has told of it. It is nowhere yet. Who had an id before
    // gets it again, unless it is another's now.
    Being* Make(const PString& name, InstanceID before = InstanceID::Null);
    // What lies in it from now on is there again when the server begins anew; what lay there is back now.
    void KeepContents(Being& being);
    // What scripts keep of the land itself, by its names.
    void Keep(const PString& name, const PackBuffer& values);
    PackBuffer GetKept(const PString& name);
    // What lies in somebody's packs, for his file, and maybe what he holds.
    std::vector<KeptThing> CollectThings(const Being& of, bool withHeld);
    template <class Visit>
    void ForEachBeing(Visit&& visit) {
        // Whoever comes meanwhile is no part of it, and nobody goes.
        std::vector<Being*> all;
        for (const auto& [id, being] : beings) {
            if (!being->isGone) all.push_back(being.get());
        }
        for (Being* const each : all)
            visit(*each);
    }
    template <class Visit>
    void ForEachVisitor(Visit&& visit) {
        ForEachBeing([&](Being& each) {
            if (Visitor* const visitor = each.AsVisitor()) visit(*visitor);
        });
    }

    // --- what they are told ---
    template <class Visit>
    void ForEachSeer(const Being& being, Visit&& visit) {
        ForEachVisitor([&](Visitor& each) {
            if (each.Sees(being)) visit(each);
        });
    }
    template <class... Fields>
    void TellSeers(const Being& being, uint32_t message, const Fields&... fields) {
        ForEachSeer(being, [&](Visitor& each) { each.TellOf(being, message, fields...); });
    }
    template <class... Fields>
    void TellOthers(const Being& being, uint32_t message, const Fields&... fields) {
        ForEachSeer(being, [&](Visitor& each) {
            if (&each != &being) each.TellOf(being, message, fields...);
        });
    }
    // Of a message of a client.
    uint32_t NextSerial() { return ++serial; }

    bool Ignores(const Visitor& listener, const Visitor& speaker) const {
        return world.ignores(listener.character.account, speaker.character.account);
    }

    double Now() const { return now; }

private:
    bool HearOutside(Session& client, const Message& message);
    bool Hear(Session& client, const Message& message);
    void HearScriptCall(Visitor& from, PackCursor& cursor);
    void LetIn(Session& client);
    void GiveBack(const std::vector<KeptThing>& things, const Being& owner);
    void GiveWay(Visitor& before, const Session& next);
    void Leave(Visitor& visitor);
    Visitor* VisitorOf(const Session& client);
    void NoticeEachOther();
    void TakeAwayTheGone();
    void BeginTheFresh();
    bool Judge(const gmCharGenResult& choices, Character& made);
    void Recognise(Character& played);
    Being* Add(std::unique_ptr<Being> being, const PString& script);
    InstanceID NewId();

    GameServer& characters;
    GameServer& world;
    CharacterShelf& players;
    const ThingBook& things;
    double now = 0;

    RealmScripts scripts{*this};  // lives longer than those whom it runs
    std::vector<std::unique_ptr<OrnProcess>> subjects;
    std::map<InstanceID, std::unique_ptr<Being>> beings;
    std::map<PString, InstanceID> named;
    std::map<InstanceID, Character*> keepers;          // beings whose contents are kept
    std::set<std::pair<InstanceID, InstanceID>> near;  // a being, and a visitor whom it has noticed
    std::vector<InstanceID> fresh;                     // whose scripts have not begun
    std::map<uint64_t, InstanceID> awaited;            // characters, by the cookies of the connections to the world
    static constexpr uint64_t FirstId = 0x100000000;
    uint64_t lastId = FirstId;
    uint32_t serial = 0;
    double nextLook = 0;
    double nextKeeping = 0;
};

}  // namespace standin
