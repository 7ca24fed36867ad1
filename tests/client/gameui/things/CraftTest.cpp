// Work after a recipe, and animals that follow the player: what the windows show, and what they ask of his script.

#include <regex>

#include "client/gameui/common/AmountQuestion.h"
#include "client/gameui/common/DraggedItem.h"
#include "client/glue/calls/CraftCalls.h"
#include "client/glue/calls/SelectionCalls.h"
#include "client/ui/UITexts.h"
#include "client/ui/elements/UIListBox.h"
#include "tests/client/gameui/play/PlayTest.h"
#include "tests/client/gameui/play/ScriptCallLog.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The numbers of the recipes as the script's messages have them. The log writes them in
// hexadecimal, so Nails is 0xca there.
constexpr uint32_t Ring = 201, Nails = 202, Bread = 203, Lantern = 204;
constexpr uint64_t Iron = 101, Oil = 102, Flour = 103, Brass = 104;
using Slots = std::vector<uint64_t>;  // what lies in each

// SayText plays the server's part, and Asked tells what the windows wanted from the script. Most
// tests go back and forth between the two, and throw away with a bare Asked what was called during
// their preparations.
class CraftTest : public PlayTest {
protected:
    void SetUp() override {
        PlayTest::SetUp();
        SayText(R"(
0x10066 [ function [ 0x007F0050 ] arguments [ said [ 900 4 0 2  101 1  102 1 ] 0x0811 ] ]
0x10058 [ id [ 101 ] weenie [ class [ iron.qualities ] int [ Count [ 4 ] ] ] ]
0x10058 [ id [ 102 ] weenie [ class [ oil.qualities ] int [ Count [ 2 ] ] ] ]
0x10058 [ id [ 103 ] weenie [ class [ flour.qualities ] int [ Count [ 5 ] ] ] ]
0x10058 [ id [ 104 ] weenie [ class [ brass.qualities ] ] ]
)");
        Tell({101, 102, 103, 104});
        // Made last, because it needs the running script host, and so that the calls of the setup
        // are not in it.
        log.emplace();
    }
    // What lies in his first pack.
    void Tell(const Slots& things) {
        // The list replaces the one before: whatever is left out of it is no longer in the pack.
        std::string ids;
        for (const uint64_t each : things)
            ids += std::to_string(each) + " ";
        SayText("0x10066 [ function [ 0x007F0050 ] arguments [ said [ ids [ " + ids +
                "] ids [ ] ids [ ] ids [ ] ] 0x0301 ] ]");
    }
    // Which functions of the player's script that do something were called since the last time, with what they were
    // given as the log has it: the last argument first.
    std::vector<std::string> Asked() {
        // Lets through 0002, 009d, 009e and 00e1 to 00e6. The zeros in front are dropped, so
        // "009e(ALHash, 4:0x1, 4:0xca)" becomes "9e ALHash, 4:0x1, 4:0xca".
        static const std::regex call("00(02|9d|9e|e[1-6])\\((.*)\\)");
        std::vector<std::string> asked;
        std::smatch parts;
        // Take moves its mark past everything, so the calls that the pattern leaves out are gone
        // too.
        for (const std::string& each : log->Take()) {
            if (std::regex_match(each, parts, call)) asked.push_back(parts[1].str() + " " + parts[2].str());
        }
        return asked;
    }
    void Answer(uint32_t recipe, bool isMade) {
        SayText("0x10066 [ function [ 0x007F0050 ] arguments [ said [ " + std::to_string(recipe) +
                (isMade ? " 1" : " 0") + " ] 0x0502 ] ]");
    }

