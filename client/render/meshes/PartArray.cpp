/*
 * Draws a part at one of several levels of detail, gives its shadow and its shape for picking, and
 * loads and copies its data. ChooseLevel turns the wanted detail into a level, which SelectLod
 * hands to DrawPart and AddShadow uses for its own choice. The vertices may be missing and are
 * tested for; the data and material tables are used untested, and Clear makes new ones. Levels
 * keep their shadow shapes once built, until RebuildLists drops them. A PartArrayCopy shares
 * vertices, data and materials with its source, or has its own, as its flags say.
 */
#include "client/render/meshes/PartArray.h"

#include <algorithm>

#include "client/data/EnumNames.h"
#include "client/data/FetchData.h"
#include "client/render/frame/RenderFrame.h"

namespace {

bool IsOfHead(uint32_t partType) {
    return std::ranges::any_of(std::array{"Head", "Beard", "Crest", "Totem"}, [partType](const char* name) {
        uint32_t value = 0;
        // The value counts only if the name was found, so an unknown name does not match part type
        // 0.
        return EnumNameToValue(PartData::Names, name, value) && value == partType;
    });
}

float DetailOf(const PartDraw& draw) {
    // A detail of 0.6 becomes 0.9 for who wants more, and 0.8 would become 1.2 but stops at 1.
    return std::clamp(draw.detail * (draw.wantsMore ? 1.5f : 1.0f), 0.0f, 1.0f);
}

bool IsOpaque(const Material& material) {
    // The first layer decides. A destination factor of zero keeps nothing of what was drawn
    // behind.
    return material.layers.empty() || material.layers[0].destinationBlend == platform::BlendFactor::Zero;
}

}  // namespace

void DegradeLevels::SetCount(uint32_t count) {
    levels = std::vector<DynamicBufferArray>(count);
    RebuildLists();
}

// The shape is built at the first request and kept by level alone. An empty one is kept as well,
// so that it is not built again, but the caller gets null for it.
const ShadowShape* DegradeLevels::ShadowShapeOf(uint32_t level, const VertexArray& vertices) {
    if (level >= levels.size()) return nullptr;
    shadowShapes.resize(levels.size());
    if (!shadowShapes[level]) shadowShapes[level] = std::make_unique<ShadowShape>(vertices, levels[level]);
    return shadowShapes[level]->IsEmpty() ? nullptr : shadowShapes[level].get();
}

void DegradeLevels::RebuildLists() {
    shadowShapes.clear();
    for (uint32_t k = 0; k < ListCount; k++) {
        lists[k].clear();
        for (uint32_t i = 0; i < levels.size(); i++) {
            // Bit k of a level's mask puts it in list k, so a level can stand in several lists.
            // Levels enter in rising order, on which ChooseLevel relies.
            if (levels[i].lists >> k & 1) lists[k].push_back(i);
        }
    }
}

// --- where it is ----------------------------------------------------------------------------------------------------

void PartArray::GetBounds(BBox& box) const {
    // Vertices that follow bones get their bounds from where they are now, the others from the
    // bounds they keep.
    std::vector<Vector> places;
    if (vertices) (vertices->FollowsBones() ? vertices->FindPlaces(places) : vertices->Bounds()).AddTo(box);
}

void PartArray::GetSavedBounds(BBox& box) const {
    if (vertices) vertices->SavedBounds().AddTo(box);
}

bool PartArray::GetPolygonBounds(BBox& box) const {
    // GetBounds adds to the caller's box; this one replaces what was in it.
    box.Reset();
    for (const Polygon& polygon : data->polygons) {
        for (const Vector& corner : polygon.Corners())
            box.AddPoint(corner);
    }
    return !box.IsEmpty();
}

// Measured from the part's own origin, not from the middle of its polygons. Comparing squares
// leaves one root to take; without polygons the radius is 0.
float PartArray::GetRadius() const {
    float squared = 0;
    for (const Polygon& polygon : data->polygons) {
        for (const Vector& corner : polygon.Corners())
            squared = std::max(squared, corner.LengthSquared());
    }
    return std::sqrt(squared);
}

// --- materials ------------------------------------------------------------------------------------------------------

