// Formatted text: as files hold it, as it is laid out, and as a user reads it.

#include <gmock/gmock.h>
#include <random>

#include "platform/win/Clipboard.h"
#include "platform/win/controls/RichEdit.h"
#include "platform/win/controls/RichLayout.h"
#include "platform/win/controls/Rtf.h"
#include "tests/platform/win/Stage.h"

namespace platform {
namespace {

// Reads, cuts, writes and lays out formatted text, first on the model alone and then through an
// edit field in a dialog. The tests of the model pass one small sample through ReadRtf and compare
// text, looks and paragraphs with what its control words ask for. The fixture builds a new dialog
// for each test and can stream files into its field, which is then judged by its text, its scroll
// bar and its printed pages.
const std::string Sample =
    "{\\rtf1\\ansi\\ansicpg1252\\deff0{\\fonttbl{\\f0 Arial;}{\\f1\\fcharset204 Arial;}{\\f2\\fcharset2 Symbol;}}"
    "{\\colortbl;\\red200\\green0\\blue0;}{\\*\\generator Writer;}{\\info{\\title Secret}}"
    "\\pard\\qc\\b\\fs32 Title\\b0\\fs20\\par \\pard\\li360\\fi-360 {\\f2\\'b7}\\tab {\\cf1 red} \\u8212\\'97 "
    "{\\f1\\'cc\\'e8\\'f0}\\line end\\par}";

TEST(RtfTest, ReadsWhatWritersWrite) {
    RichText text;
    ASSERT_TRUE(ReadRtf(Sample, text));
    // Fonts, colours, generator and title are no text and must leave no trace. The dash stands in
    // the sample twice, as a Unicode number and as the fallback byte for readers that don't know
    // it, but may come out once. The last paragraph mark opens no third paragraph.
    EXPECT_EQ(ToUtf8(text.Text()), "Title\n\u2022\tred \u2014 \u041C\u0438\u0440\u2028end");
    const CharacterLook& title = text.LookAt(1);
    EXPECT_TRUE(title.bold);
    EXPECT_EQ(title.halfPoints, 32);
    // Offset 9 is the e of "red": the title and its break take 0 to 5, then come bullet, tab and
    // r.
    EXPECT_EQ(text.LookAt(9).color, Rgb(200, 0, 0));
    ASSERT_EQ(text.Paragraphs().size(), 2u);
    EXPECT_EQ(text.ParagraphLooks()[text.Paragraphs()[0].look].align, ParagraphLook::Align::Center);
    EXPECT_EQ(text.ParagraphLooks()[text.Paragraphs()[1].look].first, -360);

    RichText again;
    ASSERT_TRUE(ReadRtf(WriteRtf(text), again));
    EXPECT_TRUE(again == text);
}

TEST(RtfTest, RefusesDamagedFilesAndEndsWithAny) {
    RichText text(u"kept");
    // Each of these pieces lacks at least the closing brace of the outer group, so even one that
    // holds the whole text is refused.
    for (size_t length = 0; length < Sample.size(); ++length)
        ASSERT_FALSE(ReadRtf(Sample.substr(0, length), text)) << length;
    // The braces match, 100,001 of each kind, so it is the depth that is refused.
    EXPECT_FALSE(ReadRtf("{\\rtf1 " + std::string(100'000, '{') + std::string(100'001, '}'), text));
    EXPECT_EQ(text.Text(), u"kept");
    std::mt19937 chance(1);
    for (int round = 0; round < 1000; ++round) {
        std::string damaged = Sample;
        for (int i = 0; i < 4; ++i)
            damaged[chance() % damaged.size()] = "\\{}'09-u;"[chance() % 9];
        if (!ReadRtf(damaged, text)) continue;
        RichLayout layout;
        layout.Lay(text, static_cast<int32_t>(chance() % 300), Stock(StockObject::SystemFont), 96);
        // The lines must reach the last character at each width from 0 to 299. Even an empty text
        // needs one line, or back() would have nothing to return.
        ASSERT_EQ(layout.Lines().back().end, text.Text().size());
    }
}

TEST(RichTextTest, ReplacesPartsAndKeepsTheRest) {
    RichText text;
    ASSERT_TRUE(ReadRtf(Sample, text));
    const RichText whole = text;
    // From 3 up to but not including 12 lie "le", the break, the bullet, the tab, "red" and a
    // blank, so the part takes a paragraph's end and several looks with it.
    const RichText part = text.Part(3, 12);
    text.Replace(3, 12, RichText(u"x"));
    EXPECT_EQ(text.Text().substr(0, 5), u"Titx\u2014");
    text.Replace(3, 4, part);
    EXPECT_TRUE(text == whole);
}

class RichEditTest : public testing::Test {
protected:
    RichEditTest() {
        UseRichEdit();
        dialog = CreateDialog({.style = style::Overlapped,
                               .place = {0, 0, 200, 100},
                               .controls = {{rich_edit::Class,
                                             1,
                                             style::Visible | style::TabStop | edit::MultiLine | edit::WantReturn,
                                             {0, 0, 200, 100}}}},
                              {}, [](Window, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
                                  return message == message::InitDialog;
                              });
        dialog.Show();
        field = dialog.Item(1);
        Settle(dialog);
    }
    ~RichEditTest() override { dialog.Destroy(); }

    // Hands over at most 7 bytes a call, so that control words get split between calls; once
    // nothing is left the callback returns 0. The source and the rest it refers to live in this
    // call, so the field must be done with them when Send returns.
    intptr_t Read(const std::string& file) {
        std::span<const std::byte> rest = std::as_bytes(std::span(file));
        rich_edit::TextSource source{[&](std::span<std::byte> room) {
            const size_t count = std::min<size_t>({room.size(), rest.size(), 7});
            std::copy_n(rest.data(), count, room.data());
            rest = rest.subspan(count);
            return static_cast<ptrdiff_t>(count);
        }};
        return field.Send(rich_edit::StreamIn, rich_edit::Rtf, reinterpret_cast<intptr_t>(&source));
    }

    Window dialog, field;
};

TEST_F(RichEditTest, IsWrittenAndUndone) {
    Play(dialog, "type 1 \"Dear reader\"; key Enter; type \"bye\"; key Shift+Home; key Ctrl+C; key Back");
    EXPECT_EQ(field.Text(), u"Dear reader\r\n");
    std::u16string copied;
    ASSERT_TRUE(GetClipboardText(copied));
    EXPECT_EQ(copied, u"bye");
    Play(dialog, "key Ctrl+Z");
    EXPECT_EQ(field.Text(), u"Dear reader\r\nbye");
    field.Send(edit::LimitText, 5);
    field.SetText(u"longer than that");
    EXPECT_EQ(field.Text(), u"longe");
}

TEST_F(RichEditTest, ScrollsToItsVeryEnd) {
    field.Send(edit::SetReadOnly, 1);
    ASSERT_GT(Read(Sample), 0);
    EXPECT_FALSE(field.Style() & style::VScroll);
    std::string longer = "{\\rtf1 ";
    for (int i = 0; i < 100; ++i)
        longer += "line\\par ";
    ASSERT_GT(Read(longer + "}"), 0);
    ASSERT_TRUE(field.Style() & style::VScroll);
    field.Focus();
    const auto info = [&] { return field.GetScrollInfo(ScrollBarKind::Vertical); };
    Play(dialog, "key PageDown");
    EXPECT_GT(info().position, 0);
    Play(dialog, "key End");
    // The last position counts as content, so at the very end the first one below the page is max
    // + 1.
    EXPECT_EQ(info().position + info().page, info().max + 1);
    EXPECT_EQ(Read("no rich text"), 0);
    EXPECT_EQ(field.Send(edit::LineCount), 100);
}

TEST_F(RichEditTest, PrintsEveryLineOnce) {
    std::string file = "{\\rtf1 ";
    for (int i = 0; i < 90; ++i)
        file += "line\\par ";
    Read(file + "}");
    rich_edit::PageRange page{nullptr, 96, {0, 0, 5000, 5000}, {0, -1}};
    int pages = 0;
    for (intptr_t next = 0; next < field.Send(rich_edit::GetLength); ++pages) {
        ASSERT_LT(pages, 20);
        const intptr_t from =
            std::exchange(next, field.Send(rich_edit::FormatRange, 0, reinterpret_cast<intptr_t>(&page)));
        ASSERT_GT(next, from);
        // A line takes 5 characters with its break, but the last has no break: 90 lines make 449,
        // which leaves 4 over on the last page.
        EXPECT_EQ((next - from) % 5, next == field.Send(rich_edit::GetLength) ? 4 : 0);  // whole lines
        page.range.start = static_cast<int32_t>(next);
    }
    EXPECT_GT(pages, 2);
}

}  // namespace
}  // namespace platform
