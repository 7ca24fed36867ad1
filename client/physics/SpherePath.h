#pragma once

// Where a moving body is during a move: where it began, where the last good step left it (`current`), and the place
// that is being tried (`check`). The body is one sphere or two, the lower one first.
//
// Global spheres are where the body would be at the check position, in the coordinates of that position's block. For
// each thing that the body is held against, they are taken into that thing's own axes (`local`).

#include "client/physics/CollisionCell.h"
#include "core/math/Position.h"
#include "core/math/Sphere.h"

class Polygon;

enum class PlacementMode { Moving = 0, Placed = 1, Placing = 2 };
enum class BackOffMode { Slide = 0, StepUp = 1 };

// The body as a tree or a mesh sees it.
struct LocalPath {
    Position position;      // of the thing's axes
    Vector scale{1, 1, 1};  // of the thing
    Sphere spheres[2];
    Vector previous[2];  // their centres at the current position
    Vector up{0, 0, 1};
    Vector lowPoint;

    Vector Movement(int sphere) const { return spheres[sphere].center - previous[sphere]; }
    Vector ToGlobalVec(const Vector& v) const { return position.LocalToGlobalVec(v.ScaledBy(scale)); }
    // Normals stay at right angles to what they belong to.
    Vector ToGlobalNormal(const Vector& normal) const;
    // As it is seen from the block of another position.
    Plane ToGlobalPlane(const Plane& plane, const Position& to) const;
};

class SpherePath {
public:
    static constexpr int MostSpheres = 2;

    // The body.
    int sphereCount = 0;
    Sphere spheres[MostSpheres];
    Vector lowPoint;

    CollisionCell* beginCell = nullptr;
    Position begin;
    Position end;
    bool isBeginMissing = false;
    CollisionCell* currentCell = nullptr;
    Position current;

    // The place that is tried.
    CollisionCell* checkCell = nullptr;
    Position check;
    Sphere globalSpheres[MostSpheres];
    Vector globalLowPoint;
    bool isCellArrayValid = false;
    Vector globalOffset;  // of the step
    LocalPath local;

    // How the answers are meant.
    PlacementMode placementMode = PlacementMode::Moving;
    bool isSteppingDown = false;
    bool isSteppingUp = false;
    bool isCheckingWalkable = false;
    bool collides = false;      // something was hit in the air: it is measured what the body comes to lie on
    bool detectsOnly = false;   // the obstacle that is asked does not block
    bool hitsInterior = false;  // the body reaches into a room
    bool checksBuilding = false;
    float walkableLimit = 0;  // the least z of a normal to stand on
    float remaining = 1;      // of the way down, or of the step
    float stepDownDistance = 0;
    Vector stepUpNormal;

    // A polygon was touched in passing; it is looked after once nothing else is in the way.
    bool isBackOffPending = false;
    BackOffMode backOffMode = BackOffMode::Slide;
    Vector backOffNormal;
    bool retriesPlacement = true;

    // The ground that the body came to stand on last, in that thing's axes.
    struct {
        const Polygon* polygon = nullptr;
        Sphere sphere;
        LocalPath frame;
    } walkable;

    // No mode but moving, and nothing that was met before.
    void BeginStep();
    // The check position and everything that goes with it.
    void SetCheckPos(const Position& position, CollisionCell* cell);
    void AddOffsetToCheckPos(const Vector& offset);
    // Spheres alone; without an offset they are made anew from the check position.
    void Translate(const Vector* offset);
    // The same place, as it is seen from that cell's block.
    void SetCheckCellId(uint32_t cellId);
    // The point by which the body lies in one cell or another.
    const Vector& CheckPoint() const { return globalSpheres[0].center; }
    // The centre at the current position, as it is seen from the check position's block.
    Vector PreviousCenter(int sphere) const { return check.LocalToGlobal(current, spheres[sphere].center); }
    Vector Movement(int sphere) const { return globalSpheres[sphere].center - PreviousCenter(sphere); }

    void SaveBackup() { backup = {checkCell, check}; }
    void RestoreBackup() { SetCheckPos(Position(backup.position), backup.cell); }

    // For a thing that stands at a position and is scaled.
    void UpdateGlobalSpheres(const Position& position, const Vector& scale);

    void SetCollide(const Vector& normal);
    void SetBackOff(BackOffMode mode, const Vector& normal);
    void SetWalkable(const Sphere& sphere, const Polygon& polygon);
    // Whether the ground still lies under half of the body.
    bool CheckWalkablePolygon() const;

private:
    struct {
        CollisionCell* cell = nullptr;
        Position position;
    } backup;
};
