// What all panels over the land cost in each frame, drawing aside, when fifty people stand there with their names and their
// marks on the radar. There is no peer for that, but a limit.

#include <cstdlib>

#include "bench/Bench.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"
#include "tools/show/app/PlayStage.h"

namespace {

constexpr int People = 50, Frames = 300;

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

}  // namespace

int main() {
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    const std::string file =
        platform::TemporaryFolder() + platform::Format("/crowd-%u.txt", platform::CurrentProcessId());
    PlayStage stage;
    const bool isReady =
        platform::WriteWholeFile(file, Crowd()) && stage.Open({1024, 768}) && stage.Enter() && stage.Say(file.c_str());
    (void)platform::DeleteFile(file);
    if (!isReady) return EXIT_FAILURE;
    stage.Pass(2);
    std::vector<double> times;
    for (int i = 0; i < Frames; i++) {
        stage.RunFrame();
        times.push_back(bench::Seconds([] { UIManager::Get()->BroadcastMessage(ui_notice::Frame); }));
    }
    constexpr double Most = 0.2;
    std::printf("%-44s %12.4f ms %12.4f ms at most\n", "50 names and the radar, in a frame", bench::Median(times) * 1e3,
                Most);
    return EXIT_SUCCESS;
}
