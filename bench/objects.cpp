// 10,000 empty objects come, change ten times and go. The peer keeps the same objects in std::unordered_map, and one
// heap of times for those that go; it does with the least that the server's messages ask for: stamps and sequences are
// compared.

#include <queue>
#include <unordered_map>

#include "bench/Bench.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/objects/WeenieObject.h"
#include "client/objects/world/WorldObject.h"
#include "core/GameClock.h"
#include "core/ids/IntProperties.h"

namespace {

constexpr int Objects = 10'000, Changes = 10;
// Objects are created with this stamp and every message names the same one, so none counts as
// meant for an earlier object.
constexpr uint16_t Stamp = 1;

using Bodies = std::vector<std::unique_ptr<CreateObjectBody>>;

Bodies MakeBodies() {
    Bodies bodies;
    for (int i = 0; i < Objects; i++) {
        auto body = std::make_unique<CreateObjectBody>();
        body->id = static_cast<InstanceID>(0x100000000 + 3 * static_cast<uint64_t>(i));
        body->physics.instanceStamp = Stamp;
        bodies.push_back(std::move(body));
    }
    return bodies;
}

// What a message does to an object.
void Change(WeenieObject& weenie, uint16_t sequence) {
    weenie.SetInt(int_property::Level, sequence);
}

// None of them has a body.
class EmptyObjects final : public ObjectMaintainer {
    VisualObjectCache* Bodies() override { return nullptr; }
};

// Is its own router: the maintainer hands messages that are due back to DispatchBlob, which makes
// the change.
class Ours final : private IMessageRouter {
public:
    Ours() { objects.SetRouter(this); }

    // Uses the bodies up: each is moved into the maintainer, and the vector is left with empty
    // pointers.
    void Run(Bodies& bodies) {
        std::vector<InstanceID> ids;
        for (auto& body : bodies) {
            ids.push_back(body->id);
            objects.CreateFromMessage(*message, std::move(body));
        }
        objects.Update();
        for (sequence = 1; sequence <= Changes; sequence++) {
            for (const InstanceID id : ids) {
                // DispatchBlob gets nothing but the blob, so the object and the sequence reach it
                // through the members. Both must be set before QueueOrdered, and that is why the
                // loop counts in a member.
                changing = objects.ResolveMessageTarget(id, Stamp, *message);
                changing->QueueOrdered(*message, sequence);
            }
        }
        for (const InstanceID id : ids) {
            objects.ResolveMessageTarget(id, Stamp, *message)->MarkDeleted();
            objects.RemoveSoon(id);
        }
        objects.Update();
        bench::Keep(objects.FindEntry(ids[0]));
    }
    // Objects that come and stay, for Idle to run its updates over.
    void Fill(Bodies bodies) {
        for (auto& body : bodies)
            objects.CreateFromMessage(*message, std::move(body));
        objects.Update();
    }
    void Idle(int frames) {
        for (int i = 0; i < frames; i++)
            objects.Update();
    }

private:
    void Route(NetBlob&) override {}
    // Change returns nothing; the comma runs it and then gives true as the result.
    bool DispatchBlob(NetBlob&) override { return Change(*changing->GetWeenie(), sequence), true; }
    void ClearHeld() override {}
    void AskForObject(InstanceID) override {}

    // One blob stands for every message, since nothing here reads what is in it. It is declared
    // before the objects and so outlives them.
    const RefHandle<NetBlob> message = MakeRef<NetBlob>();
    uint16_t sequence = 0;
    ObjectEntry* changing = nullptr;
    EmptyObjects objects;
};

class Peer {
public:
    void Run(Bodies& bodies) {
        std::vector<InstanceID> ids;
        for (auto& body : bodies) {
            Thing thing;
            // The weenie comes first, because the object is made from its data id. Then each is
            // told of the other, before either description of the object is applied.
            thing.weenie = WeenieObject::Create(body->id, body->weenie);
            thing.weenie->ApplyWeenieDesc(body->weenie);
            thing.object = WorldObject::CreateFromDID(nullptr, thing.weenie->GetWorldDataID(), body->id, true, true);
            thing.weenie->SetWorldObject(thing.object.get());
            thing.object->SetOwner(thing.weenie.get());
            (void)thing.object->Look().SetDescFrom(body->visual);
            thing.weenie->OnCreated();
            thing.object->ApplyPhysicsDesc(body->physics);
            thing.stamp = body->physics.instanceStamp;
            ids.push_back(body->id);
            things.emplace(body->id, std::move(thing));
            // The body is freed within the measured time, since our side takes its bodies over as
            // well.
            body.reset();
        }
        for (uint16_t sequence = 1; sequence <= Changes; sequence++) {
            for (const InstanceID id : ids) {
                Thing& thing = things.find(id)->second;
                // Only the number right after the last one is accepted, and only for the right
                // stamp. A thing starts at 0, so the first change is number 1.
                if (thing.stamp != Stamp || sequence != thing.sequence + 1) continue;
                Change(*thing.weenie, thing.sequence = sequence);
            }
        }
        for (const InstanceID id : ids) {
            things.find(id)->second.weenie->OnDeletedByServer();
            // The time due is the present one, so the loop below lets all of them go in the same
            // run.
            times.emplace(GameClock::GameTime(), id);
        }
        // The heap has the earliest time on top, so the loop can stop at the first that is not
        // due. A thing is told that it leaves before it is erased, for erasing destroys it.
        for (; !times.empty() && times.top().first <= GameClock::GameTime(); times.pop()) {
            const auto found = things.find(times.top().second);
            found->second.object->LeaveWorld();
            found->second.weenie->OnLeaving(false);
            things.erase(found);
        }
        bench::Keep(things.size());
    }

private:
    // The object is declared after the weenie and is therefore destroyed before it.
    struct Thing {
        std::unique_ptr<WeenieObject> weenie;
        std::unique_ptr<WorldObject> object;
        uint16_t stamp = 0, sequence = 0;
    };

    std::unordered_map<InstanceID, Thing> things;
    std::priority_queue<std::pair<double, InstanceID>, std::vector<std::pair<double, InstanceID>>, std::greater<>>
        times;
};

}  // namespace

int main() {
    GameClock::Init();
    std::vector<double> ourTimes, peerTimes;
    {
        // Both live through all rounds. The ids are the same in each, so a round depends on the
        // one before having removed its objects.
        Ours ours;
        Peer peer;
        for (int round = 0; round < 9; round++) {
            // Each side uses its bodies up and needs its own. They are made before the clock runs.
            Bodies forOurs = MakeBodies(), forPeer = MakeBodies();
            const double ourTime = bench::Seconds([&] { ours.Run(forOurs); });
            const double peerTime = bench::Seconds([&] { peer.Run(forPeer); });
            // The first round, in which memory is still being taken, is left out; the medians are
            // of the other eight.
            if (round == 0) continue;
            ourTimes.push_back(ourTime);
            peerTimes.push_back(peerTime);
        }
    }
    bench::Print("10,000 objects come, change and go", bench::Median(ourTimes), bench::Median(peerTimes));

    Ours none;
    // Holds its argument by reference, so both must outlive the comparison.
    const auto idle = [](Ours& with) { return [&with] { with.Idle(1'000'000); }; };
    Ours many;
    many.Fill(MakeBodies());
    // Shows whether idle objects cost an update anything: the peer here is the same maintainer
    // with none in it.
    bench::Compare("1,000,000 updates, 10,000 idle beside none", idle(many), idle(none));
}
