// Bringing a game's folder up to date. The peers: curl, which fetches the same files from the same server one after the
// other, and then md5sum; and, where nothing has changed, find, which prints the size and time of each file.

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "bench/Bench.h"
#include "mendclient/MendClient.h"
#include "platform/Clock.h"
#include "platform/Format.h"
#include "platform/Process.h"
#include "standin/login/StatelessDoor.h"
#include "standin/patch/PatchShelf.h"

using namespace online;

namespace {

namespace fs = std::filesystem;

// The rounds that count; Compare runs one more before them, six in all.
constexpr int Rounds = 5;

// A folder with so many files, a hundred in each folder below it.
void MakeFiles(const fs::path& folder, int count, size_t averageSize) {
    // The seed is fixed, so that each run of the benchmark meets the same contents.
    std::mt19937_64 random(1);
    // Long enough for the largest file: an average of 250,000 gives 62,501 words, or 500,008
    // bytes, and the largest file takes 495,049 of them.
    std::vector<uint64_t> contents(2 * averageSize / sizeof(uint64_t) + 1);
    for (uint64_t& each : contents)
        each = random();
    for (int i = 0; i < count; i++) {
        const fs::path place = folder / platform::Format("part%03d", i / 100);
        if (i % 100 == 0) fs::create_directories(place);
        // The number in the first word sets the files' contents apart. On a machine that stores
        // the low bytes first this holds even for the smallest size used here, 3 bytes.
        contents[0] = static_cast<uint64_t>(i);
        // From almost nothing to twice the average.
        const size_t size = averageSize * 2 * static_cast<size_t>(i % 100 + 1) / 101;
        // With an average of 250,000, file 0 gets 500,000 * 1 / 101 = 4,950 bytes and file 99 gets
        // 495,049; a full hundred of them averages out at the size asked for, up to rounding.
        std::ofstream(place / platform::Format("file%05d.bin", i))
            .write(reinterpret_cast<const char*>(contents.data()), static_cast<std::streamsize>(size));
    }
}

// Serves on a thread of its own what a client needs: the files below /patch/ and, through the door
// and the desk at /stateless, the answer to BeginSession.
class Server {
public:
    explicit Server(const fs::path& folder) {
        if (!accounts.Load(standin::Accounts::FindFolder()) || !http.Open(0, true)) std::abort();
        // The shelf takes the address when it loads, so the port has to be open and known by then.
        address = "http://127.0.0.1:" + std::to_string(http.Port()) + "/patch";
        if (!shelf.Load(folder, address)) std::abort();
        http.Serve("/patch/", [this](const auto& request) { return shelf.Serve(request); });
        http.Serve("/stateless", [this](const auto& request) { return door.Answer(request); });
        // The shelf makes the answer's data, and the desk gets it as a note whose id is one above
        // that of the request.
        desk.Add(standin::PatchShelf::BeginSession, [this](const auto&, const standin::Note& request) {
            return std::optional(standin::Note{BeginSessionResponse::Type, request.id + 1,
                                               shelf.Answer(standin::PatchShelf::BeginSession, request.data)});
        });
        thread = std::thread([this] {
            while (!isStopped) {
                http.Wait(5);
                http.Turn();
            }
        });
    }
    ~Server() {
        // Ends the loop and waits for it, since the handlers use the members until then.
        isStopped = true;
        thread.join();
    }
    uint16_t Port() const { return http.Port(); }

    std::string address;
    standin::PatchShelf shelf;

private:
    standin::Accounts accounts;
    standin::Desk desk{accounts};
    standin::StatelessDoor door{accounts, desk};
    standin::HttpServer http;
    std::atomic<bool> isStopped = false;
    std::thread thread;
};

// Plays the game's part: it owns a client and is both of its sinks. Update runs a whole session in
// which each callback asks for the next step: OnConnectResult begins the patch session,
// OnBeginPatchSessionResult continues it, and OnContinuePatchSessionResult closes it through End.
// Compare enters at the second step, without a connection.
class Host final : IMendClientEventSink, IMendClientAsyncResultSink {
public:
    explicit Host(const fs::path& game) {
        const auto folder = [&game](const char* name) { return (game / name).u16string(); };
        client->Initialize(this, this, nullptr, nullptr);
        client->SetProductName(u"tovar2");
        client->SetGameDirectory(game.u16string().c_str());
        client->SetForwardDirectory(folder("Forward").c_str());
        client->SetPatchDirectory(folder("Patches").c_str());
        client->SetBackupDirectory(folder("Backup").c_str());
    }
    ~Host() { client->Release(); }

