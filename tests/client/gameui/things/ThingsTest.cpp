// What the player has, in his windows: a server tells what lies where, and he moves it.

#include "client/gameui/common/DraggedItem.h"
#include "client/glue/calls/OptionCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/glue/calls/ShortcutCalls.h"
#include "client/glue/containers/Collections.h"
#include "client/script/PackBuffer.h"
#include "client/ui/elements/UIListBox.h"
#include "core/document/PFileParser.h"
#include "core/ids/IntProperties.h"
#include "tests/client/gameui/play/PlayTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Ids = std::vector<InstanceID>;
using Row = std::pair<uint64_t, uint32_t>;  // a thing and its place
// As realm/calls.orn numbers what the server says.
constexpr uint32_t Things = 0x0301, Worn = 0x0302, Rest = 0x0312, Learned = 0x0811;
constexpr uint32_t Pending = UIName("pending");

// The amounts that were asked about, and the answers.
struct Questions final : GameEventListener {
    // Registers itself by reference, so it has to stay where it was built; the fixture builds it
    // in place with emplace.
    Questions() {
        GameEventRegistry::Get()->Register(game_event::AmountAsked, *this);
        GameEventRegistry::Get()->Register(game_event::AmountChosen, *this);
    }
    void OnAmountAsked(uint32_t, const StringInfo&, uint32_t, uint32_t maximum, InstanceID, InstanceID) override {
        asked.push_back(maximum);
    }
    void OnAmountChosen(uint32_t, uint32_t amount) override { chosen.push_back(amount); }

    std::vector<uint32_t> asked;  // the most of each
    std::vector<uint32_t> chosen;
};

// The tests speak for the server in two ways: Make, Tell and Hear pass on whole messages, while
// Fire and TellPlayer raise single events. What the windows made of it is read from rows, cursors,
// states and texts, and Questions notes which amounts were asked for and chosen. Rows and fields
// are counted from 0, and a list given to Tell replaces the former one. The inventory is opened in
// SetUp because the rows are found in its window.
class ThingsTest : public PlayTest {
protected:
    void SetUp() override {
        PlayTest::SetUp();
        questions.emplace();
        Strike(action::INVENTORY);
        ASSERT_TRUE(IsSeen("InventoryField"));
    }

    // So many flasks lie in one place.
    void Make(uint64_t id, int32_t count = 1) {
        PString text;
        text.Format("0x10058 [ id [ %llu ] weenie [ class [ oil.qualities ] int [ Count [ %d ] ] ] ]",
                    static_cast<unsigned long long>(id), count);
        PFileNode message;
        ASSERT_TRUE(PFileParser().ParseString(message, text));
        ASSERT_TRUE(Say(message));
        RunFrame();
    }
    // What the server says to his script.
    static void Hear(uint32_t what, const PackBuffer& said) {
        // Runs a function of the player's script in his own process and insists that it comes to
        // its end, so a test can check what it did right after Hear.
        constexpr ScriptCall<void(uint32_t, const PackBuffer&)> Hears{0x007F0050};
        ASSERT_TRUE(Hears(PlayerWeenie()->GetScriptProcess(), what, said).IsFinished());
    }
    static void Hear(uint32_t what, auto... values) {
        PackBuffer said;
        // Appends the values from left to right and stops at the first that fails. Each goes in
        // with the C++ type it was given, so 4.0f may not be shortened to 4.
        ASSERT_TRUE((said.Append(values) && ...));
        Hear(what, static_cast<const PackBuffer&>(said));
    }
    // The first pack has these, the others are empty.
    static void Tell(const Ids& first) {
        // Four lists go into one message, one for each pack, with the empty ones included. What is
        // in none of them counts as gone.
        OrnInterpreter& machine = *ScriptHost::Machine();
        PackBuffer said;
        for (const Ids& pack : {first, Ids(), Ids(), Ids()})
            ASSERT_TRUE(said.AppendObject(machine.Objects(), ScriptObject<Ids>::Make(machine, pack)));
        Hear(Things, static_cast<const PackBuffer&>(said));
    }
    static void TellWorn(const FlatTable<uint32_t, InstanceID>& worn = FlatTable<uint32_t, InstanceID>(32)) {
        OrnInterpreter& machine = *ScriptHost::Machine();
        PackBuffer said;
        ASSERT_TRUE(
            said.AppendObject(machine.Objects(), ScriptObject<FlatTable<uint32_t, InstanceID>>::Make(machine, worn)));
        Hear(Worn, static_cast<const PackBuffer&>(said));
    }
    static UIElement& PutOnBar(uint32_t field, const ShortcutInfo& shortcut) {
        WeenieObject& player = *PlayerWeenie();
        // This is an EXPECT because ASSERT cannot be used in a function that returns a value. The
        // event after it makes the bar take up the new shortcut.
        EXPECT_TRUE(weenie_call::SetShortcut(&player, field, shortcut));
        player.Events().Fire(game_event::ShortcutsLoaded, player);
        return ShortcutAt(field);
    }
    static UIElement& ShortcutAt(uint32_t field) {
        return *Find("ShortcutListBox").AsListBox()->GetItem(static_cast<int32_t>(field));
    }
    static void Fire(uint32_t kind, uint64_t item, uint32_t place) {
        WeenieObject& player = *PlayerWeenie();
        player.Events().Fire(game_event::InventoryChanged, player, player.GetID(), kind, InstanceID{item}, place);
    }

