/*
 * Evaluates a recipe from top to bottom, so a line can use the names of lines above it but not of
 * those below. Make takes the settings itself and hands other lines to Evaluate, which sends a
 * node without children to EvaluateName and a node with children to an operation. The operation
 * gets this recipe through a RecipeCall. The sides and seeds are shared state that Make sets
 * before the maps that depend on them. An evaluation error clears isGood but still yields a map,
 * so that later lines are checked too.
 */
#include "tools/datamaker/kinds/render/TextureRecipe.h"

#include <cmath>

#include "tools/datamaker/kinds/render/TextureOperations.h"

// Colors, numbers and the three gradients are tried before the maps, so a line that bears such a
// name cannot be reached by it.
Map TextureRecipe::EvaluateName(PFileNode& node, const std::string& name) {
    float color[3];
    if (ReadColor(name, color)) {
        Map map(Map::Kind::Color, width, height);
        for (int i = 0; i < 3; i++)
            std::ranges::fill(map.planes[i], color[i]);
        return map;
    }
    float number;
    if (ReadNumber(name, number)) return {Map::Kind::Field, width, height, number};
    if (name == "across" || name == "down" || name == "middle") {
        Map map(Map::Kind::Field, width, height);
        for (size_t i = 0; i < map.Count(); i++) {
            // Half a pixel is added to measure at pixel centers: with a width of 4, "across" gives
            // 0.125, 0.375, 0.625 and 0.875.
            const float u = (static_cast<float>(i % width) + 0.5f) / static_cast<float>(width),
                        v = (static_cast<float>(i / width) + 0.5f) / static_cast<float>(height);
            map.planes[0][i] = name == "across" ? u
                               : name == "down" ? v
                                                : std::max(0.0f, 1 - 2 * std::hypot(u - 0.5f, v - 0.5f));
        }
        return map;
    }
    const size_t dot = name.find('.');
    const auto found = maps.find(name.substr(0, dot));
    if (found != maps.end()) {
        // Without a dot, substr has taken the whole name. A part after the dot works just for maps
        // of pieces; other cases fall through to the error.
        if (dot == name.npos) return found->second;
        const std::string_view part = std::string_view(name).substr(dot + 1);
        const int plane = part == "shade"    ? Map::Shade
                          : part == "cover"  ? Map::Cover
                          : part == "height" ? Map::Height
                                             : -1;
        if (plane >= 0 && found->second.kind == Map::Kind::Pieces) {
            Map map(Map::Kind::Field, width, height);
            map.planes[0] = found->second.planes[plane];
            return map;
        }
    }
    node.ReportError("nothing above is called \"%s\"", name);
    isGood = false;
    return {Map::Kind::Field, width, height};
}

Map TextureRecipe::Evaluate(PFileNode& node) {
    if (node.ChildCount() == 0) return EvaluateName(node, node.GetString().Text());
    if (const TextureOperation* const operation = TextureOperation::Find(node)) {
        RecipeCall call(*this, node);
        return operation->make(call);
    }
    node.ReportError("there is no operation \"%s\"", node.GetString());
    isGood = false;
    return {Map::Kind::Field, width, height};
}

bool TextureRecipe::ReadSize(PFileNode& node) {
    // A power of two shares no bit with the number below it: 512 & 511 is 0, but 768 & 767 is 512.
    const auto isSide = [](uint32_t value) { return value >= 4 && value <= 2048 && (value & (value - 1)) == 0; };
    if (!node.GetChild(0) || !node.GetChild(0)->GetUInt(width)) return false;
    // One number makes a square, as the height starts out equal to the width.
    height = width;
    return (node.ChildCount() == 1 || node.GetChild(1)->GetUInt(height)) && isSide(width) && isSide(height);
}

bool TextureRecipe::Make(PFileNode& document) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        const std::string name(node->GetString().AsView());
        PFileNode* const value = node->GetChild(0);
        if (name == "size") {
            if (ReadSize(*node)) continue;
            node->ReportError("sides are powers of two from 4 to 2048");
            return false;
        }
        if (name == "seed" && value && value->GetUInt(seed)) continue;
        if (!value || node->ChildCount() != 1) {
            node->ReportError("\"%s\" stands for one thing", name);
            return false;
        }
        // The seed comes from the line's name and the count restarts, so that calls added to one
        // line do not change the chance in another.
        lineSeed = 0;
        for (const char letter : name)
            lineSeed = lineSeed * 31 + static_cast<uint8_t>(letter);
        callCount = 0;
        Map map = Evaluate(*value);
        if (name == "color") {
            color = ToColor(std::move(map));
        } else if (name == "alpha" || name == "cutout") {
            alpha = std::move(map);
            isForAlphaTest = name == "cutout";
        } else if (name == "relief") {
            relief = std::move(map);
        } else {
            // Stored after the evaluation, so a line may build on an earlier map of its own name
            // and then replace it. The color, alpha and relief are not kept here, and lines below
            // cannot name them.
            maps[name] = std::move(map);
        }
    }
    if (color.Count() == 0) {
        document.ReportError("a texture has a color");
        isGood = false;
    }
    return isGood;
}
