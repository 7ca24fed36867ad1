#pragma once

// From where a sound of the surroundings comes, and how strongly: the horizon in eight parts, each as strong as the
// sources that lie there are near.

#include <array>

#include "core/math/Vector.h"

class DirectionSectors {
public:
    static constexpr size_t Count = 8;
    static constexpr float Degrees = 360.0f / Count;

    struct Sector {
        float weight = 0;
        float scaled = 0;        // the part in all that is heard
        float minDistance = -1;  // of the sources there; negative: there are none
        float maxDistance = -1;
    };

    // How loud a source is at that offset: 1 within 12 metres, then less and less.
    static float GainOf(const Vector& offset);

    void Clear() { *this = {}; }
    // Answers what the source adds, 0 when it is too far away. The sources outside are halved for those inside.
    float Add(const Vector& offset, bool isHalved);
    void Scale(float share);
    float ScaledSum(size_t first, size_t count) const;
    // Somewhere out there, by chance, and more likely where it is stronger; horizontal.
    Vector Draw() const;
    // Where it comes from on the whole: of length 1 when that is one direction, and zero when it is all around.
    Vector MeanDirection(size_t first = 0, size_t count = Count) const;

private:
    std::array<Sector, Count> sectors;
};
