#include "client/app/ScreenCapture.h"

#include "client/render/RenderDevice.h"
#include "core/Paths.h"

bool ScreenCapture(const PString& folder) {
    constexpr int32_t LastNumber = 99999;  // is written over when all are there
    RenderDevice* const device = RenderDevice::Get();
    const RefHandle<Surface> picture =
        device && !folder.IsEmpty() ? device->CaptureFrontBuffer() : RefHandle<Surface>();
    if (!picture) return false;
    PString path;
    int32_t number = -1;
    do {
        path.Format("%s/cap%d.jpg", folder, ++number);
    } while (number < LastNumber && FileExists(path));
    return picture->SaveJpeg(path);
}
