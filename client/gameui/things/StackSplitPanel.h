/*
 * Declares the popup that asks for an amount, holding one request at a time together with its
 * limit and the object whose closing or leaving ends it.
 */
#pragma once

// "How many?" (AmountQuestion.h). One question is open at a time; the next one withdraws it.

#include "client/events/GameEventListener.h"
#include "client/ui/UIController.h"

class StackSplitPanel final : public UIPanelController, private GameEventListener {
public:
    explicit StackSplitPanel(UIController& parent);
    ~StackSplitPanel() override;

    void SetActive(bool on) override;

private:
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnAmountAsked(uint32_t newRequest, const StringInfo& label, uint32_t initial, uint32_t newMaximum,
                       InstanceID newWatched, InstanceID) override;
    void OnAmountCancelled(uint32_t cancelled) override;
    void OnContainerToggled(WeenieObject& source, InstanceID container, bool isOpen) override;
    void OnObjectLeft(WeenieObject& source, bool isKept) override;

    void Accept();
    void ToggleHalf();
    void End();
    void PutAtMouse();
    void ShowNumber(uint32_t amount);
    void TakeKeys();
    void AskAgain(const StringInfo& why);
    void Say(const StringInfo& text);

    // Null if the layout lacks the popup; OnAmountAsked then turns down each question.
    UIElement* field = nullptr;
    uint32_t request = 0;  // 0 while nothing is asked
    // The largest amount that Accept lets through, and what ToggleHalf offers whole or halved.
    uint32_t maximum = 0;
    // Kept as an id, not a pointer, so that End can find out whether the object still exists.
    InstanceID watched = InstanceID::Null;
};
