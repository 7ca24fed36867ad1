/*
 * Joins a message from pieces that may come in any order. A piece goes straight to its place, or
 * waits aside when that lies too far ahead of what has arrived, until Take puts it in.
 */
#include "transport/PartialMessage.h"

#include <algorithm>

namespace transport {

namespace {

constexpr size_t Near = 4;  // times what arrived
constexpr size_t Much = 1 << 20;

}  // namespace

bool PartialMessage::Add(uint32_t index, uint32_t fragmentCount, std::span<const uint8_t> bytes) {
    // Only the last piece may be shorter than `size`.
    const bool isLast = index + 1 == count;
    if (fragmentCount != count || index >= count || bytes.size() > size || (!isLast && bytes.size() < size))
        return false;
    if (index >= isThere.size()) isThere.resize(index + 1);
    if (isThere[index]) return false;
    isThere[index] = true;
    received++;
    arrived += bytes.size();
    // This keeps one high index from claiming much memory. With pieces of 400 bytes, a first
    // arrival at index 5 waits (2000 > 1600), while index 4 is placed.
    if (size_t{index} * size > Near * arrived) {
        ahead.emplace_back(index, std::vector(bytes.begin(), bytes.end()));
    } else {
        Place(index, bytes);
    }
    return true;
}

void PartialMessage::Place(uint32_t index, std::span<const uint8_t> bytes) {
    const size_t at = size_t{index} * size, end = at + bytes.size();
    // Who sent so much will send the rest.
    if (end > data.capacity() && data.size() >= Much) data.reserve(std::max(end, size_t{count} * size));
    if (end > data.size()) data.resize(end);
    std::ranges::copy(bytes, data.begin() + static_cast<ptrdiff_t>(at));
}

std::vector<uint8_t> PartialMessage::Take() {
    for (const auto& [index, bytes] : ahead)
        Place(index, bytes);
    return std::move(data);
}

}  // namespace transport
