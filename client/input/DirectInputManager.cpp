/*
 * Carries device events from Poll through ReadDevice, Handle and HandleAction to Deliver, which
 * tells the listeners. While a text entry has the focus, keys act through OnWindowKey instead. The
 * table of pressed inputs belongs to the first road and that of typed keys to the second; both
 * remember the action of a press until its release. Both roads must give a key the same input
 * code, because either may report that it was let go. Initialize has to run before events are
 * read.
 */
#include "client/input/DirectInputManager.h"

#include <algorithm>
#include <array>
#include <utility>

#include "client/data/DataErrorReporter.h"
#include "client/data/Database.h"
#include "client/input/ImeSupport.h"
#include "client/input/InputCodes.h"
#include "client/services/ResourceStrings.h"
#include "core/document/PFileParser.h"
#include "core/ids/Actions.h"
#include "core/ids/KeyMaps.h"
#include "core/ids/Maps.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/Text.h"
#include "platform/win/Input.h"
#include "platform/win/Keys.h"

namespace {

using platform::DeviceKind;
using platform::DeviceStatus;

DirectInputManager* manager = nullptr;

// True as long as FindDevices adds the keyboard before the others.
constexpr uint32_t Keyboard = 0;  // its place among the devices
constexpr int32_t WheelNotch = 120;
// They may open a text entry.
constexpr uint32_t TextActions[] = {action::ACCEPT, action::CHAT, action::CHAT_COMMAND, action::CHAT_ALIAS,
                                    action::REPLY_KEY};

// Plain joysticks and gamepads are no devices of this game.
bool IsUsed(DeviceKind kind) {
    return kind != DeviceKind::Joystick && kind != DeviceKind::Gamepad;
}

bool IsWithin(uint32_t value, uint32_t first, uint32_t last) {
    return value >= first && value <= last;
}

bool IsTextAction(uint32_t action) {
    using namespace input_action;
    return IsWithin(action, FirstTextAction, LastTextAction) || action == LoneTextAction;
}

// Letters, digits and signs.
bool IsWritten(uint32_t virtualKey) {
    using namespace platform::key;
    constexpr uint32_t FirstSign = 0xBA, LastSign = 0xE2;
    // Windows gives digits and letters their ASCII values as virtual keys, so one range from 0x30
    // to 0x5A holds both.
    return virtualKey == Space || IsWithin(virtualKey, '0', 'Z') || IsWithin(virtualKey, Numpad0, Divide) ||
           IsWithin(virtualKey, FirstSign, LastSign);
}

bool IsHelpAction(uint32_t action) {
    return IsWithin(action, input_action::FirstHelp, input_action::LastHelp);
}

// A key is known by its place, whatever the keyboard's language writes on it. Arrows and the like, and Enter, count as
// the keys of their own on the number pad too.
uint32_t CodeOfKey(uint16_t virtualKey, uint32_t keyData) {
    namespace key = platform::key;
    const bool isOfItsOwn = IsWithin(virtualKey, key::PageUp, key::Delete) || virtualKey == key::Return;
    // Bits 16 to 22 of the key data give the scan code and bit 24 marks an extended key, which
    // moves to bit 7. The right Ctrl, 0x1D with that mark, becomes 0x9D, as DirectInput numbers
    // it.
    const uint32_t place = (keyData >> 16 & 0x7F) | (keyData >> 17 & 0x80);
    return input_code::Key + (isOfItsOwn || place == 0 ? key::ScanCode(virtualKey) : place);
}

uint32_t CodeOfKey(const platform::Message& message) {
    return CodeOfKey(static_cast<uint16_t>(message.wParam), static_cast<uint32_t>(message.lParam));
}

// It was down before.
bool IsRepeated(intptr_t keyData) {
    // Windows keeps the key's former state in bit 30.
    return keyData & 1 << 30;
}

// Those that belong to the key which the window tells.
uint32_t ModifiersOfMessage() {
    if (ImeSupport::IsComposing()) return 0;
    return (platform::key::IsDown(platform::key::Shift) ? ModifierBitOf(input_code::LeftShift) : 0) |
           (platform::key::IsDown(platform::key::Control) ? ModifierBitOf(input_code::LeftControl) : 0);
}

void LogMessages(const PFileNode& document) {
    DataErrorReporter* const reporter = GetThreadReporter();
    if (!reporter || !document.Diagnostics()) return;
    for (const PString& message : document.Diagnostics()->messages)
        reporter->Log(message);
}

}  // namespace

