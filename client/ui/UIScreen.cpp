#include "client/ui/UIScreen.h"

#include "client/data/FetchData.h"
#include "client/services/CrashReporter.h"
#include "core/ids/Maps.h"

namespace {

// What a reference says goes before what it stands for.
bool SaysYes(const UIElementDesc& description, const UIElementDesc& resolved, uint32_t name) {
    const uint32_t first = description.initialState ? description.initialState : resolved.initialState;
    for (const UIElementDesc* const from : {&description, &resolved}) {
        for (const uint32_t state : {first, ui_state::Stateless}) {
            const UIStateDesc* const told = from->FindState(state);
            const UIPropertyRecord* const record = told ? told->FindProperty(name) : nullptr;
            if (record && record->kind == UIPropertyRecord::Kind::Bool) return record->value != 0;
        }
    }
    return false;
}

UILayer::Kind LayerKindFor(const UIElementDesc& description, const UIElementDesc& resolved) {
    if (resolved.type == ui_type::Viewport || SaysYes(description, resolved, ui_property::Viewport))
        return UILayer::Kind::Scene;
    return SaysYes(description, resolved, ui_property::NoSurfaceObject) ? UILayer::Kind::Empty : UILayer::Kind::Picture;
}

}  // namespace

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
    if (!resolved) {
        CrashReporter::DebugPrint("The layout %s has no %s", UILayout::LogNameOf(layoutId), element.ForLog());
        return nullptr;
    }
    const UIRectRecord& rect = description->rect;
    std::unique_ptr<UILayer> layer = manager->CreateLayer(LayerKindFor(*description, *resolved),
                                                          {rect.left, rect.top, rect.right + 1, rect.bottom + 1},
                                                          static_cast<float>(rect.z) / UIRegion::LastZ);
    UIElement* const root = manager->CreateElement(*description, std::move(layer));
    if (!root) return nullptr;
    root->SetBoolProperty(ui_property::RootMover, true);
    root->SetPlaced();
    root->Relayout();
    root->SetOwner(*this);
    manager->AddTopLevel(*root);
    return root;
}

UIElement* UIScreen::FindElement(uint32_t layoutKey, UIName element) {
    const DataID layout = MapDataID(layoutKey, id_map::Layouts);
    if (layout) return CreateLayoutElement(layout, element);
    CrashReporter::DebugPrint("The map of layouts has no %08x, which is to show %s", layoutKey, element.ForLog());
    return nullptr;
}

void UIScreen::DestroyElement(UIElement*& element) {
    if (element && UIManager::Get()) UIManager::Get()->DestroyElement(element);
    element = nullptr;
}
