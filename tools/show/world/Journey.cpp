// Walks through the made world along a route, and tells what was loaded on the way and what he saw:
//
//     arrive [ 1655 1340 ]                    # somebody sets him there
//     go [ 1640 1320  1620 1316 ]             # he walks, from place to place
//     in [ inn ]                              # places from here on are seen from the inn, and from its heading
//     in [ mine_mouth 0 ]                     # or from another
//     look [ 1.5 6 1.6  1.5 -2 1.6 ]          # from there to there, heights above his feet
//     in [ ]                                  # from the corner of the land again

#include <cstdio>
#include <vector>

#include "client/qualities/motion/LOSParameters.h"
#include "core/document/PFileParser.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/Verb.h"
#include "tools/show/world/Tour.h"

namespace {

class Journey {
public:
    bool Open(const char* data) { return tour.Open(data, 1); }
    // Takes the steps in order and stops at the first that fails, with the problem reported at
    // that step.
    bool Run(const PFileNode& route) {
        for (const RefHandle<PFileNode>& step : route.Children()) {
            // Handled apart, because its first entry is a name while all other steps take numbers.
            if (step->ValueIs("in")) {
                if (!StandIn(*step)) return Fail(*step, "nothing in the land is called so");
                continue;
            }
            std::vector<float> numbers;
            for (const RefHandle<PFileNode>& child : step->Children()) {
                if (!child->GetFloat(numbers.emplace_back())) return Fail(*step, "this takes numbers");
            }
            const char* const problem = Take(*step, numbers);
            if (problem) return Fail(*step, problem);
        }
        return true;
    }
    // The sums of the whole route come first. Then the viewer is taken out of the world, and the
    // rooms still loaded are counted.
    void TellEnd() {
        const LandscapeGrid::Counts& counts = tour.Scene().Landscape().GetCounts();
        std::printf("%u blocks loaded, %u found again, %u let go; %u looks, %u of them through doors or windows\n",
                    counts.loaded, counts.reused, counts.released, looks, looksThrough);
        tour.Scene().UpdateViewer(Position(), false);
        std::printf("after he has left: %u rooms\n", LoadedWorld::Get()->loadedCells.Count());
    }

private:
    static bool Fail(const PFileNode& step, const char* problem) { return step.ReportError("%s", problem), false; }

    bool StandIn(PFileNode& step) {
        // Set back first, so an empty step returns to the land's corner, and a name that is not
        // found leaves no old axes behind.
        axes = {};
        if (step.ChildCount() == 0) return true;
        const Frame* const place = FindPlace(step.GetChildString(0).Text());
        float heading = place ? place->GetHeading().GetDegrees() : 0;
        // A second entry replaces the heading of the place, and has to be a number.
        if (!place || (step.ChildCount() > 1 && !step.GetChild(1)->GetFloat(heading))) return false;
        // The height of the place is dropped: heights count from the land's zero, or in Look from
        // his feet.
        axes = Frame(place->origin.Horizontal(), {});
        axes.SetHeading(Heading(heading));
        return true;
    }

    // Null, or what is wrong.
    const char* Take(const PFileNode& step, const std::vector<float>& n) {
        if (step.ValueIs("arrive") && n.size() >= 2) {
            const Vector place = axes.LocalToGlobal({n[0], n[1], n.size() > 2 ? n[2] : 0});
            if (!tour.ArriveAt(place)) return "nobody can stand there";
            std::printf("arrives at %.0f %.0f\n", place.x, place.y);
            TellCell();
        } else if (step.ValueIs("go") && n.size() >= 2 && n.size() % 2 == 0) {
            for (size_t i = 0; i < n.size(); i += 2) {
                if (!Go(axes.LocalToGlobal({n[i], n[i + 1], 0}))) return "he does not get there";
            }
        } else if (step.ValueIs("look") && n.size() == 6) {
            Look({n[0], n[1], n[2]}, {n[3], n[4], n[5]});
        } else {
            return "this has no meaning here, or not so many numbers";
        }
        return nullptr;
    }

