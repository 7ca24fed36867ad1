// Lets a scripted thing of the sample be tried without a server:
//
//     show thing build/release/data 0x20
//
// Lines are commands of the thing, as a player types them ("/look"). "+2.5" lets so many seconds pass, in which scripts
// that sleep or wait may go on. "=0x00B40005 3" calls a function by its number, with numbers, as the game does. What
// scripts print is shown with the log, which also has every call, with its tags and what came back, and tells what is
// wrong with them.

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <string>

#include "client/glue/GameScriptHost.h"
#include "client/objects/WeenieObject.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "tools/show/LogReader.h"
#include "tools/show/Verb.h"
#include "tools/show/qualities/Stage.h"

namespace {

// As the game's frames do it.
void LetTimePass(double seconds) {
    constexpr double Frame = 0.05;
    const double start = GameClock::GameTime();
    for (double passed = 0; passed < seconds; passed += Frame) {
        GameClock::AdvanceTo(start + passed);
        GetDatabase()->Service(true);
        DeferredCalls().RunDue(GameClock::GameTime());
        platform::Sleep(1);
    }
    GameClock::AdvanceTo(start + seconds);
    DeferredCalls().RunDue(GameClock::GameTime());
}

void CallByNumber(WeenieObject& thing, const std::string& line) {
    char* rest = nullptr;
    const auto function = static_cast<uint32_t>(std::strtoul(line.c_str(), &rest, 0));
    PackBuffer arguments;
    for (char* end = rest;; rest = end) {
        const long number = std::strtol(rest, &end, 0);
        if (end == rest || !arguments.Append(static_cast<int32_t>(number))) break;
    }
    thing.CallScriptFunction(function, arguments);
}

int Try(Verb::Arguments arguments) {
    if (arguments.size() != 2) return Verb::Misused;
    LogReader log;
    const Stage stage(arguments[0], "");
    if (!stage.IsReady() || !GameScriptHost::Restart()) return 1;

    ScriptHost::Machine()->logsCalls = true;
    gmWeenieDesc description;
    description.SetHeaderWord1(static_cast<uint32_t>(std::strtoul(arguments[1], nullptr, 0)));
    const std::unique_ptr<WeenieObject> thing = WeenieObject::Create(InstanceID{1}, description);
    if (!thing || !thing->GetScriptProcess()) {
        std::fprintf(stderr, "no class has the number %s\n", arguments[1]);
        return 1;
    }
    thing->ApplyWeenieDesc(description);
    thing->OnCreated();
    for (std::string line; std::getline(std::cin, line);) {
        if (line.starts_with('+')) {
            LetTimePass(std::strtod(line.c_str(), nullptr));
        } else if (line.starts_with('=')) {
            CallByNumber(*thing, line.substr(1));
        } else if (thing->SubmitCommandLine(platform::FromUtf8(line).c_str()) == CommandResult::Unknown) {
            std::printf("It has no such command.\n");
        }
        log.Show();
    }
    thing->OnLeaving(true);
    return 0;
}

const Verb thing("thing", "DATA CLASS: takes commands for a scripted thing from its input, and lets time pass", Try);

}  // namespace
