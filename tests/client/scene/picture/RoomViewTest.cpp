// Who sees which rooms of the small house, and where he sees out of it.

#include "client/data/FetchData.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/picture/RoomView.h"
#include "tests/client/scene/world/SmallWorld.h"
#include "tests/client/scene/world/Somebody.h"

namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAre;

class RoomViewTest : public SmallWorld {
protected:
    // From places in the house's axes; a viewer outdoors looks into all its rooms.
    std::vector<uint32_t> Look(const Vector& from, const Vector& way, uint32_t cell = Hall) {
        viewer = InHouse(from.x, from.y, from.z, cell);
        // The rooms can be asked for only once the house around the viewer is loaded.
        Arrive(viewer);
        Frame eye = viewer.frame;
        eye.SetFacing(way);
        frustum.BuildFromCamera(eye.ToMatrix(), 60, 50, 0.1f);
        view.Begin(from_);
        // Outside is no room, so no indoor cell is found for it and the view begins with both
        // rooms at once instead of with the viewer's own.
        if (WorldCell* const own = GetLoadedIndoorCell(cell)) {
            view.LookAround(*own);
        } else {
            view.LookInto({GetLoadedIndoorCell(Hall), GetLoadedIndoorCell(Chamber)});
        }
        std::vector<uint32_t> rooms;
        for (const RoomView::SeenRoom& seen : view.Rooms())
            rooms.push_back(seen.room->GetCellId());
        return rooms;
    }

    static constexpr Vector North{0, 1, 0}, South{0, -1, 0}, East{1, 0, 0};
    static constexpr uint32_t Outside = Middle | 1;

    Position viewer;
    ViewFrustum frustum;
    // Made once, before Look fills the frustum and the viewer. It has to refer to them, or each
    // look would see with what they held at the start.
    const ViewedFrom from_{frustum, viewer, 1};
    RoomView view;
};

TEST_F(RoomViewTest, GoesThroughDoors) {
    // From here the door between the rooms lies ahead. The next two looks turn elsewhere and find
    // the hall alone, though the chamber is just as near.
    EXPECT_THAT(Look({4.4f, 3, 1.6f}, North), UnorderedElementsAre(Hall, Chamber));
    EXPECT_FALSE(view.SeesLand());
    EXPECT_THAT(Look({1, 3, 1.6f}, East), UnorderedElementsAre(Hall));
    EXPECT_FALSE(view.SeesLand());
    EXPECT_THAT(Look({3.6f, 3, 1.6f}, South), UnorderedElementsAre(Hall));
    // The one opening is the house's door, south of the viewer. Neither look before it met a way
    // out.
    EXPECT_EQ(view.Openings().size(), 1u);
    // Through it one sees what lies before the door, and nothing beside it.
    const Vector door{103.6f, 95, Ground + 1}, beside{96, 95, Ground + 1}, half{0.2f, 0.2f, 0.2f};
    // Both boxes are equally far away and stand 7.6 apart, so only the sides of the opening can
    // tell one from the other.
    EXPECT_NE(view.Openings()[0].ContainsPoints({door - half, door + half}), ViewFrustum::Seen::Nothing);
    EXPECT_EQ(view.Openings()[0].ContainsPoints({beside - half, beside + half}), ViewFrustum::Seen::Nothing);
}

TEST_F(RoomViewTest, ComesInFromOutside) {
    EXPECT_THAT(Look({3.6f, -5, 1.6f}, North, Outside), UnorderedElementsAre(Hall, Chamber));
    // The first step is farther from the wall than the 0.1 that Look gives the frustum, the other
    // two are nearer. The doorway must not be lost as one walks through it.
    for (const float step : {-0.2f, -0.07f, -0.005f})  // nearer than all that is drawn
        EXPECT_THAT(Look({3.6f, step, 1.6f}, North, Outside), UnorderedElementsAre(Hall, Chamber)) << step;
    EXPECT_THAT(Look({3.6f, -5, 1.6f}, South, Outside), IsEmpty());
    EXPECT_THAT(Look({3.6f, 20, 1.6f}, South, Outside), IsEmpty()) << "there is no door on that side";
}

