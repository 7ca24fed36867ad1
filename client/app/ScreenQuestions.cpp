#include "client/app/ScreenQuestions.h"

#include "client/glue/GameScriptHost.h"
#include "client/ui/UIScreenManager.h"

ScreenQuestions::ScreenQuestions(UIScreenManager& screenManager) : screens(screenManager) {
    GameScriptHost::Services().questions = this;
}

ScreenQuestions::~ScreenQuestions() {
    GameScriptHost::Services().questions = nullptr;
}

uint32_t ScreenQuestions::ShowQuestion(const StringInfo& text) {
    UIScreen* const screen = screens.GetCurrentScreen();
    return screen ? screens.Popups().ShowPopup(*screen, text, PopupKind::Confirmation) : 0;
}

bool ScreenQuestions::IsOpen(uint32_t popup) const {
    return screens.Popups().IsOpen(popup);
}
