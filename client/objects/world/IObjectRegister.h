#pragma once

// What objects in the world ask of the register that knows them all, and tell it. Ids that it does not know are fine:
// it does nothing then, or answers that there is nothing. So does what stands here, for a world in which nobody is
// known.

#include "client/data/DataID.h"
#include "core/InstanceID.h"
#include "core/math/Position.h"

class VisualObjectCache;
class WorldObject;

class IObjectRegister {
public:
    virtual WorldObject* FindWorldObject(InstanceID /*id*/) { return nullptr; }
    virtual InstanceID PlayerID() const { return InstanceID::Null; }
    // Who makes their bodies; without him they have none.
    virtual VisualObjectCache* Bodies() { return nullptr; }

    // How far objects are drawn from their last step, 0, to the next, 1. The player has steps of his own.
    virtual float StepFraction(bool /*isPlayer*/) const { return 1; }

    // --- where it is ---
    // It came into this cell; 0 for none.
    virtual void OnCellChange(InstanceID /*id*/, uint32_t /*cellId*/) {}
    // It tries to enter again as soon as the cell is loaded. False for who does not wait: the player, and what is
    // carried.
    virtual bool WaitForCell(InstanceID /*id*/, uint32_t /*cellId*/) { return false; }
    // It is in the world again: it waits for no cell, and does not expire.
    virtual void ReturnToWorld(InstanceID /*id*/) {}

    // The server has sent the player there: his view goes along at once, and he enters when everything around is
    // loaded.
    virtual void OnPlayerPut(const Position& /*place*/) {}

    // --- when it goes ---
    // With all that it carries, unless it comes back in time.
    virtual void ScheduleExpiry(InstanceID /*id*/) {}
    virtual void CancelExpiry(InstanceID /*id*/) {}
    virtual void RemoveSoon(InstanceID /*id*/) {}
    // After `delay` seconds; 0: when it has faded.
    virtual void FadeAndRemove(InstanceID /*id*/, double /*fade*/, double /*delay*/) {}

    // --- objects that the server does not know ---
    // Null when there is no such thing. It goes by itself after `lifetime` seconds, if that is not 0.
    virtual WorldObject* CreateLocalObject(DataID /*source*/, double /*lifetime*/) { return nullptr; }

protected:
    ~IObjectRegister() = default;
};
