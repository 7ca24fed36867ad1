#pragma once

// The shaders that surfaces ask for, each made once however many ask.
//
// Vertex shaders are linked from the fragments of a library that is loaded by name. What the device holds of a shader
// goes with the device and comes back by itself. One that cannot be made is remembered like the others; the log tells
// why, once.

#include <array>
#include <map>
#include <memory>
#include <vector>

#include "client/render/ShaderHandle.h"
#include "fragment/FragmentLibrary.h"
#include "platform/Process.h"
#include "platform/graphics/GraphicsStates.h"
#include "platform/graphics/ShaderLinker.h"

// What the fragments know by name, in this order. All are arrays: an element for each light, four for each matrix.
enum class ShaderConstant : uint8_t {
    TextureMatrix0,
    TextureMatrix1,
    AmbientColor,
    DirLightDirection,  // towards the light
    DirLightHalfway,    // between light and eye
    DirLightDiffuse,
    DirLightSpecular,
    PtLightDiffuse,
    PtLightSpecular,
    PtLightHalfway,
    PtLightOrigin,
    PtLightAttenuation,
    Count
};

struct VertexShaderWish {
    uint32_t format = 0;  // of the vertices on the device
    uint32_t features = 0;
    LightCounts lights = {};
    std::array<uint32_t, platform::TextureStages> sources = {};  // of the coordinates
    uint32_t matrices = 0;                                       // a bit for each stage that has one
    PString text = {};                                           // written by hand: nothing else but the format counts

    friend auto operator<=>(const VertexShaderWish&, const VertexShaderWish&) = default;
};

class VertexShader {
public:
    struct Register {
        ShaderConstant constant;
        uint32_t element;
        uint32_t number;
    };

    // 0 when there is no such shader.
    uint32_t Handle();
    // Where the shader wants the constants that have names.
    const std::vector<Register>& Registers() const { return registers; }

private:
    friend class ShaderLibrary;

    uint32_t format = 0;
    std::vector<uint32_t> words;
    std::vector<Register> registers;
    std::unique_ptr<ShaderHandle> handle;
};

class ShaderLibrary {
public:
    // Tells the user what is missing.
    [[nodiscard]] bool Load();
    void Clear();

    // Null when there is no such shader.
    std::shared_ptr<VertexShader> FindVertexShader(const VertexShaderWish& wish);
    // 0 when there is no such shader.
    uint32_t FindPixelShader(const PString& text);

private:
    std::string Link(const VertexShaderWish& wish, VertexShader& out) const;

    platform::Library library;
    FragmentGetCompilerCall* getCompiler = nullptr;
    platform::ShaderLinker linker{shader_register::FirstNamed};
    std::vector<uint32_t> fragmentIds;
    std::vector<ShaderConstant> constants;  // by the linker's numbers of names
    std::map<VertexShaderWish, std::shared_ptr<VertexShader>> vertexShaders;
    std::map<PString, std::unique_ptr<ShaderHandle>> pixelShaders;
};
