// What buttons, handles and panels do when the player works them.

#include <gmock/gmock.h>

#include "core/ids/Actions.h"
#include "tests/client/ui/Interface.h"

using platform::PixelRect;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// One Press() is expected to log mouse_press twice and one Release() to log mouse_release_on once,
// each with data of 2 or more, which the log writes as three dots. The button takes up (110, 110)
// to (160, 130) on the screen, so the pointer at (120, 120) stays on it throughout and
// mouse_release_off must not come.
TEST_F(InterfaceTest, AButtonShowsAndTellsWhatIsDoneToIt) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    UIElementDesc& ok = AddChild(window, "ok", "button", {10, 10, 60, 30});
    Set(ok, UIName("rollover"), Kind::Bool);
    // State() appends a description for each of these ids beside the stateless one that Describe
    // made. They have to be in place before Show, because Show stores the layout and makes the
    // elements from it.
    for (const char* state : {"normal", "normal_pressed", "normal_rollover", "ghosted"})
        State(ok, UIName(state));
    Show("window");
    Listen("ok", {"mouse_press", "mouse_release_on", "mouse_release_off"});
    UIElement& button = Find("ok");

    MoveMouse(120, 120);
    // MoveMouse hands over just the two coordinates. The update in Pass follows before the state
    // is read, while the press and the release below are checked without any update in between.
    Pass(10);
    EXPECT_EQ(button.GetStateId(), UIName("normal_rollover"));
    Press();
    EXPECT_EQ(button.GetStateId(), UIName("normal_pressed"));
    Release();
    EXPECT_EQ(button.GetStateId(), UIName("normal_rollover"));
    EXPECT_THAT(TakeLog(), ElementsAre("ok mouse_press ...", "ok mouse_press ...", "ok mouse_release_on ..."));
}

// On the screen the switch lies at (100, 100) to (120, 120) and the hot button at (130, 100) to
// (150, 120). The point (200, 180) is in the window but on neither of them, so it serves as the
// place beside both.
TEST_F(InterfaceTest, ButtonsToggleRepeatAndSleep) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    UIElementDesc& toggle = AddChild(window, "switch", "button", {0, 0, 20, 20});
    Set(toggle, UIName("boolean_button"), Kind::Bool);
    UIElementDesc& hot = AddChild(window, "hot", "button", {30, 0, 50, 20});
    Set(hot, UIName("hot_button"), Kind::Bool);
    Set(hot, ui_property::Activatable, Kind::Bool);
    Show("window");
    Listen("switch", {"highlight_state_change"});
    Listen("hot", {"hot_click"});

    // The click turns the switch on and logs data 1. The second press begins on the switch but
    // ends at (200, 180), so it must neither add a message nor take the highlight away again.
    Click(110, 110);
    MoveMouse(110, 110);
    Press();
    MoveMouse(200, 180);
    Release();
    EXPECT_THAT(TakeLog(), ElementsAre("switch highlight_state_change 1")) << "a release beside it does not count";
    EXPECT_EQ(Find("switch").GetStateId(), UIName("highlight"));

    MoveMouse(140, 110);
    Press();
    // Nine updates of 60 ms hold the button for 540 ms with the pointer on it, and nine more
    // follow with the pointer beside it. The log is read after both stretches, so the check fixes
    // the total: four clicks for 18 updates, the first with data of 2 or more and the repeats with
    // 0.
    for (int i = 0; i < 9; i++)
        Pass(60);
    MoveMouse(200, 180);
    for (int i = 0; i < 9; i++)
        Pass(60);
    Release();
    EXPECT_THAT(TakeLog(), ElementsAre("hot hot_click ...", "hot hot_click", "hot hot_click", "hot hot_click"));

    // Here the click comes from the keyboard. Activate makes the button the one that ACCEPT works
    // on, and its single click carries data 0, unlike the first click by mouse.
    EXPECT_TRUE(Find("hot").Activate());
    manager->OnActionPress(action::ACCEPT, 1);
    manager->OnActionRelease(action::ACCEPT);
    EXPECT_THAT(TakeLog(), ElementsAre("hot hot_click"));
    // Ghosting has to take the activation away as well as change the state, or ACCEPT would still
    // reach a button that no longer answers. The click that follows must leave the log empty.
    Find("hot").SetBoolProperty(ui_property::Ghosted, true);
    EXPECT_EQ(manager->GetActiveElement(), nullptr);
    EXPECT_EQ(Find("hot").GetStateId(), ui_state::Ghosted);
    Click(140, 110);
    EXPECT_THAT(TakeLog(), ElementsAre());
}

