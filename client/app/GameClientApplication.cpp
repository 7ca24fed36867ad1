/*
 * Adds to the application what this game needs: its own options, key maps, scripts, the presence
 * service and the way to the game server. Connect may only note the wish to connect; each frame
 * then moves the migration check and the service's log-in forward, and FollowLogIn makes the real
 * connection when both are out of the way. PrepareLogin chooses the proof of who logs in. After a
 * finished download, key maps are loaded at once, while scripts wait until no object uses them.
 */
#include "client/app/GameClientApplication.h"

#include "client/app/MainWindow.h"
#include "client/app/Program.h"
#include "client/data/text/StringInfo.h"
#include "client/events/GameEventRegistry.h"
#include "client/glue/GameScriptHost.h"
#include "client/glue/calls/TaleCalls.h"
#include "client/input/PlayerKeyMaps.h"
#include "client/net/MessageDump.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "client/services/LaunchSettings.h"
#include "client/ui/UIScreen.h"
#include "core/PackCursor.h"
#include "core/Paths.h"
#include "core/config/OptionTable.h"
#include "core/config/Preferences.h"
#include "core/config/PreferencesFile.h"
#include "platform/CodePage.h"

void GameClientApplication::RegisterOptions(CommandLineArgTable& table) {
    using enum CommandLineArgKind;
    const CommandLineArg options[] = {
        {Value, 'u', "user", "<name> : Character Name you would like to play", &characterToPlay},
        {Value, 'r', "create", "<name> : Character Name you would like to create/play", &characterToCreate},
        {Value, 0, "vaskclientdll", "<file> : Name of alternate vaskdll", &serviceLibrary},
        {Value, 0, "vaskserver", "<hostname/IP Addr> : Connect to the vask server specified.", &serviceHost},
        {Value, 0, "vaskport", "<port> : Connect to the vask server at the given port. See 'vaskserver'.",
         &servicePort},
        {Switch, 0, "vaskticket", "Login with vask ticketing. You must specify the vaskserver argument as well.",
         &useServiceTicket},
        {Value, 0, "vaskticketoverride",
         "<ticket> The string of the vask auth ticket to use. If ommitted but -vaskticket is used, then the client "
         "will get its vask ticket from VaskDll.",
         &serviceTicket},
        {Value, 0, "migrationurl", "<url> : Ask there whether the subscription must be migrated.", &migrationAddress},
        {Value, 0, "migration1Timeout", "<milliseconds> : How long to wait for the first answer.",
         &migrationTimeouts[0]},
        {Value, 0, "migration2Timeout", "<milliseconds> : How long to wait for the second answer.",
         &migrationTimeouts[1]},
    };
    AddArguments(table, options);
    ClientApplication::RegisterOptions(table);
}

// The tests run in order and the first gap is the one reported: with neither account nor host, the
// message is about the account. A service host without ticketing is allowed, but not the reverse.
bool GameClientApplication::CheckOptions() {
    const char* error = nullptr;
    if (GetAccount().IsEmpty()) {
        error = "You must specify an account name";
    } else if (GetHost().IsEmpty()) {
        error = "You must specify a host name";
    } else if (useServiceTicket && serviceHost.IsEmpty()) {
        error = "You must specify a vask server in order to use VASK ticketing";
    }
    if (error) SetError(error);
    return !error;
}

bool GameClientApplication::StartUp(const PString& title, int32_t width, int32_t height) {
    // A file named with "prefs" was already set during parsing. Otherwise the path is set here,
    // before the base class starts up.
    if (!HasPreferencesFile()) {
        const PString path = FindPreferencesFile();
        if (!Preferences::GetInstance()->SetFilePath(path) || !PreferencesFile::GetInstance()->SetPath(path))
            return false;
    }
    if (!ClientApplication::StartUp(title, width, height)) return false;
    GameEventRegistry::Listen(*this, game_event::PlayerNamed, game_event::CharacterSet,
                              game_event::ReAuthenticationWanted, game_event::ReAuthenticationDone);
    GameScriptHost::Services().presence = &presence;
    (void)GameScriptHost::Restart();  // without scripts it is a client, too; the log says why
    LoadKeyMaps();
    MessageDump::SetPath(launchSettings.characterGenerationFile);
    // The check needs both an address and a launcher ticket. While migration exists, Connect and
    // FollowLogIn hold back.
    if (!migrationAddress.IsEmpty() && !GetLoginTicket().IsEmpty()) {
        migration = std::make_unique<SubscriptionMigration>(SubscriptionMigration::Inquiry{
            migrationAddress, GetLoginTicket().Text(), GetLanguage(), {migrationTimeouts[0], migrationTimeouts[1]}});
    }
    return true;
}

// The script services keep a bare pointer to presence, a member of the base class. It is cleared
// here because the base class is destroyed right after this body.
GameClientApplication::~GameClientApplication() {
    GameScriptHost::Services().presence = nullptr;
}

void GameClientApplication::OnNotify(DownloadStep step, uint32_t value) {
    ClientApplication::OnNotify(step, value);
    if (step != DownloadStep::Finished) return;
    LoadKeyMaps();
    hasOldScripts = true;
}

// Scripts begin anew once no object runs any, at the latest when the player has left the world.
bool GameClientApplication::Frame() {
    // The mark is cleared before the restart, so a restart that fails is not tried again in every
    // frame.
    if (hasOldScripts && !GameScriptHost::HasObjects()) {
        hasOldScripts = false;
        (void)GameScriptHost::Restart();  // the log says why not
    }
    // The order lets one frame do it all: a check that closes here no longer holds up FollowLogIn,
    // which also sees the state that presence has just updated.
    FollowMigration();
    presence.Update();
    FollowLogIn();
    return ClientApplication::Frame();
}

