// What all panels over the land cost in each frame, when fifty people stand there with their names and their marks on
// the radar, when all of them talk at once, and when a pack of five hundred things is filled. There is no peer for
// that, but a limit.

#include <cstdlib>

#include "bench/Bench.h"
#include "client/gameui/common/Player.h"
#include "client/glue/calls/PresenceCalls.h"
#include "client/glue/containers/Collections.h"
#include "client/script/PackBuffer.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"
#include "tools/show/app/PlayStage.h"

namespace {

constexpr int People = 50, Frames = 300;
constexpr int LinesInAFrame = 17;  // a thousand a second

// They stand in rows before the player.
std::string Crowd() {
    std::string text;
    for (int i = 0; i < People; i++) {
        text += platform::Format(
            "0x10058 [ id [ 0x%X ] visual [ parent [ guard.vd ] ] physics [ instance_stamp [ 1 ] position "
            "[ \"0x110F002E [%d %d 44.6] 0 0 0 1\" ] ] weenie [ class [ guard.qualities ] stringinfo [ Name [ "
            "village.stt:Guard ] ] ] ]\n",
            0x5000 + i, 100 + 3 * (i % 10), 138 + 4 * (i / 10));
    }
    return text;
}

template <class Work>
void Measure(PlayStage& stage, const char* name, double most, Work work) {
    std::vector<double> times;
    for (int i = 0; i < Frames; i++) {
        stage.RunFrame();
        times.push_back(bench::Seconds(work));
    }
    std::printf("%-44s %12.4f ms %12.4f ms at most\n", name, bench::Median(times) * 1e3, most);
}

// By the player's script into the windows, where it is written and drawn.
void HearAll() {
    StringInfo name;
    name.SetLiteral(u"Bertram the Miller's Son", true);
    for (int i = 0; i < LinesInAFrame; i++) {
        const uint32_t room = 1 + static_cast<uint32_t>(i % 3);
        weenie_call::RoomSpoke(PlayerWeenie(), name,
                               u"Has anybody seen the brass for the great lamp? I am at the mill.", room, 0);
    }
    UIManager::Get()->Update();
}

constexpr uint64_t Things = 500, FirstThing = 0x6000;

std::string Flasks() {
    std::string text;
    for (uint64_t i = 0; i < Things; i++) {
        text += platform::Format("0x10058 [ id [ 0x%X ] weenie [ class [ oil.qualities ] int [ Count [ %u ] ] ] ]\n",
                                 static_cast<unsigned>(FirstThing + i), static_cast<unsigned>(i % 7 + 1));
    }
    return text;
}

// As the server tells what lies where (sample/scripts/realm/calls.orn).
PackBuffer FullPack() {
    using Ids = std::vector<InstanceID>;
    Ids all;
    for (uint64_t i = 0; i < Things; i++)
        all.push_back(InstanceID{FirstThing + i});
    OrnInterpreter& machine = *ScriptHost::Machine();
    PackBuffer said;
    for (const Ids& pack : {all, Ids(), Ids(), Ids()})
        (void)said.AppendObject(machine.Objects(), ScriptObject<Ids>::Make(machine, pack));
    return said;
}

}  // namespace

int main() {
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    const std::string file =
        platform::TemporaryFolder() + platform::Format("/crowd-%u.txt", platform::CurrentProcessId());
    PlayStage stage;
    const bool isReady = platform::WriteWholeFile(file, Crowd() + Flasks()) && stage.Open({1024, 768}) &&
                         stage.Enter() && stage.Say(file.c_str());
    (void)platform::DeleteFile(file);
    if (!isReady) return EXIT_FAILURE;
    stage.Pass(2);
    Measure(stage, "50 names and the radar, in a frame", 0.2,
            [] { UIManager::Get()->BroadcastMessage(ui_notice::Frame); });
    Measure(stage, "1,000 lines of talk a second, in a frame", 2, HearAll);
    const PackBuffer full = FullPack();
    stage.Strike(action::INVENTORY);
    Measure(stage, "a pack of 500 things is filled", 16.7, [&] {
        constexpr uint32_t WhatLiesWhere = 0x0301;
        constexpr ScriptCall<void(uint32_t, const PackBuffer&)> Hear{0x007F0050};
        (void)Hear(PlayerWeenie()->GetScriptProcess(), WhatLiesWhere, full);
    });
    return EXIT_SUCCESS;
}
