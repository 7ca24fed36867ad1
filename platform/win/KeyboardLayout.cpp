/*
 * Works out which keyboard layout the user has, first from the locale in the environment and later
 * from the text that arrives. A layout counts as fitting if its code page can write the whole
 * text. WindowThread keeps the current one and asks LayoutThatWrote when text comes in.
 */
#include "platform/win/KeyboardLayout.h"

#include <string>

#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/win/WindowThread.h"

namespace platform {

namespace {

struct Language {
    std::string_view locale;
    KeyboardLayout layout;
};
// The first match wins, so "zh_TW" must stand before "zh", and English comes first as the
// fallback.
constexpr Language Languages[] = {{"en", {0x0409, 1252}}, {"ru", {0x0419, 1251}}, {"pl", {0x0415, 1250}},
                                  {"el", {0x0408, 1253}}, {"tr", {0x041F, 1254}}, {"he", {0x040D, 1255}},
                                  {"ar", {0x0401, 1256}}, {"lt", {0x0427, 1257}}, {"vi", {0x042A, 1258}},
                                  {"th", {0x041E, 874}},  {"ja", {0x0411, 932}},  {"zh_TW", {0x0404, 950}},
                                  {"zh", {0x0804, 936}},  {"ko", {0x0412, 949}}};

KeyboardLayout LayoutOfLocale() {
    std::string locale;
    for (const char* const name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        if (ReadEnvironment(name, locale) && !locale.empty()) break;
    }
    for (const Language& each : Languages) {
        if (locale.starts_with(each.locale)) return each.layout;
    }
    return Languages[0].layout;
}

bool CanWrite(KeyboardLayout layout, std::u16string_view text) {
    bool usedDefault = false;
    // Both a failed conversion and a substituted character mean that the code page cannot write
    // it.
    return text.empty() || (ToNarrow(layout.codePage, text, {}, &usedDefault) != 0 && !usedDefault);
}

}  // namespace

KeyboardLayout UsersKeyboardLayout() {
    // Read once; later changes to the environment have no effect.
    static const KeyboardLayout layout = LayoutOfLocale();
    return layout;
}

KeyboardLayout LayoutThatWrote(std::u16string_view text, KeyboardLayout now) {
    if (CanWrite(now, text)) return now;
    if (CanWrite(UsersKeyboardLayout(), text)) return UsersKeyboardLayout();
    // With English as current and user's layout, a Cyrillic "ж" fails in 1252 and leads to the
    // Russian entry.
    for (const Language& each : Languages) {
        if (CanWrite(each.layout, text)) return each.layout;
    }
    return now;
}

KeyboardLayout CurrentKeyboardLayout() {
    return WindowThread::Current().layout;
}

}  // namespace platform
