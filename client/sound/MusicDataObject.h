/*
 * Holds the raw bytes of a piece of music along with its kind and the IDs of the data it needs.
 * The bytes are shared and constant, so a reader can keep them while the object is given others.
 */
#pragma once

// A piece of music, or what music is made of and played through, in the form in which composers' tools write it.

#include "client/data/DataObject.h"
#include "client/sound/Riff.h"

class MusicDataObject : public DataObject {
public:
    static constexpr uint32_t Type = data_type::MusicDataObject;

    enum class Kind : uint32_t {
        Script = 0x40000002,
        Segment = 0x80000001,
        Style = 0x80000002,
        ChordMap = 0x80000003,
        Band = 0x80000004,
        SecondarySegment = 0x80000005,
        Collection = 0x80000006,
        TemplateSegment = 0x80000009,
    };

    Kind kind{};
    std::vector<DataID> dependencies;

    const SharedBytes& Bytes() const { return bytes; }
    // Makes a new vector instead of changing the old one, which others may still be reading.
    void SetBytes(std::vector<uint8_t> form) { bytes = std::make_shared<const std::vector<uint8_t>>(std::move(form)); }
    bool IsSegment() const {
        return kind == Kind::Segment || kind == Kind::SecondarySegment || kind == Kind::TemplateSegment;
    }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

private:
    // Empty rather than null, so that Bytes can be dereferenced from the start.
    SharedBytes bytes = std::make_shared<const std::vector<uint8_t>>();
};
