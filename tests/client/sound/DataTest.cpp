// The records of sounds, as they are stored and as they are written down.

#include "client/sound/SoundEnvironment.h"
#include "client/sound/Wave3DataObject.h"
#include "core/document/PFileParser.h"
#include "tests/client/sound/SoundStage.h"

namespace {

// Takes records of sounds apart, puts them together again and checks which sizes are refused. The
// bytes come from Packed, which asks an object for them, or from WaveRecord, which lays them out
// by hand so that the sizes can be wrong on purpose. The wave tests unpack such a record and then
// walk through its file image, pack it again or ask for its duration. The environment test takes
// one set of fields through bytes and through text and back.
template <class Record>
std::vector<uint8_t> Packed(const Record& record) {
    std::vector<uint8_t> bytes(record.GetPackSize());
    record.Pack(bytes);
    return bytes;
}

// A record after its id: sizes, a format with the word behind it, samples.
std::vector<uint8_t> WaveRecord(platform::WaveFormat format, uint32_t formatSize, uint32_t dataSize, size_t extraBytes,
                                size_t samples) {
    // The format takes 16 bytes, so a format size of 18 needs 2 extra bytes, and with 4001 samples
    // the record is 12 + 16 + 2 + 4001 = 4031 long. The sizes are written as told, whether or not
    // they fit what follows.
    std::vector<uint8_t> record(12 + sizeof(format) + extraBytes + samples, 7);
    std::memcpy(&record[4], &formatSize, 4);
    std::memcpy(&record[8], &dataSize, 4);
    std::memcpy(&record[12], &format, sizeof(format));
    return record;
}

TEST(SoundDataTest, WavesBecomeFiles) {
    const platform::WaveFormat plain{1, 2, 1000, 4000, 4, 16};
    WaveDataObject wave;
    std::vector<uint8_t> record = WaveRecord(plain, 18, 4001, 2, 4001);
    ASSERT_TRUE(wave.UnPack(record));
    RiffChunk file, chunk;
    ASSERT_TRUE(RiffReader(*wave.Image()).Next(file));
    std::vector<size_t> sizes;
    for (RiffReader reader(file); reader.Next(chunk);)
        sizes.push_back(chunk.data.size());
    EXPECT_EQ(sizes, (std::vector<size_t>{16, 16, 4001}));
    // Bytes 28 and 29 follow the 12 of id and sizes and the 16 of the format.
    record[28] = record[29] = 0;  // what stood in the word behind the format is not kept
    EXPECT_TRUE(Packed(wave) == record);

    ASSERT_TRUE(wave.UnPack(WaveRecord(plain, 21, 3, 5, 3))) << "the next chunk begins behind a padding byte";
    ASSERT_TRUE(RiffReader(*wave.Image()).Next(file));
    EXPECT_TRUE(RiffReader(file).Find(RiffName("data"), chunk));
    EXPECT_EQ(chunk.data.size(), 3u);
}

TEST(SoundDataTest, SizesAreDoubted) {
    // Behind the first 12 bytes stand 16 + 2 + 8 = 26, so 18 + 9 = 27 is one too many. The huge
    // sizes wrap in 32 bits, 0xFFFFFFFF + 8 to 7 and twice 0x80000000 to 0, and would pass a check
    // that adds them in that width.
    constexpr struct {
        uint32_t formatSize, dataSize;
    } Wrong[] = {{0, 8}, {1, 8}, {18, 9}, {27, 0}, {0xFFFFFFFF, 8}, {18, 0xFFFFFFFF}, {0x80000000, 0x80000000}};
    for (const auto& [formatSize, dataSize] : Wrong)
        EXPECT_FALSE(WaveDataObject().UnPack(WaveRecord({}, formatSize, dataSize, 2, 8))) << formatSize;
    // The same record with fitting sizes is taken, so it was not the empty format that was
    // refused.
    EXPECT_TRUE(WaveDataObject().UnPack(WaveRecord({}, 18, 8, 2, 8)));
    std::vector<uint8_t> tooLong(12, 0xFF);
    EXPECT_FALSE(Wave3DataObject().UnPack(tooLong));
    EXPECT_FALSE(MusicDataObject().UnPack(tooLong));
}

TEST(SoundDataTest, DurationsNeedSense) {
    // There are 4000 bytes of data. Plain samples last 4000 / (1000 * 4) = 1 second even if the
    // average is 0, and packed ones 4000 / 500 = 8. Where the divisor would be 0, so is the
    // answer.
    constexpr struct {
        platform::WaveFormat format;
        float seconds;
    } Cases[] = {{{1, 2, 1000, 0, 4, 16}, 1},
                 {{0x11, 1, 1000, 500, 36, 4}, 8},  // packed: the average counts
                 {{1, 0, 1000, 0, 4, 16}, 0},
                 {{1, 1, 0, 0, 2, 16}, 0},
                 {{2, 1, 1000, 0, 36, 4}, 0}};
    for (const auto& [format, seconds] : Cases) {
        WaveDataObject wave;
        ASSERT_TRUE(wave.UnPack(WaveRecord(format, 18, 4000, 2, 4000)));
        EXPECT_FLOAT_EQ(wave.GetDuration(), seconds) << format.tag;
    }
}

TEST(SoundDataTest, InfosHaveTheirSizes) {
    EXPECT_EQ(SifData().GetPackSize(), 4u + 24);
    EXPECT_EQ(MifData().GetPackSize(), 4u + 20);
    EXPECT_EQ(MusicDataObject().GetPackSize(), 4u + 12);
}

TEST(SoundDataTest, EnvironmentsHoldWhatIsTold) {
    using Field = SoundEnvironment;
    SoundEnvironment hall;
    const float modulation = 0.5f, echo = 0.25f, pan[] = {1, 2, 3};
    EXPECT_TRUE(hall.SetField(Field::ModulationTime, &modulation) && hall.SetField(Field::EchoTime, &echo) &&
                hall.SetField(Field::ReflectionsPan, pan));
    EXPECT_FALSE(hall.SetField(0x1000000, &echo));
    const std::vector<uint8_t> record = Packed(hall);
    ASSERT_EQ(record.size(), 16u) << "directions are not stored";
    // The echo stands before the modulation, which was set earlier: the record has its own order,
    // not that of the calls.
    float first = 0;
    std::memcpy(&first, &record[8], 4);
    EXPECT_EQ(first, echo);

    SoundEnvironment read;
    ASSERT_TRUE(read.UnPack(record));
    // The flag of the pan comes back without its values, which are then 0.
    EXPECT_EQ(read.GetFlags(), hall.GetFlags());
    EXPECT_EQ(read.Properties().reflectionsPan[0], 0);
    EXPECT_FALSE(read.UnPack(std::span(record).first(15)));

    PFileNode document;
    ASSERT_TRUE(
        PFileParser().ParseString(document, "EAXENV [ Decay [ 2.5 ] Colour [ 3 ] Reverb [ -302 ] Flags [ 7 ] ]"));
    document.SetDiagnosticsName("test");
    ASSERT_TRUE(hall.ReadText(&document));
    EXPECT_FALSE(hall.ReadText(nullptr));
    // The one error is Colour, which is no field; the others are read all the same.
    EXPECT_EQ(document.Diagnostics()->errors, 1u);
    EXPECT_EQ(hall.Properties().reverb, -302);
    PFileNode written;
    EXPECT_TRUE(hall.WriteText(written));
    // An empty record first clears what the earlier one left in it, so that the values checked
    // below come from the text.
    ASSERT_TRUE(read.UnPack(Packed(SoundEnvironment())) && read.ReadText(&written));
    EXPECT_EQ(read.GetFlags(), hall.GetFlags() & ~Field::ReflectionsPan);
    EXPECT_EQ(read.Properties().decayTime, 2.5f);
    EXPECT_EQ(read.Properties().flags, 7u);

    // An environment is written by its name, so a number without one makes the writing fail, and
    // the field is reported on a line of its own.
    const uint32_t nameless = 999;
    hall.SetField(Field::Environment, &nameless);
    PString problem;
    EXPECT_FALSE(hall.WriteText(written, &problem));
    EXPECT_EQ(problem, "Environment\n");
}

}  // namespace
