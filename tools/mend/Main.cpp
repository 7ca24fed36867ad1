// Brings a game's folder up to date, as the launcher does, with the patch library that lies beside this program:
//
//     mend FOLDER ACCOUNT TICKET [ahead]
//
// launcher.ini in the current folder names the server ([mendclient] serveraddress, serverport) and the way to it
// (serverprotocol). With "ahead", files also come that the server gives out before their day.
//
// Ctrl+C undoes what was done. What has come by then need not be fetched again.

#include <csignal>
#include <cstdio>
#include <cstring>

#include "mendclient/IMendClient.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Format.h"
#include "platform/IniFile.h"
#include "platform/Process.h"
#include "tools/mend/Display.h"

using namespace online;
using namespace patch_result;

namespace {

constexpr const char* Settings = "./launcher.ini";
constexpr const char* Again = "again";  // tells the program that it was started anew by itself

// Written by the signal handler in main and read by the loop in Host::Run. A handler may portably
// write a volatile sig_atomic_t, and little else.
std::sig_atomic_t volatile stopWish = 0;

// Looks for the exact code. Callers print the number beside the text, so a code without a row can
// still be told from others.
const char* Explain(Result result) {
    static constexpr struct {
        Result result;
        const char* text;
    } Rows[] = {
        {0x80070070, "the disk is full"},
        {0x80070005, "files may not be written there"},
        {0x80070020, "a file is in use by another program"},
        {0x80070057, "the server's list of files makes no sense"},
        {0x80072EE2, "the file server does not answer"},
        {0x80072EE7, "nobody knows the file server's name"},
        {0x80072EFD, "the file server cannot be reached"},
        {0x80072EFE, "the connection to the file server broke off"},
        {0x80041003, "the patch server does not answer"},
        {0x8004100E, "the account or the ticket is wrong"},
        {0x80044194, "the file server does not have a file of its list"},
        {HashMismatch, "a file came damaged"},
        {BadDecryption, "a file cannot be deciphered"},
        {MissingLibrary, "the library for data files is missing"},
        {UnknownProduct, "the server does not know the product"},
    };
    for (const auto& [known, text] : Rows)
        if (known == result) return text;
    return "something failed";
}

std::string Utf8(const char16_t* text) {
    return platform::ToUtf8(text);
}

// Count(1, "file") gives "1 file", Count(3, "file") gives "3 files". Only words that take a plain
// s will do for `what`.
std::string Count(int32_t count, const char* what) {
    return platform::Format(count == 1 ? "%d %s" : "%d %ss", count, what);
}

// The host of the component, which goes from one step to the next as results come.
class Host final : private IMendClientEventSink, private IMendClientAsyncResultSink {
public:
    Host(IMendClient& mendClient, bool wantsAhead) : client(mendClient), ahead(wantsAhead) {}

    // Answers how it ended; Aborted when the user stopped it.
    Result Run(const std::string& folder, const std::string& account, const std::string& ticket);

private:
    void SetFolders(const std::string& folder);
    // The step that was begun goes on, or everything ends.
    void GoOn(Result begun) {
        // A step that was begun well needs nothing more here: its result callback begins the next
        // one or ends the run.
        if (Failed(begun)) End(begun);
    }
    void End(Result how);
    void CheckDataFiles();

    Result QueryInterface(const InterfaceId& id, void** out) override;
    // The host is a local variable of main, so references to it are not counted and Release must
    // not delete it.
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }

    void OnConnectResult(Result result) override {
        // From here on, a stop is answered by the result of the step that is interrupted, no
        // longer by Run itself.
        isConnecting = false;
        GoOn(Failed(result) ? result : client.BeginPatchSession(ahead));
    }
    void OnDisconnectResult() override {}
    void OnBeginPatchSessionResult(Result result, const char16_t* serverText, int32_t files, int64_t bytes) override;
    void OnContinuePatchSessionResult(Result result, int32_t applied, uint64_t bytes) override;
    void OnCheckDatFilesResult(Result result, const char16_t* serverText, int32_t iterations, int64_t bytes) override;
    void OnPatchDatFilesResult(Result result, int32_t applied, uint64_t bytes) override;

    void OnConnectionLost() override {}
    void OnProgress(const char16_t* item, int32_t, uint64_t, uint64_t allBytes) override {
        display.Show(Utf8(item), allBytes);
    }
    void OnPatchStatus(Result result, int32_t, const char16_t* item, const char16_t*, const char16_t*) override {
        display.Say(Utf8(item) + ": " + Explain(result) + platform::Format(" (0x%08x)", result));
    }
    void OnItemStarted(const char16_t*, int32_t, int64_t) override {}
    void OnPatchDone(Result, const char16_t*, int32_t, uint64_t) override {}
    void OnFileDeferred(Result, const char16_t* item, const char16_t*) override {
        display.Say(Utf8(item) + " is in use and waits for its turn");
    }
    // Other results are passed over. The text goes through ShowText, so most of these lines are
    // dropped when they come quickly.
    void OnItemUpdate(Result result, const char16_t* text, int32_t, uint64_t) override {
        if (result == NothingDone) display.ShowText("Reading " + Utf8(text));
    }

