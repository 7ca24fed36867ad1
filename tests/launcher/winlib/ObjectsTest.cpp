/*
 * Tests the wrappers around drawing handles, canvases and files, and two small helpers. Handles
 * are made outside the wrappers and looked up with KindOf, which gives None once the handle is
 * deleted, so a test sees at which step the last owner let go. Inner scopes end the wrappers'
 * lives before the checks that follow. The file test is one chain: a read or skip starts where the
 * step before it left off.
 */
#include "launcher/winlib/Helpers.h"
#include "launcher/winlib/TDC.h"
#include "launcher/winlib/TDynamicArray.h"
#include "launcher/winlib/TFile.h"
#include "tests/platform/win/Stage.h"

namespace launcher {
namespace {

using platform::DrawKind;

TEST(ObjectsTest, DeletesASharedHandleWithItsLastWrapper) {
    const platform::DrawHandle brush = platform::CreateBrush(0);
    auto owner = std::make_unique<TGdiObject>(brush, true);
    auto copy = std::make_unique<TGdiObject>(*owner);
    owner.reset();
    EXPECT_EQ(platform::KindOf(brush), DrawKind::Brush);
    *copy = TGdiObject();
    EXPECT_EQ(platform::KindOf(brush), DrawKind::None);

    const platform::DrawHandle stock = platform::Stock(platform::StockObject::BlackBrush);
    { const TGdiObject claims(stock, true); }
    // A stock object outlives even a wrapper that claims to own it.
    EXPECT_EQ(platform::KindOf(stock), DrawKind::Brush);
}

TEST(ObjectsTest, PutsBackWhatADCChanged) {
    platform::Canvas canvas;
    const platform::DrawHandle first = canvas.Selected(DrawKind::Brush);
    const platform::DrawHandle kept = platform::CreateBrush(1);
    {
        TDC dc(canvas);
        dc.SelectObject(TGdiObject(kept, true));  // the canvas has the last reference now
        dc.SelectObject(TGdiObject(platform::CreateBrush(2), true));
        // Selecting the next brush dropped the canvas's reference to kept, and the temporary that
        // wrapped it was gone already.
        EXPECT_EQ(platform::KindOf(kept), DrawKind::None);
        dc.SetTextColor(5);
        // Set twice, as the value to put back is the one before the first call, 0, and not 5.
        dc.SetTextColor(6);
        dc.SetBkMode(platform::Transparent);
    }
    EXPECT_EQ(canvas.Selected(DrawKind::Brush), first);
    EXPECT_EQ(canvas.Value(platform::CanvasValue::TextColor), 0u);
    EXPECT_EQ(canvas.Value(platform::CanvasValue::BackMode), platform::Opaque);
}

TEST(ObjectsTest, KeepsTwoMemoryCanvasesReady) {
    const platform::Canvas* first = nullptr;
    {
        const TCachedMemoryDC a, b, c;
        first = &a.Canvas();
        EXPECT_NE(&a.Canvas(), &b.Canvas());
        EXPECT_NE(&b.Canvas(), &c.Canvas());
    }
    // Of the three, a is destroyed last, and its canvas has to be handed out again.
    EXPECT_EQ(&TCachedMemoryDC().Canvas(), first);
}

TEST(ObjectsTest, ReadsLinesAndSkips) {
    const std::string path = platform::TemporaryFolder() + "/winlib-lines.txt";
    TWFile file;
    ASSERT_TRUE(
        file.Open(path, {platform::Access::ReadWrite, platform::Sharing::None, platform::Creation::CreateAlways}));
    file.WriteString("first\nsecond");
    EXPECT_EQ(file.Size(), 12);
    file.SeekTo(0);
    char line[20];
    EXPECT_STREQ(file.ReadLine(line, sizeof line), "first\n");
    EXPECT_EQ(file.Tell(), 6);
    EXPECT_FALSE(file.AtEnd());
    // Four bytes hold three characters and the terminator; the next read goes on with the rest of
    // the line.
    EXPECT_STREQ(file.ReadLine(line, 4), "sec");
    EXPECT_STREQ(file.ReadLine(line, sizeof line), "ond");
    EXPECT_EQ(file.ReadLine(line, sizeof line), nullptr);
    EXPECT_TRUE(file.AtEnd());
    // 12 - 4 = 8, so four bytes are left for Skip, which tells how many it really passed.
    EXPECT_TRUE(file.Seek(-4, TFile::End));
    EXPECT_FALSE(file.AtEnd());
    EXPECT_EQ(file.Skip(1000), 4u);
    EXPECT_FALSE(file.Seek(-1, TFile::Begin));

    const std::string longLine = std::string(1000, 'x') + '\n';  // of several blocks
    file.SeekTo(0);
    file.WriteString((longLine + longLine + "y").c_str());
    file.SeekTo(0);
    std::string read(2000, '\0');
    for (const std::string& wanted : {longLine, longLine, std::string("y")})
        EXPECT_EQ(file.ReadLine(read.data(), read.size()), wanted);
    file.Close();
    EXPECT_TRUE(platform::DeleteFile(path));
}

TEST(ObjectsTest, GrowsByItsStepAndKeepsOrder) {
    // Room for 2, then steps of 3: the third Add makes it 5.
    TDynamicArray<std::string> names(2, 3);
    for (const char* name : {"a", "b", "d"})
        names.Add(name);
    EXPECT_EQ(names.Capacity(), 5u);
    names.InsertAt(2, "c");
    names.RemoveAt(0);
    EXPECT_EQ(names[0] + names[1] + names[2], "bcd");

    char buffer[4] = "xxx";
    SafeStrncpy(buffer, "longer", sizeof buffer);
    EXPECT_STREQ(buffer, "lon");
    EXPECT_EQ(GetDllVersion("no such library.dll"), 0u);
}

}  // namespace
}  // namespace launcher
