/*
 * Lets a test play input against a real DirectInputManager, with key maps from memory and a window
 * of its own. DataStage fills a database with the tables that lead from a key map's key to its
 * record, and InputStage adds the window, the manager and a listener that writes down what it
 * hears. A test stores and loads key maps, submits events with Key, Submit or Text, calls Frame to
 * have them handled, and then compares what was heard. Events wait until the manager polls or the
 * window's messages are handled, so the order of these calls is part of a test.
 */
#pragma once

// A small set of data, a window with its devices, and a player who presses keys.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>

#include "client/data/DIDMapper.h"
#include "client/data/Database.h"
#include "client/data/EnumMapper.h"
#include "client/data/file/DatFile.h"
#include "client/input/ActionMap.h"
#include "client/input/DirectInputManager.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputCodes.h"
#include "client/input/InputMessages.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"
#include "tests/platform/Sandbox.h"
#include "tests/platform/win/Stage.h"

namespace action {
// CursorX and CursorY need to stay the lowest ids: a test drops cursor moves by comparing with
// CursorY.
constexpr uint32_t CursorX = 0x40000001, CursorY = 0x40000002, Wheel = 0x40000003, Click = 0x40000004,
                   DoubleClick = 0x40000007;
constexpr uint32_t Select = 0x4000000E, CaretLeft = 0x40000013, Accept = 0x40000018;
constexpr uint32_t Forward = 0x40000020, Jump = 0x40000023, Run = 0x40000027, Turn = 0x40000028;
constexpr uint32_t Wave = 0x40000031, Bow = 0x40000032, Talk = 0x40000033, Shift = 0x40000034, Zoom = 0x40000035;
constexpr uint32_t ScrollDown = 0x400000B9;
}  // namespace action

// Data objects that lie in memory.
class StageDatabase : public Database {
public:
    StageDatabase() { CreateTypeCaches(); }
    // Closes here, while the records and the overrides below still exist; in the base destructor
    // both would be gone.
    ~StageDatabase() override { Close(); }

    // The record gets its full size before Pack fills it. Putting an id again replaces the bytes
    // but does not touch an object loaded from them earlier.
    void Put(DataID id, DataObject& object) {
        object.SetID(id);
        records[id].resize(object.GetPackSize());
        object.Pack(records[id]);
    }

protected:
    bool HasInFile(const QualifiedDataID& id) override { return records.contains(id.id); }
    // Hands out a copy that the buffer owns, so a later Put does not change it. For an unknown id
    // the buffer stays as it was.
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override {
        if (!records.contains(id.id)) return false;
        const std::vector<uint8_t>& record = records[id.id];
        out = {static_cast<uint32_t>(record.size()), std::make_unique<uint8_t[]>(record.size())};
        std::copy(record.begin(), record.end(), out.data.get());
        return true;
    }
    // Writing and removing are refused, so records change through Put alone.
    bool WriteToFile(const QualifiedDataID&, uint64_t, std::span<const uint8_t>) override { return false; }
    bool RemoveFromFile(const QualifiedDataID&) override { return false; }

private:
    std::map<DataID, std::vector<uint8_t>> records;
};

class DataStage : public Sandbox {
protected:
    static constexpr uint32_t DefaultKeys = 0x40000001, MainKeys = 0x41000001, ControlKeys = 0x41000002,
                              ShiftKeys = 0x41000003;

    DataStage() {
        constexpr DataID Root = 0x28000001, Groups = 0x28000002, ActionMaps = 0x28000003, KeyMaps = 0x28000004;
        constexpr DataID ActionNames = 0x23000001;
        DIDMapper root, groups, actionMaps, keyMaps;
        root.IDs().Insert(0x40000001, Groups);
        root.IDs().Insert(0x4000000D, ActionMaps);
        root.IDs().Insert(0x4000000F, KeyMaps);
        groups.IDs().Insert(0x4000001D, ActionNames);
        actionMaps.IDs().Insert(0x40000002, GameActions);
        // A key that is not entered here cannot be loaded, even if a record for it exists.
        for (const uint32_t key : {DefaultKeys, MainKeys, ControlKeys, ShiftKeys})
            keyMaps.IDs().Insert(key, KeyMapOf(key));
        EnumMapper names;
        names.AddValue("FORWARD", action::Forward);
        names.AddValue("JUMP", action::Jump);
        names.AddValue("WAVE", action::Wave);
        names.AddValue("BOW", action::Bow);
        names.AddValue("REPLY_KEY", action::Talk);
        database.Put(Root, root);
        database.Put(Groups, groups);
        database.Put(ActionMaps, actionMaps);
        database.Put(KeyMaps, keyMaps);
        database.Put(ActionNames, names);
        database.SetRootMapID(Root);
    }

    // DefaultKeys needs a case of its own: its low byte is 1, like that of MainKeys, and both
    // would get 0x1D000001. ShiftKeys, 0x41000003, gives 0x1D000003.
    static DataID KeyMapOf(uint32_t key) { return key == DefaultKeys ? 0x1D000010 : 0x1D000000 + (key & 0xFF); }
    // Stores a whole new map in place of the old one. Call it before the map is loaded; after that
    // the caches must be flushed first.
    void PutKeyMap(uint32_t key, std::initializer_list<std::pair<const char*, uint32_t>> bindings) {
        KeyMap keyMap;
        for (const auto& [control, bound] : bindings)
            keyMap.AddMapping(bound, InputCodeByName(control), "");
        database.Put(KeyMapOf(key), keyMap);
    }

