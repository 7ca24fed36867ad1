#pragma once

// Keys in time. They are told and stored bone by bone (BoneKeys), and played from a few long arrays: all times
// together, and all values, so that a figure's bones follow one another in memory.

#include <algorithm>
#include <vector>

#include "client/render/meshes/AnimTransform.h"
#include "core/PackFields.h"
#include "core/math/NearRotation.h"

// All keys of one bone. Each list is in ascending time and begins at 0, or the bone does not count.
struct BoneKeys {
    std::vector<ScaleKey> scale;
    std::vector<OffsetKey> offset;
    std::vector<RotationKey> rotation;
    std::vector<WeightKey> weight;

    void Add(const AnimAssetKey& key) {
        scale.emplace_back(key);
        offset.emplace_back(key);
        rotation.emplace_back(key);
        weight.emplace_back(key);
    }
    bool Serialize(PackCursor& cursor) { return PackFields(cursor, scale, offset, rotation, weight); }
};

// Where the keys of one track stand in the arrays.
struct KeyTrack {
    uint32_t first = 0;
    uint32_t count = 0;

    // What has one key stands where it says.
    bool Moves() const { return count > 1; }
};

// The tracks of one kind, of all bones.
template <class Key, class Value, Value Key::*Member>
class KeyTracks {
public:
    // False when the keys have no order; they are kept all the same.
    bool Add(const std::vector<Key>& keys, KeyTrack& track);
    std::vector<Key> KeysOf(const KeyTrack& track) const;

    // The last key at the time or before it. There is none before 0.
    uint32_t FindKey(const KeyTrack& track, float time) const;
    // What stands between that key and the next one.
    Value At(const KeyTrack& track, float time) const {
        const uint32_t key = FindKey(track, time);
        if (key + 1 == track.first + track.count || !(time > times[key])) return values[key];
        return Between(values[key], values[key + 1], (time - times[key]) / (times[key + 1] - times[key]));
    }

private:
    static Vector Between(const Vector& a, const Vector& b, float fraction) { return a + (b - a) * fraction; }
    static Quaternion Between(const Quaternion& a, const Quaternion& b, float fraction) {
        Quaternion near;
        return SlerpNear(a, b, fraction, near) ? near : Quaternion::Slerp(a, b, fraction);
    }
    static float Between(float a, float b, float fraction) { return (1 - fraction) * a + fraction * b; }

    std::vector<float> times;
    std::vector<Value> values;
};

template <class Key, class Value, Value Key::*Member>
bool KeyTracks<Key, Value, Member>::Add(const std::vector<Key>& keys, KeyTrack& track) {
    track = {static_cast<uint32_t>(times.size()), static_cast<uint32_t>(keys.size())};
    for (const Key& key : keys) {
        times.push_back(key.time);
        values.push_back(key.*Member);
    }
    const auto goesBack = [](const Key& a, const Key& b) { return !(a.time <= b.time); };  // or is no number
    return !keys.empty() && keys[0].time == 0 && std::isfinite(keys.back().time) &&
           std::ranges::adjacent_find(keys, goesBack) == keys.end();
}

template <class Key, class Value, Value Key::*Member>
std::vector<Key> KeyTracks<Key, Value, Member>::KeysOf(const KeyTrack& track) const {
    std::vector<Key> keys(track.count);
    for (uint32_t i = 0; i < track.count; i++) {
        keys[i].*Member = values[track.first + i];
        keys[i].time = times[track.first + i];
    }
    return keys;
}

template <class Key, class Value, Value Key::*Member>
uint32_t KeyTracks<Key, Value, Member>::FindKey(const KeyTrack& track, float time) const {
    const auto first = times.begin() + track.first;
    const auto next = std::upper_bound(first + 1, first + track.count, time);
    return static_cast<uint32_t>(next - times.begin()) - 1;
}
