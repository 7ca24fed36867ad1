/*
 * Turns the scene's lights into the eye's axes and sorts them into directional and point lights,
 * leaving out other types. Update() does the work once and then returns at once until Forget() is
 * called, so whoever changes the lights or the view must call Forget() first.
 */
#include "client/render/ShaderLights.h"

#include <algorithm>

namespace {

// With w at 1 the view's shift counts, as places need; with 0 it drops out, as directions need.
Vector ToView(const float (&v)[3], float w, const Matrix4& view) {
    return view.Row(0) * v[0] + view.Row(1) * v[1] + view.Row(2) * v[2] + view.Row(3) * w;
}

void WriteVector(const Vector& from, float last, float (&to)[4]) {
    to[0] = from.x;
    to[1] = from.y;
    to[2] = from.z;
    to[3] = last;
}

}  // namespace

void ShaderLights::Update(const std::vector<platform::GraphicsLight>& lights, const Matrix4& view) {
    if (isValid) return;
    isValid = true;
    directional.clear();
    points.clear();
    const Vector towardsEye{0, 0, -1};  // as if it were far away
    for (const platform::GraphicsLight& each : lights) {
        const bool isPoint = each.type == platform::LightType::Point;
        if (!isPoint && each.type != platform::LightType::Directional) continue;
        ShaderLight& light = (isPoint ? points : directional).emplace_back();
        std::ranges::copy(each.diffuse, light.diffuse);
        std::ranges::copy(each.specular, light.specular);
        const Vector origin = ToView(each.position, 1, view);
        // A directional light tells where it shines, so its direction is turned round: (0, 0, 1)
        // becomes (0, 0, -1) under an identity view.
        const Vector direction = isPoint ? origin.Normalized() : -ToView(each.direction, 0, view).Normalized();
        WriteVector(direction, 0, light.direction);
        WriteVector((direction + towardsEye).Normalized(), 0, light.halfway);
        WriteVector(origin, 1, light.origin);
        std::ranges::copy(each.attenuation, light.attenuation);
        light.attenuation[3] = each.range;
    }
}
