#include "launcher/app/LandColors.h"
#include "launcher/app/pages/ZR2Launcher.h"
#include "launcher/winlib/TWinApp.h"
#include "online/Debug.h"
#include "online/Startup.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

int main() {
    using namespace online::Debug;
    // Settings, licence and libraries lie beside the program.
    if (!platform::SetCurrentFolder(platform::FolderPart(platform::ProgramPath()))) return 1;
    online::OrvelleDebugFlags =
        NotStarted | WritesToLog | LogsBesideProgram | CatchesExceptions | HandlesAssertions | ShowsCrashes;
    static_cast<void>(online::StartDebugging(0));
    // The client libraries go by these flags, too. One report of a crash is enough.
    SetFlags(CatchesExceptions, false);

    platform::Resources& resources = platform::ProgramResources();
    launcher::UseLandColors();
    const launcher::Artwork artwork(resources);
    launcher::ZR2Launcher::AddResources(resources);
    launcher::TWinApp app;
    launcher::ZR2Launcher window;
    app.SetMainWindow(&window);
    if (!window.Create()) return 1;
    if (window.HasStarted()) window.ShowWin();
    return app.Run();
}
