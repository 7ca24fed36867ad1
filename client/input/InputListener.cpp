/*
 * Keeps one live entry for each listener, merging interests into it when it is added again.
 * Removal clears bits, and an emptied entry is erased only when no Tell is running.
 */
#include "client/input/InputListener.h"

#include <algorithm>

uint32_t InputListeners::WithCapture(uint32_t interests) {
    const bool captures = interests & (input_interest::Text | input_interest::MouseDelta);
    return captures ? interests | input_interest::Capture : interests;
}

void InputListeners::Add(InputListener& listener, uint32_t interests) {
    // A listener that was emptied during a Tell gets a fresh entry at the end, which the running
    // round, going downwards, does not reach.
    const auto known = std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) {
        return entry.listener == &listener && entry.interests != 0;
    });
    if (known != entries.end()) {
        known->interests |= WithCapture(interests);
    } else {
        entries.push_back({&listener, WithCapture(interests)});
    }
}

void InputListeners::Remove(InputListener& listener, uint32_t interests) {
    for (Entry& entry : entries) {
        if (entry.listener == &listener) entry.interests &= ~WithCapture(interests);
    }
    // Erasing during a Tell would shift the entries under its index.
    if (depth == 0) std::erase_if(entries, [](const Entry& entry) { return entry.interests == 0; });
}
