#pragma once

// What grows at a vertex of the land.

#include <array>
#include <optional>

#include "client/scene/land/PlacementDesc.h"

struct SceneVariant {
    // Its weight at the beginning, the middle and the end of some course; the land stands in the middle.
    std::array<float, 3> weights{0, 500, 500};
    std::vector<SceneEntry> entries;

    float WeightAt(float course) const {
        const auto& [start, middle, end] = weights;
        return course < 0.5f ? start + (middle - start) * 2 * course : middle + (end - middle) * 2 * (course - 0.5f);
    }
    bool Serialize(PackCursor& cursor);
};

class ScnData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::ScnData;

    uint32_t word = 0;
    uint32_t secondWord = 1;
    std::optional<PlacementDesc> placement;  // what belongs to the cell itself
    std::vector<SceneVariant> variants;

    // The first whose weight is above that; null when there is none.
    const SceneVariant* ChooseVariant(float weight) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;
};
