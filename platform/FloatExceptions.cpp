/*
 * Makes chosen floating-point exceptions of the calling thread fault, or keeps them quiet, by
 * translating the caller's bits into mask bits of the SSE control register.
 */
#include "platform/FloatExceptions.h"

#include <xmmintrin.h>

namespace platform {

void SetFloatExceptions(bool on, uint32_t exceptions) {
    using namespace float_exception;
    static constexpr struct {
        uint32_t exception;
        uint32_t mask;
    } Masks[] = {{Inexact, _MM_MASK_INEXACT},       {Underflow, _MM_MASK_UNDERFLOW}, {Overflow, _MM_MASK_OVERFLOW},
                 {DivideByZero, _MM_MASK_DIV_ZERO}, {Invalid, _MM_MASK_INVALID},     {Denormal, _MM_MASK_DENORM}};
    uint32_t masks = 0;
    for (const auto& [exception, mask] : Masks)
        if (exceptions & exception) masks |= mask;
    // What happened before is no fault afterwards.
    const uint32_t control = _mm_getcsr() & ~_MM_EXCEPT_MASK;
    // A set mask bit silences its exception, so switching on clears bits.
    _mm_setcsr(on ? control & ~masks : control | masks);
}

}  // namespace platform
