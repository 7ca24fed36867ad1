// What hangs over people: their names, whom the player has selected, and texts that rise.

#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/qualities/records/InterfaceRecords.h"
#include "core/document/PFileParser.h"
#include "core/ids/Motions.h"
#include "tests/client/gameui/play/PlayTest.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// The hen that is there, too, has no name to be seen.
constexpr InstanceID Guard{0x100000007}, Smith{0x100000021};

class NamesTest : public PlayTest {
protected:
    // Those that are seen of a kind of text.
    std::vector<std::string> Texts(const char* name) {
        std::vector<std::string> texts;
        // The texts come in the order in which the screen lists its elements. A test that does not
        // mean that order compares with UnorderedElementsAre.
        for (UIElement* const each : UIManager::Get()->GetElementsOf(*Screens().GetCurrentScreen())) {
            if (each->GetId() == UIName(name) && each->IsVisible())
                texts.emplace_back(each->AsText()->GetText().ToNarrow().Text());
        }
        return texts;
    }
    static WeenieObject& Who(InstanceID id) { return *ObjectMaintainer::Get()->GetWeenieObject(id); }
    // The choice is made through the player's object; the frame after it lets the interface follow
    // before a test looks.
    void Select(InstanceID id) {
        weenie_call::Select(PlayerWeenie(), id);
        RunFrame();
    }
};

TEST_F(NamesTest, AreSeenAsThePlayerWishes) {
    // The smith is made by a message, beside the guard who stands there already, so that one name
    // can go while the other stays.
    PFileNode smith;
    ASSERT_TRUE(PFileParser().ParseString(
        smith,
        "0x10058 [ id [ 0x100000021 ] visual [ parent [ smith.vd ] ] weenie [ class [ smith.qualities ] ] "
        "physics [ instance_stamp [ 1 ] position [ \"0x110F002E [115 137 44.6] 0\" ] ] ]"));
    ASSERT_TRUE(Say(smith));
    RunFrame();
    EXPECT_THAT(Texts("NameTextTemplate"), UnorderedElementsAre("Guard", "Smith"));
    // One key turns the names off and on again, and the option in the player's object changes
    // along with what is seen.
    Strike(action::NAME_PLATES);
    EXPECT_THAT(Texts("NameTextTemplate"), IsEmpty());
    EXPECT_FALSE(weenie_call::ShowsNamePlates(PlayerWeenie())) << "it is kept";
    Strike(action::NAME_PLATES);
    EXPECT_THAT(Texts("NameTextTemplate"), UnorderedElementsAre("Guard", "Smith"));

    // Whoever is selected has his name elsewhere.
    Select(Guard);
    EXPECT_THAT(Texts("NameTextTemplate"), ElementsAre("Smith"));
    EXPECT_THAT(Texts("SelectionName"), ElementsAre("Guard"));
    ASSERT_TRUE(ObjectMaintainer::Get()->DeleteObject(Smith));
    RunFrame();
    EXPECT_THAT(Texts("NameTextTemplate"), IsEmpty());
    Select(InstanceID::Null);
    EXPECT_THAT(Texts("NameTextTemplate"), ElementsAre("Guard"));
    EXPECT_THAT(Texts("SelectionName"), IsEmpty());
}

TEST_F(NamesTest, SelectWhoseTheyAre) {
    RunFrame();
    for (UIElement* const each : UIManager::Get()->GetElementsOf(*Screens().GetCurrentScreen())) {
        if (each->GetId() != UIName("NameTextTemplate") || each->AsText()->GetText() != u"Guard") continue;
        // The point lies a little inside the text's corner, so that the click meets the name and
        // not what is beside it.
        Click(each->GetRootLayer()->Area().Corner() + platform::Point{5, 8}, action::CLICK_LEFT);
        // One click is enough, and the loop does not go on over elements that the click may have
        // changed.
        break;
    }
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), Guard);
}

TEST_F(NamesTest, WhoSitsIsFramedAsHeSits) {
    Select(Guard);
    Pass(0.5);
    // It looks for the frame anew at each call. Places count downwards from the top of the screen,
    // so whoever sits gives a larger number.
    const auto top = [] { return Find("TargettingReticle").GetRootLayer()->Area().top; };
    const int32_t standing = top();
    BehaviorParams sits(motion::Sit);
    // So many repeats keep him sitting for the whole four seconds.
    sits.repeatCount = 1'000'000;
    ASSERT_TRUE(Who(Guard).GetWorldObject()->ApplyEffectRecord(sits));
    Pass(4);
    EXPECT_GT(top(), standing + 10);
}

