/*
 * Builds a net of spots one can stand on, one spacing apart, and covers it with convex areas.
 * Spots come from open ground, which is taken as given, or from Begin and Explore, which try the
 * way with the Feeler; each is linked to its neighbours on four sides. FindAreas then lays
 * rectangles and lines over the links, MergeAreas joins neighbours into larger hulls, and Prune
 * drops small ones that others go around. Areas hold indices into the spots, so the spots must be
 * complete before FindAreas, and the two later steps work on what it leaves. Places of spots are
 * kept in the coordinates of the net's own block.
 */
#include "tools/datamaker/kinds/paths/WalkNet.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "client/scene/world/LandCell.h"
#include "client/scene/world/LoadedWorld.h"

namespace {

// Sides count counter-clockwise from the east: 0 east, 1 north, 2 west, 3 south. The side across
// is therefore two further on, as 3 gives 5 % 4 = 1, which is south and north.
constexpr int StepX[] = {1, 0, -1, 0}, StepY[] = {0, 1, 0, -1};
constexpr int Opposite(int side) {
    return (side + 2) % 4;
}
}  // namespace

// --- spots ----------------------------------------------------------------------------------------------------------

WalkNet::WalkNet(Feeler& walker, uint32_t blockId, const Frame& netAxes, float netSpacing, const Range& netRange)
    : feeler(walker),
      block(blockId),
      axes(netAxes),
      spacing(netSpacing),
      range(netRange),
      columns(static_cast<size_t>(range.east - range.west + 1) * static_cast<size_t>(range.north - range.south + 1),
              None) {}

// One floor lies higher above another than people are high.
int32_t WalkNet::FindSpot(int32_t x, int32_t y, float height) {
    // Spots of one column that differ by no more than this count as the same spot, so that walking
    // there from several sides does not pile up copies.
    constexpr float SameFloor = 0.6f;
    int32_t spot = ColumnAt(x, y);
    while (spot != None && std::fabs(At(spot).place.z - height) > SameFloor)
        spot = At(spot).above;
    return spot;
}

// Rounds to the closest column and takes the spot there whose height differs least, however much
// that is. None comes back only if the column lies out of range or is empty; neighbouring columns
// are not tried. With a spacing of 0.5, a place 1.3 to the east is 2.6 steps and so goes to column
// 3.
int32_t WalkNet::FindNearest(const Vector& place) {
    const Vector inNet = axes.GlobalToLocal(place) / spacing;
    const auto x = static_cast<int32_t>(std::round(inNet.x)), y = static_cast<int32_t>(std::round(inNet.y));
    int32_t nearest = range.Contains(x, y) ? ColumnAt(x, y) : None;
    const auto distance = [&](int32_t spot) { return std::fabs(At(spot).place.z - place.z); };
    for (int32_t spot = nearest; spot != None; spot = At(spot).above) {
        if (distance(spot) < distance(nearest)) nearest = spot;
    }
    return nearest;
}

// The new spot becomes the head of its column, and its link leads to the one added before it,
// which may as well lie lower: a column is in order of adding, not of height. The spots may move
// in memory here, so hold indices or copies across a call, not references.
int32_t WalkNet::AddSpot(int32_t x, int32_t y, const Vector& place, uint32_t cellId) {
    const auto index = static_cast<int32_t>(spots.size());
    spots.push_back({.x = x, .y = y, .place = place, .cellId = cellId, .above = ColumnAt(x, y)});
    return ColumnAt(x, y) = index;
}

// Both directions are set at once, and whatever was linked on these two sides before is replaced.
void WalkNet::Join(int32_t spot, int side, int32_t other) {
    spots[static_cast<size_t>(spot)].beside[side] = other;
    spots[static_cast<size_t>(other)].beside[Opposite(side)] = spot;
}

// Links to the newest spot of each neighbouring column without a walk and without a look at
// heights. The caller must know that the ground between them is open.
void WalkNet::AddOpenSpot(int32_t x, int32_t y, const Vector& place, uint32_t cellId) {
    const int32_t spot = AddSpot(x, y, place, cellId);
    for (int side = 0; side < 4; side++) {
        if (!range.Contains(x + StepX[side], y + StepY[side])) continue;
        const int32_t other = ColumnAt(x + StepX[side], y + StepY[side]);
        if (other != None) Join(spot, side, other);
    }
}

