/*
 * Sorts the scene's lights into three lists and picks those an object is drawn with. GatherLights
 * stores an object's own choice in its ObjectLights and skips the work while the stamp and the
 * place still match. SetupObjectLights takes that choice as it is, adds the global lights, ranks
 * them and tells the device when something differs from the last time, so gathering has to come
 * first. Candidates pass through one shared scratch list, which FindShadowDirection reads once it
 * is sorted.
 */
#include "client/render/frame/SceneLights.h"

#include <algorithm>

#include "client/render/RenderDevice.h"

namespace {

constexpr RGBAColor NoLight{0, 0, 0, 1};

// Whether a light can reach an object at all, whatever the distance.
bool Fits(const Light& light, uint32_t objectCell) {
    // Sun openings are for objects indoors, since outdoors the sun itself is sent. Point lights
    // stay on their own side of the border.
    switch (light.kind) {
        case LightKind::Directional: return true;
        case LightKind::SunOpening: return !LandDefs::IsOutdoor(objectCell);
        case LightKind::Point: break;
    }
    return LandDefs::IsOutdoor(light.cellId) == LandDefs::IsOutdoor(objectCell);
}

Vector FromLight(const Light& light, const Position& object) {
    // Points from the light to the object. The block offset is taken off because the two places
    // may be counted from different blocks.
    return object.frame.origin - light.position - LandDefs::BlockOffset(object.cellId, light.cellId);
}

}  // namespace

SceneLights::SceneLights() {
    sun->kind = LightKind::Directional;
    sun->direction = {0, 0, -1};
    sun->diffuse = sun->specular = NoLight;
}

void SceneLights::AddLight(RefHandle<Light> light, bool isGlobal) {
    isStampFresh = false;
    std::vector<RefHandle<Light>>& list = isGlobal ? global : LandDefs::IsOutdoor(light->cellId) ? outdoors : indoors;
    list.push_back(std::move(light));
}

void SceneLights::ClearLights() {
    isStampFresh = false;
    for (std::vector<RefHandle<Light>>* list : {&outdoors, &indoors, &global})
        list->clear();
}

Light* SceneLights::GetLight(uint32_t index) const {
    size_t rest = index;
    for (const std::vector<RefHandle<Light>>* list : {&outdoors, &indoors, &global}) {
        if (rest < list->size()) return (*list)[rest].Get();
        rest -= list->size();
    }
    return nullptr;
}

// --- the sun --------------------------------------------------------------------------------------------------------

bool SceneLights::HasSun() const {
    return !sun->direction.IsEqual(Vector::Zero);
}

void SceneLights::SetSunLight(const Vector& direction, const RGBAColor& color, float intensity,
                              const RGBAColor& specular, const RGBAColor& ambient) {
    // A zero direction stands for no sun, so one that is passed in turns into straight down.
    sun->direction = direction.IsEqual(Vector::Zero) ? Vector{0, 0, -1} : direction.Normalized();
    sun->diffuse = color;
    sun->intensity = Waveform(intensity);
    sun->specular = specular;
    ambientColor = ambient;
    ambientColor.ClampLow();
    ambientColor.ClampHigh();
    sun->ambient = {ambientColor.r * 0.95f, ambientColor.g * 0.95f, ambientColor.b * 0.95f, 1};
    // The sun's version is not among those in told, so the comparison in SetupObjectLights could
    // not notice this change by itself.
    isTold = false;
}

void SceneLights::ResetSunLight(RenderDevice& device) {
    sun->direction = {};
    device.SetAmbientColor(NoLight);
    isTold = false;
}

// --- who lights whom ------------------------------------------------------------------------------------------------

// Another one whenever a light came, went or changed since the last one.
uint32_t SceneLights::Stamp() {
    // Versions are compared again only after AddLight or ClearLights, so a light changed in place
    // shows up here after the next of those.
    if (isStampFresh) return stamp;
    isStampFresh = true;
    versions.clear();
    for (const std::vector<RefHandle<Light>>* list : {&outdoors, &indoors}) {
        for (const RefHandle<Light>& light : *list)
            versions.push_back(light->Version());
        // Marks where a list ends: versions 5 and 7 give 5, 7, 0, 0 when both are outdoors, but 5,
        // 0, 7, 0 when the second is indoors.
        versions.push_back(0);
    }
    // Clearing the lights and adding the same ones again leaves the stamp as it is, and objects
    // keep what they gathered.
    if (versions != earlierVersions) stamp++;
    std::swap(versions, earlierVersions);
    return stamp;
}

void SceneLights::Score(const std::vector<RefHandle<Light>>& lights, const Position& object, float radius,
                        Candidates& out) const {
    for (const RefHandle<Light>& light : lights) {
        if (!Fits(*light, object.cellId)) continue;
        const bool isEverywhere = light->kind == LightKind::Directional;
        const float distance = isEverywhere ? 0 : FromLight(*light, object).Length();
        // The two spheres must overlap: with a range of 10 and a radius of 2, a distance of 11.9
        // counts and 12 does not.
        if (isEverywhere || light->GetRange() + radius > distance)
            out.push_back({light, distance, light->GetPriority(distance, *sun)});
    }
}