// The buttons stand from left to right as third, first, second, hidden, but ActivateOrder gives
// them 2, 0, 1 and 2, so a walk by place would give another sequence than the one expected. The
// hidden button shares the number 2 with the third and must be passed over.
TEST_F(InterfaceTest, ArrowsLeadFromElementToElement) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    constexpr const char* names[] = {"third", "first", "second", "hidden"};
    for (uint32_t i = 0; i < std::size(names); i++) {
        const auto x = static_cast<int32_t>(i) * 20;
        UIElementDesc& button = AddChild(window, names[i], "button", {x, 0, x + 20, 20});
        Set(button, ui_property::Activatable, Kind::Bool);
        Set(button, ui_property::ActivateOrder, Kind::Int, (i + 2) % 3);
    }
    Set(State(window).children[3], ui_property::Hide, Kind::Bool);
    // Index 1 is the button named first, which is active as soon as the window is shown. Without
    // it GetActiveElement would have no certain answer in the first round of the loop.
    Set(State(window).children[1], ui_property::ActivateOnShow, Kind::Bool);
    Show("window");
    std::string way;
    for (const uint32_t action : {action::RIGHT, action::DOWN, action::RIGHT, action::LEFT, action::UP}) {
        // The name is noted before the key is pressed, so the text holds where each step began.
        // RIGHT from third wraps round to first, and LEFT from first wraps back to third. The
        // qualified name is needed because the local array hides the fixture's map.
        way += InterfaceTest::names[manager->GetActiveElement()->GetId()] + " ";
        manager->OnActionPress(action, 1);
        manager->OnActionRelease(action);
    }
    EXPECT_EQ(way, "first second third first third ");
}

// Both buttons lie on the same spot, which does not matter here, since keys work on the active
// element. ACCEPT goes down on the hot button, DOWN moves the activation to the switch, and then
// ACCEPT comes up.
TEST_F(InterfaceTest, AKeyPressesOnlyTheButtonOnWhichItBegan) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    for (const char* const each : {"hot", "switch"}) {
        UIElementDesc& button = AddChild(window, each, "button", {0, 0, 20, 20});
        Set(button, ui_property::Activatable, Kind::Bool);
        // Wrapping the literal in std::string makes this a comparison of characters. Two plain
        // const char pointers would be compared by address.
        Set(button, UIName(each == std::string("hot") ? "hot_button" : "boolean_button"), Kind::Bool);
    }
    Show("window");
    Listen("hot", {"hot_click", "mouse_release_on", "mouse_release_off"});
    Listen("switch", {"highlight_state_change", "mouse_release_on"});
    Find("hot").Activate();
    manager->OnActionPress(action::ACCEPT, 1);
    manager->OnActionPress(action::DOWN, 1);
    EXPECT_TRUE(Find("switch").IsActive());
    // Half a second is long enough for a held hot button to repeat, yet no second hot_click may
    // come once the activation has moved on. The release is then told to the hot button as
    // mouse_release_off, and the switch hears nothing of it.
    Pass(500);
    manager->OnActionRelease(action::ACCEPT);
    Pass(500);
    EXPECT_THAT(TakeLog(), ElementsAre("hot hot_click", "hot mouse_release_off"));
}

