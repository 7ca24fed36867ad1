/*
 * Gives a MissileController its body and surroundings, and notes what it reports. In each step the
 * controller updates first, then turns the body's velocity into a way, which is added to the place
 * without looking for obstacles. Events, the launcher at the end and the nearest approach stay in
 * public fields.
 */
#pragma once

// Something that flies over a flat ground, and hits whoever it comes near.

#include "client/objects/motion/MissileController.h"
#include "tests/client/objects/motion/PlainMover.h"

class PlainMissile final : public IMissile {
public:
    PlainMissile(PlainMover::Place& home, InstanceID id, DataID description) : body(home, id, description) {}

    MissileController& Flight() { return controller; }
    const Position& GetPosition() const { return body.position; }
    void Put(const Position& place) { body.position = place; }
    float Speed() const { return controller.GetLastVelocity().Length(); }

    MissileResult Step(float dt) {
        const MissileResult result = controller.Update();
        Frame way;
        controller.Integrate(body.GetVelocity(), dt, way);
        const Vector before = body.position.frame.origin;
        body.position.frame.origin += way.origin;
        if (controller.GetTarget().isValid) nearest = std::min(nearest, DistanceOn(before, way.origin));
        return result;
    }

    IMover& AsMover() override { return body; }
    bool IsInWorld() const override { return true; }
    const Vector& GetGravity() const override { return gravity; }
    Vector GetWind() const override { return wind; }
    bool FindPoint(const MissileTargetingParameters::ObjectPoint& point, Position& place,
                   Vector& velocity) const override {
        // When nobody is found, place and velocity are left as they were.
        const IMover* const found = body.FindMover(point.object);
        if (!found) return false;
        place = found->GetPosition();
        place.frame.origin.z += found->GetHeight() * point.height;
        place.TranslateLocal(point.offset);
        velocity = found->GetVelocity();
        return true;
    }
    void OnMissileEvent(MissileEvent event) override { events.push_back(event); }
    void OnFlightEnd(InstanceID launcher) override { owner = launcher; }

    std::vector<MissileEvent> events;
    std::optional<InstanceID> owner;  // at the end
    Vector gravity{0, 0, -9.8f}, wind;
    float nearest = FLT_MAX;  // so near it came to its target

private:
    // Measures to the nearest point of the step, so a target passed between two steps counts. From
    // 0 by (0, 4, 0) with the aim at (1, 3, 0) the share is 12 / 16, and the distance 1. The
    // tolerance prevents dividing by zero when it stands still.
    float DistanceOn(const Vector& from, const Vector& way) const {
        const Vector aim = controller.GetTarget().aim.frame.origin - from;
        const float share = std::clamp(aim.Dot(way) / std::max(way.LengthSquared(), SquaredTolerance), 0.0f, 1.0f);
        return (aim - way * share).Length();
    }

    PlainMover body;
    // Declared last, so all it can reach through this object is built before it.
    MissileController controller{*this};
};