// Through the hall alone one would not see what stands there.
TEST_F(RoomViewTest, ComesInByAllOpeningsOfARoom) {
    // Loads the house first, so that the chamber can be changed before Look is called.
    Arrive(InHouse(1.5f, -5, 1.6f, Outside));
    WorldCell& chamber = *GetLoadedIndoorCell(Chamber);
    // The chamber now has an opening to the outdoors of its own, beside the way that leads through
    // the hall.
    chamber.portals[0].otherCell = CellPortal::Outdoors;
    Somebody thing(InHouse(5, 9, 1, Chamber), {{-0.1f, -0.1f, 0}, {0.1f, 0.1f, 0.2f}});
    DrawEntry entry{&thing};
    chamber.AddObject(entry);
    EXPECT_THAT(Look({1.5f, -5, 1.6f}, North, Outside), UnorderedElementsAre(Hall, Chamber));
    // The frame's number on the entry shows that the view reached the thing itself and not merely
    // its room.
    EXPECT_EQ(entry.seenFrame, from_.frameNumber);
    // The entry and the thing end with this test, while the chamber would still point to them.
    chamber.RemoveObject(entry);
}

TEST_F(RoomViewTest, EndsWhereThePlaceSaysSo) {
    Arrive(InHouse(4, 3));
    // This is the same object that the loaded world uses, so what is changed in it is what the
    // view reads at the next look.
    const auto info = FetchData<LandBlockInfo>(Middle | LandDefs::BlockInfoIndex);
    // Any mode but NoViewDistance would do here: the distance counts only where the mode is not
    // that one.
    info->viewMode = EnumValue{LandBlockInfo::NoViewDistance + 1};
    info->viewDistance = 2;
    EXPECT_THAT(Look({4.4f, 0.5f, 1.6f}, North), UnorderedElementsAre(Hall)) << "one's own room is always seen";
    EXPECT_TRUE(view.HidesFarRooms());
    info->viewDistance = 20;
    EXPECT_THAT(Look({4.4f, 0.5f, 1.6f}, North), UnorderedElementsAre(Hall, Chamber));
    EXPECT_FALSE(view.HidesFarRooms());
}

// Such a room tells what is seen from it, wherever one looks.
TEST_F(RoomViewTest, IsNotLookedThroughWhereRoomsBlockIt) {
    Arrive(InHouse(4, 3));
    WorldCell& hall = *GetLoadedIndoorCell(Hall);
    hall.blocksView = true;
    // The same look found the hall alone in GoesThroughDoors. With blocksView set, the doors in
    // sight no longer decide.
    EXPECT_THAT(Look({1, 3, 1.6f}, East), UnorderedElementsAre(Hall, Chamber)) << "it lies behind the group's border";
    hall.visibleCells = {Chamber};
    EXPECT_THAT(Look({4, 3, 1.6f}, South), UnorderedElementsAre(Hall, Chamber));
    EXPECT_FALSE(view.Openings().empty());
}

TEST_F(RoomViewTest, RoomsKeepTheirLookWithVerticesOfTheirOwn) {
    Arrive(InHouse(4, 3));
    WorldCell& hall = *GetLoadedIndoorCell(Hall);
    // A copy that is the hall's own is chosen first. Taking vertices afterwards must not replace
    // it, or the room would lose its materials.
    ASSERT_TRUE(hall.mesh.SelectKind(PartArrayCopy::Data));  // whose materials are its own
    const PartArrayCopy* const own = hall.mesh.GetObject();
    EXPECT_TRUE(hall.TakeOwnVertices());
    EXPECT_EQ(hall.mesh.GetObject(), own);
    WorldCell& chamber = *GetLoadedIndoorCell(Chamber);
    EXPECT_TRUE(chamber.TakeOwnVertices());
    // The item's vertices are no longer those of the shared entry, so light can be written into
    // them without changing other rooms of the same mesh.
    EXPECT_NE(chamber.mesh.GetItem()->vertices, chamber.mesh.GetEntry()->vertices);
}

}  // namespace
