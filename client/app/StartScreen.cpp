/*
 * Composes lines of text into a framed picture and shows it on the back buffer. Draw gathers all
 * that the picture depends on into a Look and has Paint make a new one only when the Look differs
 * from the painted one. Paint writes the lines, measures them and prints them; both measuring and
 * printing go by the same Spacing, so that the paper fits the text.
 */
#include "client/app/StartScreen.h"

#include <algorithm>

#include "client/data/Database.h"
#include "client/data/text/StringInfo.h"
#include "client/render/RenderDevice.h"
#include "client/render/StandInFont.h"
#include "client/services/BuildVersion.h"

using platform::Size;

namespace {

// Keys of id maps, and the maps.
constexpr uint32_t TextFont = 0x40000001, TitleFont = 0x41000001, Fonts = 0x4000000B;
constexpr uint32_t InterfaceTexts = 0x41000018;

constexpr RGBAColor Ground{0.07f, 0.09f, 0.13f, 1}, Gold{0.85f, 0.70f, 0.38f, 1}, Silver{0.82f, 0.84f, 0.88f, 1};
constexpr int32_t Corner = 4;  // from the window's edges, when it stands aside

// How roomy the picture is.
struct Spacing {
    int32_t margin, side;
    // 18 makes a line one and a half times as high as its font: 24 for a height of 16. With 13 the
    // same font gets 17, since the division drops the rest.
    uint32_t lineTwelfths;  // of a font's height
};
constexpr Spacing Wide{48, 96, 18}, Narrow{8, 12, 13};

struct Line {
    wpstring text;
    RefHandle<Font> font;
    // Only a reference, so the colour must outlive the line; the constants above do.
    const RGBAColor& color;

    int32_t Width() const { return static_cast<int32_t>(font->TextWidth(text.AsView())); }
    int32_t Height(const Spacing& spacing) const {
        return static_cast<int32_t>(font->GlyphHeight() * spacing.lineTwelfths / 12);
    }
};

// The font under a key of the interface. A line tells of one that cannot be had.
RefHandle<Font> FindFont(uint32_t key, std::vector<Line>& lines) {
    const DataID id = MapDataID(key, Fonts);
    if (const RefHandle<Font> font = GetFontObject(id)) return font;
    RefHandle<Font> standIn = MakeStandInFont();
    PString text;
    // Names the font, or the key when the map gave no font for it.
    text.Format("Missing or damaged: font %08x", id ? id : key);
    lines.push_back({text.ToWide(), standIn, Gold});
    return standIn;
}

std::vector<Line> WriteLines(const PString& account, const wpstring& host, const std::map<PString, wpstring>& others) {
    std::vector<Line> lines;
    // Both are looked up before any other line is written, so complaints about fonts stand above
    // the title.
    const RefHandle<Font> titleFont = FindFont(TitleFont, lines), textFont = FindFont(TextFont, lines);

    const BuildVersion& build = GetBuildVersion();
    PString version;
    version.Format("%d.%d.%d.%.4s", build.major, build.minor, build.patch, build.build);
    StringInfo text;
    text.SetVariableLiteralNarrow(StringHash("VERSION"), version);
    text.SetVariableLiteralNarrow(StringHash("ACCOUNT"), account);
    text.SetVariableLiteral(StringHash("HOST"), host);
    // One text serves every token: the variables are set once, and each call exchanges only the
    // token.
    const auto write = [&text](const char* token) {
        text.Set(StringHash(token), InterfaceTexts);
        return text.ToString();
    };

    lines.push_back({write("ID_Start_Title"), titleFont, Gold});
    if (build.letter) lines.push_back({write("ID_Start_Version"), textFont, Silver});
    for (const char* token :
         {"ID_Start_Account", "ID_Start_Host", "ID_Start_Language", "ID_Start_Toggle", "ID_Start_Leave"})
        lines.push_back({write(token), textFont, Silver});
    for (const auto& [name, line] : others)
        lines.push_back({line, textFont, Gold});
    return lines;
}

// The widest line and the sum of all heights, with the margins on both sides. Lines of 200 and 300
// make a Wide picture 492 across and a Narrow one 324.
Size SizeOf(const std::vector<Line>& lines, const Spacing& spacing) {
    Size size;
    for (const Line& line : lines)
        size = {std::max(size.width, line.Width()), size.height + line.Height(spacing)};
    return {size.width + 2 * spacing.side, size.height + 2 * spacing.margin};
}

void Print(const std::vector<Line>& lines, const Spacing& spacing, SurfaceRect& paper) {
    const Size size = paper.Area().Extent();
    paper.Fill(Gold);
    // Covers all but the outermost pixels, which stay gold as a frame.
    paper.FillRect(Ground, paper.Area().Inset(1));
    int32_t y = spacing.margin;
    for (const Line& line : lines) {
        // Negative when the paper was cut to the window and the line is wider: 340 on 300 starts
        // at -20, so that its middle stays in the middle.
        const int32_t x = (size.width - line.Width()) / 2;
        paper.DrawText(x, y, *line.font, line.text, line.color, SurfaceRect::BlendAlpha);
        y += line.Height(spacing);
    }
}

}  // namespace

RefHandle<Surface> StartScreen::Paint(RenderDevice& device, const Look& look) {
    const std::vector<Line> lines = WriteLines(look.account, look.host, look.lines);
    const Spacing& spacing = look.isAside ? Narrow : Wide;
    const Size wanted = SizeOf(lines, spacing);
    // The picture is never larger than the back buffer, which also keeps the unsigned subtraction
    // for roomAbove from falling below 0.
    const auto width = static_cast<uint32_t>(std::min(wanted.width, look.room.width));
    const auto height = static_cast<uint32_t>(std::min(wanted.height, look.room.height));
    RefHandle<Surface> paper = device.CreateRenderSurface();
    if (!paper->Create(width, height, static_cast<uint32_t>(look.code), true)) return {};
    SurfaceRect whole(*paper);
    Print(lines, spacing, whole);
    return paper;
}

void StartScreen::SetLine(const PString& name, const wpstring& text) {
    if (text.IsEmpty()) {
        lines.erase(name);
    } else {
        lines[name] = text;
    }
}

void StartScreen::Draw(RenderDevice& device) {
    const Size room{static_cast<int32_t>(device.GetBackBufferWidth()),
                    static_cast<int32_t>(device.GetBackBufferHeight())};
    const Look look{account, host, lines, room, device.Formats().backBuffer, isAside};
    // Size and pixel format of the back buffer are part of the look, so a resized window gets a
    // new picture. After a failed Paint there is none, and each further Draw tries again.
    if (!picture || look != painted) picture = Paint(device, look);
    painted = look;
    if (!picture) return;
    roomAbove = (device.GetBackBufferHeight() - picture->Height()) / 2;
    const platform::Point middle{(room.width - static_cast<int32_t>(picture->Width())) / 2,
                                 static_cast<int32_t>(roomAbove)};
    // In a tight window the middle may be nearer to the edge than Corner; then the nearer one
    // counts.
    const platform::Point corner{std::min(middle.x, Corner), std::min(middle.y, Corner)};
    (void)device.ShowPicture(*picture, isAside ? corner : middle);
}