    IMendClient& client;
    const bool ahead;
    Display display;
    // Kept from OnCheckDatFilesResult for OnPatchDatFilesResult, which compares it with what was
    // applied.
    int32_t wantedIterations = 0;
    // True from the start, so that a stop before the first result ends the run at once.
    bool isConnecting = true;
    bool isOver = false;
    Result outcome = Ok;
};

// The two sinks are separate bases with addresses of their own, so the cast has to come before the
// pointer loses its type.
Result Host::QueryInterface(const InterfaceId& id, void** out) {
    if (id == IMendClientEventSink::Id) {
        *out = static_cast<IMendClientEventSink*>(this);
    } else if (id == IMendClientAsyncResultSink::Id) {
        *out = static_cast<IMendClientAsyncResultSink*>(this);
    } else {
        return NoInterface;
    }
    return Ok;
}

// The names are appended to the folder as they are, hence their leading slash: "C:/game" gives
// "C:/game/Forward", and the empty name the folder itself.
void Host::SetFolders(const std::string& folder) {
    const auto wide = [&folder](const char* name) { return platform::FromUtf8(folder + name); };
    client.SetGameDirectory(wide("").c_str());
    client.SetForwardDirectory(wide("/Forward").c_str());
    client.SetPatchDirectory(wide("/Patches").c_str());
    client.SetBackupDirectory(wide("/Backup").c_str());
}

// Begins the connection, then calls Update until End sets isOver. Meanwhile the callbacks lead
// from one step to the next: connection, patch session, check of the data files, their patch. End
// leaves the result in outcome.
Result Host::Run(const std::string& folder, const std::string& account, const std::string& ticket) {
    constexpr uint32_t Pause = 5;
    const std::u16string settings = platform::FromUtf8(Settings);
    const std::string product = platform::ReadIniValue(Settings, "LAUNCHER", "PatchName", "tovar2");
    // Nothing is connected yet, so a failure returns without Disconnect.
    if (Failed(outcome = client.Initialize(this, this, settings.c_str(), u"mendclient"))) return outcome;
    SetFolders(folder);
    client.SetProductName(platform::FromUtf8(product).c_str());
    GoOn(client.SetTicket(platform::FromUtf8(account).c_str(), ticket.c_str()));
    // When the ticket was refused, GoOn has already called End, and no connection may be begun.
    if (!isOver) GoOn(client.Connect(nullptr, 0));
    bool isStopping = false;
    while (!isOver) {
        client.Update();
        // The exchange lets this happen once, though stopWish stays set for each later turn of the
        // loop.
        if (stopWish && !std::exchange(isStopping, true)) {
            display.Say("Stopping, and undoing what was done");
            // Before the connection's result there is no patch session that could report its end,
            // so the run ends here. Later the loop goes on until the aborted step has reported,
            // which leaves it time to undo its work.
            if (isConnecting) End(Aborted);
            client.AbortPatch();
        }
        platform::Sleep(Pause);
    }
    client.Disconnect();
    return outcome;
}

// Sets the two values that Run waits for and returns. When files are still pending after a
// success, nothing is said here, because main then calls ReplaceWhatIsInUse, which prints its own
// message.
void Host::End(Result how) {
    isOver = true;
    outcome = how;
    if (how == Aborted) {
        // What an earlier step has applied; the aborted one has undone its own.
        (void)client.RestoreAppliedFiles();
        display.Say("Stopped; the folder is as it was");
    } else if (Failed(how)) {
        display.Say(platform::Format("It did not work: %s (0x%08x)", Explain(how), how));
    } else if (!client.HasPendingFiles()) {
        display.Say("Everything is up to date");
    }
}

void Host::OnBeginPatchSessionResult(Result result, const char16_t*, int32_t files, int64_t bytes) {
    // Tested before Failed, so that having no ordinary files to patch leads on to the data files
    // instead of ending the run.
    if (result == NothingToPatch) return CheckDataFiles();
    if (Failed(result)) return End(result);
    if (files > 0) display.Say(Count(files, "file") + " to bring up to date");
    // The total covers this step alone. OnCheckDatFilesResult calls Begin again, so percentage and
    // speed start afresh for the data files.
    display.Begin(static_cast<uint64_t>(bytes));
    GoOn(client.ContinuePatchSession());
}

void Host::OnContinuePatchSessionResult(Result result, int32_t applied, uint64_t) {
    if (Failed(result)) return End(result);
    if (applied > 0) display.Say(Count(applied, "file") + " renewed");
    CheckDataFiles();
}

