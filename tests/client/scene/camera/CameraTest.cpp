// The camera around a figure that stands in no world: where it is wanted, and what events and options do to it.

#include <gtest/gtest.h>

#include "client/scene/camera/CameraManager.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/SceneObjects.h"
#include "core/config/FloatOption.h"
#include "core/config/OptionTable.h"
#include "core/ids/Actions.h"
#include "tests/client/scene/world/Somebody.h"
#include "tests/support/MemoryDatabase.h"

namespace {

// Drives a CameraManager frame by frame around a hero who is only a box with a place, and compares
// the resulting view with the geometry expected. The fixture is itself the list of objects that
// the loaded world points to, so the camera finds hero and other by their ids. Pass hands each
// computed view to the next frame, which makes the state of a test build up from one Pass to the
// next. Most expectations are offsets from the hero's feet; others concern effects added to the
// picture, the packed form of settings, and options committed through Preferences.
constexpr DataID Quake = 0x55000001;
constexpr InstanceID Hero = MakeInstanceId(InstanceKind::Local, 1), Other = MakeInstanceId(InstanceKind::Local, 2);
constexpr float Tall = 1.8f;

class Person final : public Somebody {
public:
    // The box reaches from the feet up to Tall, the height at which the camera aims by default.
    // The velocity is merely reported; a test has to move the person itself.
    explicit Person(const Vector& place)
        : Somebody(Position(0x00000001, Frame(place, {})), {{-0.3f, -0.2f, 0}, {0.3f, 0.2f, Tall}}) {}
    Vector GetVelocity() const override { return velocity; }
    void SetGaze(const Gaze& newGaze) override { gaze = newGaze; }
    // Without a neck it reports false, though `out` then holds the person's own place. The neck is
    // added along the world's axes and does not turn with the heading.
    bool FindHook(uint32_t, const Vector&, Position& out) const override {
        out = GetPosition();
        out.frame.origin += neck.value_or(Vector());
        return neck.has_value();
    }

    Vector velocity;
    Gaze gaze;
    std::optional<Vector> neck;
};

class CameraTest : public testing::Test, protected SceneObjects {
protected:
    CameraTest() {
        EXPECT_TRUE(LandDefs::SetMeasures({}) && LandDefs::SetWorldSize(4, 4));
        hero.emplace(Vector{50, 50, 10});
        // Twenty ahead of the hero along y, far enough that a view gone over to him cannot be
        // taken for the usual one.
        other.emplace(Vector{50, 70, 10});
        // Set before the camera gets its target, so that the id can be resolved from the first
        // call on.
        world.objects = this;
        Preferences::Create();
        camera.emplace();
        camera->SetTarget(Hero);
    }
    ~CameraTest() override {
        // The camera goes before the Preferences, with which its options may be registered.
        camera.reset();
        Preferences::Destroy();
    }
    IWorldObject* GetWorldObject(InstanceID id) override {
        return id == Hero ? &*hero : id == Other ? &*other : nullptr;
    }

    // Some time, in frames of that length. `act` is called before each.
    template <class Act>
    Position Pass(float seconds, float frame, Act&& act) {
        // Rounded, because the quotient of two floats can fall just below a whole number, and
        // cutting it off would lose a frame.
        for (int i = static_cast<int>(std::lround(seconds / frame)); i > 0; i--) {
            // Comes before the camera's step, so a hero moved here is seen at his new place in the
            // same frame.
            act(frame);
            view = camera->ComputeCamera(frame, view);
        }
        return view;
    }
    Position Pass(float seconds, float frame = 0.05f) {
        return Pass(seconds, frame, [](float) {});
    }
    // From the hero's feet.
    Vector Away() const { return hero->GetPosition().GetOffset(view); }

