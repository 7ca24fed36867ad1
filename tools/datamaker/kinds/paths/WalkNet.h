#pragma once

// Where one can walk, as convex areas that touch each other.
//
// Spots lie in a net of squares, one above the other where there are several floors, and know those beside them that
// one comes to straight. So a square with four such sides is free, and so is a rectangle of such squares. What is too
// narrow for a square is a line of spots. Areas that touch have spots in common, and whoever stands on one of these is
// in both.

#include <functional>
#include <vector>

#include "tools/datamaker/kinds/paths/Feeler.h"

// One walks straight from any place in it to any other.
struct WalkArea {
    std::vector<uint32_t> corners;  // spots, against the clock as seen from above; of a line two
    std::vector<uint32_t> spots;    // at its edges, in the order of their numbers
    float size = 0;                 // square metres
};

class WalkNet {
public:
    static constexpr int32_t None = -1;
    enum Side { East, North, West, South };
    struct Spot {
        int32_t x, y;  // in the net
        Vector place;  // in the block
        uint32_t cellId;
        int32_t beside[4] = {None, None, None, None};
        int32_t above = None;  // another one in the same place of the net
        int32_t stand = None;  // of who felt his way there
    };
    // The net's first and last columns and rows.
    struct Range {
        int32_t west, south, east, north;

        bool Contains(int32_t x, int32_t y) const { return west <= x && x <= east && south <= y && y <= north; }
    };

    // `axes` lie in the block: where the net's spot 0 0 is, and its way north.
    WalkNet(Feeler& feeler, uint32_t block, const Frame& axes, float spacing, const Range& range);

    const std::vector<Spot>& Spots() const { return spots; }
    std::vector<WalkArea>& Areas() { return areas; }
    Vector PlaceOf(int32_t x, int32_t y) const {
        return axes.LocalToGlobal({static_cast<float>(x) * spacing, static_cast<float>(y) * spacing, 0});
    }

    // None where nobody stands in that place of the net.
    int32_t FindNearest(const Vector& place);

    // On ground where nothing is in the way, nobody needs to feel it. Such spots join those beside them.
    void AddOpenSpot(int32_t x, int32_t y, const Vector& place, uint32_t cellId);
    // A place from which to explore; the nearest spot of the net counts. False when nobody can stand there.
    bool Begin(const Position& place);
    // Feels the way from all spots to those beside them where something may be in the way, and from those on.
    // `isWanted` says whether he shall go there.
    void Explore(const std::function<bool(int32_t x, int32_t y)>& mayBeBlocked,
                 const std::function<bool(const Stand&)>& isWanted);

    // Each lies within one field of so many squares each way.
    void FindAreas(int32_t fieldSize);
    // Joins small areas with others while what comes of it is convex, free and no larger.
    void MergeAreas(float largest);
    // Leaves out what is no larger than that and leads nowhere that one does not come to without it, over so many
    // others.
    void Prune(float small, int mostSteps, const std::function<bool(const WalkArea&)>& isNeeded);

private:
    int32_t& ColumnAt(int32_t x, int32_t y) {
        return columns[static_cast<size_t>(x - range.west) * static_cast<size_t>(range.north - range.south + 1) +
                       static_cast<size_t>(y - range.south)];
    }
    int32_t FindSpot(int32_t x, int32_t y, float height);
    int32_t AddSpot(int32_t x, int32_t y, const Vector& place, uint32_t cellId);
    int32_t AddStand(int32_t x, int32_t y, const Stand& stand);
    Stand StandOn(const Spot& spot) const;
    int32_t Beside(int32_t spot, int side) const { return spot == None ? None : At(spot).beside[side]; }
    const Spot& At(int32_t spot) const { return spots[static_cast<size_t>(spot)]; }
    void Join(int32_t spot, int side, int32_t other);

    struct Squares;
    void FindLines(const Squares& squares);
    WalkArea Rectangle(int32_t southWest, int32_t wide, int32_t high) const;
    bool TryMerge(const WalkArea& a, const WalkArea& b, float largest, WalkArea& out);
    bool IsEven(const WalkArea& area) const;
    std::vector<std::vector<uint32_t>> FindNeighbours() const;

    Feeler& feeler;
    const uint32_t block;
    const Frame axes;
    const float spacing;
    const Range range;
    std::vector<int32_t> columns;  // the first spot in each place of the net
    std::vector<Spot> spots;
    std::vector<Stand> stands;
    std::vector<WalkArea> areas;
};
