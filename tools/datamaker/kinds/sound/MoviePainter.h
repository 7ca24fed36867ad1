#pragma once

// Paints an evening over the land, a picture after the other: hills behind hills in the haze, the sun that goes, a
// village whose windows light up, and a tower on its hill whose lamp comes alive.

#include <cstdint>
#include <string>
#include <vector>

class MoviePainter {
public:
    struct Story {
        float seconds = 12;
        float lamp = 6;   // when it is lit
        float title = 8;  // when it appears
        std::u16string text;
    };

    MoviePainter(int width, int height, const Story& story);

    // Rows from the top, 0xFFRRGGBB each. Valid until the next one.
    const std::vector<uint32_t>& Paint(float time);

private:
    struct Color {
        float r, g, b;
    };
    struct Light {
        float x, y;  // x in the land, y on the picture
        float lit;   // when
        float size;
        Color color;
    };
    struct Range {
        std::vector<float> ground;  // of each column of the land, in pixels from the top of the picture
        std::vector<float> tops;    // with what stands on it
        float speed;                // how far it moves while the eye goes by, in pixels a second
        float haze;                 // 0 near, 1 lost in it
    };

    static Color Mix(const Color& a, const Color& b, float part);
    Range MakeRange(float base, float size, float roughness, float speed, float haze, uint32_t seed) const;
    void AddPeak(Range& range) const;
    void AddTrees(Range& range, uint32_t seed) const;
    void AddVillage(Range& range);
    void AddTower(Range& range);
    void PaintSky(float dusk);
    void PaintRange(const Range& range, float time, float dusk);
    void PaintLights(const Range& range, const std::vector<Light>& lights, float time);
    void PaintTitle(float part);
    void Blend(int x, int y, const Color& color, float part);

    const int width, height;
    const Story story;
    std::vector<Range> ranges;  // from the farthest
    std::vector<Light> windows, lamp;
    std::vector<Color> colors;
    std::vector<uint32_t> pixels;
    std::vector<float> title;  // how much of it covers each pixel
};
