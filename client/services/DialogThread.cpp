/*
 * Runs the body on a worker thread and waits for it, so the body may capture the caller's locals
 * by reference.
 */
#include "client/services/DialogThread.h"

#include "client/services/CrashReporter.h"
#include "platform/Thread.h"

void RunOnDialogThread(const std::function<void()>& body) {
    platform::WorkerThread thread;
    const auto run = [&body] {
        body();
        return 0U;
    };
    if (thread.Create(run) && thread.Resume()) {
        thread.Wait();
    } else {
        CrashReporter::DebugPrint("Looks like the thread isn't going to start. Running the dialog in this thread.\n");
        body();
    }
}
