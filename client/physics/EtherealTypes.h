#pragma once

// Whom an object passes through: by the kinds of things (EtherealPhysicsType), and by their names (EtherealWeenieType).
//
// A kind is a bit of 64, and which bit that is stands in the game's data: a property that is true or false, named after
// the kind, carries the bit's number.

#include "core/BitSet64.h"
#include "core/DynArray.h"
#include "core/InstanceID.h"
#include "core/PackObj.h"

// The number that a true-or-false property carries; false when there is no such property.
bool GetEnumIntegerValue(uint32_t property, uint32_t& value);

struct EtherealPhysicsType : PackObj {
    BitSet64 mask;

    // False when no property names the kind. A bit that does not exist changes nothing.
    bool SetBit(uint32_t property, bool on);
    // One at most.
    bool AddLowestMissingBit(const EtherealPhysicsType& other);
    void ResetAllExcept();  // everything but the kind that bodies always meet
    void ResetOnly();
    void SetFixedBit(bool on);

    bool Serialize(PackCursor& cursor) override { return PackUInt64(cursor, mask.bits); }
};

class EtherealWeenieType : public PackObj {
public:
    using List = DynArray<InstanceID>;

    uint64_t mask = 0;

    // The lists stay as they are.
    void Clear() { mask = 0; }
    void Reset() { mask = ~uint64_t{0}; }

    const List& First() const { return first; }
    const List& Second() const { return second; }
    bool IsInFirst(InstanceID id) const { return std::find(first.begin(), first.end(), id) != first.end(); }
    bool IsInSecond(InstanceID id) const { return std::find(second.begin(), second.end(), id) != second.end(); }
    // True as well when the id is there already; false only without memory.
    bool AddToFirst(InstanceID id) { return IsInFirst(id) || first.Add(id); }
    bool AddToSecond(InstanceID id) { return IsInSecond(id) || second.Add(id); }
    bool CopyTo(EtherealWeenieType& other) const;
    // The other takes the mask, and the ids beside its own; when there are none here, it loses its own.
    bool MergeInto(EtherealWeenieType& other) const;
    bool HasAny() const { return mask != 0 || !second.IsEmpty(); }

    bool Serialize(PackCursor& cursor) override;

private:
    List first;
    List second;
};
