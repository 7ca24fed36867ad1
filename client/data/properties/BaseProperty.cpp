/*
 * Ties a property to its entry in the descriptor table, which supplies the group, the type and the
 * default value. Whatever needs the entry fetches the table anew and answers false without it.
 * Reading runs through InitFromName first, because the packed bytes hold an id and a value but no
 * type.
 */
#include "client/data/properties/BaseProperty.h"

#include "client/data/EnumNames.h"
#include "core/ids/Enumerations.h"

namespace {

// A descriptor, and the table in which it lives.
struct Described {
    explicit Described(uint32_t id)
        : table(PropertyDescriptorTable::Fetch()), descriptor(table ? table->Find(id) : nullptr) {}

    explicit operator bool() const { return descriptor != nullptr; }
    const PropertyDescriptor* operator->() const { return descriptor; }

    // The descriptor is looked up through this handle, so the handle must be declared, and thus
    // initialised, first. It is kept as long as the pointer into the table.
    const RefHandle<PropertyDescriptorTable> table;
    const PropertyDescriptor* const descriptor;
};

}  // namespace

bool BaseProperty::InitFromName(uint32_t id) {
    name = id;
    const Described described(id);
    if (!described) return false;
    group = described->group;
    value = BasePropertyValue(described->type);
    // A default of another type is not taken: the value then stays as the type begins, and the
    // answer is still true if the type has values.
    value.AssignFrom(described->defaultValue);
    return value.HasValue();
}

bool BaseProperty::InitFromNameText(const PString& text) {
    const auto table = PropertyDescriptorTable::Fetch();
    uint32_t id;
    return table && table->IdFromName(text, id) && InitFromName(id);
}

bool BaseProperty::SetType(PropertyType type) {
    if (type != GetType()) value = BasePropertyValue(type);
    return value.HasValue();
}

bool BaseProperty::ResetToDefault() {
    if (!value.HasValue()) return false;
    // The type comes from the held value, not from the descriptor. After SetType to a different
    // type the default no longer fits, so the value is emptied and the answer is false.
    value = BasePropertyValue(GetType());
    const Described described(name);
    return described && value.AssignFrom(described->defaultValue);
}

bool BaseProperty::IsDefault() const {
    const Described described(name);
    return described && value.HasValue() && value.Equals(described->defaultValue);
}

bool BaseProperty::GetNameText(PString& out) const {
    const auto table = PropertyDescriptorTable::Fetch();
    return table && table->NameFromId(name, out);
}

bool BaseProperty::GetTypeName(PString& out) const {
    return EnumValueToName(enumeration::PropertyTypes, static_cast<uint32_t>(GetType()), out);
}

bool BaseProperty::ToText(PString& out) const {
    const Described described(name);
    PString nameText, valueText;
    if (!described || !GetNameText(nameText) || !value.ToText(*described.descriptor, valueText)) return false;
    out.Format("%s = %s", nameText, valueText);
    return true;
}

bool BaseProperty::IsModeZero() const {
    const Described described(name);
    return described && described->mode == 0;
}

bool BaseProperty::IsModeNotTwo() const {
    const Described described(name);
    return described && described->mode != 2;
}

// The type stands in the descriptor table, not in the bytes.
bool BaseProperty::Serialize(PackCursor& cursor) {
    uint32_t id = name;
    if (!PackUInt32(cursor, id)) return false;
    // This gives the value its type, which decides how the following bytes are read. An id without
    // a descriptor ends the reading here.
    if (cursor.IsUnPacking() && !InitFromName(id)) return false;
    return value.Serialize(cursor);
}