wpstring GameClientApplication::TakeCharacterName() {
    // Both names are emptied as they are read, so a second call gives an empty name. If both were
    // given, the one to play wins.
    const PString toPlay = std::exchange(characterToPlay, {}), toCreate = std::exchange(characterToCreate, {});
    return wpstring(platform::FromUtf8((toPlay.IsEmpty() ? toCreate : toPlay).Text()));
}

void GameClientApplication::OnCharacterSet(const CharacterSet& set) {
    if (set.usesRoomChat) (void)CreateTalkClient();  // without it he plays, too
}

void GameClientApplication::OnPlayerNamed(const StringInfo& name) {
    SetPlayerText(name.ToString());
    presence.SetName(name.ToString());
}

// --- the way to the game server --------------------------------------------------------------------------------------

void GameClientApplication::FollowMigration() {
    using enum SubscriptionMigration::Verdict;
    // No check counts as one still awaited, so nothing happens without one.
    const SubscriptionMigration::Verdict verdict = migration ? migration->Update() : Awaited;
    if (verdict == Awaited) return;
    if (verdict == EndProgram) return Quit();  // with the check still open, so that nobody logs in any more
    migration.reset();
}

// With neither a service nor an open check, the connection is made at once. Otherwise the empty
// record promises success, and a later failure reaches the player through TellConnectFailed.
NetErrorRecord GameClientApplication::Connect() {
    if (serviceHost.IsEmpty() && !migration) return ClientApplication::Connect();
    isConnecting = true;
    return {};
}

// Screens wait meanwhile, and the window lives.
void GameClientApplication::FollowLogIn() {
    using enum PresenceService::LogIn;
    if (!isConnecting || migration) return;
    // State None means that the log-in has not begun, so the service is loaded and started once.
    // Without a service host this is skipped, and the code below goes straight to the game server.
    if (!serviceHost.IsEmpty() && presence.State() == None) {
        // 0 means that no number is known yet, and the preferences file is asked.
        if (clientNumber == 0) clientNumber = PreferencesFile::GetInstance()->ReadUInt(OptionNamed("ServiceClient"));
        (void)presence.Load(serviceLibrary, serviceTicket);  // it is then out of reach
        presence.SetLanguage(GetLanguage());
        presence.Begin(serviceHost.ToWide(), servicePort, static_cast<uint16_t>(clientNumber), useServiceTicket);
    }
    // The state is read again after Begin, so a log-in that ends at once is dealt with in this
    // same frame.
    const PresenceService::LogIn logIn = presence.State();
    if (logIn == UnderWay) return;
    // Cleared before the outcome is handled, so each call of Connect leads to one attempt.
    isConnecting = false;
    presence.EndLogIn();

    // Whoever comes from the launcher has a ticket of his own, at which the game server looks.
    const bool isWelcome =
        serviceHost.IsEmpty() || logIn == Done || (logIn == Unreachable && !GetLoginTicket().IsEmpty());
    // The refusal is prepared first, with a text of its own for a banned account. For a welcome
    // player, the result of Connect replaces it, so one test below covers both. An unreachable
    // service is such a refusal only for a player without a launcher ticket.
    NetErrorRecord error{StringHash(logIn == Banned ? "ID_DataPatch_VaskAccountBanned" : "ID_DataPatch_VaskFailed"),
                         string_table::Interface};
    if (isWelcome) error = ClientApplication::Connect();
    if (!error.IsSuccess()) TellConnectFailed(error);
}

void GameClientApplication::OnReAuthenticationWanted() {
    // This must be set before Renew: if that fails at once, OnReAuthenticationDone is called
    // directly and would ignore an answer it does not expect.
    isRenewing = true;
    if (!presence.Renew()) OnReAuthenticationDone(false);
}

void GameClientApplication::OnReAuthenticationDone(bool succeeded) {
    // The exchange lets one answer through for each renewal; a second one, or one nobody asked
    // for, is dropped.
    if (!std::exchange(isRenewing, false)) return;
    if (!succeeded) return TellPlayer("ID_VaskReAuthenticationFailed");
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    const WeenieObject* const player = objects ? objects->GetPlayerWeenie() : nullptr;
    // The text appears only when the call answers false. The player may be null here, before there
    // is an object for him.
    if (!weenie_call::ReAuthenticated(player)) TellPlayer("ID_VaskReAuthenticationSuccess");
}

// Whose connection has ended reads why, and nothing else.
void GameClientApplication::TellPlayer(const char* token) {
    PacketController* const packets = PacketController::Get();
    if (!packets || packets->GetNet().ServerA() == 0) return;
    StringInfo text;
    text.Set(StringHash(token), string_table::Presence);
    UIScreen* const screen = GetCurrentScreen();
    if (screen && text.IsValid()) screen->SetArgument(text.ToString());
}

// A launcher ticket comes first, then the service's ticket, and the base class decides when there
// is neither.
std::unique_ptr<NetAuthenticator> GameClientApplication::PrepareLogin() {
    PString ticket = GetLoginTicket();
    if (ticket.IsEmpty()) {
        const std::span<const uint8_t> ofService = presence.GetTicket();
        if (ofService.empty()) return ClientApplication::PrepareLogin();
        return std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::ServiceTicket, GetAccount(), ofService);
    }
    // The ticket is packed twice: the first pass only measures, so that proof gets exactly the
    // size that the second pass fills.
    PackCursor measure;
    PackString(measure, ticket);
    std::vector<uint8_t> proof(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(proof);
    PackString(cursor, ticket);
    return std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::LauncherTicket, GetAccount(), proof);
}
