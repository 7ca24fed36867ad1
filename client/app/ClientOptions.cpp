// What the command line may say, and what it does.

#include "client/app/ClientApplication.h"
#include "client/app/services/CrashReporter.h"
#include "client/app/services/LaunchSettings.h"
#include "client/app/services/ReportFlags.h"
#include "client/app/services/ResourceStrings.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "platform/Crash.h"
#include "platform/Number.h"
#include "platform/Registry.h"

namespace {

constexpr uint32_t GraphicsGroup = 0x40000002;
constexpr uint32_t LandscapeGroup = 0x40000004;
constexpr uint32_t LandscapeBlending = 0x40000014;

// Command lines are written in UTF-8, whatever the code page of the game's own texts.
wpstring TextOf(const PString& argument) {
    constexpr unsigned Utf8 = 65001;
    return argument.ToWide(Utf8);
}

}  // namespace

void ClientApplication::SetAccount(const PString& name) {
    account = name;
    account.ToLower();
}

void ClientApplication::Print(const char* text) {
    CommandLineParser::Print(text);
    printed.Append(text);
}

void ClientApplication::OnParseFailed() {
    ShowErrorMessage(205);
}

void ClientApplication::RegisterOptions(CommandLineArgTable& table) {
    using enum CommandLineArgKind;
    const CommandLineArg options[] = {
        {Value, 'a', "account", "<string>: Specifies the account name to logon with."},
        {OptionalValue, 0, "autonomy", "<int>: Specify the level of autonomy. 0,1 or 2."},
        {Value, 'c', "chargen", "<filename>: Creating a character saves data the stress clients need."},
        {Value, 0, "debug", "<32 bitfield>: Controls what kinds of debug outputs are enabled."},
        {Value, 0, "dropmip", "<0-10>: Drop specified number of mip levels."},
        {Value, 0, "frill", "<0-5>: Enable and set frill object radius."},
        {Switch, 0, "fullscreen", "Forces fullscreen mode on debug builds", &windowed, 0},
        {Value, 'h', "host", "[host/IP]:Specifies where to find the server to talk to."},
        {Value, 0, "height", "<int>: Specify window height.", &height},
        {Value, 0, "width", "<int> : Specify windows width.", &width},
        {Switch, 0, "imeon", "Actives the IME system for typing extended characters.", &inputMethod},
        {Value, 0, "maxgore", "Forces the maximum gore level (fun,none,low,normal)"},
        {Switch, 0, "greenblood", "Forces the game to use green blood"},
        {Switch, 0, "ff", "Force fixed function vertex pipeline."},
        {Value, 0, "language", "<string>: Language to run the client in."},
        {Switch, 0, "ls", "Activate landscape shadows."},
        {Switch, 0, "lb", "Activate landscape terrain blending."},
        {Switch, 0, "nolb", "Disable landscape terrain blending."},
        {OptionalValue, 0, "nodbwlib",
         "Tells the client not to use the database cache for locating the wlib.  Instead, the wlib will be loaded "
         "directly "
         "from the hard drive."},
        {Value, 0, "outport", "<1-65535>: Specify the outgoing network port to use.", &outgoingPort},
        {Value, 'p', "port", "<1-65535>: Specify the server port to contact. See 'host'", &port},
        {Value, 0, "prefs", "<string>: Specify the preferences file to use.", &preferencesFile},
        {Value, 'z', "sornticketdirect", "<string>: Specify ticket data.", &loginTicket},
        {Switch, 0, "sornticket", "Load ticket data"},
        {Value, 0, "farview", "<1-25>: Set the landscape farview radius."},
        {Switch, 0, "refreshrate", "Turn off optimal refresh rate"},
        {Switch, 0, "regserver", "Stores a string value with the client's current version into the registry."},
        {OptionalValue, 0, "rodat", "Opens the DAT files readonly"},
        {Switch, 0, "sb", "Activate stencil buffer."},
        {Switch, 0, "sw", "Force software vertex processing."},
        {Switch, 0, "usemem", "Enables the use of the memory manager.", &memoryManager},
        {Switch, 0, "vectgraph", "Will have a client with vector graphics UI.", &vectorGraphics},
        {OptionalValue, 0, "watson", "Handler crashes using watson. You can optionally specify a watson server."},
        {Switch, 0, "watsondxdiagoff", "If specified, then watson reports will not include dxdiag info."},
        {Value, 0, "watsondll", "<string>: Specify a DLL that will be included in a watson debug report."},
        {Value, 0, "wfilelog", "<32 bitmask>: Specifies bitmask for weenie file logging."},
        {Value, 0, "wprintlog", "<32 bitmask>: Specifies bitmask for weenie printf logging."},
        {Value, 0, "dbwlib", "<wlib name> : Specifies the exact wlib contained in the datfiles to use."},
        {Switch, 0, "kchat", "Use the Brasken chat room system.", &chat},
        {Value, 0, "kchatdll", "<dll path> : Specifies the dll to load for chat client services", &chatLibrary},
    };
    for (const CommandLineArg& option : options)
        AddArgument(table, option);
}

