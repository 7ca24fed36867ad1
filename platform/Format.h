#pragma once

// Formatting and scanning in the dialect that the client's texts are written in.
//
//   %d %i %u %x %X %o %c   32 bits unless a size says otherwise; %ld and %lu have 32 bits as well
//   %I64d %I64u %I64x %lld 64 bits            %hd 16 bits
//   %s %c                  text and characters of the width of the format itself
//   %hs %hc, %ls %lc       8-bit, 16-bit text whatever the format's width (%S and %C: the other width)
//   %f %e %g %a %p %%      as in C, always with "." for the decimal point
//   flags, width, precision and "*" as in C; %n writes nothing
//
// Arguments carry their types, so a format that comes from data can print a wrong text but never read wild memory: a
// missing or unfitting argument prints as nothing, what is no directive as it stands ("50% better"), and no width pads
// beyond 1024 units. Texts of either width fit every text directive.

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <type_traits>

namespace platform {

class FormatArgument {
public:
    enum class Kind : uint8_t { Integer, Real, NarrowText, WideText, Pointer };

    template <class T>
    requires std::integral<T> || std::is_enum_v<T>
    constexpr FormatArgument(T value) : kind(Kind::Integer), integer(static_cast<uint64_t>(value)) {}
    constexpr FormatArgument(double value) : kind(Kind::Real), real(value) {}
    constexpr FormatArgument(const char* value) : kind(Kind::NarrowText), narrow(value) {}
    constexpr FormatArgument(const char16_t* value) : kind(Kind::WideText), wide(value) {}
    constexpr FormatArgument(const void* value) : kind(Kind::Pointer), pointer(value) {}
    FormatArgument(const std::string& value) : FormatArgument(value.c_str()) {}
    FormatArgument(const std::u16string& value) : FormatArgument(value.c_str()) {}
    // Any string class that answers its characters by Text().
    template <class T>
    requires requires(const T& value) { value.Text()[0]; }
    FormatArgument(const T& value) : FormatArgument(value.Text()) {}

    Kind kind;
    union {
        uint64_t integer;  // sign-extended from the argument's own type
        double real;
        const char* narrow;
        const char16_t* wide;
        const void* pointer;
    };
};

using FormatArguments = std::span<const FormatArgument>;

// Writes at most `room` units, the ending zero included, and answers the length of the whole text without it. So `room`
// 0 measures.
size_t FormatTo(char* out, size_t room, const char* format, FormatArguments arguments);
size_t FormatTo(char16_t* out, size_t room, const char16_t* format, FormatArguments arguments);

template <class... Arguments>
std::string Format(const char* format, const Arguments&... arguments) {
    const std::initializer_list<FormatArgument> list{FormatArgument(arguments)...};
    const FormatArguments all(list.begin(), list.size());
    char buffer[256];
    const size_t length = FormatTo(buffer, sizeof(buffer), format, all);
    if (length < sizeof(buffer)) return std::string(buffer, length);
    std::string text(length, '\0');
    FormatTo(text.data(), length + 1, format, all);
    return text;
}

// Where a scanned value goes. %s, %c and %[ need a text target with its room in units.
class ScanTarget {
public:
    enum class Kind : uint8_t { Int8, Int16, Int32, Int64, Float, Double, NarrowText, WideText };

    template <std::integral T>
    requires(sizeof(T) > 1) constexpr ScanTarget(T* value)
        : kind(sizeof(T) == 2   ? Kind::Int16
               : sizeof(T) == 4 ? Kind::Int32
                                : Kind::Int64),
          target(value) {}
    constexpr ScanTarget(char* value) : kind(Kind::NarrowText), target(value), room(1) {}
    constexpr ScanTarget(unsigned char* value) : kind(Kind::Int8), target(value) {}
    constexpr ScanTarget(float* value) : kind(Kind::Float), target(value) {}
    constexpr ScanTarget(double* value) : kind(Kind::Double), target(value) {}
    constexpr ScanTarget(std::span<char> text) : kind(Kind::NarrowText), target(text.data()), room(text.size()) {}
    constexpr ScanTarget(std::span<char16_t> text) : kind(Kind::WideText), target(text.data()), room(text.size()) {}

    Kind kind;
    void* target;
    size_t room = 0;
};

// The number of values stored; -1 when the text ends before the first. "%hC" takes one 8-bit character. A text that
// does not fit its target ends the scan. A real number takes what makes a number, so "0.4E" leaves the E to the next
// directive.
int ScanFrom(const char* text, const char* format, std::span<const ScanTarget> targets);
int ScanFrom(const char16_t* text, const char16_t* format, std::span<const ScanTarget> targets);

template <class Unit, class... Targets>
int Scan(const Unit* text, const std::type_identity_t<Unit>* format, Targets... targets) {
    const std::initializer_list<ScanTarget> list{ScanTarget(targets)...};
    return ScanFrom(text, format, std::span<const ScanTarget>(list.begin(), list.size()));
}

}  // namespace platform
