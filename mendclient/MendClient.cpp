/*
 * Answers the host's calls by asking the server or by running one session at a time, and lets
 * OnUpdate() deliver the outcome. A check first sends a request through Ask(); the response
 * handler goes through EndAsking() and starts a session, whose Finish() tells the host. What
 * sessions leave behind stays in `state`, where flags bind the order of calls: files are
 * downloaded after a check, and data files are patched after theirs. A timeout or an abort marks a
 * request as given up, and OnUpdate() then drops it.
 */
#include "mendclient/MendClient.h"

#include "mendclient/DatSessions.h"
#include "mendclient/DownloadSession.h"
#include "mendclient/FileCheck.h"
#include "online/SelfPatch.h"
#include "online/component/ServiceSettings.h"
#include "online/crypto/Uuid.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/File.h"

namespace online {

using namespace patch_result;
using component_result::Started;

namespace {

// The sink as the one of this component, if it is.
template <class Interface>
Ref<Interface> Query(IObject* sink, const char* complaint) {
    void* found = nullptr;
    if (!sink || Failed(sink->QueryInterface(Interface::Id, &found))) {
        ReportMend(complaint);
        return {};
    }
    return Ref(static_cast<Interface*>(found));
}

}  // namespace

MendClient::MendClient(Protocol protocol) : OEComponent(protocol, MakeSetup()) {
    RegisterPatchMessages();
}

ComponentSetup MendClient::MakeSetup() {
    // The result is an argument to the base class's constructor, so this runs before any member
    // exists and must not use one.
    constexpr const char16_t* Section = u"mendclient";
    return {TargetId::Endpoint(402), TargetId::Endpoint(401), 0x2F100000, "patch", Section, ReadServerKey(Section)};
}

void MendClient::SetFolder(FilePath& folder, const char16_t* path) {
    const std::string full = platform::ToUtf8(FilePath(path).FullPath());
    // The folder is kept as a full, resolved path, so that paths joined to it later do not depend
    // on how the host wrote it.
    folder.Assign(PSWideString(std::u16string_view(platform::FromUtf8(platform::ResolvePath(full)))));
}

void* MendClient::FindOwnInterface(const InterfaceId& id) {
    constexpr InterfaceId SecondId{0xAB74473C, 0x0575, 0x4BD8, {0xB7, 0x99, 0x95, 0xBA, 0xC6, 0x7F, 0xC4, 0x74}};
    // The cast picks the right base within this object, since the caller gets an untyped pointer.
    // A request for the second id is answered with the same interface as IMendClient's own.
    if (id == PatchResponseHandler::Id) return static_cast<PatchResponseHandler*>(this);
    return OEComponent::FindOwnInterface(id == SecondId ? IMendClient::Id : id);
}

Result MendClient::Initialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events,
                              const char16_t* iniPath, const char16_t* iniSection) {
    const Result initialized = DoInitialize(results, events, iniPath, iniSection);
    if (Failed(initialized)) return initialized;
    // A sink of the wrong kind is logged but does not fail the call. The member is then empty,
    // which is why results are sent only after a test of the sink.
    settings.resultSink =
        Query<IMendClientAsyncResultSink>(results, "The result sink cannot be cast to IMendClientAsyncResultSink.");
    settings.eventSink = Query<IMendClientEventSink>(events, "The event sink cannot be cast to IMendClientEventSink.");
    return initialized;
}

Result MendClient::SetAnonymousCredentials() {
    Uuid id;
    return Uuid::Create(id) ? SetTicket(ToWide(id.ToText()).CString(), nullptr) : OutOfMemory;
}

// --- sessions ---

Result MendClient::StartSession(std::unique_ptr<PatchSession> newSession) {
    // The member is set only after a successful start, so a session that could not start is
    // destroyed here and leaves nothing to poll.
    if (!newSession || !newSession->Start()) return OutOfMemory;
    session = std::move(newSession);
    return Started;
}

void MendClient::EndSession() {
    if (!session) return;
    // The work has to end before the object goes, as it uses this component's state. Finish() is
    // not called, so the host gets no result.
    session->Abort();
    session->Join();
    session.reset();
}

