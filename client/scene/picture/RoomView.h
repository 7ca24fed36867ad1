#pragma once

// Which rooms the viewer sees, and through which openings. From room to room the view becomes as narrow as the doorways
// that it goes through; where it comes out into the open, a part of the land is seen.
//
// Rooms that block the view are not looked through: they tell which others are seen from them, and several of them that
// lie side by side are one place with the openings at its border.

#include <vector>

#include "client/scene/world/DrawList.h"
#include "client/scene/world/WorldCell.h"

class RoomView {
public:
    struct SeenRoom {
        WorldCell* room;
        // How much of it is seen, by the openings that lead there: 1 is all.
        float share;
    };

    // Begins a frame. The view stays there until the frame ends.
    void Begin(const ViewedFrom& from);
    // From the viewer's own room.
    void LookAround(WorldCell& own);
    // Into the rooms of houses that are seen from outside: by the whole view, or through the openings found so far.
    void LookInto(const std::vector<WorldCell*>& houses);

    const std::vector<SeenRoom>& Rooms() const { return rooms; }
    const std::vector<ViewFrustum>& Openings() const { return openings; }
    // Whole, in the axes of the viewer's block.
    const std::vector<Polygon>& Exits() const { return exits; }
    // Some room that is seen wants the land to be drawn.
    bool SeesLand() const { return seesLand || !openings.empty(); }
    // Rooms were left out, for the place shows them no farther than that; and the doorways that would lead there.
    bool HidesFarRooms() const { return hidesFarRooms; }
    const std::vector<Polygon>& ClosedDoorways() const { return closed; }
    // What stands in the rooms.
    void CollectDrawables(DrawList& list) const;

private:
    struct Group {
        std::vector<uint32_t> cells;
        std::vector<Polygon> border;  // in the axes of the viewer's block
        std::vector<WorldCell*> behind;
    };

    void Walk(WorldCell& room, const ViewFrustum& frustum, float share, bool isFirst);
    void WalkThrough(WorldCell& room, const CellPortal& portal, const ViewFrustum& frustum, float share, bool isFirst);
    void WalkBlocked(WorldCell& room, const ViewFrustum& frustum, float share);
    const Group& GroupOf(const WorldCell& room);
    void AddRoom(WorldCell& room, float share);
    void MarkObjects(const WorldCell& room, const ViewFrustum& frustum) const;
    BBox BoundsOf(const WorldCell& room) const;
    bool IsTooFar(const BBox& bounds) const;
    Polygon Seen(const WorldCell& room, const CellPortal& portal) const;
    // What is seen through the opening; the whole frustum where it has too many corners.
    ViewFrustum Narrowed(const ViewFrustum& frustum, const PolygonProjector& opening) const;

    const ViewedFrom* view = nullptr;
    std::vector<SeenRoom> rooms;
    std::vector<ViewFrustum> openings;
    std::vector<Polygon> exits, closed;
    std::vector<Group> groups;
    std::vector<const WorldCell*> path;  // from the viewer to the room that is looked at
    uint32_t visits = 0;
    float reach = -1;  // metres; below 0: as far as one can see
    bool seesLand = false, hidesFarRooms = false;
};
