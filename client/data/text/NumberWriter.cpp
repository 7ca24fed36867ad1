/*
 * Writes a number by scaling it to a whole number, rounding it and taking its digits from the last
 * to the first. They go into a fixed buffer that fills from its end, with the separators put
 * between them on the way. The sign or the hexadecimal mark is added last, around the finished
 * digits.
 */
#include "client/data/text/NumberWriter.h"

#include <algorithm>
#include <cmath>

namespace {

// Two to the 64th, the first whole number too large for uint64_t; converting it or more would be
// undefined.
constexpr double BeyondUInt64 = 18446744073709551616.0;

// The digits of a whole number, the last first.
class DigitSource {
public:
    DigitSource(double whole, uint32_t numberRadix) : large(whole), radix(numberRadix) { Shrink(); }

    bool IsEmpty() const { return large == 0 && small == 0; }
    uint32_t Next() {
        if (large == 0) {
            const uint64_t digit = small % radix;
            small /= radix;
            return static_cast<uint32_t>(digit);
        }
        // Above the integer range, digits are split off in floating point until the quotient fits.
        const double digit = std::fmod(large, radix);
        large = std::trunc((large - digit) / radix);
        Shrink();
        return static_cast<uint32_t>(digit);
    }

private:
    void Shrink() {
        // Setting large to 0 tells Next to go on with the integer.
        if (large < BeyondUInt64) small = static_cast<uint64_t>(std::exchange(large, 0));
    }

    double large;  // what no integer can hold
    uint64_t small = 0;
    const uint32_t radix;
};

// Characters that are written from the last to the first.
class BackwardsText {
public:
    bool Put(std::u16string_view piece) {
        if (piece.size() > static_cast<size_t>(first - units)) return false;
        first = std::copy_backward(piece.begin(), piece.end(), first);
        return true;
    }
    std::u16string_view View() const { return {first, std::end(units)}; }

private:
    char16_t units[62];
    char16_t* first = std::end(units);
};

// The pattern comes from the data: nothing but "%s" and "%%" means anything in it.
wpstring FillPattern(std::u16string_view pattern, std::u16string_view digits) {
    std::u16string text;
    for (size_t at = 0; at < pattern.size(); at++) {
        const std::u16string_view mark = pattern.substr(at, 2);
        if (mark == u"%s") {
            // Only the first "%s" gets the digits; a later one finds nothing left. Of "%%", one
            // character stays.
            text += std::exchange(digits, {});
        } else {
            text += pattern[at];
        }
        if (mark == u"%s" || mark == u"%%") at++;
    }
    return wpstring(text);
}

}  // namespace

bool WriteNumber(double value, const NumberLayout& layout, const StringTableInfo& language, wpstring& out) {
    constexpr uint32_t MostDecimals = 20;
    const auto decimals = static_cast<int32_t>(layout.decimals);
    // A radix of 1 or less would never use up the number, and each digit needs a character of its
    // own in the language's list.
    if (!std::isfinite(value) || layout.decimals > MostDecimals || layout.radix <= 1 ||
        language.digits.Length() < static_cast<uint32_t>(layout.radix)) {
        return false;
    }

    double unit = 1;
    for (int32_t i = 0; i < decimals; i++)
        unit *= layout.radix;
    const double scaled = std::fabs(value) * unit;
    const double whole = std::floor(scaled);
    // A half rounds away from zero, since the sign is already off: 1.25 with one decimal becomes
    // 12.5, then 13, and is written as 1.3.
    DigitSource digits(scaled - whole < 0.5 ? whole : whole + 1, static_cast<uint32_t>(layout.radix));

    // Places count from the decimal separator.
    BackwardsText text;
    // For 1234.5 with one decimal and groups of three, 5 is at place -1, followed by the decimal
    // separator, then 4, 3, 2 at places 0 to 2, the group separator, and 1.
    for (int32_t place = -decimals, written = 1;; place++, written++) {
        if (!text.Put(language.digits.AsView().substr(digits.Next(), 1))) return false;
        // Place 0 must be reached, so 0.5 keeps a zero before its separator. The minimum counts
        // decimals too, but no separators. Leaving before the group check keeps a separator from
        // standing in front of the number.
        if (place >= 0 && digits.IsEmpty() && written >= layout.minimumDigits) break;
        const bool endsGroup =
            layout.isGrouped && language.groupSize && place >= 0 && (place + 1) % language.groupSize == 0;
        if (endsGroup && !text.Put(language.groupSeparator.AsView())) return false;
        if (place == -1 && !text.Put(language.decimalSeparator.AsView())) return false;
    }

    if (value < 0) {
        out = FillPattern(language.negativePattern.AsView(), text.View());
    } else if (layout.radix == 16) {
        out = wpstring::Concat(u"0x", wpstring(text.View()));
    } else {
        out = wpstring(text.View());
    }
    return true;
}
