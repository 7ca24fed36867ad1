#pragma once

// What an operation of a recipe was given: operands in their order, and parameters by their names. Whatever nobody
// asked for, or nobody gave, is reported when the call ends.

#include <optional>
#include <string_view>

#include "tools/datamaker/kinds/render/Patterns.h"
#include "tools/datamaker/kinds/render/TextureRecipe.h"

class RecipeCall {
public:
    RecipeCall(TextureRecipe& owner, PFileNode& at);
    RecipeCall(const RecipeCall&) = delete;
    RecipeCall& operator=(const RecipeCall&) = delete;
    ~RecipeCall();

    uint32_t Width() const { return recipe.width; }
    uint32_t Height() const { return recipe.height; }
    // In pixels.
    float Length(float hundredths) const { return hundredths / 100 * static_cast<float>(recipe.width); }

    bool HasNext() const { return next < operands.size(); }
    Map Next();
    // A colour with its place, if it has one.
    Map NextStop(float& place);
    float NextNumber(float standard, float least = 0, float most = 1e6f) {
        return HasNext() ? Read(*operands[next++], least, most) : standard;
    }
    uint32_t NextCount(uint32_t standard, uint32_t most = 512) {
        return static_cast<uint32_t>(NextNumber(static_cast<float>(standard), 1, static_cast<float>(most)));
    }

    float Get(std::string_view name, float standard, float least = 0, float most = 1e4f) {
        PFileNode* const value = Find(name);
        return value ? Read(*value, least, most) : standard;
    }
    std::optional<Map> GetMap(std::string_view name) {
        PFileNode* const value = Find(name);
        return value ? std::optional(recipe.Evaluate(*value)) : std::nullopt;
    }
    Shape GetShape(Shape standard);
    uint32_t Seed() { return seed + static_cast<uint32_t>(Get("seed", 0)); }

private:
    PFileNode* Find(std::string_view name);
    float Read(PFileNode& from, float least, float most);
    void Fail(const std::string& what);

    TextureRecipe& recipe;
    PFileNode& node;
    const uint32_t seed;
    std::vector<PFileNode*> operands;
    std::vector<PFileNode*> used;
    size_t next = 0;
};

// Six hexadecimal digits; channels from 0 to 1.
bool ReadColor(std::string_view text, float (&out)[3]);
bool ReadNumber(std::string_view text, float& out);
