#pragma once

// The checksum of network packets and their parts: the sum of all little-endian words, where one to three last bytes
// stand at the top of a word of their own. `withLength` adds the length, times 65536. No block at all gives 0.

#include <cstddef>
#include <cstdint>

uint32_t BlockChecksum(const void* bytes, size_t length, bool withLength);
