// Plays a recorded run of inputs into the world and makes a film of it, as numbered pictures:
//
//     show film FOLDER sample/sessions/evening.run 20 120
//
// A run tells where the player's character begins, and what is pressed when:
//
//     begin [ 1657 1280 350 ]     # metres from the land's corner, and the heading; else where the server has him. With a
//                                 # fourth number so high above the ground, as on a tower
//     hour [ 0.8 ]  day [ 0 ]     # as a part of the day; which of the region's kinds of days
//     seconds [ 12 ]  pictures [ 20 ]   # of each second; else 4
//     server [ sample/messages/lanthorp.txt ]   # says this from the beginning
//     at [ 0.5  press [ MOVE_FORWARD ] ]
//     at [ 2.5  release [ MOVE_FORWARD ]  mouse [ 20 0 ]  set [ CameraDistance [ 8 ] ]  event [ thunderclap.cfx ] ]
//
// The pictures are those of the first number of frames a second. With more numbers the run is played again, and it is
// told how far the camera was from its first way.

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "client/data/EnumMapper.h"
#include "client/data/FetchData.h"
#include "client/data/text/StringTableInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/input/InputActionDispatcher.h"
#include "client/input/KeyMap.h"
#include "client/objects/PlayerMovementControl.h"
#include "client/render/GraphicsOptions.h"
#include "client/scene/WorldView.h"
#include "client/scene/picture/WorldScene.h"
#include "client/scene/sky/GameTime.h"
#include "core/document/PFileParser.h"
#include "core/ids/Languages.h"
#include "platform/StandingClock.h"
#include "tools/show/RenderStage.h"
#include "tools/show/Verb.h"
#include "tools/show/gluemessages/MessageTape.h"
#include "tools/show/objects/ObjectMakers.h"
#include "tools/show/qualities/Delivery.h"

namespace {

// Replays a recorded run in the real client world on a clock that moves only in Pass. Begin sets
// up data, device, input and view once; each Play brings the player in afresh, passes time in
// equal frames, carries out the steps that are due and collects the camera's places at fixed
// marks. Show plays the first rate with pictures and further ones without, then tells how far
// their places lie apart.
constexpr uint32_t Width = 800, Height = 600, LandCorner = 0x09090001, Best = 5;
// Places are paired by their index, so rates to be compared should be multiples of this: 120
// frames a second meet a mark each sixth frame, while 30 would meet only every other mark.
constexpr double MarksASecond = 20;
// Seconds by which a computed time may miss a mark through rounding.
constexpr double Moment = 1e-6;

class Makers final : public ObjectMakers {
public:
    std::unique_ptr<SceneBase> CreateWorldScene(RenderFrame& picture) override {
        return std::make_unique<WorldScene>(picture);
    }
    std::unique_ptr<LandscapeGrid> CreateLandscape() override { return std::make_unique<LandscapeDrawObject>(); }
};

// Where the game's screen would hear them.
class ViewKeys final : public InterfaceReceiver {
public:
    void OnActionPress(uint32_t action, float value) override { CameraManager::Get()->OnAction(action, value); }
    void OnActionRelease(uint32_t action) override { CameraManager::Get()->OnActionEnd(action); }
};

class Film {
public:
    // The run is borrowed and must outlive the film.
    explicit Film(const PFileNode& recording) : run(recording) {}
    // The view was made on the frame, so it goes first, and the router lets go of the objects
    // before that. Caches are flushed while the database is still there, and the device gives up
    // its frame resources last.
    ~Film() {
        InputActionDispatcher::Destroy();
        router.SetObjects(nullptr);
        view.reset();
        frame.reset();
        UnloadStringTableInfo();
        database.FlushCaches();
        RenderDevice::ReleaseFrameResources();
    }

