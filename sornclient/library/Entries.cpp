/*
 * Exports the library's two plain C functions, one that makes the client and one that checks
 * versions.
 */
#include "sornclient/SornClient.h"

extern "C" {
// Declared from the function types first, so that the definitions below get C names and stay
// visible outside the library.
[[gnu::visibility("default")]] online::CreateSornClientFunction CreateSornClient;
[[gnu::visibility("default")]] online::IsVersionCompatibleFunction IsVersionCompatible;
}

online::Result CreateSornClient(void** out, const online::InterfaceId& id, uint32_t debugFlagsToClear) {
    return online::SornClient::Create(out, id, debugFlagsToClear);
}

bool IsVersionCompatible(uint32_t major, uint32_t minor, uint32_t, uint32_t) {
    return major == 1 && minor == 0;
}
