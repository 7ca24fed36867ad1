#pragma once

// A picture of the interface in the making. Edges are smooth; colours are mixed as they are written.

#include <cstdint>
#include <span>
#include <vector>

#include "core/math/RGBAColor.h"

class LookCanvas {
public:
    struct Point {
        float x, y;
    };
    // From the upper colour to the lower one.
    struct Paint {
        RGBAColor upper, lower;
    };
    struct Box {
        float left, top, right, bottom;
        float round = 0;
        float soft = 1;  // over how many pixels its edge fades
    };

    LookCanvas(uint32_t canvasWidth, uint32_t canvasHeight)
        : width(canvasWidth), height(canvasHeight), pixels(size_t{width} * height) {}

    uint32_t Width() const { return width; }
    uint32_t Height() const { return height; }

    void Fill(const Box& box, const Paint& paint);
    // A line within the box, along its edge.
    void Edge(const Box& box, float thickness, const Paint& paint);
    void Line(std::span<const Point> points, float thickness, const RGBAColor& color);
    void Polygon(std::span<const Point> points, const Paint& paint);
    // Streaks as in wood, in all that is there. They repeat every 128 pixels.
    void Grain(float strength);
    void Light(float factor);
    void Fade(float factor);
    void Put(const LookCanvas& other, int32_t x, int32_t y);

    // As A8R8G8B8.
    std::vector<uint32_t> ToPixels() const;

private:
    // Each multiplied by its alpha.
    struct Pixel {
        float r = 0, g = 0, b = 0, a = 0;
    };
    static void Mix(Pixel& under, const RGBAColor& color, float cover);
    template <class Cover>
    void PaintWhere(const Paint& paint, float top, float bottom, Cover cover);

    uint32_t width, height;
    std::vector<Pixel> pixels;
};
