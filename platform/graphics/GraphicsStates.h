#pragma once

// What can be told to a graphics device. Stored materials, callers and records carry the numbers of the enumerations
// that give them, so those keep their published values.

#include <cstdint>

namespace platform {

enum class GraphicsResult : uint32_t {
    Ok = 0,
    OutOfVideoMemory = 0x8876017C,
    DeviceLost = 0x88760868,
    NotReset = 0x88760869,  // lost, but a reset may be tried
    InvalidCall = 0x8876086C,
};

enum class Primitive : uint32_t {
    PointList = 1,
    LineList = 2,
    LineStrip = 3,
    TriangleList = 4,
    TriangleStrip = 5,
    TriangleFan = 6,
};

enum class BlendFactor : uint32_t {
    Zero = 1,
    One = 2,
    SourceColor = 3,
    InverseSourceColor = 4,
    SourceAlpha = 5,
    InverseSourceAlpha = 6,
    DestinationAlpha = 7,
    InverseDestinationAlpha = 8,
    DestinationColor = 9,
    InverseDestinationColor = 10,
    SourceAlphaSaturated = 11,
};

enum class Compare : uint32_t {
    Never = 1,
    Less = 2,
    Equal = 3,
    LessEqual = 4,
    Greater = 5,
    NotEqual = 6,
    GreaterEqual = 7,
    Always = 8,
};

enum class StencilOperation : uint32_t {
    Keep = 1,
    Zero = 2,
    Replace = 3,
    IncrementSaturated = 4,
    DecrementSaturated = 5,
    Invert = 6,
    Increment = 7,
    Decrement = 8,
};

enum class CullMode : uint32_t { None = 1, Clockwise = 2, CounterClockwise = 3 };
enum class FillMode : uint32_t { Point = 1, Wireframe = 2, Solid = 3 };
enum class ShadeMode : uint32_t { Flat = 1, Gouraud = 2 };
enum class FogMode : uint32_t { None = 0, Linear = 3 };
enum class MaterialSource : uint32_t { Material = 0, Color1 = 1, Color2 = 2 };

// States that take a float have its bits in the word; see FloatState.
enum class RenderState : uint32_t {
    DepthEnable,  // without it nothing is compared and nothing written
    DepthWrite,
    DepthCompare,  // Compare
    DepthBias,     // 0 to 16; what has more lies in front
    FillMode,      // FillMode
    ShadeMode,     // ShadeMode
    CullMode,      // CullMode
    BlendEnable,
    SourceBlend,       // BlendFactor
    DestinationBlend,  // BlendFactor
    AlphaTestEnable,
    AlphaCompare,    // Compare
    AlphaReference,  // 0 to 255
    StencilEnable,
    StencilFail,       // StencilOperation
    StencilDepthFail,  // StencilOperation
    StencilPass,       // StencilOperation
    StencilCompare,    // Compare
    StencilReference,
    StencilMask,
    StencilWriteMask,
    ColorWrite,     // 1 red, 2 green, 4 blue, 8 alpha
    TextureFactor,  // A8R8G8B8
    FogEnable,
    FogColor,       // A8R8G8B8
    FogStart,       // float
    FogEnd,         // float
    FogVertexMode,  // FogMode
    FogByRange,     // by the distance from the eye instead of the depth
    Lighting,
    Ambient,  // A8R8G8B8
    NormalizeNormals,
    ColorVertex,             // the four sources below count
    DiffuseMaterialSource,   // MaterialSource
    AmbientMaterialSource,   // MaterialSource
    SpecularMaterialSource,  // MaterialSource
    EmissiveMaterialSource,  // MaterialSource
    SpecularEnable,          // add the second colour behind the texture stages
    PointSize,               // float
    PointSizeMinimum,        // float
    PointSizeMaximum,        // float
    Multisample,
    Count,
};

enum class TextureOperation : uint32_t {
    Disable = 1,
    SelectArgument1 = 2,
    SelectArgument2 = 3,
    Modulate = 4,
    Modulate2X = 5,
    Modulate4X = 6,
    Add = 7,
    AddSigned = 8,
    AddSigned2X = 9,
    Subtract = 10,
    AddSmooth = 11,
    BlendDiffuseAlpha = 12,
    BlendTextureAlpha = 13,
    BlendFactorAlpha = 14,
    BlendTextureAlphaPremultiplied = 15,
    BlendCurrentAlpha = 16,
    Premodulate = 17,
    ModulateAlphaAddColor = 18,
    ModulateColorAddAlpha = 19,
    ModulateInverseAlphaAddColor = 20,
    ModulateInverseColorAddAlpha = 21,
    BumpEnvironment = 22,
    BumpEnvironmentLuminance = 23,
    DotProduct3 = 24,
    MultiplyAdd = 25,  // the third argument of these two is the current colour
    Interpolate = 26,
};

// An argument of a texture operation, with the bits that change it.
enum class TextureArgument : uint32_t {
    Diffuse = 0,
    Current = 1,
    Texture = 2,
    Factor = 3,
    Specular = 4,
    Complement = 0x10,
    AlphaReplicate = 0x20,
};

enum class TextureAddress : uint32_t { Wrap = 1, Mirror = 2, Clamp = 3 };
enum class TextureFilter : uint32_t { None = 0, Point = 1, Linear = 2, Anisotropic = 3 };

// Where a stage's coordinates come from: a set of the vertex, or, in the high half, something computed by fixed
// functions.
enum class CoordinateSource : uint32_t {
    Vertex = 0,
    ViewNormal = 0x10000,
    ViewPosition = 0x20000,
    ViewReflection = 0x30000,
};

enum class StageState : uint32_t {
    ColorOperation,  // TextureOperation
    ColorArgument1,  // TextureArgument
    ColorArgument2,
    AlphaOperation,
    AlphaArgument1,
    AlphaArgument2,
    CoordinateIndex,  // CoordinateSource and, in the low half, the set
    TransformCount,   // coordinates that the stage's matrix yields, 0: it does not act; ProjectedCoordinates may be
                      // added
    AddressU,         // TextureAddress
    AddressV,
    MinifyFilter,  // TextureFilter
    MagnifyFilter,
    MipFilter,
    MaxAnisotropy,
    BumpMatrix00,  // float
    BumpMatrix01,
    BumpMatrix10,
    BumpMatrix11,
    BumpLuminanceScale,
    BumpLuminanceOffset,
    Count,
};
constexpr uint32_t ProjectedCoordinates = 256;
constexpr uint32_t TextureStages = 4;

enum class Transform : uint32_t { World, View, Projection, Texture0, Texture1, Texture2, Texture3, Count };

// What a clear fills.
constexpr uint32_t ClearColor = 1;
constexpr uint32_t ClearDepth = 2;
constexpr uint32_t ClearStencil = 4;

// What a lock is for.
constexpr uint32_t LockReadOnly = 0x10;
constexpr uint32_t LockNoOverwrite = 0x1000;  // what was drawn from stays as it is: no waiting
constexpr uint32_t LockDiscard = 0x2000;      // nothing of the old contents is needed

// The word that describes a vertex for fixed functions. Fields stand in this order.
constexpr uint32_t VertexPositionMask = 0x00E;
constexpr uint32_t VertexPosition = 0x002;  // three floats; 0x6, 0x8, ... 0xE have one to five weights behind them
constexpr uint32_t VertexNormal = 0x010;
constexpr uint32_t VertexPointSize = 0x020;
constexpr uint32_t VertexDiffuse = 0x040;
constexpr uint32_t VertexSpecular = 0x080;
constexpr uint32_t VertexSetMask = 0xF00;  // number of coordinate sets, two floats each
constexpr uint32_t VertexSetShift = 8;
// Up to three further vectors in front of the coordinates, which only shaders read.
constexpr uint32_t VertexVectors[] = {0x10000000, 0x20000000, 0x40000000};

enum class VertexType : uint32_t { Float1 = 0, Float2 = 1, Float3 = 2, Float4 = 3, Color = 4 };

enum class LightType : uint32_t { Point = 1, Spot = 2, Directional = 3 };

// The layout of callers' light records.
struct GraphicsLight {
    LightType type = LightType::Directional;
    float diffuse[4] = {};
    float specular[4] = {};
    float ambient[4] = {};
    float position[3] = {};
    float direction[3] = {0, 0, 1};
    float range = 0;
    float falloff = 0;
    float attenuation[3] = {};  // of 1, distance and its square
    float theta = 0;
    float phi = 0;
};
static_assert(sizeof(GraphicsLight) == 104);
constexpr uint32_t MaxLights = 12;

struct GraphicsMaterial {
    float diffuse[4] = {};
    float ambient[4] = {};
    float specular[4] = {};
    float emissive[4] = {};
    float power = 0;
};

}  // namespace platform