bool PartArray::LoadMaterials() {
    bool isGood = true;
    // Goes on after a failure, so that one missing material does not cost the part its others.
    for (PartMaterial& each : materials->entries) {
        each.instance = FetchData<MaterialInstance>(each.materialId);
        isGood &= each.instance.Get() != nullptr;
    }
    return isGood;
}

void PartArray::ReleaseMaterials() {
    for (PartMaterial& each : materials->entries)
        each.instance.Release();
}

bool PartArray::SetPartMaterial(uint32_t index, RefHandle<MaterialInstance> instance) {
    if (index >= materials->entries.size() || !instance) return false;
    materials->entries[index].instance = std::move(instance);
    return true;
}

void PartArray::ApplyMaterialModifier(uint32_t kind, const RefHandle<MaterialModifier>& modifier,
                                      const RefHandle<Material>& material) {
    for (PartMaterial& each : materials->entries) {
        if (!each.instance || (kind != AllKinds && each.instance->Kind() != kind)) continue;
        // The material is exchanged first, so that the modifier lies over the new one.
        if (material) each.instance->SetMaterial(material);
        if (modifier) each.instance->LayOver(*modifier);
    }
}

void PartArray::ClearMaterialModifiers() {
    for (PartMaterial& each : materials->entries) {
        if (each.instance) each.instance->Restore();
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

std::optional<uint32_t> PartArray::ChooseLevel(const PartDraw& draw) const {
    if (!data->levels || data->levels->levels.empty()) return {};
    const auto count = static_cast<uint32_t>(data->levels->levels.size());
    // A forced level goes before any list and any detail, but only if the part has it.
    if (data->forcedLevel && *data->forcedLevel < count) return data->forcedLevel;

    // A forced list goes before the one asked for. If the list is out of range or empty, all
    // levels are open to choice.
    const std::optional<uint32_t> wanted = data->forcedList ? data->forcedList : draw.list;
    const std::vector<uint32_t>* const list =
        wanted && *wanted < DegradeLevels::ListCount && !data->levels->lists[*wanted].empty()
            ? &data->levels->lists[*wanted]
            : nullptr;
    const size_t choices = list ? list->size() : count;
    // Detail 1 takes the first choice and 0 the last. The fraction is cut off: with four levels,
    // 0.5 gives 1.5 and so level 1. With a list of levels 1 and 3 it gives 0.5, entry 0, which is
    // level 1 again. There is at least one choice here, so the subtraction cannot wrap.
    const auto index = static_cast<uint32_t>((1 - DetailOf(draw)) * static_cast<float>(choices - 1));
    return list ? (*list)[index] : index;
}

bool PartArray::SelectLod(RenderFrame& frame, const Matrix4& placement, const PartDraw& draw) {
    const std::optional<uint32_t> level = ChooseLevel(draw);
    // A part with no levels, or a head that is to be hidden, counts as drawn.
    if (!level || (draw.hidesHead && IsOfHead(data->partType))) return true;
    frame.SetWorldMatrix(placement);
    const bool isDrawn = DrawPart(frame, *level, draw);
    // Left out when only glass is drawn, so that a thing drawn in two goes adds this shadow once.
    // A shadow that fails does not make the drawing fail.
    if (draw.shadesItself && frame.thingParts != ThingParts::Glass && frame.shadows.FallOnCasters())
        (void)AddShadowOf(frame, *level, true);
    return isDrawn;
}

// The roughest level will do, or the one before it for who is near. Small beasts have legs in the finest ones alone, so
// theirs is that of the level that is drawn. Whoever looks out of a head sees its shadow.
bool PartArray::AddShadow(RenderFrame& frame, const Matrix4& placement, const PartDraw& draw) const {
    constexpr float near = 0.5f, Small = 1;  // the second in metres
    const std::optional<uint32_t> drawn = ChooseLevel(draw);
    if (!drawn) return false;
    const auto count = static_cast<uint32_t>(data->levels->levels.size());
    const std::optional<uint32_t> list = data->forcedList ? data->forcedList : draw.list;
    // Asking for two levels keeps the subtraction of 2 below from wrapping.
    const bool isFine = list == DegradeLevels::ListCount - 1 && DetailOf(draw) >= near && count >= 2;
    frame.SetWorldMatrix(placement);
    const bool isSmall = isFine && HasVertices() && vertices->Layout().extras != 0 && vertices->Bounds().max.z < Small;
    // Of four levels, the shadow takes level 3, or level 2 when near; a small beast near by takes
    // the one that is drawn.
    return AddShadowOf(frame, isSmall ? *drawn : count - (isFine ? 2 : 1), false);
}

bool PartArray::AddShadowOf(RenderFrame& frame, uint32_t level, bool isOnItself) const {
    if (!HasVertices() || !frame.shadows.IsWanted()) return false;
    const ShadowShape* const shape = data->levels->ShadowShapeOf(level, *vertices);
    // The volume depends on the light, so it is built when the callback receives one. The callback
    // refers to locals of this call and must not be kept after it.
    return shape && frame.shadows.AddShadowCaster(frame, [&](const Vector& light, ShadowVolumes::Volume& out) {
        shape->BuildVolume(*vertices, light, isOnItself, out);
    });
}

void PartArray::AddOutline(const Matrix4& placement, const Vector& eye, std::vector<OutlineEdge>& out) const {
    if (!HasVertices() || !data->levels || data->levels->levels.empty()) return;
    const auto roughest = static_cast<uint32_t>(data->levels->levels.size()) - 1;
    if (const ShadowShape* const shape = data->levels->ShadowShapeOf(roughest, *vertices))
        shape->FindOutline(*vertices, placement, eye, out);
}

bool PartArray::DrawPart(RenderFrame& frame, uint32_t level, const PartDraw& draw) {
    if (!HasVertices() || !data->levels || level >= data->levels->levels.size()) return false;
    bool isGood = true;
    // The batches are gone through twice, opaque ones first, so that those one sees through blend
    // with what is already there.
    for (const bool drawsOpaque : {true, false}) {
        for (DynamicBuffer& batch : data->levels->levels[level].entries) {
            // A material given with the draw replaces that of every batch, and the part's own are
            // not looked at.
            Material* material = draw.material;
            if (!material && batch.id < materials->entries.size()) {
                const RefHandle<MaterialInstance>& instance = materials->entries[batch.id].instance;
                if (instance && instance->Rebuild()) material = instance->Drawn();
            }
            if (!material) {
                // A batch without a material makes the result false, but the others are still
                // drawn.
                isGood = false;
            } else if (IsOpaque(*material) != drawsOpaque) {
                continue;
            } else if (frame.thingParts == (drawsOpaque ? ThingParts::Glass : ThingParts::AllButGlass)) {
                // The batch belongs to the other go. If it is glass, the frame is told that some
                // is left to draw.
                frame.hasLeftGlass |= !drawsOpaque;
            } else {
                isGood &= batch.Draw(*vertices, {.material = *material,
                                                 .pass = draw.pass,
                                                 .color = draw.color,
                                                 .light = draw.light,
                                                 .updatesBounds = draw.updatesBounds,
                                                 .fades = draw.color.a < 1});
            }
        }
    }
    return isGood;
}

// What one sees through, wholly or in places, is in nobody's way.
void PartArray::AddToPick(RenderFrame& frame, uint64_t id) const {
    if (!frame.pick.IsActive() || !HasVertices() || !data->levels || data->levels->levels.empty()) return;
    for (const DynamicBuffer& batch : data->levels->levels.front().entries) {
        if (!batch.indices) continue;
        platform::CullMode cull = platform::CullMode::None;
        // With id 0 only opaque batches without alpha test count, and with the culling they are
        // drawn with. Any other id takes every batch that has indices, from both sides.
        if (id == 0) {
            const Material* const material =
                batch.id < materials->entries.size() && materials->entries[batch.id].instance
                    ? materials->entries[batch.id].instance->Drawn()
                    : nullptr;
            if (!material || material->layers.empty() || !IsOpaque(*material) || material->layers[0].hasAlphaTest)
                continue;
            cull = material->layers[0].cullMode;
        }
        frame.pick.AddGeometry(frame, *vertices, *batch.indices, {.id = id, .part = data->partType}, cull);
    }
}

// --- records and copies ---------------------------------------------------------------------------------------------

bool PartArray::SerializeParts(PackCursor& cursor) {
    // Loading starts from fresh tables, so that data still shared with copies is not overwritten.
    if (cursor.IsUnPacking()) {
        Clear();
        vertices = CreateVertexBuffer();
    }
    if (!vertices || !PackFields(cursor, data->partType, materials->entries, *vertices, orientation)) return false;

    auto count = data->levels ? static_cast<uint32_t>(data->levels->levels.size()) : 0;
    if (!PackCount(cursor, count, 12)) return false;
    if (cursor.IsUnPacking() && count > 0) {
        data->levels = MakeRef<DegradeLevels>();
        // The levels must exist before the loop below fills them in place.
        data->levels->SetCount(count);
    }
    for (uint32_t i = 0; i < count; i++) {
        if (!data->levels->levels[i].Serialize(cursor)) return false;
        for (const DynamicBuffer& batch : data->levels->levels[i].entries) {
            // Indices count from 0: with 100 vertices the highest allowed is 99. The vertices are
            // read before the levels, which makes this test possible.
            if (batch.indices && batch.indices->Count() > 0 && batch.indices->MaxIndex() >= vertices->Count())
                return false;
        }
    }
    // SetCount made the lists while the levels were still empty; now their masks are known.
    if (data->levels) data->levels->RebuildLists();
    return data->polygons.Serialize(cursor, *vertices) &&
           (data->polygons.IsEmpty() || data->tree.Serialize(cursor, BSPTree::Kind::Surface, data->polygons));
}

void PartArray::Clear() {
    vertices.Release();
    orientation = {};
    // A new object instead of an emptied one: copies may still hold the old one, and it lives on
    // for them.
    data = MakeRef<PartData>();
    materials = MakeRef<PartMaterialTable>();
}

// Clear comes first, so the source must be another object. After a false result the copy may be
// half filled.
bool PartArrayCopy::CopyFrom(uint32_t newShareFlags, const PartArray& source) {
    Clear();
    shareFlags = newShareFlags;
    orientation = source.orientation;
    if (shareFlags & Vertices || !source.HasVertices()) {
        vertices = source.vertices;
    } else {
        const VertexBuffer& from = *source.vertices;
        vertices = CreateVertexBuffer();
        if (!vertices->Init(from.Count(), from.Layout().format, from.IsStatic())) return false;
        // Both buffers have the same format, so the bytes can go over in one piece: 100 vertices
        // of 32 bytes are 3200.
        std::memcpy(vertices->LockVertices(0, from.Count()), from.Vertex(0),
                    size_t{from.Count()} * from.Layout().stride);
        vertices->UnlockVertices(true);
    }
    if (shareFlags & Data) {
        data = source.data;
    } else {
        data->partType = source.data->partType;
        // Even with data of its own, the copy shares the levels, so a change to them shows in the
        // source too. Polygons, tree and forced choices stay as Clear made them.
        data->levels = source.data->levels;
    }
    if (shareFlags & Materials) {
        materials = source.materials;
        return true;
    }
    for (const PartMaterial& each : source.materials->entries) {
        // The entry is added even where the source has no instance, since batches find their
        // material by its place in the table.
        PartMaterial& own = materials->entries.emplace_back();
        if (!each.instance) continue;
        // Detach gives up the clone's reference and Adopt takes it over, so the count stays right.
        // The cast relies on Clone making an object of the same class.
        own.instance =
            RefHandle<MaterialInstance>::Adopt(static_cast<MaterialInstance*>(each.instance->Clone().Detach()));
        if (!own.instance) return false;
    }
    return true;
}

void PartArrayCopy::ApplyMaterialModifier(uint32_t kind, const RefHandle<MaterialModifier>& modifier,
                                          const RefHandle<Material>& material) {
    // Shared materials belong to the source as well, and a change would show on everything that
    // uses them. So nothing happens here unless the copy has its own.
    if (!(shareFlags & Materials)) PartArray::ApplyMaterialModifier(kind, modifier, material);
}

void PartArrayCopy::ClearMaterialModifiers() {
    // Held back for the same reason: restoring shared instances would undo what was laid over them
    // elsewhere.
    if (!(shareFlags & Materials)) PartArray::ClearMaterialModifiers();
}
