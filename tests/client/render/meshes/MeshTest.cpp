// Meshes and setups: their records, the choice of levels, and what things share.

#include <gtest/gtest.h>

#include "client/data/file/DatFile.h"
#include "client/render/meshes/ResourceHandle.h"
#include "client/render/meshes/SetupData.h"
#include "core/document/PFileParser.h"
#include "platform/Process.h"
#include "tests/platform/Sandbox.h"

namespace {

// Detail runs from 1, the finest level, to 0, the last. With five levels, 0.5 gives (1 - 0.5) * 4
// = 2.
TEST(PartArrayTest, DetailChoosesTheLevel) {
    PartArray part;
    // Without levels the answer is 0, which the check reads as false.
    EXPECT_FALSE(part.ChooseLevel({}));
    part.data->levels = MakeRef<DegradeLevels>();
    DegradeLevels& levels = *part.data->levels;
    levels.SetCount(5);
    // Each bit stands for a list that the level belongs to. Levels 1 and 3 are now in list 0
    // alone, so lists 1 and 2 have only the levels 0, 2 and 4, and their middle is level 2.
    levels.levels[1].lists = levels.levels[3].lists = 1;
    // To be called after each change of the bits, as the choice goes by the lists that are built
    // here.
    levels.RebuildLists();
    const struct {
        PartDraw draw;
        uint32_t level;
    } cases[] = {
        {{.detail = 1}, 0},
        {{.detail = 0}, 4},
        {{.detail = 0.5f}, 2},
        {{.detail = 0.5f, .wantsMore = true}, 1},
        {{.detail = -7}, 4},
        {{.detail = 0, .list = 1}, 4},
        {{.detail = 0.5f, .list = 1}, 2},
        {{.detail = 0.4f, .list = 2}, 2},
        {{.detail = 0, .list = 9}, 4},
    };
    for (const auto& each : cases)
        EXPECT_EQ(part.ChooseLevel(each.draw), each.level) << each.draw.detail;
    // A forced level goes before any detail.
    part.data->forcedLevel = 3;
    EXPECT_EQ(part.ChooseLevel({}), 3u);
    // Past the last of the five levels, so it is not followed.
    part.data->forcedLevel = 5;
    EXPECT_EQ(part.ChooseLevel({}), 0u);
    for (DynamicBufferArray& each : levels.levels)
        each.lists = 0;
    levels.RebuildLists();
    EXPECT_EQ(part.ChooseLevel({.detail = 0, .list = 2}), 4u) << "an empty list does not count";
}

// Made by the maker's own program.
class MadeMeshTest : public Sandbox {
protected:
    // Writes a thing with all it leans on, from the instance to the material to the texture, and
    // runs the maker over the folder. Tests call Read afterwards to get at the result.
    bool Make(const std::string& text) {
        WriteFile("sources/main/datafile.txt", "type [ 1 ]");
        WriteFile("sources/main/40000100-wood.texture", "size [ 4 ] color [ 808080 ]");
        WriteFile("sources/main/2B000001-wood.mat", "layer [ lit texture [ wood.texture ] ]");
        WriteFile("sources/main/wood.mi", "material [ wood.mat ]");
        WriteFile("sources/main/04000001-thing.set", text);
        // Starts as a failure, so a program that never reports an end does not pass for a good
        // one.
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) && exitCode == 0;
    }
    // Goes from the setup to the mesh of its part and fills the members below. It takes only
    // things of exactly one part. The buffer is used twice, so the setup must be unpacked before
    // the mesh is read into it.
    bool Read() {
        DatFile file;
        DatFileOpenDesc desc;
        desc.name = In("main.dat").c_str();
        desc.flags = DatReadOnly;
        DatFileBuffer bytes;
        if (!file.Open(desc) || !file.ReadFile(0x04000001, bytes) || !setup.UnPack(bytes.Bytes()) ||
            !setup.FinishLoad() || setup.parts.size() != 1 || !file.ReadFile(setup.parts[0], bytes)) {
            return false;
        }
        // A copy of the mesh record that outlives the buffer; it can be cut and spoiled later.
        packed.assign(bytes.Bytes().begin(), bytes.Bytes().end());
        return mesh.UnPack(packed);
    }
    SetupData setup;
    Mesh mesh;
    std::vector<uint8_t> packed;
};

