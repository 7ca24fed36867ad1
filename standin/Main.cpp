// The servers that the client and its libraries talk to until real ones exist.
//
//     standin [--port N] [--line DELAY JITTER LOST DOUBLED] [--shelf FOLDER] [--realm RULES DATA SOURCES] [--behind-door]
//
// The game's servers lie at N and N + 2 (7304 when not given), each with a second port for confirmations, that of the
// online libraries at N + 4, the log-in and the launcher's pages at N + 6, the chat at N + 8, the
// presence service at N + 9.
//
// The game's packets may go over a bad line: milliseconds, and so many of a hundred.
// The players' characters are kept in .run/characters, or in that folder.
//
// Behind a door (door/Main.cpp), which serves the log-in, it does not.
//
// The rules are those of the game's world (sample/scripts/realm.orn), with the folders of the data files and of their
// sources.

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>
#include <vector>

#include "client/data/names/DIDNameService.h"
#include "client/scene/land/RgnData.h"
#include "core/document/PFileParser.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "standin/chat/ChatService.h"
#include "standin/game/GameService.h"
#include "standin/game/Realm.h"
#include "standin/login/LoginService.h"
#include "standin/online/OnlineService.h"
#include "standin/presence/PresenceDesk.h"
#include "tools/show/qualities/Delivery.h"
#include "tools/show/qualities/Stage.h"
#include "transport/Constants.h"

namespace {

using namespace standin;

// Each answers null, having said why, when it cannot begin.
constexpr std::unique_ptr<Service> (*OtherServices[])(uint16_t port) = {MakeOnlineService, MakeLoginService,
                                                                        MakeChatService};

// Somebody ends the program as one ends servers: what players have done since all was kept last is kept, too.
volatile std::sig_atomic_t isEnding = 0;

double Seconds() {
    return static_cast<double>(platform::Counter()) / static_cast<double>(platform::CounterFrequency());
}

// All texts about things in the folder that bears the program's name, and those whom a new account can play.
bool ReadThings(const std::string& rules, const Stage& stage, ThingBook& things, CharacterSet& characters) {
    const std::string folder = rules.substr(0, rules.rfind('.'));
    std::vector<platform::FolderEntry> files;
    (void)platform::ListFolder(folder, files);
    bool isSound = stage.IsReady() && RgnData::SetCurrentByNumber(Realm::Region);  // places are measured by it
    for (const platform::FolderEntry& file : files) {
        if (file.name.ends_with(".things")) isSound = things.ReadFile(folder + "/" + file.name) && isSound;
    }
    PFileNode document;
    if (!isSound || !PFileParser().ParseFile(document, (folder + "/characters.txt").c_str())) return false;
    RecordText([&](std::string_view name) { return stage.IdOf(name); }).Read(document, characters);
    return IsSound(document);
}

}  // namespace

int main(int count, char** arguments) {
    uint16_t port = transport::GamePort;
    WorldText world;
    std::optional<Stage> stage;
    DIDNameService names;  // by which scripts call texts and looks
    std::optional<ThingBook> things;
    bool isBehindDoor = false;
    for (int i = 1; i < count;) {
        const auto is = [&](const char* option, int values) {
            return std::strcmp(arguments[i], option) == 0 && count - i > values;
        };
        if (is("--port", 1)) {
            port = static_cast<uint16_t>(std::atoi(arguments[i + 1]));
            i += 2;
        } else if (is("--behind-door", 0)) {
            isBehindDoor = true;
            i++;
        } else if (is("--line", 4)) {
            const auto number = [&](int place) { return std::atoi(arguments[i + place]); };
            world.line = BadLine::Faults{number(1), number(2), number(3), number(4)};
            i += 5;
        } else if (is("--shelf", 1)) {
            world.shelf = arguments[i + 1];
            i += 2;
        } else if (is("--realm", 3)) {
            const unsigned ownPage = platform::DefaultCodePage();
            world.rules = arguments[i + 1];
            stage.emplace(arguments[i + 2], arguments[i + 3]);
            things.emplace([&](std::string_view name) { return stage->IdOf(name); });
            const std::string namesFile = std::string(arguments[i + 2]) + "/" + DIDNameService::FileName;
            if (!names.Read(namesFile.c_str()) || !ReadThings(world.rules, *stage, *things, world.characters)) return 1;
            world.things = &*things;
            platform::SetDefaultCodePage(ownPage);
            i += 4;
        } else {
            std::fputs(
                "standin [--port N] [--line DELAY JITTER LOST DOUBLED] [--shelf FOLDER] [--realm RULES DATA SOURCES] "
                "[--behind-door]\n",
                stderr);
            return 2;
        }
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    PresenceService* presence = nullptr;
    world.ignores = [&presence](const std::string& listener, const std::string& speaker) {
        return presence && presence->Ignores(listener, speaker);
    };
    world.hasLeftWorld = [&presence](const std::string& account) {
        if (presence) presence->LeaveWorld(account);
    };
    std::vector<std::unique_ptr<Service>> running;
    running.push_back(MakeGameService(port, world));
    for (const auto make : OtherServices) {
        const bool isAtDoor = isBehindDoor && make == MakeLoginService;
        if (running.back() && !isAtDoor) running.push_back(make(port));
    }
    if (running.back()) {
        std::unique_ptr<PresenceService> made = MakePresenceService(port);
        presence = made.get();
        running.push_back(std::move(made));
    }
    if (!running.back()) return 1;
    for (const int each : {SIGINT, SIGTERM, SIGHUP})
        std::signal(each, [](int number) {
            isEnding = 1;
            std::signal(number, SIG_DFL);  // for whoever does not want to wait
        });
    while (!isEnding) {
        for (const std::unique_ptr<Service>& each : running)
            each->Turn(Seconds());
        platform::Sleep(2);
    }
}
