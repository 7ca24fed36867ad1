// People who walk about at random around every door of the made world, in and out, and push against what they meet. Who
// falls and falls has found a hole that nothing closes: it is told where he stood last.

#include <cstdio>
#include <random>

#include "client/data/FetchData.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/world/WorldCell.h"
#include "tools/show/Verb.h"
#include "tools/show/world/Tour.h"

namespace {

class Roamers {
public:
    bool Open(const char* data) { return tour.Open(data, 1); }

    // Visits every block of the land for doors before the first walk. The answer is 1 once a
    // single walk ended in a fall and 0 otherwise, and Roam passes it on as its own result.
    int Run(int walks) {
        for (int32_t x = 0; x < LandDefs::BlocksX(); x++) {
            for (int32_t y = 0; y < LandDefs::BlocksY(); y++)
                FindDoors(static_cast<uint32_t>(x << LandDefs::BlockXShift | y) << LandDefs::BlockShift);
        }
        int falls = 0;
        for (const Vector& door : doors) {
            for (int i = 0; i < walks; i++)
                falls += FallsOnWalk(door);
        }
        std::printf("%zu doors, %d walks from each; %d ended in a fall\n", doors.size(), walks, falls);
        return falls > 0;
    }

private:
    // Places in front of them.
    void FindDoors(uint32_t block) {
        const auto info = FetchData<LandBlockInfo>(block | LandDefs::BlockInfoIndex);
        if (!info) return;
        for (const uint32_t id : info->cellIds) {
            // Cells listed here that belong to another block are left to that block's own turn, so
            // no door is walked twice for it.
            const auto room = LandDefs::SameBlock(id, block) ? FetchReadyData<WorldCell>(id) : RefHandle<WorldCell>();
            if (!room) continue;
            for (const CellPortal& portal : room->portals) {
                const std::vector<Vector>& corners = portal.opening->Corners();
                // The middle of the opening's first edge, moved 1.2 along the plane's normal,
                // still in the room's own coordinates.
                const Vector middle = (corners[0] + corners[1]) * 0.5f - portal.opening->plane.normal * 1.2f;
                const Position place(id, Frame(room->position.frame.LocalToGlobal(middle), {}));
                // Dropping the height matters: ArriveAt looks for a room only at heights above 0,
                // so he starts on the ground and not in the cell behind the door.
                if (portal.otherCell == CellPortal::Outdoors) doors.push_back(tour.Seen(place).Horizontal());
            }
        }
    }

    bool FallsOnWalk(const Vector& from) {
        // Each step is three frames of a sixtieth of a second. A goal thus lasts 25 steps or 1.25
        // s, a walk 50 s, and ten falling steps in a row, half a second, count as endless.
        constexpr int Steps = 1000, StepsOfAWay = 25, Endless = 10;
        constexpr float Fast = 15;  // nobody does so who jumps, or swims
        if (!tour.ArriveAt(from)) return false;
        const auto stray = [this] { return static_cast<float>(random() % 1600) / 100 - 8; };
        Vector goal, stood;
        int falling = 0;
        for (int i = 0; i < Steps && falling < Endless; i++) {
            const Vector at = tour.Seen(tour.Person().GetPosition());
            if (i % StepsOfAWay == 0) goal = at + Vector{stray(), stray(), 0};
            tour.WalkTowards(goal);
            const bool isOutdoors =
                LandDefs::IsOutdoor(tour.Person().GetPosition().cellId);  // there are shafts in mines
            falling = tour.Person().GetVelocity().z > -Fast || !isOutdoors ? 0 : falling + 1;
            // Taken before this step's movement and kept while he falls, so it is the last place
            // from which he was not yet falling.
            if (falling == 0) stood = at;
        }
        if (falling == Endless) std::printf("somebody fell who stood at %.1f %.1f %.1f\n", stood.x, stood.y, stood.z);
        return falling == Endless;
    }

    Tour tour;
    std::vector<Vector> doors;
    // The fixed seed makes runs repeatable. Its state runs on from walk to walk, so walks from one
    // door differ.
    std::mt19937 random{1};
};

int Roam(Verb::Arguments arguments) {
    const int walks = arguments.size() == 2 ? std::atoi(arguments[1]) : 0;
    if (walks <= 0) return Verb::Misused;
    Roamers roamers;
    return roamers.Open(arguments[0]) ? roamers.Run(walks) : 1;
}

const Verb roam("roam", "DATA WALKS: people walk about around every door; tells where one falls out of the world",
                Roam);

}  // namespace