// The settings may keep data files out of this.
void Host::CheckDataFiles() {
    const Result begun = client.CheckDatFiles(ahead, 0);
    // Here alone Unexpected counts as a good end: what the session renewed before stays, and the
    // program reports success. Other failures go through GoOn.
    begun == Unexpected ? End(Ok) : GoOn(begun);
}

void Host::OnCheckDatFilesResult(Result result, const char16_t*, int32_t iterations, int64_t bytes) {
    if (result == NothingToPatch) return End(Ok);
    if (Failed(result)) return End(result);
    wantedIterations = iterations;
    if (iterations > 0) display.Say(Count(iterations, "change") + " of the data files to come");
    display.Begin(static_cast<uint64_t>(bytes));
    GoOn(client.PatchDatFiles());
}

// Data files change with the last iteration, all at once. A wish to stop that comes later finds everything done.
void Host::OnPatchDatFilesResult(Result result, int32_t applied, uint64_t) {
    // Of 3 wanted iterations, Aborted with 3 applied counts as done. With 2 applied it stays
    // Aborted, and End restores the files.
    const bool isDone = !Failed(result) || (result == Aborted && applied == wantedIterations);
    End(isDone ? Ok : result);
}

// What was in use is replaced when this program has ended, and it begins anew then.
int ReplaceWhatIsInUse(IMendClient& client, std::vector<std::string> arguments) {
    // The mark is there on the second start only. Without this test, a file that another program
    // holds would make the program start itself again and again.
    if (arguments.back() == Again) {
        std::puts("Some files are still in use by other programs. Close these and try again.");
        return 1;
    }
    // The first argument is whatever name the program was called by, which need not be a path that
    // can be started.
    arguments.front() = platform::ProgramPath();
    arguments.push_back(Again);
    // Quotes keep a folder such as C:/my game together as one argument of the new start.
    std::string command;
    for (const std::string& each : arguments)
        command += "\"" + each + "\" ";
    std::puts("Some files are in use, perhaps by this program. It ends now, and begins anew when they are replaced.");
    std::fflush(stdout);
    const Result result = client.SelfPatch(platform::FromUtf8(command).c_str());
    if (!Failed(result)) return 0;
    std::printf("They cannot be replaced: %s (0x%08x)\n", Explain(result), result);
    return 1;
}

}  // namespace

int main(int count, char** texts) {
    // 130 is what shells report for a program that Ctrl+C ended: 128 plus the number of SIGINT, 2.
    constexpr int Misused = 2, Stopped = 130;
    constexpr uint32_t AllButLogs = ~2u;
    std::vector<std::string> arguments(texts, texts + count);
    const bool isAgain = count > 1 && arguments.back() == Again;
    // The mark is not counted, as the bool is subtracted as 1. "mend F A T ahead again" has 6
    // arguments, so given is 5 and "ahead" is still found at index 4.
    const size_t given = arguments.size() - isAgain;
    const bool ahead = given == 5 && arguments[4] == "ahead";
    if (given != 4 && !ahead) {
        std::fputs("mend FOLDER ACCOUNT TICKET [ahead]\n", stderr);
        return Misused;
    }
    if (!platform::FileExists(Settings) || !platform::IsFolder(arguments[1])) {
        std::fprintf(stderr, "There is no %s here, or no folder %s\n", Settings, texts[1]);
        return Misused;
    }

    const platform::Library library("MendClient.dll");
    const auto isCompatible = library.Find<IsVersionCompatibleFunction>("IsVersionCompatible");
    const auto create = library.Find<CreateMendClientFunction>("CreateMendClient");
    IMendClient* client = nullptr;
    // The order matters: each function is tested before it is called, and client points to
    // something only after create has succeeded.
    if (!isCompatible || !isCompatible(1, 0, 1, 22) || !create ||
        Failed(create(reinterpret_cast<void**>(&client), IMendClient::Id, AllButLogs))) {
        std::fputs("The patch library is missing, or of another version\n", stderr);
        return 1;
    }
    // The handlers stand before Run begins, so that Ctrl+C leads to an orderly undoing. Without
    // them the signal would end the program in the middle of its work.
    for (const int signal : {SIGINT, SIGTERM})
        std::signal(signal, [](int) { stopWish = 1; });
    Host host(*client, ahead);  // as long as the component
    const Result outcome = host.Run(platform::FullPath(arguments[1]), arguments[2], arguments[3]);
    // Aborted is singled out first; otherwise the bool becomes 0 or 1.
    int exitCode = outcome == Aborted ? Stopped : Failed(outcome);
    if (exitCode == 0 && client->HasPendingFiles()) exitCode = ReplaceWhatIsInUse(*client, std::move(arguments));
    // The component got pointers to the host in Initialize, so it is released while the host still
    // exists.
    client->Release();
    return exitCode;
}