    // Within this class the name hides the Open of the stage, which SetUp of PlayTest uses to
    // start the game.
    static void Open(uint32_t recipe) { weenie_call::OpenRecipe(PlayerWeenie(), recipe); }
    static UIListBox& List() { return *Find("IngredientListBox").AsListBox(); }
    static UIElement& IconAt(int32_t row) { return *List().GetItem(row)->FindDescendantById(UIName("ItemIcon")); }
    static Slots Shown() {
        Slots shown;
        // A slot counts as filled only if its icon can be dragged. So it gives 0 both when empty
        // and while an order waits for its answer, when the thing in it is held fast.
        for (int32_t i = 0; i < List().Count(); i++)
            shown.push_back(IconAt(i).GetProperty(ui_property::Dragable) ? IconAt(i).GetInt64Property(UIName("id"))
                                                                         : 0);
        return shown;
    }
    static bool IsGhosted(const char* button) { return Find(button).GetProperty(ui_property::Ghosted); }
    void DropInto(int32_t row, uint64_t item, InstanceID from) {
        // The rows need their places before the mouse can be put over one.
        List().LayOutItems();
        const platform::Point place = List().GetItem(row)->GetScreenPlace();
        Point({place.x + 10, place.y + 10});
        RunFrame(false);
        UIElement& dragged = Find("FellowMiniPanel");  // any element will do
        DraggedItem{.item = InstanceID{item}, .container = from}.WriteTo(dragged);
        // Asks first, as a real drag does. A refusal is silent, and the caller sees it by what
        // Shown returns.
        if (!List().WouldAccept(dragged)) return;
        const UIDropRecord drop{&dragged, true};
        // The record lies on the stack and is handed over as a bare address, so it is good only
        // during this call.
        List().SendMessage(ui_message::StopDragItem, reinterpret_cast<uintptr_t>(&drop));
    }
    // Sends another message than PressButton does; the buttons of the spinner are worked by this
    // one.
    void Click(const char* button) {
        UIManager::Get()->SendElementMessage(UIName(button), &Find(button), ui_message::HotClick, 0);
    }
    void Wait(double seconds) {
        // Each frame is counted as 0.05 seconds, so a wait of 1.5 runs about 30 of them.
        for (double passed = 0; passed < seconds; passed += 0.05)
            RunFrame(false);
    }

    std::optional<ScriptCallLog> log;
};

TEST_F(CraftTest, ThingsLieInSlotsAsLongAsTheyFit) {
    const InstanceID pack = PlayerWeenie()->GetID();
    Open(Lantern);
    ASSERT_TRUE(IsSeen("RealIngredientField"));
    EXPECT_FALSE(IsSeen("SpinnerField")) << "one at a time";
    EXPECT_TRUE(IsGhosted("CraftButton")) << "it is too hard";
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 0));

    DropInto(0, Brass, InstanceID::Null);
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 0)) << "it comes from nowhere";
    // The slots want brass, iron and oil, in this order, so iron is refused by the first and taken
    // by the second.
    DropInto(0, Iron, pack);
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 0)) << "it belongs elsewhere";
    DropInto(1, Iron, pack);
    DropInto(2, Oil, pack);
    EXPECT_THAT(Shown(), ElementsAre(0, Iron, Oil));
    EXPECT_EQ(Asked().size(), 3);
    // The same thing into the slot where it already lies must not trouble the script again.
    DropInto(2, Oil, pack);
    EXPECT_THAT(Asked(), IsEmpty());
    PressButton("AutoPopulateButton");
    EXPECT_THAT(Shown(), ElementsAre(Brass, Iron, Oil));

    // Out of a slot into nothing, out of his packs, and out of the world.
    const UIDropRecord drop{&IconAt(0), false};
    // The false in the record says that no target took the icon, and so the slot lets go of it.
    IconAt(0).GetParent()->SendMessage(ui_message::StopDragItem, reinterpret_cast<uintptr_t>(&drop));
    EXPECT_THAT(Shown(), ElementsAre(0, Iron, Oil));
    Tell({Oil, Flour, Brass});
    Tell({Oil, Flour, Brass});  // the first time it may have gone to where he wears it
    EXPECT_THAT(Shown(), ElementsAre(0, Iron, Oil)) << "he may wear it";
    // Only when the world no longer has the thing is the slot emptied; being away from the pack
    // was not enough.
    ObjectMaintainer::Get()->DeleteObject(InstanceID{Oil});
    EXPECT_THAT(Shown(), ElementsAre(0, Iron, 0));
    Open(Ring);
    EXPECT_THAT(Shown(), ElementsAre(0));
    PressButton("IngredientCloseButton");
    EXPECT_FALSE(IsSeen("RealIngredientField"));
}

