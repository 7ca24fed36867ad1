/*
 * Keeps the starting values of the render and stage states and passes render states on to OpenGL.
 * States are plain 32-bit words in arrays indexed by their enum, and each belongs to one or more
 * groups, given as bits by TouchedBy. A caller can gather these bits as states change and hand
 * them to WriteStates, which sends the groups for depth, stencil, blending, raster and colour
 * writes. Bits of other groups, such as the program or the blocks, have no effect there.
 * WriteDefaults just fills the arrays and calls no OpenGL.
 */
#include "platform/graphics/StateWriter.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "platform/graphics/Gl.h"

namespace platform {

namespace {

struct RenderStateEntry {
    RenderState state;
    // Bits of the groups to be written anew when this state changes. Lighting has two, as it bears
    // on both the program and the fixed block.
    uint32_t touched;
    uint32_t value;  // in a new device
};

// Float states are kept as their bits, not converted: 1.0 is stored as 0x3F800000.
constexpr uint32_t One = std::bit_cast<uint32_t>(1.0f);

template <class Enum>
constexpr uint32_t Word(Enum value) {
    return static_cast<uint32_t>(value);
}

// Looked up by position, so the entries must stand in the order of RenderState.
constexpr RenderStateEntry RenderStates[] = {
    {RenderState::DepthEnable, TouchedDepth, 1},
    {RenderState::DepthWrite, TouchedDepth, 1},
    {RenderState::DepthCompare, TouchedDepth, Word(Compare::LessEqual)},
    {RenderState::DepthBias, TouchedRaster, 0},
    {RenderState::FillMode, TouchedRaster, Word(FillMode::Solid)},
    {RenderState::ShadeMode, TouchedProgram, Word(ShadeMode::Gouraud)},
    {RenderState::CullMode, TouchedRaster, Word(CullMode::CounterClockwise)},
    {RenderState::BlendEnable, TouchedBlend, 0},
    {RenderState::SourceBlend, TouchedBlend, Word(BlendFactor::One)},
    {RenderState::DestinationBlend, TouchedBlend, Word(BlendFactor::Zero)},
    {RenderState::AlphaTestEnable, TouchedProgram, 0},
    {RenderState::AlphaCompare, TouchedProgram, Word(Compare::Always)},
    {RenderState::AlphaReference, TouchedPixelBlock, 0},
    {RenderState::StencilEnable, TouchedStencil, 0},
    {RenderState::StencilFail, TouchedStencil, Word(StencilOperation::Keep)},
    {RenderState::StencilDepthFail, TouchedStencil, Word(StencilOperation::Keep)},
    {RenderState::StencilPass, TouchedStencil, Word(StencilOperation::Keep)},
    {RenderState::StencilCompare, TouchedStencil, Word(Compare::Always)},
    {RenderState::StencilReference, TouchedStencil, 0},
    {RenderState::StencilMask, TouchedStencil, 0xFFFFFFFF},
    {RenderState::StencilWriteMask, TouchedStencil, 0xFFFFFFFF},
    {RenderState::ColorWrite, TouchedColorWrite, 15},
    {RenderState::TextureFactor, TouchedPixelBlock, 0xFFFFFFFF},
    {RenderState::FogEnable, TouchedProgram, 0},
    {RenderState::FogColor, TouchedPixelBlock, 0},
    {RenderState::FogStart, TouchedFixedBlock, 0},
    {RenderState::FogEnd, TouchedFixedBlock, One},
    {RenderState::FogVertexMode, TouchedProgram, Word(FogMode::None)},
    {RenderState::FogByRange, TouchedProgram, 0},
    {RenderState::Lighting, TouchedProgram | TouchedFixedBlock, 1},
    {RenderState::Ambient, TouchedFixedBlock, 0},
    {RenderState::NormalizeNormals, TouchedProgram, 0},
    {RenderState::ColorVertex, TouchedProgram, 1},
    {RenderState::DiffuseMaterialSource, TouchedProgram, Word(MaterialSource::Color1)},
    {RenderState::AmbientMaterialSource, TouchedProgram, Word(MaterialSource::Material)},
    {RenderState::SpecularMaterialSource, TouchedProgram, Word(MaterialSource::Color2)},
    {RenderState::EmissiveMaterialSource, TouchedProgram, Word(MaterialSource::Material)},
    {RenderState::SpecularEnable, TouchedProgram, 0},
    {RenderState::PointSize, TouchedFixedBlock, One},
    {RenderState::PointSizeMinimum, TouchedFixedBlock, One},
    {RenderState::PointSizeMaximum, TouchedFixedBlock, std::bit_cast<uint32_t>(64.0f)},
    {RenderState::Multisample, TouchedRaster, 1},
};

// Run by the compiler: an entry that is missing, doubled or out of place stops the build instead
// of giving a state its neighbour's group and value.
constexpr bool IsInOrder() {
    for (size_t i = 0; i < std::size(RenderStates); i++) {
        if (RenderStates[i].state != static_cast<RenderState>(i)) return false;
    }
    return std::size(RenderStates) == static_cast<size_t>(RenderState::Count);
}
static_assert(IsInOrder());

// Counts on Compare having the order of OpenGL's eight constants, which follow one another from
// GL_NEVER to GL_ALWAYS. The remainder keeps odd numbers within these eight: one below Never wraps
// to 0xFFFFFFFF, and % 8 makes that 7, GL_ALWAYS.
GLenum CompareOf(uint32_t compare) {
    return GL_NEVER + (compare - Word(Compare::Never)) % 8;
}

// The operation's number is the index. Entry 0 also serves numbers past the table, so 9 gives
// GL_KEEP.
GLenum StencilOf(uint32_t operation) {
    constexpr GLenum operations[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                     GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return operations[operation < std::size(operations) ? operation : 0];
}

// Works as StencilOf does: the table ends at 11, and a factor of 12 or more falls back to GL_ONE.
GLenum BlendOf(uint32_t factor) {
    constexpr GLenum factors[] = {GL_ONE,
                                  GL_ZERO,
                                  GL_ONE,
                                  GL_SRC_COLOR,
                                  GL_ONE_MINUS_SRC_COLOR,
                                  GL_SRC_ALPHA,
                                  GL_ONE_MINUS_SRC_ALPHA,
                                  GL_DST_ALPHA,
                                  GL_ONE_MINUS_DST_ALPHA,
                                  GL_DST_COLOR,
                                  GL_ONE_MINUS_DST_COLOR,
                                  GL_SRC_ALPHA_SATURATE};
    return factors[factor < std::size(factors) ? factor : 0];
}

void Switch(GLenum what, bool on) {
    on ? gl.Enable(what) : gl.Disable(what);
}

}  // namespace

// The state is used as an index without a check, so it must be below Count.
uint32_t TouchedBy(RenderState state) {
    return RenderStates[Word(state)].touched;
}

// Rests on the order of StageState: those up to TransformCount shape the program's text, those
// from there to MaxAnisotropy belong to the textures, and the rest are values in the pixel block.
// A new stage state must be put into the right stretch.
uint32_t TouchedBy(StageState state) {
    if (state <= StageState::TransformCount) return TouchedProgram;
    return state <= StageState::MaxAnisotropy ? TouchedTextures : TouchedPixelBlock;
}

// The first array needs room for RenderState::Count words, the second for TextureStages rows.
void WriteDefaults(uint32_t* renderStates, uint32_t (*stageStates)[static_cast<size_t>(StageState::Count)]) {
    for (const RenderStateEntry& entry : RenderStates)
        renderStates[Word(entry.state)] = entry.value;
    for (uint32_t stage = 0; stage < TextureStages; stage++) {
        uint32_t* states = stageStates[stage];
        // Clears the row first, so states not named below start at 0; the lines that follow must
        // come after it.
        std::fill_n(states, Word(StageState::Count), 0);
        // Just the first stage starts at work, multiplying texture and current colour and taking
        // alpha from the texture. The later ones are disabled.
        const bool isFirst = stage == 0;
        states[Word(StageState::ColorOperation)] =
            Word(isFirst ? TextureOperation::Modulate : TextureOperation::Disable);
        states[Word(StageState::AlphaOperation)] =
            Word(isFirst ? TextureOperation::SelectArgument1 : TextureOperation::Disable);
        for (const StageState argument : {StageState::ColorArgument1, StageState::AlphaArgument1}) {
            states[Word(argument)] = Word(TextureArgument::Texture);
        }
        for (const StageState argument : {StageState::ColorArgument2, StageState::AlphaArgument2}) {
            states[Word(argument)] = Word(TextureArgument::Current);
        }
        // Stage 2 starts with coordinate set 2, and so on.
        states[Word(StageState::CoordinateIndex)] = stage;
        states[Word(StageState::AddressU)] = states[Word(StageState::AddressV)] = Word(TextureAddress::Wrap);
        states[Word(StageState::MinifyFilter)] = states[Word(StageState::MagnifyFilter)] = Word(TextureFilter::Point);
        states[Word(StageState::MaxAnisotropy)] = 1;
    }
}

// Expects the full array of render states, as a group is sent whole even when one of its states
// changed.
void WriteStates(const uint32_t* states, uint32_t touched) {
    const auto state = [states](RenderState which) { return states[Word(which)]; };
    if (touched & TouchedDepth) {
        Switch(GL_DEPTH_TEST, state(RenderState::DepthEnable));
        // This mask, like those for stencil and colour, also limits what glClear can change, so a
        // clear may need them opened first.
        gl.DepthMask(state(RenderState::DepthWrite) != 0);
        gl.DepthFunc(CompareOf(state(RenderState::DepthCompare)));
    }
    if (touched & TouchedStencil) {
        Switch(GL_STENCIL_TEST, state(RenderState::StencilEnable));
        gl.StencilFunc(CompareOf(state(RenderState::StencilCompare)),
                       static_cast<GLint>(state(RenderState::StencilReference)), state(RenderState::StencilMask));
        gl.StencilOp(StencilOf(state(RenderState::StencilFail)), StencilOf(state(RenderState::StencilDepthFail)),
                     StencilOf(state(RenderState::StencilPass)));
        gl.StencilMask(state(RenderState::StencilWriteMask));
    }
    if (touched & TouchedBlend) {
        Switch(GL_BLEND, state(RenderState::BlendEnable));
        // One pair of factors serves both colour and alpha.
        gl.BlendFunc(BlendOf(state(RenderState::SourceBlend)), BlendOf(state(RenderState::DestinationBlend)));
    }
    if (touched & TouchedRaster) {
        const uint32_t cull = state(RenderState::CullMode), fill = state(RenderState::FillMode);
        Switch(GL_CULL_FACE, cull > Word(CullMode::None));
        // The winding that counts as front is not set here. With OpenGL's initial choice,
        // counter-clockwise, GL_BACK drops clockwise faces. Without culling the call has no
        // visible effect.
        gl.CullFace(cull == Word(CullMode::Clockwise) ? GL_BACK : GL_FRONT);
        // Numbers other than Point and Wireframe are drawn filled.
        gl.PolygonMode(GL_FRONT_AND_BACK, fill == Word(FillMode::Point)       ? GL_POINT
                                          : fill == Word(FillMode::Wireframe) ? GL_LINE
                                                                              : GL_FILL);
        // Turned negative because a greater bias shall bring a surface nearer, while a positive
        // offset in OpenGL adds to the depth: 2 becomes -2. A bias of 0 gives -0.0, which still
        // equals 0 and so switches the offset off.
        const auto bias = -static_cast<float>(state(RenderState::DepthBias));
        // OpenGL has a switch of its own for each polygon mode; setting the three together keeps
        // the bias working whatever the fill mode is.
        for (const GLenum kind : {GL_POLYGON_OFFSET_FILL, GL_POLYGON_OFFSET_LINE, GL_POLYGON_OFFSET_POINT}) {
            Switch(kind, bias != 0);
        }
        gl.PolygonOffset(bias, bias);
        Switch(GL_MULTISAMPLE, state(RenderState::Multisample));
    }
    if (touched & TouchedColorWrite) {
        const uint32_t write = state(RenderState::ColorWrite);
        // Bits 0 to 3 stand for red, green, blue and alpha: 15 writes them all, 7 leaves alpha as
        // it is.
        gl.ColorMask(write & 1, write >> 1 & 1, write >> 2 & 1, write >> 3 & 1);
    }
}

}  // namespace platform
