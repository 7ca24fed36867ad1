// Moves somebody on a flat ground, tells where he is at each step, and paints his way from above, from the side, and how fast he
// was.

#include <cstdio>

#include "platform/StandingClock.h"
#include "tools/show/Verb.h"
#include "tools/show/objectmotion/BadLine.h"
#include "tools/show/objectmotion/PlainMissile.h"
#include "tools/show/objectmotion/Tracks.h"
#include "tools/show/qualities/Stage.h"

namespace {

// Plays one of five scenes on a clock that moves only when Scene::Advance is called, so the
// machine's speed does not change the result. A scene adds its movers, gives them input and
// advances frame by frame; Advance lets each mover step at its own pace, prints the step and adds
// it to its track. Move looks up the scene and the person first, then runs the scene and saves the
// tracks as the picture.
constexpr RGBAColor Blue{0.15f, 0.35f, 0.75f, 1}, Orange{0.9f, 0.45f, 0.1f, 1};
constexpr float Often = 1.0f / 60, Seldom = 0.1f;  // the player's own steps, and those of others

// Input and turn hold until the next key, while a jump happens once. Keys must be in order of
// time, as PressKeys looks only at the next one.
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
    explicit Scene(DataID description) : person(description) {
        // Members are built before this body runs, so the standing clock already exists when the
        // game clock restarts.
        GameClock::Restart();
        (void)LandDefs::SetMeasures({});  // any land will do
        (void)LandDefs::SetWorldSize(LandDefs::MaxBlocksPerSide, LandDefs::MaxBlocksPerSide);
    }
    DataID Person() const { return person; }

    PlainMover& Add(const RGBAColor& color, float step) {
        // Track and mover are begun together, so both have the same index, which Tell relies on.
        tracks.Begin(color);
        auto made = std::make_unique<PlainMover>(place, static_cast<InstanceID>(movers.size() + 1), person);
        movers.push_back({std::move(made), step, 0});
        // The mover lives behind a pointer, so this reference stays good when later additions move
        // the vector's members.
        return *movers.back().mover;
    }
    // A frame of the clock: each takes the steps that are due.
    void Advance() {
        GameClock::AdvanceTo(GameClock::GameTime() + static_cast<double>(Often));
        for (size_t i = 0; i < movers.size(); i++) {
            Member& member = movers[i];
            member.due += Often;
            // Half a frame of slack for rounding: a step of 0.1 s is due after six frames, whose
            // sum may fall just short of 0.1, and not after five, which make 0.083.
            if (member.due < member.step - Often / 2) continue;
            // Subtracted and not set to 0, so the remainder carries over and the steps do not
            // drift from the clock.
            member.due -= member.step;
            member.mover->Step(member.step);
            Tell(i);
        }
    }
    static float Now() { return static_cast<float>(GameClock::GameTime()); }

    PlainMover::Place place;
    Tracks tracks;

private:
    struct Member {
        std::unique_ptr<PlainMover> mover;
        float step, due;
    };

    void Tell(size_t index) {
        const PlainMover& mover = *movers[index].mover;
        const Vector& at = mover.GetPosition().frame.origin;
        const float speed = mover.GetReportedVelocity().Length();
        std::printf("%7.3f  %zu  %8.3f %8.3f %7.3f  %5.1f  %5.2f\n", Now(), index + 1, at.x, at.y, at.z,
                    mover.GetHeading().GetDegrees(), speed);
        tracks.Add(index, {Now(), at, speed});
    }

    platform::StandingClock clock;
    DataID person;
    std::vector<Member> movers;
};

void PressKeys(PlainMover& mover, size_t& next) {
    static constexpr size_t Last = std::size(Keys) - 1;
    // The key already taken, or the first one before any was. Its turn is set again each frame,
    // while the input is set only when a key is taken.
    const Key& held = Keys[next == 0 ? 0 : next - 1];
    if (next <= Last && Scene::Now() >= Keys[next].time) {
        mover.Motion().SetMotionInput(Keys[next].input);
        if (Keys[next].jumps) mover.Jump();
        next++;
    }
    if (next > 0) mover.Motion().SetTurn(held.turn);
}

