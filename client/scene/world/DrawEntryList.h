#pragma once

// The cells that an object reaches into. The cells know the entries by their addresses, so entries stay in their place
// while they are linked, and leave their cells before they go.

#include <vector>

#include "client/physics/CollisionCell.h"

class CellBase;
class IWorldObject;

struct DrawEntry {
    IWorldObject* object = nullptr;
    CellBase* cell = nullptr;  // null while it is not loaded
    uint32_t seenFrame = 0;    // in which the object was last seen there
};

class DrawEntryList {
public:
    DrawEntryList() = default;
    DrawEntryList(const DrawEntryList&) = delete;
    DrawEntryList& operator=(const DrawEntryList&) = delete;
    ~DrawEntryList() { Clear(); }

    // In place of all others.
    void Link(IWorldObject& object, const CellArray& cells);
    void Clear();
    // There are cells, and all are loaded.
    bool IsWhole() const;

private:
    bool IsLinkedTo(const CellArray& cells) const;

    std::vector<DrawEntry> entries;
};
