// One reader of directives serves printing and scanning, and one code both widths of text. Formats may come from data:
// whatever they ask, only arguments that were given are read, and a field is never padded beyond MostPadding.

#include "platform/Format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <optional>
#include <string_view>

#include "platform/CodePage.h"
#include "platform/Number.h"
#include "platform/Text.h"
#include "platform/TextOutput.h"

namespace platform {

namespace {

// Caps widths and the precision of numbers alike, and sizes the buffer in RealText. The precision
// of a text is not capped by it, since it only shortens.
constexpr size_t MostPadding = 1024;
// Stands for "no limit given". TakeNumber stops at 1000000000, so a number written in a format
// cannot be mistaken for it.
constexpr size_t Unlimited = std::numeric_limits<size_t>::max();

// The size letters between width and conversion, by what they mean.
enum class Size : uint8_t { Plain, Byte, Short, Long, Wide };

template <class Unit>
Size TakeSize(const Unit*& format) {
    // Looking ahead relies on the format's terminating zero: a later unit is read only after the
    // one before it has matched. "hh" gives Byte, "ll" Wide, "I64" Wide, "I32" Long, and a lone
    // "I" Wide.
    switch (*format) {
        case 'h':
        case 'l': {
            const bool isShort = *format == 'h';
            const bool isTwice = format[1] == format[0];
            format += isTwice ? 2 : 1;
            return isTwice ? (isShort ? Size::Byte : Size::Wide) : (isShort ? Size::Short : Size::Long);
        }
        case 'I': {
            const bool is64 = format[1] == '6' && format[2] == '4';
            const bool is32 = format[1] == '3' && format[2] == '2';
            format += is64 || is32 ? 3 : 1;
            return is32 ? Size::Long : Size::Wide;
        }
        case 'w': format++; return Size::Long;
        case 'L':
        case 'j':
        case 't':
        case 'z': format++; return Size::Wide;
        default: return Size::Plain;
    }
}

template <class Unit>
bool IsDecimal(Unit unit) {
    return unit >= '0' && unit <= '9';
}

// A number in a format; one that a text cannot reach stays at the limit.
template <class Unit>
size_t TakeNumber(const Unit*& format) {
    size_t number = 0;
    for (; IsDecimal(*format); format++)
        number = std::min<size_t>(number * 10 + (*format - '0'), 1000000000);
    return number;
}

// --- printing ---

struct Field {
    bool left = false, plus = false, blank = false, alternate = false, zeros = false;
    size_t width = 0;
    // Empty differs from 0: without a precision an integer has at least one digit, a real number
    // six places and a text no limit.
    std::optional<size_t> precision;
    Size size = Size::Plain;
};

// Keeps the low bits that the size names and extends their sign to 64 bits: 255 as Byte becomes
// -1. Plain and Long both mean 32 bits. Printing and scanning share this.
uint64_t CutSigned(uint64_t value, Size size) {
    switch (size) {
        case Size::Byte: return static_cast<uint64_t>(static_cast<int8_t>(value));
        case Size::Short: return static_cast<uint64_t>(static_cast<int16_t>(value));
        case Size::Wide: return value;
        default: return static_cast<uint64_t>(static_cast<int32_t>(value));
    }
}

// As CutSigned, but filled up with zeros: -1 at Plain size becomes 4294967295.
uint64_t CutUnsigned(uint64_t value, Size size) {
    switch (size) {
        case Size::Byte: return static_cast<uint8_t>(value);
        case Size::Short: return static_cast<uint16_t>(value);
        case Size::Wide: return value;
        default: return static_cast<uint32_t>(value);
    }
}

void ToUpperAscii(char* first, char* end) {
    for (; first != end; first++) {
        if (*first >= 'a' && *first <= 'z') *first = static_cast<char>(*first - 32);
    }
}

// What stands before the digits: a sign, "0x".
class Prefix {
public:
    void PutSign(bool isNegative, const Field& field) {
        // A minus goes before the plus flag, and plus before blank, so at most one character is
        // put.
        if (isNegative || field.plus || field.blank) Put(isNegative ? '-' : field.plus ? '+' : ' ');
    }
    void PutBase(char x) {
        Put('0');
        Put(x);
    }
    std::string_view Text() const { return {text, length}; }

private:
    void Put(char c) { text[length++] = c; }

