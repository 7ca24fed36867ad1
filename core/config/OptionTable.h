/*
 * Holds the settings as constant data and finds a row by name while compiling. The static_assert
 * behind the table checks it in each file that includes this header, so OptionNamed can take the
 * first match as the right one. What it returns is a reference into the table, from which an
 * option or a PreferencesFile read takes section, key and default. AddOptionSwitches walks the
 * same rows at run time and offers their switches to the command line.
 */
#pragma once

// Every setting of the client, a row each. Whoever adds one writes its row here, its name into preferences.emp in
// sample/data/vantor/emp, its texts into options.stt in sample/data/local_*/stringtable, and then has it:
//
//     const BoolOption shadows{OptionNamed("LandscapeCloudShadows")};
//     if (shadows.GetValue()) ...
//
// A name that no row has, and a name or key that two rows claim, do not compile. What the data files lack, the client's
// log tells.

#include <algorithm>

#include "core/config/OptionRow.h"

// AddOptionSwitches takes it by reference, so a declaration is enough and users of the table need
// not include the parser.
class CommandLineArgTable;

namespace option_table {

using enum OptionGroup;
using enum OptionWord;
using enum OptionEffect;
using Choices = OptionChoices;
using Range = OptionRange;

// Both belong to LandscapeBlending: nolb overrides it with false, and lb with true, which matters
// when the file has blending turned off. Rows with a single switch leave the off name null, and
// AddOptionSwitches skips null names. Fields are given by position, so such rows write {} and None
// for text and effect to get to their switches.
inline constexpr OptionSwitches BlendingSwitches = {"lb", "Activate landscape terrain blending.",  //
                                                    "nolb", "Disable landscape terrain blending."};

// The type of the start value decides what a row is: true or false makes a bool option, Range one
// with bounds, and a number with u behind it is only read from the file. Choices starts at a place
// counted from 0, so TextureDetail with 2 begins at Medium; there is room for five words.
// Resolution lists no words and packs two numbers into its start: 1024 << 16 | 768 is 67109632,
// with 1024 above the lower 16 bits and 768 in them. CameraZoomSpeed gives its help token because
// it is not the name with _Help behind it.
inline constexpr OptionRow Rows[] = {
    // The display.
    {"Resolution", Rendering, 0x40000047, Choices{1024 << 16 | 768}, "ID_Rendering_DisplayResolution", Display},
    {"FullScreen", Rendering, 0x40000003, true, "ID_Rendering_FullScreen", Display},
    {"TripleBuffering", Rendering, 0x40000005, false},  // the graphics driver's own matter; files may have it
    {"OptimalRefreshRate", Rendering, 0x40000007, false, "ID_Rendering_OptimalRefreshRate", FullScreenDisplay},
    {"SyncToDisplayRefresh", Rendering, 0x40000006, true, "ID_Rendering_SyncToDisplayRefresh", FullScreenDisplay},
    {"Antialiasing", Rendering, 0x40000060, false, "ID_Rendering_Antialiasing", Display},
    {"Adapter", Rendering, 0x4000006E, 0xFFFFFFFFu},

    // The device, for those who look for a fault of their graphics card.
    {"StencilBuffer", Device, 0x40000008, true, {}, None, {"sb", "Activate stencil buffer."}},
    {"SoftwareVertexProcessing", Device, 0x4000000C, false, {}, None, {"sw", "Force software vertex processing."}},
    {"FixedFunctionPipeline", Device, 0x4000000D, false, {}, None, {"ff", "Force fixed function vertex pipeline."}},
    {"PureDevice", Device, 0x40000066, true},
    {"CursorMode", Device, 0x40000075, 0u},

    // The picture's quality.
    {"TextureDetail", Graphics, 0x4000004F, Choices{2, {VeryLow, Low, Medium, High, VeryHigh}},
     "ID_Graphics_TextureDetail", Resources},
    {"MaterialDetail", Graphics, 0x4000004D, Choices{1, {Low, Medium, High}}, "ID_Graphics_MaterialDetail", NextFrame},
    {"ModelDetail", Graphics, 0x4000004E, Choices{1, {Low, Medium, High}}, "ID_Graphics_ModelDetail", NextFrame},
    {"ScreenBrightness", Graphics, 0x4000004B, Range{0, -0.2f, 1}, "ID_Graphics_ScreenBrightness", Brightness},
    {"WaterReflections", Graphics, 0x40000021, Choices{0, {Disabled, Low, High}}, "ID_Graphics_WaterReflections",
     NextFrame},
    {"LightCoronas", Graphics, 0x40000042, false, "ID_Graphics_LightCoronas", NextFrame},
    {"DynamicObjectShadows", Graphics, 0x4000004C, Choices{0, {Disabled, Simple, Volumetric, SelfShadowing}},
     "ID_Graphics_DynamicObjectShadows", NextFrame},
    {"LandscapeDrawDistance", Graphics, 0x40000043, Choices{2, {VeryLow, Low, Medium, High, VeryHigh}},
     "ID_Graphics_LandscapeDrawDistance", Landscape},
    {"LandscapeFrillDistance", Graphics, 0x40000044, Choices{0, {Disabled, Low, Medium, High}},
     "ID_Graphics_LandscapeFrillDistance", Landscape},
    {"LandscapeStaticObjectShadows", Graphics, 0x40000049, false, "ID_Graphics_LandscapeStaticObjectShadows",
     Landscape},
    {"LandscapeCloudShadows", Graphics, 0x40000020, false, "ID_Graphics_LandscapeCloudShadows", Landscape},
    {"LandscapeShoreEffects", Graphics, 0x4000005D, Choices{1, {Disabled, Medium, High}},
     "ID_Graphics_LandscapeShoreEffects", Landscape},
    {"LandscapeBlending", Graphics, 0x40000014, true, {}, None, BlendingSwitches},
    {"TrilinearFiltering", Graphics, 0x4000005E, true, "ID_Graphics_TrilinearFiltering", NextFrame},
    {"AnisotropicFiltering", Graphics, 0x4000005F, false, "ID_Graphics_AnisotropicFiltering", NextFrame},
    {"VolumetricFogEffects", Graphics, 0x40000074, false, "ID_Graphics_VolumetricFogEffects", NextFrame},
    {"LightSourceEffects", Graphics, 0x40000061, true, "ID_Graphics_LightSourceEffects", NextFrame},
    {"DecalEffects", Graphics, 0x40000062, true, "ID_Graphics_DecalEffects", NextFrame},
    {"StreakEffects", Graphics, 0x40000063, true, "ID_Graphics_StreakEffects", NextFrame},
    {"AdaptiveDegrade", Graphics, 0x40000064, false, "ID_Graphics_AdaptiveDegrade", NextFrame},
    {"AdaptiveDegradeBias", Graphics, 0x40000065, Range{0, -1, 1}, "ID_Graphics_AdaptiveDegradeBias", NextFrame},
    {"SceneryDrawDistance", Graphics, 0x40000076, Choices{1, {Low, Medium, High}}, "ID_Graphics_SceneryDrawDistance",
     NextFrame},
    {"VisibleInFirstPerson", Avatar, 0x4000006C, Choices{2, {Never, Always, DuringCombat}},
     "ID_Avatar_VisibleInFirstPerson", NextFrame},
    {"MouseHoverTransparency", Avatar, 0x4000006D, false, "ID_Avatar_MouseHoverTransparency", NextFrame},

    // The camera, how the mouse turns it, and where the player's character looks.
    {"CameraHeight", Camera, 0x40000027, Range{0, -1, 1}, "ID_Camera_Height"},
    {"CameraDistance", Camera, 0x4000002A, Range{4.5f, -0.2f, 10}, "ID_Camera_Distance"},
    {"CameraTilt", Camera, 0x40000054, Range{0.25f, -0.25f, 1}, "ID_Camera_Tilt"},
    {"CameraTransitionTime",
     Camera,
     0x4000002F,
     Range{1, 0.1f, 2},
     {"ID_Camera_Transition_Time", "ID_Camera_Transition_Help"}},
    {"CameraRotateSpeed", Camera, 0x4000002D, Range{1, 0.1f, 5}, {"ID_Camera_Rotate_Speed", "ID_Camera_Rotate_Help"}},
    {"CameraZoomSpeed", Camera, 0x4000002C, Range{1, 0.1f, 5}, {"ID_Camera_Zoom_Speed", "ID_Camera_Zoom_Help"}},
    {"CameraAutoDistance", Camera, 0x40000051, true, "ID_Camera_Auto_Distance"},
    {"CameraAlignToSlope", Camera, 0x4000005A, true, "ID_Camera_Align_To_Slope"},
    {"MouseLookSensitivity", Input, 0x40000025, Range{1, 0.5f, 2}, "ID_Input_Mouse_Look_Sensitivity"},
    {"InvertY", Input, 0x40000026, false, "ID_Input_Invert_Y"},
    {"SteerPlayer", Input, 0x4000006B, true, "ID_Input_Steer_Player"},
    {"LookAround", Avatar, 0x40000068, true, "ID_Avatar_Look_Around"},
    {"LooksAtCamera", Avatar, 0x40000069, true, "ID_Avatar_Looks_At_Camera"},
    {"LookAtSelection", Avatar, 0x4000006A, true, "ID_Avatar_Look_At_Selection"},

    // The effects of things. What may be chosen depends on the language of the texts.
    {"GoreAmount", Effects, 0x40000035, Choices{2}, "ID_FX_Gore_Amount"},
    {"GoreHue", Effects, 0x40000036, Choices{1}, "ID_FX_Gore_Hue"},
    {"FootStepParticles", Effects, 0x40000039, true, "ID_FX_Foot_Step_Particles"},

    {"FXVolume", Sound, 0x40000040, Range{1, 0, 1}, "ID_Sound_FXVolume"},
    {"MusicVolume", Sound, 0x40000041, Range{1, 0, 1}, "ID_Sound_MusicVolume"},
    {"PlayerMusic", Sound, 0x4000003D, Range{1, 0, 1}, "ID_Sound_Player_Music"},
    {"AmbientVolume", Sound, 0x40000056, Range{1, 0, 1}, "ID_Sound_AmbientVolume"},
    {"SoundFeatures", Sound, 0x40000057, Choices{1, {Software, Hardware, EAX}}, "ID_Sound_SoundFeatures"},
    {"NumPlayingSounds", Sound, 0x40000058, Range{32, 8, 64}, "ID_Sound_NumPlayingSounds"},
    {"DisableSound", Sound, 0x40000033, false, "ID_Sound_DisableSound"},
    {"DisableMusic", Sound, 0x40000034, false, "ID_Sound_DisableMusic"},
    {"OverallGraphicsQuality", Graphics, 0x40000073, 0u},

    {"TooltipDelay", Misc, 0x4000005B, Range{0.25f, 0, 10}, "ID_Misc_TooltipDelay"},
    {"TooltipEnable", Misc, 0x4000005C, true, "ID_Misc_TooltipEnable"},

    // Pictures of the game, and what shows how they come about.
    {"DebugOverlay", Graphics, 0x4000001E, false},
    {"FrameBlending", Graphics, 0x4000001D, false},
    {"CaptureTilesAcross", Graphics, 0x4000003E, 1u},
    {"CaptureTilesDown", Graphics, 0x4000003F, 1u},

    // Files of the player's keys.
    {"MainKeyMap", KeyMaps, 0x40000030, "Main.keymap"},
    {"ShiftKeyMap", KeyMaps, 0x40000031, "Shift.keymap"},
    {"ControlKeyMap", KeyMaps, 0x40000032, "Control.keymap"},

    {"LocalAddress", Network, 0x4000006F, ""},
    {"FindLocalPort", Network, 0x40000070, true},
    {"LocalPort", Network, 0x40000071, 0u},
    {"ServiceClient", Network, 0x41000001, 0u},

    {"Language", General, 0x4000003C, ""},
    {"InputMethod", General, 0x40000077, false},
};

// Compares each row with the whole table, which costs nothing at run time because it is evaluated
// while compiling. The group plays no part: a new Sound row with the key 0x40000026 would clash
// with InvertY, although that one is in Input.
consteval bool IsEachOfItsOwn() {
    for (const OptionRow& row : Rows) {
        // One of the two is enough for a clash, since rows are looked up by name and registered
        // options by key.
        const auto isAlike = [&](const OptionRow& other) { return other.name == row.name || other.key == row.key; };
        // A row is always alike to itself, so 1 means that it is alone; a row copied without a new
        // key gives 2.
        if (std::ranges::count_if(Rows, isAlike) != 1) return false;
    }
    return true;
}
// Has to stand behind both the table and the function, as a consteval function must be defined
// before it is evaluated.
static_assert(IsEachOfItsOwn(), "two options claim one name or one key");

}  // namespace option_table

// The name must be a constant, and it is compared whole and with its case: "InvertY" gives the
// Input row with the key 0x40000026, while "inverty" does not compile. The reference may be kept
// for the whole run, since it points into the table and not to a copy.
consteval const OptionRow& OptionNamed(std::string_view name) {
    const OptionRow* const found = std::ranges::find(option_table::Rows, name, &OptionRow::name);
    // Nothing is thrown at run time. Reaching the throw means that the call is no constant
    // expression, so the compiler stops at the place that asked for the name. The test must come
    // before the dereference below, because a failed search points behind the last row.
    if (found == std::end(option_table::Rows)) throw "no row of the table has this name";
    return *found;
}

// The switches of all options, which do what their rows say.
void AddOptionSwitches(CommandLineArgTable& table);
