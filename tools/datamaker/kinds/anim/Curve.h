#pragma once

// Three numbers that change over a movement. Between two told times they go smoothly, and never beyond what was told:
//
//     [ 20 0 0 ]                          # always
//     [ 0 [ 20 0 0 ]  0.5 [ -20 0 0 ] ]   # from time to time

#include <vector>

#include "core/document/PFileNode.h"
#include "core/math/Vector.h"

class Curve {
public:
    // What is wrong is told at the node.
    void Read(const PFileNode& node, bool goesRound);

    bool IsTold() const { return !keys.empty(); }
    Vector At(float time) const;

private:
    struct Key {
        float time;
        Vector value;
        Vector slope;
    };
    void FindSlopes();
    // Of a curve that goes round, also those before the beginning and behind the end.
    Key KeyAt(int index) const;

    std::vector<Key> keys;
    bool isRound = false;
};
