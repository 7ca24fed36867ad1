/*
 * Works out the light and fog at the viewer's place from those of the sky and from what his land
 * block prescribes. The setters change only the base and mark it dirty; SetViewerCell reads the
 * profiles at the block's four corners and the layers of its water. Update then applies each
 * corner's profile to the base, mixes the results by place and, under water, replaces the fog by
 * that of the depth. What is read from `now` is therefore as old as the last Update, which has to
 * follow the setters.
 */
#include "client/scene/terrain/LightingEnvironment.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/data/FetchData.h"
#include "client/scene/land/BmdData.h"
#include "client/scene/land/FgdData.h"
#include "client/scene/land/RgnData.h"

namespace {

// Metres that the viewer moves before his light is looked at again.
constexpr float Step = 1, DepthStep = 2.5f;

// For sums over red, green and blue. Alpha is left out of them and keeps the value it had.
constexpr float RGBAColor::*Channels[] = {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b};

// Weighted need not stay between the two values, as nothing makes the weights add up to 1. A sky
// of 0.8 and a profile of 0.4 with weights of 0.25 and 0.75 give 0.2 + 0.3 = 0.5.
float Blend(float sky, float own, const BlendSlot& slot) {
    switch (slot.mode) {
        case BlendMode::Weighted: return sky * slot.skyWeight + own * slot.profileWeight;
        case BlendMode::Sky: return sky;
        case BlendMode::Profile: return own;
        case BlendMode::Larger: return std::max(sky, own);
        case BlendMode::Smaller: return std::min(sky, own);
        case BlendMode::Product: break;
    }
    return sky * own;
}

RGBAColor Blend(const RGBAColor& sky, const RGBAColor& own, const BlendSlot& slot) {
    return {Blend(sky.r, own.r, slot), Blend(sky.g, own.g, slot), Blend(sky.b, own.b, slot), Blend(sky.a, own.a, slot)};
}

}  // namespace

void LightingEnvironment::SetLight(const LightRecord& record, const Vector& direction) {
    base.light = record;
    sunDirection = direction;
    isDirty = true;
}

void LightingEnvironment::SetFog(const FogRecord& record) {
    base.fog = record;
    isDirty = true;
}

void LightingEnvironment::SetDefaultLight() {
    LightRecord light;
    light.ambientIntensity = 0.7f;
    light.sunIntensity = 0.1f;
    // The direction has length 1, so the sun is exactly as strong as its intensity. The fog stays
    // as it was.
    SetLight(light, {0.6f, 0, 0.8f});
}

RGBAColor LightingEnvironment::GetAmbient() const {
    const RGBAColor& color = now.light.ambientColor;
    const float strength = now.light.ambientIntensity;
    return {color.r * strength, color.g * strength, color.b * strength, color.a};
}

// --- what belongs to the place --------------------------------------------------------------------------------------

void LightingEnvironment::SetViewerCell(const Position& viewer, const Plane* newWater) {
    const bool hadWater = std::exchange(hasWater, newWater != nullptr);
    if (newWater) water = *newWater;
    const uint32_t newBlock = viewer.cellId ? viewer.cellId | LandDefs::LandBlockIndex : 0;
    // The exchange has to stand first: behind the other condition it would be skipped when the
    // water changes, and the old block would be kept. Water that comes or goes within a block
    // counts too, since Refresh reads layers only where there is water.
    if (std::exchange(block, newBlock) != newBlock || hadWater != hasWater) Refresh();
}

void LightingEnvironment::Refresh() {
    const auto x = static_cast<int32_t>(block >> 24), y = static_cast<int32_t>(block >> 16 & 0xFF);
    ReadCorners(x, y);
    if (hasWater) ReadLayers(x, y);
    isDirty = true;
}

void LightingEnvironment::ReadCorners(int32_t blockX, int32_t blockY) {
    hasCorners = false;
    const DataID id = GetRegionFgdId();
    const auto profiles = id ? FetchData<FgdData>(id) : RefHandle<FgdData>();
    const auto map = profiles ? FetchData<BmdData>(profiles->profileMap) : RefHandle<BmdData>();
    if (!map) return;
    // From corner 0 on: north-east, north-west, south-east, south-west. AtCorners relies on this
    // order.
    const uint8_t indices[] = {map->ByteAt(blockX + 1, blockY + 1), map->ByteAt(blockX, blockY + 1),
                               map->ByteAt(blockX + 1, blockY), map->ByteAt(blockX, blockY)};
    // One enabled corner is enough. With none, Update takes the base as it is.
    hasCorners = std::ranges::any_of(indices, [&](uint8_t index) { return profiles->IsEnabled(index); });
    if (!hasCorners) return;
    corners = {};
    for (size_t i = 0; i < corners.size(); i++)
        (void)profiles->CopyProfile(indices[i], corners[i]);
}

void LightingEnvironment::ReadLayers(int32_t blockX, int32_t blockY) {
    const auto waters = FetchData<WtdData>(GetRegionWtdId());
    const auto types = waters ? FetchData<BmdData>(waters->typeMap) : RefHandle<BmdData>();
    if (!types) return;
    const uint8_t type = types->ByteAt(blockX, blockY);
    layers.clear();
    if (waters->IsTypeActive(type)) (void)waters->CollectLayers(type, layers);
    // A depth that is not a number would spoil the order that the search in AtDepth needs, and an
    // infinite one the division there.
    std::erase_if(layers, [](const WaterLayer& layer) { return !std::isfinite(layer.depth); });
    std::ranges::stable_sort(layers, {}, &WaterLayer::depth);
}

// --- what becomes of it ---------------------------------------------------------------------------------------------

