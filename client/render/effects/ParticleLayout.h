#pragma once

// What is kept of each particle: the attributes that its emitter's description can change, packed back to back. What a
// record lacks reads as nothing, and is not written.

#include <bit>
#include <cstring>

#include "core/math/Vector.h"

namespace particle_attribute {
constexpr uint32_t BirthTime = 0x2;         // double
constexpr uint32_t StartPlace = 0x4;        // of its motion
constexpr uint32_t FrameOrigin = 0x100000;  // of the system at its birth; all places are measured from there
constexpr uint32_t Place = 0x8;
constexpr uint32_t EarlierPlace = 0x10;
constexpr uint32_t Velocity = 0x20;  // when its motion began
constexpr uint32_t StartRotation = 0x400;
constexpr uint32_t Rotation = 0x800;
constexpr uint32_t Spin = 0x1000;
constexpr uint32_t Pulls = 0x40;     // uint32_t: the accelerations that it heeds
constexpr uint32_t Keys = 0x80;      // ParticleKeyState
constexpr uint32_t PathKey = 0x100;  // uint32_t: the key whose curves it follows
constexpr uint32_t Tail = 0x2000;
constexpr uint32_t TailPlace = 0x4000;
constexpr uint32_t EarlierTailPlace = 0x8000;
constexpr uint32_t SizeScale = 0x200;
constexpr uint32_t StartWorldRotation = 0x10000;
constexpr uint32_t WorldRotation = 0x20000;
constexpr uint32_t Point = 0x40000;  // uint16_t: the one that it is on its way to
constexpr uint32_t StartSpeed = 0x80000;
}  // namespace particle_attribute

struct ParticleKeyState {
    int32_t key = -1;  // the last one that it has passed
    float walked = 0;  // of the way to the next point
    Vector from;       // where that began
};
static_assert(sizeof(ParticleKeyState) == 20);

class ParticleLayout {
public:
    explicit ParticleLayout(uint32_t attributes = particle_attribute::Place) : mask(attributes) {
        using namespace particle_attribute;
        constexpr struct {
            uint32_t attribute, size;
        } order[] = {{BirthTime, 8},
                     {StartPlace, 12},
                     {FrameOrigin, 12},
                     {Place, 12},
                     {EarlierPlace, 12},
                     {Velocity, 12},
                     {StartRotation, 12},
                     {Rotation, 12},
                     {Spin, 12},
                     {Pulls, 4},
                     {Keys, 20},
                     {PathKey, 4},
                     {Tail, 4},
                     {TailPlace, 12},
                     {EarlierTailPlace, 12},
                     {SizeScale, 4},
                     {StartWorldRotation, 12},
                     {WorldRotation, 12},
                     {Point, 2},
                     {StartSpeed, 4}};
        for (const auto& [attribute, size] : order) {
            if (!Has(attribute)) continue;
            offsets[std::countr_zero(attribute)] = static_cast<uint16_t>(stride);
            stride += size;
        }
    }

    bool Has(uint32_t attribute) const { return mask & attribute; }
    uint32_t Mask() const { return mask; }
    uint32_t Stride() const { return stride; }

    template <class T>
    T Get(const uint8_t* record, uint32_t attribute, T otherwise = {}) const {
        if (Has(attribute)) std::memcpy(&otherwise, record + offsets[std::countr_zero(attribute)], sizeof(T));
        return otherwise;
    }
    template <class T>
    void Set(uint8_t* record, uint32_t attribute, const T& value) const {
        if (Has(attribute)) std::memcpy(record + offsets[std::countr_zero(attribute)], &value, sizeof(T));
    }

private:
    uint32_t mask;
    uint32_t stride = 0;
    uint16_t offsets[21] = {};
};
