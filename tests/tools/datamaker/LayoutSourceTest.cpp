// Layouts of the interface from texts, with the pictures that they ask for.

#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/ui/layout/UILayout.h"
#include "client/ui/layout/UIName.h"
#include "tests/platform/Sandbox.h"

namespace {

class LayoutSourceTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PROJECT_DAT", root);
        WriteFile("sources/vantor/datafile.txt", "type [ 1 ] version [ 3 ] owner [ root.imp ]");
        WriteFile("sources/vantor/root.imp", "ids [ 0x40000001 [ groups.imp ] ]");
        WriteFile("sources/vantor/groups.imp", "ids [ 0x4000002A [ languages.emp ] ]");
        std::filesystem::copy("sample/data/vantor/emp/languages.emp", In("sources/vantor"));
        WriteFile("sources/vantor/plain.looks",
                  "colors [ wood [ 3B322B ] ] looks [ "
                  "plate [ box [ 0 0 0 0 fill [ wood ] ] states [ normal [ ] pressed [ light [ 0.5 ] ] ] ] "
                  "dot [ size [ 4 4 ] box [ 0 0 0 0 fill [ FF0000 ] ] ] ]");
        WriteFile("sources/local_English/datafile.txt", "type [ 3 ] id [ 0x80000001 ] version [ 3 ]");
        WriteFile("sources/local_German/datafile.txt",
                  "type [ 3 ] id [ 0x81000003 ] version [ 3 ] with [ local_English/ui ]");
    }

    int Make(const std::string& elements) {
        WriteFile("sources/local_English/ui/22000001-window.uil",
                  "screen [ 800 600 ] looks [ plain.looks ] elements [ " + elements + " ]");
        int exitCode = -1;
        return platform::StartProgram("datamaker", {"make", In("sources"), root}, true, &exitCode) ? exitCode : -1;
    }
};

TEST_F(LayoutSourceTest, HasItsPicturesInEveryLanguage) {
    ASSERT_EQ(
        Make("window [ at [ 10 20 30 40 ] across [ right ] look [ plate ] int [ min_width [ 5 ] ] "
             "children [ grip [ at [ 0 0 20 20 ] across [ both ] frame [ plate 4 ] image [ plain.looks/dot ] ] ] ]"),
        0);
    for (const uint32_t language : {0x80000001u, 0x81000003u}) {
        ClientDatabase database;
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(language));
        const auto layout = FetchData<UILayout>(0x22000001);
        const UIElementDesc* const window = layout ? layout->FindElement(UIName("Window")) : nullptr;
        ASSERT_NE(window, nullptr);
        EXPECT_EQ(window->rect.right, 39);
        EXPECT_EQ(window->left, UIAnchor::OtherEdge);
        EXPECT_EQ(window->initialState, UIName("normal"));
        ASSERT_NE(window->FindState(UIName("pressed")), nullptr);
        const UIStateDesc& always = *window->FindState(UIName("stateless"));
        EXPECT_EQ(always.FindProperty(UIName("min_width"))->value, 5u);
        ASSERT_EQ(always.children.size(), 1u);
        EXPECT_EQ(always.children[0].states[0].children.size(), 3u) << "it grows along one axis";
        QualifiedDataIDSet needed;
        layout->CollectDependencies(request_kind::Ordinary, needed);
        EXPECT_EQ(needed.Count(), 2u + 3 * 2 + 1);
        for (const QualifiedDataID& each : needed)
            EXPECT_TRUE(database.Exists(each)) << std::hex << each.id;
    }
}

TEST_F(LayoutSourceTest, WhatMakesNoSenseIsTold) {
    for (const char* wrong :
         {"a [ at [ 1 2 3 ] ]", "a [ look [ nothing ] ]", "a [ frame [ plate 9 ] at [ 0 0 90 90 ] ]", "a [ ] a [ ]",
          "a [ across [ above ] ]", "a [ int [ width [ wide ] ] ]", "a [ media [ dance [ 1 ] ] ]",
          "a [ states [ b [ is [ text ] ] ] ]", "a [ enter [ jump [ 1 ] ] ]", "a [ image [ nowhere.dds ] ]"})
        EXPECT_EQ(Make(wrong), 1) << wrong;
}

}  // namespace