TEST_F(MadeMeshTest, ShapesHaveEdgesRoundnessAndSubstance) {
    ASSERT_TRUE(
        Make("box [ 2 1 3 material [ wood.mi ] ]"
             "lathe [ 0 0  1 0  1 2  0 2  sides [ 24 ] at [ 5 0 0 ] material [ wood.mi ] ]"));
    ASSERT_TRUE(Read());
    EXPECT_TRUE(setup.hasMeshes);
    // A box stands on z = 0 and has its middle at x = 0: a width of 2 and a height of 3 give a
    // least x of -1 and a greatest z of 3.
    EXPECT_NEAR(setup.box.max.z, 3, 0.001);
    EXPECT_NEAR(setup.box.min.x, -1, 0.001);
    EXPECT_TRUE(mesh.ContainsPoint({0.8f, 0.3f, 2.8f}));
    // Between the two shapes: the box ends at x = 1, and the lathe, with a radius of 1 around x =
    // 5, begins at 4.
    EXPECT_FALSE(mesh.ContainsPoint({1.5f, 0, 1}));
    EXPECT_TRUE(mesh.ContainsPoint({5, 0, 1}));

    const VertexLayout& layout = mesh.vertices->Layout();
    ASSERT_EQ(mesh.data->levels->levels.size(), 3u);
    const IndexBuffer& indices = *mesh.data->levels->levels[0].entries[0].indices;
    for (uint32_t i = 0; i < indices.Count(); i++) {
        const uint32_t index = indices.Index(i);
        const Vector p = mesh.vertices->Position(index);
        Vector normal;
        std::memcpy(&normal, mesh.vertices->Vertex(index) + layout.normal, sizeof normal);
        // Tells the box from the lathe, as no corner of either lies between 1 and 4.
        if (p.x < 2) {
            // Corners of a box are not shared between its sides, so each normal runs along an
            // axis. One averaged over three sides would have about 0.577 as its largest part.
            const float largest = std::max({std::fabs(normal.x), std::fabs(normal.y), std::fabs(normal.z)});
            EXPECT_GT(largest, 0.999f) << "a box has edges";
            // The middle of the box is at half its height, 1.5; a normal that points away from
            // there points outside.
            EXPECT_GT(normal.Dot(p - Vector{0, 0, 1.5f}), 0) << "and faces outside";
        } else if (std::fabs(normal.z) < 0.9f) {
            // The flat ends, whose normals run along z, are left out above. On the side the way
            // from the axis has length 1, so the product is near 1 only if the normal points
            // straight outwards.
            EXPECT_GT(normal.Dot(Vector{p.x - 5, p.y, 0}), 0.999f) << "what is round is smooth";
        }
    }
}

TEST_F(MadeMeshTest, DamagedRecordsAreRefused) {
    ASSERT_TRUE(Make("box [ 0.1 0.1 0.1 material [ wood.mi ] ]"));
    ASSERT_TRUE(Read());
    for (size_t length = 0; length < packed.size(); length += 3)
        EXPECT_FALSE(Mesh().UnPack(std::span(packed).first(length))) << length;
    // Spoils one word after the other. Some of them may be plain numbers with which a record can
    // still be read, so either answer will do, as long as the call returns.
    for (size_t i = 0; i + 4 <= packed.size(); i += 4) {
        std::vector<uint8_t> damaged = packed;
        std::memset(&damaged[i], 0xFF, 4);
        (void)Mesh().UnPack(damaged);
    }
}

TEST_F(MadeMeshTest, WhatMakesNoSenseIsRefused) {
    // In turn: an unknown shape, a material that does not exist, nothing at all, an unknown word,
    // and a word where a number belongs. Make fails when the maker ends with anything but 0.
    for (const char* text : {"cloud [ 3 ]", "box [ 1 1 1 material [ nobody.mi ] ]", "", "box [ 1 1 1 colour [ 3 ] ]",
                             "box [ 1 1 1 at [ here 0 0 ] material [ wood.mi ] ]"}) {
        EXPECT_FALSE(Make(text)) << text;
    }
}

TEST_F(MadeMeshTest, ThingsShareParts) {
    // The shapes have no material here; the thing that takes them brings it. The rag is wrong on
    // purpose, and the hat beside it must still be usable.
    WriteFile("sources/main/clothes.shapes", "hat [ box [ 1 1 1 ] ] coat [ box [ 1 1 9 ] ] rag [ cloud [ 3 ] ]");
    const auto wear = [this](const std::string& what) {
        return Make("parts [ from [ clothes.shapes ] of [ " + what + " ] stretch [ 2 1 3 ] material [ wood.mi ] ]");
    };
    ASSERT_TRUE(wear("hat"));
    ASSERT_TRUE(Read());
    // The hat is 1 in each direction. Stretched by 2, 1 and 3 it reaches from -1 to 1 in x and up
    // to 3.
    EXPECT_NEAR(setup.box.max.z, 3, 0.001);
    EXPECT_NEAR(setup.box.max.x, 1, 0.001);
    EXPECT_FALSE(wear("shoes"));
    EXPECT_FALSE(wear("rag")) << "what is wrong there is wrong here";
    EXPECT_FALSE(Make("parts [ from [ no.shapes ] of [ hat ] material [ wood.mi ] ]"));
}

