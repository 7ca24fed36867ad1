#pragma once

// How things are shown in windows.

#include "client/objects/WeenieObject.h"
#include "client/ui/UIElement.h"

// Layers, where its look has such, or else the one picture that its script names.
void ShowItemPicture(UIElement& icon, const WeenieObject& item);