    [[nodiscard]] bool Begin() {
        GameClock::Restart();
        // The preferences must exist before options are registered in them, and the options before
        // a preset can set them.
        Preferences::Create();
        graphics_options::Register();
        graphics_options::ApplyPreset(Best);
        DatFileLocation location;
        // Each step runs only if those before it succeeded, and they build on each other: Locate
        // fills in the folder from which the names are read.
        if (!DatFile::Locate(location, RenderStage::DataFile, {}, true) ||
            !names.Read(PString::Concat(location.directory, DIDNameService::FileName)) ||
            !database.OpenDatFiles(RenderStage::DataFile, true) || !database.OpenLocalDat(language::English) ||
            !LoadStringTableInfo() || !RenderStage::CreateDevice(Width, Height)) {
            return false;
        }
        actions = FetchActionNames();
        if (!actions || !InputActionDispatcher::Create(std::make_unique<PlayerMovementControl>()) ||
            !frame.emplace().Init() || !view.emplace().Init(makers, *frame) || !view->Scene().SetRegion(1)) {
            return false;
        }
        InputActionDispatcher::Get()->SetInterface(&viewKeys);
        // Comes last because the messages may name data, which needs the name table read above.
        return ReadServer();
    }

    // The camera's places at all marks. Without a folder nothing is drawn.
    std::vector<Vector> Play(double rate, const char* folder) {
        std::vector<Vector> way;
        if (!Arrive()) return way;
        const double start = GameClock::LocalTime(), seconds = static_cast<double>(Number("seconds", 0, 10));
        const auto picturesASecond = static_cast<double>(Number("pictures", 0, 4));
        size_t next = 0;
        // Messages not yet heard while he arrived count their pauses from the start of the film.
        hearsNext = start;
        for (double count = 1; count / rate <= seconds + Moment; count++) {
            const double time = count / rate;
            // The frame's length is what is missing to the wanted time, not 1 / rate, so rounding
            // does not add up over a long run.
            Pass(start + time - GameClock::LocalTime());
            if (IsMark(time, MarksASecond)) way.push_back(Seen(view->GetViewPosition()));
            // With a folder each frame is drawn, but only those at picture marks are saved: at 120
            // frames and 20 pictures a second, each sixth.
            if (folder) Draw(IsMark(time, picturesASecond) ? folder : nullptr);
            // Stops at the first step whose time has not come, so steps must stand in order of
            // time. One that is due is carried out after its frame, takes effect from the next,
            // and is not met again in this play.
            while (next < run.ChildCount() && Do(*run.GetChild(static_cast<uint32_t>(next)), time))
                next++;
        }
        return way;
    }

private:
    static bool IsMark(double time, double rate) {
        // The slack is scaled by the rate, so it is the same stretch of time for any rate. A rate
        // of 0 has no marks, so "pictures [ 0 ]" saves none.
        return std::fabs(time * rate - std::round(time * rate)) < Moment * rate;
    }
    static Vector Seen(const Position& place) {
        // Counted from the land's corner, so that places in different blocks can be compared.
        return place.frame.origin + LandDefs::BlockOffset(LandCorner, place.cellId);
    }
    float Number(const char* word, uint32_t index, float otherwise) const {
        const PFileNode* const node = run.FindChild(word);
        if (node && node->GetChild(index)) (void)node->GetChild(index)->GetFloat(otherwise);
        return otherwise;
    }

    [[nodiscard]] bool ReadServer() {
        const PFileNode* const named = run.FindChild("server");
        // A run without a server is in order; one whose file cannot be read makes Begin fail.
        if (!named) return true;
        const PString file = named->GetChildString(0);
        PFileNode document;
        const RecordText text([](std::string_view name) { return FindDataIDByName(PString(name)); });
        const bool isRead = PFileParser().ParseFile(document, file.Text());
        if (isRead) server = ReadMessageTape(document, text);
        return IsSound(document) && isRead;
    }
    void Hear() {
        // Each pause counts from the message before: pauses of 0.5 and 0.2 s are due at 0.5 and
        // 0.7 s. Several may be heard in one frame.
        for (; heard < server.size() && GameClock::LocalTime() >= hearsNext + server[heard].pause; heard++) {
            const TapedMessage& each = server[heard];
            hearsNext += each.pause;
            // The kind fills the upper half of the id and the index the lower, so two messages of
            // one kind still differ.
            received.Append(MakeRef<NetBlob>(each.data, queue_id::Glue, blob_id::BlobID{each.kind} << 32 | heard));
        }
        router.Pump();
    }

