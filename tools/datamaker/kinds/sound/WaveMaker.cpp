/*
 * Builds a wave out of layers of noise, grains, strikes and voices, each added onto the same
 * buffer of floats, which Finish turns into 16-bit samples. An echo takes in only what was added
 * before it, and Finish comes last, since it shortens and rescales the buffer. All chance comes
 * from one seeded generator, so the same layers in the same order give the same wave, while
 * another order changes what each of them draws. A loop is made longer than needed, and Finish
 * blends the surplus into its beginning.
 */
#include "tools/datamaker/kinds/sound/WaveMaker.h"

#include <algorithm>
#include <cmath>

#include "tools/datamaker/kinds/sound/Ease.h"
#include "tools/datamaker/kinds/sound/Loudness.h"

namespace {

constexpr float Turn = 6.2831853f;

// Decibels as a factor on the samples: 0 gives 1, -6 about 0.5, -20 gives 0.1.
float Gain(float decibels) {
    return std::pow(10.0f, decibels / 20);
}

// What is too loud is bent, not cut off.
float Limited(float value) {
    // The bend leaves the straight part at the same slope and nears 0.98 without passing it, so
    // the result fits 16 bits. A value of 1 becomes about 0.92.
    constexpr float Straight = 0.7f, Room = 0.28f;
    const float beyond = std::fabs(value) - Straight;
    return beyond > 0 ? std::copysign(Straight + Room * std::tanh(beyond / Room), value) : value;
}

// Lets a band of frequencies through, whose middle may move.
class BandFilter {
public:
    // The width is the inverse of the filter's resonance: one octave gives 1.414 - 0.707 = 0.707.
    BandFilter(float samplesPerSecond, float octaves)
        : rate(samplesPerSecond), width(std::exp2(octaves / 2) - std::exp2(-octaves / 2)) {}

    // Takes the samples of one sound in their order, since first and second carry the state from
    // call to call; each sound needs a filter of its own.
    float Pass(float value, float middle) {
        constexpr uint32_t Steps = 16;  // hearing does not tell them from a glide
        if (count++ % Steps == 0) {
            // The tangent grows without limit towards half the sample rate, so the middle is held
            // at 0.45 of the rate.
            slope = std::tan(Turn / 2 * std::min(middle / rate, 0.45f));
            scale = 1 / (1 + slope * (slope + width));
        }
        const float high = value - second;
        const float band = scale * (first + slope * high), low = second + slope * band;
        first = 2 * band - first;
        second = 2 * low - second;
        // The band comes out 1 / width times too loud at its middle; this brings it back to the
        // loudness that went in, however narrow it is.
        return band * width;
    }

private:
    const float rate, width;
    float slope = 0, scale = 1, first = 0, second = 0;
    uint32_t count = 0;
};

}  // namespace

// A loop gets a tail of up to 1.5 seconds, but no more than half its length: 2 seconds at 32000
// make 64000 samples and 32000 behind them. The seed is raised by one because this generator
// treats 0 like 1.
WaveMaker::WaveMaker(uint32_t samplesPerSecond, float seconds, uint32_t seed, bool isLoop)
    : rate(static_cast<float>(samplesPerSecond)),
      length(At(seconds)),
      overlap(isLoop ? std::min(At(1.5f), length / 2) : 0),
      random(seed + 1),
      samples(length + overlap) {
    // Seeds that lie close together give first numbers that lie close together, so these are
    // thrown away.
    random.discard(10);
}

float WaveMaker::Chance(float low, float high) {
    constexpr auto Range = static_cast<float>(std::minstd_rand::max());
    return low + (high - low) * static_cast<float>(random()) / Range;
}

// Goes by equal intervals rather than equal differences: half way from 200 to 800 is 400. Both
// ends must be above 0.
float WaveMaker::Between(float low, float high, float part) const {
    return low * std::pow(high / low, part);
}

// Curves between 0 and 1, which go over into their beginning.

