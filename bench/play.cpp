// What the panels over the land cost in each frame, drawing aside: fifty people with their names and their marks on the
// radar, beside a hidden interface. There is no peer for that, but a limit.

#include <cstdlib>

#include "bench/Bench.h"
#include "core/ids/Actions.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"
#include "tools/show/app/PlayStage.h"

namespace {

constexpr int People = 50, Frames = 400;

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

std::vector<double> Measure(PlayStage& stage) {
    std::vector<double> times;
    for (int i = 0; i < Frames; i++) {
        stage.RunFrame(false);
        times.push_back(bench::Seconds([] { UIManager::Get()->BroadcastMessage(ui_notice::Frame); }));
    }
    return times;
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
    const std::vector<double> shown = Measure(stage);
    stage.Strike(action::INTERFACE);
    const std::vector<double> hidden = Measure(stage);
    constexpr double Most = 0.2;
    std::printf("%-44s %12.4f ms %12.4f ms at most, the slowest %.4f\n", "50 names and the radar, in a frame",
                (bench::Median(shown) - bench::Median(hidden)) * 1e3, Most,
                *std::max_element(shown.begin(), shown.end()) * 1e3);
    return EXIT_SUCCESS;
}
