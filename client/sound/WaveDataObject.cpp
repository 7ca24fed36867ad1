/*
 * Keeps a recorded sound as one shared wave image, with format and samples as views into it.
 * Unpacking a record and importing a file both end in SetSamples, which builds the image and sets
 * the views together.
 */
#include "client/sound/WaveDataObject.h"

#include "core/PackFields.h"
#include "platform/Audio.h"
#include "platform/File.h"

static const DataClass waveDataObject(WaveDataObject::Type, NewDataObject<WaveDataObject>);

namespace {

// Behind the format stands a word for more of it, of which there is none.
constexpr uint32_t ExtraSize = 2;

struct ReadAhead {
    uint64_t milliseconds = 500;
    uint32_t flags = 0, padding = 0;
};

}  // namespace

void WaveDataObject::SetSamples(std::span<const uint8_t> newFormat, std::span<const uint8_t> newSamples) {
    constexpr size_t Headers = 128;  // more than they take
    RiffWriter file;
    file.Reserve(newFormat.size() + newSamples.size() + Headers);
    const size_t list = file.Begin(RiffName("RIFF"), RiffName("WAVE"));
    file.Add(RiffName("fmt "), newFormat.data(), newFormat.size());
    const size_t formatEnd = file.bytes.size();
    file.Add(RiffName("wavh"), ReadAhead());
    file.Add(RiffName("data"), newSamples.data(), newSamples.size());
    file.End(list);
    // The former image is let go only here, after the new bytes have been written. Whoever still
    // shares it keeps it.
    image = std::make_shared<const std::vector<uint8_t>>(std::move(file.bytes));
    // The views point into the image and not at the arguments, whose memory may be gone after the
    // call.
    format = std::span(*image).first(formatEnd).last(newFormat.size());
    samples = std::span(*image).last(newSamples.size());
}

void WaveDataObject::Reset() {
    format = samples = {};
    image.reset();
}

bool WaveDataObject::Serialize(PackCursor& cursor) {
    // A format of 16 bytes is written with a size of 18. When unpacking, both sizes are
    // overwritten by those of the record.
    auto formatSize = static_cast<uint32_t>(format.size()) + ExtraSize;
    auto dataSize = static_cast<uint32_t>(samples.size());
    if (!DataObject::Serialize(cursor) || !PackFields(cursor, formatSize, dataSize)) return false;
    if (!cursor.IsUnPacking()) {
        uint16_t extra = 0;
        return cursor.Copy(const_cast<uint8_t*>(format.data()), format.size()) && PackUInt16(cursor, extra) &&
               cursor.Copy(const_cast<uint8_t*>(samples.data()), samples.size());
    }
    // Added in 64 bits, so that two large sizes cannot wrap round to a small sum.
    if (formatSize < ExtraSize || int64_t{formatSize} + dataSize > cursor.Remaining()) return false;
    const std::span<const uint8_t> record(cursor.Next(), size_t{formatSize} + dataSize);
    // With sizes 18 and 1000 the format is bytes 0 to 15, the extra word is skipped, and the
    // samples begin at 18.
    SetSamples(record.first(formatSize - ExtraSize), record.last(dataSize));
    return true;
}

bool WaveDataObject::ImportFile(const PString& path) {
    // Comes first, so that each failure below leaves the object empty.
    Reset();
    std::string file;
    if (!platform::ReadWholeFile(path.Text(), file)) return false;
    const std::span bytes(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    RiffChunk wave, foundFormat, foundData;
    if (!RiffReader(bytes).Next(wave) || wave.listName != RiffName("WAVE") ||
        !RiffReader(wave).Find(RiffName("fmt "), foundFormat) || !RiffReader(wave).Find(RiffName("data"), foundData))
        return false;
    SetSamples(foundFormat.data, foundData.data);
    return true;
}

float WaveDataObject::GetDuration() const {
    platform::WaveFormat wave;
    if (!platform::ReadWaveFormat(format, wave)) return 0;
    const auto size = static_cast<double>(samples.size());
    // Packed samples have no size of their own.
    const double bytesPerSecond =
        wave.bits < 8 ? wave.bytesPerSecond : static_cast<double>(wave.rate) * wave.channels * (wave.bits / 8);
    // At 22050 samples a second, one channel and 16 bits, 88200 bytes last 2 seconds. Below 8 bits
    // the whole-number division would give 0, hence the format's own rate.
    return bytesPerSecond > 0 ? static_cast<float>(size / bytesPerSecond) : 0;
}
