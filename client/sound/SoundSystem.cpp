/*
 * Plays sounds and music under handles. Play finds or makes a source and adds a voice, or asks the
 * database for the info and is called again from OnComplete with the same handle, so a sound can
 * be stopped while it is still loading. Voices do not start in Play: Update sorts them every frame
 * and starts, silences or stops them by nearness, number and exclusiveness. The list of voices,
 * the table of handles and the set of unique ids belong together; Play fills them and FlushVoices
 * empties them. Without an engine, which Init makes, nothing plays.
 */
#include "client/sound/SoundSystem.h"

#include <algorithm>

#include "client/data/Database.h"
#include "client/sound/MifData.h"
#include "client/sound/SifData.h"
#include "core/GameClock.h"

bool StopSoundByHandle(uint32_t handle, float fadeSeconds) {
    // True tells only that there is a sound system, not that the handle was known.
    if (SoundSystem* const sound = SoundSystem::Get()) return sound->StopSound(handle, fadeSeconds), true;
    return false;
}

SoundSystem::SoundSystem() {
    current = this;
    Preferences* const preferences = Preferences::GetInstance();
    for (const Option* const option : options) {
        if (preferences) preferences->AddKeyListener(option->Key(), this);
    }
}

SoundSystem::~SoundSystem() {
    Shutdown();
    Preferences* const preferences = Preferences::GetInstance();
    for (const Option* const option : options) {
        if (preferences) preferences->RemoveKeyListener(option->Key());
    }
    current = nullptr;
}

bool SoundSystem::Init() {
    // A second Init without a Shutdown between them leaves the running engine alone.
    if (engine) return false;
    VoiceLookup& voices = *this;
    engine = std::make_unique<AudioEngine>(voices);
    const auto mode = static_cast<AudioEngine::Mode>(soundFeatures.GetValue());
    // The engine must not stay behind after a failure, because the other methods take its presence
    // as the sign that sound works.
    if (!engine->Init(!disableSound.GetValue(), mode, maxPlaying)) return engine.reset(), false;
    // A new engine knows none of the volumes yet, and the limit of playing sounds depends on its
    // capacity. So every option is announced once, as if it had just changed.
    for (const Option* const option : options)
        OnOptionAnnounced(*option);
    return true;
}

void SoundSystem::Shutdown() {
    if (!engine) return;
    // The order matters: sources take themselves out of the engine when they are destroyed, so
    // voices and sources have to go before the engine does.
    FlushVoices(false);
    sources.Clear();
    for (const auto& [request, record] : pending) {
        if (GetDatabase()) GetDatabase()->CancelHandle(request);
    }
    pending.clear();
    engine.reset();
}

// --- what is asked for ---

uint32_t SoundSystem::TakeHandle() {
    // Reached when the counter has wrapped around; 1 is then given out instead.
    if (nextHandle == 0) nextHandle++;  // 0 means none
    return nextHandle++;
}

bool SoundSystem::Play(const SoundDescriptor& what, uint32_t handle, uint32_t* handleOut) {
    if (!engine) return false;
    // A unique sound that is already playing counts as played: the answer is true, no voice is
    // added and `handleOut` is not written. Ids that are still loading are not in the set, so two
    // requests for one unique sound may run, and the one that completes second ends here.
    if (uniqueIds.contains(what.id)) return true;
    const bool isMusic = what.group == SoundGroup::Music || what.group == SoundGroup::PlayerMusic;
    if (what.id == 0 || (isMusic && disableMusic.GetValue())) return false;

    // A handle given by the caller means that the data has been requested before. The info may
    // then be loaded on the spot, and no second request is made.
    const bool isLoaded = handle != 0;
    if (!isLoaded) handle = TakeHandle();
    bool isMissing = false;
    const RefHandle<SoundSource> source = FindSource(what, isLoaded, isMissing);
    if (source) {
        const RefHandle<SoundVoice> voice = source->CreateVoice(what, handle);
        playing.push_back(voice);
        // The table holds a bare pointer, and the voice is kept alive by `playing`. An entry must
        // therefore leave both at the same time.
        byHandle.Set(handle, voice.Get());
        byHandle.GrowIfCrowded();
        if (voice->IsUnique()) uniqueIds.insert(what.id);
    } else if (isMissing && !isLoaded && GetDatabase()) {
        const QualifiedDataID id(what.id);
        const uint32_t request = GetDatabase()->Request(request_kind::Ordinary, id, this);
        pending[request] = {what, handle};
    } else {
        return false;
    }
    if (handleOut) *handleOut = handle;
    return true;
}

