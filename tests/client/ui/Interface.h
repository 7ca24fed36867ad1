/*
 * Gives a test a UIManager over a render device of 800 by 600 and carries data round in a circle.
 * Descriptions gather in the layout, Show stores it in the database and has the screen make an
 * element from it, and Find gets living elements back from the manager. Input goes to the manager
 * as actions, and timed behaviour moves on when Pass is called. What elements say returns through
 * OnElementMessage, which turns ids into words by the names that Describe and Listen noted.
 */
#pragma once

// An interface on a screen without a window, with time that the test turns. Layouts are told in code:
//
//     UIElementDesc& window = Add("window", "field", {10, 10, 109, 59});
//     AddChild(window, "ok", "button", {5, 5, 24, 14});
//     UIElement& shown = Show("window");  // after this the layout is in use, and does not change
//
// Whatever elements say is written down in `log`, if the test listens to it.

#include <map>

#include "client/input/InputActions.h"
#include "client/ui/UIElementType.h"
#include "client/ui/UIScreen.h"
#include "core/ids/Actions.h"
#include "tests/client/render/Device.h"
#include "tests/core/FakeTime.h"
#include "tests/support/MemoryDatabase.h"

class InterfaceTest : public DeviceTest, protected UIMessageListener {
protected:
    static constexpr DataID LayoutId = 0x22000001;

    struct NoModels final : SceneModelMaker {
        std::unique_ptr<SceneModel> CreateModel(DataID, InstanceID) override { return nullptr; }
    };

    void SetUp() override {
        DeviceTest::SetUp();
        ASSERT_TRUE(RenderDriver::Create({}));
        ASSERT_TRUE(RenderDevice::Create({.width = 800, .height = 600}, {}));
        layout.designWidth = 800;
        layout.designHeight = 600;
        // Up to 64 elements, the references that Add returns stay valid. One more would move the
        // vector's storage and leave them dangling.
        layout.elements.reserve(64);  // tests hold on to descriptions
        manager = std::make_unique<UIManager>(UIStage{overlay, cursor, models});
        Pass(1);
    }
    void TearDown() override {
        // Listening stops first, so that nothing said while the elements are taken down reaches
        // the log. The screen goes while the manager still lives, and the caches are flushed once
        // both are gone.
        StopListeningToElements();
        StopListeningToMessages();
        screen.reset();
        manager.reset();
        database.FlushCaches();
        DeviceTest::TearDown();
    }

    // --- layouts ---
    static UIElementDesc Describe(const char* id, const char* type, const platform::PixelRect& rect) {
        UIElementDesc made;
        made.id = UIName(id);
        made.type = UIName(type);
        // Tests give right and bottom as the first pixel outside, while a description stores the
        // last one inside: 100 to 300 is kept as 100 to 299. The final 0 is z.
        made.rect = {static_cast<int16_t>(rect.left), static_cast<int16_t>(rect.top),
                     static_cast<int16_t>(rect.right - 1), static_cast<int16_t>(rect.bottom - 1), 0};
        made.left = made.top = UIAnchor::SameEdge;
        made.right = made.bottom = UIAnchor::OtherEdge;
        made.states.emplace_back().id = ui_state::Stateless;
        names[made.id] = id;
        return made;
    }
    UIElementDesc& Add(const char* id, const char* type, const platform::PixelRect& rect) {
        return layout.elements.emplace_back(Describe(id, type, rect));
    }
    // Finds the state or appends it. The reference holds until another state is appended to the
    // same element.
    static UIStateDesc& State(UIElementDesc& element, uint32_t id = ui_state::Stateless) {
        const auto found = std::ranges::find(element.states, id, &UIStateDesc::id);
        if (found != element.states.end()) return *found;
        UIStateDesc& made = element.states.emplace_back();
        made.id = id;
        return made;
    }
    static UIElementDesc& AddChild(UIElementDesc& parent, const char* id, const char* type,
                                   const platform::PixelRect& rect) {
        // Keeps references to children valid for up to 16 of them in one state. Calling it again
        // for later children changes nothing.
        State(parent).children.reserve(16);
        return State(parent).children.emplace_back(Describe(id, type, rect));
    }
    using Kind = UIPropertyRecord::Kind;
    // Appends without looking for an earlier record of the same name. The value is 32 raw bits, so
    // a float has to be passed as its bit pattern.
    static void Set(UIElementDesc& element, uint32_t name, Kind kind, uint32_t value = 1,
                    uint32_t state = ui_state::Stateless) {
        State(element, state).properties.push_back({name, kind, value, {}});
    }

    // --- the interface ---
    void Store() { database.Put(LayoutId, layout); }
    UIElement& Show(const char* id) {
        Store();
        UIElement* const made = screen->CreateLayoutElement(LayoutId, UIName(id));
        platform::Require(made, "the layout has no such element");
        return *made;
    }
    UIElement& Find(const char* id) { return *manager->FindElement(UIName(id)); }
    // Time has to move before the clock reads it, and the clock before the manager updates.
    // However long the span, it makes a single update, so a test of repetition must call this in
    // small steps.
    void Pass(uint32_t milliseconds) {
        time.Pass(milliseconds);
        GameClock::Update();
        manager->Update();
    }
    void MoveMouse(int32_t x, int32_t y) {
        manager->OnActionPress(action::CURSOR_X, static_cast<float>(x));
        manager->OnActionPress(action::CURSOR_Y, static_cast<float>(y));
    }
    void Press(uint32_t action = action::CLICK_LEFT) { manager->OnActionPress(action, 1); }
    void Release(uint32_t action = action::CLICK_LEFT) { manager->OnActionRelease(action); }
    void Click(int32_t x, int32_t y) {
        MoveMouse(x, y);
        Press();
        Release();
    }

    void Listen(const char* id, std::initializer_list<const char*> messageNames) {
        names[UIName(id)] = id;
        for (const char* each : messageNames) {
            names[UIName(each)] = each;
            ListenToElement(UIName(id), UIName(each));
        }
    }
    void OnElementMessage(uint32_t id, UIElement*, uint32_t message, uintptr_t data) override {
        // Data of 0 adds nothing, 1 is written out, and anything larger becomes three dots, so
        // that expectations need not know pointers or packed values.
        const bool isSmall = data < 2;
        log.push_back(names[id] + " " + names[message] + (isSmall ? data ? " 1" : "" : " ..."));
    }
    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }

    // Goes as long as a key is held that no element took.
    struct Walker : UIMessageListener {
        Walker() {
            ListenToMessage(ui_notice::ActionPressed);
            ListenToMessage(ui_notice::ActionReleased);
        }
        void OnMessage(uint32_t message, uintptr_t) override { walks = message == ui_notice::ActionPressed; }
        bool walks = false;
    };

    static inline std::map<uint32_t, std::string> names;
    std::vector<std::string> log;
    FakeTime time;
    MemoryDatabase database;
    UILayout layout;
    OverlayList overlay;
    Cursor cursor;
    NoModels models;
    std::unique_ptr<UIManager> manager;
    std::unique_ptr<UIScreen> screen = std::make_unique<UIScreen>();
};
