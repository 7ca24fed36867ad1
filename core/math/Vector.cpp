/*
 * Moves vectors to and from packed normals, text and document nodes, and builds them from angles.
 * Reading a node fills a local vector first, so bad input leaves the old one alone.
 */
#include "core/math/Vector.h"

#include "core/document/PFileNode.h"

namespace {

constexpr float PerByte = 0.003921569f;

float FromByte(uint32_t word) {
    // Byte 0 gives -1 and 255 gives 1; no byte gives exactly 0, as 127 and 128 fall on either
    // side.
    return static_cast<float>(word & 0xFF) * PerByte * 2 - 1;
}

uint32_t ToByte(float component) {
    // The fraction is dropped, so 0 becomes 127. Components beyond -1 or 1 stop at 0 or 255 and
    // cannot spill into a neighbour's byte.
    return static_cast<uint32_t>(WholePart((component + 1) * 127.5f, 0, 255));
}

}  // namespace

uint8_t Vector::FromPackedNormal(uint32_t word) {
    *this = {FromByte(word >> 16), FromByte(word >> 8), FromByte(word)};
    return static_cast<uint8_t>(word >> 24);
}

uint32_t Vector::ToPackedNormal() const {
    return ToByte(x) << 16 | ToByte(y) << 8 | ToByte(z);
}

PString Vector::ToString() const {
    PString text;
    text.Format("(%.3f, %.3f, %.3f)", x, y, z);
    return text;
}

bool Vector::ReadFromNode(const PFileNode& node) {
    Vector read;
    const auto readChild = [&](uint32_t index, float& out) { return node.GetChild(index)->GetFloat(out); };
    if (node.ChildCount() == 3 && readChild(0, read.x) && readChild(1, read.y) && readChild(2, read.z) &&
        !read.HasNaN()) {
        *this = read;
        return true;
    }
    node.ReportError("invalid vector");
    return false;
}

bool Vector::WriteToNode(PFileNode& node) const {
    if (HasNaN()) return false;
    for (const float component : {x, y, z}) {
        PFileNode* const child = node.NewChild();
        // Children made before the failure stay in the node.
        if (!child) return false;
        child->SetFloat(component);
    }
    return true;
}

Vector VectorFromAngles(float length, float headingDegrees, float pitchDegrees) {
    const float heading = headingDegrees * RadiansPerDegree;
    const float pitch = pitchDegrees * RadiansPerDegree;
    const float horizontal = Cosine(pitch);
    return Vector{horizontal * Sine(heading), horizontal * Cosine(heading), Sine(pitch)} * length;
}
