#pragma once

// A shape as recipes have it: its word, some numbers, and keywords with theirs. What nobody asked for has no meaning,
// and is told.
//
//     box [ 2 0.3 0.1 at [ 0 3 0.5 ] material [ grey-planks.mi ] ]

#include <set>

#include "core/document/PFileNode.h"
#include "core/math/Matrix4.h"

class MeshBuilder;
class DataMaker;

class ShapeText {
public:
    explicit ShapeText(const PFileNode& shapeNode) : node(shapeNode) {
        for (const RefHandle<PFileNode>& child : node.Children()) {
            float number;
            if (child->ChildCount() || !child->GetFloat(number)) break;
            numbers.push_back(number);
            known.insert(child.Get());
        }
    }

    // Those before the first keyword.
    float Number(size_t index, float otherwise) const { return index < numbers.size() ? numbers[index] : otherwise; }
    const PFileNode* Find(const char* keyword) {
        const PFileNode* const found = node.FindChild(keyword);
        known.insert(found);
        return found;
    }
    bool Has(const char* keyword) { return Find(keyword) != nullptr; }
    std::vector<float> List(const char* keyword) {
        const PFileNode* const found = Find(keyword);
        std::vector<float> list(found ? found->ChildCount() : 0);
        for (uint32_t i = 0; i < list.size(); i++) {
            if (!found->GetChild(i)->GetFloat(list[i])) found->ReportError("here stand numbers");
        }
        return list;
    }
    float Value(const char* keyword, float otherwise) {
        const std::vector<float> list = List(keyword);
        return list.empty() ? otherwise : list[0];
    }
    Vector Point(const char* keyword, const Vector& otherwise) {
        const std::vector<float> list = List(keyword);
        return list.size() == 3 ? Vector{list[0], list[1], list[2]} : otherwise;
    }
    void TellUnknown() const {
        for (const RefHandle<PFileNode>& child : node.Children()) {
            if (!known.contains(child.Get())) child->ReportError("\"%s\" has no meaning here", child->GetString());
        }
    }

    const PFileNode& node;

private:
    std::vector<float> numbers;
    std::set<const PFileNode*> known;
};

// A word for a shape, in the file that draws it. It takes its keywords from the text, whatever the level.
class ShapeWord {
public:
    using Draw = void (*)(ShapeText& text, MeshBuilder& builder, DataMaker& maker);

    ShapeWord(const char* shapeName, Draw shapeDraw) : name(shapeName), draw(shapeDraw), next(first) { first = this; }

    const char* const name;
    const Draw draw;
    const ShapeWord* const next;

    static inline const ShapeWord* first = nullptr;
};

// Where `at`, `turn`, `lean` and `stretch` put a shape.
Matrix4 PlaceOf(ShapeText& text);
// All shapes that stand in a node, each where it says and as often as it says.
void DrawShapes(const PFileNode& node, MeshBuilder& builder, DataMaker& maker);
// The material behind a keyword; the brush's own without one.
DataID MaterialOf(ShapeText& text, const char* keyword, const MeshBuilder& builder, DataMaker& maker);
