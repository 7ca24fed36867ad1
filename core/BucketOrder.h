#pragma once

// What a table holds, sorted by buckets. Tables hardly ever do that, but a sort of its own would be a large part of the
// code of each; so one function finds the order for all of them.

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

// The places of these numbers, the smallest first; equal ones stay in their order.
std::vector<uint32_t> StableOrder(std::span<const uint32_t> numbers);

template <class Element, class BucketOf>
void SortByBucket(std::vector<Element>& all, const BucketOf& bucketOf) {
    std::vector<uint32_t> buckets;
    buckets.reserve(all.size());
    for (const Element& each : all)
        buckets.push_back(bucketOf(each));
    std::vector<Element> sorted;
    sorted.reserve(all.size());
    for (const uint32_t place : StableOrder(buckets))
        sorted.push_back(std::move(all[place]));
    all.swap(sorted);
}
