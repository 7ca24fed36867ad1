#pragma once

// A place of the world: a room (WorldCell), or a square of the land (LandCell). It knows the objects that stand in it,
// and those that reach into it, and answers whoever moves or looks through it.
//
// Points and planes are in the coordinates of the cell's block.

#include <memory>

#include "client/data/DataObject.h"
#include "client/data/properties/PropertyCollection.h"
#include "client/physics/CollisionCell.h"
#include "client/scene/world/DrawEntryList.h"
#include "client/scene/world/ICellMember.h"
#include "core/HashTable.h"

class CellQuery;
class IWorldObject;
class LandCell;
class WorldCell;

class CellBase : public DataObject, public CollisionCell {
public:
    ~CellBase() override;

    Position position;  // its id, and where it stands

    uint32_t GetCellId() const override { return position.cellId; }
    // Null when it is one of the others.
    virtual WorldCell* AsIndoorCell() { return nullptr; }
    virtual LandCell* AsOutdoorCell() { return nullptr; }

    // --- what it is like ---
    virtual bool ContainsPoint(const Vector& point) const = 0;
    // False when there is no water.
    virtual bool GetWaterPlane(Plane& /*out*/) const { return false; }
    // 0 when it is unknown.
    virtual DataID GetSurfaceAt(const Vector& point) const = 0;
    // They face inside. False when the cell is not convex.
    virtual bool GetBoundingPlanes(DynArray<Plane>& planes) const = 0;
    // What the place is told to be. What was there of the same ids takes the new values.
    virtual void CollectProperties(PropertyCollection& out, const Position& place) const;

    // --- who comes by ---
    StepResult FindObjectCollisions(Transition& transition) override;
    // Adds the cell's neighbours that the query's box touches as well.
    virtual void CollectTouchedCells(CellQuery& query) = 0;
    // Follows the query's working ray, which is in the coordinates of this cell's block. Answers the cell in which it
    // goes on; null when it has ended, and the query tells how.
    virtual CellBase* TraceRay(LOSParameters& query) = 0;
    // Of the objects that reach into it; the nearest counts. True when one was hit.
    bool TestObjects(LOSParameters& query);
    void ForEachDrawObject(const DetectionParameters& query, DetectionProfiles& profiles, DetectionReportGroup* group);

    // --- for the viewer who is in it ---
    // Everything near that can be seen or reached from here.
    virtual void LoadNeighbours() = 0;
    virtual void ReleaseNeighbours() = 0;

    // --- objects ---
    void Enter(IWorldObject* object);
    void Leave(IWorldObject* object);
    const std::vector<IWorldObject*>& Objects() const { return objects; }
    void CollectObjects(std::vector<IWorldObject*>& out, bool dynamicOnly) const;
    // Those that belong to the cell itself; again when they are there, to link them to cells that have come since.
    virtual void CreateObjects() {}
    // The cell has come: objects that have waited for it enter, and those that reach into it are linked.
    void UpdateObjects();

    // Who reaches into it; for DrawEntryList.
    void AddObject(DrawEntry& entry);
    void RemoveObject(DrawEntry& entry);
    const std::vector<DrawEntry*>& StaticObjects() const { return staticObjects; }
    const std::vector<DrawEntry*>& DynamicObjects() const { return dynamicObjects; }
    // Nobody reaches into it any more, and what moves leaves.
    void DetachDrawEntries();
    // What moves leaves, until there is a cell again.
    void ReEnterObjects();
    // Before the cell becomes another one.
    void EmptyObjects();

    // --- watchers ---
    // Objects that hear who is there (ICellMember::OnCellMemberChange). Each addition needs a release of its own. False
    // for no id, and for one that does not watch.
    bool AddWatcher(InstanceID watcher);
    bool ReleaseWatcher(InstanceID watcher);
    // For an object that appears or hides in the cell.
    void NotifyWatchers(const ICellMember& object, CellChange change);

    // Before it goes.
    virtual void PrepareRelease();

protected:
    // Of the cell's own walls or ground.
    virtual StepResult FindEnvCollisions(Transition& transition) = 0;
    // Whoever keeps a list of the moving objects around.
    virtual void OnDynamicObject(IWorldObject& /*object*/, CellChange /*change*/) {}

private:
    StepResult CollideObjects(Transition& transition);
    static void Notify(InstanceID watcher, const ICellMember& member, CellChange change);

    std::vector<IWorldObject*> objects;
    std::vector<DrawEntry*> staticObjects, dynamicObjects;
    std::unique_ptr<HashTable<InstanceID, uint32_t>> watchers;  // with the number of their additions
};
