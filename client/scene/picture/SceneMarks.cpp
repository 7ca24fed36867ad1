/*
 * Lays blob shadows, pools of lamp light and the marks of others onto the ground. Shadows go into
 * the shared marks and are drawn by whoever draws those, while the pools are cleared, filled and
 * drawn within one call. Both managers ask this class for the ground under a decal, which it takes
 * from the land outdoors and from the loaded room indoors.
 */
#include "client/scene/picture/SceneMarks.h"

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"
#include "client/scene/picture/LandscapeDrawObject.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/scene/world/WorldCell.h"
#include "core/ids/Maps.h"
#include "core/ids/Singles.h"

namespace {

constexpr float SeenWithin = 45;  // metres

// The hour is a part of the day: 0.97 and 0.1 are night, 0.25 and 0.9 dusk, 0.5 day. The limits
// themselves fall to the brighter side, so 0.2 is already dusk and 0.3 day.
uint32_t PoolFor(float hour) {
    if (hour < 0.2f || hour > 0.95f) return single::LightPoolAtNight;
    return hour < 0.3f || hour > 0.85f ? single::LightPoolAtDusk : single::LightPoolByDay;
}

}  // namespace

void SceneMarks::AddBlobShadows(RenderFrame& frame, const std::vector<DrawItem>& things, bool ofAll) {
    constexpr float Share = 0.85f, Least = 0.25f, Height = 1.2f;
    constexpr float Narrow = 0.7f;  // for its height: who stands upright would hide a smaller one under his feet
    const DataID material = MapDataID(single::BlobShadow, id_map::Singles);
    const RGBAColor& ambient = frame.lights.Ambient();
    const float darkest = frame.shadows.IsWanted() ? 0.22f : 0.36f;  // their material doubles it
    // The darker the ambient light, the stronger the shadow, up to the cap: at 0.8 in each colour
    // it is 0.14, at 0.3 it would be 0.49 and is held at 0.22 or 0.36.
    const float shade = std::min(0.7f * (1 - (ambient.r + ambient.g + ambient.b) / 3), darkest);
    for (const DrawItem& each : things) {
        if (each.distance > SeenWithin || !(ofAll || each.object->IsDynamic())) continue;
        const BBox box = each.object->GetScaledBox();
        Vector size = (box.max - box.min) * Share;
        // Tested before the widening below, so a thin thing gets no shadow even if it is tall and
        // moves. After the shrinking by 0.85 this leaves out what is narrower than about 0.29.
        if (size.x < Least || size.y < Least) continue;
        // The height was shrunk too: 1.8 becomes 1.53, and the shadow at least 1.07 wide.
        if (each.object->IsDynamic())
            size = {std::max(size.x, size.z * Narrow), std::max(size.y, size.z * Narrow), size.z};
        const Position& place = each.object->GetWorldPosition();
        (void)marks.CreateDecal(Position(place.cellId, Frame(place.frame.origin, {})),
                                {.materialId = material,
                                 .size = {size.x, size.y, Height},
                                 .direction = place.frame.GetRight(),
                                 .color = {1, 1, 1, shade},
                                 .isForOnePicture = 1});
    }
}

void SceneMarks::DrawLightPools(RenderFrame& frame, float hour) {
    const DataID material = MapDataID(PoolFor(hour), id_map::Singles);
    pools.ExpireAll();
    for (uint32_t i = 0; const Light* const light = frame.lights.GetLight(i); i++) {
        if (light->kind != LightKind::Point || !LandDefs::IsOutdoor(light->cellId)) continue;
        Position lamp(light->cellId, Frame(light->position, {}));
        // The lamp must be brought to its outdoor cell first, since the ground below is looked up
        // by that cell. Lamps beyond 135 metres are left out.
        if (!lamp.AdjustToOutside() || lamp.Distance(frame.Viewer()) > 3 * SeenWithin) continue;
        const LandCell* const cell = GetOutdoorCell(lamp.cellId);
        const Polygon* const ground = cell ? cell->FindTriangleAt(lamp.frame.origin) : nullptr;
        if (!ground) continue;
        const float height = ground->plane.Distance(lamp.frame.origin) * ground->plane.normal.z,
                    range = light->GetRange();
        // Falls evenly to nothing at the end of the range: a height of 2 in a range of 8 leaves
        // 0.75.
        const float strength = (1 - height / range) * light->GetIntensityAt(0) * light->colorScale;
        if (height < 0 || strength <= 0) continue;
        lamp.frame.origin.z -= height;
        const RGBAColor& color = light->diffuse;
        (void)pools.CreateDecal(lamp, {.materialId = material,
                                       .size = {2 * range, 2 * range, range},
                                       .color = {color.r * strength, color.g * strength, color.b * strength, 1},
                                       .isForOnePicture = 1});
    }
    pools.Draw(frame);
}

// Read from the first layer of the same material that the pools are drawn with, so both change at
// the same hours. It is 0 when the material can't be had or has no layers.
float SceneMarks::ShareOfLamps(float hour) {
    const DataID id = MapDataID(PoolFor(hour), id_map::Singles);
    const auto pool = id ? FetchData<MaterialInstance>(id) : RefHandle<MaterialInstance>();
    return pool && pool->Rebuild() && !pool->Drawn()->layers.empty() ? pool->Drawn()->layers.front().diffuse.a : 0;
}

void SceneMarks::CollectTriangles(const Position& place, float radius, std::vector<GroundTriangle>& out) const {
    if (!LandDefs::IsOutdoor(place.cellId)) {
        std::vector<Vector> places, normals;
        const WorldCell* const room = GetLoadedIndoorCell(place.cellId);
        if (room) (void)room->CollectTrianglesInBox(place, {radius, radius, radius}, places, normals, false);
        // Three places in a row make one triangle. A room that is not loaded leaves the list empty
        // and adds nothing.
        for (size_t i = 0; i + 2 < places.size(); i += 3)
            out.push_back({{places[i], places[i + 1], places[i + 2]}});
        return;
    }
    land.CollectTriangles(place, radius, out);
}
