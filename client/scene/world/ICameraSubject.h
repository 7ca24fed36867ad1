#pragma once

// An object, as a camera sees it that follows it, looks at it or looks out of it.

#include "core/math/Position.h"

// Where somebody looks, as his player wishes.
struct Gaze {
    bool wanders = true;
    bool followsCamera = true;
    bool followsSelection = true;
};

class ICameraSubject {
public:
    virtual const Position& GetWorldPosition() const = 0;  // where it is drawn
    virtual Vector GetVelocity() const = 0;
    virtual float GetHeight() const = 0;
    virtual float GetRadius() const = 0;
    virtual float GetSizeFactor() const { return 1; }
    virtual bool IsFighting() const { return false; }
    // Where a certain part of it is now, like its head; `beside` is in that part's axes. False when it has none.
    virtual bool FindHook(uint32_t /*kind*/, const Vector& /*beside*/, Position& /*out*/) const { return false; }

    // How much of it is drawn, from 0 to 1: a camera that comes too near would see it from inside. One that looks out
    // of its eyes sees it without its head.
    virtual void SetPresence(float /*share*/, bool /*isSeenByItself*/) {}
    virtual void SetGaze(const Gaze& /*gaze*/) {}

protected:
    ~ICameraSubject() = default;
};