// On the screen, left is at (110, 110) to (150, 130), right at (250, 110) to (290, 130) and below
// at (110, 180) to (250, 200). The element named other spans (100, 215) to (300, 250) and so takes
// in all of covered, which the arrows must not reach.
TEST_F(InterfaceTest, KeysLeadTheMouseThroughAWindow) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 300});
    Set(window, ui_property::ByKeys, Kind::Bool);
    const std::pair<const char*, PixelRect> buttons[] = {{"left", {10, 10, 50, 30}},
                                                         {"right", {150, 10, 190, 30}},
                                                         {"below", {10, 80, 150, 100}},
                                                         {"covered", {10, 120, 190, 140}}};
    for (const auto& [name, place] : buttons)
        AddChild(window, name, "button", place);
    Add("other", "field", {100, 215, 300, 250});
    Show("other");
    UIElement& shown = Show("window");
    for (const auto& [name, place] : buttons)
        Listen(name, {"mouse_release_on"});
    Walker walker;
    const auto press = [&](uint32_t action) {
        manager->OnActionPress(action, 1);
        // The walker hears of a key that no element took, so walks being false means that the
        // window used it. This has to be read before the release, whose notice sets walks back to
        // false.
        const bool isTaken = !walker.walks;
        manager->OnActionRelease(action);
        return isTaken;
    };

    EXPECT_FALSE(press(action::ACCEPT)) << "the keys point at nothing yet";
    // The first DOWN starts from nothing and leads to left. RIGHT and DOWN lead on to right and
    // below. The next DOWN finds just the covered button, so it stays on below but still counts as
    // taken. UP goes to left, which lies straight above, while right begins at x 250, where below
    // ends.
    for (const uint32_t action : {action::DOWN, action::RIGHT, action::DOWN, action::DOWN, action::UP}) {
        EXPECT_TRUE(press(action));
        EXPECT_TRUE(press(action::ACCEPT));
    }
    EXPECT_THAT(TakeLog(),
                ElementsAre("left mouse_release_on ...", "right mouse_release_on ...", "below mouse_release_on ...",
                            "below mouse_release_on ...", "left mouse_release_on ..."));
    MoveMouse(700, 500);
    EXPECT_FALSE(press(action::ACCEPT)) << "the mouse points elsewhere";
    // With the window hidden, its ByKeys property must no longer hold on to the arrows, so the
    // walker hears LEFT.
    shown.SetVisible(false);
    EXPECT_FALSE(press(action::LEFT)) << "whoever walks has the arrows again";
}

