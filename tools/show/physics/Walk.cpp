// Sends a person through rooms, from place to place, and tells where he was at every step. What he meets on the way is
// told by the file (Rooms.h); whoever does not arrive goes on to the next place after a while.

#include <cstdio>

#include "core/document/PFileParser.h"
#include "core/math/LandDefs.h"
#include "tools/show/Verb.h"
#include "tools/show/physics/Plan.h"
#include "tools/show/physics/Walker.h"

namespace {

constexpr float Speed = 2.5f;
// Inside this namespace the name hides the class Frame, which is therefore written ::Frame below.
constexpr float Frame = 0.05f;

// The numbers stand in one flat list, x and y by turns. A last number without a partner is not
// read, a pair that is not numeric is dropped, and without a "walk" the list is empty.
std::vector<Vector> ReadPlaces(const PFileNode& document) {
    std::vector<Vector> places;
    const PFileNode* const walk = document.FindChild("walk");
    for (uint32_t i = 0; walk && i + 1 < walk->ChildCount(); i += 2) {
        Vector place;
        if (walk->GetChild(i)->GetFloat(place.x) && walk->GetChild(i + 1)->GetFloat(place.y)) places.push_back(place);
    }
    return places;
}

int Walk(Verb::Arguments arguments) {
    if (arguments.empty() || arguments.size() > 2) return Verb::Misused;
    // The default landscape, as large as worlds can be.
    (void)LandDefs::SetMeasures({});
    (void)LandDefs::SetWorldSize(LandDefs::MaxBlocksPerSide, LandDefs::MaxBlocksPerSide);

    PFileNode document;
    Rooms rooms;
    const bool isRead = PFileParser().ParseFile(document, arguments[0]) && rooms.Read(document);
    const std::vector<Vector> places = ReadPlaces(document);
    if (!isRead || places.empty()) {
        for (const PString& message : document.Diagnostics()->messages)
            std::fprintf(stderr, "%s\n", message.Text());
        if (isRead) std::fprintf(stderr, "%s: there is nowhere to walk\n", arguments[0]);
        return 1;
    }
    for (const auto& room : rooms.All())
        std::printf("%s: %u polygons, a tree of %u nodes, %zu bytes packed\n", room->name.c_str(),
                    room->surfaces.Count(), room->tree.NodeCount(), room->packedBytes);

    // Each object works on the ones declared before it, so the order matters at the start and at
    // the end.
    TransitionPool pool(rooms);
    Walker walker(pool);
    Plan plan(rooms);
    Position start = rooms.All().front()->position;
    // The walker's cell may change to another block, so places are compared as seen from this
    // first one.
    const uint32_t block = start.cellId;
    // The file gives x and y only; the height is that of the first room.
    start.frame = ::Frame({places[0].x, places[0].y, start.frame.origin.z}, Quaternion::Identity);
    if (!walker.PutDown(start, rooms.CellAt(start))) {
        std::fprintf(stderr, "there is no room to stand at the first place\n");
        return 1;
    }
    float time = 0;
    for (const Vector& place : places) {
        std::printf("to %.2f %.2f\n", place.x, place.y);
        plan.AddMark(place);
        // In seconds. Each step without progress takes 0.05 away, so after about one second on the
        // spot he turns to the next place.
        float patience = 1;
        for (bool isThere = false; !isThere && patience > 0; time += Frame) {
            // A reference: it shows the new place as soon as Walk has run. Everything told about
            // the old place, seen included, must be worked out before.
            const Position& at = walker.Place();
            const Vector seen = at.frame.origin + LandDefs::BlockOffset(block, at.cellId);
            const Vector way = (place - seen).Horizontal();
            std::printf("%6.2f  %08X  %8.3f %8.3f %8.3f  %s\n", time, at.cellId, at.frame.origin.x, at.frame.origin.y,
                        at.frame.origin.z,
                        walker.IsOnWalkable() ? "stands"
                        : walker.IsOnGround() ? "slips"
                                              : "falls");
            plan.AddStep(seen, walker.IsOnGround());
            // Passing over the place in the air is no arrival. The step below is still made once
            // after this becomes true.
            isThere = way.Length() < 0.02f && walker.IsOnGround();
            // One step at full speed covers 0.125 m. From nearer the velocity is cut to end on the
            // place: 0.05 m away gives 1 m/s rather than a step beyond it.
            const Vector velocity = way.Length() > Speed * Frame ? way.Normalized() * Speed : way / Frame;
            walker.Walk(velocity, Frame);
            const Vector moved =
                walker.Place().frame.origin + LandDefs::BlockOffset(block, walker.Place().cellId) - seen;
            // Height counts as movement too, so falling does not use up patience.
            patience = moved.Length() < 0.01f ? patience - Frame : 1;
        }
    }
    // The exit code speaks of the picture, not of whether he reached every place.
    if (arguments.size() < 2 || plan.Write(arguments[1])) return 0;
    std::fprintf(stderr, "%s cannot be written\n", arguments[1]);
    return 1;
}

const Verb walk("walk", "FILE [PICTURE]: walks through rooms, tells every position and draws the plan", Walk);

}  // namespace