DirectInputManager* GetInputManager() {
    return manager;
}

DirectInputManager::DirectInputManager(InputHost& inputHost) : host(inputHost) {
    manager = this;
}

DirectInputManager::~DirectInputManager() {
    Shutdown();
    manager = nullptr;
}

// The devices are opened on the window, so it is stored first. The result speaks only of the
// default key map: devices and the log are set up even when it is false.
bool DirectInputManager::Initialize(platform::Window mainWindow) {
    window = mainWindow;
    ImeSupport::Enable(window, false);
    FindDevices();
    for (const Device& each : devices) {
        if (each.isPolled) each.device->Acquire();
    }
    host.ShowCursor(true);
    actionLog = ActionLog::MakeIfWanted();
    if (actionLog) AddListener(*actionLog, input_interest::Actions);
    return LoadKeyMapData(key_map::Default, 0);
}

void DirectInputManager::FindDevices() {
    AddDevice(platform::OpenKeyboard(window));
    std::vector<platform::ControllerInfo> controllers;
    if (!platform::ListControllers(controllers)) ShowErrorMessage(104);
    for (const platform::ControllerInfo& each : controllers) {
        if (IsUsed(each.kind)) AddDevice(platform::OpenController(each, window));
    }
    // The count before adding is the place that the next device gets. With a keyboard and one
    // controller, the exclusive mouse is 2 and the shared one 3.
    exclusiveMouse = static_cast<uint32_t>(devices.size());
    // Not polled: it only holds the pointer, while the shared mouse goes on giving the events.
    AddDevice(platform::OpenMouse(window, platform::MouseUse::Exclusive), false);
    sharedMouse = static_cast<uint32_t>(devices.size());
    AddDevice(platform::OpenMouse(window, platform::MouseUse::Shared));
}

void DirectInputManager::AddDevice(std::unique_ptr<platform::InputDevice> device, bool isPolled) {
    if (!device) return;
    // Asked before the move leaves the pointer empty.
    const DeviceKind kind = device->Kind();
    devices.push_back({std::move(device), kind, isPolled});
}

void DirectInputManager::Shutdown() {
    platform::ReleaseCapture();
    while (layers.Pop()) {
    }
    pressed.Clear();
    typed.Clear();
    devices.clear();
    // Leaves the listeners before it is destroyed, or the next action would be told to a dead
    // object.
    if (actionLog) RemoveListener(*actionLog, input_interest::Actions);
    actionLog.reset();
}

void DirectInputManager::Activate(platform::Window activeWindow) {
    if (activeWindow) {
        for (const Device& each : devices) {
            if (each.isPolled) each.device->Acquire();
        }
        if (IsMouseLook() && !devices.empty()) devices[exclusiveMouse].device->Acquire();
        names.Clear();  // the keyboard may have another layout now
        // He may have left by a key that begins a text.
        if (!GetTextFocus()) ImeSupport::Enable(activeWindow, false);
    } else {
        for (const Device& each : devices)
            each.device->Unacquire();
        pressed.Clear();  // the releases go to other programs
        typed.Clear();
        doubleClicks.Forget();
    }
    TellState(activeWindow);
}

// The road of an event

void DirectInputManager::Poll() {
    delta = {};
    if (!window || platform::ForegroundWindow() != window) return;
    skipsMouse = false;
    // The keyboard comes first, so a modifier pressed in the same frame already counts for a
    // click.
    for (uint32_t i = 0; i < devices.size(); i++) {
        if (devices[i].isPolled && IsReady(*devices[i].device)) ReadDevice(i);
    }
    if (!IsMouseLook()) return TellCursor();
    listeners.Tell(input_interest::MouseDelta, [this](InputListener& listener) {
        listener.OnMouseDelta(delta.x, delta.y);
        return true;
    });
}

