#pragma once

// Words over the land, each in a layer of their own that is as large as they are.

#include "client/objects/WeenieObject.h"
#include "client/ui/UIElement.h"

// What the object is called, as the game's rules know it: a stack of things by its number. It stands alone, so it has a
// capital letter, unless somebody chose it for himself.
StringInfo GetShownName(const WeenieObject& object);

void ShowWords(UIElement& element, const StringInfo& words, const RGBAColor& color);

// Without a place it is hidden. Nothing happens when it stands there already.
void ShowAt(UIElement& element, std::optional<platform::Point> place);
