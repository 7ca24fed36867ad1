// Preparing land blocks, each with the edges of its eight neighbours, beside a plain loop that does the same sums over
// the whole region laid out flat. Before that, all sample data are made from nothing, as the build makes them; the peer
// is the ten seconds that it may take.

#include <filesystem>

#include "bench/Bench.h"
#include "client/data/ClientDatabase.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/land/ScdData.h"
#include "client/scene/land/TrdData.h"
#include "platform/Process.h"

namespace {

constexpr int32_t Squares = 16;  // of a block's side

// --- the peer ---

// Every list of weights as one array: values, and the sums up to each.
struct FlatList {
    // Weights 1, 2, 1 become sums 1, 3, 4. Entry i owns the span from the sum before it up to its
    // own.
    std::vector<float> sums;
    std::vector<uint32_t> values, others;
    float total = 0;

    // The total is left alone: whoever fills the list sets it, or nothing but the first entry
    // could be drawn.
    void Add(uint32_t value, uint32_t other, float weight) {
        sums.push_back((sums.empty() ? 0 : sums.back()) + weight);
        values.push_back(value);
        others.push_back(other);
    }
    // The draw is a hash and not a random number, so a place and a seed give the same entry every
    // time. The arithmetic wraps at 32 bits on purpose; the upper 16 bits become a fraction from 0
    // to just below 1, which is scaled by the total.
    size_t Choose(uint32_t x, uint32_t y, uint32_t seed) const {
        const uint32_t t = x * y * y * seed * seed * 735283457u + 1799118609u;
        const uint32_t h = seed * 1648573821u - t * x - y * 1248134875u;
        return Choose(static_cast<float>(h >> 16) * total / 65536);
    }
    // Finds the first entry whose sum is greater than what was drawn: with sums 1, 3, 4 a draw of
    // 1 gives entry 1, and 0.9 gives entry 0. The last entry takes whatever is left through
    // rounding. An empty list gives 0, which is no entry, so it must have at least one before the
    // result is used as an index.
    size_t Choose(float drawn) const {
        size_t i = 0;
        while (i + 1 < sums.size() && !(sums[i] > drawn))
            i++;
        return i;
    }
};

// The limits are squares of slopes. An index drawn from colours is one into variations, so the two
// must grow together.
struct FlatBand {
    float low, high;
    DataID surface;
    FlatList pairs[3], masks[4], colours;
    std::vector<ColourVariation> variations;
};

// The order of the bands counts, since the first that fits is taken. Roads use the same type and
// leave their scenes empty.
struct FlatKind {
    std::vector<FlatBand> bands;
    FlatList scenes[16];
};

// One entry for each vertex of the region, at x * columns + y, so neighbours in y are side by side
// and those in x are a whole row apart. Kinds are indexed by six bits of a word, roads by two.
struct FlatRegion {
    int32_t columns = 0;
    std::vector<float> heights;
    std::vector<uint32_t> words;
    std::vector<uint8_t> cuts;
    FlatKind kinds[64], roads[4];
};

// The repeat is a float, kept as its bits in a list of integers; Choose turns it back in the same
// way. The total is copied rather than summed again, so that draws are scaled by the very number
// the source has.
void Flatten(const WeightedList<WeightedPair>& from, FlatList& to) {
    for (const WeightedPair& each : from.elements)
        to.Add(each.value, std::bit_cast<uint32_t>(each.repeat), each.weight);
    to.total = from.total;
}

// Without an entry the kind keeps no bands, and Choose then answers with an empty record and
// surface 0.
void Flatten(const SurfaceEntry* entry, FlatKind& kind) {
    if (!entry) return;
    for (const SurfaceBand& band : entry->bands) {
        FlatBand& flat = kind.bands.emplace_back();
        // Slopes are compared as squares, which spares a root at every vertex: a limit of 0.5 is
        // kept as 0.25.
        flat.low = band.slopeMin * band.slopeMin;
        flat.high = band.slopeMax * band.slopeMax;
        flat.surface = band.surface;
        for (size_t i = 0; i < 3; i++)
            Flatten(band.pairs[i], flat.pairs[i]);
        for (size_t i = 0; i < 4; i++)
            Flatten(band.masks[i], flat.masks[i]);
        for (const ColourVariation& each : band.colours.elements) {
            // Only the weight matters to the draw, so the values are zeros; the variation itself
            // goes to the same index of its own list.
            flat.colours.Add(0, 0, each.weight);
            flat.variations.push_back(each);
        }
        flat.colours.total = band.colours.total;
    }
}

// The same hash as in FlatList::Choose, but as the bare fraction from 0 to just below 1.
float Chance(uint32_t x, uint32_t y, uint32_t seed) {
    const uint32_t t = x * y * y * seed * seed * 735283457u + 1799118609u;
    return static_cast<float>((seed * 1648573821u - t * x - y * 1248134875u) >> 16) / 65536;
}

float Offset(const ColourVariation::Channel& channel, float drawn) {
    if (channel.low == 0 && channel.high == 0) return 0;
    const float part = drawn >= 0.5f ? (drawn - 0.5f) * 2 : (0.5f - drawn) * 2;
    float power = part;
    for (uint32_t i = 1; i < channel.exponent; i++)
        power *= part;
    return power * (drawn >= 0.5f ? channel.high : channel.low);
}

// Takes the first band whose limits, both included, hold the slope, and looks no further. The
// results are cleared at the start, so where no band fits they are empty and nothing stays from an
// earlier run.
void Choose(const FlatKind& kind, float slope, uint32_t x, uint32_t y, SurfaceRecord& out, DataID& surface) {
    out = {};
    surface = 0;
    for (const FlatBand& band : kind.bands) {
        if (slope < band.low || slope > band.high) continue;
        surface = band.surface;
        // Each list has a seed of its own. With one for all, lists of equal weights would choose
        // the same entry at every vertex, and the choices would go together.
        constexpr uint32_t PairSeeds[] = {3950583, 9439293, 48343921},
                           MaskSeeds[] = {9348347, 49843233, 9853424, 8534401};
        for (size_t i = 0; i < 3; i++) {
            // A band may lack a pair; its place in the record then stays cleared.
            if (band.pairs[i].sums.empty()) continue;
            const size_t chosen = band.pairs[i].Choose(x, y, PairSeeds[i]);
            out.pairs[i] = {band.pairs[i].values[chosen], std::bit_cast<float>(band.pairs[i].others[chosen])};
        }
        for (size_t i = 0; i < 4; i++)
            out.masks[i] = band.masks[i].values[band.masks[i].Choose(x, y, MaskSeeds[i])];
        const ColourVariation& colour = band.variations[band.colours.Choose(x, y, 98384381)];
        // One draw of brightness serves both colours, in full for the first and by half for the
        // second, so that they get lighter and darker together.
        const float value = Offset(colour.channels[2], Chance(x, y, 9331));
        float hue, saturation, brightness;
        colour.nearColor.ToHSV(hue, saturation, brightness);
        out.firstColor.FromHSV(hue + Offset(colour.channels[0], Chance(x, y, 8843943)),
                               saturation + Offset(colour.channels[1], Chance(x, y, 1384743)), brightness + value);
        // The three floats are used again for the far colour, so the first colour has to be
        // finished before this.
        colour.farColor.ToHSV(hue, saturation, brightness);
        out.secondColor.FromHSV(hue, saturation, brightness + value / 2);
        return;
    }
}

// Of all blocks one after the other: as many vertices each.
constexpr size_t Vertices = (Squares + 1) * (Squares + 1);
// All memory but that of the sums is taken here, before anything is measured. The normals must be
// declared first, because the sizes of the other lists come from theirs. The sums are only working
// space for one block at a time.
struct FlatResults {
    explicit FlatResults(size_t blocks)
        : normals(blocks * Vertices),
          terrain(normals.size()),
          road(normals.size()),
          scenes(normals.size()),
          surfaces(normals.size()),
          roadSurfaces(normals.size()) {}
    std::vector<Vector> normals, sums;
    std::vector<SurfaceRecord> terrain, road;
    std::vector<DataID> scenes, surfaces, roadSurfaces;
};

// Works on 19 by 19 vertices, the 17 of the block and one more on each side, so that normals at
// the edges take in the neighbours' triangles. The block must therefore have neighbours on all
// sides, or the region is read outside its bounds. The results go to the 289 places from first on.
void PreparePlainly(const FlatRegion& region, int32_t blockX, int32_t blockY, size_t first, FlatResults& out) {
    constexpr int32_t Width = Squares + 3;
    const int32_t firstX = blockX * Squares - 1, firstY = blockY * Squares - 1;
    // The triangles are added up, so the sums have to start from zero for every block.
    out.sums.assign(Width * Width, {});
    // The normal of a plane from how much it rises over one square, whose side is 12, to the east
    // and to the north. No rise gives 0, 0, 1; a rise of 12 to the east gives about -0.707, 0,
    // 0.707.
    const auto rise = [](float east, float north) {
        const float length = std::sqrt(east * east + north * north + 144);
        return Vector{-east / length, -north / length, 12 / length};
    };
    for (int32_t x = 0; x < Width - 1; x++) {
        const float* const row = &region.heights[static_cast<size_t>((firstX + x) * region.columns + firstY)];
        const float* const next = row + region.columns;
        const uint8_t* const cuts = &region.cuts[static_cast<size_t>((firstX + x) * region.columns + firstY)];
        for (int32_t y = 0; y < Width - 1; y++) {
            // Each is the rise along the side it is named after: south and north are measured
            // going east, west and east going north.
            const float south = next[y] - row[y], north = next[y + 1] - row[y + 1];
            const float west = row[y + 1] - row[y], east = next[y + 1] - next[y];
            Vector* const sums = &out.sums[static_cast<size_t>(x * Width + y)];
            // A cut runs from the south-west corner to the north-east one, otherwise between the
            // other two. The two corners on the cut touch both triangles and get both normals;
            // each of the others gets that of its own triangle.
            if (cuts[y]) {
                const Vector right = rise(south, east), left = rise(north, west);
                sums[0] += right + left;
                sums[Width + 1] += right + left;
                sums[Width] += right;
                sums[1] += left;
            } else {
                const Vector left = rise(south, west), right = rise(north, east);
                sums[Width] += left + right;
                sums[1] += left + right;
                sums[0] += left;
                sums[Width + 1] += right;
            }
        }
    }
    for (int32_t x = 0; x <= Squares; x++) {
        for (int32_t y = 0; y <= Squares; y++) {
            const size_t i = first + static_cast<size_t>(x * (Squares + 1) + y);
            // The added 1 skips the outermost ring of sums, which lacks the triangles further out
            // and serves no vertex of the block.
            out.normals[i] = out.sums[static_cast<size_t>((x + 1) * Width + y + 1)].Normalized();
            // The horizontal part of a unit normal, squared: 0 on flat land and close to 1 on a
            // cliff. The limits of the bands are squared to match.
            const float slope = out.normals[i].HorizontalLengthSquared();
            // Places are counted over the whole region. On a shared edge both blocks thus draw
            // with the same numbers and come to the same surface. They are unsigned so that the
            // hashes may wrap.
            const auto gx = static_cast<uint32_t>(firstX + 1 + x), gy = static_cast<uint32_t>(firstY + 1 + y);
            const uint32_t word = region.words[gx * static_cast<uint32_t>(region.columns) + gy];
            const FlatKind& kind = region.kinds[word & 63];
            Choose(kind, slope, gx, gy, out.terrain[i], out.surfaces[i]);
            Choose(region.roads[word >> 22 & 3], slope, gx, gy, out.road[i], out.roadSurfaces[i]);
            // Scenes are drawn from a hash of their own, not with the one for surfaces. Its upper
            // 16 bits, as a fraction of the total, choose from the list.
            const uint32_t hash = (gy * gx * gx * 26879599u - 1248134875u) * gy - gx * 1799118609u - 968238587u;
            const FlatList& scenes = kind.scenes[word >> 6 & 15];
            out.scenes[i] = scenes.sums.empty()
                                ? 0
                                : scenes.values[scenes.Choose(static_cast<float>(hash >> 16) / 65536 * scenes.total)];
        }
    }
}

// --- both ---

using Blocks = std::vector<RefHandle<LandBlock>>;

// The order, x outside and y inside, is what lets blockAt in main find a block at x * BlocksY() +
// y. A block is 8 cells wide, so its first cell is at 8 times its number.
Blocks FetchAll() {
    Blocks blocks;
    for (int32_t x = 0; x < LandDefs::BlocksX(); x++) {
        for (int32_t y = 0; y < LandDefs::BlocksY(); y++)
            blocks.push_back(FetchData<LandBlock>(LandDefs::LandBlockIdOfGlobalCell(x * 8, y * 8)));
    }
    return blocks;
}

// Blocks share their edges, so the region has 16 vertices for each block and one more. Vertex 16
// of one block and vertex 0 of the next have the same index; both write it.
FlatRegion FlattenAll(const Blocks& blocks) {
    FlatRegion region;
    region.columns = LandDefs::BlocksY() * Squares + 1;
    region.heights.resize(static_cast<size_t>((LandDefs::BlocksX() * Squares + 1) * region.columns));
    region.words.resize(region.heights.size());
    region.cuts.resize(region.heights.size());
    for (const auto& block : blocks) {
        // The id has the block's x in its top byte and its y in the byte below.
        const auto blockX = static_cast<int32_t>(block->GetID() >> 24),
                   blockY = static_cast<int32_t>(block->GetID() >> 16 & 0xFF);
        for (int32_t x = 0; x <= Squares; x++) {
            for (int32_t y = 0; y <= Squares; y++) {
                const auto i = static_cast<size_t>((blockX * Squares + x) * region.columns + blockY * Squares + y);
                region.heights[i] = LandDefs::LandHeightTable()[block->HeightIndex(x, y)];
                // The layout which PreparePlainly takes apart again: terrain from bit 0, scene
                // type from bit 6, road from bit 22.
                region.words[i] =
                    block->GetTerrainType(x, y) | block->GetSceneType(x, y) << 6 | block->GetRoad(x, y) << 22;
                // A cut belongs to a square, and there are only 16 on a side. Index 16 is already
                // the first square of the next block, which sets it itself.
                if (x < Squares && y < Squares) region.cuts[i] = static_cast<uint8_t>(block->SplitFlagAt(x, y));
            }
        }
    }
    const auto terrains = FetchData<TrdData>(GetRegionTerrainId());
    const auto surfaces = FetchData<SfdData>(GetRegionSurfaceId());
    const auto scenes = FetchData<ScdData>(GetRegionSceneId());
    for (uint32_t kind = 0; kind < 64; kind++) {
        Flatten(surfaces->FindTerrain(terrains->SurfaceKeyFor(kind)), region.kinds[kind]);
        const TerrainTypeEntry* const entry = terrains->FindEntry(kind);
        // The entry is part of the condition, so a kind without one goes through no growth at all
        // and gets no scenes.
        for (uint32_t growth = 0; entry && growth < 16; growth++) {
            const SceneMapping* const mapping = entry->FindMapping(growth);
            const SceneSetEntry* const set = mapping ? scenes->FindEntry(mapping->sceneSet) : nullptr;
            if (!set) continue;
            for (const SceneChoice& each : set->choices) {
                region.kinds[kind].scenes[growth].Add(each.scene, 0, each.weight);
                // These choices come without a total, so it is added up along with them and equals
                // the last sum.
                region.kinds[kind].scenes[growth].total += each.weight;
            }
        }
    }
    for (uint32_t road = 0; road < 4; road++)
        Flatten(surfaces->FindRoad(road), region.roads[road]);
    return region;
}

}  // namespace

