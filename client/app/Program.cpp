/*
 * Takes the client from its command line to its exit code. RunProgram sets up crash reports,
 * splits the command line, finds the user's folder, opens the log, and then has the application
 * made, initialised and run. The steps share launchSettings.userDataFolder: MakeUserFolders fills
 * it, and FindPreferencesFile and OpenLog read it afterwards, so it has to come first. What was
 * set up is taken down again after the application has ended.
 */
#include "client/app/Program.h"

#include <cstdio>

#include "client/app/ClassFactory.h"
#include "client/app/ClientApplication.h"
#include "client/data/MissingDataDialog.h"
#include "client/services/BuildVersion.h"
#include "client/services/CrashReporter.h"
#include "client/services/LaunchSettings.h"
#include "client/services/ReportFile.h"
#include "core/Paths.h"
#include "core/config/PerfCounter.h"
#include "platform/File.h"
#include "platform/FloatExceptions.h"
#include "platform/IniFile.h"
#include "platform/Process.h"

namespace {

void MakeUserFolders() {
    const std::string documents = platform::DocumentsFolder();
    // Without documents the folder's name is left alone. An empty name keeps FindPreferencesFile
    // and OpenLog to the current folder.
    if (documents.empty()) return;
    launchSettings.userDataFolder.Format("%s/Brasken/Tovar 2", documents);
    (void)CreateDirectoryPath(launchSettings.userDataFolder);  // what needs it tells when it is missing
    CrashReporter::SetReportFolder(launchSettings.userDataFolder);
}

// A program of its own, which may lie beside the data files. It comes up at every start until the preferences say no.
void RunConfigTool() {
    const std::string tool = platform::CurrentFolder() + "/ZR2Config";
    const std::string preferences = FindPreferencesFile().Text();
    // A missing entry reads as -1, not 0, so the tool starts unless the preferences hold a written
    // 0.
    if (!platform::FileExists(tool) || platform::ReadIniInt(preferences, "General", "RunConfigTool", -1) == 0) return;
    (void)platform::StartProgram(tool, {}, true);
}

// In the current folder. Where that is not the player's own, or another client writes there, among his documents.
void OpenLog() {
    constexpr char Log[] = "vantor.log";
    PString ownLog;
    ownLog.Format("%s/%s", launchSettings.userDataFolder, Log);
    // SetPath is the test and the deed at once: the second path is tried only when the first is
    // refused.
    if (!ReportFile::SetPath(Log) && !launchSettings.userDataFolder.IsEmpty()) ReportFile::SetPath(ownLog);
    DataErrorReporter::SetDialog(MissingDataDialog);
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Dialog, ReportFile::GetPath(), true));
}

// The application from its making to its end; true after a complete run.
bool RunApplication(CommandLineParser::ArgumentVector arguments) {
    // Needs the factory that RunProgram has created. The application is destroyed on every return
    // from here, and so before RunProgram destroys the factory.
    const std::unique_ptr<ClientApplication> application = ClassFactory::Get()->CreateApplication();
    if (!application->Init(arguments, true)) return false;
    if (!application->StartUp("Tovar 2", application->GetWidth(), application->GetHeight())) return false;
    application->Run();
    return true;
}

}  // namespace

const PString& GetUserDataFolder() {
    return launchSettings.userDataFolder;
}

PString FindPreferencesFile() {
    constexpr char Name[] = "Preferences.ini";
    PString path;
    path.Format("%s/%s", GetCurrentDirectoryPath(), Name);
    // When neither folder has the file, the path among the documents comes back all the same, so a
    // caller can't take it that the file exists.
    if (!FileExists(path) && !launchSettings.userDataFolder.IsEmpty())
        path.Format("%s/%s", launchSettings.userDataFolder, Name);
    return path;
}

int RunProgram(const PString& commandLine) {
    if (!CrashReporter::Initialize()) return 1;
    std::vector<char> buffer;
    std::vector<const char*> arguments;
    if (!SplitCommandString(commandLine.Text(), buffer, arguments)) {
        std::fputs("A quote in the command line has no end.\n", stderr);
        return 1;
    }

    // Serves until OpenLog puts the reporter with dialog and log file in its place.
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Silent));
    constexpr uint32_t AllButZeroDivide = 0x80017;
    platform::SetFloatExceptions(false, AllButZeroDivide);
    MakeUserFolders();
    RunConfigTool();
    OpenLog();
    InitBuildVersion(GetModulePath());

    ClassFactory::Create();
    const bool completed = RunApplication(arguments);

    ClassFactory::Destroy();
    // The counters are described before the registry is shut down, and after the application's
    // end, so that its last counts are in.
    CrashReporter::DebugPrint("Counters:\n%s", CounterRegistry::Describe());
    CounterRegistry::Shutdown();
    SetThreadReporter(nullptr);
    return completed ? 0 : 1;
}
