#pragma once

// A picture in the making: a number for each pixel, or three. All maps of a recipe have one size, whose sides are
// powers of two, and what goes over an edge comes back at the other one.

#include <algorithm>
#include <cstdint>
#include <functional>
#include <vector>

struct Map {
    // Pieces are things that lie on the ground or in a wall: how high they are, a number for each by which it may have
    // a colour of its own, and how much they cover.
    enum class Kind : uint8_t { Field, Color, Pieces };
    enum Plane : uint8_t { Height = 0, Shade = 1, Cover = 2 };

    Map() = default;
    Map(Kind what, uint32_t w, uint32_t h, float value = 0) : kind(what), width(w), height(h) {
        for (int i = 0; i < Planes(); i++)
            planes[i].assign(size_t{w} * h, value);
    }

    int Planes() const { return kind == Kind::Field ? 1 : 3; }
    size_t Count() const { return size_t{width} * height; }
    size_t Place(int32_t x, int32_t y) const {
        return size_t{static_cast<uint32_t>(y) & (height - 1)} * width + (static_cast<uint32_t>(x) & (width - 1));
    }
    // Between four pixels.
    float Sample(int plane, float x, float y) const;

    Kind kind = Kind::Field;
    uint32_t width = 0, height = 0;
    std::vector<float> planes[3];
};

// Calls `work` for each row, on all processors.
void ForEachRow(uint32_t rows, const std::function<void(uint32_t row)>& work);

// Chance that is the same in every run.
class Chance {
public:
    explicit Chance(uint32_t seed) : state(seed * 747796405u + 2891336453u) {}
    static uint32_t Mix(uint32_t value) {
        value = (value ^ value >> 16) * 0x7FEB352Du;
        value = (value ^ value >> 15) * 0x846CA68Bu;
        return value ^ value >> 16;
    }
    // From 0 to 1 for three numbers.
    static float Of(uint32_t a, uint32_t b, uint32_t c) {
        return static_cast<float>(Mix(a + Mix(b + Mix(c))) >> 8) * 0x1p-24f;
    }
    float Next() { return static_cast<float>(Mix(state += 0x9E3779B9u) >> 8) * 0x1p-24f; }
    float Next(float from, float to) { return from + (to - from) * Next(); }

private:
    uint32_t state;
};

inline float Smooth(float value) {
    value = std::clamp(value, 0.0f, 1.0f);
    return value * value * (3 - 2 * value);
}
inline float Between(float from, float to, float share) {
    return from + (to - from) * share;
}
