#pragma once

// How figures are looked at: from a little above, in the light of an evening.

#include <cmath>

#include "client/render/frame/RenderFrame.h"
#include "core/math/Scalar.h"

// `size` metres are seen from the middle to each edge; `heading` turns the viewer about the figure, in degrees.
inline void LookAtFigure(RenderFrame& frame, RenderDevice& device, float height, float size, float heading) {
    const float angle = heading * RadiansPerDegree;
    const Vector way = Vector{-std::sin(angle), -std::cos(angle), -0.12f}.Normalized();
    CameraView camera;
    camera.fieldOfView = 20;
    camera.current.frame.origin = Vector{0, 0, height} - way * (size / std::tan(10 * RadiansPerDegree));
    camera.current.frame.SetFacing(way);
    camera.farDistance = 200;
    frame.SetCamera(camera);
    device.SetAmbientColor({0.5f, 0.54f, 0.62f, 1});
    device.ClearLights();
    device.AddLight({.type = platform::LightType::Directional,
                     .diffuse = {0.95f, 0.78f, 0.55f, 1},
                     .direction = {-0.62f, -0.5f, -0.6f}});
}
