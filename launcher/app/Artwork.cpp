/*
 * Paints the launcher's pictures from formulas and registers them as resources. Shapes and hills
 * are worked out as Ink in floating point and become bytes only when a pixel is written. The
 * constructor has each picture painted, and Add turns it into a bitmap file, keeps that in `files`
 * and passes it on under its kind and id. PaintHills and LauncherIconFile work without an Artwork.
 * Noise depends on the place alone, so the same sizes and colours give the same grain.
 */
#include "launcher/app/Artwork.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <optional>

#include "platform/win/Theme.h"

namespace launcher {

using platform::Color;
using platform::Picture;
using platform::Rgb;
using platform::Size;

namespace {

struct Ink {
    // The order of the bytes in a picture, the reverse of a Color, which has red in its lowest
    // byte.
    double channels[3];  // blue, green, red

    explicit Ink(Color color)
        : channels{static_cast<double>(color >> 16 & 0xFF), static_cast<double>(color >> 8 & 0xFF),
                   static_cast<double>(color & 0xFF)} {}
    // The share is clamped, so callers can pass a falling or rising line and let it run past 0 or
    // 1.
    Ink Toward(const Ink& other, double share) const {
        Ink mixed = *this;
        for (int i = 0; i < 3; ++i)
            mixed.channels[i] += (other.channels[i] - channels[i]) * std::clamp(share, 0.0, 1.0);
        return mixed;
    }
};

// The same for the same place, from -1 to 1.
double Noise(int32_t x, int32_t y) {
    // Unsigned, because the products are meant to wrap around.
    uint32_t hash = static_cast<uint32_t>(x) * 0x9E3779B1u ^ static_cast<uint32_t>(y) * 0x85EBCA77u;
    hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
    hash = (hash ^ hash >> 12) * 0x297A2D39u;
    // Of the low 16 bits 0 becomes -1, 32768 becomes 0 and 65535 just under 1.
    return static_cast<double>((hash ^ hash >> 15) & 0xFFFF) / 32768.0 - 1;
}

// Blends the noise of the two whole numbers around x. The weight is flat at both ends, so the
// curve has no kink where one pair gives way to the next; halfway it is 0.25 * 2 = 0.5. Each row
// is a curve of its own.
double SmoothNoise(double x, int32_t row) {
    const double whole = std::floor(x), part = x - whole;
    const double share = part * part * (3 - 2 * part);
    const auto at = static_cast<int32_t>(whole);
    return Noise(at, row) * (1 - share) + Noise(at + 1, row) * share;
}

// How far above its foot a hill's edge runs, in parts of the picture's height.
double Ridge(double x, size_t hill, double roughness) {
    // Each octave is 0.45 times as high and 2.1 times as fine as the one before. The shares add up
    // to about 1.8, so at roughness 1 the edge strays at most 0.126 from its foot, and it can also
    // dip below it.
    double height = 0, share = 1;
    double step = 1.6 + 0.5 * static_cast<double>(hill);
    for (int32_t octave = 0; octave < 6; ++octave, share *= 0.45, step *= 2.1)
        height += share * SmoothNoise(x * step + 7.3 * static_cast<double>(hill), octave);
    return height * 0.07 * roughness;
}

Picture MakePicture(Size size, uint32_t channels = 3) {
    Picture picture{static_cast<uint32_t>(size.width), static_cast<uint32_t>(size.height), channels, {}};
    picture.bits.resize(size_t{picture.width} * picture.height * channels);
    return picture;
}

std::byte* PixelAt(Picture& picture, int32_t x, int32_t y) {
    return picture.bits.data() + (static_cast<size_t>(y) * picture.width + static_cast<size_t>(x)) * picture.channels;
}

// The 0.5 rounds, since the cast cuts off. The clamp keeps grain from leaving the range of a byte:
// 254.8 with a grain of 1.5 is put as 255. All three channels get the same grain, which changes
// the brightness and hardly the hue.
void Put(std::byte* pixel, const Ink& ink, double grain = 0) {
    for (int i = 0; i < 3; ++i)
        pixel[i] = static_cast<std::byte>(std::clamp(ink.channels[i] + grain + 0.5, 0.0, 255.0));
}

Picture Plain(Size size, Color color, double grain) {
    Picture picture = MakePicture(size);
    for (int32_t y = 0; y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x)
            Put(PixelAt(picture, x, y), Ink(color), grain * Noise(x, y));
    }
    return picture;
}

// The colour of a shape at a point from -1 to 1 each way; none where the shape is not.
using Shape = std::optional<Ink> (*)(double u, double v);

const Ink Brass(Rgb(0xB9, 0x8A, 0x3E)), Light(Rgb(0xFF, 0xD9, 0x9A)), Dark(Rgb(0x8C, 0x85, 0x7A));

// v grows downwards. The roof widens from 0.12 on each side at its top to 0.445 where it meets the
// glass, and the bars are the outer 0.07 of the glass.
std::optional<Ink> Lantern(double u, double v, const Ink& metal, const Ink& light) {
    const bool isGlass = std::abs(u) < 0.3 && v > -0.3 && v < 0.38;
    const bool isRoof = v > -0.55 && v <= -0.3 && std::abs(u) < 0.12 + (v + 0.55) * 1.3;
    const bool isFoot = v >= 0.38 && v < 0.54 && std::abs(u) < 0.42;
    const bool isBar = isGlass && std::abs(u) > 0.23;
    if (isRoof || isFoot || isBar) return metal;
    if (!isGlass) return {};
    return light.Toward(metal, std::hypot(u, v - 0.05) * 1.1);
}

// On dark ground with round corners.
std::optional<Ink> LauncherShape(double u, double v) {
    const Ink ground(Rgb(0x27, 0x50, 0x5F));
    // The distance from an inner square that reaches to 0.7. Along the sides the ground therefore
    // ends at 0.96, and the corners are arcs of radius 0.26: the point 0.9, 0.9 is 0.28 away and
    // stays empty.
    const double corner = std::hypot(std::max(std::abs(u) - 0.7, 0.0), std::max(std::abs(v) - 0.7, 0.0));
    if (corner > 0.26) return {};
    const std::optional<Ink> lantern = Lantern(u, v, Brass, Light);
    // A glow around the lantern's light, gone at a distance of 0.875, where the share falls below
    // 0.
    return lantern ? lantern : ground.Toward(Light, 0.35 - std::hypot(u, v - 0.05) * 0.4);
}

// Lit or dark, as large as there is room.
std::optional<Ink> OpenShape(double u, double v) {
    // Smaller coordinates make a larger shape: the lantern, from -0.55 to 0.54 in height, now
    // fills -0.92 to 0.9.
    return Lantern(u * 0.6, v * 0.6, Brass, Ink(Rgb(0xFF, 0xC2, 0x4A)));
}
std::optional<Ink> ClosedShape(double u, double v) {
    return Lantern(u * 0.6, v * 0.6, Dark, Ink(Rgb(0xB5, 0xAE, 0xA3)));
}
std::optional<Ink> StarShape(double u, double v) {
    // The roots bend the sides inwards. The four tips lie on the axes at 0.95 squared, about 0.9,
    // while on the diagonals the star ends at 0.23.
    if (std::sqrt(std::abs(u)) + std::sqrt(std::abs(v)) > 0.95) return {};
    return Brass;
}
std::optional<Ink> BladesShape(double u, double v) {
    // A band along each diagonal, the two crossing in the middle, with the ends cut off at 0.7.
    const bool isBlade = std::min(std::abs(u - v), std::abs(u + v)) < 0.2 && std::max(std::abs(u), std::abs(v)) < 0.7;
    if (!isBlade) return {};
    return Ink(Rgb(0x8E, 0x3B, 0x2E));
}

// Each pixel is the mean of 4 x 4 points.
Picture PaintIcon(int32_t side, Shape shape) {
    Picture picture = MakePicture({side, side}, 4);
    constexpr int32_t Points = 4;
    for (int32_t y = 0; y < side; ++y) {
        for (int32_t x = 0; x < side; ++x) {
            // The colour is the mean of the covered points alone, and how many there are goes into
            // the fourth channel. A pixel with 4 of 16 points covered has their full colour and 63
            // as its cover, so edges do not darken.
            double sum[3] = {}, cover = 0;
            for (int32_t point = 0; point < Points * Points; ++point) {
                // Points sit in the middle of their quarters of a pixel, which keeps a symmetric
                // shape symmetric. At a side of 18 the first is at 0.125 / 18 * 2 - 1, about
                // -0.986.
                const double u = (x + (point % Points + 0.5) / Points) / side * 2 - 1;
                const double v = (y + (point / Points + 0.5) / Points) / side * 2 - 1;
                const std::optional<Ink> ink = shape(u, v);
                if (!ink) continue;
                for (int i = 0; i < 3; ++i)
                    sum[i] += ink->channels[i];
                ++cover;
            }
            std::byte* const pixel = PixelAt(picture, x, y);
            for (int i = 0; cover > 0 && i < 3; ++i)
                pixel[i] = static_cast<std::byte>(sum[i] / cover);
            pixel[3] = static_cast<std::byte>(cover * 255 / (Points * Points));
        }
    }
    return picture;
}

// Brass, brighter above.
Picture PaintProgress(Size size) {
    Picture picture = MakePicture(size);
    for (int32_t y = 0; y < size.height; ++y) {
        for (int32_t x = 0; x < size.width; ++x)
            Put(PixelAt(picture, x, y), Light.Toward(Brass, 0.35 + 0.65 * y / size.height), Noise(x, y));
    }
    return picture;
}

// As bitmap files are: rows from the bottom up, each padded to four bytes.
std::vector<std::byte> ToBitmapFile(const Picture& picture) {
    constexpr uint32_t HeaderSize = 54;
    // Five pixels of three channels are 15 bytes in a stride of 16. The padding keeps the zeros
    // with which the file is created.
    const uint32_t rowSize = picture.width * picture.channels, stride = (rowSize + 3) / 4 * 4;
    const uint32_t size = HeaderSize + stride * picture.height;
    // Behind the two letters the headers' fields fall into thirteen words of 32 bits, which makes
    // 54 bytes in all. Two fields of 16 bits share the seventh: one plane below, the bits per
    // pixel above, 24 for three channels. The words are copied as they lie in memory, so this
    // needs a little-endian processor.
    const std::array<uint32_t, 13> header{size,
                                          0,
                                          HeaderSize,
                                          40,
                                          picture.width,
                                          picture.height,
                                          1 | picture.channels * 8 << 16,
                                          0,
                                          stride * picture.height,
                                          0,
                                          0,
                                          0,
                                          0};
    std::vector<std::byte> file(size);
    file[0] = std::byte{'B'};
    file[1] = std::byte{'M'};
    std::memcpy(file.data() + 2, header.data(), sizeof header);
    for (uint32_t y = 0; y < picture.height; ++y) {
        std::memcpy(file.data() + HeaderSize + size_t{stride} * (picture.height - 1 - y),
                    picture.bits.data() + size_t{rowSize} * y, rowSize);
    }
    return file;
}

constexpr Color Grey(uint32_t level) {
    return Rgb(level, level, level);
}

}  // namespace

