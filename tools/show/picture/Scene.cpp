// The world as the client draws it, from any place, at any hour, indoors and out.
//
//     show scene 5 first.png 1835 1160 2.4 1400 2300 80 0.8 0
//
// The graphics quality, then for each picture its file, the eye in metres from the land's origin (block 9, 9) and so
// high above the ground, a point to look at of that height above the sea, the hour as a part of the day, and which of
// the region's kinds of days it is. Beside each picture it tells how long a frame takes. With the name "walk" in place
// of a file somebody runs there from the place before, and it tells of the longest frame on his way; with "turn" he
// turns around once.

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>

#include "client/data/FetchData.h"
#include "client/objects/world/PlainObjects.h"
#include "client/render/GraphicsOptions.h"
#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"
#include "core/GameClock.h"
#include "core/config/Preferences.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/win/MessageBox.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"

namespace {

constexpr uint32_t Width = 1024, Height = 768, LandCorner = 0x09090001;
constexpr float SeaLevel = 32;
constexpr size_t NumbersOfPicture = 8;
// The first half lets things settle and counts only for the longest frame; the averages come from
// the other half.
constexpr int Frames = 20;

// Between the vertices around it.
float GroundAt(const LandBlock& land, const Vector& place) {
    // The vertex at the lower corner of the square, and then how far into the square the place
    // lies: 1.25 spacings give vertex 1 and a share of 0.25. The place must be within the block,
    // as the next vertex is read as well.
    const auto x = static_cast<int32_t>(place.x / LandDefs::VertexSpacing());
    const auto y = static_cast<int32_t>(place.y / LandDefs::VertexSpacing());
    const float u = place.x / LandDefs::VertexSpacing() - static_cast<float>(x);
    const float v = place.y / LandDefs::VertexSpacing() - static_cast<float>(y);
    return std::lerp(std::lerp(land.HeightAt(x, y), land.HeightAt(x + 1, y), u),
                     std::lerp(land.HeightAt(x, y + 1), land.HeightAt(x + 1, y + 1), u), v);
}

// Gives the scene its real world and landscape in place of what PlainMakers would make.
class Makers final : public PlainMakers {
public:
    std::unique_ptr<SceneBase> CreateWorldScene(RenderFrame& picture) override {
        return std::make_unique<WorldScene>(picture);
    }
    std::unique_ptr<LandscapeGrid> CreateLandscape() override { return std::make_unique<LandscapeDrawObject>(); }
};

class Photographer {
public:
    // Every step builds on the ones before: the options are registered before a preset is applied
    // to them, and the device exists before the frame and the scene. The first failure ends the
    // chain.
    [[nodiscard]] bool Begin(uint32_t quality) {
        GameClock::Init();
        Preferences::Create();
        graphics_options::Register();
        graphics_options::ApplyPreset(quality);
        return database.OpenDatFiles("vantor.dat", true) && RenderStage::CreateDevice(Width, Height) &&
               frame.emplace().Init() && scene.emplace(*frame).Init(makers) && scene->SetRegion(1);
    }
    // Takes down in the opposite order: the scene was built upon the frame and goes first, then
    // the caches, and last what the device holds for frames.
    void End() {
        scene.reset();
        frame.reset();
        database.FlushCaches();
        RenderDevice::ReleaseFrameResources();
    }

    // False where there is no land.
    static bool Stand(const Vector& from, const Vector& target, CameraView& camera) {
        Vector place{from.x, from.y, 0};
        uint32_t cell = LandCorner;
        // Changes both arguments: from metres counted from the land's corner to the cell where
        // they fall and a place within its block.
        const bool isInWorld = Position::AdjustToOutside(cell, place);
        const auto land = isInWorld ? FetchData<LandBlock>(cell | LandDefs::LandBlockIndex) : RefHandle<LandBlock>();
        if (!land) return false;
        place.z = GroundAt(*land, place) + from.z;
        camera.fieldOfView = 55;
        camera.nearDistance = 0.15f;
        camera.current = Position(cell, Frame(place, {}));
        // The target is brought from the corner's block into the eye's, and its height above the
        // sea is lifted by SeaLevel: 80 becomes 112. The difference to the eye is the direction.
        camera.current.frame.SetFacing(LandDefs::BlockOffset(cell, LandCorner) + target + Vector{0, 0, SeaLevel} -
                                       place);
        return true;
    }

