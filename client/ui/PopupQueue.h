#pragma once

// Questions and notes that stand over a screen. One is seen at a time, the others wait behind it.
//
// Each has a number, by which its owner knows the answer: that comes as an event of the game, to everybody who listens
// (PopupAnswered, ResurrectPressed, OkPressed). A popup ends with the controller that asked for it.

#include <deque>
#include <memory>

#include "client/data/text/StringInfo.h"

class Popup;
class UIController;

enum class PopupKind : uint32_t {
    Confirmation = 0x40000001,
    Wait = 0x40000002,  // only its owner ends it
    Resurrect = 0x40000003,
    Message = 0x40000004,
    TimedConfirmation = 0x40000005,  // answers no by itself, after 15 seconds; its text can say "time"
};

class PopupQueue {
public:
    PopupQueue();
    PopupQueue(const PopupQueue&) = delete;
    PopupQueue& operator=(const PopupQueue&) = delete;
    ~PopupQueue();

    // Answers the popup's number. One that replaces is seen at once, and the one before it comes back afterwards.
    uint32_t ShowPopup(UIController& owner, const StringInfo& text, PopupKind kind, bool replaces = false);
    // 0, and numbers of popups that have gone, change nothing.
    void DismissPopup(uint32_t sequence);
    // Seen, or waiting to be.
    bool IsOpen(uint32_t sequence) const;
    bool IsEmpty() const { return popups.empty(); }

private:
    void ShowFirst();

    std::deque<std::unique_ptr<Popup>> popups;  // the first one is seen
    uint32_t lastSequence = 0;
};
