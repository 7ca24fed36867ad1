/*
 * Gives a body and an endless movement to those things of the land and its rooms that name one.
 * Each update drops the figures whose home is gone, makes new ones from what the homes report, and
 * then lets each enter the world if it has not yet, and move on. All share one time step, taken
 * from the game clock.
 */
#include "client/scene/picture/StandingFigures.h"

#include <algorithm>
#include <utility>

#include "client/anim/AnimBlender.h"
#include "client/anim/AnimatedFigure.h"
#include "client/anim/SkeletonPose.h"
#include "client/data/FetchData.h"
#include "client/scene/world/SetupObject.h"
#include "core/GameClock.h"
#include "core/ids/MotionStates.h"
#include "core/ids/Properties.h"

class StandingFigures::Figure final : public AnimatedFigure {
public:
    Figure(uint32_t newHome, const EntityDesc& desc, RefHandle<AnimData> newMovement)
        : home(newHome), place(desc.frame), movement(std::move(newMovement)), object(SetupObject::Create(desc)) {
        if (!object) return;
        object->SetDynamic(true);
        pose.SetSetup(FetchData<SetupData>(object->Setup().GetID()));
        const uint32_t modes[] = {static_cast<uint32_t>(AnimBlender::Mode::Fill)};
        blender.Setup(modes, pose.Count());
        // Only the fraction counts as the start within the movement: a place at 10.3 and 5.4 gives
        // 15.7, and so 0.7.
        phase = place.origin.x + place.origin.y;  // neighbours do not breathe together
        phase -= std::floor(phase);
        const BBox box = object->GetScaledBox();
        size = std::max(box.min.Length(), box.max.Length());
    }

    uint32_t Home() const { return home; }

    // Whatever became of the ground, he stands on it.
    void Stand() {
        // Tried again in every update until the cell is there. On the land the cell is found anew
        // from the place, because the home names only the block.
        Position there(home, place);
        if (!object || object->IsInWorld() || (Homes::IsBlock(home) && !there.AdjustToOutside())) return;
        if (CellBase* const cell = GetCell(there.cellId)) object->EnterWorld(*cell, there.frame);
    }

    void Move(float seconds) {
        constexpr float SeenFrom = 50;  // sizes away
        // The first pose is made at any distance, so that nobody is left without one. After that a
        // figure of size 2 rests when it is farther than 100 away, and its phase waits with it.
        if (!object || (isPosed && object->GetViewDistance() > SeenFrom * size)) return;
        isPosed = true;
        parameters.Update(seconds);
        const float duration = movement->GetDuration(context);
        // The phase counts whole rounds: 0.25 seconds of a movement of 2 add 0.125. Without a
        // duration it stays where it is, which also avoids dividing by zero.
        if (duration > 0) phase += seconds / duration;
        blender.BeginFrame();
        blender.AddToLayer(context, 0, 1, phase, *movement);
        PoseSum sum = pose.BeginBlend();
        blender.Evaluate(*this, sum);
        pose.EndBlend(0);
        object->SetBones(pose.SkinMatrices());
    }

    Position GetPosition() const override { return object ? object->GetPosition() : Position(); }
    bool HasContact() const override { return true; }
    Plane GetContactPlane() const override { return {{0, 0, 1}, 0}; }

private:
    const uint32_t home;
    const Frame place;
    const RefHandle<AnimData> movement;
    MotionContext context{*this, 1, motion_state::Ground, true};
    AnimBlender blender;
    SkeletonPose pose;
    std::unique_ptr<SetupObject> object;
    float phase = 0;
    float size = 0;
    bool isPosed = false;
};

// Defined here, where Figure is complete: the pointers in the list need that to delete it.
StandingFigures::StandingFigures() = default;
StandingFigures::~StandingFigures() = default;

void StandingFigures::Clear() {
    figures.clear();
    homes.Clear();
}

void StandingFigures::Update(const LandscapeGrid& land) {
    std::erase_if(figures, [&land](const auto& each) { return !Homes::IsThere(land, each->Home()); });
    homes.Update(land, [this](uint32_t home, const EntityDesc& entity) {
        DataIDValue id{};
        auto movement = entity.GetProperty(property::Movement, id) ? FetchData<AnimData>(static_cast<DataID>(id))
                                                                   : RefHandle<AnimData>();
        // Only things with a movement become figures, so Move can use it without asking.
        if (movement) figures.push_back(std::make_unique<Figure>(home, entity, std::move(movement)));
    });
    constexpr double Longest = 0.25;
    const double now = GameClock::GameTime();
    // A long pause, or the first update, counts as a quarter of a second at most, and a clock set
    // back as none.
    const auto seconds = static_cast<float>(std::clamp(now - std::exchange(updated, now), 0.0, Longest));
    for (const auto& each : figures) {
        each->Stand();
        each->Move(seconds);
    }
}
