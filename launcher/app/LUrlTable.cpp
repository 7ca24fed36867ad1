/*
 * Keeps addresses by number and lets DefaultSupport answer for numbers that are not registered.
 */
#include "launcher/app/LUrlTable.h"

#include "platform/Browser.h"
#include "platform/CodePage.h"

namespace launcher {

void LUrlTable::RegisterUrl(int32_t id, const online::PSWideString& url, const online::PSWideString& title,
                            const TIcon& icon) {
    entries.insert_or_assign(id, LUrlEntry{url, title, icon});
}

const LUrlEntry* LUrlTable::FindUrl(int32_t id) const {
    auto found = entries.find(id);
    if (found == entries.end()) found = entries.find(DefaultSupport);
    // Null only when the default is missing too. The pointer leads into the map, so registering
    // the same number again changes what it shows.
    return found == entries.end() ? nullptr : &found->second;
}

int32_t LUrlTable::OpenUrlExternally(int32_t id, platform::WorkerThread& opener) const {
    const LUrlEntry* const entry = FindUrl(id);
    return entry && platform::StartOpener(platform::ToUtf8(entry->url), opener) ? 0 : 1;
}

}  // namespace launcher
