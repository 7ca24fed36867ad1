/*
 * Holds the marks in one list per material, already cut to the ground. CreateDecal collects the
 * triangles, has them clipped and stores the vertices; ExpireAll works out how much of each mark
 * is seen and removes what is over; Draw copies the rest into one shared vertex buffer. Draw
 * relies on the alpha that ExpireAll left behind, and ExpireAll on the `wasDrawn` that Draw set
 * for the marks made for one picture.
 */
#include "client/render/effects/DecalManager.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/effects/EffectOptions.h"
#include "client/render/effects/ParticleEmitter.h"
#include "client/render/frame/RenderFrame.h"
#include "core/GameClock.h"
#include "core/config/OptionTable.h"

// The pointer leads into `lists`, so it holds only until a list is added or removed. A material
// that cannot be fetched gives null and adds no list.
DecalManager::DecalList* DecalManager::ListFor(DataID materialId) {
    const auto existing =
        std::ranges::find_if(lists, [&](const DecalList& each) { return each.material->GetID() == materialId; });
    if (existing != lists.end()) return &*existing;
    RefHandle<MaterialInstance> material = FetchData<MaterialInstance>(materialId);
    return material ? &lists.emplace_back(DecalList{std::move(material), {}}) : nullptr;
}

bool DecalManager::CreateDecal(const Position& position, const DecalRequest& request) {
    const Vector& size = request.size;
    // The sizes are tested this way round so that NaN is refused as well as zero and less; the
    // builder divides by them.
    if (!position.cellId || !ground || !(size.x > 0 && size.y > 0 && size.z > 0) || !IsWanted(request.isForOnePicture))
        return false;
    const Frame& frame = position.frame;
    const Vector& normal = frame.GetUp();
    // Takes out the part along the normal, since the builder needs the two at right angles. A
    // request that points straight along the normal leaves almost nothing, and the frame's right
    // takes its place.
    Vector direction = request.direction - normal * normal.Dot(request.direction);
    direction = direction.Length() < Tolerance ? frame.GetRight() : direction.Normalized();

    found.clear();
    // Half the diagonal is the smallest sphere around the whole box: a size of 3, 4, 12 gives 6.5.
    ground->CollectTriangles(position, size.Length() / 2, found);
    std::vector<DecalVertex> piece = decal_builder::Project({frame.origin, normal, direction, size}, found);
    // The list is sought only once there is a piece to put in it, so bare ground fetches no
    // material and leaves no empty list.
    DecalList* const list = piece.empty() ? nullptr : ListFor(request.materialId);
    if (!list) return false;
    list->decals.push_back({.birth = GameClock::GameTime(),
                            .lifetime = request.lifetime,
                            .isForOnePicture = request.isForOnePicture != 0,
                            .cellId = position.cellId,
                            .color = request.color,
                            .vertices = std::move(piece)});
    return true;
}

// Whoever asks anew for every picture has asked the player himself.
bool DecalManager::IsWanted(bool isForOnePicture) {
    return isForOnePicture || IsEffectWanted(OptionNamed("DecalEffects"));
}

// Fades in over a tenth of the lifetime but at most 0.25 s, and out over a fifth but at most 1 s.
// With a lifetime of 10, an age of 9.5 gives 0.5. The first test also keeps a lifetime of 0 from
// being divided by.
float DecalManager::AlphaAt(double age, double lifetime) {
    if (!(age < lifetime)) return 0;
    const double in = age / std::min(0.1 * lifetime, 0.25), out = (lifetime - age) / std::min(0.2 * lifetime, 1.0);
    return static_cast<float>(std::clamp(in, 0.0, 1.0) * std::min(out, 1.0));
}

void DecalManager::ExpireAll() {
    const double now = GameClock::GameTime();
    for (DecalList& list : lists) {
        std::erase_if(list.decals, [now](Decal& each) {
            // Gone after one drawing, or once the clock has moved on, so that a mark whose list
            // was not drawn does not pile up.
            if (each.isForOnePicture) return each.wasDrawn || now > each.birth;
            each.alpha = AlphaAt(now - each.birth, each.lifetime);
            return !(now - each.birth < each.lifetime);
        });
    }
    std::erase_if(lists, [](const DecalList& list) { return list.decals.empty(); });
}

uint32_t DecalManager::Count() const {
    size_t count = 0;
    for (const DecalList& list : lists)
        count += list.decals.size();
    return static_cast<uint32_t>(count);
}

void DecalManager::Draw(RenderFrame& frame) {
    RenderDevice* const device = RenderDevice::Get();
    if (!device || lists.empty()) return;
    if (vertices.Count() == 0 && !vertices.Init(MostVertices, ParticleVertex::Format, false)) return;
    constexpr uint32_t overTheGround = 4;
    device->SetZBias(overTheGround);
    frame.SetWorldMatrixAsIs({});
    for (DecalList& list : lists)
        DrawList(frame, list);
    device->SetZBias(0);
}

void DecalManager::DrawList(RenderFrame& frame, DecalList& list) {
    if (!list.material->Rebuild()) return;
    uint32_t used = 0;
    ParticleVertex* room = nullptr;
    // Draws what has been written and starts again at the front of the buffer. MostVertices is a
    // multiple of three and so is the vertex count of each mark, so a full buffer never splits a
    // triangle.
    const auto flush = [&] {
        if (!room) return;
        vertices.UnlockVertices(false);
        if (used) (void)vertices.DrawRange(0, used / 3, {.material = *list.material->Drawn()});
        used = 0;
        room = nullptr;
    };
    for (Decal& decal : list.decals) {
        decal.wasDrawn = true;
        if (!IsWanted(decal.isForOnePicture)) continue;
        RGBAColor color = decal.color;
        color.a *= decal.alpha;
        const uint32_t packed = PackClamped(color);
        // The vertices are measured from the block of the mark's own cell; this brings them into
        // the viewer's block.
        const Vector offset = LandDefs::BlockOffset(frame.Viewer().cellId, decal.cellId);
        for (size_t i = 0; i < decal.vertices.size(); i++) {
            if (used == MostVertices) flush();
            if (!room) room = reinterpret_cast<ParticleVertex*>(vertices.LockVertices(0, MostVertices));
            const DecalVertex& from = decal.vertices[i];
            room[used++] = {from.place + offset, from.normal, packed, from.u, from.v};
        }
    }
    flush();
}
