// What elements do when they enter and leave their states, and who hears of it.

#include <gmock/gmock.h>

#include "tests/client/ui/Interface.h"

using testing::ElementsAre;

namespace {

// The tests describe elements, show them and drive them with SetState, with mouse input and with
// Pass(), which lets time run and a frame go by. What listeners hear is compared with an expected
// order; the rest is read from the elements, their layers and the picture drawn of them.
// Properties and children are checked right after a state change, while timed fades, removals and
// redrawing need a Pass() first.
constexpr uint32_t Red = UIName("red"), Blue = UIName("blue");

TEST_F(InterfaceTest, AStateBringsItsPropertiesChildrenAndPlace) {
    UIElementDesc& lamp = Add("lamp", "field", {0, 0, 100, 100});
    Set(lamp, UIName("oil"), Kind::Int, 1);
    Set(lamp, UIName("oil"), Kind::Int, 2, Red);
    AddChild(lamp, "always", "field", {0, 0, 10, 10});
    // Both states have a flame, but of different types, so one left over from Red cannot pass for
    // the one of Blue.
    State(lamp, Red).children.push_back(Describe("flame", "field", {0, 0, 10, 10}));
    State(lamp, Blue).children.push_back(Describe("flame", "button", {0, 0, 10, 10}));
    // The right and bottom edges are the last pixels inside: 69 and 79 become 70 and 80 below, a
    // field of 20 by 20.
    State(lamp, Blue).rect = {50, 60, 69, 79, 0};
    State(lamp, Red).flags = UIStateDesc::ChildrenFollow;
    // Naming the state is enough to describe it; the child needs a Red of its own to follow the
    // lamp into.
    State(State(lamp).children[0], Red);
    UIElement& shown = Show("lamp");
    const UIElement* const always = &Find("always");

    EXPECT_EQ(shown.GetIntProperty(UIName("oil")), 1);
    EXPECT_EQ(shown.FindChildById(UIName("flame")), nullptr);
    shown.SetState(Red);
    EXPECT_EQ(shown.GetIntProperty(UIName("oil")), 2);
    EXPECT_EQ(shown.FindChildById(UIName("always")), always);
    EXPECT_EQ(always->GetStateId(), Red);
    ASSERT_NE(shown.FindChildById(UIName("flame")), nullptr);
    EXPECT_EQ(shown.FindChildById(UIName("flame"))->GetTypeId(), UIName("field"));
    shown.SetState(Blue);
    EXPECT_EQ(shown.FindChildById(UIName("flame"))->GetTypeId(), UIName("button"));
    EXPECT_EQ(shown.GetVisibleScreenRect(), (platform::PixelRect{50, 60, 70, 80}));
    shown.SetState(ui_state::Stateless);
    Pass(10);
    EXPECT_EQ(manager->FindElement(UIName("flame")), nullptr);
}

TEST_F(InterfaceTest, MediaWaitJumpAndLeadOn) {
    UIElementDesc& bell = Add("bell", "field", {0, 0, 10, 10});
    // The jump goes to entry 1, the first pause, so ding is heard only once. Each Pass(101) ends
    // one pause of 0.1 seconds: dong comes with the first, third and fifth, which makes three.
    State(bell).media = {UIMediaMessage{UIName("ding")}, UIMediaPause{0.1f, 0.1f}, UIMediaMessage{UIName("dong")},
                         UIMediaPause{0.1f, 0.1f}, UIMediaJump{1}};
    State(bell, Red).media = {UIMediaMessage{UIName("ding")}, UIMediaJump{0}};
    // Blue and green send the element to one another without a pause, so following them blindly
    // would never return.
    State(bell, Blue).media = {UIMediaState{UIName("green")}};
    State(bell, UIName("green")).media = {UIMediaState{Blue}};
    Listen("bell", {"ding", "dong"});
    UIElement& shown = Show("bell");
    for (int i = 0; i < 5; i++)
        Pass(101);
    EXPECT_THAT(TakeLog(), ElementsAre("bell ding", "bell dong", "bell dong", "bell dong"));
    shown.SetState(Red);
    TakeLog();
    Pass(10);
    Pass(10);
    EXPECT_THAT(TakeLog(), ElementsAre("bell ding", "bell ding")) << "a ring without a pause goes round once a frame";
    shown.SetState(Blue);  // must end
    Pass(10);
}

TEST_F(InterfaceTest, WhoHearsAChildMayLeadItsParentOn) {
    UIElementDesc& lamp = Add("lamp", "field", {0, 0, 10, 10});
    for (const uint32_t state : {Red, Blue})
        State(lamp, state).flags = UIStateDesc::ChildrenFollow;
    for (const char* const flame : {"left", "right"}) {
        UIElementDesc& child = AddChild(lamp, flame, "field", {0, 0, 5, 5});
        State(child, Red).media = {UIMediaMessage{UIName("hot")}};
        State(child, Blue);
    }
    UIElement& shown = Show("lamp");
    struct Cooler final : UIMessageListener {
        explicit Cooler(UIElement& whatBurns) : lamp(whatBurns) {
            ListenToElement(UIName("left"), UIName("hot"));
            ListenToElement(UIName("right"), UIName("hot"));
        }
        // Called for the first child while the lamp is still handing Red to its children. The walk
        // it interrupts must not go on and set a child, or the lamp itself, back to Red.
        void OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) override { lamp.SetState(Blue); }
        UIElement& lamp;
    } cooler(shown);
    shown.SetState(Red);
    for (const char* const each : {"lamp", "left", "right"})
        EXPECT_EQ(Find(each).GetStateId(), Blue) << each;
}

