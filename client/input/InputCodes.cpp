/*
 * Translates between the names of the action map, input codes and places on a device, and between
 * modifier codes and bits. Both name functions walk one table through FindName, one comparing
 * names and the other codes. InputCodeOf leads from a device place to a code and FindControl back,
 * though the swapping of mouse buttons is not undone. Nothing is remembered between calls; the
 * answers come from constants and arguments alone.
 */
#include "client/input/InputCodes.h"

#include <bit>
#include <iterator>

namespace {

using platform::DeviceKind;
namespace offset = platform::device_offset;

constexpr uint32_t AnyAxis = input_code::ControllerAxis;
constexpr uint32_t AnyAxisStep = input_code::ControllerAxisStep;

// The code of a name is first + index * step: the row from 0x810004CB with step 2 puts LEFT at CB,
// RIGHT at CD and END at CF.
struct SemanticNames {
    uint32_t first;
    uint32_t step;
    std::string_view prefix;
    std::string_view names;  // of the codes that follow one another, parted by blanks
};
// A gap in the codes has to begin a new row, or the names after it would shift: EQUALS is
// 0x8100040D and TAB 0x8100040F. A second blank between names would count as an empty name and
// shift them, too.
constexpr SemanticNames ActionMapSemanticNames[] = {
    {0x81000401, 1, "DIKEYBOARD_", "ESCAPE 1 2 3 4 5 6 7 8 9 0 MINUS EQUALS"},
    {0x8100040F, 1, "DIKEYBOARD_",
     "TAB Q W E R T Y U I O P LBRACKET RBRACKET RETURN LCONTROL A S D F G H J K L SEMICOLON"},
    {0x81000428, 1, "DIKEYBOARD_", "APOSTROPHE GRAVE LSHIFT BACKSLASH Z X C V B N M COMMA PERIOD SLASH RSHIFT"},
    {0x81000438, 1, "DIKEYBOARD_", "LMENU SPACE CAPITAL F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 NUMLOCK SCROLL"},
    {0x81000447, 1, "DIKEYBOARD_", "NUMPAD7 NUMPAD8 NUMPAD9 SUBTRACT NUMPAD4 NUMPAD5 NUMPAD6 ADD"},
    {0x8100044F, 1, "DIKEYBOARD_", "NUMPAD1 NUMPAD2 NUMPAD3 NUMPAD0 DECIMAL"},
    {0x81000456, 1, "DIKEYBOARD_", "OEM_102 F11 F12"},
    {0x81000464, 1, "DIKEYBOARD_", "F13 F14 F15"},
    {0x81000470, 1, "DIKEYBOARD_", "KANA"},
    {0x81000473, 1, "DIKEYBOARD_", "ABNT_C1"},
    {0x81000479, 2, "DIKEYBOARD_", "CONVERT NOCONVERT YEN"},
    {0x8100047E, 1, "DIKEYBOARD_", "ABNT_C2"},
    {0x8100048D, 1, "DIKEYBOARD_", "NUMPADEQUALS"},
    {0x81000490, 1, "DIKEYBOARD_", "PREVTRACK AT COLON UNDERLINE KANJI"},
    {0x81000496, 1, "DIKEYBOARD_", "AX UNLABELED"},
    {0x81000499, 1, "DIKEYBOARD_", "NEXTTRACK"},
    {0x8100049C, 1, "DIKEYBOARD_", "NUMPADENTER RCONTROL"},
    {0x810004A0, 1, "DIKEYBOARD_", "MUTE CALCULATOR PLAYPAUSE"},
    {0x810004A4, 1, "DIKEYBOARD_", "MEDIASTOP"},
    {0x810004AE, 1, "DIKEYBOARD_", "VOLUMEDOWN"},
    {0x810004B2, 1, "DIKEYBOARD_", "WEBHOME NUMPADCOMMA"},
    {0x810004B5, 2, "DIKEYBOARD_", "DIVIDE SYSRQ"},
    {0x810004B8, 1, "DIKEYBOARD_", "RMENU"},
    {0x810004C5, 2, "DIKEYBOARD_", "PAUSE HOME"},
    {0x810004C8, 1, "DIKEYBOARD_", "UP PRIOR"},
    {0x810004CB, 2, "DIKEYBOARD_", "LEFT RIGHT END"},
    {0x810004D0, 1, "DIKEYBOARD_", "DOWN NEXT INSERT DELETE"},
    {0x810004DB, 1, "DIKEYBOARD_", "LWIN RWIN"},
    {0x810004DE, 1, "DIKEYBOARD_", "POWER SLEEP"},
    {0x810004E3, 2, "DIKEYBOARD_", "WAKE WEBSEARCH WEBREFRESH"},
    {0x810004E8, 1, "DIKEYBOARD_", "WEBSTOP WEBFORWARD WEBBACK MYCOMPUTER MAIL MEDIASELECT"},
    {0x82000300, 4, "DIMOUSE_", "XAXIS YAXIS WHEEL"},
    {0x8200040C, 1, "DIMOUSE_BUTTON", "0 1 2 3 4 5 6 7"},
    {0xFF004704, 1, "DIMOUSE_", "SCROLL_UP SCROLL_DOWN"},
    {0xFF004400, 1, "DIBUTTON_ANY_", "0 1 2 3 4 5 6 7"},
    {0xFF004601, 1, "DIPOV_ANY_", "1"},
    {AnyAxis, AnyAxisStep, "DIAXIS_ANY_", "X_1 Y_1 Z_1 R_1 U_1 V_1 A_1 B_1 C_1"},
    {0x0A020201, 0, "DIAXIS_TPS_", "TURN"},
    {0x0A010202, 0, "DIAXIS_TPS_", "MOVE"},
    {0x0A000401, 1, "DIBUTTON_TPS_", "RUN ACTION SELECT USE JUMP"},
    {0x0A0004FD, 0, "DIBUTTON_TPS_", "MENU"},
    {0x0A004601, 0, "DIHATSWITCH_TPS_", "GLANCE"},
    {0x0A004406, 1, "DIBUTTON_TPS_", "VIEW STEPLEFT STEPRIGHT DODGE INVENTORY"},
    {0x0A0044FC, 2, "DIBUTTON_TPS_", "PAUSE DEVICE"},
};

// Until `isWanted`(code, prefix, name) answers true; then so does this.
template <class IsWanted>
bool FindName(IsWanted isWanted) {
    for (const SemanticNames& row : ActionMapSemanticNames) {
        uint32_t code = row.first;
        for (std::string_view rest = row.names; !rest.empty(); code += row.step) {
            const std::string_view name = rest.substr(0, rest.find(' '));
            if (isWanted(code, row.prefix, name)) return true;
            // Takes the blank along, but not past the end, which remove_prefix does not allow:
            // END, the last of its row, has 3 characters left, so min(4, 3) is taken.
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
        }
    }
    return false;
}

// The place in this array is the bit number for ModifierBitOf and ModifierCodeOf: LeftShift 1,
// RightShift 2, LeftControl 4, RightControl 8. Another order would change the meaning of the bits.
constexpr uint32_t Modifiers[] = {input_code::LeftShift, input_code::RightShift, input_code::LeftControl,
                                  input_code::RightControl};

// Fewer than the table names: it has nine axes and eight mouse buttons, of which the last three
// and five get no place here.
constexpr uint32_t ControllerAxes = 6;
constexpr uint32_t MouseButtons = 3;

}  // namespace

