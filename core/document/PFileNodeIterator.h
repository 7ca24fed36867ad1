#pragma once

// A place among a node's children, for readers who take them one after the other or by name. Names are the children's
// values, without regard to case.

#include <cstdint>

#include "core/PString.h"
#include "core/document/PFileNode.h"

class PFileNodeIterator {
public:
    explicit PFileNodeIterator(const PFileNode& parent) : node(parent) {}

    // All answer null at the end.
    PFileNode* Current() const { return node.GetChild(index); }
    PFileNode* Next() {
        if (Current()) index++;
        return Current();
    }
    // The first child of that name, from the current one on.
    PFileNode* FindNamed(const PString& wanted) {
        name = wanted;
        while (Current() && !Current()->ValueIs(name.AsView()))
            index++;
        return Current();
    }
    PFileNode* NextNamed() { return Next() ? FindNamed(name) : nullptr; }

private:
    const PFileNode& node;
    uint32_t index = 0;
    PString name;
};
