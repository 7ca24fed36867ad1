#include "client/gameui/shell/DisconnectedScreen.h"

#include "client/gameui/shell/ShellNames.h"
#include "client/services/IProgram.h"
#include "core/ids/Layouts.h"

namespace {

constexpr UIName Field("DisconnectedField"), ErrorText("ErrorText");
constexpr uint32_t Quit = UIName("QuitButton");

}  // namespace

DisconnectedScreen::DisconnectedScreen(UIScreenManager& screens, IProgram& ofProgram)
    : UIScreen(screens), program(ofProgram) {
    if (const UIElement* const field = FindElement(layout::Disconnected, Field))
        errorText = field->NeedDescendant(ErrorText);
    ListenToElement(Quit, MouseReleaseOn);
}

void DisconnectedScreen::SetArgument(const wpstring& text) {
    if (errorText) errorText->SetText(LiteralText(text));
}

void DisconnectedScreen::OnElementMessage(uint32_t, UIElement*, uint32_t, uintptr_t) {
    program.Quit();
}
