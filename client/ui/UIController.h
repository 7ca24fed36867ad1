#pragma once

// Whoever owns a piece of the interface: he makes its elements, listens to them, and reacts. Controllers form a tree,
// with a screen (UIScreen.h) at its root and panels below it.
//
// All elements of the tree belong to its screen, and go with it. A panel is owned by whoever made it; it may outlive
// its parent, and then has none, and no elements.

#include "client/ui/UIManager.h"

class ScreenContext;
class UIPanelController;
class UIScreenManager;

class UIController : public UIMessageListener {
public:
    UIController() = default;
    ~UIController() override;

    // A new tree, each time, by its layout's key in the map of layouts. Null when there is no such element, which the
    // log tells.
    virtual UIElement* FindElement(uint32_t layoutKey, UIName element) = 0;
    // Sets the pointer to null.
    virtual void DestroyElement(UIElement*& element) = 0;
    // Null where the screen stands alone, as in tools.
    virtual UIScreenManager* GetScreenManager() const = 0;
    ScreenContext* GetScreenContext() const;

    virtual void SetActive(bool on);
    bool IsActive() const { return isActive; }
    virtual bool IsShown() const { return isActive; }
    // Everything that it shows may have changed.
    virtual void Refresh();

    // These answer the child's place. The last one moves into a place that becomes empty.
    int32_t AddChild(UIPanelController& child);
    int32_t RemoveChild(UIPanelController& child);
    int32_t IndexOfChild(const UIPanelController& child) const;

protected:
    // An element that belongs to nothing yet, such as an entry for a list.
    static UIElement* CreateElementFromLayout(uint32_t layoutKey, UIName element);

private:
    friend class UIPanelController;

    std::vector<UIPanelController*> children;
    bool isActive = true;
    bool isEnding = false;
};

class UIPanelController : public UIController {
public:
    explicit UIPanelController(UIController& parentController) : parent(&parentController) { parent->AddChild(*this); }
    ~UIPanelController() override {
        if (parent) parent->RemoveChild(*this);
    }

    UIElement* FindElement(uint32_t layoutKey, UIName element) override {
        return HasParent() ? parent->FindElement(layoutKey, element) : nullptr;
    }
    void DestroyElement(UIElement*& element) override {
        HasParent() ? parent->DestroyElement(element) : void(element = nullptr);
    }
    UIScreenManager* GetScreenManager() const override { return HasParent() ? parent->GetScreenManager() : nullptr; }
    bool IsShown() const override { return HasParent() && IsActive() && parent->IsShown(); }

private:
    friend class UIController;

    // Nobody asks one that is half gone already.
    bool HasParent() const { return parent && !parent->isEnding; }
    // The panel may delete itself.
    virtual void OnParentGone() {}

    UIController* parent;
};
