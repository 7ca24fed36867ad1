#pragma once

// A land block around the viewer: its ground, and all that stands on it. The grid (LandscapeGrid) has a few of these
// and sets them to other land as the viewer moves on.

#include "client/scene/world/DrawList.h"
#include "client/scene/world/IWorldObject.h"
#include "client/scene/world/LandscapeBlockBase.h"
#include "client/scene/world/ObjectQuadTree.h"
#include "client/scene/world/Scenery.h"
#include "core/IIDArrayRecord.h"

class LandscapeBlock final : public LandscapeBlockBase {
public:
    struct VertexFeature {
        uint32_t value;  // of the region's terrains: what is heard there
        Vector place;
    };

    LandscapeBlock() : scenery(*this) {}
    ~LandscapeBlock();

    // 0 while it has no land.
    DataID BlockId() const { return blockId; }
    // The cell at its south-west corner.
    int32_t CornerCellX() const { return cornerCellX; }
    int32_t CornerCellY() const { return cornerCellY; }
    const LandBlockInfo* BlockInfo() const { return blockInfo.Get(); }
    const Scenery& GetScenery() const { return scenery; }
    size_t ObjectCount() const { return staticObjects.size() + sceneryObjects.size(); }

    // --- its life, for the grid ---
    // False when there is no such land.
    [[nodiscard]] bool SetBlock(DataID landBlockId);
    void Unload();
    void Show();
    void Hide();
    bool Reload();
    void OnEvent(LandEdit kind);
    // Its rooms, and what stands here, in small steps: false when nothing is left to do.
    bool PrepareSome();
    // Blocks around it came or went: objects that reach over the edge are linked anew.
    void PrepareLinks() {
        linkedObjects = 0;
        areLinked = false;
    }
    bool IsPrepared() const { return areLinked; }
    // Those that were loaded before come back at once.
    void LoadIndoorCells();
    void ReleaseIndoorCells();

    // Any cell of a block names the one at the same place here; null for a room.
    LandCell* GetCell(uint32_t cellId) const;
    void AddMovingObject(IWorldObject& object);
    void RemoveMovingObject(IWorldObject& object);

    // --- the picture ---
    void UpdateVisibility(const ViewedFrom& view);
    void CollectDrawables(DrawList& list, const ViewedFrom& view, bool withObjects, bool withMoving);
    const std::vector<VertexFeature>& GetVertexFeatures();

    // --- questions; points are measured from the block's south-west corner ---
    bool IsOnRoad(const Vector& point) const;
    bool NearestVertex(const Vector& point, int32_t& x, int32_t& y) const;
    // Of the road, or of the ground; 0 when it is unknown.
    DataID SurfaceIdAt(const Vector& point) const;
    // What the region's waters say of the block's kind of water; 0 without water.
    DataID WaterTypeValue() const;
    // 0 when the point lies in no room of the block that is loaded.
    uint32_t FindIndoorCellAt(const Vector& point) const;
    // Follows the query's working ray over the land, from this block into the next ones.
    CellBase* CollidePathAcross(LOSParameters& query);
    void VisitCellsOfSphere(const Sphere& sphere, const DetectionParameters& query, DetectionProfiles& profiles,
                            DetectionReportGroup* group);
    // How much of each thing is hidden from whoever looks along the rays that are told of it: 1 is all.
    void ComputeOcclusion(const EtherealWeenieType& weenies, const EtherealPhysicsType& physics,
                          PackableHashTable<InstanceID, IIDArrayRecord>& things);

private:
    struct MovingObject {
        IWorldObject* object;
        uint32_t seenFrame = 0;
    };

    // Each does the next step of its kind, and answers false when there is none.
    bool LoadNextRoom();
    bool GrowNextColumn();
    bool MakeNextObjects();
    bool LinkNextObjects();
    void LinkBuildingCell(WorldCell& room);
    void InstantiateObject(const SceneryInstance& instance);
    void BuildObjectTree();
    void ReleaseContents();
    template <class Visit>
    void ForEachObject(Visit&& visit) const;
    bool IsShownOutdoors(const IWorldObject& object) const;

    // The way of the working ray inside this block.
    bool CollidePath(LOSParameters& query, LandCell::Doorway& doorway) const;

    DataID blockId = 0;
    int32_t cornerCellX = 0, cornerCellY = 0;
    RefHandle<LandBlockInfo> blockInfo;
    Scenery scenery;
    std::vector<std::unique_ptr<IWorldObject>> staticObjects, sceneryObjects;
    ObjectQuadTree objectTree;
    std::vector<MovingObject> movingObjects;
    std::vector<VertexFeature> vertexFeatures;

    // How far it is prepared.
    size_t loadedRooms = 0, madeInstances = 0, linkedObjects = 0;
    int32_t grownColumns = 0;
    bool areObjectsMade = false, areLinked = false;

    EtherealPhysicsType kindOfScenery;
    uint32_t seenFrame = 0;  // in which something of it was last in view
    double shownAt = 0;      // game time
};
