/*
 * Checks what becomes of a material between its record and the picture: which layers are left
 * after loading, how parameters find their targets, what a record carries, and which shader a
 * layer picks for a number of lights. Records are put into a database in memory and come back
 * through FetchData, so the loading code runs as a whole; other tests call the methods on a
 * Material made by hand. An instance lays its modifiers over the material it names when Rebuild is
 * called, and Drawn gives the result.
 */
#include <gmock/gmock.h>

#include "client/render/materials/Material.h"
#include "client/render/materials/MaterialInstance.h"
#include "tests/client/render/Device.h"
#include "tests/support/MemoryDatabase.h"

namespace {

using namespace shader_feature;

class MaterialTest : public DeviceTest {
protected:
    // The kind is given twice, once for the value and once for the target; the last 0 is the slot
    // within the layer.
    static MaterialModifierEntry Tint(uint32_t layer, const RGBAColor& color) {
        MaterialModifierEntry entry;
        entry.SetValue(ParameterKind::Color, color);
        entry.targets.push_back({TargetKind::DiffuseColor, ParameterKind::Color, layer, 0});
        return entry;
    }
    // Layers for all, for fixed functions, for shaders and for nobody, each with a stage.
    static void FillLayers(Material& material) {
        material.layers.resize(4);
        for (MaterialLayer& each : material.layers)
            each.stages.resize(1);
        material.layers[1].conditions = layer_condition::FixedFunctions;
        material.layers[2].exceptions = layer_condition::FixedFunctions;
        material.layers[3].conditions = layer_condition::BetterShaders;
    }

    MemoryDatabase database;
};

TEST_F(MaterialTest, ParametersFollowTheirLayers) {
    Create();
    Material stored;
    FillLayers(stored);
    // The red part of each tint is the number of its layer, so a layer can still be recognised
    // after others before it are gone.
    for (uint32_t i = 0; i < 4; i++)
        stored.parameters.entries.push_back(Tint(i, {static_cast<float>(i), 0, 0, 1}));
    database.Put(0x2B000001, stored);
    MaterialModifier green;
    // Only the first can be seen: layer 1 is dropped in loading, and a layer 90 was never there.
    green.entries = {Tint(2, {0, 1, 0, 1}), Tint(1, {0, 0, 1, 1}), Tint(90, {0, 0, 1, 1})};
    database.Put(0x30000001, green);
    MaterialInstance instance;
    instance.materialId = 0x2B000001;
    instance.modifierIds = {0x30000001};
    database.Put(0x31000001, instance);

    const RefHandle<Material> loaded = FetchData<Material>(0x2B000001);
    ASSERT_TRUE(loaded);
    // Of the stored layers 0 to 3, the numbers 0 and 2 are left.
    ASSERT_EQ(loaded->layers.size(), 2u);
    EXPECT_EQ(loaded->layers[0].diffuse.r, 0);
    EXPECT_EQ(loaded->layers[1].diffuse.r, 2);  // layer 2, as it was stored
    // This entry was aimed at stored layer 2, which is now at index 1, so its target is
    // renumbered. Without that it would lead past the two layers that are left.
    EXPECT_EQ(loaded->parameters.entries[2].targets[0].layerIndex, 1u);
    // An entry whose layer is gone loses the target but keeps its place in the list, so the
    // indices of later entries hold.
    EXPECT_TRUE(loaded->parameters.entries[1].targets.empty());

    // A modifier counts as the source does, and its material stays as it is.
    const RefHandle<MaterialInstance> changed = FetchData<MaterialInstance>(0x31000001);
    ASSERT_TRUE(changed && changed->Rebuild());
    EXPECT_EQ(changed->Drawn()->layers[0].diffuse.r, 0);
    // The modifier says layer 2, the stored number, and lands at index 1 as the material's own
    // parameters do.
    EXPECT_EQ(changed->Drawn()->layers[1].diffuse, RGBAColor({0, 1, 0, 1}));
    EXPECT_EQ(loaded->layers[1].diffuse.r, 2);
    // Without a material there is nothing to build from.
    EXPECT_FALSE(MaterialInstance().Rebuild());
}

TEST_F(MaterialTest, ValuesOnlyGoWhereTheyFit) {
    Material material;
    FillLayers(material);
    UVModifier turn;
    turn.kind = UVModifier::Kind::Rotate;
    material.layers[0].modifiers = {turn};
    // Each value is entered as a Wave, whatever its type, so the calls below can bring too few
    // bytes or a kind of target that takes no waveform.
    const auto apply = [&](TargetKind kind, const auto& value, uint32_t slot = 0) {
        MaterialModifierEntry entry;
        entry.SetValue(ParameterKind::Wave, value);
        entry.targets.push_back({kind, ParameterKind::Wave, 0, slot});
        entry.ApplyTo(material);
    };
    // A turn keeps its angle in the first of its waves.
    apply(TargetKind::Angle, Waveform(3));
    EXPECT_EQ(material.layers[0].modifiers[0].waves[0].base, 3);
    apply(TargetKind::OffsetV, Waveform(4));  // which a turn has not
    EXPECT_EQ(material.layers[0].modifiers[0].waves[1].base, 0);
    // This kind comes from a bare number, and the slot 7 below lies past the single modifier.
    // Nothing is looked up afterwards: the calls only have to return.
    apply(static_cast<TargetKind>(20), Waveform(4));
    apply(TargetKind::Angle, Waveform(5), 7);
    apply(TargetKind::Power, 17u);  // four bytes are no waveform
    EXPECT_EQ(material.layers[0].power.base, 0);
    // The entry still says Wave, yet four bytes are enough for a flag.
    apply(TargetKind::IsTwoSided, 1u);
    EXPECT_EQ(material.layers[0].cullMode, platform::CullMode::None);
    apply(TargetKind::WrapsV, 0u);
    EXPECT_EQ(material.layers[0].stages[0].addressV, platform::TextureAddress::Clamp);
}

TEST_F(MaterialTest, RecordsKeepEverything) {
    Material material, read;
    FillLayers(material);
    MaterialLayer& layer = material.layers[1];
    // Layer 1 is one that loading drops for this device. Here it stays, since UnPack by itself
    // keeps every layer and its number.
    layer.features = Lit | VertexAmbient | PointSize | NoPointLights;
    layer.pixelShaderText = "ps.1.1";
    layer.stages[0].coordinates = coordinate_source::Reflection;
    layer.modifiers.resize(2);
    // The first modifier keeps its default kind, so the record holds two modifiers that differ in
    // kind, one behind the other.
    layer.modifiers[1].kind = UVModifier::Kind::Matrix;
    layer.modifiers[1].matrix.m[7] = 4;
    material.parameters.entries.push_back(Tint(1, {}));
    std::vector<uint8_t> bytes(material.GetPackSize());
    material.Pack(bytes);
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.layers[1].features, layer.features);
    EXPECT_EQ(read.layers[1].pixelShaderText, layer.pixelShaderText);
    EXPECT_EQ(read.layers[1].modifiers[1].matrix.m[7], 4);
    std::vector<uint8_t> again(read.GetPackSize());
    read.Pack(again);
    // Packing what was read must give the same bytes, which covers the written fields that are not
    // compared one by one above.
    EXPECT_EQ(again, bytes);

