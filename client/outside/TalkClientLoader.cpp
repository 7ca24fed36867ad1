/*
 * Loads the chat library, has it make one client and connects that client to a TalkSink, through
 * which it sends and reports. Load comes first; after that, Update and HandleBlob pass frames and
 * incoming messages on, and do nothing while there is no client.
 */
#include "client/outside/TalkClientLoader.h"

#include "client/services/CrashReporter.h"
#include "core/Paths.h"
#include "platform/Crash.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace {

constexpr const char* LogNote = "Chat Log";

// Where the online libraries write about their work in this program.
std::string LogPath() {
    // The program's own name with another extension: game.exe gives game.log in the same folder.
    const std::string program = platform::ProgramPath();
    const std::string folder = platform::FolderPart(program);
    PString name(program.substr(folder.size()));
    PathSetExtension(name, ".log");
    return folder + name.Text();
}

}  // namespace

TalkClientLoader::~TalkClientLoader() {
    // Shut down while sink and library still exist. The members then go in reverse order: client,
    // sink, library, so no code is unloaded while an object still needs it.
    if (client) client->Shutdown();
    platform::SetCrashNote(LogNote, "");
    current = nullptr;
}

bool TalkClientLoader::Load(const PString& path, TalkListener* listener, const wpstring& name) {
    // Of the flags for reports, the library wants to know those that are off.
    constexpr uint32_t AlwaysOff = 0x1600;
    if (!library.Load(path.Text())) return false;
    CrashReporter::AddModule(path);
    platform::SetCrashNote(LogNote, LogPath());

    const auto create = library.Find<CreateTalkClientFunction>("CreateTalkClient");
    void* made = nullptr;
    if (!create || !create(&made, 1, ~ReportFlags::Get() | AlwaysOff) || !made) return false;
    client.reset(static_cast<ITalkClient*>(made));
    // A new sink starts with one reference, which this pointer takes over; the library counts its
    // own on top.
    sink.reset(new TalkSink(listener));
    return client->Initialize(sink.get(), sink.get(), sink.get(), name.Text()) == online::Ok;
}

void TalkClientLoader::Update() {
    if (client) client->Update();
}

void TalkClientLoader::HandleBlob(const NetBlob& blob) {
    // Empty for anything that is not a complete chat message, which is then dropped.
    const std::span<const uint8_t> message = UnwrapTalkMessage(blob.GetData());
    if (client && !message.empty()) client->HandleMessage(static_cast<uint32_t>(message.size()), message.data());
}
