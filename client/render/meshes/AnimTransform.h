#pragma once

// Where a part of a model stands among the others: an origin, a scale and a rotation. Movements are made of the keys
// below it, each with its time.

#include "core/math/Matrix4.h"
#include "core/math/ScaledPlacement.h"

struct AnimTransform : ScaledPlacement {
    // Adds to all ten numbers, and multiplies them, for blending. The rotation needs RepairRotation then.
    void AddScaled(const AnimTransform& other, float weight) {
        origin += other.origin * weight;
        scale += other.scale * weight;
        rotation.w += other.rotation.w * weight;
        rotation.x += other.rotation.x * weight;
        rotation.y += other.rotation.y * weight;
        rotation.z += other.rotation.z * weight;
    }
    void Scale(float factor);
    void RepairRotation() {
        if (!IsValid()) NormalizeRotation();
    }
    // What has no length becomes the identity.
    void NormalizeRotation();
    bool IsValid() const { return !origin.HasNaN() && !scale.HasNaN() && rotation.IsValid(); }

    void Apply(Matrix4& out, bool withScale) const;
    // Seen from where the outer one stands. What is turned keeps its shape, however unevenly that one is stretched.
    static AnimTransform Within(const AnimTransform& outer, const AnimTransform& inner) {
        return {{outer.origin + outer.rotation.Rotate(inner.origin.ScaledBy(outer.scale)),
                 inner.scale.ScaledBy(outer.scale), Quaternion::Multiply(outer.rotation, inner.rotation)}};
    }

    // False for a transform that is not valid.
    bool Serialize(PackCursor& cursor) {
        return ScaledPlacement::Serialize(cursor) && (!cursor.IsUnPacking() || IsValid());
    }
    // O [ 0 0 1 ] S [ 1 1 1 ] Q [ 1 0 0 0 ]
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};

// A whole pose, as texts have it: transform [ ... ] weight [ 1 ] time [ 0.5 ]
struct AnimAssetKey {
    AnimTransform transform;
    float weight = 0;
    float time = 0;

    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};

struct ScaleKey {
    Vector scale;
    float time = 0;

    ScaleKey() = default;
    explicit ScaleKey(const AnimAssetKey& key) : scale(key.transform.scale), time(key.time) {}
    bool Serialize(PackCursor& cursor) { return scale.Serialize(cursor) && PackUInt32(cursor, time); }
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};

struct OffsetKey {
    Vector offset;
    float time = 0;

    OffsetKey() = default;
    explicit OffsetKey(const AnimAssetKey& key) : offset(key.transform.origin), time(key.time) {}
    bool Serialize(PackCursor& cursor) { return offset.Serialize(cursor) && PackUInt32(cursor, time); }
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};

struct RotationKey {
    Quaternion rotation;
    float time = 0;

    RotationKey() = default;
    explicit RotationKey(const AnimAssetKey& key) : rotation(key.transform.rotation), time(key.time) {}
    // Whatever its length: blending repairs it.
    bool Serialize(PackCursor& cursor) { return PackQuad(cursor, rotation) && PackUInt32(cursor, time); }
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};

struct WeightKey {
    float weight = 0;
    float time = 0;

    WeightKey() = default;
    explicit WeightKey(const AnimAssetKey& key) : weight(key.weight), time(key.time) {}
    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, weight) && PackUInt32(cursor, time); }
    [[nodiscard]] bool ReadFromNode(const PFileNode& node);
};