TEST_F(InterfaceTest, AWindowIsDraggedAndResizedWithinItsLimits) {
    UIElementDesc& window = Add("window", "field", {100, 100, 300, 200});
    // With no anchor on any side the window keeps whatever place and size the drags give it. The
    // bar below is tied to both the left and the right edge and grows with the window, and the
    // corner keeps its distance from the lower right.
    window.left = window.top = window.right = window.bottom = UIAnchor::None;
    Set(window, ui_property::MinWidth, Kind::Int, 150);
    UIElementDesc& bar = AddChild(window, "bar", "dragbar", {0, 0, 200, 20});
    bar.right = UIAnchor::SameEdge;
    UIElementDesc& corner = AddChild(window, "corner", "resizebar", {190, 90, 200, 100});
    corner.left = corner.top = UIAnchor::OtherEdge;
    corner.right = corner.bottom = UIAnchor::SameEdge;
    Set(corner, UIName("border_right"), Kind::Bool);
    Set(corner, UIName("border_bottom"), Kind::Bool);
    UIElementDesc& fixed = AddChild(window, "fixed", "dragbar", {0, 20, 200, 40});
    Set(fixed, ui_property::Disabled, Kind::Bool);
    Set(fixed, ui_property::HideWhenDisabled, Kind::Bool);
    UIElement& shown = Show("window");
    const auto place = [&] { return shown.GetVisibleScreenRect(); };
    const auto drag = [&](platform::Point from, platform::Point to) {
        MoveMouse(from.x, from.y);
        Press();
        MoveMouse(to.x, to.y);
        Release();
    };

    // The pointer moves by (20, -10), and so does the window, from (100, 100) to (120, 90). The
    // size stays 200 by 100.
    drag({110, 105}, {130, 95});
    EXPECT_EQ(place(), (platform::PixelRect{120, 90, 320, 190}));
    MoveMouse(130, 95);
    Press();
    // The bar is held 10 pixels from the window's left edge. At x -500 the edge would be at -510
    // and is stopped at 0. Back at x 15 it is 15 - 10 = 5, so the distance is kept from the press
    // and is not lost while the window is stopped.
    MoveMouse(-500, 95);
    EXPECT_EQ(place().left, 0) << "it stays on the screen";
    MoveMouse(15, 95);
    EXPECT_EQ(place().left, 5) << "and under the pointer that holds it";
    MoveMouse(10, 95);
    Release();
    // The window now begins at (0, 90), so the corner lies at (190, 180) to (200, 190). Moving it
    // by (10, 20) makes the window 210 by 120.
    drag({195, 185}, {205, 205});
    EXPECT_EQ(place(), (platform::PixelRect{0, 90, 210, 210}));
    EXPECT_EQ(Find("bar").GetWidth(), 210);
    // The pointer goes 185 pixels to the left, which would leave a width of 25. MinWidth holds it
    // at 150, and the right edge stops there although the pointer goes on.
    drag({205, 205}, {20, 205});
    EXPECT_EQ(place(), (platform::PixelRect{0, 90, 150, 210}));
    Find("bar").SetBoolProperty(ui_property::Disabled, true);
    drag({20, 95}, {60, 95});
    EXPECT_EQ(place().left, 0);

    EXPECT_FALSE(Find("fixed").IsVisible());
    Find("fixed").SetBoolProperty(ui_property::Disabled, false);
    EXPECT_TRUE(Find("fixed").IsVisible());
}

// A tab names its page by id, and the page is an element of its own in the layout, not a child of
// the tab or the panel. Opening a tab must show its page and close the other tab, which hides that
// tab's page.
TEST_F(InterfaceTest, OfAllPagesOneIsOpen) {
    UIElementDesc& panel = Add("panel", "panel", {0, 0, 200, 100});
    for (const char* each : {"first", "second"}) {
        UIElementDesc& tab =
            AddChild(panel, each, "panel_page", {each[0] == 'f' ? 0 : 50, 0, each[0] == 'f' ? 50 : 100, 20});
        tab.initialState = each[0] == 'f' ? ui_state::Open : ui_state::Closed;
        for (const uint32_t state : {ui_state::Open, ui_state::Closed, ui_state::Rollover, ui_state::Ghosted})
            State(tab, state);
        Set(tab, UIName("page"), Kind::Id, UIName(std::string(each) + "_page"));
    }
    Add("first_page", "field", {0, 20, 200, 100});
    Add("second_page", "field", {0, 20, 200, 100});
    Show("panel");
    Listen("first", {"opened", "closed"});
    Listen("second", {"opened", "closed"});
    EXPECT_TRUE(Find("first_page").IsVisible());
    EXPECT_FALSE(Find("second_page").IsVisible());

    Click(60, 10);
    EXPECT_TRUE(Find("second_page").IsVisible());
    EXPECT_FALSE(Find("first_page").IsVisible());
    // The order is part of the check: the old tab tells that it has closed before the new one
    // tells that it has opened.
    EXPECT_THAT(TakeLog(), ElementsAre("first closed", "second opened"));
    Find("first").SetState(ui_state::Ghosted);
    Click(10, 10);
    EXPECT_TRUE(Find("second_page").IsVisible());

    manager->DestroyElement(&Find("second_page"));
    Pass(10);
    // The second tab is still open here, so it is closed first. Otherwise the click would change
    // nothing and the missing page would not be looked for.
    Find("second").SetState(ui_state::Closed);
    Click(60, 10);
    EXPECT_EQ(Find("second").GetStateId(), ui_state::Open) << "its page is gone, and nobody minds";
}

