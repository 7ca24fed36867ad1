// Keys from texts: as whole poses, track by track, or as the packed animation itself.

#include <ranges>

#include "client/anim/KeyframeAnimator.h"
#include "core/Paths.h"
#include "core/document/PFileParser.h"

namespace {

// Checked before BoneNum resizes the list: 65535 bones are accepted, 65536 are not.
constexpr uint32_t MostBones = 0xFFFF;

using Bones = std::vector<BoneKeys>;

bool ReadWholePoses(const PFileNode& root, const PFileNode& block, Bones& bones) {
    // The block's own child count replaces whatever BoneNum had set: after a BoneNum of 30, a
    // block with 28 children leaves 28 bones.
    bones.assign(block.ChildCount(), {});
    for (uint32_t bone = 0; bone < block.ChildCount(); bone++) {
        for (const RefHandle<PFileNode>& node : block.GetChild(bone)->Children()) {
            AnimAssetKey key;
            if (!key.ReadFromNode(*node)) {
                root.ReportError("invalid key");
                return false;
            }
            // Too great a weight is reported and cut to 1, but reading goes on; only an unreadable
            // key ends it.
            if (key.weight > 1) {
                root.ReportError("weight > 1.0");
                key.weight = 1;
            }
            // One whole pose gives a key to each of the four lists, so they are equally long here,
            // unlike those of ReadTracks.
            bones[bone].Add(key);
        }
    }
    return true;
}

template <class Key>
bool ReadTrack(const PFileNode& root, const PFileNode* list, std::vector<Key>& keys) {
    if (!list) return false;
    for (const RefHandle<PFileNode>& node : list->Children()) {
        if (!keys.emplace_back().ReadFromNode(*node)) {
            root.ReportError("invalid key");
            return false;
        }
        if constexpr (std::same_as<Key, WeightKey>) {
            if (keys.back().weight > 1) root.ReportError("weight > 1.0");
        }
    }
    return true;
}

bool ReadTracks(const PFileNode& root, const PFileNode& block, Bones& bones) {
    bones.assign(block.ChildCount(), {});
    for (uint32_t bone = 0; bone < block.ChildCount(); bone++) {
        const PFileNode& lists = *block.GetChild(bone);
        // The names bind by position to the members of BoneKeys, and the child lists 0 to 3 are
        // read in that same order. Reordering the struct would put scale keys into another list.
        auto& [scale, offset, rotation, weight] = bones[bone];
        if (!ReadTrack(root, lists.GetChild(0), scale) || !ReadTrack(root, lists.GetChild(1), offset) ||
            !ReadTrack(root, lists.GetChild(2), rotation) || !ReadTrack(root, lists.GetChild(3), weight)) {
            return false;
        }
    }
    return true;
}

// The packed animation, up to its hooks.
bool ReadBinaryKeys(const PFileNode& node, float& duration, Bones& bones) {
    PFileNode* const value = node.GetSingleChild();
    std::span<const uint8_t> bytes;
    uint32_t tag = 0, hasHooks = 0;
    if (value && value->GetBinary(bytes, tag)) {
        PackCursor cursor = PackCursor::ToUnPack(bytes);
        // The duration comes from the packed bytes and replaces one read earlier from Period. The
        // hook flag is read but not used, as LoadHooks takes the hooks from the text beside.
        if (PackFields(cursor, duration, bones, hasHooks)) return true;
    }
    node.ReportError("these are no packed keys");
    return false;
}

// False ends the reading of the whole document. An unknown keyword earns only a warning, and the
// two names in the first line are accepted without a look at what they contain.
bool ReadKeyword(const PFileNode& root, const PFileNode& node, float& duration, Bones& bones) {
    if (node.ValueIs("PREPROC_HEADER") || node.ValueIs("Movement")) return true;
    if (node.ValueIs("Period")) {
        PFileNode* const value = node.GetChild(0);
        if (value && value->GetFloat(duration)) return true;
        node.ReportError("invalid period");
        return false;
    }
    if (node.ValueIs("BoneNum")) {
        PFileNode* const value = node.GetSingleChild();
        uint32_t count = 0;
        if (!value || !value->GetUInt(count) || count > MostBones) {
            node.ReportError("invalid number of bones");
            return false;
        }
        // Bones added by this have empty lists. If no key block follows, AddBone gives them no
        // weight, and they do not show in the pose.
        bones.resize(count);
        return true;
    }
    if (node.ValueIs("KeyFrames")) return ReadWholePoses(root, node, bones);
    if (node.ValueIs("CompressedKeys")) return ReadTracks(root, node, bones);
    if (node.ValueIs("BinaryKeys")) return ReadBinaryKeys(node, duration, bones);
    node.ReportWarning("unknown keyword");
    return true;
}

void AppendReports(const PFileNode& document, std::vector<PString>& reports) {
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    if (diagnostics) reports.insert(reports.end(), diagnostics->messages.begin(), diagnostics->messages.end());
}

PString HooksPath(PString path) {
    PathSetExtension(path, ".anminfo");
    return path;
}

}  // namespace

// Keywords act in the order of the document, so a later one can override an earlier one. The
// duration is written at once, whereas the bones are replaced only when every keyword has been
// read.
bool KeyframeAnimator::ReadSourceDocument(const PFileNode& root) {
    Bones keys;
    for (const RefHandle<PFileNode>& node : root.Children()) {
        if (!ReadKeyword(root, *node, duration, keys)) return false;
    }
    // Of the two that turn alike, the same one for all animations.
    for (BoneKeys& bone : keys) {
        // The view yields references into the keys, so the assignment changes them in place:
        // {-0.5, 0.5, 0.5, 0.5} becomes {0.5, -0.5, -0.5, -0.5}.
        for (Quaternion& turn : bone.rotation | std::views::transform(&RotationKey::rotation)) {
            if (turn.w < 0) turn = {-turn.w, -turn.x, -turn.y, -turn.z};
        }
    }
    SetBones(keys);
    return true;
}

bool KeyframeAnimator::LoadSource(const PString& path, std::vector<PString>& reports) {
    PFileNode document;
    const bool isRead = PFileParser().ParseFile(document, path) && ReadSourceDocument(document);
    AppendReports(document, reports);
    // Hooks are loaded even if the keys failed, and their errors reach only the reports; the
    // result speaks of the keys alone.
    LoadHooks(path, reports);
    return isRead;
}

void KeyframeAnimator::LoadHooks(const PString& path, std::vector<PString>& reports) {
    if (!FileExists(HooksPath(path))) return;
    PFileNode document;
    // The hooks are replaced only once the document has parsed. If their own text is then bad,
    // none remain, neither the old ones nor a half-read set.
    if (PFileParser().ParseFile(document, HooksPath(path)) && !hooks.emplace().ParseText(document)) {
        document.ReportError("corrupt data");
        hooks.reset();
    }
    AppendReports(document, reports);
}

bool KeyframeAnimator::SaveSource(const PFileNode& header, const PString& path) const {
    // Having no hooks counts as success, and no document is written.
    if (!hooks) return true;
    PFileNode document;
    return document.AddChild(MakeRef<PFileNode>(header)) && hooks->WriteText(document) &&
           PFileParser().WriteFile(document, HooksPath(path));
}
