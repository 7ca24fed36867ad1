#pragma once

// The objects behind drawing handles. One table for the process leads from number to object; whoever uses an object
// holds it, so deleting its handle while it is selected harms nobody.

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/win/Drawing.h"
#include "platform/win/Surface.h"

namespace platform {

struct DrawObject {
    explicit DrawObject(DrawKind kind) : kind(kind) {}
    virtual ~DrawObject() = default;

    const DrawKind kind;
    bool permanent = false;  // stock and system objects
};

struct PenObject : DrawObject {
    explicit PenObject(Color color) : DrawObject(DrawKind::Pen), color(color) {}
    const Color color;  // NoColor draws nothing
};

// Rows as image files have them, in `words`. What is drawn from is `view`, 32 bits deep: the rows themselves for a
// bitmap of that depth, else a copy that is made anew after the rows or colours changed.
struct BitmapObject : DrawObject {
    explicit BitmapObject(ImageFormat format);

    const Surface& View();
    std::span<std::byte> Bits() { return std::as_writable_bytes(std::span(words)); }
    bool IsTarget() const { return format.bits == 32; }

    ImageFormat format;
    size_t stride;  // bytes
    std::vector<uint32_t> words;
    Surface view;
    bool viewIsCurrent = false;
};

struct BrushObject : DrawObject {
    explicit BrushObject(Color color) : DrawObject(DrawKind::Brush), color(color) {}
    explicit BrushObject(std::shared_ptr<BitmapObject> pattern)
        : DrawObject(DrawKind::Brush), color(NoColor), pattern(std::move(pattern)) {}

    Color color;  // NoColor without a pattern paints nothing
    const std::shared_ptr<BitmapObject> pattern;
};

struct PaletteObject : DrawObject {
    explicit PaletteObject(std::span<const Color> colors)
        : DrawObject(DrawKind::Palette), colors(colors.begin(), colors.end()) {}
    const std::vector<Color> colors;
};

struct PictureObject : DrawObject {  // an icon or a cursor
    PictureObject(DrawKind kind, Size size, Point hotSpot) : DrawObject(kind), picture(size), hotSpot(hotSpot) {}

    Surface picture;
    Point hotSpot;
    int32_t systemShape = -1;  // a SystemCursor that the desktop draws itself
};

struct ImageListObject : DrawObject {
    explicit ImageListObject(std::span<const DrawHandle> icons)
        : DrawObject(DrawKind::ImageList), icons(icons.begin(), icons.end()) {}
    const std::vector<DrawHandle> icons;
};

DrawHandle AddObject(std::shared_ptr<DrawObject> object);
std::shared_ptr<DrawObject> FindObject(DrawHandle handle);

template <class Object>
std::shared_ptr<Object> FindObject(DrawHandle handle) {
    return std::dynamic_pointer_cast<Object>(FindObject(handle));
}

}  // namespace platform
