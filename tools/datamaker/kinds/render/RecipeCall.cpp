/*
 * Hands the children of one recipe node to an operation and checks that they are used up. The
 * constructor sorts out the operands, the reading methods move the cursor `next` over them, and
 * Find notes in `used` the parameters it meets; the destructor then reports what is left of both.
 * Errors go to the document's diagnostics and clear `recipe.isGood`, while a substitute value
 * comes back, so that the operation runs on and further errors show in the same pass.
 */
#include "tools/datamaker/kinds/render/RecipeCall.h"

#include <charconv>

namespace {

// What stands in a call by its name; everything else is an operand.
constexpr std::string_view ParameterNames[] = {"octaves", "rough",  "disorder", "variety", "gap",    "round",
                                               "shift",   "length", "slim",     "turn",    "spread", "bend",
                                               "whole",   "where",  "deep",     "seed",    "shape"};

// The name alone is not enough: without a child it counts as an operand. Find relies on this when
// it takes child 0.
bool IsParameter(PFileNode& node) {
    return node.ChildCount() &&
           std::ranges::any_of(ParameterNames, [&](std::string_view each) { return node.ValueIs(each); });
}

}  // namespace

bool ReadColor(std::string_view text, float (&out)[3]) {
    uint32_t word = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), word, 16);
    // from_chars stops at the first character that is no hexadecimal digit, so the end has to be
    // compared too: "12345g" has six characters and still fails.
    if (text.size() != 6 || error != std::errc() || end != text.data() + text.size()) return false;
    for (int i = 0; i < 3; i++)
        out[i] = static_cast<float>(word >> (16 - 8 * i) & 255) / 255;
    return true;
}

bool ReadNumber(std::string_view text, float& out) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), out);
    return error == std::errc() && end == text.data() + text.size();
}

RecipeCall::RecipeCall(TextureRecipe& owner, PFileNode& at) : recipe(owner), node(at), seed(owner.NextSeed()) {
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (!IsParameter(*child)) operands.push_back(child.Get());
    }
}

RecipeCall::~RecipeCall() {
    if (next < operands.size()) Fail("takes fewer operands");
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (IsParameter(*child) && std::ranges::find(used, child.Get()) == used.end())
            Fail("has no \"" + std::string(child->GetString().AsView()) + "\"");
    }
}

Map RecipeCall::Next() {
    if (HasNext()) return recipe.Evaluate(*operands[next++]);
    Fail("takes more operands");
    return {Map::Kind::Field, recipe.width, recipe.height};
}

// `place` is written only for a colour with exactly one child that is a number. Otherwise it keeps
// the caller's value, by which "ramp" knows a stop without a place.
Map RecipeCall::NextStop(float& place) {
    PFileNode* const operand = HasNext() ? operands[next] : nullptr;
    float color[3], wanted;
    if (!operand || operand->ChildCount() != 1 || !ReadColor(operand->GetString().AsView(), color) ||
        !ReadNumber(operand->GetChildString(0).AsView(), wanted)) {
        return Next();
    }
    next++;
    place = wanted;
    return recipe.EvaluateName(*operand, operand->GetString().Text());
}

Shape RecipeCall::GetShape(Shape standard) {
    PFileNode* const value = Find("shape");
    if (!value) return standard;
    constexpr std::pair<std::string_view, Shape> shapes[] = {{"blade", Shape::Blade},   {"leaf", Shape::Leaf},
                                                             {"needle", Shape::Needle}, {"pebble", Shape::Pebble},
                                                             {"flower", Shape::Flower}, {"twig", Shape::Twig}};
    for (const auto& [name, shape] : shapes) {
        if (value->ValueIs(name)) return shape;
    }
    Fail("does not know this shape");
    return standard;
}

PFileNode* RecipeCall::Find(std::string_view name) {
    for (const RefHandle<PFileNode>& child : node.Children()) {
        if (!IsParameter(*child) || !child->ValueIs(name)) continue;
        // Just the first child of a name is noted, so a second one with the same name is reported
        // by the destructor.
        used.push_back(child.Get());
        return child->GetChild(0);
    }
    return nullptr;
}

float RecipeCall::Read(PFileNode& from, float least, float most) {
    float value = 0;
    // NaN fails both comparisons and is reported like a number out of range.
    if (ReadNumber(from.GetString().AsView(), value) && value >= least && value <= most) return value;
    from.ReportError("this should be a number from %.6g to %.6g", least, most);
    recipe.isGood = false;
    return least;
}

void RecipeCall::Fail(const std::string& what) {
    node.ReportError("%s %s", node.GetString(), what);
    recipe.isGood = false;
}
