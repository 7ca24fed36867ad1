/*
 * Gives the general launcher what is particular to this game: wording and dialogs, the pages, the
 * web addresses, the way messages are shown and the start of the game. AddResources belongs to no
 * object and fills the resources that later calls look texts up in. InitPhases then prepares the
 * agent's options, the addresses and the pages. StartGame comes last and depends on the host,
 * subscription name and ticket that the answer of the log-in service left in the agent. What the
 * settings hold is read when needed, with the tables here as fallback for addresses.
 */
#include "launcher/app/pages/ZR2Launcher.h"

#include "launcher/app/agent/LSettings.h"
#include "launcher/app/agent/ModuleVersion.h"
#include "launcher/app/pages/Dialogs.h"
#include "launcher/app/pages/LPAuthenticate.h"
#include "launcher/app/pages/LPClientPatch.h"
#include "launcher/app/pages/LPEULA.h"
#include "launcher/app/pages/LPSelect.h"
#include "launcher/winlib/TInputBox.h"
#include "launcher/winlib/TWinApp.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "platform/Registry.h"

namespace launcher {

namespace {

// Ties the row in Urls to the button in ShowMessage that opens it.
constexpr int32_t MigrationUrl = 306;

// The key is looked up in the "Urls" part of the settings, and usual is taken when nothing is set
// there.
struct UrlRow {
    int32_t id;  // of a page's dialog, or what a button opens
    const char* key;
    const char16_t* usual;
    const char16_t* title;
};
constexpr UrlRow Urls[] = {
    {LUrlTable::News, "News", u"https://www.brasken.example/tovar2/launcher", u""},
    {LUrlTable::DefaultSupport, "DefaultSupport", u"https://support.brasken.example/", u""},
    {login_page::Dialog, "AuthenticationSupport", u"https://support.brasken.example/login", u""},
    {patch_page::Dialog, "PatchSupport", u"https://support.brasken.example/patches", u""},
    {licence_page::Dialog, "EulaSupport", u"https://support.brasken.example/agreement", u""},
    {select_page::Dialog, "SelectionSupport", u"https://support.brasken.example/worlds", u""},
    {134, "CreateAccount", u"https://accounts.brasken.example/new", u"Create Account"},
    {135, "PasswordReset", u"https://accounts.brasken.example/password", u"Reset Password"},
    {1001, "MaintainAccount", u"https://accounts.brasken.example/", u"Account Maintenance"},
    {MigrationUrl, "Migration", u"https://accounts.brasken.example/move", u"Migrate Account"},
};

}  // namespace

// Translate has to be last, since it replaces texts and dialogs that the calls before it have
// added.
void ZR2Launcher::AddResources(platform::Resources& resources) {
    AddTexts(resources);
    LMessageBox::AddResources(resources);
    AddDialogs(resources);
    Translate(resources, LSettings::GetText("LanguageID"));
}

// AddPhase takes over ownership of each page. The pages keep working with this launcher, which
// therefore has to outlive them.
bool ZR2Launcher::InitPhases() {
    DropOldPatchCache();
    for (const LProperty& each :
         {property::AcceptEula, property::SkipEula, property::Username, property::Password, property::SkipLogin,
          property::World, property::Host, property::Character, property::Ticket, property::SkipSelect,
          property::LXDataCenter, property::LXFauxDataCenter})
        agent.AddOption(each);
    RegisterUrls();
    AddPhase(std::make_unique<LPAuthenticate>(this, *this));
    AddPhase(std::make_unique<LPClientPatch>(this, *this));
    AddPhase(std::make_unique<LPEULA>(this, *this));
    AddPhase(std::make_unique<LPSelect>(this, *this));
    agent.SetProperty(property::LXVaskHostName, LValue::OfText(u"N/A"));
    return true;
}

// Older patch libraries wrote another form of it.
void ZR2Launcher::DropOldPatchCache() {
    constexpr ModuleVersion LastOld{1, 0, 1, 19};
    constexpr const char* Cache = "./patchCache.bin";
    const bool isWanted = ReadLibraryVersion("MendClient.dll") > LastOld;
    if (isWanted && LSettings::GetInt("PatchDisableCacheFile", 0) == 0) return;
    if (platform::FileExists(Cache)) static_cast<void>(platform::DeleteFile(Cache));
}

void ZR2Launcher::RegisterUrls() {
    const TIcon icon(App().Module(), picture::LauncherIcon);
    for (const UrlRow& each : Urls) {
        const std::u16string url = LSettings::GetText("Urls", each.key, each.usual);
        urls.RegisterUrl(each.id, online::PSWideString(std::u16string_view(url)), each.title, icon);
    }
}

// The first wrong account gets the ordinary box, and exchange notes it in the same step. Each
// later one gets the box with Retry and Move. Other texts never reach the exchange, so they do not
// use up that first time. The note is kept for the life of the launcher.
void ZR2Launcher::ShowMessage(Severity severity, const std::u16string& text, TextId id) {
    constexpr int32_t Retry = 1, Move = 3;
    if (id != WrongAccountText || !std::exchange(hasToldWrongAccount, true)) {
        LMessageBox(this, severity, text, id).Create();
        return;
    }
    // Whoever types it wrong again may have an account of the former service.
    const auto narrow = [this](TextId wanted) { return platform::Narrow(TextOf(App().Module(), wanted)); };
    TInputBox box{.message = narrow(AccountNotRecognised),
                  .title = narrow(InvalidAccountCaption),
                  .buttons = {{Retry, narrow(RetryButton)}, {Move, narrow(MoveAccountButton)}},
                  .centerOn = hwnd};
    // Any answer but Move just closes the box and leaves the user where he was.
    if (box.Run(hwnd) == Move) OpenUrl(MigrationUrl);
}

// The game

// Where the game looks for it, and nowhere else.
bool ZR2Launcher::StoreTicket(const std::u16string& ticket) const {
    // With the closing zero, a value has at most 4096 bytes. A longer ticket is refused rather
    // than cut short, and nothing is written.
    constexpr size_t Longest = 4095;
    const std::string narrow = platform::Narrow(ticket);
    const platform::RegistryValue value{.bytes = narrow + '\0'};
    return narrow.size() <= Longest &&
           platform::WriteRegistry(platform::Hive::CurrentUser, "Software\\Brasken\\zr2", "SornTicket", value);
}

// Checks in turn the log-in data, the ticket's storage, the settings and the command line, and
// stops at the first failure with one message. True means that the program was started, not that
// it is still running.
bool ZR2Launcher::StartGame() {
    const auto fail = [this](TextId id, std::u16string_view argument = {}) {
        ReportMessage(Severity::Failure, id, argument);
        return false;
    };
    const std::u16string account = agent.GetText(property::SubscriptionName), host = agent.GetText(property::Host);
    if (!agent.GetProperty(property::Host)) return fail(HostUnknown);
    if (!agent.GetProperty(property::SubscriptionName)) return fail(UserUnknown);
    if (!agent.GetProperty(property::Ticket)) return fail(WrongAccountText);
    if (!StoreTicket(agent.GetText(property::Ticket))) return fail(TicketNotStored);

    const std::string program = platform::ToUtf8(LSettings::GetText("Application"));
    const std::string folder = platform::ToUtf8(LSettings::GetText("GameInstallDirectory"));
    if (program.empty()) return fail(NoClientPath);
    if (folder.empty()) return fail(NoClientFolder);
    if (!platform::FileExists(program)) return fail(ClientNotFound);

    // The last option takes what further ones the settings have.
    const std::u16string options = OptionText(u"-a", account) + OptionText(u"-h", host) + u"-rodat off " +
                                   OptionText(u"-language", LSettings::GetText("LanguageID")) + u"-sornticket " +
                                   LSettings::GetText("ExtraArgs");
    std::vector<std::string> arguments;
    // OptionText leaves out a value with a quote without a word, and the game would start lacking
    // its account or host. So both are checked here. An account "Jo Smith" on host game1 gives -a
    // "Jo Smith" -h game1 at the front, which Split takes apart again.
    const bool isWhole = account.find(u'"') == account.npos && host.find(u'"') == host.npos &&
                         CommandLineParser::Split(platform::ToUtf8(options), arguments);
    if (!isWhole) return fail(CouldNotStartGame, TextOf(App().Module(), SenselessOptions));
    // Both paths are made full, because a relative one could mean something else once the game's
    // folder is the working directory.
    if (platform::StartProgram(platform::FullPath(program), arguments, false, nullptr, platform::FullPath(folder)))
        return true;
    // Read at once, before another system call can overwrite it.
    const platform::Error why = platform::LastError();
    // Denied access has its own words here, as the general meaning of 0x80070005 speaks of writing
    // files.
    return fail(CouldNotStartGame, why == platform::Error::AccessDenied
                                       ? TextOf(App().Module(), NotExecutable)
                                       : DescribeResult(App().Module(), online::ResultOf(why)));
}

}  // namespace launcher