// Null when it may not play now, cannot, or has still to be loaded, which is missing.
RefHandle<SoundSource> SoundSystem::FindSource(const SoundDescriptor& what, bool mayLoad, bool& isMissing) {
    if (CachedSource* const cached = sources.Find(what.id)) {
        // Counts as a use even if the sound is then refused, so a sound that is often asked for
        // stays in the cache.
        cached->lastUse = GameClock::GameTime();
        return IsAdmitted(what, cached->source->GetSoundInfo()) ? cached->source : RefHandle<SoundSource>();
    }
    const QualifiedDataID id(what.id);
    if (id.type != data_type::SifData && id.type != data_type::MifData) return {};
    RefHandle<DataObject> info;
    if (mayLoad) {
        info = GetDataObject(id);
    } else if (GetDatabase()) {
        // Looks only at what is in memory, so that Play does not have to wait for a file; the
        // caller makes a request instead.
        info = GetDatabase()->GetCachedObject(id);
    }
    isMissing = !info;
    if (!info) return {};

    RefHandle<SoundSource> source;
    if (id.type == data_type::SifData) {
        auto sound = RefHandle<SifData>::Adopt(static_cast<SifData*>(info.Detach()));
        // A sound that is refused gets no source, so nothing is loaded or kept for it.
        if (IsAdmitted(what, sound.Get())) source = engine->CreateSoundSource(std::move(sound));
    } else {
        source = engine->CreateMusicSource(RefHandle<MifData>::Adopt(static_cast<MifData*>(info.Detach())));
    }
    if (source) Keep(what.id, source);
    return source;
}

// Music is always let in, and so is what goes on and on: that can wait until there is room.
bool SoundSystem::IsAdmitted(const SoundDescriptor& what, const SifData* info) const {
    const bool isLimited =
        what.kind == SoundKind::AsInfo || what.kind == SoundKind::Effect || what.kind == SoundKind::UniqueEffect;
    // limitedCount comes from the last Schedule and does not grow in Play. If it is 15 and
    // maxPlaying is 16, any number of sounds asked for before the next Update are let in, and
    // Schedule then stops those beyond the limit.
    return !info || info->Test(SifData::Loops) || !isLimited || limitedCount < maxPlaying;
}

// So that what is heard often begins at once. The one that has not been heard for the longest time makes room.
void SoundSystem::Keep(DataID id, const RefHandle<SoundSource>& source) {
    // With maxPlaying at 16 the limit is 64: once 65 sources are held, one is erased before the
    // new one goes in.
    if (sources.Count() > 4 * maxPlaying) {
        DataID oldest = 0;
        double lastUse = GameClock::GameTime();
        for (const auto& each : sources) {
            // Equal times count as older, so one is found even if all were used at this very
            // moment.
            if (each.value.lastUse <= lastUse) oldest = each.key, lastUse = each.value.lastUse;
        }
        sources.Erase(oldest);
    }
    sources.Set(id, {source, GameClock::GameTime()});
    sources.GrowIfCrowded();
}

void SoundSystem::OnComplete(uint32_t request, RequestStatus status, uint32_t) {
    // Takes the record out of `pending`, so the handle no longer counts as loading. An unknown
    // request gives an empty node, and nothing is played.
    const auto loaded = pending.extract(request);
    const bool isWanted = loaded && !loaded.mapped().isCancelled && status == RequestStatus::Loaded;
    if (isWanted) Play(loaded.mapped().what, loaded.mapped().handle, nullptr);
    // StopLoop came while the sound was loading, when nobody could tell whether it loops. Now the
    // voice knows: a loop is stopped and a sound that plays once goes on.
    if (isWanted && loaded.mapped().isLoopOver) StopLoop(loaded.mapped().handle, 0);
    GetDatabase()->CancelHandle(request);
}

