#pragma once

// A mouse for those who have none. Arrow keys lead the cursor to what lies next to it and can be clicked, Enter is the
// button, and the page keys are the wheel. So windows need not know of it: what is pointed at lights up and tells its
// hint, and what can be dragged comes along while Enter is held.
//
// It goes about in windows that say `by_keys`. Where none is open, the keys mean something else.

#include "client/ui/UIElement.h"

class KeyPointer {
public:
    explicit KeyPointer(UIManager& itsInterface) : interface(itsInterface) {}

    // True when they take the action.
    bool OnActionPress(uint32_t action);
    bool OnActionRelease(uint32_t action);

private:
    struct Target {
        UIElement* element;
        UIElement* window;
        platform::PixelRect place;  // what is seen of it
    };
    using Targets = std::vector<Target>;

    Targets FindTargets() const;
    void AddTargets(UIElement& element, UIElement* window, Targets& found) const;
    const Target* FindPointed(const Targets& targets) const;
    const Target* FindNext(const Targets& targets, const Target& from, uint32_t direction) const;
    bool ScrollToNext(UIElement& from, uint32_t direction) const;
    void PointAt(const Target& target);

    UIManager& interface;
    UILink<> pointed;
    platform::Point place;  // where the keys left the cursor; the mouse may have moved it since
    bool isPressed = false;
};
