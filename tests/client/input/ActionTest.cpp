// From actions to what they do.

#include "client/input/InputActionDispatcher.h"
#include "tests/client/input/InputStage.h"

// A count for each thread, so what other threads allocate meanwhile does not disturb the measuring
// in AnEventNeedsNoMemory.
extern thread_local size_t allocations;

namespace {

using testing::ElementsAre;
using enum platform::InputEvent::Kind;

// Everything that the dispatcher asks for, a line for each call.
struct Receivers : MovementReceiver, InterfaceReceiver {
    // The lines go to a vector of the fixture, because the dispatcher owns this object and may
    // destroy it first.
    explicit Receivers(std::vector<std::string>& out) : calls(out) {}
    template <class... Values>
    void Add(const char* name, Values... values) {
        // Makes lines such as "camera 3 2". They are short enough for common libraries to keep
        // them inside of the string, without memory from the heap, and AnEventNeedsNoMemory relies
        // on that.
        std::string line = name;
        ((line += " " + std::to_string(values)), ...);
        calls.push_back(line);
    }
    void OnMotionPress() override { Add("motion"); }
    void NotifyMotionState() override { Add("notify"); }
    void StartAction(uint32_t parameter) override { Add("start", parameter); }
    void StopAction(uint32_t parameter) override { Add("stop", parameter); }
    void CameraActionStart(uint32_t parameter, float scale) override {
        Add("camera", parameter, static_cast<int>(scale));
    }
    // A stop tells the action and not the parameter of its handler. Its low byte is enough here to
    // tell the actions apart.
    void CameraActionStop(uint32_t action) override { Add("camera stop", action & 0xFF); }
    void MouseLook(int32_t x, int32_t y) override { Add("look", x, y); }
    void OnActionPress(uint32_t parameter, float value) override { Add("press", parameter, static_cast<int>(value)); }
    void OnActionRelease(uint32_t action) override { Add("release", action & 0xFF); }

    std::vector<std::string>& calls;
};

class DispatcherTest : public InputStage {
protected:
    // A modifier of its own bit, 8, for which no action has a handler.
    static constexpr uint32_t Weak = 0x40000036;

    void SetUp() override {
        ActionMap map;
        // Gives an action its class and a handler for one state of the modifiers, none unless
        // told. The 2 is the scale that camera handlers pass on.
        const auto add = [&](uint32_t action, ActionClass actionClass, HandlerKind kind, uint32_t parameter,
                             uint32_t state = 0) {
            map.SetActionClass(action, actionClass);
            map.SetHandler(action, state, {kind, parameter, 2});
        };
        add(action::Forward, ActionClass::Hold, HandlerKind::Motion, 1);
        add(0x40000024, ActionClass::Hold, HandlerKind::Motion, 5);
        add(action::Jump, ActionClass::OneFrame, HandlerKind::Motion, 7);
        add(action::Run, ActionClass::Toggle, HandlerKind::ObjectAction, 9);
        add(action::Wave, ActionClass::Hold, HandlerKind::ObjectAction, 11);
        // A second handler for the same action, chosen while the modifier with bit 1 is held.
        add(action::Wave, ActionClass::Hold, HandlerKind::ObjectAction, 12, 1);
        add(action::Zoom, ActionClass::Hold, HandlerKind::Camera, 3);
        add(action::Click, ActionClass::Hold, HandlerKind::Interface, 4);
        add(action::CursorX, ActionClass::Hold, HandlerKind::Interface, 1);
        add(action::CursorY, ActionClass::Hold, HandlerKind::Interface, 2);
        add(action::Shift, ActionClass::Hold, HandlerKind::Modifier, 1);
        add(Weak, ActionClass::Hold, HandlerKind::Modifier, 8);
        database.Put(GameActions, map);

        InputStage::SetUp();
        auto movement = std::make_unique<Receivers>(calls);
        // Taken before the move, since movement is empty afterwards. The same object serves as
        // both receivers and lives as long as the dispatcher.
        InterfaceReceiver* const interface = movement.get();
        ASSERT_TRUE(InputActionDispatcher::Create(std::move(movement)));
        dispatcher = InputActionDispatcher::Get();
        dispatcher->SetInterface(interface);
    }
    void TearDown() override {
        InputActionDispatcher::Destroy();
        InputStage::TearDown();
    }
    // Every action has an input of its own, unless it is told.
    void Input(uint32_t action, float value, uint32_t code = 0) {
        dispatcher->OnInput(action, value, 0, code ? code : action, 1);
    }
    std::vector<uint32_t> Held() const {
        std::vector<uint32_t> actions;
        for (const HeldInput& input : dispatcher->HeldInputs())
            actions.push_back(input.action);
        return actions;
    }
    // Takes the lines out, so each check sees just what happened since the one before.
    std::vector<std::string> Calls() { return std::exchange(calls, {}); }

