#pragma once

// Data objects name others as their parents, and nothing keeps such a chain from meeting itself. Whoever walks it hands
// the way that he came down with him:
//
//     void Table::Collect(const Ancestry* heirs) {
//         const Ancestry here{GetID(), heirs};
//         for (const DataID parent : parents)
//             if (!here.Contains(parent)) ...
//
// A chain that is too long ends as one that meets itself does.

#include "client/data/DataID.h"

struct Ancestry {
    static constexpr uint32_t MostLevels = 64;

    DataID id;
    const Ancestry* heirs = nullptr;  // who led here

    bool Contains(DataID wanted) const {
        uint32_t levels = 0;
        for (const Ancestry* each = this; each; each = each->heirs) {
            if (each->id == wanted || ++levels == MostLevels) return true;
        }
        return false;
    }
};
