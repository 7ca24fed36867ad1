/*
 * Exports the C entry, which turns the host's integer into a flag for Create.
 */
#include "talkclient/TalkClient.h"

extern "C" [[gnu::visibility("default")]] CreateTalkClientFunction CreateTalkClient;

bool CreateTalkClient(void** out, int32_t skipCoreStartup, uint32_t debugFlags) {
    return online::TalkClient::Create(out, skipCoreStartup != 0, debugFlags);
}
