// A thousand steps of the camera around somebody who turns in a village, first outdoors, then in a house, beside the 20
// microseconds that each may take.

#include <numbers>

#include "bench/Bench.h"
#include "client/data/ClientDatabase.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/WorldView.h"
#include "client/scene/world/WorldMakers.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"
#include "platform/Process.h"
#include "tools/place/LandPlaces.h"

namespace {

class Makers final : public WorldMakers {
public:
    std::unique_ptr<SceneObjects> CreateObjectMaintainer(CameraTargetSink*) override {
        return std::make_unique<ObjectMaintainer>();
    }
};

void Measure(const char* name, ClientDatabase& database, WorldView& view, const Vector& fromCorner) {
    constexpr int Steps = 1000;
    constexpr double Allowed = 20e-6;
    constexpr float Frame60 = 1.0f / 60, EyeHeight = 1.3f;
    auto made =
        PlayerBody::Create(MapDataID(single::Traveller, id_map::Singles), MakeInstanceId(InstanceKind::Local, 1));
    if (!made) {
        std::fprintf(stderr, "there is no traveller\n");
        std::exit(1);
    }
    PlayerBody& body = *made;
    ObjectMaintainer::Get()->SetPlayer(std::move(made));
    Position place(land_places::Corner, Frame(fromCorner, {}));
    (void)place.AdjustToOutside();
    view.SetTarget(body.GetID());
    view.PlaceTargetAt(body, place);
    while (!body.IsInWorld()) {
        database.Service(true);
        view.Update();
    }
    CameraManager& manager = view.Camera();
    CameraSight sight;
    sight.SetTarget(body.GetID());
    manager.SetFreeLook(true);
    Position eye = view.GetViewPosition();
    std::vector<double> rounds;
    int kept = 0;
    for (int round = 0; round < 7; round++) {
        rounds.push_back(bench::Seconds([&] {
            for (int i = 0; i < Steps; i++) {
                manager.OnMouseLook(1, 0);
                Position wanted = manager.ComputeCamera(Frame60, eye);
                if (!sight.Keep(body, EyeHeight, false, {}, Frame60, wanted)) continue;
                eye = wanted;
                kept++;
            }
        }));
    }
    manager.SetFreeLook(false);
    bench::Print(name, bench::Median(rounds), Steps * Allowed);
    if (kept != 7 * Steps) std::printf("only %d looks could be told\n", kept);
}

}  // namespace

int main() {
    GameClock::Init();
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ClientDatabase database;
    Makers makers;
    RenderFrame picture;
    WorldView view;
    if (!database.OpenDatFiles("vantor.dat", true) || !view.Init(makers, picture) || !view.Scene().SetRegion(1))
        return 1;
    Measure("1000 steps of the camera on the green", database, view, PlaceNamed("green") + Vector{0, 0, 5.5f});
    Measure("1000 steps of the camera before a house", database, view,
            PlaceNamed("farm_west") + Vector{0.8f, -5.5f, 1.5f});
}