// Turns about once in each period, with smaller movements on it.
std::vector<float> WaveMaker::Wander(float period) {
    std::vector<float> curve(samples.size());
    float weight = 0.65f;
    // Three rounds, with weights of about 0.65, 0.23 and 0.08, so the sum stays below 1. A period
    // of 4 in 10 seconds gives them 2, 6 and 18 turns.
    for (float step = period; weight > 0.05f; step /= 2.7f, weight *= 0.35f) {
        std::vector<float> turns(std::max<size_t>(length / std::max<size_t>(At(step), 1), 2));
        for (float& turn : turns)
            turn = weight * Chance();
        for (size_t i = 0; i < curve.size(); i++) {
            // The place starts over after the length, and the last turn leads to the first, so the
            // curve closes and the tail repeats the beginning.
            const float place =
                static_cast<float>(i % length) / static_cast<float>(length) * static_cast<float>(turns.size());
            const size_t turn = std::min(static_cast<size_t>(place), turns.size() - 1);
            const float next = turns[(turn + 1) % turns.size()];
            curve[i] += turns[turn] + (next - turns[turn]) * Ease(place - static_cast<float>(turn));
        }
    }
    return curve;
}

// Waves that rise, break and run out.
std::vector<float> WaveMaker::Break(float period) {
    std::vector<float> curve(samples.size());
    const float whole = static_cast<float>(length) / rate;
    const int count = std::max(static_cast<int>(whole / period), 1);
    for (int wave = 0; wave < count; wave++) {
        // Each wave has an equal share of the time and begins somewhere in the first half of it.
        // With 30 seconds and a period of 8 there are 3 waves, the first between 0 and 5 seconds.
        const float at = whole * (static_cast<float>(wave) + Chance(0, 0.5f)) / static_cast<float>(count);
        const float height = Chance(0.55f, 1), rise = period * Chance(0.14f, 0.22f), run = period * Chance(0.2f, 0.3f);
        for (size_t i = 0; i < curve.size(); i++) {
            const float now = static_cast<float>(i % length) / rate;
            // Before its own beginning a wave is still running out from the round before, which
            // keeps the curve closed.
            const float since = now >= at ? now - at : now - at + whole;
            const float value = since < rise ? Ease(since / rise) : std::exp((rise - since) / run);
            // The higher wave wins instead of both adding up, so the curve does not pass 1.
            curve[i] = std::max(curve[i], height * value);
        }
    }
    return curve;
}

// Noise layers with the same period share one curve and so swell together; the first to ask for it
// draws its chances. Breakers are filed under the negative period, so that they do not meet a
// wandering curve of the same period.
const std::vector<float>& WaveMaker::SwellOf(const NoiseLayer& layer) {
    const bool breaks = layer.breakers > 0;
    std::vector<float>& swell = swells[breaks ? -layer.breakers : layer.period];
    if (swell.empty()) swell = breaks ? Break(layer.breakers) : Wander(layer.period);
    return swell;
}

void WaveMaker::Add(const NoiseLayer& layer) {
    const std::vector<float>& curve = SwellOf(layer);
    BandFilter filter(rate, layer.octaves);
    const float gain = Gain(layer.level);
    const size_t first = At(layer.start);
    for (size_t i = first; i < samples.size(); i++) {
        const float since = static_cast<float>(i - first) / rate;
        const float begun = layer.rise > 0 ? Ease(since / layer.rise) : 1;
        const float left = layer.fall > 0 ? std::exp2(-std::max(since - layer.rise, 0.0f) / layer.fall) : 1;
        // A depth of 0 leaves the layer steady, and 1 lets it follow the curve all the way. With a
        // depth of 0.5 and the curve at 0.2 this is 0.6, which is squared to 0.36 below.
        const float swell = 1 - layer.depth * (1 - curve[i]);
        // The same curve moves the pitch, so with high above low the noise brightens as it grows
        // louder.
        const float middle = Between(layer.low, layer.high, curve[i]);
        samples[i] += filter.Pass(Chance(-1, 1), middle) * gain * swell * swell * begun * left;
    }
}