TEST_F(MadeMeshTest, CopiesShareWhatTheySay) {
    ASSERT_TRUE(Make("box [ 1 1 1 material [ wood.mi ] ]"));
    ASSERT_TRUE(Read());
    // A new instance has no source, so one that is found later can only come from
    // ApplyMaterialModifier.
    mesh.materials->entries[0].instance = MakeRef<MaterialInstance>();
    const RefHandle<Material> paint = MakeRef<Material>();
    PartArrayCopy all, none;
    // The flags name what is shared with the mesh. What is not named is copied, as the next call
    // does with all of it.
    ASSERT_TRUE(all.CopyFrom(PartArrayCopy::Vertices | PartArrayCopy::Data | PartArrayCopy::Materials, mesh));
    ASSERT_TRUE(none.CopyFrom(0, mesh));
    EXPECT_EQ(all.vertices, mesh.vertices);
    EXPECT_EQ(all.data, mesh.data);
    EXPECT_NE(none.vertices, mesh.vertices);
    // The copy has a buffer of its own with the same corners in it.
    EXPECT_EQ(none.vertices->Position(3), mesh.vertices->Position(3));
    // Even a copy of the data goes on sharing the levels, so a change to a level would show in
    // both.
    EXPECT_EQ(none.data->levels, mesh.data->levels);

    all.ApplyMaterialModifier(PartArray::AllKinds, {}, paint);
    EXPECT_FALSE(mesh.materials->entries[0].instance->Source()) << "others have it, too";
    // No material here is of the kind 9, so nothing is painted.
    none.ApplyMaterialModifier(9, {}, paint);
    EXPECT_FALSE(none.materials->entries[0].instance->Source());
    none.ApplyMaterialModifier(PartArray::AllKinds, {}, paint);
    EXPECT_EQ(none.materials->entries[0].instance->Source(), paint);
    // Painting the copy must not reach the instance that the mesh still uses.
    EXPECT_FALSE(mesh.materials->entries[0].instance->Source());

    ResourceHandle handle;
    // Without an object there is nothing whose kind could be chosen; AcquireBlank has to come
    // first, and works only once.
    EXPECT_FALSE(handle.SelectKind(0));
    EXPECT_TRUE(handle.AcquireBlank());
    EXPECT_FALSE(handle.AcquireBlank());
    ASSERT_TRUE(handle.SelectKind(PartArrayCopy::Data));
    // Taken after the first choice of the kind, so the comparison below covers only the second
    // one.
    PartArrayCopy* const own = handle.GetObject();
    EXPECT_TRUE(handle.SelectKind(PartArrayCopy::Data));
    EXPECT_EQ(handle.GetItem(), own) << "it is that kind already";
}

TEST_F(MadeMeshTest, TheLastPaintIsSeen) {
    const RefHandle<Material> wood = MakeRef<Material>();
    wood->layers.emplace_back();
    const RefHandle<MaterialInstance> instance = MakeRef<MaterialInstance>();
    instance->SetMaterial(wood);
    mesh.materials->entries.emplace_back().instance = instance;
    // Rebuild has to come before Drawn. The -1 is a red that no paint has, so a failure cannot
    // pass for a colour.
    const auto seen = [&] { return instance->Rebuild() ? instance->Drawn()->layers[0].diffuse.r : -1; };
    const auto paint = [&](float red) {
        const auto modifier = MakeRef<MaterialModifier>();
        MaterialModifierEntry& entry = modifier->entries.emplace_back();
        entry.SetValue(ParameterKind::Color, RGBAColor{red, 0, 0, 1});
        entry.targets.push_back({TargetKind::DiffuseColor, ParameterKind::Color, 0, 0});
        // The empty last argument brings no other material, only the modifier.
        mesh.ApplyMaterialModifier(PartArray::AllKinds, modifier, {});
        return seen();
    };
    const float plain = seen();
    EXPECT_EQ(paint(0.3f), 0.3f);
    // The second paint takes the place of the first and does not lie beneath it.
    EXPECT_EQ(paint(0.6f), 0.6f);
    mesh.ClearMaterialModifiers();
    EXPECT_EQ(seen(), plain);
}

