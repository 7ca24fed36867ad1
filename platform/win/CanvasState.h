#pragma once

// What a canvas draws on and with. `clip` and `limit` are in pixels of the surface; `limit` is what the canvas began
// with, and `clip` never reaches beyond it. `touched` surrounds what was drawn, so that only that is shown anew.

#include <array>
#include <memory>
#include <vector>

#include "platform/win/DrawObjects.h"
#include "platform/win/FontObject.h"
#include "platform/win/Window.h"

namespace platform {

struct CanvasTarget {
    std::shared_ptr<Surface> surface;  // none: nothing can be drawn
    Point base;                        // where the canvas begins on it
    Size extent;
    Region visible;
    Window window;  // to be told what was drawn
};

struct CanvasSettings {
    Point origin;
    Region clip;
    std::array<uint32_t, static_cast<size_t>(CanvasValue::Count)> values{0xFFFFFF, Opaque, 1, 13, 1, 0, 0, 1};
    DrawHandle pen = Stock(StockObject::BlackPen);
    DrawHandle brush = Stock(StockObject::WhiteBrush);
    DrawHandle font = Stock(StockObject::SystemFont);
    DrawHandle palette = Stock(StockObject::DefaultPalette);
    std::shared_ptr<PenObject> penObject = FindObject<PenObject>(pen);
    std::shared_ptr<BrushObject> brushObject = FindObject<BrushObject>(brush);
    std::shared_ptr<FontObject> fontObject = FindObject<FontObject>(font);
};

struct CanvasState {
    CanvasTarget target;
    CanvasSettings now;
    std::vector<CanvasSettings> saved;
    PixelRect touched;
    DrawHandle bitmap;  // of a canvas in memory
    std::shared_ptr<BitmapObject> bitmapObject;

    uint32_t Value(CanvasValue which) const { return now.values[static_cast<size_t>(which)]; }
    Point Shift() const { return target.base + now.origin; }
};

// The layer's own way to canvases that programs cannot make.
class CanvasAccess {
public:
    static CanvasState& State(Canvas& canvas) { return *canvas.state; }
    static void Aim(Canvas& canvas, CanvasTarget target);
};

// Told by the window tree.
CanvasTarget ClientTarget(Window window);
CanvasTarget WholeTarget(Window window);  // with borders and scroll bars
void NoteDrawn(Window window, const Region& clip, const PixelRect& touched);

}  // namespace platform
