#pragma once

// Names of enumeration members by the key of their group. A group is described by an enum mapper or an id map; the id
// map 0x40000001 says by which. A group that is not there has no members.

#include <vector>

#include "client/data/DataID.h"
#include "core/List.h"

bool EnumValueToName(uint32_t group, uint32_t value, PString& name);
// Empty when there is none.
wpstring EnumValueName(uint32_t group, uint32_t value);
bool EnumNameToValue(uint32_t group, const PString& name, uint32_t& value);
uint32_t EnumCount(uint32_t group);
std::vector<uint32_t> EnumListValues(uint32_t group);
List<wpstring> EnumListNames(uint32_t group);

// The same by the id of the mapper itself.
bool MapperValueToName(DataID mapper, uint32_t value, PString& name);
bool MapperNameToValue(DataID mapper, const PString& name, uint32_t& value);
