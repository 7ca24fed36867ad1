// The constants of linked vertex shaders, and draws.

#include <algorithm>
#include <cstring>

#include "client/render/D3DRenderDevice.h"
#include "client/render/IndexBuffer.h"
#include "client/render/ShaderLibrary.h"

using platform::GraphicsResult;

namespace {

// One after the other, as they go to the device.
class Registers {
public:
    // Rows are indexed by register number, which must be below platform::VertexConstants. The end
    // follows the highest number set, in whatever order the calls come.
    void Set(uint32_t number, const float (&values)[4]) {
        std::memcpy(rows[number], values, sizeof values);
        end = std::max(end, number + 1);
    }
    void Set(uint32_t number, const RGBAColor& color) { Set(number, {color.r, color.g, color.b, color.a}); }
    // What yields one coordinate: the column of a matrix for row vectors.
    void SetColumn(uint32_t number, const Matrix4& matrix, uint32_t column) {
        // Column 3, for instance, takes elements 3, 7, 11 and 15, so that one dot product with a
        // position gives its w.
        Set(number, {matrix.m[column], matrix.m[4 + column], matrix.m[8 + column], matrix.m[12 + column]});
    }
    void Send(D3DRenderDevice& device) const {
        // Sends one run from the clip matrix up to the highest register set, which saves a call
        // for each constant. At least one register from there on must have been set, or the
        // unsigned count would wrap.
        constexpr uint32_t first = shader_register::ClipMatrix;
        device.SetVertexShaderConstant(first, rows[first], end - first);
    }

private:
    float rows[platform::VertexConstants][4];
    uint32_t end = 0;
};

// A light's colour as it comes back from the surface.
RGBAColor Reflected(const float (&light)[4], const RGBAColor& surface) {
    // The fourth value is passed through as it is, since the surface scales only the colour.
    return {light[0] * surface.r, light[1] * surface.g, light[2] * surface.b, light[3]};
}

}  // namespace

// Lights of other kinds are counted in neither number.
LightCounts D3DRenderDevice::CountLights() const {
    LightCounts counts;
    for (const platform::GraphicsLight& each : lights) {
        counts.directional += each.type == platform::LightType::Directional;
        counts.point += each.type == platform::LightType::Point;
    }
    return counts;
}

