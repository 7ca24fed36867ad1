#pragma once

// A signed integer of any size, in words of 32 bits, the least significant first.
//
// No leading zero word is kept, so equal numbers have equal words, and zero has none and is never negative. Packed, a
// number is the count of its words and the words; the sign stays behind.

#include <vector>

#include "core/PackObj.h"

class BigInteger : public PackObj {
public:
    BigInteger(uint32_t value = 0);
    explicit BigInteger(std::vector<uint32_t> magnitude, bool isNegative = false);

    const std::vector<uint32_t>& Words() const { return words; }
    bool IsNegative() const { return isNegative; }
    uint32_t BitLength() const;
    bool operator==(const BigInteger& other) const { return words == other.words && isNegative == other.isNegative; }

    void Negate() { isNegative = !isNegative && !words.empty(); }
    void Add(const BigInteger& other);
    static BigInteger Multiply(const BigInteger& a, const BigInteger& b);
    // -1, 0 or 1, without regard to the signs.
    static int Compare(const BigInteger& a, const BigInteger& b);

    // Any character that is no digit counts as 0.
    void ParseHex(std::string_view text);

    // A number that cannot be read leaves the old one.
    bool Serialize(PackCursor& cursor) override;

private:
    void Trim();
    void AddMagnitude(const BigInteger& other);
    // This one is not the smaller.
    void SubtractMagnitude(const BigInteger& other);

    std::vector<uint32_t> words;
    bool isNegative = false;
};