// The colours are the top of the sky, the horizon, and then the hills from the farthest to the
// nearest. There must be at least two, because the number of hills is an unsigned difference.
Picture PaintHills(Size size, std::span<const Color> colors, double roughness) {
    Picture picture = MakePicture(size);
    const size_t hills = colors.size() - 2;
    const Ink top(colors[0]), horizon(colors[1]);
    const double height = size.height;
    std::vector<double> edges(hills);
    for (int32_t x = 0; x < size.width; ++x) {
        for (size_t hill = 0; hill < hills; ++hill) {
            // Measured from the top of the picture. Three hills have their feet at 0.565, 0.71 and
            // 0.855 of the height.
            const double foot = 0.42 + 0.58 * static_cast<double>(hill + 1) / static_cast<double>(hills + 1);
            // x is divided by the height as well, so that a wider picture shows more of the hills
            // and does not stretch them.
            edges[hill] = (foot - Ridge(static_cast<double>(x) / height, hill, roughness)) * height;
        }
        for (int32_t y = 0; y < size.height; ++y) {
            // Mist lies in the valleys before the next hill.
            const auto slope = [&](size_t hill) {
                // Mist thickens from nothing at the hill's edge to the full horizon colour 0.45 of
                // the height below it. The nearest hill has none.
                const double mist = hill + 1 < hills ? 2.2 * (y + 0.5 - edges[hill]) / height : 0;
                return Ink(colors[hill + 2]).Toward(horizon, mist);
            };
            // From the nearest hill that covers all of the pixel; of nearer ones it may have an edge.
            size_t next = hills;
            // Edges of neighbouring hills may cross, so each is tested, from the nearest on. Zero
            // means that no hill covers the pixel and the sky is behind it.
            while (next > 0 && y < edges[next - 1])
                --next;
            Ink ink = next > 0 ? slope(next - 1) : top.Toward(horizon, 1.6 * y / height);
            for (; next < hills; ++next) {
                // The hills left here start below the pixel's upper border, so each covers less
                // than all of it: an edge at 100.3 leaves 0.7 of row 100 to the hill. Going from
                // far to near lets the nearer one lie on top.
                if (y + 1 > edges[next]) ink = ink.Toward(slope(next), y + 1 - edges[next]);
            }
            Put(PixelAt(picture, x, y), ink, 0.8 * Noise(x, y));
        }
    }
    return picture;
}

