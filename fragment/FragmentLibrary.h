#pragma once

// What the host knows of the library of shader fragments, which it loads by name.
//
// The library has pieces of vertex shaders and tells which of them a surface needs; the host's linker joins them
// (platform/graphics/ShaderLinker.h). All drawing is on one thread, and so is the one compiler.

#include <compare>
#include <cstdint>

// What a surface asks of its vertex shader.
namespace shader_feature {
constexpr uint32_t Lit = 1 << 0;   // by each light
constexpr uint32_t Bump = 1 << 1;  // by one light, whose direction the texture stages compare with a normal map
constexpr uint32_t VertexDiffuse = 1 << 2;  // lights fall on the vertices' colour instead of the surface's own
constexpr uint32_t VertexAmbient = 1 << 3;  // the vertices' colour is light that is there already
constexpr uint32_t NoFog = 1 << 4;
constexpr uint32_t Specular = 1 << 5;      // with Lit: highlights in the second colour
constexpr uint32_t FadesAway = 1 << 6;     // turns transparent over the second range of the fog
constexpr uint32_t BumpSpecular = 1 << 7;  // with Bump: the stages also get the way between light and eye
constexpr uint32_t DimsInFog = 1 << 8;     // turns black instead of taking the fog's colour
constexpr uint32_t PointSize = 1 << 9;
constexpr uint32_t NoPointLights = 1 << 10;
constexpr uint32_t NoDirectionalLights = 1 << 11;
}  // namespace shader_feature

// Where the coordinates of a texture stage come from. The numbers below 8 are sets of the vertices.
namespace coordinate_source {
constexpr uint32_t None = 0xFFFFFFFF;
constexpr uint32_t Reflection = 256;   // of the way to the eye, in the eye's axes
constexpr uint32_t Anisotropic = 512;  // for the lights of hair and brushed metal: towards the light, towards the eye
constexpr uint32_t Screen = 768;       // where on the target the surface appears
constexpr uint32_t ViewPosition = 1024;
constexpr uint32_t TowardsLight = 1280;    // a direction, the sum over all point lights
constexpr uint32_t TextureHalfway = 1536;  // between light and eye, in the texture's axes
}  // namespace coordinate_source

// Registers that fragments, and shaders written by hand, know by their numbers. A matrix takes a register for each
// coordinate that it yields.
namespace shader_register {
constexpr uint32_t Numbers = 0;  // 1, 0, 1/2, 3/4
constexpr uint32_t Fog = 1;      // start, end, 1 / (end - start), 255
constexpr uint32_t SecondFog = 2;
constexpr uint32_t ClipMatrix = 3;
constexpr uint32_t ViewMatrix = 7;  // three registers
constexpr uint32_t MaterialDiffuse = 10;
constexpr uint32_t MaterialSpecular = 11;  // and the power of the highlights
constexpr uint32_t PointSize = 12;
constexpr uint32_t FirstNamed = 13;
}  // namespace shader_register

struct LightCounts {
    uint32_t directional = 0;
    uint32_t point = 0;

    friend auto operator<=>(const LightCounts&, const LightCounts&) = default;
};

class FragmentCompiler {
public:
    // A coordinate source for each of up to four stages. They are read when the list is built.
    virtual void SetTexCoordSources(const uint32_t* sources, uint32_t stageCount) = 0;
    // The stage's coordinates go through a matrix.
    virtual void MarkStage(uint32_t stage) = 0;
    virtual void SetFeatureBits(uint32_t low, uint32_t high) = 0;
    virtual void SetLightCounts(const LightCounts& lights) = 0;
    // How many fragments the shader has; 0 when there is no such shader. Each stands in the list as its id, which is
    // looked up by its place among the names. The list lives until the next one is built.
    virtual uint32_t BuildFragmentList(const uint32_t* fragmentIds, const uint32_t*& list) = 0;

protected:
    ~FragmentCompiler() = default;
};

// The library's entries. A host works with one version alone.
constexpr uint32_t FragmentLibraryVersion = 3;
extern "C" {
using FragmentGetNamesCall = const char* const*();
using FragmentGetNumCall = uint32_t();
using FragmentGetFragmentsCall = const void*(int32_t* size);
using FragmentGetVersionCall = uint32_t();
using FragmentGetCompilerCall = FragmentCompiler*();  // as new; always the same one
}
