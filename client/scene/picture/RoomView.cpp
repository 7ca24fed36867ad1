/*
 * Finds the rooms in view by walking from portal to portal, with a frustum that is cut down to
 * each opening it passes. The walk starts in the viewer's own room or at the outer doors of
 * houses, and gathers rooms, openings to the land and doorways that are too far away. Objects in
 * view are marked with the frame's number on the way, and CollectDrawables later turns these marks
 * into lists. Begin has to come first in a frame, and LookAround before LookInto, which goes by
 * the rooms and openings found so far.
 */
#include "client/scene/picture/RoomView.h"

#include <algorithm>

#include "client/data/FetchData.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/world/LoadedWorld.h"

namespace {

// Both the distance from a doorway's plane at which the viewer counts as standing in it and the
// near distance for the narrowed frustum.
constexpr float Near = 0.05f;
constexpr uint32_t MostVisits = 2000;  // of rooms that are open to one another on all sides

Polygon PolygonOf(const PolygonProjector& projected) {
    Polygon polygon;
    polygon.SetCorners(0, projected.Points());
    return polygon;
}

}  // namespace

void RoomView::Begin(const ViewedFrom& from) {
    view = &from;
    rooms.clear();
    openings.clear();
    exits.clear();
    closed.clear();
    groups.clear();
    path.clear();
    visits = 0;
    // No limit holds until LookAround reads one from the block of the viewer's room, so a viewer
    // outside sees into houses without it.
    reach = -1;
    seesLand = hidesFarRooms = false;
}

void RoomView::LookAround(WorldCell& own) {
    const DataID infoId = (own.GetCellId() & LandDefs::BlockMask) | LandDefs::BlockInfoIndex;
    const auto info = FetchData<LandBlockInfo>(infoId);
    const bool isLimited = info && info->viewMode != EnumValue{LandBlockInfo::NoViewDistance};
    reach = isLimited ? info->viewDistance : -1;
    // The first room is exempt from the tests of frustum and distance: the viewer is in it,
    // however far away its corners are.
    Walk(own, view->frustum, 1, true);
}

void RoomView::LookInto(const std::vector<WorldCell*>& houses) {
    const bool isOutside = rooms.empty();  // and may be about to come in
    // A copy, because the walks below add to `openings` while this list is still being gone
    // through.
    const std::vector<ViewFrustum> through = isOutside ? std::vector{view->frustum} : openings;
    for (WorldCell* const house : houses) {
        for (const ViewFrustum& frustum : through) {
            if (frustum.ContainsPoints(BoundsOf(*house)) == ViewFrustum::Seen::Nothing) continue;
            for (const CellPortal& portal : house->portals) {
                if (portal.otherCell != CellPortal::Outdoors || !portal.opening) continue;
                const Polygon opening = Seen(*house, portal);
                PolygonProjector clipped;
                // They face into the house, so who is outside stands behind them.
                if (opening.plane.Distance(frustum.Eye()) > 0 || !frustum.PolygonVisible(opening, clipped, !isOutside))
                    continue;
                // Each visible door begins a walk of its own. A house seen through two doors is
                // walked twice, and AddRoom sums the shares.
                Walk(*house, Narrowed(frustum, clipped), 1, false);
            }
        }
    }
}

// --- from room to room ----------------------------------------------------------------------------------------------

BBox RoomView::BoundsOf(const WorldCell& room) const {
    // A room's bounds are in the axes of its block, so the offset between the blocks is enough to
    // bring them into the viewer's.
    const Vector offset = LandDefs::BlockOffset(view->viewer.cellId, room.GetCellId());
    return {room.bounds.min + offset, room.bounds.max + offset};
}

bool RoomView::IsTooFar(const BBox& bounds) const {
    if (reach < 0) return false;
    // The three bits of `corner` choose the larger or smaller side on each axis: 5, binary 101, is
    // the largest x, the smallest y and the largest z. One corner within reach is enough to keep
    // the room.
    for (int corner = 0; corner < 8; corner++) {
        const Vector place{corner & 1 ? bounds.max.x : bounds.min.x, corner & 2 ? bounds.max.y : bounds.min.y,
                           corner & 4 ? bounds.max.z : bounds.min.z};
        if ((place - view->viewer.frame.origin).Length() < reach) return false;
    }
    return true;
}

