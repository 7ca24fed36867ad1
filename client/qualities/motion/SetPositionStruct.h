#pragma once

// Where an object is to be put, and what may be done when there is no room.

#include "core/PackObj.h"
#include "core/math/Position.h"

class SetPositionStruct : public PackObj {
public:
    enum Flag : uint32_t {
        KeepsPlace = 0x1,  // an object that finds no room is told its place all the same, and stays out of the world
        Slides = 0x10,     // where it comes to stand will do; else it must be the place itself
        Flag20 = 0x20,     // nothing heeds it, nor the last one
        Unchecked = 0x40,  // whatever stands there
        ThenScatters = 0x100,
        Scatters = 0x200,  // does not try the place itself
        Flag1000 = 0x1000,
    };

    SetPositionStruct() = default;
    SetPositionStruct(const Position& place, uint32_t options) : position(place), flags(options) {}

    Position position;
    uint32_t flags = 0;
    float scatterX = 0, scatterY = 0;
    uint32_t attempts = 0;

    bool TestFlags(uint32_t bits) const { return flags & bits; }
    void SetFlags(uint32_t bits) { flags = bits; }
    void AddFlags(uint32_t bits) { flags |= bits; }
    void RemoveFlags(uint32_t bits) { flags &= ~bits; }
    uint32_t GetFlags() const { return flags; }
    void SetPosition(const Position& place) { position = place; }
    const Vector& GetDirection() const { return direction; }
    // False for what is too short to lead anywhere.
    [[nodiscard]] bool SetDirection(const Vector& way);
    [[nodiscard]] bool SetDirectionBetween(const Position& a, const Position& b) {
        return SetDirection(a.GetOffset(b));
    }
    // Without a `y`, as far as along x.
    void SetScatter(float x, float y) { scatterX = x, scatterY = y < 0 ? x : y; }
    void SetAttempts(uint32_t count) { attempts = count; }

    bool Serialize(PackCursor& cursor) override;

private:
    Vector direction;
};