    // The clock goes first so that the rest sees the same new time, and messages are heard before
    // the view updates, so it shows them in this frame. With 0 seconds loading goes on while the
    // game's time stands still.
    void Pass(double seconds) {
        clock.Pass(seconds);
        GameClock::Update();
        database.Service(true);
        PlayerMovementControl::Get()->Update();
        Hear();
        view->Update();
        InputActionDispatcher::Get()->Update();
    }

    // The server says who he is, if there is one.
    bool Arrive() {
        ObjectMaintainer& objects = *ObjectMaintainer::Get();
        view->Reset(true);
        if (!view->Scene().SetRegion(1)) return false;
        // Every play hears the server's messages again from the first.
        heard = 0;
        hearsNext = GameClock::LocalTime();
        router.SetObjects(&objects);
        router.OnEnterWorld();
        Pass(0);
        // Messages without a pause were heard in the Pass above. If none of them named a player,
        // one is made here.
        if (objects.PlayerID() == InstanceID::Null) {
            const WorldObject* const made = MakeLocalPlayer();
            if (!made) return false;
            view->SetTarget(made->GetID());
        }
        const auto player = [&] { return objects.FindWorldObject(objects.PlayerID()); };
        constexpr int Patience = 100000;
        // Waits with the time standing, so slow loading does not change the run. The count keeps a
        // player who never comes from hanging it.
        for (int i = 0; i < Patience && !player(); i++)
            Pass(0);
        // The run's own beginning wins over the server's place, but only if it is given.
        if (player() && run.FindChild("begin")) view->PlaceTargetAt(*player(), Beginning());
        for (int i = 0; i < Patience && player() && !player()->IsInWorld(); i++)
            Pass(0);
        (void)GameTime::Current()->SetDayFraction(Number("hour", 0, 0.8f));
        static_cast<WorldScene&>(view->Scene()).weather.Wish({.always = static_cast<int32_t>(Number("day", 0, 0))});
        // One second in steps of a sixtieth whatever the rate of the play, so that the plays begin
        // alike.
        for (int i = 0; i < 60; i++)  // he comes to stand
            Pass(1.0 / 60);
        return player() && player()->IsInWorld();
    }

    // On the ground, or on what stands there: he comes down a little.
    Position Beginning() const {
        constexpr float AboveAll = 1;
        Position place(LandCorner, Frame({Number("begin", 0, 0), Number("begin", 1, 0), 0}, {}));
        // The block is taken from the adjusted cell, and the place within it is then what the
        // height is read at.
        const auto land = place.AdjustToOutside() ? FetchData<LandBlock>(place.cellId | LandDefs::LandBlockIndex)
                                                  : RefHandle<LandBlock>();
        if (!land) return {};
        const Vector& origin = place.frame.origin;
        // The height is that of the vertex at or before the point, not blended between vertices. A
        // fourth number replaces the one metre added to it.
        place.frame.origin.z =
            Number("begin", 3, AboveAll) + land->HeightAt(static_cast<int32_t>(origin.x / LandDefs::VertexSpacing()),
                                                          static_cast<int32_t>(origin.y / LandDefs::VertexSpacing()));
        place.SetHeading(Heading(Number("begin", 2, 0)));
        return place;
    }

    void Draw(const char* folder) {
        view->PrepareFrame();
        frame->BeginFrame(RenderFrame::ClearAll);
        view->DrawFrame();
        (void)frame->EndFrame();
        // Drawn without being saved, so the view goes through its frames at the full rate between
        // pictures.
        if (!folder) return;
        char path[512];
        // Raised before use, so the first picture is 001.
        std::snprintf(path, sizeof(path), "%s/%03d.png", folder, ++pictures);
        (void)RenderStage::SavePicture(path);
    }

