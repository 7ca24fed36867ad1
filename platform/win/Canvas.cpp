/*
 * Draws fills, lines, pictures and copies of pixels onto a surface that belongs to a bitmap or
 * comes with a window's target. Callers give canvas coordinates; adding Shift(), the target's base
 * plus the origin, turns them into surface pixels. The drawing here ends in ForParts, which cuts
 * the shape to the clip, hands the remaining parts to a small pixel function and widens `touched`.
 * When the canvas is destroyed, `touched` is reported to its window. Pens, brushes, origin and
 * clip live in `now`, which Save and Restore push and pop as a whole.
 */
#include <cmath>
#include <utility>

#include "platform/win/CanvasState.h"

namespace platform {

namespace {

// Calls `draw` with each part of a rectangle that may be drawn on, in pixels of the surface.
template <class Draw>
void ForParts(CanvasState& state, const PixelRect& rect, Draw&& draw) {
    if (!state.target.surface || rect.IsEmpty()) return;
    // With base {10, 20} and origin {5, 0}, the canvas rectangle 0,0,4,4 becomes 15,20,19,24 on
    // the surface.
    const PixelRect place = rect + state.Shift();
    // The clip is the one bound applied here: rows and columns are not compared with the surface's
    // size, so a clip must stay within the surface.
    for (const PixelRect& part : state.now.clip.Parts()) {
        const PixelRect common = Intersect(part, place);
        if (common.IsEmpty()) continue;
        draw(*state.target.surface, common);
        // One rectangle around everything drawn so far: two dots in opposite corners make it cover
        // the whole area between them.
        state.touched = Around(state.touched, common);
    }
}

// `pixelAt` receives the old pixel and its place on the surface, not on the canvas, so callers
// that need canvas coordinates subtract Shift() themselves.
template <class PixelAt>
void SetPixels(Surface& surface, const PixelRect& part, PixelAt&& pixelAt) {
    for (int32_t y = part.top; y < part.bottom; ++y) {
        uint32_t* const row = surface.Row(y);
        for (int32_t x = part.left; x < part.right; ++x)
            row[x] = pixelAt(row[x], x, y);
    }
}

void FillPart(Surface& surface, const PixelRect& part, uint32_t pixel) {
    for (int32_t y = part.top; y < part.bottom; ++y) {
        uint32_t* const row = surface.Row(y);
        std::fill(row + part.left, row + part.right, pixel);
    }
}

// Works on all 32 bits at once, the top byte included. Erase keeps the source bits where the
// target has none: target 0xFF00FF00 with source 0xFFFFFFFF gives 0x00FF00FF.
constexpr uint32_t Combine(Blit how, uint32_t target, uint32_t source) {
    switch (how) {
        case Blit::And: return target & source;
        case Blit::Paint: return target | source;
        case Blit::Invert: return target ^ source;
        case Blit::Erase: return source & ~target;
        case Blit::Blackness: return 0xFF000000;
        case Blit::Whiteness: return 0xFFFFFFFF;
        case Blit::Copy:
        case Blit::PatternCopy: break;
    }
    return source;
}

// Turns a distance from a shape's edge, in pixels and negative inside, into a cover of 0 to 255
// that fades over one pixel: -0.5 gives 255, 0 gives 128 and 0.5 gives 0.
uint32_t CoverOf(double distance) {
    return static_cast<uint32_t>(std::clamp(0.5 - distance, 0.0, 1.0) * 255 + 0.5);
}

// How far a pixel's middle lies outside a rectangle with round corners.
double OutsideRound(const PixelRect& rect, double radius, int32_t x, int32_t y) {
    const double halfWidth = rect.Width() / 2.0;
    const double halfHeight = rect.Height() / 2.0;
    // Measuring from the middle with abs folds the four corners into one. For a rectangle 10 wide
    // at left 0 with radius 3, x = 0 gives |0.5 - 5| - 5 + 3 = 2.5; a positive value means that
    // the column lies within reach of a corner.
    const double dx = std::abs(x + 0.5 - rect.left - halfWidth) - halfWidth + radius;
    const double dy = std::abs(y + 0.5 - rect.top - halfHeight) - halfHeight + radius;
    // The first term is the distance from the corner circle's middle, the second the depth within
    // the straight part. With dx and dy both 2.5 and radius 3 the result is about 0.54, just
    // outside; with -1.5 and -0.5 it is -3.5, well inside.
    return std::hypot(std::max(dx, 0.0), std::max(dy, 0.0)) + std::min(std::max(dx, dy), 0.0) - radius;
}

}  // namespace

void CanvasAccess::Aim(Canvas& canvas, CanvasTarget target) {
    CanvasState& state = *canvas.state;
    // The clip is copied before `target` is moved from; the other way round it would be read from
    // an emptied object. Pens, origin and values stay as they were.
    state.now.clip = target.visible;
    state.target = std::move(target);
}

// A canvas in memory starts on a bitmap of one pixel that such canvases share and that is made at
// the first use. Selecting another bitmap returns this one's handle, so a caller can put it back.
Canvas::Canvas() : state(std::make_unique<CanvasState>()) {
    static const DrawHandle onePixel = [] {
        const DrawHandle bitmap = CreateBitmap(Size{1, 1});
        FindObject(bitmap)->permanent = true;
        return bitmap;
    }();
    Select(onePixel);
}

Canvas::Canvas(Window window) : state(std::make_unique<CanvasState>()) {
    CanvasAccess::Aim(*this, ClientTarget(window));
}

Canvas::~Canvas() {
    if (state->target.window && !state->touched.IsEmpty()) {
        // Passes the full visible region rather than the present clip, which may be narrower now
        // than when the drawing was done. A canvas in memory has no window and reports nothing.
        NoteDrawn(state->target.window, state->target.visible, state->touched);
    }
}

Size Canvas::Extent() const {
    return state->target.extent;
}

Window Canvas::Target() const {
    return state->target.window;
}

// Answers the handle selected before, so that callers can select it again later. An unknown
// handle, or a kind that cannot be selected, changes nothing and gives an empty handle.
DrawHandle Canvas::Select(DrawHandle handle) {
    const auto object = FindObject(handle);
    if (!object) return {};
    CanvasSettings& now = state->now;
    // Handle and object are replaced together, and the shared pointer keeps the object alive while
    // it is selected. The static cast relies on the switch below having matched the object's kind
    // to the slot.
    const auto exchange = [&](DrawHandle& slot, auto& slotObject) {
        slotObject = std::static_pointer_cast<std::remove_reference_t<decltype(*slotObject)>>(object);
        return std::exchange(slot, handle);
    };
    switch (object->kind) {
        case DrawKind::Pen: return exchange(now.pen, now.penObject);
        case DrawKind::Brush: return exchange(now.brush, now.brushObject);
        case DrawKind::Font: return exchange(now.font, now.fontObject);
        case DrawKind::Palette: return std::exchange(now.palette, handle);
        case DrawKind::Bitmap: break;
        default: return {};
    }
    // A surface without a bitmap object came from elsewhere, such as a window, and cannot be
    // swapped for a bitmap. A new canvas has neither, so its first bitmap passes.
    if (state->target.surface && !state->bitmapObject) return {};
    const DrawHandle earlier = exchange(state->bitmap, state->bitmapObject);
    BitmapObject& bitmap = *state->bitmapObject;
    const PixelRect area = PixelRect::Of({}, bitmap.format.size);
    // The surface lives in the bitmap, which the pointer keeps. Only bitmaps like the screen can be drawn on.
    CanvasTarget target{{state->bitmapObject, const_cast<Surface*>(&bitmap.View())}, {}, area.Extent(), {}, {}};
    // For other bitmaps `visible` stays empty, so drawing finds no parts of the clip. GetPixel and
    // Stretch can still read them, because reading looks at the surface and not at the clip.
    if (bitmap.IsTarget()) target.visible = area;
    // Aiming also sets the clip back to the whole visible area, so clips set before a bitmap is
    // selected do not carry over to it, while the origin does.
    CanvasAccess::Aim(*this, std::move(target));
    return earlier;
}

DrawHandle Canvas::Selected(DrawKind kind) const {
    switch (kind) {
        case DrawKind::Pen: return state->now.pen;
        case DrawKind::Brush: return state->now.brush;
        case DrawKind::Font: return state->now.font;
        case DrawKind::Palette: return state->now.palette;
        case DrawKind::Bitmap: return state->bitmap;
        default: return {};
    }
}

uint32_t Canvas::Value(CanvasValue which) const {
    return state->Value(which);
}

// Answers the old value, which lets a caller put it back. The index is not checked, so `which`
// must be below Count.
uint32_t Canvas::SetValue(CanvasValue which, uint32_t value) {
    return std::exchange(state->now.values[static_cast<size_t>(which)], value);
}

Point Canvas::Origin() const {
    return state->now.origin;
}

Point Canvas::SetOrigin(Point origin) {
    // The clip does not move along, since it is kept in surface pixels: the same pixels stay open
    // to drawing, but they now have other canvas coordinates.
    return std::exchange(state->now.origin, origin);
}

void Canvas::ClipTo(const PixelRect& rect) {
    // Clipping here can only narrow what is open; SetClip or Restore is needed to widen it again.
    state->now.clip.Clip(rect + state->Shift());
}

void Canvas::ClipTo(const Region& region) {
    Region moved = region;
    moved.Move(state->Shift());
    state->now.clip.Clip(moved);
}

void Canvas::ClipOut(const PixelRect& rect) {
    state->now.clip.Subtract(rect + state->Shift());
}

Region Canvas::Clip() const {
    Region clip = state->now.clip;
    // Undoes the shift, so the answer is in canvas coordinates. Given back to SetClip under the
    // same shift, it restores the same clip.
    clip.Move(Point{} - state->Shift());
    return clip;
}

void Canvas::SetClip(const Region& region) {
    // Starting from the visible area lets the new clip be wider than the present one, yet never
    // wider than the target allows.
    state->now.clip = state->target.visible;
    ClipTo(region);
}

void Canvas::Save() {
    // Covers the settings alone: the selected bitmap, the target and `touched` are not saved, so a
    // Restore does not bring an earlier bitmap back.
    state->saved.push_back(state->now);
}

void Canvas::Restore() {
    // A Restore without a matching Save does nothing.
    if (state->saved.empty()) return;
    state->now = std::move(state->saved.back());
    state->saved.pop_back();
}

Color Canvas::GetPixel(Point point) const {
    const Point place = point + state->Shift();
    const auto& surface = state->target.surface;
    // Reads are bound by the surface and not by the clip, so a pixel that may not be drawn on can
    // still be read. Outside the surface the answer is NoColor.
    return surface && surface->Area().Contains(place) ? ToColor(surface->At(place)) : NoColor;
}

void Canvas::SetPixel(Point point, Color color) {
    Fill(PixelRect::Of(point, {1, 1}), color);
}

void Canvas::Fill(const PixelRect& rect, Color color) {
    // NoColor stands for "draw nothing", which lets Rectangle and Frame pass on the colour of an
    // invisible pen without asking first.
    if (color == NoColor) return;
    ForParts(*state, rect, [&](Surface& surface, const PixelRect& part) { FillPart(surface, part, ToPixel(color)); });
}

void Canvas::Fill(const PixelRect& rect, DrawHandle brush) {
    if (const auto object = FindObject<BrushObject>(brush)) FillWith(rect, *object);
}

void Canvas::FillWith(const PixelRect& rect, const BrushObject& brush) {
    if (!brush.pattern) return Fill(rect, brush.color);
    const Surface& pattern = brush.pattern->View();
    const Size size = pattern.Extent();
    // The pattern is anchored at the canvas origin and not at the rectangle, so two fills side by
    // side join without a seam.
    const Point start = state->Shift();
    // The remainder in C++ keeps the sign, so it is taken twice: -3 with range 8 gives -3, then 5.
    // The pattern must not be empty, as `range` is a divisor.
    const auto wrap = [](int32_t value, int32_t range) { return (value % range + range) % range; };
    ForParts(*state, rect, [&](Surface& surface, const PixelRect& part) {
        SetPixels(surface, part, [&](uint32_t, int32_t x, int32_t y) {
            return pattern.At({wrap(x - start.x, size.width), wrap(y - start.y, size.height)}) | 0xFF000000;
        });
    });
}

void Canvas::Frame(const PixelRect& rect, Color color) {
    // The top and bottom rows take the full width and the sides leave the corners out. For 0,0,5,4
    // the rows are y = 0 and y = 3, and the sides cover y = 1 and 2.
    Fill({rect.left, rect.top, rect.right, rect.top + 1}, color);
    Fill({rect.left, rect.bottom - 1, rect.right, rect.bottom}, color);
    Fill({rect.left, rect.top + 1, rect.left + 1, rect.bottom - 1}, color);
    Fill({rect.right - 1, rect.top + 1, rect.right, rect.bottom - 1}, color);
}

void Canvas::Rectangle(const PixelRect& rect) {
    const bool framed = state->now.penObject->color != NoColor;
    // With a visible pen the fill stays one pixel inside, where the frame will not cover it. With
    // a NoColor pen it takes the whole rectangle and Frame draws nothing.
    FillWith(framed ? rect.Inset(1) : rect, *state->now.brushObject);
    Frame(rect, state->now.penObject->color);
}

// Each stretch leaves out its end point, which the next one draws as its start. The very last
// point therefore stays undrawn, and fewer than two points draw nothing.
void Canvas::Polyline(std::span<const Point> points) {
    const Color color = state->now.penObject->color;
    for (size_t i = 1; i < points.size(); ++i) {
        const Point from = points[i - 1];
        const Point way = points[i] - from;
        const int32_t steps = std::max(std::abs(way.x), std::abs(way.y));
        // From (2,5) to (6,5) the last pixel is x = 5 and the strip is 2,5,6,6. Backwards, from
        // (6,5) to (2,5), the last pixel is x = 3 and the strip is 3,5,7,6.
        if (way.x == 0 || way.y == 0) {  // a filled strip, without the end
            const Point last{from.x + (way.x > 0   ? way.x - 1
                                       : way.x < 0 ? way.x + 1
                                                   : 0),
                             from.y + (way.y > 0   ? way.y - 1
                                       : way.y < 0 ? way.y + 1
                                                   : 0)};
            // Two equal points have no length; without this test the strip would still be one
            // pixel large.
            if (steps > 0) {
                Fill({std::min(from.x, last.x), std::min(from.y, last.y), std::max(from.x, last.x) + 1,
                      std::max(from.y, last.y) + 1},
                     color);
            }
            continue;
        }
        // One pixel for each step along the longer axis, so the line has no gaps. A way of (4,2)
        // draws (0,0), (1,1), (2,1) and (3,2), since lround takes halves away from zero.
        for (int32_t step = 0; step < steps; ++step) {
            const auto along = [&](int32_t length) {
                return static_cast<int32_t>(std::lround(double(length) * step / steps));
            };
            SetPixel(from + Point{along(way.x), along(way.y)}, color);
        }
    }
}

void Canvas::DottedFrame(const PixelRect& rect) {
    const uint32_t pixel = ToPixel(state->Value(CanvasValue::TextColor));
    const PixelRect inner = rect.Inset(1) + state->Shift();
    ForParts(*state, rect, [&](Surface& surface, const PixelRect& part) {
        SetPixels(surface, part, [&](uint32_t under, int32_t x, int32_t y) {
            // Dots fall where x + y is even on the surface, not in the frame, so frames that meet
            // on one surface keep a common rhythm. The inside and the gaps return the old pixel.
            return inner.Contains({x, y}) || (x + y) % 2 != 0 ? under : pixel;
        });
    });
}

void Canvas::Copy(const PixelRect& target, const Canvas& source, Point from, Blit how) {
    Stretch(target, source, PixelRect::Of(from, target.Extent()), how);
}

void Canvas::Stretch(const PixelRect& target, const Canvas& source, const PixelRect& from, Blit how) {
    const auto& origin = source.state->target.surface;
    if (!origin || target.IsEmpty() || from.IsEmpty()) return;
    const PixelRect wanted = from + source.state->Shift();
    // `wanted` may reach beyond the source; `there` is the part that has pixels. If nothing is
    // left nothing is drawn, otherwise the missing places count as black.
    const PixelRect there = Intersect(wanted, origin->Area());
    if (there.IsEmpty()) return;
    // A copy, when a surface is copied onto itself.
    Surface copy;
    const Surface* pixels = origin.get();
    // Without the copy, moving a picture down by one row would write row 1 and then read it again
    // for row 2. The copy has the full extent so that coordinates stay the same, but only `there`
    // is taken over, and reads keep within it.
    if (origin == state->target.surface) {
        copy = Surface(origin->Extent());
        copy.Take(*origin, there);
        pixels = &copy;
    }
    const PixelRect place = target + state->Shift();
    const bool sameSize = target.Extent() == from.Extent();
    // Whole rows can be copied only when the complete source exists, because this path does not
    // check single pixels.
    if (sameSize && how == Blit::Copy && there == wanted) {
        // Added to a target pixel this gives its source pixel: with source corner (10,0) and
        // target corner (30,5) it is (-20,-5), so (32,7) reads (12,2).
        const Point shift = wanted.Corner() - place.Corner();
        return ForParts(*state, target, [&](Surface& surface, const PixelRect& part) {
            for (int32_t y = part.top; y < part.bottom; ++y) {
                const uint32_t* const row = pixels->Row(y + shift.y) + shift.x;
                std::copy(row + part.left, row + part.right, surface.Row(y) + part.left);
            }
        });
    }
    // The mode is taken from the canvas drawn on, not from the source. Pixels copied at equal size
    // are never averaged.
    const bool smooth = !sameSize && state->Value(CanvasValue::StretchMode) == 4;
    // Source pixels for each target pixel: 100 shown on 50 gives 2, and 50 shown on 100 gives 0.5.
    const double stepX = double(from.Width()) / target.Width();
    const double stepY = double(from.Height()) / target.Height();

    const auto nearest = [&](int32_t x, int32_t y) -> uint32_t {
        // The cast cuts the fraction off, so at a step of 0.5 the target columns 0 and 1 read
        // source column 0, and 2 and 3 read column 1.
        const Point at{wanted.left + static_cast<int32_t>((x - place.left) * stepX),
                       wanted.top + static_cast<int32_t>((y - place.top) * stepY)};
        return there.Contains(at) ? pixels->At(at) : 0xFF000000;
    };
    // The mean of the area that falls on one pixel.
    const auto mean = [&](int32_t x, int32_t y) -> uint32_t {
        const double left = wanted.left + (x - place.left) * stepX;
        const double top = wanted.top + (y - place.top) * stepY;
        double sum[3] = {};
        double weights = 0;
        // Source pixels count by how much of them is covered. At a step of 1.5 from 0, target
        // column 1 covers 1.5 to 3, so source column 1 weighs 0.5 and column 2 weighs 1.
        for (auto sy = static_cast<int32_t>(top); sy < top + stepY && sy < there.bottom; ++sy) {
            const double high = std::min(sy + 1.0, top + stepY) - std::max<double>(sy, top);
            for (auto sx = static_cast<int32_t>(left); sx < left + stepX && sx < there.right; ++sx) {
                if (sx < there.left || sy < there.top) continue;
                const double weight = high * (std::min(sx + 1.0, left + stepX) - std::max<double>(sx, left));
                const uint32_t pixel = pixels->At({sx, sy});
                for (int i = 0; i < 3; ++i)
                    sum[i] += weight * (pixel >> (8 * i) & 0xFF);
                // Only pixels that exist add to the divisor, so an area that hangs over the
                // source's edge is not darkened by what is missing.
                weights += weight;
            }
        }
        if (weights <= 0) return 0xFF000000;
        uint32_t pixel = 0xFF000000;
        for (int i = 0; i < 3; ++i)
            pixel |= static_cast<uint32_t>(sum[i] / weights + 0.5) << (8 * i);
        return pixel;
    };
    ForParts(*state, target, [&](Surface& surface, const PixelRect& part) {
        SetPixels(surface, part, [&](uint32_t under, int32_t x, int32_t y) {
            return Combine(how, under, smooth ? mean(x, y) : nearest(x, y));
        });
    });
}

void Canvas::Pattern(const PixelRect& target, Blit how) {
    // These two can use a brush with a pattern; the other ways combine with the brush's plain
    // colour.
    if (how == Blit::PatternCopy || how == Blit::Copy) return FillWith(target, *state->now.brushObject);
    const Color color = state->now.brushObject->color;
    // With 0 as the source, Paint and Invert leave the target as it is, while And clears it.
    const uint32_t pixel = color == NoColor ? 0 : ToPixel(color);
    ForParts(*state, target, [&](Surface& surface, const PixelRect& part) {
        SetPixels(surface, part, [&](uint32_t under, int32_t, int32_t) { return Combine(how, under, pixel); });
    });
}

void Canvas::DrawIcon(Point corner, DrawHandle icon, Size size) {
    const auto object = FindObject<PictureObject>(icon);
    if (!object) return;
    const Surface& picture = object->picture;
    const Size own = picture.Extent();
    // An empty size asks for the icon's own size; the test after it keeps zero from becoming a
    // divisor below.
    if (size == Size{}) size = own;
    if (size.width < 1 || size.height < 1) return;
    const Point start = corner + state->Shift();
    ForParts(*state, PixelRect::Of(corner, size), [&](Surface& surface, const PixelRect& part) {
        SetPixels(surface, part, [&](uint32_t under, int32_t x, int32_t y) {
            const uint32_t pixel =
                picture.At({(x - start.x) * own.width / size.width, (y - start.y) * own.height / size.height});
            // The top byte of the picture's pixel serves as its cover.
            return Blend(under, pixel, pixel >> 24);
        });
    });
}

void Canvas::FillRound(const PixelRect& rect, double radius, Color fill, Color edge, double edgeWidth) {
    const PixelRect place = rect + state->Shift();
    // The inner area that neither round corners nor the edge can reach. Radius 4 with an edge 1.5
    // wide gives an inset of 5, the extra pixel being for the soft border.
    const PixelRect plain =
        place.Inset(static_cast<int32_t>(std::ceil(std::max(radius, edge == NoColor ? 0 : edgeWidth))) + 1);
    const bool hasEdge = edge != NoColor;
    ForParts(*state, rect, [&](Surface& surface, const PixelRect& part) {
        const uint32_t fillPixel = ToPixel(fill);
        const uint32_t edgePixel = ToPixel(edge);
        for (int32_t y = part.top; y < part.bottom; ++y) {
            uint32_t* const row = surface.Row(y);
            for (int32_t x = part.left; x < part.right; ++x) {
                if (plain.Contains({x, y})) {
                    // The run inside `plain` needs no distances and is filled at once. `x` then
                    // stops one short of its end because the loop adds one.
                    const int32_t end = std::min(plain.right, part.right);
                    if (fill != NoColor) std::fill(row + x, row + end, fillPixel);
                    x = end - 1;
                    continue;
                }
                const double outside = OutsideRound(place, radius, x, y);
                const uint32_t outer = CoverOf(outside);
                // Adding the edge's width shrinks the shape by it. With width 1, a pixel at -0.5
                // has outer 255 and inner 0, all edge; at -1.5 both are 255, all fill.
                const uint32_t inner = hasEdge ? CoverOf(outside + edgeWidth) : outer;
                // The edge first takes the full outer cover and the fill is laid over it, so the
                // old pixel does not shine through between them. Without a fill only the ring may
                // be drawn, hence the difference.
                if (hasEdge) row[x] = Blend(row[x], edgePixel, fill == NoColor ? outer - inner : outer);
                if (fill != NoColor) row[x] = Blend(row[x], fillPixel, inner);
            }
        }
    });
}

void Canvas::StrokeLine(double x0, double y0, double x1, double y1, double width, Color color) {
    // Half the width plus one pixel leaves room for the soft border.
    const double reach = width / 2 + 1;
    const PixelRect around{static_cast<int32_t>(std::floor(std::min(x0, x1) - reach)),
                           static_cast<int32_t>(std::floor(std::min(y0, y1) - reach)),
                           static_cast<int32_t>(std::ceil(std::max(x0, x1) + reach)),
                           static_cast<int32_t>(std::ceil(std::max(y0, y1) + reach))};
    const Point shift = state->Shift();
    const double dx = x1 - x0;
    const double dy = y1 - y0;
    // The squared length is kept above zero, so a line whose ends meet divides properly and
    // becomes a round dot.
    const double length = std::max(dx * dx + dy * dy, 1e-9);
    ForParts(*state, around, [&](Surface& surface, const PixelRect& part) {
        SetPixels(surface, part, [&](uint32_t under, int32_t x, int32_t y) {
            const double px = x - shift.x + 0.5 - x0;
            const double py = y - shift.y + 0.5 - y0;
            // The nearest point of the line, from 0 at its start to 1 at its end. Clamping makes
            // pixels beyond an end measure to the end point itself, which gives round ends.
            const double along = std::clamp((px * dx + py * dy) / length, 0.0, 1.0);
            return Blend(under, ToPixel(color), CoverOf(std::hypot(px - along * dx, py - along * dy) - width / 2));
        });
    });
}

}  // namespace platform
