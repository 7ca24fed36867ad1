// The way from the log-in into the game: the launcher as it is installed, a player's script, and services of the test's
// own. The game is a script that tells how it was started.

#include <gmock/gmock.h>

#include "platform/Clock.h"
#include "platform/Format.h"
#include "standin/login/StatelessDoor.h"
#include "standin/patch/PatchShelf.h"
#include "tests/platform/Sandbox.h"
#include "tests/support/HttpThread.h"

namespace {

namespace fs = std::filesystem;
using standin::HttpReply;
using testing::HasSubstr;

class RoadTest : public Sandbox {
protected:
    void SetUp() override {
        Sandbox::SetUp();
        SetVariable("PLATFORM_DISPLAY", "picture");
        SetVariable("PLATFORM_SCRIPT", In("session"));
        SetVariable("XDG_DESKTOP_DIR", In("home"));
        for (const auto& entry : fs::directory_iterator(PROGRAMS)) {
            const std::string name = entry.path().filename();
            const bool isInstalled = name == "ZR2launcher" || name == "runlibrary" || name.starts_with("lib");
            if (isInstalled) fs::create_hard_link(entry.path(), Install(name), failure);
            if (isInstalled && failure) fs::copy_file(entry.path(), Install(name));
        }
        WriteProgram("game", "for word in \"$@\"; do printf '%s|' \"$word\"; done >started; mv started ../started");
        WriteFile("game/ZR2_Eula.rtf", "{\\rtf1 " + LongText() + "}");
        WriteFile("game/EulaVersion.ini", "[EULA]\nVersion=3\n");
        WriteFile("shelf/files/letter.txt", "Come at dusk.");
        WriteFile("shelf/patch.ini", "");
        WriteFile("accounts.ini",
                  "[miller]\npassword=wheel\nworlds=Lanthorp,Saltmarsh\n"
                  "[hermit]\npassword=wheel\n[J\xC3\xB6rg of the mill]\npassword=wheel\nworlds=Lanthorp\n");
        WriteFile("worlds.ini", "[Lanthorp]\naddress=127.0.0.1:7304\n[Saltmarsh]\n");
        StartServices();
        WriteFile("game/launcher.ini", Settings());
    }

    std::string Install(const std::string& name) {
        fs::create_directories(In("game"));
        return In("game/" + name);
    }
    void WriteProgram(const std::string& name, const std::string& script) {
        WriteFile("game/" + name, "#!/bin/sh\n" + script + "\n");
        fs::permissions(In("game/" + name), fs::perms::owner_all);
    }
    static std::string LongText() {
        std::string text;
        for (int i = 0; i < 60; ++i)
            text += "line\\par ";
        return text;
    }

    void StartServices() {
        ASSERT_TRUE(accounts.Load(root));
        http.Serve("/stateless", [this](const auto& request) {
            const std::lock_guard lock(mutex);
            return door.Answer(request);
        });
        http.Serve("/patch/", [this](const auto& request) {
            HttpReply reply = shelf.Serve(request);
            if (isDamaged) reply.body = "damaged";
            return reply;
        });
        http.Serve("/news", [this](const auto&) {
            return HttpReply{.status = isTooOld ? 412 : 200, .body = "<p>News", .type = "text/html"};
        });
        http.Serve("/ZR2/English/patchlist.txt",
                   [this](const auto&) { return HttpReply{.body = http.Url("/replacement") + " ZR2launcher\n"}; });
        http.Serve("/replacement", [](const auto&) { return HttpReply{.body = Replacement}; });
        for (const uint32_t kind : {standin::PatchShelf::BeginSession, standin::PatchShelf::CheckDataFiles}) {
            desk.Add(kind, [this, kind](const auto&, const standin::Note& request) {
                if (isMute) return std::optional<standin::Note>();
                return std::optional(
                    standin::Note{kind | standin::Desk::AnswerBits, request.id + 1, shelf.Answer(kind, request.data)});
            });
        }
        http.Start();
        desk.patchAddress = platform::Format("127.0.0.1:%d", http.Port());
        Reload();
    }
    void Reload() {
        const std::lock_guard lock(mutex);
        ASSERT_TRUE(shelf.Load(In("shelf"), http.Url("/patch")));
    }

