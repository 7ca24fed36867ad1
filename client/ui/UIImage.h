#pragma once

// A picture that elements show: an icon, a background, a cursor. It is drawn into the picture of a layer, by the
// processor. What the data files lack is shown as a grey square, so that it is seen.

#include "client/qualities/appearance/IconDesc.h"
#include "client/render/Surface.h"

class UIImage {
public:
    // How it is laid into its place: in its own size from the upper left corner on, again and again, unless it is
    // stretched or stands in the middle. The modes are those of layouts.
    struct Placing {
        bool isStretched = false;
        bool isCentered = false;
        uint32_t mode = 0;
        float alpha = 1;
    };

    UIImage() = default;
    explicit UIImage(DataID imageId);
    // Layers over each other, each in its colour. Empty when the first cannot be had.
    explicit UIImage(const IconDesc& layers);

    explicit operator bool() const { return static_cast<bool>(surface); }
    DataID Id() const { return id; }
    int32_t Width() const { return surface ? static_cast<int32_t>(surface->Width()) : 0; }
    int32_t Height() const { return surface ? static_cast<int32_t>(surface->Height()) : 0; }
    const RefHandle<Surface>& Pixels() const { return surface; }

    // Only what lies within `clip` is drawn; both in the target's pixels.
    void Draw(Surface& target, const platform::PixelRect& place, const platform::PixelRect& clip,
              const Placing& placing) const;

private:
    const RefHandle<Surface>& InSize(platform::Size size) const;

    DataID id = 0;
    RefHandle<Surface> surface;
    mutable RefHandle<Surface> stretched;
};