    // Room for the longest case, a sign and "0x" before a hexadecimal real number. Nothing checks
    // the length, so each Put method may be called once at most.
    char text[3];
    size_t length = 0;
};

// The digits of a real number as a directive wants them, without sign.
class RealText {
public:
    // Expects a value without its sign, which the caller puts into a Prefix. The bit 0x20 turns a
    // capital ASCII letter into its small one, so both letters share a branch and the capital
    // matters only at the end.
    RealText(double value, char conversion, const Field& field) {
        const char lower = static_cast<char>(conversion | 0x20);
        // The cap keeps the result within `digits` and within an int: "%.2000f" gives 1024 places.
        const int precision = static_cast<int>(std::min(field.precision.value_or(6), MostPadding));
        if (!std::isfinite(value)) {
            end = std::to_chars(digits, std::end(digits), value).ptr;
        } else if (lower == 'f') {
            Put(value, std::chars_format::fixed, precision);
        } else if (lower == 'e') {
            Put(value, std::chars_format::scientific, precision);
        } else if (lower == 'a' && field.precision) {
            // With a precision the hexadecimal digits are rounded to it; without one, the branch
            // below writes the shortest form that is still exact.
            Put(value, std::chars_format::hex, precision);
        } else if (lower == 'a') {
            end = std::to_chars(digits, std::end(digits), value, std::chars_format::hex).ptr;
        } else if (field.alternate) {
            // A precision of 0 counts as 1 here, because the scientific form is asked for one
            // place less than there are significant digits.
            PutAllSignificant(value, std::max(precision, 1));
        } else {
            Put(value, std::chars_format::general, precision);
        }
        // Infinity and NaN are words and get no point.
        if (field.alternate && std::isfinite(value)) EnsurePoint();
        if (conversion != lower) ToUpperAscii(digits, end);
    }

    std::string_view Text() const { return {digits, static_cast<size_t>(end - digits)}; }

private:
    void Put(double value, std::chars_format format, int precision) {
        end = std::to_chars(digits, std::end(digits), value, format, precision).ptr;
    }

    // "%#g" keeps the zeros that "%g" drops, so the choice between its two forms is made here.
    void PutAllSignificant(double value, int precision) {
        // The exponent is read from the rounded text, since rounding can raise it: 999999.9 at
        // precision 6 becomes "1.00000e+06", and 6 is no longer below the precision, so this form
        // stays. 100000 gives exponent 5 and is written again as fixed with 6 - 1 - 5 = 0 places;
        // EnsurePoint then makes it "100000.".
        Put(value, std::chars_format::scientific, precision - 1);
        const char* exponentText = std::find(digits, end, 'e') + 1;
        int exponent = 0;
        // std::from_chars takes a minus but no plus, so a plus is stepped over.
        std::from_chars(exponentText + (*exponentText == '+'), end, exponent);
        if (exponent >= -4 && exponent < precision) {
            Put(value, std::chars_format::fixed, precision - 1 - exponent);
        }
    }

    void EnsurePoint() {
        if (std::find(digits, end, '.') != end) return;
        // Without an exponent this is `end`, and the point is appended. Otherwise the tail moves
        // up by one: "1e+05" becomes "1.e+05".
        char* const exponent = std::find_if(digits, end, [](char c) { return c == 'e' || c == 'p'; });
        std::copy_backward(exponent, end, end + 1);
        *exponent = '.';
        end++;
    }

    // At worst 309 digits, the point and 1024 places, 1334 in all, which leaves room for the point
    // that EnsurePoint may add.
    char digits[MostPadding + 330];  // the largest number has 309 digits before its point
    char* end;
};

template <class Unit>
class Printer {
public:
    // Arguments are used up strictly in the order of the directives, stars included, and nothing
    // is taken twice.
    Printer(Unit* target, size_t room, FormatArguments arguments) : out(target, room), arguments(arguments) {}

