#pragma once

// The language that the keyboard writes. Desktops do not tell, so it is known by what the user writes: a text that the
// layout at hand cannot have made brings on another one, and the window with the focus hears
// message::InputLanguageChange before the text.

#include <cstdint>
#include <string_view>

namespace platform {

struct KeyboardLayout {
    uint16_t language;  // published numbers; one for each code page
    uint16_t codePage;  // in which that language keeps its texts

    // The low bits name the language, whatever its country.
    constexpr uint16_t PrimaryLanguage() const { return language & 0x3FF; }
    constexpr bool operator==(const KeyboardLayout&) const = default;
};

namespace primary_language {
constexpr uint16_t Chinese = 0x04;
constexpr uint16_t Japanese = 0x11;
constexpr uint16_t Korean = 0x12;
}  // namespace primary_language

// Of this thread, at this moment of the message flow.
KeyboardLayout CurrentKeyboardLayout();

// The one to begin with.
KeyboardLayout UsersKeyboardLayout();
// The same layout, if it can have written the text or none can.
KeyboardLayout LayoutThatWrote(std::u16string_view text, KeyboardLayout now);

}  // namespace platform