TEST_F(CraftTest, OrderWaitsForItsAnswer) {
    Open(Nails);
    PressButton("AutoPopulateButton");
    (void)Asked();
    PressButton("CraftButton");
    PressButton("CraftButton");
    // Two presses give one order. Read backwards, it is recipe 202, which is 0xca, made once.
    EXPECT_THAT(Asked(), ElementsAre("9e ALHash, 4:0x1, 4:0xca"));
    EXPECT_TRUE(IsGhosted("CraftButton"));
    EXPECT_THAT(Shown(), ElementsAre(0)) << "nothing can be taken out";
    PressButton("IngredientCloseButton");
    Open(Bread);
    EXPECT_EQ(TextOf("RecipeLabel"), "Twenty nails") << "it is not forgotten for another one";
    // The answer frees both the iron in its slot and the button.
    Answer(Nails, true);
    EXPECT_THAT(Shown(), ElementsAre(Iron));
    EXPECT_FALSE(IsGhosted("CraftButton"));

    // Of what nobody needs twice, the window is shut once it is made.
    Open(Ring);
    PressButton("CraftButton");
    EXPECT_FALSE(IsGhosted("CraftButton")) << "something is missing, and he can go on";
    PressButton("AutoPopulateButton");
    PressButton("CraftButton");
    Answer(Ring, false);
    EXPECT_TRUE(IsSeen("RealIngredientField"));
    // After a failure the ring's slot is still filled, so he can try again without filling it
    // anew.
    PressButton("CraftButton");
    Answer(Ring, true);
    EXPECT_FALSE(IsSeen("RealIngredientField"));

    // No answer comes, or much too late.
    Open(Ring);
    PressButton("AutoPopulateButton");
    PressButton("CraftButton");
    // By now the order is given up and the button works again, though no answer came.
    Wait(31);
    EXPECT_FALSE(IsGhosted("CraftButton"));
    Open(Nails);
    PressButton("AutoPopulateButton");
    PressButton("CraftButton");
    // This answers the ring that was given up, not the nails now under way, so the window must go
    // on waiting.
    Answer(Ring, true);
    EXPECT_TRUE(IsSeen("RealIngredientField"));
    EXPECT_TRUE(IsGhosted("CraftButton"));
}

TEST_F(CraftTest, EscapeClosesTheNewestWindow) {
    Open(Nails);
    AmountQuestion amount;
    amount.Ask(LiteralText(u"nails"), 5, InstanceID::Null);
    // Each press shuts one window, the question first because it was opened last. Only with
    // nothing left to shut would the question about leaving be due.
    Strike(action::CANCEL);
    EXPECT_FALSE(IsSeen("StackableField"));
    EXPECT_TRUE(IsSeen("RealIngredientField"));
    Strike(action::CANCEL);
    EXPECT_FALSE(IsSeen("RealIngredientField"));
    EXPECT_FALSE(IsSeen("ConfirmationField")) << "he does not want to leave yet";
}

TEST_F(CraftTest, NumbersStayWithinTheirRange) {
    UIText& number = *Find("SpinnerValueField").AsText();
    const auto type = [&](const char16_t* text) {
        number.SetTextString(text);
        // Setting the text alone does not tell the field that somebody writes; the message does.
        // The character in it is not added to the text.
        number.SendMessage(UIName("character_input"), '1');
    };
    Open(Nails);
    PressButton("AutoPopulateButton");
    EXPECT_TRUE(IsGhosted("SpinnerDownButton"));
    // The message reaches the button although it is ghosted, and the number must still not fall
    // below 1.
    Click("SpinnerDownButton");
    EXPECT_EQ(TextOf("SpinnerValueField"), "1");
    Click("SpinnerUpButton");
    EXPECT_EQ(TextOf("CostField"), "2 coins for coal");
    EXPECT_THAT(Shown(), ElementsAre(Iron));

    type(u"99");
    Wait(1.5);
    EXPECT_EQ(TextOf("SpinnerValueField"), "99") << "he still writes";
    Wait(1);
    // About two and a half seconds after the last key the number is brought into its range, and 99
    // becomes 5.
    EXPECT_EQ(TextOf("SpinnerValueField"), "5");
    EXPECT_TRUE(IsGhosted("SpinnerUpButton"));
    EXPECT_THAT(Shown(), ElementsAre(0)) << "there are but four bars";
    // Nothing, a letter, and a number too large for 32 bits: each must end at 5 again. Leaving the
    // field settles it at once, with no waiting.
    for (const char16_t* const nonsense : {u"", u"x", u"99999999999"}) {
        type(nonsense);
        number.SendMessage(UIName("deactivated"));
        EXPECT_EQ(TextOf("SpinnerValueField"), "5");
    }
    type(u"0");
    number.SendMessage(UIName("deactivated"));
    EXPECT_EQ(TextOf("SpinnerValueField"), "1");
}

