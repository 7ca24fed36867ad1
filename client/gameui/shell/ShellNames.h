#pragma once

// The names by which the screens around the game ask for one another, and what they say.

#include "client/data/text/StringInfo.h"
#include "client/ui/UINames.h"
#include "core/ids/StringTables.h"

namespace screen_name {
constexpr UIName Intro("intro"), DataPatch("datapatch"), Characters("characterselection"), Keyboard("keyboard"),
    Credits("credits"), Disconnected("disconnected"), MakeCharacter("avatarselection"), Play("play");
}  // namespace screen_name

constexpr uint32_t MouseReleaseOn = UIName("mouse_release_on");

// What somebody typed, or nothing.
inline StringInfo LiteralText(const wpstring& words = {}) {
    StringInfo text;
    text.SetLiteral(words, true);
    return text;
}

// A text of the interface's own table.
inline StringInfo InterfaceText(const char* token) {
    StringInfo text;
    text.Set(StringHash(token), string_table::Interface);
    return text;
}
