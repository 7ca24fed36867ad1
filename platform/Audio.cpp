/*
 * Plays sounds through OpenAL, on the sound card or, when PLATFORM_SOUND names a file, into a
 * recording. An AudioDevice owns the context and makes samples and voices; a voice plays either
 * one finished set of samples or a stream of pieces that it makes and deletes itself. Voices share
 * the device's one effect slot for reverberation, which they reach through a pointer to its walls
 * member. Voices and samples call OpenAL when they are destroyed, so they have to go before the
 * device. A recording advances only when Pass is called.
 */
#include "platform/Audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
#include <algorithm>
#include <cmath>
#include <cstring>
#include <dlfcn.h>
#include <vector>

#include "platform/File.h"

namespace platform {

namespace {

struct PlayedFormat {
    uint16_t tag, bits;
    ALenum mono, stereo;
    // Of formats that are packed in blocks: bytes in front of a block and samples that they hold, for each channel.
    uint16_t blockHeader = 0, headerSamples = 0;
};
constexpr PlayedFormat Formats[] = {
    {1, 8, AL_FORMAT_MONO8, AL_FORMAT_STEREO8},
    {1, 16, AL_FORMAT_MONO16, AL_FORMAT_STEREO16},
    {2, 4, AL_FORMAT_MONO_MSADPCM_SOFT, AL_FORMAT_STEREO_MSADPCM_SOFT, 7, 2},
    {3, 32, AL_FORMAT_MONO_FLOAT32, AL_FORMAT_STEREO_FLOAT32},
    {6, 8, AL_FORMAT_MONO_ALAW_EXT, AL_FORMAT_STEREO_ALAW_EXT},
    {7, 8, AL_FORMAT_MONO_MULAW_EXT, AL_FORMAT_STEREO_MULAW_EXT},
    {0x11, 4, AL_FORMAT_MONO_IMA4, AL_FORMAT_STEREO_IMA4, 4, 1},
};

// Gives null for what cannot be played. The last condition wants room for more than the headers: a
// stereo block of tag 0x11 needs over 4 * 2 = 8 bytes. It also keeps out a block size of 0, by
// which MakeSamples would divide.
const PlayedFormat* FindFormat(const WaveFormat& wave) {
    const auto* const found = std::ranges::find_if(
        Formats, [&](const PlayedFormat& each) { return each.tag == wave.tag && each.bits == wave.bits; });
    const bool isPlayed = found != std::end(Formats) && (wave.channels == 1 || wave.channels == 2) && wave.rate > 0 &&
                          wave.rate <= 192000 && wave.blockSize > found->blockHeader * wave.channels;
    return isPlayed ? found : nullptr;
}

// Pairs each effect parameter with its member, so that SetReverberation can set them in one loop.
// Parameters that are not listed keep the effect's defaults.
constexpr struct {
    ALenum name;
    float Reverberation::*value;
} ReverberationFields[] = {
    {AL_EAXREVERB_DENSITY, &Reverberation::density},
    {AL_EAXREVERB_DIFFUSION, &Reverberation::diffusion},
    {AL_EAXREVERB_GAIN, &Reverberation::gain},
    {AL_EAXREVERB_GAINHF, &Reverberation::gainHF},
    {AL_EAXREVERB_GAINLF, &Reverberation::gainLF},
    {AL_EAXREVERB_DECAY_TIME, &Reverberation::decayTime},
    {AL_EAXREVERB_DECAY_HFRATIO, &Reverberation::decayHFRatio},
    {AL_EAXREVERB_DECAY_LFRATIO, &Reverberation::decayLFRatio},
    {AL_EAXREVERB_REFLECTIONS_GAIN, &Reverberation::earlyGain},
    {AL_EAXREVERB_REFLECTIONS_DELAY, &Reverberation::earlyDelay},
    {AL_EAXREVERB_LATE_REVERB_GAIN, &Reverberation::lateGain},
    {AL_EAXREVERB_LATE_REVERB_DELAY, &Reverberation::lateDelay},
    {AL_EAXREVERB_ECHO_TIME, &Reverberation::echoTime},
    {AL_EAXREVERB_ECHO_DEPTH, &Reverberation::echoDepth},
    {AL_EAXREVERB_MODULATION_TIME, &Reverberation::modulationTime},
    {AL_EAXREVERB_MODULATION_DEPTH, &Reverberation::modulationDepth},
    {AL_EAXREVERB_AIR_ABSORPTION_GAINHF, &Reverberation::airAbsorption},
    {AL_EAXREVERB_HFREFERENCE, &Reverberation::highPitch},
    {AL_EAXREVERB_LFREFERENCE, &Reverberation::lowPitch},
    {AL_EAXREVERB_ROOM_ROLLOFF_FACTOR, &Reverberation::rolloff},
};

void SayNothing(const char*, int, const char*, int, const char*, ...) {}

// The system's sound libraries would tell everybody at length that there is no card.
void QuietLibraries() {
    using SetHandler = int(decltype(&SayNothing));
    // Loaded at run time, so that the program starts without ALSA as well. The handle is never
    // closed, because the handler is kept inside the library and would be lost with it.
    static void* const alsa = dlopen("libasound.so.2", RTLD_LAZY);
    auto* const setHandler = alsa ? reinterpret_cast<SetHandler*>(dlsym(alsa, "snd_lib_error_set_handler")) : nullptr;
    if (setHandler) setHandler(SayNothing);
    std::string level;
    if (!ReadEnvironment("ALSOFT_LOGLEVEL", level)) WriteEnvironment("ALSOFT_LOGLEVEL", "0");
}

// Goes to the file byte for byte: the fields add up to 44 bytes with no padding between them. A
// stereo sample takes 2 * 16 bits, hence the block size of 4.
struct WaveHeader {
    char riff[4] = {'R', 'I', 'F', 'F'};
    uint32_t riffSize = 0;
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    uint32_t formatSize = 16;
    uint16_t tag = 1, channels = 2;
    uint32_t rate = AudioVoice::StreamRate, bytesPerSecond = 4 * AudioVoice::StreamRate;
    uint16_t blockSize = 4, bits = 16;
    char data[4] = {'d', 'a', 't', 'a'};
    uint32_t dataSize = 0;
};

}  // namespace

bool ReadWaveFormat(std::span<const uint8_t> bytes, WaveFormat& out) {
    static_assert(sizeof(WaveFormat) == 16);
    if (bytes.size() < sizeof(out)) return false;
    std::memcpy(&out, bytes.data(), sizeof(out));
    // Some files tell the format behind all else.
    constexpr uint16_t Extended = 0xFFFE;
    // The extended format has 8 more bytes after the first 16, then a GUID whose first two bytes
    // are the real tag. If they are missing, the tag stays 0xFFFE, which FindFormat refuses.
    constexpr size_t RealTag = 24;
    if (out.tag == Extended && bytes.size() >= RealTag + 2) std::memcpy(&out.tag, &bytes[RealTag], sizeof(out.tag));
    return true;
}

// --- voices ---

AudioSamples::~AudioSamples() {
    // OpenAL does not delete a buffer that a source still uses, so voices must let go of the
    // samples first.
    alDeleteBuffers(1, &name);
}

AudioVoice::~AudioVoice() {
    Stop();
    alDeleteSources(1, &name);
}

void AudioVoice::SetAttenuation(int32_t attenuation) {
    constexpr int32_t Silence = -9600;
    // The attenuation counts hundredths of a decibel: -2000 gives a gain of 0.1 and -600 about
    // 0.5. From -9600 down the voice is silent.
    alSourcef(name, AL_GAIN, attenuation > Silence ? std::pow(10.0f, static_cast<float>(attenuation) / 2000) : 0);
}

void AudioVoice::SetPitch(float ratio) {
    constexpr float Lowest = 1.0f / 256;  // none stands still
    alSourcef(name, AL_PITCH, std::max(ratio, Lowest));
}

void AudioVoice::SetPlace(const AudioPlace* place) {
    const AudioPlace here, &at = place ? *place : here;
    alSourcei(name, AL_SOURCE_SPATIALIZE_SOFT, place != nullptr);
    alSourcei(name, AL_SOURCE_RELATIVE, place == nullptr);
    // OpenAL's axes are right-handed and the caller's are the other way round, so z changes its
    // sign: 5 becomes -5.
    alSource3f(name, AL_POSITION, at.position[0], at.position[1], -at.position[2]);
    alSource3f(name, AL_VELOCITY, at.velocity[0], at.velocity[1], -at.velocity[2]);
    alSourcef(name, AL_REFERENCE_DISTANCE, at.nearest);
    // Without a place the voice sends nothing to the room. The slot is read here, so a change of
    // walls reaches a voice with its next SetPlace.
    if (walls) alSource3i(name, AL_AUXILIARY_SEND_FILTER, place ? static_cast<ALint>(*walls) : 0, 0, AL_FILTER_NULL);
}

void AudioVoice::Play(const AudioSamples& samples, bool loops) {
    Stop();
    alSourcei(name, AL_BUFFER, static_cast<ALint>(samples.name));
    alSourcei(name, AL_LOOPING, loops);
    alSourcePlay(name);
}

void AudioVoice::EndRepeating() {
    alSourcei(name, AL_LOOPING, false);
}

bool AudioVoice::IsPlaying() const {
    ALint state = AL_STOPPED;
    alGetSourcei(name, AL_SOURCE_STATE, &state);
    return state == AL_PLAYING;
}

void AudioVoice::Stop() {
    alSourceStop(name);
    // Stopping marks all queued pieces as processed, so that all are taken back here. Without a
    // stream the buffer belongs to an AudioSamples and must not be deleted.
    if (isStream) TakeBackPieces();
    isStream = false;
    alSourcei(name, AL_BUFFER, 0);
}

void AudioVoice::TakeBackPieces() {
    ALint heard = 0;
    alGetSourcei(name, AL_BUFFERS_PROCESSED, &heard);
    for (; heard > 0; heard--) {
        ALuint piece = 0;
        alSourceUnqueueBuffers(name, 1, &piece);
        alDeleteBuffers(1, &piece);
    }
}

void AudioVoice::Append(std::span<const int16_t> stereo) {
    // A source that holds ordinary samples accepts no queue, so they are taken off first.
    if (!isStream) Stop();
    isStream = true;
    alSourcei(name, AL_LOOPING, false);
    // Heard pieces go before a restart, since playing a stopped source begins with the first piece
    // in its queue.
    TakeBackPieces();
    ALuint piece = 0;
    alGenBuffers(1, &piece);
    alBufferData(piece, AL_FORMAT_STEREO16, stereo.data(), static_cast<ALsizei>(stereo.size_bytes()), StreamRate);
    alSourceQueueBuffers(name, 1, &piece);
    if (!IsPlaying()) alSourcePlay(name);
}

uint32_t AudioVoice::Waiting() const {
    ALint queued = 0, heard = 0;
    alGetSourcei(name, AL_BUFFERS_QUEUED, &queued);
    alGetSourcei(name, AL_BUFFERS_PROCESSED, &heard);
    // The piece being played counts as waiting: with 3 queued and 1 processed it is 2.
    return isStream ? static_cast<uint32_t>(queued - heard) : 0;
}

// --- the device ---

struct AudioDevice::Recorder {
    // The header tells the size at all times, so that the file of a program that was ended can be heard.
    void Write(std::span<const int16_t> stereo) {
        header.dataSize +=
            static_cast<uint32_t>(sound.WriteAt(sizeof(header) + header.dataSize, stereo.data(), stereo.size_bytes()));
        // RIFF does not count its first 8 bytes: 400 bytes of sound give 400 + 44 - 8 = 436.
        header.riffSize = header.dataSize + sizeof(header) - 8;
        sound.WriteAt(0, &header, sizeof(header));
    }

