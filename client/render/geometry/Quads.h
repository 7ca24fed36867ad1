#pragma once

// Quads, of which each has four vertices that go around it.

#include <iterator>

#include "client/render/IndexBuffer.h"

inline void FillQuads(IndexBuffer& indices, uint32_t quads) {
    constexpr uint32_t Corners[] = {0, 1, 2, 0, 2, 3};
    constexpr auto Each = static_cast<uint32_t>(std::size(Corners));
    indices.Init(Each * quads, quads * 4 > 0x10000 ? 4 : 2, true, false);
    for (uint32_t i = 0; i < Each * quads; i++)
        indices.SetIndex(i, i / Each * 4 + Corners[i % Each]);
    indices.UnlockIndices();
}
