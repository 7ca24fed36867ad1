#pragma once

// A day: how light, fog and the things in the sky change from midnight to midnight. Times are fractions of the day, and
// what stands between two keyframes is blended, the last one of the day with the first.

#include <vector>

#include "client/data/DataObject.h"
#include "client/scene/sky/LightingProfile.h"
#include "core/math/Vector.h"

// Angles are degrees.
struct KeyframeItem {
    uint32_t key = 0;   // of the object
    DataID visual = 0;  // in place of its own; 0: its own
    float heading = 0;  // added to its own
    float pitch = 0;
    PackedColor color;

    bool Serialize(PackCursor& cursor);
};

struct DayKeyframe {
    float time = 0;
    PackedColor fogColor;
    float fogStart = 0;
    float fogEnd = 10000;
    float tint = 0;
    PackedColor sunColor;
    float sunHeading = 0;  // degrees
    float sunPitch = 0;
    float sunIntensity = 0;
    PackedColor ambientColor;
    float ambientIntensity = 0;
    PackedColor backgroundColor;
    std::array<float, 3> values{};  // the wind to the east and to the north, and how hard it rains
    std::vector<KeyframeItem> items;

    // Null when there is none.
    const KeyframeItem* FindItem(uint32_t key) const;
    bool Serialize(PackCursor& cursor);
};

// What a bright object throws onto the lens, along the line through the middle of the picture.
struct SkyLayer {
    float place = 0;
    DataID texture = 0;
    float size = 0;

    bool Serialize(PackCursor& cursor);
};
struct SkyLayerSet {
    float fadeRate = 0;
    std::vector<SkyLayer> layers;

    bool Serialize(PackCursor& cursor);
};

struct SkyObjectEntry {
    uint32_t key = 0;
    DataID visual = 0;
    // It is seen from start to end, over midnight when the end comes first, and always when they are equal.
    float start = 0;
    float end = 1;
    float pitchStart = 0;
    float pitchEnd = 0;
    float headingStart = 0;
    float headingEnd = 0;
    uint32_t valueS = 0;
    uint32_t part = 0;  // with which part of the sky it is drawn
    uint32_t valueU = 0;
    uint32_t pass = 0;  // in which passes; 0: in all
    float valueV = 0;   // nothing heeds the values
    float valueW = 0;
    uint32_t isBackwards = 0;  // the angles sink from start to end
    SkyLayerSet layerSet;

    bool Serialize(PackCursor& cursor);
};

struct SkyObjectState {
    DataID visual = 0;  // 0: not seen now
    float heading = 0;
    float pitch = 0;
    RGBAColor color;
    uint32_t part = 0;
    uint32_t pass = 0;
    uint32_t valueS = 0;
    uint32_t valueU = 0;
    int32_t valueV = 0;
    int32_t valueW = 0;
    bool hasLayers = false;
    SkyLayerSet layerSet;
};

class DydData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::DydData;

    uint32_t word = 0;
    std::vector<DayKeyframe> keyframes;  // by time
    std::vector<SkyObjectEntry> skyObjects;

    // `direction` is that of the sun's rays.
    void GetLight(float time, LightRecord& light, Vector& direction) const;
    // `value4` stays, and with keyframes `isOn`.
    void GetFog(float time, FogRecord& fog) const;
    std::array<float, 3> GetValues(float time) const;
    // One state for each object. What is not seen now keeps its last ones.
    void ComputeSkyObjects(float time, std::vector<SkyObjectState>& states) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

private:
    struct Between {
        const DayKeyframe* before;
        const DayKeyframe* after;
        float fraction;
    };
    // Only with keyframes.
    Between Find(float time) const;
};
