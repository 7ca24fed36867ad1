/*
 * Reads and writes the record of a cell with the same code, and the cursor decides the direction.
 * Flags are made from the members, passed through the cursor and turned back into members. Cell
 * ids are stored without their block, which is taken from the position; so the position has to
 * pass first.
 */
#include "client/scene/world/CellRecord.h"

#include "core/PackFields.h"
#include "core/math/LandDefs.h"

namespace {

bool PackCellIds(PackCursor& cursor, std::vector<uint32_t>& ids, uint32_t count, uint32_t block) {
    // In block 0x12340000 the id 0x12340105 is stored as 0x0105, and reading puts the block back.
    std::vector<uint16_t> halves(ids.begin(), ids.end());  // of which the block is no part
    if (!PackElements(cursor, halves, count)) return false;
    if (!cursor.IsUnPacking()) return true;
    ids.clear();
    for (const uint16_t half : halves)
        ids.push_back(block | half);
    return true;
}

bool PackCellList(PackCursor& cursor, std::vector<uint32_t>& ids, uint32_t block) {
    auto count = static_cast<uint32_t>(ids.size());
    if (!PackCount(cursor, count, sizeof(uint16_t)) || !PackCellIds(cursor, ids, count, block)) return false;
    // Three ids take 6 bytes; this moves on to the boundary where the next part starts.
    cursor.Align();
    return true;
}

}  // namespace

bool CellPortal::Serialize(PackCursor& cursor, uint32_t cellId) {
    constexpr uint16_t Flag = 1, LeadsOutdoors = 2, HasStabList = 4;
    // The count is stored in 16 bits, where 65536 would turn into 0.
    if (stabList.size() > UINT16_MAX) return false;
    auto flags = static_cast<uint16_t>((flag ? Flag : 0) | (otherCell == Outdoors ? LeadsOutdoors : 0) |
                                       (stabList.empty() ? 0 : HasStabList));
    auto other = static_cast<uint16_t>(otherCell);
    if (!PackFields(cursor, flags, polygon, other, otherPortal)) return false;
    const uint32_t block = cellId & LandDefs::BlockMask;
    flag = flags & Flag;
    // The flag alone tells of outdoors, whatever the stored half says. Any other cell must be in
    // the same block, since only its lower half is kept.
    otherCell = flags & LeadsOutdoors ? Outdoors : block | other;
    if (flags & HasStabList) {
        auto count = static_cast<uint16_t>(stabList.size());
        if (!PackField(cursor, count) || !PackCellIds(cursor, stabList, count, block)) return false;
    }
    cursor.Align();
    return true;
}

bool CellRecord::Serialize(PackCursor& cursor, Position& position) {
    constexpr uint32_t SeesOutside = 1, HasEntities = 2, HasProperties = 4, BlocksView = 8, NeedsOutside = 16;
    // Parts whose flag is not set are not read at all, so old contents would remain. Clearing the
    // portals also makes resize create new ones with empty lists.
    if (cursor.IsUnPacking()) Reset();
    // Links alone are enough for the entities to be written.
    const bool hasEntities = !entities.entities.empty() || !entities.links.empty();
    uint32_t flags = (seesOutside ? SeesOutside : 0) | (hasEntities ? HasEntities : 0) |
                     (properties.Groups().empty() ? 0 : HasProperties) | (blocksView ? BlocksView : 0) |
                     (needsOutside ? NeedsOutside : 0);
    auto portalCount = static_cast<uint32_t>(portals.size());
    constexpr uint32_t SmallestPortal = 8;
    if (!position.Serialize(cursor) || !PackFields(cursor, flags, meshId) ||
        !PackCount(cursor, portalCount, SmallestPortal)) {
        return false;
    }
    seesOutside = flags & SeesOutside;
    blocksView = flags & BlocksView;
    needsOutside = flags & NeedsOutside;
    portals.resize(portalCount);
    for (CellPortal& portal : portals) {
        // A failure while reading leaves the record partly filled.
        if (!portal.Serialize(cursor, position.cellId)) return false;
    }
    const uint32_t block = position.cellId & LandDefs::BlockMask;
    // The order of these operands is the order of the stored data, and the first failure ends it.
    return PackCellList(cursor, stabList, block) && PackCellList(cursor, visibleCells, block) &&
           (!(flags & HasEntities) || entities.Serialize(cursor)) &&
           (!(flags & HasProperties) || properties.Serialize(cursor));
}

void CellRecord::Reset() {
    seesOutside = blocksView = needsOutside = false;
    meshId = 0;
    portals.clear();
    stabList.clear();
    visibleCells.clear();
    entities.Reset();
    properties.Clear();
}
