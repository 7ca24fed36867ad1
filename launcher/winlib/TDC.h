#pragma once

// Canvases that put back what was changed on them: the first object of each kind that was replaced, and each value as
// it was before its first change.

#include <array>
#include <memory>
#include <optional>
#include <utility>

#include "launcher/winlib/TGdiObject.h"
#include "platform/win/Window.h"

namespace launcher {

class TDC {
public:
    // A canvas that came with a message.
    explicit TDC(platform::Canvas& given, platform::Size extent = {}) : canvas(&given), extent(extent) {}
    TDC(const TDC&) = delete;
    TDC& operator=(const TDC&) = delete;
    virtual ~TDC() { RestoreAll(); }

    platform::Canvas& Canvas() const { return *canvas; }
    platform::Canvas* operator->() const { return canvas; }
    int32_t Width() const { return Extent().width; }
    int32_t Height() const { return Extent().height; }

    // Answers the earlier object.
    platform::DrawHandle SelectObject(const TGdiObject& object);
    uint32_t SetBkColor(platform::Color color) { return Set(platform::CanvasValue::BackColor, color); }
    uint32_t SetBkMode(uint32_t mode) { return Set(platform::CanvasValue::BackMode, mode); }
    uint32_t SetPolyFillMode(uint32_t mode) { return Set(platform::CanvasValue::PolygonFill, mode); }
    uint32_t SetROP2(uint32_t operation) { return Set(platform::CanvasValue::RasterOperation, operation); }
    uint32_t SetStretchBltMode(uint32_t mode) { return Set(platform::CanvasValue::StretchMode, mode); }
    uint32_t SetTextColor(platform::Color color) { return Set(platform::CanvasValue::TextColor, color); }
    uint32_t SetTextAlign(uint32_t align) { return Set(platform::CanvasValue::TextAlign, align); }
    uint32_t SetMapMode(uint32_t mode) { return Set(platform::CanvasValue::MapMode, mode); }
    // Puts the values back; objects stay selected until the end.
    void Restore();

protected:
    TDC() = default;
    void Own(std::unique_ptr<platform::Canvas> made, platform::Size size = {}) {
        owned = std::move(made);
        canvas = owned.get();
        extent = size;
    }
    void Use(platform::Canvas& ready) { canvas = &ready; }
    // Before the canvas goes.
    void RestoreAll();

private:
    platform::Size Extent() const { return extent == platform::Size{} ? canvas->Extent() : extent; }
    uint32_t Set(platform::CanvasValue which, uint32_t value);

    std::unique_ptr<platform::Canvas> owned;
    platform::Canvas* canvas = nullptr;
    platform::Size extent;
    std::array<std::optional<uint32_t>, static_cast<size_t>(platform::CanvasValue::Count)> earlierValues;
    std::array<platform::DrawHandle, static_cast<size_t>(platform::DrawKind::Bitmap) + 1> earlierObjects{};
};

// The damage of a window, in the handler of its paint message.
class TPaintDC : public TDC {
public:
    explicit TPaintDC(platform::Window window, uintptr_t given = 0) {
        Own(std::make_unique<platform::PaintCanvas>(window, given), window.ClientRect().Extent());
    }
    ~TPaintDC() override { RestoreAll(); }
};

class TWindowDC : public TDC {
public:
    explicit TWindowDC(platform::Window window) { Own(std::make_unique<platform::Canvas>(window)); }
    ~TWindowDC() override { RestoreAll(); }
};

// As large as the screen, to measure for it. Nothing can be drawn over other programs.
class TScreenDC : public TDC {
public:
    TScreenDC();
    ~TScreenDC() override { RestoreAll(); }
};

class TMemoryDC : public TDC {
public:
    explicit TMemoryDC(const TDC* like = nullptr);
    ~TMemoryDC() override { RestoreAll(); }
};

// One of two canvases that are kept ready, or one of its own when both are in use.
class TCachedMemoryDC : public TDC {
public:
    TCachedMemoryDC();
    ~TCachedMemoryDC() override;

private:
    size_t place;  // in the cache, or past its end
};

}  // namespace launcher
