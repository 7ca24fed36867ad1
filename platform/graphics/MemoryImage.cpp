/*
 * Keeps the pixels of each level and face in a vector of its own and hands out pointers into them.
 * The constructor sizes these parts once, Lock checks its arguments, marks the part as locked and
 * points into it, and Unlock takes the mark off. View reaches the same memory without looking at
 * the mark.
 */
#include "platform/graphics/MemoryImage.h"

namespace platform {

// Rows are rounded up to a multiple of 4 bytes: 5 pixels of R8G8B8 take 15 bytes and get a pitch
// of 16.
size_t MemoryPitch(const PixelLayout& layout, uint32_t width) {
    return (PixelRowBytes(layout, width) + 3) & ~size_t{3};
}

bool CanLock(const ImageDescription& what, uint32_t level, const PixelRect& rect) {
    const PixelRect whole = what.LevelArea(level);
    return rect == whole ||
           (!rect.IsEmpty() && Intersect(rect, whole) == rect && !FindPixelLayout(what.code)->IsCompressed());
}

MemoryImage::MemoryImage(const ImageDescription& what)
    : GraphicsImage(what), parts(size_t{what.levels} * what.Faces()) {
    const PixelLayout& layout = *FindPixelLayout(what.code);
    for (size_t i = 0; i < parts.size(); i++) {
        // Levels run fastest: with 3 levels, part 4 is level 1 of face 1. View, Lock and Unlock
        // compute the same index from the other side.
        const auto level = static_cast<uint32_t>(i % what.levels);
        parts[i].bits.resize(MemoryPitch(layout, what.LevelWidth(level)) *
                             PixelRowCount(layout, what.LevelHeight(level)));
    }
}

PixelView MemoryImage::View(uint32_t level, uint32_t face) const {
    const uint32_t width = description.LevelWidth(level);
    return {description.code, width, description.LevelHeight(level),
            MemoryPitch(*FindPixelLayout(description.code), width),
            parts[face * description.levels + level].bits.data()};
}

GraphicsResult MemoryImage::Lock(uint32_t level, uint32_t face, const PixelRect* rect, uint32_t, LockedPixels& out) {
    if (level >= description.levels || face >= description.Faces()) return GraphicsResult::InvalidCall;
    Part& part = parts[face * description.levels + level];
    if (part.isLocked || (rect && !CanLock(description, level, *rect))) return GraphicsResult::InvalidCall;
    part.isLocked = true;
    const PixelView view = View(level, face);
    out = {view.bits, view.pitch};
    if (rect) {
        // In R5G6B5 with a width of 5 the pitch is 12, so left 3 and top 2 give 2 * 12 + 3 * 16 /
        // 8 = 30 bytes. A compressed picture passes CanLock only as a whole, so its offset is 0
        // and pixel rows are never mistaken for block rows.
        out.bits += static_cast<size_t>(rect->top) * view.pitch +
                    static_cast<size_t>(rect->left) * FindPixelLayout(view.code)->bits / 8;
    }
    return GraphicsResult::Ok;
}

GraphicsResult MemoryImage::Unlock(uint32_t level, uint32_t face) {
    if (level >= description.levels || face >= description.Faces()) return GraphicsResult::InvalidCall;
    Part& part = parts[face * description.levels + level];
    if (!part.isLocked) return GraphicsResult::InvalidCall;
    part.isLocked = false;
    return GraphicsResult::Ok;
}

}  // namespace platform
