#pragma once

// What a body asks of the object whose body it is, and tells it. Bodies without an owner, like the things in the sky,
// do with the answers that stand here.

#include "client/scene/world/ICellMember.h"
#include "core/math/Heading.h"
#include "core/math/Plane.h"
#include "core/math/Position.h"

class AnimationEffectQueue;
struct AppliedAppearanceKey;

class IBodyOwner {
public:
    virtual InstanceID GetID() const { return InstanceID::Null; }
    virtual bool IsPlayer() const { return false; }

    // --- where it is, and how it moves ---
    virtual const Position& GetPosition() const = 0;
    virtual CellBase* GetCell() const { return nullptr; }
    // What is out of the world sounds no more.
    virtual bool IsHeard() const { return true; }
    virtual Vector GetScale() const { return {1, 1, 1}; }
    virtual Vector GetVelocity() const { return {}; }
    virtual Vector GetReportedVelocity() const { return {}; }  // in its own axes, as the next two
    virtual Vector GetLocalVelocity() const { return {}; }
    virtual Vector GetOmega() const { return {}; }  // degrees a second
    virtual Vector GetForward() const { return {}; }
    virtual Heading GetHeading() const { return {}; }

    // --- what it stands on, or in ---
    virtual bool HasContact() const { return false; }
    virtual bool IsOnSlope() const { return false; }
    virtual Plane GetContactPlane() const { return {}; }
    virtual bool GetGroundDistance(float& out) const { return out = 0, false; }
    virtual bool HasWater() const { return false; }
    virtual float GetSubmergeDepth() const { return 0; }

    // --- what its movements bring about ---
    // Null for who heeds no effects.
    virtual AnimationEffectQueue* GetHookQueue() { return nullptr; }
    // The outcome of a movement that was asked for under this number.
    virtual void ReportMotionStatus(uint32_t /*request*/, uint32_t /*status*/) {}
    virtual void SetSourceID(InstanceID /*source*/) {}
    virtual void ClearSource() {}
    virtual void ResetMovement(double /*a*/, double /*b*/) {}

    // --- what the player's own movements do to him and to his view ---
    // Keys do not move him meanwhile.
    virtual void BeginPlayerControl() {}
    virtual void EndPlayerControl() {}
    virtual void CameraReset() {}
    virtual void CameraMove1(float /*seconds*/, float /*fadeTime*/) {}
    virtual void CameraMove2(float /*seconds*/, float /*fadeTime*/) {}
    virtual bool IsFocusTargetValid(InstanceID /*target*/, uint32_t /*part*/) const { return false; }
    virtual void CameraFocus(InstanceID /*target*/, uint32_t /*fromHook*/, uint32_t /*atHook*/, float /*seconds*/,
                             float /*transition*/) {}

    // --- what hangs on it, and how it looks ---
    virtual bool ActivateParts(uint32_t /*holdingPoint*/) { return false; }
    virtual bool DeactivateParts(uint32_t /*holdingPoint*/) { return false; }
    virtual void AnimateChildren(float /*value*/, float /*seconds*/) {}
    virtual void AnimateChildrenParameter(uint32_t /*id*/, float /*value*/, float /*seconds*/) {}
    virtual void AddAppliedLayer(uint32_t /*part*/, const AppliedAppearanceKey& /*layer*/) {}
    virtual void RemoveAppliedLayer(uint32_t /*part*/, const AppliedAppearanceKey& /*layer*/) {}

protected:
    ~IBodyOwner() = default;
};