std::string LauncherIconFile() {
    std::string file;
    // Empty when the encoding fails, whatever it has written by then.
    return platform::EncodePng(PaintIcon(256, LauncherShape).View(), file) ? file : std::string();
}

void Artwork::Add(platform::Resources& resources, std::string_view kind, uint16_t id, const Picture& picture) {
    files.push_back(ToBitmapFile(picture));
    // The resources get the file that is kept, not the picture, which may be a temporary of the
    // caller.
    resources.AddBytes(kind, id, files.back());
}

Artwork::Artwork(platform::Resources& resources) {
    namespace theme = platform::theme;
    const auto add = [&](uint16_t id, const Picture& made) { Add(resources, "BITMAP", id, made); };

    // The middle grey is the colour of dialogs itself.
    constexpr Color Window[] = {Grey(133), Grey(130), Grey(126), Grey(122), Grey(117)};
    // Three colours make a single hill; the five above make three.
    constexpr Color Box[] = {Grey(132), Grey(130), Grey(125)};
    add(picture::WindowGround, PaintHills({theme::Scaled(1000), theme::Scaled(680)}, Window));
    add(picture::BoxGround, PaintHills({theme::Scaled(420), theme::Scaled(170)}, Box, 0.8));

    constexpr Color Boat = Rgb(0x3F, 0x64, 0x78);
    // All four faces have this size and hence the same grain, so a button that changes its state
    // changes colour without flicker in its texture.
    const Size tile{theme::Scaled(32), theme::Scaled(32)};
    add(picture::ButtonFace, Plain(tile, Boat, 1.5));
    add(picture::ButtonHovered, Plain(tile, Rgb(0x50, 0x7C, 0x92), 1.5));
    add(picture::ButtonPressed, Plain(tile, Rgb(0x2E, 0x4C, 0x5D), 1.5));
    add(picture::ButtonDisabled, Plain(tile, Rgb(0xA9, 0x9F, 0x8E), 1.5));

    constexpr Color Shade = Rgb(0x2A, 0x43, 0x51), Shine = Rgb(0x6F, 0x95, 0xA8);
    const int32_t line = theme::Hairline();
    const Size across{theme::Scaled(16), line}, down{line, theme::Scaled(16)}, corner{line, line};
    // Bright edges above and on the left, dark ones below and on the right, make a button look
    // raised. The two corners where bright meets dark take the colour of the face.
    add(picture::TopEdge, Plain(across, Shine, 0));
    add(picture::BottomEdge, Plain(across, Shade, 0));
    add(picture::LeftEdge, Plain(down, Shine, 0));
    add(picture::RightEdge, Plain(down, Shade, 0));
    add(picture::TopLeftCorner, Plain(corner, Shine, 0));
    add(picture::BottomRightCorner, Plain(corner, Shade, 0));
    add(picture::TopRightCorner, Plain(corner, Boat, 0));
    add(picture::BottomLeftCorner, Plain(corner, Boat, 0));

    add(picture::ProgressTile, PaintProgress({theme::Scaled(16), theme::Scaled(18)}));

    // Icons have four channels, so Add makes bitmap files of 32 bits per pixel from them, with the
    // cover in the fourth byte.
    Add(resources, "ICON", picture::LauncherIcon, PaintIcon(theme::Scaled(48), LauncherShape));
    constexpr std::pair<uint16_t, Shape> Signs[] = {{picture::OpenWorld, OpenShape},
                                                    {picture::ClosedWorld, ClosedShape},
                                                    {picture::SpecialWorld, StarShape},
                                                    {picture::HostileWorld, BladesShape}};
    for (const auto& [id, shape] : Signs)
        Add(resources, "ICON", id, PaintIcon(theme::Scaled(18), shape));
}

}  // namespace launcher