    static UIListBox& Pack() {
        UIElement* const list = Find("PackMainContainer").FindDescendantById(UIName("ContainerListBox"));
        platform::Require(list, "the list of the first pack");
        return *list->AsListBox();
    }
    static UIElement& IconAt(int32_t row) { return *Pack().GetItem(row)->FindDescendantById(UIName("ItemIcon")); }
    // Each row's thing and its place in the pack; spare places have none.
    static std::vector<Row> Rows() {
        std::vector<Row> rows;
        for (int32_t i = 0; i < Pack().Count(); i++) {
            const DraggedItem item = DraggedItem::Of(IconAt(i));
            // Spare places cannot be dragged, and neither can a thing the server is being asked
            // about, so Rows leaves out both.
            if (IconAt(i).GetProperty(ui_property::Dragable))
                rows.emplace_back(static_cast<uint64_t>(item.item), item.place);
        }
        return rows;
    }
    // From one row to another one of the same pack.
    void Drop(int32_t from, int32_t to) {
        const platform::Point place = Pack().GetItem(to)->GetScreenPlace();
        // The record names just the icon that is dropped; the row it falls on is the one under the
        // mouse. So the mouse goes ten pixels into that row, and a frame has to run before the
        // message is sent.
        Point({place.x + 10, place.y + 10});
        RunFrame();
        const UIDropRecord drop{&IconAt(from), true};
        Pack().SendMessage(ui_message::StopDragItem, reinterpret_cast<uintptr_t>(&drop));
    }

    std::optional<Questions> questions;
};

TEST_F(ThingsTest, PackShowsWhatTheServerSays) {
    const int32_t places = Pack().Count();
    for (uint64_t id = 101; id <= 104; id++)
        Make(id);
    Tell({InstanceID{101}, InstanceID{102}, InstanceID{103}});
    EXPECT_THAT(Rows(), ElementsAre(Row(101, 0), Row(102, 1), Row(103, 2)));
    EXPECT_EQ(Pack().Count(), places);

    // Whoever is asked about something stays where he is, marked, until the answer.
    constexpr uint32_t Removed = 0x40000003, Free = 0x40000004, Asked = 0x40000005;
    Fire(Asked, 102, 0);
    EXPECT_FALSE(IconAt(1).GetProperty(ui_property::Dragable));
    Fire(Free, 102, 0);
    EXPECT_TRUE(IconAt(1).GetProperty(ui_property::Dragable));

    // The others close up, and know it.
    Fire(Removed, 101, 0);
    // After 101 has gone, 102 moves from place 1 to 0 and 103 from 2 to 1, both in the rows and in
    // the place that each icon carries.
    EXPECT_THAT(Rows(), ElementsAre(Row(102, 0), Row(103, 1)));
    EXPECT_EQ(Pack().Count(), places);
    Fire(Removed, 999, 0);
    Tell({InstanceID{104}});
    EXPECT_THAT(Rows(), ElementsAre(Row(104, 0)));

    // One of which nobody has told yet waits until he comes.
    Tell({InstanceID{105}});
    EXPECT_THAT(Rows(), IsEmpty());
    Make(105);
    EXPECT_THAT(Rows(), ElementsAre(Row(105, 0)));
}

// What he has in hand can be used on them, too. He may take one thing after the other, and they may go meanwhile.
TEST_F(ThingsTest, ThingsShowWhatHeHasInHand) {
    Make(101);
    Make(102);
    Tell({InstanceID{101}, InstanceID{102}});
    const UICursorImage usual = IconAt(0).GetCursor();
    // Told twice on purpose: if the second time took the present cursor for the usual one, the
    // single false below could not bring the usual one back.
    for (int i = 0; i < 2; i++) {
        TellPlayer(game_event::UsageCursorChanged, true);
        EXPECT_NE(IconAt(0).GetCursor(), usual);
    }
    // 102 leaves while the cursor is changed, so its row must get the usual cursor back although
    // the end of the usage has not been told.
    Fire(0x40000003, 102, 0);
    EXPECT_EQ(IconAt(1).GetCursor(), usual);
    TellPlayer(game_event::UsageCursorChanged, false);
    EXPECT_EQ(IconAt(0).GetCursor(), usual);
}

