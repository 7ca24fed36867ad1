// A material with modifiers laid over it:
//
//     material [ door.mat ]
//     modifiers [ blue.mm ]

#include "client/render/materials/MaterialInstance.h"

#include "tools/datamaker/DataMaker.h"

static const RecordKind<MaterialInstance> instance([](DataMaker& maker, PFileNode& document, MaterialInstance& made) {
    const PFileNode* const material = document.FindChild("material");
    if (!material) return maker.Fail("an instance has a material");
    made.materialId = maker.IdOf(material->GetChildString(0).AsView());
    const PFileNode* const modifiers = document.FindChild("modifiers");
    for (uint32_t i = 0; modifiers && i < modifiers->ChildCount(); i++)
        made.modifierIds.push_back(maker.IdOf(modifiers->GetChildString(i).AsView()));
    return made.materialId != 0;
});
