/*
 * Takes wave files apart and finds the ticks at which music may begin or end. A wave segment keeps
 * its file and a view into it until Prepare has the device make samples; the waves inside a piece
 * become stereo samples at the stream's rate instead. Prepare does its work once and then lets the
 * files go. FindBoundary needs only the piece's times, with meters and markers in order.
 */
#include "client/sound/Segment.h"

#include <algorithm>

namespace {

struct OpenWave {
    platform::WaveFormat format;
    std::span<const uint8_t> data;

    bool Open(const std::vector<uint8_t>& file) {
        RiffChunk wave, formatChunk, dataChunk;
        // Each search starts again at the front, so format and data may stand in either order.
        if (!RiffReader(file).Next(wave) || wave.listName != RiffName("WAVE") ||
            !RiffReader(wave).Find(RiffName("fmt "), formatChunk) ||
            !RiffReader(wave).Find(RiffName("data"), dataChunk) ||
            !platform::ReadWaveFormat(formatChunk.data, format)) {
            return false;
        }
        data = dataChunk.data;
        return true;
    }
};

// A sample of a plain format, between -1 and 1.
float SampleAt(const OpenWave& wave, size_t index) {
    if (wave.format.bits == 8) return (static_cast<float>(wave.data[index]) - 128) / 128;
    int16_t value;
    std::memcpy(&value, &wave.data[index * sizeof(value)], sizeof(value));
    return static_cast<float>(value) / 32768;
}

// Formats that are not plain stay silent in a piece.
std::vector<int16_t> ReadSamples(const std::vector<uint8_t>& file) {
    OpenWave wave;
    if (!wave.Open(file)) return {};
    constexpr uint32_t LowestRate = 4000;
    const auto& [tag, channels, rate, bytesPerSecond, blockSize, bits] = wave.format;
    // The loop below would never end with a rate of 0, and the next line divides by bits and
    // channels.
    if (tag != 1 || (bits != 8 && bits != 16) || (channels != 1 && channels != 2) || rate < LowestRate) return {};
    const size_t frames = wave.data.size() / (bits / 8u) / channels;
    const double step = static_cast<double>(rate) / platform::AudioVoice::StreamRate;
    std::vector<int16_t> samples;
    // A value is blended from two neighbouring frames, so the last frame is only ever the second:
    // 3 frames at half the stream's rate give 4, at 0, 0.5, 1 and 1.5.
    for (double at = 0; at + 1 < static_cast<double>(frames); at += step) {
        const auto frame = static_cast<size_t>(at);
        const auto part = static_cast<float>(at - static_cast<double>(frame));
        for (size_t side = 0; side < 2; side++) {
            const size_t first = frame * channels + side % channels;
            const float value = SampleAt(wave, first) * (1 - part) + SampleAt(wave, first + channels) * part;
            samples.push_back(static_cast<int16_t>(value * 32767));
        }
    }
    return samples;
}

}  // namespace

RefHandle<Segment> Segment::FromWave(SharedBytes file) {
    OpenWave wave;
    if (!file || !wave.Open(*file) || !platform::AudioDevice::CanPlay(wave.format)) return {};
    RefHandle<Segment> made = MakeRef<Segment>();
    made->isWave = true;
    made->file = std::move(file);
    made->data = wave.data;
    made->format = wave.format;
    return made;
}

void Segment::Prepare(platform::AudioDevice& device) {
    if (isPrepared) return;
    if (isWave) samples = device.MakeSamples(format, data);
    file.reset();
    for (Wave& wave : waves)
        wave.samples = ReadSamples(*std::exchange(wave.file, nullptr));
    // Set last, so that a thread which finds it true finds the samples too.
    isPrepared = true;
}

int32_t Segment::FindBoundary(int32_t tick, uint32_t flags) const {
    const int32_t end = loopEnd > 0 ? std::min(loopEnd, length) : length;
    if (flags & boundary::Marker) {
        const auto marker = std::ranges::lower_bound(markers, tick);
        return marker == markers.end() ? end : std::min(*marker, end);
    }
    // The meter in force is the last one at or before the tick, also when several share a tick.
    const auto next = std::ranges::upper_bound(meters, tick, {}, &Meter::tick);
    const Meter& meter = next == meters.begin() ? meters.front() : next[-1];
    const int32_t step = flags & boundary::Grid      ? meter.grid
                         : flags & boundary::Beat    ? meter.beat
                         : flags & boundary::Measure ? meter.measure
                                                     : 0;
    if (step == 0) return flags & boundary::End ? end : tick;
    const int64_t passed = int64_t{tick} - meter.tick;
    // Rounds up, and leaves a tick on a boundary where it is: with measures of 3072 from 0, tick
    // 3500 gives 6144 and 3072 gives 3072.
    const int64_t found = meter.tick + (passed + step - 1) / step * step;
    // A new time begins with a measure of its own.
    const int64_t last = next == meters.end() ? end : std::min(end, next->tick);
    return static_cast<int32_t>(std::min(found, last));
}
