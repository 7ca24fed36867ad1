#pragma once

// Fetches pages and what belongs to them on a thread of its own. When something has come, the window gets a message.
//
// Nobody ever waits for that thread: it holds what it works on, and ends by itself when its owner is gone.

#include <memory>
#include <string>
#include <vector>

#include "platform/Error.h"
#include "platform/ImageFile.h"
#include "platform/win/web/WebPane.h"

namespace platform {

struct FetchedFile {
    enum class Kind : uint8_t { Page, Style, Image };

    Kind kind = Kind::Page;
    std::string wanted{};  // the address that was asked for
    int status = 0;        // of the server; 0 when it gave no answer
    Error error = Error::None;
    std::string url{};  // where redirections led
    std::string type{};
    std::string bytes{};
    Picture image{};  // of an Image that could be read
};

class PageFetcher {
public:
    PageFetcher(Window window, uint32_t message);
    PageFetcher(const PageFetcher&) = delete;
    PageFetcher& operator=(const PageFetcher&) = delete;
    ~PageFetcher();

    void Fetch(FetchedFile::Kind kind, const WebRequest& request);
    // Nothing asked for so far will come.
    void Forget();
    // What has come, in the order of asking.
    std::vector<FetchedFile> Take();

private:
    struct Work;
    const std::shared_ptr<Work> work;
};

}  // namespace platform