    LPALCRENDERSAMPLESSOFT render = nullptr;
    File sound, notes;
    WaveHeader header;
    double owed = 0;  // parts of a sample
    std::vector<int16_t> mixed;
};

AudioDevice::AudioDevice() = default;

AudioDevice::~AudioDevice() {
    if (context) {
        // Deleting the slot and the effect needs the current context, and the context has to be
        // gone before its device is closed.
        if (room) alDeleteAuxiliaryEffectSlots(1, &room);
        if (answers) alDeleteEffects(1, &answers);
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(context);
    }
    if (device) alcCloseDevice(device);
}

// Both ways of opening come through here. On failure the destructor clears away what was made.
// Without the EFX extension no slot is made, and the device plays without reverberation.
bool AudioDevice::Start(const int* attributes, std::string& problem) {
    context = device ? alcCreateContext(device, attributes) : nullptr;
    if (context && alcMakeContextCurrent(context)) {
        if (alcIsExtensionPresent(device, "ALC_EXT_EFX")) {
            alGenAuxiliaryEffectSlots(1, &room);
            alGenEffects(1, &answers);
        }
        return true;
    }
    problem = device ? "the sound card refuses to play" : "there is no sound card";
    return false;
}

std::unique_ptr<AudioDevice> AudioDevice::Open(std::string& problem) {
    std::string path;
    if (ReadEnvironment("PLATFORM_SOUND", path)) return Record(path, problem);
    QuietLibraries();
    std::unique_ptr<AudioDevice> made(new AudioDevice);
    made->device = alcOpenDevice(nullptr);
    if (!made->Start(nullptr, problem)) made.reset();
    return made;
}

std::unique_ptr<AudioDevice> AudioDevice::Record(const std::string& path, std::string& problem) {
    const auto open =
        reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
    // These must agree with WaveHeader and with Pass, which take 16-bit stereo at StreamRate.
    constexpr ALCint Attributes[] = {ALC_FORMAT_CHANNELS_SOFT,
                                     ALC_STEREO_SOFT,
                                     ALC_FORMAT_TYPE_SOFT,
                                     ALC_SHORT_SOFT,
                                     ALC_FREQUENCY,
                                     AudioVoice::StreamRate,
                                     ALC_HRTF_SOFT,
                                     ALC_FALSE,
                                     0};
    std::unique_ptr<AudioDevice> made(new AudioDevice);
    made->device = open ? open(nullptr) : nullptr;
    if (!made->Start(Attributes, problem)) return nullptr;
    made->recorder = std::make_unique<Recorder>();
    Recorder& recorder = *made->recorder;
    recorder.render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(made->device, "alcRenderSamplesSOFT"));
    const FileMode mode{.access = Access::ReadWrite, .creation = Creation::CreateAlways};
    if (recorder.sound.Open(path, mode) && recorder.notes.Open(path + ".txt", mode)) return made;
    problem = "no sound can be written to " + path;
    return nullptr;
}