void SceneLights::GatherLights(const Position& object, float radius, ObjectLights& out) {
    constexpr float little = 0.1f;
    const uint32_t now = Stamp();
    // gatheredAt moves only with a new gathering, so slow steps add up: at 0.04 each, the third,
    // at 0.12, gathers again. Passing between indoors and outdoors does so at any distance.
    if (out.stamp == now && out.gatheredAt.DistanceSquared(object) < little * little &&
        LandDefs::IsOutdoor(out.gatheredAt.cellId) == LandDefs::IsOutdoor(object.cellId)) {
        return;
    }
    scratch.clear();
    Score(LandDefs::IsOutdoor(object.cellId) ? outdoors : indoors, object, radius, scratch);
    // Stable, so that lights of equal priority keep their order and the cut below picks the same
    // ones.
    std::ranges::stable_sort(scratch, std::greater(), &Candidate::priority);
    if (scratch.size() > MostForObject) scratch.erase(scratch.begin() + MostForObject, scratch.end());
    out.lights.clear();
    for (Candidate& each : scratch)
        out.lights.push_back(std::move(each.light));
    out.gatheredAt = object;
    out.stamp = now;
}

std::vector<RefHandle<Light>> SceneLights::GatherAllLights(const Position& object, float radius, ObjectLights& own) {
    GatherLights(object, radius, own);
    std::vector<RefHandle<Light>> all = own.lights;
    scratch.clear();
    Score(global, object, radius, scratch);
    for (Candidate& each : scratch)
        all.push_back(std::move(each.light));
    if (LandDefs::IsOutdoor(object.cellId) && HasSun()) all.push_back(sun);
    return all;
}

void SceneLights::SetupObjectLights(RenderDevice& device, uint32_t viewerCell, const Position& object, float radius,
                                    const ObjectLights& own, float sunlight) {
    scratch.clear();
    for (const RefHandle<Light>& light : own.lights) {
        // The own lights may have been gathered up to 0.1 away, so distance and priority are
        // worked out anew for this place.
        const float distance = light->kind == LightKind::Directional ? 0 : FromLight(*light, object).Length();
        scratch.push_back({light, distance, light->GetPriority(distance, *sun)});
    }
    Score(global, object, radius, scratch);
    std::ranges::stable_sort(scratch, std::greater(), &Candidate::priority);
    // Needs the sorted list, and comes before the early return so that the direction fits this
    // object even when the device is told nothing.
    FindShadowDirection(object);

    const bool isOutdoors = LandDefs::IsOutdoor(object.cellId);
    const auto isToldAlready = [](const Candidate& each, uint64_t version) { return each.light->Version() == version; };
    if (isTold && toldFor == viewerCell && toldOutdoors == isOutdoors && toldSunlight == sunlight &&
        std::ranges::equal(scratch, told, isToldAlready))
        return;
    isTold = true;
    toldFor = viewerCell;
    toldOutdoors = isOutdoors;
    toldSunlight = sunlight;
    toldCount++;
    told.clear();
    device.ClearLights();
    if (isOutdoors && HasSun()) {
        platform::GraphicsLight shining = sun->ToDeviceLight(viewerCell, *sun, daylight);
        // Three channels, without the alpha: a sunlight of 0.5 turns a diffuse 0.8 into 0.4. The
        // sun's ambient part is not scaled.
        for (size_t channel = 0; channel < 3; channel++) {
            shining.diffuse[channel] *= sunlight;
            shining.specular[channel] *= sunlight;
        }
        device.AddLight(shining);
    }
    for (const Candidate& each : scratch) {
        told.push_back(each.light->Version());
        device.AddLight(each.light->ToDeviceLight(viewerCell, *sun, daylight));
    }
}

// The brighter a light is, the more it counts: lamps throw no shadows in sunshine.
void SceneLights::FindShadowDirection(const Position& object) {
    const Vector fallback{0, 0, -1};
    // The most important light decides alone when it is directional; with no candidates the sun
    // does.
    if (scratch.empty() || scratch[0].light->kind == LightKind::Directional) {
        const Vector& direction = scratch.empty() ? sun->direction : scratch[0].light->direction;
        shadowDirection = direction.IsEqual(Vector::Zero) ? fallback : direction;
        return;
    }
    const auto weight = [this](const Light& light, float distance) {
        const RGBAColor& color = light.GetColor(*sun);
        const float brightness = light.GetIntensityAt(distance) * (color.r + color.g + color.b);
        // Squared, so that a light twice as bright pulls four times as hard.
        return brightness * brightness;
    };
    Vector sum = LandDefs::IsOutdoor(object.cellId) ? sun->direction * weight(*sun, 0) : Vector();
    for (const Candidate& each : scratch) {
        const Light& light = *each.light;
        Vector direction = sun->direction;
        if (light.kind == LightKind::Directional) direction = light.direction;
        // Lamps hang lower than shadows look well.
        if (light.kind == LightKind::Point)
            direction = (FromLight(light, object).Normalized() + Vector{0, 0, -0.2f}).Normalized();
        sum += direction * weight(light, each.distance);
    }
    shadowDirection = sum.IsEqual(Vector::Zero) ? fallback : sum.Normalized();
}
