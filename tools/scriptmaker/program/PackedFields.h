#pragma once

// The packed form of the engine's objects, one line for each field.

#include <cstdint>
#include <string>
#include <vector>

class GlueModule;

// Empty, and `isPacked` false, for what cannot be packed.
std::vector<uint8_t> PackObject(GlueModule& glue, uint32_t type, void* object, bool& isPacked);

// Where a field begins, its bytes, and the numbers that they are:
//
//        4  00 00 20 40 00 00 80 40  2.5 4
std::string PackedFieldsText(GlueModule& glue, uint32_t type, void* object);
