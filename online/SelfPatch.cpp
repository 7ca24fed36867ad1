#include "online/SelfPatch.h"

#include "online/OrvelleLog.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Process.h"

namespace online {

namespace {

constexpr const char *Runner = "runlibrary", *SelfPatchLibrary = "SelfPatch.dll";

// In this folder, or where the system finds it.
std::string FindLibrary() {
    const std::string here = std::string("./") + SelfPatchLibrary;
    for (const std::string& name : {here, std::string(SelfPatchLibrary)}) {
        const platform::Library library(name);
        if (library.IsLoaded()) return library.Path();
    }
    return {};
}

std::string Quoted(const PSWideString& text) {
    return " \"" + platform::ToUtf8(text) + "\"";
}

}  // namespace

Result StartSelfPatch(const SelfPatchJob& job) {
    const auto fail = [](const char* tried, const std::string& file) {
        const Result failure = ResultOf(platform::LastError());
        OrvelleLog::Report({1, DefaultChannel}, "%s file: %s error: 0x%08x", tried, file, failure);
        return failure;
    };
    const std::string library = FindLibrary();
    if (library.empty()) return fail("Could not find the self patch dll.", SelfPatchLibrary);

    std::string text = platform::Format("0x%08x", platform::CurrentProcessId());
    for (const FilePath& folder : {job.prepared, job.game, job.backup})
        text += Quoted(folder.FullPath());
    text += platform::Format(" %d", static_cast<int>(job.files.size()));
    for (const PSWideString& file : job.files)
        text += Quoted(file);
    text += " " + platform::ToUtf8(job.commandLine);

    // It goes with this program, and nothing else tells its end as surely.
    static platform::File sign;
    FilePath prepared(job.prepared.FullPath());
    prepared.CreateDirectories();
    const std::string place = SignOf(prepared, platform::CurrentProcessId());
    if (!sign.Open(place, {platform::Access::ReadWrite, platform::Sharing::None, platform::Creation::OpenAlways}))
        return fail("Trying to CreateEvent", place);
    if (platform::StartProgram(Runner, {library + ",SelfPatch", text}, false)) return Ok;
    const Result failure = fail("Trying to run post patch command.", Runner);
    sign.Close();
    (void)platform::DeleteFile(place);
    return failure;
}

}  // namespace online
