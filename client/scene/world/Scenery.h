#pragma once

// What stands on a land block: things that were put there, and what grows by itself.
//
// Nobody stores what grows. The land names a scene for each vertex, and a scene is a few rules: which things, how
// often, how far off, how turned and how large, and on what ground. All is drawn from the place alone (LandRandom), and
// nothing grows where another thing stands, so every client grows the same things in the same order, from whatever side
// its viewer comes.

#include <vector>

#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/ScnData.h"
#include "core/math/Cylinder.h"

class LandBlock;
class LandscapeBlock;

struct SceneryInstance {
    // Not a thing but the room that a scene or a rule took.
    bool isPlacementRecord = false;
    bool isGenerated = false;
    bool hasChildren = false;
    DataID objectId = 0;
    const EntityDesc* desc = nullptr;  // of what was put there; the block's information keeps it
    Frame frame;
    Vector scale{1, 1, 1};
    float radius = 0;
    bool radiusUsesZ = false;
    // What keeps others away; in its own axes.
    std::vector<BBox> boxes;
    std::vector<Cylinder> cylinders;
};

class Scenery {
public:
    // Of a block around the viewer, whose cells keep the small things.
    explicit Scenery(LandscapeBlock& owner) : block(&owner) {}
    // Of land that is only seen from afar: the same things stand in the same places, but for the small ones.
    Scenery() = default;

    const std::vector<SceneryInstance>& Instances() const { return instances; }
    void Clear() { instances.clear(); }
    void CreateInfoInstances(const LandBlockInfo& info);
    // The scenes of one column of vertices, so that a block can grow over several frames. Its scenes are prepared.
    void GenerateScenery(const LandBlock& onLand, int32_t column);

    // Whether something stands within the radius of a point.
    bool IsObstructed(const Vector& point, float radius, bool usesZ) const;

private:
    // Where a rule places something.
    struct Spot {
        uint32_t x, y;  // the vertex, counted through the world
        uint32_t seed;
        Position position;
        Vector scale{1, 1, 1};
        bool isForCell = false;  // small things, which the cell keeps
        uint32_t depth = 0;
    };
    // False only for what cannot be had; what does not fit is left out.
    bool ExpandScene(Spot spot, DataID sceneId, uint32_t& placed);
    bool PlaceDescriptor(Spot spot, const PlacementDesc& rule);
    // `placed` counts objects; those of a scene that stands in another one count there.
    bool PlaceEntry(const Spot& spot, const SceneEntry& entry, uint32_t& placed, uint32_t& placedByScene);
    bool TryPlace(Spot& spot, const PlacementDesc& rule, const Vector& newScale) const;
    bool CheckFootprint(const PlacementDesc& rule, const Frame& frame, const Vector& scale) const;
    void AddObject(const Spot& spot, DataID objectId);
    size_t AddPlacementRecord(const Spot& spot, const PlacementDesc* rule);
    void EndPlacementRecord(const Spot& spot, size_t index);

    LandscapeBlock* block = nullptr;
    const LandBlock* land = nullptr;  // on which it grows just now
    std::vector<SceneryInstance> instances;
    // For the vertex at hand. What only cells near the viewer keep takes none from the others, which grow afar, too.
    uint32_t scenesLeft = 0, cellScenesLeft = 0;
};
