#pragma once

// What there is in the server's world: people, beasts and things. Each has a script that decides for it, and properties
// over those that the data have for all of its sort, as at the client. Whoever sees it hears of each change
// (Visitor.h).
//
// Where something is: at a place, or in somebody's hand; or inside of a container, where only he sees it who owns or
// opened that; or nowhere yet.

#include <deque>

#include "client/qualities/ObjectRecords.h"
#include "client/qualities/Qualities.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "client/script/ScriptCall.h"

namespace standin {

class Realm;
class Visitor;

// As a text tells it (ThingBook.h).
struct ThingText {
    PString script = "Being";  // the class of its script
    CreateObjectBody body;
    // Those that are there from the beginning: metres from the land's corner, the way ahead in degrees, and how high it
    // stands.
    std::vector<std::array<float, 4>> at;
    struct Inside {
        DataID room = 0;
        Vector point;
        float heading = 0;
    };
    std::vector<Inside> inside;
};

class Being : public ScriptedGameObject {
public:
    Being(Realm& realm, InstanceID id, const ThingText& text, PString name = {});
    Being(const Being&) = delete;
    Being& operator=(const Being&) = delete;
    ~Being() override;

    // Once others can find it. False when there is no class for it.
    bool StartScript(OrnInterpreter& machine, const PString& className);
    OrnProcess* Script() const { return script.get(); }
    OrnHandle Handle() const { return script ? script->Object() : NullHandle; }

    virtual Visitor* AsVisitor() { return nullptr; }

    const InstanceID id;
    const PString name;  // of its text
    Realm& realm;

    // --- its properties ---
    Qualities& GetQualities() { return qualities; }
    const Qualities& GetQualities() const { return qualities; }
    void OnPropertyChanged(PropertyKind kind, uint32_t property);
    // What no description has a place for.
    void TellProperties(Visitor& to) const;
    StringInfo GetName() const;

    // --- where it is ---
    // Its bearer's place when it is carried. Cell 0: nowhere.
    Position GetPlace() const;
    Being* Bearer() const;
    bool IsSomewhere() const { return GetPlace().cellId != 0; }
    // There at once, whatever it was at.
    void Put(const Position& place);
    // Straight ahead from one place to the next, at so many metres a second. Its script hears when it has arrived. On
    // the land it keeps to the ground, unless somebody has been that way before.
    enum class Way : uint8_t { OverGround, InFootsteps };
    void Walk(std::deque<Position> places, float speed, Way kind = Way::OverGround);
    void Stop() { way.clear(); }
    // Round whatever stands in the way; empty when there is none.
    static std::vector<Position> FindWay(const Position& from, const Position& goal);
    void Face(const Heading& heading);
    // Somebody takes it, at a point of his body.
    void BeTakenBy(Being& bearer, uint32_t point);
    // Into a pack or a chest, or out of it. It is nowhere then.
    void PutInto(InstanceID newContainer);
    InstanceID Container() const { return container; }
    // False for who carries himself in the end.
    bool MayCarry(const Being& thing) const;

    // --- what it does ---
    // Without a number of times it goes on until it is stopped, and latecomers see it, too. Whoever walks off ends it,
    // or cannot walk off before it ends.
    enum class While : uint8_t { HeStays, HeIsHeld };
    void Play(uint32_t motion, uint32_t times, While kind = While::HeStays);
    void StopPlaying(uint32_t motion);
    // Whether it fights, and the like: a kind of states in its behaviour table.
    void SetStyle(uint32_t style);
    void StartEffect(uint32_t effect, float intensity);
    void StopEffect(uint32_t effect);
    void LookAt(InstanceID target);
    void SetLook(const VisualDesc& look);

    // For those who see it from now on.
    const CreateObjectBody& Describe();

    virtual void Turn(double now);

    float notices = 0;    // whom it notices comes within so many metres
    bool isGone = false;  // it is taken away at the end of this turn

protected:
    // Everybody but himself hears where it is.
    void Report(double time, const Vector& wish, uint32_t flags = 0, const Vector& velocity = {});
    PositionUpdate NextReport(double time, const Vector& wish);

    CreateObjectBody body;

private:
    // For all who see it.
    void LeaveHand();

    Qualities qualities;
    std::unique_ptr<OrnProcess> script;

    std::deque<Position> way;
    InstanceID container = InstanceID::Null;
    Way wayKind = Way::OverGround;
    float speed = 0;
    double lastTurn = 0;
    double lastReport = 0;
};

}  // namespace standin

// Behind each of the scripts' objects that the server has made stands a being.
template <>
struct NativeClass<standin::Being> {
    static constexpr const uint32_t* Id = nullptr;
    static standin::Being* From(const OrnObjectRecord& record) { return static_cast<standin::Being*>(record.Owner()); }
};
