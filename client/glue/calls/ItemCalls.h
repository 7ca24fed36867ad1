#pragma once

// Things: what they are like, where they lie, and how the player moves them. A place is counted from 0 in its
// container.

#include "client/glue/calls/WeenieCall.h"

namespace weenie_call {

// --- of a thing ---
inline const WeenieCall<DataID()> Icon{0x1C};
// How much fits into a container.
inline const WeenieCall<uint32_t()> Capacity{0x1D};
// Where it can be worn.
inline const WeenieCall<uint32_t()> WearLocation{0x11};
inline const WeenieCall<bool()> IsStackable{0x63};
inline const WeenieCall<uint32_t()> StackSize{0x64};
// How many of a stack can be taken at once.
inline const WeenieCall<uint32_t()> MostTaken{0x65};
inline const WeenieCall<bool()> WearsOff{0xED};
inline const WeenieCall<uint32_t()> MostDurability{0xEE};
inline const WeenieCall<uint32_t()> Durability{0xEF};
// Of a container that stands in the world.
inline const WeenieCall<bool(InstanceID player, uint32_t reason)> CloseContainer{0x6C};

// --- of the player ---
inline const WeenieCall<bool(InstanceID item)> HasItem{0x15};
inline const WeenieCall<bool(InstanceID item, InstanceID from, uint32_t oldPlace, InstanceID to, uint32_t newPlace,
                             uint32_t quantity)>
    MoveItem{0x0C};
inline const WeenieCall<bool(InstanceID item, uint32_t location)> Equip{0x0D};
inline const WeenieCall<bool(InstanceID item, uint32_t place)> Unequip{0x0E};
// What he wears, by its place on him.
inline const WeenieCall<void(FlatTable<uint32_t, InstanceID>& items)> GetEquipment{0x14};
// What lies in one of his packs, and which places of all are that pack's.
inline const WeenieCall<void(uint32_t pack, std::vector<InstanceID>& items, uint32_t& first, uint32_t& count)>
    GetContents{0xE7};
inline const WeenieCall<void(uint32_t pack, uint32_t& first, uint32_t& count)> GetPackPlaces{0xE8};
// Of things that lie in a container before him.
inline const WeenieCall<void(InstanceID container)> TakeAll{0xEB};
inline const WeenieCall<void(InstanceID container)> MeltAll{0xEC};

// Things can be melted into money.
inline const WeenieCall<bool(InstanceID item)> IsUnmeltable{0xEA};
inline const WeenieCall<void(InstanceID item, uint32_t quantity, uint32_t place, InstanceID container)> Melt{0x16};
inline const WeenieCall<void(uint32_t amount, uint32_t place, InstanceID container)> MoveMoney{0x17};

}  // namespace weenie_call
