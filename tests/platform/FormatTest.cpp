/*
 * Checks printf-like formatting and scanf-like scanning for narrow and wide text. Both runs a
 * format through the two widths, insists that they agree and hands back the narrow text, which the
 * tests compare with the C library or with fixed results. Arguments carry their types, so a
 * directive that does not fit its argument can be noticed, and the tests rely on this for hostile
 * formats. Scan gets its destinations the same way and reports how many fields it filled.
 */
#include <cstdio>
#include <gtest/gtest.h>
#include <limits>
#include <random>

#include "platform/CodePage.h"
#include "platform/Format.h"

using namespace platform;

namespace {

// What both widths of the formatter make of a format; they have to agree.
template <class... Arguments>
std::string Both(const std::string& format, const Arguments&... arguments) {
    const std::string narrow = Format(format.c_str(), arguments...);

    // A named list keeps the arguments alive for both calls below; a temporary one would be gone
    // after its own line.
    const std::initializer_list<FormatArgument> list{FormatArgument(arguments)...};
    const FormatArguments all(list.begin(), list.size());
    const std::u16string wideFormat = Widen(format);
    // The first call only measures. The second is told one more than the size because the
    // terminator needs a place too, and the string has one behind its last character.
    std::u16string wide(FormatTo(static_cast<char16_t*>(nullptr), 0, wideFormat.c_str(), all), u'\0');
    FormatTo(wide.data(), wide.size() + 1, wideFormat.c_str(), all);
    EXPECT_EQ(Narrow(wide), narrow) << format;
    return narrow;
}

template <class Value>
std::string Printed(const std::string& format, Value value) {
    std::string text(5000, '\0');
    // snprintf returns the length without the terminator. The buffer has ample room: the longest
    // real here, 1.7e308 with 24 decimals, takes 334 characters and a sign.
    text.resize(static_cast<size_t>(std::snprintf(text.data(), text.size(), format.c_str(), value)));
    return text;
}

}  // namespace

TEST(Format, AgreesWithTheCLibrary) {
    const int integers[] = {0, 1, -1, 7, 255, -32769, 1234567890, std::numeric_limits<int>::min()};
    const double reals[] = {0.0,   -0.0, 1.0,    0.5,     2.5,     -3.14159265358979, 65432.1,  1e-5,     123456.789,
                            1e100, 1e15, 5e-324, 1.7e308, 1.0 / 3, 0.03125,           INFINITY, -INFINITY};
    // A fixed seed makes each run try the same formats, so a failure can be repeated.
    std::mt19937 random(1);
    const auto pick = [&random](const std::string& letters) { return letters[random() % letters.size()]; };

    for (int round = 0; round < 6000; round++) {
        // The angle brackets make padding visible on either side.
        std::string field = "<%";
        // Any number of flags may come, repeated or contradictory, as the C library accepts those
        // too.
        while (random() % 2)
            field += pick("-+ #0");
        if (random() % 2) field += std::to_string(random() % 30);
        // One time in four the dot stands alone, which means a precision of zero.
        if (random() % 2) field += "." + (random() % 4 ? std::to_string(random() % 25) : "");

        const std::string sizes[] = {"", "", "h", "hh"};
        const std::string integerFormat = field + sizes[random() % 4] + pick("diuxXo") + ">";
        // Odd rounds take random bits, even rounds one of the edge values above. The reals below
        // alternate in the same way.
        const int integer = round % 2 ? static_cast<int>(random()) : integers[random() % std::size(integers)];
        ASSERT_EQ(Both(integerFormat, integer), Printed(integerFormat, integer)) << integerFormat << " " << integer;

        const std::string realFormat = field + pick("fFeEgGaA") + ">";
        // Scales a random whole number by a power of two from -60 to 19, so that tiny fractions
        // and large values both occur.
        const double real = round % 2 ? std::ldexp(static_cast<double>(random()), static_cast<int>(random() % 80) - 60)
                                      : reals[random() % std::size(reals)];
        ASSERT_EQ(Both(realFormat, real), Printed(realFormat, real)) << realFormat << " " << real;
    }
    // The C library here rounds up to a shorter text.
    EXPECT_EQ(Both("%#.5g %#.3g", 99999.95, 9.999), "1.0000e+05 10.0");
}

