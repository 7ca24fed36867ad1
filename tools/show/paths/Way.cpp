// A way through the land, from one place to another, as the client finds it; a map of it; and somebody who walks it.
//
//     show way DATA green inn,-5,2 way.png
//
// A place is a thing of the land (`show where`), and how far from it one stands: to its right, ahead of it, and up from
// its ground. Without a name, metres are counted from the corner of the land that one can enter. Ways that are too long
// for an ordinary search are found when the last argument tells a greater length.

#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "client/data/FetchData.h"
#include "client/physics/paths/PathCache.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/Verb.h"
#include "tools/show/land/Canvas.h"
#include "tools/show/world/Tour.h"

namespace {

// Turns "name,right,ahead,up" into metres from the corner. "inn,-5,2" takes the axes of the inn
// and the offset -5, 2, which is five metres to its left and two ahead; ",100,50" has an empty
// name and keeps the plain axes.
bool ReadPlace(std::string_view text, Vector& out) {
    const size_t comma = text.find(',');
    // Without a comma the position is npos, and substr then takes the whole text as the name.
    const std::string name(text.substr(0, comma));
    Frame axes;
    if (!name.empty()) {
        const Frame* const thing = FindPlace(name);
        if (!thing) return std::fprintf(stderr, "nothing in the land is called \"%s\"\n", name.c_str()), false;
        axes = *thing;
    }
    Vector offset;
    // Each pass cuts the text behind its next comma and reads one number, which ends at the
    // following comma by itself. Fewer than three numbers leave the later axes as they were, and a
    // fourth is not read.
    for (int axis = 0; axis < 3 && text.find(',') != text.npos; axis++) {
        text.remove_prefix(text.find(',') + 1);
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), offset[axis]);
        // Printing with %s needs a text that ends like a C string, which holds for the arguments
        // passed here.
        if (error != std::errc()) return std::fprintf(stderr, "these are no metres: %s\n", text.data()), false;
    }
    out = axes.LocalToGlobal(offset);
    return true;
}

// A picture from above, with the greatest y at the top. DrawGround sets each pixel, so it has to
// come before the nodes, lines and dots, which paint over what is there.
class WayMap {
public:
    // Around places in metres from the corner.
    explicit WayMap(const std::vector<Vector>& places) {
        constexpr float Border = 12, MostPixels = 1500;
        for (const Vector& place : places)
            box.AddPoint(place);
        box.min -= Vector{Border, Border, 0};
        box.max += Vector{Border, Border, 0};
        const Vector size = box.max - box.min;
        // Pixels for a metre: the longer side gets at most 1500 pixels, but a metre no more than
        // 40. Two places 6 m apart along x make a box of 30 by 24 m with its border; 1500 / 30
        // would be 50, so 40 holds and the picture is 1200 by 960. The border also keeps the size
        // above zero for a single place.
        scale = std::min(MostPixels / std::max(size.x, size.y), 40.0f);
        canvas.emplace(static_cast<int32_t>(size.x * scale), static_cast<int32_t>(size.y * scale));
    }

