#pragma once

// The shape of a land as steps, one on top of the other. A step knows where it works, and what it makes of the ground
// there:
//
//     add    [ along [ range ] heights [ 40 180 90 ] soft [ 400 ] ridges [ 0.8 600 6 ] ]
//     set    [ along [ river ] wide [ 60 ] soft [ 40 ] across [ 0 [ -2 ] 18 [ 1 ] 60 [ 8 ] ] ]
//
//     add                         the ground rises by that much
//     set                         it becomes that high
//     raise, lower                only where it is lower or higher
//     smooth                      it becomes as high as it is around there, by the mean of so many metres: over [ 60 ]
//
//     along [ LINE ]              near a line of the land, or on a closed one; without it, everywhere
//     wide [ 60 ]                 in full up to there; of two numbers, the first is for the right of the line
//     soft [ 40 ]                 and so much farther, ever less
//     bend [ 30 200 ]             no line is straight: it strays by 30 m, in waves of 200 m
//
//     height [ 12 ]               metres
//     heights [ 12 30 8 ]         one for each point of the line
//     across [ -9 [ 0 ] 9 [ 5 ] ] metres more by the distance from the line; the right of it is below 0
//     hills [ 9 420 5 ]           waves: 9 m high, 420 m long, with 5 finer ones on each
//     ridges [ 0.8 600 6 ]        crests, down to a fifth of the height between them, 600 m apart
//
// "rain [ 60000 ]" lets as many drops fall, which wash valleys out.

#include <map>
#include <string>

#include "core/document/PFileNode.h"
#include "tools/datamaker/kinds/land/LandField.h"

using LandLines = std::map<std::string, LandLine, std::less<>>;

// Where something lies: how much of it there is at a point, from 0 to 1.
class LandPlace {
public:
    struct Share {
        float share;
        LandLine::Near near;
    };

    // The keywords along, wide, soft and bend; false for another, or when it makes no sense.
    bool Read(PFileNode& keyword, const LandLines& lines);
    Share At(LandPoint point) const;
    const LandLine* Line() const { return line; }

private:
    const LandLine* line = nullptr;
    float wide[2] = {0, 0};  // to the right, to the left
    float soft = 0;
    float bend = 0;
    float bendLength = 100;
};

// False when something makes no sense, which is told at its node.
[[nodiscard]] bool ReadLines(PFileNode& node, LandLines& lines);
[[nodiscard]] bool ShapeLand(PFileNode& steps, const LandLines& lines, uint32_t seed, LandField& heights);
