#include "client/gameui/shell/FirstView.h"

#include <cmath>

#include "client/data/FetchData.h"
#include "client/render/RenderDevice.h"
#include "client/scene/WorldView.h"
#include "client/scene/land/LandBlock.h"
#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"

namespace {

constexpr uint32_t Region = 1;
// From the corner of the land that may be walked on, in metres; the eye above the ground, the target above the sea.
constexpr uint32_t LandCorner = 0x09090001;
constexpr Vector EyePlace{1835, 1160, 2.4f}, Target{1400, 2300, 80};
constexpr float SeaLevel = 32;
constexpr float HalfView = 35;  // degrees, to each side

constexpr int32_t FairDay = 0;   // of the region's kinds of days
constexpr float Evening = 0.8f;  // of the day

// Between the vertices around it.
float GroundAt(const LandBlock& block, const Vector& place) {
    const float x = place.x / LandDefs::VertexSpacing(), y = place.y / LandDefs::VertexSpacing();
    const auto i = static_cast<int32_t>(x), j = static_cast<int32_t>(y);
    const float u = x - static_cast<float>(i), v = y - static_cast<float>(j);
    return std::lerp(std::lerp(block.HeightAt(i, j), block.HeightAt(i + 1, j), u),
                     std::lerp(block.HeightAt(i, j + 1), block.HeightAt(i + 1, j + 1), u), v);
}

// Cell 0 where there is no land.
Position PlaceOnGround(const Vector& fromCorner) {
    Vector place = fromCorner;
    uint32_t cell = LandCorner;
    const auto block = Position::AdjustToOutside(cell, place) ? FetchData<LandBlock>(cell | LandDefs::LandBlockIndex)
                                                              : RefHandle<LandBlock>();
    if (!block) return {};
    place.z = GroundAt(*block, place) + fromCorner.z;
    return Position(cell, Frame(place, {}));
}

}  // namespace

FirstView::FirstView(WorldView& worldView) : view(worldView) {
    view.Enable();
    if (!view.HasScene() || !view.Scene().SetRegion(Region)) return;
    eye = PlaceOnGround(EyePlace);
    if (!eye.cellId) return;
    const Vector ahead =
        LandDefs::BlockOffset(eye.cellId, LandCorner) + Target + Vector{0, 0, SeaLevel} - eye.frame.origin;
    eye.frame.SetFacing(ahead);
    view.SetViewPosition(eye, true);
    if (auto* const scene = dynamic_cast<WorldScene*>(&view.Scene())) scene->weather.Wish({.always = FairDay});
}

void FirstView::Update() {
    const RenderDevice* const device = RenderDevice::Get();
    if (!eye.cellId || !device || device->GetBackBufferWidth() == 0) return;
    if (const RefHandle<GameTime>& calendar = GameTime::Current()) (void)calendar->SetDayFraction(Evening);
    const float tall =
        static_cast<float>(device->GetBackBufferHeight()) / static_cast<float>(device->GetBackBufferWidth());
    view.SetFieldOfView(2 * std::atan(std::tan(HalfView * RadiansPerDegree) * tall) / RadiansPerDegree);
}
