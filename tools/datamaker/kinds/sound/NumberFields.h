#pragma once

// Reads keywords that stand for numbers into a record's members, as a table tells:
//
//     constexpr NumberField<NoiseLayer> Fields[] = {{"band", {&NoiseLayer::low, &NoiseLayer::high}}, ...};

#include <algorithm>
#include <span>

#include "core/document/PFileNode.h"

template <class Record>
struct NumberField {
    const char* keyword;
    float Record::*members[4] = {};

    size_t Count() const {
        return static_cast<size_t>(std::find(std::begin(members), std::end(members), nullptr) - members);
    }
};

// True when the node is one of the fields. Numbers that are left out keep their values.
template <class Record>
bool ReadNumberField(PFileNode& node, std::span<const NumberField<Record>> fields, Record& record) {
    const auto field = std::ranges::find_if(fields, [&](const auto& each) { return node.ValueIs(each.keyword); });
    if (field == fields.end()) return false;
    if (node.ChildCount() == 0 || node.ChildCount() > field->Count())
        node.ReportError("%s has 1 to %u numbers", field->keyword, field->Count());
    for (uint32_t i = 0; i < std::min<size_t>(node.ChildCount(), field->Count()); i++) {
        if (!node.GetChild(i)->GetFloat(record.*field->members[i])) node.GetChild(i)->ReportError("this is no number");
    }
    return true;
}

// All numbers below a node.
inline bool ReadNumbers(const PFileNode& node, std::vector<float>& out) {
    for (const RefHandle<PFileNode>& child : node.Children()) {
        float number = 0;
        if (!child->GetFloat(number)) return child->ReportError("this is no number"), false;
        out.push_back(number);
    }
    return true;
}
