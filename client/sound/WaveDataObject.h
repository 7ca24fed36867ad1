#pragma once

// A recorded sound. The record holds format and samples; in memory they stand in a wave file's image, which whoever
// plays it shares.

#include "client/data/DataObject.h"
#include "client/sound/Riff.h"

class WaveDataObject : public DataObject {
public:
    static constexpr uint32_t Type = data_type::WaveDataObject;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override;

    // From a wave file. False, and nothing is left, when it is none.
    [[nodiscard]] bool ImportFile(const PString& path);
    // From a format as wave files have it, and samples.
    void SetSamples(std::span<const uint8_t> newFormat, std::span<const uint8_t> newSamples);

    // Null for an empty object.
    const SharedBytes& Image() const { return image; }
    std::span<const uint8_t> Format() const { return format; }
    std::span<const uint8_t> Samples() const { return samples; }
    // Seconds; 0 when the format tells nothing.
    float GetDuration() const;

private:
    SharedBytes image;
    std::span<const uint8_t> format, samples;
};
