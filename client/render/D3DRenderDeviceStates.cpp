/*
 * Turns requests for blending, depth, fog, texture stages, lights and shaders into calls on the
 * graphics device. Some switches follow from two settings at once, so the setters keep both as
 * fields and send the result whenever either changes. Fog goes out as render states for the fixed
 * functions, or as constants in registers 0 to 2 where there are vertex shaders. Matrices and
 * lights are collected first, and SetupFixedFunctions sends those that changed. ResetRenderState
 * puts the cached fields back and then sends the states, largely through the same setters.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "client/render/D3DRenderDevice.h"
#include "client/render/ShaderHandle.h"
#include "client/render/Texture.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "platform/graphics/ShaderAssembler.h"

using platform::BlendFactor;
using platform::Compare;
using platform::GraphicsResult;
using platform::RenderState;
using platform::StageState;
using platform::TextureArgument;
using platform::TextureFilter;
using platform::TextureOperation;

namespace {

// A difference that counts as none.
constexpr float Tiny = 0.0002f;

// A missing Preferences instance or an unknown key counts as off.
bool IsOptionOn(const OptionRow& row) {
    const Preferences* preferences = Preferences::GetInstance();
    const Option* option = preferences ? preferences->FindOption(row.key) : nullptr;
    return option && option->GetBoolValue();
}

void CopyColor(const RGBAColor& from, float (&to)[4]) {
    to[0] = from.r;
    to[1] = from.g;
    to[2] = from.b;
    to[3] = from.a;
}

// The registers of a shader's inputs follow one another in the order in which the format's fields stand.
std::vector<platform::VertexElement> LayoutOf(uint32_t format) {
    using platform::VertexType;
    constexpr struct {
        uint32_t mask, value;
        VertexType type;
    } fields[] = {
        {platform::VertexPositionMask, platform::VertexPosition, VertexType::Float3},
        {platform::VertexNormal, platform::VertexNormal, VertexType::Float3},
        {platform::VertexPointSize, platform::VertexPointSize, VertexType::Float1},
        {platform::VertexDiffuse, platform::VertexDiffuse, VertexType::Color},
        {platform::VertexSpecular, platform::VertexSpecular, VertexType::Color},
        {platform::VertexVectors[0], platform::VertexVectors[0], VertexType::Float3},
        {platform::VertexVectors[1], platform::VertexVectors[1], VertexType::Float3},
        {platform::VertexVectors[2], platform::VertexVectors[2], VertexType::Float3},
    };
    std::vector<platform::VertexElement> layout;
    // The register is the number of elements already there, so a field that the format lacks takes
    // none. Position, diffuse colour and two texture sets give Float3 in 0, Color in 1 and Float2
    // in 2 and 3. A shader's text has to number its inputs the same way.
    const auto add = [&layout](VertexType type) { layout.push_back({static_cast<uint32_t>(layout.size()), type}); };
    for (const auto& field : fields) {
        if ((format & field.mask) == field.value) add(field.type);
    }
    const uint32_t sets = (format & platform::VertexSetMask) >> platform::VertexSetShift;
    for (uint32_t i = 0; i < std::min(sets, 8u); i++)
        add(VertexType::Float2);
    return layout;
}

// A failure is printed to stderr and comes back as an empty list, which the callers hand on to the
// device as it is.
std::vector<uint32_t> Assemble(platform::ShaderKind kind, const PString& text) {
    std::vector<uint32_t> words;
    std::string error;
    if (!platform::AssembleShader(kind, text.AsView(), words, error)) {
        std::fprintf(stderr, "shader: %s\n", error.c_str());
        words.clear();
    }
    return words;
}

}  // namespace

// Everything that the caches believe, as in a device that was just made.
void D3DRenderDevice::ResetCachedState() {
    // Only fields change here and nothing is sent, so the caller has to send the matching states,
    // as ResetRenderState does.
    for (CachedMatrix& each : matrices)
        each = {};
    ClearLights();
    sourceBlend = BlendFactor::One;
    destinationBlend = BlendFactor::Zero;
    zWrite = false;
    zFunc = Compare::Always;
    fogIsOn = fogRequest = false;
    ambientColor = {0.1f, 0.2f, 0.3f, 1.0f};
}

void D3DRenderDevice::SendInitialStates() {
    const bool usesShaders = capabilities.vertexShaders;
    Send(RenderState::ShadeMode, platform::ShadeMode::Gouraud);
    Send(RenderState::NormalizeNormals, true);
    graphics->SetRenderState(RenderState::PointSize, 10.0f);
    graphics->SetRenderState(RenderState::PointSizeMinimum, 0.0f);
    graphics->SetRenderState(RenderState::PointSizeMaximum, 1.0f);
    Send(RenderState::Multisample, presentSettings.samples > 1);
    Send(RenderState::ColorWrite, 7);
    Send(RenderState::FogColor, 0xFFFFFFFF);
    const uint32_t anisotropy = platform::GraphicsAdapters()[adapter].caps.maxAnisotropy;
    for (uint32_t stage = 0; stage < platform::TextureStages; stage++)
        Send(stage, StageState::MaxAnisotropy, anisotropy);
    Send(RenderState::ColorVertex, true);
    Send(RenderState::SpecularMaterialSource, platform::MaterialSource::Material);
    Send(RenderState::EmissiveMaterialSource, platform::MaterialSource::Material);
    Send(RenderState::Lighting, false);
    // With vertex shaders the fixed fog stays off, because LoadFogConstants gives the shaders the
    // distances to work with.
    Send(RenderState::FogVertexMode, usesShaders ? platform::FogMode::None : platform::FogMode::Linear);
    Send(RenderState::FogByRange, !usesShaders);
}

bool D3DRenderDevice::ResetRenderState() {
    if (!graphics) return false;
    // The fields come first: SetSrcBlend, for one, also reads the destination factor, and would
    // otherwise decide on blending and fog colour by a stale one.
    ResetCachedState();
    Send(RenderState::SpecularEnable, false);
    SetColor4({1, 1, 1, 1});
    Send(RenderState::Lighting, false);
    // One and Zero leave blending off, and Always without writing leaves depth off, so both
    // derived switches end up false.
    SetSrcBlend(BlendFactor::One);
    SetDestBlend(BlendFactor::Zero);
    SetZWrite(false);
    SetZFunc(Compare::Always);
    Send(RenderState::CullMode, platform::CullMode::None);
    Send(RenderState::AlphaTestEnable, false);
    Send(RenderState::AlphaCompare, Compare::GreaterEqual);
    Send(RenderState::AlphaReference, 0);
    SetFogEnable(false);

    const platform::GraphicsCaps& caps = platform::GraphicsAdapters()[adapter].caps;
    const bool isTrilinear = IsOptionOn(OptionNamed("TrilinearFiltering")) && caps.hasMipLinear;
    for (uint32_t stage = 0; stage < platform::TextureStages; stage++) {
        constexpr auto texture = static_cast<uint32_t>(TextureArgument::Texture);
        constexpr auto before = static_cast<uint32_t>(TextureArgument::Current);
        graphics->SetTexture(stage, nullptr);
        SetColorOp(stage, TextureOperation::Disable, texture, before);
        SetAlphaOp(stage, TextureOperation::Disable, texture, before);
        Send(stage, StageState::AddressU, platform::TextureAddress::Wrap);
        Send(stage, StageState::AddressV, platform::TextureAddress::Wrap);
        SetTextureFilter(stage, TextureFilter::Linear, TextureFilter::Linear);
        Send(stage, StageState::MipFilter, isTrilinear ? TextureFilter::Linear : TextureFilter::Point);
    }
    SetFillMode(platform::FillMode::Solid);
    Send(RenderState::ShadeMode, platform::ShadeMode::Gouraud);
    SetColorWriteEnable(7);
    return true;
}

void D3DRenderDevice::SetStencilFail(platform::StencilOperation operation) {
    Send(RenderState::StencilFail, operation);
}
void D3DRenderDevice::SetStencilZFail(platform::StencilOperation operation) {
    Send(RenderState::StencilDepthFail, operation);
}
void D3DRenderDevice::SetStencilPass(platform::StencilOperation operation) {
    Send(RenderState::StencilPass, operation);
}

// --- texture stages -------------------------------------------------------------------------------------------------

void D3DRenderDevice::SetColorOp(uint32_t stage, TextureOperation operation, uint32_t argument1, uint32_t argument2) {
    Send(stage, StageState::ColorOperation, operation);
    Send(stage, StageState::ColorArgument1, argument1);
    Send(stage, StageState::ColorArgument2, argument2);
}

void D3DRenderDevice::SetAlphaOp(uint32_t stage, TextureOperation operation, uint32_t argument1, uint32_t argument2) {
    Send(stage, StageState::AlphaOperation, operation);
    Send(stage, StageState::AlphaArgument1, argument1);
    Send(stage, StageState::AlphaArgument2, argument2);
}

// Linear is raised to anisotropic when the option asks for it, each direction by its own
// capability. With the option on and only minification capable, Linear for both becomes
// Anisotropic and Linear. Anisotropic asked for outright also falls back to Linear where it is
// missing, and Point passes unchanged.
void D3DRenderDevice::SetTextureFilter(uint32_t stage, TextureFilter minify, TextureFilter magnify) {
    const platform::GraphicsCaps& caps = platform::GraphicsAdapters()[adapter].caps;
    // Looked up only for those that it is about: this is done for every picture of the interface.
    const bool wantsBest = (minify == TextureFilter::Linear || magnify == TextureFilter::Linear) &&
                           IsOptionOn(OptionNamed("AnisotropicFiltering"));
    const auto best = [wantsBest](TextureFilter wanted, bool canBeAnisotropic) {
        const bool isBest = wanted == TextureFilter::Anisotropic || (wanted == TextureFilter::Linear && wantsBest);
        return !isBest ? wanted : canBeAnisotropic ? TextureFilter::Anisotropic : TextureFilter::Linear;
    };
    Send(stage, StageState::MinifyFilter, best(minify, caps.hasMinifyAnisotropic));
    Send(stage, StageState::MagnifyFilter, best(magnify, caps.hasMagnifyAnisotropic));
}

void D3DRenderDevice::SetTexture(uint32_t stage, Texture* texture) {
    if (graphics) graphics->SetTexture(stage, texture ? texture->GetImage() : nullptr);
}

void D3DRenderDevice::SetTextureAddress(uint32_t stage, platform::TextureAddress u, platform::TextureAddress v) {
    Send(stage, StageState::AddressU, u);
    Send(stage, StageState::AddressV, v);
}

// A source below 8 is the number of a coordinate set, while Reflection and ViewPosition have the
// device generate the coordinates. Screen keeps index 0 and adds the flag for projection.
void D3DRenderDevice::SetTextureCoordinates(uint32_t stage, uint32_t source, const Matrix4* matrix) {
    using platform::CoordinateSource;
    uint32_t index = 0;
    if (source < 8) index = source;
    if (source == coordinate_source::Reflection) index = static_cast<uint32_t>(CoordinateSource::ViewReflection);
    if (source == coordinate_source::ViewPosition) index = static_cast<uint32_t>(CoordinateSource::ViewPosition);
    const uint32_t projected = source == coordinate_source::Screen ? platform::ProjectedCoordinates : 0;
    Send(stage, StageState::CoordinateIndex, index);
    // The count is how many coordinates come out of the matrix: two for a set, three for generated
    // ones, and 0 switches the transform off. Source 1 with a matrix sends index 1 and count 2;
    // without one, index 1 and count 0.
    Send(stage, StageState::TransformCount, (matrix ? index < 8 ? 2 : 3 : 0) | projected);
    if (!matrix || !graphics) return;
    graphics->SetTransform(
        static_cast<platform::Transform>(static_cast<uint32_t>(platform::Transform::Texture0) + stage), matrix->m);
}

void D3DRenderDevice::SetBumpScale(uint32_t stage, float scale) {
    if (!graphics) return;
    // With zeros off the diagonal both offsets are scaled alike: at 0.5, (0.2, 0.4) becomes (0.1,
    // 0.2).
    graphics->SetStageState(stage, StageState::BumpMatrix00, scale);
    graphics->SetStageState(stage, StageState::BumpMatrix01, 0.0f);
    graphics->SetStageState(stage, StageState::BumpMatrix10, 0.0f);
    graphics->SetStageState(stage, StageState::BumpMatrix11, scale);
}

// --- switches that follow from others -------------------------------------------------------------------------------

void D3DRenderDevice::SetSrcBlend(BlendFactor factor) {
    // Stored before anything is sent, because the fog colour and the blend switch are worked out
    // from the fields.
    sourceBlend = factor;
    SendFogColor();
    Send(RenderState::SourceBlend, factor);
    // Source times One plus target times Zero is a plain copy, so just this pair turns blending
    // off.
    Send(RenderState::BlendEnable, sourceBlend != BlendFactor::One || destinationBlend != BlendFactor::Zero);
}

void D3DRenderDevice::SetDestBlend(BlendFactor factor) {
    // The same order as in SetSrcBlend. Going from One and Zero to One and One turns blending on
    // here and the fog black.
    destinationBlend = factor;
    SendFogColor();
    Send(RenderState::DestinationBlend, factor);
    Send(RenderState::BlendEnable, sourceBlend != BlendFactor::One || destinationBlend != BlendFactor::Zero);
}

void D3DRenderDevice::SetZWrite(bool on) {
    zWrite = on;
    Send(RenderState::DepthWrite, on);
    // Depth has to be enabled for writing even when every pixel passes, as the device writes no
    // depth while the test is off. Only Always without writing can do without it.
    Send(RenderState::DepthEnable, zWrite || zFunc != Compare::Always);
}

void D3DRenderDevice::SetZFunc(Compare compare) {
    zFunc = compare;
    Send(RenderState::DepthCompare, compare);
    Send(RenderState::DepthEnable, zWrite || zFunc != Compare::Always);
}

// The reference is clamped to the range 0 to 1 and scaled by 255, so 1.5 sends 255. When the test
// goes off, the last reference stays in the device.
void D3DRenderDevice::SetAlphaTest(bool on, float reference) {
    Send(RenderState::AlphaTestEnable, on);
    // In this order what is no number becomes 0.
    if (on) Send(RenderState::AlphaReference, std::min(std::max(0.0f, reference), 1.0f) * 255);
}

void D3DRenderDevice::SetFogEnable(bool on) {
    // The request is kept even while SetFog has the fog off. SetFog passes it in again, so fog
    // that was asked for early starts once there is some.
    fogRequest = on;
    Send(RenderState::FogEnable, fogRequest && fogIsOn);
}

// True means that multisampling is there, not that the switch changed: with multisampleStretch
// nothing is sent, and with a single sample it stays off.
bool D3DRenderDevice::SetMultisample(bool on) {
    if (!capabilities.multisampling) return false;
    if (!capabilities.multisampleStretch) Send(RenderState::Multisample, on && presentSettings.samples > 1);
    return true;
}

// --- fog ------------------------------------------------------------------------------------------------------------

void D3DRenderDevice::SetFog(bool on, const RGBAColor& color, float start, float end) {
    fogIsOn = on;
    // The shader constants are loaded with fog off too, so the range is then moved far out: 9000
    // to 10000, with an inverse of 0.001.
    fogStart = on ? start : 9000.0f;
    fogEnd = on ? end : 10000.0f;
    if (!graphics) return;
    fogColor = on ? PackClamped(color) : 0xFF7F7F7F;
    // Not fogColor itself, since the blend factors in force may call for white or black.
    SendFogColor();
    if (!capabilities.vertexShaders) {
        graphics->SetRenderState(RenderState::FogStart, fogStart);
        graphics->SetRenderState(RenderState::FogEnd, fogEnd);
    }
    SetFogEnable(fogRequest);
    LoadFogConstants();
}

// What is added to the picture, or multiplies it, vanishes in the fog: what lies behind it has the fog's colour
// already.
void D3DRenderDevice::SendFogColor() {
    // Each colour is the one that changes nothing in its blend: white when multiplying, black when
    // adding. With SourceAlpha and One, a fully fogged pixel is black and adds 0. The two cases
    // exclude each other, as multiplying needs Zero or SourceColor as the destination factor.
    const bool multiplies = (sourceBlend == BlendFactor::DestinationColor && destinationBlend == BlendFactor::Zero) ||
                            (sourceBlend == BlendFactor::Zero && destinationBlend == BlendFactor::SourceColor);
    const bool adds = destinationBlend == BlendFactor::One;
    Send(RenderState::FogColor, multiplies ? 0xFFFFFFFF : adds ? 0xFF000000 : fogColor);
}

void D3DRenderDevice::SetFogRange2(float start, float end) {
    fogStart2 = start;
    fogEnd2 = end;
    LoadFogConstants();
}

void D3DRenderDevice::LoadFogConstants() {
    if (!capabilities.vertexShaders) return;
    // A shader can multiply by this where it would have to divide. 100 to 600 gives 0.002; a range
    // within Tiny of zero, on either side, counts as 0.0002 and gives 5000 instead of infinity.
    const auto inverse = [](float start, float end) {
        const float range = end - start;
        return 1 / (std::abs(range) < Tiny ? Tiny : range);
    };
    const float registers[3][4] = {{1.0f, 0.0f, 0.5f, 0.75f},
                                   {fogStart, fogEnd, inverse(fogStart, fogEnd), 255.0f},
                                   {fogStart2, fogEnd2, inverse(fogStart2, fogEnd2), 255.0f}};
    // The three registers go together, so a change to either range also sends the other again.
    // Other constants have to keep out of registers 0 to 2.
    SetVertexShaderConstant(0, registers, 3);
}

// --- fixed functions ------------------------------------------------------------------------------------------------

void D3DRenderDevice::SetMatrix(platform::Transform which, const Matrix4& matrix) {
    CachedMatrix& known = matrices[static_cast<size_t>(which)];
    // Pictures of the interface all have the same view, and what is known of the lights holds for it.
    if (std::memcmp(&known.matrix, &matrix, sizeof matrix) == 0) return;
    // Only marked here; SetupFixedFunctions sends it, so several changes between two passes cost
    // one call.
    known = {matrix, true};
    if (which == platform::Transform::View) shaderLights.Forget();
}

void D3DRenderDevice::ClearLights() {
    lights.clear();
    lightsChanged = true;
    shaderLights.Forget();
}

void D3DRenderDevice::SetAmbientColor(const RGBAColor& color) {
    // The ambient colour sits in light 0, so a new one makes SendLights send the lights again.
    ambientColor = color;
    lightsChanged = true;
}

void D3DRenderDevice::AddLight(const platform::GraphicsLight& light) {
    // There is no limit here. SendLights takes the first that fit, so the order of adding matters.
    lights.push_back(light);
    lightsChanged = true;
    shaderLights.Forget();
}

void D3DRenderDevice::SetupFixedFunctions(const LightingPass& pass) {
    if (!graphics) return;
    for (size_t i = 0; i < std::size(matrices); i++) {
        if (std::exchange(matrices[i].isDirty, false)) {
            graphics->SetTransform(static_cast<platform::Transform>(i), matrices[i].matrix.m);
        }
    }
    // Sent before the early return, so that an unlit pass turns off the lighting of the one
    // before.
    Send(RenderState::Lighting, pass.isLit);
    Send(RenderState::SpecularEnable, pass.hasHighlights);
    if (pass.usesFactor) Send(RenderState::TextureFactor, PackClamped(Color4()));
    if (!pass.isLit) return;
    platform::GraphicsMaterial material;
    CopyColor(pass.diffuse, material.diffuse);
    CopyColor(pass.ambient, material.ambient);
    CopyColor(pass.specular, material.specular);
    material.power = pass.power;
    graphics->SetMaterial(material);

    const auto source = [](bool fromVertex) {
        return fromVertex ? platform::MaterialSource::Color1 : platform::MaterialSource::Material;
    };
    Send(RenderState::DiffuseMaterialSource, source(pass.takesDiffuseFromVertex));
    Send(RenderState::AmbientMaterialSource, source(pass.takesAmbientFromVertex));
    // The global ambient multiplies the surface's ambient colour. White lets the vertices' colour
    // through in full; 0 leaves just the ambient that light 0 brings.
    Send(RenderState::Ambient, pass.takesAmbientFromVertex ? 0xFFFFFFFF : 0);
    SendLights(pass);
}

// Light 0 carries nothing but the ambient colour, and the others none of it. The surface's colour is in them where that
// of the vertices has taken its place.
void D3DRenderDevice::SendLights(const LightingPass& pass) {
    // Once the vertices supply the diffuse colour, the material's own is ignored, so it goes into
    // the lights: a light of 0.8 with a surface of 0.5 is sent as 0.4, and the device multiplies
    // that by the vertex colour.
    const RGBAColor tint = pass.takesDiffuseFromVertex ? pass.diffuse : RGBAColor();
    // Whatever the sent lights depend on has to be compared here. A further field of the pass that
    // changed them would otherwise go unnoticed.
    if (!lightsChanged && lastDirectional == pass.usesDirectionalLights && lastPoint == pass.usesPointLights &&
        lastTint == tint)
        return;
    lightsChanged = false;
    lastTint = tint;
    lastDirectional = pass.usesDirectionalLights;
    lastPoint = pass.usesPointLights;

    platform::GraphicsLight ambient{.direction = {0, 0, -1}};
    CopyColor(ambientColor, ambient.ambient);
    graphics->SetLight(0, ambient);
    graphics->EnableLight(0, true);
    // Light 0 is taken, so with a maxLights of 8 at most 7 from the list fit.
    uint32_t count = 1;
    for (const platform::GraphicsLight& light : lights) {
        const bool isWanted = (light.type == platform::LightType::Directional && pass.usesDirectionalLights) ||
                              (light.type == platform::LightType::Point && pass.usesPointLights);
        if (!isWanted) continue;
        if (count >= capabilities.maxLights) break;
        platform::GraphicsLight own = light;
        // Cleared, or each light would add its own ambient to that of light 0.
        CopyColor({0, 0, 0, 1}, own.ambient);
        own.diffuse[0] *= tint.r;
        own.diffuse[1] *= tint.g;
        own.diffuse[2] *= tint.b;
        graphics->SetLight(count, own);
        graphics->EnableLight(count++, true);
    }
    // Lights stay enabled in the device until told otherwise, so those left over from a longer set
    // are switched off.
    for (; count < platform::MaxLights; count++)
        graphics->EnableLight(count, false);
}

// --- shaders --------------------------------------------------------------------------------------------------------

std::unique_ptr<ShaderHandle> D3DRenderDevice::AssembleVertexShader(uint32_t format, const PString& text) {
    if (text.IsEmpty()) return nullptr;
    return CreateVertexShader(format, Assemble(platform::ShaderKind::Vertex, text));
}

std::unique_ptr<ShaderHandle> D3DRenderDevice::CreateVertexShader(uint32_t format, const std::vector<uint32_t>& words) {
    // Handle 0 stands for a missing device as well as for a failure, and becomes null for the
    // caller.
    const uint32_t handle = graphics ? graphics->CreateVertexShader(LayoutOf(format), words) : 0;
    return handle ? std::make_unique<ShaderHandle>(handle, &RenderDevice::DeleteVertexShader) : nullptr;
}

std::unique_ptr<ShaderHandle> D3DRenderDevice::AssemblePixelShader(const PString& text) {
    if (text.IsEmpty() || !graphics) return nullptr;
    const uint32_t handle = graphics->CreatePixelShader(Assemble(platform::ShaderKind::Pixel, text));
    return handle ? std::make_unique<ShaderHandle>(handle, &RenderDevice::DeletePixelShader) : nullptr;
}

void D3DRenderDevice::DeleteVertexShader(uint32_t handle) {
    // Without a device there is nothing to delete, and the call passes quietly.
    if (graphics) graphics->DeleteVertexShader(handle);
}

void D3DRenderDevice::SetVertexShader(uint32_t handleOrFormat) {
    if (graphics) graphics->SetVertexShader(handleOrFormat);
}

void D3DRenderDevice::DeletePixelShader(uint32_t handle) {
    if (graphics) graphics->DeletePixelShader(handle);
}

void D3DRenderDevice::SetPixelShader(uint32_t handle) {
    if (graphics) graphics->SetPixelShader(handle);
}

bool D3DRenderDevice::SetVertexShaderConstant(uint32_t first, const void* data, uint32_t count) {
    // The count is in registers of four floats, so LoadFogConstants passes 3 for twelve numbers.
    // False means that there is no device or that it refused.
    return graphics && graphics->SetVertexConstants(first, data, count) == GraphicsResult::Ok;
}

bool D3DRenderDevice::SetPixelShaderConstant(uint32_t first, const void* data, uint32_t count) {
    return graphics && graphics->SetPixelConstants(first, data, count) == GraphicsResult::Ok;
}
