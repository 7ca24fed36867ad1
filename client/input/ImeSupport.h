#pragma once

// Input methods: how languages of thousands of characters are typed. The desktop's input method composes a text out of
// keys and shows its suggestions beside the text entry. What it has so far stands in the text entry: it is typed there
// like by hand, and taken back when it changes.
//
// Without this support the same texts are typed when they are finished, and nothing is seen before.

#include <cstdint>

#include "platform/win/MessageLoop.h"

class ImeSupport {
public:
    static void Install(platform::Window window, bool isWanted);
    static bool IsWanted();
    // While it types itself; held modifiers do not belong to these keys.
    static bool IsComposing();

    // Whether keys make text at all: outside of text entries an input method would keep them for itself. What stands in
    // the text entry meanwhile counts as typed.
    static void Enable(platform::Window window, bool isOn);
    // Where the text entry with the focus is, in the client area; for the suggestions.
    static void AttachToField(const platform::PixelRect& field);

    // Of what stands in the text entry, and may still change: its characters, and those of them before the caret.
    struct Composed {
        int32_t length = 0;
        int32_t cursor = 0;
    };
    static Composed GetComposed();
};

// Whether the message is done with. First of all for every message of the main window.
bool ImeMessageHandler(platform::Window window, uint32_t message, uintptr_t first, intptr_t second);
// Whether the message is to be dropped: a key by which the input method is worked. For all messages of the pump.
bool ImePreFilter(const platform::Message& message);
