// Lets somebody fall into the sample land, land there, walk, jump, wade and swim, with a child at his hand, and cross
// the border between two blocks of the land. Tells where he is every tenth of a second, and paints his way from above,
// from the side, and how fast he was; under it the ground, and the water.

#include <cstdio>

#include "platform/Process.h"
#include "tools/show/Verb.h"
#include "tools/show/worldobjects/Course.h"
#include "tools/show/worldobjects/Tracks.h"

namespace {

constexpr DataID Guard = 0x04D71DA2, Child = 0x041D6731, People = 0x32000001;  // guard.set, child.set, person.midesc
constexpr RGBAColor Person{0.75f, 0.2f, 0.15f, 1}, Carried{0.95f, 0.65f, 0.2f, 1};
constexpr RGBAColor Ground{0.55f, 0.45f, 0.3f, 1}, Water{0.3f, 0.55f, 0.75f, 1};

// From then on he wants that.
struct Wish {
    float time;
    float heading;
    float ahead;
    bool jumps = false;
};

const char* NameOf(const WorldObject& object) {
    switch (object.GetMotionMode()) {
        case motion_state::Ground: return "on the ground";
        case motion_state::Air: return "in the air";
        case motion_state::Wading: return "wades";
        case motion_state::Submerged: return "swims";
        default: return "?";
    }
}

int Show(Verb::Arguments arguments) {
    if (arguments.size() < 3) return Verb::Misused;
    platform::WriteEnvironment("PROJECT_DAT", arguments[0]);
    const Vector start{std::strtof(arguments[2], nullptr), std::strtof(arguments[3], nullptr), 0};
    const float step = arguments.size() > 4 ? std::strtof(arguments[4], nullptr) : 0.1f;
    Course course;
    if (!course.Open()) return std::fprintf(stderr, "%s has no data files\n", arguments[0]), 1;
    course.Load(start);
    WorldObject* const person = course.Add(Guard, People);
    WorldObject* const child = course.Add(Child, People);
    if (!person || !child || !person->EnterWorldAt(Course::Above(start, 4), true)) return 1;
    child->SetUniformScale(0.4f);
    if (!child->AttachTo(person, WorldObject::NoPoint)) return 1;

    static constexpr Wish Wishes[] = {{0, 0, 0}, {2, 0, 1},  {4, 0, 1, true}, {6, 20, 1},
                                      {9, 0, 1}, {42, 0, 0}, {44, 0, 0}};
    Tracks tracks;
    for (const RGBAColor& color : {Ground, Water, Carried, Person})
        tracks.Begin(color);
    size_t next = 0;
    for (float time = 0, told = 0; time < Wishes[std::size(Wishes) - 1].time; time += step) {
        for (; next < std::size(Wishes) && Wishes[next].time <= time; next++) {
            person->GetMovementController()->SetMotionInput({0, Wishes[next].ahead, 0});
            person->GetMovementController()->SetHeadingTarget(Heading(Wishes[next].heading));
            if (Wishes[next].jumps) std::printf("he jumps: %s\n", person->Jump() ? "yes" : "no");
            person->SetUpdateMotion(true);
        }
        course.Step(step);
        if (time < told) continue;
        told += 0.1f;
        const Position& place = person->GetPosition();
        const Vector at = Course::Seen(place);
        const float speed = person->GetReportedVelocity().Length();
        std::printf("%6.2f  %08X  %8.2f %8.2f %6.2f  %5.2f m/s  %s%s\n", time, place.cellId, at.x, at.y, at.z, speed,
                    NameOf(*person), person->HasContact() ? "" : ", without ground");
        tracks.Add(0, {time, Course::Seen(Course::Above(at, 0)), 0});
        Plane surface;
        Position water = place;
        if (person->GetCell() && person->GetCell()->GetWaterPlane(surface)) surface.SolveZ(water.frame.origin);
        if (person->HasWater()) tracks.Add(1, {time, Course::Seen(water), 0});
        tracks.Add(2, {time, Course::Seen(child->GetWorldPosition()) + Vector{0, 0, 0.1f}, speed});
        tracks.Add(3, {time, at, speed});
    }
    return tracks.Save(arguments[1]);
}

const Verb fare("fare", "DATA PICTURE EAST NORTH [STEP]: how somebody gets on in the sample land", Show);

}  // namespace
