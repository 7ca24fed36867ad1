#pragma once

// Works out the pictures that a recipe describes. TEXTURES.md tells the language.

#include <map>
#include <optional>
#include <string>

#include "core/document/PFileNode.h"
#include "tools/datamaker/kinds/render/Map.h"

class TextureRecipe {
public:
    // False when something makes no sense, which is reported at its node.
    [[nodiscard]] bool Make(PFileNode& document);

    uint32_t Width() const { return width; }
    uint32_t Height() const { return height; }
    Map color;
    std::optional<Map> alpha;
    std::optional<Map> relief;  // how high the surface is, in hundredths of the width
    bool isForAlphaTest = false;

private:
    friend class RecipeCall;

    bool ReadSize(PFileNode& node);
    Map Evaluate(PFileNode& node);
    Map EvaluateName(PFileNode& node, const std::string& name);
    uint32_t NextSeed() { return Chance::Mix(seed + lineSeed + ++callCount * 977); }

    uint32_t width = 512, height = 512;
    uint32_t seed = 0;
    uint32_t lineSeed = 0;  // so that a change of one line leaves the others as they are
    uint32_t callCount = 0;
    bool isGood = true;
    std::map<std::string, Map, std::less<>> maps;
};
