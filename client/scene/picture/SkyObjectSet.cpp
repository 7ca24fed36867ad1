#include "client/scene/picture/SkyObjectSet.h"

#include <algorithm>
#include <utility>

#include "client/render/RenderDevice.h"
#include "client/render/frame/RenderFrame.h"

namespace {

// Their shapes are a kilometre away. The land goes on farther than that, and nothing is seen beyond two.
constexpr float Stretch = 1.9f;
constexpr float FlareDistance = 1000;

std::unique_ptr<SunFlare> MakeFlare(const SkyLayerSet& layers) {
    auto flare = std::make_unique<SunFlare>();
    flare->fadeRate = layers.fadeRate;
    for (const SkyLayer& layer : layers.layers)
        (void)flare->AddElement(layer.place, layer.texture, layer.size);
    return flare;
}

}  // namespace

// Another day may have the same sun, but other flares.
void SkyObjectSet::Update(const DydData& day, float time) {
    const bool isNewDay = std::exchange(dayId, day.GetID()) != day.GetID();
    day.ComputeSkyObjects(time, states);
    things.resize(states.size());
    for (size_t i = 0; i < states.size(); i++) {
        const SkyObjectState& state = states[i];
        Thing& thing = things[i];
        const bool isNew = std::exchange(thing.visual, state.visual) != state.visual;
        if (isNew) thing.object = state.visual ? LooseBody::Create(state.visual, {Stretch, Stretch, Stretch}) : nullptr;
        if (isNew || isNewDay) thing.flare = state.hasLayers ? MakeFlare(state.layerSet) : nullptr;
        if (thing.object) Place(state, thing);
    }
}

// Turned by the first angle, and then raised about its own axis.
void SkyObjectSet::Place(const SkyObjectState& state, Thing& thing) {
    Frame frame;
    if (state.heading != 0) frame.SetHeading(Heading(state.heading));
    if (state.pitch != 0) {
        Frame raised;
        raised.Rotate({0, -state.pitch * RadiansPerDegree, 0});
        frame.SetRotation(Quaternion::Multiply(frame.GetRotation(), raised.GetRotation()));
    }
    Position place = thing.object->GetPosition();
    frame.origin = place.frame.origin;
    place.frame = frame;
    thing.object->SetPosition(place);
    thing.object->SetColor(state.color);
}

void SkyObjectSet::PlaceAtCamera(const Position& camera) {
    for (const Thing& thing : things) {
        if (!thing.object) continue;
        Position place = thing.object->GetPosition();
        place.SetCellAndOrigin(camera);
        thing.object->SetPosition(place);
    }
}

// A thing of the sky stands to the side of its own middle, which is the eye.
Vector SkyObjectSet::WayTo(const Thing& thing) {
    return thing.object->GetPosition().frame.LocalToGlobalVec(thing.object->GetScaledBox().GetCenter()).Normalized();
}

// Behind everything, also behind land that lies farther away than their shapes.
void SkyObjectSet::Draw(RenderFrame& frame, uint32_t part, uint32_t pass) {
    RenderDevice* const device = RenderDevice::Get();
    if (device) device->SetDepthRange(1, 1);
    for (size_t i = 0; i < things.size(); i++) {
        const SkyObjectState& state = states[i];
        if (things[i].object && state.color.a > 0 && state.part == part && (state.pass == 0 || state.pass == pass))
            things[i].object->Draw(frame);
    }
    if (device) device->SetDepthRange(0, 1);
    if (part == 0) return;
    if (tint.a > 0) {
        (void)frame.DrawScreenTexture({}, tint, platform::BlendFactor::SourceAlpha,
                                      platform::BlendFactor::InverseSourceAlpha);
        return;
    }
    for (size_t i = 0; i < things.size(); i++) {
        const RGBAColor& color = states[i].color;
        if (things[i].object && things[i].flare)
            things[i].flare->Draw(frame, frame.Viewer().frame.origin + WayTo(things[i]) * FlareDistance, true,
                                  std::max({color.r, color.g, color.b}) * color.a);
    }
}

void SkyObjectSet::Clear() {
    things.clear();
    states.clear();
}
