/*
 * Turns the sampling states of one texture stage into an OpenGL sampler object and keeps it for
 * the next time. Find packs the states that matter into a 32-bit key and returns the sampler
 * stored under it, or makes one on the first request. The cache owns the samplers until its
 * destructor deletes them.
 */
#include "platform/graphics/SamplerCache.h"

#include <algorithm>

namespace platform {

namespace {

constexpr GLenum MaxAnisotropyName = 0x84FE;  // from an extension that every driver of this version has

// Values other than Mirror and Clamp repeat the texture.
GLint AddressOf(uint32_t address) {
    switch (static_cast<TextureAddress>(address)) {
        case TextureAddress::Mirror: return GL_MIRRORED_REPEAT;
        case TextureAddress::Clamp: return GL_CLAMP_TO_EDGE;
        default: return GL_REPEAT;
    }
}

// OpenGL has one setting for both choices: smoothing within a level, and taking no level, the
// nearest one or a blend of two. Filters beyond Point blend the levels.
GLint MinifyOf(bool isSmooth, uint32_t mipFilter) {
    switch (static_cast<TextureFilter>(mipFilter)) {
        case TextureFilter::None: return isSmooth ? GL_LINEAR : GL_NEAREST;
        case TextureFilter::Point: return isSmooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
        default: return isSmooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR;
    }
}

}  // namespace

SamplerCache::~SamplerCache() {
    for (const auto& [key, sampler] : samplers)
        gl.DeleteSamplers(1, &sampler);
}

GLuint SamplerCache::Find(const uint32_t* states) {
    const auto state = [states](StageState which) { return states[static_cast<size_t>(which)]; };
    const uint32_t minify = state(StageState::MinifyFilter), magnify = state(StageState::MagnifyFilter);
    const bool isAnisotropic = minify == static_cast<uint32_t>(TextureFilter::Anisotropic);
    // Without anisotropic minifying the limit has no effect, so it counts as 1 and does not split
    // the cache. Otherwise 0 becomes 1 and 40 becomes 16.
    const uint32_t anisotropy = isAnisotropic ? std::clamp(state(StageState::MaxAnisotropy), 1u, 16u) : 1;
    // Five fields of three bits each, then the anisotropy from bit 15 on: a limit of 16 adds 16 <<
    // 15, or 524288.
    const uint32_t key = (state(StageState::AddressU) & 7) | (state(StageState::AddressV) & 7) << 3 |
                         (minify & 7) << 6 | (magnify & 7) << 9 | (state(StageState::MipFilter) & 7) << 12 |
                         anisotropy << 15;
    // A new key starts with 0, which OpenGL never gives to a sampler, so 0 means that it is still
    // to be made. The reference lets the creation below fill the map.
    GLuint& sampler = samplers[key];
    if (sampler) return sampler;

    constexpr auto point = static_cast<uint32_t>(TextureFilter::Point);
    gl.CreateSamplers(1, &sampler);
    gl.SamplerParameteri(sampler, GL_TEXTURE_WRAP_S, AddressOf(state(StageState::AddressU)));
    gl.SamplerParameteri(sampler, GL_TEXTURE_WRAP_T, AddressOf(state(StageState::AddressV)));
    // This relies on the order of TextureFilter: whatever is numbered above Point is smooth.
    gl.SamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, MinifyOf(minify > point, state(StageState::MipFilter)));
    gl.SamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, magnify > point ? GL_LINEAR : GL_NEAREST);
    if (isAnisotropic) gl.SamplerParameterf(sampler, MaxAnisotropyName, static_cast<float>(anisotropy));
    return sampler;
}

}  // namespace platform
