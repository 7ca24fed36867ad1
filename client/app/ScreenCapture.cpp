#include "client/app/ScreenCapture.h"

#include <utility>

#include "client/services/CrashReporter.h"
#include "core/Paths.h"

namespace {

PString FreePath(const PString& folder) {
    constexpr int32_t LastNumber = 99999;  // is written over when all are there
    PString path;
    int32_t number = -1;
    do {
        path.Format("%s/cap%d.jpg", folder, ++number);
    } while (number < LastNumber && FileExists(path));
    return path;
}

// So the thread makes no surface of its own: the device's list of them is for the main thread alone.
RefHandle<Surface> AsFileWantsIt(RefHandle<Surface> taken) {
    constexpr auto Plain = platform::PixelCode::R8G8B8;
    if (taken->Format().Code() == Plain) return taken;
    RefHandle<Surface> plain = MakeRef<Surface>();
    const bool isGood =
        plain->Create(taken->Width(), taken->Height(), static_cast<uint32_t>(Plain), true) && plain->CopyFrom(*taken);
    return isGood ? plain : RefHandle<Surface>();
}

}  // namespace

bool ScreenCapture::Save(RefHandle<Surface> taken, const PString& folder) {
    Finish();
    if (!taken || folder.IsEmpty()) return false;
    picture = AsFileWantsIt(std::move(taken));
    if (!picture) return false;
    const auto write = [&surface = *picture, path = FreePath(folder)]() -> uint32_t {
        if (!surface.SaveJpeg(path)) CrashReporter::DebugPrint("The picture could not be saved as \"%s\"", path);
        return 0;
    };
    if (writer.Create(write) && writer.Resume()) return true;
    write();  // there is no thread to be had
    picture = {};
    return true;
}

void ScreenCapture::Finish() {
    if (!picture) return;
    (void)writer.Wait();
    picture = {};
}
