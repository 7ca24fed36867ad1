// Surfaces as they come out of the device.

#include "platform/File.h"
#include "platform/ImageFile.h"
#include "tests/client/render/geometry/Scene.h"

namespace {

using platform::BlendFactor;
using Argument = platform::TextureArgument;
using Operation = platform::TextureOperation;

// Two layers, lit and moving.
void FillMaterial(Material& material, uint32_t features) {
    // Each reference here is done with before its list grows again, since growth may move what it
    // points to.
    MaterialLayer& base = material.layers.emplace_back();
    base.features = shader_feature::Lit | features;
    base.ambient = {0.9f, 1, 0.8f, 1};
    base.diffuse = {0.9f, 0.7f, 0.8f, 1};
    base.specular = {0.4f, 0.4f, 0.5f, 1};
    base.power = Waveform(12);
    TextureRef& stage = base.stages.emplace_back();
    stage.SetColor(Operation::Modulate, Argument::Texture, Argument::Diffuse);
    stage.SetTexture(SceneTest::Checks(0xFFFFFFFF, 0xFFA0A060));
    UVModifier& drift = base.modifiers.emplace_back();
    drift.waves[0] = Waveform(0.2f);
    drift.waves[1] = Waveform(0.1f);
    UVModifier& growth = base.modifiers.emplace_back();
    growth.kind = UVModifier::Kind::Scale;
    growth.waves[0] = growth.waves[1] = Waveform(0.5f);

    // Starts as a copy of the first layer with its features, stage and both modifiers, so only
    // what differs is set after it. One and One add its colour onto what is already there.
    MaterialLayer& glow = material.layers.emplace_back(base);
    glow.SetBlend(BlendFactor::One, BlendFactor::One);
    glow.writesDepth = 0;
    glow.diffuse = {0.2f, 0.3f, 0.1f, 1};
    glow.stages[0].SetTexture(SceneTest::Checks(0xFF404040, 0xFFC08040));
    glow.modifiers[0].waves[0] = Waveform(0.65f);
}

class TwoWays : public SceneTest {
protected:
    struct Case {
        const char* name;
        std::vector<platform::GraphicsLight> lights;
        uint32_t features;
        bool hasFog;
        RGBAColor color{1, 1, 0.9f, 1};
        RGBAColor light{};
    };
    // Calls Create anew, so the adapters set at that moment decide between shaders (level 2) and
    // fixed functions (level 1). The material and the buffers go at the end of the inner block,
    // before the frame's resources are released; the picture has been read by then.
    static std::vector<uint32_t> Draw(const Case& each) {
        D3DRenderDevice& device = Create();
        EXPECT_EQ(device.Capabilities().level, platform::GraphicsAdapters()[0].caps.pixelShaderVersion ? 2u : 1u);
        std::vector<uint32_t> picture;
        {
            Material material;
            FillMaterial(material, each.features);
            VertexBuffer vertices;
            IndexBuffer indices;
            FillSphere(vertices, indices);
            BeginScene(device);
            device.SetAmbientColor({0.2f, 0.15f, 0.25f, 1});
            // The eye is 3 from the centre of a sphere of radius 1, so its depths run from 2 to 4,
            // and 2 and 3.5 make the fog change across it.
            device.SetFog(each.hasFog, {0.8f, 0.6f, 0.5f, 1}, 2, 3.5f);
            for (const platform::GraphicsLight& light : each.lights)
                device.AddLight(light);
            EXPECT_TRUE(vertices.DrawIndexed(
                indices, {.material = material, .color = each.color, .light = each.light, .fades = each.color.a < 1}))
                << each.name;
            device.EndScene();
            picture = BackBuffer();
        }
        RenderDevice::ReleaseFrameResources();
        return picture;
    }
};

TEST_F(TwoWays, ShadersLightLikeFixedFunctions) {
    const platform::GraphicsLight sun{.type = platform::LightType::Directional,
                                      .diffuse = {0.9f, 0.8f, 0.6f, 1},
                                      .specular = {1, 1, 1, 1},
                                      .ambient = {0.2f, 0.15f, 0.25f, 1},  // which the device has already
                                      .direction = {1, -1, 1}};
    // By the fixed-function rule 1 / (a0 + a1 d + a2 d²) the lamp is down to 1 / (1 + 10) at its
    // range of 3, an eleventh of its strength.
    const platform::GraphicsLight lamp{.type = platform::LightType::Point,
                                       .diffuse = {0.5f, 0.9f, 1, 1},
                                       .specular = {1, 0.5f, 1, 1},
                                       .position = {-1.5f, 1, -1.5f},
                                       .range = 3,
                                       .attenuation = {1, 0, 10.0f / 9}};
    using namespace shader_feature;
    // Order counts: each picture must differ from the one before it, so a new row has to change
    // something visible against both neighbours.
    const Case cases[] = {
        {"sun", {sun}, 0, false},
        {"lamp", {lamp}, 0, false},
        {"sun and lamp in fog", {lamp, sun}, 0, true},
        {"highlights", {sun, lamp}, Specular, false},
        {"the vertices' colour", {sun, lamp}, VertexDiffuse, false},
        {"their colour, tinted", {sun, lamp}, VertexDiffuse, false, {0.2f, 1, 0.5f, 1}},
        {"tinted and in the shade", {sun, lamp}, VertexDiffuse, false, {0.2f, 1, 0.5f, 1}, {0.3f, 0.3f, 0.5f, 1}},
        {"half faded", {sun, lamp}, VertexDiffuse, false, {1, 1, 1, 0.5f}},
        {"baked light", {sun}, VertexAmbient, true},
        {"no light", {}, 0, false},
        {"no light, tinted", {}, 0, false, {0.2f, 1, 0.5f, 1}},
    };
    std::vector<uint32_t> before;
    for (const Case& each : cases) {
        const std::vector<uint32_t> linked = Draw(each);
        // Compares with the last picture and keeps this one in its place. The first case meets an
        // empty list and passes.
        EXPECT_NE(linked, std::exchange(before, linked)) << each.name;
        // Meant for the second drawing alone: the adapters are forgotten after it, or the next
        // case would compare fixed functions with themselves.
        UseFixedFunctions();
        const std::vector<uint32_t> fixed = Draw(each);
        platform::ForgetGraphicsAdapters();
        // Counts channels, three to a pixel, against a limit taken from pixels: of 10,000 pixels,
        // fewer than 20 channels in 30,000 may be off by more than 2.
        EXPECT_LT(CountDifferences(linked, fixed, 2), linked.size() / 500) << each.name;
        // With PICTURES set to a folder, both pictures of a case are kept there; a failed write
        // does not fail the test.
        if (const char* folder = std::getenv("PICTURES")) {
            for (const auto& [what, pixels] : {std::pair{"linked", &linked}, {"fixed", &fixed}}) {
                platform::Picture picture{Width, Height, 4, std::vector<std::byte>(pixels->size() * 4)};
                std::memcpy(picture.bits.data(), pixels->data(), picture.bits.size());
                std::string file;
                (void)platform::EncodePng(picture.View(), file);
                (void)platform::WriteWholeFile(std::string(folder) + "/" + each.name + " " + what + ".png", file);
            }
        }
        // Two blank pictures would agree as well, so over 5000 channels must stand out from the
        // first pixel by more than 9.
        EXPECT_GT(CountDifferences(linked, std::vector<uint32_t>(linked.size(), linked[0]), 9), 5000u) << each.name;
    }
}

}  // namespace
