#pragma once

// One whole screen of the interface: it makes trees of elements, each in a layer of its own, and takes them down when it
// goes.

#include "client/ui/UIManager.h"

class UIScreen : public UIMessageListener {
public:
    UIScreen() = default;
    ~UIScreen() override;

    // A new tree, each time. Null when there is no such element, which the log tells.
    UIElement* CreateLayoutElement(DataID layoutId, UIName element);
    // By the layout's key in the map of layouts.
    UIElement* FindElement(uint32_t layoutKey, UIName element);
    // Sets the pointer to null.
    void DestroyElement(UIElement*& element);

    // The roots of its trees, in the order of their making. Who destroys one may do so without the screen.
    std::vector<UIElement*> GetElements() const;
};
