/*
 * Serves a shelf of files to the patch client and drives that client through a whole update.
 * PatchService answers log-in and list requests over HTTP or UDP through one desk, while the files
 * themselves come over HTTP in both cases. PatchHost calls the client's Update() in a loop, and
 * each callback starts the next step until one fails or the last is done. The server side runs on
 * threads of its own, so the shelf, the request log and the spoiler are shared under one mutex.
 */
#pragma once

// A patch server of the test's own, and a host that drives a component and notes what it is told.

#include <set>

#include "mendclient/MendClient.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/UdpSocket.h"
#include "standin/login/LoginServer.h"
#include "standin/login/StatelessDoor.h"
#include "standin/patch/PatchShelf.h"
#include "tests/online/Folder.h"
#include "tests/support/HttpThread.h"

class PatchService {
public:
    // Of the files in a folder.
    explicit PatchService(const std::string& shelfFolder) : folder(shelfFolder) {
        EXPECT_TRUE(accounts.Load(standin::Accounts::FindFolder()));
        http.Serve("/stateless", [this](const auto& request) {
            // Cleared before each request and set again by the desk's handler while door.Answer()
            // runs, so that only a reply carrying the list goes to listSpoiler.
            isList = false;
            const standin::HttpReply reply = door.Answer(request);
            return isList && listSpoiler ? listSpoiler(reply) : reply;
        });
        http.Serve("/patch/", [this](const auto& request) {
            const std::lock_guard lock(mutex);
            // Searches from 7, just past "/patch/", for the slash that ends the next part, and
            // keeps what follows: "/patch/1/c/d.txt" is noted as "c/d.txt".
            requests.push_back(request.path.substr(request.path.find('/', 7) + 1));
            // The spoiler runs with the mutex held, so it must not call Load(), TakeRequests() or
            // Spoil(), which would lock it again.
            return spoiler ? spoiler(requests.back(), shelf.Serve(request)) : shelf.Serve(request);
        });
        for (const uint32_t kind : {standin::PatchShelf::BeginSession, standin::PatchShelf::CheckDataFiles}) {
            desk.Add(kind, [this, kind](const auto&, const standin::Note& request) {
                const std::lock_guard lock(mutex);
                isList = kind == standin::PatchShelf::BeginSession;
                // No note means no answer at all. Log-in and files are not affected, since only
                // these two kinds of request pass here.
                if (isMute) return std::optional<standin::Note>();
                return std::optional(
                    standin::Note{kind | standin::Desk::AnswerBits, request.id + 1, shelf.Answer(kind, request.data)});
            });
        }
        // Comes after the handlers are in place and before Load(), which needs the address of the
        // running server.
        http.Start();
        auto socket = std::make_unique<platform::UdpSocket>();
        // Port 0 lets the system choose a free one. It is read below before the socket is handed
        // to the login server.
        EXPECT_TRUE(socket->Open() && socket->Bind({platform::LocalHost, 0}));
        udpPort = socket->Port();
        server = std::make_unique<standin::LoginServer>(1, std::move(socket), accounts, desk);
        thread = std::thread([this] {
            // The server's time advances by a fixed step per turn, however long the sleep takes:
            // 2000 turns make 1.
            for (double now = 1; !isStopped; now += 0.0005) {
                server->Turn(now);
                platform::Sleep(1);
            }
        });
        Load();
    }
    // The thread uses server, accounts and desk, so it has to be joined before the members are
    // destroyed. Destroying a thread that was not joined would also end the program.
    ~PatchService() {
        http.Stop();
        isStopped = true;
        thread.join();
    }

    // Has to be called again after a change to the shelf folder or its patch.ini, because the
    // first reading happens in the constructor. The lock keeps a request from being served from a
    // half-loaded shelf.
    void Load() {
        const std::lock_guard lock(mutex);
        EXPECT_TRUE(shelf.Load(folder, http.Url("/patch")));
    }
    // Takes wishes, and answers none.
    void Mute() { isMute = true; }
    // The names of the files that were fetched since the last call.
    std::vector<std::string> TakeRequests() {
        const std::lock_guard lock(mutex);
        return std::exchange(requests, {});
    }
    uint16_t Port(online::Protocol protocol) const {
        return protocol == online::Protocol::Stateless ? http.Port() : udpPort;
    }

    // Changes what clients get; null for nothing.
    using Spoiler = std::function<standin::HttpReply(const std::string& name, standin::HttpReply reply)>;
    // Takes effect from the next file request on. The function is called on the server's side, so
    // what it shares with the test must bear that.
    void Spoil(Spoiler newSpoiler) {
        const std::lock_guard lock(mutex);
        spoiler = std::move(newSpoiler);
    }
    // Changes how the list of files comes. Before anybody asks for it.
    std::function<standin::HttpReply(const standin::HttpReply& reply)> listSpoiler;

private:
    const std::string folder;
    std::mutex mutex;
    std::vector<std::string> requests;
    Spoiler spoiler;
    standin::PatchShelf shelf;
    standin::Accounts accounts;
    // Takes the accounts, and the door below takes both, so the order of these declarations
    // matters.
    standin::Desk desk{accounts};
    standin::StatelessDoor door{accounts, desk};
    HttpThread http;
    std::unique_ptr<standin::LoginServer> server;
    uint16_t udpPort = 0;
    std::thread thread;
    // Written by the test while the server's threads read them, hence atomic.
    std::atomic<bool> isStopped = false, isMute = false;
    bool isList = false;  // what /stateless answers
};

