#pragma once

// Elements as the nodes of a graph, with lines from each to its children: skills that lead to others, say. Nodes lie in
// the cells of a grid, or where the layout puts them. A node's own properties say where it lies and what it is linked
// to; the lines follow from where the elements are.

#include "client/ui/elements/UIScrollControls.h"

struct UITreeNode {
    UIElement* element;
    int32_t x, y;  // in the grid
    std::vector<UIElement*> children;
};

class UITree final : public UIElement {
public:
    using UIElement::UIElement;

    bool IsForClicks() const override { return false; }  // its nodes are
    bool HasChoice() const override { return true; }

    // In a grid, an element without a place of its own, or whose place is taken, becomes a child but no node. False for
    // what is no element.
    bool AddNode(UIElement* element, int32_t gridX, int32_t gridY);
    // The node there becomes a parent of the element's. False when either is missing.
    bool LinkToParent(const UIElement* element, int32_t gridX, int32_t gridY);
    UIElement* GetElementAt(int32_t gridX, int32_t gridY) const;
    bool HasElementAt(int32_t gridX, int32_t gridY) const { return GetElementAt(gridX, gridY) != nullptr; }
    void BeginBatch() { isBatch = true; }
    void EndBatch();
    void Clear();

    void ScrollToEnd();
    void SelectNode(UIElement* element, bool notifies);
    UIElement* GetSelectedNode() const { return selected; }

    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnChildRemoved(UIElement& child) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void DrawOverlay(const UIDrawPart& part) override;
    void SetSize(int32_t width, int32_t height) override;
    bool SetState(uint32_t newState) override;
    bool SetIdProperty(uint32_t name, uint32_t value) override;
    bool SetIntProperty(uint32_t name, int32_t value) override;
    bool SetBoolProperty(uint32_t name, bool value) override;

private:
    UITreeNode* FindNode(const UIElement* element);
    void MakeNode(UIElement& element);
    void LinkNodes();
    static void Link(UITreeNode& parent, UIElement& child);

    void LayOutNodes();
    int32_t ContentSize(UIAxis axis) const;
    int32_t VisibleSize(UIAxis axis) const { return axis == UIAxis::Horizontal ? GetWidth() : GetHeight(); }
    int32_t LastView(UIAxis axis) const { return std::max(ContentSize(axis) - VisibleSize(axis), 0); }
    int32_t View(UIAxis axis) const;
    void Scroll(const UIScrollControls::Command& command);

    platform::Point ConnectPoint(const UIElement& element, bool isParent) const;
    void DrawLink(SurfaceRect& target, platform::Point corner, const UITreeNode& parent, const UIElement& child) const;

    std::vector<UITreeNode> nodes;
    UIElement* selected = nullptr;
    UIScrollControls controls{*this};
    bool isBatch = false;
    bool isSetByBar = false;
};