// The stand is kept beside the spot because a walk needs its exact cell and footing to start
// again. Its place is relative to the block of its own cell, which may be a neighbour, hence the
// offset into the net's block.
int32_t WalkNet::AddStand(int32_t x, int32_t y, const Stand& stand) {
    const Vector place = stand.place.frame.origin + LandDefs::BlockOffset(block, stand.place.cellId);
    const int32_t spot = AddSpot(x, y, place, stand.place.cellId);
    spots.back().stand = static_cast<int32_t>(stands.size());
    stands.push_back(stand);
    return spot;
}

// Open spots have no stand stored, so one is made up from the landscape: the cell is found from
// the place, the footing from the triangle beneath. The cell may be null, which callers must check
// before they walk.
Stand WalkNet::StandOn(const Spot& spot) const {
    if (spot.stand != None) return stands[static_cast<size_t>(spot.stand)];
    Position place(block | LandDefs::FirstOutdoorCell, Frame(spot.place, {}));
    (void)place.AdjustToOutside();
    LandCell* const cell = GetOutdoorCell(place.cellId);
    const Polygon* const ground = cell ? cell->FindTriangleAt(place.frame.origin) : nullptr;
    return {place, cell, {ground != nullptr, ground ? ground->plane : Plane(), place.cellId, {}}};
}

// Gives the net a first spot for Explore to start from, on the grid point closest to the place.
// True also means that a spot was there already, in which case nothing is added.
bool WalkNet::Begin(const Position& place) {
    const Vector inBlock = place.frame.origin + LandDefs::BlockOffset(block, place.cellId);
    const Vector inNet = axes.GlobalToLocal(inBlock) / spacing;
    const auto x = static_cast<int32_t>(std::round(inNet.x)), y = static_cast<int32_t>(std::round(inNet.y));
    if (!range.Contains(x, y)) return false;
    Position at = place;
    const Vector moved = PlaceOf(x, y) - inBlock;
    // Only the horizontal part is moved, so the height of the given place stays and PutDown looks
    // for footing from there.
    at.frame.origin += moved.Horizontal();
    if (LandDefs::IsOutdoor(at.cellId) && !at.AdjustToOutside()) return false;
    CollisionCell* const cell = GetCell(at.cellId);
    Stand stand;
    if (!cell || !feeler.PutDown(at, *cell, stand)) return false;
    if (FindSpot(x, y, (stand.place.frame.origin + LandDefs::BlockOffset(block, stand.place.cellId)).z) == None)
        AddStand(x, y, stand);
    return true;
}

// The list of spots is also the queue: those found on the way are appended and have their turn
// later, until no new ones turn up. A way is walked only if one of its ends may be blocked;
// between two open spots the links of AddOpenSpot have to do.
void WalkNet::Explore(const std::function<bool(int32_t x, int32_t y)>& mayBeBlocked,
                      const std::function<bool(const Stand&)>& isWanted) {
    for (size_t next = 0; next < spots.size(); next++) {
        // A copy, since AddStand below may move the spots.
        const Spot from = spots[next];
        const bool isBlocked = mayBeBlocked(from.x, from.y);
        for (int side = 0; side < 4; side++) {
            const int32_t x = from.x + StepX[side], y = from.y + StepY[side];
            if (spots[next].beside[side] != None || !range.Contains(x, y) || !(isBlocked || mayBeBlocked(x, y)))
                continue;
            const Stand start = StandOn(from);
            Stand end;
            if (!start.cell) break;
            // The Feeler reckons in the block of the cell it starts from, so the aim is carried
            // over from the net's block.
            const Vector aim = PlaceOf(x, y) + LandDefs::BlockOffset(start.place.cellId, block);
            if (!feeler.Walk(start, aim, end) || !isWanted(end)) continue;
            // From inside, some walls let him out.
            const Vector home = start.place.frame.origin + LandDefs::BlockOffset(end.place.cellId, start.place.cellId);
            Stand back;
            if (!feeler.Walk(end, home, back)) continue;
            // The walk may have ended on a floor that is known, perhaps reached from another side.
            // Then the two are only linked, which is how loops in the net close.
            int32_t spot = FindSpot(x, y, end.place.frame.origin.z);
            if (spot == None) spot = AddStand(x, y, end);
            Join(static_cast<int32_t>(next), side, spot);
        }
    }
}

// --- areas ----------------------------------------------------------------------------------------------------------

