/*
 * Plays the two sorts of ambient sounds through the sound system. A point asks IsDue for its turn
 * and then plays once at a drawn place; a set gets volumes and offsets from Place, and Update
 * starts its voices and moves them with the listener. Points and the entries of sets are the
 * position sources of their sounds, so their destructors stop these before the object is gone.
 */
#include "client/scene/hearing/AmbientSounds.h"

#include "client/sound/SoundSystem.h"
#include "core/Random.h"

namespace {

// Nobody hears where one environment ends and the next begins.
constexpr float FadeSeconds = 2;

// Sets may sound several times at once; of single sounds there is one.
SoundDescriptor Describe(uint32_t flags, DataID id, const IPositionSource& source, float volume, SoundKind kind) {
    SoundDescriptor descriptor{.id = id, .source = &source, .volume = volume};
    const bool isMusic = (flags & ambient_flag::MusicInfo) != 0;
    descriptor.group = isMusic ? SoundGroup::Music : SoundGroup::Ambient;
    if (!isMusic) descriptor.kind = kind;
    return descriptor;
}

}  // namespace

// --- single sounds ---

AmbientPointSound::~AmbientPointSound() {
    sound.StopSoundsOfSource(this);
}

bool AmbientPointSound::IsDue(double now, float share, bool mayPlay) {
    if (now < nextTime) return false;
    const bool isFirst = nextTime < 0;  // nothing sounds just because one comes along
    const float delay = RandomFloat(what.delayMin, what.delayMax);
    // The first call only sets a time. With delays of 10 seconds the first turn comes within 10,
    // the next after the full 10, or sooner when it may not play. At probability 0.8 and share
    // 0.25, about one turn in five is played.
    nextTime = now + delay * (mayPlay && !isFirst ? 1 : RandomUniform());
    return mayPlay && !isFirst && RandomUniform() <= what.probability * share;
}

void AmbientPointSound::Play(const Position& around, float volumeScale) {
    // The turn is lost while the former sound lasts, for IsDue has already set the next time.
    if (!sound.IsHandleDone(handle)) return;
    place = around;
    place.frame.origin += sectors.Draw();
    place.frame.origin.z += RandomFloat(what.heightMin, what.heightMax);
    SoundDescriptor descriptor =
        Describe(what.flags, what.sound, *this, what.volume * volumeScale, SoundKind::UniqueEffect);
    descriptor.pitch = RandomFloat(what.pitchMin, what.pitchMax);
    sound.PlaySound(descriptor, &handle);
}

// --- sets ---

AmbientSoundSet::Entry::~Entry() {
    sound.StopSoundsOfSource(this);
}

AmbientSoundSet::AmbientSoundSet(SoundSystem& system, const AmbientSoundEntry::Set& description)
    : sound(system), what(description) {
    const size_t count = what.flags & ambient_flag::FourWays ? 4 : 1;
    while (entries.size() < count)
        entries.push_back(std::make_unique<Entry>(system));
}

void AmbientSoundSet::Place(bool isActive, float volumeScale) {
    constexpr float Distance = 10;
    if (!isActive && (what.flags & ambient_flag::ActiveOnly)) return Fade();
    // Four entries take two sectors each, a single one takes all eight.
    const size_t width = DirectionSectors::Count / entries.size();
    for (size_t i = 0; i < entries.size(); i++) {
        Entry& entry = *entries[i];
        entry.volume = what.volume * sectors.ScaledSum(i * width, width) * volumeScale;
        // What is all around is heard from above, or it would leap from ear to ear as one walks.
        const Vector way = sectors.MeanDirection(i * width, width);
        // A mean direction of length 0.6 gives 6 metres to the side and 4 up; length 1 stays
        // level, and 0 is straight above.
        entry.offset = (way + Vector{0, 0, 1 - way.Length()}) * Distance;
        entry.offset.z += RandomFloat(what.heightMin, what.heightMax);
    }
}

void AmbientSoundSet::Fade() {
    if (what.flags & ambient_flag::KeepsOn) return;
    for (const auto& entry : entries) {
        // The old voice fades on without its handle, so a later Place can lead to a new one;
        // volume 0 keeps Update from starting it before that.
        sound.StopSound(std::exchange(entry->handle, 0), FadeSeconds);
        entry->volume = 0;
    }
}

void AmbientSoundSet::Update(const Position& listener, double now) {
    constexpr double Patience = 5;
    for (const auto& entry : entries) {
        entry->place = listener;
        entry->place.frame.origin += entry->offset;
        if (entry->volume > 0 && now >= entry->nextTry && sound.IsHandleDone(entry->handle)) {
            // Begins at volume 0 and is raised below once the voice plays, so that it fades in.
            SoundDescriptor descriptor = Describe(what.flags, what.sound, *entry, 0, SoundKind::Effect);
            descriptor.pitch = RandomFloat(what.pitchMin, what.pitchMax);
            sound.PlaySound(descriptor, &entry->handle);
            entry->nextTry = now + Patience;  // what cannot be played is not asked for in every frame
        }
        SoundVoice* const voice = sound.FindVoice(entry->handle);
        if (voice && voice->IsPlaying()) voice->SetVolume(entry->volume, FadeSeconds);
    }
}