// --- handles ---

SoundVoice* SoundSystem::FindVoice(uint32_t handle) {
    SoundVoice* const* const found = byHandle.Find(handle);
    return found ? *found : nullptr;
}

bool SoundSystem::IsHandleDone(uint32_t handle) {
    if (handle == 0) return true;
    // A cancelled request still counts as not done until its answer arrives, since only then does
    // its record go.
    const auto isIt = [&](const auto& each) { return each.second.handle == handle; };
    return !FindVoice(handle) && std::ranges::none_of(pending, isIt);
}

void SoundSystem::StopSound(uint32_t handle, float fadeSeconds) {
    if (SoundVoice* const voice = FindVoice(handle)) {
        voice->Stop(fadeSeconds, false);
    } else {
        CancelPending(handle);
    }
}

void SoundSystem::StopLoop(uint32_t handle, float fadeSeconds) {
    SoundVoice* const voice = FindVoice(handle);
    if (voice && voice->IsLooping()) voice->Stop(fadeSeconds, false);
    for (auto& [request, record] : pending) {
        if (record.handle == handle) record.isLoopOver = true;
    }
}

void SoundSystem::CancelPending(uint32_t handle) {
    for (auto& [request, record] : pending) {
        // The record is only marked, because the request is still with the database; OnComplete
        // takes it out without playing.
        if (record.handle == handle) record.isCancelled = true;
    }
}

uint32_t SoundSystem::StopSoundsOfSource(const IPositionSource* source) {
    uint32_t count = 0;
    // Null is the source of all sounds from nowhere, and without this test they would all be
    // stopped.
    if (!source) return count;
    for (const auto& voice : playing) {
        if (voice->GetPositionSource() != source) continue;
        voice->Stop(0, true);
        count++;
    }
    for (auto& [request, record] : pending) {
        if (record.what.source != source) continue;
        record.isCancelled = true;
        count++;
    }
    return count;
}

uint32_t SoundSystem::StopSoundsByKind(uint32_t mask) {
    uint32_t count = 0;
    for (const auto& voice : playing) {
        const SoundSource& source = voice->GetSource();
        // The kind follows from the type of info and its Positioned flag, not from what the
        // descriptor asked. Requests that are still loading are not touched.
        const uint32_t kind = source.GetSoundInfo() ? (source.IsPositioned() ? PositionedSounds : Sounds)
                                                    : (source.IsPositioned() ? PositionedMusic : Music);
        if ((mask & kind) == 0) continue;
        voice->Stop(0, false);
        count++;
    }
    return count;
}

void SoundSystem::SetGrooveLevel(int32_t level) {
    if (engine) engine->SetGrooveLevel(level);
}

// --- frames ---

void SoundSystem::Update(const Position& listener, const Vector& velocity) {
    if (!engine) return;
    // Goes first, so that finished voices take no places in this frame and their unique ids can be
    // played again.
    FlushVoices(true);
    engine->Update();
    engine->SetListener(listener, velocity);
    if (playing.empty()) return;

    // The smallest key comes first, and voices with equal keys keep their order. Only the front
    // one is asked next, so the key has to put an exclusive voice ahead of all others.
    std::ranges::stable_sort(playing, {}, [](const auto& voice) { return voice->GetPriorityKey(); });
    if (!playing.front()->IsExclusive()) {
        // Set every frame, which brings the music back after an exclusive voice has ended.
        SetMusicVolume(musicLoudness);
        Schedule(false);
        Schedule(true);
        return;
    }
    SetMusicVolume(0);
    for (const auto& voice : playing) {
        // Only a sound that plays once is brief. Loops and music are made inactive instead, and
        // can go on later.
        const bool isBrief = !voice->IsLooping() && voice->GetSource().GetSoundInfo();
        if (voice->IsExclusive()) {
            if (!voice->IsPlaying()) voice->Start();
            voice->SetActive(true);
        } else if (isBrief) {
            voice->Stop(0, false);  // or all that happened meanwhile would be heard at once afterwards
        } else {
            voice->SetActive(false);
        }
    }
}