    MemoryDatabase database;
    LoadedWorld world;
    std::optional<Person> hero, other;
    std::optional<CameraManager> camera;
    Position view;
};

TEST_F(CameraTest, KeysChangeWhereItStands) {
    camera->RegisterOptions();
    Pass(2);
    // Distance 4.5 and pitch 0.25 put it 4.36 behind him and 1.8 + 1.11 = 2.91 above his feet.
    EXPECT_NEAR(Away().y, -4.5f * std::cos(0.25f), 0.01f) << "behind him, as the options say";
    EXPECT_NEAR(Away().z, Tall + 4.5f * std::sin(0.25f), 0.01f);

    const auto hold = [this](uint32_t action, float seconds) {
        camera->OnAction(action, 1);
        Pass(seconds);
        camera->OnActionEnd(action);
    };
    hold(action::VIEW_NEARER, 1);
    // One second multiplies the distance by 0.75, giving 3.375; it does not take away a fixed
    // length.
    EXPECT_NEAR(camera->Distance(), 4.5f * 0.75f, 0.001f);
    hold(action::VIEW_FARTHER, 60);
    // A minute is far more than needed and shows the upper limit. The pitch below is likewise held
    // until it stops, at 78.75 degrees.
    EXPECT_FLOAT_EQ(camera->Distance(), 160);
    hold(action::VIEW_UP, 5);
    EXPECT_FLOAT_EQ(camera->Pitch(), 1.3744467f);
    hold(action::VIEW_RESET, 2);
    hold(action::VIEW_RIGHT, 1);
    // The key turns by one radian a second, hence 57.3 degrees after one second from heading 0.
    EXPECT_NEAR(camera->GetViewHeading().GetDegrees(), DegreesPerRadian, 0.1f) << "one sees what was at the right";
    camera->SetFreeLook(true);
    for (int i = 0; i < 2; i++)
        hold(action::VIEW_RAISED, 1);
    EXPECT_NEAR(camera->GetViewHeading().GetDegrees(), DegreesPerRadian, 0.1f) << "up and down again";
    camera->SetFreeLook(false);

    hold(action::VIEW_FIRST_PERSON, 1);
    // The eyes are at nine tenths of his height, 1.62. The same action a second time leads back
    // out and restores the distance of 4.5, as it does for the view from overhead.
    EXPECT_NEAR(Away().z, 0.9f * Tall, 0.001f);
    hold(action::VIEW_FIRST_PERSON, 2);
    EXPECT_FLOAT_EQ(camera->Distance(), 4.5f);
    hold(action::VIEW_OVERHEAD, 2);
    EXPECT_GT(Away().z, 150);
    hold(action::VIEW_OVERHEAD, 2);
    EXPECT_FLOAT_EQ(camera->Distance(), 4.5f);
}

TEST_F(CameraTest, TakesTheSameWayHoweverManyFramesThereAre) {
    std::vector<Vector> ways[2];
    for (size_t i = 0; i < 2; i++) {
        const float frame = i == 0 ? 1.0f / 20 : 1.0f / 120;
        // Camera, hero and target are set anew, so that both runs begin alike and differ in frame
        // length alone.
        camera->Reset();
        hero->SetPosition(Position(0x00000001, Frame({50, 50, 10}, {})));
        camera->SetTarget(Hero);
        camera->RegisterOptions();
        view = camera->ComputeCamera(0, view, true);
        camera->OnAction(action::VIEW_CLOSE, 1);
        // He runs uphill, and the camera steps back; then he stands, and it returns.
        const auto run = [&](float seconds) {
            Position place = hero->GetPosition();
            place.frame.origin += hero->velocity * seconds;
            hero->SetPosition(place);
        };
        for (const float speed : {4.0f, 0.0f}) {
            // Four ahead and one up each second, and then standing still.
            hero->velocity = {0, speed, speed / 4};
            for (int mark = 0; mark < 40; mark++) {
                // Half a second into both the running and the standing part, so that mouse
                // movement is covered in either.
                if (mark == 5) camera->OnMouseLook(10, 5);
                // A tenth of a second is 2 frames of the long kind or 12 of the short, so marks
                // with the same number are taken at the same time.
                Pass(0.1f, frame, run);
                ways[i].push_back(Away());
            }
        }
        EXPECT_NEAR(camera->Rig().Distance(), 1.3f, 0.9f);
    }
    float farthest = 0;
    for (size_t i = 0; i < ways[0].size(); i++) {
        EXPECT_LT((ways[0][i] - ways[1][i]).Length(), 0.02f) << i;
        // Without this a camera that never moved would pass the comparison too.
        farthest = std::max(farthest, ways[0][i].HorizontalLength());
    }
    EXPECT_GT(farthest, 3) << "it did step back";
}

TEST_F(CameraTest, GoesOverToAnotherSightAndComesBack) {
    camera->RegisterOptions();
    const Position home = Pass(3);
    Position turned = other->GetPosition();
    // He faces another way than the hero. A forward direction equal to that at home thus shows
    // that the hero's side was chosen and not his own.
    turned.SetHeading(Heading(90));
    other->SetPosition(turned);
    camera->LookAt(Other, 3, 1);
    const Position begun = Pass(0.05f);
    EXPECT_LT(begun.Distance(home), 0.5f) << "it does not jump";
    EXPECT_TRUE(camera->IsLed());
    Pass(1);
    EXPECT_GT(view.Distance(home), 15);
    EXPECT_TRUE(view.frame.GetForward().IsEqual(home.frame.GetForward())) << "it sees him from the hero's side";
    const Position whole = view;
    // The other has no neck, so FindHook fails for him and the view stays as it was, within a
    // centimetre.
    camera->LookFromAndAt(Other, 1, 2, 3, 1);
    EXPECT_LT(Pass(0.5f).Distance(whole), 0.01f) << "he has no parts for a closer look";
    // With the half second before, 3.7 seconds have gone since the second call, more than the 3 it
    // asked for.
    Pass(3.2f);
    EXPECT_FALSE(camera->IsLed());
    EXPECT_LT(view.Distance(home), 0.1f);

    camera->SetFirstPerson(true);
    EXPECT_FALSE(camera->ShowsTarget());
    camera->LookFrom(Other, 3, 0);
    // In first person the hero is hidden from his own eyes, but he has to be drawn as soon as the
    // view is another's, and hidden again after it.
    EXPECT_TRUE(camera->ShowsTarget()) << "the other one sees him";
    Pass(5);
    EXPECT_FALSE(camera->ShowsTarget());
    camera->SetFirstPerson(false);

    camera->LookAt(Other, 60, 1);
    const Position there = Pass(2);
    // The lead would go on for a minute. The player's key ends it early, yet by way of a
    // transition: the next frame may move less than half a unit.
    camera->OnAction(action::VIEW_RESET, 1);
    EXPECT_LT(Pass(0.05f).Distance(there), 0.5f);
    Pass(2);
    EXPECT_FALSE(camera->IsLed()) << "the player wanted his own view back";
    EXPECT_LT(view.Distance(home), 0.1f);
}

TEST_F(CameraTest, SeesAllOfHimWhileItLooksAtAPart) {
    camera->RegisterOptions();
    Pass(2);
    const Vector usual = Away();
    camera->LookAtAnchor(60, 0.5f);
    Pass(1);
    EXPECT_TRUE(Away().IsEqual(usual)) << "he has no such part";
    hero->neck = {0, 0.1f, 1.5f};
    camera->LookAtAnchor(60, 0.5f);
    Pass(1);
    // The offset once kept from the top of his head is now kept from the neck: (0, -4.36, 1.11)
    // plus (0, 0.1, 1.5) gives (0, -4.26, 2.61) from his feet.
    EXPECT_TRUE((Away() - *hero->neck).IsEqual(usual - Vector{0, 0, Tall}));
    float time = 0, lowest = FLT_MAX, highest = 0;
    Pass(2, 0.02f, [&](float seconds) {
        // Two and a half swings a second, each 0.1 from lowest to highest. The camera may pass on
        // no more than a fifth of that.
        constexpr float Steps = 5 * std::numbers::pi_v<float>;
        hero->neck->z = 1.5f + 0.05f * std::sin(Steps * (time += seconds));
        lowest = std::min(lowest, Away().z);
        highest = std::max(highest, Away().z);
    });
    EXPECT_LT(highest - lowest, 0.02f) << "his steps do not shake the picture";

    camera->ReturnToTarget();
    camera->LookFromAnchor(60, 0.5f);
    Pass(1);
    // The direction stays the same but the distance is a third, 1.5 instead of 4.5.
    EXPECT_TRUE((Away() - *hero->neck).IsEqual((usual - Vector{0, 0, Tall}) / 3)) << "close behind the part";
    EXPECT_TRUE(view.frame.GetForward().IsEqual({0, 1, 0})) << "he looks ahead, and not down at himself";

    camera->ReturnToTarget();
    camera->SetFirstPerson(true);
    Pass(3);
    const Vector eyes = Away();
    camera->LookAtAnchor(60, 0.5f);
    Pass(1);
    // In first person a look at an anchor is not to move the eyes, even though the neck is there
    // to be found.
    EXPECT_TRUE(Away().IsEqual(eyes) && camera->IsInHead()) << "they do not sink into his neck";
}

TEST_F(CameraTest, EffectsAddUpAndEnd) {
    CameraSettings quake;
    quake.shakes = quake.changesFieldOfView = quake.colors = 1;
    quake.color = RGBAColor{1, 0.5f, 0, 0.5f};
    quake.amplitude = 20;
    quake.duration = 1;
    // No fading, so the quake is over as soon as its second has passed; 0.5 + 0.6 is just beyond
    // it.
    quake.fadeOutTime = 0;
    database.Put(Quake, quake);
    EXPECT_FLOAT_EQ(camera->FieldOfView(), 75);
    for (int i = 0; i < 2; i++)
        camera->ApplySettings(Quake, 1, Hero);
    Pass(0.5f);
    // Two quakes of 20 each make 105. The sum is counted from 65 and not from the 75 at rest, so
    // amplitudes are not simply added to the resting angle.
    EXPECT_FLOAT_EQ(camera->FieldOfView(), 65 + 40);
    EXPECT_FLOAT_EQ(camera->Effects().color.r, 1) << "no more than there is";
    EXPECT_FALSE(camera->ShakeOffset().IsNearZero());
    Pass(0.6f);
    EXPECT_FLOAT_EQ(camera->FieldOfView(), 75);
    EXPECT_TRUE(camera->ShakeOffset().IsNearZero());

    camera->ApplySettings(Quake, 1, Hero);
    Pass(0.5f);
    // Checked without another Pass: the colour has to be gone at once and not with the next
    // computed frame.
    camera->ClearEffects();
    EXPECT_EQ(camera->Effects().color.a, 0) << "also when no frame comes any more";

    quake.isForTargetOnly = 1;
    database.Put(Quake, quake);
    // Other is not the camera's target, so a quake meant for the target alone does nothing. The
    // NaN that follows is refused as well, or it would spoil the field of view for good.
    camera->ApplySettings(Quake, 1, Other);
    camera->ApplySettings(Quake, std::numeric_limits<float>::quiet_NaN(), Hero);
    Pass(0.1f);
    EXPECT_FLOAT_EQ(camera->FieldOfView(), 75);
}

TEST(CameraSettingsTest, OnlyWhatSaysSomethingTravels) {
    CameraSettings plain, told;
    told.fadeOutTime = 2;
    told.colors = 1;
    told.color = RGBAColor{1, 0, 0, 1};
    // Both sizes contain the fixed part; only the three fields that were told add to it.
    EXPECT_EQ(told.GetPackSize(), plain.GetPackSize() + 12);
    std::vector<uint8_t> bytes(told.GetPackSize());
    told.Pack(bytes);
    CameraSettings read;
    // Set beforehand to show that reading puts fields that are absent back to their defaults, and
    // does not leave old values standing.
    read.blurs = 1;
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    ASSERT_TRUE(read.Serialize(cursor));
    EXPECT_FLOAT_EQ(read.fadeOutTime, 2);
    EXPECT_EQ(read.color.ToARGB(), 0xFFFF0000);
    EXPECT_EQ(read.blurs, 0u) << "what was not told is as in the beginning";
    // With the last four bytes missing, Serialize has to report failure and not read past the end.
    bytes.resize(bytes.size() - 4);
    PackCursor shorter = PackCursor::ToUnPack(bytes);
    EXPECT_FALSE(read.Serialize(shorter));
}

TEST_F(CameraTest, FourteenOptionsReachCameraAndBody) {
    camera->RegisterOptions();
    const auto set = [](const OptionRow& row, const char* text) {
        Option* const option = Preferences::GetInstance()->FindOption(row.key);
        // This assertion leaves only the lambda, before a missing option could be used; the test
        // itself goes on.
        ASSERT_TRUE(option && option->SetValueFromText(text)) << row.name;
        Preferences::GetInstance()->CommitOption(*option);
    };
    set(OptionNamed("CameraTransitionTime"), "0.5");
    set(OptionNamed("CameraDistance"), "8");
    set(OptionNamed("CameraTilt"), "0.5");
    set(OptionNamed("CameraHeight"), "0.4");
    // A little longer than the transition of 0.5 just set, so the new place is reached: 1.8 + 0.4
    // + 3.84 = 6.04 high.
    Pass(0.6f);
    EXPECT_NEAR(Away().z, Tall + 0.4f + 8 * std::sin(0.5f), 0.01f);
    set(OptionNamed("CameraRotateSpeed"), "0.5");
    set(OptionNamed("CameraZoomSpeed"), "2");
    set(OptionNamed("CameraAlignToSlope"), "0");
    set(OptionNamed("CameraAutoDistance"), "0");
    EXPECT_FALSE(camera->Rig().hasAutoDistance);
    camera->OnAction(action::VIEW_UP, 1);
    camera->OnAction(action::VIEW_NEARER, 1);
    Pass(1);
    // Half a radian a second for one second, on top of the tilt of 0.5.
    EXPECT_NEAR(camera->Pitch(), 1, 0.001f);
    // Zoom speed 2 applies the factor of 0.75 twice within the second: 8 becomes 4.5.
    EXPECT_NEAR(camera->Distance(), 8 * 0.75f * 0.75f, 0.001f);
    camera->OnActionEnd(action::VIEW_UP);
    set(OptionNamed("MouseLookSensitivity"), "2");
    set(OptionNamed("InvertY"), "1");
    camera->OnMouseLook(0, 10);
    Pass(1);
    // Ten units of mouse at sensitivity 2 are 4 degrees, and inverted they lower the pitch, from 1
    // to 0.93.
    EXPECT_NEAR(camera->Pitch(), 1 - 4 * RadiansPerDegree, 0.001f);
    set(OptionNamed("CameraDistance"), "-0.2");
    // Once into first person and once out again, so that the distance has to be taken up anew
    // after the negative option.
    for (int i = 0; i < 2; i++)
        camera->OnAction(action::VIEW_FIRST_PERSON, 1);
    EXPECT_GT(camera->Distance(), 0) << "never before his face";
    set(OptionNamed("SteerPlayer"), "0");
    EXPECT_FALSE(camera->SteersPlayer());
    set(OptionNamed("LookAround"), "0");
    set(OptionNamed("LooksAtCamera"), "0");
    set(OptionNamed("LookAtSelection"), "0");
    // Read without another Pass: committing the options has already handed the gaze to the target
    // through SetGaze.
    EXPECT_FALSE(hero->gaze.wanders || hero->gaze.followsCamera || hero->gaze.followsSelection);
}

}  // namespace
