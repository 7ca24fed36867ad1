/*
 * Hands an address to the desktop's opener program on a worker thread, whose exit code tells how
 * that went. OpenInBrowser takes web pages alone and gives the worker a short time to fail before
 * it reports success.
 */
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

bool StartOpener(const std::string& address, WorkerThread& opener) {
    const auto open = [address] {
        // Begins as a failure, so that a 0 has to come from StartProgram.
        int exitCode = 1;
        static_cast<void>(StartProgram(Opener, {address}, true, &exitCode));
        return static_cast<uint32_t>(exitCode);
    };
    return opener.Create(open) && opener.Resume();
}

bool OpenInBrowser(const std::string& url) {
    constexpr uint32_t Patience = 2000;  // who still runs then has found a browser
    if (!url.starts_with("http://") && !url.starts_with("https://")) return Fail(Error::BadAddress);
    WorkerThread opener;
    if (!StartOpener(url, opener)) return false;
    // Either the wait runs out or the code is 0; a worker that ends in time with another code
    // becomes FileNotFound.
    return !opener.Wait(Patience) || opener.ExitCode() == 0 || Fail(Error::FileNotFound);
}

}  // namespace platform