    size_t Print(const Unit* format) {
        while (true) {
            const Unit* literal = format;
            while (*format != 0 && *format != '%')
                format++;
            out.Put(literal, static_cast<size_t>(format - literal));
            if (*format == 0) return out.Length();
            format = PrintDirective(format);
        }
    }

private:
    // `start` is at "%"; answers the place behind the directive. One that is none is printed as it stands.
    const Unit* PrintDirective(const Unit* start) {
        // The parts are read in fixed order: flags, width, precision, size, conversion. Each step
        // leaves `at` on the first unit it did not understand.
        const Unit* at = start + 1;
        Field field;
        while (TakeFlag(*at, field))
            at++;
        TakeWidth(at, field);
        if (*at == '.') TakePrecision(++at, field);
        field.size = TakeSize(at);
        if (!PrintArgument(*at, field)) {
            // The unit at `at` is left for Print, which takes it as literal text, as the next
            // directive or as the end. "%5y" thus prints "%5" here and "y" there, and a format
            // ending in "%5" is not read past its end. Arguments taken by stars stay used up.
            out.Put(start, static_cast<size_t>(at - start));
            return at;
        }
        return at + 1;
    }

    // Flags may come in any order and more than once. A leading zero is taken here and not as part
    // of the width, so "%05d" means zeros and width 5.
    static bool TakeFlag(Unit unit, Field& field) {
        switch (unit) {
            case '-': return field.left = true;
            case '+': return field.plus = true;
            case ' ': return field.blank = true;
            case '#': return field.alternate = true;
            case '0': return field.zeros = true;
            default: return false;
        }
    }

    void TakeWidth(const Unit*& at, Field& field) {
        if (*at == '*') {
            at++;
            // A negative width means its magnitude, set to the left. In 64 bits even the magnitude
            // of the smallest 32-bit number can be had, before it is cut to MostPadding.
            const int64_t width = NextStar();
            if (width < 0) field.left = true;
            field.width = static_cast<size_t>(std::abs(width));
        } else {
            field.width = TakeNumber(at);
        }
        field.width = std::min(field.width, MostPadding);
    }

    void TakePrecision(const Unit*& at, Field& field) {
        if (*at == '*') {
            at++;
            const int64_t precision = NextStar();
            // A negative precision counts as none given.
            if (precision >= 0) field.precision = static_cast<size_t>(precision);
        } else {
            field.precision = TakeNumber(at);
        }
    }

    // Null once the arguments are used up. An argument of the wrong kind is still passed over, so
    // the directives behind it keep theirs.
    const FormatArgument* Next() { return next < arguments.size() ? &arguments[next++] : nullptr; }

    int64_t NextStar() {
        const FormatArgument* argument = Next();
        if (!argument || argument->kind != FormatArgument::Kind::Integer) return 0;
        // A star means an int, so only the low 32 bits count.
        return static_cast<int32_t>(argument->integer);
    }

    // False for a letter that is no conversion.
    bool PrintArgument(Unit conversion, const Field& field) {
        switch (conversion) {
            case '%': out.Put('%'); return true;
            // Nothing is written through the argument; it is only skipped, to keep the following
            // ones in step.
            case 'n': Next(); return true;
            case 'd':
            case 'i':
            case 'u':
            case 'x':
            case 'X':
            case 'o':
            case 'p': PrintInteger(static_cast<char>(conversion), field); return true;
            case 'a':
            case 'A':
            case 'e':
            case 'E':
            case 'f':
            case 'F':
            case 'g':
            case 'G': PrintReal(static_cast<char>(conversion), field); return true;
            case 'c':
            case 'C': PrintCharacter(IsWide(field.size, conversion == 'c'), field); return true;
            case 's':
            // The letter and size do not matter for texts, because the argument's kind tells its
            // width.
            case 'S': PrintText(field); return true;
            default: return false;
        }
    }

