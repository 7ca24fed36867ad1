#pragma once

// A place for other elements. While something is dragged over it, it may show whether it would take it.

#include "client/ui/UIElement.h"

class UIField : public UIElement {
public:
    using UIElement::UIElement;

    void SetMouseOverTop(bool on, bool& isHandled) override;
    bool AcceptDrop(UIElement* dragged) override;

private:
    void EndRollover();

    bool isRollover = false;
    uint32_t stateBefore = 0;
};
