#pragma once

// An element of the interface. Widgets derive from it (client/ui/elements); a plain one is a picture that may hold
// others.
//
// What an element is comes from its layout: for each state its properties, images, sounds and children. It tells the
// rest of the program what happens to it by messages alone (client/ui/UIMessageListener.h).
//
// The manager makes elements and owns them. A tree goes with its root; elements are not deleted but given to
// UIManager::DestroyElement, so that whoever is just being told may end them.

#include <functional>

#include "client/data/UISaveLocations.h"
#include "client/data/text/StringInfo.h"
#include "client/ui/LayerTransitions.h"
#include "client/ui/MediaSequence.h"
#include "client/ui/UINames.h"
#include "client/ui/UIPropertyTable.h"
#include "client/ui/UIRegion.h"
#include "client/ui/layout/UILayout.h"

class UIListBox;
class UIText;

// The data of "stop_drag_item".
struct UIDropRecord {
    UIElement* element;
    bool isAccepted;
};

// A picture for the mouse's cursor, and which of its pixels points.
struct UICursorImage {
    DataID image = 0;
    uint32_t hotX = 0, hotY = 0;

    bool operator==(const UICursorImage&) const = default;
};

class UIElement : public UIRegion {
public:
    using DragFilter = std::function<bool(UIElement& dragged)>;
    enum class ResizeEdge : uint8_t { None, TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left };

    explicit UIElement(const UIElementDesc& elementDescription);
    ~UIElement() override;

    // --- who it is ---
    uint32_t GetId() const { return description->id; }
    // Of a reference, the type that it stands for; 0 when it stands for nothing.
    uint32_t GetTypeId() const { return resolved ? resolved->type : 0; }
    uint32_t GetStateId() const { return state; }
    // Whoever made it for himself (UIManager::GetElementsOf).
    void SetOwner(const UIMessageListener& newOwner) { owner = &newOwner; }
    // In which the tokens of its layout are looked up.
    DataID GetStringTableId() const { return layout ? layout->stringTable : 0; }
    UILayout* GetLayout() const { return layout.Get(); }
    UIElement* FindChildById(uint32_t id) const;
    // Each child before its own descendants.
    UIElement* FindDescendantById(uint32_t id) const;
    // For those who cannot do without it: the log names one that is missing.
    UIElement* NeedDescendant(UIName name) const;
    // Whether it is meant by what the sender says. Other windows may have elements of the same names, so those count
    // only where this one's window lacks such an element; with "unique_msg", not even then.
    bool Hears(UIElement& sender);
    // What it is beyond an element. Null, but for those.
    virtual UIText* AsText() { return nullptr; }
    virtual UIListBox* AsListBox() { return nullptr; }
    // Of texts: the tooltips are made with these.
    virtual void SetText(const StringInfo& /*text*/) {}
    virtual platform::Size MeasureText(const StringInfo& /*text*/) { return {}; }

    // --- states ---
    // A state that is left by a transition ends only with that. False when the element has no description.
    virtual bool SetState(uint32_t newState);
    // Takes another description's looks, children and place.
    void SetDescription(const UIElementDesc& newDescription);
    // From now on the element's description is its own. False when it has no such state.
    bool AddStateImage(DataID imageId, uint32_t mode, uint32_t inState);

    // --- properties ---
    // Setters answer whether the value has changed, and act upon it. An absent value reads as the second argument.
    virtual bool SetIdProperty(uint32_t name, uint32_t value);
    virtual bool SetIntProperty(uint32_t name, int32_t value);
    virtual bool SetFloatProperty(uint32_t name, float value);
    virtual bool SetBoolProperty(uint32_t name, bool value);
    virtual bool SetTokenProperty(uint32_t name, uint32_t value);
    virtual bool SetDataIdProperty(uint32_t name, DataID value);
    virtual bool SetTextProperty(uint32_t name, const PString& value);
    virtual bool SetInt64Property(uint32_t name, uint64_t value);
    virtual bool SetWideTextProperty(uint32_t name, const wpstring& value);
    uint32_t GetIdProperty(uint32_t name, uint32_t absent = 0) const { return Read(Kind::Id, name, absent); }
    int32_t GetIntProperty(uint32_t name, int32_t absent = 0) const { return Read(Kind::Int, name, absent); }
    float GetFloatProperty(uint32_t name, float absent = 0) const;
    bool GetProperty(uint32_t name, bool absent = false) const { return Read(Kind::Bool, name, absent); }
    uint32_t GetTokenProperty(uint32_t name, uint32_t absent = 0) const { return Read(Kind::Token, name, absent); }
    DataID GetDataIdProperty(uint32_t name, DataID absent = 0) const { return Read(Kind::DataId, name, absent); }
    uint64_t GetInt64Property(uint32_t name, uint64_t absent = 0) const { return Read(Kind::Int64, name, absent); }
    PString GetTextProperty(uint32_t name) const;
    wpstring GetWideTextProperty(uint32_t name) const;
    bool HasProperty(UIPropertyTable::Kind kind, uint32_t name) const { return properties.Find(kind, name) != nullptr; }
    // What the target has already stays; so it is with the children of the same names.
    virtual void CopyPropertiesTo(UIElement& target) const;

