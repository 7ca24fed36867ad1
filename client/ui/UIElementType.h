#pragma once

// How a class of elements joins the interface, from whatever folder it lives in: by one such object beside its code.
//
//     static const UIElementType button("button", NewElement<UIButton>);
//
// From then on, layouts name it by that type. Two classes of one name end the program at its start.

#include <memory>

#include "client/ui/UIElement.h"

class UIElementType {
public:
    using Create = std::unique_ptr<UIElement> (*)(const UIElementDesc& description);

    UIElementType(const char* name, Create create);

    // Null when there is none.
    static Create Find(uint32_t type);
};

template <class T>
std::unique_ptr<UIElement> NewElement(const UIElementDesc& description) {
    return std::make_unique<T>(description);
}