    // Starts where the last picture or walk ended and leaves its own end for the next. The hour
    // and the weather are not read here, so those of the last picture stay.
    void Walk(const float (&numbers)[NumbersOfPicture]) {
        constexpr float Step = 0.5f;  // metres a frame
        const Vector to{numbers[0], numbers[1], numbers[2]}, target{numbers[3], numbers[4], numbers[5]};
        const Vector from = std::exchange(standing, to), way = to - from;
        // A way of 100 m takes 200 frames. The share stays below 1, so the last frame is one step
        // short of the end, and a way under half a metre draws none.
        Look(static_cast<int>(way.HorizontalLength() / Step), "walking",
             [&](float share, CameraView& camera) { return Stand(from + way * share, target, camera); });
    }

    void Turn(const float (&numbers)[NumbersOfPicture]) {
        // One and a half degrees for each frame.
        constexpr int Steps = 240;
        const Vector place{numbers[0], numbers[1], numbers[2]}, target{numbers[3], numbers[4], numbers[5]};
        Look(Steps, "turning", [&](float share, CameraView& camera) {
            // Stand sets the whole camera and turns it to the target, so the heading has to be set
            // after it.
            if (!Stand(place, target, camera)) return false;
            camera.current.frame.SetHeading(Heading(share * 360));
            return true;
        });
    }

    // The camera is told by the part of the way.
    void Look(int steps, const char* what, const std::function<bool(float, CameraView&)>& place) {
        double longest = 0, all = 0;
        Vector slowest;
        CameraView camera;
        for (int i = 0; i < steps; i++) {
            if (!place(static_cast<float>(i) / static_cast<float>(steps), camera)) continue;
            const double taken = Draw(camera);
            all += taken;
            // Blocks change on the way, so the slowest place is kept in metres from the land's
            // corner, as on the command line.
            if (taken > longest)
                slowest = camera.current.frame.origin + LandDefs::BlockOffset(LandCorner, camera.current.cellId);
            longest = std::max(longest, taken);
        }
        std::printf("%s: %.1f ms a frame, the longest %.1f at %.0f %.0f\n", what, all * 1000 / std::max(steps, 1),
                    longest * 1000, slowest.x, slowest.y);
    }

    void Take(const char* path, const float (&numbers)[NumbersOfPicture]) {
        CameraView camera;
        standing = {numbers[0], numbers[1], numbers[2]};
        if (!Stand(standing, {numbers[3], numbers[4], numbers[5]}, camera))
            return void(std::fprintf(stderr, "%s: there is no land\n", path));

        (void)GameTime::Current()->SetDayFraction(numbers[6]);
        scene->weather.Wish({.always = static_cast<int32_t>(numbers[7])});
        // The viewer has jumped here, which the scene is told once; the passes below only wait for
        // it to finish loading. Updates alone are timed during that, without any drawing.
        double slowest = Update(camera, true);
        while (scene->IsLoading()) {
            platform::Sleep(1);
            slowest = std::max(slowest, Update(camera, false));
        }
        // Has to wait until loading is over, since the rooms are looked up in the blocks of the
        // landscape. Draw then hands the indoor cell on to the scene.
        EnterRoom(camera.current);
        double all = 0, longest = 0;
        std::clock_t worked = 0;
        for (int i = 0; i < Frames; i++) {
            // Processor time of the whole process, so with several threads at work it can exceed
            // the time that passed.
            const std::clock_t before = std::clock();
            const double taken = Draw(camera);
            longest = std::max(longest, taken);
            if (i < Frames / 2) continue;
            all += taken;
            worked += std::clock() - before;
        }
        constexpr double Counted = Frames - Frames / 2;
        std::printf("%s: %.1f ms a frame, %.1f of all processors together; the longest %.1f, while loading %.1f\n",
                    path, all * 1000 / Counted, static_cast<double>(worked) * 1000 / CLOCKS_PER_SEC / Counted,
                    longest * 1000, slowest * 1000);
        (void)RenderStage::SavePicture(path);
    }

private:
    // A house may stand on the border of two blocks, and belongs to one.
    void EnterRoom(Position& eye) const {
        // The window can have empty places, where no block is there to ask.
        for (const LandscapeBlock* const block : scene->Landscape().Window()) {
            if (!block) continue;
            const Vector place = eye.frame.origin - LandDefs::BlockOffset(eye.cellId, block->BlockId());
            const uint32_t room = block->FindIndoorCellAt(place);
            if (!room) continue;
            // The offset is reckoned from the old cell, so the origin must be moved before the
            // cell id is replaced.
            eye.frame.origin -= LandDefs::BlockOffset(eye.cellId, room);
            eye.cellId = room;
            return;
        }
    }

