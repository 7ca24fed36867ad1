#pragma once

// A player's character in the world, and what its client has been told.
//
// Each client counts the messages about one object by themselves, and knows it by a stamp that changes when it is told
// of the same one anew. So both are kept for each visitor.

#include <limits>
#include <map>
#include <optional>
#include <set>

#include "client/glue/messages/GlueMessageHeader.h"
#include "client/qualities/motion/MovementParameters.h"
#include "standin/game/Being.h"
#include "standin/game/CharacterShelf.h"
#include "standin/game/Said.h"
#include "standin/udp/Session.h"

struct PlayerMovementRecord;

namespace standin {

class Visitor final : public Being {
public:
    // The connection and the character must live as long.
    Visitor(Realm& realm, const ThingText& text, Session& connection, Character& character);

    Visitor* AsVisitor() override { return this; }

    // Tells the client who he is. Until then it wants to hear nothing.
    void Arrive();
    // Who has come into sight, and who has left it.
    void LookAround();
    bool Sees(const Being& other) const;
    // What lies in a container that he has before him, beside his own packs; or one thing, wherever it lies.
    void OpenContainer(InstanceID container, bool on);
    void Forget(const Being& other);
    // The client has lost it, and asks.
    void TellAnew(InstanceID other);

    // What he says in the world is numbered, and overtakes itself on bad lines. Answers what is next, with whatever has
    // waited for it.
    std::vector<Message> TakeInOrder(Message&& message);
    // Where he says that he is. Who says nonsense is put back.
    void Move(const PlayerMovementRecord& told);
    // His client takes him there by itself, and so many metres to the right; false when there is no way.
    bool SendTo(const Being& other, float aside);
    // What it is told for that.
    static std::optional<MovementParameters> WayTo(const Position& from, const Position& his, float aside);
    void SendAfter(const Being& other);
    // By how much his own speeds are greater, on land and in water: at his client, and at all that see him.
    void SetSpeedScale(float factor);
    // Unless he walks.
    void TurnTo(const Being& other);
    // Without a target.
    void LookAside(float pitch, float heading);

    // Of himself.
    template <class... Fields>
    void Tell(uint32_t message, const Fields&... fields) {
        SendToPlayer(Said(message, fields...));
    }
    // Of somebody whom he sees. The message begins with the header that this makes.
    template <class... Fields>
    void TellOf(const Being& other, uint32_t message, const Fields&... fields) {
        if (Sight* const sight = Find(other)) SendOrdered(Said(message, HeaderOf(other.id, *sight), fields...));
    }
    // Of somebody's place: only the newest counts.
    void TellPlace(const Being& other, const PositionUpdate& update);
    // With two of them in one message.
    GlueMessageHeader Name(const Being& other) const;

    // What scripts keep of him, by names of their own. Without any it is empty.
    void Keep(const PString& name, const PackBuffer& values);
    PackBuffer GetKept(const PString& name) const;
    // What is kept of him is as he is now. It is written soon.
    void Remember();

    Session& connection;
    Character& character;
    double seesWorldFrom = std::numeric_limits<double>::infinity();  // before, nobody need greet him

private:
    struct Sight {
        const uint32_t line;  // of reports: the client knows by it which replaces which
        bool isTold = false;
        uint16_t instance = 0;
        uint16_t sequence = 0;
        uint16_t reports = 0;
    };
    Sight* Find(const Being& other);
    GlueMessageHeader HeaderOf(InstanceID other, Sight& sight);
    void Show(Being& other);
    void Send(const MovementParameters& movement);
    void SendToPlayer(Bytes message);
    void SendOrdered(Bytes message);

    bool IsInSight(const Being& other) const;

    std::map<InstanceID, Sight> sights;
    std::set<InstanceID> open;  // containers, and single things
    uint16_t toPlayer = 0;
    uint16_t heard = 0;                 // the last number
    std::map<uint16_t, Message> early;  // that came before their turn
    size_t earlyBytes = 0;
    double lastMove = 0;
    bool isWalking = false;
};

}  // namespace standin
