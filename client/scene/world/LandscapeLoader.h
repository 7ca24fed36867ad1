#pragma once

// Loads the world around the viewer, ahead of him and in the background: the land ring by ring, then the rooms and all
// that stands in the blocks around him. When that has come, the grid follows him.
//
// Who has just arrived has to wait for it (IsBusy); who walks never does, for his way begins in the middle of what is
// loaded.

#include "client/data/RequestCallback.h"
#include "client/scene/world/LandscapeGrid.h"

class LandscapeLoader final : private RequestCallback {
public:
    // Hears of every cell that the viewer comes to.
    class Observer {
    public:
        virtual ~Observer() = default;
        virtual void BeforeViewerCell() {}
        virtual void AfterViewerCell() {}
    };

    explicit LandscapeLoader(LandscapeGrid& landscape) : grid(landscape) {}
    ~LandscapeLoader() override { Clear(); }

    // Once a frame. Cell 0 lets go of everything.
    void UpdateViewer(const Position& viewer, bool hasArrived);
    bool IsBusy() const { return isBusy; }
    const Position& Viewer() const { return viewerPosition; }
    // The viewer's; null before it has come.
    CellBase* ViewerCell() const { return viewerCell.Get(); }

    void Clear();
    // And all blocks go.
    void Reset();
    void SetObserver(Observer* newObserver) { observer = newObserver; }
    // Every cell counts as one from which the land is seen.
    void SetOutdoorOverride(bool on) { outdoorOverride = on; }
    // What is heard from the land and the objects on it.
    void CollectAmbientSources(const std::function<void(uint32_t key, const Position& place)>& tell) const;

private:
    // What is asked for, one after the other: the viewer's room, the rooms around it, and, when the land is seen from
    // there, the land ring by ring, what is told of the blocks around him, and what stands in each.
    enum class Phase { Room, Neighbours, Rings, Information, Things, Done };

    void RequestArea(uint32_t cellId);
    void RequestNext();
    // Of the phase at hand, which then goes on. Answers how they are requested.
    uint32_t CollectNext(QualifiedDataIDSet& ids);
    void CollectNeighbours(QualifiedDataIDSet& ids);
    void CollectRing(int32_t distance, QualifiedDataIDSet& ids) const;
    // Of those that will be in the window.
    RefHandle<LandBlock> BlockAround(int32_t index) const;
    static void CollectThings(LandBlock& land, QualifiedDataIDSet& ids);
    static void Cancel(std::vector<uint32_t>& handles);
    void SetViewerCell(const Position& viewer);
    bool PrepareBlocks();
    void OnComplete(uint32_t handle, RequestStatus status, uint32_t userValue) override;

    LandscapeGrid& grid;
    Observer* observer = nullptr;
    uint32_t requestedCell = 0;
    Phase phase = Phase::Done;
    int32_t next = 0;  // ring or block of the phase
    // They keep their objects: those of the area that is loaded now, and of the one before.
    std::vector<uint32_t> requests, formerRequests;
    bool isBusy = false;
    RefHandle<CellBase> viewerCell;
    Position viewerPosition;
    bool outdoorOverride = false;
};