int main() {
    const std::string folder = std::filesystem::temp_directory_path() / "land_bench";
    // Whatever an earlier run left here would otherwise be there when the making starts.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    // Not zero to begin with, so that a program which never ran does not pass for one that
    // succeeded.
    int exitCode = -1;
    const double seconds = bench::Seconds([&] {
        const std::string kept = folder + "/kept";  // of which there is nothing yet
        (void)platform::StartProgram("datamaker", {"remake", kept, "sample/data", folder, MADE_SOURCES}, true,
                                     &exitCode);
    });
    if (exitCode != 0) return 1;
    bench::Print("all sample data from nothing", seconds, 10);

    platform::WriteEnvironment("PROJECT_DAT", folder.c_str());
    ClientDatabase database;
    if (!database.OpenDatFiles("vantor.dat", true) || !RgnData::SetCurrentByNumber(1)) return 1;
    {
        // The blocks are held only inside these braces. They are let go before the current region
        // is cleared and before the database is destroyed.
        const Blocks blocks = FetchAll();
        const FlatRegion region = FlattenAll(blocks);
        // 16 by 16 blocks are the 256 measured. Starting at 9, they have the neighbours to the
        // west and south that PreparePlainly reads.
        constexpr int32_t First = 9, End = 25;
        FlatResults results(size_t{End - First} * (End - First));
        const auto blockAt = [&](int32_t x, int32_t y) {
            return blocks[static_cast<size_t>(x * LandDefs::BlocksY() + y)].Get();
        };
        bench::Compare(
            "256 land blocks prepared",
            [&] {
                for (int32_t x = First; x < End; x++) {
                    for (int32_t y = First; y < End; y++) {
                        // Drops what the last run prepared, so that the next call has the work to
                        // do again.
                        blockAt(x, y)->ForgetPrepared();
                        blockAt(x, y)->PrepareScenes();
                    }
                }
            },
            [&] {
                size_t vertex = 0;
                for (int32_t x = First; x < End; x++) {
                    // Each block gets the next 289 places, in the order of the loops, so the last
                    // block's results are the last in the lists. The check below counts on that.
                    for (int32_t y = First; y < End; y++, vertex += Vertices)
                        PreparePlainly(region, x, y, vertex, results);
                }
                bench::Keep(results.scenes.data());
            },
            15);
        // Both came to the same.
        const LandBlock* const last = blockAt(End - 1, End - 1);
        // Only the last block is compared: scenes exactly, normals by their own IsEqual, and of
        // the terrain the first material and the green of the second colour, within 0.00001. At
        // the first vertex that differs the program ends with 1, since the times would then
        // compare different work.
        for (size_t i = 0; i < Vertices; i++) {
            const size_t flat = results.scenes.size() - Vertices + i;
            if (last->scenes[i] == results.scenes[flat] && last->normals[i].IsEqual(results.normals[flat]) &&
                last->terrainSurfaces[i].pairs[0].material == results.terrain[flat].pairs[0].material &&
                std::fabs(last->terrainSurfaces[i].secondColor.g - results.terrain[flat].secondColor.g) < 1e-5f) {
                continue;
            }
            std::printf("the peer did something else at vertex %zu\n", i);
            return 1;
        }
    }
    RgnData::ClearCurrent();
    std::filesystem::remove_all(folder);
}
