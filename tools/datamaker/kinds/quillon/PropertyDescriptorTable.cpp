// The table of all properties, in the form of an enumeration. What a property is stands in its data:
//
//     ENUMS
//     [
//       Glows [ DATA [ type [ Bool ]   group [ Things ] ] ]
//       Color [ DATA [ type [ Enum ]   group [ Things ] of [ colors.emp ] ] ]
//       Skin  [ DATA [ type [ DataID ] group [ Things ] of [ .mat ] mode [ 0 ] ] ]
//       Ghost [ DATA [ type [ Bool ]   group [ Kinds ]  bit [ 6 ] ] ]
//     ]
//
// "of" names the mapper with the values of an Enum, and the kind of object that a DataID leads to. Kinds of things have
// a bit each, up to 63 (client/physics/EtherealTypes.h).

#include "client/data/properties/PropertyDescriptorTable.h"

#include "client/data/EnumMapper.h"
#include "client/data/FetchData.h"
#include "platform/Format.h"
#include "tools/datamaker/kinds/quillon/EnumSource.h"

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

bool ReadField(DataMaker& maker, const PFileNode& field, PFileNode& value, PropertyDescriptor& out) {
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
    if (field.ValueIs("group") && !value.GetUInt(out.group)) {
        const auto groups = FetchData<EnumMapper>(maker.IdOf("property_groups.emp"));
        return groups && groups->NameToValue(value.GetString(), out.group);
    }
    const struct {
        const char* name;
        uint32_t& number;
    } numbers[] = {{"group", out.group}, {"bit", out.parameter}, {"mode", out.mode}, {"spare", out.spare}};
    const auto number = std::ranges::find_if(numbers, [&](const auto& each) { return field.ValueIs(each.name); });
    return number != std::end(numbers) && value.GetUInt(number->number);
}

const SourceKind propertyDescriptorTable({".mpr"}, [](DataMaker& maker, const Source& source) {
    HeaderGenerator generator;
    PropertyDescriptorTable table;
    if (!CompileEnum(maker, source, generator)) return false;
    for (const EnumEntry& entry : generator.Entries()) {
        const auto fail = [&](const char* why) { return maker.Fail(platform::Format("%s: %s", entry.name, why)); };
        if (!entry.dataNode) return fail("a property has data");
        PropertyDescriptor descriptor;
        for (const RefHandle<PFileNode>& field : entry.dataNode->Children()) {
            PFileNode* const value = field->GetSingleChild();
            if (!value || !ReadField(maker, *field, *value, descriptor))
                return fail(platform::Format("\"%s\" tells nothing of a property", field->GetString()).c_str());
        }
        if (descriptor.type == PropertyType::None) return fail("a property has a type");
        if (!table.Add(entry.value, entry.name, descriptor)) return fail("this property is there twice");
    }
    return maker.Store(table);
});

}  // namespace
