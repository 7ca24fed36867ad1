// A material with modifiers laid over it:
//
//     material [ door.mat ]
//     modifiers [ blue.mm ]
//     kind [ 3 ]             # by which looks change some materials of a thing, and not the others; left out: 2

#include "client/render/materials/MaterialInstance.h"

#include "tools/datamaker/DataMaker.h"

static const RecordKind<MaterialInstance> instance([](DataMaker& maker, PFileNode& document, MaterialInstance& made) {
    const PFileNode* const material = document.FindChild("material");
    if (!material) return maker.Fail("an instance has a material");
    made.materialId = maker.IdOf(material->GetChildString(0).AsView());
    const PFileNode* const modifiers = document.FindChild("modifiers");
    for (uint32_t i = 0; modifiers && i < modifiers->ChildCount(); i++)
        made.modifierIds.push_back(maker.IdOf(modifiers->GetChildString(i).AsView()));
    if (const PFileNode* const node = document.FindChild("kind")) {
        uint32_t kind = 0;
        if (!node->GetSingleChild() || !node->GetChild(0)->GetUInt(kind)) return maker.Fail("a kind is a number");
        made.SetKind(kind);
    }
    return made.materialId != 0;
});