LightingEnvironment::Lighting LightingEnvironment::Apply(const LightingProfile& profile) const {
    using enum LightingProfile::Slot;
    const LightRecord& sky = base.light;
    // The light starts as the sky's, the fog as the profile's: its distances are the profile's
    // own, and only its colour is blended below.
    Lighting out{sky, profile.fog};
    out.light.ambientIntensity =
        Blend(sky.ambientIntensity, profile.light.ambientIntensity, profile.slots[AmbientIntensity]);
    out.light.ambientColor = Blend(sky.ambientColor, profile.light.ambientColor, profile.slots[AmbientColor]);
    out.light.sunIntensity = Blend(sky.sunIntensity, profile.light.sunIntensity, profile.slots[SunIntensity]);
    out.light.sunColor = Blend(sky.sunColor, profile.light.sunColor, profile.slots[SunColor]);

    // The colour of something fully lit by the sky's sun and ambient light, before any profile. A
    // sun of strength 0.5 and colour 0.8 with ambient light of 0.4 and colour 1 gives 0.4 + 0.4 =
    // 0.8.
    RGBAColor lit = sky.sunColor;
    const float strength = (sunDirection * sky.sunIntensity).Length();
    for (const auto channel : Channels)
        lit.*channel = strength * sky.sunColor.*channel + sky.ambientIntensity * sky.ambientColor.*channel;
    lit.ClampLow();
    lit.ClampHigh();
    // Blended twice: first the light with the sky's fog, then the outcome with the profile's.
    const RGBAColor fog = Blend(lit, base.fog.color, profile.slots[FogFromLight]);
    out.fog.color = Blend(fog, profile.fog.color, profile.slots[FogColor]);
    return out;
}

LightingEnvironment::Lighting LightingEnvironment::Mix(std::span<const Share> shares) {
    // What is not summed below comes from the first share, so there has to be one. The weights
    // have to add up to 1, or everything becomes brighter or darker.
    Lighting out = shares[0].from;
    const auto sum = [shares](auto get) {
        float all = 0;
        for (const Share& each : shares)
            all += get(each.from) * each.weight;
        return all;
    };
    out.light.sunIntensity = sum([](const Lighting& each) { return each.light.sunIntensity; });
    out.light.ambientIntensity = sum([](const Lighting& each) { return each.light.ambientIntensity; });
    out.fog.start = sum([](const Lighting& each) { return each.fog.start; });
    out.fog.end = sum([](const Lighting& each) { return each.fog.end; });
    out.fog.tint = sum([](const Lighting& each) { return each.fog.tint; });
    for (const auto channel : Channels) {
        out.light.sunColor.*channel = sum([=](const Lighting& each) { return each.light.sunColor.*channel; });
        out.light.ambientColor.*channel = sum([=](const Lighting& each) { return each.light.ambientColor.*channel; });
        out.fog.color.*channel = sum([=](const Lighting& each) { return each.fog.color.*channel; });
    }
    out.fog.isOn = 1;
    return out;
}

LightingEnvironment::Lighting LightingEnvironment::AtCorners(const Vector& place) const {
    const float x = std::clamp(place.x / LandDefs::BlockLength(), 0.0f, 1.0f);
    const float y = std::clamp(place.y / LandDefs::BlockLength(), 0.0f, 1.0f);
    // A quarter of the way east and half of the way north, the western corners weigh 0.375 each
    // and the eastern ones 0.125 each.
    const Share shares[] = {{Apply(corners[3]), (1 - x) * (1 - y)},
                            {Apply(corners[2]), x * (1 - y)},
                            {Apply(corners[1]), (1 - x) * y},
                            {Apply(corners[0]), x * y}};
    return Mix(shares);
}

FogRecord LightingEnvironment::AtDepth(float depth) const {
    // Finds the first layer deeper than this. Above the first or below the last one, that layer
    // holds alone; there has to be at least one.
    const auto below = std::ranges::upper_bound(layers, depth, {}, &WaterLayer::depth);
    if (below == layers.begin() || below == layers.end())
        return Apply(below == layers.end() ? layers.back().profile : below->profile).fog;
    const auto above = below - 1;
    // The part of the upper layer. At a depth of 15 between layers at 10 and 30 it is -15 / -20 =
    // 0.75. The divisor is never 0, as the lower layer is deeper than `depth` and the upper one is
    // not.
    const float share = (depth - below->depth) / (above->depth - below->depth);
    const Share shares[] = {{Apply(below->profile), 1 - share}, {Apply(above->profile), share}};
    return Mix(shares).fog;
}

bool LightingEnvironment::Update(const Position& viewer) {
    const float height = hasWater ? water.Distance(viewer.frame.origin) : 0;
    const bool isBelow = height < 0;
    // Whoever comes up needs everything anew, or the water's fog would stay in `now`.
    if (isBelow != wasBelow) isDirty = true;
    wasBelow = isBelow;
    const bool hasDived = isBelow && std::fabs(viewer.frame.origin.z - evaluatedAt.frame.origin.z) > DepthStep;
    if (isDirty || hasDived || evaluatedAt.HorizontalDistance(viewer) > Step) {
        // Set for mere movement as well, so that the return value tells of it.
        isDirty = true;
        evaluatedAt = viewer;
        now = base;
        if (hasCorners) {
            const LightRecord& sky = base.light;
            now = AtCorners(viewer.frame.origin);
            now.light.backgroundColor = sky.backgroundColor;
        }
        sun = sunDirection * now.light.sunIntensity;
    }
    // It fills all that a diver sees: in steps, its colour would flicker while he rises.
    if (isBelow && !layers.empty()) now.fog = AtDepth(-height);
    // The fog of the depth is renewed at every call below water, even when this is false.
    return std::exchange(isDirty, false);
}