    // Walks step by step until he is within 0.2 m, heights aside, or has come no nearer for too
    // long.
    bool Go(const Vector& place) {
        constexpr int MostPatience = 40;  // steps that bring him no nearer
        float nearest = FLT_MAX;
        for (int patience = MostPatience; patience > 0; patience--) {
            const float away = (place - tour.Seen(tour.Person().GetPosition())).HorizontalLength();
            if (away < 0.2f) return true;
            // Only a gain of more than a centimetre in one step renews the patience. As the
            // nearest distance is kept up to date, creeping from 5.000 to 4.995 to 4.990 m uses it
            // up.
            if (away < nearest - 0.01f) patience = MostPatience;
            nearest = std::min(nearest, away);
            tour.WalkTowards(place);
            TellCell();
        }
        const Vector at = tour.Seen(tour.Person().GetPosition());
        std::printf("stands before something at %.1f %.1f %.1f\n", at.x, at.y, at.z);
        return false;
    }

    void TellCell() {
        const Position& place = tour.Person().GetPosition();
        const LandscapeGrid::Counts& counts = tour.Scene().Landscape().GetCounts();
        const bool isRoom = !LandDefs::IsOutdoor(place.cellId);
        // Rooms are told one by one, but the land only by its blocks, so a walk within one block
        // prints nothing.
        const uint32_t where = isRoom ? place.cellId : place.cellId & LandDefs::BlockMask;
        if (where == told) return;
        told = where;
        size_t objects = 0;
        // The window can have empty places where no block is.
        for (const LandscapeBlock* block : tour.Scene().Landscape().Window())
            objects += block ? block->ObjectCount() : 0;
        const Vector at = tour.Seen(place);
        // The counts run on from the start, so the difference to the last line is printed: 25
        // loaded then and 30 now make 5.
        std::printf("%7.1f %7.1f %6.1f  %s %08X  blocks: %u loaded, %u found again, %u let go; %zu things, %u rooms\n",
                    at.x, at.y, at.z, isRoom ? "room" : "land", place.cellId, counts.loaded - before.loaded,
                    counts.reused - before.reused, counts.released - before.released, objects,
                    LoadedWorld::Get()->loadedCells.Count());
        // Kept only when a line was printed, so what changes on silent steps is part of the next
        // line.
        before = counts;
    }

    void Look(const Vector& from, const Vector& to) {
        const float feet = tour.Seen(tour.Person().GetPosition()).z;
        // With his feet at a height of 12, a point 1.6 high lies at 13.6.
        const auto seen = [&](const Vector& point) { return axes.LocalToGlobal(point) + Vector{0, 0, feet}; };
        const Position& place = tour.Person().GetPosition();
        // Leads from the land's coordinates to those of his cell, in which the ray is given: seen
        // at 500 and at 116 in his own frame, he gives -384.
        const Vector offset = place.frame.origin - tour.Seen(place);
        LOSParameters query;
        (void)query.weenieFilter.AddToFirst(tour.Person().GetID());
        query.SetStartRay(Ray::Between(seen(from) + offset, seen(to) + offset), place.cellId);
        // In the order of the query's result, which is the index.
        static constexpr const char* Results[] = {"clear", "blocked", "not loaded"};
        // A look that cannot be traced is neither printed nor counted, and does not end the route.
        if (!TraceLineOfSight(query)) return;
        std::printf("looks from %08X to %08X: %s after %.2f of %.2f m\n", place.cellId, query.endCell,
                    Results[static_cast<uint32_t>(query.result)], query.resultRay.length, query.startRay.length);
        looks++;
        // Counts when one end is outdoors and the other in a room; from room to room does not
        // count.
        looksThrough += LandDefs::IsOutdoor(place.cellId) != LandDefs::IsOutdoor(query.endCell);
    }

    Tour tour;
    Frame axes;
    uint32_t told = 0;
    LandscapeGrid::Counts before;
    uint32_t looks = 0, looksThrough = 0;
};

int Walk(Verb::Arguments arguments) {
    if (arguments.size() != 2) return Verb::Misused;
    Journey journey;
    if (!journey.Open(arguments[0])) return 1;
    PFileNode route;
    // The route is walked only if the whole file could be parsed. Messages and the end are told in
    // either case, so a journey that broke off still shows its counts.
    const bool isGood = PFileParser().ParseFile(route, arguments[1]) && journey.Run(route);
    for (const PString& message : route.Diagnostics()->messages)
        std::fprintf(stderr, "%s\n", message.Text());
    journey.TellEnd();
    return isGood ? 0 : 1;
}

const Verb journey("journey", "DATA ROUTE: walks through the made world, and tells what is loaded and seen", Walk);

}  // namespace
