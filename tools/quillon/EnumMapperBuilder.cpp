/*
 * Numbers the members of one enumeration and keeps them with their names. SetNumbering and then
 * SetBase set the counters; AddEntry keeps a value that is assigned already, or takes the next one
 * that is free here and in the bases below. Remembered numbers count as taken, so a new member
 * does not get them.
 */
#include "tools/quillon/EnumMapperBuilder.h"

#include <algorithm>
#include <tuple>

// Fundamental members come first, then those for code, then the rest, each group by value.
bool EnumEntry::Before(const EnumEntry& other) const {
    const auto order = [](const EnumEntry& entry) {
        const int rank = entry.fundamental ? 0 : entry.code ? 1 : 2;
        return std::tuple(rank, entry.value);
    };
    return order(*this) < order(other);
}

void EnumMapperBuilder::SetNumbering(Numbering mode, std::optional<uint32_t> firstValue) {
    numbering = mode;
    // Bits count as having a first value, so that SetBase leaves nextValue alone: level | 1 would
    // be two bits.
    hasFirstValue = firstValue.has_value() || mode == Numbering::BitField;
    nextValue = firstValue.value_or(mode == Numbering::Sequential ? 0 : 1);
}

void EnumMapperBuilder::SetBase(const EnumMapperBuilder& baseBuilder) {
    constexpr uint32_t IndexMask = 0x3F;
    base = &baseBuilder;
    enumIndex = base->enumIndex + 1;
    // Above a base without a base of its own, the level is 0x01000000, and the counters begin at
    // 0x01000001, 0x41000001 and 0x81000001.
    const uint32_t level = (enumIndex & IndexMask) << 24;
    if (!hasFirstValue) nextValue = level | 1;
    nextCodeValue = level | 0x40000001;
    nextOtherValue = level | 0x80000001;
}

void EnumMapperBuilder::Remember(const PString& name, uint32_t value) {
    allNames[name] = value;
    allValues.insert(value);
}

uint32_t EnumMapperBuilder::AddEntry(EnumEntry entry) {
    const auto known = ownNames.find(entry.name);
    if (known != ownNames.end()) return known->second;
    if (!entry.valueAssigned) {
        entry.value = NumberFor(entry);
        if (entry.value == EnumEntry::NoValue) return entry.value;
        entry.valueAssigned = true;
    }
    if (!entry.noMap) mapper.AddValue(entry.name, entry.value);
    ownNames[entry.name] = entry.value;
    Remember(entry.name, entry.value);
    entries.push_back(std::move(entry));
    return entries.back().value;
}

void EnumMapperBuilder::Sort() {
    std::ranges::sort(entries, [](const EnumEntry& a, const EnumEntry& b) { return a.Before(b); });
}

uint32_t EnumMapperBuilder::NumberFor(const EnumEntry& entry) {
    if (numbering == Numbering::BitField) return NextBit();
    if (numbering == Numbering::Sequential || entry.fundamental) return NextFree(nextValue);
    return NextFree(entry.code ? nextCodeValue : nextOtherValue);
}

uint32_t EnumMapperBuilder::NextFree(uint32_t& counter) const {
    while (ValueInUse(counter))
        counter++;
    return counter++;
}

uint32_t EnumMapperBuilder::NextBit() {
    // Doubling 0x80000000 overflows to 0, where the counter stays: each later call gives NoValue.
    while (nextValue && ValueInUse(nextValue))
        nextValue *= 2;
    const uint32_t bit = nextValue;
    nextValue *= 2;
    return bit ? bit : EnumEntry::NoValue;
}

bool EnumMapperBuilder::ValueInUse(uint32_t value) const {
    return allValues.contains(value) || (base && base->ValueInUse(value));
}
