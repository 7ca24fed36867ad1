// A frame of the client while nothing happens in it, beside a bare loop that pumps messages, clears and presents.
// Nobody sleeps: the clock says that the time is over.

#include <cstdio>

#include "bench/Bench.h"
#include "client/app/ClassFactory.h"
#include "client/app/GameClientApplication.h"
#include "client/app/MainWindow.h"
#include "client/render/RenderDevice.h"
#include "client/services/ReportFlags.h"
#include "platform/Clock.h"
#include "platform/File.h"
#include "platform/win/Display.h"
#include "platform/win/MessageLoop.h"

namespace {

constexpr int Frames = 2000;

class SleeplessTime : public platform::TimeSource {
public:
    uint32_t Ticks() override { return static_cast<uint32_t>(Counter() / 1'000'000); }
    uint64_t Counter() override {
        return static_cast<uint64_t>(std::chrono::steady_clock::now().time_since_epoch().count());
    }
    uint64_t CounterFrequency() override { return 1'000'000'000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }
};

class MeasuredApplication : public GameClientApplication {
public:
    using GameClientApplication::Frame;
    void DrawFrame() override {
        if (draws) GameClientApplication::DrawFrame();
    }
    bool draws = true;
};

void PumpClearPresent() {
    platform::Message message;
    while (platform::PeekMessage(message))
        platform::DispatchMessage(message);
    RenderDevice& device = *RenderDevice::Get();
    device.Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth | RenderDevice::ClearStencil, {0, 0, 0, 0}, 1);
    device.BeginScene();
    device.EndScene();
    device.Present();
}

}  // namespace

int main() {
    SleeplessTime time;
    platform::SetTimeSource(&time);
    platform::UsePictureDisplay();
    ReportFlags::Replace(0);
    ClassFactory::Create();
    {
        MeasuredApplication client;
        const char* const arguments[] = {"client", "-a", "Ann", "-h", "localhost"};
        const double start = bench::Seconds([&] {
            if (!client.Init(arguments, true) || !client.StartUp("Tovar 2", 0, 0)) std::exit(1);
            client.Frame();
        });
        std::printf("%-44s %12.2f ms\n", "start to first frame", start * 1e3);

        const auto run = [](auto&& frame) {
            for (int i = 0; i < Frames; i++)
                frame();
        };
        bench::Compare(
            "2,000 frames of the idle client", [&] { run([&] { client.Frame(); }); }, [&] { run(PumpClearPresent); },
            5);
        client.draws = false;
        const double rest = bench::Seconds([&] { run([&] { client.Frame(); }); });
        std::printf("    beside drawing a frame costs %.1f us\n", rest / Frames * 1e6);
    }
    ClassFactory::Destroy();
}