TEST_F(NamesTest, AnArrowPointsToWhomThePlayerDoesNotSee) {
    Select(Guard);
    EXPECT_TRUE(IsSeen("TargettingReticle"));
    EXPECT_FALSE(IsSeen("OffScreenIndicator"));

    const Position home = PlayerWeenie()->GetWorldObject()->GetPosition();
    const struct {
        const char* where;
        Vector way;
        int angle;
    } cases[] = {
        {"to the right", {60, 20, 0}, 0},
        {"to the left", {-60, 20, 0}, 180},
        {"behind him", {0, -40, 0}, 270},
        {"behind him on the right", {60, -20, 0}, 0},
        {"behind him on the left", {-60, -20, 0}, 180},
    };
    for (const auto& [where, way, angle] : cases) {
        // Each case starts from the player's place, not from where the last one left the guard. To
        // the side counts before behind: {60, -20, 0} gives 0 like {60, 20, 0}, and only straight
        // behind gives 270.
        Position place = home;
        place.frame.origin += way;
        ASSERT_TRUE(Who(Guard).GetWorldObject()->PlaceAt(place, true));
        Pass(0.5);
        ASSERT_TRUE(IsSeen("OffScreenIndicator")) << where;
        EXPECT_FALSE(IsSeen("TargettingReticle")) << where;
        EXPECT_EQ(Find("OffScreenIndicator").GetRootLayer()->Angles()[2], angle) << where;
    }

    // Whoever is too far away is not selected any more; that he stands higher does not count.
    Position place = home;
    place.frame.origin += Vector{0, 119, 0};
    ASSERT_TRUE(Who(Guard).GetWorldObject()->PlaceAt(place, true));
    Pass(0.1);
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), Guard);
    // At 119 ahead he was still selected; at 119 + 2 = 121 he is given up, so the limit lies
    // between the two.
    place.frame.origin.y += 2;
    ASSERT_TRUE(Who(Guard).GetWorldObject()->PlaceAt(place, true));
    Pass(0.1);
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), InstanceID::Null);
}

// Whoever walks past people reads their names: they go with them, and do not jump about.
TEST_F(NamesTest, AreSteadyWhenOneWalksPast) {
    ASSERT_TRUE(Say("sample/messages/green.txt"));
    Pass(1);
    std::map<uint64_t, std::vector<platform::Point>> ways;
    int steps = 0, jumps = 0;
    Press(action::MOVE_FORWARD);
    for (int i = 0; i < 60; i++) {
        RunFrame();
        for (UIElement* const each : UIManager::Get()->GetElementsOf(*Screens().GetCurrentScreen())) {
            if (each->GetId() != UIName("NameTextTemplate")) continue;
            // The places are gathered by the person's id, so that the ways of two names do not get
            // mixed.
            std::vector<platform::Point>& way = ways[each->GetInt64Property(UIName("Token_ObjectID"))];
            const platform::PixelRect& place = each->GetRootLayer()->Area();
            if (!each->IsVisible() || place.left == 0 || place.right == 1024) {  // where they wait until he has passed
                // A name that is hidden or waits at the window's edge may come back at quite
                // another place. Beginning its way afresh keeps that leap out of the count.
                way.clear();
                continue;
            }
            way.push_back(place.Corner());
            if (way.size() < 3) continue;
            const size_t last = way.size() - 1;
            // This is the change of the step, not the step itself: left edges of 10, 14, 18 give
            // 0, but 10, 14, 30 give 16 - 4 = 12, more than the 8 that are allowed. An even walk
            // costs nothing, and it takes three places to tell.
            const platform::Point turn = way[last] - way[last - 1] - (way[last - 1] - way[last - 2]);
            steps++;
            jumps += std::abs(turn.x) > 8 || std::abs(turn.y) > 8;
        }
    }
    Release(action::MOVE_FORWARD);
    EXPECT_GT(steps, 200);
    // Fewer than one step in fifty may jump: of 250 steps at most 4. The bound before it makes
    // sure that enough steps were seen for this to mean something.
    EXPECT_LT(jumps, steps / 50);
}

TEST_F(NamesTest, TextsRiseAndGo) {
    // It is fired at the guard's own events, so the text hangs over him.
    const auto hurt = [](const char16_t* text, float seconds) {
        DamageTextBlob blob;
        blob.text = text;
        blob.color = {{1, 0, 0, 1}};
        blob.duration = seconds;
        Who(Guard).Events().Fire(game_event::TextFloated, Who(Guard), blob);
    };
    hurt(u"12", 1);
    hurt(u"7", 2);
    hurt(u"never", 0);
    hurt(u"without an end", -1);
    RunFrame();
    // A duration of zero and one below zero both show nothing.
    EXPECT_THAT(Texts("DamageTextTemplate"), ElementsAre("12", "7"));
    EXPECT_LT(Find("DamageTextTemplate").GetRootLayer()->Area().bottom,
              Find("NameTextTemplate").GetRootLayer()->Area().top);
    const int32_t before = Find("DamageTextTemplate").GetRootLayer()->Area().top;
    Pass(0.5);
    EXPECT_LT(Find("DamageTextTemplate").GetRootLayer()->Area().top, before);
    // Half a second is half the life of a text that lasts one second.
    EXPECT_LT(Find("DamageTextTemplate").GetRootLayer()->Alpha(), 0.6f);
    // Now the full second is over for "12", while "7" has another one left.
    Pass(0.5);
    EXPECT_THAT(Texts("DamageTextTemplate"), ElementsAre("7"));
    // A text goes with the person it hangs over, even before its time is up.
    ASSERT_TRUE(ObjectMaintainer::Get()->DeleteObject(Guard));
    RunFrame();
    EXPECT_THAT(Texts("DamageTextTemplate"), IsEmpty());
}

}  // namespace
