// Moves people over the green of the sample land, as they are told in several ways. Says where they are at each step,
// and paints their ways from above, from the side, and how fast they were.

#include <cstdio>

#include "client/objects/PlayerReports.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "core/Random.h"
#include "platform/Process.h"
#include "tools/show/Verb.h"
#include "tools/show/worldobjects/Course.h"
#include "tools/show/worldobjects/Tracks.h"

namespace {

// Plays one of four scenes in steps of fixed length and records how its figures move. Move picks
// the scene by name, opens the land and hands the Scene to the chosen function, which adds
// figures, gives them orders and calls Step again and again. Each Step moves the course, then
// prints and stores one sample for every figure that is in the world. The stored samples become
// the picture when the scene is over. Places are measured from the green, so Open has to come
// before any figure is added.
constexpr DataID Guard = 0x04D71DA2, People = 0x32000001;  // guard.set, person.midesc
constexpr RGBAColor Red{0.8f, 0.1f, 0.1f, 1}, Violet{0.6f, 0.1f, 0.6f, 1}, Green{0.1f, 0.55f, 0.2f, 1};
constexpr RGBAColor Blue{0.15f, 0.35f, 0.75f, 1}, Orange{0.9f, 0.45f, 0.1f, 1}, Gray{0.3f, 0.3f, 0.3f, 1};

// Input is set once, when the key's time comes, but turn is set again on every call of PressKeys.
// The table has to be sorted by time, as keys are taken strictly in order.
struct Key {
    float time;
    Vector input;
    float turn = 0;
    bool jumps = false;
};
// Runs, turns, goes aside and back, jumps, and stops.
constexpr Key Keys[] = {
    {0, {0, 1, 0}},        {2, {0, 1, 0}, -1}, {2.6f, {0, 1, 0}, 0, true}, {4.5f, {1, 0, 0}},
    {5.5f, {0, -1, 0}},    {7, {0, 0, 0}},     {8, {0, 0.4f, 0}, 0.5f},    {10, {0, 1, 0}, 1},
    {11, {0.7f, 0.7f, 0}}, {12.5f, {0, 1, 0}}, {13.5f, {0, 0, 0}},         {16, {0, 0, 0}},
};

class Scene {
public:
    [[nodiscard]] bool Open() {
        if (!course.Open()) return false;
        green = PlaceNamed("green");
        course.Load(green);
        return true;
    }
    Position At(const Vector& fromGreen) const { return Course::Above(green + fromGreen, 0); }
    // The list of people and the tracks grow together, one entry each per call. Step uses the same
    // index for both, so a figure added to only one of them would put later samples on the wrong
    // track.
    WorldObject& Add(const RGBAColor& color, const Vector& fromGreen) {
        WorldObject& made = *course.Add(Guard, People);
        (void)made.EnterWorldAt(At(fromGreen), true);
        tracks.Begin(color);
        people.push_back(&made);
        return made;
    }
    void Step(float seconds) {
        course.Step(seconds);
        now += seconds;
        for (size_t i = 0; i < people.size(); i++) {
            const WorldObject& each = *people[i];
            // Whoever is out of the world keeps his number and track, and merely gets no sample
            // for this step.
            if (!each.IsInWorld()) continue;
            const Vector at = Course::Seen(each.GetPosition()) - green;
            const float speed = each.GetReportedVelocity().Length();
            std::printf("%7.3f  %zu  %8.3f %8.3f %7.3f  %5.1f  %5.2f\n", now, i + 1, at.x, at.y, at.z,
                        each.GetHeading().GetDegrees(), speed);
            tracks.Add(i, {now, at, speed});
        }
    }

