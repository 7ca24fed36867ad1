#include "client/ui/ScreenContext.h"

#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreenManager.h"

ScreenContext::ScreenContext(UIScreenManager& screenManager) : manager(screenManager) {
    if (GameEventRegistry* const events = GameEventRegistry::Get()) events->Register(game_event::CharacterSet, *this);
}

ScreenContext::~ScreenContext() {
    (void)StopSoundByHandle(music, 0);
}

void ScreenContext::OnCharacterSet(const CharacterSet& set) {
    characters = set;
    hasCharacters = true;
    manager.NotifyContextChanged();
}

void ScreenContext::SetWaitsForDeletion(InstanceID character, uint32_t waits) {
    const int32_t index = characters.FindEntry(character);
    if (index >= 0) characters.entries[static_cast<size_t>(index)].waitsForDeletion = waits;
}

void ScreenContext::PlayMusic(DataID piece) {
    constexpr float FadeSeconds = 2;
    (void)StopSoundByHandle(std::exchange(music, 0), FadeSeconds);
    if (piece && SoundSystem::Get()) (void)SoundSystem::Get()->PlaySound({.id = piece}, &music);
}

bool ScreenContext::IsMusicOver() const {
    return !SoundSystem::Get() || music == 0 || SoundSystem::Get()->IsHandleDone(music);
}
