/*
 * Types the unfinished text of an input method into the text entry through window messages, and
 * takes it back the same way before each change. ImeMessageHandler drives this and also watches
 * the modifier keys, while ImePreFilter looks at keys the input method has claimed; both stand
 * aside unless Install was told that support is wanted. The shared state counts what stands in the
 * entry, and each retraction relies on those counts.
 */
#include "client/input/ImeSupport.h"

#include <algorithm>
#include <utility>

#include "platform/win/Input.h"
#include "platform/win/Keys.h"

namespace {

namespace key = platform::key;
namespace message = platform::message;

struct {
    platform::Window window;
    platform::PixelRect field;
    bool isWanted = false;
    bool isEnabled = false;
    bool isTyping = false;
    // Of the composition that stands in the text entry.
    int32_t length = 0;
    int32_t cursor = 0;
} state;

void SendKeys(uint32_t virtualKey, int32_t count) {
    if (count <= 0) return;
    const bool wasTyping = std::exchange(state.isTyping, true);
    for (int32_t i = 0; i < count; i++) {
        state.window.Send(message::KeyDown, virtualKey);
        if (virtualKey == key::Back) state.window.Send(message::App, key::Back);
    }
    state.window.Send(message::KeyUp, virtualKey);
    state.isTyping = wasTyping;
}

// Back takes only what is before the caret, so the caret goes to the end first: with length 5 and
// cursor 2, three Right and five Back. With the counts at 0, a second call sends nothing.
void RetractInlineText() {
    SendKeys(key::Right, state.length - state.cursor);
    SendKeys(key::Back, state.length);
    state.length = state.cursor = 0;
}

// Answers how many units the text entry took: it may be full.
int32_t SendText(std::u16string_view text) {
    int32_t taken = 0;
    for (const char16_t unit : text)
        taken += state.window.Send(message::App, unit) != 0;
    return taken;
}

// The length is what the entry took, not what was composed: of 6 units with the cursor at 5, a
// full entry may take 4; the cursor is then held to 4 and no Left is sent.
void ShowComposition(const platform::Composition& composition) {
    RetractInlineText();
    state.length = SendText(composition.text);
    state.cursor = std::clamp(composition.cursor, 0, state.length);
    SendKeys(key::Left, state.length - state.cursor);
}

// The release of Alt, Control or Shift that went to another program is made good when another key is let go here.
class ModifierMemory {
public:
    void OnKey(uint32_t number, uintptr_t virtualKey, intptr_t keyData) {
        const bool isRelease = number == message::KeyUp || number == message::SysKeyUp;
        if (isRelease) ReleaseLost(virtualKey);
        for (Modifier& each : modifiers) {
            if (each.virtualKey == virtualKey) each.keyData = static_cast<uint32_t>(keyData);
        }
    }

private:
    // Bit 31 of a key message is set on release. As the starting value it keeps a modifier that
    // was never pressed from passing for lost.
    static constexpr uint32_t Released = 0x80000000;
    struct Modifier {
        uint32_t virtualKey;
        uint32_t keyData = Released;  // of its last message
    };

    void ReleaseLost(uintptr_t releasedKey) const {
        for (const Modifier& each : modifiers) {
            const bool isLost =
                !(each.keyData & Released) && each.virtualKey != releasedKey && !key::IsDownNow(each.virtualKey);
            if (!isLost) continue;
            // Keeps scan code and extended bit and adds what a release carries: count 1, was down,
            // goes up. Alt pressed with 0x20380001 gives 0xC0380001.
            const uint32_t keyData = (each.keyData & 0x1FF0000) | 0xC0000001;
            platform::FocusWindow().Post(message::KeyUp, each.virtualKey, static_cast<intptr_t>(keyData));
            // One is enough: when the posted KeyUp comes to OnKey, it marks this modifier as
            // released and looks for the next.
            return;
        }
    }

    Modifier modifiers[3] = {{key::Alt}, {key::Control}, {key::Shift}};
};
ModifierMemory modifierMemory;

}  // namespace

void ImeSupport::Install(platform::Window window, bool isWanted) {
    state.window = window;
    state.isWanted = isWanted;
    modifierMemory = {};
}

bool ImeSupport::IsWanted() {
    return state.isWanted;
}

bool ImeSupport::IsComposing() {
    return state.isTyping;
}

void ImeSupport::Enable(platform::Window window, bool isOn) {
    state.isEnabled = isOn;
    state.length = state.cursor = 0;
    platform::SetTextInput(window, isOn, state.field);
}

void ImeSupport::AttachToField(const platform::PixelRect& field) {
    state.field = field;
    if (state.isEnabled) platform::SetTextInput(state.window, true, field);
}

ImeSupport::Composed ImeSupport::GetComposed() {
    return {state.length, state.cursor};
}

bool ImeMessageHandler(platform::Window, uint32_t number, uintptr_t first, intptr_t second) {
    if (!state.isWanted) return false;
    switch (number) {
        case message::KeyDown:
        case message::SysKeyDown:
        case message::KeyUp:
        case message::SysKeyUp: modifierMemory.OnKey(number, first, second); return false;
        case message::ImeStartComposition: state.length = state.cursor = 0; return true;
        case message::ImeEndComposition: RetractInlineText(); return false;
        case message::ImeComposition:
            if (second & platform::composition_part::Result) {
                // The inline text has to go before the result comes, or Back would eat the result.
                // The result is not counted, so the retraction at ImeEndComposition leaves it
                // alone.
                RetractInlineText();
                SendText(platform::CurrentComposition().text);
            } else {
                ShowComposition(platform::CurrentComposition());
            }
            return true;
        default: return false;
    }
}

bool ImePreFilter(const platform::Message& waiting) {
    struct HotKey {
        bool control;
        bool shift;
        uint32_t key;
    };
    constexpr auto F = [](uint32_t number) { return key::F1 + number - 1; };
    static constexpr HotKey hotKeys[] = {
        {false, false, key::Apps}, {true, false, '8'},    {true, false, 'Y'},        {true, false, key::Delete},
        {true, false, F(7)},       {true, false, F(9)},   {true, false, F(10)},      {true, false, F(11)},
        {true, false, F(12)},      {false, false, F(2)},  {false, false, F(3)},      {false, false, F(4)},
        {false, false, F(5)},      {false, false, F(10)}, {false, true, F(6)},       {false, true, F(7)},
        {false, true, F(8)},       {true, true, F(10)},   {true, false, key::Space}, {true, false, key::Back}};
    const bool isKey = waiting.message == message::KeyDown || waiting.message == message::SysKeyDown;
    if (!state.isWanted || !isKey || waiting.wParam != key::Process) return false;
    const auto keyData = static_cast<uint32_t>(waiting.lParam);
    // wParam says only Process, so the key is found by its scan code, with the extended bit 24
    // moved to bit 7: 0x01530001 gives 0x53 | 0x80 = 0xD3.
    const uint32_t pressed = key::FromScanCode(static_cast<uint8_t>((keyData >> 16 & 0x7F) | (keyData >> 17 & 0x80)));
    // Control and Shift must match exactly: F7 is dropped with either of them, but not alone or
    // with both.
    return std::any_of(std::begin(hotKeys), std::end(hotKeys), [&](const HotKey& hotKey) {
        return hotKey.key == pressed && hotKey.control == key::IsDown(key::Control) &&
               hotKey.shift == key::IsDown(key::Shift);
    });
}
