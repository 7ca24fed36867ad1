#include "launcher/app/agent/PatchFallback.h"

#include "online/OrvelleLog.h"
#include "online/SelfPatch.h"
#include "online/component/HttpClient.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Process.h"

namespace launcher {

using namespace online;

namespace {

constexpr std::string_view Secure = "https://";

Result Report(const char* format, const std::string& url, Result result) {
    OrvelleLog::Report({1, DefaultChannel}, format, url, result);
    return result;
}

class Receiver : public platform::HttpReceiver {
public:
    explicit Receiver(const std::atomic<bool>& isStopped) : isStopped(isStopped) {}
    bool GoesOn() override { return !isStopped; }

private:
    const std::atomic<bool>& isStopped;
};

class ListReceiver final : public Receiver {
public:
    using Receiver::Receiver;
    bool Take(std::span<const std::byte> piece) override {
        constexpr size_t Longest = 1 << 20;
        text.append(reinterpret_cast<const char*>(piece.data()), piece.size());
        return text.size() <= Longest;
    }
    std::string text;
};

class FileReceiver final : public Receiver {
public:
    using Receiver::Receiver;
    bool Take(std::span<const std::byte> piece) override {
        return file.Write(piece.data(), piece.size()) == piece.size();
    }
    platform::File file;
};

// Names go into quoted parameters, too.
bool IsSafe(const std::string& name) {
    for (size_t at = 0; at <= name.size();) {
        const size_t end = std::min(name.find_first_of("/\\", at), name.size());
        if (name.substr(at, end - at) == "..") return false;
        at = end + 1;
    }
    return !name.empty() && name.find('"') == name.npos;
}

std::string ListUrl(const std::string& server, const std::u16string& product, const std::u16string& language) {
    const std::string protocol = server.find("://") == server.npos ? std::string(Secure) : "";
    return protocol + server + "/" + platform::ToUtf8(product) + "/" + platform::ToUtf8(language) + "/patchlist.txt";
}

}  // namespace

PatchFallback::PatchFallback(std::string server, const std::u16string& product, const std::u16string& language)
    : listUrl(ListUrl(server, product, language)) {}

PatchFallback::~PatchFallback() {
    isStopped = true;
    client.Wake();
    worker.Wait();
}

bool PatchFallback::Start() {
    return worker.Create([this] { return result = Download(); }) && worker.Resume();
}

bool PatchFallback::ReadList(std::string_view text, std::vector<Entry>& entries) {
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        const std::string_view line = text.substr(at, end - at);
        at = end + 1;
        const size_t blank = line.find(' ');
        if (blank == line.npos) continue;
        const std::string name(line.substr(blank + 1));
        if (!IsSafe(name)) return false;
        entries.push_back(
            {std::string(line.substr(0, blank)), PSWideString(std::u16string_view(platform::FromUtf8(name)))});
    }
    return !entries.empty();
}

// Whoever was asked safely may not send the launcher to where that is not so.
Result PatchFallback::Fetch(const std::string& url, platform::HttpReceiver& receiver) {
    const bool mustBeSecure = listUrl.starts_with(Secure);
    platform::HttpAnswer answer;
    if (mustBeSecure && !url.starts_with(Secure)) return Report("%s is not asked for by https", url, InvalidArgument);
    if (!client.Run({.url = url}, receiver, answer))
        return Report("PatchFallback::Get() - could not connect to url %s, error: 0x%08x", url,
                      ResultOf(platform::LastError()));
    const Result status = HttpClient::ResultOfStatus(answer.status);
    if (Failed(status)) return Report("%s: HTTP status error: 0x%08x", url, status);
    if (mustBeSecure && !answer.url.starts_with(Secure))
        return Report("%s leads away from https", url, InvalidArgument);
    return Ok;
}

Result PatchFallback::Download() {
    ListReceiver list(isStopped);
    if (const Result fetched = Fetch(listUrl, list); Failed(fetched)) return fetched;
    if (!ReadList(list.text, entries)) return Report("%s names no files: 0x%08x", listUrl, Unexpected);
    for (const Entry& each : entries) {
        FilePath target = patches.Joined(each.name);
        const std::string path = platform::ToUtf8(target.Path());
        FileReceiver receiver(isStopped);
        target.CreateParentDirectories();
        if (!receiver.file.Open(
                path, {platform::Access::ReadWrite, platform::Sharing::None, platform::Creation::CreateAlways}))
            return Report("%s: error in WriteFile, 0x%08x", path, ResultOf(platform::LastError()));
        if (const Result fetched = Fetch(each.url, receiver); Failed(fetched)) return fetched;
        if (receiver.file.Size() == 0) return Report("%s is empty: 0x%08x", each.url, Failure);
    }
    return Ok;
}

Result PatchFallback::Finish() const {
    if (Failed(result)) return result;
    SelfPatchJob job{patches, FilePath(), FilePath(u"./Backup"), {}, {}};
    for (const Entry& each : entries)
        job.files.push_back(each.name);
    std::string command;
    for (const std::string& each : platform::ProgramArguments())
        command += (command.empty() ? "\"" : " \"") + each + '"';
    job.commandLine = PSWideString(std::u16string_view(platform::FromUtf8(command)));
    return StartSelfPatch(job);
}

}  // namespace launcher