void WaveMaker::Add(const GrainLayer& layer) {
    const std::vector<float> curve = Wander(layer.period);
    const float gain = Gain(layer.level);
    for (float at = layer.start; At(at) < samples.size();) {
        const size_t first = At(at);
        const float density = 1 - layer.depth * (1 - curve[first]);
        const float fade = layer.fall > 0 ? std::exp2(-(at - layer.start) / layer.fall) : 1;
        // A layer that dies away ends here, after between six and seven times its fall, instead of
        // placing grains too soft to matter.
        if (layer.fall > 0 && fade < 0.01f) break;
        // The logarithm of a chance gives the uneven gaps of events that know nothing of each
        // other. A rate of 20 at a density of 0.5 makes 20 * 0.25 = 5 grains a second on average.
        // The lower bounds keep the logarithm finite and the divisor above 0.
        at -= std::log(std::max(Chance(), 1e-6f)) / (std::max(layer.rate, 0.1f) * std::max(density * density, 0.02f));

        const float pitch = Between(layer.low, layer.high, Chance());
        const float half = Between(layer.shortest, layer.longest, Chance());
        const float loudness = gain * fade * Gain(-layer.spread * Chance());
        // After nine halvings 1/512 is left, so the cut is not heard.
        const size_t last = std::min(first + At(9 * half), samples.size());
        BandFilter filter(rate, 0.8f);
        float phase = 0, left = 1, now = pitch;
        // Factors for a single sample: the loudness halves in every half, and the pitch moves by
        // glide octaves in four of them.
        const float decay = std::exp2(-1 / (half * rate)), rise = std::exp2(layer.glide / (4 * half * rate));
        for (size_t i = first; i < last; i++, left *= decay, now *= rise) {
            // Twelve samples of rise keep the grain from starting with a click.
            const float begun = std::min(static_cast<float>(i - first) / 12, 1.0f);
            float value = std::sin(phase) * (1 - layer.noise);
            if (layer.noise > 0) value += filter.Pass(Chance(-1, 1), now) * 2 * layer.noise;
            phase += Turn * now / rate;
            samples[i] += value * left * begun * loudness;
        }
    }
}

void WaveMaker::Add(const StrikeLayer& layer) {
    float at = layer.at, gap = layer.every, level = layer.level;
    for (int strike = 0; strike < static_cast<int>(layer.count); strike++) {
        // Only this strike is shifted, by up to 0.3 of the gap; the beat itself goes on unshifted,
        // so the errors do not add up. Nothing is moved before the beginning of the wave.
        const size_t first = At(std::max(at + gap * layer.looseness * Chance(-0.3f, 0.3f), 0.0f));
        // One shift for all tones and the knock, so that a strike changes its pitch as a whole.
        const float shift = std::exp2(layer.looseness * Chance(-0.06f, 0.06f));
        const float gain = Gain(level - 6 * layer.looseness * Chance());
        for (const auto& [pitch, half, toneLevel] : layer.tones) {
            // High tones need a moment to build up in the body, and are gone first.
            const float loudness = gain * Gain(toneLevel), decay = std::exp2(-1 / (half * rate));
            const float step = Turn * pitch * shift / rate;
            const size_t last = std::min(first + At(10 * half), samples.size());
            float left = loudness, phase = Chance(0, 0.3f);
            for (size_t i = first; i < last; i++, left *= decay, phase += step)
                samples[i] += std::sin(phase) * left * std::min(static_cast<float>(i - first) / 20, 1.0f);
        }
        BandFilter filter(rate, 1.6f);
        const float knock = gain * Gain(layer.knock) * 2;
        const size_t last = std::min(first + At(10 * layer.knockHalf), samples.size());
        for (size_t i = first; i < last; i++) {
            const float left = std::exp2(-static_cast<float>(i - first) / (layer.knockHalf * rate));
            samples[i] += filter.Pass(Chance(-1, 1), layer.knockPitch * shift) * left * knock;
        }
        // The gap is stretched after it was used: from 0, with every at 0.5 and slower at 1.2, the
        // beats fall at 0, 0.5, 1.1 and 1.82 seconds.
        at += gap;
        gap *= layer.slower;
        level -= layer.softer;
    }
}

