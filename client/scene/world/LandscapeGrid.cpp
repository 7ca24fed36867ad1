/*
 * Keeps a square window of land blocks around a centre and passes blocks between it and a pool.
 * SetCenter lists the land that the new window needs, parks blocks that are no longer wanted,
 * keeps those that are, and loads the middle one at once; PrepareSome brings the rest, one step a
 * call. The window and the list of missing land run in parallel, slot by slot. A block is either
 * in the pool, or in the window and the lookup table, and both hold bare pointers to what the list
 * of blocks owns. Edits are written first and take effect with ApplyPendingEdits.
 */
#include "client/scene/world/LandscapeGrid.h"

#include <algorithm>

#include "client/data/Database.h"

LandscapeGrid::~LandscapeGrid() {
    LandscapeGrid::Shutdown();
}

bool LandscapeGrid::Init() {
    return window.empty();
}

// A block of the window has twice its place: so who turns back finds what he left.
void LandscapeGrid::Rebuild() {
    const auto isPooled = [this](const auto& block) { return std::ranges::find(pool, block.get()) != pool.end(); };
    // Only pooled blocks are dropped; one that is still in the window would live on, so Clear has
    // to come first for a full renewal.
    std::erase_if(blocks, isPooled);
    pool.clear();
    // With a radius of 1 the side is 3, which makes 18 blocks.
    for (int32_t i = 0; i < 2 * Side() * Side(); i++)
        pool.push_back(blocks.emplace_back(std::make_unique<LandscapeBlock>()).get());
}

void LandscapeGrid::Shutdown() {
    // Blocks go back to the pool before they are destroyed, so that neither the window nor the
    // table is left with dangling pointers.
    LandscapeGrid::Clear();
    pool.clear();
    blocks.clear();
}

void LandscapeGrid::Clear() {
    for (LandscapeBlock* block : std::exchange(window, {})) {
        if (block) ReleaseBlock(*block);
    }
    missing.clear();
    center = 0;
    OnWindowChanged();
}

void LandscapeGrid::SetCenter(uint32_t cellId) {
    if (cellId == 0) return Clear();
    // Steps within one block only update the centre. An empty window always has to be filled, even
    // for the same block.
    const bool isSameBlock = !window.empty() && LandDefs::SameBlock(center, cellId);
    center = cellId;
    if (isSameBlock) return;
    MoveWindow(cellId);
    // Told after the move, so whoever follows the centre already finds the new window.
    OnCenterChanged(cellId);
}

// Blocks that stay are only moved within the window.
void LandscapeGrid::MoveWindow(uint32_t cellId) {
    missing.clear();
    // The loops set the slot order: west to east, and south to north within a column. The offset
    // (0, 0) therefore lands in the middle, slot 4 of 9 with a radius of 1.
    for (int32_t x = -radius; x <= radius; x++) {
        for (int32_t y = -radius; y <= radius; y++)
            missing.push_back(LandDefs::LandBlockIdAtOffset(cellId, x, y));
    }
    // Blocks are let go before any is acquired, so the pool has them to offer.
    for (LandscapeBlock* block : window) {
        if (block && std::ranges::find(missing, block->BlockId()) == missing.end()) ReleaseBlock(*block);
    }
    window.clear();
    for (DataID& id : missing) {
        window.push_back(FindBlock(id));
        // A slot that is filled no longer counts as missing.
        if (window.back()) id = 0;
    }
    // The viewer's own block doesn't wait for PrepareSome. Its slot is cleared even if the land
    // can't be loaded, so it isn't tried again.
    if (const size_t middle = window.size() / 2; missing[middle])
        window[middle] = AcquireBlock(std::exchange(missing[middle], 0));
    LinkBlocks();
}

// Brings at most one block a call. True means that a slot was dealt with, even if no land came of
// it, so callers go on to the next.
bool LandscapeGrid::FillNextSlot() {
    const auto next = std::ranges::find_if(missing, [](DataID id) { return id != 0; });
    if (next == missing.end()) return false;
    LandscapeBlock* const block = AcquireBlock(std::exchange(*next, 0));
    window[static_cast<size_t>(next - missing.begin())] = block;
    if (block) LinkBlocks();
    return true;
}

// Things reach over the edges of blocks.
void LandscapeGrid::LinkBlocks() {
    for (LandscapeBlock* block : window) {
        if (block) block->PrepareLinks();
    }
    OnWindowChanged();
}

LandscapeBlock* LandscapeGrid::AcquireBlock(DataID landBlockId) {
    // A block that still has this land is taken first. Otherwise the front of the pool is used,
    // which left the window longest ago.
    auto found = std::ranges::find(pool, landBlockId, &LandscapeBlock::BlockId);
    const bool isReused = found != pool.end();
    if (!isReused) found = pool.begin();
    if (found == pool.end()) return nullptr;
    LandscapeBlock* const block = *found;
    if (isReused) {
        block->Show();
        counts.reused++;
    } else {
        block->Unload();
        // On failure the block has not left the pool yet, so it isn't lost.
        if (!block->SetBlock(landBlockId)) return nullptr;
        counts.loaded++;
    }
    pool.erase(found);
    blockTable.Insert(landBlockId, block);
    return block;
}