    // A record cut off anywhere has to be refused, the empty one included; steps of five keep the
    // number of tries small.
    for (size_t length = 0; length < bytes.size(); length += 5)
        EXPECT_FALSE(Material().UnPack(std::span(bytes).first(length))) << length;
    // Layers with more stages than the device has bring no modifiers.
    MaterialLayer wide;
    wide.stages.resize(5);
    wide.modifiers.resize(3);
    // A cursor without a buffer only counts, so equal positions show that the three modifiers took
    // no room.
    PackCursor size, without;
    wide.Serialize(size);
    wide.modifiers.clear();
    wide.Serialize(without);
    EXPECT_EQ(size.Position(), without.Position());
}

TEST_F(MaterialTest, ParametersAreBoundByName) {
    Material material;
    material.parameters.entries.push_back(Tint(0, {}));
    material.parameters.entries[0].name = "Paint";
    // The name is found with a $ before it and without regard to case. The material has no layers
    // at all, so binding does not ask whether layer 3 exists.
    EXPECT_TRUE(material.BindParameter("$paint", TargetKind::AmbientColor, ParameterKind::Color, 3, 0));
    EXPECT_FALSE(material.BindParameter("paint", TargetKind::AmbientColor, ParameterKind::Color, 3, 0));
    // The kind must be that of the entry's value, which is a colour.
    EXPECT_FALSE(material.BindParameter("$paint", TargetKind::AmbientColor, ParameterKind::Wave, 3, 0));
    PString name;
    // The way back, from a target to the name. It finds what the first BindParameter added, and
    // gives the name as it was stored, without the $.
    EXPECT_TRUE(material.FindParameterName(name, TargetKind::AmbientColor, 3, 0));
    EXPECT_EQ(name, PString("Paint"));
}

TEST_F(MaterialTest, LayersHaveAShaderForEachNumberOfLights) {
    D3DRenderDevice& device = Create();
    constexpr uint32_t format = 0x70000152;
    // The second light count is that of point lights. Scene counts are cut down to a shader that
    // exists: {7, 0} becomes {4, 0}, and {1, 2} becomes {1, 1}.
    const struct {
        uint32_t features;
        size_t shaders;
        LightCounts scene, chosen;
    } cases[] = {
        {Bump, 2, {0, 2}, {0, 1}},
        {Lit, 9, {3, 1}, {3, 1}},
        {Lit, 9, {7, 0}, {4, 0}},
        {Lit, 9, {1, 2}, {1, 1}},
        {Lit, 9, {0, 3}, {0, 1}},
        {Lit | NoPointLights, 4, {1, 5}, {1, 0}},
        {Lit | NoPointLights | NoDirectionalLights, 1, {2, 2}, {}},
        {0, 1, {1, 1}, {}},
    };
    for (const auto& each : cases) {
        // A new layer for each case, because one that has its shaders refuses another vertex
        // format, as the last check shows.
        MaterialLayer layer;
        layer.features = each.features;
        ASSERT_TRUE(layer.PrepareShaders(device.Shaders(), format, true));
        EXPECT_EQ(layer.Shaders().size(), each.shaders) << each.features;
        EXPECT_EQ(layer.FindShader(each.scene).lights, each.chosen) << each.features;
        EXPECT_FALSE(layer.PrepareShaders(device.Shaders(), format + 0x100, true));
    }
    MaterialLayer broken;
    broken.vertexShaderText = "vs.1.1\nfly oPos, v0";
    EXPECT_FALSE(broken.PrepareShaders(device.Shaders(), format, true));
    // Asked again, it must fail again, and not take the first try for a finished one.
    EXPECT_FALSE(broken.PrepareShaders(device.Shaders(), format, true));
}

}  // namespace
