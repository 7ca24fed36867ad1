/*
 * Set arithmetic on areas of pixels, held as a list of rectangles that do not overlap. Adding
 * first cuts the new rectangle out of the list and then appends it, so no pixel is held twice.
 * Subtracting leaves up to four pieces of a part, and clipping keeps the overlaps of both lists.
 * The order of the parts carries no meaning.
 */
#include "platform/win/Geometry.h"

#include <utility>

namespace platform {

namespace {

// What is left of `rect` without `hole`: bands above and below, pieces left and right.
void CutOut(const PixelRect& rect, const PixelRect& hole, std::vector<PixelRect>& out) {
    const PixelRect common = Intersect(rect, hole);
    if (common.IsEmpty()) return out.push_back(rect);
    // The bands take the full width and the side pieces only the height of the hole, so no two
    // pieces overlap. From 0,0,10,10 without 4,4,6,6 remain 0,0,10,4 and 0,4,4,6 and 6,4,10,6 and
    // 0,6,10,10.
    const PixelRect pieces[] = {{rect.left, rect.top, rect.right, common.top},
                                {rect.left, common.top, common.left, common.bottom},
                                {common.right, common.top, rect.right, common.bottom},
                                {rect.left, common.bottom, rect.right, rect.bottom}};
    for (const PixelRect& piece : pieces) {
        if (!piece.IsEmpty()) out.push_back(piece);
    }
}

bool FormOneRect(const PixelRect& a, const PixelRect& b) {
    const bool beside = a.top == b.top && a.bottom == b.bottom && (a.right == b.left || b.right == a.left);
    const bool stacked = a.left == b.left && a.right == b.right && (a.bottom == b.top || b.bottom == a.top);
    return beside || stacked;
}

}  // namespace

PixelRect Region::Bounds() const {
    PixelRect bounds;
    for (const PixelRect& part : parts)
        bounds = Around(bounds, part);
    return bounds;
}

bool Region::Contains(Point point) const {
    return std::any_of(parts.begin(), parts.end(), [&](const PixelRect& part) { return part.Contains(point); });
}

bool Region::Touches(const PixelRect& rect) const {
    return std::any_of(parts.begin(), parts.end(),
                       [&](const PixelRect& part) { return !Intersect(part, rect).IsEmpty(); });
}

void Region::Add(const PixelRect& rect) {
    if (rect.IsEmpty()) return;
    Subtract(rect);
    PixelRect whole = rect;
    for (size_t i = 0; i < parts.size();) {
        if (FormOneRect(parts[i], whole)) {
            whole = Around(whole, parts[i]);
            parts.erase(parts.begin() + static_cast<ptrdiff_t>(i));
            // The grown rectangle may now fit a part that was passed over before, so the search
            // starts again. It ends because each merge removes a part.
            i = 0;
        } else {
            ++i;
        }
    }
    parts.push_back(whole);
}

void Region::Add(const Region& other) {
    for (const PixelRect& part : other.parts)
        Add(part);
}

void Region::Subtract(const PixelRect& rect) {
    if (!Touches(rect)) return;
    std::vector<PixelRect> left;
    for (const PixelRect& part : parts)
        CutOut(part, rect, left);
    parts = std::move(left);
}

void Region::Subtract(const Region& other) {
    for (const PixelRect& part : other.parts)
        Subtract(part);
}

void Region::Clip(const PixelRect& rect) {
    Clip(Region(rect));
}

void Region::Clip(const Region& other) {
    std::vector<PixelRect> common;
    for (const PixelRect& part : parts) {
        // Neither list overlaps itself, so the common pieces cannot overlap either and need no
        // Add.
        for (const PixelRect& with : other.parts) {
            const PixelRect both = Intersect(part, with);
            if (!both.IsEmpty()) common.push_back(both);
        }
    }
    parts = std::move(common);
}

void Region::Move(Point by) {
    for (PixelRect& part : parts)
        part = part + by;
}

}  // namespace platform