bool DirectInputManager::IsReady(platform::InputDevice& device) {
    DeviceStatus status = device.Poll();
    // A device that was taken away gets one try to come back per call; if that fails, the next
    // frame tries again.
    const bool isFree = status == DeviceStatus::NotAcquired || status == DeviceStatus::Lost;
    if (isFree && device.Acquire()) status = device.Poll();
    return status == DeviceStatus::Ready;
}

void DirectInputManager::ReadDevice(uint32_t index) {
    std::array<platform::DeviceEvent, 128> events;
    for (const platform::DeviceEvent& event : devices[index].device->Read(events))
        Handle(index, event);
}

void DirectInputManager::Handle(uint32_t index, const platform::DeviceEvent& event) {
    const DeviceKind kind = devices[index].kind;
    const uint32_t code = InputCodeOf(kind, event.offset, platform::GetDisplayMetrics().mouseButtonsSwapped);
    const Input input{code, event.data, event.time, index, kind};
    PressedInputs::Press press;
    if (input.IsPress()) {
        if (skipsMouse && kind == DeviceKind::Mouse) return;
        press.modifiers = pressed.HoldModifier(code);
        // Told before the action is chosen, so whoever captures keys also hears of those without
        // one.
        TellCapture(code, press.modifiers);
        press.action = ChooseAction(input, press.modifiers);
        // A mouse's way and its wheel are not let go.
        const bool isHeld = kind != DeviceKind::Mouse || event.offset >= platform::device_offset::MouseButton;
        // Stored even with action 0, so that the release is recognized and captured too.
        if (isHeld) press = pressed.Add(index, code, press);
    } else {
        // A key pressed in a text entry has its action in the typed table and 0 in the pressed
        // one, so both have to be cleared.
        if (kind == DeviceKind::Keyboard) EndTyped(code);
        if (!pressed.Take(index, code, press)) return;
        TellCapture(code, press.modifiers);
    }
    if (press.action == 0) return;
    // Handling can nest: an action that closes a text entry runs DropKeys, which calls Handle for
    // waiting events. The outer code is put back afterwards, because ReleaseKeys spares the key it
    // names.
    const uint32_t outer = std::exchange(handledCode, code);
    HandleAction(press.action, input);
    handledCode = outer;
}

// None for keys that write: the window tells these, and again while they are held.
uint32_t DirectInputManager::ChooseAction(const Input& input, uint32_t modifiers) const {
    // A key that went down in the text entry stays silent after the entry closes, until it is let
    // go.
    if (input.kind == DeviceKind::Keyboard && (GetTextFocus() || typed.Contains(input.code))) return 0;
    // With Alt it fills the screen, and says nothing to the game.
    if (input.code == input_code::Return && pressed.Holds(input.device, input_code::LeftAlt)) return 0;
    const uint32_t action = layers.LookUpBinding(input.code, modifiers);
    return !host.IsHelpActive() || IsHelpAction(action) ? action : 0;
}

void DirectInputManager::HandleAction(uint32_t action, const Input& input) {
    const bool isButton = input.kind == DeviceKind::Mouse && input.code >= input_code::MouseButton;
    if (IsWithin(action, input_action::FirstClick, input_action::LastClick)) {
        HandleClick(action, input);
    } else if (action == action::CURSOR_X) {
        delta.x += input.data;
    } else if (action == action::CURSOR_Y) {
        delta.y += input.data;
    } else if (input.code == input_code::MouseWheel) {
        HandleWheel(input);
    } else if (isButton || input.kind == DeviceKind::Keyboard || input.code - input_code::ControllerButton < 0x80) {
        // The difference is unsigned: a code below the first controller button wraps round to a
        // large number and fails the comparison.
        Deliver(action, input.IsPress() ? 1.0f : 0.0f, input.time, input.code, input.device);
    } else {
        Deliver(action, static_cast<float>(input.data) / 16, input.time, input.code, input.device);
    }
}

void DirectInputManager::HandleClick(uint32_t action, const Input& input) {
    if (!IsMouseLook()) TellCursor();  // a click counts where it was made
    const platform::Point place = window.FromScreen(platform::CursorPosition());
    const bool isSecond = input.IsPress() ? doubleClicks.OnPress(action, input.time, place)
                                          : doubleClicks.OnRelease(action, input.time, place);
    if (isSecond) action += input_action::ClickToDoubleClick;
    // Only a press is withheld. A release goes on, since its press may have come before the help
    // window.
    if (host.ForwardToHelp(place) && input.IsPress()) return;
    Deliver(action, input.IsPress() ? 1.0f : 0.0f, input.time, input.code, input.device);
}

