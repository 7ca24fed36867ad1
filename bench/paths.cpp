// Ways through the sample land, each from one block into the next, within the limits that a search has by itself:
// beside Detour's search over the same polygons, which touch in the same places. All maps are loaded beforehand.

#include <DetourNavMesh.h>
#include <DetourNavMeshBuilder.h>
#include <DetourNavMeshQuery.h>
#include <cstdlib>
#include <memory>
#include <random>

#include "bench/Bench.h"
#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/physics/paths/PathCache.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/RgnData.h"
#include "platform/Process.h"

namespace {

// Blocks 12 to 17 in both directions, 36 in all.
constexpr uint32_t FirstBlock = 12, Blocks = 6;  // each way: the village lies in their middle
// Detour's own limit for a polygon; Add leaves out grounds with more corners.
constexpr int MostCorners = DT_VERTS_PER_POLYGON;

// Written as a statement: constructing one prints the reason and ends the program.
struct Fail {
    explicit Fail(const char* what) {
        std::fprintf(stderr, "%s\n", what);
        std::exit(1);
    }
};

// Metres from the land's corner; Detour's y leads up.
struct Place {
    float x, y, z;
};
// Moves a place from its block into one frame for all blocks and swaps the last two coordinates,
// as our z leads up. A block is 192 metres wide, so (10, 20, 5) in the block east of the first
// becomes (202, 5, 20).
Place ToPeer(const Vector& place, uint32_t block) {
    const Vector at = place + LandDefs::BlockOffset(FirstBlock << 24 | FirstBlock << 16 | 1, block);
    return {at.x, at.z, at.y};
}

// One tile of all polygons. The library joins polygons by whole edges, ours touch in parts of them, so the links are
// laid by hand, as it lays them between tiles.
class Peer {
public:
    // The order matters: Add numbers the polygons of all maps, Build turns them into the tile, and
    // only then can Join lay links, which need the tile's memory and the numbers of both ends,
    // even across maps.
    explicit Peer(const std::vector<RefHandle<PathMap>>& maps) {
        for (const RefHandle<PathMap>& map : maps) {
            const uint32_t block = map->GetID() & LandDefs::BlockMask;
            for (uint32_t cell = 0; cell <= LandDefs::LastIndoorCell; cell++) {
                const PathGrounds* const grounds = map->GroundsOfCell(block | cell);
                // A cell without grounds gives an empty list, so the loop simply does nothing.
                for (const PathGround& ground : grounds ? grounds->grounds : std::vector<PathGround>())
                    Add(ground, block);
            }
        }
        Build();
        for (const RefHandle<PathMap>& map : maps) {
            for (const auto& node : map->Nodes())
                Join(node.value);
        }
        // 8,192 is the most nodes that one search may hold.
        if (dtStatusFailed(query.init(&mesh, 8192))) Fail("the peer has no room");
        constexpr float Eager = 0.4f;  // as our links count metres
        // Detour multiplies the length of the way walked by this but not its estimate of the rest,
        // so the search leans towards the goal. All polygons are of area 0.
        filter.setAreaCost(0, Eager);
    }

