/*
 * Voices are heard through audio paths, which are kept in pools by type, lent out by AcquirePath
 * and taken back by ReturnPath. Init opens the device and Start fills the pools; after that,
 * switching on or off and replacing a lost device go through Switch, which keeps device, sources
 * and voices in step. Once a frame SetListener moves the voices, and Update looks after the
 * device, the music, the voices and the paths on their way back. Groove level, group volumes and
 * environment are remembered here, so they outlast a device.
 */
#include "client/sound/AudioEngine.h"

#include <cmath>

#include "client/data/DataNames.h"
#include "client/data/FetchData.h"
#include "client/services/CrashReporter.h"
#include "client/sound/AudioPathForm.h"
#include "client/sound/MifData.h"
#include "client/sound/MusicDataObject.h"
#include "client/sound/SifData.h"
#include "client/sound/SoundVoice.h"
#include "core/GameClock.h"
#include "core/ids/Maps.h"

namespace {

// The id map of the paths' descriptions. Those for software stand behind those for hardware.
constexpr uint32_t HardwarePaths = 0x4000000D, SoftwarePaths = 0x40000011;

// What the record does not tell is as usual.
platform::Reverberation ReadEnvironment(const SoundEnvironment& from) {
    using Field = SoundEnvironment;
    platform::Reverberation out;
    const ReverbProperties& told = from.Properties();
    const auto take = [&](Field::Field field, float& target, float value) {
        if (from.GetFlags() & field) target = value;
    };
    // Levels are hundredths of a decibel and become factors of amplitude: 0 gives 1, and -2000
    // gives 0.1.
    const auto takeLevel = [&](Field::Field field, float& target, auto level) {
        take(field, target, std::pow(10.0f, static_cast<float>(level) / 2000));
    };
    takeLevel(Field::Room, out.gain, told.room);
    takeLevel(Field::RoomHF, out.gainHF, told.roomHF);
    takeLevel(Field::RoomLF, out.gainLF, told.roomLF);
    takeLevel(Field::Reflections, out.earlyGain, told.reflections);
    takeLevel(Field::Reverb, out.lateGain, told.reverb);
    // A size of 2 gives 8 / 16 = 0.5; from about 2.52 on, the density stays at 1.
    take(Field::EnvironmentSize, out.density, std::min(std::pow(told.environmentSize, 3.0f) / 16, 1.0f));
    take(Field::EnvironmentDiffusion, out.diffusion, told.environmentDiffusion);
    take(Field::DecayTime, out.decayTime, told.decayTime);
    take(Field::DecayHFRatio, out.decayHFRatio, told.decayHFRatio);
    take(Field::DecayLFRatio, out.decayLFRatio, told.decayLFRatio);
    take(Field::ReflectionsDelay, out.earlyDelay, told.reflectionsDelay);
    take(Field::ReverbDelay, out.lateDelay, told.reverbDelay);
    take(Field::EchoTime, out.echoTime, told.echoTime);
    take(Field::EchoDepth, out.echoDepth, told.echoDepth);
    take(Field::ModulationTime, out.modulationTime, told.modulationTime);
    take(Field::ModulationDepth, out.modulationDepth, told.modulationDepth);
    takeLevel(Field::AirAbsorptionHF, out.airAbsorption, told.airAbsorptionHF);
    take(Field::HFReference, out.highPitch, told.hfReference);
    take(Field::LFReference, out.lowPitch, told.lfReference);
    take(Field::RoomRolloff, out.rolloff, told.roomRolloff);
    return out;
}

}  // namespace

// --- devices ---

bool AudioEngine::Init(bool enabled, Mode newMode, uint32_t voiceCount) {
    if (voiceCount == 0) return false;
    voicesPerPool = voiceCount;
    mode = newMode;
    isEnabled = enabled;
    return !enabled || CreateDevices();
}