    std::string Settings() const {
        const std::string server =
            platform::Format("serverprotocol=stateless\nserveraddress=127.0.0.1\nserverport=%d\n", http.Port());
        return "; Keep this line.\n[LAUNCHER]\nApplication=game\nGameInstallDirectory=.\nLauncherMutexLockName=" +
               root + "\nPatcherMutexLockName=patches of " + root + "\nFallbackPatchServer=" + http.Url("") +
               "\n[Urls]\nNews=" + http.Url("/news") +
               "\n[DataCenter_0]\nName=Here\nServerAddress=127.0.0.1\nServerPort=" +
               platform::Format("%d\n", http.Port()) + "[sornclient]\n" + server + "[mendclient]\n" + server;
    }

    // Answers the launcher's exit code.
    int Play(const std::string& session, const std::vector<std::string>& arguments = {}) {
        WriteFile("session", session);
        int exitCode = -1;
        return platform::StartProgram(In("game/ZR2launcher"), arguments, true, &exitCode, In("home")) ? exitCode : -1;
    }
    // Once somebody has written it.
    std::string Wait(const std::string& name) const {
        for (int i = 0; i < 600 && !platform::FileExists(In(name)); ++i)
            platform::Sleep(50);
        return Contents(name);
    }

    static constexpr const char* Replacement =
        "#!/bin/sh\necho \"$@\" >../replaced.part; mv ../replaced.part ../replaced\n";
    const std::vector<std::string> account{"-username", "miller", "-password", "wheel", "-SkipLogin"};