// Sings one note that glides through its pitches in equal parts of its length. There must be at
// least one pitch, as the count of legs is one less and would wrap around. What reaches past the
// buffer is dropped.
void WaveMaker::AddNote(const VoiceLayer& layer, const VoiceLayer::Note& note, float start, float shift, float gain) {
    const size_t first = At(start + note.start), count = At(note.length);
    const size_t legs = note.pitches.size() - 1;
    BandFilter breath(rate, 1.0f);
    float phase = Chance(0, Turn);
    for (size_t i = 0; i < count && first + i < samples.size(); i++) {
        const float part = static_cast<float>(i) / static_cast<float>(count), now = static_cast<float>(i) / rate;
        const float place = part * static_cast<float>(legs);
        // With three pitches, 0.75 of the note is place 1.5, half way through the second leg. A
        // single pitch has no legs, and both ends of the glide are then that pitch.
        const size_t leg = std::min(static_cast<size_t>(place), legs ? legs - 1 : 0);
        float pitch = shift * Between(note.pitches[leg], note.pitches[std::min(leg + 1, legs)],
                                      Ease(place - static_cast<float>(leg)));
        pitch *= std::exp2(layer.vibratoDepth * std::sin(Turn * layer.vibrato * now));
        // The phase is summed up because the pitch moves; taken from the time alone it would jump
        // with each change.
        phase += Turn * pitch / rate;

        float value = 0;
        for (int harmonic = 1; harmonic <= static_cast<int>(layer.harmonics); harmonic++) {
            const float high = pitch * static_cast<float>(harmonic);
            // Tones above half the sample rate would fold back as wrong lower ones, so the
            // harmonics stop short of it.
            if (high > rate * 0.45f) break;
            float loudness = Gain(-layer.falling * static_cast<float>(harmonic - 1));
            if (layer.formant > 0) {
                // The distance from the formant is counted in octaves, and harmonics lose loudness
                // with it along a bell curve.
                const float away = std::log2(high / layer.formant) / layer.formantWidth;
                loudness *= std::exp(-away * away);
            }
            value += std::sin(phase * static_cast<float>(harmonic)) * loudness;
        }
        value = value * (1 - layer.breath) +
                breath.Pass(Chance(-1, 1), layer.formant > 0 ? layer.formant : pitch) * 3 * layer.breath;
        const float rattle = 1 - layer.rattleDepth * (0.5f + 0.5f * std::sin(Turn * layer.rattle * now));
        const float shape = Ease(part / 0.15f) * Ease((1 - part) / 0.35f);
        samples[first + i] += value * shape * rattle * gain;
    }
}

void WaveMaker::Add(const VoiceLayer& layer) {
    float start = 0;
    const float gain = Gain(layer.level);
    for (int call = 0; call < static_cast<int>(layer.count); call++) {
        // One shift for the whole call keeps the intervals between its notes.
        const float shift = std::exp2(layer.looseness * Chance(-0.1f, 0.1f));
        for (const VoiceLayer::Note& note : layer.notes)
            AddNote(layer, note, start, shift, gain * Gain(-6 * layer.looseness * Chance()));
        start += layer.every * (1 + layer.looseness * Chance(-0.25f, 0.25f));
    }
    // A figure of a few notes is sung some times over, then comes the next.
    for (float at = 0; at < layer.songLength;) {
        std::vector<VoiceLayer::Note> figure;
        float figureLength = 0;
        for (int notes = static_cast<int>(Chance(1, 4.9f)); notes > 0; notes--) {
            const float each = Chance(0.5f, 1.4f) / layer.songRate;
            // The note sounds for only a part of its time, which leaves a short silence before the
            // next.
            VoiceLayer::Note note{figureLength, each * Chance(0.55f, 0.9f), {}};
            for (int turns = static_cast<int>(Chance(2, 4.5f)); turns > 0; turns--)
                note.pitches.push_back(Between(layer.songLow, layer.songHigh, Chance()));
            figure.push_back(std::move(note));
            figureLength += each;
        }
        // At least one round is sung and each moves the time on, so the song comes to its end.
        for (int times = static_cast<int>(Chance(1, 5)); times > 0 && at < layer.songLength; times--) {
            const float loudness = gain * Gain(-5 * Chance());
            for (const VoiceLayer::Note& note : figure)
                AddNote(layer, note, at, 1, loudness);
            at += figureLength;
        }
    }
}

