#pragma once

// How a room answers to sound: the properties of a reverberation, each of which may be told or not. It can be edited as
// text:
//
//     EAXENV [ Environment [ Cave ] Decay [ 2.9 ] Reverb [ -300 ] ]

#include "client/data/DataObject.h"

class PFileNode;

struct ReverbProperties {
    static constexpr uint32_t UnsetFlags = 0xBEEFBEEF;

    uint32_t environment = UINT32_MAX;
    float environmentSize = -1;  // metres
    float environmentDiffusion = -1;
    int32_t room = -1;  // hundredths of a decibel, as all that are whole numbers
    int32_t roomHF = -1;
    int32_t roomLF = -1;
    float decayTime = -1;  // seconds, as all times
    float decayHFRatio = -1;
    float decayLFRatio = -1;
    int32_t reflections = -1;
    float reflectionsDelay = -1;
    float reflectionsPan[3] = {};
    int32_t reverb = -1;
    float reverbDelay = -1;
    float reverbPan[3] = {};
    float echoTime = -1;
    float echoDepth = -1;
    float modulationTime = -1;
    float modulationDepth = -1;
    float airAbsorptionHF = -1;
    float hfReference = -1;
    float lfReference = -1;
    float roomRolloff = -1;
    uint32_t flags = UnsetFlags;
};

class SoundEnvironment : public DataObject {
public:
    static constexpr uint32_t Type = data_type::SoundEnvironment;

    // The bits by which the record says what it holds.
    enum Field : uint32_t {
        Room = 0x1,
        RoomHF = 0x2,
        RoomRolloff = 0x4,
        DecayTime = 0x8,
        DecayHFRatio = 0x10,
        DecayLFRatio = 0x20,
        Reflections = 0x40,
        ReflectionsDelay = 0x80,
        ReflectionsPan = 0x100,
        Reverb = 0x200,
        ReverbDelay = 0x400,
        ReverbPan = 0x800,
        EchoTime = 0x1000,
        EchoDepth = 0x2000,
        ModulationTime = 0x4000,
        ModulationDepth = 0x8000,
        Environment = 0x10000,
        EnvironmentSize = 0x20000,
        EnvironmentDiffusion = 0x40000,
        AirAbsorptionHF = 0x80000,
        HFReference = 0x100000,
        LFReference = 0x200000,
        Flags = 0x400000,
        RoomLF = 0x800000,
    };

    const ReverbProperties& Properties() const { return properties; }
    uint32_t GetFlags() const { return present; }
    void SetFlags(uint32_t fields) { present = fields; }
    void ClearFields(uint32_t fields) { present &= ~fields; }
    // The value, or the three of a direction; false for no field.
    bool SetField(uint32_t field, const void* value);
    // Null for no field.
    void* FieldPointer(uint32_t field);
    void CopyFrom(const SoundEnvironment& other);

    // What is not known is reported at its node, and passed over.
    [[nodiscard]] bool ReadText(PFileNode* node);
    // False when a value had no text; `problem` has a line for each.
    [[nodiscard]] bool WriteText(PFileNode& parent, PString* problem = nullptr);

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;

private:
    ReverbProperties properties;
    uint32_t present = 0;
};
