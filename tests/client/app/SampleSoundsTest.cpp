// The sounds of the sample world, as far as a program can judge them: none is silent or cut, none clicks.

#include <cmath>
#include <gtest/gtest.h>

#include "client/data/file/DatFile.h"
#include "client/sound/SifData.h"
#include "client/sound/WaveDataObject.h"

namespace {

TEST(SampleSoundsTest, AreWholeAndDoNotClick) {
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = SAMPLE_DATA "/vantor.dat";
    desc.flags = DatReadOnly;
    ASSERT_TRUE(file.Open(desc));
    int seen = 0;
    for (const uint32_t id : file.GetFileIds()) {
        DatFileBuffer bytes;
        SifData info;
        WaveDataObject wave;
        // The file mixes many kinds of records. The ID alone tells a sound, and the sound's record
        // then names its wave.
        if (TypeOfDataID(id) != SifData::Type) continue;
        ASSERT_TRUE(file.ReadFile(id, bytes) && info.UnPack(bytes.Bytes()));
        ASSERT_TRUE(file.ReadFile(info.wave, bytes) && wave.UnPack(bytes.Bytes())) << std::hex << id;
        std::vector<int16_t> samples(wave.Samples().size() / 2);
        std::memcpy(samples.data(), wave.Samples().data(), 2 * samples.size());
        ASSERT_GT(samples.size(), 1000u);

        int peak = 0;
        double steps = 0;
        // A step needs a predecessor, so the loop starts at 1 and samples[0] does not enter the
        // peak.
        for (size_t i = 1; i < samples.size(); i++) {
            peak = std::max(peak, std::abs(int{samples[i]}));
            steps += std::pow(samples[i] - samples[i - 1], 2);
        }
        EXPECT_GT(peak, 3000) << std::hex << id;
        // 32767 is the largest 16-bit sample. A sound that touches it may have had its tops cut
        // off.
        EXPECT_LT(peak, 32767) << std::hex << id;
        // This is the root mean square of the steps between neighbours, the jump that is normal
        // for this sound.
        const double usual = std::sqrt(steps / static_cast<double>(samples.size()));
        const int first = samples.front(), last = samples.back();
        if (info.Test(SifData::Loops)) {
            // A loop jumps from its last sample to its first. With a usual step of 200 that jump
            // must stay below 1200.
            EXPECT_LT(std::abs(first - last), 6 * usual) << std::hex << id << " does not meet its beginning";
        } else {
            EXPECT_LT(std::abs(first), 600) << std::hex << id << " begins with a click";
            EXPECT_LT(std::abs(last), 60) << std::hex << id << " is cut";
        }
        seen++;
    }
    // Without this the test would pass on a file that holds no sounds.
    EXPECT_GT(seen, 20);
}

}  // namespace
