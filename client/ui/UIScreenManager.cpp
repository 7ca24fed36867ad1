/*
 * Keeps one current screen and one request, and trades them on the frame notice. RequestScreen
 * only writes the request down, and SwitchScreen takes the old screen down before it makes the new
 * one.
 */
#include "client/ui/UIScreenManager.h"

#include <utility>

#include "client/data/Database.h"
#include "client/scene/WorldView.h"
#include "client/services/CrashReporter.h"

UIScreenManager::UIScreenManager(WorldView& worldView, const UIStage& stage) : sceneView(worldView), ui(stage) {
    sceneView.Disable();
    ListenToMessage(ui_notice::Frame);
}

UIScreenManager::~UIScreenManager() = default;

void UIScreenManager::RequestScreen(UIName name, const wpstring& argument) {
    pendingId = name;
    pendingArgument = argument;
}

void UIScreenManager::NotifyContextChanged() {
    if (current) current->OnContextChanged();
}

void UIScreenManager::OnMessage(uint32_t message, uintptr_t) {
    if (message == ui_notice::Frame && pendingId) SwitchScreen();
}

// The new screen may ask for another one while it is being made.
void UIScreenManager::SwitchScreen() {
    const auto found = makers.find(pendingId);
    // The request stays and is tried again each frame, while the current screen goes on.
    if (found == makers.end()) return;
    if (current) current->SetActive(false);
    current.reset();
    // The request is emptied before the maker runs; emptied later, one made in there would be
    // lost.
    const UIName name = std::exchange(pendingId, UIName(uint32_t{0}));
    currentId = name;
    const wpstring argument = std::exchange(pendingArgument, {});
    current = found->second ? found->second() : nullptr;
    // The id already names the screen that could not be made.
    if (!current) return;
    if (Database* const database = GetDatabase()) database->FlushCaches();  // what the old one alone needed
    if (!argument.IsEmpty()) current->SetArgument(argument);
    current->SetActive(true);
    CrashReporter::DebugPrint("Screen: %s", name.ForLog());
}
