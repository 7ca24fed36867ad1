#pragma once

// The land around the viewer: a square window of blocks, with the viewer's own in the middle. It moves on with him.
// Blocks that leave it stay loaded in a pool until they are needed for other land, the oldest first, so who turns back
// finds them as they were.
//
// Loading a block takes as long as a frame may take. So a window that has moved is filled in small steps (PrepareSome),
// the viewer's own block first, and then everything grows that stands there.
//
// The picture of the land derives from this, and is told through the virtual operations what becomes of the blocks.

#include <functional>
#include <memory>

#include "client/scene/world/LandscapeBlock.h"

class LandscapeGrid {
public:
    // How often blocks were loaded, found again in the pool, and let go into it.
    struct Counts {
        uint32_t loaded = 0, reused = 0, released = 0;
    };

    LandscapeGrid() = default;
    LandscapeGrid(const LandscapeGrid&) = delete;
    LandscapeGrid& operator=(const LandscapeGrid&) = delete;
    virtual ~LandscapeGrid();

    // Once. False when it is in use.
    [[nodiscard]] virtual bool Init();
    // For another region: new blocks, as large as its land says.
    virtual void Rebuild();
    virtual void Shutdown();
    // No block is around the viewer any more.
    virtual void Clear();
    // After a change of the land's records.
    virtual void FlushBlocks();
    // Of a vertex, in its block, and in all others that have it at their edge. They follow with the next
    // ApplyPendingEdits.
    virtual bool EditVertex(uint32_t cellId, int32_t x, int32_t y, LandEdit kind, uint32_t value);
    virtual void ApplyPendingEdits(LandEdit kind);
    // How far land is drawn, in blocks.
    virtual void SetDrawRadius(int32_t blocks) { drawRadius = blocks; }

    // Cell 0 clears it.
    void SetCenter(uint32_t cellId);
    uint32_t Center() const { return center; }
    int32_t Radius() const { return radius; }
    int32_t Side() const { return 2 * radius + 1; }
    int32_t DrawRadius() const { return drawRadius; }
    int32_t DrawSide() const { return 2 * drawRadius + 1; }
    // In columns from the west, each from the south; null beyond the edge of the world, and before a block has come.
    // Empty without a centre.
    const std::vector<LandscapeBlock*>& Window() const { return window; }
    const Counts& GetCounts() const { return counts; }

    // Null when they are not in the window.
    LandscapeBlock* FindBlock(uint32_t cellId) const;
    LandscapeBlock* FindBlockAt(int32_t cellX, int32_t cellY) const;
    LandCell* FindCell(uint32_t cellId) const;

    // Blocks, their rooms, and what stands on them: false when nothing is left to do.
    bool PrepareSome();
    void PrepareAllBlocks() {
        while (PrepareSome()) {
        }
    }
    // Rooms of the blocks that have theirs already come back at once.
    void LoadIndoorCells();
    void ReleaseAllIndoorCells();

    // How much of the sun the hills leave there, from 0 to 1; with things, also what stands around.
    virtual float GetLightAt(const Position& /*place*/, bool /*withThings*/) const { return 1; }
    // Another one whenever those answers have changed.
    uint32_t LightStamp() const { return lightStamp; }
    // What is heard from the land.
    void CollectAmbientSources(const std::function<void(uint32_t key, const Position& place)>& tell) const;

protected:
    // The centre lies in another block.
    virtual void OnCenterChanged(uint32_t /*cellId*/) {}
    // A block came into the window or left it.
    virtual void OnWindowChanged() {}

    uint32_t lightStamp = 1;

private:
    // Null when there is no such land.
    LandscapeBlock* AcquireBlock(DataID landBlockId);
    void ReleaseBlock(LandscapeBlock& block);
    void MoveWindow(uint32_t cellId);
    bool FillNextSlot();
    void LinkBlocks();

    uint32_t center = 0;
    int32_t radius = 1;
    int32_t drawRadius = 4;
    std::vector<std::unique_ptr<LandscapeBlock>> blocks;  // all that there are
    std::vector<LandscapeBlock*> window;
    std::vector<DataID> missing;        // what belongs there and has still to come, by its slot; 0 for none
    std::vector<LandscapeBlock*> pool;  // the one that left the window first stands first
    HashTable<DataID, LandscapeBlock*> blockTable{16};  // of the window
    std::vector<DataID> pendingEdits;
    Counts counts;
};
