#pragma once

// A texture: a picture with its levels, each half the size of the one before, on the graphics device.
//
// The levels of a stored texture are pictures of their own in the data files. They are fetched when the texture is made
// ready, brought onto the device and let go. A texture made at run time is drawn on, or into. Whatever the device loses
// comes back when it is next used: from the data files, or empty.

#include <memory>
#include <vector>

#include "client/data/DataObject.h"
#include "client/render/Surface.h"
#include "platform/graphics/GraphicsImage.h"

class Texture final : public DataObject, public DeviceResource {
public:
    static constexpr uint32_t Type = data_type::Texture;
    // How one is made; not both.
    static constexpr uint32_t RenderTarget = 1;
    static constexpr uint32_t InMemory = 2;  // to be copied from

    explicit Texture(uint32_t dataType = Type) : type(dataType) {}
    ~Texture() override { CountBytes(0); }

    // The bytes of all of them on the device.
    static uint64_t TotalBytes() { return totalBytes; }

    uint32_t GetType() const override { return type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool FinishLoad() override;
    bool PostLoad() override;
    void OnUnused() override;
    void Reset() override;
    // The other one then shares what is on the device.
    bool CopyTo(DataObject& target) const override;

    // Level count 0 goes down to a single pixel. `formatCode` is that of a PixelFormat.
    [[nodiscard]] bool Create2D(uint32_t newWidth, uint32_t newHeight, uint32_t levelCount, uint32_t formatCode,
                                uint32_t flags);
    [[nodiscard]] bool CreateCube(uint32_t edgeLength, uint32_t levelCount, uint32_t formatCode, uint32_t flags);
    // Every level of a texture in memory that is like this one.
    [[nodiscard]] bool UpdateFrom(Texture& source);
    // To draw on, or into. Null past the last level, for cubes and when it cannot be had. It is no longer part of the
    // texture once the device was lost: ask anew for each use.
    RefHandle<Surface> GetLevelSurface(uint32_t level);
    // Null when it cannot be had.
    platform::GraphicsImage* GetImage() { return Use() ? image.get() : nullptr; }

    bool ReleaseDeviceObject() override;
    bool Restore() override;

    uint32_t Width() const { return what.width; }
    uint32_t Height() const { return what.height; }
    bool IsCube() const { return what.isCube; }
    uint32_t LevelCount() const { return static_cast<uint32_t>(levels.size()); }
    // For those who make data files: the pictures from the largest to the smallest.
    void SetLevels(std::vector<DataID> surfaceIds) { levels = std::move(surfaceIds); }

private:
    static constexpr uint32_t LevelsAreStored = 2;

    bool Create(const platform::ImageDescription& wanted, uint32_t flags);
    bool CreateImage();
    bool CreateFromLevels(std::vector<RefHandle<Surface>>& surfaces);
    uint64_t ImageBytes() const;
    void CountBytes(uint64_t bytes);

    static inline uint64_t totalBytes = 0;

    const uint32_t type;
    uint32_t levelSource = LevelsAreStored;
    std::vector<DataID> levels;
    bool isReduced = false;  // to the detail that the user wants

    platform::ImageDescription what{.width = 0, .height = 0};
    std::shared_ptr<platform::GraphicsImage> image;
    uint64_t countedBytes = 0;
};

// With a reference for the caller; null for an id of another type.
RefHandle<Texture> GetTextureObject(DataID textureId);
