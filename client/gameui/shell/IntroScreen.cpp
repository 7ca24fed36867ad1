/*
 * Shows the version, plays the layout's music, and waits for the player before it asks for the
 * data patch screen. Actions and mouse buttons come as messages, other keys through a listener at
 * the input manager. Buttons and keys count by press and release together, so that a release left
 * over from before does not end the screen.
 */
#include "client/gameui/shell/IntroScreen.h"

#include "client/gameui/shell/ShellNames.h"
#include "client/input/DirectInputManager.h"
#include "client/input/InputCodes.h"
#include "client/services/BuildVersion.h"
#include "client/ui/UIScreenManager.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName IntroField("IntroField"), Version("VersionText");
constexpr uint32_t Stop = UIName("intro_stop"), IntroMusic = UIName("music");

wpstring VersionNumber() {
    const BuildVersion& build = GetBuildVersion();
    PString version;
    // At most four characters of the build are taken: 1, 2, 3 and "56789" give "1.2.3.5678".
    version.Format("%d.%d.%d.%.4s", build.major, build.minor, build.patch, build.build);
    return version.ToWide();
}

}  // namespace

IntroScreen::IntroScreen(UIScreenManager& screens) : UIScreen(screens) {
    if (UIElement* const field = FindElement(layout::Intro, IntroField)) {
        if (const DataID music = field->GetDataIdProperty(IntroMusic)) GetScreenContext()->PlayMusic(music);
        UIElement* const paper = field->FindDescendantById(Version);
        // A build without a letter shows no version.
        if (paper && GetBuildVersion().letter) {
            StringInfo text = InterfaceText("ID_Intro_Version");
            text.SetVariableLiteral(StringHash("version"), VersionNumber());
            paper->SetText(text);
        }
    }
    ListenToElement(IntroField, Stop);
    ListenToMessage(ui_notice::ActionPressed);
    ListenToMessage(ui_notice::ButtonPressed);
    ListenToMessage(ui_notice::ButtonReleased);
    if (DirectInputManager* const input = GetInputManager()) input->AddListener(*this, input_interest::Capture);
}

IntroScreen::~IntroScreen() {
    // Must name the same interest as the constructor did, for the manager would otherwise go on
    // calling a screen that is gone.
    if (DirectInputManager* const input = GetInputManager()) input->RemoveListener(*this, input_interest::Capture);
}

void IntroScreen::OnMessage(uint32_t message, uintptr_t) {
    // A release counts only after a press heard here.
    isPressed |= message == ui_notice::ButtonPressed;
    if (message == ui_notice::ActionPressed || (message == ui_notice::ButtonReleased && isPressed)) Leave();
}

// Any key, also one that means nothing here, when it is let go. First may come the release of the one that
// ended the movie. Enter comes as an action, and with Alt it fills the screen.
void IntroScreen::OnKeyCapture(uint32_t inputCode, uint32_t, const wpstring&) {
    using namespace input_code;
    // Codes below Key wrap round to very large numbers, so the one comparison below turns away
    // both sides.
    const uint32_t key = inputCode - Key;
    if (key >= heardKeys.size() || inputCode == Return || inputCode == LeftAlt) return;
    if (DirectInputManager::IsModifierKey(inputCode)) return;
    // Press and release come as two calls: the first sets the bit, the second finds it and leaves.
    // A lone release only sets the bit.
    if (heardKeys[key]) Leave();
    heardKeys.set(key);
}

void IntroScreen::Leave() {
    GetScreenManager()->RequestScreen(screen_name::DataPatch);
}
