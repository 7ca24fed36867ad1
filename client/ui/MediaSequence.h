#pragma once

// Plays what a state's description tells, entry after entry: for one element, from the frame in which it entered the
// state on. An entry that takes time keeps the others waiting.

#include <memory>

#include "client/ui/layout/UILayout.h"

class UIElement;
class UIMovie;

class MediaSequence {
public:
    MediaSequence();
    ~MediaSequence();

    // Null: there is nothing to play.
    void Start(const UIStateDesc* state, UIElement& element);
    // Once a frame.
    void Run(UIElement& element) {
        if (entries && position < entries->size()) Go(element);
    }

private:
    void Go(UIElement& element);
    void Reset();
    // Each answers whether the entry is done with.
    bool Play(const UIMediaAnimation& animation, UIElement& element);
    bool Play(const UIMediaPause& pause, UIElement& element);
    bool Play(const UIMediaImage& image, UIElement& element);
    bool Play(const UIMediaSecondImage& image, UIElement& element);
    bool Play(const UIMediaSound& sound, UIElement& element);
    bool Play(const UIMediaJump& jump, UIElement& element);
    bool Play(const UIMediaMessage& message, UIElement& element);
    bool Play(const UIMediaState& state, UIElement& element);
    bool Play(const UIMediaMovie& movie, UIElement& element);
    bool Play(const UIMediaCursor& cursor, UIElement& element);

    const std::vector<UIMedia>* entries = nullptr;
    size_t position = 0;
    uint32_t starts = 0;  // so that an entry that starts the sequence anew is noticed

    // Of the entry that plays.
    double startTime = -1;
    double pauseLength = 0;
    int32_t frame = -1;
    std::unique_ptr<UIMovie> player;
};