// Runs one update: log-in, files, and data files if they are wanted.
class PatchHost final : online::IMendClientEventSink, online::IMendClientAsyncResultSink {
public:
    using Result = online::Result;

    explicit PatchHost(const std::string& game, online::Protocol protocol = online::Protocol::Stateless)
        : client(new online::MendClient(protocol)) {
        EXPECT_EQ(client->Initialize(this, this, nullptr, nullptr), online::Ok);
        // Calls one of the client's setters with the game's folder plus a suffix, so that "game"
        // and "/Patches" give "game/Patches".
        const auto set = [&](auto setter, const char* name) {
            (client->*setter)(platform::FromUtf8(game + name).c_str());
        };
        using Client = online::MendClient;
        set(&Client::SetGameDirectory, "");
        set(&Client::SetForwardDirectory, "/Forward");
        set(&Client::SetPatchDirectory, "/Patches");
        set(&Client::SetBackupDirectory, "/Backup");
        client->SetProductName(u"tovar2");
    }
    ~PatchHost() { client->Release(); }

    // Answers how the last step ended.
    Result Update(uint16_t port) {
        EXPECT_EQ(client->SetTicket(u"traveller", "lantern"), online::Ok);
        EXPECT_EQ(client->Connect("127.0.0.1", port), online::component_result::Started);
        // Set after Connect(), so an end told before this line would be lost. The results are
        // expected from the client's Update() in the loop below.
        isOver = false;
        // The limit of 60 seconds turns a client that never finishes into a failed test instead of
        // a hanging one.
        for (const int64_t end = platform::CalendarSeconds() + 60; !isOver && platform::CalendarSeconds() < end;) {
            client->Update();
            platform::YieldThread();
        }
        EXPECT_TRUE(isOver) << "it does not end";
        return result;
    }

    online::MendClient* const client;
    // Asks for what is not due yet, both in the list and in the data files.
    bool ahead = false;
    // If false, the update ends after the files and the two steps for data files are left out.
    bool patchesData = false;
    std::function<void(const std::string& note)> onNote;  // "started a.txt", "done a.txt", "reading a.txt", "begun"
    std::function<void()> onAsked;                        // for the list
    std::set<std::string> statuses;                       // failures told, "a.txt 8004F003"
    int32_t files = 0, applied = 0, iterations = 0;
    int64_t bytes = 0;
    uint64_t progress = 0;

private:
    void Note(const char* what, const char16_t* item) {
        if (onNote) onNote(what + platform::ToUtf8(item));
    }
    void End(Result how) {
        result = how;
        isOver = true;
    }
    // A step that started well ends nothing here, because its own callback continues. Only a step
    // that could not start ends the update.
    void GoOn(Result how) {
        if (online::Failed(how)) End(how);
    }

    Result QueryInterface(const online::InterfaceId& id, void** out) override {
        // The host has two bases at different addresses, so the pointer must be converted to the
        // right one before it becomes void*.
        const bool isEvents = id == online::IMendClientEventSink::Id;
        *out = isEvents ? static_cast<void*>(static_cast<IMendClientEventSink*>(this))
                        : static_cast<IMendClientAsyncResultSink*>(this);
        return online::Ok;
    }
    // The test owns the host, so counting does nothing, and the client's Release() never deletes
    // it.
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }

    void OnConnectResult(Result how) override {
        // A failed log-in is passed on as it is; otherwise the list is asked for. onAsked follows,
        // so a test can act while the answer is still under way.
        GoOn(online::Failed(how) ? how : client->BeginPatchSession(ahead));
        if (onAsked) onAsked();
    }
    void OnDisconnectResult() override {}
    void OnBeginPatchSessionResult(Result how, const char16_t*, int32_t count, int64_t size) override {
        // Stored before the result is checked, so a test also sees the count that comes with a
        // refused list.
        files = count;
        bytes = size;
        if (online::Failed(how)) return End(how);
        // Told before the files are started, which gives a test the chance to step in between list
        // and files.
        Note("begun", u"");
        GoOn(client->ContinuePatchSession());
    }
    void OnContinuePatchSessionResult(Result how, int32_t count, uint64_t) override {
        applied = count;
        if (online::Failed(how) || !patchesData) return End(how);
        GoOn(client->CheckDatFiles(ahead, 0));
    }
    void OnCheckDatFilesResult(Result how, const char16_t*, int32_t count, int64_t) override {
        iterations = count;
        if (online::Failed(how)) return End(how);
        GoOn(client->PatchDatFiles());
    }
    void OnPatchDatFilesResult(Result how, int32_t, uint64_t) override { End(how); }
    void OnConnectionLost() override {}
    void OnProgress(const char16_t*, int32_t, uint64_t, uint64_t all) override { progress = all; }
    void OnPatchStatus(Result how, int32_t, const char16_t* item, const char16_t*, const char16_t*) override {
        statuses.insert(platform::Format("%s %08X", platform::ToUtf8(item), how));
    }
    void OnItemStarted(const char16_t* item, int32_t, int64_t) override { Note("started ", item); }
    void OnPatchDone(Result, const char16_t* item, int32_t, uint64_t) override { Note("done ", item); }
    void OnFileDeferred(Result, const char16_t* item, const char16_t*) override { Note("deferred ", item); }
    void OnItemUpdate(Result how, const char16_t* text, int32_t, uint64_t) override {
        // This result marks a file that is being read to find its hash. Tests count these notes to
        // see what was not taken from the store; other results are dropped.
        if (how == online::patch_result::NothingDone) Note("reading ", text);
    }

    bool isOver = false;
    Result result = online::Ok;
};
