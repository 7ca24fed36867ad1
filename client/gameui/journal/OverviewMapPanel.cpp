/*
 * Keeps a list of marks and draws them as signs on a large picture of one part of the land. The
 * marks outlive the window: they can be set while it is shut, and are placed when a part is
 * opened. The map element's state selects the part, and its properties say which cells the picture
 * covers, so the state must be set before signs are placed.
 */
#include "client/gameui/journal/OverviewMapPanel.h"

#include "core/ids/Layouts.h"
#include "core/math/LandDefs.h"

namespace {

constexpr UIName OverviewWindow("OverviewMap"), OverviewTitle("Panel_Label_OverviewMap"),
    OverviewArea("OverviewMapClientArea"), SignTemplate("MarkerTemplate");
constexpr uint32_t OverviewCloseButton = UIName("OverviewMapCloseButton");
// Where each of its pictures lies in the world, in cells.
constexpr uint32_t Left = UIName("map_left"), Bottom = UIName("map_bottom"), Columns = UIName("map_columns");

// Of a cell's middle, on the picture that the map shows. The map is as far across as from above to below.
platform::Point PlaceOn(const UIElement& map, int32_t cellX, int32_t cellY) {
    constexpr float Middle = 0.5f;
    // One scale serves both directions. With 500 pixels for 250 columns a cell has 2 pixels, so a
    // cell 10 columns east of Left lies at 10.5 * 2 = 21. PlaceMarks makes sure beforehand that
    // Columns is above zero.
    const float pixels = static_cast<float>(map.GetWidth()) / map.GetFloatProperty(Columns);
    const float x = static_cast<float>(cellX) + Middle - map.GetFloatProperty(Left),
                y = static_cast<float>(cellY) + Middle - map.GetFloatProperty(Bottom);
    return {static_cast<int32_t>(x * pixels), map.GetHeight() - static_cast<int32_t>(y * pixels)};
}

}  // namespace

OverviewMapPanel::OverviewMapPanel(UIController& parent) : UIPanelController(parent) {
    ListenToElement(OverviewCloseButton, ui_message::MouseReleaseOn);
    OverviewMapPanel::SetActive(false);
}

OverviewMapPanel::~OverviewMapPanel() {
    DestroyElement(window);
}

void OverviewMapPanel::ShowPart(uint32_t part) {
    // Makes the window if there is none, so title and map can be used below; both stay null if
    // that fails.
    SetActive(true);
    if (title) title->SetState(part);
    if (map) map->SetState(part);
    PlaceMarks();
}

void OverviewMapPanel::SetMarks(std::vector<Mark> newMarks) {
    marks = std::move(newMarks);
    PlaceMarks();
}

void OverviewMapPanel::PlaceMarks() {
    // Signs are never moved, but made anew from the marks each time.
    for (UIElement* const each : signs)
        UIManager::Get()->DestroyElement(each);
    signs.clear();
    // With the window shut the marks just wait in the list.
    if (!map || map->GetFloatProperty(Columns) <= 0) return;
    for (const Mark& each : marks) {
        int32_t x, y;
        if (!LandDefs::GetGlobalCellXY(each.cell, x, y)) continue;
        const platform::Point place = PlaceOn(*map, x, y);
        // Only the middle of the sign has to be on the picture; its edges may reach beyond.
        if (!platform::PixelRect::Of({}, map->Area().Extent()).Contains(place)) continue;
        UIElement* const sign = CreateElementFromLayout(layout::Toolbar, SignTemplate);
        if (!sign) return;
        signs.emplace_back(sign);
        sign->SetImage(each.picture, image_mode::BlendTiles);
        sign->SetSize(sign->GetImage().Width(), sign->GetImage().Height());
        sign->SetTooltipText(each.hint);
        sign->SetParent(map);
        sign->SetZ(0);
        sign->MoveTo(place.x - sign->GetWidth() / 2, place.y - sign->GetHeight() / 2);
    }
}

void OverviewMapPanel::SetActive(bool on) {
    UIPanelController::SetActive(on);
    if (on && !window) {
        window = FindElement(layout::Popups, OverviewWindow);
        title = window ? window->NeedDescendant(OverviewTitle) : nullptr;
        map = window ? window->NeedDescendant(OverviewArea) : nullptr;
    }
    // A window without its title or its map is of no use, and is taken down like one that is being
    // shut.
    const bool isWhole = title && map;
    if (on && isWhole) return window->SetVisible(IsShown());
    title = map = nullptr;
    DestroyElement(window);
}

void OverviewMapPanel::Refresh() {
    UIPanelController::Refresh();
    SetActive(IsShown());
}

// The constructor listens to the close button alone, so the element needs no test.
void OverviewMapPanel::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    SetActive(false);
}