    // --- looks ---
    void SetImage(DataID imageId, uint32_t mode);
    void SetCompositeImage(const IconDesc& layers);
    void SetSecondImage(DataID imageId) { secondImage = UIImage(imageId); }
    const UIImage& GetSecondImage() const { return secondImage; }
    void CopyImageFrom(const UIElement& source);
    void SetCursor(const UICursorImage& newCursor);
    void SaveCursor() { savedCursor = cursor; }
    void RestoreCursor();
    virtual bool HasCursor() const { return cursor.image != 0; }
    const UICursorImage& GetCursor() const { return cursor; }
    void SetTooltipText(const StringInfo& text);
    void ClearTooltipText() { SetTooltipText({}); }
    const StringInfo& GetTooltipText() const { return tooltipText; }

    // --- place ---
    virtual void SetParent(UIElement* newParent);
    // A child has another parent now, or none, or is being destroyed.
    virtual void OnChildRemoved(UIElement& /*child*/) {}
    // The layer that the tree of this root is drawn into.
    virtual void AttachToLayer(UILayer* newLayer) { layer = newLayer; }
    // Which moves, grows and goes with the element from now on.
    void GiveLayer(std::unique_ptr<UILayer> own);
    bool HasOwnLayer() const { return ownLayer != nullptr; }
    void SetZ(uint32_t newZ);
    // Where its layout wants it, on a screen and in a parent of their present sizes.
    platform::PixelRect LayoutPlace() const;
    // Puts it there.
    virtual void Relayout();
    // The element stands in its tree: edges without an anchor stay from now on where they are. Widgets that make or
    // look for other elements do it here, and call the base last.
    virtual void SetPlaced() { isPlaced = true; }
    bool IsPlaced() const { return isPlaced; }
    void SetVisible(bool on) override;
    void MoveTo(int32_t x, int32_t y) override;
    void SetSize(int32_t width, int32_t height) override;

    // It follows the mouse until the end.
    void BeginMove();
    void EndMove();
    void BeginResize(ResizeEdge edge);
    void EndResize();
    bool IsMoving() const { return isMoving; }
    bool IsResizing() const { return resizeEdge != ResizeEdge::None; }

    // Where the player left it, whatever the screen's size. False for elements that do not ask for that.
    [[nodiscard]] bool SaveLocation(FourFloatRecord& record) const;
    bool RestoreLocation(const FourFloatRecord& record);
    bool SavesLocation() const { return GetProperty(ui_property::SaveLoc); }
    void SetSavedLocation(const FourFloatRecord& record) { savedLocation = record; }
    const FourFloatRecord& GetSavedLocation() const { return savedLocation; }

    // --- drag and drop ---
    // Who answers false refuses: what would leave, and what would come.
    void SetDragOutFilter(DragFilter filter) { dragOutFilter = std::move(filter); }
    void SetDragInFilter(DragFilter filter) { dragInFilter = std::move(filter); }
    // Whether something may be dropped here. Says so to nobody.
    bool WouldAccept(UIElement& dragged);
    virtual bool AcceptDrop(UIElement* dragged);
    virtual bool OnDragEnded(UIElement* dragged, bool isAccepted);
    // Of the parent: puts a copy in the child's place, which is dragged instead. False when it may not go.
    virtual bool BeginDragOut(UIElement*& element);
    // A new element of the same description. Null when there can be none.
    virtual UIElement* Clone() const;

