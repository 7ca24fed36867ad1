/*
 * Replaces a set of system colours with the launcher's own palette by handing each pair of the
 * table to the platform.
 */
#include "launcher/app/LandColors.h"

#include "platform/win/Drawing.h"

namespace launcher {

namespace {

using platform::Color;
using platform::Rgb;
using platform::SystemColor;

struct LandColor {
    SystemColor name;
    Color color;
};

// Names that are not listed are left as they are. Texts and grounds belong together, such as dark
// WindowText on pale Window, so change them in pairs. Highlight has to stay dark for another
// reason too: LBitmapButton fills its face with it when a picture is missing, and writes its
// caption there in white.
constexpr LandColor LandColors[] = {
    {SystemColor::ButtonFace, Rgb(0xE2, 0xDA, 0xCA)},  // a lime wall in the evening
    {SystemColor::ScrollBar, Rgb(0xE2, 0xDA, 0xCA)},
    {SystemColor::Window, Rgb(0xFA, 0xF7, 0xF1)},      // snow in warm light
    {SystemColor::WindowText, Rgb(0x33, 0x2B, 0x25)},  // tarred wood
    {SystemColor::ButtonText, Rgb(0x33, 0x2B, 0x25)},
    {SystemColor::CaptionText, Rgb(0x33, 0x2B, 0x25)},
    {SystemColor::InfoText, Rgb(0x33, 0x2B, 0x25)},
    {SystemColor::GrayText, Rgb(0x8C, 0x83, 0x76)},  // house stone
    {SystemColor::ButtonShadow, Rgb(0xA6, 0x9A, 0x87)},
    {SystemColor::ButtonHighlight, Rgb(0xF6, 0xF1, 0xE6)},
    {SystemColor::ActiveCaption, Rgb(0xCF, 0xC4, 0xB0)},  // fog
    {SystemColor::Highlight, Rgb(0x3F, 0x64, 0x78)},      // a blue boat
    {SystemColor::HighlightText, Rgb(0xFF, 0xFF, 0xFF)},
    {SystemColor::InfoBackground, Rgb(0xEC, 0xD9, 0xB4)},
    {SystemColor::Desktop, Rgb(0x6B, 0x78, 0x96)},  // shade
};

}  // namespace

void UseLandColors() {
    for (const LandColor& each : LandColors)
        platform::SetSystemColor(each.name, each.color);
}

}  // namespace launcher
