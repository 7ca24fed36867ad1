// Layouts of the interface from texts, with the pictures that they ask for.

#include <gmock/gmock.h>

#include "client/data/ClientDatabase.h"
#include "client/data/FetchData.h"
#include "client/ui/layout/UILayout.h"
#include "client/ui/layout/UIName.h"
#include "platform/Format.h"
#include "tests/platform/Sandbox.h"

namespace {

using testing::HasSubstr;

// Sets up a tree of sources with one main and two local data files. Make adds a layout to it and
// runs the maker, so the tests differ just in the elements they pass.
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
        // The layout names words.stt without a folder, so either language needs a table of that
        // name. ID_Hello is its one text, which makes ID_Hell a near miss further down.
        for (const char* const language : {"English", "German"})
            WriteFile(platform::Format("sources/local_%s/words.stt", language), "texts [ ID_Hello [ \"!\" ] ]");
        WriteFile("sources/local_English/datafile.txt", "type [ 3 ] id [ 0x80000001 ] version [ 3 ]");
        // German takes in the ui folder of English. The layout that Make writes under
        // local_English thereby reaches the German data file too, where the first test looks for
        // it.
        WriteFile("sources/local_German/datafile.txt",
                  "type [ 3 ] id [ 0x81000003 ] version [ 3 ] with [ local_English/ui ]");
    }

    // Gives the maker's exit code, or -1 if it could not be started, so that a failed start passes
    // neither for success (0) nor for refused sources (1). The file name begins with the number
    // 22000001, by which the layout is fetched later.
    int Make(const std::string& elements) {
        WriteFile("sources/local_English/ui/22000001-window.uil",
                  "screen [ 800 600 ] texts [ words.stt ] looks [ plain.looks ] elements [ " + elements + " ]");
        int exitCode = -1;
        // A shell is needed to send the error output to told.txt. The maker is looked for beside
        // the running test program, and the quotes keep paths with spaces in one piece.
        const std::string make = platform::Format("'%s/datamaker' make '%s' '%s' 2>'%s'",
                                                  std::filesystem::path(platform::ProgramPath()).parent_path().string(),
                                                  In("sources"), root, In("told.txt"));
        return platform::StartProgram("sh", {"-c", make}, true, &exitCode) ? exitCode : -1;
    }
};

TEST_F(LayoutSourceTest, HasItsPicturesInEveryLanguage) {
    ASSERT_EQ(
        Make("window [ at [ 10 20 30 40 ] across [ right ] look [ plate ] int [ min_width [ 5 ] ] "
             "children [ grip [ at [ 0 0 20 20 ] across [ both ] frame [ plate 4 ] image [ plain.looks/dot ] ] ] ] "
             "chat [ at [ 0 0 20 20 ] down [ bottom ] frame [ plate 4 ] yes [ allow_resize ] ]"),
        0);
    // The layout exists once as a source, so its pictures have to be found with either local data
    // file open.
    for (const uint32_t language : {0x80000001u, 0x81000003u}) {
        ClientDatabase database;
        ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(language));
        const auto layout = FetchData<UILayout>(0x22000001);
        const UIElementDesc* const window = layout ? layout->FindElement(UIName("Window")) : nullptr;
        ASSERT_NE(window, nullptr);
        // The place is left, top, width and height, and the right edge belongs to the element: 10
        // + 30 - 1 = 39.
        EXPECT_EQ(window->rect.right, 39);
        EXPECT_EQ(window->left, UIAnchor::OtherEdge);
        // The element tells no state to begin with. "normal" comes from its look, as "pressed"
        // does.
        EXPECT_EQ(window->initialState, UIName("normal"));
        ASSERT_NE(window->FindState(UIName("pressed")), nullptr);
        // What the element says outside of its states, such as min_width and the children, is kept
        // in the state "stateless".
        const UIStateDesc& always = *window->FindState(UIName("stateless"));
        EXPECT_EQ(always.FindProperty(UIName("min_width"))->value, 5u);
        ASSERT_EQ(always.children.size(), 1u);
        // A frame that grows across needs two ends and a middle. The chat can grow both ways and
        // needs three rows of three, which makes nine.
        EXPECT_EQ(always.children[0].states[0].children.size(), 3u) << "it grows along one axis";
        EXPECT_EQ(layout->FindElement(UIName("chat"))->states[0].children.size(), 9u) << "the player makes it larger";
        QualifiedDataIDSet needed;
        layout->CollectDependencies(request_kind::Ordinary, needed);
        // 27 in all: the plate in two states for the window, three pieces in two states for the
        // grip, the dot, and nine pieces in two states for the chat.
        EXPECT_EQ(needed.Count(), 2u + 3 * 2 + 1 + 9 * 2);
        for (const QualifiedDataID& each : needed)
            EXPECT_TRUE(database.Exists(each)) << std::hex << each.id;
    }
}

