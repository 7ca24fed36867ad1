#include "client/sound/SoundSystem.h"

bool SoundSystem::Init() {
    return false;  // there is no engine yet
}

bool SoundSystem::StartEngine() {
    return false;
}

void SoundSystem::Update(const Position&, const Vector&) {}

void SoundSystem::Shutdown() {}
