/*
 * Answers for a light at the current game time, for the code that ranks and draws it, and carries
 * its settings to and from property collections. Range and intensity are waveforms, so the same
 * call can answer differently a moment later. Describe and ReadFrom both go through
 * ForEachProperty, which pairs ids with fields, while the Get and Set overloads pick the
 * conversion by the field's type. An opening borrows the sun's colour and strength, so ranking and
 * drawing need the sun too.
 */
#include "client/render/Light.h"

#include <algorithm>

#include "client/data/properties/ColorValue.h"
#include "core/GameClock.h"
#include "core/ids/Properties.h"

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
// Takes the remaining field types. For colours and LightKind the plain overloads above win, since
// they match equally well and are no templates.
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
    return use(property::LightKind, light.kind) && use(property::LightSecondKind, light.secondKind) &&
           use(property::LightDirection, light.direction) && use(property::LightRange, light.range) &&
           use(property::LightDiffuse, light.diffuse) && use(property::LightIntensity, light.intensity) &&
           use(property::LightSpecular, light.specular) && use(property::LightOption, light.option) &&
           use(property::LightFactor1, light.factors[0]) && use(property::LightFactor2, light.factors[1]) &&
           use(property::LightFactor3, light.factors[2]);
}

float Mean(const RGBAColor& color) {
    return (color.r + color.g + color.b) / 3;
}

void Write(const RGBAColor& color, float scale, float (&to)[4]) {
    to[0] = color.r * scale;
    to[1] = color.g * scale;
    to[2] = color.b * scale;
    to[3] = color.a;
}

}  // namespace

// The lower bound keeps the divisions by range in ShareAt, GetPriority and ToDeviceLight away from
// zero.
float Light::GetRange() const {
    return std::max(range.Evaluate(GameClock::GameTime()), LeastRange);
}

float Light::GetIntensityAt(float distance) const {
    // At half the range 1 / (0.25 * 10 + 1), about 0.29, is left; at the full range 1/11.
    const float share = kind == LightKind::Directional ? 1 : ShareAt(distance, GetRange());
    return intensity.Evaluate(GameClock::GameTime()) * share;
}

float Light::GetPriority(float distance, const Light& sun) const {
    if (kind == LightKind::Directional) return 1;
    const bool isOpening = kind == LightKind::SunOpening;
    const double now = GameClock::GameTime();
    const float reach = GetRange();
    const float own = intensity.Evaluate(now) * colorScale;
    const float strength = isOpening ? own * sun.intensity.Evaluate(now) * sun.colorScale : own;
    // Falls in a straight line, unlike ShareAt: range 5, distance 2, strength 0.5 and white give
    // 3/5 * 0.5 = 0.3. Beyond the reach it turns negative and ends as 0.
    const float priority = (reach - distance) / reach * strength * Mean(isOpening ? sun.diffuse : diffuse);
    return priority > 0 ? std::min(priority, 1.0f) : 0;
}

platform::GraphicsLight Light::ToDeviceLight(uint32_t viewerCell, const Light& sun, const RGBAColor& daylight) const {
    const double now = GameClock::GameTime();
    platform::GraphicsLight out;
    out.type = kind == LightKind::Directional ? platform::LightType::Directional : platform::LightType::Point;
    Write(diffuse, intensity.Evaluate(now) * colorScale, out.diffuse);
    Write(specular, colorScale, out.specular);
    Write(ambient, colorScale, out.ambient);
    // Replaces the diffuse and specular written above; ambient stays the light's own. With a sun
    // red of 0.8, strength 0.5 and daylight 0.2, red becomes 0.6.
    if (kind == LightKind::SunOpening) {
        const float strength = sun.intensity.Evaluate(now);
        Write({sun.diffuse.r * strength + daylight.r, sun.diffuse.g * strength + daylight.g,
               sun.diffuse.b * strength + daylight.b, daylight.a},
              1, out.diffuse);
        Write(sun.specular, 1, out.specular);
    }
    const auto place = [](const Vector& from, float(&to)[3]) {
        to[0] = from.x;
        to[1] = from.z;
        to[2] = from.y;
    };
    // The position counts from the light's own block, so it is moved into the viewer's; a
    // direction needs no such shift.
    place(position + LandDefs::BlockOffset(viewerCell, cellId), out.position);
    place(direction, out.direction);
    out.range = GetRange();
    out.attenuation[0] = 1;
    // The same curve as ShareAt: range 5 gives 0.4, and at distance 5 that is 1 / (1 + 0.4 * 25) =
    // 1/11.
    out.attenuation[2] = 10 / (out.range * out.range);
    return out;
}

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
        // A missing property lets the walk go on; one of the wrong type ends it, and fields read
        // before it keep their new values. The version is not touched here, so MarkChanged is up
        // to the caller.
        return !property || Get(property->Value(), field);
    });
}
