#pragma once

// A picture in memory.

#include <vector>

#include "platform/graphics/GraphicsImage.h"

namespace platform {

class MemoryImage final : public GraphicsImage {
public:
    explicit MemoryImage(const ImageDescription& what);

    bool IsLost() const override { return false; }
    GraphicsResult Lock(uint32_t level, uint32_t face, const PixelRect* rect, uint32_t flags,
                        LockedPixels& out) override;
    GraphicsResult Unlock(uint32_t level, uint32_t face) override;

    PixelView View(uint32_t level, uint32_t face) const;

private:
    struct Part {
        mutable std::vector<std::byte> bits;
        bool isLocked = false;
    };

    std::vector<Part> parts;  // the levels of the first face, then of the next
};

// Bytes from one row to the next of a picture in memory.
size_t MemoryPitch(const PixelLayout& layout, uint32_t width);

// Whether a rectangle of a level can be locked: it lies inside, and is no part of a compressed picture.
[[nodiscard]] bool CanLock(const ImageDescription& what, uint32_t level, const PixelRect& rect);

}  // namespace platform
