/*
 * Keeps the settings of a missile as one flat array of words, cut into groups by a constant table,
 * and packs or merges them by flag bits. Setters store a value and raise its bit, and LayOver and
 * Serialize go by the bits alone. A group whose bit is down can still be read, with its defaults,
 * but is neither packed nor laid over. The targeting parameters work alike with named members,
 * except that an object and a place compete for the same role.
 */
#include "client/qualities/motion/MissileParameters.h"

#include <algorithm>

#include "core/PackFields.h"
#include "platform/Require.h"

namespace {

struct Group {
    uint32_t bit;
    uint32_t count;
    MissileParameters::Value defaults[6];

    uint32_t First() const;  // among all values
};
// By number. One bit stands for two groups.
constexpr Group GroupTable[MissileParameters::Groups] = {
    {0x1, 2, {50.0f, 1.0f}}, {0x2, 6, {1.0f, 1.0f, 1.0f, 1.0f, 1.0f, 1.0f}},
    {0x4, 3, {0u, 0u, 1u}},  {0x8, 2, {}},
    {0x10, 1, {}},           {0x20, 1, {}},
    {0x40, 1, {}},           {0x80, 2, {0u, 1.5f}},
    {0x800, 1, {2u}},        {0x1000, 3, {0u, 0u, 2.0f}},
    {0x200, 2, {5.0f, 0u}},  {0x400, 3, {0.5f, 1.0f, 1u}},
    {0x1000, 1, {1u}},       {0x2000, 2, {}},
    {0x4000, 1, {}},         {0x8000, 1, {}},
    {0x10000, 1, {}},        {0x20000, 2, {}},
};
// Group 9 goes after group 12. Nothing but the flags marks the groups in the bytes, so writer and
// reader must share this order.
constexpr uint8_t PackedOrder[] = {1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 9, 13, 14, 15, 16, 17, 18};

// Running sums of the counts: groups 1 to 3 have 2, 6 and 3 values, so they begin at 0, 2 and 8,
// and group 4 at 11. The extra last entry is the total.
constexpr auto Firsts = [] {
    std::array<uint32_t, MissileParameters::Groups + 1> firsts{};
    for (size_t i = 0; i < MissileParameters::Groups; i++)
        firsts[i + 1] = firsts[i] + GroupTable[i].count;
    return firsts;
}();
static_assert(Firsts.back() == MissileParameters::Values);

// The index comes from the address, so this works only on an element of GroupTable itself, not on
// a copy; hence the references everywhere.
uint32_t Group::First() const {
    return Firsts[static_cast<size_t>(this - GroupTable)];
}

const Group& GroupOf(uint32_t number) {
    // A number of 0 wraps round to the largest uint32_t and fails the same test.
    platform::Require(number - 1 < MissileParameters::Groups, "a missile has no such group of parameters");
    return GroupTable[number - 1];
}

}  // namespace

MissileParameters::MissileParameters() {
    for (const Group& group : GroupTable) {
        for (uint32_t i = 0; i < group.count; i++)
            values[group.First() + i] = group.defaults[i].bits;
    }
}

void MissileParameters::SetGroup(uint32_t number, std::initializer_list<Value> newValues) {
    const Group& group = GroupOf(number);
    platform::Require(newValues.size() <= group.count, "a group of parameters gets too many values");
    std::ranges::transform(newValues, values.begin() + group.First(), &Value::bits);
    // Groups 10 and 13 share 0x1000, so setting either marks both. Serialize then packs three
    // words for group 10 and one for group 13, even if that one is still a default.
    flags |= group.bit;
}

uint32_t MissileParameters::GetWord(uint32_t number, uint32_t place) const {
    const Group& group = GroupOf(number);
    platform::Require(place < group.count, "a group of parameters has fewer values");
    return values[group.First() + place];
}

void MissileParameters::LayOver(MissileParameters& other) const {
    for (const Group& group : GroupTable) {
        // A group goes over whole, with those of its values that SetGroup was not given.
        if (flags & group.bit)
            std::copy_n(values.begin() + group.First(), group.count, other.values.begin() + group.First());
    }
    other.flags |= flags;
}

bool MissileParameters::Serialize(PackCursor& cursor) {
    if (!PackUInt32(cursor, flags)) return false;
    for (const uint8_t number : PackedOrder) {
        const Group& group = GroupOf(number);
        // A group without its bit takes no bytes; when reading, it keeps the words it had.
        if ((flags & group.bit) && !cursor.Copy(&values[group.First()], group.count * sizeof(uint32_t))) return false;
    }
    return true;
}

bool MissileTargetingParameters::ObjectPoint::Serialize(PackCursor& cursor) {
    return PackFields(cursor, object, height, isScaled, offset);
}

void MissileTargetingParameters::LayOver(MissileTargetingParameters& other) const {
    constexpr uint32_t Sources = FromObject | FromPosition, Targets = ToObject | ToPosition;
    // The setters only add flags. Were an old FromObject (0x1) left beside a new FromPosition
    // (0x2), the other would have 0x3, and its old object would still count.
    if (flags & Sources) other.flags &= ~Sources;
    if (flags & Targets) other.flags &= ~Targets;
    if (flags & FromObject) {
        other.SetSource(source);
    } else if (flags & FromPosition) {
        other.SetSource(sourcePosition);
    }
    if (flags & ToObject) {
        other.SetTarget(target);
    } else if (flags & ToPosition) {
        other.SetTarget(targetPosition);
    }
    if (flags & HasSpeed) other.SetSpeed(speed);
    if (flags & HasPitch) other.SetPitch(pitch);
    if (flags & HasReach) other.SetReach(reach);
    if (flags & HasWordD) other.SetWordD(wordD);
    // Switches are only added: one that is off here does not turn off the other's.
    other.flags |= flags & (Switch20 | AimsInCone | Switch100 | AimsAllAround);
}

bool MissileTargetingParameters::Serialize(PackCursor& cursor) {
    if (!PackUInt32(cursor, flags)) return false;
    const auto pack = [&](bool isPresent, auto& field) { return !isPresent || PackField(cursor, field); };
    return pack(flags & FromObject, source) &&
           pack((flags & (FromObject | FromPosition)) == FromPosition, sourcePosition) &&
           pack(flags & ToObject, target) && pack((flags & (ToObject | ToPosition)) == ToPosition, targetPosition) &&
           pack(flags & HasSpeed, speed) && pack(flags & HasPitch, pitch) && pack(flags & HasReach, reach) &&
           pack(flags & HasWordD, wordD);
}

bool MissileInfo::Serialize(PackCursor& cursor) {
    return PackFields(cursor, entity, heldAt, parameters, targeting, collision) && PackBool32(cursor, copiesSource) &&
           PackBool32(cursor, hidesSource);
}
