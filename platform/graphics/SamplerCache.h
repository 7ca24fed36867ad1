#pragma once

// How textures are sampled: one sampler object for each combination of states that was ever needed.

#include <cstdint>
#include <unordered_map>

#include "platform/graphics/Gl.h"
#include "platform/graphics/GraphicsStates.h"

namespace platform {

class SamplerCache {
public:
    SamplerCache() = default;
    SamplerCache(const SamplerCache&) = delete;
    SamplerCache& operator=(const SamplerCache&) = delete;
    ~SamplerCache();

    // `states` are those of one stage, by StageState.
    GLuint Find(const uint32_t* states);

private:
    std::unordered_map<uint32_t, GLuint> samplers;
};

}  // namespace platform