Result MendClient::OnUpdate() {
    // It is gone before its result is told, so that the host can go on at once.
    if (session && !session->Poll()) std::exchange(session, nullptr)->Finish();
    const uint32_t now = platform::Ticks();  // before the look for what has come
    const Result result = ComponentBase::OnUpdate();
    HeedSilence(now);
    // Both ways of giving up, the timeout from HeedSilence() and the host's AbortPatch(), meet
    // here, after the base class has handled what came in.
    if (isAsking && givenUp != Ok) Requests().DropAllRequests();
    return result;
}

// A service may take a wish and never answer it; an answer may be long, and take its time, but not drip.
void MendClient::HeedSilence(uint32_t now) {
    constexpr uint32_t SignOfLife = 2048;  // bytes
    // Signed, because the base class's update may have led to a new Ask() after `now` was taken.
    // With now at 1000 and lastHeard at 1005 the silence is -5; unsigned it would be over four
    // billion and time out at once.
    const auto silence = static_cast<int32_t>(now - lastHeard);
    // The mark moves only when enough has come, so small amounts add up: three updates with 1000
    // bytes each give 1000, 2000 and 3000, and the third counts as a sign of life. If the patience
    // runs out before that, the request is given up.
    if (const uint32_t received = CountReceived(); received - lastReceived >= SignOfLife) {
        lastReceived = received;
        lastHeard = platform::Ticks();
    } else if (isAsking && givenUp == Ok && silence >= static_cast<int32_t>(settings.silencePatience)) {
        givenUp = HttpClient::TimedOut;
    }
}

void MendClient::AbortPatch() {
    if (isAsking) givenUp = Aborted;
    if (session) session->Abort();
}

Result MendClient::Ask(const Ref<RequestMessage>& request) {
    isAsking = true;
    // The marks are set anew for each request, so that an earlier abort, silence or bytes received
    // do not count against this one or for it.
    givenUp = Ok;
    lastHeard = platform::Ticks();
    lastReceived = CountReceived();
    return Requests().QueueRequest(request);
}

Result MendClient::EndAsking(Result answered) {
    isAsking = false;
    // Giving up outweighs the answer: when a good response still arrives after an abort, the
    // result is Aborted and no session starts.
    return givenUp != Ok ? givenUp : answered;
}

// --- files ---

Result MendClient::BeginPatchSession(int32_t ahead) {
    const bool isSetUp = !product.IsEmpty() && !settings.patch.Path().IsEmpty() && !settings.forward.Path().IsEmpty();
    if (IsBusy() || !isSetUp) return Unexpected;
    manager = {};
    wantsAhead = ahead != 0;
    return Ask(Ref<RequestMessage>(new BeginSessionRequest(product, language)));
}

void MendClient::OnBeginSessionResponse(Result result, const PSWideString& serverText, std::vector<PatchFile> files) {
    result = EndAsking(result);
    if (!Failed(result)) {
        // Set before the session is made from these settings, since the host's result and the
        // download addresses are built with this text.
        settings.serverText = serverText;
        result = StartSession(std::make_unique<FileCheck>(settings, state, std::move(files), wantsAhead));
    }
    // Only a failure is told here. Once a session has started, its Finish() tells the result, so
    // the host hears one of the two.
    if (Failed(result) && settings.resultSink) settings.resultSink->OnBeginPatchSessionResult(result, nullptr, -1, -1);
}

Result MendClient::ContinuePatchSession() {
    // The flag is taken back by the call itself: one finished check allows one download, and a
    // call refused because something is busy uses it up too.
    if (!std::exchange(state.hasBegun, false) || IsBusy()) return Unexpected;
    manager = {};
    return StartSession(std::make_unique<DownloadSession>(settings, state));
}

Result MendClient::RestoreAppliedFiles() {
    if (IsBusy()) return Unexpected;
    if (state.applied.empty()) return NothingDone;
    // This runs within the host's call, not in a session. The list is emptied first, so a second
    // call returns NothingDone, even if the first one failed halfway.
    return UndoFiles(std::exchange(state.applied, {}), settings, state.cache);
}

Result MendClient::SelfPatch(const char16_t* commandLine) {
    if (state.pending.empty()) return NothingDone;
    PSWideString command = commandLine;
    if (!commandLine) {
        std::vector<std::string> arguments = platform::ProgramArguments();
        std::vector<const char*> texts;
        // These pointers lead into `arguments`, which therefore must stay unchanged until the
        // command line is built.
        for (const std::string& each : arguments)
            texts.push_back(each.c_str());
        const std::string text = platform::CommandLineText(static_cast<int>(texts.size()), texts.data());
        command = PSWideString(std::u16string_view(platform::FromUtf8(text)));
    }
    return StartSelfPatch({settings.patch, settings.game, settings.backup, state.pending, command});
}

