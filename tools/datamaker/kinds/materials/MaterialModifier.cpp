// Values to be laid over materials, each with the places that it goes to: a layer, counted from 0, and, for what lies
// deeper, a stage or a modifier of coordinates within it.
//
//     change [ color [ 3F6478 ]  to [ color 0 ] to [ color 1 ] ]
//     change [ texture [ moss.texture ]  to [ texture 0 1 ] ]

#include "client/render/materials/MaterialModifier.h"

#include "tools/datamaker/kinds/materials/MaterialText.h"

namespace {

constexpr std::pair<const char*, TargetKind> Targets[] = {
    {"ambient", TargetKind::AmbientColor},
    {"color", TargetKind::DiffuseColor},
    {"highlights", TargetKind::SpecularColor},
    {"power", TargetKind::Power},
    {"two_sided", TargetKind::IsTwoSided},
    {"depth_test", TargetKind::HasDepthTest},
    {"depth_write", TargetKind::WritesDepth},
    {"alpha_test", TargetKind::HasAlphaTest},
    {"cutout", TargetKind::AlphaReference},
    {"texture", TargetKind::Texture},
    {"wrap_u", TargetKind::WrapsU},
    {"wrap_v", TargetKind::WrapsV},
    {"offset_u", TargetKind::OffsetU},
    {"offset_v", TargetKind::OffsetV},
    {"angle", TargetKind::Angle},
    {"scale_u", TargetKind::ScaleU},
    {"scale_v", TargetKind::ScaleV},
};

bool ReadTarget(PFileNode& node, MaterialModifierEntry& entry) {
    const auto* const kind = std::ranges::find_if(
        Targets, [&](const auto& each) { return node.GetChild(0) && node.GetChild(0)->ValueIs(each.first); });
    ModifierTarget target{.valueKind = entry.valueKind};
    if (kind == std::end(Targets) || !node.GetChild(1) || !node.GetChild(1)->GetUInt(target.layerIndex) ||
        (node.GetChild(2) && !node.GetChild(2)->GetUInt(target.slotIndex))) {
        return node.ReportError("this is no place in a material"), false;
    }
    target.targetKind = kind->second;
    entry.targets.push_back(target);
    if (target.targetKind == TargetKind::DiffuseColor) {  // a surface's colour shows in all light
        target.targetKind = TargetKind::AmbientColor;
        entry.targets.push_back(target);
    }
    return true;
}

const RecordKind<MaterialModifier> modifier([](DataMaker& maker, PFileNode& document, MaterialModifier& made) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        MaterialModifierEntry& entry = made.entries.emplace_back();
        entry.entryId = static_cast<uint32_t>(made.entries.size());
        if (!node->ValueIs("change") || !node->GetChild(0)) return maker.Fail("a modifier has changes");
        if (!ReadParameterValue(maker, *node->GetChild(0), entry)) return false;
        for (uint32_t i = 1; i < node->ChildCount(); i++) {
            if (!ReadTarget(*node->GetChild(i), entry)) return false;
        }
    }
    return true;
});

}  // namespace
