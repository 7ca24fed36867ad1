#pragma once

// The rooms of things (RoomPlan.h) as cells of the land, wherever such a thing stands: what can be seen from each,
// which corners of its walls every lamp reaches, and where sun and sky shine in through doors and windows.

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "client/render/meshes/CellMesh.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/land/LightInfo.h"
#include "client/scene/world/WorldCell.h"
#include "tools/datamaker/kinds/meshes/RoomPlan.h"

class DataMaker;

// Somebody who lives there: he is not of the things that stand still.
void SetMovement(EntityDesc& entity, DataID movement);

// What stands on one block, as far as something does.
struct Standing {
    LandBlockInfo info;
    LightInfo lights;
    std::vector<std::unique_ptr<WorldCell>> cells;
};
// By the id of the block, without its lower half.
using StandingByBlock = std::map<uint32_t, Standing>;

// All rooms of one source, as far as they are the same in every place.
class RoomSet {
public:
    [[nodiscard]] bool Read(DataMaker& maker, const std::string& source);
    // Calls `visit` with each door that leads out: the middle of its threshold, and the way out of it, where the rooms
    // stand.
    void ForWaysOut(
        const Frame& frame,
        const std::function<void(const std::string& room, const Vector& threshold, const Vector& out)>& visit) const;
    // The cell id names the block where the thing stands. False, after telling it, when there is no room for more
    // cells.
    [[nodiscard]] bool Place(DataMaker& maker, const Position& place, StandingByBlock& standing) const;

private:
    using Indices = std::vector<uint16_t>;
    struct Corner {
        Vector place, normal;
        Vector ahead;  // a little in front of it, and within the room, however rough the wall is
    };

    bool IsClear(const Vector& from, const Vector& to) const;
    bool SeesSun(const Corner& corner, const Vector& towards) const;
    void FindSeen();
    void FindSources();
    void AddSource(const Light& light, uint32_t room, float stopsBefore);
    void AddCell(DataMaker& maker, const Position& place, uint32_t index, uint32_t firstCell, Standing& there) const;
    void AddLights(const Position& place, uint32_t firstCell, LightInfo& lights) const;

    RoomPlan plan;
    std::vector<RefHandle<CellMesh>> meshes;
    std::vector<std::vector<Corner>> corners;
    std::vector<std::vector<uint32_t>> seen;  // other rooms, by room
    // A lamp, or an opening that lets in the sky's light; where it is, and the corners that it reaches, by room.
    struct Source {
        Light light;
        uint32_t room;
        std::vector<Indices> corners;
    };
    std::vector<Source> sources;
};
