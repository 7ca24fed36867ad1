/*
 * Passes English texts through one replaceable function shared by all threads, and keeps the
 * English where that gives nothing.
 */
#include "platform/win/SystemTexts.h"

#include <atomic>

namespace platform {

namespace {

std::atomic<Translation> current = nullptr;

}  // namespace

void SetTranslation(Translation translation) {
    current = translation;
}

std::u16string Translated(std::u16string_view english) {
    // Read once, so the test and the call use the same function even if another thread replaces
    // it.
    const Translation translate = current;
    const char16_t* const own = translate ? translate(english) : nullptr;
    return own ? own : std::u16string(english);
}

}  // namespace platform
