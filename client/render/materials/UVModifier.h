#pragma once

// Moves the texture coordinates of a stage: water flows, clouds drift, wheels turn. Those of one stage act one after
// the other.
//
// As text, below the name of its kind:
//
//     UVTranslate [ stage [ 0 ]  u [ Speed [ 0 1 0 0.02 ] ]  v [ 0 ] ]
//     UVRotate [ angle [ $turning ] ]           # a parameter of the material

#include "core/PackCursor.h"
#include "core/math/Matrix4.h"
#include "core/math/Waveform.h"

class Material;
class PFileNode;

struct UVModifier {
    enum class Kind : uint32_t { Translate = 4, Rotate = 5, Scale = 6, Matrix = 7 };

    Kind kind = Kind::Translate;
    uint32_t stage = 0;
    // For u and v, or for the angle; those of the fixed matrix do not count.
    Waveform waves[2];
    Matrix4 matrix;

    // How many waveforms count.
    uint32_t WaveCount() const;
    // For row vectors. The pairs of a vertex go through fixed functions as (u, v, 1), all others as four coordinates.
    Matrix4 GetMatrix(double time, bool isForPairs) const;

    bool Serialize(PackCursor& cursor);
    // Null for a name that is no kind's.
    static const Kind* FindKind(const PFileNode& node);
    // The modifier stands in that place of the material, whose parameters it may name.
    [[nodiscard]] bool ParseKeywords(PFileNode& block, Material& material, uint32_t layer, uint32_t slot);
    // Adds a node for the modifier.
    void WriteKeywords(PFileNode& parent, const Material& material, uint32_t layer, uint32_t slot) const;
};
