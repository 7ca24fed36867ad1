/*
 * Keeps the tree of controllers together: a parent holds plain pointers to panels that others own,
 * and passes activity and refreshes down to them. Panels enter and leave the list in their
 * constructors and destructors.
 */
#include "client/ui/UIController.h"

#include <algorithm>

#include "client/ui/UIScreenManager.h"

// One child that goes may take others with it.
UIController::~UIController() {
    // From here on the panels do without their parent, whose derived part is gone already: asking
    // it for elements would call a pure virtual method.
    isEnding = true;
    while (!children.empty()) {
        UIPanelController* const child = children.back();
        children.pop_back();
        child->parent = nullptr;
        child->OnParentGone();
    }
}

ScreenContext* UIController::GetScreenContext() const {
    UIScreenManager* const manager = GetScreenManager();
    return manager ? &manager->GetScreenContext() : nullptr;
}

void UIController::SetActive(bool on) {
    isActive = on;
    // By index, as a child may add or remove others meanwhile. Each is passed its own flag, which
    // therefore stays as it was.
    for (size_t i = 0; i < children.size(); i++)
        children[i]->SetActive(children[i]->isActive);
}

void UIController::Refresh() {
    for (size_t i = 0; i < children.size(); i++)
        children[i]->Refresh();
}

int32_t UIController::AddChild(UIPanelController& child) {
    if (const int32_t place = IndexOfChild(child); place >= 0) return place;
    children.push_back(&child);
    return static_cast<int32_t>(children.size()) - 1;
}

int32_t UIController::RemoveChild(UIPanelController& child) {
    const int32_t place = IndexOfChild(child);
    if (place < 0) return place;
    children[static_cast<size_t>(place)] = children.back();
    children.pop_back();
    return place;
}

int32_t UIController::IndexOfChild(const UIPanelController& child) const {
    const auto found = std::ranges::find(children, &child);
    return found == children.end() ? -1 : static_cast<int32_t>(found - children.begin());
}

UIElement* UIController::CreateElementFromLayout(uint32_t layoutKey, UIName element) {
    return UIManager::Get() ? UIManager::Get()->CreateLayoutByName(layoutKey, element) : nullptr;
}
