/*
 * Answers questions about an enumeration named by a group number or by the id of its mapper. A
 * group is first turned into an id through the id maps; Ask then fetches the object and picks the
 * lambda that suits its class. Whatever cannot be found comes out as false, 0 or an empty result.
 */
#include "client/data/EnumNames.h"

#include "client/data/DIDMapper.h"
#include "client/data/EnumMapper.h"
#include "client/data/FetchData.h"
#include "core/ids/Maps.h"

namespace {

// Asks the object behind an id in the way of its class; an id of any other type answers like an
// empty group, and so does a mapper that lacks its base: half of an enumeration would only hide the fault.
template <class AskMapper, class AskIds>
auto Ask(DataID id, AskMapper askMapper, AskIds askIds) -> decltype(askMapper(std::declval<const EnumMapper&>())) {
    switch (TypeOfDataID(id)) {
        case data_type::EnumMapper:
            // The handle lives for this call alone, so the lambdas must not keep the reference.
            if (const auto mapper = FetchReadyData<EnumMapper>(id)) return askMapper(*mapper);
            break;
        case data_type::DIDMapper:
            if (const auto mapper = FetchData<DIDMapper>(id)) return askIds(*mapper);
            break;
        default: break;
    }
    // Gives false or 0, depending on the lambda's result. That type cannot be void, which is why
    // the lambdas that merely fill a list return true.
    return {};
}

DataID MapperOf(uint32_t group) {
    return MapDataID(group, id_map::Enumerations);
}

}  // namespace

bool MapperValueToName(DataID id, uint32_t value, PString& name) {
    return Ask(
        id, [&](const EnumMapper& mapper) { return mapper.ValueToName(value, name); },
        [&](const DIDMapper& mapper) { return mapper.IDToName(value, name); });
}

bool MapperNameToValue(DataID id, const PString& name, uint32_t& value) {
    return Ask(
        id, [&](const EnumMapper& mapper) { return mapper.NameToValue(name, value); },
        [&](const DIDMapper& mapper) { return mapper.NameToID(name, value); });
}

bool EnumValueToName(uint32_t group, uint32_t value, PString& name) {
    return MapperValueToName(MapperOf(group), value, name);
}

bool EnumNameToValue(uint32_t group, const PString& name, uint32_t& value) {
    return MapperNameToValue(MapperOf(group), name, value);
}

wpstring EnumValueName(uint32_t group, uint32_t value) {
    PString name;
    // The result can be ignored: for an unknown value the name stays empty.
    EnumValueToName(group, value, name);
    return name.ToWide();
}

uint32_t EnumCount(uint32_t group) {
    // Counts a hidden member again, so the number agrees with the length of EnumListValues: own
    // member 2 and base members 1 and 2 make 3.
    return Ask(
        MapperOf(group), [](const EnumMapper& mapper) { return mapper.CountInChain(); },
        [](const DIDMapper& mapper) { return mapper.IDs().Count(); });
}

std::vector<uint32_t> EnumListValues(uint32_t group) {
    std::vector<uint32_t> values;
    Ask(
        MapperOf(group),
        [&](const EnumMapper& mapper) {
            // Own values come first, then the base's, so the whole list need not ascend: the same
            // example gives 2, 1, 2.
            mapper.ForEach([&](uint32_t value, const PString&) { values.push_back(value); });
            return true;
        },
        [&](const DIDMapper& mapper) {
            for (const auto& node : mapper.IDs())
                values.push_back(node.value);
            return true;
        });
    return values;
}

List<wpstring> EnumListNames(uint32_t group) {
    List<wpstring> names;
    Ask(
        MapperOf(group),
        [&](const EnumMapper& mapper) {
            // Walks the chain in the order of EnumListValues, so for an EnumMapper the same place
            // in both lists belongs to the same member.
            mapper.ForEach([&](uint32_t, const PString& name) { names.Append(name.ToWide()); });
            return true;
        },
        [&](const DIDMapper& mapper) {
            for (const auto& node : mapper.Names())
                names.Append(node.value.ToWide());
            return true;
        });
    return names;
}
