#pragma once

// Fetches a new launcher when this one is too old to be told how by the patch service. A list on a server of its own
// names the files, "URL name" a line; they come into the folder from which a self-patch puts them into place.
//
// What comes is run, so it must come from the right server: by https, unless the settings name another way.

#include <atomic>
#include <string>
#include <vector>

#include "online/FilePath.h"
#include "online/Result.h"
#include "platform/Http.h"
#include "platform/Thread.h"

namespace launcher {

class PatchFallback {
public:
    // `server` may begin with a protocol; the list lies below it.
    PatchFallback(std::string server, const std::u16string& product, const std::u16string& language);
    ~PatchFallback();

    // On a thread of its own.
    [[nodiscard]] bool Start();
    bool IsDone() { return worker.Wait(0); }
    // After that: has a self-patch begin when this program ends.
    online::Result Finish() const;

    struct Entry {
        std::string url;
        online::PSWideString name;
    };
    // False when a name leads out of the folder, or there is nothing.
    [[nodiscard]] static bool ReadList(std::string_view text, std::vector<Entry>& entries);

private:
    online::Result Download();
    online::Result Fetch(const std::string& url, platform::HttpReceiver& receiver);

    const std::string listUrl;
    const online::FilePath patches{u"./Patches"};
    std::vector<Entry> entries;
    online::Result result = online::Unexpected;
    platform::HttpClient client{"Orvelle PatchFallback/1.0"};
    std::atomic<bool> isStopped = false;
    platform::WorkerThread worker;
};

}  // namespace launcher
