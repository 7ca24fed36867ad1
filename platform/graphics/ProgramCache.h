#pragma once

// Every program that was ever needed, found again by what it does. A program is a vertex half and a pixel half; a half
// is the name of its compiled text, which comes from a fixed-function key or from an assembled shader.
//
// Compiling takes some hundredth of a second, and hundreds of materials ask for the same few shaders. So a text is
// compiled once, whoever asks, and its half stays when he no longer needs it. What the driver refuses has the name 0,
// is remembered like the others, and draws nothing.

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/graphics/Gl.h"
#include "platform/graphics/ShaderText.h"

namespace platform {

class ProgramCache {
public:
    ProgramCache() = default;
    ProgramCache(const ProgramCache&) = delete;
    ProgramCache& operator=(const ProgramCache&) = delete;
    ~ProgramCache();

    GLuint VertexHalf(const FixedVertexKey& key);
    GLuint PixelHalf(const FixedPixelKey& key);
    // Assembled shaders are known by their handles until those are forgotten.
    GLuint VertexHalf(uint32_t handle, const ShaderProgram& shader);
    GLuint PixelHalf(uint32_t handle, const ShaderProgram& shader, const PixelTailKey& tail);
    void ForgetVertexShader(uint32_t handle) { vertexHalves.erase(handle); }
    void ForgetPixelShader(uint32_t handle);

    GLuint Program(GLuint vertexHalf, GLuint pixelHalf);
    uint64_t ProgramsBuilt() const { return built; }

private:
    struct PixelShaderKey {
        uint32_t handle;
        PixelTailKey tail;
        bool operator==(const PixelShaderKey&) const = default;
    };
    // Keys are bytes without gaps.
    struct HashBytes {
        template <class Key>
        size_t operator()(const Key& key) const {
            static_assert(std::has_unique_object_representations_v<Key>);
            return std::hash<std::string_view>()({reinterpret_cast<const char*>(&key), sizeof key});
        }
    };
    GLuint Half(GLenum kind, std::string text);

    std::unordered_map<std::string, GLuint> halves;  // by their texts
    std::unordered_map<FixedVertexKey, GLuint, HashBytes> fixedVertexHalves;
    std::unordered_map<FixedPixelKey, GLuint, HashBytes> fixedPixelHalves;
    std::unordered_map<uint32_t, GLuint> vertexHalves;
    std::unordered_map<PixelShaderKey, GLuint, HashBytes> pixelHalves;
    std::unordered_map<uint64_t, GLuint> programs;  // by both halves
    uint64_t built = 0;
};

}  // namespace platform
