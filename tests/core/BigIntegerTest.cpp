/*
 * Checks sums, products, hex reading and packing of BigInteger, and the text form of Uuid. FromHex
 * and Signed make the operands; results are compared as whole numbers or through Words, which
 * lists the lowest word first.
 */
#include <gtest/gtest.h>

#include "core/BigInteger.h"
#include "core/Uuid.h"

namespace {

using Words = std::vector<uint32_t>;

BigInteger FromHex(std::string_view text) {
    BigInteger number;
    number.ParseHex(text);
    return number;
}

BigInteger Signed(int value) {
    BigInteger number(static_cast<uint32_t>(std::abs(value)));
    if (value < 0) number.Negate();
    return number;
}

TEST(BigInteger, AddsWithItsSign) {
    for (int a = -3; a <= 3; a++) {
        for (int b = -3; b <= 3; b++) {
            BigInteger sum = Signed(a);
            const BigInteger copy = sum;
            // Sums such as -3 + 3 must equal a plain 0, so no sign may stay on a zero. The copy
            // shows that Add leaves numbers copied earlier alone.
            sum.Add(Signed(b));
            EXPECT_EQ(sum, Signed(a + b)) << a << " + " << b;
            EXPECT_EQ(copy, Signed(a));
        }
    }
    // Carries and borrows run through all words.
    BigInteger number = FromHex("FFFFFFFFFFFFFFFFFFFFFFFF");
    // Adding 1 to 96 one bits carries into a fourth word. Taking 1 away must drop that word again,
    // or the numbers would not be equal.
    number.Add(1);
    EXPECT_EQ(number.Words(), (Words{0, 0, 0, 1}));
    EXPECT_EQ(number.BitLength(), 97u);
    number.Add(Signed(-1));
    EXPECT_EQ(number, FromHex("ffffffffffffffffffffffff"));
}

TEST(BigInteger, Multiplies) {
    // (2^32 - 1)^2 is 0xFFFFFFFE00000001, which fills both words.
    EXPECT_EQ(BigInteger::Multiply(0xFFFFFFFF, 0xFFFFFFFF).Words(), (Words{1, 0xFFFFFFFE}));
    EXPECT_EQ(BigInteger::Multiply(Signed(-3), 5), Signed(-15));
    EXPECT_EQ(BigInteger::Multiply(Signed(-3), 0), 0);
    const BigInteger key = FromHex("0123456789abcdef0123456789abcdef0123456789abcdef0123456789abcdef");
    EXPECT_EQ(key.Words().size(), 8u);
    // (k + 1)^2 = k^2 + 2k + 1
    BigInteger next = key, square = BigInteger::Multiply(key, key);
    next.Add(1);
    square.Add(BigInteger::Multiply(key, 2));
    square.Add(1);
    EXPECT_EQ(BigInteger::Multiply(next, next), square);
}

TEST(BigInteger, ReadsAnyCharacterAsADigit) {
    EXPECT_EQ(FromHex(""), 0);
    EXPECT_EQ(FromHex("0000"), 0);
    // What is no hex digit counts as the digit 0, the minus sign too.
    EXPECT_EQ(FromHex("1g-F"), 0x100F);
}

TEST(BigInteger, PacksItsWords) {
    // The words 2 and 1 take 8 bytes, and 4 more are packed with them; a 0 has just those 4.
    const BigInteger number = FromHex("100000002");
    std::vector<uint8_t> bytes(number.GetPackSize());
    EXPECT_EQ(number.Pack(bytes), 12u);
    BigInteger read;
    EXPECT_TRUE(read.UnPack(bytes));
    EXPECT_EQ(read, number);
    EXPECT_EQ(BigInteger().GetPackSize(), 4u);

    // Too few bytes leave the number as it was. Too small a buffer stays untouched, while Pack
    // still tells the size it needs.
    bytes.resize(11);
    EXPECT_FALSE(read.UnPack(bytes));
    EXPECT_EQ(read, number);
    std::vector<uint8_t> small(11, 0xEE);
    EXPECT_EQ(number.Pack(small), 12u);
    EXPECT_EQ(small, std::vector<uint8_t>(11, 0xEE));
}

TEST(Uuid, GoesToTextAndBack) {
    Uuid uuid;
    for (size_t i = 0; i < uuid.guid.size(); i++)
        uuid.guid[i] = static_cast<uint8_t>(i * 0x11);
    uuid.count = 7;
    const PString text = uuid.ToText();
    // The first three groups show their bytes in reverse, the last two as they are stored.
    EXPECT_EQ(text, "33221100-5544-7766-8899-aabbccddeeff : 7");
    Uuid read;
    EXPECT_TRUE(read.Parse(text));
    EXPECT_EQ(read, uuid);
    for (const char* bad : {"", "33221100-5544-7766-8899-aabbccddeeff", "33221100-5544-7766-8899-aabbccddeef : 7",
                            "3322110-05544-7766-8899-aabbccddeeff : 7", "x3221100-5544-7766-8899-aabbccddeeff : 7",
                            "33221100-5544-7766-8899-aabbccddeeff0 : 7"}) {
        EXPECT_FALSE(read.Parse(bad)) << bad;
        EXPECT_EQ(read, uuid);
    }

    Uuid other;
    ASSERT_TRUE(read.Generate() && other.Generate());
    EXPECT_NE(read, other);
    // The count was 7 from the parse, so Generate has set it back.
    EXPECT_EQ(read.count, 0u);
}

}  // namespace