// One line each, and what is said of it.
TEST_F(LayoutSourceTest, WhatMakesNoSenseIsTold) {
    constexpr std::pair<const char*, const char*> Faults[] = {
        {"at [ 1 2 3 ]", "a place has a left and an upper edge"},
        {"at [ 0 0 9 9 ] at [ 1 1 9 9 ]", "\"at\" is told twice"},
        {"is [ buton ]", "no element is a \"buton\": did you mean \"button\"?"},
        {"like [ a99 ]", "there is no element \"a99\" on the top level of this layout"},
        {"like [ list ] is [ text ]", "the one that it is like tells alone"},
        {"look [ plat ]", "there is no look \"plat\": did you mean \"plate\"?"},
        {"look [ plate ]", "a look needs the element's place"},
        {"frame [ plate 9 ] at [ 0 0 9 9 ]", "smaller than the frame's corners"},
        {"like [ list ] at [ 0 0 90 90 ] frame [ plate 9 ]", "a listbox cannot have a frame"},
        {"across [ above ]", "\"above\" is no side"},
        {"begins [ opne ]", "no element of this layout has a state \"opne\": did you mean \"open\"?"},
        {"yes [ rolover ]", "no element knows the property \"rolover\": did you mean \"rollover\"?"},
        {"int [ font_color2_red [ 1 ] ]", "\"font_color2_red\" is told with \"float\""},
        {"int [ min_width [ wide ] ]", "\"wide\" is no whole number"},
        {"yes [ hide ] no [ hide ]", "\"hide\" is told twice"},
        {"id [ popup [ grip ] ]", "there is no element \"grip\" on the top level"},
        {"id [ up_button [ gripp ] ]", "this layout has no element \"gripp\": did you mean \"grip\"?"},
        {"token [ entry [ ID_Hell ] ]", "the layout's texts have no \"ID_Hell\": did you mean \"ID_Hello\"?"},
        {"media [ dance [ 1 ] ]", "\"dance\" cannot be played"},
        {"states [ open [ is [ text ] ] ]", "\"is\" speaks of the whole element"},
        {"enter [ jump [ 1 ] ]", "an element can \"fade\" or \"turn\""},
        {"image [ nowhere.dds ]", "\"nowhere.dds\" is missing"},
    };
    std::string elements = "list [ is [ listbox ] children [ grip [ ] ] ] list [ ]";
    int line = 1;
    for (const auto& [wrong, told] : Faults)
        elements += platform::Format("\na%d [ %s ]", ++line, wrong);
    // One run has to tell all the faults; the maker may not end at the first.
    EXPECT_EQ(Make(elements), 1);
    const std::string output = Contents("told.txt");
    EXPECT_THAT(output, HasSubstr("there is a \"list\" here already"));
    line = 1;
    for (const auto& [wrong, told] : Faults) {
        const size_t at = output.find(platform::Format("22000001-window.uil(%d): ", ++line));
        ASSERT_NE(at, output.npos) << wrong;
        // Cut to the one line, so that a message about another element cannot stand in for a
        // missing one.
        EXPECT_THAT(output.substr(at, output.find('\n', at) - at), HasSubstr(told));
    }
}

}  // namespace