    // Whether a directive means 16-bit text: its size tells, or else its letter, small for the format's own width.
    static bool IsWide(Size size, bool isOwnWidth) {
        // For an 8-bit format "%c" compares true with false and is narrow, while "%C" compares
        // false with false and is wide. In a 16-bit format it is the other way round.
        if (size == Size::Plain) return isOwnWidth == (sizeof(Unit) == sizeof(char16_t));
        return size == Size::Long || size == Size::Wide;
    }

    void PrintInteger(char conversion, const Field& field) {
        const FormatArgument* argument = Next();
        // With no argument, or one of another kind, the directive prints nothing, not even its
        // padding, but still counts as understood.
        if (!argument) return;
        const bool isPointer = argument->kind == FormatArgument::Kind::Pointer;
        if (!isPointer && argument->kind != FormatArgument::Kind::Integer) return;

        const bool isSigned = conversion == 'd' || conversion == 'i';
        const int base = isSigned || conversion == 'u' ? 10 : conversion == 'o' ? 8 : 16;
        // A "%p" is not cut to 32 bits, whatever size letter stands before it.
        const Size size = conversion == 'p' ? Size::Wide : field.size;
        uint64_t value = isPointer ? reinterpret_cast<uintptr_t>(argument->pointer) : argument->integer;
        value = isSigned ? CutSigned(value, size) : CutUnsigned(value, size);
        const bool isNegative = isSigned && static_cast<int64_t>(value) < 0;
        // Negating as unsigned also works for the smallest 64-bit number, whose magnitude does not
        // fit the signed type.
        if (isNegative) value = 0 - value;

        Prefix prefix;
        if (isSigned) prefix.PutSign(isNegative, field);
        // "%p" has its "0x" even for null, which prints as "0x0", whereas "%#x" of 0 is a plain
        // "0".
        if (conversion == 'p' || (base == 16 && field.alternate && value != 0)) {
            prefix.PutBase(conversion == 'X' ? 'X' : 'x');
        }

        // Octal is the longest: 64 bits need 22 digits.
        char digits[24];
        size_t precision = std::min(field.precision.value_or(1), MostPadding);
        // Zero yields no digits of its own. The default precision of 1 then supplies the one "0",
        // and "%.0d" of 0 prints no digit.
        char* const end = value == 0 ? digits : std::to_chars(digits, std::end(digits), value, base).ptr;
        if (conversion == 'X') ToUpperAscii(digits, end);
        const size_t count = static_cast<size_t>(end - digits);
        // "%#o" promises a leading zero and gets it through the precision: 8 is "10", so 3 digits
        // are asked for and "010" comes out. If the precision already brings zeros, none is added.
        if (base == 8 && field.alternate) precision = std::max(precision, count + 1);
        // A given precision switches the zero flag off: "%08.3d" of 5 is "005" behind five blanks.
        PutNumber(field, field.zeros && !field.precision, prefix, precision > count ? precision - count : 0,
                  {digits, count});
    }

    void PrintReal(char conversion, const Field& field) {
        const FormatArgument* argument = Next();
        if (!argument || argument->kind != FormatArgument::Kind::Real) return;
        const bool isFinite = std::isfinite(argument->real);
        Prefix prefix;
        // The sign bit is asked, not a comparison with 0, so negative zero keeps its minus.
        prefix.PutSign(std::signbit(argument->real), field);
        // std::to_chars writes hexadecimal without "0x", so the prefix brings it.
        if (isFinite && (conversion == 'a' || conversion == 'A')) prefix.PutBase(conversion == 'a' ? 'x' : 'X');
        // Infinity and NaN are padded with blanks even under the zero flag. The temporary RealText
        // owns the digits and lives until PutNumber has returned.
        PutNumber(field, field.zeros && isFinite, prefix, 0,
                  RealText(std::abs(argument->real), conversion, field).Text());
    }

