// Effects as the picture shows them, with the sample's own descriptions.

#include "client/data/ClientDatabase.h"
#include "client/data/names/DIDNameService.h"
#include "client/data/text/StringTableInfo.h"
#include "client/render/effects/DecalManager.h"
#include "client/render/effects/EffectOptions.h"
#include "client/render/effects/ParticleAttractor.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/render/effects/StreakSet.h"
#include "client/render/frame/RenderFrame.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/ids/Languages.h"
#include "platform/StandingClock.h"
#include "tests/client/render/Device.h"
#include "tests/platform/Sandbox.h"

namespace {

constexpr uint32_t Cell = 1;

// Tests advance the game clock through Show and judge an effect by how many pixels it lights, so
// thresholds are loose and only an expected 0 is exact.
class EffectsTest : public DeviceTest {
protected:
    void SetUp() override {
        DeviceTest::SetUp();
        (void)platform::ReadEnvironment("PROJECT_DAT", earlierFolder);
        platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
        // GoogleTest runs TearDown even after a failed assertion here, so the steps there may meet
        // a fixture that is only partly set up, such as an empty frame.
        ASSERT_TRUE(names.Read(SAMPLE_DATA "/READONLY_DIDName.dat") && database.OpenDatFiles("vantor.dat", true));
        GameClock::Restart();
        Create();
        ASSERT_TRUE(frame.emplace().Init());
        ASSERT_TRUE(ParticleSystem::InitShared(*frame));
    }
    void TearDown() override {
        // The particle systems were initialised with the frame, so they are shut down while it
        // still exists.
        ParticleSystem::ShutdownAll();
        frame.reset();
        database.FlushCaches();
        DeviceTest::TearDown();
        platform::WriteEnvironment("PROJECT_DAT", earlierFolder.c_str());
    }
    static DataID IdOf(const char* name, uint32_t type) {
        const DataID id = FindDataIDByNameOfType(name, type);
        EXPECT_NE(id, 0u) << name;
        return id;
    }
    // This Position names a cell, unlike a default Position(), which the tests use for a place
    // outside the world.
    static Position At(const Vector& place) { return {Cell, Frame(place, {})}; }

    // Draws a frame so much later, and answers how many of its pixels are not black.
    template <class Draw>
    size_t Show(double seconds, const Draw& draw) {
        // The clock moves before the frame begins, so everything that draw does already sees the
        // new time.
        GameClock::AdvanceTo(GameClock::GameTime() + seconds);
        frame->BeginFrame(RenderFrame::ClearAll);
        frame->SetCameraPosition(At({0, -4, 0}));
        RenderDevice::Get()->SetAmbientColor({1, 1, 1, 1});
        draw();
        EXPECT_TRUE(frame->EndFrame());
        // A pixel counts once a colour channel reaches 16: 0x0F0F0F passes for black and 0x100000
        // does not. Alpha is ignored.
        return static_cast<size_t>(
            std::ranges::count_if(BackBuffer(), [](uint32_t pixel) { return (pixel & 0xF0F0F0) != 0; }));
    }

