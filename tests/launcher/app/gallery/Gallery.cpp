// All that the launcher's pages are made of, on one window to be tried by hand or by a script.
//
// With GALLERY_PAGES set, the licence is printed into pictures there: the text is the beginning of their names.

#include "launcher/app/LBitmapButton.h"
#include "launcher/app/LMessageBox.h"
#include "launcher/app/LNewsPane.h"
#include "launcher/app/LTrackingRichEdit.h"
#include "launcher/app/LandColors.h"
#include "launcher/winlib/TListView.h"
#include "launcher/winlib/TMemFile.h"
#include "launcher/winlib/TTabControl.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"
#include "platform/Format.h"
#include "platform/win/Theme.h"
#include "tests/launcher/app/gallery/Samples.h"

using namespace launcher;
namespace style = platform::style;

namespace {

enum Id : int32_t {
    Main = 100,
    Tabs = 1022,
    Next = 1017,
    Quit = 1000,
    Support = 1001,
    Colors = 1002,
    WorldsPage = 110,
    Worlds = 1010,
    Chosen = 1011,
    LicencePage = 111,
    Licence = 1009,
    Accept = 1020,
    Print = 1021,
    NewsPage = 112,
    NewsPlace = 1016,
    PicturesPage = 113,
    Photograph = 1030,
    Name = 1031,
    Locked = 1034,
    ShowFailure = 1040,  // and the two that follow
};
constexpr int32_t PhotographImage = 500;

constexpr uint32_t Shown = style::Visible;
constexpr uint32_t Stop = style::Visible | style::TabStop;
constexpr uint32_t PageStyle = style::Child;

void AddResources(platform::Resources& resources) {
    namespace button = platform::button;
    constexpr const char* Text = platform::static_text::Class;
    resources.AddDialog(Main, {.style = style::Overlapped & ~style::ThickFrame,
                               .place = {0, 0, 380, 274},
                               .title = u"The Lantern's Gallery",
                               .controls = {{button::Class, Support, Stop, {10, 250, 70, 266}, u"&Support"},
                                            {button::Class, Colors, Stop, {76, 250, 146, 266}, u"&Other colours"},
                                            {button::Class, Quit, Stop, {244, 250, 304, 266}, u"&Quit"},
                                            {button::Class, Next, Stop, {310, 250, 370, 266}, u"&Next"}}});
    resources.AddDialog(WorldsPage, {.style = PageStyle,
                                     .place = {0, 0, 340, 190},
                                     .controls = {{Text, Chosen, Shown, {0, 176, 340, 188}, u"No world is chosen."}}});
    resources.AddDialog(
        LicencePage,
        {.style = PageStyle,
         .place = {0, 0, 340, 190},
         .controls = {
             {button::Class, Accept, Stop | button::AutoCheckBox, {0, 174, 200, 186}, u"I &accept the agreement."},
             {button::Class, Print, Stop, {280, 172, 340, 188}, u"&Print"}}});
    resources.AddDialog(NewsPage, {.style = PageStyle, .place = {0, 0, 340, 190}});
    resources.AddDialog(
        PicturesPage,
        {.style = PageStyle,
         .place = {0, 0, 340, 190},
         .controls = {{Text, Photograph, Shown | platform::static_text::OwnerDraw, {0, 0, 160, 90}},
                      {button::Class, -1, Shown | button::GroupBox, {172, 0, 340, 90}, u"On the skin"},
                      {Text, -1, Shown, {182, 18, 214, 28}, u"Na&me:"},
                      {platform::edit::Class,
                       Name,
                       Stop | style::Border | platform::edit::AutoHScroll,
                       {214, 15, 330, 30},
                       u"Ann"},
                      {button::Class, -1, Stop | button::AutoCheckBox, {182, 38, 330, 50}, u"&Wear dry boots"},
                      {button::Class, -1, Stop | button::AutoRadio | style::Group, {182, 54, 250, 66}, u"&Day"},
                      {button::Class, -1, Shown | button::AutoRadio, {254, 54, 330, 66}, u"N&ight"},
                      {button::Class, Locked, Stop | style::Disabled, {182, 70, 242, 86}, u"Locked"},
                      {button::Class, ShowFailure, Stop, {0, 110, 70, 126}, u"&Failure"},
                      {button::Class, ShowFailure + 1, Stop, {78, 110, 148, 126}, u"Wa&rning"},
                      {button::Class, ShowFailure + 2, Stop, {156, 110, 226, 126}, u"Informa&tion"}}});
}

class Page : public TChildDlg {
public:
    Page(TWin* parent, Id id) : TChildDlg(parent, platform::ResourceName(id)) {}

