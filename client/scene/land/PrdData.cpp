/*
 * Works out which property values hold at a place of the land. The place's cell id gives a block,
 * the byte of the property's map at that block picks one of the entry's values, and the value is
 * either taken whole or blended from the corners of the block. CollectProperties does this for the
 * entries in their order and stores what it gets. BlockFlag goes straight to the map and never
 * blends, so it needs only block coordinates.
 */
#include "client/scene/land/PrdData.h"

#include <algorithm>
#include <array>

#include "client/data/FetchData.h"
#include "client/scene/land/BmdData.h"
#include "core/PackFields.h"

static const DataClass prdData(PrdData::Type, NewDataObject<PrdData>);

namespace {

// The values at a block's corners, south-west, south-east, north-west and north-east, as far as they are of that type.
struct Corners {
    // These point into the entry's own list, so they hold only as long as that list is left alone.
    std::array<const BasePropertyValue*, 4> values;
    Vector place;  // in the block

    // Stops at the first corner that cannot be read as T and leaves `out` alone, so values of
    // mixed types are never blended.
    template <class T, class Blend>
    bool BlendInto(BasePropertyValue& out, Blend&& blend) const {
        std::array<T, 4> held;
        for (size_t i = 0; i < held.size(); i++) {
            if (!values[i]->Get(held[i])) return false;
        }
        return out.Set(blend(held));
    }
    float Between(float southWest, float southEast, float northWest, float northEast) const {
        return LandDefs::BilinearBlend(place, southWest, southEast, northWest, northEast);
    }
    // Member by member.
    template <class T>
    T Between(const std::array<T, 4>& held, std::initializer_list<float T::*> members) const {
        // Starts as the south-west value, so a member that is not listed keeps what it has there.
        T blend = held[0];
        for (float T::*member : members)
            blend.*member = Between(held[0].*member, held[1].*member, held[2].*member, held[3].*member);
        return blend;
    }
};

bool Blend(const Corners& corners, BasePropertyValue& out) {
    switch (out.GetType()) {
        case PropertyType::Int:
            return corners.BlendInto<int32_t>(out, [&](const auto& held) {
                const float value = corners.Between(static_cast<float>(held[0]), static_cast<float>(held[1]),
                                                    static_cast<float>(held[2]), static_cast<float>(held[3]));
                // Rounds down and not towards zero: a blend of -0.5 becomes -1. Beyond 2^24 whole
                // numbers lose their lowest digits on the way through float.
                return WholePart(std::floor(value), INT32_MIN, INT32_MAX);
            });
        case PropertyType::Float:
            return corners.BlendInto<float>(
                out, [&](const auto& held) { return corners.Between(held[0], held[1], held[2], held[3]); });
        case PropertyType::Vector:
            return corners.BlendInto<Vector>(out, [&](const auto& held) {
                return corners.Between(held, {&Vector::x, &Vector::y, &Vector::z});
            });
        case PropertyType::Quaternion:  // a colour
            return corners.BlendInto<Quaternion>(out, [&](const auto& held) {
                return corners.Between(held, {&Quaternion::w, &Quaternion::x, &Quaternion::y, &Quaternion::z});
            });
        default: return true;
    }
}

}  // namespace

bool PropertyRegionEntry::Evaluate(const Position& place, BaseProperty& out) const {
    int32_t x, y;
    if (place.cellId == 0 || !LandDefs::BlockIdToXY(place.cellId >> LandDefs::BlockShift, x, y)) return false;
    const auto map = FetchData<BmdData>(valueMap);
    if (!map) return false;
    // The byte is an index. With three values, 0 to 2 name one, and from 3 on the block has none
    // and `out` stays as it was.
    if (isByBlock) {
        const uint8_t index = map->ByteAt(x, y);
        if (index < values.size()) out = values[index];
        return index < values.size();
    }

    Corners corners{{}, place.frame.origin};
    // In the order that Corners expects; another order would turn or mirror the blend.
    constexpr int32_t Steps[][2] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
    for (size_t i = 0; i < corners.values.size(); i++) {
        const uint8_t index = map->ByteAt(x + Steps[i][0], y + Steps[i][1]);
        if (index >= values.size()) return false;
        corners.values[i] = &values[index].Value();
    }
    // InitFromName must come first, since Blend goes by the type that `out` has by then.
    return out.InitFromName(property) && Blend(corners, out.Value());
}

void PrdData::CollectProperties(PropertyCollection& target, const Position& place) const {
    for (const PropertyRegionEntry& entry : entries) {
        BaseProperty value;
        if (entry.Evaluate(place, value)) target.Set(value);
    }
}

// Entry is open unless the data plainly forbids it: no entry, no map, a byte beyond the values or
// a value that cannot be read as an enum all give true.
bool PrdData::BlockFlag(int32_t blockX, int32_t blockY) const {
    const auto entry = std::ranges::find(entries, EntryProperty, &PropertyRegionEntry::property);
    // Without an entry the id is 0. That must yield no map, because the lines below follow `entry`
    // as soon as there is one.
    const auto map = FetchData<BmdData>(entry == entries.end() ? 0 : entry->valueMap);
    if (!map) return true;
    const uint8_t index = map->ByteAt(blockX, blockY);
    EnumValue value{};
    const bool isRead = index < entry->values.size() && entry->values[index].Value().Get(value);
    return !isRead || value != EnumValue{EntryForbidden};
}

bool PropertyRegionEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, property, valueMap, isByBlock, values);
}

bool PrdData::Serialize(PackCursor& cursor) {
    return DataObject::Serialize(cursor) && PackFields(cursor, word, entries);
}

void PrdData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const PropertyRegionEntry& entry : entries)
        out.Add(entry.valueMap);
}

void PrdData::Reset() {
    word = 0;
    entries.clear();
}
