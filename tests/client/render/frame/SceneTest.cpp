// Scenes of the interface, the sun's flare, and shadows.

#include <gmock/gmock.h>

#include "client/render/frame/RenderFrame.h"
#include "client/render/frame/ScreenRect.h"
#include "client/render/frame/SunFlare.h"
#include "core/GameClock.h"
#include "core/config/ChoiceOption.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "tests/client/render/geometry/Scene.h"

namespace {

using testing::ElementsAre;

// Balls, each of which knows its number.
struct Balls final : SceneModelMaker {
    // Records what a scene does to its model, so that tests can read placement, scale and time
    // back. It draws with the buffers and material of the Balls it came from, which must outlive
    // it.
    struct Ball final : SceneModel {
        Ball(Balls& in, InstanceID ofId) : all(in), id(ofId) {}
        void SetFrame(const Frame& placement) override { frame = placement; }
        void SetScale(const Vector& newScale) override { scale = newScale; }
        void Animate(double seconds) override { age += seconds; }
        void Draw(RenderFrame& picture) override {
            picture.SetWorldMatrix(frame.ToMatrix());
            EXPECT_TRUE(all.vertices.DrawIndexed(all.indices, {.material = all.material}));
            // Adding 1 to the low twelve bits of the instance keeps the id from being 0, even for
            // InstanceID::Null.
            picture.pick.AddGeometry(picture, all.vertices, all.indices,
                                     {.id = 1 + (static_cast<uint64_t>(id) & 0xFFF)});
        }
        Balls& all;
        const InstanceID id;
        Frame frame;
        Vector scale;
        double age = 0;
    };
    Balls() {
        SceneTest::FillSphere(vertices, indices);
        MaterialLayer& layer = material.layers.emplace_back(MakeScreenLayer({}, false));
        layer.depthCompare = platform::Compare::LessEqual;
        layer.writesDepth = 1;
    }
    // Model 666 stands for one that cannot be made and yields null. The caller owns the ball that
    // is returned.
    std::unique_ptr<SceneModel> CreateModel(DataID model, InstanceID instance) override {
        if (model == 666) return nullptr;
        auto ball = std::make_unique<Ball>(*this, instance);
        last = ball.get();
        return ball;
    }
    VertexBuffer vertices;
    IndexBuffer indices;
    Material material;
    // Points at the ball made most recently without owning it, so it is valid only while that
    // ball's element lives.
    Ball* last = nullptr;
};

class UISceneTest : public SceneTest {};

TEST_F(UISceneTest, ElementsAreMadeShownPickedAndMoved) {
    // The clock is set up before any element exists, since movement and animation are measured in
    // game time.
    GameClock::Init();
    GameClock::Update();
    Create();
    {
        RenderFrame frame;
        ASSERT_TRUE(frame.Init());
        Balls balls;
        UISceneCache cache(balls);
        RefHandle<UIScene> scene = MakeRef<UIScene>();
        scene->SetID(0x21000005);
        EntityDesc ball;
        ball.kind = scene_element::Model;
        ball.frame.origin = {0, 9, 0};
        scene->descriptions.push_back(ball);
        scene->descriptions.emplace_back().kind = scene_element::Camera;

        // As it is stored.
        std::vector<uint8_t> bytes(4096);
        // The buffer is larger than needed and is cut down to what was written, so that reading
        // starts from the stored bytes alone.
        PackCursor out = PackCursor::ToPack(bytes);
        ASSERT_TRUE(scene->Serialize(out));
        bytes.resize(static_cast<size_t>(out.Position()));
        std::array<uint32_t, 4> words;
        std::memcpy(words.data(), bytes.data(), sizeof words);
        EXPECT_THAT(words, ElementsAre(0x21000005, 2, 0x12, scene_element::Model))
            << "things are stored as entities are";
        const RefHandle<UIScene> read = MakeRef<UIScene>();
        PackCursor in = PackCursor::ToUnPack(bytes);
        ASSERT_TRUE(read->Serialize(in));
        ASSERT_EQ(read->descriptions.size(), 2u);
        // Reading restores descriptions only; the models come into being here, through the makers
        // of the cache.
        ASSERT_TRUE(read->CreateElements(cache.Makers()));
        // The description is used again for another ball, now in front of the stored one at 9
        // north. It is not among the stored descriptions and joins the scene as a finished
        // element.
        ball.frame.origin = {0, 5, 0};
        ball.scale = {1, 1, 2};
        std::unique_ptr<UISceneElement> moving = UISceneElement::Create(ball, cache.Makers());
        // The way from 5 to 25 north takes 10 seconds; the checks further down look at its middle
        // and its end.
        moving->MoveTo(Frame({0, 25, 0}, {}), 10);
        read->AddElement(std::move(moving));
        EXPECT_EQ(balls.last->scale.z, 2);
        auto eye = std::make_unique<CameraElement>();
        // The camera that was read has been given no id, so the view finds this one by its number.
        eye->SetId(7);
        read->AddElement(std::move(eye));
        read->AddElement(std::make_unique<LightElement>());
        cache.Add(read);

        SceneView view(cache, frame.overlay, 1);
        // The middle of the view is at (70 + 40, 50 + 30) = (110, 80), where the balls appear. The
        // pick rectangle is in screen pixels and lies around that place.
        view.SetRect(70, 50, 80, 60);
        view.sceneId = 0x21000005;
        view.cameraId = 7;
        // The request is made before the frame and answered while the scene is drawn, so the
        // results are read after EndFrame.
        read->RequestPick({109, 79, 112, 82}, 0);
        frame.BeginFrame(RenderFrame::ClearAll);
        ASSERT_TRUE(frame.EndFrame());
        std::vector<uint64_t> ids;
        for (const PickEntry& each : read->PickResults())
            ids.push_back(each.id);
        EXPECT_THAT(ids, ElementsAre(2, 1)) << "the second ball is nearer";
        EXPECT_FALSE(frame.lights.GetLight(0)) << "the scene's lamp shines on what comes next";
        const std::vector<uint32_t> picture = BackBuffer();
        EXPECT_NE(picture[80 * Width + 110] & 0xFFFFFF, 0u);
        EXPECT_EQ(picture[10 * Width + 80] & 0xFFFFFF, 0u);
        // Half the size, 40 by 30, is pushed off the screen, which brings the middle of the scene
        // to pixel (0, 0).
        view.SetPosition(-40, -30);
        frame.BeginFrame(RenderFrame::ClearAll);
        ASSERT_TRUE(frame.EndFrame());
        EXPECT_NE(BackBuffer()[0] & 0xFFFFFF, 0u) << "half of it is still on the screen";
        EXPECT_EQ(BackBuffer()[80 * Width + 110] & 0xFFFFFF, 0u);

        GameClock::AdvanceTo(GameClock::GameTime() + 5);
        // Elements catch up with the clock here, without being drawn: after 5 of 10 seconds the
        // ball is halfway, at 15.
        cache.RestoreAll();
        EXPECT_NEAR(balls.last->frame.origin.y, 15, 0.5);
        EXPECT_NEAR(balls.last->age, 5, 0.5);
        GameClock::AdvanceTo(GameClock::GameTime() + 9);
        cache.RestoreAll();
        // Some 14 seconds have passed by now, more than the way takes, so the ball must stop
        // exactly at its goal and not run past it.
        EXPECT_EQ(balls.last->frame.origin.y, 25);

        UIScene broken;
        ball.sourceId = 666;
        broken.descriptions = {ball};
        // CreateModel returns null for 666, and one element that cannot be made lets the whole
        // call fail.
        EXPECT_FALSE(broken.CreateElements(cache.Makers()));
        broken.descriptions = {EntityDesc()};
        EXPECT_FALSE(broken.CreateElements(cache.Makers())) << "of no kind";
        EXPECT_TRUE(cache.Remove(0x21000005));
        EXPECT_FALSE(cache.Remove(0x21000005));
        // Taking the full number of ids succeeds only if none is still in use. The scene is still
        // referenced here, so its removal from the cache has to free its elements' ids, and the
        // failed scenes may keep none.
        for (uint32_t i = 0; i < SceneInstanceIds::Count; i++)
            ASSERT_NE(cache.Makers().ids.Take(), InstanceID::Null) << "all ids came back";
        EXPECT_EQ(cache.Makers().ids.Take(), InstanceID::Null);
    }
}

TEST_F(UISceneTest, OneThatOutlivesItsCacheHoldsNothing) {
    GameClock::Init();
    Create();
    // Declared before the cache, which refers to it as its maker and must go first.
    Balls balls;
    const RefHandle<UIScene> scene = MakeRef<UIScene>();
    scene->descriptions.emplace_back().kind = scene_element::Model;
    {
        UISceneCache cache(balls);
        ASSERT_TRUE(scene->CreateElements(cache.Makers()));
        auto eye = std::make_unique<CameraElement>();
        eye->SetId(7);
        scene->AddElement(std::move(eye));
        cache.Add(scene);
    }
    // The cache owns the id pool its elements were made with, so it must empty its scenes as it
    // goes. A camera still found here would belong to a pool that is gone.
    EXPECT_EQ(scene->FindById(7), nullptr);
}

TEST_F(UISceneTest, TheFlareFadesWhenSomethingHidesTheSun) {
    GameClock::Init();
    Create();
    RenderFrame frame;
    ASSERT_TRUE(frame.Init());
    Balls balls;
    Balls::Ball ball(balls, InstanceID::Null);
    SunFlare flare;
    // An element without a texture id, or of size 0, is refused.
    EXPECT_FALSE(flare.AddElement(0.5f, 0, 1));
    EXPECT_FALSE(flare.AddElement(0.5f, 0x40000001, 0));
    ASSERT_TRUE(flare.AddElement(0.5f, 0x40000001, 0.2f));
    // Draws three frames a second of game time apart, which leaves room for the answer of the
    // visibility test to arrive and for the fade to finish. The ball goes before the flare, as its
    // depth has to be there when the flare tests the sun's place.
    const auto shine = [&](bool isHidden) {
        for (int i = 0; i < 3; i++) {
            GameClock::Update();  // however long the last picture took
            GameClock::AdvanceTo(GameClock::GameTime() + 1);
            frame.BeginFrame(RenderFrame::ClearAll);
            frame.SetCameraPosition({});
            if (isHidden) ball.Draw(frame);
            flare.Draw(frame, {0, 100, 0}, true);
            EXPECT_TRUE(frame.EndFrame());
        }
        return flare.Intensity();
    };
    // The ball stands at 5 north on the line from the eye to the sun at 100 north, so it covers
    // the place that is tested.
    ball.frame.origin = {0, 5, 0};
    EXPECT_EQ(shine(false), 1);
    EXPECT_EQ(shine(true), 0);
    EXPECT_EQ(shine(false), 1);
    EXPECT_EQ(BackBuffer()[60 * Width + 80] & 0xFFFFFF, 0u) << "the test itself is not seen";
    frame.SetBlending(true);
    EXPECT_EQ(shine(true), 0);
    EXPECT_EQ(shine(false), 1) << "the world is drawn elsewhere then";
    // The intensity was 1 before the capture and must stay there, so that the tiles of one picture
    // match.
    ASSERT_TRUE(frame.BeginCapture(2, 2));
    shine(false);
    EXPECT_EQ(flare.Intensity(), 1) << "nothing is looked up in the tiles of a picture";
    (void)frame.EndCapture();
}

// Throws a shadow on what lies behind it.
struct Caster final : SceneModel {
    explicit Caster(int& ofDraws) : draws(ofDraws) {}
    void SetFrame(const Frame&) override {}
    void Draw(RenderFrame&) override { draws++; }
    // Sets its own world matrix at 5 north, as SetFrame ignores placements; AddShadowCaster takes
    // the volume in the model's own space.
    bool AddShadow(RenderFrame& picture) override {
        Matrix4 place;
        place.SetTranslation(0, 5, 0);
        picture.SetWorldMatrix(place);
        return picture.shadows.AddShadowCaster(picture,
                                               [](const Vector&, ShadowVolumes::Volume& out) { FillBox(out); });
    }
    // The bits of i choose the corner: i = 5 is binary 101, so {1, -1, 1}. The 36 indices make 12
    // triangles, two for each side, and leave no gap; counting entries and exits works only on a
    // closed volume.
    static void FillBox(ShadowVolumes::Volume& out) {
        for (int i = 0; i < 8; i++)
            out.vertices.push_back({i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f});
        out.indices = {0, 1, 4, 1, 5, 4, 1, 3, 5, 3, 7, 5, 3, 2, 7, 2, 6, 7,
                       2, 0, 6, 0, 4, 6, 4, 5, 6, 5, 7, 6, 0, 2, 1, 1, 2, 3};
    }
    // Refers to the test's counter, since the caster itself is handed over to the scene.
    int& draws;
};

TEST_F(UISceneTest, ThingsInScenesThrowShadowsOnOthers) {
    GameClock::Init();
    // Preferences must exist before an option is looked up, and they are destroyed after the frame
    // and its shared resources are gone.
    Preferences::Create();
    ChoiceOption shadows(OptionNamed("DynamicObjectShadows"));
    Create();
    {
        RenderFrame frame;
        ASSERT_TRUE(frame.Init());
        Balls balls;
        UISceneCache cache(balls);
        UIScene scene;
        int draws = 0, particles = 0;
        frame.SetParticles([&] { particles++; });
        auto ball = balls.CreateModel(1, InstanceID::Null);
        // The ball has its centre in the middle of the caster's box, which reaches from 4 to 6
        // north, so its visible front lies within the shadow volume.
        ball->SetFrame(Frame({0, 5, 0}, {}));
        scene.AddElement(
            std::make_unique<ModelElement>(std::make_unique<Caster>(draws), InstanceID::Null, cache.Makers().ids));
        scene.AddElement(std::make_unique<ModelElement>(std::move(ball), InstanceID::Null, cache.Makers().ids));
        auto eye = std::make_unique<CameraElement>();
        eye->SetId(7);
        scene.AddElement(std::move(eye));
        // Returns the blue channel of the middle pixel, where the ball is seen. The scene is drawn
        // directly, through camera 7, without a cache or view.
        const auto brightness = [&] {
            frame.BeginFrame(RenderFrame::ClearAll);
            scene.Draw(frame, 7);
            EXPECT_TRUE(frame.EndFrame());
            return BackBuffer()[60 * Width + 80] & 255;
        };
        EXPECT_EQ(brightness(), 255u) << "the player wants none";
        EXPECT_EQ(draws, 1);
        shadows.Select(2);
        // The shadow takes a quarter of the light away: 255 × 0.75 is about 191.
        EXPECT_NEAR(static_cast<int>(brightness()), 191, 2);
        EXPECT_EQ(draws, 2) << "it is seen itself, behind its shadow";
        // Particles are drawn once with the scene in either frame, with shadows or without.
        EXPECT_EQ(particles, 2);
    }
    RenderDevice::ReleaseFrameResources();
    Preferences::Destroy();
}

TEST_F(UISceneTest, VolumesDarkenWhatLiesWithin) {
    Preferences::Create();
    Create();
    {
        RenderFrame frame;
        Balls balls;
        VertexBuffer wall;
        IndexBuffer corners;
        FillQuadIndices(corners);
        ASSERT_TRUE(frame.Init() && FillQuad(wall, {-20, 20}, {20, -20}, 1, 1));
        const ShadowVolumes::Build box = [](const Vector&, ShadowVolumes::Volume& out) { Caster::FillBox(out); };
        const auto draw = [&] {
            // The last color sets how dark shadows are; with 0.5 in its channels, white falls to
            // 255 × 0.5, about 128.
            frame.lights.SetSunLight({0, 0, -1}, {1, 1, 1, 1}, 1, {1, 1, 1, 1}, {0.5f, 0.5f, 0.5f, 1});
            frame.BeginFrame(RenderFrame::ClearAll);
            frame.SetCameraPosition({});
            Matrix4 place;
            place.SetTranslation(0, 5, 0);  // the wall goes through the middle of the volume
            frame.SetWorldMatrixAsIs(place);
            EXPECT_TRUE(wall.DrawIndexed(corners, {.material = balls.material}));
            // The box reaches from 4 to 6 north and the wall stands at 5, so the wall is within it
            // where the two meet.
            const bool isAdded = frame.shadows.AddShadowCaster(frame, box);
            // This box ends at 3 north. A line of sight enters and leaves it before the wall, so
            // its two sides must cancel out and darken nothing.
            place.SetTranslation(0, 2, 0);  // before the wall, and nothing in it
            frame.SetWorldMatrixAsIs(place);
            (void)frame.shadows.AddShadowCaster(frame, box);
            // Casters only collect their volumes; the darkening is done once, after the wall and
            // both volumes are there.
            frame.shadows.DrawStencilShadows(frame);
            EXPECT_TRUE(frame.EndFrame());
            return isAdded;
        };
        EXPECT_FALSE(draw()) << "the player wants none";
        EXPECT_EQ(BackBuffer()[60 * Width + 80] & 255, 255u);
        ChoiceOption shadows(OptionNamed("DynamicObjectShadows"));
        shadows.Select(2);
        EXPECT_TRUE(draw());
        EXPECT_NEAR(static_cast<int>(BackBuffer()[60 * Width + 80] & 255), 128, 2);
        // Thirty pixels to the right, and likewise near the upper edge, the wall lies outside the
        // first box and keeps its full brightness.
        EXPECT_EQ(BackBuffer()[60 * Width + 110] & 255, 255u);
        EXPECT_EQ(BackBuffer()[5 * Width + 80] & 255, 255u);

        frame.BeginFrame(RenderFrame::ClearAll);
        // A frame takes MostCasters volumes and refuses the next one with false, and the frame
        // still ends well.
        for (uint32_t i = 0; i < ShadowVolumes::MostCasters; i++)
            EXPECT_TRUE(frame.shadows.AddShadowCaster(frame, box));
        EXPECT_FALSE(frame.shadows.AddShadowCaster(frame, box));
        EXPECT_TRUE(frame.EndFrame());
        EXPECT_TRUE(frame.ripples.Get());
    }
    RenderDevice::ReleaseFrameResources();
    Preferences::Destroy();
}

}  // namespace