    // --- the keyboard ---
    // One element at a time is active. The actions of ui_action::IsForActive go to it first: true when it took them.
    virtual bool IsActivatable() const { return GetProperty(ui_property::Activatable); }
    virtual bool Activate();
    virtual bool Deactivate();
    bool IsActive() const { return isActive; }
    // Whether a click on it does something, for those who lead the cursor by keys. A list's items are there to be
    // clicked.
    virtual bool IsForClicks() const { return GetProperty(ui_property::Container) || (parent && parent->HasChoice()); }
    virtual bool HasChoice() const { return false; }
    // Brings into sight what lies so far from an item. False when nothing does.
    virtual bool ShowBeside(UIElement& /*item*/, int32_t /*columns*/, int32_t /*rows*/) { return false; }
    virtual bool OnActionPress(uint32_t /*action*/) { return false; }
    virtual bool OnActionRelease(uint32_t /*action*/) { return false; }

    // --- messages ---
    virtual void SendMessage(uint32_t message, uintptr_t data = 0);
    void OnMessage(uint32_t message, uintptr_t data) override;

    void OnMouseMove(int32_t x, int32_t y, bool& isHandled) override;
    void SetMouseOver(bool on, bool& isHandled) override;
    void SetMouseOverTop(bool on, bool& isHandled) override;
    void OnMousePress(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    void OnMouseRelease(int32_t x, int32_t y, uint32_t action, bool& isHandled) override;
    bool AreTooltipsOn() const override { return GetProperty(ui_property::TooltipsOn); }
    void OnDrawStart() override;
    void OnDrawDone() override;

private:
    friend class LayerTransitions;
    friend class UIManager;
    template <class T>
    friend class UILink;
    using Kind = UIPropertyTable::Kind;

    template <class T>
    T Read(Kind kind, uint32_t name, T absent) const {
        const uint64_t* const value = properties.Find(kind, name);
        return value ? static_cast<T>(*value) : absent;
    }

    void TakeDescription(const UIElementDesc& newDescription);
    void EnterState(uint32_t newState);
    void ApplyProperties(uint32_t newState);
    void Apply(const UIPropertyRecord& record);
    void StartMedia();
    void SynchronizeChildren();
    void TakeChild(const UIElementDesc& wanted, uint32_t pass);
    void DropChild(UIElement& child);
    void OnTransitionsDone();

    UIRectRecord DesignRect() const;
    platform::Size DesignSizeAround(const UIElement& child) const;
    platform::Size GetLimited(platform::Size wanted) const;
    void MoveStep();
    void ResizeStep();
    platform::PixelRect GetScreenArea() const { return platform::PixelRect::Of(GetScreenPlace(), Area().Extent()); }
    void PlaceOnScreen(const platform::PixelRect& place);
    void TellLocation();

    RefHandle<UILayout> layout;                     // keeps it while the element points into it
    std::shared_ptr<const UIElementDesc> usedCopy;  // the same, when that is no layout's own
    std::shared_ptr<UIElementDesc> ownDescription;  // once it has been changed
    const UIElementDesc* description;
    const UIElementDesc* resolved = nullptr;  // the same, or what a reference stands for
    uint32_t state = 0;
    MediaSequence media;
    LayerTransitions transitions;
    uint32_t stateAfterTransitions = 0;
    bool isLeaveDone = false;
    bool isDestroyedAfterTransitions = false;

    UIPropertyTable properties;
    UIImage secondImage;
    UICursorImage cursor, savedCursor;
    StringInfo tooltipText;
    FourFloatRecord savedLocation;

    std::shared_ptr<UIElement*> link;  // of all UILinks; null until there is one
    std::unique_ptr<UILayer> ownLayer;
    const UIMessageListener* owner = nullptr;
    size_t place = 0;        // among the manager's elements
    uint32_t childPass = 0;  // the last one in which the parent wanted it
    uint32_t lastPass = 0;   // of its own children
    bool isMadeByParent = false;
    bool isPlaced = false;
    bool isTopLevel = false;
    bool isShown = false;  // in its tree, as was told last
    bool isActive = false;
    bool isMoving = false;
    bool isQueued = false;  // to be destroyed
    ResizeEdge resizeEdge = ResizeEdge::None;
    platform::Point lastCursor;
    std::unique_ptr<OutlineRect> outline;  // is resized in its place
    DragFilter dragOutFilter, dragInFilter;
};

// A pointer to an element that somebody else may destroy. From then on it is null.
template <class T = UIElement>
class UILink {
public:
    UILink() = default;
    UILink(T* element) {
        if (!element) return;
        UIElement& linked = *element;
        if (!linked.link) linked.link = std::make_shared<UIElement*>(&linked);
        link = linked.link;
    }

    operator T*() const { return link ? static_cast<T*>(*link) : nullptr; }
    T* operator->() const { return *this; }

private:
    std::shared_ptr<UIElement*> link;
};