// Some wheels tell parts of a notch.
void DirectInputManager::HandleWheel(const Input& input) {
    wheelRest += input.data;
    // Division cuts towards 0, so both directions work alike: three events of 50 give one step and
    // leave 30, three of -50 give one step down and leave -30.
    const int32_t steps = wheelRest / WheelNotch;
    if (steps == 0) return;
    wheelRest -= steps * WheelNotch;
    const uint32_t code = steps > 0 ? input_code::ScrollUp : input_code::ScrollDown;
    // The action is looked up again for the direction, and its value is the signed count of steps.
    // The wheel's own code must be bound as well, or Handle stops before it gets here.
    Deliver(layers.LookUpBinding(code, pressed.Modifiers()), static_cast<float>(steps), input.time, code, input.device);
}

void DirectInputManager::TellCursor() {
    if (!GetActiveWindow()) return;
    const platform::Point now = window.FromScreen(platform::CursorPosition());
    // Stored before telling: a listener may call MoveCursor, and its place must not be overwritten
    // afterwards.
    const std::optional<platform::Point> before = std::exchange(toldCursor, now);
    const uint32_t time = platform::Ticks();
    if (!before || now.x != before->x) {
        Deliver(action::CURSOR_X, static_cast<float>(now.x), time, input_code::MouseX, sharedMouse);
    }
    if (!before || now.y != before->y) {
        Deliver(action::CURSOR_Y, static_cast<float>(now.y), time, input_code::MouseY, sharedMouse);
    }
}

void DirectInputManager::MoveCursor(platform::Point place) {
    platform::SetCursorPosition(window.ToScreen(place));
    toldCursor = place;
}

void DirectInputManager::TellCapture(uint32_t code, uint32_t modifiers) {
    // A copy, because a listener may ask for other names and so change the table behind the
    // reference.
    const wpstring name = NameOf(code);
    listeners.Tell(input_interest::Capture, [&](InputListener& listener) {
        listener.OnKeyCapture(code, ModifierCodeOf(modifiers), name);
        return true;
    });
}

void DirectInputManager::Deliver(uint32_t action, float value, uint32_t time, uint32_t code, uint32_t device) {
    if (!GetActiveWindow() || (input_action::IsOfCursor(action) && IsMouseLook())) return;
    listeners.Tell(input_interest::Actions, [&](InputListener& listener) {
        listener.OnInput(action, value, time, code, device);
        return true;
    });
}

// Modes

void DirectInputManager::OnMouseLookChanged(bool on) {
    // Drops the mouse presses and movements still waiting in this frame; Handle lets releases
    // through, so no button stays held.
    skipsMouse = true;
    if (on) savedCursor = platform::CursorPosition();
    if (!devices.empty()) {
        platform::InputDevice& mouse = *devices[exclusiveMouse].device;
        on ? static_cast<void>(mouse.Acquire()) : mouse.Unacquire();
    }
    if (!on) platform::SetCursorPosition(savedCursor);
    toldCursor.reset();  // the interface has it in the middle
    host.ShowCursor(!on);
}

void DirectInputManager::OnTextFocusChanged(const void* entry) {
    ImeSupport::Enable(window, entry != nullptr);
    lastTyped = 0;
    // Gaining the focus ends the keys held for the game; losing it discards what was typed but not
    // yet read.
    entry ? ReleaseKeys() : DropKeys();
}

// The keys that were held outside of the text entry do not write in it. One that opens it is still being told, so its
// release comes later.
void DirectInputManager::ReleaseKeys() {
    uint32_t code = 0, action = 0;
    // Ends when no other key holds an action. The code being handled is passed along so that its
    // action stays until its own release.
    while (pressed.TakeAction(Keyboard, handledCode, code, action))
        Deliver(action, 0, platform::Ticks(), code, Keyboard);
    // When the window started this, the opening key's message is already out of the queue, and a
    // search for it would swallow the text typed behind it.
    if (!isWindowAtIt) DropKeyMessages(handledCode);
}