    std::error_code failure;
    std::mutex mutex;
    standin::Accounts accounts;
    standin::Desk desk{accounts};
    standin::StatelessDoor door{accounts, desk};
    standin::PatchShelf shelf;
    std::atomic<bool> isDamaged = false, isTooOld = false, isMute = false;
    HttpThread http;
};

constexpr const char* ReadLicence =
    "wait 110; click 1009; key End; pause 50; key Tab; key Space; pause 50; key Enter\n";
constexpr const char* ChooseWorld = "wait 108; pause 400; click 1010; key Home; pause 50; key Enter\n";

TEST_F(RoadTest, LeadsIntoTheGameAndRemembersTheLicence) {
    EXPECT_EQ(Play(std::string("wait 107; type 1008 \"miller\"; type 1009 \"stone\"; key Enter\n"
                               "wait \"Failure\"; expect 146 \"Incorrect user name or password\"; key Enter\n"
                               "type 1009 \"stone\"; key Enter; wait \"Invalid Account Name or Password\"; key Enter\n"
                               "type 1009 \"wheel\"; key Enter\n") +
                   ReadLicence + ChooseWorld),
              0);
    EXPECT_EQ(Wait("started"), "-a|miller|-h|127.0.0.1:7304|-rodat|off|-sornticket|");
    EXPECT_EQ(Contents("game/letter.txt"), "Come at dusk.");
    EXPECT_THAT(Contents("home/.config/brasken/user.registry"), HasSubstr("SornTicket"));
    const std::string settings = Contents("game/launcher.ini");
    for (const char* kept : {"; Keep this line.", "DefaultUsername=miller", "LastAcceptedEulaVersion=3"})
        EXPECT_THAT(settings, HasSubstr(kept));

    // Two reasons to pass the licence are no two pages.
    fs::remove(In("started"));
    std::vector<std::string> options = account;
    options.insert(options.end(), {"-AcceptEULA", "-SkipEULA"});
    EXPECT_EQ(Play(ChooseWorld, options), 0);
    EXPECT_THAT(Wait("started"), HasSubstr("miller"));
}

TEST_F(RoadTest, SpeaksTheLanguageOfItsSettings) {
    std::string settings = Settings();
    WriteFile("game/launcher.ini", settings.insert(settings.find("Application"), "LanguageID=German\n"));
    fs::rename(In("game/ZR2_Eula.rtf"), In("game/ZR2_Eula_German.rtf"));
    EXPECT_EQ(Play("wait 107; expect 1019 \"&Anmelden\"; key Enter\n" + std::string(ReadLicence) + ChooseWorld,
                   {"-username", "miller", "-password", "wheel"}),
              0);
    EXPECT_THAT(Wait("started"), HasSubstr("|-language|German|"));
}

TEST_F(RoadTest, BringsNamesWhole) {
    EXPECT_EQ(Play(std::string("wait 107; key Enter\n") + ReadLicence + ChooseWorld,
                   {"-username", "J\xC3\xB6rg of the mill", "-password", "wheel"}),
              0);
    EXPECT_THAT(Wait("started"), HasSubstr("-a|J\xC3\xB6rg of the mill|-h|"));
}

TEST_F(RoadTest, AShortcutLeadsToItsWorld) {
    EXPECT_EQ(Play(std::string(ReadLicence) +
                       "wait 108; pause 400; click 1010; key Home; pause 50; key Alt+D; wait \"Info\"; "
                       "key Enter; pause 50; key Alt+Q",
                   account),
              0);
    EXPECT_THAT(
        Contents("home/Tovar 2 - Lanthorp.desktop"),
        HasSubstr("ZR2launcher\" \"-Username\" \"miller\" \"-DataCenter\" \"0\" \"-FauxDataCenter\" \"0\" \"-w\" "
                  "\"Lanthorp\" \"-3\"\n"));
    std::vector<std::string> arguments = account;
    arguments.insert(arguments.end(), {"-w", "lanthorp", "-3"});
    EXPECT_EQ(Play("pause 1", arguments), 0);
    EXPECT_THAT(Wait("started"), HasSubstr("miller"));
}

// Each says so, and the next start goes on.
TEST_F(RoadTest, TellsWhyItEnds) {
    const auto told = [](const std::string& text) {
        return "wait \"Failure\"; expect 146 \"" + text + "\"; key Enter\n";
    };
    {
        platform::InstanceMark other;
        ASSERT_TRUE(other.Take(root));
        EXPECT_EQ(Play(told("Either another Launcher or the game is running!")), 0);
    }
    isDamaged = true;
    EXPECT_EQ(Play(told("Patching failed because a downloaded file was corrupted."), account), 0);
    isDamaged = false;

    // The world closes while the player looks at it.
    std::thread keeper([this] {
        Wait("looked.png");
        const std::lock_guard lock(mutex);
        accounts.worlds.front().address.clear();
    });
    EXPECT_EQ(Play(std::string(ReadLicence) + "wait 108; pause 400; click 1010; key Home; pause 50; shot " +
                       In("looked.png") + "; pause 500; key Enter\n" + told("Game server is not online currently."),
                   account),
              0);
    keeper.join();

    WriteFile("game/launcher.ini", "[LAUNCHER]\n");
    EXPECT_EQ(Play("wait \"Failure\"; key Enter"), 255);
    fs::remove(In("game/launcher.ini"));
    EXPECT_EQ(Play("wait \"Failure\"; key Enter"), 0);
}

// A new start would change nothing.
TEST_F(RoadTest, AsksToCloseWhatUsesItsFiles) {
    const std::string tool = In("game/tool"), running = In("running");
    fs::copy_file("/bin/sleep", tool);
    WriteFile("shelf/files/tool", "new");
    Reload();
    ASSERT_TRUE(platform::StartProgram("sh", {"-c", "\"$0\" 60 & echo $! >\"$1\"", tool, running}, true));
    EXPECT_EQ(Play("wait \"Failure\"; expect 146 \"The patch cannot replace files that are in use. Please close the "
                   "game, then start the launcher again.\"; key Enter",
                   account),
              0);
    EXPECT_TRUE(platform::StartProgram("sh", {"-c", "kill $(cat \"$0\")", running}, true));
    EXPECT_EQ(Play("wait 110; close", account), 0);
    EXPECT_EQ(Contents("game/tool"), "new");
}

TEST_F(RoadTest, SaysThatAnAccountHasNoWorlds) {
    EXPECT_EQ(
        Play(std::string(ReadLicence) + "wait 108; pause 400; expect 1001 \"Your account has no worlds.\"; key Alt+Q",
             {"-username", "hermit", "-password", "wheel", "-SkipLogin"}),
        0);
}

TEST_F(RoadTest, StaysAtTheLogInWithoutAService) {
    http.Stop();
    EXPECT_EQ(Play("wait \"Failure\"; expect 146 \"The Authentication server is unreachable.\"; key Enter\n"
                   "pause 50; key Alt+Q",
                   account),
              0);
}

// The system's own opener is there, but finds none.
TEST_F(RoadTest, ShowsPagesItselfWithoutABrowser) {
    WriteProgram("xdg-open", "exit 3");
    HttpThread pages;
    pages.Serve("/new", [this](const auto&) {
        WriteFile("asked", "new");
        return HttpReply{.body = "<p>New", .type = "text/html"};
    });
    pages.Start();
    std::string settings = Settings();
    WriteFile("game/launcher.ini",
              settings.insert(settings.find("News="), "CreateAccount=" + pages.Url("/new") + "\n"));
    EXPECT_EQ(Play("wait 107; click 1018; await " + In("asked") + " new; close"), 0);
}

TEST_F(RoadTest, CanBeLeftAtAnyMoment) {
    const std::vector<std::string> stays(account.begin(), account.end() - 1);  // at the log-in
    for (const char* when : {"wait 107", "wait 107; key Enter; key Alt+Q"})
        EXPECT_EQ(Play(std::string(when) + "; close", stays), 0) << when;
    for (const char* when : {"pause 10", "pause 60", "pause 200; key Alt+Q", "wait 110"})
        EXPECT_EQ(Play(std::string(when) + "; close", account), 0) << when;
    // The patch's list never comes, and then not even a word.
    HttpThread silent;
    silent.Serve("/stateless", [](const auto&) { return HttpReply{.isSilent = true}; });
    silent.Start();
    isMute = true;
    for (const uint16_t port : {http.Port(), silent.Port()}) {
        desk.patchAddress = platform::Format("127.0.0.1:%d", port);
        const uint32_t begun = platform::Ticks();
        EXPECT_EQ(Play("wait 106; pause 1000; key Alt+Q", account), 0);
        EXPECT_LT(platform::Ticks() - begun, 15'000u) << "it was waited for";
    }
}

TEST_F(RoadTest, ReportsItsCrash) {
    WriteProgram("ZR2report", "echo told >../told");
    WriteFile("session", "wait 107; shot " + In("up.png") + "; pause 60000");
    constexpr const char* Crash = "\"$0\" & until [ -e \"$1\" ]; do sleep 0.05; done; kill -SEGV $!; wait";
    EXPECT_TRUE(platform::StartProgram("sh", {"-c", Crash, In("game/ZR2launcher"), In("up.png")}, true));
    EXPECT_EQ(Wait("told"), "told\n");
}

TEST_F(RoadTest, GivesWayToANewerLauncher) {
    const std::string old = Contents("game/ZR2launcher");
    for (const bool byNews : {false, true}) {
        isTooOld = byNews;
        if (!byNews) WriteFile("shelf/files/ZR2launcher", Replacement);
        Reload();
        EXPECT_EQ(
            Play(byNews ? "wait \"Info\"; key Enter; wait \"Info\"; key Enter"
                        : "wait \"Info\"; expect 146 \"The launcher has been patched and needs to be restarted.\"; "
                          "key Enter",
                 byNews ? std::vector<std::string>{"-w", "Lanthorp"} : account),
            0);
        EXPECT_EQ(Wait("replaced"), byNews ? "-w Lanthorp\n" : "\n");
        fs::remove(In("replaced"));
        fs::remove(In("game/ZR2launcher"));
        WriteFile("game/ZR2launcher", old);
        fs::permissions(In("game/ZR2launcher"), fs::perms::owner_all);
    }
}

}  // namespace
