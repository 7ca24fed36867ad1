// A thousand steps of the camera around somebody who turns in a village, first outdoors, then in a house, beside the 20
// microseconds that each may take.

#include <numbers>

#include "bench/Bench.h"
#include "client/data/ClientDatabase.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "core/GameClock.h"
#include "platform/Process.h"
#include "tools/place/LandPlaces.h"
#include "tools/show/objects/ObjectMakers.h"

namespace {

// There is no peer here. The second column is the time allowed, 1000 steps of 20 microseconds or
// 20 ms, so a ratio below 1 means that the steps keep within it.
void Measure(const char* name, ClientDatabase& database, WorldView& view, const Vector& fromCorner) {
    constexpr int Steps = 1000;
    constexpr double Allowed = 20e-6;
    constexpr float Frame60 = 1.0f / 60, EyeHeight = 1.3f;
    WorldObject* const made = MakeLocalPlayer();
    if (!made) {
        std::fprintf(stderr, "there is no traveller\n");
        std::exit(1);
    }
    WorldObject& body = *made;
    Position place(land_places::Corner, Frame(fromCorner, {}));
    (void)place.AdjustToOutside();
    view.SetTarget(body.GetID());
    view.PlaceTargetAt(body, place);
    // The body enters the world only after some rounds of loading, so the database and the view
    // are served in turn until it has. None of this is measured.
    while (!body.IsInWorld()) {
        database.Service(true);
        view.Update();
    }
    CameraManager& manager = view.Camera();
    CameraSight sight;
    sight.SetTarget(body.GetID());
    manager.SetFreeLook(true);
    // Carried from step to step and from round to round: each step starts where the last kept one
    // ended, and a step that is refused leaves it alone.
    Position eye = view.GetViewPosition();
    std::vector<double> rounds;
    int kept = 0;
    for (int round = 0; round < 7; round++) {
        rounds.push_back(bench::Seconds([&] {
            for (int i = 0; i < Steps; i++) {
                // A little turn before each step, so that the camera is always asked for a new
                // place.
                manager.OnMouseLook(1, 0);
                Position wanted = manager.ComputeCamera(Frame60, eye);
                if (!sight.Keep(body, EyeHeight, false, {}, Frame60, wanted)) continue;
                eye = wanted;
                kept++;
            }
        }));
    }
    // The manager belongs to the view, which the next call of Measure uses again.
    manager.SetFreeLook(false);
    bench::Print(name, bench::Median(rounds), Steps * Allowed);
    // Steps that were refused cut the work short, so the time above stands for less than it says.
    if (kept != 7 * Steps) std::printf("only %d looks could be told\n", kept);
}

}  // namespace

int main() {
    GameClock::Init();
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ClientDatabase database;
    ObjectMakers makers;
    RenderFrame picture;
    WorldView view;
    if (!database.OpenDatFiles("vantor.dat", true) || !view.Init(makers, picture) || !view.Scene().SetRegion(1))
        return 1;
    Measure("1000 steps of the camera on the green", database, view, PlaceNamed("green") + Vector{0, 0, 5.5f});
    Measure("1000 steps of the camera before a house", database, view,
            PlaceNamed("farm_west") + Vector{0.8f, -5.5f, 1.5f});
}