    // False when its time has not come.
    bool Do(const PFileNode& step, double time) {
        float when = 0;
        // Entries such as "begin" or "hour" are no steps. They count as done, so Play goes past
        // them.
        if (!step.ValueIs("at") || !step.GetChild(0) || !step.GetChild(0)->GetFloat(when)) return true;
        // The slack lets a time such as 0.1, which as a float lies a little above, fall on its own
        // frame.
        if (static_cast<double>(when) > time + 1e-4) return false;
        // Child 0 is the time; the acts follow it and are carried out in the order written.
        for (uint32_t i = 1; i < step.ChildCount(); i++) {
            const PFileNode& act = *step.GetChild(i);
            const PString what = act.GetChildString(0);
            float x = 0, y = 0;
            if (act.ValueIs("press") || act.ValueIs("release")) {
                uint32_t action = 0;
                if (!actions->NameToValue(what, action)) std::fprintf(stderr, "there is no action %s\n", what.Text());
                InputActionDispatcher::Get()->OnInput(action, act.ValueIs("press"), 0, action, 0);
            } else if (act.ValueIs("mouse") && act.GetChild(0)->GetFloat(x) && act.GetChild(1)->GetFloat(y)) {
                InputActionDispatcher::Get()->OnMouseDelta(static_cast<int32_t>(x), static_cast<int32_t>(y));
            } else if (act.ValueIs("event")) {
                view->Camera().ApplySettings(FindDataIDByNameOfType(what, CameraSettings::Type), 1, view->Target());
            } else if (act.ValueIs("set")) {
                // The value is nested in the name, as in "set [ CameraDistance [ 8 ] ]", so it is
                // one level deeper than for the other acts.
                Set(what, act.GetChild(0)->GetChildString(0));
            }
        }
        return true;
    }

    static void Set(const PString& name, const PString& value) {
        for (const OptionRow& row : option_table::Rows) {
            Option* const option =
                name.AsView() == row.name ? Preferences::GetInstance()->FindOption(row.key) : nullptr;
            // Committed only if the option took the text. An unknown name changes nothing.
            if (option && option->SetValueFromText(value)) Preferences::GetInstance()->CommitOption(*option);
        }
    }

    const PFileNode& run;
    platform::StandingClock clock;
    ViewKeys viewKeys;
    DIDNameService names;
    ClientDatabase database;
    GameEventRegistry events;
    Makers makers;
    RefHandle<EnumMapper> actions;
    std::optional<RenderFrame> frame;
    std::optional<WorldView> view;
    std::vector<TapedMessage> server;
    size_t heard = 0;
    double hearsNext = 0;  // after the pause before it
    // Must stand before the router, which is built on it, since members are made in this order.
    ReceiverData received;
    GlueMessageRouter router{received};
    int pictures = 0;
};

int Show(Verb::Arguments arguments) {
    if (arguments.size() < 3) return Verb::Misused;
    PFileNode run;
    if (!PFileParser().ParseFile(run, arguments[1])) {
        std::fprintf(stderr, "%s cannot be read\n", arguments[1]);
        return 1;
    }
    // Nobody is there to press a button, so the text of a message box goes to stderr and is
    // answered with Ok.
    platform::SetBoxAnswerer([](std::u16string_view text, std::u16string_view, uint32_t) {
        std::fprintf(stderr, "%s\n", platform::ToUtf8(text).c_str());
        return platform::BoxAnswer::Ok;
    });
    Film film(run);
    if (!film.Begin()) {
        std::fprintf(stderr, "PROJECT_DAT names no folder with data files, or nothing can be drawn\n");
        return 1;
    }
    std::vector<Vector> first;
    for (size_t i = 2; i < arguments.size(); i++) {
        const double rate = std::strtod(arguments[i], nullptr);
        // Only the first rate gets the folder, so the others cannot write over its pictures.
        const std::vector<Vector> way = film.Play(rate, i == 2 ? arguments[0] : nullptr);
        if (i == 2) first = way;
        float farthest = 0;
        size_t where = 0;
        // Compares as many places as both have. The first play is compared with itself and gives
        // 0.
        for (size_t j = 0; j < std::min(way.size(), first.size()); j++) {
            const float away = (way[j] - first[j]).Length();
            // Has to come before "farthest" is raised, or the place would never be noted.
            if (away > farthest) where = j;
            farthest = std::max(farthest, away);
        }
        std::printf("%s frames a second: %zu places, at most %.3f m from the first way, after %.2f s\n", arguments[i],
                    way.size(), farthest, static_cast<double>(where + 1) / MarksASecond);
    }
    return 0;
}

const Verb film("film", "FOLDER RUN FRAMES_A_SECOND...: a recorded run of inputs as numbered pictures", Show);

}  // namespace