TEST_F(InterfaceTest, ALayerFadesBeforeItsStateIsLeft) {
    UIElementDesc& window = Add("window", "field", {0, 0, 10, 10});
    // The other state is the one come from for Enter and the one gone to for Leave; alpha is
    // stored as the bits of a float.
    const auto fade = [](UITransition::Trigger trigger, uint32_t with, float alpha, double seconds) {
        return UITransition{
            .trigger = trigger, .otherState = with, .values = {std::bit_cast<uint32_t>(alpha)}, .duration = seconds};
    };
    State(window).transitions = {fade(UITransition::Trigger::Enter, ui_state::None, 0.5f, 0),
                                 fade(UITransition::Trigger::Leave, Red, 0, 1)};
    State(window, Red).transitions = {fade(UITransition::Trigger::Enter, ui_state::All, 1, 1),
                                      fade(UITransition::Trigger::Leave, ui_state::All, 0, 1)};
    UIElement& shown = Show("window");
    const UILayer& layer = *shown.GetRootLayer();
    EXPECT_FLOAT_EQ(layer.Alpha(), 0.5f);
    // Leaving takes a second from 0.5 to 0, so after 500 ms alpha is 0.25 and the state is still
    // the old one. At 1001 ms Red begins, and its own fade from 0 to 1 is at 0.5 another 500 ms
    // later.
    shown.SetState(Red);
    Pass(500);
    EXPECT_EQ(shown.GetStateId(), ui_state::Stateless);
    EXPECT_NEAR(layer.Alpha(), 0.25f, 0.01f);
    Pass(501);
    EXPECT_EQ(shown.GetStateId(), Red);
    Pass(500);
    EXPECT_NEAR(layer.Alpha(), 0.5f, 0.01f);

    shown.SetState(Blue);
    Pass(500);
    shown.SetState(Red);
    // Each of these passes outlasts a one-second fade, so there is time for one out and one in.
    Pass(1001);
    Pass(1001);
    EXPECT_FLOAT_EQ(layer.Alpha(), 1) << "called back on its way, it is seen again";
}

TEST_F(InterfaceTest, AnElementMayHaveADescriptionOfItsOwn) {
    UIElementDesc& page = Add("page", "field", {0, 0, 10, 10});
    AddChild(page, "word", "field", {0, 0, 5, 5});
    State(page, Red);
    UIElement &first = Show("page"), &second = Show("page");
    // The page describes Red but no Blue, so Blue takes no image. The image for Red goes to first
    // alone; second, shown from the same description, stays without.
    EXPECT_FALSE(first.AddStateImage(0x41000099, image_mode::Copy, Blue));
    EXPECT_TRUE(first.AddStateImage(0x41000099, image_mode::Copy, Red));
    first.SetState(Red);
    second.SetState(Red);
    EXPECT_TRUE(first.GetImage());
    EXPECT_FALSE(second.GetImage());
    // What was made of it outlives it.
    UIElement* const copy = first.Clone();
    manager->DestroyElement(&first);
    Pass(10);
    // Leaving Red makes the copy use its description after the element it was made from is gone,
    // so that description must still be there.
    copy->SetState(ui_state::Stateless);
    EXPECT_NE(copy->FindChildById(UIName("word")), nullptr);
}