TEST_F(ThingsTest, StacksArePartedByOneQuestion) {
    Make(101, 7);
    Make(102);
    Tell({InstanceID{101}, InstanceID{102}});
    // First to its own place, then a single thing to an empty one: neither needs an amount.
    Drop(0, 0);
    Drop(1, 3);
    EXPECT_THAT(questions->asked, IsEmpty());
    Drop(0, 5);
    EXPECT_THAT(questions->asked, ElementsAre(7));
    ASSERT_TRUE(IsSeen("StackableField"));

    const auto enter = [](const char16_t* amount) {
        Find("AmountEntry").AsText()->SetTextString(amount);
        PressButton("StackOkButton");
        return TextOf("ErrorText");
    };
    // Nothing, a number with a letter behind it, and a number too large for 32 bits are refused
    // alike.
    for (const char16_t* const nonsense : {u"", u"3x", u"99999999999"})
        EXPECT_EQ(enter(nonsense), "That is no number.");
    EXPECT_EQ(enter(u"8"), "There are no more than 7.");
    EXPECT_THAT(questions->chosen, IsEmpty());
    enter(u"7");
    EXPECT_THAT(questions->chosen, ElementsAre(7));
    EXPECT_FALSE(IsSeen("StackableField"));

    // It is withdrawn when the list has changed hands, and with the window.
    Drop(0, 5);
    Screens().RequestScreen(UIName("credits"));
    RunFrame();
    RunFrame();
    EXPECT_THAT(questions->chosen, ElementsAre(7));
}

TEST_F(ThingsTest, ShortcutsWaitForTheServer) {
    Make(101);
    Tell({InstanceID{101}});
    TellWorn();
    ShortcutInfo flask;
    flask.kind = shortcut_kind::Item;
    flask.object = InstanceID{101};
    EXPECT_EQ(PutOnBar(2, flask).GetStateId(), ui_state::Stateless);
    const auto number = [](uint32_t field) {
        return ShortcutAt(field).FindDescendantById(UIName("NumberDisplay"))->AsText()->GetText();
    };
    // Fields count from 0 and their labels from 1, so field 2 shows 3.
    EXPECT_EQ(number(2), u"3");
    EXPECT_EQ(number(3), u"") << "its key does nothing yet";
    // While the server is asked about 101 its field is pending as well; the next list that still
    // has the thing ends that.
    Fire(0x40000005, 101, 0);
    EXPECT_EQ(ShortcutAt(2).GetStateId(), Pending);
    Tell({InstanceID{101}});  // his wish was not granted
    EXPECT_EQ(ShortcutAt(2).GetStateId(), ui_state::Stateless);
    // A thing may lie in a pack or be worn, so both are told without 101 before its field has to
    // be empty.
    Tell({});
    TellWorn();
    EXPECT_EQ(ShortcutAt(2).GetIntProperty(shortcut_property::Kind), 0) << "he has none any more";
}

TEST_F(ThingsTest, PagesOfShortcutsTurnAsHeLikes) {
    const auto turn = [this] {
        const platform::Point corner = Find("shortcuts_down").GetScreenPlace();
        Click({corner.x + 9, corner.y + 6}, action::CLICK_LEFT);
        return Find("ShortcutListBox").GetIntProperty(ui_list::View[1]);
    };
    EXPECT_LT(turn(), 40) << "it is on its way";
    // Gives the slow turn time to end at 40. The next turn, which no longer glides, then stands at
    // 80 as soon as it is clicked.
    Pass(1);
    weenie_call::SetScrollsShortcutsAtOnce(PlayerWeenie(), true);
    TellPlayer(game_event::OptionsChanged);
    EXPECT_EQ(turn(), 80);
}

