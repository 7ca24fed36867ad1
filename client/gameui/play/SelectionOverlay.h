#pragma once

// What belongs to the things of the world and hangs over them: whom the player has selected, with his name and his
// bars; an arrow that points to him when he is not in the picture; everybody's names, and texts that rise over
// somebody.

#include "client/events/GameEventListener.h"
#include "client/gameui/play/FloatingTexts.h"
#include "client/gameui/play/NamePlates.h"

class SelectionOverlay final : public UIPanelController, private GameEventListener {
public:
    explicit SelectionOverlay(UIController& parentController);
    ~SelectionOverlay() override;

private:
    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;

    void OnObjectAppeared(InstanceID id) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;
    void OnSelectionChanged(WeenieObject& source, InstanceID object) override;
    void OnSelectionMeasured(WeenieObject& source, const SelectionInfo& meters) override;
    void OnNameChanged(WeenieObject& source) override;
    void OnItemChanged(WeenieObject& source) override { OnNameChanged(source); }
    void OnTextFloated(WeenieObject& source, const DamageTextBlob& text) override;
    void OnOptionsLoaded(WeenieObject& source) override;
    void OnOptionsChanged(WeenieObject& source) override { OnOptionsLoaded(source); }
    void OnTopInsetChanged(uint32_t height) override { sight.SetTopInset(height); }
    void OnBottomInsetChanged(uint32_t height) override { sight.SetBottomInset(height); }

    void ListenTo(WeenieObject& object);
    void Layout();
    void Update();
    void UpdateSelection();
    void ShowReticle(const platform::PixelRect& around);
    void ShowIndicator(const platform::PixelRect& outside);
    void HideReticle();
    void HideSelection();
    void ShowSelectedName();
    void ShowNamePlates(bool on);
    int32_t HeightOfLabels() const;

    InstanceID selected = InstanceID::Null;
    UILink<> corners[4];  // upper left, lower left, upper right, lower right
    UILink<> indicator, name, meters;
    platform::PixelRect selectionPlace;  // on the screen, with all that belongs to it
    BoxHistory history;
    bool hasName = false, hasMeters = false;
    float largestDistance = 0;  // at which somebody stays selected
    int32_t mostMoves = 0;      // of a label that looks for room

    ObjectSight sight;
    NamePlates plates{*this};
    FloatingTexts texts{*this};
    bool showsPlates = false;
};