    std::vector<std::string> calls;
    InputActionDispatcher* dispatcher = nullptr;
};

// Held actions are kept for each key: two keys hold Forward, and letting go of one leaves the
// other. A one-frame action is gone after Update, and a toggled one stays until it is pressed
// again.
TEST_F(DispatcherTest, ActionsLastAsTheirClassSays) {
    Input(action::Forward, 2.7f, 1);
    Input(action::Forward, 40000, 2);
    Input(action::Jump, 1);
    EXPECT_THAT(Held(), ElementsAre(action::Forward, action::Forward, action::Jump));
    // Values are cut to whole numbers, so 2.7 becomes 2 and, further down, -2.7 becomes -2. They
    // also have to fit 16 bits: 40000 wraps around to 40000 - 65536 = -25536.
    EXPECT_EQ(dispatcher->HeldInputs()[0].value, 2);
    EXPECT_EQ(dispatcher->HeldInputs()[1].value, -25536);
    dispatcher->Update();
    Input(action::Jump, 0);
    Input(action::Forward, 0, 1);
    EXPECT_TRUE(dispatcher->IsInputHeld(action::Forward)) << "by the other key";
    // Three lines for three presses. Letting go of Jump and Forward adds none.
    EXPECT_THAT(Calls(), ElementsAre("motion", "motion", "motion"));

    Input(action::Run, 1);
    Input(action::Run, 0);
    EXPECT_THAT(Held(), ElementsAre(action::Forward, action::Run));
    Input(action::Run, 1);
    EXPECT_THAT(Held(), ElementsAre(action::Forward));
    Input(action::Run, 0);
    // The first press starts and the second one stops. Both releases pass without a call.
    EXPECT_THAT(Calls(), ElementsAre("start 9", "stop 9"));

    Input(action::Run, 1);
    Input(action::Forward, -2.7f, 2);  // ends running on, and takes the place of the same key
    EXPECT_THAT(Held(), ElementsAre(action::Forward));
    EXPECT_EQ(dispatcher->HeldInputs()[0].value, -2);
    Input(0x4000FFFF, 1);
    EXPECT_EQ(Held().size(), 1u) << "an action that the map does not hold";
}

TEST_F(DispatcherTest, HandlersAreToldWhatTheyAreFor) {
    Input(0x40000024, 1);
    for (const uint32_t each : {action::Zoom, action::Click}) {
        Input(each, 1);
        Input(each, 0);
    }
    dispatcher->OnMouseDelta(3, -4);
    // A press tells the parameter from the map, 3 for the camera with its scale 2, and 4 for the
    // click with its value 1. The 53 and the 4 after release are low bytes of the actions
    // themselves.
    EXPECT_THAT(Calls(),
                ElementsAre("motion", "notify", "camera 3 2", "camera stop 53", "press 4 1", "release 4", "look 3 -4"));
}

TEST_F(DispatcherTest, ModifiersChooseTheHandler) {
    Input(action::Shift, 1);
    EXPECT_TRUE(dispatcher->HasModifier1());
    Input(action::Wave, 1);
    Input(action::Shift, 0);
    // The same key pressed again while it is held keeps the handler it began with, 12, although
    // Shift is up by now.
    Input(action::Wave, 1);
    Input(action::Wave, 0);
    EXPECT_THAT(Calls(), ElementsAre("start 12", "start 12", "stop 12")) << "what began with Shift ends without it";

    Input(action::Shift, 1);
    Input(Weak, 1);
    // The bits of held modifiers are joined: 1 | 8 = 9.
    EXPECT_EQ(dispatcher->GetModifierState(), 9u);
    Input(action::Wave, 1, 2);  // 9 means 1 to those who do not know 8
    Input(action::Shift, 0);
    // Another key code makes this a new input, which chooses its handler afresh. State 8 has none
    // for Wave, so the one for state 0 is taken, with 11.
    Input(action::Wave, 1, 3);
    EXPECT_THAT(Calls(), ElementsAre("start 12", "start 11"));
}

TEST_F(DispatcherTest, TheCursorIsSomewhereAlways) {
    Input(action::CursorX, 7);
    // For the cursor 0 is a place and not a release, so it arrives as a press with the value 0.
    // Letting all keys go gives no release either.
    Input(action::CursorX, 0);
    Input(action::CursorY, 0);
    EXPECT_THAT(Calls(), ElementsAre("press 1 7", "press 1 0", "press 2 0"));
    manager.Activate({});
    EXPECT_THAT(Calls(), testing::IsEmpty());
}

TEST_F(DispatcherTest, KeysThatBeginToMeanSomethingElseAreLetGo) {
    // Run comes last because a press of Forward may end it, as the first test shows.
    const auto holdAll = [this] {
        for (const uint32_t each : {action::Forward, action::Shift, action::Click, action::Run})
            Input(each, 1);
    };
    holdAll();
    manager.SetTextFocus(this);
    // Typing takes Forward away but leaves modifiers, clicks and toggled actions. Giving the focus
    // back does not bring Forward back, as its key would have to be pressed again.
    EXPECT_THAT(Held(), ElementsAre(action::Shift, action::Click, action::Run));
    manager.SetTextFocus(nullptr);
    EXPECT_THAT(Held(), ElementsAre(action::Shift, action::Click, action::Run));
    manager.Activate({});
    EXPECT_THAT(Held(), ElementsAre(action::Run)) << "toggled, not held";
}

TEST_F(DispatcherTest, AnEventNeedsNoMemory) {
    PutKeyMap(MainKeys, {{"DIKEYBOARD_W", action::Forward}, {"DIKEYBOARD_A", action::Wave}});
    ASSERT_TRUE(manager.LoadKeyMapData(MainKeys, 0));
    // Memory that this listener took for the same actions would be counted too.
    manager.RemoveListener(heard, input_interest::Actions);
    // Room for all lines to come, so that the vector does not grow while memory is counted.
    // Calls() would take this room away with the lines and must not be used before the end.
    calls.reserve(1000);
    const auto allocationsOf = [&](int presses) {
        // Even rounds press and odd ones release, so the number of rounds has to be even for all
        // to be let go in the end.
        for (int i = 0; i < presses; i++) {
            for (const char* key : {"DIKEYBOARD_W", "DIKEYBOARD_A"})
                Key(key, i % 2 == 0);
            Submit(MouseMove, {150 + i, 100}, {1, 0});
            Submit(MouseButton, {150 + i, 100}, {}, i % 2 == 0);
        }
        // Read after the events are submitted, so the count covers what Poll does with them and
        // not the making of the queue.
        const size_t before = allocations;
        manager.Poll();
        return allocations - before;
    };
    allocationsOf(2);  // the names of the keys, and room for what is held
    EXPECT_EQ(allocationsOf(20), 0u);
    EXPECT_GE(calls.size(), 30u) << "and yet everything happened";
}

TEST_F(DispatcherTest, ThereIsNoneWithoutAnActionMap) {
    // TearDown destroys the dispatcher once more, so Destroy has to bear that there is none.
    InputActionDispatcher::Destroy();
    EXPECT_EQ(InputActionDispatcher::Get(), nullptr);
    // Without a root map the action map cannot be found, and Create then answers false and leaves
    // nothing behind.
    database.SetRootMapID(0);
    EXPECT_FALSE(InputActionDispatcher::Create(nullptr));
    EXPECT_EQ(InputActionDispatcher::Get(), nullptr);
}

TEST(ActionMap, PacksInOrderAndRefusesDoubles) {
    ActionMap map;
    EXPECT_EQ(map.GetPackSize(), 20u);
    map.SetActionClass(7, ActionClass::Toggle);
    map.SetActionClass(5, ActionClass::Hold);
    map.SetHandler(5, 8, {HandlerKind::Camera, 6, 0.1f});
    map.SetActionNames(5, 1, 0);
    std::vector<uint8_t> bytes(map.GetPackSize());
    map.Pack(bytes);
    ActionMap read;
    ASSERT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read.GetActionClass(7), ActionClass::Toggle);
    ASSERT_TRUE(read.LookUp(5, 8));
    EXPECT_EQ(*read.LookUp(5, 8), (ActionHandler{HandlerKind::Camera, 6, 0.1f}));
    // The map itself answers for the exact state only. Falling back to fewer modifiers, as in
    // ModifiersChooseTheHandler, is left to the dispatcher.
    EXPECT_EQ(read.LookUp(5, 0), nullptr);
    // Cut off at any place, the bytes must be refused and not read past their end.
    for (size_t length = 0; length < bytes.size(); length++)
        EXPECT_FALSE(read.UnPack(std::span(bytes).first(length)));

    EXPECT_EQ(bytes[12], 5) << "the lesser action first";
    // Each action and its class take eight bytes, so the second action starts at 12 + 8 = 20.
    // Turning its 7 into 5 makes the same action appear twice.
    bytes[20] = 5;
    EXPECT_FALSE(read.UnPack(bytes));
}

}  // namespace
