/*
 * Turns descriptions from layouts into live trees of elements, and keeps and restores their
 * places. CreateLayoutElement finds the description, chooses the kind and first place of a layer,
 * and has the manager make the root. The screen holds no list of its trees: the destructor and
 * both location methods ask the manager for them through GetElements. UISceneScreen also turns the
 * world view on for as long as it lives.
 */
#include "client/ui/UIScreen.h"

#include "client/data/FetchData.h"
#include "client/scene/WorldView.h"
#include "client/services/CrashReporter.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Maps.h"

namespace {

// What a reference says goes before what it stands for.
bool SaysYes(const UIElementDesc& description, const UIElementDesc& resolved, uint32_t name) {
    const uint32_t first = description.initialState ? description.initialState : resolved.initialState;
    // The order is the reference in its first state, the reference stateless, then the same two
    // for what it stands for. The first Bool record found decides, even when it says no; records
    // of other kinds are passed over.
    for (const UIElementDesc* const from : {&description, &resolved}) {
        for (const uint32_t state : {first, ui_state::Stateless}) {
            const UIStateDesc* const told = from->FindState(state);
            const UIPropertyRecord* const record = told ? told->FindProperty(name) : nullptr;
            if (record && record->kind == UIPropertyRecord::Kind::Bool) return record->value != 0;
        }
    }
    return false;
}

// Scene is tested first, so a viewport stays one even if it also asks for no surface.
UILayer::Kind LayerKindFor(const UIElementDesc& description, const UIElementDesc& resolved) {
    if (resolved.type == ui_type::Viewport || SaysYes(description, resolved, ui_property::Viewport))
        return UILayer::Kind::Scene;
    return SaysYes(description, resolved, ui_property::NoSurfaceObject) ? UILayer::Kind::Empty : UILayer::Kind::Picture;
}

// A window that the player may move begins at the edge of the screen that is the nearest to it in its layout.
platform::PixelRect FirstPlace(const UIElementDesc& description, const UILayout& layout) {
    const UIRectRecord& rect = description.rect;
    // The record's right and bottom are the last pixels inside, hence the 1: from 0 to 99 is 100
    // wide.
    const platform::PixelRect designed{rect.left, rect.top, rect.right + 1, rect.bottom + 1};
    const RenderDevice* const device = RenderDevice::Get();
    if (!device) return designed;
    // The middle comes in doubled, as the sum of both edges, so comparing it with the whole design
    // size tells the half. With a design 800 wide and a screen of 1024, edges 600 and 799 make
    // 1399, which is over 800, and the window moves right by 224. Any anchor but None leaves it in
    // place.
    const auto growth = [](UIAnchor anchor, int32_t middle, int32_t designSize, uint32_t size) {
        return anchor == UIAnchor::None && middle > designSize ? static_cast<int32_t>(size) - designSize : 0;
    };
    return designed +
           platform::Point{
               growth(description.left, rect.left + rect.right, layout.designWidth, device->GetBackBufferWidth()),
               growth(description.top, rect.top + rect.bottom, layout.designHeight, device->GetBackBufferHeight())};
}

// By which a tree's place is kept.
struct LocationKey {
    explicit LocationKey(const UIElement& element)
        : layout(element.GetLayout() ? static_cast<uint32_t>(element.GetLayout()->GetID()) : 0),
          element(element.GetId()) {}
    uint32_t layout, element;
};

}  // namespace

// GetElements gives a list of its own, so the manager may drop trees during the walk. Without a
// manager the list is empty.
UIScreen::~UIScreen() {
    for (UIElement* const each : GetElements())
        UIManager::Get()->DestroyElement(each);
}

std::vector<UIElement*> UIScreen::GetElements() const {
    return UIManager::Get() ? UIManager::Get()->GetElementsOf(*this) : std::vector<UIElement*>();
}

UIElement* UIScreen::CreateLayoutElement(DataID layoutId, UIName element) {
    UIManager* const manager = UIManager::Get();
    const RefHandle<UILayout> layout = manager ? FetchData<UILayout>(layoutId) : RefHandle<UILayout>();
    const UIElementDesc* const description = layout ? layout->FindElement(element) : nullptr;
    const UIElementDesc* const resolved = description ? description->Resolve() : nullptr;
    // Null here may also mean no manager, no layout, or a reference that did not resolve.
    if (!resolved) {
        CrashReporter::DebugPrint("The layout %s has no %s", UILayout::LogNameOf(layoutId), element.ForLog());
        return nullptr;
    }
    // The depth runs from 0 for z 0 to 1 for LastZ.
    std::unique_ptr<UILayer> layer =
        manager->CreateLayer(LayerKindFor(*description, *resolved), FirstPlace(*description, *layout),
                             static_cast<float>(description->rect.z) / UIRegion::LastZ);
    UIElement* const root = manager->CreateElement(*description, std::move(layer));
    if (!root) return nullptr;
    root->SetBoolProperty(ui_property::RootMover, true);
    root->SetPlaced();
    root->Relayout();
    // Taken right after the layout has placed the tree, as the usual place with which
    // StoreElementLocations compares later.
    if (FourFloatRecord usual; root->SaveLocation(usual)) root->SetSavedLocation(usual);
    root->SetOwner(*this);
    manager->AddTopLevel(*root);
    return root;
}

// Makes a new tree at each call, in spite of its name.
UIElement* UIScreen::FindElement(uint32_t layoutKey, UIName element) {
    const DataID layout = MapDataID(layoutKey, id_map::Layouts);
    if (layout) return CreateLayoutElement(layout, element);
    CrashReporter::DebugPrint("The map of layouts has no %08x, which is to show %s", layoutKey, element.ForLog());
    return nullptr;
}

// The caller's pointer becomes null even when the manager is already gone.
void UIScreen::DestroyElement(UIElement*& element) {
    if (element && UIManager::Get()) UIManager::Get()->DestroyElement(element);
    element = nullptr;
}

// What the player has not moved has no place of its own, and stands where its layout has it on any other screen, too.
bool UIScreen::StoreElementLocations(UISaveLocations& locations) const {
    for (const UIElement* const each : GetElements()) {
        FourFloatRecord place;
        const LocationKey key(*each);
        if (!each->SaveLocation(place)) continue;
        if (place.edges == each->GetSavedLocation().edges) place.edges = FourFloatRecord().edges;
        // The first refusal ends the walk, and nothing here takes back what was set before it.
        if (!locations.Set(key.layout, key.element, place)) return false;
    }
    return true;
}

bool UIScreen::RestoreElementLocations(const UISaveLocations& locations) {
    // Places are gathered first and applied only when every tree has passed, since a tree moved at
    // once would stay moved if a later one failed. Trees that the table does not know keep their
    // place.
    std::vector<std::pair<UIElement*, FourFloatRecord>> moved;
    for (UIElement* const each : GetElements()) {
        FourFloatRecord place;
        const LocationKey key(*each);
        if (!locations.Get(key.layout, key.element, place)) continue;
        if (!each->SavesLocation()) return false;
        moved.emplace_back(each, place);
    }
    for (const auto& [element, place] : moved)
        (void)element->RestoreLocation(place);
    Refresh();
    return true;
}

UISceneScreen::UISceneScreen(UIScreenManager& screenManager) : UIScreen(screenManager) {
    screenManager.GetSceneView().Enable();
}

// This runs before the destructor of UIScreen, so the world is off and reset while the screen's
// trees still stand.
UISceneScreen::~UISceneScreen() {
    WorldView& world = GetScreenManager()->GetSceneView();
    world.Disable();
    world.Reset(true);
}