// Those that are free, by the spot at their south-west corner.
struct WalkNet::Squares {
    // Fields are tiles of fieldSize steps, counted from the south-west corner of the range. No
    // square grows past its field, so sizes end at fieldSize. With 4, the spot at the field's
    // western edge can have size 4 and its square then reaches spots 0 to 4, the last being the
    // first of the next field. Areas on both sides of a field's border thus share spots there.
    explicit Squares(const WalkNet& walkNet, int32_t size)
        : net(walkNet), fieldSize(size), sizes(net.spots.size()), fields(net.spots.size()) {
        const auto fieldOf = [&](int32_t place, int32_t first) {
            return static_cast<uint32_t>((place - first) / fieldSize);
        };
        std::ranges::transform(net.spots, fields.begin(), [&](const Spot& spot) {
            return fieldOf(spot.x, net.range.west) << 16 | fieldOf(spot.y, net.range.south);
        });
        // The largest square of squares that begins at each, by those to its north and east.
        std::vector<uint32_t> order(net.spots.size());
        std::iota(order.begin(), order.end(), 0u);
        // From the north-east backwards, as each size is reckoned from those to the east, north
        // and north-east, which must be done by then.
        std::ranges::sort(order, std::greater<>(),
                          [this](uint32_t spot) { return std::pair(net.spots[spot].x, net.spots[spot].y); });
        for (const uint32_t spot : order) {
            const auto index = static_cast<int32_t>(spot);
            if (!IsFree(index)) continue;
            const int32_t east = net.Beside(index, East), north = net.Beside(index, North);
            const auto from = [&](int32_t other) { return IsSameField(index, other) ? SizeAt(other) : 0; };
            // A square of size n needs squares of size n - 1 at these three. If they have 2, 3 and
            // 2, this one has 3; if one is not free or lies in another field, it has 1.
            sizes[spot] = 1 + std::min({from(east), from(north), from(net.Beside(east, North))});
        }
    }

    bool IsFree(int32_t spot) const {
        const int32_t east = net.Beside(spot, East), north = net.Beside(spot, North);
        // East then north must lead to the same spot as north then east. Around a winding stair or
        // at the edge of a gallery the two may end on different floors, and then there is no
        // square.
        const int32_t corner = net.Beside(east, North);
        return corner != None && corner == net.Beside(north, East);
    }
    int32_t SizeAt(int32_t spot) const { return spot == None ? 0 : sizes[static_cast<size_t>(spot)]; }
    bool IsSameField(int32_t spot, int32_t other) const {
        return spot != None && other != None && fields[static_cast<size_t>(spot)] == fields[static_cast<size_t>(other)];
    }
    int32_t Go(int32_t spot, int side, int32_t steps) const {
        for (; steps > 0; steps--)
            spot = net.Beside(spot, side);
        return spot;
    }
    // All of a row of them, and none is taken.
    bool IsRowLeft(int32_t spot, int side, int32_t count, int32_t field) const {
        for (; count > 0; count--, spot = net.Beside(spot, side)) {
            if (SizeAt(spot) == 0 || !IsSameField(spot, field)) return false;
        }
        return true;
    }
    // Needed because Take clears only the squares it covers. Sizes of those to the south and west
    // still count ground that has been taken since.
    bool IsLeft(int32_t spot, int32_t wide, int32_t high) const {
        for (int32_t row = 0; row < high; row++) {
            if (!IsRowLeft(Go(spot, North, row), East, wide, spot)) return false;
        }
        return true;
    }
    // A square becomes a rectangle, as long as there is room, to the sides where there is more.
    void GrowFurther(int32_t& spot, int32_t size, int32_t& wide, int32_t& high) const {
        // Each side is tried with rows as long as the square, so the corners between two
        // directions were never looked at. Growth is therefore kept either in east-west or in
        // north-south direction. A square of 2 with one free row to the east and one to the west
        // has wide 3 and west 1, and becomes 4 wide and 2 high, starting one further west.
        int32_t west = 0, south = 0;
        while (IsRowLeft(Go(spot, East, wide), North, size, spot))
            wide++;
        while (IsRowLeft(Go(spot, West, west + 1), North, size, spot))
            west++;
        while (IsRowLeft(Go(spot, North, high), East, size, spot))
            high++;
        while (IsRowLeft(Go(spot, South, south + 1), East, size, spot))
            south++;
        const bool isWide = wide + west > high + south;
        spot = isWide ? Go(spot, West, west) : Go(spot, South, south);
        wide = isWide ? wide + west : size;
        high = isWide ? size : high + south;
    }
    // Marks squares, not spots: the spots along the eastern and northern edge can still begin
    // other squares.
    void Take(int32_t spot, int32_t wide, int32_t high) {
        for (; high > 0; high--, spot = net.Beside(spot, North)) {
            int32_t each = spot;
            for (int32_t i = 0; i < wide; i++, each = net.Beside(each, East))
                sizes[static_cast<size_t>(each)] = 0;
        }
    }

