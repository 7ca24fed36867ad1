#include "client/app/ScreenCapture.h"

#include "core/Paths.h"

bool ScreenCapture(const RefHandle<Surface>& picture, const PString& folder) {
    constexpr int32_t LastNumber = 99999;  // is written over when all are there
    if (!picture || folder.IsEmpty()) return false;
    PString path;
    int32_t number = -1;
    do {
        path.Format("%s/cap%d.jpg", folder, ++number);
    } while (number < LastNumber && FileExists(path));
    return picture->SaveJpeg(path);
}
