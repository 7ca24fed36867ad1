/*
 * Holds the launcher's English wording and turns numbers into sentences. AddTexts puts two tables
 * into the resources: Texts under the ids they name, and Meanings under ids counted up from
 * FirstMeaning. From then on TextOf and DescribeResult read the wording from the resources rather
 * than from the tables, so a translation laid over them is what the user sees. DescribeResult
 * still uses Meanings to find out which id belongs to a result. AddTexts therefore has to run
 * before either of them can give any words.
 */
#include "launcher/app/pages/Texts.h"

#include <algorithm>
#include <iterator>

#include "online/PSString.h"

namespace launcher {

namespace {

// The text points to a literal, which lives as long as the program; a row owns nothing.
struct Text {
    TextId id;
    const char16_t* text;
};
// The order of rows does not matter, because each carries its own id. A "%s" is filled in by
// TextOf, and only the first one in a text, so a text can take one argument that way. The "%d" in
// the texts on progress is left alone by TextOf and is for the caller to fill. The world hints use
// consecutive numbers, 1027 to 1030, of which only the first has a name, so they have to stay
// together.
constexpr Text Texts[] = {
    {UnknownLoginError, u"Unhandled Login Error: %s"},
    {LostConnection, u"Lost Connection"},
    {NoAuthenticationServer, u"Can't Access Authentication Server"},
    {WrongAccountText, u"Incorrect user name or password"},
    {CouldNotSelfPatch, u"Could Not Self Patch: %s"},
    {UserUnknown, u"User Unknown"},
    {HostUnknown, u"Host Unknown"},
    {NoClientPath, u"You must specify the path to the game client."},
    {NoClientFolder, u"You must specify the game client's installation directory."},
    {ClientNotFound, u"Game Client Not Found"},
    {CouldNotStartGame, u"Could Not Start Game: %s"},
    {AlreadyRunning, u"Either another Launcher or the game is running!"},
    {PatchResourcesTaken, u"Another process has control of patch resources!"},
    {MissingFile, u"Missing File: %s"},
    {InitializationError, u"Initialization Error: %s"},
    {ChooseAWorld, u"Please choose a world from the list below."},
    {NoPatchServer, u"No Patch Server Found."},
    {GameServerOffline, u"Game server is not online currently."},
    {LauncherWasPatched, u"The launcher has been patched and needs to be restarted."},
    {WorldColumn, u"World"},
    {WorldsTab, u"Worlds"},
    {StatusColumn, u"Status"},
    {FilePatching, u"Client File Patching"},
    {CheckingForPatches, u"Checking for Patches..."},
    {PatchFailed, u"Patch Failed"},
    {NoLicenceFile, u"The agreement comes with the game, and is missing. Please re-install the game to read it."},
    {NoDataFileLibrary, u"The DovMendClient.dll could not be loaded."},
    {DiskFull, u"Patching failed because your hard disk is full."},
    {NoPermission,
     u"Patching failed because you have no permission to write in the application directory. Please ask whoever "
     u"installed the game."},
    {KilobytesDone, u"%d KB of %d total KB"},
    {HoursLeft, u"%d hour(s), %d minute(s), %d second(s)"},
    {MinutesLeft, u"%d minute(s), %d second(s)"},
    {SecondsLeft, u"%d second(s)"},
    {ServerUnreachable, u"The Authentication server is unreachable."},
    {AccountSuspended, u"That account has been temporarily suspended."},
    {NoSubscriptionText,
     u"The authentication attempt failed because no valid subscription for the named account was found."},
    {ParentalControl, u"The authentication attempt failed due to a parental control restriction."},
    {TryAgainLater, u"The authentication attempt failed, please try again later."},
    {NoValidTicket, u"The authentication attempt failed because the server failed to generate a valid ticket."},
    {DatabaseError, u"An error was encountered while the server was interacting with its database."},
    {BadIterationListText, u"Patching failed due to an invalid iteration list on server."},
    {BadProductCode, u"Patching failed due to an invalid product code being sent to server."},
    {FileNotDecrypted, u"Patching failed because a file failed to decrypt correctly."},
    {FileCorrupted, u"Patching failed because a downloaded file was corrupted."},
    {DescriptionColumn, u"Description"},
    {ReplacementNeeded, u"A replacement launcher must be downloaded. This could take a few minutes."},
    {ReplacementFailed, u"Downloading of new launcher failed. Please try again in a few minutes."},
    {NetworkMismatch, u"The networking system of the client DLL doesn't match the one used by the server."},
    {TransitionError, u"Transition Error"},
    {InvalidState, u"Invalid Launcher State"},
    {NoSelfPatchLibrary, u"The selfpatch.dll could not be loaded."},
    {PatchProblem, u"A problem occured while patching: %s"},
    {SelectAWorld, u"Select a World"},
    {SelectAWorldFirst, u"Select a world first!"},
    {SelectACharacterFirst, u"Select a character first!"},
    {ShortcutNotMade, u"The shortcut could not be put on your desktop."},
    {NoWorldsThere, u"Your account has no worlds on this continent."},
    {NoWorlds, u"Your account has no worlds."},
    {CloseTheGame,
     u"The patch cannot replace files that are in use. Please close the game, then start the launcher again."},
    {DataFileDamaged, u"A data file of the game is damaged. Please re-install the game."},
    {NotExecutable, u"its file may not be executed"},
    {CharactersTab, u"Characters"},
    {ProductTitle, u"Tovar 2"},
    {LauncherTitle, u"Tovar 2 Launcher"},
    {ShortcutQuestion,
     u"A shortcut on your desktop will lead to this world, with your account name filled in. Your password is not "
     u"stored."},
    {UsualLanguage, u"English"},
    {UsualProduct, u"ZR2"},
    {TicketNotStored, u"An unexpected error occurred while trying to store the Sorn ticket sent from the server."},
    {AmericaText, u"North America"},
    {EuropeText, u"Europe"},
    {FirstWorldHint, u"Player vs. Player World"},
    {TextId(FirstWorldHint + 1), u"Kingdom vs. Kingdom World"},
    {TextId(FirstWorldHint + 2), u"German speakers welcome here"},
    {TextId(FirstWorldHint + 3), u"French speakers welcome here"},
    {ShadowText, u"Shadow"},
    {AccountNotRecognised,
     u"The account name or password was not recognised.\n\nChoose Retry to type them again. An account of the former "
     u"account service must first be moved to Brasken's billing system."},
    {InvalidAccountCaption, u"Invalid Account Name or Password"},
    {RetryButton, u"Retry"},
    {MoveAccountButton, u"Move My Account"},
    {CorruptFile,
     u"Error: The file %s is corrupt or unreadable.\n\nPlease re-install the game to resolve the problem."},
    {LoggingIn, u"Logging in..."},
    {EnteringWorld, u"Entering %s..."},
    {SenselessOptions, u"its options make no sense"},
    {LicenceFile, u"ZR2_Eula.rtf"},
    {PageLanguage, u"en"},
};

// Has no id of its own: the row's position in the table decides it.
struct Meaning {
    uint32_t result;
    const char16_t* text;
};
// Here the order does matter, as a row's text id is FirstMeaning plus its index. The row for
// 0x80070005 has index 11 and so the id 1111. A row put in the middle moves the ids of those after
// it, and whatever refers to these texts by number has to move along; a new row at the end
// disturbs nothing. The texts are parts of a sentence, without capital or full stop, because they
// are put into others such as "Could Not Start Game: %s".
constexpr Meaning Meanings[] = {
    {0x80004005, u"something failed without a reason"},
    {0x80041003, u"the server does not answer"},
    {0x80041006, u"the server speaks another version"},
    {0x80041008, u"no server is named"},
    {0x8004100E, u"the account or the ticket is wrong"},
    {0x80041012, u"the server does not answer"},
    {0x80041014, u"the server did not answer in time"},
    {0x80041016, u"the server is full"},
    {0x80044194, u"the server lacks a file of its list"},
    {0x8004F000, u"the patch library cannot be set up"},
    {0x80070002, u"a file is missing"},
    {0x80070005, u"files may not be written there"},
    {0x80070020, u"a file is in use by another program"},
    {0x80070057, u"the server's list of files makes no sense"},
    {0x80072EE2, u"the server does not answer"},
    {0x80072EE7, u"nobody knows the server's name"},
    {0x80072EFD, u"the server cannot be reached"},
    {0x80072EFE, u"the connection broke off"},
};

}  // namespace

// Adds the English wording, so it has to come before Translate, which leaves English where it has
// no words.
void AddTexts(platform::Resources& resources) {
    for (const Text& each : Texts)
        resources.AddText(each.id, each.text);
    // Counts by index because the id is made from it. DescribeResult does the same sum, and both
    // must change together.
    for (size_t i = 0; i < std::size(Meanings); ++i)
        resources.AddText(static_cast<uint16_t>(FirstMeaning + i), Meanings[i].text);
}

// Works on a copy, so the stored text keeps its "%s" for the next call. An unknown id gives an
// empty string, and the argument is then dropped, as it is when the text has no "%s". With
// EnteringWorld and "Shadow" the result is "Entering Shadow...". With an empty argument the "%s"
// just disappears.
std::u16string TextOf(const platform::Resources& resources, TextId id, std::u16string_view argument) {
    const std::u16string* const found = resources.Text(id);
    std::u16string text = found ? *found : std::u16string();
    const size_t place = text.find(u"%s");
    // Replaces the two characters of "%s" once and does not search again, so a "%s" inside the
    // argument itself stays as it is.
    if (place != text.npos) text.replace(place, 2, argument);
    return text;
}

// A known result gives its meaning with the number in brackets: 0x80070005 becomes "files may not
// be written there (0x80070005)". An unknown one gives the number alone, so the caller has
// something to show in either case.
std::u16string DescribeResult(const platform::Resources& resources, uint32_t result) {
    const std::u16string number(online::PSWideString::Format(u"0x%-08x", result).GetView());
    // Compares the result of each row from the top, so the first of two equal rows would win.
    const auto* const found = std::ranges::find(Meanings, result, &Meaning::result);
    if (found == std::end(Meanings)) return number;
    // The distance from the start of the table is the index that AddTexts used: 0x80070020 is
    // found at 12, which leads to text 1112. The wording is fetched through TextOf and not from
    // the row, as the row is always English.
    return TextOf(resources, TextId(FirstMeaning + (found - Meanings))) + u" (" + number + u")";
}

}  // namespace launcher