ClientApplication::OptionAction ClientApplication::FindAction(const PString& option) {
    static constexpr struct {
        const char* option;
        OptionAction action;
    } actions[] = {
        {"account", &ClientApplication::ApplyAccount},
        {"autonomy", &ClientApplication::ApplyAutonomy},
        {"chargen", &ClientApplication::ApplyCharacterGeneration},
        {"dbwlib", &ClientApplication::ApplyScriptName},
        {"debug", &ClientApplication::ApplyReportFlags},
        {"greenblood", &ClientApplication::ApplyGreenBlood},
        {"host", &ClientApplication::ApplyHost},
        {"language", &ClientApplication::ApplyLanguage},
        {"maxgore", &ClientApplication::ApplyMaximumGore},
        {"nodbwlib", &ClientApplication::ApplyScriptFile},
        {"outport", &ClientApplication::ApplyOutgoingPort},
        {"prefs", &ClientApplication::ApplyPreferencesFile},
        {"rodat", &ClientApplication::ApplyReadOnlyData},
        {"sornticket", &ClientApplication::ApplyLoginTicket},
        {"watson", &ClientApplication::ApplyReportServer},
        {"watsondll", &ClientApplication::ApplyReportModule},
        {"watsondxdiagoff", &ClientApplication::ApplyNoDisplayDiagnostics},
        {"wfilelog", &ClientApplication::ApplyScriptFileLog},
        {"wprintlog", &ClientApplication::ApplyScriptPrintLog},
    };
    for (const auto& each : actions) {
        if (option == each.option) return each.action;
    }
    return nullptr;
}

bool ClientApplication::BindValue(const CommandLineArg& option, const PString& value) {
    // Switches that stand for a setting of this one run.
    static constexpr struct {
        const char* option;
        uint32_t group, key;
        bool value;
    } overrides[] = {
        {"ff", GraphicsGroup, 0x4000000D, true},
        {"lb", LandscapeGroup, LandscapeBlending, true},
        {"nolb", LandscapeGroup, LandscapeBlending, false},
        {"sb", GraphicsGroup, 0x40000008, true},
        {"sw", GraphicsGroup, 0x4000000C, true},
    };

    if (!CommandLineParser::BindValue(option, value)) return false;
    for (const auto& each : overrides) {
        if (option.longName == each.option) {
            PreferencesFile::GetInstance()->SetOverrideBool(each.group, each.key, each.value);
        }
    }
    const OptionAction action = FindAction(option.longName);
    return !action || (this->*action)(value);
}

bool ClientApplication::ApplyAccount(const PString& value) {
    SetAccount(TextOf(value).ToNarrow());
    return true;
}

bool ClientApplication::ApplyHost(const PString& value) {
    SetHost(TextOf(value));
    return true;
}

bool ClientApplication::ApplyAutonomy(const PString& value) {
    const uint32_t level = platform::ParseUInt32(value.Text(), 0);
    if (level > 3) {
        SetError("Command line autonomy must be 0,1 or 2\n");
        return false;
    }
    launchSettings.autonomyLevel = level;
    return true;
}

bool ClientApplication::ApplyCharacterGeneration(const PString& value) {
    launchSettings.characterGenerationFile = value;
    return true;
}

// The launcher leaves the ticket for one use.
bool ClientApplication::ApplyLoginTicket(const PString&) {
    constexpr char Key[] = "Software\\Brasken\\zr2";
    constexpr char Name[] = "SornTicket";
    constexpr size_t LongestTicket = 4095;
    platform::RegistryValue ticket;
    if (!platform::ReadRegistry(platform::Hive::CurrentUser, Key, Name, ticket)) return false;
    loginTicket = ticket.bytes.substr(0, LongestTicket).c_str();
    return platform::DeleteRegistryValue(platform::Hive::CurrentUser, Key, Name);
}

bool ClientApplication::ApplyLanguage(const PString& value) {
    SetLanguage(value);
    return true;
}

bool ClientApplication::ApplyMaximumGore(const PString& value) {
    static constexpr const char* names[] = {"fun", "none", "low", "normal"};
    for (uint32_t i = 0; i < std::size(names); i++) {
        if (!value.EqualsCase(names[i], false)) continue;
        launchSettings.maximumGore = static_cast<GoreLevel>(i + 1);
        return true;
    }
    SetError("gore level must be one of these: (fun,none,low,normal)");
    return false;
}

bool ClientApplication::ApplyGreenBlood(const PString&) {
    launchSettings.greenBlood = true;
    return true;
}

bool ClientApplication::ApplyScriptFile(const PString& value) {
    launchSettings.scriptLibraryFile = value;
    return true;
}

bool ClientApplication::ApplyScriptName(const PString& value) {
    launchSettings.scriptLibraryName = value;
    return true;
}

bool ClientApplication::ApplyOutgoingPort(const PString&) {
    if (outgoingPort >= 1 && outgoingPort <= 65535) return true;
    SetError("Cli port must be between 1 and 65535\n");
    return false;
}

bool ClientApplication::ApplyPreferencesFile(const PString& value) {
    return PreferencesFile::GetInstance()->SetPath(value) && Preferences::GetInstance()->SetFilePath(value);
}

// Without a value the data files stay read-only; any value at all makes them writable.
bool ClientApplication::ApplyReadOnlyData(const PString& value) {
    readOnlyData = value.IsEmpty();
    return true;
}

bool ClientApplication::ApplyReportFlags(const PString& value) {
    ReportFlags::Replace(platform::ParseUInt32(value.Text(), 0));
    return true;
}

bool ClientApplication::ApplyReportServer(const PString& value) {
    if (!value.IsEmpty()) platform::SetCrashNote("Report Server", value.Text());
    return true;
}

bool ClientApplication::ApplyReportModule(const PString& value) {
    CrashReporter::AddModule(value);
    return true;
}

bool ClientApplication::ApplyNoDisplayDiagnostics(const PString&) {
    launchSettings.displayDiagnostics = false;
    return true;
}

bool ClientApplication::ApplyScriptFileLog(const PString& value) {
    launchSettings.scriptFileLogMask = platform::ParseUInt32(value.Text(), 0);
    return true;
}

bool ClientApplication::ApplyScriptPrintLog(const PString& value) {
    launchSettings.scriptPrintLogMask = platform::ParseUInt32(value.Text(), 0);
    return true;
}
