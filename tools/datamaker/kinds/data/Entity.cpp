// What things are made from that are told to be more than their shape, by any properties of things (properties.mpr):
//
//     of [ arrow.set ]        # a setup, a visual description or another entity
//     IsSeenFromAfar [ 1 ]
//     LiftSpeed [ 0 0 2 ]

#include "client/data/properties/EntityDesc.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/SourceKind.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

template <class Value>
bool Take(PFileNode& node, BasePropertyValue& out) {
    Value value{};
    return ReadField(node, value) && out.Set(value);
}

bool ReadProperty(PFileNode& node, BasePropertyValue& out) {
    switch (out.GetType()) {
        case PropertyType::Bool: return node.ChildCount() == 1 && out.Set(!node.GetChild(0)->ValueIs("0"));
        case PropertyType::Int: return Take<int32_t>(node, out);
        case PropertyType::Float: return Take<float>(node, out);
        case PropertyType::Vector: return Take<Vector>(node, out);
        default: return false;
    }
}

const RecordKind<EntityDesc> entities([](DataMaker& maker, PFileNode& document, EntityDesc& made) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        BaseProperty property;
        if (node->ValueIs("of") && node->ChildCount() == 1) {
            made.sourceId = maker.PlannedIdOf(node->GetChild(0)->GetString().AsView());
        } else if (!property.InitFromNameText(node->GetString())) {
            node->ReportError("there is no property \"%s\"", node->GetString());
        } else if (!ReadProperty(*node, property.Value())) {
            node->ReportError("this is no value for \"%s\"", node->GetString());
        } else {
            made.properties.Set(property);
        }
    }
    return made.sourceId != 0;
});

}  // namespace