    // Gives the number of polygons on the way, or 0 if it does not reach the goal. Detour also
    // returns a way that merely comes close, hence the look at its last polygon; one cut off at
    // 256 counts as none too. Both nodes must have been taken by Add, or at throws.
    int Find(uint32_t from, uint32_t to) {
        const uint32_t first = numbers.at(from), last = numbers.at(to);
        dtPolyRef way[256];
        int count = 0;
        (void)query.findPath(RefOf(first), RefOf(last), &middles[first].x, &middles[last].x, &filter, way, &count, 256);
        return count > 0 && way[count - 1] == RefOf(last) ? count : 0;
    }

private:
    void Add(const PathGround& ground, uint32_t block) {
        // A node that was met before or has too many corners is left out. The number given here is
        // the index that the middle gets at the end, so numbers, polygons and middles stay in
        // step.
        if (ground.corners.size() > MostCorners || !numbers.emplace(ground.nodeId, middles.size()).second) return;
        Place middle{};
        std::vector<Vector> corners = ground.corners;
        if (corners.size() < 3) corners.push_back(corners.back());  // a line
        // The middle is the mean of the corners; for a line the repeated corner counts twice.
        const auto share = 1 / static_cast<float>(corners.size());
        for (size_t i = 0; i < MostCorners; i++) {
            // The corner's index is taken before its three coordinates are added. 0xFFFF marks a
            // slot that the polygon does not use.
            polygons.push_back(i < corners.size() ? static_cast<uint16_t>(places.size() / 3) : 0xFFFF);
            if (i >= corners.size()) continue;
            const Place place = ToPeer(corners[i], block);
            // Detour wants whole steps of Unit: 12.34 metres become 123, or 12.3 metres. What lies
            // below zero is moved to zero, as the numbers have no sign.
            for (const float each : {place.x, place.y, place.z})
                places.push_back(static_cast<uint16_t>(std::max(each, 0.0f) / Unit + 0.5f));
            middle = {middle.x + place.x * share, middle.y + place.y * share, middle.z + place.z * share};
        }
        // The second half of a polygon's entry tells what lies beyond each edge. 0x8000 marks a
        // border to another tile, for which Detour reserves two links besides the one for the
        // edge: a triangle gets 3 + 3 * 2 = 9. It lays none of its own across such edges.
        for (size_t i = 0; i < MostCorners; i++)
            polygons.push_back(i < corners.size() ? 0x8000 : 0);  // makes room for links
        middles.push_back(middle);
    }
    void Build() {
        // The query's filter passes polygons that share a flag with it, so a 0 here would shut
        // them all out.
        std::vector<uint16_t> flags(middles.size(), 1);
        std::vector<uint8_t> areas(middles.size(), 0);
        dtNavMeshCreateParams params{};
        params.verts = places.data();
        params.vertCount = static_cast<int>(places.size() / 3);
        params.polys = polygons.data();
        params.polyFlags = flags.data();
        params.polyAreas = areas.data();
        params.polyCount = static_cast<int>(middles.size());
        params.nvp = MostCorners;
        params.bmax[0] = params.bmax[2] = Blocks * 192;
        params.bmax[1] = 500;
        params.walkableHeight = 2;
        params.walkableRadius = 0.4f;
        params.walkableClimb = 0.4f;
        // The same step as in Add, so that Detour turns the whole numbers back into metres.
        params.cs = params.ch = Unit;
        unsigned char* data = nullptr;
        int size = 0;
        // With this flag the mesh owns the data and frees it.
        if (!dtCreateNavMeshData(&params, &data, &size) || dtStatusFailed(mesh.init(data, size, DT_TILE_FREE_DATA)))
            Fail("the peer cannot take the polygons");
        // Detour hands the tile out as const, but Join has to write links into it.
        tile = const_cast<dtMeshTile*>(static_cast<const dtNavMesh&>(mesh).getTile(0));
        base = mesh.getPolyRefBase(tile);
    }
    void Join(const PathMapNode& node) {
        const auto from = numbers.find(node.id);
        if (from == numbers.end()) return;
        dtPoly& polygon = tile->polys[from->second];
        for (const PathLink& link : node.links) {
            const auto to = numbers.find(link.targetId);
            if (to == numbers.end()) continue;
            // Takes a link from the tile's free list and puts it at the head of the polygon's own.
            // The free list must move on before laid.next is overwritten below.
            const uint32_t index = tile->linksFreeList;
            if (index == DT_NULL_LINK) Fail("the peer has no room for links");
            dtLink& laid = tile->links[index];
            tile->linksFreeList = laid.next;
            laid.ref = RefOf(to->second);
            // Any side but 0xFF makes Detour narrow the edge to the part between bmin and bmax,
            // which is how a portal can cover part of an edge.
            laid.side = 0;
            const Place begin = ToPeer(link.portalBegin, node.id), end = ToPeer(link.portalEnd, node.id);
            FindEdge(polygon, begin, end, laid);
            laid.next = polygon.firstLink;
            polygon.firstLink = index;
        }
    }
    // On which the portal lies, and between which parts of it.
    void FindEdge(const dtPoly& polygon, const Place& begin, const Place& end, dtLink& link) const {
        // Takes the edge to which both ends of the portal lie nearest, seen from above; heights do
        // not count, and of equal edges the first stays.
        float least = FLT_MAX;
        for (int i = 0; i < polygon.vertCount; i++) {
            const float* const a = &tile->verts[polygon.verts[i] * 3];
            const float* const b = &tile->verts[polygon.verts[(i + 1) % polygon.vertCount] * 3];
            // The lower bound avoids a division by zero on an edge without length, such as the
            // repeated corner of a line.
            const float x = b[0] - a[0], z = b[2] - a[2], squared = std::max(x * x + z * z, 1e-6f);
            float away = 0, parts[2];
            for (int j = 0; j < 2; j++) {
                const Place& place = j == 0 ? begin : end;
                parts[j] = std::clamp(((place.x - a[0]) * x + (place.z - a[2]) * z) / squared, 0.0f, 1.0f);
                away += std::hypot(a[0] + x * parts[j] - place.x, a[2] + z * parts[j] - place.z);
            }
            if (away >= least) continue;
            least = away;
            link.edge = static_cast<unsigned char>(i);
            // Parts are counted in 255ths: a portal from a quarter to the half of the edge gives
            // 63 and 127. The portal may run against the edge, hence the smaller one first.
            link.bmin = static_cast<unsigned char>(std::min(parts[0], parts[1]) * 255);
            link.bmax = static_cast<unsigned char>(std::max(parts[0], parts[1]) * 255);
        }
    }
    dtPolyRef RefOf(size_t number) const { return base | static_cast<dtPolyRef>(number); }

