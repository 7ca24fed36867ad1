/*
 * Holds the game's English messages as one constant table of numbers and texts, from button
 * captions to start-up, data file and subscription errors. There is no code here that looks a text
 * up or fills it in: a reader walks the rows until it meets the closing one, and puts its own
 * values in the place of %1 and %2. The table has C linkage, so it can be found under its plain
 * name from outside this library.
 */
#include "resources/textbank/TextBank.h"

extern "C" {

// In C++ a constant at namespace scope is private to its source file unless it is declared extern,
// and the C linkage block alone does not change that. This declaration gives the definition below
// its outside linkage, and the visibility attribute keeps the name exported even when the library
// is built with hidden symbols. The array has no size here, so its end has to be found from the
// last row.
__attribute__((visibility("default"))) extern const TextBankEntry TextBankEntries[];

// The numbers are what callers know a text by, so a text may be reworded but its number has to
// stay. They are unique and rise with gaps between the groups; 0 is kept for the last row, whose
// null text ends the table, so new rows go before it. Neighbouring literals are joined without a
// space, which is why the pieces carry their own. Placeholders are part of the bargain too: 108
// needs two values, a width and a height. So are the buttons: OK ends the game in 208 but goes on
// playing in 211.
const TextBankEntry TextBankEntries[] = {
    {1, "OK"},
    {2, "Cancel"},
    {3, "Ignore"},
    {11, "ZR2 Error"},
    {12, "ZR2 Warning"},
    {13, "ZR2 Information"},
    {101, "Error loading '%1'.  Please install the driver of this computer's graphics card."},
    {102, "'%1' seems to be out of date. Please install a newer version of it."},
    {103, "The keyboard and the mouse of this computer could not be used."},
    {104, "The game controllers of this computer could not be found."},
    {105, "This computer cannot draw the game. Please install the driver of its graphics card."},
    {106, "This operating system is not supported. You need to be running under Linux."},
    {107, "Could not determine the OS version. You need to be running under Linux."},
    {108,
     "Your desktop display mode must be set to at least %1 x %2 to run in windowed mode at the game's current "
     "resolution "
     "setting.  Please adjust your display properties or try running in full-screen mode."},
    {109,
     "The required library '%1' could not be loaded. Please ensure that this file is installed on the computer and is "
     "accessible by this application."},
    {110,
     "The required library '%1' could not be initialized. Please ensure that the correct version of this file is "
     "installed on the computer and is accessible by this application."},
    {111,
     "The wrong version of the library '%1' is installed. The correct version must be installed in order to run this "
     "program."},
    {121,
     "Insufficient video memory available to initialize the graphics engine.  Please close all other graphics-related "
     "applications that may be running before starting this application."},
    {122, "The graphics device is not supported by this application."},
    {123,
     "When running this game in windowed mode, we strongly recommend setting your desktop display mode to 32-bit.  We "
     "have detected that the current setting is 16-bit.  This will work, but you may experience graphical artifacts or "
     "performance problems.  Please switch your desktop to 32-bit or run the game in full-screen mode."},
    {124,
     "This program will not run in 256 color display modes.  Try using a desktop display mode that is 16-bit or "
     "higher, or "
     "run the program in full-screen mode instead."},
    {125,
     "Your desktop must be set to either 16-bit or 32-bit color to run in windowed mode.  Set an appropriate video "
     "mode, or run in full-screen mode."},
    {126,
     "Your desktop's pixel format doesn't support windowed mode.  Set an appropriate video mode, or run in full-screen "
     "mode."},
    {127, "The game could not open its window. Try rebooting your machine and starting the game again."},
    {128,
     "The game's graphics could not be set up. Try a different screen resolution. If that doesn't work, try new video "
     "drivers."},
    {129,
     "Hardware texture compression support was not detected. This video card feature is required to run the game."},
    {201,
     "Can't open the data files. Check that they exist and that you have permission to write to them. The program will "
     "now "
     "exit."},
    {202, "Can't find the local data file '%1'."},
    {203, "Could not allocate needed memory. The game will now end."},
    {204,
     "There is a client already running on this machine. It is not possible to run two clients on the same machine. "
     "Please "
     "use the already running client."},
    {205, "You can only run the game from the launcher program."},
    {206, "The data file '%1' appears to be corrupted!"},
    {207, "Failed to save data. Are you out of disk space, or are your data files read-only?"},
    {208,
     "The web browser that is needed to check your subscription was not found. Press OK to end the game and install "
     "one, or Cancel to go on playing."},
    {209,
     "The installed web browser, version %1, is too old to check your subscription. Press OK to open the page where a "
     "newer "
     "one can be downloaded, or Cancel to go on playing."},
    {210, "Error %1 occurred while trying to launch the web browser."},
    {211,
     "Your subscription could not be checked because secure connections are turned off. Please enable the secure "
     "protocols "
     "in your web browser's settings, then press OK to go on playing or Cancel to end the game."},
    {212,
     "Your subscription has already been moved to Brasken's own billing. Please run the game from the Brasken "
     "launcher."},
    {213,
     "Your subscription has already been moved to Brasken's own billing. Please run the game from the Brasken "
     "launcher. "
     "Press OK to open the support page."},
    {214,
     "Your subscription can now be moved to Brasken's own billing. Do you want to do this now? Press OK to open the "
     "secure "
     "page, or Cancel to go on playing."},
    {215, "Your subscription will now be moved to Brasken's own billing. Press OK to open the secure page."},
    {0, nullptr},
};

}  // extern "C"
