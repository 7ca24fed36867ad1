#pragma once

// How input reaches those who asked for it. Each call comes from the frame or the window procedure, on the main thread;
// a listener may add and remove listeners meanwhile, itself too.

#include <cstdint>
#include <vector>

#include "core/PString.h"
#include "platform/win/Window.h"

// What a listener asks for; combined in one number.
namespace input_interest {
constexpr uint32_t Actions = 1;
constexpr uint32_t Text = 2;
constexpr uint32_t MouseDelta = 4;
constexpr uint32_t State = 8;
constexpr uint32_t Capture = 16;  // comes with Text and MouseDelta too
}  // namespace input_interest

namespace input_state {
constexpr uint32_t NoTextFocus = 1;
constexpr uint32_t TextFocus = 2;
constexpr uint32_t MouseLook = 4;
}  // namespace input_state

class InputListener {
public:
    virtual ~InputListener() = default;

    // An input that is bound to an action. Value 0 means that it was let go. `device` is a place in the manager's list.
    virtual void OnInput(uint32_t /*action*/, float /*value*/, uint32_t /*time*/, uint32_t /*inputCode*/,
                         uint32_t /*device*/) {}
    // While the mouse turns the view: how far it was moved since the last frame.
    virtual void OnMouseDelta(int32_t /*x*/, int32_t /*y*/) {}
    // Bits of input_state. No window: the player works with another program.
    virtual void OnInputStateChange(platform::Window /*activeWindow*/, uint32_t /*state*/) {}
    // While a text entry has the focus. A character, or a key that makes none; the other is 0. Text entries answer
    // whether they had room for the character.
    virtual bool OnTextInput(char16_t /*character*/, uint16_t /*virtualKey*/) { return false; }
    // Every input, bound or not, with the held Shift or Control key, and what is printed on it.
    virtual void OnKeyCapture(uint32_t /*inputCode*/, uint32_t /*modifierCode*/, const wpstring& /*keyName*/) {}
};

// The newest listener hears first.
class InputListeners {
public:
    void Add(InputListener& listener, uint32_t interests);
    void Remove(InputListener& listener, uint32_t interests);

    // Until `call` answers false.
    template <class Call>
    void Tell(uint32_t interest, Call call) {
        depth++;
        bool goesOn = true;
        for (size_t i = entries.size(); goesOn && i-- > 0;) {
            if (entries[i].interests & interest) goesOn = call(*entries[i].listener);
        }
        if (--depth == 0) std::erase_if(entries, [](const Entry& entry) { return entry.interests == 0; });
    }

private:
    struct Entry {
        InputListener* listener;
        uint32_t interests;  // 0: removed, and its place is kept while someone is being told
    };
    static uint32_t WithCapture(uint32_t interests);

    std::vector<Entry> entries;
    int depth = 0;
};