    // Blanks or zeros up to the width, and between them sign or prefix, the precision's zeros and the digits.
    void PutNumber(const Field& field, bool padWithZeros, const Prefix& prefix, size_t zeros, std::string_view digits) {
        // For "%+06d" of 42 the length is 1 + 0 + 2 = 3 and the padding 3. It joins `zeros`,
        // behind the sign, and gives "+00042". With the left flag the zero flag has no effect and
        // blanks follow the digits.
        const size_t length = prefix.Text().size() + zeros + digits.size();
        const size_t padding = field.width > length ? field.width - length : 0;
        if (padWithZeros && !field.left) {
            zeros += padding;
        } else if (!field.left) {
            out.Fill(' ', padding);
        }
        out.Put(prefix.Text().data(), prefix.Text().size());
        out.Fill('0', zeros);
        out.Put(digits.data(), digits.size());
        if (field.left) out.Fill(' ', padding);
    }

    void PrintCharacter(bool isWide, const Field& field) {
        const FormatArgument* argument = Next();
        if (!argument || argument->kind != FormatArgument::Kind::Integer) return;
        // The view has length 1 whatever the character is, so a zero character is put out as well.
        // A precision does not apply to characters.
        if (isWide) {
            const auto character = static_cast<char16_t>(argument->integer);
            PutText(field, std::u16string_view(&character, 1), Unlimited);
        } else {
            const auto character = static_cast<char>(argument->integer);
            PutText(field, std::string_view(&character, 1), Unlimited);
        }
    }

    void PrintText(const Field& field) {
        const FormatArgument* argument = Next();
        if (!argument) return;
        const size_t most = field.precision.value_or(Unlimited);
        if (argument->kind == FormatArgument::Kind::NarrowText) {
            PutText(field, Bounded(argument->narrow ? argument->narrow : "(null)", most), most);
        } else if (argument->kind == FormatArgument::Kind::WideText) {
            PutText(field, Bounded(argument->wide ? argument->wide : u"(null)", most), most);
        }
    }

    // With a precision the text need not be ended.
    template <class Source>
    static std::basic_string_view<Source> Bounded(const Source* text, size_t most) {
        if (most == Unlimited) return text;
        size_t length = 0;
        // The count is tested before the unit is read, so nothing at or behind `most` is touched.
        while (length < most && text[length] != 0)
            length++;
        return {text, length};
    }

    template <class Source>
    void PutText(const Field& field, std::basic_string_view<Source> text, size_t most) {
        // Padding is done only in this branch, after any conversion, so the width counts units of
        // the output. The other two branches convert and come back here.
        if constexpr (std::is_same_v<Source, Unit>) {
            const size_t padding = field.width > text.size() ? field.width - text.size() : 0;
            if (!field.left) out.Fill(' ', padding);
            out.Put(text.data(), text.size());
            if (field.left) out.Fill(' ', padding);
        } else if constexpr (std::is_same_v<Unit, char16_t>) {
            const std::u16string wide = Widen(text);
            PutText(field, std::u16string_view(wide), most);
        } else {
            // The precision counts bytes and cuts no character in two.
            std::string narrow = Narrow(text);
            // An excess of 5 bytes drops (5 + 3) / 4 = 2 units, and one of 1 byte still drops 1,
            // so each round shortens the text. Converting again after each cut is what keeps the
            // bytes whole characters.
            while (narrow.size() > most) {
                text.remove_suffix((narrow.size() - most + 3) / 4);
                narrow = Narrow(text);
            }
            PutText(field, std::string_view(narrow), most);
        }
    }

    TextOutput<Unit> out;
    FormatArguments arguments;
    size_t next = 0;
};

template <class Unit>
size_t PrintTo(Unit* out, size_t room, const Unit* format, FormatArguments arguments) {
    // One unit is kept back for the terminating zero. With no room at all, nothing is written, not
    // even that.
    const size_t length = Printer<Unit>(out, room > 0 ? room - 1 : 0, arguments).Print(format);
    // The length may not serve as index unchecked: with room 4 and length 5, the zero goes to
    // index 3. The answer does not count the zero.
    if (room > 0) out[std::min(length, room - 1)] = 0;
    return length;
}

// --- scanning ---

template <class Unit>
class Scanner {
public:
    // `text` must end in a zero, which is how the end is recognized everywhere below.
    Scanner(const Unit* text, std::span<const ScanTarget> targets) : start(text), at(text), targets(targets) {}