// Shows its text, so that tooltips have something to be made with.
class Paper final : public UIElement {
public:
    using UIElement::UIElement;
    UIText* AsText() override { return reinterpret_cast<UIText*>(this); }
    // Ten pixels for each character and 20 in height, whatever the font, so that the size of a
    // tooltip can be reckoned by hand. The 11 characters of An oil lamp make 110 by 20.
    platform::Size MeasureText(const StringInfo& measured) override {
        return {static_cast<int32_t>(measured.GetLiteral().Length()) * 10, 20};
    }
    void SetText(const StringInfo& newText) override { text = newText.GetLiteral().ToNarrow().Text(); }
    std::string text;
};
// Makes the type known under the name that the layout below uses for the words of the hint. As a
// global it is constructed before a test can ask for it.
const UIElementType paperType("paper", NewElement<Paper>);

TEST_F(InterfaceTest, ATooltipComesAfterAWhileAndFitsItsText) {
    UIElementDesc& icon = Add("icon", "field", {700, 500, 750, 550});
    // The lowest z lies in front, so the window, which has 0 and is shown later, can cover the
    // icon.
    icon.rect.z = 1;
    Set(icon, ui_property::TooltipsOn, Kind::Bool);
    Set(icon, ui_property::TooltipId, Kind::Id, UIName("hint"));
    UIElementDesc& hint = Add("hint", "field", {0, 0, 100, 30});
    Set(hint, ui_property::TooltipTextId, Kind::Id, UIName("words"));
    UIElementDesc& words = AddChild(hint, "words", "paper", {4, 4, 96, 26});
    words.right = words.bottom = UIAnchor::SameEdge;
    Add("window", "field", {600, 400, 799, 599});
    StringInfo text;
    text.SetLiteral(u"An oil lamp");
    Show("icon").SetTooltipText(text);

    MoveMouse(740, 540);
    Pass(10);
    // After 210 ms in all there must be no tooltip yet, and after 270 ms there must be one, so the
    // wait ends somewhere between the two.
    Pass(200);
    EXPECT_EQ(manager->GetTooltip(), nullptr);
    Pass(60);
    ASSERT_NE(manager->GetTooltip(), nullptr);
    EXPECT_EQ(static_cast<Paper&>(Find("words")).text, "An oil lamp");
    const platform::PixelRect place = manager->GetTooltip()->GetVisibleScreenRect();
    // The words keep a margin of 4 on each side, so the text of 110 by 20 makes the hint 118 by
    // 28. Starting at the pointer's x of 740 it would end at 858, so it is moved left until it
    // ends at 800. Its top stays at the pointer's y of 540.
    EXPECT_EQ(place, (platform::PixelRect{800 - 118, 540, 800, 568})) << "it stays on the screen";
    Pass(9000);
    EXPECT_NE(manager->GetTooltip(), nullptr);
    // A press takes the tooltip away and none comes while the button is held. After the release a
    // new wait begins with the pointer where it was.
    Press();
    Pass(1000);
    EXPECT_EQ(manager->GetTooltip(), nullptr);
    Release();
    Pass(260);
    EXPECT_NE(manager->GetTooltip(), nullptr);
    Show("window");
    Pass(10);
    Pass(260);
    EXPECT_EQ(manager->GetTooltip(), nullptr) << "it is covered";
    Find("window").SetVisible(false);
    MoveMouse(740, 540);
    Pass(10);
    Pass(260);
    EXPECT_NE(manager->GetTooltip(), nullptr);
    screen.reset();
    Pass(10);
    EXPECT_EQ(manager->GetTooltip(), nullptr);
}