    void DrawGround() {
        for (int32_t x = 0; x < canvas->Width(); x++) {
            for (int32_t y = 0; y < canvas->Height(); y++)
                canvas->At(x, y) = GroundAt(PlaceOf(x, y));
        }
    }
    void DrawLine(const Vector& from, const Vector& to, const RGBAColor& color, int32_t width) {
        const Vector way = (to - from).Horizontal();
        // Two steps for each pixel of the way leave no gaps, and the one added keeps the division
        // below valid for a line without length: 10 pixels take 21 steps.
        const auto steps = static_cast<int>(way.Length() * scale * 2) + 1;
        for (int i = 0; i <= steps; i++)
            Dot(from + way * (static_cast<float>(i) / static_cast<float>(steps)), color, width);
    }
    void Dot(const Vector& place, const RGBAColor& color, int32_t width) {
        // The dot is centred on the place, and y is turned around because rows count downwards. A
        // dot that would reach over the edge is left out whole.
        const auto left = static_cast<int32_t>((place.x - box.min.x) * scale) - width / 2;
        const auto top = static_cast<int32_t>((box.max.y - place.y) * scale) - width / 2;
        if (left < 0 || top < 0 || left + width > canvas->Width() || top + width > canvas->Height()) return;
        canvas->Fill(left, top, width, width, color);
    }
    // Of all blocks in the picture; those of a floor alone, when the places lie on one.
    void DrawNodes() {
        const float length = LandDefs::BlockLength();
        // Goes back to the border of the block that the edge of the picture cuts, so that partly
        // visible blocks are drawn too.
        for (float x = std::floor(box.min.x / length) * length; x < box.max.x; x += length) {
            for (float y = std::floor(box.min.y / length) * length; y < box.max.y; y += length) {
                Position corner(land_places::Corner, Frame({x, y, 0}, {}));
                // AdjustToOutside has to run before the cell id is read, since it moves the
                // position into the block where it lies. Outside the land it fails, and the empty
                // handle is skipped.
                const auto map = corner.AdjustToOutside() ? FetchData<PathMap>(PathMap::IdForCell(corner.cellId))
                                                          : RefHandle<PathMap>();
                if (map) DrawNodesOf(*map);
            }
        }
    }
    int Save(const char* path) { return canvas->Save(path); }

private:
    // The inverse of the reckoning in Dot, for a pixel's corner; the height is left at zero for
    // GroundAt to find.
    Vector PlaceOf(int32_t x, int32_t y) const {
        return {box.min.x + static_cast<float>(x) / scale, box.max.y - static_cast<float>(y) / scale, 0};
    }
    RGBAColor GroundAt(const Vector& place) {
        Position at(land_places::Corner, Frame(place, {}));
        if (!at.AdjustToOutside()) return {};
        const DataID id = at.cellId | LandDefs::LandBlockIndex;
        // Neighbouring pixels mostly share a block, so the last one is kept and another is fetched
        // only when the id changes.
        if (!land || land->GetID() != id) land = FetchData<LandBlock>(id);
        Plane ground;
        if (!land || !land->FindGround(at.frame.origin, ground)) return {0.15f, 0.13f, 0.12f, 1};
        land->PrepareSurfaces();
        // Puts the height of the ground into the origin, which the comparison with the water level
        // below depends on.
        ground.SolveZ(at.frame.origin);
        // Light falls from the upper left of the picture. Slopes turned away from it keep 0.3, and
        // flat ground gets about 0.3 + 0.6 * 0.70 = 0.72.
        const float light = 0.3f + 0.6f * std::max(ground.normal.Dot(Vector{-0.5f, 0.5f, 0.7f}.Normalized()), 0.0f);
        // Water is asked before the road, so a road below the water level is drawn as water.
        if (land->hasWater && at.frame.origin.z < land->WaterLevel()) return {0.25f, 0.4f, 0.5f, 1};
        if (land->IsOnRoad(at.frame.origin)) return {light, light * 0.85f, light * 0.6f, 1};
        return {light * 0.75f, light * 0.85f, light * 0.5f, 1};
    }
    void DrawNodesOf(const PathMap& map) {
        const uint32_t block = map.GetID() & LandDefs::BlockMask;
        // Corners of the grounds count from their own block; this brings them into metres from the
        // land's corner.
        const Vector offset = LandDefs::BlockOffset(land_places::Corner, block);
        for (uint32_t cell = 0; cell <= LandDefs::LastIndoorCell; cell++) {
            const PathGrounds* const grounds = map.GroundsOfCell(block | cell);
            // A cell without grounds gives a null pointer, for which an empty list stands in.
            for (const PathGround& ground : grounds ? grounds->grounds : std::vector<PathGround>()) {
                const bool isRoom = !LandDefs::IsOutdoor(cell);
                const RGBAColor color = isRoom ? RGBAColor{0.5f, 0.3f, 0.55f, 1} : RGBAColor{0.2f, 0.25f, 0.15f, 1};
                // The remainder closes the outline: with four corners, the last line runs from
                // corner 3 back to corner 0.
                for (size_t i = 0; i < ground.corners.size(); i++)
                    DrawLine(ground.corners[i] + offset, ground.corners[(i + 1) % ground.corners.size()] + offset,
                             color, 1);
            }
        }
    }