// First those that are too far away, or too many, make room; then the others begin.
void SoundSystem::Schedule(bool starts) {
    constexpr float FarthestKey = 250;
    uint32_t count = 0, oneShots = 0;
    for (const auto& voice : playing) {
        const bool isLimited = voice->IsLimited();
        // The list is sorted, so the nearest voices take the places. With maxPlaying at 16 the
        // seventeenth limited voice is not heard, but an unlimited one after it still is.
        const bool isHeard = voice->GetPriorityKey() < FarthestKey && (!isLimited || count < maxPlaying);
        if (isHeard) {
            if (starts && !voice->IsPlaying()) voice->Start();
            if (starts) voice->SetActive(true);
            count += isLimited;
            oneShots += isLimited && !voice->IsLooping();
        } else if (!starts && voice->IsLooping()) {
            // A loop stays in the list and is made active again once it is near enough and there
            // is room; a voice that plays once is stopped for good.
            voice->SetActive(false);
        } else if (!starts) {
            voice->Stop(0, false);
        }
    }
    // Limited loops take places above but are left out here. With ten brief sounds and six loops
    // all 16 places are taken, yet the count is 10, so new sounds are let in and compete by their
    // key.
    limitedCount = oneShots;
}

void SoundSystem::FlushVoices(bool onlyFinished) {
    std::erase_if(playing, [&](const RefHandle<SoundVoice>& voice) {
        if (onlyFinished && !voice->IsFinished()) return false;
        if (voice->IsUnique()) uniqueIds.erase(voice->GetSource().GetInfoID());
        byHandle.Erase(voice->GetHandle());
        // Voices that have finished need no stop; those cut off by a Shutdown do.
        if (!onlyFinished) voice->Stop(0, true);
        return true;
    });
    // Update returns before Schedule when the list is empty, so a count left at the limit would
    // never fall and would keep brief sounds out.
    if (playing.empty()) limitedCount = 0;  // nobody counts when there is nothing to be heard
}

// --- options ---

// Music that goes on to its end is not heard either once it is switched off.
void SoundSystem::SetMusicVolume(float volume) {
    // Uses the engine unasked, so callers must have checked that there is one.
    engine->SetGroupVolume(SoundGroup::Music, disableMusic.GetValue() ? 0 : volume);
}

void SoundSystem::OnOptionAnnounced(const Option& option) {
    if (!engine) return;
    const float value = option.GetFloatValue();
    constexpr int32_t FewestSounds = 16;
    if (option.Key() == fxVolume.Key()) engine->SetGroupVolume(SoundGroup::Effects, value);
    // The value is remembered because the volume of the engine drops to 0 while an exclusive voice
    // plays or music is switched off.
    if (option.Key() == musicVolume.Key()) SetMusicVolume(musicLoudness = value);
    if (option.Key() == playerMusic.Key()) engine->SetGroupVolume(SoundGroup::PlayerMusic, value);
    if (option.Key() == ambientVolume.Key()) engine->SetGroupVolume(SoundGroup::Ambient, value);
    if (option.Key() == numPlayingSounds.Key()) {
        const auto capacity = static_cast<int32_t>(engine->GetVoiceCapacity());
        // An option of 8 still gives 16, and so would an engine with fewer voices than that.
        maxPlaying = static_cast<uint32_t>(std::max(FewestSounds, WholePart(value, 0, capacity)));
    }
}

void SoundSystem::OnPreferencesChanged(const OptionList& options) {
    for (const Option* const option : options) {
        OnOptionAnnounced(*option);
        if (!engine) return;
        // This switch and the mode are handled here and not in OnOptionAnnounced, because Init
        // passes both to the engine itself.
        if (option->Key() == disableSound.Key()) (void)engine->SetEnabled(!disableSound.GetValue());
        if (option->Key() == soundFeatures.Key())
            engine->SetMode(static_cast<AudioEngine::Mode>(soundFeatures.GetValue()));
        if (option->Key() != disableMusic.Key()) continue;
        if (disableMusic.GetValue()) StopSoundsByKind(AllMusic);
        SetMusicVolume(musicLoudness);
    }
}