// The portal must have an opening; callers check that first. Its corners are in the room's axes,
// so unlike the bounds they go through the room's frame before the offset is added.
Polygon RoomView::Seen(const WorldCell& room, const CellPortal& portal) const {
    const Vector offset = LandDefs::BlockOffset(view->viewer.cellId, room.GetCellId());
    std::vector<Vector> corners;
    for (const Vector& corner : portal.opening->Corners())
        corners.push_back(room.position.frame.LocalToGlobal(corner) + offset);
    Polygon seen;
    seen.SetCorners(0, std::move(corners));
    return seen;
}

ViewFrustum RoomView::Narrowed(const ViewFrustum& frustum, const PolygonProjector& opening) const {
    ViewFrustum narrowed;
    // Who stands in the doorway itself sees everything behind it.
    const Polygon polygon = PolygonOf(opening);
    // Measured to the plane of the doorway. So close to it, the opening no longer gives a usable
    // cone, and the frustum stays as wide as it was.
    const bool stands = std::fabs(polygon.plane.Distance(frustum.Eye())) < Near;
    return !stands && narrowed.ClipToVantor(frustum, polygon, Near) ? narrowed : frustum;
}

void RoomView::AddRoom(WorldCell& room, float share) {
    // A room reached in several ways is listed once, and its shares are added: 0.3 through one
    // door and 0.2 through another make 0.5. The sum is not capped here.
    const auto known = std::ranges::find(rooms, &room, &SeenRoom::room);
    if (known == rooms.end()) {
        rooms.push_back({&room, share});
    } else {
        known->share += share;
    }
    seesLand |= room.needsOutside;
}

void RoomView::MarkObjects(const WorldCell& room, const ViewFrustum& frustum) const {
    for (const auto* const list : {&room.StaticObjects(), &room.DynamicObjects()}) {
        for (DrawEntry* const entry : *list) {
            // One hit in this frame is enough. The room may be walked again with another frustum,
            // which can add marks but takes none away.
            if (entry->seenFrame == view->frameNumber) continue;
            BBox box = entry->object->GetScaledBox(), seen;
            box.Scale({2, 2, 2});  // it may move out of it before it is drawn
            seen.SetFromTransformedBox(box, entry->object->GetWorldPosition(), view->viewer);
            if (frustum.ContainsPoints(seen) != ViewFrustum::Seen::Nothing) entry->seenFrame = view->frameNumber;
        }
    }
}

void RoomView::Walk(WorldCell& room, const ViewFrustum& frustum, float share, bool isFirst) {
    // Rooms on the current path are not entered again, which stops walks in a circle, yet a room
    // may be reached anew by another way. Calls that are turned back count as visits too.
    if (visits++ > MostVisits || std::ranges::find(path, &room) != path.end()) return;
    const BBox bounds = BoundsOf(room);
    if (!isFirst && frustum.ContainsPoints(bounds) == ViewFrustum::Seen::Nothing) return;
    // Comes after the test of the frustum, so `hidesFarRooms` tells of rooms that would otherwise
    // be in view.
    if (!isFirst && IsTooFar(bounds)) {
        hidesFarRooms = true;
        return;
    }
    // Returns are allowed only above this line; below it, the push must be matched by the pop at
    // the end.
    path.push_back(&room);
    AddRoom(room, share);
    MarkObjects(room, frustum);
    if (room.blocksView) {
        WalkBlocked(room, frustum, share);
    } else {
        for (const CellPortal& portal : room.portals)
            WalkThrough(room, portal, frustum, share, isFirst);
    }
    path.pop_back();
}

void RoomView::WalkThrough(WorldCell& room, const CellPortal& portal, const ViewFrustum& frustum, float share,
                           bool isFirst) {
    if (!portal.opening) return;
    WorldCell* const other = portal.otherCell ? GetLoadedIndoorCell(portal.otherCell) : nullptr;
    // Skips portals to rooms that are not loaded. From here on, a null `other` means the open
    // land.
    if (portal.otherCell && !other) return;
    // A room that blocks the view is entered without testing or narrowing by the doorway.
    if (other && other->blocksView) return Walk(*other, frustum, share, false);

    const Polygon opening = Seen(room, portal);
    PolygonProjector clipped;
    if (!frustum.PolygonVisible(opening, clipped, !isFirst)) return;
    const ViewFrustum narrowed = Narrowed(frustum, clipped);
    if (!other) {
        // Both lists grow together, here and in WalkBlocked, so an opening and its exit have the
        // same index. The first is the narrowed view, the second the whole doorway.
        openings.push_back(narrowed);
        exits.push_back(opening);
        return;
    }
    // Noted here because Walk, which turns back at a room out of reach, does not know the doorway.
    if (IsTooFar(BoundsOf(*other))) closed.push_back(opening);
    PolygonProjector whole;
    whole.Set(opening);
    const float area = whole.Area();
    // The share is that of this doorway, not multiplied by the one before: if 1 of 4 square metres
    // is visible, the next room gets 0.25. An opening without area gives 0.
    Walk(*other, narrowed, area > 0 ? std::min(clipped.Area() / area, 1.0f) : 0, false);
}

