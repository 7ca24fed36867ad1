/*
 * Holds what outlasts a single screen: the characters, which game events and callers keep up to
 * date, and the handle of the music that plays. A whole new set replaces the old one and is
 * reported to the screen manager; single additions and changes are not.
 */
#include "client/ui/ScreenContext.h"

#include <algorithm>
#include <utility>

#include "client/events/GameEventRegistry.h"
#include "client/sound/SoundSystem.h"
#include "client/ui/UIScreenManager.h"

ScreenContext::ScreenContext(UIScreenManager& screenManager) : manager(screenManager) {
    GameEventRegistry::Listen(*this, game_event::CharacterSet, game_event::CharacterAdded);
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

void ScreenContext::OnCharacterAdded(uint32_t result, const CharacterEntry& character, uint32_t) {
    constexpr uint32_t Done = 1;
    if (result == Done && character.id != InstanceID::Null) (void)characters.InsertEntry(character);
}

void ScreenContext::Select(InstanceID character) {
    const auto& entries = characters.entries;
    const auto end = std::ranges::find(entries, character, &CharacterEntry::id);
    const auto isListed = [](const CharacterEntry& each) { return each.id != InstanceID::Null; };
    // Null entries are left out of the count: with A, null and B, selecting B gives 1, not 2.
    // Somebody unknown gives 0.
    selectedCharacter = end == entries.end() ? 0 : static_cast<uint32_t>(std::count_if(entries.begin(), end, isListed));
}

void ScreenContext::PlayMusic(DataID piece) {
    constexpr float FadeSeconds = 2;
    (void)StopSoundByHandle(std::exchange(music, 0), FadeSeconds);
    SoundSystem* const sound = SoundSystem::Get();
    // The handle goes to music, which stays 0 without a sound system or a piece; IsMusicOver takes
    // that as over.
    if (piece && sound) (void)sound->PlaySound({.id = piece, .group = SoundGroup::Music}, &music);
}

bool ScreenContext::IsMusicOver() const {
    return !SoundSystem::Get() || music == 0 || SoundSystem::Get()->IsHandleDone(music);
}
