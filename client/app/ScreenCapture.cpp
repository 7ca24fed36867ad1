#include "client/app/ScreenCapture.h"

#include "client/app/Program.h"
#include "client/scene/WorldView.h"
#include "client/services/CrashReporter.h"
#include "client/ui/UINames.h"
#include "core/Paths.h"
#include "core/ids/Actions.h"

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

ScreenCaptureKey::ScreenCaptureKey(WorldView& worldView) : view(worldView) {
    ListenToMessage(ui_notice::ActionReleased);
}

void ScreenCaptureKey::OnMessage(uint32_t, uintptr_t action) {
    if (action != action::SCREEN_CAPTURE || ScreenCapture(view.CaptureFrames(), GetUserDataFolder())) return;
    CrashReporter::DebugPrint("The picture could not be taken, or not be saved in \"%s\"", GetUserDataFolder());
}
