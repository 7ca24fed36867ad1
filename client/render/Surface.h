#pragma once

// A picture of the data files, and the picture that textures, fonts, the cursor and screen captures are drawn into.
//
// A stored picture keeps its data as they are in the file until it is decoded, which happens once there is a device to
// draw with. From then on it is pixels in memory or, as a RenderSurface, on the device. All drawing goes through a
// SurfaceRect.

#include <memory>
#include <optional>
#include <vector>

#include "client/data/DataObject.h"
#include "client/render/DeviceResource.h"
#include "client/render/PixelFormat.h"
#include "client/render/SurfaceRect.h"

class RenderSurface;

class Surface : public DataObject, public DeviceResource {
public:
    static constexpr uint32_t Type = data_type::Surface;
    static constexpr uint32_t LockReadOnly = 2;

    explicit Surface(uint32_t dataType = Type) : type(dataType) {}
    ~Surface() override = default;

    uint32_t GetType() const override { return type; }
    bool Serialize(PackCursor& cursor) override;
    bool FinishLoad() override;
    void Reset() override;
    virtual RenderSurface* AsRenderSurface() { return nullptr; }

    // `allocate` makes the pixels too, all zero.
    [[nodiscard]] virtual bool Create(uint32_t newWidth, uint32_t newHeight, uint32_t formatCode, bool allocate);
    // For those who make data files: the data as they will be stored.
    void SetStored(uint32_t newWidth, uint32_t newHeight, uint32_t formatCode, std::vector<uint8_t> data) {
        stored = {newWidth, newHeight, PixelFormat(formatCode), std::move(data)};
    }
    // Turns the stored data into pixels. False without any, or without a device.
    [[nodiscard]] bool Decode();
    // The pixels of a rectangle, which lies inside; compressed pictures are locked whole. One lock at a time.
    [[nodiscard]] virtual bool Lock(const platform::PixelRect& rect, uint32_t flags, size_t& pitch, uint8_t*& bits);
    virtual void Unlock(bool markDirty);
    // The whole of another picture, converted and resampled to this one's format and size.
    [[nodiscard]] bool CopyFrom(Surface& source);
    // From a picture of heights; this one is A8R8G8B8 and the other R8G8B8, of one size.
    [[nodiscard]] bool MakeNormalMap(Surface& heights);
    [[nodiscard]] bool SaveJpeg(const PString& path);

    uint32_t Width() const { return width; }
    uint32_t Height() const { return height; }
    const PixelFormat& Format() const { return format; }
    uint64_t ByteSize() const { return format.ByteSize(width, height); }
    SurfaceRect FullRect() { return SurfaceRect(*this); }
    bool IsLocked() const { return isLocked; }
    void SetNormalMap(bool on) { isNormalMap = on; }

    // From now on, collects what is written through locks, for whoever shows the picture.
    void CollectDirt() { dirtyRegion.emplace(); }
    platform::Region TakeDirt();
    void AddDirt(const platform::PixelRect& rect);

protected:
    void SetSize(uint32_t newWidth, uint32_t newHeight, const PixelFormat& newFormat);

    uint32_t width = 0;
    uint32_t height = 0;
    PixelFormat format;
    std::vector<uint8_t> pixels;
    bool isLocked = false;

private:
    struct StoredPicture {
        uint32_t width = 0;
        uint32_t height = 0;
        PixelFormat format;
        std::vector<uint8_t> data;
    };
    // Pixels in the stored format, or R8G8B8 for a JPEG file.
    bool DecodeInto(Surface& target, const PixelFormat& imageFormat) const;
    uint32_t TargetCode(const PixelFormat& imageFormat) const;

    const uint32_t type;
    StoredPicture stored;
    bool isNormalMap = false;
    std::optional<platform::Region> dirtyRegion;
};
