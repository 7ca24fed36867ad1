// What a land block works out from its vertices, its neighbours and the region.

#include <algorithm>

#include "client/data/DataErrorReporter.h"
#include "client/data/FetchData.h"
#include "client/scene/land/BmdData.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/PrdData.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/ScdData.h"
#include "client/scene/land/TrdData.h"
#include "client/scene/land/WtdData.h"

namespace {

// The normal of a triangle with a right angle, whose legs rise by that much to the east and to the north.
Vector NormalOfRise(float east, float north, float spacing) {
    // The cross product of the legs (spacing, 0, east) and (0, spacing, north), made to length
    // one. A rise of 3 to the east and 0 to the north over a spacing of 4 has length 5 and gives
    // (-0.6, 0, 0.8).
    const float length = std::sqrt(east * east + north * north + spacing * spacing);
    return {-east / length, -north / length, spacing / length};
}

// For a normal of length one this is 0 on level ground and nears 1 as the ground steepens; the
// normal (-0.6, 0, 0.8) gives 0.36. It holds only after normalizing, so MakeNormals has to run
// before this is asked.
float SlopeOf(const Vector& normal) {
    return normal.HorizontalLengthSquared();
}

// Neighbours are mostly alike: what was found for a number is kept until there is another.
template <class Found, class Find>
class LastFound {
public:
    explicit LastFound(Find how) : find(how) {}
    const Found* operator()(uint32_t number) {
        if (number != last) {
            last = number;
            found = find(number);
        }
        return found;
    }

private:
    Find find;
    // This start value agrees with the null in `found`: asking for UINT32_MAX first gives null
    // without a call to `find`. The pointer is kept bare, so what it points to must outlive this
    // object.
    uint32_t last = UINT32_MAX;
    const Found* found = nullptr;
};
template <class Find>
auto KeepLast(Find find) {
    // The call stands inside decltype, so it is never made; it only tells what type the pointer
    // leads to.
    return LastFound<std::remove_const_t<std::remove_pointer_t<decltype(find(0u))>>, Find>(find);
}

// From 0 to below 1, for what grows at a vertex.
float SceneHash(uint32_t x, uint32_t y) {
    // The products wrap around in unsigned arithmetic, which is well defined, and the upper
    // sixteen bits become the fraction, so the largest result is 65535/65536. Global coordinates
    // go in, so two blocks that share an edge draw the same there.
    const uint32_t hash = (y * x * x * 26879599u - 1248134875u) * y - x * 1799118609u - 968238587u;
    return static_cast<float>(hash >> 16) / 65536;
}

// Calls `use` with each vertex's place in the tables and its global coordinates.
template <class Use>
void ForEachVertex(DataID id, int32_t side, Use&& use) {
    // With a side of 9, an id that begins with 0x0102 starts at x = 1 * 8 = 8 and y = 2 * 8 = 16.
    // Both ends are included, so the last row has the same coordinates as the first row of the
    // next block. y runs fastest: vertex 0 is (8, 16), vertex 1 is (8, 17) and vertex 9 is (9,
    // 16), and the tables must be laid out the same way.
    const auto squares = static_cast<uint32_t>(side - 1);
    const uint32_t firstX = (id >> 24) * squares, firstY = (id >> 16 & 0xFF) * squares;
    size_t vertex = 0;
    for (uint32_t x = firstX; x <= firstX + squares; x++) {
        for (uint32_t y = firstY; y <= firstY + squares; y++)
            use(vertex++, x, y);
    }
}

}  // namespace

// Works once: the flag is set only at the end, so a call that gave up because data could not be
// fetched is tried again by the next. The order matters, since FindWater compares with minHeight
// and ChooseSurfaces reads the normals.
void LandBlock::PrepareSurfaces() {
    if (surfacesPrepared || heights.empty()) return;
    // The projection compares by height, but what comes back are the indices into the height
    // table, so each is looked up once more below.
    const auto [lowest, highest] =
        std::ranges::minmax(heights, {}, [](uint8_t index) { return LandDefs::LandHeightTable()[index]; });
    minHeight = LandDefs::LandHeightTable()[lowest];
    maxHeight = LandDefs::LandHeightTable()[highest];

    const auto terrains = FetchData<TrdData>(GetRegionTerrainId());
    const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
    if (!terrains || !surfaces) return;
    if (const DataID id = GetRegionWtdId()) {  // a region may be dry
        const auto waters = FetchData<WtdData>(id);
        if (!waters || !FindWater(*waters)) return;
    }
    MakeNormals();
    ChooseSurfaces(*terrains, *surfaces);
    surfacesPrepared = true;
}

void LandBlock::PrepareScenes() {
    if (scenesPrepared) return;
    // ChooseScenes takes the slope from the normals, which are made here.
    PrepareSurfaces();
    // Without this data mayBeEntered keeps its value, and the scenes are chosen all the same.
    if (const auto properties = FetchData<PrdData>(GetRegionPrdId())) {
        mayBeEntered =
            properties->BlockFlag(static_cast<int32_t>(GetID() >> 24), static_cast<int32_t>(GetID() >> 16 & 0xFF));
    }
    const auto terrains = FetchData<TrdData>(GetRegionTerrainId());
    const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
    if (!terrains || !surfaces) return;
    ChooseScenes(*terrains, *surfaces);
    scenesPrepared = true;
}

