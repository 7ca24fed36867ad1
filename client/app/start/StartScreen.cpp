/*
 * Fills the layout's text elements with what the program has to say and shows or hides them
 * together. SetLine may be called before the layout is open: the words wait in a map, and Open
 * writes them out. The first Update opens the layout, and later ones write the account and host
 * again only when these have changed. If a part of the layout is not found, a painted line is kept
 * for DrawMissing.
 */
#include "client/app/start/StartScreen.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/StandInFont.h"
#include "client/services/BuildVersion.h"
#include "core/ids/Layouts.h"
#include "core/ids/StringTables.h"

namespace {

constexpr uint32_t Door = UIName("leave"), MouseReleaseOn = UIName("mouse_release_on");

StringInfo Literal(const wpstring& text) {
    StringInfo literal;
    literal.SetLiteral(text, true);
    return literal;
}

// The variable is set on the text along with the token, so the sentence comes from the string
// table and the value from the program.
StringInfo Named(const char* token, const char* variable, const wpstring& value) {
    StringInfo text;
    text.SetVariableLiteral(StringHash(variable), value);
    text.Set(StringHash(token), string_table::Interface);
    return text;
}

wpstring VersionText() {
    const BuildVersion& build = GetBuildVersion();
    PString version;
    version.Format("%d.%d.%d.%.4s", build.major, build.minor, build.patch, build.build);
    return version.ToWide();
}

// A line on a dark ground.
RefHandle<Surface> PaintPlainly(const wpstring& text) {
    constexpr int32_t Margin = 12;
    const RefHandle<Font> font = MakeStandInFont();
    RenderDevice& device = *RenderDevice::Get();
    RefHandle<Surface> paper = device.CreateRenderSurface();
    // The line with its margins, but no larger than the back buffer.
    const uint32_t width = std::min(font->TextWidth(text.AsView()) + 2 * Margin, device.GetBackBufferWidth()),
                   height = std::min(font->GlyphHeight() + 2 * Margin, device.GetBackBufferHeight());
    if (!paper->Create(width, height, static_cast<uint32_t>(device.Formats().backBuffer), true)) return {};
    SurfaceRect whole(*paper);
    whole.Fill({0.07f, 0.09f, 0.13f, 1});
    whole.DrawText(Margin, Margin, *font, text, {0.85f, 0.70f, 0.38f, 1}, SurfaceRect::BlendAlpha);
    return paper;
}

}  // namespace

// A name that no element bears is passed over, so a layout need not have a place for every line.
void StartScreen::Write(const char* element, const StringInfo& text) {
    const auto shown = std::ranges::find(texts, UIName(element), &UIElement::GetId);
    if (shown != texts.end()) (*shown)->SetText(text);
}

void StartScreen::Open() {
    isOpen = true;
    for (const char* each : {"name", "news", "doors"}) {
        UIElement* const root = FindElement(layout::Start, UIName(each));
        if (!root) {
            // One picture serves however many of the three are absent; those that are found are
            // still used.
            missing = PaintPlainly(u"Missing or damaged: the first screen");
        } else {
            roots.push_back(root);
            texts.insert(texts.end(), root->GetChildren().begin(), root->GetChildren().end());
        }
    }
    ListenToElement(Door, MouseReleaseOn);
    if (GetBuildVersion().letter) Write("version", Named("ID_Start_Version", "VERSION", VersionText()));
    for (const auto& [name, text] : lines)
        Write(name.Text(), Literal(text));
}

void StartScreen::SetLine(const PString& name, const wpstring& text) {
    // The map makes an empty entry for a new name, so an empty text for it counts as no change.
    if (std::exchange(lines[name], text) == text) return;
    if (isOpen) Write(name.Text(), Literal(text));
}

void StartScreen::Update(bool isWanted) {
    if (!isOpen) Open();
    // The roots are touched only when the wish changes. isShown begins as true, so a first wish to
    // hide them takes effect at once.
    if (std::exchange(isShown, isWanted) != isWanted) {
        for (UIElement* const root : roots)
            root->SetVisible(isWanted);
    }
    // Nothing has been shown at first, so even an empty name is written once. After that the copy
    // is compared with the name that the owner may have changed.
    if (!shownAccount || *shownAccount != account)
        Write("account", Named("ID_Start_Account", "ACCOUNT", shownAccount.emplace(account).ToWide()));
    if (!shownHost || *shownHost != host) Write("host", Named("ID_Start_Host", "HOST", shownHost.emplace(host)));
}

void StartScreen::DrawMissing(RenderDevice& device) {
    if (missing) (void)device.ShowPicture(*missing, {});
}

// The door's release is the one message that Open asks for, so there is no need to look at which
// it was.
void StartScreen::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    leave();
}