uint32_t InputCodeByName(std::string_view wanted) {
    uint32_t found = 0;
    FindName([&](uint32_t code, std::string_view prefix, std::string_view name) {
        // Compares without joining strings. The size keeps DIKEYBOARD_F1 from matching the name 1,
        // with which it also ends. When no name fits, the answer stays 0.
        const bool fits =
            wanted.size() == prefix.size() + name.size() && wanted.starts_with(prefix) && wanted.ends_with(name);
        if (fits) found = code;
        return fits;
    });
    return found;
}

PString InputNameByCode(uint32_t wanted) {
    PString found;
    FindName([&](uint32_t code, std::string_view prefix, std::string_view name) {
        if (code != wanted) return false;
        found = prefix;
        found.Append(name);
        return true;
    });
    return found;
}

uint32_t InputCodeOf(DeviceKind device, uint32_t place, bool areButtonsSwapped) {
    if (device == DeviceKind::Keyboard) return input_code::Key + place;
    if (device == DeviceKind::Mouse) {
        if (place <= offset::Wheel && place % 4 == 0) return input_code::MouseX + place;
        // Below MouseButton this wraps to a huge number, so the one test after it catches both
        // sides; such places come back unchanged.
        const uint32_t button = place - offset::MouseButton;
        if (button >= MouseButtons) return place;
        // When swapped, 0 and 1 change places and 2 stays.
        return input_code::MouseButton + (areButtonsSwapped && button < 2 ? 1 - button : button);
    }
    // Axes lie 4 apart: place 8 is axis 2, and 24 is past the last.
    if (place < 4 * ControllerAxes && place % 4 == 0) return AnyAxis + place / 4 * AnyAxisStep;
    if (place >= offset::ControllerButton) return input_code::ControllerButton + place - offset::ControllerButton;
    return place;
}

// Leaves out untouched when it answers false. The subtractions are unsigned, so a code below the
// start of a range wraps and fails the same comparison as one beyond its end.
bool FindControl(uint32_t code, ControlPlace& out) {
    const uint32_t axis = (code - AnyAxis) / AnyAxisStep;
    if (code - input_code::Key < offset::End) {
        out = {DeviceKind::Keyboard, code - input_code::Key};
    } else if (code >= input_code::MouseX && code <= input_code::MouseWheel && code % 4 == 0) {
        out = {DeviceKind::Mouse, code - input_code::MouseX};
    } else if (code - input_code::MouseButton < MouseButtons) {
        out = {DeviceKind::Mouse, offset::MouseButton + code - input_code::MouseButton};
    } else if (code - input_code::ControllerButton < offset::End - offset::ControllerButton) {
        out = {DeviceKind::Joystick, offset::ControllerButton + code - input_code::ControllerButton};
    } else if (code >= AnyAxis && axis < ControllerAxes && code == AnyAxis + axis * AnyAxisStep) {
        out = {DeviceKind::Joystick, 4 * axis};
    } else {
        return false;
    }
    return true;
}

uint32_t ModifierBitOf(uint32_t code) {
    for (uint32_t i = 0; i < std::size(Modifiers); i++) {
        if (Modifiers[i] == code) return 1u << i;
    }
    return 0;
}

uint32_t ModifierCodeOf(uint32_t bits) {
    // The lowest set bit wins: 6 gives index 1, RightShift. For 0 countr_zero answers 32, past the
    // array, and the code is 0.
    const auto lowest = static_cast<size_t>(std::countr_zero(bits));
    return lowest < std::size(Modifiers) ? Modifiers[lowest] : 0;
}