TEST_F(CraftTest, PetsAreTaughtUntilTheyKnow) {
    constexpr InstanceID Dog{7}, Rex{8};
    constexpr uint32_t Aggressive = 32, Idle = 0x40000005;
    const auto modeOf = [](int32_t row) {
        return Find("PetPanelListBox").AsListBox()->GetItem(row)->FindDescendantById(UIName("Mode"))->GetStateId();
    };
    const auto press = [](const char* button, int32_t row) {
        UIElement* const pressed =
            Find("PetPanelListBox").AsListBox()->GetItem(row)->FindDescendantById(UIName(button));
        pressed->SendMessage(ui_message::MouseReleaseOn);
    };
    EXPECT_FALSE(IsSeen("PetPanel"));
    TellPlayer(game_event::PetAdded, Dog, LiteralText(u"dog"), 0u, Idle);
    TellPlayer(game_event::PetAdded, Rex, LiteralText(u"Rex (dog)"), 0u, 77u);
    // The same pet is told twice, and must not get a second row.
    TellPlayer(game_event::PetAdded, Rex, LiteralText(u"Rex (dog)"), 0u, 77u);
    ASSERT_TRUE(IsSeen("PetPanel"));
    EXPECT_EQ(Find("PetPanel").GetHeight(), 150);
    // A mode that the panel has no name for, here 77, is shown as Unique.
    EXPECT_EQ(modeOf(1), UIName("Unique"));

    // Two quick ones are asked for as one, again and again until it is so.
    Wait(6);
    (void)Asked();
    press("NextMode", 0);
    // The row shows the wish at once, before the game has agreed to it.
    EXPECT_EQ(modeOf(0), UIName("Aggressive"));
    press("PreviousMode", 0);
    press("NextMode", 0);
    Wait(10.5);
    // Three presses have become one wish, asked for twice within 10.5 seconds. The last argument
    // stands first: mode 0x20, then pet 7.
    EXPECT_THAT(Asked(), ElementsAre("e5 4:0x20, 132:0x7, 132:0x0", "e5 4:0x20, 132:0x7, 132:0x0"));
    // Once the game tells the mode that was wished for, the asking has to stop.
    TellPlayer(game_event::PetModeChanged, Dog, Aggressive);
    Wait(6);
    EXPECT_THAT(Asked(), IsEmpty());

    for (const char* const order : {"AttackButton", "ReturnButton", "HealButton", "BuffButton"})
        PressButton(order);
    EXPECT_EQ(Asked().size(), 4);
    TellPlayer(game_event::PetRemoved, Dog);
    TellPlayer(game_event::PetRemoved, Rex);
    EXPECT_FALSE(IsSeen("PetPanel"));
}

TEST_F(CraftTest, PetsGetTheNameOfTheirOwnRow) {
    constexpr InstanceID Dog{7}, Rex{8};
    TellPlayer(game_event::PetAdded, Dog, LiteralText(u"dog"), 0u, 32u);
    TellPlayer(game_event::PetAdded, Rex, LiteralText(u"Rex (dog)"), 0u, 32u);
    UIListBox& list = *Find("PetPanelListBox").AsListBox();
    const auto nameOf = [&](int32_t row) { return list.GetItem(row)->FindDescendantById(UIName("Name"))->AsText(); };
    // The kind in brackets is not part of this text, but the blank before it is.
    EXPECT_EQ(nameOf(1)->GetText(), wpstring(u"Rex "));
    // Gives the number of calls that one renaming causes. The right button opens the name for
    // writing, and the log is emptied just before Return is sent, so only what Return sets off is
    // counted.
    const auto rename = [&](const char16_t* name) {
        list.GetItem(0)->SendMessage(ui_message::MousePress, action::CLICK_RIGHT);
        nameOf(0)->SetTextString(name);
        (void)Asked();
        nameOf(0)->SendMessage(UIName("character_input"), '\r');
        EXPECT_FALSE(nameOf(0)->IsActive());
        return Asked().size();
    };
    // A name that differs only in capital letters is no new one, and nothing is asked.
    EXPECT_EQ(rename(u"DOG"), 0);
    EXPECT_EQ(rename(u"Bo"), 1);
    EXPECT_EQ(nameOf(0)->GetText(), wpstring(u"dog")) << "until the game says that it has another one";
    TellPlayer(game_event::PetNamed, Dog, LiteralText(u"Bo"));
    EXPECT_EQ(nameOf(0)->GetText(), wpstring(u"Bo"));

    // It goes while he writes.
    list.GetItem(0)->SendMessage(ui_message::MousePress, action::CLICK_RIGHT);
    TellPlayer(game_event::PetRemoved, Dog);
    // The row goes even with its name open for writing, and Rex keeps his.
    EXPECT_EQ(list.Count(), 1);
}

}  // namespace
