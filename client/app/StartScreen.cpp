#include "client/app/StartScreen.h"

#include "client/data/Database.h"
#include "client/data/text/StringInfo.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/Font.h"
#include "client/render/RenderSurface.h"
#include "client/services/BuildVersion.h"

using platform::GraphicsResult;
using platform::GraphicsSurface;
using platform::Size;

namespace {

// Keys of id maps, and the maps.
constexpr uint32_t TextFont = 0x40000001, TitleFont = 0x41000001, Fonts = 0x4000000B;
constexpr uint32_t InterfaceTexts = 0x41000018;

constexpr RGBAColor Ground{0.07f, 0.09f, 0.13f, 1}, Gold{0.85f, 0.70f, 0.38f, 1}, Silver{0.82f, 0.84f, 0.88f, 1};
constexpr int32_t Margin = 48;

struct Line {
    wpstring text;
    const Font& font;
    const RGBAColor& color;

    int32_t Width() const { return static_cast<int32_t>(font.TextWidth(text.AsView())); }
    int32_t Height() const { return static_cast<int32_t>(font.GlyphHeight() * 3 / 2); }
};

// None without the fonts.
std::vector<Line> WriteLines(const PString& account, const wpstring& host) {
    const Font* const titleFont = GetFont(MapDataID(TitleFont, Fonts));
    const Font* const textFont = GetFont(MapDataID(TextFont, Fonts));
    if (!titleFont || !textFont) return {};

    const BuildVersion& build = GetBuildVersion();
    PString version;
    version.Format("%d.%d.%d.%.4s", build.major, build.minor, build.patch, build.build);
    StringInfo text;
    text.SetVariableLiteralNarrow(StringHash("VERSION"), version);
    text.SetVariableLiteralNarrow(StringHash("ACCOUNT"), account);
    text.SetVariableLiteral(StringHash("HOST"), host);
    const auto write = [&text](const char* token) {
        text.Set(StringHash(token), InterfaceTexts);
        return text.ToString();
    };

    std::vector<Line> lines{{write("ID_Start_Title"), *titleFont, Gold}};
    if (build.letter) lines.push_back({write("ID_Start_Version"), *textFont, Silver});
    for (const char* token :
         {"ID_Start_Account", "ID_Start_Host", "ID_Start_Language", "ID_Start_Toggle", "ID_Start_Leave"})
        lines.push_back({write(token), *textFont, Silver});
    return lines;
}

Size SizeOf(const std::vector<Line>& lines) {
    Size size;
    for (const Line& line : lines)
        size = {std::max(size.width, line.Width()), size.height + line.Height()};
    return {size.width + 4 * Margin, size.height + 2 * Margin};
}

void Print(const std::vector<Line>& lines, SurfaceRect& paper) {
    const Size size = paper.Area().Extent();
    paper.Fill(Gold);
    paper.FillRect(Ground, paper.Area().Inset(1));
    int32_t y = Margin;
    for (const Line& line : lines) {
        const int32_t x = (size.width - line.Width()) / 2;
        paper.DrawText(x, y, line.font.GetID(), line.text, line.color, SurfaceRect::BlendAlpha);
        y += line.Height();
    }
}

}  // namespace

// On a surface in memory, which then goes to the device. Empty when something is missing.
GraphicsSurface StartScreen::Paint(D3DRenderDevice& device, const Look& look) {
    const std::vector<Line> lines = WriteLines(look.account, look.host);
    if (lines.empty()) return {};
    const Size wanted = SizeOf(lines);
    const auto width = static_cast<uint32_t>(std::min(wanted.width, look.room.width));
    const auto height = static_cast<uint32_t>(std::min(wanted.height, look.room.height));
    const RefHandle<Surface> paper = device.CreateRenderSurface();
    std::shared_ptr<platform::GraphicsImage> image;
    if (!paper->Create(width, height, static_cast<uint32_t>(look.code), true) ||
        device.Graphics()->CreateImage({.code = look.code, .width = width, .height = height}, image) !=
            GraphicsResult::Ok) {
        return {};
    }
    SurfaceRect whole(*paper);
    Print(lines, whole);
    const GraphicsSurface made(image);
    const GraphicsSurface& printed = paper->AsRenderSurface()->GetDeviceSurface();
    return device.Graphics()->CopyPixels(printed, nullptr, made) == GraphicsResult::Ok ? made : GraphicsSurface();
}

void StartScreen::Draw(RenderDevice& device) {
    D3DRenderDevice* const drawing = device.AsD3DDevice();
    if (!drawing || !drawing->Graphics() || !drawing->Graphics()->BackBuffer()) return;
    const GraphicsSurface& target = drawing->Graphics()->BackBuffer();
    const Size room{static_cast<int32_t>(target.Width()), static_cast<int32_t>(target.Height())};
    const Look look{account, host, room, target.Code()};
    if (!picture || picture.Image()->IsLost() || look != painted) picture = Paint(*drawing, look);
    painted = look;
    if (!picture) return;
    const platform::Point corner{(room.width - static_cast<int32_t>(picture.Width())) / 2,
                                 (room.height - static_cast<int32_t>(picture.Height())) / 2};
    (void)drawing->Graphics()->CopyPixels(picture, nullptr, target, corner);
}
