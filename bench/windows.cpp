// What a player does in the launcher's windows, beside the 16 ms that a frame may take; and the launcher's reader of
// JPEG files beside libjpeg-turbo.

#include "bench/Bench.h"
#include "launcher/app/Artwork.h"
#include "launcher/winlib/TDlg.h"
#include "launcher/winlib/TImageDecoder.h"
#include "launcher/winlib/TListView.h"
#include "launcher/winlib/TMemFile.h"
#include "launcher/winlib/TRichEdit.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/Format.h"
#include "platform/win/Display.h"

using namespace launcher;

namespace {

constexpr double Frame = 0.016;
constexpr int32_t Rows = 10'000;

// Adds whole sections until the size is reached, so the text ends somewhat above it. The last
// brace closes the one that opens the document.
std::string MakeLicence(size_t size) {
    std::string text = "{\\rtf1\\ansi{\\fonttbl{\\f0 Liberation Sans;}}\\fs20 ";
    for (int section = 1; text.size() < size; ++section) {
        text += platform::Format("\\pard\\sa80\\b\\fs24 Section %d\\b0\\fs20\\par \\pard\\qj ", section);
        for (int i = 0; i < 8; ++i)
            text +=
                "What you leave in the land is looked after \\i as well\\i0  as your neighbours look after their own. ";
        text += "\\par\n";
    }
    return text + "}";
}

class Stage : public TModelessDlg {
public:
    explicit Stage(const platform::DialogTemplate& source)
        : TModelessDlg(nullptr, source), licence(this, 1), list(this, 2) {}
    // The client area is known only once the window exists, so the children get their places here.
    // Both use right / 2 as the common edge, which leaves no gap when the width is odd.
    void OnSetup() override {
        const platform::PixelRect area = hwnd.ClientRect();
        licence.SetBounds({0, 0, area.right / 2, area.bottom});
        list.SetBounds({area.right / 2, 0, area.right, area.bottom});
        for (int32_t column = 0; column < 3; ++column)
            list.InsertColumn(column, u"Column", -60);
    }
    TRichEdit licence;
    TListView list;
};

// The median of many, since only the worst of the usual ones is felt.
template <class Work>
void Measure(const char* name, Work&& work, int rounds = 15) {
    std::vector<double> times;
    // The work gets the number of the round, so that it can ask for something new each time.
    for (int round = 0; round < rounds; ++round)
        times.push_back(bench::Seconds([&] { work(round); }));
    bench::Print(name, bench::Median(times), Frame);
}

// The steps build on each other: the first fills in the licence that the next two lay out and
// scroll, and the rows must be there before they are sorted.
void MeasureWindows() {
    TWinApp app;
    const platform::DialogTemplate source{.style = platform::style::Overlapped, .place = {0, 0, 480, 320}};
    Stage stage(source);
    stage.Create();
    stage.ShowWin();
    stage.licence.SetReadOnly(true);
    // 1,048,576, well above the 307,200 or so characters of the licence, so that none of it is cut
    // off.
    stage.licence.SetLimit(1 << 20);

    const std::string licence = MakeLicence(300 << 10);
    Measure("licence of 300 KB: read, laid out and shown", [&](int) {
        // A new file each round, so that reading starts at the beginning.
        TMemFile file(std::as_bytes(std::span(licence)));
        bench::Keep(stage.licence.StreamIn(file, true));
        stage.Hwnd().Update();
    });
    Measure("licence of 300 KB: another width", [&](int round) {
        // Half the window and 40 less by turns. From the second round on, each width differs from
        // the one before, so the text needs a new layout.
        const int32_t width = stage.Hwnd().ClientRect().Width() / 2 - round % 2 * 40;
        stage.licence.SetBounds({0, 0, width, stage.Hwnd().ClientRect().bottom});
        stage.Hwnd().Update();
    });
    Measure(
        "licence of 300 KB: scrolled",
        [&](int round) {
            stage.licence.Hwnd().Send(platform::message::VScroll, platform::ScrollWords(5, round * 1234));
            stage.Hwnd().Update();
        },
        101);

    // Timed once, since a second round would add to the rows of the first.
    const double filling = bench::Seconds([&] {
        for (int32_t i = 0; i < Rows; ++i) {
            // The product wraps at 32 bits and scatters neighbouring rows, so sorting has work to
            // do. Row 1 gives 2654435761, whose remainders 3, 3 and 4 make "World Dde".
            const auto hash = static_cast<uint32_t>(i) * 2654435761u;
            const std::u16string text = u"World " + std::u16string(1, static_cast<char16_t>(u'A' + hash % 26)) +
                                        static_cast<char16_t>(u'a' + hash / 26 % 26) +
                                        static_cast<char16_t>(u'a' + hash / 676 % 26);
            const int32_t row = stage.list.InsertItem(text);
            stage.list.SetItemText(row, 1, i % 3 ? u"Open" : u"Closed");
            // Skips "World " and the capital: "World Dde" leaves "de".
            stage.list.SetItemText(row, 2, text.substr(7));
        }
    });
    std::printf("%-44s %12.2f ms\n", "10,000 rows filled in", filling * 1e3);
    Measure("10,000 rows: sorted and shown", [&](int round) {
        // Column and direction both change each round: 0 descending, 1 ascending, 2 descending, 0
        // ascending, and so on, repeating after six. No round finds the rows already in its order.
        stage.list.SortBy(round % 3, round % 2 ? TListView::Order::Ascending : TListView::Order::Descending);
        stage.Hwnd().Update();
    });
    Measure(
        "10,000 rows: scrolled",
        [&](int round) {
            stage.list.Hwnd().Send(platform::message::VScroll, platform::ScrollWords(5, round * 97));
            stage.Hwnd().Update();
        },
        101);
}

void MeasureJpeg() {
    using platform::Rgb;
    constexpr platform::Color Evening[] = {Rgb(0x7F, 0xA3, 0xBF), Rgb(0xEC, 0xD0, 0xAA), Rgb(0xA9, 0xA2, 0xA4),
                                           Rgb(0x8B, 0x88, 0x78), Rgb(0x7D, 0x8A, 0x4A), Rgb(0x4E, 0x5A, 0x33)};
    platform::Picture picture = PaintHills({1920, 1080}, Evening, 1.6);
    // Grass: photographs are never as smooth as a drawn sky.
    uint32_t chance = 1;
    for (std::byte& value : picture.bits) {
        // The fixed start gives the same noise on each run. The top four bits, 0 to 15, less 8
        // shift a byte by -8 to 7; the first number is 1015568748, whose top bits are 3, so the
        // first byte drops by 5. The clamp keeps 250 + 7 at 255 rather than letting it wrap to 1.
        chance = chance * 1664525 + 1013904223;
        value = static_cast<std::byte>(
            std::clamp<int>(static_cast<int>(value) + static_cast<int>(chance >> 28) - 8, 0, 255));
    }
    std::string file;
    if (!platform::EncodeJpeg(picture.View(), 85, file)) return;
    // Only a view: the file must stay unchanged while both sides decode it. The picture itself is
    // free by now, and the peer decodes into it.
    const std::span<const std::byte> bytes = std::as_bytes(std::span(file));
    TDib image;
    bench::Compare(
        "JPEG photograph, 1920 x 1080",
        [&] {
            TMemFile stream(bytes);
            bench::Keep(image.Load(stream, image_tag::Jpeg));
        },
        [&] { bench::Keep(platform::DecodeJpeg(bytes, picture.View())); }, 15);
}

}  // namespace

int main() {
    // Must come before MeasureWindows() creates the first window.
    platform::UsePictureDisplay({1280, 900});
    MeasureWindows();
    MeasureJpeg();
}
