/*
 * Turns the kind of a modifier and its waveforms into a matrix for texture coordinates, and
 * carries the modifier to and from packed data and text. A single table ties each kind to its
 * keyword, its waveform names and the targets by which a material's parameters reach them, so
 * reading, writing and packing agree. FindKind tells the kind from a node's name; ParseKeywords
 * relies on the kind being set already and reads only what stands below that node.
 */
#include "client/render/materials/UVModifier.h"

#include <algorithm>
#include <iterator>

#include "client/render/materials/Material.h"
#include "core/document/PFileNode.h"

namespace {

// The names, the targets and the modifier's waves run side by side: the place of a name is the
// index into the other two.
struct KindInfo {
    UVModifier::Kind kind;
    const char* name;
    uint32_t waveCount;
    const char* waveNames[2];
    TargetKind targets[2];  // by which parameters reach the waveforms
};
constexpr KindInfo Kinds[] = {
    {UVModifier::Kind::Translate, "UVTranslate", 2, {"u", "v"}, {TargetKind::OffsetU, TargetKind::OffsetV}},
    {UVModifier::Kind::Rotate, "UVRotate", 1, {"angle"}, {TargetKind::Angle}},
    {UVModifier::Kind::Scale, "UVScale", 2, {"u", "v"}, {TargetKind::ScaleU, TargetKind::ScaleV}},
    {UVModifier::Kind::Matrix, "UVMatrix", 0, {}, {}},
};

// Null for a number outside the table. Serialize tests for that; the other callers use the result
// at once, so the kind must be a listed one by then.
const KindInfo* Find(UVModifier::Kind kind) {
    const auto* const found = std::ranges::find(Kinds, kind, &KindInfo::kind);
    return found == std::end(Kinds) ? nullptr : found;
}

}  // namespace

uint32_t UVModifier::WaveCount() const {
    return Find(kind)->waveCount;
}

// The pointer leads into the constant table, so it stays valid and nobody has to free it.
const UVModifier::Kind* UVModifier::FindKind(const PFileNode& node) {
    const auto* const found =
        std::ranges::find_if(Kinds, [&](const KindInfo& each) { return node.ValueIs(each.name); });
    return found == std::end(Kinds) ? nullptr : &found->kind;
}

Matrix4 UVModifier::GetMatrix(double time, bool isForPairs) const {
    const float first = waves[0].Evaluate(time), second = waves[1].Evaluate(time);
    Matrix4 made;
    switch (kind) {
        case Kind::Translate:
            // With row vectors a shift is multiplied by the coordinate that is 1: the third of (u,
            // v, 1), but the fourth of four. Hence the two forms.
            isForPairs ? made.SetTexTranslation(first, second) : made.SetTranslation(first, second, 0);
            break;
        case Kind::Rotate: made.SetRotationZ(first); break;
        case Kind::Scale: made.SetScale(first, second, 1); break;
        case Kind::Matrix: return matrix;
    }
    return made;
}

bool UVModifier::Serialize(PackCursor& cursor) {
    // The kind is tested before WaveCount needs it; a packed 3 or 8 ends here.
    if (!PackUInt32(cursor, kind) || !Find(kind) || !PackUInt32(cursor, stage)) return false;
    if (kind == Kind::Matrix) return PackRaw(cursor, matrix);
    for (uint32_t i = 0; i < WaveCount(); i++) {
        if (!waves[i].Serialize(cursor)) return false;
    }
    return true;
}

bool UVModifier::ParseKeywords(PFileNode& block, Material& material, uint32_t layer, uint32_t slot) {
    const KindInfo& info = *Find(kind);
    bool isGood = true;
    for (const RefHandle<PFileNode>& node : block.Children()) {
        PFileNode* const value = node->GetChild(0);
        // Stops at the names in use: the second name of UVRotate is null and must not reach
        // ValueIs.
        const auto* const end = info.waveNames + info.waveCount;
        const auto* const wave =
            std::find_if(info.waveNames, end, [&](const char* name) { return node->ValueIs(name); });
        if (value && node->ValueIs("stage")) {
            isGood &= value->GetUInt(stage);
        } else if (value && wave != end) {
            const auto place = static_cast<uint32_t>(wave - info.waveNames);
            // Only a bare value can name a parameter. One with children, such as Speed [ 0 1 0
            // 0.02 ], is a waveform.
            const PString text = value->ChildCount() ? PString() : value->GetString();
            if (text.AsView().starts_with('$')) {
                if (material.BindParameter(text, info.targets[place], ParameterKind::Wave, layer, slot)) continue;
                value->ReportError("the material has no parameter %s that is a waveform", text);
                isGood = false;
            } else {
                isGood &= waves[place].ParseText(*value);
            }
        } else {
            // A known keyword without a value ends up here too. The loop goes on, so one reading
            // reports all bad nodes.
            node->ReportError("Invalid %s keyword", info.name);
            isGood = false;
        }
    }
    return isGood;
}

void UVModifier::WriteKeywords(PFileNode& parent, const Material& material, uint32_t layer, uint32_t slot) const {
    const KindInfo& info = *Find(kind);
    PFileNode* const block = parent.AddStringChild(info.name);
    block->AddStringChild("stage")->NewChild()->SetUInt(stage);
    for (uint32_t i = 0; i < info.waveCount; i++) {
        PFileNode* const node = block->AddStringChild(info.waveNames[i]);
        PString name;
        // A bound parameter goes before the waveform kept here, since binding left that one
        // unread.
        if (material.FindParameterName(name, info.targets[i], layer, slot)) {
            node->AddStringChild(PString::Concat("$", name));
        } else {
            waves[i].WriteText(*node);
        }
    }
}
