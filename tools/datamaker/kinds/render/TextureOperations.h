#pragma once

#include "tools/datamaker/kinds/render/RecipeCall.h"

struct TextureOperation {
    std::string_view name;
    Map (*make)(RecipeCall& call);

    // By the node's value; null when there is none.
    static const TextureOperation* Find(const PFileNode& node);
};

// One with three channels, also out of a plain one.
Map ToColor(Map map);