bool AudioDevice::IsLost() const {
    ALCint isConnected = ALC_TRUE;
    if (alcIsExtensionPresent(device, "ALC_EXT_disconnect")) alcGetIntegerv(device, ALC_CONNECTED, 1, &isConnected);
    return isConnected == ALC_FALSE;
}

uint32_t AudioDevice::VoiceCount() const {
    ALCint count = 0;
    alcGetIntegerv(device, ALC_MONO_SOURCES, 1, &count);
    return static_cast<uint32_t>(std::max(count, 0));
}

std::unique_ptr<AudioVoice> AudioDevice::MakeVoice() {
    ALuint name = 0;
    alGenSources(1, &name);
    return name != 0 ? std::make_unique<AudioVoice>(name, room ? &walls : nullptr) : nullptr;
}

bool AudioDevice::CanPlay(const WaveFormat& format) {
    return FindFormat(format) != nullptr;
}

std::unique_ptr<AudioSamples> AudioDevice::MakeSamples(const WaveFormat& wave, std::span<const uint8_t> data) {
    const PlayedFormat* const format = FindFormat(wave);
    if (!format) return nullptr;
    ALuint name = 0;
    alGenBuffers(1, &name);
    auto samples = std::make_unique<AudioSamples>(name);
    if (format->blockHeader > 0) {
        // Each byte after the header holds two samples of 4 bits. A mono block of 256 bytes with
        // tag 2 has 256 - 7 = 249 of them and 2 * 249 + 2 = 500 samples. The alignment must be set
        // before the data comes.
        const int bytes = wave.blockSize / wave.channels - format->blockHeader;
        alBufferi(name, AL_UNPACK_BLOCK_ALIGNMENT_SOFT, 2 * bytes + format->headerSamples);
    }
    // Only whole blocks are passed on: 1000 bytes in blocks of 256 become 768.
    const size_t size = std::min<size_t>(data.size(), INT32_MAX) / wave.blockSize * wave.blockSize;
    alBufferData(name, wave.channels == 1 ? format->mono : format->stereo, data.data(), static_cast<ALsizei>(size),
                 static_cast<ALsizei>(wave.rate));
    ALint taken = 0;
    alGetBufferi(name, AL_SIZE, &taken);
    // Refused data shows in a size of 0. Empty data has that size too and still gives samples.
    if (taken == 0 && size > 0) samples.reset();
    return samples;
}