    std::optional<RenderFrame> frame;

private:
    platform::StandingClock clock;
    std::string earlierFolder;
    DIDNameService names;
    ClientDatabase database;
};

TEST_F(EffectsTest, SmokeOutlivesWhatMadeIt) {
    const DataID id = IdOf("chimney_smoke.psdesc", ParticleEmitterDesc::Type);
    RefHandle<ParticleSystem> smoke = ParticleSystem::Acquire(id, true);
    ASSERT_TRUE(smoke);
    EXPECT_FALSE(ParticleSystem::Acquire(0, true));
    // Once the handle is released, nothing places the smoke any more and only UpdateAll keeps it
    // going; the later counts rely on that.
    const auto draw = [&] {
        if (smoke) smoke->Place(frame->FrameNumber(), At({}));
        ParticleSystem::UpdateAll(*frame);
    };
    (void)Show(1, draw);  // by which its buffers have grown
    EXPECT_GT(Show(1, draw), 100u);
    const uint32_t living = smoke->LiveParticles();
    // The last Show already placed the smoke under this frame number, so a second Place must not
    // advance it again.
    smoke->Place(frame->FrameNumber(), At({}));
    EXPECT_EQ(smoke->LiveParticles(), living) << "it goes on once a frame";
    (void)Show(0.1, draw);
    smoke.Release();
    EXPECT_GT(Show(1, draw), 100u);
    EXPECT_GT(Show(1, draw), 0u);
    EXPECT_EQ(Show(20, draw), 0u) << "the last of it is gone";

    // Acquired with false and placed without a cell, the same effect must vanish as soon as its
    // handle is released, where the one acquired with true lingered.
    smoke = ParticleSystem::Acquire(id, false);
    smoke->Place(frame->FrameNumber(), Position());
    smoke.Release();
    EXPECT_EQ(Show(1, draw), 0u) << "what scenes of the interface had goes with them";
    EXPECT_FALSE(ParticleSystem::PlayAt(id, At({}))) << "it would never end";
    // One unit in front of the camera, which Show puts at y = -4.
    EXPECT_TRUE(ParticleSystem::PlayAt(IdOf("step_dust.psdesc", ParticleEmitterDesc::Type), At({0, -3, 0})));
    (void)Show(0.02, draw);
    EXPECT_GT(Show(0.2, draw), 20u);
    EXPECT_EQ(Show(3, draw), 0u);
}

TEST_F(EffectsTest, OneSystemStandsInManyPlaces) {
    const DataID id = IdOf("torch_fire.psdesc", ParticleEmitterDesc::Type);
    const RefHandle<ParticleEmitterDesc> fire = FetchData<ParticleEmitterDesc>(id);
    // The description is changed before the first Acquire, so that the system built from it sees
    // the change. Triangles and quads then share one system, which must draw both.
    fire->followsFrame = 0;
    fire->emitters[0].verticesPerParticle = 3;  // the flames; the embers stay quads, which come first
    const RefHandle<ParticleSystem> torch = ParticleSystem::Acquire(id, true),
                                    other = ParticleSystem::Acquire(id, true);
    EXPECT_EQ(torch, other);
    // The flag is part of what identifies a shared system: the same id with false gives another
    // one.
    EXPECT_NE(ParticleSystem::Acquire(id, false), torch);
    // Places the one system several times within a single frame, followed by one UpdateAll for all
    // of them.
    const auto seenAt = [&](const std::vector<Vector>& places, float scale) {
        return Show(0.1, [&] {
            for (const Vector& each : places)
                torch->Place(frame->FrameNumber(), At(each), Vector{scale, scale, scale});
            ParticleSystem::UpdateAll(*frame);
        });
    };
    (void)seenAt({{0, 0, 0}}, 2);
    const auto one = static_cast<double>(seenAt({{-1.5f, 0, -0.5f}}, 2));
    EXPECT_GT(one, 50);
    // Two places far enough apart not to overlap should light about twice the pixels; anything
    // from 1.5 to 2.5 times passes, since the flames change between frames.
    EXPECT_NEAR(static_cast<double>(seenAt({{-1.5f, 0, -0.5f}, {1.5f, 0, -0.5f}}, 2)) / one, 2, 0.5);
    // With the camera at y = -4 these are distances of 104 and 144, so the limit of sight lies
    // between them. The scale of 90 keeps the fire large enough that smallness cannot explain the
    // 0.
    EXPECT_GT(seenAt({{0, 100, 0}}, 90), 20u);
    EXPECT_EQ(seenAt({{0, 140, 0}}, 90), 0u) << "nobody sees it so far away";
}

TEST_F(EffectsTest, RibbonsFadeBehindWhatMoves) {
    StreakSet set;
    Streak& ribbon = set.AddStreak({.left = {0, 0, 0}, .right = {0, 0, 1}, .fadeTime = 0.5f, .segmentLength = 1});
    // Attach has to come before Update in each frame, because a ribbon without a place for the
    // current frame is not drawn.
    const auto move = [&](double seconds, float x) {
        return Show(seconds, [&] {
            ribbon.Attach(frame->FrameNumber(), At({x, 0, -0.5f}));
            set.Update();
            set.Draw(*frame);
        });
    };
    (void)move(0.01, -1.5f);
    // From x = -1.5 the ribbon starts with two cross sections. Half a metre on there are still
    // two, and at -0.5, a full segmentLength from the start, a third appears.
    EXPECT_EQ(ribbon.CrossSections().size(), 2u);
    (void)move(0.05, -1);
    EXPECT_EQ(ribbon.CrossSections().size(), 2u);
    const size_t seen = move(0.05, -0.5f);
    EXPECT_EQ(ribbon.CrossSections().size(), 3u) << "a piece for each metre";
    EXPECT_GT(seen, 50u);
    EXPECT_GT(move(0.05, 1.5f), seen);
    (void)move(0.1, 1.5f);
    // The first section was laid 0.05 + 0.05 + 0.05 + 0.1 = 0.25 s ago, half of fadeTime. The
    // alpha is 0.25 and not 0.5, the square of the half that remains.
    EXPECT_NEAR(ribbon.CrossSections()[0].alpha, 0.25f, 0.01f) << "half of its time has passed";
    EXPECT_EQ(Show(0.01,
                   [&] {
                       set.Update();
                       set.Draw(*frame);
                   }),
              0u)
        << "nobody says where it is";
    EXPECT_GT(move(0.01, 1.5f), 50u) << "it is there again";
    // Five seconds is far beyond fadeTime, so a ribbon that is attached but stands still has
    // nothing left to show.
    EXPECT_EQ(move(5, 1.5f), 0u);
    EXPECT_TRUE(set.RemoveStreak(&ribbon));
    EXPECT_FALSE(set.RemoveStreak(nullptr));
}

// A roof whose ridge leads north.
struct Roof final : MarkedGround {
    void CollectTriangles(const Position&, float, std::vector<GroundTriangle>& out) const override {
        const Vector ridge[] = {{0, -9, 0}, {0, 9, 0}}, left[] = {{-9, -9, -4.5f}, {-9, 9, -4.5f}},
                     right[] = {{9, -9, -4.5f}, {9, 9, -4.5f}};
        // The surface is z = -|x| / 2, whatever position and radius are asked for. The fifth
        // triangle is the first one with its corners reversed, so it faces down; projecting it too
        // would cover that part of the left slope twice.
        out = {{{left[0], ridge[0], ridge[1]}},
               {{left[0], ridge[1], left[1]}},
               {{ridge[0], right[0], right[1]}},
               {{ridge[0], right[1], ridge[1]}},
               {{ridge[1], ridge[0], left[0]}}};
    }
};

TEST_F(EffectsTest, MarksFollowTheGround) {
    const Roof roof;
    DecalManager marks;
    DecalRequest request{.materialId = IdOf("footprint.mi", MaterialInstance::Type), .lifetime = 10, .size = {4, 4, 3}};
    EXPECT_FALSE(marks.CreateDecal(At({}), request)) << "there is no ground";
    marks.SetGround(&roof);
    EXPECT_FALSE(marks.CreateDecal(Position(), request));
    // The ground lies at z = 0 and below, out of reach of a mark 3 deep placed 5 above it.
    EXPECT_FALSE(marks.CreateDecal(At({0, 0, 5}), request)) << "it hangs in the air";
    EXPECT_TRUE(marks.CreateDecal(At({}), request));

    std::vector<GroundTriangle> ground;
    roof.CollectTriangles(At({}), 1, ground);
    // The box is centred on the ridge and measures 2 along x, 1 along y and 3 in depth, so x runs
    // from -1 to 1, y from -0.5 to 0.5, and u and v each from 0 to 1.
    const std::vector<DecalVertex> pieces = decal_builder::Project({{}, {0, 0, 1}, {1, 0, 0}, {2, 1, 3}}, ground);
    float area = 0;
    for (size_t i = 0; i < pieces.size(); i += 3) {
        // Half the length of the cross product of two edges is the area of a triangle.
        area += (pieces[i + 1].place - pieces[i].place).Cross(pieces[i + 2].place - pieces[i].place).Length() / 2;
        for (size_t k = i; k < i + 3; k++) {
            EXPECT_NEAR(pieces[k].place.z, -std::fabs(pieces[k].place.x) / 2, 1e-5) << "it lies on the roof";
            EXPECT_NEAR(pieces[k].u, pieces[k].place.x / 2 + 0.5f, 1e-5);
            EXPECT_NEAR(pieces[k].v, 0.5f - pieces[k].place.y, 1e-5);
        }
    }
    // Seen from above the mark covers 2 x 1, and the slope stretches each unit of x to sqrt(1 +
    // 0.25), which gives about 2.236.
    EXPECT_NEAR(area, 2 * std::sqrt(1.25f), 1e-4) << "all of it, and nothing twice";

    // Fades shorten with the lifetime: a mark of 10 s is at half strength 0.5 s before its end,
    // one of 1 s only 0.1 s before.
    const struct {
        double age, lifetime;
        float alpha;
    } moments[] = {{0, 10, 0},  {0.25, 10, 1},   {8, 10, 1},    {9.5, 10, 0.5f},
                   {10, 10, 0}, {0.05, 1, 0.5f}, {0.9, 1, 0.5f}};
    for (const auto& [age, lifetime, alpha] : moments)
        EXPECT_NEAR(DecalManager::AlphaAt(age, lifetime), alpha, 1e-5) << age << " of " << lifetime;

    request.isForOnePicture = 1;
    EXPECT_TRUE(marks.CreateDecal(At({}), request));
    const auto draw = [&] {
        // Marks darken what is below them, which would not show on the black that BeginFrame
        // leaves, so the target is cleared to white.
        RenderDevice::Get()->Clear(RenderDevice::ClearTarget, {1, 1, 1, 1}, 1);
        frame->SetCameraPosition(At({0, -2, 1.2f}));
        // Expiry runs before drawing, so the mark for one picture is still counted after its first
        // frame and goes at the start of the next.
        marks.ExpireAll();
        marks.Draw(*frame);
    };
    (void)Show(0, draw);
    // The lasting mark and the one for a single picture; the refused requests above left nothing
    // behind.
    EXPECT_EQ(marks.Count(), 2u);
    (void)Show(1, draw);
    EXPECT_EQ(marks.Count(), 1u);
    // The lasting mark is now 1 s old and at full strength. In the frame before, its age was 0 and
    // its alpha 0.
    EXPECT_LT((BackBuffer()[112 * Width + 80] & 255), 255u) << "it darkens the ground";
    (void)Show(10, draw);
    EXPECT_EQ(marks.Count(), 0u);
}

TEST_F(EffectsTest, AttractorsCountWhileTheyMove) {
    // Two limits apply. It needs leastMoves calls of MoveTo, even to the same place, and it lapses
    // when the number passed to IsActive runs more than 2 ahead of the last move: 4 - 2 still
    // holds, 5 - 2 does not.
    ParticleAttractor walker(At({}), {.lifetime = 5, .leastMoves = 2});
    EXPECT_FALSE(walker.IsActive(1));
    walker.MoveTo(At({}), 1);
    EXPECT_FALSE(walker.IsActive(1));
    walker.MoveTo(At({}), 2);
    EXPECT_TRUE(walker.IsActive(4));
    EXPECT_FALSE(walker.IsActive(5));
    GameClock::AdvanceTo(GameClock::GameTime() + 6);
    // By number this would still be active, but 6 s have passed and the lifetime is 5.
    EXPECT_FALSE(walker.IsActive(2));
}

class EffectOptionsTest : public Sandbox {};

TEST_F(EffectOptionsTest, SurviveARestart) {
    SetVariable("PROJECT_DAT", SAMPLE_DATA);
    ClientDatabase database;
    ASSERT_TRUE(database.OpenDatFiles("vantor.dat", true) && database.OpenLocalDat(language::English));
    // Stands in for a new start of the program: fresh Preferences on the same file, so whatever
    // SaveAll wrote is there for the options declared next.
    const auto restart = [this] {
        Preferences::Destroy();
        Preferences::Create();
        EXPECT_TRUE(Preferences::GetInstance()->SetFilePath(PString(In("Preferences.ini"))));
        return effect_options::Declare();
    };
    const auto valueOf = [](const OptionRow& row) {
        return Preferences::GetInstance()->FindOption(row.key)->GetValueText();
    };
    EXPECT_FALSE(restart()) << "the language is not known";
    ASSERT_TRUE(LoadStringTableInfo());
    ASSERT_TRUE(restart());
    // This reference belongs to the current Preferences and is invalid after the next restart,
    // which is why later values are looked up through valueOf.
    Option& amount = *Preferences::GetInstance()->FindOption(OptionNamed("GoreAmount").key);
    EXPECT_EQ(amount.GetValueText(), "Normal");
    enum : uint32_t { Fun = 1, Low = 3, Green = 1, Red = 2 };
    EXPECT_TRUE(IsGoreWanted(Low, Red));
    EXPECT_FALSE(IsGoreWanted(Low, Green));
    EXPECT_FALSE(IsGoreWanted(Fun, 0)) << "that is instead of blood";
    EXPECT_TRUE(amount.SetValueFromText("Low"));
    EXPECT_TRUE(Preferences::GetInstance()->FindOption(OptionNamed("FootStepParticles").key)->SetValueFromText("0"));
    // Declaring again must keep the values just set, or the file saved next would hold the
    // defaults.
    EXPECT_TRUE(effect_options::Declare()) << "once more changes nothing";
    EXPECT_TRUE(Preferences::GetInstance()->SaveAll());
    ASSERT_TRUE(restart());
    EXPECT_EQ(valueOf(OptionNamed("GoreAmount")), "Low");
    EXPECT_EQ(valueOf(OptionNamed("GoreHue")), "Red");
    EXPECT_EQ(valueOf(OptionNamed("FootStepParticles")), "0");

    SetGoreAmountOverride(2);  // as some countries have it
    ASSERT_TRUE(restart());
    EXPECT_EQ(valueOf(OptionNamed("GoreAmount")), "None") << "what is not offered cannot come from the file";
    // The override outlasts the Preferences, as the restart above relies on, so it is put back for
    // the tests that follow.
    SetGoreAmountOverride(0);
    Preferences::Destroy();
    UnloadStringTableInfo();
}

}  // namespace
