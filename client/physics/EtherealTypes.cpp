/*
 * Looks up which bit a property stands for in the property descriptor table and sets or clears
 * that bit in a mask, and copies or merges masks with their id lists. Changes of one named kind go
 * through SetBit, so they need the table: without it the mask stays as it was.
 */
#include "client/physics/EtherealTypes.h"

#include "client/data/properties/PropertyDescriptorTable.h"
#include "core/PackFields.h"
#include "core/ids/Properties.h"

bool GetEnumIntegerValue(uint32_t property, uint32_t& value) {
    const RefHandle<PropertyDescriptorTable> table = PropertyDescriptorTable::Fetch();
    const PropertyDescriptor* const descriptor = table ? table->Find(property) : nullptr;
    // On false the value is not written, so callers must look at the result first.
    if (!descriptor || descriptor->type != PropertyType::Bool) return false;
    value = descriptor->parameter;
    return true;
}

bool EtherealPhysicsType::SetBit(uint32_t property, bool on) {
    uint32_t bit;
    if (!GetEnumIntegerValue(property, bit)) return false;
    mask.Set(bit, on);
    return true;
}

bool EtherealPhysicsType::AddLowestMissingBit(const EtherealPhysicsType& other) {
    const uint64_t missing = other.mask.bits & ~mask.bits;
    // The and with the negative keeps the lowest set bit: 1100 gives 0100, and 0 gives 0.
    mask.bits |= missing & (0 - missing);
    return true;
}

void EtherealPhysicsType::ResetAllExcept() {
    mask.bits = ~uint64_t{0};
    // Comes after the fill; if the lookup fails, all 64 bits stay set.
    SetBit(property::StopsAll, false);
}

void EtherealPhysicsType::ResetOnly() {
    mask.bits = 0;
    SetBit(property::LetsViewThrough, true);
}

void EtherealPhysicsType::SetFixedBit(bool on) {
    SetBit(property::IsFixed, on);
}

bool EtherealWeenieType::CopyTo(EtherealWeenieType& other) const {
    other.mask = mask;
    other.first.Clear();
    other.second.Clear();
    return other.first.Assign(first) && other.second.Assign(second);
}

bool EtherealWeenieType::MergeInto(EtherealWeenieType& other) const {
    if (first.IsEmpty() && second.IsEmpty()) return CopyTo(other);
    other.mask = mask;
    // An id that cannot be added makes the result false but does not keep the later ones out.
    bool isComplete = true;
    for (const InstanceID id : first)
        isComplete &= other.AddToFirst(id);
    for (const InstanceID id : second)
        isComplete &= other.AddToSecond(id);
    return isComplete;
}

bool EtherealWeenieType::Serialize(PackCursor& cursor) {
    return PackFields(cursor, mask, first, second);
}