    Course course;
    Tracks tracks;
    float now = 0;

private:
    Vector green;
    std::vector<WorldObject*> people;
};

// False when the last key is up.
bool PressKeys(const Scene& scene, WorldObject& person, size_t& next) {
    IMotionController& controller = *person.GetMovementController();
    // At most one key goes down per call, so two keys closer together than a step are pressed on
    // successive steps.
    if (next < std::size(Keys) && scene.now >= Keys[next].time) {
        controller.SetMotionInput(Keys[next].input);
        person.SetUpdateMotion(true);
        if (Keys[next].jumps) (void)person.Jump();
        next++;
    }
    // The first key stands at time 0 and the scene starts at 0, so the first call has already
    // raised next to 1. With a later first key, next - 1 would wrap below zero.
    controller.SetTurn(Keys[next - 1].turn);
    return next < std::size(Keys);
}

void ShowKeys(Scene& scene) {
    WorldObject& person = scene.Add(Blue, {});
    // The press at 16 s ends the loop before another step. It repeats the empty input of 13.5 s,
    // and so serves to keep him in view for 2.5 s after he lets go.
    for (size_t next = 0; PressKeys(scene, person, next);)
        scene.Step(1.0f / 60);
}

// How another client sees the same way, over a line that delays, loses and doubles what the server tells.
void ShowLine(Scene& scene) {
    constexpr float Step = 0.1f, Delay = 0.08f, Jitter = 0.15f, Again = 0.3f;
    WorldObject& speaker = scene.Add(Blue, {});
    WorldObject& listener = scene.Add(Orange, {1, 0, 0});
    PlayerReports reports;
    // Sorted by arrival, not by sending, and able to hold two reports that arrive at the same
    // time.
    std::multimap<float, PositionUpdate> line;
    uint16_t stamp = 0;
    for (size_t next = 0; PressKeys(scene, speaker, next);) {
        while (const PlayerMovementRecord* const news = reports.NextMovement(speaker, 0, true)) {
            PositionUpdate told;
            told.time = news->time;
            told.cellId = news->place.cellId;
            told.origin = news->place.frame.origin;
            told.SetFacing(news->heading, news->wish);
            told.flags = news->hasJumped ? PositionUpdate::Moves : PositionUpdate::OwnMove;
            told.velocity = news->velocity;
            // Both copies of a doubled report carry the same stamp. The last stamp is also the
            // count printed at the end.
            told.positionStamp = ++stamp;
            const bool isLost = RandomPercent() <= 5, isDoubled = RandomPercent() <= 10;
            // Lost means sent again, so it comes late rather than never. A report taken at 2.0 s
            // arrives between 2.08 and 2.23, or between 2.38 and 2.53 when lost. One taken at 2.1
            // s can therefore overtake it.
            const float arrives = scene.now + Delay + RandomFloat(0, Jitter) + (isLost ? Again : 0);
            line.emplace(arrives, told);
            if (isDoubled) line.emplace(arrives + Jitter, told);
        }
        listener.PassThrough(speaker.GetID());  // they are one, in two worlds
        speaker.PassThrough(listener.GetID());
        // Hands over whatever is due by now, earliest first. Extracting takes the report off the
        // line, so each entry is applied once; those still under way when the keys run out are
        // dropped.
        while (!line.empty() && line.begin()->first <= scene.now)
            (void)listener.ApplyServerPosition(line.extract(line.begin()).mapped());
        scene.Step(Step);
    }
    std::printf("%u reports\n", stamp);
}

// Along a way with corners, then after somebody who runs.
void ShowSent(Scene& scene) {
    WorldObject& person = scene.Add(Blue, {});
    WorldObject& runner = scene.Add(Orange, {11, 1, 0});
    scene.course.player = person.GetID();  // others go where the server sends them
    // Steps the scene until he arrives, or for 12 s at most, since somebody who runs may never be
    // caught. The runner moves only inside this loop, so he has already been running during the
    // first way when the second begins.
    const auto go = [&](const MovementParameters& move) {
        person.SetUpdateMotion(true);
        if (!person.GetMovementController()->MoveTo(move)) return;
        for (const float end = scene.now + 12; person.GetMovementController()->IsMovingTo() && scene.now < end;) {
            runner.GetMovementController()->SetMotionInput({0, 0.7f, 0});
            runner.GetMovementController()->SetTurn(0.45f);
            runner.SetUpdateMotion(true);
            scene.Step(0.1f);
        }
    };
    MovementParameters along, after;
    List<Position> way;
    for (const Vector& corner : {Vector{0, 6, 0}, Vector{7, 8, 0}, Vector{7, 1, 0}})
        way.Append(scene.At(corner));
    along.SetArrivalDistance(0.4f);
    along.SetWaypoints(way);
    go(along);
    after.SetTargetObject(runner.GetID());
    after.SetArrivalDistance(0.2f);
    go(after);
}

// Four ways to somebody who runs: an arrow in a flat and one in a high bow, one that homes, and one that circles him.
void ShowMissiles(Scene& scene) {
    constexpr RGBAColor Colors[] = {Red, Violet, Green, Blue};
    WorldObject& target = scene.Add(Orange, {-8, 24, 0});
    const WorldObject& shooter = scene.Add(Gray, {});
    target.GetMovementController()->SetMotionInput({1, 0, 0});
    for (size_t i = 0; i < std::size(Colors); i++) {
        // The index decides both the kind and the colour: 0 flat arrow, 1 high bow, 2 homing, 3
        // circling. Reordering Colors changes only the colours.
        const bool isArrow = i < 2, circles = i == 3;
        MissileParameters how;
        how.SetGroup(1, {isArrow ? 22.0f : 9.0f, 2.0f});
        how.SetGroup(2, {25.0f, 25.0f, 25.0f, 25.0f, 25.0f, 25.0f});
        how.SetGroup(5, {isArrow ? 1u : 0u});
        how.SetGroup(8, {isArrow ? 0u : 1u, 1.5f});
        how.SetGroup(11, {4.0f, circles ? 1u : 0u});
        how.SetGroup(12, {0.1f});
        MissileTargetingParameters where;
        where.SetSource({shooter.GetID(), 0.75f, 0, {0, 1, 0}});
        where.SetTarget({target.GetID()});
        where.SetSwitch(MissileTargetingParameters::AimsInCone);
        where.SetSwitch(MissileTargetingParameters::AimsAllAround);
        if (i == 1) where.SetPitch(65);
        WorldObject& missile = scene.Add(Colors[i], {0, 1, 0});
        // Add has put it into the world to give it a number and a track. It is taken out again
        // before its flight starts, and has no samples until it is back in.
        missile.LeaveWorld();
        missile.SetUniformScale(0.2f);
        // Counts missiles from 1, while the samples count people: target and shooter come first
        // there, so missile 1 is figure 3.
        if (missile.Flight().Start(how, where) != MissileResult::Ok) std::printf("%zu cannot start\n", i + 1);
    }
    while (scene.now < 8)
        scene.Step(0.1f);
}

struct SceneName {
    const char* name;
    void (*show)(Scene& scene);
};
constexpr SceneName Scenes[] = {{"keys", ShowKeys}, {"line", ShowLine}, {"sent", ShowSent}, {"missiles", ShowMissiles}};

int Move(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    const auto* const found = std::ranges::find_if(
        Scenes, [&](const SceneName& each) { return std::string_view(each.name) == arguments[0]; });
    if (found == std::end(Scenes)) return Verb::Misused;
    // Has to come before the scene opens, for that is when the data are looked up.
    platform::WriteEnvironment("PROJECT_DAT", arguments[1]);
    Scene scene;
    if (!scene.Open()) return std::fprintf(stderr, "%s has no data files\n", arguments[1]), 1;
    found->show(scene);
    return scene.tracks.Save(arguments[2]);
}

const Verb verb("move", "keys|line|sent|missiles DATA PICTURE.png: somebody moves, as he is told in several ways",
                Move);

}  // namespace
