#pragma once

// The launcher's pictures, drawn when it starts, at the display's scale: so they are sharp on every display.

#include <string>
#include <vector>

#include "platform/ImageFile.h"
#include "platform/win/Resources.h"

namespace launcher {

// What pictures are called by in the program's resources.
namespace picture {
constexpr uint16_t WindowGround = 103;  // grey; skins give it the colour of dialogs
constexpr uint16_t BoxGround = 147;
constexpr uint16_t ButtonFace = 118;
constexpr uint16_t ButtonPressed = 119;
constexpr uint16_t ButtonDisabled = 120;
constexpr uint16_t ButtonHovered = 121;
constexpr uint16_t TopLeftCorner = 122;
constexpr uint16_t TopEdge = 123;
constexpr uint16_t TopRightCorner = 124;
constexpr uint16_t RightEdge = 125;
constexpr uint16_t BottomRightCorner = 126;
constexpr uint16_t BottomEdge = 127;
constexpr uint16_t BottomLeftCorner = 128;
constexpr uint16_t LeftEdge = 129;
constexpr uint16_t ProgressTile = 117;
constexpr uint16_t LauncherIcon = 101;
constexpr uint16_t OpenWorld = 111;  // small signs
constexpr uint16_t ClosedWorld = 112;
constexpr uint16_t SpecialWorld = 113;
constexpr uint16_t HostileWorld = 162;
}  // namespace picture

// A range of hills behind each other, the farther the paler. Colours run from the top of the sky, over its horizon and
// the hills from the farthest, to the nearest one.
platform::Picture PaintHills(platform::Size size, std::span<const platform::Color> colors, double roughness = 1);

// As PNG, for desktops that show the launcher in other places.
std::string LauncherIconFile();

// Holds the pictures that it has added, so it outlives the resources' use.
class Artwork {
public:
    explicit Artwork(platform::Resources& resources);

private:
    void Add(platform::Resources& resources, std::string_view kind, uint16_t id, const platform::Picture& picture);

    std::vector<std::vector<std::byte>> files;
};

}  // namespace launcher