// --- rooms that block the view --------------------------------------------------------------------------------------

const RoomView::Group& RoomView::GroupOf(const WorldCell& room) {
    // Groups are kept for the frame, so any member finds the same one. They cannot outlive it,
    // since their borders are in the axes of the viewer's block.
    const auto holds = [&room](const Group& group) {
        return std::ranges::find(group.cells, room.GetCellId()) != group.cells.end();
    };
    const auto known = std::ranges::find_if(groups, holds);
    if (known != groups.end()) return *known;

    Group& group = groups.emplace_back();
    group.cells.push_back(room.GetCellId());
    // The list grows while it is gone through: neighbours that also block the view are appended
    // and have their own turn later. Hence the index, which stays valid when the vector moves.
    for (size_t i = 0; i < group.cells.size(); i++) {
        const WorldCell* const member = GetLoadedIndoorCell(group.cells[i]);
        // A member that is not loaded counts as having no portals.
        for (const CellPortal& portal : member ? member->portals : std::vector<CellPortal>()) {
            if (!portal.opening) continue;
            WorldCell* const other = portal.otherCell ? GetLoadedIndoorCell(portal.otherCell) : nullptr;
            if (other && other->blocksView) {
                if (std::ranges::find(group.cells, portal.otherCell) == group.cells.end())
                    group.cells.push_back(portal.otherCell);
                continue;
            }
            // Only openings to the land form the border. Loaded rooms that do not block the view
            // are gathered as `behind` and walked from there.
            if (!portal.otherCell) group.border.push_back(Seen(*member, portal));
            if (other) group.behind.push_back(other);
        }
    }
    return group;
}

void RoomView::WalkBlocked(WorldCell& room, const ViewFrustum& frustum, float share) {
    const size_t own = path.size();
    for (const uint32_t id : room.visibleCells) {
        WorldCell* const other = GetLoadedIndoorCell(id);
        if (!other || std::ranges::find(path, other) != path.end()) continue;
        // Put on the path even if it proves too far, so that the walks into the rooms behind do
        // not enter it again. The resize at the end takes all of these off together.
        path.push_back(other);
        if (IsTooFar(BoundsOf(*other))) {
            hidesFarRooms = true;
            continue;
        }
        AddRoom(*other, share);
        MarkObjects(*other, frustum);
    }
    // A copy, because the walks below may come to another group, and adding that one can move the
    // vector that holds them.
    const Group group = GroupOf(room);
    for (const Polygon& border : group.border) {
        PolygonProjector whole;
        whole.Set(border);
        openings.push_back(Narrowed(frustum, whole));
        exits.push_back(border);
    }
    // These go on with the whole frustum and the share of this room, not narrowed by the doorways
    // between.
    for (WorldCell* const behind : group.behind)
        Walk(*behind, frustum, share, false);
    path.resize(own);
}

// --- what stands there ----------------------------------------------------------------------------------------------

void RoomView::CollectDrawables(DrawList& list) const {
    // An object can be listed in more than one room but must be drawn once.
    std::vector<const IWorldObject*> known;
    for (const SeenRoom& seen : rooms) {
        for (const auto* const entries : {&seen.room->StaticObjects(), &seen.room->DynamicObjects()}) {
            for (const DrawEntry* const entry : *entries) {
                IWorldObject& object = *entry->object;
                const Position& place = object.GetWorldPosition();
                // The land draws what stands on it, also where that reaches into a house.
                if (object.IsAttached() || object.IsHidden() || LandDefs::IsOutdoor(place.cellId)) continue;
                // UpdateViewDistance has to run before GetViewDistance is read below; where it
                // returns false the object is left out.
                if (std::ranges::find(known, &object) != known.end() || !object.UpdateViewDistance(view->viewer))
                    continue;
                const bool isSeen = entry->seenFrame == view->frameNumber || list.drawsEverything;
                // An object outside the view still goes into the list of effects while it has
                // active ones.
                if (!isSeen && !object.HasActiveEffects()) continue;
                known.push_back(&object);
                (isSeen ? list.objects : list.effects)
                    .push_back({place.cellId, &object, object.GetViewDistance(), true, 1});
            }
        }
    }
}
