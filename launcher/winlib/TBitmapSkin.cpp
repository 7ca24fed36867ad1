/*
 * Paints window backgrounds from a picture, and for the tinted kind first recolours that picture
 * to match the system's dialogs. PaintBackground arranges the picture once in a bitmap of the
 * window's size and copies from it while the size stays the same. Whatever changes the picture or
 * its layout must therefore call Forget, as SetLayout and Tint do. The message handlers only ask
 * for repainting and then pass the message on to the base class.
 */
#include "launcher/winlib/TBitmapSkin.h"

#include <algorithm>
#include <cmath>

#include "launcher/winlib/TWinApp.h"

namespace launcher {

using platform::Color;
using platform::PixelRect;
using platform::Size;
namespace message = platform::message;

TBitmapSkin::TBitmapSkin(const platform::ResourceName& picture, const platform::Resources& module) {
    image.LoadResource(picture, module);  // without it the window keeps the system's background
}

void TBitmapSkin::SetLayout(Layout newLayout) {
    layout = newLayout;
    Forget();
}

bool TBitmapSkin::OnMessage(TWinMessage& record) {
    // In these two layouts a new size moves or scales the whole picture, so what is already on the
    // screen is wrong, too. The others grow from the top left corner.
    const bool followsSize = layout == Layout::Centered || layout == Layout::Stretched;
    if (record.message == message::Size && followsSize) record.hwnd.Invalidate();
    return TSkin::OnMessage(record);
}

void TBitmapSkin::Arrange(TDC& dc, Size room) const {
    const Size size = image.Extent();
    const auto shift = [](int32_t space, int32_t length) { return (space - length) >> 1; };
    switch (layout) {
        case Layout::TopLeft: return image.Draw(dc, {}, room, {});
        case Layout::Centered: {
            // A picture wider than the room gets a negative place: 140 in 100 gives -20. It is
            // then drawn at 0, starting 20 pixels into the picture. A narrower one, 100 in 140, is
            // drawn at 20 from its own start.
            const platform::Point at{shift(room.width, size.width), shift(room.height, size.height)};
            const platform::Point to{std::max(0, at.x), std::max(0, at.y)};
            return image.Draw(dc, to, room, to - at);
        }
        case Layout::Stretched:
            dc.SetStretchBltMode(4);
            return image.StretchDraw(dc, PixelRect::Of({}, room), PixelRect::Of({}, size));
        case Layout::Tiled:
            for (int32_t x = 0; x < room.width; x += size.width) {
                for (int32_t y = 0; y < room.height; y += size.height)
                    image.Draw(dc, {x, y}, size, {});
            }
            return;
    }
}

bool TBitmapSkin::PaintBackground(TDC& dc, platform::Window window) {
    const Size room = window.ClientRect().Extent();
    // Rooms without area end here, so the empty size that Forget sets never matches a real one.
    if (!image || room.width < 1 || room.height < 1) return false;
    TMemoryDC memory;
    if (room != readySize) {
        ready = TBitmap(platform::CreateBitmap(room), true);
        if (!ready) return false;
        readySize = room;
        memory.SelectObject(ready);
        // The picture need not cover the room; what it leaves free shows the dialog colour.
        memory->Fill(PixelRect::Of({}, room), platform::SystemBrush(platform::SystemColor::ButtonFace));
        Arrange(memory, room);
    } else {
        memory.SelectObject(ready);
    }
    dc->Copy(PixelRect::Of({}, room), memory.Canvas(), {});
    return true;
}

// Tinting

namespace {

constexpr size_t Greys = 256;

struct Hue {
    double degrees = 0;
    double saturation = 0;
    double lightness = 0;
};

// Lightness is taken in 512ths of the sum of the strongest and weakest channel. Greys return
// early, since their range of 0 would be a divisor below.
Hue ToHue(Color color) {
    const double red = color & 0xFF, green = color >> 8 & 0xFF, blue = color >> 16 & 0xFF;
    const double most = std::max({red, green, blue}), least = std::min({red, green, blue});
    const double sum = most + least, range = most - least;
    Hue hue{0, 0, sum / 512};
    if (range <= 0) return hue;
    hue.saturation = range / (sum <= 255 ? sum : 512 - sum);
    const double sixth = most == red     ? (green - blue) / range
                         : most == green ? 2 + (blue - red) / range
                                         : 4 + (red - green) / range;
    // Colours between red and blue come out negative and go once around: 255, 0, 51 gives -12 and
    // so 348 degrees.
    hue.degrees = sixth * 60 + (sixth < 0 ? 360 : 0);
    return hue;
}

Color ToColor(const Hue& hue) {
    const double l = hue.lightness, s = hue.saturation;
    const double high = l <= 0.5 ? l * (1 + s) : l + s - l * s;
    const double low = 2 * l - high;
    // Each channel reads the same curve, 120 degrees apart. For hue 0, saturation 1 and lightness
    // 0.5, red is read at 120 and gets 255, while green at 0 and blue at 240 get 0.
    const auto channel = [&](double degrees) {
        degrees = std::fmod(degrees + 360, 360);
        const double part = degrees < 60    ? low + (high - low) * degrees / 60
                            : degrees < 180 ? high
                            : degrees < 240 ? low + (high - low) * (240 - degrees) / 60
                                            : low;
        return static_cast<uint32_t>(std::clamp(part, 0.0, 1.0) * 255 + 0.5);
    };
    return platform::Rgb(channel(hue.degrees + 120), channel(hue.degrees), channel(hue.degrees - 120));
}

}  // namespace

// The inverted colour differs from the real one for certain, so the first Tint does not stop
// early. MakeGrey comes before it because only pictures of 8 bits receive the palette.
TTintedBitmapSkin::TTintedBitmapSkin(const platform::ResourceName& picture, const platform::Resources& module)
    : TBitmapSkin(picture, module), tinted(~platform::GetSystemColor(platform::SystemColor::ButtonFace)) {
    MakeGrey();
    Tint();
}

TTintedBitmapSkin::TTintedBitmapSkin(TWin& window, const platform::ResourceName& picture)
    : TTintedBitmapSkin(picture, window.App().Module()) {
    Attach(window);
}

// The blue of each pixel tells how light it is.
void TTintedBitmapSkin::MakeGrey() {
    // Pictures of less than 24 bits stay as they are. For the others the first byte of a pixel,
    // its blue, becomes the index into the 256 colours that Tint sets.
    const auto bytes = static_cast<size_t>(image.Bits()) / 8;
    if (bytes < 3) return;
    TDib grey;
    if (!grey.Create(image.Width(), image.Height(), 8)) return;
    for (int32_t y = 0; y < image.Height(); ++y) {
        const std::byte* from = image.PixelAddress(0, y);
        std::byte* const to = grey.PixelAddress(0, y);
        for (int32_t x = 0; x < image.Width(); ++x, from += bytes)
            to[x] = *from;
    }
    image = std::move(grey);
}

bool TTintedBitmapSkin::Tint() {
    const Color face = platform::GetSystemColor(platform::SystemColor::ButtonFace);
    if (tinted == face) return false;
    tinted = face;
    const Hue hue = ToHue(face);
    std::vector<Color> colors;
    for (size_t i = 0; i < Greys; ++i) {
        // With a face of 192, 192, 192 the lightness is 0.75: grey 128 becomes 192 again, and from
        // grey 170 on all is white.
        const double lightness = std::min(1.0, hue.lightness * static_cast<double>(i) / 127.5);
        colors.push_back(ToColor({hue.degrees, hue.saturation, lightness}));
    }
    if (image.Bits() == 8) image.SetColors(colors);
    Forget();
    return true;
}

bool TTintedBitmapSkin::OnMessage(TWinMessage& record) {
    if (record.message == message::SystemColorChange && Tint()) record.hwnd.Invalidate();
    return TBitmapSkin::OnMessage(record);
}

}  // namespace launcher
