/*
 * Shows a script's question as a confirmation popup over the current screen and returns the
 * popup's number, with which IsOpen can be asked later. Scripts reach it through GameScriptHost
 * while it lives.
 */
#include "client/app/ScreenQuestions.h"

#include <algorithm>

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
    // 0 means that nothing was shown.
    if (!screen) return 0;
    // Closed popups go first, or a question asked anew would get the number of an answered one.
    std::erase_if(open, [this](const Asked& each) { return !IsOpen(each.popup); });
    // Whoever has been away is asked once, and all who have asked that hear his answer.
    const auto same = std::ranges::find(open, text, &Asked::text);
    if (same != open.end()) return same->popup;
    return open.emplace_back(text, screens.Popups().ShowPopup(*screen, text, PopupKind::Confirmation)).popup;
}

bool ScreenQuestions::IsOpen(uint32_t popup) const {
    return screens.Popups().IsOpen(popup);
}
