// What a traveller hears who walks through the made world, in no time, into a wave file. Beside it a text tells what
// began, where, how loud, and when it ended; and how the walls answer.
//
//     show hear DATA OUT.wav 0.6  @1655,1330 +10  1620,1314 1619,1318 1617,1323 +20
//
//     0.6          the hour, as a part of the day
//     @1655,1330   he is set there, in metres from the corner of the land that one can enter
//     1620,1314    he walks there
//     +10          he stands for 10 seconds
//
// He looks north all the time, so that what is heard on the right lies in the east.

#include <cstdio>
#include <cstdlib>

#include "client/data/DataErrorReporter.h"
#include "client/data/names/DIDNameService.h"
#include "client/scene/hearing/WorldSound.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/world/WorldCell.h"
#include "client/sound/SoundSystem.h"
#include "platform/File.h"
#include "tools/show/Verb.h"
#include "tools/show/world/Tour.h"

namespace {

class Traveller {
public:
    bool Begin(const char* folder, const char* file, float hour) {
        platform::WriteEnvironment("PLATFORM_SOUND", file);
        SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Print));
        if (!tour.Open(folder, 1) || !sound.Init() || !sound.StartEngine() || !GameTime::Current()) return false;
        (void)names.Read((std::string(folder) + "/" + DIDNameService::FileName).c_str());  // for the text
        return GameTime::Current()->SetDayFraction(hour);
    }

    // False when he cannot.
    bool Take(const char* step) {
        if (*step == '+') return Stand(std::strtod(step + 1, nullptr)), true;
        Vector place;
        const bool isSet = *step == '@';
        if (std::sscanf(step + isSet, "%f,%f,%f", &place.x, &place.y, &place.z) < 2) return false;
        return isSet ? tour.ArriveAt(place) : Walk(place);
    }

private:
    void Stand(double seconds) {
        for (double passed = 0; passed < seconds; passed += 3 * Tour::Frame60) {
            tour.Stand();
            Listen();
        }
    }
    bool Walk(const Vector& place) {
        constexpr int MostSteps = 4000;
        constexpr float Near = 0.3f;
        for (int i = 0; i < MostSteps; i++) {
            if ((place - tour.Seen(tour.Person().GetPosition())).HorizontalLength() < Near) return true;
            tour.WalkTowards(place);
            Listen();
        }
        return false;
    }
    void Listen() {
        constexpr float EarHeight = 1.6f;
        Position ear = tour.Person().GetPosition();
        ear.frame = Frame(ear.frame.origin + Vector{0, 0, EarHeight}, {});
        heard.Update(ear, GetLoadedIndoorCell(ear.cellId));
        sound.Update(ear, {});
    }

    DIDNameService names;
    Tour tour;
    SoundSystem sound;
    WorldSound heard{tour.Scene()};
};

int Hear(Verb::Arguments arguments) {
    if (arguments.size() < 4) return Verb::Misused;
    Traveller traveller;
    if (!traveller.Begin(arguments[0], arguments[1], std::strtof(arguments[2], nullptr)))
        return std::fprintf(stderr, "there is nothing to be heard\n"), 1;
    for (const char* const step : arguments.subspan(3)) {
        if (!traveller.Take(step)) return std::fprintf(stderr, "%s: he does not get there\n", step), 1;
    }
    return 0;
}

const Verb hear("hear",
                "DATA OUT.wav HOUR STEP...: what a traveller hears; tools/show/hearing/Hear.cpp tells the steps", Hear);

}  // namespace
