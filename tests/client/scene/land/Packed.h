/*
 * Turns a record into bytes and back for the tests, through the record's one Serialize method,
 * whose direction the cursor decides, and shows such bytes as 32-bit words or makes them from
 * words.
 */
#pragma once

#include <vector>

#include "core/PackCursor.h"

// A record's bytes, and a record of bytes.
template <class Record>
std::vector<uint8_t> Packed(Record& record) {
    // A cursor without a buffer counts only, so the first pass tells how large a buffer the second
    // needs.
    PackCursor size;
    EXPECT_TRUE(record.Serialize(size));
    std::vector<uint8_t> bytes(static_cast<size_t>(size.Position()));
    PackCursor cursor = PackCursor::ToPack(bytes);
    EXPECT_TRUE(record.Serialize(cursor));
    return bytes;
}
template <class Record>
bool UnPack(Record& record, std::span<const uint8_t> bytes) {
    PackCursor cursor = PackCursor::ToUnPack(bytes);
    return record.Serialize(cursor);
}
inline std::vector<uint32_t> Words(const std::vector<uint8_t>& bytes) {
    // Up to three bytes at the end that fill no word are dropped.
    std::vector<uint32_t> words(bytes.size() / 4);
    std::memcpy(words.data(), bytes.data(), words.size() * 4);
    return words;
}
inline std::vector<uint8_t> Bytes(const std::vector<uint32_t>& words) {
    std::vector<uint8_t> bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.data(), bytes.size());
    return bytes;
}
