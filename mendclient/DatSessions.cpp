/*
 * Checks data files for missing iterations and installs them. In both sessions Work does the job
 * and leaves its outcome in result, and Finish reports it to the result sink, if there is one. The
 * check asks the manager for the number of iterations and bytes; the installation takes the
 * iterations in order, getting each one's name, downloading it into memory and handing it to the
 * manager.
 */
#include "mendclient/DatSessions.h"

#include "mendclient/PatchData.h"

namespace online {

namespace {

struct Waiter final : IPatchWaiter {
    Waiter() { event.Create(); }
    void Set() override { event.Set(); }
    Event event;
};

}  // namespace

void DatCheck::Work() {
    Waiter waiter;
    result = manager->Prepare(plan, &waiter, 0);
    // Prepare only starts the work, and the manager signals its end through the waiter. Each later
    // step runs only while result is good, so the first failure is the one reported.
    if (!Failed(result) && !waiter.event.Wait()) result = Failure;
    if (!Failed(result)) result = manager->GetIterationCount(&iterations);
    if (!Failed(result)) result = manager->GetByteCount(&bytes);
}

void DatCheck::Finish() {
    // Set after a failed check too, and also without a sink.
    state.hasChecked = true;
    if (!settings.resultSink) return;
    settings.resultSink->OnCheckDatFilesResult(result, settings.serverText.CString(), Failed(result) ? -1 : iterations,
                                               Failed(result) ? -1 : bytes);
}

void InstallSession::Work() {
    for (int32_t i = 0; i < count && !proxy->IsAborted(); i++) {
        PSString name;
        result = Prepare(i, name);
        if (Failed(result)) {
            proxy->OnPatchStatus(result, 0, nullptr, nullptr, nullptr);
            return;
        }
        result = Apply(i + 1, name);
        // Counts successes only, while OnPatchDone is told of failures as well.
        if (!Failed(result)) applied++;
        proxy->OnPatchDone(result, ToWide(name).CString(), i + 1, proxy->CurrentBytes());
        if (!GoesOn()) return;
    }
}

Result InstallSession::Prepare(int32_t index, PSString& name) {
    constexpr uint32_t LongestName = 1024;
    char text[LongestName] = {};
    const Result named = manager->GetIterationName(index, text, LongestName);
    if (Failed(named)) {
        ReportMend("Could not get the iteration name: error 0x%08x", named);
        return named;
    }
    // The length is bounded, so a name that fills the whole array without a closing zero is not
    // read past its end.
    name.Assign(std::string_view(text, strnlen(text, LongestName)));
    proxy->BeginItem(ToWide(name), index + 1);
    proxy->OnItemStarted(ToWide(name).CString(), index + 1, -1);
    return Ok;
}

Result InstallSession::Apply(int32_t number, const PSString& name) {
    const PSWideString wideName = ToWide(name);
    PSWideString url = settings.serverText;
    // Adds a slash only if neither side brings one: "a" and "b" give "a/b", while "a/" and "b" are
    // joined as they are.
    if (!url.IsEmpty() && !url.GetView().ends_with(u'/') && !wideName.GetView().starts_with(u'/')) url.Append(u"/");
    url.Append(wideName);

    // Here the same number means thousandths of milliseconds.
    constexpr int32_t UsualPause = 20'000;
    SmartBuffer data;
    const Result got = Retry(UsualPause, 0.001, [&] {
        // Inside the retried function, so every attempt begins its download anew.
        proxy->BeginDownload(url, {});
        return http.GetToBuffer(url, data);
    });
    proxy->OnItemUpdate(Failed(got) ? got : Ok, url.CString(), number, proxy->CurrentBytes());
    if (Failed(got)) {
        ReportMend("Trying to download %ls. error 0x%08x", url, got);
        return got;
    }
    const Ref<IPatchData> wrapped(new PatchData(std::move(data)));
    uint32_t detail = 0;
    const Result done = wrapped ? manager->ApplyIterationData(name.CString(), wrapped.Get(), &detail) : OutOfMemory;
    if (Failed(done)) {
        ReportMend("Trying to apply iteration <%ls>. error %d", wideName, done);
        proxy->OnPatchStatus(done, 4, wideName.CString(), url.CString(), wideName.CString());
    }
    return done;
}

void InstallSession::Finish() {
    if (settings.resultSink) settings.resultSink->OnPatchDatFilesResult(result, applied, proxy->TotalBytes());
}

}  // namespace online
