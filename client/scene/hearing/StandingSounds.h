#pragma once

// Things that sound where they stand: a wheel in its river, fires, a smith at work. They were put beside what they
// belong to, on the land and in rooms. Some go on and on; the others are heard again and again, with a rest in between.

#include <memory>
#include <set>
#include <vector>

#include "client/scene/land/EntityGroupDesc.h"
#include "client/sound/IPositionSource.h"

class SoundSystem;

class StandingSounds {
public:
    explicit StandingSounds(SoundSystem& system) : sound(system) {}

    // The listener has come to another place, or another time. What is not added again fades away, and what is silent
    // at that time.
    void Begin(const Position& listener, std::set<DataID> silentSounds = {});
    // What stands in a cell or on a block; muffled, when there are walls in between.
    void Add(const EntityGroupDesc& group, uint32_t cellId, bool isMuffled);
    // Once a frame.
    void Update();
    void Clear() { things.clear(); }

private:
    class Thing final : public IPositionSource {
    public:
        Thing(SoundSystem& system, DataID soundId, const Position& where);
        Thing(const Thing&) = delete;
        Thing& operator=(const Thing&) = delete;
        ~Thing() override;

        bool Is(DataID soundId, const Position& where) const;
        // False when it may go.
        bool Update(double now);
        Position GetFollowPosition() const override { return place; }

        float volume = 0;  // 0: out of earshot

    private:
        SoundSystem& sound;
        const DataID id;
        const Position place;
        uint32_t handle = 0, fading = 0;
        double begun = 0, nextTime = 0;
    };

    SoundSystem& sound;
    Position ear;
    std::set<DataID> silent;
    std::vector<std::unique_ptr<Thing>> things;
};