    int Scan(const Unit* format) {
        while (*format != 0) {
            if (IsSpace(*format)) {
                // A space in the format matches any run of spaces in the text, an empty one
                // included.
                SkipSpaces();
                format++;
            } else if (*format != '%') {
                // A literal unit must match exactly. At the end of the text this can mean -1,
                // elsewhere it answers what was stored so far.
                if (*at != *format) return Stop(*at == 0);
                at++, format++;
            } else if (!ScanDirective(++format)) {
                return Stop(isAtEnd);
            }
        }
        return stored;
    }

private:
    struct Directive {
        bool isStored = true;
        size_t width = 0;  // 0: none given
        Size size = Size::Plain;
    };

    // The answer is -1 only if the text ended before any conversion succeeded. One with a star
    // counts as success without being stored: "%*d%d" on "5" answers 0.
    int Stop(bool atEnd) const { return atEnd && !hasConverted ? -1 : stored; }

    void SkipSpaces() {
        while (IsSpace(*at))
            at++;
    }

    bool ScanDirective(const Unit*& format) {
        Directive directive;
        if (*format == '*') {
            directive.isStored = false;
            format++;
        }
        directive.width = TakeNumber(format);
        directive.size = TakeSize(format);
        const Unit conversion = *format;
        // `format` stays on the terminating zero, so an unfinished directive does not lead past
        // it.
        if (conversion == 0) return false;
        format++;

        // Handled before the test for the end of the text, since a position can be stored there,
        // too. It does not add to the count that Scan answers.
        if (conversion == 'n') return !directive.isStored || StoreInteger(static_cast<uint64_t>(at - start));
        // Characters and sets take spaces as they come; the other directives pass over them.
        if (conversion != 'c' && conversion != 'C' && conversion != '[') SkipSpaces();
        // Scan needs this to tell a text that has ended from one that does not match.
        isAtEnd = *at == 0;
        if (isAtEnd) return false;
        if (conversion == '%') return *at++ == '%';
        if (!Convert(conversion, format, directive)) return false;
        hasConverted = true;
        stored += directive.isStored;
        return true;
    }

    bool Convert(Unit conversion, const Unit*& format, const Directive& directive) {
        switch (conversion) {
            // The base and the cut are all that sets the integer conversions apart. Base 0 for
            // "%i" lets strtoull choose by the text: "0x10" is 16, "010" is 8 and "10" is 10.
            case 'd': return ScanInteger(10, CutSigned, directive);
            case 'i': return ScanInteger(0, CutSigned, directive);
            case 'u': return ScanInteger(10, CutUnsigned, directive);
            case 'x':
            case 'X':
            case 'p': return ScanInteger(16, CutUnsigned, directive);
            case 'o': return ScanInteger(8, CutUnsigned, directive);
            case 'a':
            case 'A':
            case 'e':
            case 'E':
            case 'f':
            case 'F':
            case 'g':
            case 'G': return ScanReal(directive);
            case 's':
            case 'S': return ScanText(directive, true, [](Unit unit) { return !IsSpace(unit); });
            case 'c':
            case 'C': return ScanCharacters(directive);
            case '[': return ScanSet(format, directive);
            default: return false;
        }
    }

    // What may belong to a number, as 8-bit text for the number parsers.
    std::string Token(const Directive& directive) const {
        const size_t most = directive.width ? directive.width : Unlimited;
        std::string token;
        for (const Unit* unit = at; token.size() < most; unit++) {
            // Deliberately wide: the number parser decides how much of it is a number. Everything
            // admitted is a single ASCII unit, so an offset in the token is the same offset in the
            // text. The terminating zero does not belong and ends the loop.
            const bool belongs = IsDecimal(*unit) || (*unit >= 'a' && *unit <= 'z') || (*unit >= 'A' && *unit <= 'Z') ||
                                 *unit == '+' || *unit == '-' || *unit == '.';
            if (!belongs) break;
            token.push_back(static_cast<char>(*unit));
        }
        return token;
    }