    void Update(uint16_t port) {
        client->SetTicket(u"traveller", "lantern");
        client->Connect("127.0.0.1", port);
        Wait();
    }
    // As if the answer had just come.
    void Compare(const SmartBuffer& list) {
        const Ref<NetMessage> answer = NetMessage::Create(BeginSessionResponse::Type, list);
        // Reset before the answer is handed over: if End ran inside OnCompleted, a later reset
        // would undo it and Wait would not return.
        isOver = false;
        onlyCompares = true;
        answer->AsReply()->OnCompleted(OperationStatus::Finished, static_cast<IMendClient&>(*client));
        Wait();
    }
    int32_t files = 0;

private:
    void Wait() {
        while (!isOver) {
            client->Update();
            platform::Sleep(1);
        }
    }
    // A failed result ends the whole program here. Otherwise files keeps the count for the caller:
    // after Update the number of files applied, after Compare the count that came with the list.
    void End(Result result, int32_t count) {
        if (Failed(result)) std::printf("It failed: 0x%08x\n", result), std::exit(1);
        files = count;
        isOver = true;
    }

    // The two bases have addresses of their own within Host, so the pointer is cast to the right
    // base before it becomes a void*; a plain this could not serve for both.
    Result QueryInterface(const InterfaceId& id, void** out) override {
        *out = id == IMendClientEventSink::Id ? static_cast<void*>(static_cast<IMendClientEventSink*>(this))
                                              : static_cast<IMendClientAsyncResultSink*>(this);
        return Ok;
    }
    // Host lives on the stack and ends with its scope, so there is nothing to count.
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    void OnConnectResult(Result result) override {
        if (Failed(result) || Failed(client->BeginPatchSession(0))) End(Failure, 0);
    }
    void OnDisconnectResult() override {}
    void OnBeginPatchSessionResult(Result result, const char16_t*, int32_t count, int64_t) override {
        // onlyCompares is asked first, so that Compare ends here with the count and starts no
        // download.
        if (onlyCompares || Failed(result) || Failed(client->ContinuePatchSession())) End(result, count);
    }
    void OnContinuePatchSessionResult(Result result, int32_t applied, uint64_t) override { End(result, applied); }
    void OnCheckDatFilesResult(Result, const char16_t*, int32_t, int64_t) override {}
    void OnPatchDatFilesResult(Result, int32_t, uint64_t) override {}
    void OnConnectionLost() override {}
    void OnProgress(const char16_t*, int32_t, uint64_t, uint64_t) override {}
    void OnPatchStatus(Result, int32_t, const char16_t*, const char16_t*, const char16_t*) override {}
    void OnItemStarted(const char16_t*, int32_t, int64_t) override {}
    void OnPatchDone(Result, const char16_t*, int32_t, uint64_t) override {}
    void OnFileDeferred(Result, const char16_t*, const char16_t*) override {}
    void OnItemUpdate(Result, const char16_t*, int32_t, uint64_t) override {}