TEST_F(ThingsTest, SkillsRestInTheirFields) {
    constexpr int32_t Herbs = 8, Swimming = 10;
    // After three zeros comes the number of skills, 2, and then a pair for each of them. The
    // message is the whole list, so a skill that is missing from it is forgotten, as happens to
    // Herbs at the end.
    Hear(Learned, 0, 0, 0, 2, Herbs, 1, Swimming, 1);
    const auto put = [](uint32_t field, int32_t skill) {
        ShortcutInfo shortcut;
        shortcut.kind = shortcut_kind::Ability;
        shortcut.id = static_cast<uint32_t>(skill);
        (void)PutOnBar(field, shortcut);
    };
    const auto done = [](uint32_t field) {
        return ShortcutAt(field).FindDescendantById(UIName("TimeLeftMeter"))->GetFloatProperty(UIName("position"));
    };
    put(3, Herbs);
    put(4, Swimming);
    // Of 4 seconds 2 are left, so the meter stands at (4 - 2) / 4 = 0.5.
    Hear(Rest, Herbs, 4.0f, 2.0f);
    EXPECT_NEAR(done(3), 0.5f, 0.01f);
    EXPECT_NEAR(done(4), 0, 0.001f) << "nobody can do that at will";
    for (float last = done(3); last < 1; last = done(3)) {
        Pass(0.5);
        // Whatever else is told meanwhile, it runs on.
        TellWorn();
        // Half a second out of four is 0.125, so from 0.5 the meter is full after four rounds.
        // Telling him what he wears in between must not set it back.
        EXPECT_NEAR(done(3) - last, 0.5f / 4, 0.03f);
    }
    Hear(Learned, 0, 0, 0, 1, Swimming, 1);
    EXPECT_EQ(ShortcutAt(3).GetIntProperty(shortcut_property::Kind), 0) << "he has forgotten it";
}

TEST_F(ThingsTest, TheOpenPacksButtonStaysDown) {
    const auto down = [] {
        std::vector<std::string> found;
        for (const char* const each : {"PackMainButton", "PackOneButton", "PackTwoButton", "PackThreeButton"}) {
            if (Find(each).GetStateId() == UIName("normal_pressed")) found.emplace_back(each);
        }
        return found;
    };
    const auto reach = [this](const char* element) {
        Point(Find(element).GetScreenPlace() + platform::Point{5, 5});
        RunFrame();
    };
    // Press and release may lie at different places. In the end the mouse leaves the buttons, so
    // that down reads their states without the mouse over them.
    const auto press = [&](const char* from, const char* to) {
        reach(from);
        Press(action::CLICK_LEFT);
        reach(to);
        Release(action::CLICK_LEFT);
        reach("InventoryField");
    };
    press("PackOneButton", "PackOneButton");
    EXPECT_THAT(down(), ElementsAre("PackOneButton"));
    // Pressed on one button but let go elsewhere, which is no click, so the first choice stays the
    // open pack.
    press("PackTwoButton", "InventoryField");
    EXPECT_THAT(down(), ElementsAre("PackOneButton"));
}

// So whoever wants to wear something knows where it belongs.
TEST_F(ThingsTest, EmptyPlacesTellWhatTheyAreFor) {
    const auto hint = [this](const char* slot) {
        const platform::Point corner = Find(slot).GetScreenPlace();
        Point({corner.x + 18, corner.y + 18});
        // The hint comes when the mouse has rested for a while; if there is none, the result is
        // empty.
        Pass(1);
        return UIManager::Get()->GetTooltip() ? TextOf("hint_text") : "";
    };
    Make(101);
    FlatTable<uint32_t, InstanceID> worn(32);
    constexpr uint32_t Torso = 2;
    worn.Set(Torso, InstanceID{101});
    Tell({});
    EXPECT_EQ(hint("Torso_Slot"), "On the body");
    TellWorn(worn);
    EXPECT_EQ(hint("Head_Slot"), "On the head");
    EXPECT_EQ(hint("Torso_Slot"), "flask of oil");
    TellWorn();
    EXPECT_EQ(hint("Head_Slot"), "On the head");
    EXPECT_EQ(hint("Torso_Slot"), "On the body");
}

TEST_F(ThingsTest, ClickOnTheFigureSelectsWhatIsWornThere) {
    Make(101);
    FlatTable<uint32_t, InstanceID> worn(32);
    constexpr uint32_t Torso = 2;
    worn.Set(Torso, InstanceID{101});
    Tell({});
    TellWorn(worn);
    const UIElement& field = Find("PaperDollViewport");
    const platform::Point corner = field.GetScreenPlace();
    const auto click = [&](int32_t x, int32_t y) {
        Point({corner.x + x, corner.y + y});
        RunFrame();
        Press(action::CLICK_LEFT);
        for (int i = 0; i < 3; i++)
            RunFrame();
        Release(action::CLICK_LEFT);
        RunFrame();
        return weenie_call::Selected(PlayerWeenie());
    };
    EXPECT_EQ(click(3, 3), InstanceID::Null);
    // The middle, two fifths of the way down, lies on the torso, while the corner above misses the
    // figure. The height is multiplied before it is divided, since 2 / 5 in whole numbers is 0: a
    // height of 200 gives 80.
    EXPECT_EQ(click(field.GetWidth() / 2, field.GetHeight() * 2 / 5), InstanceID{101});
}

}  // namespace
