#pragma once

// The land's chance. What stands at a place is drawn from the place itself and from a seed for each question, so all
// see the same land, from whatever side they come. The numbers here belong to the world: another one makes another
// world.

#include <cstdint>
#include <vector>

#include "client/data/DataID.h"
#include "core/PackFields.h"

// From 0 to below `scale`.
inline float LandRandom(uint32_t a, uint32_t b, uint32_t c, float scale) {
    const uint32_t t = a * b * b * c * c * 735283457u + 1799118609u;
    const uint32_t h = c * 1648573821u - t * a - b * 1248134875u;
    return static_cast<float>(h >> 16) * scale / 65536;
}

// The first element with which the sum of weights comes above `drawn`, else the last. Only for lists that have some.
template <class List>
const auto& ChooseByWeight(const List& list, float drawn) {
    float sum = 0;
    auto each = list.begin();
    for (const auto last = list.end() - 1; each != last; ++each) {
        sum += each->weight;
        if (sum > drawn) break;
    }
    return *each;
}

// Elements by their weights. The total is stored beside them, and the draw goes by it.
template <class T>
struct WeightedList {
    std::vector<T> elements;
    float total = 0;

    bool IsEmpty() const { return elements.empty(); }
    void Add(T element) {
        total += element.weight;
        elements.push_back(std::move(element));
    }
    // Null in an empty list.
    const T* Choose(uint32_t x, uint32_t y, uint32_t seed) const {
        return IsEmpty() ? nullptr : &ChooseByWeight(elements, LandRandom(x, y, seed, total));
    }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, elements, total); }
};
