// The path maps of a land. They belong into the region's cell file, beside its land blocks:
//
//     region [ lanthorp.rgn ]
//     blocks [ lanthorp.blocks ]
//
// Nobody draws them: somebody walks through the land and finds out (Feeler.h).

#include "client/data/FetchData.h"
#include "client/scene/land/RgnData.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/paths/LandWalk.h"

namespace {

bool MakePathMaps(DataMaker& maker, const Source&) {
    PFileNode* const document = maker.Document();
    PFileNode* const region = document ? document->FindChild("region") : nullptr;
    PFileNode* const blocks = document ? document->FindChild("blocks") : nullptr;
    if (!region || !blocks) return maker.Fail("the ways of which region, and over which blocks?");
    LandWalk walk;
    if (!RgnData::SetCurrent(maker.IdOf(region->GetChildString(0).AsView())) ||
        !FetchData<LandBlock>(maker.IdOf(blocks->GetChildString(0).AsView())))
        return maker.Fail("the region or its blocks cannot be had");
    walk.Go();
    bool isStored = true;
    for (const auto& map : walk.MakeMaps())
        isStored &= maker.Store(map->GetID(), *map);
    return isStored;
}

const SourceKind pathMaps({".paths"}, MakePathMaps, SourceKind::Results::KeptAfterOthers);

}  // namespace