// The room stays as it was when nobody is in it any more, so that what it has still to answer dies away.
void AudioDevice::SetReverberation(const Reverberation* answer) {
    if (!room || !answers) return;
    walls = answer ? room : 0;
    if (!answer) return;
    alEffecti(answers, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);  // with its usual values
    for (const auto& [field, value] : ReverberationFields)
        alEffectf(answers, field, answer->*value);
    // The slot takes a copy of the effect, so it is attached after the fields are set, and anew
    // for each change.
    alAuxiliaryEffectSloti(room, AL_EFFECTSLOT_EFFECT, static_cast<ALint>(answers));
    (void)alGetError();
}

void AudioDevice::HoldChanges() {
    // Changes from here on are held back until ApplyChanges, so that they are heard together.
    alDeferUpdatesSOFT();
}

void AudioDevice::ApplyChanges() {
    alProcessUpdatesSOFT();
}

void AudioDevice::Pass(double seconds) {
    if (!recorder) return;
    recorder->owed += seconds * AudioVoice::StreamRate;
    // Whole samples are rendered and the rest is kept: two turns of 735.5 samples render 735 and
    // then 736, so the recording does not fall behind.
    const auto count = static_cast<size_t>(recorder->owed);
    recorder->owed -= static_cast<double>(count);
    recorder->mixed.resize(2 * count);
    recorder->render(device, recorder->mixed.data(), static_cast<ALCsizei>(count));
    recorder->Write(recorder->mixed);
}

void AudioDevice::Note(const std::string& line) {
    // Notes exist beside a recording only; otherwise the line is dropped.
    if (recorder) recorder->notes.Write((line + "\n").data(), line.size() + 1);
}

}  // namespace platform
