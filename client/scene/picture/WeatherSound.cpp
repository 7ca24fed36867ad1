#include "client/scene/picture/WeatherSound.h"

#include <algorithm>
#include <cmath>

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

void WeatherSound::SetLevel(float newLevel) {
    SoundSystem* const sound = SoundSystem::Get();
    if (!sound) return;
    newLevel = std::clamp(newLevel, 0.0f, 1.0f);
    const double now = GameClock::GameTime();
    if (newLevel > Thundery && now >= nextThunder) {
        const auto which = static_cast<uint32_t>(RandomInt(0, Thunders - 1));
        const DataID id = nextThunder > 0 ? MapDataID(single::Thunder1 + which, id_map::Singles) : 0;
        if (id) (void)sound->PlaySound({.id = id, .volume = RandomFloat(0.25f, 1)});
        isNearby = id && which == Thunders - 1;
        nextThunder = now + RandomFloat(15, 60);
    }
    if (newLevel < Silent) {
        if (loop) sound->StopSound(loop, Fading);
        loop = 0;
    } else if (!loop) {
        const DataID id = MapDataID(single::RainSound, id_map::Singles);
        if (!id || !sound->PlaySound({.id = id, .volume = newLevel}, &loop)) loop = 0;
    } else if (std::fabs(newLevel - level) > Silent) {
        if (SoundVoice* const voice = sound->FindVoice(loop)) (void)voice->SetVolume(newLevel, Fading);
    }
    level = newLevel;
}