    BBox box;
    float scale = 1;
    std::optional<Canvas> canvas;
    RefHandle<LandBlock> land;
};

// In metres from the corner; it begins where the tour's person stands.
bool FindWay(const Tour& tour, PathFinder_Normal& finder, PathCache& cache, std::vector<Vector>& places) {
    // The start is put in before the search, so the list has a first place even when no way is
    // found.
    places = {tour.Seen(tour.Person().GetPosition())};
    // Only the start is set here. The caller must have given the finder its goal and asked for
    // path_kind::ToGoal, whose result is read below.
    if (!finder.SetStart(tour.Person().GetPosition()) || cache.FindPath(finder) != PathCode::Found) return false;
    std::vector<Position> way;
    finder.Results().Find(path_kind::ToGoal)->ToPositions(way);
    for (const Position& position : way)
        places.push_back(tour.Seen(position));
    return true;
}

// From place to place, with frames of that many seconds; false when he gets stuck, which is told.
bool Walk(Tour& tour, const std::vector<Vector>& places, double frame, std::vector<Vector>& walked) {
    constexpr float Near = 0.15f;
    // With frames of 1/60 s this makes 42 steps, or 126 frames: a little over two seconds.
    const auto MostPatience = static_cast<int>(0.7 / frame);  // steps of three frames that bring him no nearer
    for (const Vector& place : places) {
        // So great a distance makes him take at least one step for each place, so walked has a
        // last entry to compare and to report.
        float nearest = FLT_MAX;
        for (int patience = MostPatience; nearest > Near && patience > 0; patience--) {
            tour.WalkTowards(place, frame);
            walked.push_back(tour.Seen(tour.Person().GetPosition()));
            const float away = (place - walked.back()).HorizontalLength();
            // Patience is renewed only by a gain of more than a centimetre over the nearest so
            // far. The nearest follows smaller gains as well, so somebody who creeps along by
            // millimetres still runs out of patience. Heights do not count.
            if (away < nearest - 0.01f) patience = MostPatience;
            nearest = std::min(nearest, away);
        }
        if (nearest <= Near) continue;
        const Vector& at = walked.back();
        std::printf("stuck at %.1f %.1f %.1f on the way to %.1f %.1f %.1f, in frames of %.0f ms\n", at.x, at.y, at.z,
                    place.x, place.y, place.z, frame * 1000);
        return false;
    }
    return true;
}

