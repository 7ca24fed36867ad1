// The table of all properties, by their names:
//
//     Glows  [ id [ 0x40000101 ] type [ Bool ]   group [ 0x40000001 ] ]
//     Color  [ id [ 0x40000102 ] type [ Enum ]   group [ 0x40000001 ] of [ colors.emp ] ]
//     Skin   [ id [ 0x40000103 ] type [ DataID ] group [ 0x40000001 ] of [ .mat ] mode [ 0 ] ]
//
// "of" names the mapper with the values of an Enum, and the kind of object that a DataID leads to.

#include "client/data/properties/PropertyDescriptorTable.h"

#include "tools/datamaker/DataMaker.h"

namespace {

constexpr struct {
    const char* name;
    PropertyType type;
} Types[] = {{"Bool", PropertyType::Bool},
             {"Int", PropertyType::Int},
             {"Float", PropertyType::Float},
             {"Vector", PropertyType::Vector},
             {"Quaternion", PropertyType::Quaternion},
             {"String", PropertyType::String},
             {"Enum", PropertyType::Enum},
             {"DataID", PropertyType::DataID},
             {"Waveform", PropertyType::Waveform},
             {"Text", PropertyType::Text},
             {"PackageID", PropertyType::PackageID},
             {"Int64", PropertyType::Int64},
             {"Position", PropertyType::Position}};

bool ReadField(DataMaker& maker, const PFileNode& field, PFileNode& value, uint32_t& id, PropertyDescriptor& out) {
    if (field.ValueIs("type")) {
        const auto* type = std::ranges::find_if(Types, [&](const auto& each) { return value.ValueIs(each.name); });
        if (type != std::end(Types)) out.type = type->type;
        return type != std::end(Types);
    }
    if (field.ValueIs("of")) {
        const PString name = value.GetString();
        out.parameter = name.AsView().starts_with('.') ? TypeOfExtension(name) : maker.IdOf(name.AsView());
        return out.parameter != 0;
    }
    const struct {
        const char* name;
        uint32_t& number;
    } numbers[] = {{"id", id}, {"group", out.group}, {"mode", out.mode}, {"spare", out.spare}};
    const auto number = std::ranges::find_if(numbers, [&](const auto& each) { return field.ValueIs(each.name); });
    return number != std::end(numbers) && value.GetUInt(number->number);
}

bool FillPropertyDescriptorTable(DataMaker& maker, PFileNode& document, PropertyDescriptorTable& table) {
    for (const RefHandle<PFileNode>& node : document.Children()) {
        PropertyDescriptor descriptor;
        uint32_t id = 0;
        for (const RefHandle<PFileNode>& field : node->Children()) {
            PFileNode* const value = field->GetSingleChild();
            if (!value || !ReadField(maker, *field, *value, id, descriptor))
                field->ReportError("this tells nothing of a property");
        }
        if (id == 0 || descriptor.type == PropertyType::None) {
            node->ReportError("a property has an id and a type");
        } else if (!table.Add(id, node->GetString(), descriptor)) {
            node->ReportError("another property has the same name or id");
        }
    }
    return true;
}

const RecordKind<PropertyDescriptorTable> propertyDescriptorTable(FillPropertyDescriptorTable);

}  // namespace
