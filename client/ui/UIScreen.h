#pragma once

// One whole screen of the interface: it makes trees of elements, each in a layer of its own, and takes them down when
// it goes. One at a time is current (UIScreenManager.h).

#include "client/data/UISaveLocations.h"
#include "client/ui/UIController.h"

class UIScreen : public UIController {
public:
    UIScreen() = default;
    explicit UIScreen(UIScreenManager& screenManager) : manager(&screenManager) {}
    ~UIScreen() override;

    // A new tree, each time. Null when there is no such element, which the log tells.
    UIElement* CreateLayoutElement(DataID layoutId, UIName element);
    UIElement* FindElement(uint32_t layoutKey, UIName element) override;
    void DestroyElement(UIElement*& element) override;
    UIScreenManager* GetScreenManager() const override { return manager; }

    // The text that came with the request for this screen, or something that happened since.
    virtual void SetArgument(const wpstring& /*text*/) {}
    // The account's characters have come.
    virtual void OnContextChanged() {}

    // The roots of its trees, in the order of their making. Who destroys one may do so without the screen.
    std::vector<UIElement*> GetElements() const;
    // Where the player left those that ask for it. False when the table has some of them already.
    [[nodiscard]] bool StoreElementLocations(UISaveLocations& locations) const;
    // False, and nothing moves, when the table has one that does not ask for it any more.
    [[nodiscard]] bool RestoreElementLocations(const UISaveLocations& locations);

private:
    UIScreenManager* const manager = nullptr;
};

// Behind this one the player sees his character's world, which ends with the screen.
class UISceneScreen : public UIScreen {
public:
    explicit UISceneScreen(UIScreenManager& screenManager);
    ~UISceneScreen() override;
};