// --- data files ---

Result MendClient::CreateManager(bool ahead, int32_t option) {
    constexpr const char16_t* Library = u"DovMendClient.dll";
    const char* const kind = ahead ? "forward patching" : "patchtime";
    manager = {};
    if (!datLibrary.IsLoaded() && !datLibrary.Load("DovMendClient.dll")) {
        ReportSystem("Trying to load the dov patch client.", Library, MissingLibrary);
        return MissingLibrary;
    }
    const auto create = datLibrary.Find<CreateDatFileMendClientByGUIDFunction>("CreateDatFileMendClientByGUID");
    if (!create) {
        ReportSystem(ahead ? "Trying to get CreateDatFileMendClient" : "Trying to get CreatePatchtimeManager", Library,
                     Failure);
        return Failure;
    }
    IPatchingManager* made = nullptr;
    Result result = create(ahead ? ForwardPatchingManager : PatchtimeManager, &made);
    if (Failed(result)) {
        ReportMend("Could not make the %s manager", kind);
        return result;
    }
    // Stored before Init(), so that a failed manager can still be asked which data file it could
    // not open. CheckDatFiles() releases it after a failure.
    manager = Ref(made);
    result = manager->Init(settings.game.Path().CString(), patchFlag, option);
    if (!Failed(result)) return result;
    if (const char* const why = manager->GetOpenFailure(); *why) ReportMend("%s", why);
    ReportMend("Could not init the %s manager", kind);
    return result;
}

Result MendClient::CheckDatFiles(int32_t ahead, int32_t option) {
    if (IsBusy()) return Unexpected;
    if (!MendConfig().GetBool(u"PatchIterationData", true)) {
        ReportMend("CheckDatFiles() was called, but the PatchIterationData flag in the config file is false.");
        return Unexpected;
    }
    Result result = CreateManager(ahead != 0, option != 0);
    if (Failed(result)) {
        manager = {};
        ReportMend("Failed to create a %spatching manager in <%ls>: error 0x%08x", ahead ? "forward " : "",
                   settings.game.Path(), result);
        return result;
    }
    IPatchData* found = nullptr;
    result = manager->GetIterationList(&found);
    // Taken over before the result is looked at, so that the list is released on each way out.
    const Ref<IPatchData> list(found);
    if (Failed(result)) {
        ReportMend("Failed to get the iteration list from .dat files in <%ls>: error 0x%08x", settings.game.Path(),
                   result);
        return result;
    }
    SmartBuffer iterations;
    uint32_t length = 0;
    if (!iterations.Resize(list->GetSize())) return OutOfMemory;
    list->CopyTo(iterations.Data(), &length, iterations.Size());
    return Ask(Ref<RequestMessage>(new CheckRequest(product, iterations)));
}

void MendClient::OnCheckResponse(Result result, const PSWideString& serverText, uint32_t plan) {
    result = EndAsking(result);
    settings.serverText = serverText;
    if (Failed(result)) {
        state.hasChecked = true;
        ReportMend("CheckDatFiles returned with result 0x%08x", result);
    } else {
        // The manager is shared with the session and also kept here, because PatchDatFiles() needs
        // the counts that the check prepares in it.
        result = StartSession(std::make_unique<DatCheck>(settings, state, manager, plan));
    }
    if (Failed(result) && settings.resultSink)
        settings.resultSink->OnCheckDatFilesResult(result, settings.serverText.CString(), -1, -1);
}

Result MendClient::PatchDatFiles() {
    if (!std::exchange(state.hasChecked, false) || IsBusy()) return Unexpected;
    // BeginPatchSession() and ContinuePatchSession() release the manager, so a data check made
    // before them is no longer of use.
    if (!manager) {
        ReportMend("Either PatchDatFiles was called before CheckDatFiles or CheckDatFiles failed.");
        return Unexpected;
    }
    int32_t iterations = 0;
    const Result counted = manager->GetIterationCount(&iterations);
    if (Failed(counted)) {
        ReportMend("Could not get the number of iterations to patch");
        return counted;
    }
    // The manager is handed over and the member left empty, so patching data files again takes a
    // new CheckDatFiles().
    return StartSession(std::make_unique<InstallSession>(settings, std::exchange(manager, {}), iterations));
}

}  // namespace online
