#pragma once

// Turns vertices of the game's layout into those that the device wants, bones and all.

#include <cstdint>

#include "client/render/RenderDevice.h"
#include "core/math/BBox.h"
#include "core/math/VertexLayout.h"

class VertexWriter {
public:
    // `skin` counts for vertices that follow bones.
    VertexWriter(const VertexLayout& fromLayout, uint32_t deviceFormat, const DrawId& skin);

    // The target is written from front to back and never read.
    void Write(const uint8_t* from, uint32_t count, uint8_t* target, BBox* bounds) const;
    // Where a vertex stands, in the game's axes.
    Vector Position(const uint8_t* from) const;

private:
    struct Place {
        Float4 rows[4];
        Vector Move(const Vector& point) const { return ToVector(Turned(point) + rows[3]); }
        Vector Turn(const Vector& direction) const { return ToVector(Turned(direction)); }

    private:
        Float4 Turned(const Vector& v) const { return rows[0] * v.x + rows[1] * v.y + rows[2] * v.z; }
    };
    bool IsPlaced() const { return source.extras && bones.skin; }
    // The mean of the vertex's bones, by their weights.
    Place PlaceOf(const uint8_t* from) const;

    const VertexLayout& source;
    const VertexLayout target;
    const DrawId& bones;
};
