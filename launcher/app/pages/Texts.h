#pragma once

// What the launcher says, by the numbers under which its resources have it.

#include "platform/win/Resources.h"

namespace launcher {

enum TextId : uint16_t {
    UnknownLoginError = 116,
    LostConnection = 117,
    NoAuthenticationServer = 118,
    WrongAccountText = 119,
    CouldNotSelfPatch = 122,
    UserUnknown = 123,
    HostUnknown = 124,
    NoClientPath = 125,
    NoClientFolder = 126,
    ClientNotFound = 127,
    CouldNotStartGame = 128,
    AlreadyRunning = 129,
    PatchResourcesTaken = 130,
    MissingFile = 131,
    InitializationError = 133,
    ChooseAWorld = 134,
    NoPatchServer = 140,
    GameServerOffline = 141,
    LauncherWasPatched = 142,
    InfoCaption = 150,
    WorldColumn = 153,
    WorldsTab = 154,
    StatusColumn = 155,
    FilePatching = 156,
    CheckingForPatches = 158,
    PatchFailed = 159,
    NoLicenceFile = 161,
    NoDataFileLibrary = 164,
    DiskFull = 166,
    NoPermission = 167,
    KilobytesDone = 173,
    HoursLeft = 174,
    MinutesLeft = 175,
    SecondsLeft = 176,
    ServerUnreachable = 177,
    AccountSuspended = 178,
    NoSubscriptionText = 180,
    ParentalControl = 181,
    TryAgainLater = 182,
    NoValidTicket = 183,
    DatabaseError = 184,
    BadIterationListText = 185,
    BadProductCode = 186,
    FileNotDecrypted = 188,
    FileCorrupted = 189,
    DescriptionColumn = 190,
    ReplacementNeeded = 191,
    ReplacementFailed = 192,
    NetworkMismatch = 193,
    TransitionError = 201,
    InvalidState = 202,
    NoSelfPatchLibrary = 203,
    PatchProblem = 204,
    SelectAWorld = 301,
    SelectAWorldFirst = 303,
    SelectACharacterFirst = 304,
    ShortcutNotMade = 305,
    NoWorldsThere = 307,
    NoWorlds = 308,
    CloseTheGame = 309,
    DataFileDamaged = 310,
    NotExecutable = 311,
    CharactersTab = 312,
    ProductTitle = 1011,
    LauncherTitle = 1012,
    ShortcutQuestion = 1013,
    UsualLanguage = 1018,
    UsualProduct = 1019,
    TicketNotStored = 1021,
    AmericaText = 1025,
    EuropeText = 1026,
    FirstWorldHint = 1027,  // and the three that follow
    ShadowText = 1033,
    AccountNotRecognised = 1036,
    InvalidAccountCaption = 1037,
    RetryButton = 1038,
    MoveAccountButton = 1039,
    CorruptFile = 1040,
    LoggingIn = 1050,
    EnteringWorld = 1051,
    SenselessOptions = 1052,
    LicenceFile = 1053,
    PageLanguage = 1054,
    FirstMeaning = 1100,  // of results
};

void AddTexts(platform::Resources& resources);

// Empty when there is none. "%s" in it stands for the argument.
std::u16string TextOf(const platform::Resources& resources, TextId id, std::u16string_view argument = {});

// A result for a person: what it means where that is known, and its number for whoever helps.
std::u16string DescribeResult(const platform::Resources& resources, uint32_t result);

// All texts and dialogs that are there in another language. What it has no words for stays English.
void Translate(platform::Resources& resources, std::u16string_view language);

}  // namespace launcher
