/*
 * Holds one unchanging block of bytes that is replaced as a whole, so whoever shares the old one
 * keeps it intact.
 */
#pragma once

// A whole wave file, kept byte for byte.

#include "client/data/DataObject.h"
#include "client/sound/Riff.h"

class Wave3DataObject : public DataObject {
public:
    static constexpr uint32_t Type = data_type::Wave3DataObject;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override { SetFile({}); }

    const SharedBytes& File() const { return file; }
    void SetFile(std::vector<uint8_t> bytes) { file = std::make_shared<const std::vector<uint8_t>>(std::move(bytes)); }

private:
    // Empty rather than null, so it can be read before a file is set.
    SharedBytes file = std::make_shared<const std::vector<uint8_t>>();
};
