#pragma once

#include "client/ui/UITexts.h"
#include "client/ui/elements/UIText.h"

// What is too long for its place is cut short, and whole under the mouse.
inline void ShowName(UIElement* element, const StringInfo& name) {
    if (!element) return;
    element->SetText(name);
    const bool isTooLong = element->MeasureText(name).width > element->GetWidth();
    element->SetTooltipText(isTooLong ? name : StringInfo());
    if (isTooLong && element->AsText()) element->AsText()->TruncateToFit(InterfaceText("ID_Ellipsis"));
}
