#pragma once

// What near and far land have in common on their way to the device.

#include <cmath>
#include <vector>

#include "client/data/FetchData.h"
#include "client/render/IndexBuffer.h"
#include "client/render/materials/MaterialInstance.h"

struct WaterVertex {
    static constexpr uint32_t Format = 0x152;
    Vector position, normal;
    uint32_t shine;  // its alpha: how much of what it mirrors is seen from here
    float u, v;
};
static_assert(sizeof(WaterVertex) == 36);

constexpr float DeepBelow = -100;  // where water is that there is not

// Textures lie fast on the land: this is where one begins anew that is so often repeated in a metre, at the edge of a
// block that lies so far from the world's corner. Whole repeats make no difference.
inline float TextureStart(int32_t block, float blockLength, float scale) {
    return static_cast<float>(std::fmod(static_cast<double>(block) * blockLength * scale, 1.0));
}

// As short as the number of vertices allows.
inline void FillIndices(IndexBuffer& buffer, const std::vector<uint32_t>& indices, size_t vertexCount) {
    buffer.Init(static_cast<uint32_t>(indices.size()), vertexCount > 0x10000 ? 4 : 2);
    for (uint32_t i = 0; i < indices.size(); i++)
        buffer.SetIndex(i, indices[i]);
    buffer.UnlockIndices();
}

// A copy for vertices of one kind, which nobody else draws with. Null when there is none.
inline RefHandle<MaterialInstance> CopyMaterial(DataID id) {
    const auto shared = id ? FetchReadyData<MaterialInstance>(id) : RefHandle<MaterialInstance>();
    if (!shared) return {};
    auto own = MakeRef<MaterialInstance>();
    return shared->CopyTo(*own) && own->Rebuild() ? own : RefHandle<MaterialInstance>();
}

// Its first layer keeps off what is drawn later behind it: the sky, where no ground lies below the water.
inline RefHandle<MaterialInstance> CopyWaterMaterial(DataID id) {
    RefHandle<MaterialInstance> own = CopyMaterial(id);
    if (own && !own->Drawn()->layers.empty()) own->Drawn()->layers[0].writesDepth = 1;
    return own;
}
