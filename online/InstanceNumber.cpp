/*
 * Claims a number by taking a mark named after the program and the number, trying up to 1000 in
 * turn.
 */
#include "online/InstanceNumber.h"

#include "online/TextTools.h"
#include "platform/Error.h"

namespace online {

uint32_t InstanceNumber::Acquire(uint32_t first, const PSString& base) {
    constexpr uint32_t MostTries = 1000;
    if (number) return number;
    if (!base.IsEmpty()) baseName = base;
    if (baseName.IsEmpty()) baseName = ExecutableFileName();
    const uint32_t start = first ? first : 1;
    for (uint32_t tried = start; tried < start + MostTries; tried++) {
        if (mark.Take(PSString::Format("%s_%d", baseName, tried).CString())) return number = tried;
        // If the caller asked for a certain number, a sharing violation ends the search with 0
        // instead of moving on.
        if (first && platform::LastError() == platform::Error::SharingViolation) break;
    }
    return 0;
}

void InstanceNumber::Release() {
    mark.Release();
    number = 0;
    baseName = {};
}

}  // namespace online
