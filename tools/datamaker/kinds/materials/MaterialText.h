#pragma once

// What the sources of materials and of their modifiers have in common.

#include "client/render/materials/Material.h"
#include "tools/datamaker/DataMaker.h"

// "color [ 8E3B2E 0.5 ]" (the alpha may be missing), "wave [ Sine [ ... ] ]", "texture [ wall.texture ]" or "flag [ 1
// ]". False for anything else, which is reported.
[[nodiscard]] bool ReadParameterValue(DataMaker& maker, PFileNode& node, MaterialModifierEntry& out);
// The first child is the colour, the second its alpha.
[[nodiscard]] bool ReadColor(PFileNode& node, RGBAColor& out);
