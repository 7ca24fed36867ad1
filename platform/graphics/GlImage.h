#pragma once

// A picture in video memory: one texture with all its levels and faces.
//
// A driver that draws on the processor spends more on finding a compressed pixel than on all the rest of it. There
// compressed pictures are unpacked as they go up, and packed again when they are read.

#include <vector>

#include "platform/graphics/GlFormat.h"
#include "platform/graphics/GraphicsImage.h"
#include "platform/graphics/VideoMemory.h"

namespace platform {

class GlImage final : public GraphicsImage, public VideoObject {
public:
    // Null when the memory has no room.
    static std::shared_ptr<GlImage> Create(const ImageDescription& what, VideoMemory& memory);
    ~GlImage() override { Leave(); }

    bool IsLost() const override { return !IsAlive(); }
    // A lock works on a copy, which is read back first unless it is to be discarded, and written back by the unlock
    // unless it is only read.
    GraphicsResult Lock(uint32_t level, uint32_t face, const PixelRect* rect, uint32_t flags,
                        LockedPixels& out) override;
    GraphicsResult Unlock(uint32_t level, uint32_t face) override;

    GLenum Target() const;
    // Each has the pixels of the other afterwards, which is of the same kind.
    void Exchange(GlImage& other) { std::swap(name, other.name); }
    // Pixels of this picture's own format. `from` begins at the rectangle's corner.
    void Write(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& from);
    void Read(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& to) const;

private:
    struct OpenLock {
        uint32_t level, face;
        PixelRect area;
        bool isReadOnly;
        std::vector<std::byte> bits;
    };

    GlImage(const ImageDescription& what, const GlFormat& glFormat) : GraphicsImage(what), format(glFormat) {}
    bool IsUnpacked() const { return format.code != description.code; }
    void WritePlain(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& from);
    void ReadPlain(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& to) const;
    void DeleteName() override;
    std::vector<OpenLock>::iterator FindLock(uint32_t level, uint32_t face);
    // The lock's own copy of its pixels.
    PixelView View(OpenLock& lock) const;

    const GlFormat& format;
    std::vector<OpenLock> locks;
};

}  // namespace platform
