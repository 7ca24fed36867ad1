/*
 * Packs the sky's schedule and draws a day's description from its weighted list by the day's
 * number alone. Serialize sums the weights anew after each packing, and the draw leans on that
 * sum.
 */
#include "client/scene/sky/SkdData.h"

#include "client/scene/sky/GameTime.h"
#include "core/PackFields.h"

static const DataClass skdData(SkdData::Type, NewDataObject<SkdData>);

bool WeightedId::Serialize(PackCursor& cursor) {
    return PackFields(cursor, id, weight);
}

DataID SkdData::ChooseDayDescription() const {
    const auto& calendar = GameTime::Current();
    return ChooseDayDescription(calendar ? calendar->DayNumber() : 0);
}

DataID SkdData::ChooseDayDescription(uint32_t day) const {
    if (days.empty()) return 0;
    const uint32_t hash = (day * 1069245823u - 1799118609u) * day + 119126768u;
    // The hash's upper 16 bits become a point below the total weight. Day 0 gives 1817 of 65536,
    // or 0.028 of it, which falls to the first entry if its share is larger.
    const float drawn = static_cast<float>(hash >> 16) * totalWeight / 65536;
    float sum = 0;
    for (const WeightedId& each : days) {
        sum += each.weight;
        if (sum > drawn) return each.id;
    }
    // Reached when all weights are 0, as no sum then exceeds the 0 drawn.
    return days.back().id;
}

bool SkdData::Serialize(PackCursor& cursor) {
    const bool isGood = PackField(cursor, word) && DataObject::Serialize(cursor) &&
                        PackFields(cursor, update.least, update.most, refresh.least, refresh.most, gameTime, days);
    totalWeight = 0;
    for (const WeightedId& each : days)
        totalWeight += each.weight;
    return isGood;
}

void SkdData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    out.Add(gameTime);
    for (const WeightedId& each : days)
        out.Add(each.id);
}

void SkdData::Reset() {
    word = 0;
    days.clear();
    totalWeight = 0;
}
