#pragma once

// An object in the world that flies at something: what its missile controller asks of it, and tells it.

#include "client/objects/motion/MissileController.h"

class WorldObject;

class ObjectFlight final : public IMissile {
public:
    explicit ObjectFlight(WorldObject& flying) : object(flying), controller(*this) {}

    MissileController& Controller() { return controller; }
    bool IsFlying() const { return controller.IsFlying(); }
    // Until then, nothing else moves it.
    bool HasEnded() const { return hasEnded; }

    [[nodiscard]] MissileResult Start(const MissileParameters& how, const MissileTargetingParameters& whereTo) {
        return controller.Start(how, whereTo);
    }
    // It flies already, from there and as fast.
    void GoOn(const Position& place, const Vector& velocity, const MissileTarget& target);
    void Step(float seconds, Frame& way);

    IMover& AsMover() override;
    bool IsInWorld() const override;
    const Vector& GetGravity() const override;
    Vector GetWind() const override;
    bool FindPoint(const MissileTargetingParameters::ObjectPoint& point, Position& place,
                   Vector& velocity) const override;
    void OnMissileEvent(MissileEvent event) override;
    void OnFlightEnd(InstanceID launcher) override;

private:
    WorldObject& object;
    MissileController controller;
    bool hasEnded = false;
};