TEST(Format, SpeaksItsOwnDialect) {
    // More than 32 bits on purpose: %ld keeps only the lower half, 0x9ABCDEF0, which is
    // -1698898192 when signed, while %I64d and %lld print all of it.
    const int64_t big = 0x123456789ABCDEF0;
    const std::string narrow = "na\xEFve";
    const std::u16string wide = u"caf\u00E9 \u20AC";
    const struct {
        std::string text, expected;
    } cases[] = {
        {Both("%ld %lu %lx", big, int64_t(-1), big), "-1698898192 4294967295 9abcdef0"},
        {Both("%I64d %I64u %016I64X %lld", big, int64_t(-1), 255, -big),
         "1311768467463790320 18446744073709551615 00000000000000FF -1311768467463790320"},
        {Both("%u %hu %02X", int8_t(-1), -1, uint8_t(200)), "4294967295 65535 C8"},
        {Both("%hs %ls %hs", narrow, wide, wide), "na\xEFve caf\xE9 \x80 caf\xE9 \x80"},
        {Both("%8.3hs|%-8.4ls|%.*s", narrow, wide, 2, "abc"), "     na\xEF|caf\xE9    |ab"},
        {Both("%*d|%-*d|%*d|%.*d", 4, 7, 4, 7, -4, 7, -1, 0), "   7|7   |7   |0"},
        {Both("%hc%lc%c%3c", 'a', u'\u20AC', 'b', 'c'),
         "a\x80"
         "b  c"},
        {Both("%p %p", reinterpret_cast<const void*>(0xBEEF), static_cast<const void*>(nullptr)), "0xbeef 0x0"},
        {Both("%s%s", static_cast<const char*>(nullptr), static_cast<const char16_t*>(nullptr)), "(null)(null)"},
    };
    // The argument's own type decides how text is read, so %hs prints a wide string correctly. A
    // negative width from a star means left-justified. A negative precision counts as absent: zero
    // prints as 0, where a precision of 0 would print nothing.
    for (const auto& one : cases)
        EXPECT_EQ(one.text, one.expected);
    EXPECT_EQ(Format("%S %C", u"wide", u'\u20AC'), "wide \x80");
}

// Formats come from data and players, too: they may print nonsense, but touch nothing that was not given.
TEST(Format, SurvivesHostileFormats) {
    // A directive that does not fit prints nothing but still uses up its argument. Here %s takes
    // the 5, so %d finds none left, and %n stores nothing.
    EXPECT_EQ(Both("%s%d%n%f", 5), "");
    EXPECT_EQ(Both("[%d%s%f]", "text", 1.5, 3), "[]");
    // What is no directive is copied as it stands, and so is a percent sign at the very end.
    EXPECT_EQ(Both("100% better, 50% B, 5%"), "100% better, 50% B, 5%");
    // Huge widths and precisions have to be capped, whether written in the format or, as below,
    // passed through a star.
    EXPECT_LT(Both("%999999999d%99999999999999999999.999999999f%.2147483647x", 1, 1e308, 1).size(), 5000u);
    EXPECT_LT(Both("%*d%.*d%.*f", 2147483647, 1, 2147483647, 1, 2147483647, 1.0).size(), 5000u);
    EXPECT_EQ(Both("%.*s", 3, std::string(300, 'x')), "xxx");
}

TEST(Format, MeasuresAndCuts) {
    const FormatArgument arguments[] = {12345, "text"};
    EXPECT_EQ(FormatTo(static_cast<char*>(nullptr), 0, "%d %s", arguments), 10u);
    char out[8] = "zzzzzzz";
    // Five places hold 1234 and the terminator, yet the result is the full length of 10, so a
    // caller can tell that the text was cut.
    EXPECT_EQ(FormatTo(out, 5, "%d %s", arguments), 10u);
    // Compared as 8 raw bytes, to show that nothing behind the fifth was touched.
    EXPECT_EQ(std::string(out, 8), std::string("1234\0zz\0", 8));
    EXPECT_EQ(Format("%300d|%s", 1, std::string(300, 'x')), std::string(299, ' ') + "1|" + std::string(300, 'x'));
}

