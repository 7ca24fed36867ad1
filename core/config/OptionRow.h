#pragma once

// What a row of the table of options says; see OptionTable.h.

#include <cstdint>
#include <string_view>
#include <variant>

// The sections of the preferences file.
enum class OptionGroup : uint32_t {
    Device = 0x40000002,
    Graphics = 0x40000004,
    KeyMaps = 0x40000006,
    Sound = 0x40000007,
    Camera = 0x40000008,
    Effects = 0x40000009,
    Rendering = 0x4000000B,
    Misc = 0x4000000C,
    Avatar = 0x4000000D,
    Input = 0x4000000E,
    Network = 0x4000000F,
    General = 0x40000010,
};

// The choices that options share, as the data files number them.
enum class OptionWord : uint32_t {
    Disabled = 0x40000001,
    VeryLow = 0x40000002,
    Low = 0x40000003,
    Medium = 0x40000004,
    High = 0x40000005,
    VeryHigh = 0x40000006,
    Simple = 0x40000007,
    Volumetric = 0x40000008,
    SelfShadowing = 0x4000000A,
    Software = 0x4000000F,
    Hardware = 0x40000010,
    EAX = 0x40000011,
    Never = 0x40000012,
    DuringCombat = 0x40000013,
    Always = 0x40000014,
};

struct OptionRange {
    float start, minimum, maximum;
};
struct OptionChoices {
    uint32_t start;            // a choice is known by its place, counted from 0
    OptionWord words[5] = {};  // without any, the option's owner knows its choices
};
// The default, whose type is the option's. What is only a number is read from the file, and no option.
using OptionStart = std::variant<bool, const char*, OptionRange, OptionChoices, uint32_t>;

// Tokens of what the player is told.
struct OptionText {
    constexpr OptionText(const char* nameToken = nullptr, const char* helpToken = nullptr)
        : name(nameToken), help(helpToken) {}
    const char* name;
    const char* help;  // null: the name's with "_Help" behind it
};

// What a change asks of the picture.
enum class OptionEffect : uint8_t {
    None,               // nothing: somebody else reacts to it
    NextFrame,          // nothing more than to be looked at
    Display,            // the device is made anew
    FullScreenDisplay,  // the same, but only in full screen
    Landscape,
    Brightness,
    Resources,  // everything is loaded again
};

// Switches of the command line, which turn the option on or off for one run. The file keeps what the player chose.
struct OptionSwitches {
    const char* on = nullptr;
    const char* onHelp = nullptr;
    const char* off = nullptr;
    const char* offHelp = nullptr;
};

struct OptionRow {
    std::string_view name;  // in the preferences file
    OptionGroup group;
    uint32_t key;
    OptionStart start;
    OptionText text = {};
    OptionEffect effect = OptionEffect::None;
    OptionSwitches switches = {};
};
