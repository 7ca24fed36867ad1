#include "launcher/winlib/TRichEdit.h"

#include <utility>

#include "launcher/winlib/TFile.h"

namespace launcher {

namespace rich_edit = platform::rich_edit;

namespace {

constexpr int32_t Inch = 1440;  // twips

}  // namespace

TRichEdit::TRichEdit(TWin* parent, int32_t id, TWinApp* app) : TControl(parent, id, app) {
    platform::UseRichEdit();
    params.style |= platform::style::TabStop | platform::style::Border | platform::edit::MultiLine;
}

void TRichEdit::SetLimit(size_t characters) {
    hwnd.Send(rich_edit::LimitText, 0, static_cast<intptr_t>(characters));
}

bool TRichEdit::StreamIn(Reader reader, bool rtf, bool selection) {
    rich_edit::TextSource source{std::move(reader)};
    const uint32_t format = (rtf ? rich_edit::Rtf : rich_edit::PlainText) | (selection ? rich_edit::SelectionOnly : 0u);
    hwnd.Send(rich_edit::StreamIn, format, reinterpret_cast<intptr_t>(&source));
    return !source.hasFailed;
}

bool TRichEdit::StreamIn(TFile& file, bool rtf, bool selection) {
    const auto read = [&](std::span<std::byte> room) {
        return static_cast<ptrdiff_t>(file.Read(room.data(), room.size()));
    };
    return StreamIn(read, rtf, selection);
}

bool TRichEdit::StreamOut(Writer writer, bool rtf, bool objects) {
    rich_edit::TextSink sink{std::move(writer)};
    const uint32_t format = rtf ? (objects ? rich_edit::Rtf : rich_edit::RtfWithoutObjects)
                                : (objects ? rich_edit::TextWithObjects : rich_edit::PlainText);
    hwnd.Send(rich_edit::StreamOut, format, reinterpret_cast<intptr_t>(&sink));
    return !sink.hasFailed;
}

bool TRichEdit::StreamOut(TFile& file, bool rtf, bool objects) {
    const auto write = [&](std::span<const std::byte> bytes) {
        return static_cast<ptrdiff_t>(file.Write(bytes.data(), bytes.size()));
    };
    return StreamOut(write, rtf, objects);
}

bool TRichEdit::Print(TPrintDC& dc, int32_t left, int32_t top, int32_t right, int32_t bottom, bool band) {
    const platform::Size pixels = dc.PagePixels();
    const int32_t dots = dc.DotsPerInch();
    // Pages count in whole inches.
    const platform::PixelRect area{left, top, pixels.width / dots * Inch - right, pixels.height / dots * Inch - bottom};
    if (area.IsEmpty()) return false;
    const auto length = static_cast<int32_t>(hwnd.Send(rich_edit::GetLength));
    rich_edit::PageRange range{&dc.Canvas(), static_cast<double>(dots), area, {0, -1}};
    bool isWhole = false;
    for (int32_t page = 1; !isWhole; ++page) {
        if (!dc.StartPage()) break;
        OnPageHeader(dc, page);
        const auto next =
            static_cast<int32_t>(hwnd.Send(rich_edit::FormatRange, !band, reinterpret_cast<intptr_t>(&range)));
        if (band) hwnd.Send(rich_edit::DisplayBand, 0, reinterpret_cast<intptr_t>(&area));
        OnPageFooter(dc, page);
        dc.EndPage();
        isWhole = next >= length;
        if (std::exchange(range.range.start, next) >= next) break;
    }
    hwnd.Send(rich_edit::FormatRange, 0, 0);
    return isWhole;
}

bool TRichEdit::Print(TPrintDC& dc) {
    return Print(dc, Inch, Inch, Inch, Inch);
}

}  // namespace launcher
