// A step of 1,000 people who run about a village, among 10,000 things at rest. The peer makes the bare transitions for the same
// ways: from where each of them was to where he came.

#include "bench/Bench.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/Random.h"
#include "platform/Process.h"
#include "tools/show/worldobjects/Course.h"

namespace {

constexpr DataID Person = 0x04D71DA2, People = 0x32000001, Thing = 0x0423A6ED;  // guard.set, person.midesc, axe.set
constexpr int Moving = 1000, AtRest = 10'000;
constexpr float Step = 0.1f, Reach = 60;

struct Way {
    WorldObject* object;
    CellBase* cell;
    Position from, to;
    Plane ground;
};

void Run(const std::vector<WorldObject*>& all, float seconds) {
    for (WorldObject* const object : all) {
        if (!object->WantsMotionUpdate()) continue;
        object->Update(seconds);
        if (object->IsAtRest()) object->SetUpdateMotion(false);
    }
}

void Transit(const std::vector<Way>& ways) {
    for (const Way& way : ways) {
        const TransitionPool::Handle move = LoadedWorld::Get()->moves.MakeTransition();
        move->InitObject(*way.object, movement_flag::OnGround | movement_flag::OnWalkable | movement_flag::TurnAtOnce);
        move->InitSpheres(way.object->GetSpheres(), 1);
        move->InitPath(way.cell, &way.from, way.to);
        move->SetContactPlaneBoth(way.from.cellId, way.ground, {});
        bench::Keep(move->FindTransitionalPosition());
    }
}

}  // namespace

int main() {
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    Course course;
    if (!course.Open()) return std::fprintf(stderr, "there are no data files\n"), 1;
    const Vector green = PlaceNamed("green");
    course.Load(green);
    std::vector<WorldObject*> all, movers;
    for (int i = 0; i < Moving + AtRest; i++) {
        const bool isMover = i < Moving;
        WorldObject* const object = isMover ? course.Add(Person, People) : course.Add(Thing);
        const Vector place = green + Vector{RandomFloat(-Reach, Reach), RandomFloat(-Reach, Reach), 0};
        if (!object || !object->EnterWorldAt(Course::Above(place, 0), true)) continue;
        all.push_back(object);
        if (isMover) movers.push_back(object);
    }
    const auto send = [&] {
        for (WorldObject* const mover : movers) {
            mover->SetHeading(Heading(RandomFloat(0, 360)));
            mover->GetMovementController()->SetMotionInput({0, 1, 0});
        }
    };
    const auto go = [&] {
        GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(Step));
        Run(all, Step);
    };
    send();
    for (int i = 0; i < 10; i++)
        go();
    std::vector<double> ourTimes, peerTimes;
    for (int round = 0; round < 30; round++) {
        std::vector<Way> ways;
        for (WorldObject* const mover : movers)
            ways.push_back({mover, mover->GetCell(), mover->GetPosition(), {}, mover->GetContactPlane()});
        ourTimes.push_back(bench::Seconds(go));
        for (Way& way : ways)
            way.to = way.object->GetPosition();
        peerTimes.push_back(bench::Seconds([&] { Transit(ways); }));
        if (round % 10 == 9) send();
    }
    bench::Print("a step of 1,000 among 10,000 at rest", bench::Median(ourTimes), bench::Median(peerTimes));
}
