/*
 * Paints shapes into a grid of pixels by asking, at the middle of each pixel, how much of it a
 * shape covers. PaintWhere walks the grid and Mix lays the colour over what is there, in
 * proportion to that cover. Grain, Light and Fade change what has been painted so far, so the
 * order of calls decides the picture. Colours stay multiplied by their alpha until ToPixels
 * divides it out again.
 */
#include "tools/datamaker/kinds/uilayout/LookCanvas.h"

#include <algorithm>
#include <cmath>

#include "tools/datamaker/kinds/render/Map.h"

namespace {

// Outside of a box with round corners, in pixels; negative within.
float DistanceTo(const LookCanvas::Box& box, float x, float y) {
    // The box is folded onto one quarter around its middle, so one corner does for four. The
    // radius is held to half of the shorter side. For a box from 0 to 10 without round corners,
    // the point (12, 5) has dx 2 and dy -5, which gives 2; the middle gives -5.
    const float halfWidth = (box.right - box.left) / 2, halfHeight = (box.bottom - box.top) / 2;
    const float round = std::min({box.round, halfWidth, halfHeight});
    const float dx = std::fabs(x - box.left - halfWidth) - halfWidth + round,
                dy = std::fabs(y - box.top - halfHeight) - halfHeight + round;
    return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - round;
}

// Half covered on the edge itself, with the fade lying evenly to both sides. With soft 4, a
// distance of 1 gives 0.25, and from 2 on nothing is covered. Below one pixel the edge would look
// jagged, hence the least width.
float CoverAt(float distance, float soft) {
    return std::clamp(0.5f - distance / std::max(soft, 1.0f), 0.0f, 1.0f);
}

// The clamp keeps the nearest point between the two ends, which makes the ends of lines round.
// length is the square of the length; if it is 0, both ends are one point and the division is left
// out.
float DistanceTo(LookCanvas::Point from, LookCanvas::Point to, float x, float y) {
    const float wayX = to.x - from.x, wayY = to.y - from.y, length = wayX * wayX + wayY * wayY;
    const float share =
        length > 0 ? std::clamp(((x - from.x) * wayX + (y - from.y) * wayY) / length, 0.0f, 1.0f) : 0.0f;
    return std::hypot(x - from.x - wayX * share, y - from.y - wayY * share);
}

// Counts the edges that a ray to the right crosses; an odd number means inside, so parts that
// overlap twice are hollow. A level edge fails the first test, which also keeps its zero height
// out of the division.
bool IsInside(std::span<const LookCanvas::Point> points, float x, float y) {
    bool isInside = false;
    for (size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        const LookCanvas::Point a = points[i], b = points[before];
        if ((a.y > y) != (b.y > y) && x < (b.x - a.x) * (y - a.y) / (b.y - a.y) + a.x) isInside = !isInside;
    }
    return isInside;
}

RGBAColor Blend(const RGBAColor& from, const RGBAColor& to, float share) {
    return {Between(from.r, to.r, share), Between(from.g, to.g, share), Between(from.b, to.b, share),
            Between(from.a, to.a, share)};
}

uint32_t ToByte(float value) {
    return static_cast<uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
}

}  // namespace

// The new colour is multiplied by its alpha here, while the one below already is. Half alpha over
// half alpha gives 0.5 + 0.5 * 0.5 = 0.75.
void LookCanvas::Mix(Pixel& under, const RGBAColor& color, float cover) {
    const float alpha = color.a * cover, rest = 1 - alpha;
    under = {color.r * alpha + under.r * rest, color.g * alpha + under.g * rest, color.b * alpha + under.b * rest,
             alpha + under.a * rest};
}

template <class Cover>
void LookCanvas::PaintWhere(const Paint& paint, float top, float bottom, Cover cover) {
    for (uint32_t y = 0; y < height; y++) {
        const float middleY = static_cast<float>(y) + 0.5f;
        // The colour changes from row to row only. From top 0 to bottom 4 the first row has a
        // share of 0.125; without any height the upper colour is used throughout.
        const float share = bottom > top ? std::clamp((middleY - top) / (bottom - top), 0.0f, 1.0f) : 0;
        const RGBAColor color = Blend(paint.upper, paint.lower, share);
        for (uint32_t x = 0; x < width; x++) {
            const float covered = cover(static_cast<float>(x) + 0.5f, middleY);
            if (covered > 0) Mix(pixels[size_t{y} * width + x], color, covered);
        }
    }
}

void LookCanvas::Fill(const Box& box, const Paint& paint) {
    PaintWhere(paint, box.top, box.bottom, [&](float x, float y) { return CoverAt(DistanceTo(box, x, y), box.soft); });
}

// What the box covers, less what the same box drawn in by the thickness covers. With thickness 2
// and soft 1, a distance of -1 gives 1 - 0 and one of -4 gives 1 - 1, so the inside stays free.
void LookCanvas::Edge(const Box& box, float thickness, const Paint& paint) {
    PaintWhere(paint, box.top, box.bottom, [&](float x, float y) {
        const float distance = DistanceTo(box, x, y);
        return CoverAt(distance, box.soft) - CoverAt(distance + thickness, box.soft);
    });
}