TEST_F(InterfaceTest, ADraggedIconIsACopyThatIsTakenOrRefused) {
    UIElementDesc& bag = Add("bag", "field", {0, 0, 100, 50});
    Set(bag, ui_property::Container, Kind::Bool);
    UIElementDesc& icon = AddChild(bag, "icon", "field", {10, 10, 42, 42});
    Set(icon, ui_property::Dragable, Kind::Bool);
    Set(icon, UIName("count"), Kind::Int, 3);
    UIElementDesc& chest = Add("chest", "field", {200, 0, 300, 50});
    Set(chest, ui_property::Container, Kind::Bool);
    Set(chest, ui_property::DragRollover, Kind::Bool);
    State(chest, ui_state::DragAccept);
    State(chest, ui_state::DragReject);
    Show("bag");
    Show("chest");
    Listen("bag", {"start_drag_item", "stop_drag_item"});
    Listen("chest", {"stop_drag_item"});
    UIElement& original = Find("icon");

    MoveMouse(20, 20);
    Press();
    MoveMouse(23, 20);
    // Three pixels in 100 ms must not start a drag, and the fourth pixel does. The copy stands at
    // (14, 10), which is the icon's own place of (10, 10) moved by those four pixels.
    Pass(100);
    EXPECT_EQ(manager->GetDragged(), nullptr) << "a click is no drag";
    MoveMouse(24, 20);
    UIElement* const copy = manager->GetDragged();
    ASSERT_NE(copy, nullptr);
    EXPECT_NE(copy, &original);
    EXPECT_EQ(copy->GetIntProperty(UIName("count")), 3);
    EXPECT_EQ(copy->GetScreenPlace(), (platform::Point{14, 10}));
    MoveMouse(250, 20);
    Pass(10);
    EXPECT_EQ(Find("chest").GetStateId(), ui_state::DragAccept);
    Release();
    EXPECT_EQ(Find("chest").GetStateId(), ui_state::Stateless);
    EXPECT_EQ(manager->GetDragged(), nullptr);
    // The start is told to the container that the icon came from and the end to the one that took
    // it. The bag, though it listens for stop_drag_item too, must not log the end.
    EXPECT_THAT(TakeLog(), ElementsAre("bag start_drag_item ...", "chest stop_drag_item ..."));

    // The press falls on the bag beside the icon, which begins at x 10 and ends at 42. Moving onto
    // the icon with the button held and waiting 800 ms must not pick it up.
    MoveMouse(80, 20);
    Press();
    MoveMouse(20, 20);
    Pass(400);
    Pass(400);
    EXPECT_EQ(manager->GetDragged(), nullptr) << "what was not pressed is not taken along";
    Release();

    MoveMouse(20, 20);
    Press();
    MoveMouse(30, 20);
    // Called for its effect: it throws away the start message, so that the check after the release
    // sees just what follows the cancelled drag. The button stays pressed until then, and this
    // must not begin another drag.
    TakeLog();
    manager->CancelDrag();  // it is gone, and another one closes up
    Pass(400);
    EXPECT_EQ(manager->GetDragged(), nullptr);
    Listen("chest", {"not_dragable"});
    MoveMouse(250, 20);
    Pass(400);
    Release();
    EXPECT_THAT(TakeLog(), IsEmpty()) << "nobody has pressed the chest";

    // With the filter saying no, the chest shows the reject state, and the end of the drag is told
    // to the bag, where the icon came from, and not to the chest.
    Find("chest").SetDragInFilter([](UIElement&) { return false; });
    MoveMouse(20, 20);
    Press();
    MoveMouse(250, 20);
    Pass(10);
    EXPECT_EQ(Find("chest").GetStateId(), ui_state::DragReject);
    Release();
    EXPECT_THAT(TakeLog(), ElementsAre("bag start_drag_item ...", "bag stop_drag_item ..."));
    // DisallowDragOut on the container stops the drag from beginning at all, even though the icon
    // itself is still dragable.
    Find("bag").SetBoolProperty(ui_property::DisallowDragOut, true);
    MoveMouse(20, 20);
    Press();
    MoveMouse(250, 20);
    EXPECT_EQ(manager->GetDragged(), nullptr);
}

}  // namespace