    // Made before the constructor's body runs, which already sets it up; the destructor gives it
    // back with Release.
    MendClient* const client = new MendClient(Protocol::Stateless);
    bool isOver = false;
    bool onlyCompares = false;
};

void Shell(const std::string& command) {
    // Begins as a failure, so that the command counts as done only when a 0 has been written here.
    int exitCode = 1;
    if (!platform::StartProgram("sh", {"-c", command}, true, &exitCode) || exitCode != 0) {
        std::printf("This failed: %s\n", command.c_str());
        std::exit(1);
    }
}

// Times both sides in turn, with prepare before each and outside the clock, so that both meet the
// same state. The medians of the rounds that count are printed.
template <class Ours, class Peer, class Prepare>
void Compare(const char* name, Prepare prepare, Ours ours, Peer peer) {
    std::vector<double> ourTimes, peerTimes;
    for (int round = 0; round <= Rounds; round++) {
        prepare();
        const double ourTime = bench::Seconds(ours);
        prepare();
        const double peerTime = bench::Seconds(peer);
        if (round == 0) continue;  // everything is cold
        ourTimes.push_back(ourTime);
        peerTimes.push_back(peerTime);
    }
    bench::Print(name, bench::Median(ourTimes), bench::Median(peerTimes));
}

// Both sides fill an empty folder from the same server. The curl side gets a config file with a
// url and an output for each file on the shelf, and then hashes what it has written.
void CompareDownloads(const fs::path& root) {
    constexpr int Files = 2000;
    constexpr size_t Average = 250'000;
    MakeFiles(root / "shelf/files", Files, Average);
    Server server(root / "shelf");
    const fs::path game = root / "game", list = root / "list";
    std::ofstream config(list);
    for (const auto& [name, file] : server.shelf.files)
        config << "url=\"" << server.address << "/files/" << name << "\"\noutput=\"" << (game / name).string()
               << "\"\n";
    // Writes out what is still buffered, since curl reads the file by its name.
    config.close();
    // The sums go beside the game's folder, so that find does not meet them.
    const std::string fetch = "curl -s --create-dirs -K " + list.string() + " && find " + game.string() +
                              " -type f -exec md5sum {} + >" + (root / "sums").string();
    const auto prepare = [&] {
        fs::remove_all(game);
        fs::create_directory(game);
    };
    const auto update = [&] {
        Host host(game);
        host.Update(server.Port());
        // A run that applied fewer files would give a time for less work.
        if (host.files != Files) std::exit(1);
    };
    Compare("2,000 files, 500 MB", prepare, update, [&] { Shell(fetch); });
}

// Measures the check alone: no server runs, and the shelf's own answer to BeginSession is handed
// to each host directly. The game's folder is a copy of the files on the shelf, so nothing should
// differ.
void CompareUnchanged(const fs::path& root) {
    constexpr int Files = 20'000;
    MakeFiles(root / "shelf/files", Files, 200);
    const fs::path game = root / "game";
    fs::copy(root / "shelf/files", game, fs::copy_options::recursive);
    standin::PatchShelf shelf;
    if (!shelf.Load(root / "shelf", "")) std::exit(1);
    standin::Writer request;
    request.Put(uint8_t{0}).Put(uint32_t{1}).Put(uint8_t{0}).Put(uint8_t{0});
    const standin::Bytes answer = shelf.Answer(standin::PatchShelf::BeginSession, request.bytes);
    SmartBuffer list;
    if (!list.Resize(static_cast<uint32_t>(answer.size()))) return;
    std::memcpy(list.Data(), answer.data(), answer.size());
    // Runs untimed, so that the timed rounds meet a folder that a client has already gone through.
    Host(game).Compare(list);  // reads them all
    const std::string look = "find " + game.string() + " -type f -printf '%s %t\\n' >" + (root / "sizes").string();
    const auto compare = [&] {
        Host host(game);
        host.Compare(list);
        if (host.files != 0) std::exit(1);
    };
    Compare(
        "20,000 unchanged files", [] {}, compare, [&] { Shell(look); });
}

}  // namespace

int main() {
    const fs::path root = fs::path(platform::TemporaryFolder()) / "bench-patch";
    for (const auto compare : {CompareDownloads, CompareUnchanged}) {
        // Both comparisons use the same names below root, so the second has to start without the
        // files of the first.
        fs::remove_all(root);
        fs::create_directories(root);
        compare(root);
    }
    fs::remove_all(root);
}
