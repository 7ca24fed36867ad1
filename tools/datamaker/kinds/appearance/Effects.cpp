// What is seen and heard when an effect fires on a thing, by the names that the record's members have (RecordText.h):
//
//     effects
//     [
//         LeftFootstep
//         [
//             sound [ plays    [ sounds [ step_grass.sif ] volume [ 0.3 ] ]
//                     variants [ Field [ sounds [ step_earth.sif ] ] ] ]
//             print [ plays [ place [ LeftFoot ] has_mark [ 1 ] mark [ material [ footprint.mi ] ] ] ]
//         ]
//     ]
//
// What a variant does not tell is as it plays otherwise. What is called Left... has a counterpart Right... that does
// the same on the other side, unless that is told, too. Variants go by what somebody stands on
// (client/scene/body/ObjectEffects.h).

#include "client/qualities/appearance/FxTable.h"
#include "core/ids/Enumerations.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/RecordText.h"

namespace {

constexpr std::string_view Left = "Left", Right = "Right";

void TurnOver(PFileNode& node) {
    const PString name = node.GetString();
    const std::string_view text = name.AsView();
    if (text.starts_with(Left))
        node.SetString(PString((std::string(Right) + std::string(text.substr(Left.size()))).c_str()));
    for (const RefHandle<PFileNode>& child : node.Children())
        TurnOver(*child);
}

void AddCounterparts(PFileNode& effects) {
    const uint32_t told = effects.ChildCount();
    for (uint32_t i = 0; i < told; i++) {
        if (!effects.GetChild(i)->GetString().AsView().starts_with(Left)) continue;
        const auto other = MakeRef<PFileNode>(*effects.GetChild(i));
        TurnOver(*other);
        if (!effects.FindChild(other->GetString().AsView())) effects.AddChild(other);
    }
}

void CompleteVariants(const PFileNode& entry) {
    const PFileNode* const plays = entry.FindChild("plays");
    const PFileNode* const variants = entry.FindChild("variants");
    if (!plays || !variants) return;
    for (const RefHandle<PFileNode>& variant : variants->Children()) {
        for (const RefHandle<PFileNode>& word : plays->Children()) {
            if (!variant->FindChild(word->GetString().AsView())) variant->AddChild(word);
        }
    }
}

const RecordKind<FxTable> tables([](DataMaker& maker, PFileNode& document, FxTable& made) {
    if (PFileNode* const effects = document.FindChild("effects")) {
        AddCounterparts(*effects);
        for (const RefHandle<PFileNode>& effect : effects->Children()) {
            for (const RefHandle<PFileNode>& entry : effect->Children())
                CompleteVariants(*entry);
        }
    }
    RecordText([&maker](std::string_view name) { return maker.IdOf(name); },
               {enumeration::Effects, enumeration::AppearanceKeys, enumeration::Bones, enumeration::TerrainKinds})
        .Read(document, made);
    return true;
});

}  // namespace
