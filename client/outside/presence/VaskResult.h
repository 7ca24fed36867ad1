#pragma once

// What the presence service answers to a request, as the log and as scripts know it.

#include "core/PString.h"
#include "online/Result.h"

namespace vask_result {

inline constexpr online::Result BufferTooSmall = 0xC1120002, Internal = 0xC1120003, NotInited = 0xC1120008,
                                NotTicketed = 0xC112080B, AlreadyTicketed = 0xC112080C, Banned = 0xC1121005,
                                NotAuthenticated = 0xC1121006;

// "QX_E_INVALID_USER". Empty for what is none of the service's own results.
PString NameOf(online::Result result);
// Scripts know errors by these. 0 is success.
uint32_t ErrorNumberOf(online::Result result);

}  // namespace vask_result