    const WalkNet& net;
    const int32_t fieldSize;
    std::vector<int32_t> sizes;  // 0: taken, or not free
    std::vector<uint32_t> fields;
};

// Goes around the edge counter-clockwise and ends where it began. Only spots on the edge are
// listed, which is enough to find neighbours: 3 by 2 squares give 10 spots and 4 corners. They are
// sorted because TryMerge unites and searches them as sorted ranges.
WalkArea WalkNet::Rectangle(int32_t southWest, int32_t wide, int32_t high) const {
    WalkArea area;
    const int32_t steps[] = {wide, high, wide, high};
    int32_t spot = southWest;
    for (int side = 0; side < 4; side++) {
        area.corners.push_back(static_cast<uint32_t>(spot));
        for (int32_t i = 0; i < steps[side]; i++, spot = Beside(spot, side))
            area.spots.push_back(static_cast<uint32_t>(spot));
    }
    std::ranges::sort(area.spots);
    area.size = static_cast<float>(wide * high) * spacing * spacing;
    return area;
}

// The largest first.
void WalkNet::FindAreas(int32_t fieldSize) {
    Squares squares(*this, fieldSize);
    std::vector<std::vector<int32_t>> bySize(static_cast<size_t>(fieldSize) + 1);
    for (size_t spot = 0; spot < spots.size(); spot++) {
        if (const int32_t size = squares.sizes[spot])
            bySize[static_cast<size_t>(size)].push_back(static_cast<int32_t>(spot));
    }
    for (int32_t size = fieldSize; size > 0; size--) {
        for (size_t i = 0; i < bySize[static_cast<size_t>(size)].size(); i++) {
            int32_t spot = bySize[static_cast<size_t>(size)][i], wide = size, high = size;
            if (squares.SizeAt(spot) == 0) continue;
            // What is left here may still hold a smaller square, so the spot is put off to the
            // next size down, whose list is not being read yet. At size 1 the check of SizeAt
            // above has already settled it, so nothing lands in the list for 0.
            if (!squares.IsLeft(spot, size, size)) {
                bySize[static_cast<size_t>(size) - 1].push_back(spot);
                continue;
            }
            squares.GrowFurther(spot, size, wide, high);
            areas.push_back(Rectangle(spot, wide, high));
            squares.Take(spot, wide, high);
        }
    }
    FindLines(squares);
}

// Covers the links that no square touches, such as narrow passages one spot wide, which would
// otherwise belong to no area.
void WalkNet::FindLines(const Squares& squares) {
    for (const int side : {East, North}) {
        const int before = side == East ? South : West;
        // A way that is no side of a free square.
        const auto isBare = [&](int32_t spot) {
            // A way east has one square to its north, which begins at the spot itself, and one to
            // its south, which begins a spot further south. For a way north these are the squares
            // to the east and west.
            return Beside(spot, side) != None && !squares.IsFree(spot) && !squares.IsFree(Beside(spot, before));
        };
        for (int32_t first = 0; first < static_cast<int32_t>(spots.size()); first++) {
            const int32_t previous = Beside(first, Opposite(side));
            // Starts only where a line begins: at a field's border, or where the way before is not
            // bare. With fields of 4 and bare ways from spot 0 to 6, the lines are 0 to 4 and 4 to
            // 6, and they meet in spot 4.
            if (!isBare(first) || (squares.IsSameField(previous, first) && isBare(previous))) continue;
            WalkArea line;
            int32_t last = first;
            line.spots.push_back(static_cast<uint32_t>(first));
            do {
                last = Beside(last, side);
                line.spots.push_back(static_cast<uint32_t>(last));
            } while (isBare(last) && squares.IsSameField(first, last));
            line.corners = {static_cast<uint32_t>(first), static_cast<uint32_t>(last)};
            std::ranges::sort(line.spots);
            areas.push_back(std::move(line));
        }
    }
}