// The pieces are measured together and painted once, or a colour that lets things through would be
// denser at the joints. With fewer than two points nothing is near, and nothing is painted.
void LookCanvas::Line(std::span<const Point> points, float thickness, const RGBAColor& color) {
    PaintWhere({color, color}, 0, 0, [&](float x, float y) {
        float nearest = 1e9f;
        for (size_t i = 0; i + 1 < points.size(); i++)
            nearest = std::min(nearest, DistanceTo(points[i], points[i + 1], x, y));
        return CoverAt(nearest - thickness / 2, 1);
    });
}

// Needs at least one point, as minmax has no answer for an empty range. Cover is counted at 16
// places in the pixel, 0.125 and 0.375 to each side of its middle.
void LookCanvas::Polygon(std::span<const Point> points, const Paint& paint) {
    const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
    PaintWhere(paint, top.y, bottom.y, [&](float x, float y) {
        constexpr int Steps = 4;
        int inside = 0;
        for (int i = 0; i < Steps * Steps; i++) {
            const auto offset = [](int step) { return (static_cast<float>(step) + 0.5f) / Steps - 0.5f; };
            inside += IsInside(points, x + offset(i % Steps), y + offset(i / Steps));
        }
        return static_cast<float>(inside) / (Steps * Steps);
    });
}

void LookCanvas::Grain(float strength) {
    constexpr uint32_t Period = 128, Across = 5, Down = 43;  // streaks of 26 by 3 pixels
    const auto noise = [](uint32_t x, uint32_t y) {
        const auto place = [](uint32_t at, uint32_t count, uint32_t& first, float& share) {
            const float scaled = static_cast<float>(at % Period) * static_cast<float>(count) / Period;
            first = static_cast<uint32_t>(scaled);
            share = Smooth(scaled - static_cast<float>(first));
        };
        uint32_t i, j;
        float u, v;
        place(x, Across, i, u);
        place(y, Down, j, v);
        // The remainders join the last streak to the first: at x = 127 the scaled place is 4.96,
        // and its right neighbour, column 5, is column 0 again. Without them a seam would show at
        // each repeat.
        const auto at = [](uint32_t column, uint32_t row) { return Chance::Of(column % Across, row % Down, 7); };
        return Between(Between(at(i, j), at(i + 1, j), u), Between(at(i, j + 1), at(i + 1, j + 1), u), v);
    };
    for (uint32_t y = 0; y < height; y++) {
        for (uint32_t x = 0; x < width; x++) {
            const float fine = Chance::Of(x % Period, y % Period, 11);
            // With both noises at 0.5 the factor is 1, as 0.7 + 0.3 - 1 is 0. Values above lighten
            // and values below darken.
            const float factor = 1 + strength * (1.4f * noise(x, y) + 0.6f * fine - 1);
            Pixel& pixel = pixels[size_t{y} * width + x];
            pixel = {pixel.r * factor, pixel.g * factor, pixel.b * factor, pixel.a};
        }
    }
}

// A colour multiplied by its alpha cannot exceed that alpha, so brightening stops there: 0.4 at
// alpha 0.5, doubled, ends at 0.5, which is full strength.
void LookCanvas::Light(float factor) {
    for (Pixel& each : pixels)
        each = {std::min(each.r * factor, each.a), std::min(each.g * factor, each.a), std::min(each.b * factor, each.a),
                each.a};
}

void LookCanvas::Fade(float factor) {
    for (Pixel& each : pixels)
        each = {each.r * factor, each.g * factor, each.b * factor, each.a * factor};
}

// What falls outside is left out, so left and top may be negative. The other picture's colours
// already contain their alpha and are added as they are.
void LookCanvas::Put(const LookCanvas& other, int32_t left, int32_t top) {
    for (uint32_t y = 0; y < other.height; y++) {
        for (uint32_t x = 0; x < other.width; x++) {
            const int32_t toX = static_cast<int32_t>(x) + left, toY = static_cast<int32_t>(y) + top;
            if (toX < 0 || toY < 0 || toX >= static_cast<int32_t>(width) || toY >= static_cast<int32_t>(height))
                continue;
            const Pixel& from = other.pixels[size_t{y} * other.width + x];
            Pixel& to = pixels[static_cast<size_t>(toY) * width + static_cast<size_t>(toX)];
            const float rest = 1 - from.a;
            to = {from.r + to.r * rest, from.g + to.g * rest, from.b + to.b * rest, from.a + to.a * rest};
        }
    }
}

// Half transparent red is held as 0.5 with alpha 0.5 and comes out as 0x80FF0000. Where alpha is 0
// there is no colour to win back, and the scale of 0 avoids the division.
std::vector<uint32_t> LookCanvas::ToPixels() const {
    std::vector<uint32_t> result;
    result.reserve(pixels.size());
    for (const Pixel& each : pixels) {
        const float scale = each.a > 0 ? 1 / each.a : 0;
        result.push_back(ToByte(each.a) << 24 | ToByte(each.r * scale) << 16 | ToByte(each.g * scale) << 8 |
                         ToByte(each.b * scale));
    }
    return result;
}
