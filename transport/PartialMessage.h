#pragma once

// A message whose fragments arrive in any order. All but the last are of one size, so each has its place.
//
// Memory follows what arrived, not what a fragment claims: one whose place lies far ahead of the others waits aside.

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace transport {

class PartialMessage {
public:
    PartialMessage(uint32_t fragmentCount, uint32_t fragmentSize) : count(fragmentCount), size(fragmentSize) {}

    // False when the fragment does not fit the others, or was there before.
    [[nodiscard]] bool Add(uint32_t index, uint32_t fragmentCount, std::span<const uint8_t> bytes);
    uint32_t Received() const { return received; }
    uint32_t Expected() const { return count; }
    bool IsComplete() const { return received == count; }
    // Of a complete message.
    std::vector<uint8_t> Take();

private:
    void Place(uint32_t index, std::span<const uint8_t> bytes);

    uint32_t count;
    uint32_t size;
    uint32_t received = 0;
    size_t arrived = 0;  // bytes
    std::vector<uint8_t> data;
    std::vector<bool> isThere;  // by the indexes, up to the highest so far
    std::vector<std::pair<uint32_t, std::vector<uint8_t>>> ahead;
};

}  // namespace transport
