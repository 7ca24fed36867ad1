// Materials as texts, made into records by the maker's own program.

#include <gtest/gtest.h>

#include "client/data/file/DatFile.h"
#include "client/render/materials/Material.h"
#include "platform/Process.h"
#include "tests/platform/Sandbox.h"

namespace {

class MaterialSourceTest : public Sandbox {
protected:
    // Writes the sources and runs the maker over them. The hexadecimal start of a file's name
    // becomes the id by which its record is found. The exit code starts at -1, so 0 can only come
    // from the program.
    bool Make(const std::string& text) {
        WriteFile("sources/main/datafile.txt", "type [ 1 ]");
        WriteFile("sources/main/40000100-wall.texture", "size [ 4 ] color [ 808080 ]");
        WriteFile("sources/main/2B000001-wall.mat", text);
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) && exitCode == 0;
    }
};

TEST_F(MaterialSourceTest, WordsReachTheRecord) {
    ASSERT_TRUE(Make(
        "parameters [ drift [ wave [ Speed [ 0 1 0 0.5 ] ] ]  paint [ color [ 8E3B2E ] ] ]"
        "layer [ lit color [ $paint ] texture [ wall.texture ] ]"
        "layer [ never [ shaders ] blend [ add ] two_sided cutout [ 0.25 ] highlights [ FF0000 7 ]"
        "        detail [ wall.texture clamp coordinates [ reflection ] UVTranslate [ u [ $drift ] v [ 3 ] ] ] ]"));
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = In("main.dat").c_str();
    desc.flags = DatReadOnly;
    DatFileBuffer bytes;
    Material made;
    ASSERT_TRUE(file.Open(desc) && file.ReadFile(0x2B000001, bytes) && made.UnPack(bytes.Bytes()));
    ASSERT_EQ(made.layers.size(), 2u);
    EXPECT_EQ(made.layers[0].stages[0].textureId, 0x40000100u);
    const MaterialLayer& layer = made.layers[1];
    EXPECT_EQ(layer.exceptions, layer_condition::Shaders);
    EXPECT_EQ(layer.destinationBlend, platform::BlendFactor::One);
    EXPECT_EQ(layer.cullMode, platform::CullMode::None);
    // Words land in unlike fields: the 0.25 of cutout is the base of a wave, and the 7 after the
    // colour of highlights is the power.
    EXPECT_EQ(layer.alphaWave.base, 0.25f);
    EXPECT_EQ(layer.power.base, 7);
    EXPECT_EQ(layer.stages[0].coordinates, coordinate_source::Reflection);
    EXPECT_EQ(layer.modifiers[0].waves[1].base, 3);

    // Parameters stay apart from the layers until they are applied, so the speed and the paint are
    // checked after this. The one colour reaches both diffuse and ambient, with an alpha of FF.
    for (const MaterialModifierEntry& each : made.parameters.entries)
        each.ApplyTo(made);
    EXPECT_EQ(made.layers[1].modifiers[0].waves[0].kind, Waveform::Kind::Speed);
    EXPECT_EQ(made.layers[0].diffuse.ToARGB(), 0xFF8E3B2Eu);
    EXPECT_EQ(made.layers[0].ambient.ToARGB(), 0xFF8E3B2Eu);
}

TEST_F(MaterialSourceTest, WhatMakesNoSenseIsRefused) {
    // Make puts wall.texture in place each time, so the text with UVRotate is refused for its
    // modifier and not for its texture; nobody.texture is the missing one. The last text has its
    // word outside a layer.
    for (const char* text : {"layer [ shiny ]", "layer [ texture [ nobody.texture ] ]", "layer [ color [ red ] ]",
                             "layer [ color [ $paint ] ]", "layer [ texture [ wall.texture UVRotate [ u [ 1 ] ] ] ]",
                             "layer [ blend [ softly ] ]", "lit"}) {
        EXPECT_FALSE(Make(text)) << text;
    }
}

}  // namespace