// By area, those that have a spot in common with it.
std::vector<std::vector<uint32_t>> WalkNet::FindNeighbours() const {
    // The relation holds both ways and names each neighbour once, which MergeAreas and Prune rely
    // on when they take an area out of the lists.
    std::vector<std::vector<uint32_t>> bySpot(spots.size()), neighbours(areas.size());
    for (uint32_t area = 0; area < areas.size(); area++) {
        for (const uint32_t spot : areas[area].spots)
            bySpot[spot].push_back(area);
    }
    for (const std::vector<uint32_t>& sharing : bySpot) {
        for (const uint32_t a : sharing) {
            for (const uint32_t b : sharing) {
                if (a != b && std::ranges::find(neighbours[a], b) == neighbours[a].end()) neighbours[a].push_back(b);
            }
        }
    }
    return neighbours;
}

// --- fewer areas ----------------------------------------------------------------------------------------------------

bool WalkNet::TryMerge(const WalkArea& a, const WalkArea& b, float largest, WalkArea& out) {
    constexpr size_t MostCorners = 6;
    constexpr float MostAdded = 0.3f, SameFloor = 0.3f;
    std::vector<uint32_t> corners = a.corners;
    corners.insert(corners.end(), b.corners.begin(), b.corners.end());
    std::ranges::sort(corners, {}, [this](uint32_t spot) { return std::tuple(spots[spot].x, spots[spot].y, spot); });
    corners.erase(std::ranges::unique(corners).begin(), corners.end());
    // The hull, from the west and back.
    const auto turn = [this](uint32_t p, uint32_t q, uint32_t r) {
        const Spot &s = spots[p], &t = spots[q], &u = spots[r];
        // Twice the area of the triangle, positive for a turn to the left. Grid steps keep it
        // exact, so corners in a straight line give just 0 and are dropped.
        return int64_t{t.x - s.x} * (u.y - s.y) - int64_t{t.y - s.y} * (u.x - s.x);
    };
    std::vector<uint32_t>& hull = out.corners;
    hull.clear();
    for (int pass = 0; pass < 2; pass++) {
        const size_t base = hull.size();
        for (const uint32_t corner : corners) {
            // The first pass makes the southern half from west to east, the second the northern
            // half back. The base keeps the second from eating into the first, and each half gives
            // up its last corner, as the other begins with it.
            while (hull.size() >= base + 2 && turn(hull[hull.size() - 2], hull.back(), corner) <= 0)
                hull.pop_back();
            hull.push_back(corner);
        }
        hull.pop_back();
        std::ranges::reverse(corners);
    }
    if (hull.size() < 2 || hull.size() > MostCorners) return false;
    int64_t twice = 0;
    for (size_t i = 2; i < hull.size(); i++)
        twice += turn(hull[0], hull[i - 1], hull[i]);
    out.size = static_cast<float>(twice) / 2 * spacing * spacing;
    // Ground in the hull that neither area had. With a spacing of 1, a 4 by 2 rectangle with a 2
    // by 2 one on its western end gives a hull of 14, so 2 are added, and 0.3 * 14 + 1 = 5.2 would
    // be allowed. The extra square lets small areas merge at all.
    const float added = out.size - a.size - b.size;
    if (out.size > largest || added > MostAdded * out.size + spacing * spacing) return false;

    out.spots.clear();
    std::ranges::set_union(a.spots, b.spots, std::back_inserter(out.spots));
    if (!IsEven(out)) return false;

    const auto isIn = [](const WalkArea& area, uint32_t spot) { return std::ranges::binary_search(area.spots, spot); };
    for (size_t i = 0; i < hull.size(); i++) {
        for (size_t j = i + 1; j < hull.size(); j++) {
            // Between corners that one of the areas already had, nothing new is to be learnt. Only
            // the straight ways that the merger makes possible are walked.
            if ((isIn(a, hull[i]) && isIn(a, hull[j])) || (isIn(b, hull[i]) && isIn(b, hull[j]))) continue;
            const Stand start = StandOn(spots[hull[i]]);
            const Vector& aim = spots[hull[j]].place;
            Stand end;
            if (!start.cell || !feeler.Walk(start, aim + LandDefs::BlockOffset(start.place.cellId, block), end) ||
                std::fabs(end.place.frame.origin.z - aim.z) > SameFloor)
                return false;
        }
    }
    return true;
}

// Flat, or one slope. Stairs and the floor beside them are not: whoever misses the first step stands under the last.
bool WalkNet::IsEven(const WalkArea& area) const {
    constexpr float Step = 0.3f;
    const size_t count = area.corners.size();
    const Vector &a = spots[area.corners[0]].place, &b = spots[area.corners[(count + 1) / 3]].place,
                 &c = spots[area.corners[2 * count / 3]].place;
    Vector across = c - a;
    // A line has only two corners, so b and c are the same. A level direction across it takes the
    // place of the third, which gives a plane that rises along the line only.
    if (count == 2) across = (b - a).Cross({0, 0, 1});
    const Vector normal = (b - a).Cross(across).Normalized();
    return std::ranges::all_of(area.spots, [&](uint32_t spot) {
        // The distance along the normal is scaled by its upright part, so Step is a difference in
        // height on any slope. At 45 degrees 0.3 in height is about 0.21 along the normal.
        return std::fabs((spots[spot].place - a).Dot(normal)) < Step * std::fabs(normal.z);
    });
}

