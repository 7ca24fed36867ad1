#pragma once

// The bones of a figure, as its text tells them:
//
//     bones [ Hips [ 0 0 0.97 ]  LeftThigh [ -0.09 0 0.92 of [ Hips ] ] ]
//
// At rest all bones have the axes of the figure. A bone stands behind the one that it hangs on. What is called Left...
// has a counterpart Right... on the other side, told or not.

#include <array>
#include <span>
#include <vector>

#include "client/render/meshes/SetupData.h"

class Skeleton {
public:
    static constexpr uint32_t MostBones = 256;  // as many as a vertex can name
    static constexpr size_t SharesPerVertex = 3;

    struct Bone {
        PString name;
        uint32_t id = 0;
        int32_t parent = SetupData::Joint::NoParent;
        Vector joint = {};
        Vector end = {};
        uint32_t other = 0;  // on the other side; itself in the middle
        bool isRight = false;
    };
    // How much of a vertex follows which bone. All weights together are 1.
    struct Share {
        uint32_t bone = 0;
        float weight = 0;
    };
    using Shares = std::array<Share, SharesPerVertex>;

    // Of a figure's document; no bones when it has none. What is wrong is told at its nodes.
    explicit Skeleton(const PFileNode& document);

    const std::vector<Bone>& Bones() const { return bones; }
    // Null, and told at the node, when there is none of that name.
    const Bone* Find(PFileNode& node) const;
    uint32_t IndexOf(const Bone& bone) const { return static_cast<uint32_t>(&bone - bones.data()); }

    // Of those bones that a shape follows, the nearest ones.
    Shares SharesAt(const Vector& place, std::span<const uint32_t> followed) const;
    void Fill(SetupData& setup) const;

private:
    void AddBone(PFileNode& node, const PFileNode& block);
    void FindEnds(const PFileNode& block);
    const Bone* FindName(const PString& name) const;

    std::vector<Bone> bones;
};

// What is called so on the other side: "RightHand" for "LeftHand". A name without a side stays.
PString OtherSideName(const PString& name);
