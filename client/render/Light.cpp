#include "client/render/Light.h"

#include "client/data/properties/ColorValue.h"

namespace {

bool Get(const BasePropertyValue& value, RGBAColor& out) {
    return GetColor(value, out);
}
bool Get(const BasePropertyValue& value, LightKind& out) {
    EnumValue held;
    if (!value.Get(held)) return false;
    out = static_cast<LightKind>(held);
    return true;
}
template <class T>
bool Get(const BasePropertyValue& value, T& out) {
    return value.Get(out);
}

bool Set(BasePropertyValue& value, const RGBAColor& color) {
    return SetColor(value, color);
}
bool Set(BasePropertyValue& value, LightKind kind) {
    return value.Set(static_cast<EnumValue>(kind));
}
template <class T>
bool Set(BasePropertyValue& value, const T& from) {
    return value.Set(from);
}

// Calls `use` with the id and the field of each property, until it answers false.
template <class AnyLight, class Use>
bool ForEachProperty(AnyLight& light, Use&& use) {
    return use(0x40000002, light.kind) && use(0x4000005B, light.secondKind) && use(0x40000003, light.direction) &&
           use(0x40000004, light.range) && use(0x40000008, light.diffuse) && use(0x40000009, light.intensity) &&
           use(0x4000000A, light.specular) && use(0x40000061, light.option) && use(0x40000064, light.factors[0]) &&
           use(0x40000062, light.factors[1]) && use(0x40000063, light.factors[2]);
}

}  // namespace

bool Light::Describe(PropertyCollection& out) const {
    return ForEachProperty(*this, [&out](uint32_t id, const auto& field) {
        BaseProperty property;
        if (!property.InitFromName(id) || !Set(property.Value(), field)) return false;
        out.Set(property);
        return true;
    });
}

// What is not told stays as it is.
bool Light::ReadFrom(const PropertyCollection& properties) {
    const PropertyGroup* const group = properties.FindGroup(PropertyGroupId);
    return !group || ForEachProperty(*this, [group](uint32_t id, auto& field) {
        const BaseProperty* const property = group->properties.Find(id);
        return !property || Get(property->Value(), field);
    });
}
