// The page where one chooses, with a log-in service that also tells of characters.

#include <gmock/gmock.h>

#include "launcher/app/Artwork.h"
#include "launcher/app/pages/Dialogs.h"
#include "launcher/app/pages/LPSelect.h"
#include "launcher/app/pages/ZR2Launcher.h"
#include "platform/win/MessageBox.h"
#include "tests/platform/Sandbox.h"
#include "tests/platform/win/Stage.h"

namespace launcher {
namespace {

// The three statics are built on the first call and then shared. resources has to stand first,
// since the artwork is built on it and AddResources fills it; the comma expression puts that call
// into a static's initialiser, so it happens once.
const platform::Resources& Module() {
    static platform::Resources resources;
    static const Artwork artwork(resources);
    static const bool isReady = (ZR2Launcher::AddResources(resources), true);
    static_cast<void>(isReady);
    return resources;
}

// Plays the launcher's main window for the page: it owns the agent, strings and server the page
// asks for, and turns the two messages about going on into mayGoOn, which the test reads.
class Host : public TModelessDlg, public LauncherHost {
public:
    Host() : TModelessDlg(nullptr, platform::ResourceName(main_window::Dialog)) {}

    LAgent& Agent() override { return agent; }
    ZR2LauncherStrings& Strings() override { return strings; }
    ZR2SornInfo& SornInfo() override { return server; }
    void ReportMessage(Severity, TextId, std::u16string_view) override {}
    void OpenUrl(int32_t) override {}
    bool OnAppMessage(TWinMessage& record) override {
        if (record.message == launcher_message::EnableNext) mayGoOn = true;
        if (record.message == launcher_message::DisableNext) mayGoOn = false;
        return true;
    }

    LAgent agent;
    // Built from agent, so agent has to stay declared above it.
    ZR2LauncherStrings strings{Module(), agent};
    ZR2SornInfo server;
    bool mayGoOn = false;
};

class SelectPageTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("XDG_DESKTOP_DIR", root);
        before = platform::CurrentFolder();
        ASSERT_TRUE(platform::SetCurrentFolder(root));
        host.Create();
        host.ShowWin();
        page.Create();
        platform::SetBoxAnswerer([](auto, auto, auto) { return platform::BoxAnswer::Ok; });
    }
    void TearDown() override {
        platform::SetBoxAnswerer({});
        // The windows go, and what that leaves in the queue is worked off, while host and page
        // still exist.
        host.Hwnd().Destroy();
        platform::Settle();
        EXPECT_TRUE(platform::SetCurrentFolder(before));
        Sandbox::TearDown();
    }

    std::string before;
    TWinApp app{Module()};
    Host host;
    LPSelect page{&host, host};
};

TEST_F(SelectPageTest, LeadsToACharacter) {
    LAgent& agent = host.agent;
    agent.worlds = {{.name = u"Lanthorp", .isOpen = true}};
    agent.characters = {{{.name = u"Saltmarsh"}, u"Bea"}, {{.name = u"Lanthorp", .isOpen = true}, u"Bea"}};
    // Lower case here, capitals in the lists: the options have to match whatever the case.
    agent.SetProperty(property::World, LValue::OfText(u"lanthorp"));
    agent.SetProperty(property::Character, LValue::OfText(u"bea"));
    ASSERT_TRUE(page.LoadProperties(agent));
    page.Show();
    platform::Settle();
    EXPECT_TRUE(host.mayGoOn) << "as the options say";
    page.OnCommand(select_page::Shortcut);
    EXPECT_THAT(Contents("Tovar 2_Bea_Bea@Lanthorp.desktop"),
                testing::HasSubstr("\"-w\" \"Lanthorp\" \"-c\" \"Bea\" \"-3\"\n"));

    // Home goes to the first entry, Bea of Saltmarsh, whose world is not open.
    platform::Play(host.Hwnd(), "click 1011; key Home");
    EXPECT_FALSE(host.mayGoOn) << "that world is closed";
    // Takes away the very entry that is chosen, so the page has to fall back on World and
    // Character, which still name Lanthorp.
    agent.characters.erase(agent.characters.begin());
    page.OnWorldsChanged(agent);
    platform::Settle();
    EXPECT_TRUE(host.mayGoOn) << "where she is gone, the options count again";

    // Until the world's server is known, the list comes again each minute.
    page.Commit(agent);
    // Set as bea above; Commit writes the name as the list spells it.
    EXPECT_EQ(agent.GetText(property::Character), u"Bea");
    EXPECT_FALSE(page.Hwnd().Item(select_page::Characters).IsEnabled()) << "that server is for this world";
    // The world is still open, yet a list that arrives after Commit must not allow going on again.
    page.OnWorldsChanged(agent);
    platform::Settle();
    EXPECT_FALSE(host.mayGoOn);
    EXPECT_EQ(page.Hwnd().Item(select_page::Hint).Text(), u"Entering Lanthorp...");
}

}  // namespace
}  // namespace launcher
