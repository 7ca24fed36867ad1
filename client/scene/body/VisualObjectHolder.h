#pragma once

// A setup as a body wears it: its meshes, and where each of them stands now. A body is a tree of these: each hangs at a
// holding place of the one above it, and goes with the bone that the place belongs to.
//
// A parent's joint always stands before its children's, so one walk places all of them.

#include <memory>
#include <vector>

#include "client/anim/AnimMap.h"
#include "client/anim/SkeletonPose.h"
#include "client/scene/body/VisualPart.h"
#include "core/math/RGBAColor.h"

class AppearanceSet;
class VisualDesc;

class VisualObjectHolder {
public:
    VisualObjectHolder() = default;
    VisualObjectHolder(const VisualObjectHolder&) = delete;
    VisualObjectHolder& operator=(const VisualObjectHolder&) = delete;

    // --- what it is made of ---
    // False, and all stays as it was, when the setup or one of its meshes cannot be had.
    [[nodiscard]] bool LoadSetupDID(DataID id);
    const SetupData* Setup() const { return pose.Setup(); }
    const std::vector<std::unique_ptr<VisualPart>>& Parts() const { return parts; }  // null for a part without a mesh
    // The joints' places as they stand now.
    const SkeletonPose& Pose() const { return pose; }

    // --- the tree ---
    uint32_t PartId() const { return partId; }
    VisualObjectHolder* Parent() const { return parent; }
    const std::vector<std::unique_ptr<VisualObjectHolder>>& Children() const { return children; }
    // Itself, or the first below it; null when there is none.
    VisualObjectHolder* FindById(uint32_t id);

private:
    SkeletonPose pose;
    std::vector<std::unique_ptr<VisualPart>> parts;
    RGBAColor color;

    uint32_t partId = 0;
    VisualObjectHolder* parent = nullptr;
    std::vector<std::unique_ptr<VisualObjectHolder>> children;
};
