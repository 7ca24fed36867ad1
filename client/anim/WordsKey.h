#pragma once

// The keys of tables about movements: some words that mean something only together, as an element, a mode and a motion
// do.

#include <array>

#include "core/PackFields.h"

template <size_t Count>
struct WordsKey {
    std::array<uint32_t, Count> words{};

    friend bool operator==(const WordsKey&, const WordsKey&) = default;
    bool Serialize(PackCursor& cursor) { return PackField(cursor, words); }
};

// By which packed tables choose a bucket: the product, of which the low 32 bits count.
template <size_t Count>
uint32_t HashOf(const WordsKey<Count>& key) {
    uint32_t product = 1;
    for (const uint32_t word : key.words)
        product *= word;
    return product;
}

// What a motion plays, and the channel that it takes for itself.
struct ChannelKey {
    static constexpr uint32_t NoChannel = 0xFFFFFFFF;
    uint32_t key = 0;
    uint32_t channel = NoChannel;

    bool IsSet() const { return channel != NoChannel; }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, key, channel); }
};
