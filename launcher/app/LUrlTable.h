#pragma once

// The addresses that the launcher shows and opens, by number. Its settings fill the table at start-up.

#include <map>

#include "launcher/winlib/TGdiObject.h"
#include "online/PSString.h"
#include "platform/Thread.h"

namespace launcher {

struct LUrlEntry {
    online::PSWideString url;
    online::PSWideString title;  // may be empty
    TIcon icon;
};

class LUrlTable {
public:
    static constexpr int32_t News = 101;
    static constexpr int32_t DefaultSupport = 102;  // stands for every number that is missing

    // The last one of a number wins.
    void RegisterUrl(int32_t id, const online::PSWideString& url, const online::PSWideString& title = {},
                     const TIcon& icon = {});
    const LUrlEntry* FindUrl(int32_t id) const;
    // In the user's own browser. 1 when there is no address, else 0: `opener` then tells whether there is a browser.
    int32_t OpenUrlExternally(int32_t id, platform::WorkerThread& opener) const;

private:
    std::map<int32_t, LUrlEntry> entries;
};

}  // namespace launcher
