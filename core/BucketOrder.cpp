/*
 * Sorts places instead of the numbers themselves: {30, 10, 30} gives {1, 0, 2}.
 */
#include "core/BucketOrder.h"

#include <algorithm>
#include <numeric>

std::vector<uint32_t> StableOrder(std::span<const uint32_t> numbers) {
    std::vector<uint32_t> places(numbers.size());
    std::iota(places.begin(), places.end(), 0);
    std::ranges::stable_sort(places, {}, [&](uint32_t place) { return numbers[place]; });
    return places;
}
