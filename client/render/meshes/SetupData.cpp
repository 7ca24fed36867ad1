/*
 * Reads and writes the record of an object made of parts, and builds two tables from it: the
 * inverses of the rest transforms, and the first index of each part id. FinishLoad checks the
 * joints and must run after these fields change, since FindPartIndex and RestInverses answer from
 * its tables. Because parents stand in front of their parts, one forward pass is enough to build
 * the transforms.
 */
#include "client/render/meshes/SetupData.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/render/meshes/Mesh.h"

static const DataClass setupData(SetupData::Type, NewDataObject<SetupData>);

RefHandle<Mesh> GetMeshData(DataID id) {
    return FetchData<Mesh>(id);
}

bool SetupData::Serialize(PackCursor& cursor) {
    constexpr uint32_t turns = 1 << 2, meshes = 1 << 3;
    // PackFields serves both reading and writing, so the bits are put together before it and taken
    // apart after it: 4 is turnsAtOnce, 8 is hasMeshes, 12 is both. On failure the two bools keep
    // their values.
    uint32_t flags = (turnsAtOnce ? turns : 0) | (hasMeshes ? meshes : 0);
    if (!DataObject::Serialize(cursor) ||
        !PackFields(cursor, flags, parts, hierarchy, placements, locationsA, locationsB, cylinders, spheres,
                    stepUpHeight, stepDownHeight, words, wholeSpheres, distances, lastWord, radius, box)) {
        return false;
    }
    turnsAtOnce = flags & turns;
    hasMeshes = flags & meshes;
    return true;
}

void SetupData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const DataID each : parts)
        out.Add(each);
}

bool SetupData::FinishLoad() {
    partIndices.clear();
    for (uint32_t i = 0; i < hierarchy.size(); i++) {
        const int32_t parent = hierarchy[i].parent;
        // Part 0 can only have NoParent, since even 0 is refused there.
        if (parent < Joint::NoParent || parent >= static_cast<int32_t>(i)) return false;
        // try_emplace keeps the first index when an id comes twice.
        partIndices.try_emplace(hierarchy[i].partId, i);
    }
    const PlacementTrack* const rest = FindPlacementTrack(PlacementTrack::Rest);
    return !rest || ComputeRestInverses(*rest);
}

bool SetupData::ComputeRestInverses(const PlacementTrack& track) {
    if (track.keys.size() != hierarchy.size()) return false;
    std::vector<Matrix4> rest(hierarchy.size());
    restInverses.resize(hierarchy.size());
    for (size_t i = 0; i < rest.size(); i++) {
        track.keys[i].Apply(rest[i], true);
        const int32_t parent = hierarchy[i].parent;
        // The parent's matrix is already complete here, because its index is smaller.
        if (parent != Joint::NoParent) rest[i] = rest[i] * rest[static_cast<size_t>(parent)];
        restInverses[i].Invert(rest[i]);
    }
    return true;
}

void SetupData::Reset() {
    static_cast<SetupFields&>(*this) = {};
    restInverses.clear();
    partIndices.clear();
}

bool SetupData::CopyTo(DataObject& target) const {
    auto& other = static_cast<SetupData&>(target);
    // The cast does not check, so `target` must be a SetupData. The derived tables are not copied;
    // FinishLoad builds them again.
    static_cast<SetupFields&>(other) = *this;
    return other.FinishLoad();
}

int32_t SetupData::GetParentIndex(uint32_t part) const {
    return part < hierarchy.size() ? hierarchy[part].parent : Joint::NoParent;
}

bool SetupData::HangsOn(uint32_t part, uint32_t on) const {
    // Indices shrink on the way up, so the climb can stop at or below `on`. With the parents -1,
    // 0, 1, 0, part 2 goes to 1 and then 0, so it hangs on 0, while part 3 goes straight to 0 and
    // misses 1.
    while (part > on && GetParentIndex(part) != Joint::NoParent)
        part = static_cast<uint32_t>(GetParentIndex(part));
    return part == on;
}

bool SetupData::FindPartIndex(uint32_t partId, uint32_t& index) const {
    const auto found = partIndices.find(partId);
    if (found == partIndices.end()) return false;
    index = found->second;
    return true;
}

const SetupData::PlacementTrack* SetupData::FindPlacementTrack(uint32_t id) const {
    const auto found =
        std::find_if(placements.rbegin(), placements.rend(), [id](const auto& each) { return each.id == id; });
    return found == placements.rend() ? nullptr : &*found;
}

const SetupData::Location* SetupData::FindLocation(const std::vector<Location>& locations, uint32_t key) {
    const auto found =
        std::find_if(locations.rbegin(), locations.rend(), [key](const auto& each) { return each.key == key; });
    return found == locations.rend() ? nullptr : &*found;
}

bool SetupData::ComputeBounds() {
    std::vector<RefHandle<Mesh>> meshes;
    for (const DataID each : parts) {
        // All meshes are fetched before one is measured, so a missing one leaves box and radius as
        // they were.
        meshes.push_back(GetMeshData(each));
        if (!meshes.back()) return false;
    }
    for (const RefHandle<Mesh>& each : meshes) {
        BBox own;
        if (!each->GetPolygonBounds(own)) continue;
        hasMeshes = true;
        own.AddTo(box);
        radius = std::max(radius, each->GetRadius());
    }
    return true;
}
