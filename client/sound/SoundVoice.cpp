/*
 * Runs one voice through its states, in step with the engine, which it joins when built and leaves
 * when destroyed. Start takes an audio path, sets place, pitch and volume on it, and only then
 * asks for the music to play. Update gives up what is absent, expired or faded, and starts idle
 * voices again. A voice may give its path back without being finished, so the state has to be
 * right before ReleasePath looks at it.
 */
#include "client/sound/SoundVoice.h"

#include <cmath>

#include "client/data/DataNames.h"
#include "client/sound/AudioEngine.h"
#include "client/sound/IPositionSource.h"
#include "core/GameClock.h"

namespace {

// The device's axes are right, up and ahead.
Vector ForDevice(const Vector& local) {
    // The game's y is ahead and its z is up, so the two change places: (1, 2, 3) becomes (1, 3,
    // 2).
    return {local.x, local.z, local.y};
}

}  // namespace

SoundVoice::SoundVoice(AudioEngine& owner, RefHandle<SoundSource> sound, uint32_t newHandle,
                       const SoundDescriptor& descriptor, const Parameters& parameters)
    : engine(owner),
      source(std::move(sound)),
      handle(newHandle),
      what(parameters),
      group(descriptor.group),
      place(descriptor.source),
      startTime(GameClock::GameTime()),
      volume(std::clamp(descriptor.volume, 0.0f, 1.0f)),
      pitch(std::max(descriptor.pitch, 0.0f)) {
    // Needs pitch and source, which the initializers have set by now.
    SetExpiry();
    engine.Add(*this);
}

SoundVoice::~SoundVoice() {
    ReleasePath();
    engine.Remove(*this);
}

// A wave ends by itself; should nobody tell, it is over a moment later. Played slower it takes longer.
void SoundVoice::SetExpiry() {
    // Two seconds of sound at pitch 0.5 expire after 4.5 seconds, at pitch 2 after 2.5. The lower
    // bound keeps a pitch of 0 from dividing by zero. Without a sound info, expiry stays negative,
    // which means none.
    constexpr float Moment = 0.5f, Slowest = 0.01f;
    if (source->GetSoundInfo()) expiry = source->GetDuration() / std::clamp(pitch, Slowest, 1.0f) + Moment;
}

bool SoundVoice::Start() {
    if (state != State::Idle) return true;
    // Only the first start sets the time. A voice that goes idle and begins anew still expires by
    // its first start.
    if (!hasStarted) startTime = GameClock::GameTime();
    hasStarted = true;
    if (!engine.IsEnabled()) {
        // With the engine off, a voice without an expiry would have nothing to end it, so it
        // finishes here. The others stay idle until they expire or the engine is back.
        if (expiry < 0) Finish();
        return true;
    }
    if (isAbsent || isInactive) return true;
    // Without a path the voice stays idle but counts as started, so Update tries again until it
    // expires.
    if (!path && !TakePath()) return false;

    const uint32_t flags = IsTrack() ? 0 : what.startBoundary | (what.isControl ? play_flag::Control : 0);
    const PlayRequest request{.isTrack = IsTrack(),
                              .repeats = what.isLooping && !IsTrack(),
                              .flags = play_flag::Secondary | flags,
                              .segment = source->GetSegment(),
                              .path = path,
                              .handle = handle};
    // The path goes back while the state is still idle, so ReleasePath does not finish the voice
    // and a later try remains possible.
    if (!engine.Music().Play(request)) return ReleasePath(), false;
    state = State::Playing;
    engine.Note("begins", *this);
    return true;
}

bool SoundVoice::TakePath() {
    path = engine.AcquirePath(what.pathType);
    if (!path) return false;
    ApplyPosition();
    path->Voice().SetPitch(pitch);
    // What goes on and on has no beginning of its own.
    constexpr float Gently = 0.2f;
    // Silence first, so that the fade to the wanted volume rises from nothing.
    path->SetVolume(AudioPath::Silence, 0, GameClock::GameTime());
    ApplyVolume(what.isLooping ? Gently : 0);
    return true;
}

// Music goes on to where it stops, unless it is cut.
void SoundVoice::ReleasePath(bool isCut) {
    if (path) engine.ReturnPath(what.pathType, std::move(path), isCut);
    path = {};
    // A looping voice finishes here only when it was told to stop. Any other finishes unless it is
    // idle, which is how Silence puts a voice aside without ending it.
    if (what.isLooping ? state == State::Stopping : state != State::Idle) Finish();
}

void SoundVoice::Finish() {
    // Called again for a finished voice, this notes nothing, so callers need not check.
    if (state != State::Finished && hasStarted) engine.Note("ends", *this);
    state = State::Finished;
    place = nullptr;
}

void SoundVoice::Silence(State next, bool isCut) {
    engine.Music().Stop(handle, 0);
    if (next == State::Finished) Finish();
    // The state is set before the path is released: ReleasePath would finish a voice that still
    // counts as playing, and it could not begin anew.
    state = next;
    ReleasePath(isCut);
}

bool SoundVoice::Stop(float fadeSeconds, bool immediate) {
    const double now = GameClock::GameTime();
    const bool isHeard = state == State::Playing || state == State::Fading;
    // Only what can still be heard is faded. A voice that waits for its stop boundary may be faded
    // too, which ends the wait; an idle one falls through and finishes at once.
    if (!immediate && fadeSeconds > 0 && (isHeard || state == State::Stopping)) {
        fadeStart = now;
        fadeDuration = fadeSeconds;
        state = State::Fading;
        return SetVolume(0, fadeSeconds);
    }
    if (!isHeard || immediate || !engine.IsEnabled()) {
        if (isHeard) engine.Music().Stop(handle, 0);
        Finish();
        ReleasePath(immediate);
        return true;
    }
    constexpr float LongestWait = 2;
    // Music without an expiry gets one, counted from its start: begun at 100 and stopped at 130 it
    // gets 32, so Update gives up waiting after 132 if it does not loop.
    if (expiry < 0) expiry = static_cast<float>(now - startTime) + LongestWait;
    // Set before the music is told, so that the end of the segment finishes a looping voice as
    // well.
    state = State::Stopping;
    engine.Music().Stop(handle, what.stopBoundary);
    return true;
}