    bool ScanInteger(int base, uint64_t (*cut)(uint64_t, Size), const Directive& directive) {
        const std::string token = Token(directive);
        char* end = nullptr;
        const uint64_t value = std::strtoull(token.c_str(), &end, base);
        // Without any digits used, `at` stays where it was and the scan ends.
        if (end == token.c_str()) return false;
        // Only what the parser used is passed over: "12abc" under "%d" moves by 2 and leaves "abc"
        // to the next directive.
        at += end - token.c_str();
        return !directive.isStored || StoreInteger(cut(value, directive.size));
    }

    bool ScanReal(const Directive& directive) {
        const std::string token = Token(directive);
        NumberEnd stop;
        const double value = ParseDouble(token.c_str(), &stop);
        if (stop.end == token.c_str()) return false;
        at += stop.end - token.c_str();
        if (!directive.isStored) return true;
        const ScanTarget* target = Next();
        if (!target) return false;
        // The target's kind, not the size letter, tells float from double. A float is parsed from
        // the text anew and not rounded from the double.
        if (target->kind == ScanTarget::Kind::Float) return Write(*target, ParseFloat(token.c_str()));
        return target->kind == ScanTarget::Kind::Double && Write(*target, value);
    }

    bool ScanCharacters(const Directive& directive) {
        // Without a width one character is meant. With one, exactly that many are needed: "%3c" on
        // "ab" fails as the end of the text. No terminating zero is stored.
        const size_t count = std::max<size_t>(directive.width, 1);
        const Unit* first = at;
        while (static_cast<size_t>(at - first) < count && *at != 0)
            at++;
        isAtEnd = static_cast<size_t>(at - first) < count;
        if (isAtEnd) return false;
        return !directive.isStored || StoreText({first, count}, false);
    }

    template <class Belongs>
    bool ScanText(const Directive& directive, bool isEnded, Belongs&& belongs) {
        const size_t most = directive.width ? directive.width : Unlimited;
        const Unit* first = at;
        // The test for zero must come first, because an excluding set such as "[^,]" would accept
        // the zero and run past the end.
        while (*at != 0 && static_cast<size_t>(at - first) < most && belongs(*at))
            at++;
        // An empty match is a failure and stores nothing, not even an empty text.
        if (at == first) return false;
        return !directive.isStored || StoreText({first, static_cast<size_t>(at - first)}, isEnded);
    }

    // `format` is behind "[" and is moved behind "]", which belongs to the set when it comes first.
    bool ScanSet(const Unit*& format, const Directive& directive) {
        const bool excludes = *format == '^';
        format += excludes;
        const Unit* const set = format;
        // In "[]a]" the first "]" is stepped over here, so the set is "]a".
        if (*format == ']') format++;
        while (*format != 0 && *format != ']')
            format++;
        const Unit* const end = format;
        // A set that is not closed reaches to the end of the format, and its terminating zero is
        // not passed.
        if (*format != 0) format++;
        return ScanText(directive, true, [=](Unit unit) { return IsInSet(unit, set, end) != excludes; });
    }

    static bool IsInSet(Unit unit, const Unit* set, const Unit* end) {
        for (; set != end; set++) {
            // A "-" makes a range only with a unit on either side within the set; in "a-" it
            // stands for itself. A range takes three units, two skipped here and one by the loop.
            // One written backwards, as "z-a", matches nothing.
            if (set + 2 < end && set[1] == '-') {
                if (unit >= set[0] && unit <= set[2]) return true;
                set += 2;
            } else if (unit == *set) {
                return true;
            }
        }
        return false;
    }

