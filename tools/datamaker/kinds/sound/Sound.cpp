// A sound: how it is played, and the recipe of its wave, which is made as its part "wave".
//
//     loops [ 1 ]  unique [ 1 ]            # left out: neither
//     distance [ 3 ]                       # metres at which it is heard in full; left out: it comes from nowhere
//     priority [ 0.5 ]
//     seconds [ 2 ]  rate [ 32000 ]  seed [ 1 ]
//     loudness [ -18 ]                     # in LUFS: of the loudest moment, or on the whole of a sound that loops
//     noise [ ... ]  ...                   # the recipe; WaveRecipe.h tells what it may have
//
// Instead of a recipe, `wave [ door.wav ]` names a wave file among the sources.

#include "client/sound/SifData.h"
#include "client/sound/WaveDataObject.h"
#include "platform/Audio.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/sound/NumberFields.h"
#include "tools/datamaker/kinds/sound/WaveRecipe.h"

namespace {

struct Sound {
    float loops = 0, unique = 0, distance = 0, priority = 0;
    float seconds = 1, rate = 32000, seed = 1, loudness = -18;
};
constexpr NumberField<Sound> SoundFields[] = {
    {"loops", {&Sound::loops}},       {"unique", {&Sound::unique}},     {"distance", {&Sound::distance}},
    {"priority", {&Sound::priority}}, {"seconds", {&Sound::seconds}},   {"rate", {&Sound::rate}},
    {"seed", {&Sound::seed}},         {"loudness", {&Sound::loudness}},
};

void StoreSamples(std::span<const int16_t> samples, uint32_t rate, WaveDataObject& wave) {
    const platform::WaveFormat format{1, 1, rate, 2 * rate, 2, 16};
    wave.SetSamples({reinterpret_cast<const uint8_t*>(&format), sizeof(format)},
                    {reinterpret_cast<const uint8_t*>(samples.data()), samples.size_bytes()});
}

bool MakeSound(DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    if (!document) return false;
    Sound sound;
    std::vector<PFileNode*> recipe;
    for (const RefHandle<PFileNode>& node : document->Children()) {
        if (!ReadNumberField<Sound>(*node, SoundFields, sound)) recipe.push_back(node.Get());
    }
    constexpr float LowestRate = 8000, HighestRate = 48000, Longest = 120;
    if (!(sound.rate >= LowestRate && sound.rate <= HighestRate) || !(sound.seconds > 0 && sound.seconds <= Longest))
        return maker.Fail("a wave has up to 120 seconds of 8000 to 48000 samples");

    SifData info;
    const auto rate = static_cast<uint32_t>(sound.rate);
    WaveMaker wave(rate, sound.seconds, static_cast<uint32_t>(sound.seed), sound.loops != 0);
    for (PFileNode* const node : recipe) {
        if (node->ValueIs("wave")) {
            info.wave = maker.IdOf(node->GetChildString(0).AsView());
        } else if (!AddToWave(*node, wave)) {
            node->ReportError("this makes no sound");
        }
    }
    if (!info.wave) {
        const std::vector<int16_t> samples = wave.Finish(sound.loudness);
        if (samples.empty()) return maker.Fail("the numbers of this recipe make no sound");
        WaveDataObject made;
        StoreSamples(samples, rate, made);
        info.wave = maker.StorePart("wave", made);
    }
    info.flags = (sound.loops != 0 ? SifData::Loops : 0u) | (sound.unique != 0 ? SifData::Unique : 0u) |
                 (sound.distance > 0 ? SifData::Positioned : 0u);
    info.minDistance = sound.distance > 0 ? sound.distance : info.minDistance;
    info.priority = sound.priority;
    return info.wave && maker.Store(info);
}
const SourceKind sound({".sif"}, MakeSound, SourceKind::Results::Kept);

const SourceKind wave({".wav"}, [](DataMaker& maker, const Source& source) {
    WaveDataObject imported;
    return (imported.ImportFile(source.path.c_str()) || maker.Fail("this is no wave file")) && maker.Store(imported);
});

}  // namespace