bool AudioEngine::CreateDevices() {
    std::string problem;
    device = platform::AudioDevice::Open(problem);
    if (!device) {
        // ReplaceLostDevice tries again every few seconds with lacksDevice set, and those failures
        // are not to fill the log.
        if (!lacksDevice) CrashReporter::DebugPrint("The game is silent: %s", problem);
        return false;
    }
    voiceCapacity = device->VoiceCount();
    // Time that went by without a device must not be played into a recording.
    lastUpdate = GameClock::GameTime();
    SegmentSink* const sink = this;
    music.SetPerformance(std::make_unique<Performance>(*device), sink);
    // A new performance starts without what was set earlier, so the groove level and the
    // environment are handed over again.
    if (grooveLevel) music.SetGrooveLevel(static_cast<uint8_t>(*grooveLevel));
    ApplyEnvironment();
    // A recording has a time of its own, which Update turns.
    if (!device->IsRecorder()) (void)music.Start();
    return true;
}

// Paths hold voices of the device, so the performance and all lists of paths are emptied before
// the device goes.
void AudioEngine::ReleaseDevices() {
    music.SetPerformance(nullptr, this);
    for (Pool& pool : pools)
        pool = {};
    endingMusic.clear();
    quietPaths.clear();
    moviePath = {};
    device.reset();
}

void AudioEngine::Shutdown() {
    // The music thread plays on the paths, so it has to be finished before sources and paths are
    // taken away.
    music.RequestStop();
    music.Join();
    for (SoundSource* const source : sources)
        source->Unload();
    ReleaseDevices();
}

bool AudioEngine::SetEnabled(bool on) {
    // Switching off cannot fail, so SetEnabled(false) clears lacksDevice and thereby ends the
    // search for another device.
    lacksDevice = !Switch(on);
    return !lacksDevice;
}

void AudioEngine::ReplaceLostDevice() {
    constexpr double Patience = 5;
    const double now = GameClock::GameTime();
    if (device && device->IsLost()) {
        CrashReporter::DebugPrint("The sound card was lost");
        (void)Switch(false);
        // Set after Switch, not through SetEnabled(false), which would clear it. If the device is
        // lost at 100 s and no try is pending, one is made at once; should it fail, the next comes
        // at 105 s.
        lacksDevice = true;
    }
    if (!lacksDevice || now < nextTry) return;
    nextTry = now + Patience;
    (void)SetEnabled(true);
}

bool AudioEngine::Switch(bool on) {
    if (on == isEnabled) return true;
    // Nothing has changed yet when this fails: the engine stays off, and voices hear nothing of
    // it.
    if (on && !CreateDevices()) return false;
    isEnabled = on;
    if (on) {
        // A failure is no obstacle, since AcquirePath makes paths when a pool is empty.
        if (isStarted) (void)BuildPools();
        for (SoundSource* const source : sources)
            (void)source->Load();
    }
    // Voices are told after the sources are loaded when switching on, but before they are unloaded
    // when switching off, so both times the sources and the device are still there. By then
    // isEnabled has its new value.
    for (SoundVoice* const voice : voices)
        voice->OnEngineSwitched();
    if (on) return true;
    for (SoundSource* const source : sources)
        source->Unload();
    ReleaseDevices();
    return true;
}

bool AudioEngine::SetMode(Mode newMode) {
    // While the engine is off, the mode is only noted, and the next switching on uses it.
    // Otherwise the engine goes off and on again, because pools and reverberation depend on the
    // mode.
    if (std::exchange(mode, newMode) == newMode || !isEnabled) return true;
    return Switch(false) && SetEnabled(true);
}

// --- paths ---

bool AudioEngine::Start() {
    // Set even while disabled or on failure, so that Switch builds the pools later.
    isStarted = true;
    return !isEnabled || BuildPools();
}

bool AudioEngine::BuildPools() {
    // Filled aside and moved in when complete, so a missing description leaves the present pools
    // untouched.
    std::array<Pool, path_type::Count> built;
    // The path type is added to this: PositionedSound is 3, which makes 0x40000010 for hardware
    // and 0x40000014 for software. EAX takes the hardware ones.
    const uint32_t first = mode == Mode::Software ? SoftwarePaths : HardwarePaths;
    for (uint32_t type = 0; type < path_type::Count; type++) {
        const RefHandle<DataObject> object =
            MapAndGetDataObject(first + type, id_map::AudioPaths, data_type::MusicDataObject);
        const auto* const description = static_cast<const MusicDataObject*>(object.Get());
        if (!description || !ReadAudioPathForm(*description->Bytes(), built[type].isPositioned)) {
            CrashReporter::DebugPrint("There is no audio path %08x; all sounds take the same one", first + type);
            return false;
        }
        const uint32_t count = type == path_type::Music ? 1 : voicesPerPool;
        while (built[type].paths.size() < count) {
            RefHandle<AudioPath> path = MakePath(built[type].isPositioned);
            if (!path) break;  // more come back later
            built[type].paths.push_back(std::move(path));
        }
    }
    pools = std::move(built);
    return true;
}

