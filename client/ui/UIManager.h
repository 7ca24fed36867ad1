#pragma once

// The interface as a whole: it owns all elements, brings them what the player does, and has them drawn.
//
// Once a frame, Update deletes what is to go, finds what lies under the mouse, lets elements play on, and draws what
// has changed into the pictures of their layers. Those lie over the world in the frame's overlay list.

#include <memory>

#include "client/input/ActionReceivers.h"
#include "client/render/frame/Cursor.h"
#include "client/ui/KeyPointer.h"
#include "client/ui/UIListeners.h"
#include "core/config/BoolOption.h"
#include "core/config/FloatOption.h"
#include "core/config/OptionTable.h"

// Where the interface appears.
struct UIStage {
    OverlayList& overlay;
    Cursor& cursor;
    SceneModelMaker& models;  // for its scenes
};

class UIManager final : public InterfaceReceiver {
public:
    // There is one at a time.
    explicit UIManager(const UIStage& where);
    UIManager(const UIManager&) = delete;
    UIManager& operator=(const UIManager&) = delete;
    ~UIManager() override;

    // Null when there is none.
    static UIManager* Get() { return current; }

    // Once a frame, after the world and the sounds and before the drawing.
    void Update();

    // --- elements ---
    // Null for what no layout describes and no class stands for; the log says so.
    UIElement* CreateLayout(DataID layoutId, UIName element, UILayer* layer = nullptr);
    // By the layout's key in the map of layouts.
    UIElement* CreateLayoutByName(uint32_t layoutKey, UIName element, UILayer* layer = nullptr);
    UIElement* CreateElement(const UIElementDesc& description, UILayer* layer = nullptr);
    // With a layer of its own.
    UIElement* CreateElement(const UIElementDesc& description, std::unique_ptr<UILayer> layer);
    // Hides it now, and deletes it in the next update, with all that is in it.
    void DestroyElement(UIElement* element);
    // Null when there is none. Of several, the oldest.
    UIElement* FindElement(uint32_t id) const;
    UIElement* FindElementUnder(uint32_t id, const UIElement* topAncestor) const;
    // The oldest first; not those that are about to go.
    std::vector<UIElement*> GetElementsOf(const UIMessageListener& owner) const;

    // --- layers ---
    std::unique_ptr<UILayer> CreateLayer(UILayer::Kind kind, const platform::PixelRect& rect, float depth);
    // Roots are seen once they are on the top level of their layer.
    void AddTopLevel(UIElement& root);
    void RemoveTopLevel(UIElement& root);
    // In front of all others.
    void MoveLayerLast(UILayer& layer);
    // Tells the overlay again in which order the layers of one depth lie, in front of all else that has it.
    void Restack(float depth);
    // Everything is made anew in its place, because the screen has changed.
    void RelayoutAll();
    const UIStage& Stage() const { return stage; }
    UISceneCache& Scenes() { return scenes; }

    // --- messages ---
    UIListeners& Listeners() { return listeners; }
    void SendElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data);
    void BroadcastMessage(uint32_t message, uintptr_t data = 0);
    // Hears all that elements say, for those who build layouts.
    using Observer = std::function<void(uint32_t elementId, uint32_t message, uintptr_t data)>;
    void SetObserver(Observer newObserver) { observer = std::move(newObserver); }

    // --- the player ---
    void OnActionPress(uint32_t action, float value) override;
    void OnActionRelease(uint32_t action) override;
    // In the pixels of the back buffer.
    platform::Point GetCursorPlace() const { return cursorPlace; }
    // As if the mouse had been moved there.
    void MoveCursor(platform::Point newPlace);
    // Those that the mouse can find, from the front to the back.
    std::vector<UIElement*> GetRoots() const;
    UIElement* FindElementAt(platform::Point point) const;
    // Of the mouse, or a key's action.
    bool IsButtonHeld(uint32_t action) const;
    UIElement* GetElementUnderMouse() const { return underMouse; }
    // Arrow keys that it does not take lead on to its neighbours.
    UIElement* GetActiveElement() const { return active; }
    // Escape leaves his line then, and means nothing else.
    bool IsTalking() const { return active && active->GetProperty(ui_property::TalkLine); }
    // In the order of GetActivatableElements. False when there is none.
    bool ActivateNeighbour(bool isNext);
    UIElement* GetActiveTopAncestor() const { return active ? active->GetTopAncestor() : nullptr; }
    // Those that can be active, in the order in which one goes through them.
    const std::vector<UIElement*>& GetActivatableElements() const { return activatable; }
    void SetCursor(const UICursorImage& cursor, bool isDefault = false);
    void RestoreDefaultCursor() { SetCursor(defaultCursor); }

    // --- tooltips and dragging ---
    void HideTooltip();
    // The owner has another text now.
    void RefreshTooltip(const UIElement& owner);
    UIElement* GetTooltip() const { return tooltip; }
    // The copy that follows the mouse; null when nothing is dragged.
    UIElement* GetDragged() const { return dragged; }
    // Waits until the button was held for a while or the mouse was moved. True when a drag has begun.
    bool BeginDrag(UIElement* element, platform::Point offset);
    void CancelDrag();

