/*
 * Reads a figure's bones from its document, gives sided ones a mirrored counterpart, and turns the
 * list into vertex weights and a setup's rest placement. The constructor adds the bones in the
 * order of the text and then finds their ends, which needs the joints of those that hang on them.
 * Bones refer to each other by index, so entries are appended and stay where they are.
 */
#include "tools/datamaker/kinds/meshes/Skeleton.h"

#include <algorithm>
#include <cmath>

#include "client/data/EnumNames.h"
#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

Vector Mirrored(const Vector& place) {
    return {-place.x, place.y, place.z};
}

// Measured to the stretch between both points, not to an endless line: from height 0 to 2, a place
// 1 aside at height 3 gives part 1.5, clamped to 1, so 1.41.
float DistanceToLine(const Vector& place, const Vector& from, const Vector& to) {
    const Vector way = to - from;
    const float length = way.LengthSquared();
    const float part = length > 0 ? std::clamp((place - from).Dot(way) / length, 0.0f, 1.0f) : 0;
    return (place - from - way * part).Length();
}

}  // namespace

PString OtherSideName(const PString& name) {
    const std::string_view text = name.AsView();
    if (text.starts_with("Left")) return PString("Right" + std::string(text.substr(4)));
    if (text.starts_with("Right")) return PString("Left" + std::string(text.substr(5)));
    return name;
}

Skeleton::Skeleton(const PFileNode& document) {
    const PFileNode* const block = document.FindChild("bones");
    if (!block) return;
    bones.reserve(size_t{block->ChildCount()} * 2);
    for (const RefHandle<PFileNode>& node : block->Children())
        AddBone(*node, *block);
    FindEnds(*block);
    if (bones.size() > MostBones) block->ReportError("a figure has %u bones at the most", MostBones);
}

void Skeleton::AddBone(PFileNode& node, const PFileNode& block) {
    ShapeText text(node);
    Bone bone{.name = node.GetString(), .joint = {text.Number(0, 0), text.Number(1, 0), text.Number(2, 0)}};
    if (!EnumNameToValue(SetupData::Joint::Names, bone.name, bone.id)) return node.ReportError("no bone is called so");
    if (FindName(bone.name)) return node.ReportError("this bone is there already");
    if (const PFileNode* const of = text.Find("of")) {
        PFileNode* const parent = of->GetSingleChild();
        const Bone* const found = parent ? Find(*parent) : nullptr;
        if (!found) return;
        bone.parent = static_cast<int32_t>(IndexOf(*found));
    }
    (void)text.Find("to");
    text.TellUnknown();

    const auto index = static_cast<uint32_t>(bones.size());
    bone.other = index;
    bone.isRight = bone.name.AsView().starts_with("Right");
    const PString otherName = OtherSideName(bone.name);
    // The second told bone of a pair links both. One in the middle finds nothing here, as it is
    // not in the list yet, and stays its own counterpart.
    if (const Bone* const told = FindName(otherName)) {
        bone.other = IndexOf(*told);
        bones[bone.other].other = index;
    }
    bones.push_back(bone);
    if (bone.other != index || otherName == bone.name || block.FindChild(otherName.AsView())) return;

    Bone other{.name = otherName, .joint = Mirrored(bone.joint), .other = index, .isRight = !bone.isRight};
    if (!EnumNameToValue(SetupData::Joint::Names, otherName, other.id))
        return node.ReportError("there is no \"%s\"", otherName);
    // On the counterpart of the parent: a middle parent is its own, so RightThigh hangs on Hips as
    // LeftThigh does.
    if (bone.parent >= 0) other.parent = static_cast<int32_t>(bones[static_cast<size_t>(bone.parent)].other);
    bones[index].other = index + 1;
    bones.push_back(other);
}

// A bone ends where it is told, or at the first one that hangs on it, or it goes on as the one before.
void Skeleton::FindEnds(const PFileNode& block) {
    for (Bone& bone : bones) {
        const PFileNode* node = block.FindChild(bone.name.AsView());
        const bool isTold = node != nullptr;
        // A bone made as a mirror image has no node, so its counterpart's is read and a told end
        // mirrored.
        if (!isTold) node = block.FindChild(bones[bone.other].name.AsView());
        const PFileNode* const to = node->FindChild("to");
        if (to && bone.end.ReadFromNode(*to)) {
            if (!isTold) bone.end = Mirrored(bone.end);
            continue;
        }
        const auto next = std::ranges::find(bones, static_cast<int32_t>(IndexOf(bone)), &Bone::parent);
        const Vector before = bone.parent >= 0 ? bones[static_cast<size_t>(bone.parent)].joint : bone.joint;
        // With the parent's joint at height 1 and this one at 0.5, a childless bone ends at 0.25.
        // Without a parent it has no length.
        bone.end = next != bones.end() ? next->joint : bone.joint + (bone.joint - before) * 0.5f;
    }
}

const Skeleton::Bone* Skeleton::FindName(const PString& name) const {
    const auto found = std::ranges::find_if(bones, [&](const Bone& each) { return each.name.EqualsCase(name, false); });
    return found == bones.end() ? nullptr : &*found;
}

const Skeleton::Bone* Skeleton::Find(PFileNode& node) const {
    const Bone* const found = FindName(node.GetString());
    if (!found) node.ReportError("the figure has no bone \"%s\"", node.GetString());
    return found;
}

// The added 0.01 keeps the power finite on the bone itself. Distances of 0.1 and 0.2, with that
// added, weigh 64 to 1, so about 0.985 and 0.015. An empty `followed` means all bones; there must
// be at least one, since the nearest fills up the list.
Skeleton::Shares Skeleton::SharesAt(const Vector& place, std::span<const uint32_t> followed) const {
    std::vector<Share> all;
    const auto add = [&](uint32_t bone) {
        const float distance = DistanceToLine(place, bones[bone].joint, bones[bone].end) + 0.01f;
        all.push_back({bone, std::pow(distance, -6.0f)});  // so that only joints are soft
    };
    for (const uint32_t bone : followed)
        add(bone);
    for (uint32_t bone = 0; followed.empty() && bone < bones.size(); bone++)
        add(bone);
    std::ranges::stable_sort(all, std::ranges::greater(), &Share::weight);
    // Cuts the list, or fills it with weightless repeats of the nearest bone. The sum is taken
    // afterwards, so what is left adds up to 1.
    all.resize(SharesPerVertex, Share{all[0].bone, 0});

    Shares shares;
    float sum = 0;
    for (const Share& each : all)
        sum += each.weight;
    for (size_t i = 0; i < shares.size(); i++)
        shares[i] = {all[i].bone, all[i].weight / sum};
    return shares;
}

void Skeleton::Fill(SetupData& setup) const {
    SetupData::PlacementTrack rest{SetupData::PlacementTrack::Rest, {}};
    for (const Bone& bone : bones) {
        // Joints are told in the figure's axes, keys go from the parent: Hips at 0.97 and a thigh
        // at 0.92 give -0.05.
        setup.hierarchy.push_back({bone.parent, bone.id});
        const Vector before = bone.parent >= 0 ? bones[static_cast<size_t>(bone.parent)].joint : Vector();
        rest.keys.push_back({{bone.joint - before, {1, 1, 1}, {}}});
    }
    // Placement 0 is how the figure stands while nobody moves it.
    setup.placements = {{0, rest.keys}, rest};
}
