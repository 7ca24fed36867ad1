/*
 * Checks that text turns into 32-bit integers and reals with the right value, stopping place and
 * overflow flag. Each row is parsed with a NumberEnd that reports where reading stopped and
 * whether the value was out of range.
 */
#include <cmath>
#include <gtest/gtest.h>

#include "platform/Number.h"

using namespace platform;

TEST(Number, KeepsTo32Bits) {
    const struct {
        const char* text;
        int base;
        int32_t value;
        uint32_t unsignedValue;
        int read;
        bool overflow, unsignedOverflow;
    } cases[] = {
        {"  -12x", 10, -12, 4294967284, 5, false, false},
        {"2147483648", 10, 2147483647, 2147483648, 10, true, false},
        {"4294967296", 10, 2147483647, 4294967295, 10, true, true},
        {"-1", 10, -1, 4294967295, 2, false, false},
        {"-2147483649", 10, -2147483647 - 1, 2147483647, 11, true, false},
        {"99999999999999999999999", 0, 2147483647, 4294967295, 23, true, true},
        {"-99999999999999999999999", 0, -2147483647 - 1, 4294967295, 24, true, true},
        {"0x7fffffff", 0, 2147483647, 2147483647, 10, false, false},
        {"0xg", 0, 0, 0, 1, false, false},
        {"0109", 0, 8, 8, 3, false, false},
        {" z", 10, 0, 0, 0, false, false},
        {"12", 99, 0, 0, 0, false, false},
    };
    // Values out of range stick to the nearest limit. Unsigned parsing accepts a minus and wraps,
    // so -12 gives 4294967296 - 12 = 4294967284, and only a magnitude beyond 32 bits counts as
    // overflow. Base 0 goes by the prefix: 0109 is octal 010, or 8, and stops at the 9.
    for (const auto& one : cases) {
        NumberEnd stop;
        EXPECT_EQ(ParseInt32(one.text, one.base, &stop), one.value) << one.text;
        // Leading blanks count as read, but only if a number follows: "  -12x" gives 5, " z" gives
        // 0.
        EXPECT_EQ(stop.end - one.text, one.read) << one.text;
        EXPECT_EQ(stop.overflow, one.overflow) << one.text;
        EXPECT_EQ(ParseUInt32(one.text, one.base, &stop), one.unsignedValue) << one.text;
        EXPECT_EQ(stop.end - one.text, one.read) << one.text;
        EXPECT_EQ(stop.overflow, one.unsignedOverflow) << one.text;
    }
}

TEST(Number, ReadsReals) {
    const struct {
        const char* text;
        double value;
        int read;
        bool overflow;
    } cases[] = {
        {" +1.5e3,", 1500, 7, false}, {"-.25.5", -0.25, 4, false},    {"1e", 1, 1, false},
        {"0x10", 0, 1, false},        {"1e999", HUGE_VAL, 5, true},   {"-1e-999", 0, 7, false},
        {"5e-324", 5e-324, 6, false}, {"+-1", 0, 0, false},           {"inf", 0, 0, false},
        {".", 0, 0, false},           {"-9e999", -HUGE_VAL, 6, true},
    };
    // An exponent without digits is left unread, and so is the x of a hexadecimal number. A value
    // too small becomes zero without being called an overflow.
    for (const auto& one : cases) {
        NumberEnd stop;
        EXPECT_EQ(ParseDouble(one.text, &stop), one.value) << one.text;
        EXPECT_EQ(stop.end - one.text, one.read) << one.text;
        EXPECT_EQ(stop.overflow, one.overflow) << one.text;
    }
    EXPECT_EQ(ParseFloat("0.1"), 0.1f);
    NumberEnd stop;
    // 1e39 fits a double but not a float, so the range has to be checked for the narrower type.
    EXPECT_EQ(ParseFloat("1e39", &stop), HUGE_VALF);
    EXPECT_TRUE(stop.overflow);
}
