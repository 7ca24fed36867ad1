/*
 * Fills a database in memory with two movement descriptions, so that movers can be tested without
 * the game's files. Constructing Descriptions sets the measures and size of the land and stores
 * both records under the IDs Person and Bird. A test keeps the object alive beside its movers and
 * names one of the IDs when it makes them.
 */
#pragma once

// What those can do who move in these tests.

#include "client/qualities/motion/MIDesc.h"
#include "core/ids/MotionStates.h"
#include "core/math/LandDefs.h"
#include "tests/support/MemoryDatabase.h"
#include "tests/support/Records.h"

constexpr DataID Person = 0x32000001, Bird = 0x32000002;

class Descriptions {
public:
    Descriptions() {
        EXPECT_TRUE(LandDefs::SetMeasures({}) &&
                    LandDefs::SetWorldSize(LandDefs::MaxBlocksPerSide, LandDefs::MaxBlocksPerSide));
        MIDesc person;
        person.wadingDepth = 0.1f;
        person.swimmingDepth = 0.75f;
        using Values = MotionValues;
        AddState(person, motion_state::Ground,
                 {{Values::SpeedAhead, 4.6f},
                  {Values::SpeedBack, 2.2f},
                  {Values::SpeedAside, 3},
                  {Values::AccelerationAhead, 16},
                  {Values::AccelerationBack, 16},
                  {Values::AccelerationAside, 16},
                  {Values::BrakingAhead, 8},
                  {Values::BrakingBack, 16},
                  {Values::BrakingAside, 16},
                  {Values::TurnStanding, 150},
                  {Values::TurnRunning, 100},
                  {Values::AccelerationTurn, 1500},
                  {Values::BrakingTurn, 1500},
                  {Values::JumpSpeed, 4.3f}});
        AddState(person, motion_state::Air,
                 {{Values::BrakingAhead, 0}, {Values::BrakingBack, 0}, {Values::BrakingAside, 0}});
        database.Put(Person, person);
        MIDesc bird;
        AddState(bird, motion_state::Air,
                 {{Values::SpeedUp, 2}, {Values::AccelerationUp, 4}, {Values::HoverHeight, 3}, {Values::Lift, 0}});
        // Record 0 is the one that AddState has just appended for the air, so this must come after
        // it.
        bird.records[0].base.SetPulled(0);
        // On the ground the bird uses its air record too; no second one is made.
        bird.index.Set({motion_state::Peace, motion_state::Ground}, 0);
        database.Put(Bird, bird);
    }

private:
    static void AddState(MIDesc& desc, uint32_t mode, std::initializer_list<std::pair<uint32_t, float>> values) {
        for (MotionValues& record = desc.records.emplace_back().base; const auto& [number, value] : values)
            EXPECT_TRUE(record.SetValue(number, value));
        // The state points to the record by number, and the one just appended is the last.
        desc.index.Insert({motion_state::Peace, mode}, static_cast<uint32_t>(desc.records.size()) - 1);
    }

    MemoryDatabase database;
};