TEST(SetupTest, PartsStandAmongTheirParents) {
    SetupData setup;
    // Each joint has its parent's index and an id. Part 2 hangs on 1 and that on 0, the root; the
    // id 7 is there twice.
    setup.hierarchy = {{-1, 7}, {0, 8}, {1, 7}};
    setup.placements = {{SetupData::PlacementTrack::Rest, std::vector<AnimTransform>(3)}};
    // Each part stands 1 above its parent, so part 2 rests at a height of 3 and its inverse moves
    // by -3.
    for (AnimTransform& key : setup.placements[0].keys)
        key.origin = {0, 0, 1};
    setup.locationsB = {{3, 1, {}}};
    std::vector<uint8_t> bytes(setup.GetPackSize());
    setup.Pack(bytes);
    SetupData read;
    ASSERT_TRUE(read.UnPack(bytes) && read.FinishLoad());
    EXPECT_EQ(read.RestInverses()[2].Row(3), (Vector{0, 0, -3}));
    uint32_t index = 9;
    EXPECT_TRUE(read.FindPartIndex(7, index));
    // Of two parts with the id 7, the first is found.
    EXPECT_EQ(index, 0u);
    EXPECT_FALSE(read.FindPartIndex(9, index));
    EXPECT_EQ(read.GetParentIndex(2), 1);
    // There is no part 3, and the answer is the same as for a root.
    EXPECT_EQ(read.GetParentIndex(3), -1);
    EXPECT_TRUE(read.FindLocationB(3));
    EXPECT_FALSE(read.FindLocationA(3));
    // No distances were set above, so this is the value that a setup has by itself.
    EXPECT_EQ(read.distances[2].roughMaterials, 12);

    // A parent must come before its child. For part 1 that rules out itself and part 2, and -2 is
    // neither a part nor the -1 of a root.
    for (const int32_t parent : {1, 2, -2}) {
        read.hierarchy[1].parent = parent;
        EXPECT_FALSE(read.FinishLoad()) << parent;
    }
    read.hierarchy[1].parent = 0;
    EXPECT_TRUE(read.FinishLoad());
    // Leaves two keys for three parts.
    read.placements[0].keys.pop_back();
    EXPECT_FALSE(read.FinishLoad());
}

TEST(AnimTransformTest, TextsBecomeKeysOrSayWhy) {
    // Gives the last message of a failed reading, or an empty text. A failure must therefore leave
    // a message, as there would be no last one to take.
    const auto read = [](const char* text, auto& key) {
        PFileNode document;
        EXPECT_TRUE(PFileParser().ParseString(document, text));
        // Leaves out whatever the parser had to say, so only messages from ReadFromNode are seen.
        document.ResetDiagnostics();
        const bool isRead = key.ReadFromNode(document);
        return isRead ? PString("") : document.Diagnostics()->messages.back();
    };
    AnimAssetKey key;
    EXPECT_EQ(read("t [ o [ 1 2 3 ] S [ 2 1 1 ] q [ 0 0 1 0 ] ] weight [ 0.5 ] time [ 4 ]", key), PString(""));
    EXPECT_EQ(ScaleKey(key).time, 4);
    Matrix4 matrix;
    key.transform.Apply(matrix, true);
    // The x axis is doubled by the scale and reversed by the half turn.
    EXPECT_EQ(matrix.Row(0), (Vector{-2, 0, 0}));
    EXPECT_EQ(matrix.Row(3), (Vector{1, 2, 3}));
    EXPECT_GE(
        read("t [ o [ 1 2 3 ] S [ 2 1 1 ] q [ 0 0 0 0 ] ] weight [ 0.5 ] time [ 4 ]", key).Find("invalid transform"),
        0);
    RotationKey rotation;
    EXPECT_GE(read("q [ 1 0 0 0 ] time", rotation).Find("invalid Quat Key"), 0);
    WeightKey weight;
    EXPECT_GE(read("", weight).Find("invalid weight Key"), 0);

    AnimTransform none;
    none.Scale(0);
    EXPECT_FALSE(none.IsValid());
    none.RepairRotation();
    EXPECT_EQ(none.rotation, Quaternion());
    // A rotation of length 2 is brought back to 1 and keeps its direction.
    none.rotation = {0, 0, 0, 2};
    none.RepairRotation();
    EXPECT_EQ(none.rotation.z, 1);
}

}  // namespace
