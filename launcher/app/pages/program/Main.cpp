#include "launcher/app/LandColors.h"
#include "launcher/app/pages/ZR2Launcher.h"
#include "launcher/winlib/TWinApp.h"
#include "online/Debug.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

int main() {
    using namespace online::Debug;
    // The client libraries go by these flags: they write logs, and leave the program alone otherwise.
    online::OrvelleDebugFlags = NotStarted | WritesToLog | LogsBesideProgram;
    // Settings, licence and libraries lie beside the program.
    if (!platform::SetCurrentFolder(platform::FolderPart(platform::ProgramPath()))) return 1;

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