    static constexpr DataID GameActions = 0x51000001;
    StageDatabase database;
};

// What a listener hears.
struct Heard : InputListener {
    void OnInput(uint32_t action, float value, uint32_t, uint32_t, uint32_t) override {
        actions.emplace_back(action, value);
    }
    // Ways of 0, 0 are kept too, so there is an entry for every call.
    void OnMouseDelta(int32_t x, int32_t y) override { ways.push_back({x, y}); }
    void OnInputStateChange(platform::Window window, uint32_t state) override {
        states.emplace_back(window.Exists(), state);
    }
    // One call may bring a key, a character or both, and zero stands for none. False says that the
    // character was not put into a text.
    bool OnTextInput(char16_t character, uint16_t virtualKey) override {
        if (virtualKey) keys.push_back(virtualKey);
        if (character) text += character;
        return false;
    }
    void OnKeyCapture(uint32_t code, uint32_t modifier, const wpstring& name) override {
        captured = {code, modifier};
        capturedName = name;
    }

    std::vector<std::pair<uint32_t, float>> actions;
    std::vector<platform::Point> ways;
    std::vector<std::pair<bool, uint32_t>> states;
    std::vector<uint16_t> keys;
    std::u16string text;
    // Holds the last capture only, unlike the lists above.
    std::pair<uint32_t, uint32_t> captured;
    wpstring capturedName;
};

class InputStage : public DataStage, public InputHost {
protected:
    void SetUp() override {
        DataStage::SetUp();
        // Has to be stored before Initialize, which reads the default map.
        PutKeyMap(DefaultKeys, {{"DIMOUSE_XAXIS", action::CursorX},
                                {"DIMOUSE_YAXIS", action::CursorY},
                                {"DIMOUSE_WHEEL", action::Wheel},
                                {"DIMOUSE_BUTTON0", action::Click},
                                {"DIMOUSE_SCROLL_DOWN", action::ScrollDown}});
        platform::RegisterClass({.name = "Game", .proc = WindowProc});
        // A popup has no frame, so its inside is as large as the back buffer and window points are
        // screen points less 100, 50.
        window = platform::CreateWindow({.className = "Game",
                                         .style = platform::style::Popup | platform::style::Visible,
                                         .x = 100,
                                         .y = 50,
                                         .width = 400,
                                         .height = 300});
        ASSERT_TRUE(manager.Initialize(window));
        manager.Activate(window);
        manager.AddListener(
            heard, input_interest::Actions | input_interest::Text | input_interest::MouseDelta | input_interest::State);
        // Puts the cursor at 0, 0 in the window. What this and the activation report is then
        // cleared, so a test starts with nothing heard.
        Submit(platform::InputEvent::Kind::MouseMove, {100, 50});
        Frame();
        heard = {};
    }
    void TearDown() override {
        // Tests may end with these keys down. They are released while the window and the manager
        // can still take the messages.
        for (const char* held : {"DIKEYBOARD_LSHIFT", "DIKEYBOARD_LCONTROL", "DIKEYBOARD_LMENU"})
            Key(held, false);
        platform::Settle();
        manager.Shutdown();
        window.Destroy();
        platform::Settle();
        DataStage::TearDown();
    }

    static intptr_t WindowProc(platform::Window window, uint32_t message, uintptr_t first, intptr_t second) {
        // The input method comes first and can keep a message from the rest. An answer of 0 from
        // HandleInputMessage is still an answer; only an empty one goes on to DefaultProc.
        if (ImeMessageHandler(window, message, first, second)) return 0;
        const std::optional<intptr_t> answer = HandleInputMessage(window, message, first, second);
        return answer ? *answer : platform::DefaultProc(window, message, first, second);
    }
    platform::Size GetBackBufferSize() const override { return {400, 300}; }
    void ShowCursor(bool show) override { isCursorShown = show; }
    bool IsHelpActive() const override { return isHelpActive; }

    // Polls before the window's messages are handled. A test that needs the window to hear first
    // calls Settle or pumps messages before this.
    void Frame() {
        manager.Poll();
        platform::Settle();
    }
    // The low byte of an input code is the scan code, and the virtual key is derived from it, so
    // the two agree.
    static void Key(uint32_t code, bool down, bool repeat = false) {
        platform::InputEvent event;
        event.kind = platform::InputEvent::Kind::Key;
        event.scanCode = static_cast<uint8_t>(code);
        event.key = platform::key::FromScanCode(event.scanCode);
        event.down = down;
        event.repeat = repeat;
        platform::SubmitInput(event);
    }
    static void Key(const char* name, bool down, bool repeat = false) { Key(InputCodeByName(name), down, repeat); }
    // The point is on the screen, not in the window. The motion is given apart from it, and
    // neither is worked out from the other.
    static void Submit(platform::InputEvent::Kind kind, platform::Point point, platform::Point motion = {},
                       bool down = false, int32_t wheel = 0) {
        platform::InputEvent event;
        event.kind = kind;
        event.point = point;
        event.motion = motion;
        event.down = down;
        event.wheel = wheel;
        platform::SubmitInput(event);
    }
    static void Text(platform::InputEvent::Kind kind, std::u16string_view text, int32_t cursor = 0) {
        platform::InputEvent event;
        event.kind = kind;
        event.text = text;
        event.cursor = cursor;
        platform::SubmitInput(event);
    }

    platform::Window window;
    // The stage is the host, so the manager's questions and calls end in the overrides above.
    DirectInputManager manager{*this};
    Heard heard;
    bool isCursorShown = true;
    bool isHelpActive = false;
};
