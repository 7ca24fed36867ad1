/*
 * Keeps one loop of rain going and lets thunder strike at random while the rain is loud enough.
 * SetLevel does both from the product of rain and openness; the loop's handle tells it whether to
 * start, to adjust or to stop. Thunder leaves a mark when the stroke is near, which stays until
 * HasStruckNearby takes it.
 */
#include "client/scene/picture/WeatherSound.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"
#include "core/Random.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr int32_t Thunders = 4;
constexpr float Silent = 0.0002f, Thundery = 0.4f, Fading = 1;

}  // namespace

// It is seen, too, when it is near; also where nothing is heard.
void WeatherSound::Thunder(float openness) {
    const double now = GameClock::GameTime();
    if (now < nextThunder) return;
    const bool isFirst = nextThunder == 0;  // which is only waited for
    // The next stroke is 15 to 60 seconds away, also after the very first call, so that a storm
    // does not open with a bang.
    nextThunder = now + RandomFloat(15, 60);
    if (isFirst) return;
    const auto which = static_cast<uint32_t>(RandomInt(0, Thunders - 1));
    // The last of the four sounds is the near one. This is set before the sound is looked for, so
    // the flash does not depend on it.
    isNearby = which == Thunders - 1;
    const DataID id = MapDataID(single::Thunder1 + which, id_map::Singles);
    if (!id || !SoundSystem::Get()) return;
    const float volume = RandomFloat(0.25f, 1) * openness;
    (void)SoundSystem::Get()->PlaySound({.id = id, .volume = volume, .group = SoundGroup::Ambient});
}

void WeatherSound::SetLevel(float rain, float openness) {
    const float newLevel = std::clamp(rain * openness, 0.0f, 1.0f);
    if (newLevel > Thundery) Thunder(openness);
    SoundSystem* const sound = SoundSystem::Get();
    if (!sound) return;
    if (newLevel < Silent) {
        if (loop) sound->StopSound(loop, Fading);
        loop = 0;
    } else if (!loop) {
        const DataID id = MapDataID(single::RainSound, id_map::Singles);
        // After a failure the handle is 0, and the next call tries again.
        if (!id || !sound->PlaySound({.id = id, .volume = newLevel, .group = SoundGroup::Ambient}, &loop)) loop = 0;
    } else if (SoundVoice* const voice = sound->FindVoice(loop)) {
        (void)voice->SetVolume(newLevel, Fading);
    }
}
