// A step of 1,000 people who run about a village, among 10,000 things at rest. The peer makes the bare transitions for
// the same ways: from where each of them was to where he came. Before them, a hundred people of whom the server tells
// five times a second, in the frame in which all take their step, beside the millisecond that they may take.

#include "bench/Bench.h"
#include "client/scene/world/CellBase.h"
#include "client/scene/world/LoadedWorld.h"
#include "core/Random.h"
#include "platform/Process.h"
#include "tools/show/worldobjects/Course.h"

namespace {

constexpr DataID Person = 0x04D71DA2, People = 0x32000001, Thing = 0x0423A6ED;  // guard.set, person.midesc, axe.set
constexpr int Others = 100, Moving = 1000, AtRest = 10'000;
constexpr float Step = 0.1f, Reach = 60;

// One step of one mover, kept so that it can be made again. The start, cell and ground are taken
// before the step, and to is filled in after it.
struct Way {
    WorldObject* object;
    CellBase* cell;
    Position from, to;
    Plane ground;
};

// Whoever has come to rest is switched off here and from then on costs only the test at the top,
// until something switches him on again.
void Run(const std::vector<WorldObject*>& all, float seconds) {
    for (WorldObject* const object : all) {
        if (!object->WantsMotionUpdate()) continue;
        object->Update(seconds);
        if (object->IsAtRest()) object->SetUpdateMotion(false);
    }
}

void Transit(const std::vector<Way>& ways) {
    for (const Way& way : ways) {
        // Each way gets a transition of its own, which must have its object, spheres, path and
        // ground before it is asked for the result.
        const TransitionPool::Handle move = LoadedWorld::Get()->moves.MakeTransition();
        move->InitObject(*way.object, movement_flag::OnGround | movement_flag::OnWalkable | movement_flag::TurnAtOnce);
        move->InitSpheres(way.object->GetSpheres(), 1);
        move->InitPath(way.cell, &way.from, way.to);
        move->SetContactPlaneBoth(way.from.cellId, way.ground, {});
        bench::Keep(move->FindTransitionalPosition());
    }
}

// Each on a way of his own, up and down.
void MeasureOthers(const std::vector<WorldObject*>& others) {
    constexpr float Speed = 4.6f;
    // A report every second step of 0.1 s makes five a second, each 4.6 * 0.1 * 2 = 0.92 further
    // on. After 40 steps, or 20 reports, they have gone 18.4 and turn back.
    constexpr int Turns = 40, StepsOfAReport = 2;
    constexpr double Allowed = 1e-3;
    std::vector<double> times;
    // Where the server has each of them. It is moved on by the reports alone and not read back
    // from the object.
    std::vector<Position> told;
    for (const WorldObject* const other : others)
        told.push_back(other->GetPosition());
    for (int step = 0; step < 200; step++) {
        // The clock goes first, because the reports below are stamped with its time.
        GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(Step));
        // The test of the step is part of the loop's condition, so on odd steps nobody gets a
        // report.
        for (size_t i = 0; i < others.size() && step % StepsOfAReport == 0; i++) {
            // The turn comes before the move, so that the report already leads along the new way.
            if (step % Turns == 0) told[i].SetHeading(Heading(told[i].frame.GetHeading().GetDegrees() + 180));
            told[i].TranslateLocal({0, Speed * Step * StepsOfAReport, 0});
            others[i]->GetMovementController()->AddInterpolationNode({GameClock::GameTime(), told[i], {0, 1, 0}, true});
            // Run may have switched him off at rest, and would then pass over the new report.
            others[i]->SetUpdateMotion(true);
        }
        // Only the steps are timed; making the reports is left out.
        times.push_back(bench::Seconds([&] { Run(others, Step); }));
    }
    // The allowed millisecond stands in the place of a peer's time.
    bench::Print("a step of 100 whom the server tells of", bench::Median(times), Allowed);
}

}  // namespace

int main() {
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    Course course;
    if (!course.Open()) return std::fprintf(stderr, "there are no data files\n"), 1;
    const Vector green = PlaceNamed("green");
    course.Load(green);
    std::vector<WorldObject*> all, movers;
    // The people come first, so they alone are in the world when the hundred are measured.
    for (int i = 0; i < Moving + AtRest; i++) {
        const bool isMover = i < Moving;
        WorldObject* const object = isMover ? course.Add(Person, People) : course.Add(Thing);
        const Vector place = green + Vector{RandomFloat(-Reach, Reach), RandomFloat(-Reach, Reach), 0};
        // Whatever can't be made or placed is left out, so the lists may end up shorter than the
        // counts.
        if (!object || !object->EnterWorldAt(Course::Above(place, 0), true)) continue;
        all.push_back(object);
        if (isMover) movers.push_back(object);
        // This is true once, when the hundredth person has entered. It counts those who entered
        // and not i, so failures before it only delay it.
        if (movers.size() == Others && all.size() == Others) MeasureOthers(movers);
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
    // Ten steps, one second, pass unmeasured, so that the people are under way and things at rest
    // can be switched off.
    for (int i = 0; i < 10; i++)
        go();
    std::vector<double> ourTimes, peerTimes;
    for (int round = 0; round < 30; round++) {
        std::vector<Way> ways;
        // This must precede the step, which changes the position, cell and ground it records.
        for (WorldObject* const mover : movers)
            ways.push_back({mover, mover->GetCell(), mover->GetPosition(), {}, mover->GetContactPlane()});
        // Our time covers the clock and all objects, those at rest too; the peer's covers only the
        // movers' transitions.
        ourTimes.push_back(bench::Seconds(go));
        for (Way& way : ways)
            way.to = way.object->GetPosition();
        peerTimes.push_back(bench::Seconds([&] { Transit(ways); }));
        // New headings come after rounds 9, 19 and 29, outside both timings.
        if (round % 10 == 9) send();
    }
    bench::Print("a step of 1,000 among 10,000 at rest", bench::Median(ourTimes), bench::Median(peerTimes));
}
