#include "client/gameui/shell/FirstView.h"

#include <cmath>
#include <utility>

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
    if (!view.HasScene()) return;
    scene = dynamic_cast<WorldScene*>(&view.Scene());
    if (view.Scene().SetRegion(Region)) eye = PlaceOnGround(EyePlace);
    view.HoldSceneEffect(eye.cellId != 0);
    if (!eye.cellId) return;
    const Vector ahead =
        LandDefs::BlockOffset(eye.cellId, LandCorner) + Target + Vector{0, 0, SeaLevel} - eye.frame.origin;
    eye.frame.SetFacing(ahead);
    view.SetViewPosition(eye, true);
    if (scene) scene->weather.Wish({.always = FairDay});
}

// The game has the weather that is due, and the land's music.
FirstView::~FirstView() {
    if (!scene) return;
    scene->weather.Wish({.always = -1});
    scene->SetMusicEnabled(true);
}

// The scene hears of the place after the first frame, and begins to load then.
void FirstView::EndJourney() {
    if (!isJourney || std::exchange(isNew, false) || view.Scene().IsLoading()) return;
    isJourney = false;
    view.HoldSceneEffect(false);
}

// The server's clock comes a while after the log-in, and by that it may be night. The scene has seen so already, and
// looks again before it is drawn.
void FirstView::HoldEvening() const {
    constexpr float Noticed = 0.01f;  // of the day
    const RefHandle<GameTime>& calendar = GameTime::Current();
    if (!calendar) return;
    const bool hasJumped = std::abs(calendar->DayFraction() - Evening) > Noticed;
    (void)calendar->SetDayFraction(Evening);
    if (hasJumped) view.Scene().Update();
}

void FirstView::Update(bool hasMusic) {
    if (scene) scene->SetMusicEnabled(hasMusic);
    const RenderDevice* const device = RenderDevice::Get();
    if (!eye.cellId || !device || device->GetBackBufferWidth() == 0) return;
    EndJourney();
    HoldEvening();
    const float tall =
        static_cast<float>(device->GetBackBufferHeight()) / static_cast<float>(device->GetBackBufferWidth());
    view.SetFieldOfView(2 * std::atan(std::tan(HalfView * RadiansPerDegree) * tall) / RadiansPerDegree);
}