RefHandle<AudioPath> AudioEngine::MakePath(bool isPositioned) {
    auto voice = device ? device->MakeVoice() : nullptr;
    return voice ? MakeRef<AudioPath>(std::move(voice), isPositioned) : RefHandle<AudioPath>();
}

RefHandle<AudioPath> AudioEngine::AcquirePath(uint32_t type) {
    if (type >= path_type::Count) return {};
    Pool& pool = pools[type];
    RefHandle<AudioPath> path;
    if (pool.paths.empty()) {
        // A path made here joins the pool when it is returned. It is null without a device or when
        // the device has no voice left, and then it is not counted.
        path = MakePath(pool.isPositioned);
    } else {
        path = std::move(pool.paths.back());
        pool.paths.pop_back();
    }
    pathsInUse += static_cast<bool>(path);
    return path;
}

void AudioEngine::ReturnPath(uint32_t type, RefHandle<AudioPath> path, bool isCut) {
    // The path must come from AcquirePath with the same type; one return too many would wrap the
    // unsigned count.
    pathsInUse--;
    // Music that was not cut may still be sounding, so its path is kept alive here and does not go
    // back to the pool.
    if (type == path_type::Music && !isCut) {
        endingMusic.push_back(std::move(path));
        return;
    }
    music.Silence(*path);
    // What is cut off clicks, unless it is silent by then.
    constexpr double Moment = 0.06;
    const double now = GameClock::GameTime();
    path->SetVolume(AudioPath::Silence, 0, now);
    // Cut at 12.00 s, the voice stops in the first Update from 12.06 s on, and only then can the
    // path be lent again.
    quietPaths.push_back({type, std::move(path), now + Moment});
}

void AudioEngine::StopQuietPaths() {
    const double now = GameClock::GameTime();
    std::erase_if(quietPaths, [&](QuietPath& quiet) {
        if (quiet.stopsAt > now) return false;
        quiet.path->Voice().Stop();
        pools[quiet.type].paths.push_back(std::move(quiet.path));
        return true;
    });
}

// --- sources ---

RefHandle<SoundSource> AudioEngine::CreateMusicSource(RefHandle<MifData> info) {
    RefHandle<SoundSource> source = MakeRef<SoundSource>(*this);
    return source->SetMusicInfo(std::move(info)) ? source : RefHandle<SoundSource>();
}

RefHandle<SoundSource> AudioEngine::CreateSoundSource(RefHandle<SifData> info) {
    RefHandle<SoundSource> source = MakeRef<SoundSource>(*this);
    return source->SetSoundInfo(std::move(info)) ? source : RefHandle<SoundSource>();
}

// --- frames ---

void AudioEngine::SetListener(const Position& listener, const Vector& velocity) {
    for (SoundVoice* const voice : voices)
        voice->UpdatePosition(listener, velocity);
    constexpr double Interval = 0.1;
    const double now = GameClock::GameTime();
    // Positions are worked out at each call but reach the device more than 0.1 s apart: with
    // frames of 0.03 s, at every fourth. Holding the changes lets all voices move together.
    if (!device || now - lastCommit <= Interval) return;
    lastCommit = now;
    device->HoldChanges();
    for (SoundVoice* const voice : voices)
        voice->ApplyPosition();
    device->ApplyChanges();
}

void AudioEngine::Update() {
    ReplaceLostDevice();
    if (device && device->IsRecorder()) PassRecordedTime();
    music.Pump();
    if (const std::string problem = music.TakeProblem(); !problem.empty())
        CrashReporter::DebugPrint("Music has no instruments: %s", problem);
    for (SoundVoice* const voice : voices)
        voice->Update();
    StopQuietPaths();
    // One reference means that only this list still holds the path, so nothing plays on it any
    // more.
    std::erase_if(endingMusic, [](const RefHandle<AudioPath>& path) { return path->References() == 1; });
}

