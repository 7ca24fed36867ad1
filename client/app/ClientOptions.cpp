// What the command line may say, and what it does.

#include <algorithm>

#include "client/app/ClientApplication.h"
#include "client/data/text/StringTableInfo.h"
#include "client/render/D3DRenderDriver.h"
#include "client/script/FlagWords.h"
#include "client/services/CrashReporter.h"
#include "client/services/LaunchSettings.h"
#include "client/services/ReportFlags.h"
#include "client/services/ResourceStrings.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "platform/Crash.h"
#include "platform/Number.h"
#include "platform/Registry.h"

namespace {

constexpr uint32_t GreenBlood = 1;  // of the hues

// Command lines are written in UTF-8, whatever the code page of the game's own texts.
wpstring TextOf(const PString& argument) {
    // Windows numbers UTF-8 as code page 65001. ToWide is called without a page where the text is
    // the game's own, as in SetAccount.
    constexpr unsigned Utf8 = 65001;
    return argument.ToWide(Utf8);
}

}  // namespace

// The name arrives in the game's own code page, is lowered as wide text and goes back the same
// way, so "HERO" and "Hero" both end as "hero" in account, whoever sets it.
void ClientApplication::SetAccount(const PString& name) {
    wpstring text = name.ToWide();
    text.ToLower();  // some bytes of two-byte characters look like capitals
    account = text.ToNarrow();
}

// What the parser says goes to the base class as before and is also added to the end of printed,
// so the pieces stay there in the order in which they came. The call must name the base class, or
// it would call itself without end.
void ClientApplication::Print(const char* text) {
    CommandLineParser::Print(text);
    printed.Append(text);
}

// The log gets the parser's own message; the player sees the one numbered 205, whatever the
// mistake was.
void ClientApplication::OnParseFailed() {
    CrashReporter::DebugPrint("The command line was not understood: %s", ErrorMessage());
    ShowErrorMessage(205);
}

