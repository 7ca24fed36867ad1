#pragma once

// The names by which the screens around the game ask for one another.

#include "client/ui/UINames.h"
#include "client/ui/UITexts.h"

namespace screen_name {
constexpr UIName Intro("intro"), DataPatch("datapatch"), Characters("characterselection"), Keyboard("keyboard"),
    Credits("credits"), Disconnected("disconnected"), MakeCharacter("avatarselection"),
    ShapeCharacter("avatarmodification"), Play("play");
}  // namespace screen_name

constexpr uint32_t MouseReleaseOn = UIName("mouse_release_on");
