#include <filesystem>
#include <gtest/gtest.h>

#include "client/outside/HelpComponent.h"
#include "tests/client/outside/standin/Standin.h"

namespace {

namespace fs = std::filesystem;

const platform::Library standin("outside_standin.dll");

std::string TakeCalls() {
    return std::exchange(*standin.Find<decltype(StandinCalls)>("StandinCalls")(), {});
}

// A folder in which the stand-in lies under several names.
class StandinFolder {
public:
    explicit StandinFolder(const std::vector<std::string>& names) {
        fs::create_directories(path / "plugins");
        for (const std::string& name : names)
            fs::create_symlink(standin.Path(), path / name);
    }
    ~StandinFolder() { fs::remove_all(path); }

    PString Path() const { return (path.string() + '/').c_str(); }

private:
    // A name of its own: the system knows loaded libraries by their paths, whatever lies there afterwards.
    static inline int count = 0;
    // The process number keeps apart runs at the same time, and the count keeps apart folders
    // within one run.
    const fs::path path = fs::temp_directory_path() /
                          ("help" + std::to_string(platform::CurrentProcessId()) + '.' + std::to_string(count++));
};

TEST(HelpComponent, LivesWithTheDeviceAndTakesPartInMessages) {
    const StandinFolder folder({"libmsxml4.so", "libmirewell.so", "plugins/libzr2helpplugin.so"});
    HelpComponent help(folder.Path());
    int device = 0;
    EXPECT_FALSE(help.IsXmlLibraryMissing());
    EXPECT_FALSE(help.Create(platform::Window(5), nullptr));
    EXPECT_FALSE(help.OnMessage(platform::Window(5), 0x100, 1, 2));
    ASSERT_TRUE(help.Create(platform::Window(5), &device));

    EXPECT_FALSE(help.IsWindowActive());
    EXPECT_FALSE(help.ForwardInput({10, 10}));
    intptr_t changeable = 2;
    // The message brings the window up, and the value goes from 2 to 0 on the way. The same input
    // that was refused before is taken from here on, though not at 200.
    EXPECT_TRUE(help.OnMessage(platform::Window(5), 0x100, 1, 2, &changeable));
    EXPECT_EQ(changeable, 0);
    EXPECT_TRUE(help.IsWindowActive());
    EXPECT_TRUE(help.ForwardInput({10, 10}));
    EXPECT_FALSE(help.ForwardInput({200, 10}));
    EXPECT_TRUE(help.HasHelpPlugin());
    EXPECT_FALSE(help.HasPluginManager());
    EXPECT_TRUE(help.TranslateAccelerator({{}, 0x100, 'H', 0, 0, {}}));
    EXPECT_FALSE(help.TranslateAccelerator({{}, 0x100, 'I', 0, 0, {}}));
    EXPECT_TRUE(help.CloseWindow());
    EXPECT_FALSE(help.CloseWindow());

    TakeCalls();
    help.Update();
    EXPECT_TRUE(help.ShowTopic(0, 0));
    EXPECT_FALSE(help.RunPluginManager());
    EXPECT_FALSE(help.TerminatePluginManager());
    // A second Create() without Release() first lets go of the old help, as the record shows.
    // After Release() the last Update() adds nothing to it.
    EXPECT_TRUE(help.Create(platform::Window(6), &device));
    help.Release();
    help.Update();
    EXPECT_FALSE(help.ShowTopic(0, 0));
    EXPECT_EQ(TakeCalls(),
              "help frame\n"
              "plug-in ended\nplug-in shows null 0\n"
              "plug-in ended\nhelp released\nhelp made in 6\nhelp setting 105 2 0\n"
              "plug-in ended\nhelp released\n");
}

TEST(HelpComponent, IsMissingInSilence) {
    // In each row at least one needed library is absent, and Create() has to fail. Only the lack
    // of libmsxml4.so is reported as a missing XML library.
    const struct {
        std::vector<std::string> names;
        bool isXmlLibraryMissing;
    } cases[] = {
        {{}, true},
        {{"libmirewell.so", "plugins/libzr2helpplugin.so"}, true},
        {{"libmsxml4.so", "plugins/libzr2helpplugin.so"}, false},
    };
    for (const auto& each : cases) {
        const StandinFolder folder(each.names);
        HelpComponent help(folder.Path());
        int device = 0;
        EXPECT_EQ(help.IsXmlLibraryMissing(), each.isXmlLibraryMissing);
        EXPECT_FALSE(help.Create(platform::Window(5), &device));
        EXPECT_FALSE(help.IsWindowActive() || help.CloseWindow() || help.HasHelpPlugin() || help.ShowTopic(0, 0));
    }
}

}  // namespace
