#pragma once

// A list of keys, each once and with what was given with it first.

#include "core/DynArray.h"

template <class Data>
struct PairArray {
    struct Pair {
        uint32_t key = 0;
        Data data{};
    };

    DynArray<Pair> pairs;

    // The index of the key's pair; 0 when there is no memory for a new one.
    uint32_t AddUnique(uint32_t key, Data data) {
        for (uint32_t i = 0; i < pairs.Count(); i++) {
            if (pairs[i].key == key) return i;
        }
        return pairs.Add({key, std::move(data)}) ? pairs.Count() - 1 : 0;
    }
};
