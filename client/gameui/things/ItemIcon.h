#pragma once

// One thing in its place: its picture, whether the player has it selected, and whether it waits for the server.
// Pressing it selects it, uses it or asks about it, and it can be dragged.
//
// A thing of which the server has not told yet waits, too, until it comes.

#include <memory>

#include "client/events/GameEventListener.h"
#include "client/gameui/common/DraggedItem.h"
#include "client/objects/WeenieObject.h"

class ItemIcon final : public UIMessageListener, private GameEventListener {
public:
    // The icon is an element in its place.
    ItemIcon(UIElement& itsPlace, const DraggedItem& shown);
    ~ItemIcon() override;

    InstanceID GetItem() const { return shown.item; }
    const DraggedItem& Shown() const { return shown; }
    // Where it lies now.
    void SetPlace(uint32_t place);
    // The server was asked for something about it.
    void SetPending(bool on);
    void SetDragable(bool on);
    // In place of the stack's own size.
    void SetDisplayCount(uint32_t count);
    UIElement* Icon() const { return icon; }

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnObjectAppeared(InstanceID object) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void OnItemChanged(WeenieObject&) override { Refresh(); }
    void OnLookChanged(WeenieObject& source, const VisualDesc&) override;
    void OnSelectionChanged(WeenieObject& source, InstanceID object) override;
    void OnUsageCursorChanged(WeenieObject& source, bool isShown) override;

    void Refresh();
    void ShowMark();
    bool Waits() const { return isUnknown || isPending; }

    DraggedItem shown;
    UILink<> place, icon;
    bool isSelected = false;
    bool isUnknown = false;  // there is no such object yet
    bool isPending = false;
    bool isDragable = true;
    std::optional<uint32_t> count;
    const std::shared_ptr<char> life = std::make_shared<char>();  // a script that is asked may end it
};
