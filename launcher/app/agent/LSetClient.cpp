/*
 * Runs an update as a chain of steps, where the patch library's result callbacks start the next
 * one: connect, open the patch session, apply it, check the data files, patch them. The start of a
 * step goes through GoOn, so one that fails at once ends the run just as a failed result does. A
 * run finishes in End unless Unbind drops it. The ticket, subscription name and host must be set
 * before Connect, and Update has to be called until the library has disconnected.
 */
#include "launcher/app/agent/LSetClient.h"

#include <algorithm>

#include "launcher/app/agent/LAgent.h"
#include "online/SelfPatch.h"
#include "platform/CodePage.h"
#include "platform/FileExchange.h"
#include "platform/Number.h"

namespace launcher {

using namespace online;
using namespace patch_result;

bool LSetClient::BindMendClient(const std::string& name) {
    if (client || !library.Load(name)) return false;
    const auto isCompatible = library.Find<online::IsVersionCompatibleFunction>("IsVersionCompatible");
    const auto create = library.Find<CreateMendClientFunction>("CreateMendClient");
    void* made = nullptr;
    if (!isCompatible || !isCompatible(1, 0, 1, 22) || !create ||
        create(&made, IMendClient::Id, DebugFlagsToClear()) != Ok)
        return false;
    client = static_cast<IMendClient*>(made);
    return true;
}

// A pass that is still under way is given up.
void LSetClient::Unbind() {
    isBusy = false;
    if (client) {
        client->ClearCredentials();
        std::exchange(client, nullptr)->Release();
    }
    library.Free();
}

void LSetClient::SetHostPort(const std::u16string& text) {
    const size_t colon = text.find(u':');
    if (colon == text.npos) return;
    host = text.substr(0, colon);
    port = platform::ParseUInt32(platform::ToUtf8(text.substr(colon + 1)).c_str());
}

bool LSetClient::ConfigureMendClient(const std::u16string& product) {
    if (!client || Failed(client->Initialize(this, this, nullptr, nullptr))) return false;
    client->SetProductName(product.c_str());
    // These folders are relative, so the current folder must be the game's.
    client->SetGameDirectory(u".");
    client->SetForwardDirectory(u"./Forward");
    client->SetPatchDirectory(u"./Patches");
    client->SetBackupDirectory(u"./Backup");
    return true;
}

void LSetClient::Connect(const std::u16string& product, const std::u16string& language) {
    constexpr Result NotInitialized = 0x8004F000;
    isOver = hasFailed = isDisconnected = isConnected = false;
    deferred.clear();
    pass = LEvent::Files;
    isBusy = true;
    if (!ConfigureMendClient(product)) return End(NotInitialized);
    client->SetPatchFlag(1);
    client->SetLanguage(language.c_str());
    GoOn(client->SetTicket(subscriptionName.c_str(), platform::Narrow(ticket).c_str()));
    // SetTicket may have failed and ended the run through GoOn; Connect must not follow then.
    if (!isOver) GoOn(client->Connect(platform::Narrow(host).c_str(), port));
}

void LSetClient::Update() {
    // This goes on after End, until isDisconnected is set, so that the library can finish
    // disconnecting.
    if (client && !isDisconnected) client->Update();
}

void LSetClient::Abort() {
    if (!client || !isBusy) return;
    // Once connected, isBusy stays set until a result callback reaches End; before that there is
    // no session to stop, so End is called directly.
    isConnected ? client->AbortPatch() : End(Aborted);
}

// What this program runs itself looks free, even when another user runs it, too: that shows in the start before this
// one.
bool LSetClient::AreFilesInUse() const {
    std::string stayed;
    if (platform::ReadEnvironment(SomeStayed, stayed)) return true;
    return std::ranges::any_of(deferred, [](const std::u16string& each) {
        return platform::IsUsedByOthers(platform::ResolvePath(platform::ToUtf8(each)));
    });
}

Result LSetClient::SelfPatch() {
    // The quotes keep a path with blanks together as one word.
    const std::u16string program = u'"' + platform::FromUtf8(platform::ProgramPath()) + u'"';
    return client ? client->SelfPatch(program.c_str()) : Failure;
}

// Steps

void LSetClient::GoOn(Result begun) {
    if (Failed(begun)) End(begun);
}

void LSetClient::BeginPass(int64_t bytes) {
    // A negative count becomes 0, for which GetPercent gives 0 instead of dividing; the listener
    // still gets the count as it came.
    total = static_cast<uint64_t>(std::max<int64_t>(bytes, 0));
    done = 0;
    Tell(patch_event::Began, LValue::OfInt64(bytes));
}

void LSetClient::Fail(Result why) {
    // The flag also keeps End from telling Ended after an item has failed.
    if (!std::exchange(hasFailed, true)) Tell(patch_event::Failed, LValue::OfInt64(why));
}

// An aborted pass ends without a word: whoever stopped it knows.
void LSetClient::End(Result how) {
    isBusy = false;
    // A second end, such as a late result, only clears isBusy.
    if (std::exchange(isOver, true)) return;
    if (client && Failed(client->Disconnect())) isDisconnected = true;
    // NothingToPatch is told as Ended, Aborted not at all.
    if (Failed(how) && how != NothingToPatch && how != Aborted) Fail(how);
    if (!hasFailed && how != Aborted) Tell(patch_event::Ended);
}

void LSetClient::OnConnectResult(Result result) {
    isConnected = !Failed(result);
    GoOn(isConnected ? client->BeginPatchSession(0) : result);
}

void LSetClient::OnBeginPatchSessionResult(Result result, const char16_t*, int32_t, int64_t bytes) {
    // Tested before Failed, so that files already up to date lead on to the data files instead of
    // ending the run.
    if (result == NothingToPatch) return CheckDataFiles();
    if (Failed(result)) return End(result);
    BeginPass(bytes);
    GoOn(client->ContinuePatchSession());
}

// When the launcher itself is to be replaced, the new one sees to the data files: this one may not know how any more.
void LSetClient::OnContinuePatchSessionResult(Result result, int32_t, uint64_t) {
    Failed(result) || HasPendingFiles() ? End(result) : CheckDataFiles();
}

// The settings of the patch library may keep data files out of this; they are as they are then.
void LSetClient::CheckDataFiles() {
    pass = LEvent::DataFiles;
    const Result begun = client->CheckDatFiles(0, 0);
    GoOn(begun == Unexpected ? NothingToPatch : begun);
}

void LSetClient::OnCheckDatFilesResult(Result result, const char16_t*, int32_t, int64_t bytes) {
    if (Failed(result)) return End(result);
    BeginPass(bytes);
    GoOn(client->PatchDatFiles());
}

void LSetClient::OnProgress(const char16_t*, int32_t, uint64_t, uint64_t allBytes) {
    // The library gives the sum so far, so it replaces done: 50 of 200 bytes tells 25 percent.
    done = allBytes;
    Tell(patch_event::Progress, LValue::OfDouble(GetPercent()));
}

Result LSetClient::QueryInterface(const InterfaceId& id, void** out) {
    // The casts matter because the two sink bases are separate parts of this object. No reference
    // is counted, as AddRef and Release do nothing; the object must outlive the client, which the
    // destructor sees to through Unbind.
    if (id == IMendClientEventSink::Id || id == IObject::Id) {
        *out = static_cast<IMendClientEventSink*>(this);
    } else if (id == IMendClientAsyncResultSink::Id) {
        *out = static_cast<IMendClientAsyncResultSink*>(this);
    } else {
        return NoInterface;
    }
    return Ok;
}

}  // namespace launcher
