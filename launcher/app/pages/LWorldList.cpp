#include "launcher/app/pages/LWorldList.h"

#include "launcher/app/Artwork.h"
#include "launcher/app/pages/LauncherHost.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"
#include "platform/Text.h"
#include "platform/win/Theme.h"

namespace launcher {

using platform::PixelRect;
namespace theme = platform::theme;

namespace {

struct Column {
    TextId title;
    int32_t width;
};
// The last one takes what is left.
constexpr Column Columns[] = {{WorldColumn, 90}, {StatusColumn, 60}, {DescriptionColumn, 150}};

}  // namespace

LWorldList::LWorldList(TWin* parent, int32_t id) : LCandidateList(parent, id) {
    params.style |= platform::list_view::OwnerDrawFixed;
}

void LWorldList::OnSetup() {
    const platform::Resources& module = App().Module();
    open = TIcon(module, picture::OpenWorld);
    closed = TIcon(module, picture::ClosedWorld);
    special = TIcon(module, picture::SpecialWorld);
    hostile = TIcon(module, picture::HostileWorld);
    int32_t index = 0;
    for (const Column& each : Columns)
        SetColumnWidth(InsertColumn(index++, TextOf(module, each.title)), theme::Scaled(each.width));
}

bool LWorldList::OnSize(int32_t width, int32_t, platform::SizeKind) {
    const int32_t left = theme::Scaled(Columns[0].width) + theme::Scaled(Columns[1].width);
    if (ColumnCount() == 3) SetColumnWidth(2, std::max(theme::Scaled(Columns[2].width), width - left));
    return false;
}

void LWorldList::Fill(std::vector<LWorldCandidate> worlds) {
    const LWorldCandidate* const before = Selected();
    const std::u16string name = before ? before->name : std::u16string();
    const auto add = [&] {
        shown = std::move(worlds);
        for (size_t i = 0; i < shown.size(); ++i) {
            const LWorldCandidate& world = shown[i];
            int32_t row = InsertItem(world.name, platform::header::Item::NoImage, 0, i);
            row = SetItemText(row, 1, world.isOpen ? u"a" : u"b");  // by which the signs are sorted
            SetItemText(row, 2, world.description);
        }
    };
    Refill(add, [&] { return !name.empty() && SelectByName(name) != NoRow; });
}

int32_t LWorldList::SelectByName(const std::u16string& name) {
    return SelectWhere([&](int32_t row) {
        const LWorldCandidate* const world = WorldOf(row);
        return world && platform::CompareNoCase(world->name.c_str(), name.c_str()) == 0;
    });
}

bool LWorldList::ApplySelection(LAgent& agent) const {
    const LWorldCandidate* const world = Selected();
    if (world) agent.SetProperty(property::World, LValue::OfText(world->name));
    return world != nullptr;
}

platform::Shortcut LWorldList::DescribeShortcut() const {
    const LWorldCandidate* const world = Selected();
    if (!world) return {};
    const std::string name = platform::ToUtf8(world->name);
    return {.name = " - " + name, .program = {}, .arguments = {{'-', property::World.letter}, name}};
}

void LWorldList::Draw(TDC& dc) {
    const LWorldCandidate* const world = WorldOf(item.id);
    constexpr void (LWorldList::*Cells[])(TDC&, PixelRect, const LWorldCandidate&)
        const = {&LWorldList::DrawNameCell, &LWorldList::DrawStatusCell, &LWorldList::DrawDescriptionCell};
    int32_t column = 0;
    for (const auto draw : Cells) {
        PixelRect cell;
        if (world && GetSubItemRect(item.id, column++, cell)) (this->*draw)(dc, cell, *world);
    }
}

void LWorldList::DrawTextCell(TDC& dc, PixelRect cell, const std::u16string& text) {
    using namespace platform::draw_text;
    cell.left += theme::Scaled(8);
    cell.right -= theme::Scaled(4);
    dc->DrawText(text, cell, SingleLine | Middle | EndEllipsis | NoPrefix);
}

void LWorldList::DrawStatusCell(TDC& dc, PixelRect cell, const LWorldCandidate& world) const {
    int32_t left = cell.left + theme::Scaled(6);
    const auto draw = [&](const TIcon& sign) {
        const platform::Size size = platform::IconSize(sign.Handle());
        dc->DrawIcon({left, (cell.top + cell.bottom - size.height) / 2}, sign.Handle());
        left += size.width;
    };
    draw(world.isOpen ? open : closed);
    if (world.isSpecial) draw(special);
    if (world.isHostile) draw(hostile);
}

}  // namespace launcher
