#pragma once

// What the patch library and the program that loads it are to each other. The library exports CreateMendClient and
// IsVersionCompatible; its host makes a component, tells it the folders and drives it:
//
//     Connect           ->  OnConnectResult
//     BeginPatchSession ->  OnBeginPatchSessionResult      which files are not as the server has them
//     ContinuePatchSession -> OnContinuePatchSessionResult these are fetched, checked and applied
//     CheckDatFiles     ->  OnCheckDatFilesResult          which iterations the data files lack
//     PatchDatFiles     ->  OnPatchDatFilesResult          these are fetched and applied
//     SelfPatch             replaces files that were in use, when the host has ended
//
// Every result and event comes within Update, on the host's thread. The tables of operations are the border, so their
// order stays. Bytes are counted in 64 bits.

#include "online/component/IOEComponent.h"

namespace online {

// What a session tells while it works. An item is a file or an iteration, `number` counts them from 1. No text is null.
class IMendClientEventSink : public IOEComponentEventSink {
public:
    static constexpr InterfaceId Id{0x151B48AD, 0xE646, 0x4361, {0xBC, 0xA1, 0x95, 0xD1, 0x15, 0xBC, 0x95, 0x83}};

    // At most some fifty times a second, and when an item has come whole.
    virtual void OnProgress(const char16_t* item, int32_t number, uint64_t itemBytes, uint64_t allBytes) = 0;
    // Something failed. `target` is the file or folder that was to be written, where there is one.
    virtual void OnPatchStatus(Result result, int32_t status, const char16_t* item, const char16_t* source,
                               const char16_t* target) = 0;
    virtual void OnItemStarted(const char16_t* item, int32_t number, int64_t size) = 0;  // -1: nobody knows
    // 1 for a file that was in use, and is pending.
    virtual void OnPatchDone(Result result, const char16_t* item, int32_t number, uint64_t bytes) = 0;
    virtual void OnFileDeferred(Result result, const char16_t* item, const char16_t* path) = 0;
    // A step of an item has ended. Before OnBeginPatchSessionResult: a file is being read, to know whether it is
    // current.
    virtual void OnItemUpdate(Result result, const char16_t* text, int32_t number, uint64_t bytes) = 0;

protected:
    ~IMendClientEventSink() = default;
};

// How the calls ended. Failures have counts of -1. An aborted one has undone what it applied.
class IMendClientAsyncResultSink : public IOEComponentAsyncResultSink {
public:
    static constexpr InterfaceId Id{0x387D808C, 0x881E, 0x4240, {0x9D, 0x25, 0xD5, 0xD1, 0x62, 0x7C, 0xF9, 0xBD}};

    // `bytes` are to be downloaded.
    virtual void OnBeginPatchSessionResult(Result result, const char16_t* serverText, int32_t files, int64_t bytes) = 0;
    virtual void OnContinuePatchSessionResult(Result result, int32_t applied, uint64_t bytes) = 0;
    virtual void OnCheckDatFilesResult(Result result, const char16_t* serverText, int32_t iterations,
                                       int64_t bytes) = 0;
    virtual void OnPatchDatFilesResult(Result result, int32_t applied, uint64_t bytes) = 0;

protected:
    ~IMendClientAsyncResultSink() = default;
};

class IMendClient : public IOEComponent {
public:
    static constexpr InterfaceId Id{0x4B84F41B, 0xBB40, 0x4126, {0x96, 0x00, 0x84, 0xFF, 0x47, 0x8D, 0xB4, 0xA7}};

    // `ahead`: also files that are to be had before their day.
    virtual Result BeginPatchSession(int32_t ahead) = 0;
    virtual Result ContinuePatchSession() = 0;
    virtual Result CheckDatFiles(int32_t ahead, int32_t option) = 0;
    virtual Result PatchDatFiles() = 0;
    // Whatever is on its way ends soon, with Aborted as its result.
    virtual void AbortPatch() = 0;
    // Undoes the last download session. 1 when there is nothing to undo.
    virtual Result RestoreAppliedFiles() = 0;

    virtual void SetProductName(const char16_t* name) = 0;
    virtual void SetPatchFlag(int32_t flag) = 0;
    virtual void SetLanguage(const char16_t* language) = 0;
    virtual void SetGameDirectory(const char16_t* path) = 0;
    virtual void SetForwardDirectory(const char16_t* path) = 0;  // for what comes before its day
    virtual void SetPatchDirectory(const char16_t* path) = 0;    // for what is to be applied
    virtual void SetBackupDirectory(const char16_t* path) = 0;   // for what was replaced

    // Files that were in use.
    virtual bool HasPendingFiles() = 0;
    // Begins to wait for the end of this program, to apply them and to start the command line, or this program's own.
    // 1 when no files are pending.
    virtual Result SelfPatch(const char16_t* commandLine) = 0;

    virtual void SetPatchMode(int32_t bytesPerSecond) = 0;  // 0: as fast as may be
    virtual Result SetAnonymousCredentials() = 0;
    virtual int32_t GetPatchMode() = 0;

protected:
    ~IMendClient() = default;
};

// Results beside those of components and of the system
namespace patch_result {
constexpr Result NothingDone = 1;
constexpr Result HashMismatch = 0x8004F003, BadIterationList = 0x8004F00B, UnknownProduct = 0x8004F00C,
                 NothingToPatch = 0x8004F00D, BadDecryption = 0x8004F00E, MissingLibrary = 0x8007007E;
}  // namespace patch_result

// The library's exports.
using CreateMendClientFunction = Result(void** out, const InterfaceId& id, uint32_t debugFlagsToClear);
using IsVersionCompatibleFunction = bool(uint32_t major, uint32_t minor, uint32_t build, uint32_t revision);

}  // namespace online