void LandscapeGrid::ReleaseBlock(LandscapeBlock& block) {
    // Taken out of the table while it still stands under its id; from here on FindBlock doesn't
    // see it.
    blockTable.Erase(block.BlockId());
    block.Hide();
    pool.push_back(&block);
    counts.released++;
}

// --- finding --------------------------------------------------------------------------------------------------------

LandscapeBlock* LandscapeGrid::FindBlock(uint32_t cellId) const {
    // Setting the index bits turns any cell of a block into the key of the block itself. Pooled
    // blocks are not in the table and give null.
    LandscapeBlock* const* const block = cellId ? blockTable.Find(cellId | LandDefs::LandBlockIndex) : nullptr;
    return block ? *block : nullptr;
}

LandscapeBlock* LandscapeGrid::FindBlockAt(int32_t cellX, int32_t cellY) const {
    return FindBlock(LandDefs::CellIdFromGlobalXY(cellX, cellY));
}

LandCell* LandscapeGrid::FindCell(uint32_t cellId) const {
    const LandscapeBlock* const block = FindBlock(cellId);
    return block ? block->GetCell(cellId) : nullptr;
}

// --- preparing ------------------------------------------------------------------------------------------------------

bool LandscapeGrid::PrepareSome() {
    if (FillNextSlot()) return true;
    // The middle block is finished before the others get a turn. After that any_of stops at the
    // first block that had work, which keeps each call to one step.
    if (LandscapeBlock* const middle = FindBlock(center); middle && middle->PrepareSome()) return true;
    return std::ranges::any_of(window, [](LandscapeBlock* block) { return block && block->PrepareSome(); });
}

void LandscapeGrid::LoadIndoorCells() {
    for (LandscapeBlock* block : window) {
        if (block) block->LoadIndoorCells();
    }
}

void LandscapeGrid::ReleaseAllIndoorCells() {
    for (LandscapeBlock* block : window) {
        if (block) block->ReleaseIndoorCells();
    }
}

void LandscapeGrid::CollectAmbientSources(const std::function<void(uint32_t key, const Position& place)>& tell) const {
    for (LandscapeBlock* block : window) {
        if (!block) continue;
        for (const LandscapeBlock::VertexFeature& feature : block->GetVertexFeatures())
            tell(feature.value, Position(block->BlockId(), Frame(feature.place, {})));
    }
}

// --- edits ----------------------------------------------------------------------------------------------------------

void LandscapeGrid::FlushBlocks() {
    // Pooled blocks would otherwise be found by their id and shown again with the old records.
    for (LandscapeBlock* block : pool)
        block->Unload();
    if (GetDatabase()) GetDatabase()->ReloadAllOfType(LandBlock::Type);
    for (LandscapeBlock*& block : window) {
        // Read before Reload, which may leave the block without its land, while the table still
        // needs the key.
        const DataID id = block ? block->BlockId() : 0;
        if (!block || block->Reload()) continue;
        blockTable.Erase(id);  // the land is gone
        // Put in front, so this block is taken before those whose land may still be wanted.
        pool.insert(pool.begin(), std::exchange(block, nullptr));
    }
}

bool LandscapeGrid::EditVertex(uint32_t cellId, int32_t x, int32_t y, LandEdit kind, uint32_t value) {
    int32_t cellX, cellY;
    if (!LandDefs::GetBlockCellXY(cellId, cellX, cellY)) return false;
    const int32_t last = LandDefs::BlockVertexIntervals();
    // Where the vertex lies in a block that is a step away; -1 when that does not have it.
    const auto seenFrom = [last](int32_t place, int32_t step) {
        // A vertex on the edge has another place in the neighbour. With a last index of 8, place 0
        // is 8 seen from the west and place 8 is 0 seen from the east, while place 3 isn't there
        // at all. A corner vertex is so written to up to four blocks.
        return step == 0 ? place : step < 0 && place == 0 ? last : step > 0 && place == last ? 0 : -1;
    };
    for (int32_t stepX = -1; stepX <= 1; stepX++) {
        for (int32_t stepY = -1; stepY <= 1; stepY++) {
            const int32_t thereX = seenFrom(x, stepX), thereY = seenFrom(y, stepY);
            LandscapeBlock* const block = FindBlock(LandDefs::LandBlockIdAtOffset(cellId, stepX, stepY));
            if (!block || thereX < 0 || thereY < 0) continue;
            block->EditVertex(thereX, thereY, kind, value);
            // Each block is noted once, however many of its vertices change before the edits are
            // applied.
            if (std::ranges::find(pendingEdits, block->BlockId()) == pendingEdits.end())
                pendingEdits.push_back(block->BlockId());
        }
    }
    // True says that the cell id was valid, not that a loaded block was changed.
    return true;
}

void LandscapeGrid::ApplyPendingEdits(LandEdit kind) {
    // The list is emptied first, so edits made while blocks respond wait for the next call. Blocks
    // that have left the window since are skipped.
    for (const DataID id : std::exchange(pendingEdits, {})) {
        if (LandscapeBlock* const block = FindBlock(id)) block->OnEvent(kind);
    }
}