void ShowKeys(Scene& scene) {
    PlainMover& mover = scene.Add(Blue, Often);
    // Ends once the last key is taken. That key, at 16 s, repeats the standstill of 13.5 s and so
    // only gives the scene its length.
    for (size_t next = 0; next < std::size(Keys);) {
        PressKeys(mover, next);
        scene.Advance();
    }
}

// How another one sees the same way, over a line that delays, loses and doubles what he tells.
void ShowLine(Scene& scene) {
    PlainMover& speaker = scene.Add(Blue, Often);
    PlainMover& listener = scene.Add(Orange, Seldom);
    BadLine line(speaker, listener, {.delay = 0.08f, .jitter = 0.15f, .lost = 5, .doubled = 10});
    for (size_t next = 0; next < std::size(Keys);) {
        PressKeys(speaker, next);
        // Served once a frame, after the speaker's keys and before the steps.
        line.Update();
        scene.Advance();
    }
    std::printf("%u reports, put down %u times\n", line.Sent(), listener.placements);
}

// Along a way with corners, then after a hen that runs.
void ShowSent(Scene& scene) {
    PlainMover& person = scene.Add(Blue, Often);
    PlainMover& hen = scene.Add(Orange, Seldom);
    person.isPlayer = true;
    const auto at = [](const Vector& point) { return Position(0x01010001, Frame(point, {})); };
    MovementParameters request;
    List<Position> way;
    for (const Vector& corner : {Vector{0, 6, 0}, Vector{7, 8, 0}, Vector{7, 1, 0}})
        way.Append(at(corner));
    request.SetArrivalDistance(0.4f);
    request.SetWaypoints(way);
    hen.PlaceAt(at({11, 1, 0}), true);
    hen.Motion().SetMotionInput({0, 0.7f, 0});
    const auto wait = [&](const MovementParameters& move) {
        // Counted before the move is asked for, so an outcome that comes at once also ends the
        // waiting. A refused move is not waited for, and an accepted one for 12 s at most.
        const size_t before = person.outcomes.size();
        if (!person.Motion().MoveTo(move)) return;
        for (float end = Scene::Now() + 12; person.outcomes.size() == before && Scene::Now() < end;) {
            // Set anew each frame, so the hen keeps running in a curve while she is followed.
            hen.Motion().SetTurn(0.45f);
            scene.Advance();
        }
        for (size_t i = before; i < person.outcomes.size(); i++)
            std::printf("the move ends with %u\n", person.outcomes[i]);
    };
    wait(request);
    MovementParameters after;
    // The goal is now the hen herself and not a fixed place.
    after.SetTargetObject(hen.GetID());
    after.SetArrivalDistance(0.2f);
    wait(after);
    // Half a second more, to show how he comes to rest.
    for (int frames = 0; frames < 30; frames++)
        scene.Advance();
}

// Into a pond, through it and out again.
void ShowPond(Scene& scene) {
    scene.place.shore = -3;
    PlainMover& mover = scene.Add(Blue, Often);
    mover.position.SetHeading(Heading(180));
    mover.Motion().SetMotionInput({0, 1, 0});
    while (Scene::Now() < 8)
        scene.Advance();
    // The forward input of the start still holds, so turning him is enough to send him back
    // through the water.
    mover.Motion().SetHeadingTarget(Heading(10));
    while (Scene::Now() < 17)
        scene.Advance();
}