// In each round the areas, smallest first, go into the neighbour where the hull adds the least
// ground. Each merger leaves one area fewer, so the rounds come to an end. Merged areas are only
// emptied until then, because the neighbour lists and the order go by index.
void WalkNet::MergeAreas(float largest) {
    std::vector<std::vector<uint32_t>> neighbours = FindNeighbours();
    std::vector<uint32_t> order(areas.size());
    std::iota(order.begin(), order.end(), 0u);
    for (bool hasMerged = true; hasMerged;) {
        hasMerged = false;
        std::ranges::stable_sort(order, {}, [this](uint32_t area) { return areas[area].size; });
        for (const uint32_t area : order) {
            if (areas[area].spots.empty()) continue;
            WalkArea merged, best;
            uint32_t with = area;
            for (const uint32_t other : neighbours[area]) {
                if (!TryMerge(areas[area], areas[other], largest, merged)) continue;
                // The size of the area itself is part of each of these differences, so they
                // compare just the added ground. On a tie the earlier neighbour stays.
                if (with != area && merged.size - areas[other].size >= best.size - areas[with].size) continue;
                std::swap(best, merged);
                with = other;
            }
            if (with == area) continue;
            hasMerged = true;
            areas[with] = std::move(best);
            areas[area] = {};
            // The neighbours of the area that is gone now belong to the one that took it in,
            // without doubles and without making it its own neighbour.
            for (const uint32_t each : std::exchange(neighbours[area], {})) {
                std::erase(neighbours[each], area);
                if (each == with || std::ranges::find(neighbours[each], with) != neighbours[each].end()) continue;
                neighbours[each].push_back(with);
                neighbours[with].push_back(each);
            }
        }
        std::erase_if(order, [this](uint32_t area) { return areas[area].spots.empty(); });
    }
    std::erase_if(areas, [](const WalkArea& area) { return area.spots.empty(); });
}

// Leaves out areas no larger than small if their neighbours still reach each other without them in
// at most mostSteps steps. One with a single neighbour, or none, passes this test at once, so
// small dead ends go unless isNeeded holds them.
void WalkNet::Prune(float small, int mostSteps, const std::function<bool(const WalkArea&)>& isNeeded) {
    std::vector<std::vector<uint32_t>> neighbours = FindNeighbours();
    std::vector<uint32_t> reached;
    const auto hasReached = [&reached](uint32_t area) { return std::ranges::find(reached, area) != reached.end(); };
    // Whether one comes from each of those around an area to all others without it.
    const auto isPassedBy = [&](uint32_t area) {
        return std::ranges::all_of(neighbours[area], [&](uint32_t from) {
            reached = {from};
            size_t next = 0;
            for (int step = 0; step < mostSteps; step++) {
                // One step is one ring: the end is fixed before new ones are added. If A and C are
                // linked through B as well as through the area, a search from A has B after one
                // step and C after two.
                for (const size_t end = reached.size(); next < end; next++) {
                    for (const uint32_t each : neighbours[reached[next]]) {
                        if (each != area && !hasReached(each)) reached.push_back(each);
                    }
                }
            }
            return std::ranges::all_of(neighbours[area], hasReached);
        });
    };
    // Whoever stands where one was left out belongs to those beside it, so they stay.
    std::vector<uint8_t> isLeanedOn(areas.size());
    for (bool hasPruned = true; hasPruned;) {
        hasPruned = false;
        for (auto area = static_cast<uint32_t>(areas.size()); area-- > 0;) {  // the smallest first
            if (areas[area].spots.empty() || areas[area].size > small || isLeanedOn[area] || isNeeded(areas[area]) ||
                !isPassedBy(area))
                continue;
            for (const uint32_t each : std::exchange(neighbours[area], {})) {
                std::erase(neighbours[each], area);
                isLeanedOn[each] = 1;
            }
            areas[area] = {};
            hasPruned = true;
        }
    }
    std::erase_if(areas, [](const WalkArea& area) { return area.spots.empty(); });
}
