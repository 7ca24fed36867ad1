#pragma once

// Which mistakes in floating-point arithmetic are faults. None is at first: the result is then an infinity, a number
// that is none, or a rounded one.

#include <cstdint>

namespace platform {

namespace float_exception {
constexpr uint32_t Inexact = 0x1;
constexpr uint32_t Underflow = 0x2;
constexpr uint32_t Overflow = 0x4;
constexpr uint32_t DivideByZero = 0x8;
constexpr uint32_t Invalid = 0x10;
constexpr uint32_t Denormal = 0x80000;
}  // namespace float_exception

// Of the calling thread, and of threads that it starts afterwards.
void SetFloatExceptions(bool on, uint32_t exceptions);

}  // namespace platform
