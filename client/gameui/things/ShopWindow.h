#pragma once

// What the windows of shops have in common. Each is made when it is first opened, and goes when nobody has looked at it
// for two minutes. It may ask "How many?", and for a yes; both questions end when it closes.

#include "client/gameui/common/AmountQuestion.h"
#include "client/gameui/common/PlayerListener.h"
#include "client/ui/UIController.h"
#include "core/ids/Layouts.h"

class ShopWindow : public UIPanelController, protected PlayerListener {
public:
    ~ShopWindow() override;

    void SetActive(bool on) override;

protected:
    ShopWindow(UIController& parent, UIName element);

    // Null, like all that is in it, while there is no window; an active one has it.
    UIElement* Window() const { return window; }
    UIElement* Find(uint32_t part) const { return window ? window->FindDescendantById(part) : nullptr; }
    static UIElement* MakeElement(UIName element) { return CreateElementFromLayout(layout::Popups, element); }
    void ShowText(uint32_t part, const StringInfo& text) const;
    void SetGhosted(uint32_t part, bool on) const;
    // 0 for what is no number.
    uint32_t TypedNumber(uint32_t part) const;

    // "5 flasks of oil"; of one thing its name alone.
    static StringInfo NameOf(const WeenieObject& thing, uint32_t count);

    void ShowMessage(const StringInfo& text);
    void AskWhether(const StringInfo& text);
    // Once.
    bool IsAnswered(uint32_t popup);
    // Both questions: he has another wish now.
    void Withdraw();

    AmountQuestion amount;

private:
    // Whether the window, which has just been made, is whole.
    virtual bool Begin() { return true; }
    virtual void End() {}
    // Each frame, while it is shown.
    virtual void Turn() {}

    void OnMessage(uint32_t message, uintptr_t data) final;
    void Make();
    void Release();

    const UIName name;
    UILink<> window;
    uint32_t question = 0;  // popup
    double hiddenSince = 0;
};