// --- listeners ------------------------------------------------------------------------------------------------------

struct Guest final : UIMessageListener {
    explicit Guest(std::function<void()> then = {}) : act(std::move(then)) { ListenToMessage(7); }
    void OnMessage(uint32_t, uintptr_t) override {
        heard++;
        // The action is taken out before it runs, so it runs once, even if it sends the same
        // message again.
        if (act) std::exchange(act, {})();
    }
    std::function<void()> act;
    int heard = 0;
};

TEST_F(InterfaceTest, ListenersComeAndGoWhileTheyAreTold) {
    std::unique_ptr<Guest> second, newcomer;
    Guest first([&] {
        // This guest stands behind first and ends before its turn, while newcomer joins during the
        // round and is still told in it. Neither may make the round skip last.
        second.reset();
        newcomer = std::make_unique<Guest>();
        manager->BroadcastMessage(8);  // a message within a message
    });
    second = std::make_unique<Guest>();
    Guest leaver([&] { leaver.StopListeningToMessage(7); });
    Guest last;
    manager->BroadcastMessage(7);
    EXPECT_EQ(last.heard, 1) << "nobody is passed over";
    EXPECT_EQ(newcomer->heard, 1);
    manager->BroadcastMessage(7);
    EXPECT_EQ(leaver.heard, 1);
    EXPECT_EQ(last.heard, 2);

    // Registrations are counted: one from the constructor and one from here, less one, leave last
    // listening. StopListeningToMessages below drops what remains.
    last.ListenToMessage(7);
    last.StopListeningToMessage(7);
    manager->BroadcastMessage(7);
    EXPECT_EQ(last.heard, 3) << "registered twice, taken back once";
    last.StopListeningToMessages();
    last.ListenToMessage(7);
    manager->BroadcastMessage(7);
    EXPECT_EQ(last.heard, 4);
}

TEST_F(InterfaceTest, ElementsMayEndInsideTheirOwnMessages) {
    UIElementDesc& window = Add("window", "field", {0, 0, 100, 100});
    AddChild(window, "close", "button", {0, 0, 20, 20});
    UIElement* shown = &Show("window");
    struct Closer final : UIMessageListener {
        void OnElementMessage(uint32_t, UIElement* sender, uint32_t, uintptr_t) override {
            // The window is hidden at once but lives until the next frame. That is why sender can
            // still be asked for its ancestor and be destroyed again, and why shown may be read
            // before Pass().
            manager.DestroyElement(sender);
            manager.DestroyElement(sender->GetTopAncestor());
            manager.DestroyElement(sender);
        }
        explicit Closer(UIManager& in) : manager(in) { ListenToElement(UIName("close"), ui_message::MousePress); }
        UIManager& manager;
    } closer(*manager);
    Click(5, 5);
    EXPECT_FALSE(shown->IsVisible());
    Pass(10);
    EXPECT_EQ(manager->FindElement(UIName("close")), nullptr);
    EXPECT_EQ(manager->FindElement(UIName("window")), nullptr);
    EXPECT_EQ(manager->GetElementUnderMouse(), nullptr);
}

// --- layers ---------------------------------------------------------------------------------------------------------

