#pragma once

// How the ground looks. A kind of ground has bands by slope, and in a band everything is drawn by weights at each
// vertex: textures, the masks by which they go over into others, and colours.

#include <array>
#include <set>

#include "client/data/DataObject.h"
#include "client/scene/land/LandRandom.h"
#include "client/scene/sky/PackedColor.h"

struct WeightedPair {
    uint32_t value = 0;  // an object's id
    float weight = 1;
    float repeat = 24;  // metres after which a texture begins anew

    bool Serialize(PackCursor& cursor);
};

// A colour for the land nearby and one for the far land, which vary together from vertex to vertex.
struct ColourVariation {
    struct Channel {
        float low = 0;  // at the most is added, below the middle and above it
        float high = 0;
        uint32_t exponent = 1;

        bool Varies() const { return low != 0 || high != 0; }
        // For a number from 0 to 1.
        float Offset(float drawn) const;
        bool Serialize(PackCursor& cursor);
    };

    PackedColor farColor;
    PackedColor nearColor;
    std::array<Channel, 3> channels;  // hue (0 to 6), saturation, value
    float weight = 1;

    bool Serialize(PackCursor& cursor);
};

// The choice for a vertex.
struct SurfaceRecord {
    struct Pair {
        DataID material = 0;
        float repeat = 0;
    };

    std::array<Pair, 3> pairs;
    // Where one corner of a square has this surface, two side by side, three, and two across.
    std::array<DataID, 4> masks{};
    RGBAColor firstColor;   // near
    RGBAColor secondColor;  // far
};
static_assert(sizeof(SurfaceRecord) == 72);

struct SurfaceBand {
    float slopeMin = 0;  // sines
    float slopeMax = 1;
    float value = 12;  // nothing heeds it, nor the words
    uint32_t wordA = 1;
    uint32_t wordB = 1;
    DataID surface = 0;
    WeightedList<ColourVariation> colours;
    std::array<WeightedList<WeightedPair>, 3> pairs;
    std::array<WeightedList<WeightedPair>, 4> masks;

    // At global vertex coordinates. False when the band lacks a texture or one of the first two masks.
    bool Resolve(uint32_t x, uint32_t y, SurfaceRecord& out) const;
    bool Serialize(PackCursor& cursor);

private:
    void ChooseColours(uint32_t x, uint32_t y, SurfaceRecord& out) const;
};

struct SurfaceEntry {
    uint32_t key = 0;
    uint32_t word = 0;
    std::vector<SurfaceBand> bands;

    // `slope` is the squared sine. The first band that holds it; null when none does.
    const SurfaceBand* FindBand(float slope) const;
    bool Resolve(float slope, uint32_t x, uint32_t y, SurfaceRecord& out) const {
        const SurfaceBand* const band = FindBand(slope);
        return band && band->Resolve(x, y, out);
    }
    DataID SurfaceIdFor(float slope) const {
        const SurfaceBand* const band = FindBand(slope);
        return band ? band->surface : 0;
    }
    bool Serialize(PackCursor& cursor);
};

class SfdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::SfdData;

    uint32_t word = 0;
    DataID baseTexture = 0;  // of the far land
    float baseScale = 1;
    DataID material = 0;  // of the far water
    DataID detailTexture = 0;
    float detailScale = 1;
    float detailScrollU = 0;
    float detailScrollV = 0;
    std::vector<SurfaceEntry> terrain;  // by the surface keys of the kinds of ground
    std::vector<SurfaceEntry> roads;    // by road codes

    // The first with the key; null when there is none.
    const SurfaceEntry* FindTerrain(uint32_t key) const { return Find(terrain, key); }
    const SurfaceEntry* FindRoad(uint32_t code) const { return Find(roads, code); }

    bool ResolveTerrain(uint32_t key, float slope, uint32_t x, uint32_t y, SurfaceRecord& out) const {
        const SurfaceEntry* const entry = FindTerrain(key);
        return entry && entry->Resolve(slope, x, y, out);
    }
    bool ResolveRoad(uint32_t code, float slope, uint32_t x, uint32_t y, SurfaceRecord& out) const {
        const SurfaceEntry* const entry = FindRoad(code);
        return entry && entry->Resolve(slope, x, y, out);
    }
    DataID TerrainSurfaceIdFor(uint32_t key, float slope) const {
        const SurfaceEntry* const entry = FindTerrain(key);
        return entry ? entry->SurfaceIdFor(slope) : 0;
    }
    DataID RoadSurfaceIdFor(uint32_t code, float slope) const {
        const SurfaceEntry* const entry = FindRoad(code);
        return entry ? entry->SurfaceIdFor(slope) : 0;
    }

    // True once for each kind of ground, so that what it lacks is told once.
    bool IsNewlyMissing(uint32_t terrainType) const { return missing.insert(terrainType).second; }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

private:
    mutable std::set<uint32_t> missing;

    static const SurfaceEntry* Find(const std::vector<SurfaceEntry>& entries, uint32_t key);
};
