#pragma once

// The component that the library gives to its host.

#include <memory>

#include "mendclient/IPatchingManager.h"
#include "mendclient/PatchSession.h"
#include "mendclient/PatchState.h"
#include "online/component/OEComponent.h"
#include "platform/Process.h"

namespace online {

class MendClient final : public OEComponent<IMendClient>, private PatchResponseHandler {
public:
    explicit MendClient(Protocol protocol);
    ~MendClient() override { EndSession(); }

    Result Initialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events, const char16_t* iniPath,
                      const char16_t* iniSection) override;

    Result BeginPatchSession(int32_t ahead) override;
    Result ContinuePatchSession() override;
    Result CheckDatFiles(int32_t ahead, int32_t option) override;
    Result PatchDatFiles() override;
    void AbortPatch() override;
    Result RestoreAppliedFiles() override;

    void SetProductName(const char16_t* name) override { product = name; }
    void SetPatchFlag(int32_t flag) override { patchFlag = flag; }
    void SetLanguage(const char16_t* newLanguage) override { language = newLanguage; }
    void SetGameDirectory(const char16_t* path) override { SetFolder(settings.game, path); }
    void SetForwardDirectory(const char16_t* path) override { SetFolder(settings.forward, path); }
    void SetPatchDirectory(const char16_t* path) override { SetFolder(settings.patch, path); }
    void SetBackupDirectory(const char16_t* path) override { SetFolder(settings.backup, path); }

    bool HasPendingFiles() override { return !state.pending.empty(); }
    Result SelfPatch(const char16_t* commandLine) override;

    void SetPatchMode(int32_t bytesPerSecond) override { settings.bytesPerSecond = bytesPerSecond; }
    Result SetAnonymousCredentials() override;
    int32_t GetPatchMode() override { return settings.bytesPerSecond; }

    // Milliseconds that a file server may say nothing, and that the service may take for an answer.
    void SetSilencePatience(uint32_t milliseconds) { settings.silencePatience = milliseconds; }

private:
    static ComponentSetup MakeSetup();
    // As it is spelled on the disk, which saves looking for it with every file.
    static void SetFolder(FilePath& folder, const char16_t* path);

    void* FindOwnInterface(const InterfaceId& id) override;
    Result OnUpdate() override;
    void HeedSilence(uint32_t now);
    // A request is on its way, or a session runs.
    bool IsBusy() const { return isAsking || session; }
    Result Ask(const Ref<RequestMessage>& request);
    // Of an answer, or of having given it up.
    Result EndAsking(Result answered);
    Result StartSession(std::unique_ptr<PatchSession> newSession);
    void EndSession();

    void OnBeginSessionResponse(Result result, const PSWideString& serverText, std::vector<PatchFile> files) override;
    void OnCheckResponse(Result result, const PSWideString& serverText, uint32_t plan) override;
    Result CreateManager(bool ahead, int32_t option);

    PatchSettings settings;
    PatchState state;
    std::unique_ptr<PatchSession> session;
    PSWideString product;
    PSWideString language = u"english";
    int32_t patchFlag = 1;
    bool wantsAhead = false;
    bool isAsking = false;
    uint32_t lastHeard = 0;     // of the answer, or when it was asked for; in ticks
    uint32_t lastReceived = 0;  // then, as the connection counts
    Result givenUp = Ok;        // why nobody waits for the answer any more

    platform::Library datLibrary;  // outlives its managers
    Ref<IPatchingManager> manager;
};

}  // namespace online
