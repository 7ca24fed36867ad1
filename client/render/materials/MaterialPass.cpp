/*
 * Turns one layer into device state for a draw. SetupMaterialPass first finds the shaders, so that
 * each failure returns before any state is set; then come blending and depth, the texture stages,
 * and last the lighting with its colours. Linked shaders and fixed functions share this path but
 * differ in where matrices go and how vertex colours fade.
 */
#include <algorithm>

#include "client/render/D3DRenderDevice.h"
#include "client/render/materials/MaterialLayer.h"
#include "core/GameClock.h"

using platform::TextureOperation;
using platform::TextureStages;

namespace {

// What the modifiers of one stage do to its coordinates. False when it has none.
bool MatrixOf(const MaterialLayer& layer, uint32_t stage, bool isForPairs, Matrix4& out) {
    bool hasAny = false;
    for (const UVModifier& each : layer.modifiers) {
        if (each.stage != stage) continue;
        const Matrix4 own = each.GetMatrix(GameClock::GameTime(), isForPairs);
        // Modifiers multiply in list order, so swapping two of them can change the result. Without
        // any, out is left untouched and must not be read.
        out = hasAny ? out * own : own;
        hasAny = true;
    }
    return hasAny;
}

// What fades is seen through, however opaque it is. Its holes stay as large as they were.
void SetupStates(D3DRenderDevice& device, const MaterialLayer& layer, bool isFading, float alpha) {
    // Just a layer that replaces what is behind it gets other blend factors; one that already
    // blends keeps its own.
    const bool fades = isFading && layer.destinationBlend == platform::BlendFactor::Zero;
    device.SetSrcBlend(fades ? platform::BlendFactor::SourceAlpha : layer.sourceBlend);
    device.SetDestBlend(fades ? platform::BlendFactor::InverseSourceAlpha : layer.destinationBlend);
    device.SetZFunc(layer.depthCompare);
    device.SetZWrite(layer.writesDepth != 0);
    device.SetCullMode(layer.cullMode);
    // The reference shrinks along with the alpha: at 0.9 and a fade of 0.5 it becomes 0.45, and a
    // texel of 0.95, now 0.475, still passes.
    device.SetAlphaTest(layer.hasAlphaTest != 0,
                        layer.hasAlphaTest ? layer.alphaWave.Evaluate(GameClock::GameTime()) * (fades ? alpha : 1) : 0);
    device.SetFogEnable(!(layer.features & shader_feature::NoFog));
}

// Answers how many matrices there are. Linked shaders get them as constants, fixed functions with each stage. When the
// layer's own stages do not fade, one behind them does.
uint32_t SetupStages(D3DRenderDevice& device, const MaterialLayer& layer, bool hasShader, bool needsFading,
                     Matrix4 (&matrices)[TextureStages]) {
    // Stages beyond what the device has are left out.
    auto count = static_cast<uint32_t>(std::min<size_t>(layer.stages.size(), TextureStages));
    uint32_t matrixCount = 0;
    for (uint32_t i = 0; i < count; i++) {
        const TextureRef& stage = layer.stages[i];
        // The next free place, not the stage's number: if stages 0 and 2 have matrices, they land
        // in places 0 and 1. A stage without one leaves the place to the next.
        Matrix4& matrix = matrices[matrixCount];
        const bool hasMatrix = stage.coordinates != coordinate_source::None &&
                               MatrixOf(layer, i, !hasShader && stage.coordinates < 8, matrix);
        matrixCount += hasMatrix;
        device.SetTexture(i, stage.texture.Get());
        // With a shader the matrix is held back here and reaches the device through
        // SetupVertexShader.
        device.SetTextureCoordinates(i, stage.coordinates, hasMatrix && !hasShader ? &matrix : nullptr);
        device.SetTextureAddress(i, stage.addressU, stage.addressV);
        device.SetTextureFilter(i, stage.minify, stage.magnify);
        device.SetColorOp(i, stage.colorOperation, static_cast<uint32_t>(stage.colorArguments[0]),
                          static_cast<uint32_t>(stage.colorArguments[1]));
        device.SetAlphaOp(i, stage.alphaOperation, static_cast<uint32_t>(stage.alphaArguments[0]),
                          static_cast<uint32_t>(stage.alphaArguments[1]));
    }
    // The added stage passes the colour on and multiplies the alpha by the factor. With all stages
    // taken there is no room for it.
    if (needsFading && count < TextureStages) {
        using enum platform::TextureArgument;
        device.SetColorOp(count, TextureOperation::SelectArgument1, static_cast<uint32_t>(Current), 0);
        // The increment makes the stage behind this one the first to be disabled.
        device.SetAlphaOp(count++, TextureOperation::Modulate, static_cast<uint32_t>(Current),
                          static_cast<uint32_t>(Factor));
    }
    // Stage states outlast a draw, so the chain has to be ended here, or stages of an earlier
    // layer would go on working.
    if (count < TextureStages) {
        device.SetColorOp(count, TextureOperation::Disable, 0, 0);
        device.SetAlphaOp(count, TextureOperation::Disable, 0, 0);
    }
    return matrixCount;
}

bool UsesFactor(const MaterialLayer& layer) {
    const auto isFactor = [](platform::TextureArgument each) {
        // Compares the low four bits alone, so an argument with further bits set still counts as
        // the factor.
        return (static_cast<uint32_t>(each) & 15) == static_cast<uint32_t>(platform::TextureArgument::Factor);
    };
    return std::ranges::any_of(layer.stages, [&](const TextureRef& stage) {
        return std::ranges::any_of(stage.colorArguments, isFactor) ||
               std::ranges::any_of(stage.alphaArguments, isFactor) ||
               stage.colorOperation == TextureOperation::BlendFactorAlpha ||
               stage.alphaOperation == TextureOperation::BlendFactorAlpha;
    });
}

RGBAColor Product(const RGBAColor& a, const RGBAColor& b) {
    return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}

// What a layer adds whole, whatever its alpha, fades by becoming darker.
RGBAColor ColorOn(const MaterialLayer& layer, const RGBAColor& color, bool fades) {
    // With One and One the alpha has no say in blending, so the colour must carry the fade: (1,
    // 0.8, 0.6) at alpha 0.5 becomes (0.5, 0.4, 0.3).
    const bool addsWhole =
        layer.sourceBlend == platform::BlendFactor::One && layer.destinationBlend == platform::BlendFactor::One;
    return fades && addsWhole ? RGBAColor{color.r * color.a, color.g * color.a, color.b * color.a, color.a} : color;
}

}  // namespace

