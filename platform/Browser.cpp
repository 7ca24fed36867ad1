#include "platform/Browser.h"

#include <sstream>
#include <unistd.h>

#include "platform/Error.h"
#include "platform/File.h"
#include "platform/Process.h"

namespace platform {

namespace {

// Knows which browser the user likes.
constexpr const char* Opener = "xdg-open";

}  // namespace

bool HasBrowser() {
    std::string folders;
    if (!ReadEnvironment("PATH", folders)) return false;
    std::istringstream list(folders);
    for (std::string folder; std::getline(list, folder, ':');) {
        if (!folder.empty() && access((folder + '/' + Opener).c_str(), X_OK) == 0) return true;
    }
    return false;
}

bool OpenInBrowser(const std::string& url) {
    if (!url.starts_with("http://") && !url.starts_with("https://")) return Fail(Error::BadAddress);
    return StartProgram(Opener, {url}, false);
}

}  // namespace platform