    // The part of the page above its lowest controls.
    platform::PixelRect Above(int32_t id) const {
        platform::PixelRect room = hwnd.ClientRect();
        if (id != 0) room.bottom = hwnd.Item(id).PlaceRect().top - platform::theme::Scaled(8);
        return room;
    }
};

struct World {
    const char16_t *name, *status, *description;
};
constexpr World WorldList[] = {{u"Birch", u"Open", u"Quiet, for first steps"},
                               {u"Cedar", u"Open", u"Many people in the evenings"},
                               {u"Ash", u"Closed", u"Being mended until noon"},
                               {u"Willow", u"Open", u"French spoken"},
                               {u"Oak", u"Open", u"Old friends"},
                               {u"Hazel", u"Closed", u"A world for trials"},
                               {u"Rowan", u"Open", u"For those who like a fight"}};

class WorldsView : public Page {
public:
    explicit WorldsView(TWin* parent) : Page(parent, WorldsPage), list(this) {}

    void OnSetup() override {
        list.SetBounds(Above(Chosen));
        int32_t column = 0;
        for (const char16_t* title : {u"World", u"Status", u"Description"})
            list.InsertColumn(column++, title, -40);
        platform::PixelRect last;
        list.Header().Send(platform::header::GetItemRect, 2, reinterpret_cast<intptr_t>(&last));
        list.SetColumnWidth(2, list.Hwnd().ClientRect().Width() - last.left);
        for (const World& world : WorldList) {
            int32_t row = list.InsertItem(world.name, -1, 0, reinterpret_cast<uintptr_t>(&world));
            row = list.SetItemText(row, 1, world.status);
            list.SetItemText(row, 2, world.description);
        }
    }

    struct List : TListView {
        explicit List(WorldsView* page) : TListView(page, Worlds), page(page) {
            params.style |=
                style::Border | platform::list_view::SingleSelection | platform::list_view::ShowSelectionAlways;
        }
        void OnItemChanged(int32_t row, uint32_t, uint32_t) override {
            const auto* const world =
                reinterpret_cast<const World*>(DataOf(SelectedRow() == NoRow ? row : SelectedRow()));
            page->Hwnd().Item(Chosen).SetText(world ? std::u16string(world->name) + u": " + world->description : u"");
        }
        WorldsView* page;
    } list;
};

class LicenceView : public Page {
public:
    explicit LicenceView(TWin* parent)
        : Page(parent, LicencePage), text(this, Licence), accept(this, Accept), print(this, Print) {}

    void OnSetup() override {
        text.SetBounds(Above(Accept));
        text.SetReadOnly(true);
        const std::string licence = SampleLicence();
        TMemFile file(std::as_bytes(std::span(licence)));
        text.SetLimit(65535);
        if (!text.StreamIn(file, true)) text.SetText("The licence is damaged.");
        accept.DisableWin();
    }
    bool OnControlCommand(int32_t id, platform::Window control, uint32_t code) override {
        if (id == Licence && text.IsEndSeen()) accept.EnableWin();
        if (id == Print && code == platform::button::Clicked) PrintPages();
        return Page::OnControlCommand(id, control, code);
    }
    void PrintPages() {
        std::string name;
        const bool isKept = platform::ReadEnvironment("GALLERY_PAGES", name);
        int32_t count = 0;
        TPrintDC paper({850, 1100}, 100, [&](const TBitmap& page) {
            platform::Picture picture{850, 1100, 4, {}};
            const std::span<const std::byte> bits = platform::BitmapBits(page.Handle());
            for (size_t y = 0; y < 1100; ++y) {
                const auto row = bits.subspan((1099 - y) * 3400, 3400);
                picture.bits.insert(picture.bits.end(), row.begin(), row.end());
            }
            std::string png;
            ++count;
            if (!isKept || !platform::EncodePng(picture.View(), png)) return;
            static_cast<void>(platform::WriteWholeFile(platform::Format("%s%d.png", name, count), png));
        });
        const bool isDone = text.Print(paper);
        LMessageBox(
            this, isDone ? LMessageBox::Severity::Information : LMessageBox::Severity::Failure,
            platform::FromUtf8(platform::Format(isDone ? "%d pages." : "Printing failed after %d pages.", count)))
            .Create();
    }

    LTrackingRichEdit text;
    TBtn accept;
    LBitmapButton print;
};

class NewsView : public Page, private LNewsHost {
public:
    explicit NewsView(TWin* parent) : Page(parent, NewsPage), pane(this, PaneParams(), urls, *this) {
        urls.RegisterUrl(LUrlTable::News, online::PSWideString(server.Url("/news")));
        urls.RegisterUrl(LUrlTable::DefaultSupport, online::PSWideString(server.Url("/help")));
    }
    static TWinCreateParams PaneParams() {
        TWinCreateParams params;
        params.style = Stop | style::Child | style::Border;
        params.id = NewsPlace;
        params.set = TWinCreateParams::Style | TWinCreateParams::Id;
        return params;
    }
    void OnSetup() override {
        pane.SetBounds(Above(0));
        pane.OpenUrlSetting(LUrlTable::News);
    }
    std::string UserAgent() const override { return "Gallery/1.0"; }
    void DownloadReplacement() override {}