// Matrices, lights and the device's colour must be set before this call, as they are read here and
// not followed later. The fixed registers are filled first, then those that the linked shader
// lists, and all go to the device together at the end.
void D3DRenderDevice::SetupVertexShader(const VertexShader& shader, const LightingPass& pass,
                                        std::span<const Matrix4> textureMatrices) {
    Send(platform::RenderState::SpecularEnable, pass.hasHighlights);
    if (pass.usesFactor) Send(platform::RenderState::TextureFactor, PackClamped(Color4()));
    // Vectors are rows, so the transform that applies first stands on the left: world, view, then
    // projection.
    const Matrix4 worldView = GetMatrix(platform::Transform::World) * GetMatrix(platform::Transform::View);
    const Matrix4 clip = worldView * GetMatrix(platform::Transform::Projection);
    shaderLights.Update(lights, GetMatrix(platform::Transform::View));

    Registers registers;
    for (uint32_t i = 0; i < 4; i++)
        registers.SetColumn(shader_register::ClipMatrix + i, clip, i);
    for (uint32_t i = 0; i < 3; i++)
        registers.SetColumn(shader_register::ViewMatrix + i, worldView, i);
    registers.Set(shader_register::MaterialDiffuse, Color4());
    registers.Set(shader_register::MaterialSpecular, {pass.specular.r, pass.specular.g, pass.specular.b, pass.power});
    registers.Set(shader_register::PointSize, {1, 0, 0, 0});

    // Stands in for a light that the shader has a register for but the scene lacks, so that the
    // register is still written and keeps nothing from an earlier draw.
    static constexpr ShaderLight dark;
    for (const VertexShader::Register& each : shader.Registers()) {
        const auto light = [](const ShaderLight* found) -> const ShaderLight& { return found ? *found : dark; };
        const ShaderLight& directional = light(shaderLights.Directional(each.element));
        const ShaderLight& point = light(shaderLights.Point(each.element));
        switch (each.constant) {
            case ShaderConstant::TextureMatrix0:
                // Elements count columns through all the matrices, four to each: element 6 is
                // column 2 of the second matrix. Elements beyond the matrices given are passed
                // over.
                if (each.element / 4 < textureMatrices.size()) {
                    registers.SetColumn(each.number, textureMatrices[each.element / 4], each.element % 4);
                }
                break;
            case ShaderConstant::AmbientColor:
                // With ambient from the vertex each channel is raised by 1, so 0.1, 0.2, 0.3 goes
                // out as 1.1, 1.2, 1.3. Otherwise the light is multiplied by the surface here: 0.1
                // on a surface of 0.5 gives 0.05.
                registers.Set(each.number,
                              pass.takesAmbientFromVertex
                                  ? RGBAColor{ambientColor.r + 1, ambientColor.g + 1, ambientColor.b + 1, 1}
                                  : Reflected({ambientColor.r, ambientColor.g, ambientColor.b, 1}, pass.ambient));
                break;
            case ShaderConstant::DirLightDirection: registers.Set(each.number, directional.direction); break;
            case ShaderConstant::DirLightHalfway: registers.Set(each.number, directional.halfway); break;
            case ShaderConstant::DirLightDiffuse:
                registers.Set(each.number, Reflected(directional.diffuse, pass.diffuse));
                break;
            // Unlike the diffuse colour this is not multiplied by the surface, whose specular
            // colour goes to the shader in MaterialSpecular.
            case ShaderConstant::DirLightSpecular: registers.Set(each.number, directional.specular); break;
            case ShaderConstant::PtLightDiffuse:
                registers.Set(each.number, Reflected(point.diffuse, pass.diffuse));
                break;
            case ShaderConstant::PtLightSpecular: registers.Set(each.number, point.specular); break;
            case ShaderConstant::PtLightHalfway: registers.Set(each.number, point.halfway); break;
            case ShaderConstant::PtLightOrigin: registers.Set(each.number, point.origin); break;
            case ShaderConstant::PtLightAttenuation: registers.Set(each.number, point.attenuation); break;
            case ShaderConstant::TextureMatrix1:
            case ShaderConstant::Count: break;
        }
    }
    registers.Send(*this);
}

bool D3DRenderDevice::SetIndices(IndexBuffer& buffer, uint32_t baseVertex) {
    platform::GraphicsBuffer* const indices = buffer.GetDeviceBuffer();
    // Passed on even when it is null, so that a failed buffer does not leave the indices of an
    // earlier draw bound; the result then tells the caller not to draw.
    if (graphics) graphics->SetIndices(indices, baseVertex);
    return graphics && indices;
}

bool D3DRenderDevice::Draw(platform::Primitive type, uint32_t first, uint32_t primitives) {
    return graphics && graphics->Draw(type, first, primitives) == GraphicsResult::Ok;
}

bool D3DRenderDevice::DrawIndexed(platform::Primitive type, uint32_t firstIndex, uint32_t primitives) {
    return graphics && graphics->DrawIndexed(type, firstIndex, primitives) == GraphicsResult::Ok;
}

// The state is copied before anything changes, because ClearLights empties the list that it comes
// from. Trials do not nest: a second call before EndTrial would save the trial's own lights and
// matrix over the real ones.
void D3DRenderDevice::BeginTrial(const LightCounts& counts) {
    trial = {lights, GetMatrix(platform::Transform::World), fogIsOn};
    ClearLights();
    for (uint32_t i = 0; i < counts.directional; i++)
        AddLight({.type = platform::LightType::Directional});
    for (uint32_t i = 0; i < counts.point; i++)
        AddLight({.type = platform::LightType::Point});
    Matrix4 nothing;
    // A scale of 0 brings every vertex of a model to the same point, so its triangles have no area
    // and cover no pixels, though the draw itself takes place.
    nothing.SetScale(0, 0, 0);
    SetWorldMatrix(nothing);
    fogIsOn = true;
}

// Without a trial this does nothing. The saved lights are added one by one after the trial's are
// cleared, and the saved state is dropped last, since it is read until then.
void D3DRenderDevice::EndTrial() {
    if (!trial) return;
    ClearLights();
    for (const platform::GraphicsLight& each : trial->lights)
        AddLight(each);
    SetWorldMatrix(trial->world);
    fogIsOn = trial->fogIsOn;
    trial.reset();
}