// False means that data could not be fetched, and PrepareSurfaces then stops. A block whose type
// has no active water is no failure: it gives true and stays without a water plane.
bool LandBlock::FindWater(const WtdData& waters) {
    const auto x = static_cast<int32_t>(GetID() >> 24), y = static_cast<int32_t>(GetID() >> 16 & 0xFF);
    const auto types = FetchData<BmdData>(waters.typeMap);
    if (!types) return false;
    waterType = types->ByteAt(x, y);
    const WaterTypeEntry* const water = waters.FindActive(waterType);
    if (!water) return true;
    const auto levels = FetchData<BmdData>(waters.levelMap);
    if (!levels) return false;
    waterColor = water->color;
    waterMaterial = water->material;
    shoreMaterial = water->shoreMaterial;
    waterTextureLength = water->textureLength;
    const float level = LandDefs::LandHeightTable()[levels->ByteAt(x, y)] + WaterRise;
    // Water that does not rise above the lowest vertex would be hidden everywhere, so it gets no
    // plane. The plane says z - level = 0, hence the minus.
    if (level > minHeight) {
        hasWater = true;
        waterPlane = {{0, 0, 1}, -level};
    }
    return true;
}

// A vertex takes the sum of the normals of all triangles around it. The squares beyond the edges count too, so the
// block is looked at together with a row of each neighbour.
void LandBlock::MakeNormals() {
    // One more row on each side, so a place in these tables is the block's own coordinate plus
    // one. A side of 9 gives 11 by 11 vertices and 10 by 10 squares.
    const int32_t width = side + 2;  // vertices, from -1 to side
    std::vector<float> ground(static_cast<size_t>(width * width));
    std::vector<uint8_t> cuts(static_cast<size_t>((width - 1) * (width - 1)));
    const std::span<const float, 256> table = LandDefs::LandHeightTable();
    for (int32_t stepX = -1; stepX <= 1; stepX++) {
        for (int32_t stepY = -1; stepY <= 1; stepY++) {
            const bool isOwn = stepX == 0 && stepY == 0;
            const RefHandle<LandBlock> neighbour = isOwn ? RefHandle<LandBlock>() : Neighbour(stepX, stepY);
            const LandBlock* const block = isOwn ? this : neighbour.Get();
            if (!block) continue;
            // What belongs to this step: where it begins, how much there is, and where it begins in the block.
            const struct Part {
                // Blocks share their edge vertices, so the neighbour's row on the edge is already
                // here and the one behind it is taken. For a side of 9, step -1 copies the
                // neighbour's vertex 7 and square 7 to place 0; step 0 copies vertices 0 to 8 to
                // places 1 to 9, and squares 0 to 7 to places 1 to 8; step 1 copies vertex 1 to
                // place 10 and square 0 to place 9.
                Part(int32_t step, int32_t vertices)
                    : first(step < 0    ? 0
                            : step == 0 ? 1
                                        : vertices + 1),
                      count(step == 0 ? vertices : 1),
                      vertex(step < 0 ? vertices - 2 : step),
                      squareFirst(step > 0 ? vertices : first),
                      squareCount(step == 0 ? vertices - 1 : 1),
                      square(step < 0 ? vertices - 2 : 0) {}
                // Members are initialized in the order of this line, and squareFirst is made from
                // first, so first has to stand before it.
                int32_t first, count, vertex, squareFirst, squareCount, square;
            } partX(stepX, side), partY(stepY, side);
            for (int32_t x = 0; x < partX.count; x++) {
                const uint8_t* const from = &block->heights[VertexIndex(partX.vertex + x, partY.vertex)];
                float* const to = &ground[static_cast<size_t>((partX.first + x) * width + partY.first)];
                for (int32_t y = 0; y < partY.count; y++)
                    to[y] = table[from[y]];
            }
            for (int32_t x = 0; x < partX.squareCount; x++) {
                std::copy_n(&block->splitFlags[static_cast<size_t>((partX.square + x) * (side - 1) + partY.square)],
                            partY.squareCount,
                            &cuts[static_cast<size_t>((partX.squareFirst + x) * (width - 1) + partY.squareFirst)]);
            }
        }
    }

    const float spacing = LandDefs::VertexSpacing();
    std::vector<Vector> sums(ground.size());
    // Runs through the squares in the same order as the loops below, x outside and y inside, so it
    // must move exactly once for each square.
    const uint8_t* cut = cuts.data();
    for (int32_t x = 0; x < width - 1; x++) {
        for (int32_t y = 0; y < width - 1; y++) {
            // One place further is a step to the north, a whole width further a step to the east.
            const auto southWest = static_cast<size_t>(x * width + y), northWest = southWest + 1;
            const size_t southEast = southWest + static_cast<size_t>(width), northEast = southEast + 1;
            const float south = ground[southEast] - ground[southWest], north = ground[northEast] - ground[northWest];
            const float west = ground[northWest] - ground[southWest], east = ground[northEast] - ground[southEast];
            // The cut runs from south-west to north-east. The right angles then lie in the
            // south-east and north-west corners, each of which touches one triangle, while the two
            // ends of the cut touch both.
            if (*cut++) {
                const Vector right = NormalOfRise(south, east, spacing), left = NormalOfRise(north, west, spacing);
                sums[southWest] += right + left;
                sums[northEast] += right + left;
                sums[southEast] += right;
                sums[northWest] += left;
            } else {
                // The other cut, from north-west to south-east, has its right angles in the
                // south-west and north-east corners.
                const Vector left = NormalOfRise(south, west, spacing), right = NormalOfRise(north, east, spacing);
                sums[southEast] += left + right;
                sums[northWest] += left + right;
                sums[southWest] += left;
                sums[northEast] += right;
            }
        }
    }
    for (int32_t x = 0; x < side; x++) {
        // Only the block's own vertices are kept. Each of them lies inside the widened table, so
        // all four squares around it have added to its sum.
        for (int32_t y = 0; y < side; y++)
            normals[VertexIndex(x, y)] = sums[static_cast<size_t>((x + 1) * width + y + 1)].Normalized();
    }
}