void AudioEngine::PassRecordedTime() {
    constexpr double Step = 0.01, LongestFrame = 10;
    const double now = GameClock::GameTime();
    // After a gap of 60 s, only the last 10 are made up for, so that one frame does not take too
    // long.
    lastUpdate = std::max(lastUpdate, now - LongestFrame);
    // What is less than a step is left for the next frame: 0.025 s gives two steps and carries
    // 0.005 over.
    for (; lastUpdate + Step <= now; lastUpdate += Step) {
        music.Step(Step);
        device->Pass(Step);
    }
}

void AudioEngine::AddMovieSound(std::span<const int16_t> stereo) {
    // Tried again at each call while no path is to be had; samples that arrive until then are
    // dropped.
    if (!moviePath) {
        moviePath = AcquirePath(path_type::Sound);
        if (moviePath) moviePath->SetVolume(0, 0, GameClock::GameTime());
    }
    if (moviePath && !stereo.empty()) moviePath->Voice().Append(stereo);
}

void AudioEngine::EndMovieSound() {
    if (moviePath) ReturnPath(path_type::Sound, std::move(moviePath), true);
}

void AudioEngine::OnSegmentEnded(uint32_t handle) {
    // The voice may be gone by the time its segment ends.
    if (SoundVoice* const voice = lookup.FindVoice(handle)) voice->OnSegmentEnded();
}

bool AudioEngine::SetGrooveLevel(int32_t level) {
    if (grooveLevel == level) return true;
    grooveLevel = level;
    music.SetGrooveLevel(static_cast<uint8_t>(level));
    return true;
}

float AudioEngine::Loudness(SoundGroup group) const {
    constexpr float Music = 0.4f;  // it stands behind the rest
    const auto index = static_cast<size_t>(group);
    // A music volume of 0.5 gives 0.2. A group outside the table is left at full loudness.
    return index < Groups ? groupVolumes[index] * (group == SoundGroup::Music ? Music : 1) : 1;
}

bool AudioEngine::SetGroupVolume(SoundGroup group, float volume) {
    // Put this way round, the test turns away NaN as well, which fails every comparison.
    if (!(volume >= 0 && volume <= 1)) return false;
    const auto index = static_cast<size_t>(group);
    if (index >= Groups || NearlyEqual(groupVolumes[index], volume)) return true;
    groupVolumes[index] = volume;
    for (SoundVoice* const voice : voices)
        voice->ApplyVolume();
    if (group != SoundGroup::Music) return true;
    // These paths have left their voices, so the loop above does not reach them. A volume of 0.5
    // becomes a loudness of 0.2 and an attenuation of -2000.
    for (const auto& path : endingMusic)
        path->SetVolume(AudioPath::Attenuation(Loudness(group)), 0, GameClock::GameTime());
    return true;
}

void AudioEngine::SetEnvironment(RefHandle<SoundEnvironment> answering) {
    if (answering == environment) return;
    environment = std::move(answering);
    ApplyEnvironment();
    if (!device || !device->IsRecorder()) return;
    const DataID id = environment ? environment->GetID() : 0;
    PString line;
    line.Format("%.2f around %08x %s", GameClock::GameTime(), id,
                id ? GetDataIDNameOfType(id, SoundEnvironment::Type) : PString("open air"));
    device->Note(line.Text());
}

void AudioEngine::ApplyEnvironment() {
    if (!device) return;
    // Without an environment, or in software mode, the device gets null. With no device nothing is
    // lost, as CreateDevices calls this again.
    const bool isHeard = environment && mode != Mode::Software;
    const platform::Reverberation answer = isHeard ? ReadEnvironment(*environment) : platform::Reverberation();
    device->SetReverberation(isHeard ? &answer : nullptr);
}

void AudioEngine::Note(const char* event, const SoundVoice& voice) {
    if (!device || !device->IsRecorder()) return;
    PString line;
    line.Format("%.2f %s %s", GameClock::GameTime(), event, voice.Describe());
    device->Note(line.Text());
}