    // Unlike in printing, a missing target makes the directive fail and so ends the scan.
    const ScanTarget* Next() { return next < targets.size() ? &targets[next++] : nullptr; }

    template <class Value>
    static bool Write(const ScanTarget& target, Value value) {
        // Copying bytes asks no alignment of the target. The size comes from `Value`, so callers
        // must choose the type by the target's kind.
        std::memcpy(target.target, &value, sizeof(value));
        return true;
    }

    bool StoreInteger(uint64_t value) {
        const ScanTarget* target = Next();
        if (!target) return false;
        // The value comes cut to the directive's size, but the target's kind decides how many
        // bytes are written: 300 from "%d" into an Int8 is stored as 44.
        switch (target->kind) {
            case ScanTarget::Kind::Int8: return Write(*target, static_cast<uint8_t>(value));
            case ScanTarget::Kind::Int16: return Write(*target, static_cast<uint16_t>(value));
            case ScanTarget::Kind::Int32: return Write(*target, static_cast<uint32_t>(value));
            case ScanTarget::Kind::Int64: return Write(*target, value);
            default: return false;
        }
    }

    bool StoreText(std::basic_string_view<Unit> text, bool isEnded) {
        const ScanTarget* target = Next();
        if (!target) return false;
        switch (target->kind) {
            case ScanTarget::Kind::NarrowText: return StoreUnits<char>(*target, text, isEnded);
            case ScanTarget::Kind::WideText: return StoreUnits<char16_t>(*target, text, isEnded);
            // A lone integer takes a text of one unit. This serves "%c"; a "%s" fails here, since
            // its terminating zero needs a second unit.
            case ScanTarget::Kind::Int8:
                return StoreUnits<char>({std::span(static_cast<char*>(target->target), 1)}, text, isEnded);
            case ScanTarget::Kind::Int16:
                return StoreUnits<char16_t>({std::span(static_cast<char16_t*>(target->target), 1)}, text, isEnded);
            default: return false;
        }
    }

    // A text without room for it counts as not scanned.
    template <class Stored>
    static bool StoreUnits(const ScanTarget& target, std::basic_string_view<Unit> text, bool isEnded) {
        if constexpr (std::is_same_v<Stored, Unit>) {
            // `isEnded` adds one for the terminating zero: "abc" needs room for 4 under "%s" and
            // for 3 under "%3c".
            if (text.size() + isEnded > target.room) return false;
            auto* units = static_cast<Stored*>(target.target);
            std::copy_n(text.data(), text.size(), units);
            if (isEnded) units[text.size()] = 0;
            return true;
        } else if constexpr (std::is_same_v<Stored, char>) {
            // The room is checked after the conversion, in units of the target, because the
            // converted text may differ in length.
            return Scanner<char>::template StoreUnits<char>(target, Narrow(text), isEnded);
        } else {
            return Scanner<char16_t>::template StoreUnits<char16_t>(target, Widen(text), isEnded);
        }
    }

    // The two widths call each other's private StoreUnits.
    template <class Other>
    friend class Scanner;

    // Kept for "%n", which stores the distance from here to `at`.
    const Unit* start;
    const Unit* at;
    std::span<const ScanTarget> targets;
    size_t next = 0;
    // Counts conversions that reached a target, without "%n" and those with a star.
    int stored = 0;
    bool hasConverted = false;
    bool isAtEnd = false;  // the last directive failed because the text had ended
};

}  // namespace

size_t FormatTo(char* out, size_t room, const char* format, FormatArguments arguments) {
    return PrintTo(out, room, format, arguments);
}

size_t FormatTo(char16_t* out, size_t room, const char16_t* format, FormatArguments arguments) {
    return PrintTo(out, room, format, arguments);
}

int ScanFrom(const char* text, const char* format, std::span<const ScanTarget> targets) {
    return Scanner<char>(text, targets).Scan(format);
}

int ScanFrom(const char16_t* text, const char16_t* format, std::span<const ScanTarget> targets) {
    return Scanner<char16_t>(text, targets).Scan(format);
}

}  // namespace platform