void LandBlock::ChooseSurfaces(const TrdData& terrains, const SfdData& surfaces) {
    const WordField terrainField = LandDefs::Field(TerrainField::Terrain);
    // The terrain alone is the key here; slope and place differ from vertex to vertex and go to
    // Resolve instead.
    auto surfaceOf = KeepLast([&](uint32_t terrain) { return surfaces.FindTerrain(terrains.SurfaceKeyFor(terrain)); });
    ForEachVertex(GetID(), side, [&](size_t vertex, uint32_t x, uint32_t y) {
        const uint32_t terrain = terrainField.Get(words[vertex]);
        SurfaceRecord& record = terrainSurfaces[vertex];
        record = {};
        const SurfaceEntry* const surface = surfaceOf(terrain);
        if (surface && surface->Resolve(SlopeOf(normals[vertex]), x, y, record)) return;
        // Resolve may have filled a part of the record before it failed, so it is emptied again
        // and the vertex keeps the default.
        record = {};
        if (!surfaces.IsNewlyMissing(terrain)) return;
        PString message;
        message.Format(
            "LandBlockData: surface information for terrain[%d] scene[%d] at location [%d][%d] is missing "
            "from the surface definition file!Setting internally to default value.",
            terrain, LandDefs::Field(TerrainField::Scene).Get(words[vertex]), x, y);
        if (DataErrorReporter* const reporter = GetThreadReporter()) reporter->Log(message);
    });
}

void LandBlock::ChooseScenes(const TrdData& terrains, const SfdData& surfaces) {
    // Without this data growthOf gives null and every scene becomes 0, but the surfaces and roads
    // are still found.
    const auto region = FetchData<ScdData>(GetRegionSceneId());
    const WordField terrainField = LandDefs::Field(TerrainField::Terrain);
    const WordField sceneField = LandDefs::Field(TerrainField::Scene), roadField = LandDefs::Field(TerrainField::Road);
    auto surfaceOf = KeepLast([&](uint32_t terrain) { return surfaces.FindTerrain(terrains.SurfaceKeyFor(terrain)); });
    auto roadOf = KeepLast([&](uint32_t road) { return surfaces.FindRoad(road); });
    auto growthOf = KeepLast([&](uint32_t word) {
        return region ? terrains.FindSceneSet(*region, terrainField.Get(word), sceneField.Get(word)) : nullptr;
    });
    // What decides of a word about the scenes.
    const uint32_t kindBits = terrainField.Bits() | sceneField.Bits();
    ForEachVertex(GetID(), side, [&](size_t vertex, uint32_t x, uint32_t y) {
        const uint32_t word = words[vertex];
        const float slope = SlopeOf(normals[vertex]);
        const SurfaceEntry *const surface = surfaceOf(terrainField.Get(word)), *const road =
                                                                                   roadOf(roadField.Get(word));
        terrainSurfaceIds[vertex] = surface ? surface->SurfaceIdFor(slope) : 0;
        roadSurfaceIds[vertex] = road ? road->SurfaceIdFor(slope) : 0;
        roadSurfaces[vertex] = {};
        // As in ChooseSurfaces, a record that could not be resolved is emptied, so no half of it
        // remains.
        if (road && !road->Resolve(slope, x, y, roadSurfaces[vertex])) roadSurfaces[vertex] = {};
        // The other bits are masked off, so vertices that differ only in those still hit the kept
        // result. growthOf reads nothing but the terrain and scene fields, which the mask leaves
        // whole.
        const SceneSetEntry* const growth = growthOf(word & kindBits);
        scenes[vertex] = growth ? growth->Choose(SceneHash(x, y)) : 0;
    });
}