int ShowWay(Verb::Arguments arguments) {
    Tour tour;
    Vector from, to;
    if (arguments.size() < 3 || arguments.size() > 5) return Verb::Misused;
    if (!tour.Open(arguments[0], 1) || !ReadPlace(arguments[1], from) || !ReadPlace(arguments[2], to)) return 1;
    PathFinder_Normal finder;
    finder.resultKinds = path_kind::ToGoal;
    // A greater length needs more room to search, so the number of iterations is raised with it;
    // otherwise the finder keeps its own limits.
    if (arguments.size() > 4) {
        finder.costLimit = std::strtof(arguments[4], nullptr);
        finder.maxIterations = 100000;
    }
    // The person is put at the goal first, because the finder wants a position where he can really
    // stand. The start must come second: FindWay and Walk both begin from where he is then.
    if (!tour.ArriveAt(to) || !finder.SetGoal(tour.Person().GetPosition()))
        return std::fprintf(stderr, "nobody can walk at %s\n", arguments[2]), 1;
    if (!tour.ArriveAt(from)) return std::fprintf(stderr, "nobody can walk at %s\n", arguments[1]), 1;
    PathCache cache;
    std::vector<Vector> way;
    const bool isFound = FindWay(tour, finder, cache, way);
    const PathSearch::Statistics& search = cache.LastSearch();
    std::printf("%s: %u nodes, %u links, %u of them refused\n", isFound ? "found" : "no way", search.visited,
                search.examined, search.rejected);
    if (!isFound) return 1;
    float length = 0;
    for (size_t i = 1; i < way.size(); i++)
        length += (way[i] - way[i - 1]).Length();
    // The first entry is the start itself and is not counted.
    std::printf("%zu places, %.0f m\n", way.size() - 1, length);
    std::vector<Vector> walked = {way.front()};
    const bool hasArrived = Walk(tour, way, Tour::Frame60, walked);
    if (hasArrived) std::printf("walked it\n");
    // Without a picture, the exit code alone tells whether he arrived.
    if (arguments.size() < 4) return hasArrived ? 0 : 1;

    WayMap map(way);
    map.DrawGround();
    map.DrawNodes();
    for (size_t i = 1; i < way.size(); i++)
        map.DrawLine(way[i - 1], way[i], {0.85f, 0.2f, 0.1f, 1}, 3);
    for (const Vector& place : walked)
        map.Dot(place, {1, 0.9f, 0.5f, 1}, 2);
    // The picture is saved before the arrival is looked at, so a walk that got stuck leaves its
    // picture as well. Either failure makes the exit code 1.
    return map.Save(arguments[3]) || !hasArrived;
}

const Verb way("way", "DATA FROM TO [PICTURE [LENGTH]]: finds a way between places of the land, and walks it", ShowWay);

// From one node of the block to the next, as chance has it: into houses and out, upstairs and down.
int WalkAbout(Verb::Arguments arguments) {
    Tour tour;
    Vector place;
    if (arguments.size() != 3) return Verb::Misused;
    if (!tour.Open(arguments[0], 1) || !ReadPlace(arguments[1], place) || !tour.ArriveAt(place)) return 1;
    const auto map = FetchData<PathMap>(PathMap::IdForCell(tour.Person().GetPosition().cellId));
    std::vector<Vector> goals;
    // Nodes are numbered from 1, and the first number without a node ends the search. Without a
    // map the goals stay empty, and the walks below do not begin.
    for (uint32_t number = 1; map; number++) {
        const PathMapNode* const node = map->FindNode((map->GetID() & LandDefs::BlockMask) | number);
        if (!node) break;
        if (!node->data.isGuarded) goals.push_back(tour.Seen(node->location.ToPosition()) + Vector{0, 0, 0.1f});
    }
    // The fixed seed gives the same choices at every run, so a place where somebody got stuck can
    // be visited again.
    std::mt19937 random(1);
    PathFinder_Normal finder;
    finder.resultKinds = path_kind::ToGoal;
    PathCache cache;
    int found = 0, stuck = 0;
    const int count = std::atoi(arguments[2]);
    for (int i = 0; i < count && !goals.empty(); i++) {
        // Taken in turn, so that walks are tried with ordinary, long and short frames.
        constexpr double Frames[] = {1.0 / 60, 1.0 / 20, 1.0 / 144};
        std::vector<Vector> way;
        std::vector<Vector> walked;
        // The first node drawn is the goal and the second the start, where he must stand last. A
        // try that fails at any of these steps still uses up one of the count.
        if (!tour.ArriveAt(goals[random() % goals.size()]) || !finder.SetGoal(tour.Person().GetPosition()) ||
            !tour.ArriveAt(goals[random() % goals.size()]) || !FindWay(tour, finder, cache, way))
            continue;
        found++;
        stuck += !Walk(tour, way, Frames[i % 3], walked);
    }
    std::printf("%d of %d ways found, %d of them stuck\n", found, count, stuck);
    // Only getting stuck counts as a failure; ways that were not found are merely told.
    return stuck > 0;
}

const Verb ways("ways",
                "DATA PLACE COUNT: walks so many ways within the place's land block, and tells where one gets stuck",
                WalkAbout);

}  // namespace
