// What scripts calculate with: functions of numbers, chance, and the clocks.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "client/script/NativeCall.h"
#include "core/CalendarTime.h"
#include "core/GameClock.h"
#include "core/Random.h"

namespace {

// The parameter's type picks the double version among the overloads of the standard functions.
// Angles are therefore in radians, and Ceil and Floor answer a double.
template <double (*function)(double)>
constexpr NativeFunction Of = Native<[](StaticReceiver, double x) { return function(x); }>;

// If either floating-point number is NaN the comparison fails and a is answered, so the order of
// arguments matters then. Larger does the same.
template <class T>
constexpr NativeFunction Smaller = Native<[](StaticReceiver, T a, T b) { return std::min(a, b); }>;
template <class T>
constexpr NativeFunction Larger = Native<[](StaticReceiver, T a, T b) { return std::max(a, b); }>;

// The lowest number has no counterpart, and stays.
template <class T>
constexpr NativeFunction Magnitude = Native<[](StaticReceiver, T x) {
    // Negating the lowest number as a signed one would overflow, which is undefined; unsigned
    // numbers wrap. For -5 as 32 bits, 0 - 0xFFFFFFFB is 5, while 0x80000000 gives itself again.
    const auto bits = static_cast<std::make_unsigned_t<T>>(x);
    return static_cast<T>(x < 0 ? 0 - bits : bits);
}>;

constexpr NativeMethod MathMethods[] = {
    {1, "Sin", Of<std::sin>},
    {2, "Cos", Of<std::cos>},
    {3, "Tan", Of<std::tan>},
    {4, "Acos", Of<std::acos>},
    {5, "Asin", Of<std::asin>},
    {6, "Atan", Of<std::atan>},
    {7, "Ceil", Of<std::ceil>},
    {8, "Floor", Of<std::floor>},
    {9, "AbsInt", Magnitude<int32_t>},
    {10, "Abs", Of<std::fabs>},
    {11, "Log", Of<std::log>},
    {12, "Log10", Of<std::log10>},
    {13, "Exp", Of<std::exp>},
    {14, "Pow", Native<[](StaticReceiver, double x, double y) { return std::pow(x, y); }>},
    {15, "Sqrt", Of<std::sqrt>},
    // From -1 to 1 over half a turn. Where a way of x and y leads, only Heading tells.
    {16, "AtanRatio", Native<[](StaticReceiver, double x, double y) {
         // For x = 1 and y = 1 the arc tangent is a quarter of pi, which becomes 0.5. Both at -1
         // give 0.5 as well, since the quotient loses the signs. An x of 0 is caught before the
         // division and gives 0 whatever y is.
         return x == 0 ? 0.0 : std::atan(y / x) * 2 * std::numbers::inv_pi;
     }>},
    {17, "Fmod", Native<[](StaticReceiver, double x, double y) { return std::fmod(x, y); }>},
    {18, "Min", Smaller<double>},
    {19, "Max", Larger<double>},
    {20, "MinInt", Smaller<int32_t>},
    {21, "MaxInt", Larger<int32_t>},
    {22, "AbsInt64", Magnitude<int64_t>},
    {23, "MinFloat", Smaller<float>},
    {24, "MaxFloat", Larger<float>},
    {25, "MinInt64", Smaller<int64_t>},
    {26, "MaxInt64", Larger<int64_t>},
    {27, "MinUInt64", Smaller<uint64_t>},
    {28, "MaxUInt64", Larger<uint64_t>},
};

// What lies outside is drawn once more, and then it is the mean.
float NormalWithin(float low, float high, float mean, float deviation) {
    // A deviation of 0 asks for one that puts high two deviations above the mean: a high of 10 and
    // a mean of 6 give 2. The low end has no part in it.
    if (deviation == 0) deviation = (high - mean) * 0.5f;
    for (int draw = 0; draw < 2; draw++) {
        const auto value = static_cast<float>(RandomNormal(mean, deviation));
        // Both ends belong to the range.
        if (low <= value && value <= high) return value;
    }
    // Answered as it is, without being held against low and high.
    return mean;
}

constexpr NativeMethod RandomMethods[] = {
    {1, "RollPercent", Native<[](StaticReceiver) { return RandomPercent(); }>},
    {2, "RandomFloat", Native<[](StaticReceiver, float low, float high) { return RandomFloat(low, high); }>},
    {3, "RandomInt", Native<[](StaticReceiver, int32_t low, int32_t high) { return RandomInt(low, high); }>},
    {4, "RandomNormal", Native<[](StaticReceiver, float mean, float deviation) {
         return static_cast<float>(RandomNormal(mean, deviation));
     }>},
    {5, "RandomNormalBounded",
     Native<[](StaticReceiver, float low, float high, float mean) { return NormalWithin(low, high, mean, 0); }>},
    {6, "RandomNormalBoundedDev", Native<[](StaticReceiver, float low, float high, float mean, float deviation) {
         // A deviation of 0 from the script gives the same as RandomNormalBounded.
         return NormalWithin(low, high, mean, deviation);
     }>},
};

// The first two pass on the game clock's own type of number, and GameTimeNow adds the clock's
// offset to it. The wall clock's seconds are cut to a 32-bit int for scripts.
constexpr NativeMethod TimeMethods[] = {
    {1, "GameTimeNow", Native<[](StaticReceiver) { return GameClock::Now() + GameClock::Offset(); }>},
    {2, "FrameTime", Native<[](StaticReceiver) { return GameClock::GameTime(); }>},
    {3, "WallClockSeconds", Native<[](StaticReceiver) { return static_cast<int32_t>(TimeNowSeconds()); }>},
};

const NativeType ScriptMath(68, "ScriptMath", MathMethods);
const NativeType ScriptRandom(95, "ScriptRandom", RandomMethods);
const NativeType ScriptTime(108, "ScriptTime", TimeMethods);

}  // namespace
