/*
 * Shows the text that SetArgument brings, such as the reason DataPatchScreen composes, and quits
 * the program at the one button it listens to.
 */
#include "client/gameui/shell/DisconnectedScreen.h"

#include "client/gameui/shell/ShellNames.h"
#include "client/services/IProgram.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName DisconnectedField("DisconnectedField"), DisconnectedErrorText("ErrorText");
constexpr uint32_t DisconnectedQuit = UIName("QuitButton");

}  // namespace

DisconnectedScreen::DisconnectedScreen(UIScreenManager& screens, IProgram& ofProgram)
    : UIScreen(screens), program(ofProgram) {
    // Without the field the text stays null and SetArgument does nothing, but the button is
    // listened to all the same.
    if (const UIElement* const field = FindElement(layout::Disconnected, DisconnectedField))
        errorText = field->NeedDescendant(DisconnectedErrorText);
    ListenToElement(DisconnectedQuit, MouseReleaseOn);
}

void DisconnectedScreen::SetArgument(const wpstring& text) {
    if (errorText) errorText->SetText(LiteralText(text));
}

void DisconnectedScreen::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    program.Quit();
}
