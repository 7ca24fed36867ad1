#pragma once

// One of the windows in which the player reads what is said, and says something himself. It shows the channels that he
// chose for it, each in its size and colour, and may be devoted to one: what he types there is said there.
//
// An empty entry bears a label that tells to whom one speaks. It goes when somebody writes, and is never sent.

#include <map>
#include <optional>

#include "client/data/text/StringInfo.h"
#include "client/gameui/company/ChatChannels.h"
#include "client/ui/UIController.h"

class ChatPanel;
class GameplayOptionsProfile;
class UIText;
class WeenieObject;

class ChatWindow final : public UIPanelController {
public:
    // The number counts from 1. The button, if there is one, opens and shuts the window.
    ChatWindow(ChatPanel& ownerPanel, uint32_t ownNumber, UIName windowName, uint32_t toggleButton);

    void SetActive(bool on) override;
    void Refresh() override;

    // Something was said. It is written with the next frame.
    void Take(uint32_t channel, const StringInfo& text);
    void ApplySettings();
    void ApplyOpacity();
    // One that the player had open when he left opens again with the next frame.
    void FindWhetherOpen();

    // --- what the panel asks ---
    bool Shows(uint32_t channel) const { return channels & channel; }
    bool HasKeys() const;
    // Not while he is about to leave it.
    bool IsEntryFocused() const { return HasKeys() && !isLeaveWanted; }
    void EnterEntry();
    void LeaveEntry();
    // The one that takes what is typed while no other does.
    void SetActiveMarker(bool on);
    void SetZ(uint32_t z);
    // Where it stands while it is in use, as its layout has it.
    uint32_t GetFrontZ() const;
    // Sends what was typed, or lets him type.
    void SubmitOrEnter();
    void StartCommand(uint32_t action);
    void StartTell(const wpstring& name);
    void StartReply();
    // False for what is none of the window's.
    bool HandleAction(uint32_t action);

private:
    struct Style {
        uint32_t fontSize = 0;
        uint32_t color = 4;
        bool popsUp = false;
    };
    struct Line {
        StringInfo text;
        uint32_t channel;
    };

    void OnMessage(uint32_t message, uintptr_t data) override;
    void OnElementMessage(uint32_t elementId, UIElement* sender, uint32_t message, uintptr_t data) override;
    void OnLocked();
    void OnEntry(uint32_t message);
    void OnScrollBar(uint32_t message);
    void OnOpacity(uint32_t message);

    void Flush();
    Style StyleOf(uint32_t channel) const;
    uint32_t OwnChannel() const;
    void ShowLabel(const StringInfo& label);
    void ShowDevotedLabel();
    void SetEntryText(const wpstring& text);
    void Recall(bool isOlder);
    void SendLine();
    wpstring Addressed(const wpstring& line) const;
    void ShowOpacity(float opacity);

    ChatPanel& owner;
    const uint32_t number;
    const uint32_t name;
    const uint32_t toggle;
    UILink<> window;
    UILink<UIText> entry, log;
    UILink<> toggleElement, opacityBar, options, moveBar, lock;

    uint32_t channels = 0xF0000000;
    uint32_t devotedChannel = chat_channel::Say;
    std::map<uint32_t, Style> styles;
    std::vector<Line> pending;
    std::optional<wpstring> recalled;  // what the entry shows since he looked for lines that he has sent
    wpstring unsent;                   // what he was typing before
    bool isLabelShown = false;
    bool wasLabelEverShown = false;
    bool isLeaveWanted = false;
    bool isBarHeld = false;
    bool isLocked = false;
    bool wasOpen = false;
};
