/*
 * Gathers what stands on blocks of land, to draw it later without reading the data again.
 * AddThingsOf works out mesh, place, matrix and size once for each part that has a shape; Draw
 * then measures how many of its sizes each lies from the eye, to leave it out or to choose its
 * detail. A block given twice has its things drawn twice.
 */
#include "client/app/StartThings.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"
#include "client/render/meshes/SetupData.h"
#include "client/scene/land/LandBlockInfo.h"

namespace {

constexpr float SeenFrom = 120;     // sizes away: what is farther would be a few pixels
// Detail is 1 up to here and then falls with the distance: 0.5 at 24 sizes, 0.1 at 120.
constexpr float FinestWithin = 12;  // sizes

}  // namespace

void StartThings::AddThingsOf(const LandBlock& block) {
    if (!block.blockInfoId) return;
    const RefHandle<LandBlockInfo> info = FetchData<LandBlockInfo>(block.blockInfoId);
    if (!info) return;
    for (const EntityDesc& entity : info->entities.entities) {
        if (TypeOfDataID(entity.sourceId) != SetupData::Type) continue;
        const RefHandle<SetupData> setup = FetchData<SetupData>(entity.sourceId);
        for (const DataID part : setup ? setup->parts : std::vector<DataID>()) {
            const RefHandle<Mesh> mesh = GetMeshData(part);
            BBox box;
            if (mesh) mesh->GetSavedBounds(box);
            // Draw uses the mesh without a test, so parts that have none must drop out here.
            if (box.IsEmpty()) continue;
            Matrix4 scale;
            scale.SetScale(entity.scale.x, entity.scale.y, entity.scale.z);
            things.push_back({mesh, Position(block.GetID(), entity.frame), scale * entity.frame.ToMatrix(),
                              box.GetHalfSize().Length() * std::max({entity.scale.x, entity.scale.y, entity.scale.z})});
        }
    }
}

void StartThings::Draw(RenderFrame& picture) {
    const Position& eye = picture.Viewer();
    for (const Thing& thing : things) {
        const Vector there = LandDefs::BlockOffset(eye.cellId, thing.place.cellId) + thing.place.frame.origin;
        const float away = (there - eye.frame.origin).Length() / thing.size;
        if (away > SeenFrom) continue;
        picture.SetOriginCell(thing.place.cellId);
        (void)thing.mesh->SelectLod(picture, thing.matrix, {.detail = std::min(FinestWithin / away, 1.0f)});
    }
    picture.SetOriginCell(eye.cellId);
}
