// Tells how loud wave files are: on the whole, at their loudest moment, and their highest peak.
//
//     show loudness FILE.wav...

#include <cstdio>
#include <cstring>

#include "platform/File.h"
#include "tools/datamaker/kinds/sound/Loudness.h"
#include "tools/show/Verb.h"

namespace {

// Of 16 bits.
bool ReadWave(const char* path, std::vector<float>& samples, uint16_t& channels, uint32_t& rate) {
    // Walks the chunks that follow the file's head, each a name of four letters, a size of four
    // bytes and then its contents. The samples of more than one data chunk are joined.
    constexpr size_t Header = 12, ChunkHeader = 8;
    std::string bytes;
    if (!platform::ReadWholeFile(path, bytes) || !bytes.starts_with("RIFF")) return false;
    // Without a format chunk this stays 0, and the file is refused at the end.
    channels = 0;
    for (size_t at = Header; at + ChunkHeader <= bytes.size();) {
        uint32_t size = 0;
        std::memcpy(&size, &bytes[at + 4], sizeof(size));
        const std::string_view name(&bytes[at], 4);
        // A size that reaches past the end of the file is cut to what is there.
        const std::string_view contents = std::string_view(bytes).substr(at + ChunkHeader, size);
        if (name == "fmt " && contents.size() >= 16) {
            std::memcpy(&channels, &contents[2], sizeof(channels));
            std::memcpy(&rate, &contents[4], sizeof(rate));
        } else if (name == "data") {
            for (size_t i = 0; i + 2 <= contents.size(); i += 2) {
                int16_t sample;
                std::memcpy(&sample, &contents[i], sizeof(sample));
                // From -1 to just under 1: -16384 becomes -0.5.
                samples.push_back(static_cast<float>(sample) / 32768);
            }
        }
        // A chunk of odd size is followed by a byte of padding: a size of 5 moves on by 8 + 5 + 1
        // = 14.
        at += ChunkHeader + size + size % 2;
    }
    return channels > 0 && rate >= 1000 && !samples.empty();
}

int Measure(Verb::Arguments files) {
    if (files.empty()) return Verb::Misused;
    for (const char* const file : files) {
        std::vector<float> samples;
        uint16_t channels;
        uint32_t rate = 0;
        if (!ReadWave(file, samples, channels, rate)) return std::fprintf(stderr, "%s is no wave file\n", file), 1;
        const Loudness loudness(samples, channels, rate);
        // Silence has no logarithm, so the peak starts at 1e-4, which is printed as -80 dB.
        float peak = 1e-4f;
        for (const float sample : samples)
            peak = std::max(peak, std::fabs(sample));
        std::printf("%6.1f LUFS, highest %6.1f, peak %5.1f dB  %s\n", static_cast<double>(loudness.Whole()),
                    static_cast<double>(loudness.Highest()), 20 * std::log10(static_cast<double>(peak)), file);
    }
    return 0;
}

const Verb loudness("loudness", "FILE.wav...: how loud they are to people, and how high their peaks", Measure);

}  // namespace
