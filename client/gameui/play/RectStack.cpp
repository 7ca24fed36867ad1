/*
 * Each rectangle is pushed out of the first taken one it meets, and again from its new place,
 * until nothing overlaps it or its moves are used up. Then its place counts as taken for those who
 * follow.
 */
#include "client/gameui/play/RectStack.h"

#include <algorithm>
#include <cstdlib>

using platform::PixelRect;
using platform::Point;

void RectStack::PushOut(PixelRect& rect, const PixelRect& obstacle, uint32_t& allowed) {
    const Point ways[] = {{obstacle.left - rect.right, 0},
                          {0, obstacle.top - rect.bottom},
                          {obstacle.right - rect.left, 0},
                          {0, obstacle.bottom - rect.top}};
    const auto length = [&](uint32_t way) { return std::abs(ways[way].x) + std::abs(ways[way].y); };
    uint32_t shortest = 4;
    for (uint32_t way = 0; way < 4; way++) {
        if (allowed >> way & 1 && (shortest == 4 || length(way) < length(shortest))) shortest = way;
    }
    rect = rect + ways[shortest];
    // Ways two apart are opposite: after left (0), right (2) is barred. Only an allowed way is
    // taken, so no pair loses both, and one is left for each call.
    allowed &= ~(1u << (shortest + 2) % 4);
}

bool RectStack::Place(PixelRect& rect) {
    uint32_t allowed = 0xF;
    for (int32_t i = 0; i < moves; i++) {
        if (Intersect(rect, screen).IsEmpty()) return false;
        const auto obstacle =
            std::ranges::find_if(rects, [&](const PixelRect& each) { return !Intersect(each, rect).IsEmpty(); });
        if (obstacle == rects.end()) break;
        PushOut(rect, *obstacle, allowed);
    }
    Push(rect);
    return true;
}