void DirectInputManager::DropKeyMessages(uint32_t lastCode) {
    namespace message = platform::message;
    std::vector<platform::Message> releases;
    platform::Message waiting;
    while (platform::PeekMessage(waiting, true, window, message::KeyDown, message::SysDeadChar)) {
        if (waiting.message == message::KeyUp || waiting.message == message::SysKeyUp) releases.push_back(waiting);
        // What comes after the opening key's press is text and stays in the queue.
        if (waiting.message == message::KeyDown && CodeOfKey(waiting) == lastCode) break;
    }
    // Posted after the loop, which would otherwise find them again and not end.
    for (const platform::Message& each : releases)
        each.window.Post(each.message, each.wParam, each.lParam);
}

// What was typed into the text entry does not act outside of it; but what was let go is let go, and Shift is held.
void DirectInputManager::DropKeys() {
    std::array<platform::DeviceEvent, 128> events;
    if (devices.empty()) return;
    // Events read here do not come back in Poll, so the presses passed over are lost to the game.
    for (const platform::DeviceEvent& event : devices[Keyboard].device->Read(events)) {
        if (event.data == 0 || IsModifierKey(input_code::Key + event.offset)) Handle(Keyboard, event);
    }
}

// Keys in text entries

void DirectInputManager::FindTextKeys() {
    DynArray<KeyBinding> bindings;
    for (const uint32_t action : TextActions)
        layers.GetBindings(action, bindings);
    textKeys.clear();
    for (const KeyBinding& each : bindings) {
        if (each.inputCode - input_code::Key < 0x100) textKeys.push_back(static_cast<uint8_t>(each.inputCode));
    }
    platform::SetTextKeys(textKeys);
}

bool DirectInputManager::IsDoneWith(const platform::Message& waiting) {
    namespace message = platform::message;
    const bool isPress = waiting.message == message::KeyDown || waiting.message == message::SysKeyDown;
    if (!isPress || devices.empty() || platform::ForegroundWindow() != window) return false;
    const uint32_t code = CodeOfKey(waiting);
    if (GetTextFocus()) {
        // A fresh press becomes the key that may repeat, and passes. A repeat of another key, such
        // as Enter held since it opened the entry with nothing typed yet, is done with.
        if (!IsRepeated(waiting.lParam)) lastTyped = code;
        return code != lastTyped;
    }
    if (std::ranges::find(textKeys, static_cast<uint8_t>(code)) == textKeys.end()) return false;
    isWindowAtIt = true;
    // The keyboard is read now instead of at the next Poll, so the entry has the focus before the
    // following messages are translated.
    if (IsReady(*devices[Keyboard].device)) ReadDevice(Keyboard);
    isWindowAtIt = false;
    if (!GetTextFocus()) ImeSupport::Enable(window, false);
    return GetTextFocus() != nullptr;
}

// A key that was down before, as the one that opened the text entry, repeats nothing in it.
bool DirectInputManager::OnWindowKey(uint16_t virtualKey, uint32_t keyData, bool isDown) {
    const uint32_t code = CodeOfKey(virtualKey, keyData);
    if (devices.empty()) return false;
    if (GetTextFocus()) TellCapture(code, ModifiersOfMessage());
    if (!isDown) return EndTyped(code);
    const bool isRepeated = IsRepeated(keyData);
    if (!GetTextFocus() || (isRepeated && !typed.Contains(code))) return false;
    if (!isRepeated) {
        // If the release was missed, the earlier action ends before the key starts another.
        EndTyped(code);
        uint32_t bound = layers.LookUpBinding(code, ModifiersOfMessage());
        // What an arrow does with Shift elsewhere, it does not do in a text.
        if (!IsTextAction(bound) && !IsWritten(virtualKey)) bound = layers.LookUpBinding(code, 0);
        // A letter may begin to talk, too. But then it is one like the others: nobody could write without it.
        const bool writes = IsWritten(virtualKey) && !platform::key::IsDown(platform::key::Control);
        // Keys that write are stored with 0. Their presence lets repeats through and keeps the key
        // from acting if the entry closes. A letter bound to a text action gives 0 alone, and that
        // action with Ctrl.
        typed.Insert(code, IsTextAction(bound) && !writes ? bound : 0);
    }
    // Found in either case: a fresh press was just inserted, and a repeat passed the check above.
    const uint32_t action = *typed.Find(code);
    if (action != 0) {
        Deliver(action, 1, platform::Ticks(), code, Keyboard);
    } else {
        TellText(0, virtualKey);
    }
    return action != 0;
}

