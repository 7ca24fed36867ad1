/*
 * Converts vertices from the game's layout to the device's, moving them with their bones on the
 * way. Both layouts are known from construction on; Write then builds each vertex in a small local
 * buffer and copies it out whole, while Position gives only the place, without the change of axes.
 * Both blend bones through PlaceOf, so picking and drawing agree on where a vertex is.
 */
#include "client/render/geometry/VertexWriter.h"

#include <algorithm>
#include <cstring>

namespace {

// The size of Write's local vertex; the constructor refuses formats with a longer stride.
constexpr uint32_t MostDeviceBytes = 256;

Vector ReadVector(const uint8_t* from) {
    Vector vector;
    std::memcpy(&vector, from, sizeof vector);
    return vector;
}

// The device has the height second.
void WriteVector(const Vector& vector, uint8_t* to) {
    // (1, 2, 3) becomes (1, 3, 2).
    const float turned[3] = {vector.x, vector.z, vector.y};
    std::memcpy(to, turned, sizeof turned);
}

bool Has(const VertexLayout& layout, uint32_t bits) {
    return (layout.format & bits) == bits;
}

}  // namespace

// The source layout and the bones are kept by reference and must outlive the writer.
VertexWriter::VertexWriter(const VertexLayout& fromLayout, uint32_t deviceFormat, const DrawId& skin)
    : source(fromLayout), target(VertexLayout::Decode(deviceFormat)), bones(skin) {
    platform::Require(target.stride <= MostDeviceBytes, "a vertex is too long for the device");
}

VertexWriter::Place VertexWriter::PlaceOf(const uint8_t* from) const {
    Place place{};
    for (uint32_t i = 0; i < source.extras; i++) {
        const uint32_t bone = from[source.extraBytes + i];
        float weight;
        std::memcpy(&weight, from + source.extraValues + 4 * i, 4);
        // A bone beyond the skin adds nothing, and its weight is not shared out among the others.
        if (bone >= bones.skinCount) continue;
        for (int row = 0; row < 4; row++) {
            Float4 own;
            std::memcpy(&own, bones.skin[bone].m + 4 * row, sizeof own);
            place.rows[row] += own * weight;
        }
    }
    return place;
}

Vector VertexWriter::Position(const uint8_t* from) const {
    const Vector position = ReadVector(from);
    return IsPlaced() ? PlaceOf(from).Move(position) : position;
}

void VertexWriter::Write(const uint8_t* from, uint32_t count, uint8_t* out, BBox* bounds) const {
    constexpr uint32_t normalBit = 0x10, diffuseBit = 0x40, specularBit = 0x80;
    const bool isPlaced = IsPlaced();
    const uint32_t sets = std::min(source.textureSets, target.textureSets);
    const bool hasNormal = Has(source, normalBit) && Has(target, normalBit);
    const bool hasDiffuse = Has(source, diffuseBit), hasSpecular = Has(source, specularBit) && Has(target, specularBit);
    bool hasVector[3];
    for (uint32_t i = 0; i < 3; i++)
        hasVector[i] = Has(source, 1u << (28 + i)) && Has(target, 1u << (28 + i));

    // Kept from one vertex to the next, so fields that the source lacks hold their zeros or white
    // throughout.
    uint8_t vertex[MostDeviceBytes] = {};
    if (Has(target, diffuseBit)) std::memset(vertex + target.diffuse, 0xFF, 4);  // white, where there is no colour
    for (uint32_t i = 0; i < count; i++, from += source.stride, out += target.stride) {
        Place place;
        Vector position = ReadVector(from);
        if (isPlaced) {
            place = PlaceOf(from);
            position = place.Move(position);
        }
        // Bounds are taken after the bones but before the axes change, so they are in the game's
        // axes.
        if (bounds) bounds->AddPoint(position);
        WriteVector(position, vertex);
        const auto writeDirection = [&](uint32_t at, uint32_t to) {
            const Vector direction = ReadVector(from + at);
            // Turn leaves out the fourth row, since a shift must not alter a direction.
            WriteVector(isPlaced ? place.Turn(direction) : direction, vertex + to);
        };
        if (hasNormal) writeDirection(source.normal, target.normal);
        for (uint32_t v = 0; v < 3; v++) {
            if (hasVector[v]) writeDirection(source.custom[v], target.custom[v]);
        }
        if (hasDiffuse && Has(target, diffuseBit)) std::memcpy(vertex + target.diffuse, from + source.diffuse, 4);
        if (hasSpecular) std::memcpy(vertex + target.specular, from + source.specular, 4);
        // Each set is two floats, 8 bytes. With two in the source and one in the target only the
        // first is copied.
        if (sets) std::memcpy(vertex + target.textures[0], from + source.textures[0], size_t{sets} * 8);
        std::memcpy(out, vertex, target.stride);
    }
}
