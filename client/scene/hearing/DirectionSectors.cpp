/*
 * Sorts sources by direction and answers how loud and from where they are heard together. Add
 * collects weights and distances, Scale turns the weights into parts of a share, and ScaledSum,
 * Draw and MeanDirection read those parts, so Scale must follow the last Add.
 */
#include "client/scene/hearing/DirectionSectors.h"

#include "core/Random.h"
#include "core/math/Heading.h"

float DirectionSectors::GainOf(const Vector& offset) {
    // Beyond it the gain falls with the square of the distance: 24 metres give 144 / 576 = 0.25.
    constexpr float Near = 12 * 12;
    return offset.LengthSquared() <= Near ? 1 : Near / offset.LengthSquared();
}

float DirectionSectors::Add(const Vector& offset, bool isHalved) {
    constexpr float Farthest = 100 * 100, Here = 0.0002f;
    const float squared = offset.LengthSquared();
    if (squared > Farthest) return 0;
    const auto widen = [](Sector& sector, float distance) {
        sector.minDistance = sector.minDistance < 0 ? distance : std::min(sector.minDistance, distance);
        sector.maxDistance = std::max(sector.maxDistance, distance);
    };
    // So close to the listener there is no heading to go by, and the source counts an eighth in
    // each sector.
    if (squared < Here) {
        for (Sector& sector : sectors) {
            sector.weight += 1.0f / Count;
            widen(sector, 0);
        }
        return 1;
    }
    const float gain = GainOf(offset) * (isHalved ? 0.5f : 1);
    // A heading of 100 degrees falls into sector 2; the remainder would bring 360 back to 0.
    Sector& there = sectors[static_cast<size_t>(Heading::FromOffset(offset).GetDegrees() / Degrees) % Count];
    there.weight += gain;
    widen(there, std::sqrt(squared));
    return gain;
}

void DirectionSectors::Scale(float share) {
    float total = 0;
    for (const Sector& sector : sectors)
        total += sector.weight;
    // Weights of 3 and 1 at a share of 0.5 become 0.375 and 0.125.
    for (Sector& sector : sectors)
        sector.scaled = total > 0 ? sector.weight / total * share : 0;
}

float DirectionSectors::ScaledSum(size_t first, size_t count) const {
    float sum = 0;
    for (size_t i = first; i < first + count; i++)
        sum += sectors[i].scaled;
    return sum;
}

Vector DirectionSectors::Draw() const {
    float chance = static_cast<float>(RandomUniform()) * ScaledSum(0, Count);
    size_t drawn = 0;
    // Stops at the last sector, so rounding cannot lead past the array. Without sources the
    // distances are clamped to 0, and so is the offset.
    for (; drawn + 1 < Count; drawn++) {
        chance -= sectors[drawn].scaled;
        if (chance < 0) break;
    }
    const Sector& sector = sectors[drawn];
    const float heading = (static_cast<float>(drawn) + static_cast<float>(RandomUniform())) * Degrees;
    return VectorFromAngles(RandomFloat(std::max(sector.minDistance, 0.0f), std::max(sector.maxDistance, 0.0f)),
                            heading, 0);
}

Vector DirectionSectors::MeanDirection(size_t first, size_t count) const {
    Vector sum;
    for (size_t i = first; i < first + count; i++)
        sum += VectorFromAngles(sectors[i].scaled, (static_cast<float>(i) + 0.5f) * Degrees, 0);
    // Dividing by the total makes the length tell how far the directions agree, whatever the
    // loudness; equal opposite sectors cancel out.
    const float total = ScaledSum(first, count);
    return total > 0 ? sum / total : Vector();
}