bool SetupMaterialPass(D3DRenderDevice& device, MaterialLayer& layer, uint32_t vertexFormat, bool hasVertexColor,
                       const RGBAColor& wholeColor, const RGBAColor& light, bool fades) {
    const RGBAColor color = ColorOn(layer, wholeColor, fades);
    const bool hasShader = device.Capabilities().vertexShaders;
    const MaterialLayer::ShaderEntry* entry = nullptr;
    // Without vertex shaders the format code itself goes to SetVertexShader, which selects the
    // fixed functions.
    uint32_t vertexShader = vertexFormat;
    if (hasShader) {
        // Has to come before FindShader, which relies on a list that is not empty.
        if (!layer.PrepareShaders(device.Shaders(), vertexFormat, hasVertexColor)) return false;
        entry = &layer.FindShader(device.CountLights());
        vertexShader = entry->vertexShader->Handle();
        if (!vertexShader) return false;
    }
    uint32_t pixelShader = 0;
    // A device without pixel shaders ignores the text and draws with the stages alone; one that
    // has them must find the shader, or the layer is not drawn.
    if (device.Capabilities().pixelShaders && !layer.pixelShaderText.IsEmpty()) {
        pixelShader = device.Shaders().FindPixelShader(layer.pixelShaderText);
        if (!pixelShader) return false;
    }

    SetupStates(device, layer, fades, color.a);
    // Has to precede the lighting below, which reads this colour back through Color4.
    device.SetColor4(Product(layer.diffuse, color));
    const bool ambientFromVertex = hasVertexColor && layer.features & shader_feature::VertexAmbient;
    // The vertices' colour serves one purpose at a time, and ambient wins when both are asked for.
    const bool diffuseFromVertex =
        hasVertexColor && layer.features & shader_feature::VertexDiffuse && !ambientFromVertex;
    // With the vertices' colours, fixed functions take their alpha, too.
    const bool usesFactor = UsesFactor(layer), needsFading = fades && !hasShader && diffuseFromVertex && !usesFactor;
    Matrix4 matrices[TextureStages];
    // needsFading holds for fixed functions that take diffuse from the vertices: the alpha of
    // color would be lost there, so a further stage brings it in through the factor. A layer that
    // uses the factor itself is left as it is.
    const uint32_t matrixCount = SetupStages(device, layer, hasShader, needsFading, matrices);
    // When diffuse comes from the vertices, the layer's own diffuse drops out and just the
    // caller's colour remains. The light multiplies diffuse and highlights but not ambient.
    const D3DRenderDevice::LightingPass pass{
        .isLit = (layer.features & shader_feature::Lit) != 0,
        .hasHighlights = (layer.features & shader_feature::Lit) && (layer.features & shader_feature::Specular),
        .usesFactor = usesFactor || needsFading,
        .takesDiffuseFromVertex = diffuseFromVertex,
        .takesAmbientFromVertex = ambientFromVertex,
        .usesDirectionalLights = !(layer.features & shader_feature::NoDirectionalLights),
        .usesPointLights = !(layer.features & shader_feature::NoPointLights),
        .diffuse = Product(diffuseFromVertex ? color : device.Color4(), light),
        .ambient = Product(layer.ambient, color),
        .specular = Product(Product(layer.specular, color), light),
        .power = layer.power.Evaluate(GameClock::GameTime())};
    // An entry exists just where the device has vertex shaders, so it also tells which of the two
    // ways applies.
    if (entry) {
        device.SetupVertexShader(*entry->vertexShader, pass, {matrices, matrixCount});
    } else {
        device.SetupFixedFunctions(pass);
    }
    device.SetVertexShader(vertexShader);
    device.SetPixelShader(pixelShader);
    return true;
}