    NewsServer server;
    LUrlTable urls;
    LNewsPane pane;
};

class PicturesView : public Page {
public:
    explicit PicturesView(TWin* parent)
        : Page(parent, PicturesPage),
          photograph(this, Photograph),
          locked(this, Locked),
          boxes{{this, ShowFailure}, {this, ShowFailure + 1}, {this, ShowFailure + 2}} {
        photograph.image.LoadResource(PhotographImage, App().Module());
    }
    bool OnCommand(int32_t id) override {
        constexpr const char16_t* Texts[] = {
            u"Can't Access Authentication Server",
            u"Another process has control of patch resources!\n\nTry again when it has ended.", u"Select a World"};
        if (id < ShowFailure || id > ShowFailure + 2) return false;
        const auto severity = static_cast<size_t>(id - ShowFailure);
        LMessageBox(this, static_cast<LMessageBox::Severity>(severity), Texts[severity]).Create();
        return true;
    }

    struct Photo : TStatic {
        using TStatic::TStatic;
        void Draw(TDC& dc) override {
            dc.SetStretchBltMode(4);
            image.StretchDraw(dc, item.rect, platform::PixelRect::Of({}, image.Extent()));
        }
        TDib image;
    } photograph;
    LBitmapButton locked;
    LBitmapButton boxes[3];
};

class Gallery : public TModelessDlg {
public:
    Gallery()
        : TModelessDlg(nullptr, platform::ResourceName(Main)),
          worlds(this),
          licence(this),
          news(this),
          pictures(this),
          tabs(this, Tabs),
          buttons{{this, Next}, {this, Quit}, {this, Support}, {this, Colors}},
          skin(*this, picture::WindowGround) {}

    void OnSetup() override {
        const int32_t margin = hwnd.Item(Support).PlaceRect().left;
        platform::PixelRect room = hwnd.ClientRect().Inset(margin);
        room.bottom = hwnd.Item(Support).PlaceRect().top - margin;
        tabs.SetBounds(room, platform::OrderTop, 0);
        int32_t index = 0;
        for (const char16_t* title : {u"Worlds", u"Licence", u"News", u"Pictures"})
            tabs.InsertTab(index++, title);
        const platform::PixelRect page = tabs.PageRect().Inset(margin);
        for (Page* each : Pages())
            each->SetBounds(platform::PixelRect::Of(page.Corner(), each->Hwnd().PlaceRect().Extent()),
                            platform::OrderTop, 0);
        ShowPage(0);
    }
    std::vector<Page*> Pages() { return {&worlds, &licence, &news, &pictures}; }
    void ShowPage(int32_t wanted) {
        int32_t index = 0;
        tabs.Select(wanted);
        for (Page* each : Pages())
            index++ == wanted ? each->ShowWin() : each->HideWin();
    }
    bool OnNotifyDefault(uintptr_t, platform::NotifyHeader& header, intptr_t&) override {
        if (header.code != platform::tab_control::SelectionChanged) return false;
        ShowPage(tabs.Selected());
        return true;
    }
    bool OnCommand(int32_t id) override {
        switch (id) {
            case Quit: Close(); return true;
            case Next: ShowPage((tabs.Selected() + 1) % tabs.Count()); return true;
            case Support: news.pane.OpenUrlSetting(LUrlTable::DefaultSupport); return true;
            case Colors:
                isCool = !isCool;
                UseLandColors();
                if (isCool)
                    platform::SetSystemColor(platform::SystemColor::ButtonFace, platform::Rgb(0xB9, 0xCA, 0xD3));
                return true;
            default: return false;
        }
    }

private:
    WorldsView worlds;
    LicenceView licence;
    NewsView news;
    PicturesView pictures;
    TTabControl tabs;
    LBitmapButton buttons[4];
    TTintedBitmapSkin skin;
    bool isCool = false;
};

}  // namespace

int main() {
    platform::Resources& resources = platform::ProgramResources();
    UseLandColors();
    const Artwork artwork(resources);
    const std::string photograph = SamplePhotograph(640, 360);
    resources.AddBytes("IMAGE", PhotographImage, std::as_bytes(std::span(photograph)));
    LMessageBox::AddResources(resources);
    AddResources(resources);
    TWinApp app;
    Gallery gallery;
    if (!gallery.Create()) return 1;
    gallery.ShowWin();
    return app.Run();
}
