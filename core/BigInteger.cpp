/*
 * Does signed arithmetic word by word, with 64-bit sums whose upper half is carried into the next
 * word. Add compares the magnitudes when the signs differ and takes the smaller from the larger.
 * Results pass through Trim, since BitLength, Compare and equality rely on there being no zero
 * word at the top.
 */
#include "core/BigInteger.h"

#include <algorithm>
#include <bit>

#include "platform/Number.h"

namespace {

constexpr int WordBits = 32;

}  // namespace

// The first argument is the vector's size: 1, or 0 for the value zero.
BigInteger::BigInteger(uint32_t value) : words(value != 0, value) {}

BigInteger::BigInteger(std::vector<uint32_t> magnitude, bool isNegative)
    : words(std::move(magnitude)), isNegative(isNegative) {
    Trim();
}

void BigInteger::Trim() {
    while (!words.empty() && words.back() == 0)
        words.pop_back();
    isNegative &= !words.empty();
}

uint32_t BigInteger::BitLength() const {
    // Words {0, 1} give 64 - 31 = 33 bits.
    return words.empty() ? 0 : static_cast<uint32_t>(words.size() * WordBits) - std::countl_zero(words.back());
}

int BigInteger::Compare(const BigInteger& a, const BigInteger& b) {
    // More words mean a larger number, since the top word is never 0.
    if (a.words.size() != b.words.size()) return a.words.size() < b.words.size() ? -1 : 1;
    const auto order =
        std::lexicographical_compare_three_way(a.words.rbegin(), a.words.rend(), b.words.rbegin(), b.words.rend());
    return order < 0 ? -1 : order > 0;
}

void BigInteger::Add(const BigInteger& other) {
    if (isNegative == other.isNegative) {
        AddMagnitude(other);
    } else if (Compare(*this, other) >= 0) {
        SubtractMagnitude(other);
    } else {
        // 5 plus -7 comes here: 7 less 5 is 2, with the sign of the larger, so -2.
        BigInteger larger = other;
        larger.SubtractMagnitude(*this);
        *this = std::move(larger);
    }
}

void BigInteger::AddMagnitude(const BigInteger& other) {
    const size_t count = other.words.size();
    // The extra word takes the last carry.
    words.resize(std::max(words.size(), count) + 1);
    uint64_t sum = 0;
    for (size_t i = 0; i < words.size(); i++) {
        sum += uint64_t{words[i]} + (i < count ? other.words[i] : 0);
        words[i] = static_cast<uint32_t>(sum);
        sum >>= WordBits;
    }
    Trim();
}

void BigInteger::SubtractMagnitude(const BigInteger& other) {
    int64_t difference = 0;  // what was borrowed stays in it, below zero
    for (size_t i = 0; i < words.size(); i++) {
        difference += int64_t{words[i]} - (i < other.words.size() ? other.words[i] : 0);
        words[i] = static_cast<uint32_t>(difference);
        // The shift keeps the sign: 3 - 5 is -2, which stores 0xFFFFFFFE and leaves -1 as the
        // borrow.
        difference >>= WordBits;
    }
    Trim();
}

BigInteger BigInteger::Multiply(const BigInteger& a, const BigInteger& b) {
    std::vector<uint32_t> product(a.words.size() + b.words.size());
    for (size_t i = 0; i < a.words.size(); i++) {
        uint64_t carry = 0;
        for (size_t j = 0; j < b.words.size(); j++) {
            // Cannot overflow: the largest product and two more full words make exactly 2^64 - 1.
            carry += uint64_t{a.words[i]} * b.words[j] + product[i + j];
            product[i + j] = static_cast<uint32_t>(carry);
            carry >>= WordBits;
        }
        // No earlier row has reached this word, so nothing is overwritten.
        product[i + b.words.size()] = static_cast<uint32_t>(carry);
    }
    return BigInteger(std::move(product), a.isNegative != b.isNegative);
}

void BigInteger::ParseHex(std::string_view text) {
    constexpr size_t DigitBits = 4, WordDigits = WordBits / DigitBits;
    std::vector<uint32_t> magnitude(text.size() / WordDigits + 1);
    for (size_t place = 0; place < text.size(); place++) {
        const char digit[] = {text[text.size() - 1 - place], '\0'};
        // Digits are counted from the end: the ninth, at place 8, goes to the lowest bits of word
        // 1.
        magnitude[place / WordDigits] |= platform::ParseUInt32(digit, 16) << place % WordDigits * DigitBits;
    }
    *this = BigInteger(std::move(magnitude));
}

bool BigInteger::Serialize(PackCursor& cursor) {
    if (!cursor.IsUnPacking()) {
        std::vector<uint32_t> packed{static_cast<uint32_t>(words.size())};
        packed.insert(packed.end(), words.begin(), words.end());
        return cursor.Copy(packed.data(), packed.size() * sizeof(uint32_t));
    }
    uint32_t count = 0;
    if (!PackCount(cursor, count, sizeof(uint32_t))) return false;
    words.resize(count);
    const bool isRead = cursor.Copy(words.data(), count * sizeof(uint32_t));
    // Packed data may hold zero words at the top.
    Trim();
    return isRead;
}