    static constexpr float Unit = 0.1f;
    std::map<uint32_t, uint32_t> numbers;  // of polygons, by their nodes
    // Three numbers for each corner, and twelve for each polygon: six corners and six neighbours.
    std::vector<uint16_t> places, polygons;
    // Where Detour starts and ends its search within a polygon.
    std::vector<Place> middles;
    dtNavMesh mesh;
    dtNavMeshQuery query;
    dtQueryFilter filter;
    dtMeshTile* tile = nullptr;
    dtPolyRef base = 0;
};

struct Way {
    uint32_t from, to;
};

}  // namespace

int main() {
    ClientDatabase database;
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    if (!database.OpenDatFiles("vantor.dat", true) || !RgnData::SetCurrentByNumber(1)) Fail("there are no data");
    std::vector<RefHandle<PathMap>> maps;
    for (uint32_t x = FirstBlock; x < FirstBlock + Blocks; x++) {
        for (uint32_t y = FirstBlock; y < FirstBlock + Blocks; y++)
            if (auto map = FetchData<PathMap>(PathMap::IdForCell(x << 24 | y << 16))) maps.push_back(std::move(map));
    }
    Peer peer(maps);

    constexpr size_t Count = 200;
    // A fixed seed gives the same ways in each run.
    std::mt19937 random(1);
    PathCache cache;
    PathFinder_Normal finder;
    finder.resultKinds = path_kind::ToGoal;
    std::vector<Way> ways;
    size_t tried = 0;
    // Picks whole metres within a block, puts the place on the ground if there is land, and gives
    // the node there. The loop below skips a way with a node of 0.
    const auto anyPlace = [&](uint32_t x, uint32_t y) {
        Position place(x << 24 | y << 16 | 1,
                       Frame({static_cast<float>(random() % 192), static_cast<float>(random() % 192), 0}, {}));
        (void)place.AdjustToOutside();
        const auto land = FetchData<LandBlock>(place.cellId | LandDefs::LandBlockIndex);
        Plane ground;
        if (land && land->FindGround(place.frame.origin, ground)) ground.SolveZ(place.frame.origin);
        return PathCache::NodeIdAtPosition(place);
    };
    while (ways.size() < Count) {
        // Stops one short of the last block, because the goal lies one block further: x + 1 to the
        // east or y + 1 otherwise.
        const uint32_t x = FirstBlock + random() % (Blocks - 1), y = FirstBlock + random() % (Blocks - 1);
        const bool goesEast = random() % 2;
        // Braces fix the order: the start draws its random numbers before the goal.
        const Way way{anyPlace(x, y), anyPlace(x + goesEast, y + !goesEast)};
        // tried counts the ways that the peer can find, and ways keeps those that our search finds
        // too. So both sides succeed on the same 200 ways in the timed part.
        if (!way.from || !way.to || !peer.Find(way.from, way.to)) continue;
        tried++;
        (void)finder.SetStartNode(way.from);
        (void)finder.SetGoalNode(way.to);
        if (cache.FindPath(finder) == PathCode::Found) ways.push_back(way);
    }
    bench::Compare(
        "200 ways into the next land block",
        [&] {
            for (const Way& way : ways) {
                (void)finder.SetStartNode(way.from);
                (void)finder.SetGoalNode(way.to);
                bench::Keep(cache.FindPath(finder));
            }
        },
        [&] {
            for (const Way& way : ways)
                bench::Keep(peer.Find(way.from, way.to));
        },
        15);
    std::printf("%zu of %zu such ways are found within a search's own limits\n", Count, tried);
}
