#pragma once

// Pictures that a graphics device works with: textures with their levels, render targets, depth buffers, and plain
// pictures in memory. A GraphicsSurface names one level of one of them and keeps it alive.
//
// A picture in memory outlives its device. One in video memory is dead once its device is lost, reset or gone: every
// call on it then answers DeviceLost.

#include <cstdint>
#include <memory>
#include <utility>

#include "platform/graphics/GraphicsStates.h"
#include "platform/graphics/Pixels.h"
#include "platform/win/Geometry.h"

namespace platform {

struct ImageDescription {
    enum class Place : uint8_t { Memory, Video };
    enum class Use : uint8_t { Texture, RenderTarget, Depth };

    PixelCode code = PixelCode::A8R8G8B8;
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t levels = 1;  // 0: down to 1 x 1
    bool isCube = false;
    Place place = Place::Video;
    Use use = Use::Texture;
    uint32_t samples = 1;

    uint32_t Faces() const { return isCube ? 6 : 1; }
    uint32_t LevelWidth(uint32_t level) const { return width >> level ? width >> level : 1; }
    uint32_t LevelHeight(uint32_t level) const { return height >> level ? height >> level : 1; }
    PixelRect LevelArea(uint32_t level) const {
        return {0, 0, static_cast<int32_t>(LevelWidth(level)), static_cast<int32_t>(LevelHeight(level))};
    }
};

struct LockedPixels {
    std::byte* bits = nullptr;  // of the rectangle's first pixel
    size_t pitch = 0;
};

// Made by GraphicsDevice::CreateImage.
class GraphicsImage {
public:
    virtual ~GraphicsImage() = default;
    GraphicsImage(const GraphicsImage&) = delete;
    GraphicsImage& operator=(const GraphicsImage&) = delete;

    const ImageDescription& Description() const { return description; }
    bool IsInMemory() const { return description.place == ImageDescription::Place::Memory; }
    virtual bool IsLost() const = 0;

    virtual GraphicsResult Lock(uint32_t level, uint32_t face, const PixelRect* rect, uint32_t flags,
                                LockedPixels& out) = 0;
    virtual GraphicsResult Unlock(uint32_t level, uint32_t face) = 0;

protected:
    explicit GraphicsImage(const ImageDescription& what) : description(what) {}

    ImageDescription description;
};

class GraphicsSurface {
public:
    GraphicsSurface() = default;
    explicit GraphicsSurface(std::shared_ptr<GraphicsImage> picture, uint32_t levelIndex = 0, uint32_t faceIndex = 0)
        : image(std::move(picture)), level(levelIndex), face(faceIndex) {}

    explicit operator bool() const { return image != nullptr; }
    friend bool operator==(const GraphicsSurface&, const GraphicsSurface&) = default;

    GraphicsImage* Image() const { return image.get(); }
    uint32_t Level() const { return level; }
    uint32_t Face() const { return face; }
    PixelCode Code() const { return image->Description().code; }
    uint32_t Width() const { return image->Description().LevelWidth(level); }
    uint32_t Height() const { return image->Description().LevelHeight(level); }

    // The pixels of a rectangle, or of everything; compressed pictures are locked whole. One lock at a time.
    GraphicsResult Lock(LockedPixels& out, const PixelRect* rect = nullptr, uint32_t flags = 0) const {
        return image->Lock(level, face, rect, flags, out);
    }
    GraphicsResult Unlock() const { return image->Unlock(level, face); }

private:
    std::shared_ptr<GraphicsImage> image;
    uint32_t level = 0;
    uint32_t face = 0;
};

}  // namespace platform