private:
    friend class UIElement;
    friend class UILayer;

    // What elements tell of themselves.
    void OnActivationChanged(UIElement& element, bool isActive);
    void UpdateActivatable(UIElement& element);
    void OnHidden(UIElement& element);
    void SetResizing(UIElement* element) { resizing = element; }
    void Forget(UIElement& element);
    void Delete(UIElement& element);

    UIElement* Create(const UIElementDesc& description, UILayer* layer, std::unique_ptr<UILayer> ownLayer);
    void DeleteQueued();
    void TickElements();
    void InsertLayer(UILayer& layer);
    void RemoveLayer(UILayer& layer) { std::erase(layers, &layer); }
    void Redraw();

    template <class Call>
    void ForEachRoot(Call call);
    bool TakeKey(uint32_t action);
    UIElement* FindNeighbour(bool isNext) const;
    UIElement* FindButtonBehindText() const;
    void TestHover();
    void OnCursorMoved();
    void OnMousePress(uint32_t action);
    void OnMouseRelease(uint32_t action);
    void Drop();
    void TryDrag();
    void PutInFront(UIElement& root, platform::Point place);

    void UpdateTooltip();
    void ShowTooltip();
    bool IsTooltipCovered() const;
    UIElement* MakeTooltip(const UIElement& owner);

    static inline UIManager* current = nullptr;

    const UIStage stage;
    UISceneCache scenes;
    UIListeners listeners;
    Observer observer;
    std::vector<std::unique_ptr<UIElement>> elements;                // null: gone, and its place not yet closed
    HashTable<uint32_t, std::vector<UIElement*>> elementsById{256};  // the oldest first
    std::vector<UIElement*> doomed;
    std::vector<UILayer*> layers;  // as they are drawn: the last one lies in front

    platform::Point cursorPlace;
    UICursorImage defaultCursor, shownCursor;
    platform::Size cursorSize;
    std::vector<uint32_t> heldButtons;
    std::vector<uint32_t> unclaimed;  // of them: keys that no element took
    UIElement* underMouse = nullptr;
    bool isHoverTestDue = false;
    double pressTime = -1;
    platform::Point pressPlace;
    UIElement* pressedWindow = nullptr;  // what is taken along comes out of it; null after a drag
    double lastMoveTime = -1;

    UIElement* active = nullptr;
    std::vector<UIElement*> activatable;
    KeyPointer keyPointer{*this};
    bool isLineDone = false;  // Enter was pressed in a text, and not yet let go
    UIElement* resizing = nullptr;
    UIElement* dragged = nullptr;
    UIElement* dragSource = nullptr;
    UIElement* dragWindow = nullptr;  // around the source, which may be made anew meanwhile
    platform::Point dragOffset;

    const BoolOption tooltipsEnabled{OptionNamed("TooltipEnable")};
    const FloatOption tooltipDelay{OptionNamed("TooltipDelay")};
    UIElement* tooltipOwner = nullptr;
    UIElement* tooltip = nullptr;
    double tooltipTime = -1;
};
