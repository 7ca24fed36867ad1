/*
 * Reads transforms and animation keys from text nodes, and does part of the arithmetic for
 * blending poses. The keys share two helpers, which take values by their place among the children
 * and report an error at the nearest node that exists. A blend is summed with Scale and AddScaled,
 * gets its rotation repaired, and only then goes through Apply into a matrix.
 */
#include "client/render/meshes/AnimTransform.h"

#include "core/document/PFileNode.h"

namespace {

// The number below a node's child. What is wrong is told there, or at the node where there is no such child.
bool ReadNumber(const PFileNode& node, uint32_t index, const char* problem, float& out) {
    const PFileNode* const child = node.GetChild(index);
    PFileNode* const value = child ? child->GetChild(0) : nullptr;
    if (value && value->GetFloat(out)) return true;
    (child ? *child : node).ReportError(problem);
    return false;
}

// A value, and behind it a node with the time.
template <class Value>
bool ReadKey(const PFileNode& node, const char* badValue, const char* badKey, Value& value, float& time) {
    const PFileNode* const first = node.GetChild(0);
    // Without a first child there is no second either, so ReadNumber reports that case.
    if (first && !value.ReadFromNode(*first)) {
        first->ReportError(badValue);
        return false;
    }
    return ReadNumber(node, 1, badKey, time);
}

}  // namespace

// The rotation is treated as four plain numbers: the identity times 0.25 becomes (0.25, 0, 0, 0),
// which is no rotation until it is normalized.
void AnimTransform::Scale(float factor) {
    origin = origin * factor;
    scale = scale * factor;
    rotation = {rotation.w * factor, rotation.x * factor, rotation.y * factor, rotation.z * factor};
}

void AnimTransform::NormalizeRotation() {
    // Opposite quaternions can cancel out in a blend, as q and -q at half weight each do. Dividing
    // by such a length would give no usable numbers.
    if (rotation.LengthSquared() < Tolerance) {
        rotation = {};
    } else {
        rotation.Normalize();
    }
}

void AnimTransform::Apply(Matrix4& out, bool withScale) const {
    out.FromQuaternion(rotation);
    // Each of the first three rows is one axis of the part, so the scale acts along its own axes,
    // before the turn. The origin in row 3 is not stretched.
    for (int axis = 0; withScale && axis < 3; axis++)
        out.SetRow(axis, out.Row(axis) * scale[axis]);
    out.SetRow(3, origin);
}

bool AnimTransform::ReadFromNode(const PFileNode& node) {
    if (node.ChildCount() != 3) {
        node.ReportError("invalid transform");
        return false;
    }
    // A wrong label is reported at the child that has it, bad numbers at the whole transform.
    const auto read = [&node](uint32_t index, const char* label, auto& value) {
        const PFileNode& child = *node.GetChild(index);
        const bool isNamed = child.ValueIs(label);
        if (isNamed && value.ReadFromNode(child)) return true;
        (isNamed ? node : child).ReportError("invalid transform");
        return false;
    };
    // The order O, S, Q is fixed, and the first failure ends the reading.
    return read(0, "O", origin) && read(1, "S", scale) && read(2, "Q", rotation) && IsValid();
}

bool AnimAssetKey::ReadFromNode(const PFileNode& node) {
    constexpr const char* problem = "invalid AnimAssetKey";
    const PFileNode* const first = node.GetChild(0);
    if (!first) {
        node.ReportError(problem);
        return false;
    }
    if (!transform.ReadFromNode(*first)) {
        first->ReportError("invalid transform");
        return false;
    }
    return ReadNumber(node, 1, problem, weight) && ReadNumber(node, 2, problem, time);
}

bool ScaleKey::ReadFromNode(const PFileNode& node) {
    return ReadKey(node, "invalid scale", "invalid scale Key", scale, time);
}

bool OffsetKey::ReadFromNode(const PFileNode& node) {
    return ReadKey(node, "invalid offset", "invalid offset key", offset, time);
}

bool RotationKey::ReadFromNode(const PFileNode& node) {
    return ReadKey(node, "invalid quat", "invalid Quat Key", rotation, time);
}

bool WeightKey::ReadFromNode(const PFileNode& node) {
    return ReadNumber(node, 0, "invalid weight Key", weight) && ReadNumber(node, 1, "invalid time Key", time);
}
