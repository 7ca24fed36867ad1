// What some ground does to those who stand on it, by properties that are whole numbers (properties.mpr):
//
//     GroundKey [ 2 ]    # the rows of a `.midesc` for this number say how fast one gets on here

#include "client/physics/PMatDesc.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/SourceKind.h"

namespace {

const RecordKind<PMatDesc> physicalMaterials([](DataMaker&, PFileNode& document, PMatDesc& made) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        BaseProperty property;
        int32_t number = 0;
        PFileNode* const value = node->GetSingleChild();
        if (!property.InitFromNameText(node->GetString())) {
            node->ReportError("there is no property \"%s\"", node->GetString());
        } else if (!value || !value->GetInt(number) || !property.Value().Set(number)) {
            node->ReportError("\"%s\" is no whole number here", node->GetString());
        } else {
            made.Properties().Set(property);
        }
    }
    return true;
});

}  // namespace
