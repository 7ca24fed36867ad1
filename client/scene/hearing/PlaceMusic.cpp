/*
 * Follows the wanted piece with delays and hands over from one piece to the next. `wish` becomes
 * `current` when it has stayed the same long enough; then `former` holds the old sound until
 * EndFormer finds that the new one has a voice, or is done without one.
 */
#include "client/scene/hearing/PlaceMusic.h"

#include <utility>

#include "client/sound/SoundSystem.h"
#include "core/GameClock.h"

namespace {

constexpr float MusicFade = 4;

SoundDescriptor DescribePiece(DataID piece) {
    constexpr float Behind = 0.7f;  // wind and water come first
    return {.id = piece, .volume = Behind, .group = SoundGroup::Music};
}

}  // namespace

void PlaceMusic::Update(DataID wanted) {
    constexpr double Moment = 1, Patience = 5, LongPatience = 12;
    const double now = GameClock::GameTime();
    const bool hasArrived = now - arrivedAt < Moment;
    if (hasArrived && current && wanted != current) Leave(static_cast<float>(Moment) / 2);
    if (std::exchange(wish, wanted) != wanted) wishedAt = now;
    // Out of silence it takes 1 second, to another piece 5, and back to the one before 12. Who
    // turns back sooner makes the wish equal `current` again, and nothing changes.
    const double wait = current == 0 ? Moment : wish == before ? LongPatience : Patience;
    if (wish != current && now - wishedAt >= wait) Change(wish);
    // It may have been switched off, and on again.
    if (current && !former && now >= nextTry && sound.IsHandleDone(handle)) {
        nextTry = now + Patience;
        handle = 0;
        sound.PlaySound(DescribePiece(current), &handle);
    }
    if (former) EndFormer();
}

void PlaceMusic::Arrive() {
    arrivedAt = GameClock::GameTime();
}

void PlaceMusic::Change(DataID next) {
    // Another change has come before the last one was finished, and there is room for one former
    // sound.
    if (former) sound.StopSound(former, MusicFade);
    former = std::exchange(handle, 0);
    before = std::exchange(current, next);
    nextTry = 0;
    if (current) sound.PlaySound(DescribePiece(current), &handle);
}

// Only when the next piece is there, for that begins by its bars.
void PlaceMusic::EndFormer() {
    const SoundVoice* const next = sound.FindVoice(handle);
    if (!next && !sound.IsHandleDone(handle)) return;
    const SoundVoice* const last = sound.FindVoice(former);
    // A fade is given when a track meets another sort of sound, or ends with nothing after it.
    const bool hasOwnTime = last && (next ? last->IsTrack() != next->IsTrack() : last->IsTrack());
    sound.StopSound(std::exchange(former, 0), hasOwnTime ? MusicFade : 0);
}

void PlaceMusic::Stop() {
    Leave(MusicFade);
}

void PlaceMusic::Leave(float fadeTime) {
    for (uint32_t* const each : {&handle, &former})
        sound.StopSound(std::exchange(*each, 0), fadeTime);
    // With `wish` at 0, an Update that still wants a piece starts it again after a second.
    current = wish = before = 0;
}
