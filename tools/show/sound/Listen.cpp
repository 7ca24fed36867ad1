// Plays sounds and music as the client does, into a wave file, in no time. Beside it a text tells what began, where,
// how loud, and when it ended.
//
//     show listen DATA OUT.wav 2A000012 +3 2A000006~ +12 2C000004 +2 2C000004 +30
//
//     2A000012          plays a sound or a piece of music
//     2A000012@3,10,0   the same, 3 metres to the right and 10 ahead
//     2A000012~         the same, walking round the listener, a turn in 12 seconds
//     -2A000012         stops what began last of that number
//     +3                listens for 3 seconds

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "client/data/ClientDatabase.h"
#include "client/data/DataErrorReporter.h"
#include "client/sound/IPositionSource.h"
#include "client/sound/SoundSystem.h"
#include "platform/File.h"
#include "tools/show/Verb.h"
#include "tools/show/sound/TurnedClock.h"

namespace {

struct Place final : IPositionSource {
    Position GetFollowPosition() const override {
        if (!walksRound) return position;
        const float angle = static_cast<float>(GameClock::GameTime()) * 6.2832f / 12;
        return {0, Frame({5 * std::sin(angle), 5 * std::cos(angle), 0}, {})};
    }

    Position position;
    bool walksRound = false;
};

class Listener {
public:
    bool Open(const char* folder, const char* file) {
        platform::WriteEnvironment("PROJECT_DAT", folder);
        platform::WriteEnvironment("PLATFORM_SOUND", file);
        SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Print));
        if (!database.OpenDatFiles("vantor.dat", true) || !sound.Init()) return false;
        return sound.StartEngine();
    }
    void Listen(double seconds) {
        for (const uint32_t end = clock.ticks + static_cast<uint32_t>(seconds * 1000); clock.ticks < end;) {
            clock.Sleep(16);
            GameClock::Update();
            database.Service(true);
            sound.Update({}, {});
        }
    }
    bool Play(const char* text) {
        char* end = nullptr;
        SoundDescriptor what{.id = static_cast<DataID>(std::strtoul(text, &end, 16))};
        if (TypeOfDataID(what.id) == data_type::MifData) what.group = SoundGroup::Music;
        if (*end) {
            Vector& at = places.emplace_back(std::make_unique<Place>())->position.frame.origin;
            places.back()->walksRound = *end == '~';
            what.source = places.back().get();
            if (*end != '~' && std::sscanf(end, "@%f,%f,%f", &at.x, &at.y, &at.z) != 3) return false;
        }
        return sound.PlaySound(what, &handles[what.id]);
    }
    void Stop(const char* text) { sound.StopSound(handles[static_cast<DataID>(std::strtoul(text, nullptr, 16))], 0); }

private:
    TurnedClock clock;
    ClientDatabase database;
    std::vector<std::unique_ptr<Place>> places;
    SoundSystem sound;
    std::map<DataID, uint32_t> handles;
};

int ShowSounds(Verb::Arguments arguments) {
    if (arguments.size() < 3) return Verb::Misused;
    Listener listener;
    if (!listener.Open(arguments[0], arguments[1])) return std::fprintf(stderr, "there is nothing to be heard\n"), 1;
    for (const char* const step : arguments.subspan(2)) {
        if (*step == '+') {
            listener.Listen(std::atof(step + 1));
        } else if (*step == '-') {
            listener.Stop(step + 1);
        } else if (!listener.Play(step)) {
            std::fprintf(stderr, "%s cannot be played\n", step);
            return 1;
        }
    }
    return 0;
}
const Verb listen("listen", "DATA OUT.wav STEP...: plays sounds and music; tools/show/sound/Listen.cpp tells the steps",
                  ShowSounds);

}  // namespace
