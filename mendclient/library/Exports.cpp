// What the library shows to those who load it by name.

#include "mendclient/MendClient.h"
#include "online/Startup.h"

using namespace online;

// Only the low 16 bits of major and minor count, so a major of 0x00020001 passes as 1. The last
// two numbers are ignored.
extern "C" [[gnu::visibility("default")]] bool IsVersionCompatible(uint32_t major, uint32_t minor, uint32_t, uint32_t) {
    return (major & 0xFFFF) == 1 && (minor & 0xFFFF) == 0;
}

extern "C" [[gnu::visibility("default")]] Result CreateMendClient(void** out, const InterfaceId& id,
                                                                  uint32_t debugFlagsToClear) {
    StartDebugging(debugFlagsToClear);
    StartLogging("MendClient");
    if (!out) return InvalidArgument;
    const bool isStateless = MendConfig().GetString(u"serverprotocol", u"clinet") == u"stateless";
    auto* const client = new MendClient(isStateless ? Protocol::Stateless : Protocol::Clinet);
    if (!client) return OutOfMemory;
    // The client lives on only by a reference that QueryInterface takes; Release gives up the one
    // it was created with.
    const Result result = client->QueryInterface(id, out);
    client->Release();
    return result;
}
