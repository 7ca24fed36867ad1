/*
 * Common base of the launcher's pages: child dialogs in a chain in which each owns the next, with
 * default answers to navigation events. Tell posts requests to the parent window, so they are
 * handled after the caller returns.
 */
#include "launcher/app/pages/LPhase.h"

#include "launcher/winlib/TWinApp.h"
#include "platform/win/Theme.h"

namespace launcher {

LPhase::LPhase(TWin* parent, LauncherHost& host, int32_t dialogId)
    : TChildDlg(parent, platform::ResourceName(dialogId)), host(host), dialogId(dialogId) {}

void LPhase::AppendPhase(std::unique_ptr<LPhase> phase) {
    LPhase* last = this;
    while (last->next)
        last = last->next.get();
    last->next = std::move(phase);
}

void LPhase::OnSetup() {
    // Made at the first call and shared by the pages. It must outlive them, since a control does
    // not copy the font it is given.
    static const platform::DrawHandle font = [] {
        platform::FontSpec spec = platform::GetSystemFont(platform::SystemFont::Message);
        spec.height = platform::FontHeight(15);
        return platform::CreateFont(spec);
    }();
    hwnd.Item(Heading).Send(platform::message::SetFont, font.number, 1);
}

bool LPhase::HandleEvent(const LEvent& event) {
    if (event.category != LEvent::Navigation) return false;
    switch (event.code) {
        case navigation::Support: return Tell(launcher_message::Support);
        case navigation::Next: RequestNext(); return true;
        case navigation::Quit: RequestQuit(); return true;
        // Counts Go as handled without acting, so a page can act on it first and still pass it on
        // here.
        default: return event.code <= navigation::Go;
    }
}

bool LPhase::Tell(uint32_t message, uintptr_t first, intptr_t second) {
    return Parent() && Parent()->PostWithRetry(message, first, second);
}

std::u16string LPhase::Text(TextId id) const {
    return TextOf(App().Module(), id);
}

}  // namespace launcher