TEST(Scan, ReadsPlacesOnTheMap) {
    const struct {
        const char16_t *text, *format;
        int fields;
        float first;
        char firstLetter;
        float second;
        char secondLetter;
    } cases[] = {
        {u"12.3N 0.4E", u"%f%hC %f%hC", 4, 12.3f, 'N', 0.4f, 'E'},
        {u" 12.3 N,45e", u"%f%hC, %f%hC", 2, 12.3f, ' ', 0, 0},
        {u"-1.5S,  2E1W", u"%f%hC, %f%hC", 4, -1.5f, 'S', 20, 'W'},
        {u"12.3N", u"%f%hC %f%hC", 2, 12.3f, 'N', 0, 0},
        {u"north", u"%f%hC", 0, 0, 0, 0, 0},
        {u"nan", u"%f%hC", 0, 0, 0, 0, 0},
        {u"  ", u"%f%hC", -1, 0, 0, 0, 0},
    };
    // In 0.4E the E has no digits after it and is left over as the letter, while 2E1W reads as 20
    // and W. %hC does not skip blanks: in the second row it takes the space, and the comma then
    // fails against N. Blank input ends before the first field and gives -1, unlike text that does
    // not match, which gives 0.
    for (const auto& one : cases) {
        float first = 0, second = 0;
        char firstLetter = 0, secondLetter = 0;
        EXPECT_EQ(Scan(one.text, one.format, &first, &firstLetter, &second, &secondLetter), one.fields);
        EXPECT_EQ(first, one.first);
        EXPECT_EQ(firstLetter, one.firstLetter);
        EXPECT_EQ(second, one.second);
        EXPECT_EQ(secondLetter, one.secondLetter);
    }
}

TEST(Scan, KnowsEveryDirective) {
    int a = 0, b = 0, c = 0;
    uint16_t half = 0;
    int64_t big = 0;
    double real = 0;
    char letters[5] = {};
    char text[8], rest[8];
    char16_t wide[8];

    EXPECT_EQ(Scan("1.02.3.0042.b", "%d.%d.%d.%c%c%c%c.%c", &a, &b, &c, &letters[0], &letters[1], &letters[2],
                   &letters[3], &letters[4]),
              8);
    EXPECT_EQ(b, 2);
    EXPECT_EQ(std::string(letters, 5), "0042b");

    // %i goes by the prefix: 0x1F is 31 and 077 is octal 63. %2d counts the sign, so it reads just
    // -1, which becomes 65535 in the 16-bit destination.
    EXPECT_EQ(Scan("0x1F 077 0x1f -12345", "%i%i%x%2d", &a, &b, &c, &half), 4);
    EXPECT_EQ(a, 31);
    EXPECT_EQ(b, 63);
    EXPECT_EQ(c, 31);
    EXPECT_EQ(half, 65535);

    EXPECT_EQ(Scan("-9223372036854775808 65537 2.5e3x", "%I64d %hu %lf", &big, &half, &real), 3);
    EXPECT_EQ(big, std::numeric_limits<int64_t>::min());
    // Only the lower 16 bits are kept: 65537 - 65536 = 1.
    EXPECT_EQ(half, 1);
    EXPECT_EQ(real, 2500);

    // %*s drops a word without counting it. A bracket right after the opening one belongs to the
    // set, as does the last dash. %n stores the characters read so far, 21, and does not count as
    // a field either.
    EXPECT_EQ(Scan("skip key = [a-b] 100%", "%*s %7[a-z] = %[]a-z[-] %d%%%n", std::span(text), std::span(rest), &a, &b),
              3);
    EXPECT_STREQ(text, "key");
    EXPECT_STREQ(rest, "[a-b]");
    EXPECT_EQ(a, 100);
    EXPECT_EQ(b, 21);

    EXPECT_EQ(Scan("caf\xE9 \x80;x", "%ls %[^;]", std::span(wide), std::span(text)), 2);
    EXPECT_EQ(std::u16string(wide), u"caf\u00E9");
    EXPECT_STREQ(text, "\x80");
}

TEST(Scan, WritesOnlyWhatFits) {
    char text[4] = "zzz";
    int number = 7;
    // The word needs eight places with its terminator and has four. It is refused whole, with the
    // buffer left as it was, not cut.
    EXPECT_EQ(Scan("12 toolong", "%d%s", &number, std::span(text)), 1);
    EXPECT_STREQ(text, "zzz");
    // The second %d has no destination, so scanning stops after one field. That field leaves 1 in
    // number, and the two failing calls below must not change it.
    EXPECT_EQ(Scan("1 2", "%d %d", &number), 1);
    EXPECT_EQ(Scan("1.5", "%f", &number), 0);
    EXPECT_EQ(Scan("ab", "%3c", std::span(text)), -1);
    EXPECT_EQ(number, 1);
}