// Delays that feed back, of lengths that have nothing in common, and then some that only blur.
void WaveMaker::AddEcho(float seconds, float level) {
    const std::vector<float> dry = samples;
    std::vector<float> wet(samples.size());
    for (const float delay : {0.0297f, 0.0371f, 0.0411f, 0.0437f, 0.0531f, 0.0613f}) {
        std::vector<float> line(At(delay));
        // Chosen for each delay so that all of them fall to a thousandth, 60 decibels down, after
        // the given seconds; otherwise the longer ones would ring on.
        const float feedback = std::pow(0.001f, delay / seconds);
        float dull = 0;
        for (size_t i = 0, at = 0; i < dry.size(); i++, at = (at + 1) % line.size()) {
            const float back = line[at];
            dull += 0.45f * (back - dull);  // air takes the high tones
            line[at] = dry[i] + dull * feedback;
            wet[i] += back / 6;
        }
    }
    for (const float delay : {0.0051f, 0.0017f}) {
        std::vector<float> line(At(delay));
        for (size_t i = 0, at = 0; i < wet.size(); i++, at = (at + 1) % line.size()) {
            // Feeding back and taking away the same 0.6 leaves all frequencies equally loud and
            // only spreads them in time.
            const float back = line[at], in = wet[i] + 0.6f * back;
            line[at] = in;
            wet[i] = back - 0.6f * in;
        }
    }
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] += wet[i] * Gain(level);
}

std::vector<int16_t> WaveMaker::Finish(float loudness) {
    // Nothing stands still in air.
    float slow = 0;
    for (float& value : samples) {
        // Follows the slow drift below about 20 Hz, which is then taken away. It runs before the
        // blending, so that the tail of a loop is filtered in one go with what leads up to it.
        slow += (value - slow) * Turn * 20 / rate;
        value -= slow;
    }
    // What lies behind the end goes over into the beginning.
    for (size_t i = 0; i < overlap; i++) {
        // The squares of both parts add up to 1, which keeps the loudness even between sounds that
        // are not alike. At 0 only the tail is heard, the very sample that follows the end, so the
        // seam does not jump.
        const float part = static_cast<float>(i) / static_cast<float>(overlap);
        samples[i] = samples[i] * std::sqrt(part) + samples[length + i] * std::sqrt(1 - part);
    }
    samples.resize(length);
    // A wave that does not loop is faded at both ends instead, over 16 samples and the last 30
    // milliseconds, so that it neither starts nor stops with a click.
    if (overlap == 0) {
        constexpr size_t Beginning = 16;
        for (size_t i = 0; i < std::min(Beginning, length); i++)
            samples[i] *= static_cast<float>(i) / Beginning;
        const size_t end = std::min(At(0.03f), length);
        for (size_t i = 0; i < end; i++)
            samples[length - 1 - i] *= Ease(static_cast<float>(i) / static_cast<float>(end));
    }

    // Not 0, so that a silent wave can be divided by it.
    float peak = 1e-9f;
    for (const float value : samples) {
        // The empty result is how the caller learns that the numbers went astray.
        if (!std::isfinite(value)) return {};
        peak = std::max(peak, std::fabs(value));
    }
    // So that the measure takes no soft one for silence.
    for (float& value : samples)
        value /= peak;
    const Loudness measured(samples, 1, static_cast<uint32_t>(rate));
    // The difference in decibels is the gain: -18 wanted and -24 measured makes +6, about twice as
    // loud. Peaks that grow too high by it are bent by Limited.
    const float gain = Gain(loudness - (overlap ? measured.Whole() : measured.Highest()));
    std::vector<int16_t> finished;
    finished.reserve(length);
    for (const float value : samples)
        finished.push_back(static_cast<int16_t>(std::lround(Limited(value * gain) * 32767)));
    return finished;
}