bool SoundVoice::SetActive(bool on) {
    // Kept even when the voice is absent or not yet started, because Start looks at it later.
    isInactive = !on;
    if (isAbsent) return false;
    if (!hasStarted) return true;
    if (on) return Start();
    // What plays is put aside and can return; what was fading out anyway is finished. A voice in
    // its stopping state is left to reach its boundary.
    if (state == State::Playing) Silence(State::Idle);
    if (state == State::Fading) Silence(State::Finished);
    return true;
}

bool SoundVoice::SetVolume(float newVolume, float fadeSeconds) {
    newVolume = std::clamp(newVolume, 0.0f, 1.0f);
    if (NearlyEqual(newVolume, volume)) return true;
    constexpr float Notable = 0.04f;
    // Fades are not noted, because Stop has already left the playing state when it comes here.
    const bool isNotable = std::fabs(newVolume - volume) > Notable && state == State::Playing;
    volume = newVolume;
    ApplyVolume(fadeSeconds);
    if (isNotable) engine.Note("changes", *this);
    return true;
}

void SoundVoice::ApplyVolume(float fadeSeconds) {
    constexpr float Positioned = 4;  // distance takes enough away
    // A positioned source of volume 0.5 in a group of loudness 0.8 hands 0.5 * 0.8 * 4 = 1.6 to
    // Attenuation.
    const float factor = engine.Loudness(group) * (source->IsPositioned() ? Positioned : 1);
    if (path) path->SetVolume(AudioPath::Attenuation(volume * factor), fadeSeconds, GameClock::GameTime());
}

// Music keeps its pitch.
bool SoundVoice::SetPitch(float ratio) {
    const bool hasPitch = what.pathType == path_type::Sound || what.pathType == path_type::PositionedSound;
    // Written as a negation so that a ratio that is not a number is refused too.
    if (!hasPitch || !(ratio >= 0)) return false;
    pitch = ratio;
    SetExpiry();
    if (path) path->Voice().SetPitch(pitch);
    return true;
}

void SoundVoice::UpdatePosition(const Position& listener, const Vector& listenerVelocity) {
    // Relies on the order of State: stopping and finished voices keep their last position and key.
    if (state >= State::Stopping) return;
    float distance = 1;
    if (place) {
        const Vector offset = listener.GetOffset(place->GetFollowPosition());
        position = ForDevice(listener.GlobalToLocalVec(offset));
        velocity = ForDevice(listener.GlobalToLocalVec(place->GetVelocity() - listenerVelocity));
        distance = offset.Length();
    }
    // At distance 10 a priority of 0.5 gives 15 and one of 1.5 gives 5, so the latter is heard
    // first. Voices without a place count as being at distance 1.
    priorityKey = IsExclusive() ? -1 : (2 - what.priority) * distance;
}

void SoundVoice::ApplyPosition() {
    if (!path) return;
    const bool hasPlace = source->IsPositioned() && path->IsPositioned();
    const platform::AudioPlace at{
        {position.x, position.y, position.z}, {velocity.x, velocity.y, velocity.z}, what.minDistance};
    path->Voice().SetPlace(hasPlace ? &at : nullptr);
}

void SoundVoice::Update() {
    const double now = GameClock::GameTime();
    // Asked anew each time, so a voice whose source comes back into sight starts again below.
    isAbsent = place && place->IsInactive();
    if (isAbsent) {
        if (state == State::Playing) Silence(State::Idle);
        if (state == State::Fading) Silence(State::Finished);
    } else if (state == State::Idle && hasStarted) {
        Start();
    }
    if (state == State::Finished) return;
    // This holds for idle voices too: a short sound that found no path in its time is dropped, not
    // played late.
    const bool hasExpired = !what.isLooping && expiry > 0 && startTime + expiry < now;
    const bool hasFaded = state == State::Fading && fadeStart + fadeDuration < now;
    // Music sounds on to where it stops, though nobody waits for that any longer.
    if (hasExpired && state == State::Stopping) return ReleasePath(), Finish();
    if (hasExpired || hasFaded) return Silence(State::Finished, hasFaded);
    if (path) path->Update(now);
}

void SoundVoice::OnEngineSwitched() {
    if (engine.IsEnabled()) {
        // Does nothing for voices that are not idle, since Start returns at once for them.
        Start();
    } else if (state == State::Playing || state == State::Fading) {
        Silence(State::Idle);
    } else {
        Finish();
        ReleasePath();
    }
}

PString SoundVoice::Describe() const {
    const DataID id = source->GetInfoID();
    const PString name = GetDataIDNameOfType(id, TypeOfDataID(id));
    PString text;
    text.Format(name.IsEmpty() ? "%u %08x" : "%u %08x %s", handle, id, name);
    if (source->IsPositioned()) text.AppendFormat(" at %.1f %.1f %.1f", position.x, position.y, position.z);
    // The path's volume is in hundredths of a decibel: -600 is shown as -6.0 dB.
    if (path) text.AppendFormat(" %.1f dB", path->Volume() / 100.0);
    return text;
}