// Four ways to somebody who runs: an arrow in a flat and one in a high bow, one that homes, and one that circles him.
void ShowMissiles(Scene& scene) {
    constexpr RGBAColor Colors[] = {{0.8f, 0.1f, 0.1f, 1}, {0.6f, 0.1f, 0.6f, 1}, {0.1f, 0.55f, 0.2f, 1}, Blue};
    constexpr size_t Count = std::size(Colors);
    PlainMover& target = scene.Add(Orange, Often);
    PlainMover& shooter = scene.Add({0.3f, 0.3f, 0.3f, 1}, Seldom);
    target.position.frame.origin = {-8, 24, 0};
    target.Motion().SetMotionInput({1, 0, 0});

    std::vector<std::unique_ptr<PlainMissile>> missiles;
    for (size_t i = 0; i < Count; i++) {
        // The index alone decides the kind: 0 and 1 are arrows, 2 homes and 3 circles. The hit
        // test further down uses the same order.
        const bool isArrow = i < 2, circles = i == 3;
        MissileParameters how;
        how.SetGroup(1, {isArrow ? 22.0f : 9.0f, 2.0f});
        how.SetGroup(2, {25.0f, 25.0f, 25.0f, 25.0f, 25.0f, 25.0f});
        how.SetGroup(5, {isArrow ? 1u : 0u});
        how.SetGroup(8, {isArrow ? 0u : 1u, 1.5f});
        how.SetGroup(11, {4.0f, circles ? 1u : 0u});
        how.SetGroup(12, {0.1f});
        MissileTargetingParameters where;
        where.SetSource({shooter.GetID()});
        where.SetTarget({target.GetID()});
        where.SetSwitch(MissileTargetingParameters::Switch40);
        where.SetSwitch(MissileTargetingParameters::Switch400);
        // The word carries a float by its bits, so a plain conversion to 65 would give another
        // value.
        if (i == 1) where.SetWordB(std::bit_cast<uint32_t>(65.0f));
        missiles.push_back(
            std::make_unique<PlainMissile>(scene.place, static_cast<InstanceID>(100 + i), scene.Person()));
        // One that cannot start is only reported. Its track is begun all the same, so the numbers
        // of the later ones stay right.
        if (missiles.back()->Flight().Start(how, where) != MissileResult::Ok) std::printf("%zu cannot start\n", i + 1);
        scene.tracks.Begin(Colors[i]);
    }
    while (Scene::Now() < 8) {
        scene.Advance();
        for (size_t i = 0; i < Count; i++) {
            PlainMissile& missile = *missiles[i];
            // The first three stop once they have come within 0.4 m. The circling one has no such
            // end, as passing near is what it does.
            const bool hits = i < 3 && missile.nearest < 0.4f;
            if (hits || missile.GetPosition().frame.origin.z < 0) continue;
            missile.Step(Often);
            // Tracks 0 and 1 belong to the target and the shooter, which were added first.
            scene.tracks.Add(2 + i, {Scene::Now(), missile.GetPosition().frame.origin, missile.Speed()});
        }
    }
    for (size_t i = 0; i < Count; i++)
        std::printf("missile %zu came as near as %.2f m\n", i + 1, missiles[i]->nearest);
}

struct SceneName {
    const char* name;
    void (*show)(Scene& scene);
};
// A new scene needs its function, a row here and its word in the verb's text below.
constexpr SceneName Scenes[] = {
    {"keys", ShowKeys}, {"line", ShowLine}, {"sent", ShowSent}, {"pond", ShowPond}, {"missiles", ShowMissiles}};

int Move(Verb::Arguments arguments) {
    if (arguments.size() != 4) return Verb::Misused;
    const auto* const found = std::ranges::find_if(
        Scenes, [&](const SceneName& each) { return std::string_view(each.name) == arguments[0]; });
    const Stage stage(arguments[1], arguments[2]);
    const DataID person = stage.IsReady() ? stage.IdOf("person.midesc") : 0;
    // An unknown scene and a person that cannot be found are answered alike, before a Scene is
    // made.
    if (found == std::end(Scenes) || !person) return Verb::Misused;
    Scene scene(person);
    found->show(scene);
    return scene.tracks.Save(arguments[3]);
}

const Verb verb("move",
                "keys|line|sent|pond|missiles DATA SOURCES PICTURE.png: somebody moves, as he is told in several ways",
                Move);

}  // namespace