TEST_F(InterfaceTest, ThePointerFindsTheWindowInFront) {
    // The smaller z lies in front, and the two overlap from 50 to 100, so 75, 75 is inside both.
    Add("back", "field", {0, 0, 100, 100}).rect.z = 20;
    Add("front", "field", {50, 50, 150, 150}).rect.z = 10;
    UIElement &back = Show("back"), &front = Show("front");
    MoveMouse(75, 75);
    Pass(10);
    EXPECT_EQ(manager->GetElementUnderMouse(), &front);
    manager->MoveLayerLast(*back.GetRootLayer());
    MoveMouse(76, 75);
    Pass(10);
    EXPECT_EQ(manager->GetElementUnderMouse(), &back);
    // Hiding and showing keeps the window's place in the order, so back stays in front.
    front.SetVisible(false);
    front.SetVisible(true);
    std::vector<Drawable*> drawn;
    for (Drawable* each = overlay.First(); each; each = overlay.Next())
        drawn.push_back(each);
    ASSERT_EQ(drawn.size(), 2u);
    EXPECT_LT(drawn[1]->Z(), drawn[0]->Z()) << "what is drawn last takes the clicks";

    Listen("front", {"mouse_press"});
    Listen("back", {"mouse_press"});
    Press();
    Release();
    EXPECT_THAT(TakeLog(), ElementsAre("back mouse_press ...")) << "what lies behind a window is not pressed";
    back.SetVisible(false);
    Press();
    EXPECT_THAT(TakeLog(), ElementsAre("front mouse_press ...")) << "the mouse has not moved since";
}

TEST_F(InterfaceTest, OnlyWhatHasChangedIsDrawnAnew) {
    UIElementDesc& window = Add("window", "field", {0, 0, 100, 100});
    AddChild(window, "red", "field", {10, 10, 20, 20});
    // With z 1 blue lies behind red; they share 15 to 20, so 19, 19 tells which one wins, and 25,
    // 25 is blue alone.
    AddChild(window, "blue", "field", {15, 15, 30, 30}).rect.z = 1;
    Surface picture;
    ASSERT_TRUE(picture.Create(5, 5, static_cast<uint32_t>(platform::PixelCode::A8R8G8B8), true));
    SurfaceRect(picture).Fill({1, 0, 0, 1});
    Surface stored;
    const std::vector<uint32_t> pixels = Pixels(picture);
    stored.SetStored(5, 5, static_cast<uint32_t>(platform::PixelCode::A8R8G8B8),
                     {reinterpret_cast<const uint8_t*>(pixels.data()),
                      reinterpret_cast<const uint8_t*>(pixels.data() + pixels.size())});
    database.Put(0x41000005, stored);

    UIElement& shown = Show("window");
    Pass(10);
    const auto at = [&](int32_t x, int32_t y) {
        RGBAColor color;
        SurfaceRect whole(*shown.GetRootLayer()->Picture());
        EXPECT_TRUE(whole.GetPixel(x, y, color));
        return color.ToARGB();
    };
    EXPECT_EQ(at(12, 12), 0u);
    Find("red").SetImage(0x41000005, image_mode::Copy);   // tiled
    Find("blue").SetImage(0x41000099, image_mode::Copy);  // nobody has it
    Pass(10);
    EXPECT_EQ(at(12, 12), 0xFFFF0000);
    EXPECT_EQ(at(19, 19), 0xFFFF0000) << "the red one lies in front";
    EXPECT_EQ(at(25, 25), 0xFF4C4C66) << "what is missing is seen";
    // Green marks what was drawn before: where it is still seen, nothing was redrawn. The move
    // must renew the old place, now empty, and the new one, and leave 90, 90 alone.
    SurfaceRect(*shown.GetRootLayer()->Picture()).Fill({0, 1, 0, 1});
    Find("red").MoveTo(60, 60);
    Pass(10);
    EXPECT_EQ(at(12, 12), 0u);
    EXPECT_EQ(at(65, 65), 0xFFFF0000);
    EXPECT_EQ(at(90, 90), 0xFF00FF00) << "nothing has changed there";
    Pass(10);
    EXPECT_EQ(at(90, 90), 0xFF00FF00);
    Find("red").SetBoolProperty(ui_property::SizeImageToOwner, true);
    // At 40 red reaches from 60 to 100 and covers 95, 95. At 30000 a picture stretched to full
    // size would take 3.6 GB at four bytes a pixel, though the window shows only 40 by 40 of it.
    for (const int32_t size : {40, 30000}) {
        Find("red").SetSize(size, size);
        Pass(10);
        EXPECT_EQ(at(95, 95), 0xFFFF0000) << size;
    }
}

}  // namespace