// Device and window both tell that a key was let go, and either may be the first. False for the second.
bool DirectInputManager::EndTyped(uint32_t code) {
    uint32_t action = 0;
    // Take removes the entry, so the second report finds nothing. Keys that only wrote leave the
    // table without a release being told.
    if (!typed.Take(code, action) || action == 0) return false;
    Deliver(action, 0, platform::Ticks(), code, Keyboard);
    return true;
}

bool DirectInputManager::OnWindowChar(char16_t character) {
    return TellText(character, 0);
}

bool DirectInputManager::TellText(char16_t character, uint16_t virtualKey) {
    bool isTaken = false;
    listeners.Tell(input_interest::Text, [&](InputListener& listener) {
        // Asked before each listener, since an earlier one may have closed the entry.
        if (!GetTextFocus()) return false;
        isTaken |= listener.OnTextInput(character, virtualKey);
        return true;
    });
    return isTaken;
}

// Key maps

bool DirectInputManager::LoadKeyMapFile(const PString& path, uint32_t modifierCode,
                                        std::span<const KeyMapDefault> defaults) {
    PFileParser parser;
    PFileNode document;
    KeyMap keyMap;
    bool isChanged = false;
    const RefHandle<EnumMapper> actions = FetchActionNames();
    if (!actions || !platform::FileExists(path.Text())) return false;
    // Nothing is installed yet, so a file that fails leaves the layers as they were.
    if (!parser.ParseFile(document, path) || !keyMap.Parse(document, *actions, isChanged, defaults)) {
        LogMessages(document);
        return false;
    }
    if (isChanged) {
        keyMap.WriteDocument(document, *actions);
        // A failed write is only a warning: the keys are installed all the same. It is added
        // before the messages are logged.
        if (!parser.WriteFile(document, path)) document.ReportWarning("the new keys cannot be written to the file");
        LogMessages(document);
    }
    layers.InstallKeyMap(keyMap, ModifierBitOf(modifierCode));
    FindTextKeys();
    return true;
}

bool DirectInputManager::LoadKeyMapData(uint32_t key, uint32_t modifierCode) {
    const RefHandle<KeyMap> keyMap = FetchData<KeyMap>(MapDataID(key, id_map::KeyMaps));
    if (keyMap) layers.InstallKeyMap(*keyMap, ModifierBitOf(modifierCode));
    FindTextKeys();
    return static_cast<bool>(keyMap);
}

void DirectInputManager::PopToDefaultKeyMap() {
    while (layers.Count() > 1)
        layers.Pop();
}

bool DirectInputManager::IsModifierKey(uint32_t inputCode) {
    return ModifierBitOf(inputCode) != 0;
}

const wpstring& DirectInputManager::NameOf(uint32_t inputCode) {
    // The reference points into the table and holds only until the table changes.
    if (const wpstring* known = names.Find(inputCode)) return *known;
    wpstring name;
    ControlPlace place;
    if (FindControl(inputCode, place)) {
        const auto fits = [&](DeviceKind kind) {
            const bool isController = kind != DeviceKind::Keyboard && kind != DeviceKind::Mouse;
            // Controller places are filed under Joystick, so other controller kinds answer for
            // them too.
            return kind == place.device || (isController && place.device == DeviceKind::Joystick);
        };
        for (const Device& each : devices) {
            if (!name.IsEmpty() || !fits(each.kind)) continue;
            std::u16string printed = platform::FromUtf8(each.device->ControlName(place.offset));
            if (printed.size() == 1) printed[0] = platform::ToUpper(printed[0]);  // so letters stand on keys
            name = std::u16string_view(printed);
        }
    }
    // An empty name is stored as well, so an unknown control is not searched for again until the
    // table is cleared.
    names.Insert(inputCode, name);
    return *names.Find(inputCode);
}