    double Update(const CameraView& camera, bool hasArrived) {
        const double begin = GameClock::Now();
        GameClock::Update();
        database.Service(scene->IsLoading());
        // The viewer's place comes before the scene's update, which works with it.
        scene->UpdateViewer(camera.current, hasArrived);
        scene->Update();
        return GameClock::Now() - begin;
    }

    // The time covers a whole frame, from the update to the end of drawing, so it includes what
    // the world needs to keep up with the camera.
    double Draw(const CameraView& camera) {
        const double begin = GameClock::Now();
        (void)Update(camera, false);
        scene->Prepare(camera);
        frame->BeginFrame(RenderFrame::ClearAll);
        scene->Draw(camera);
        (void)frame->EndFrame();
        return GameClock::Now() - begin;
    }

    // Where the last picture or walk ended, as given on the command line.
    Vector standing;
    Makers makers;
    // Members are destroyed from last to first: the scene before its frame, and both before the
    // database.
    ClientDatabase database;
    std::optional<RenderFrame> frame;
    std::optional<WorldScene> scene;
};

int ShowScene(Verb::Arguments arguments) {
    // After the quality come groups of nine, a name and eight numbers, so 10 or 19 arguments fit.
    // The quality alone would pass the remainder test and is caught by the first one.
    if (arguments.size() < 2 || (arguments.size() - 1) % (NumbersOfPicture + 1) != 0) return Verb::Misused;
    // Message boxes are written to the error output and answered with Ok, so a run does not wait
    // for somebody to click.
    platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
        std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
        return platform::BoxAnswer::Ok;
    });
    Photographer photographer;
    if (!photographer.Begin(static_cast<uint32_t>(std::atoi(arguments[0])))) {
        std::fprintf(stderr, "PROJECT_DAT names no folder with data files, or nothing can be drawn\n");
        return 1;
    }
    // Drops the quality first and then one group of nine at a time; the check above ensures that
    // the last group is complete.
    for (arguments = arguments.subspan(1); !arguments.empty(); arguments = arguments.subspan(NumbersOfPicture + 1)) {
        float numbers[NumbersOfPicture];
        for (size_t i = 0; i < NumbersOfPicture; i++)
            numbers[i] = std::strtof(arguments[i + 1], nullptr);
        const std::string_view name = arguments[0];
        // The two words are taken before any file name, so a picture cannot be called just "walk"
        // or "turn".
        name == "walk"   ? photographer.Walk(numbers)
        : name == "turn" ? photographer.Turn(numbers)
                         : photographer.Take(arguments[0], numbers);
    }
    photographer.End();
    return 0;
}

const Verb scene("scene", "QUALITY (PICTURE X Y ABOVE X Y HEIGHT HOUR DAY)...: the world as the client draws it",
                 ShowScene);

}  // namespace
