#pragma once

// Whom an object passes through, what it touches, and what that does to it.
//
// A contact begins with the first step that meets the other, and ends when no step has met it for a second. What the
// object touches may push it. The ground under it, and what it falls on, count as well. Whoever decides for the object
// hears of all that in profiles: each tells what is new since the last one.

#include <array>

#include "client/physics/CollisionParameters.h"
#include "client/qualities/motion/CollisionProfile.h"
#include "client/scene/body/IMotionController.h"
#include "core/FlatTable.h"
#include "core/math/Plane.h"

class PropertyCollection;
class WorldObject;

class CollisionTracker : public PackObj {
public:
    // As every physical object begins.
    explicit CollisionTracker(WorldObject& object);

    // --- whom it passes through ---
    const CollisionParameters& Parameters() const { return parameters; }
    // Only the parts that the flags of `told` name. Who is passed through now is so until he is left.
    void SetParameters(const CollisionParameters& told);
    void FillParameters(CollisionParameters& out) const;
    // By its name, until it is left.
    void AddObject(InstanceID id) { (void)parameters.AddObjectToList(id); }
    // The fastest that it moves by itself: ahead, and up. A fall that is no faster is not worth telling.
    void SetOwnSpeeds(float ahead, float up) { parameters.speedAhead = ahead, parameters.speedUp = up; }

    // --- what a step has met ---
    void BeginStep();
    void RecordContact(WorldObject& other);
    void SetEnvironmentContact(const Vector& normal, const Vector& velocity);
    // Of what it stands on, and of what it stands in; 0 for none.
    void SetGround(const Plane* ground, DataID groundMaterial, DataID waterMaterial);
    void EndStep();

    // --- what came of that ---
    // `ends` tells of all contacts as if they were over; `forgets` lets them go as well. False when there is nothing to
    // tell.
    [[nodiscard]] bool ProduceProfile(CollisionProfile& out, bool ends = false, bool forgets = false);
    // The other has lost it; the next profile tells.
    void ForgetContact(InstanceID id);
    // What the object is told to be, or the place where it stands, has changed.
    void RefreshObjectProperties() { hasOwnChanged = true; }
    bool IsSettled() const { return contacts.IsEmpty() && watched.IsEmpty(); }

    // What all together do to an object that moves in this way (motion_state).
    struct Push {
        bool lifts = false;  // nothing else moves it
        Vector velocity, acceleration;
    };
    Push SumInfluences(uint32_t mode) const;
    bool IsPushed() const { return !influences.IsEmpty(); }

    bool Serialize(PackCursor& cursor) override;

private:
    using Properties = std::vector<CollideProperty>;

    // Pairs of a velocity and an acceleration: always, and for each way to move.
    struct Influence {
        static constexpr size_t Count = 10;

        uint32_t lifts = 0;
        std::array<Vector, Count> vectors;

        bool Serialize(PackCursor& cursor) { return PackFields(cursor, lifts, vectors); }
    };
    // Of the ground, or of the water.
    struct Material {
        DataID current = 0, loaded = 0;
        Properties properties;
        uint32_t key = IMotionController::NoGroundKey;
    };

    bool IsOver(double lastSeen) const;
    void Watch(WorldObject& other);
    void AddInfluence(const WorldObject& other, const WatchedPropertySet& set);
    void ReportContacts(CollisionProfile& out, bool ends, bool forgets);
    void ReportWatched(CollisionProfile& out, bool ends, bool forgets);
    void ReportGround(CollisionProfile& out);
    void ReportMaterial(Material& material, Properties& out);
    void ReportAllAsGone(Properties& properties, Properties& out);
    // What `told` lacks is marked as gone.
    void Merge(Properties& properties, const PropertyCollection& told);
    void ApplyGroundKey();

    WorldObject& owner;
    EtherealPhysicsType baseKinds, stepKinds;  // kinds that it passes through: always, and since the last step
    CollisionParameters parameters;
    FlatTable<InstanceID, ContactRecord> contacts;
    // By the numbers of objects: what stands in the land has no ids.
    FlatTable<uint32_t, WatchedPropertySet> watched;
    FlatTable<uint32_t, Influence> influences;
    uint32_t hasMetEnvironment = 0;
    Vector environmentNormal;
    float environmentSpeed = 0;
    uint32_t hasGround = 0;
    std::array<float, 4> ground{};
    uint32_t wasGroundReported = 0;
    Material water, floor;
    uint32_t hasOwnChanged = 0;
    Properties ownProperties;
    uint32_t isSettled = 1;
    uint32_t appliedKey = IMotionController::NoGroundKey;
    double stepTime = 0;  // game time
    uint32_t lastNumber = 0;
};
