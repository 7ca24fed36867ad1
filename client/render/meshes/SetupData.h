#pragma once

// How an object is put together: its meshes, which of them moves with which, where each stands in every placement, and
// what others see of its size.

#include <map>
#include <vector>

#include "client/data/DataObject.h"
#include "client/render/meshes/AnimTransform.h"
#include "core/PackFields.h"
#include "core/ids/Enumerations.h"
#include "core/math/Cylinder.h"

class Mesh;

// What a setup consists of. Everything here travels in its record, in this order.
struct SetupFields {
    struct Joint {
        static constexpr int32_t NoParent = -1;
        static constexpr uint32_t Names = enumeration::Bones;  // the enumeration of part ids: what bones are called
        int32_t parent = NoParent;                             // always one in front of it
        uint32_t partId = 0;

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, parent, partId); }
    };
    // The transforms of all parts, each among those of its parent.
    struct PlacementTrack {
        static constexpr uint32_t Rest = 1;  // in which the vertices of skins stand
        uint32_t id = 0;
        std::vector<AnimTransform> keys;

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, id, keys); }
    };
    // Where something can be held or worn.
    struct Location {
        uint32_t key = 0;
        int32_t part = -1;
        AnimTransform placement;

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, key, part, placement); }
    };

    struct DetailDistances {
        float seen = 300;                              // beyond, it is not drawn
        float finest = 1, middle = 8, roughest = 20;   // from where on its detail goes down, is half, and is least
        float halfMaterials = 6, roughMaterials = 12;  // a third of how far away these begin

        bool Serialize(PackCursor& cursor) {
            return PackFields(cursor, seen, finest, middle, roughest, halfMaterials, roughMaterials);
        }
    };

    std::vector<DataID> parts;
    std::vector<Joint> hierarchy;
    std::vector<PlacementTrack> placements;
    std::vector<Location> locationsA, locationsB;
    std::vector<Cylinder> cylinders;
    std::vector<Sphere> spheres;
    float stepUpHeight = 0, stepDownHeight = 0;  // what a body climbs, and comes down without a fall
    uint32_t words[2] = {};                      // nothing heeds these, nor the last one
    Sphere wholeSpheres[2];
    DetailDistances distances[3];  // by the level of detail that the player chooses
    uint32_t lastWord = 0;
    float radius = 0;  // of what stops bodies
    BBox box{{}, {}};

    bool hasMeshes = false;  // that stop bodies
    bool turnsAtOnce = true;
};

class SetupData final : public DataObject, public SetupFields {
public:
    static constexpr uint32_t Type = data_type::SetupData;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    // False when a parent does not stand in front of its part, or the rest placement has not one key for each.
    bool FinishLoad() override;
    void Reset() override;
    bool CopyTo(DataObject& target) const override;

    // For a part that is not there: NoParent, 0, false.
    int32_t GetParentIndex(uint32_t part) const;
    // Or is that part itself.
    bool HangsOn(uint32_t part, uint32_t on) const;
    uint32_t GetPartID(uint32_t part) const { return part < hierarchy.size() ? hierarchy[part].partId : 0; }
    bool HasPartID(uint32_t part, uint32_t id) const { return part < hierarchy.size() && GetPartID(part) == id; }
    // The first part of that id.
    bool FindPartIndex(uint32_t partId, uint32_t& index) const;

    // Null when there is none; of several the last.
    const PlacementTrack* FindPlacementTrack(uint32_t id) const;
    const Location* FindLocationA(uint32_t key) const { return FindLocation(locationsA, key); }
    const Location* FindLocationB(uint32_t key) const { return FindLocation(locationsB, key); }

    // From the axes of the whole thing at rest into those of a part.
    const std::vector<Matrix4>& RestInverses() const { return restInverses; }
    // Fills the box and the radius. False when a mesh cannot be had.
    [[nodiscard]] bool ComputeBounds();

private:
    static const Location* FindLocation(const std::vector<Location>& locations, uint32_t key);
    bool ComputeRestInverses(const PlacementTrack& track);

    std::vector<Matrix4> restInverses;
    std::map<uint32_t, uint32_t> partIndices;
};

// Null when it cannot be had.
RefHandle<Mesh> GetMeshData(DataID id);