// What an option does stands in its row: a field takes the value, a function acts on it, or the option is known and
// does nothing.
void ClientApplication::RegisterOptions(CommandLineArgTable& table) {
    using enum CommandLineArgKind;
    // The handlers below take this by copy, so it is still there for a handler that runs after
    // this method has returned.
    const auto numberOf = [](const PString& value) { return platform::ParseUInt32(value.Text(), 0); };
    // A handler answers whether the argument is accepted; those that cannot fail do their work
    // before a comma and then answer true. Many rows hold the address of a field or this pointer,
    // so the application has to stay alive and in place for as long as the table is used. The row
    // of fullscreen ends in 0 because its field, windowed, means the opposite.
    const CommandLineArg options[] = {
        {Value, 'a', "account", "<string>: Specifies the account name to logon with.",
         [this](const PString& value) {
             // This keeps the name as the player typed it, while account gets the lower-case form:
             // "Hero" stays "Hero" here and becomes "hero" there.
             typedAccount = TextOf(value);
             // SetAccount expects the game's code page, so the name goes through wide text first.
             // Handing on the UTF-8 bytes of value would garble a name with letters outside ASCII.
             SetAccount(typedAccount.ToNarrow());
             return true;
         }},
        {OptionalValue, 0, "autonomy", "<int>: Specify the level of autonomy. 0,1 or 2.",
         [=, this](const PString& value) {
             launchSettings.autonomyLevel = numberOf(value);
             return launchSettings.autonomyLevel <= 3 || Refuse("Command line autonomy must be 0,1 or 2\n");
         }},
        {Value, 'c', "chargen", "<filename>: Creating a character saves data the stress clients need.",
         &launchSettings.characterGenerationFile},
        {Value, 0, "debug", "<32 bitfield>: Controls what kinds of debug outputs are enabled.",
         [=](const PString& value) { return ReportFlags::Replace(numberOf(value)), true; }},
        {Value, 0, "dropmip", "<0-10>: Drop specified number of mip levels."},
        {Value, 0, "frill", "<0-5>: Enable and set frill object radius."},
        {Switch, 0, "fullscreen", "Forces fullscreen mode on debug builds", &windowed, 0},
        {Value, 'h', "host", "[host/IP]:Specifies where to find the server to talk to.",
         [this](const PString& value) { return SetHost(TextOf(value)), true; }},
        {Value, 0, "height", "<int>: Specify window height.", &height},
        {Value, 0, "width", "<int> : Specify windows width.", &width},
        {Switch, 0, "imeon", "Actives the IME system for typing extended characters.", &inputMethod},
        {Value, 0, "maxgore", "Forces the maximum gore level (fun,none,low,normal)",
         [this](const PString& value) { return SetGoreAmount(value); }},
        {Switch, 0, "greenblood", "Forces the game to use green blood",
         [](const PString&) { return SetGoreHueOverride(GreenBlood), true; }},
        {Value, 0, "language", "<string>: Language to run the client in.", &language},
        {Switch, 0, "ls", "Activate landscape shadows."},
        {OptionalValue, 0, "nodbwlib",
         "Tells the client not to use the database cache for locating the wlib.  Instead, the wlib will be loaded "
         "directly from the hard drive.",
         [](const PString& value) { return launchSettings.diskLibraryPath = value, true; }},
        {Value, 0, "outport", "<1-65535>: Specify the outgoing network port to use.",
         [=, this](const PString& value) {
             outgoingPort = numberOf(value);
             // Both ends of the range are allowed. 0 is refused, which leaves it free to mean in
             // outgoingPort that no port was given.
             const bool isPort = outgoingPort >= 1 && outgoingPort <= 65535;
             return isPort || Refuse("Cli port must be between 1 and 65535\n");
         }},
        {Value, 'p', "port", "<1-65535>: Specify the server port to contact. See 'host'", &port},
        {Value, 0, "prefs", "<string>: Specify the preferences file to use.",
         [this](const PString& value) {
             // Once this is filled, HasPreferencesFile answers true and
             // GameClientApplication::StartUp no longer looks for a file itself. An empty value
             // leaves that search in force.
             preferencesFile = value;
             // Both objects need the same path. If the first one refuses it, the second is not
             // asked and the option fails.
             return PreferencesFile::GetInstance()->SetPath(value) && Preferences::GetInstance()->SetFilePath(value);
         }},
        {Value, 'z', "sornticketdirect", "<string>: Specify ticket data.", &loginTicket},
        {Switch, 0, "sornticket", "Load ticket data", [this](const PString&) { return TakeLoginTicket(); }},
        {Value, 0, "farview", "<1-25>: Set the landscape farview radius."},
        {Switch, 0, "refreshrate", "Turn off optimal refresh rate"},
        {Switch, 0, "regserver", "Stores a string value with the client's current version into the registry."},
        // Without a value the data files stay read-only; any value at all makes them writable.
        {OptionalValue, 0, "rodat", "Opens the DAT files readonly",
         [this](const PString& value) { return readOnlyData = value.IsEmpty(), true; }},
        {Switch, 0, "usemem", "Enables the use of the memory manager.", &memoryManager},
        {Switch, 0, "vectgraph", "Will have a client with vector graphics UI.", &vectorGraphics},
        {OptionalValue, 0, "watson", "Handler crashes using watson. You can optionally specify a watson server.",
         [](const PString& value) { return platform::SetCrashNote("Report Server", value.AsView()), true; }},
        {Switch, 0, "watsondxdiagoff", "If specified, then watson reports will not include dxdiag info.",
         [](const PString&) { return D3DRenderDriver::SetReportsEnabled(false), true; }},
        {Value, 0, "watsondll", "<string>: Specify a DLL that will be included in a watson debug report.",
         [](const PString& value) { return CrashReporter::AddModule(value), true; }},
        {Value, 0, "wfilelog", "<32 bitmask>: Specifies bitmask for weenie file logging.",
         [=](const PString& value) { return scriptFlags.a = numberOf(value), true; }},
        {Value, 0, "wprintlog", "<32 bitmask>: Specifies bitmask for weenie printf logging.",
         [=](const PString& value) { return scriptFlags.b = numberOf(value), true; }},
        {Value, 0, "dbwlib", "<wlib name> : Specifies the exact wlib contained in the datfiles to use.",
         [](const PString& value) { return launchSettings.libraryName = value, true; }},
        {Switch, 0, "kchat", "Use the Brasken chat room system.", &chat},
        {Value, 0, "kchatdll", "<dll path> : Specifies the dll to load for chat client services", &chatLibrary},
    };
    // GameClientApplication adds its own rows before it calls this method, so these come after
    // them.
    AddArguments(table, options);
    AddOptionSwitches(table);
}

bool ClientApplication::SetGoreAmount(const PString& name) {
    // The order matters, because the place of a name in this list decides the number that
    // SetGoreAmount passes on.
    static constexpr const char* names[] = {"fun", "none", "low", "normal"};
    const auto* const found = std::ranges::find_if(names, [&](auto each) { return name.EqualsCase(each, false); });
    // An unknown word leaves the amount as it was and fails the option.
    if (found == std::end(names)) return Refuse("gore level must be one of these: (fun,none,low,normal)");
    // Places count from 0 and amounts from 1: "fun" gives 1 and "low", at place 2, gives 3. 0 is
    // never passed.
    SetGoreAmountOverride(static_cast<uint32_t>(found - names) + 1);
    return true;
}

// The answer is always false, so that a handler can record its message and fail in one expression,
// as in "isPort || Refuse(...)".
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
    // Without a stored ticket the option itself fails, and loginTicket keeps what it had.
    if (!platform::ReadRegistry(platform::Hive::CurrentUser, Key, Name, ticket)) return false;
    // Two limits apply: at most 4095 bytes are taken, and c_str ends the text at the first zero
    // byte, which registry strings usually carry at their end. Of 5000 bytes without a zero the
    // first 4095 remain.
    loginTicket = ticket.bytes.substr(0, LongestTicket).c_str();
    (void)platform::DeleteRegistryValue(platform::Hive::CurrentUser, Key, Name);
    // The answer says that a ticket was read. Whether its removal from the registry worked does
    // not change that, since the copy in loginTicket can be used either way.
    return true;
}
