#pragma once

// The sky's schedule: which calendar a region has, and which days. Each day is chosen by its number, so that everybody
// has the same weather.

#include <vector>

#include "client/data/DataObject.h"

struct WeightedId {
    DataID id = 0;
    float weight = 1;

    bool Serialize(PackCursor& cursor);
};

class SkdData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::SkdData;

    // Seconds of the calendar, from the least to the most.
    struct Range {
        double least;
        double most;
        double Middle() const { return (least + most) * 0.5; }
    };

    uint32_t word = 0;
    Range update{5, 5};
    Range refresh{30, 30};
    DataID gameTime = 0;
    std::vector<WeightedId> days;

    double UpdateInterval() const { return update.Middle(); }
    double RefreshInterval() const { return refresh.Middle(); }
    // 0 behind the end.
    DataID DayDescriptionAt(uint32_t index) const { return index < days.size() ? days[index].id : 0; }
    // That of the current calendar's day, or of day 0 without one.
    DataID ChooseDayDescription() const;
    DataID ChooseDayDescription(uint32_t day) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

private:
    float totalWeight = 0;  // not packed
};
