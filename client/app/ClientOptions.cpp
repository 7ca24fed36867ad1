// What the command line may say, and what it does.

#include <algorithm>

#include "client/app/ClientApplication.h"
#include "client/data/text/StringTableInfo.h"
#include "client/render/D3DRenderDriver.h"
#include "client/services/CrashReporter.h"
#include "client/services/LaunchSettings.h"
#include "client/services/ReportFlags.h"
#include "client/services/ResourceStrings.h"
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
    wpstring text = name.ToWide();
    text.ToLower();  // some bytes of two-byte characters look like capitals
    account = text.ToNarrow();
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
         "directly from the hard drive."},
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

// In the order of the options. Those that are not here fill their field, or are known and do nothing.
const ClientApplication::OptionAction ClientApplication::optionActions[] = {
    {"account",
     [](ClientApplication& app, const PString& value) {
         app.typedAccount = TextOf(value);
         app.SetAccount(app.typedAccount.ToNarrow());
         return true;
     }},
    {"autonomy",
     [](ClientApplication& app, const PString& value) {
         launchSettings.autonomyLevel = platform::ParseUInt32(value.Text(), 0);
         return launchSettings.autonomyLevel <= 3 || app.Refuse("Command line autonomy must be 0,1 or 2\n");
     }},
    {"chargen",
     [](ClientApplication&, const PString& value) {
         launchSettings.characterGenerationFile = value;
         return true;
     }},
    {"debug",
     [](ClientApplication&, const PString& value) {
         ReportFlags::Replace(platform::ParseUInt32(value.Text(), 0));
         return true;
     }},
    {"host",
     [](ClientApplication& app, const PString& value) {
         app.SetHost(TextOf(value));
         return true;
     }},
    {"maxgore",
     [](ClientApplication& app, const PString& value) {
         static constexpr const char* names[] = {"fun", "none", "low", "normal"};
         const auto* const name = std::ranges::find_if(names, [&](auto each) { return value.EqualsCase(each, false); });
         if (name == std::end(names)) return app.Refuse("gore level must be one of these: (fun,none,low,normal)");
         SetGoreAmountOverride(static_cast<uint32_t>(name - names) + 1);
         return true;
     }},
    {"greenblood",
     [](ClientApplication&, const PString&) {
         constexpr uint32_t Green = 1;
         SetGoreHueOverride(Green);
         return true;
     }},
    {"language",
     [](ClientApplication& app, const PString& value) {
         app.SetLanguage(value);
         return true;
     }},
    {"nodbwlib",
     [](ClientApplication&, const PString& value) {
         launchSettings.diskLibraryPath = value;
         return true;
     }},
    {"outport",
     [](ClientApplication& app, const PString&) {
         const bool isPort = app.outgoingPort >= 1 && app.outgoingPort <= 65535;
         return isPort || app.Refuse("Cli port must be between 1 and 65535\n");
     }},
    {"prefs",
     [](ClientApplication&, const PString& value) {
         return PreferencesFile::GetInstance()->SetPath(value) && Preferences::GetInstance()->SetFilePath(value);
     }},
    {"sornticket", [](ClientApplication& app, const PString&) { return app.TakeLoginTicket(); }},
    // Without a value the data files stay read-only; any value at all makes them writable.
    {"rodat",
     [](ClientApplication& app, const PString& value) {
         app.readOnlyData = value.IsEmpty();
         return true;
     }},
    {"watson",
     [](ClientApplication&, const PString& value) {
         platform::SetCrashNote("Report Server", value.AsView());
         return true;
     }},
    {"watsondxdiagoff",
     [](ClientApplication&, const PString&) {
         D3DRenderDriver::SetReportsEnabled(false);
         return true;
     }},
    {"watsondll",
     [](ClientApplication&, const PString& value) {
         CrashReporter::AddModule(value);
         return true;
     }},
    {"wfilelog",
     [](ClientApplication&, const PString& value) {
         launchSettings.scriptFileLogMask = platform::ParseUInt32(value.Text(), 0);
         return true;
     }},
    {"wprintlog",
     [](ClientApplication&, const PString& value) {
         launchSettings.scriptPrintLogMask = platform::ParseUInt32(value.Text(), 0);
         return true;
     }},
    {"dbwlib",
     [](ClientApplication&, const PString& value) {
         launchSettings.libraryName = value;
         return true;
     }},
};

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
    for (const OptionAction& each : optionActions) {
        if (option.longName == each.option) return each.apply(*this, value);
    }
    return true;
}

bool ClientApplication::Refuse(const char* why) {
    SetError(why);
    return false;
}

// The launcher leaves the ticket for one use.
bool ClientApplication::TakeLoginTicket() {
    constexpr char Key[] = "Software\\Brasken\\zr2";
    constexpr char Name[] = "SornTicket";
    constexpr size_t LongestTicket = 4095;
    platform::RegistryValue ticket;
    if (!platform::ReadRegistry(platform::Hive::CurrentUser, Key, Name, ticket)) return false;
    loginTicket = ticket.bytes.substr(0, LongestTicket).c_str();
    (void)platform::DeleteRegistryValue(platform::Hive::CurrentUser, Key, Name);
    return true;
}
