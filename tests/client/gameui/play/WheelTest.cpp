// The mouse's wheel comes by the same messages as a click, and is none.

#include "client/glue/calls/SelectionCalls.h"
#include "client/objects/world/WorldObject.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "tests/client/gameui/play/PlayTest.h"

namespace {

class WheelTest : public PlayTest {
protected:
    void Turn(platform::Point place, uint32_t direction = action::WHEEL_DOWN) {
        // The mouse comes from nine pixels away, so that it moves onto the place even if it was
        // there already. The time after the wheel lets what it started come to rest before
        // anything is measured.
        Point(place - platform::Point{9, 9});
        RunFrame();
        Point(place);
        Pass(0.2);
        Strike(direction);
        Pass(0.6);
    }
    void TurnOver(const char* name, uint32_t direction = action::WHEEL_DOWN) {
        const UIElement& element = Find(name);
        Turn(element.GetScreenPlace() + platform::Point{element.GetWidth() / 2, element.GetHeight() / 2}, direction);
    }
};

TEST_F(WheelTest, SelectsNobodyAndTurnsNoPage) {
    // This holds for a screen of 1024 by 768, with the player and the guard where the sample puts
    // them.
    constexpr platform::Point GuardOnTheRadar{941, 78};
    TellPlayer(game_event::PetAdded, InstanceID{0x100000009}, LiteralText(u"hen"), 0u, 32u);
    Pass(3);
    Turn(GuardOnTheRadar);
    TurnOver("PetTemplate");
    const auto distance = [this] {
        return World().GetViewPosition().Distance(PlayerWeenie()->GetWorldObject()->GetPosition());
    };
    // Taken only now, after the turns over the radar and the pet, so that the difference is the
    // work of the turn over the name alone.
    const float before = distance();
    TurnOver("NameTextTemplate");
    EXPECT_GT(distance(), before) << "over a name it does what it does over the land";
    EXPECT_EQ(weenie_call::Selected(PlayerWeenie()), InstanceID::Null);

    TellPlayer(game_event::BookOpened, true, uint32_t{UIName("bound")}, LiteralText(u"A Book"),
               LiteralText(u"one<BR>two<BR>three<BR>"), 0u);
    TurnOver("BookClientAreaText", action::WHEEL_UP);
    // A wheel taken for a click on the page would have left another number here.
    EXPECT_EQ(TextOf("PageNumberText"), "1 of 3");
}

// Over few lines, which need no bar, and over what stops the talk.
TEST_F(WheelTest, StopsNoTalk) {
    const UIText& log = *Find("ChatLog").AsText();
    for (const char* const place : {"ChatLog", "ChatWindowLock"}) {
        TurnOver(place);
        for (int i = 0; i < 40; i++)
            TellPlayer(game_event::ChatArrived, 0x10u, LiteralText(u"They talk."));
        RunFrame();
        // Without more lines than the log can show, the check below would tell nothing about
        // scrolling.
        ASSERT_GT(log.GetContentSize().height, log.GetHeight());
        // The log is at its end when what is hidden above is all that does not fit: content of 500
        // in a height of 120 gives 380.
        EXPECT_EQ(log.GetScrollY(), log.GetContentSize().height - log.GetHeight()) << place;
    }
}

// His next letters would work the game's keys.
TEST_F(WheelTest, EndsNoLineThatIsWritten) {
    UIElement& entry = Find("ChatEntry");
    Strike(action::CHAT);
    for (const char* const place : {"ChatLog", "RadarField"}) {
        TurnOver(place);
        EXPECT_TRUE(entry.IsActive()) << place;
    }
    Turn({500, 300});
    EXPECT_TRUE(entry.IsActive()) << "over the land";
    // The same place as before, but with a real click: it shows that the line can be ended there,
    // and that the wheel did not do it.
    Click({500, 300}, action::CLICK_LEFT);
    EXPECT_FALSE(entry.IsActive());
}

// Wherever the mouse is: over a button, and over a section, which is a list in the list and higher than it.
TEST_F(WheelTest, ShowsAllOfTheOptions) {
    constexpr int32_t Picture = 1;  // the longest section
    Strike(action::OPTIONS);
    UIListBox& list = *Find("ClientList").AsListBox();
    UIElement& section = *list.GetItem(Picture);
    UIElement* const header = section.FindDescendantById(UIName("TreeHeader"));
    UIManager::Get()->SendElementMessage(header->GetId(), header, ui_message::MouseReleaseOn, 0);
    RunFrame();
    // Only a section higher than the list makes the wheel pass through it in several steps.
    ASSERT_GT(section.GetHeight(), list.GetHeight());
    int32_t before = section.GetScreenPlace().y;
    // Goes on until the section's lower end has come into view. The mouse wanders from 10 to 280
    // and back to 10, and sideways with it, so that it meets different controls.
    for (int y = 10; section.GetScreenPlace().y + section.GetHeight() > list.GetScreenPlace().y + list.GetHeight();
         y = (y + 30) % 300) {
        Turn(list.GetScreenPlace() + platform::Point{30 + y / 2, y});
        // This also ends the loop: a control that swallows the wheel fails the test at once
        // instead of turning forever.
        ASSERT_LT(section.GetScreenPlace().y, before) << y;
        // A step higher than the list would carry some rows from below it to above it without
        // showing them.
        ASSERT_LE(before - section.GetScreenPlace().y, list.GetHeight()) << "something was passed unseen";
        before = section.GetScreenPlace().y;
    }
}

}  // namespace
