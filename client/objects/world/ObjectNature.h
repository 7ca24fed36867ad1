/*
 * Keeps three words of bits for one object: what it is told to be, its inner state with the
 * updates it asks for, and how it is to be seen. The public setters change their flag and tell
 * nobody; where others must hear of it, WorldObject wraps the protected SetFlag, as for Hidden and
 * NoDetection. Requests for updates go through SetUpdate, which looks at the Static flag first, so
 * that flag has to be settled before them.
 */
#pragma once

// What an object in the world is told to be and what it asks for, as flags and bits (ObjectFlags.h). Where others have
// to hear of a change, the object sets it itself.

#include "client/data/DataID.h"
#include "client/objects/world/ObjectFlags.h"

// What a game object's properties say of its thing in the world.
struct WorldCreation {
    DataID source = 0;
    uint32_t flags = 0x20C;  // object_flag
    uint32_t value = 0;      // nothing heeds it, nor the factors
    float scale = 1;
    float factors[3] = {0.95f, 0.005f, 1};
};

class ObjectNature {
public:
    // --- what it is told to be ---
    uint32_t GetObjectFlags() const { return objectFlags; }
    // One common bit is enough, so a mask of several flags asks whether any of them is set.
    // TestStateFlags, in contrast, wants them all.
    bool Has(uint32_t flag) const { return objectFlags & flag; }

    bool IsStatic() const { return Has(object_flag::Static); }
    bool IsNotStatic() const { return !IsStatic(); }
    bool IsSimulated() const { return Has(object_flag::Simulated); }
    bool HasNoDetection() const { return Has(object_flag::NoDetection); }
    bool HasGravity() const { return Has(object_flag::Gravity); }
    bool HasPolygons() const { return Has(object_flag::HasPolygons); }
    bool StopsOnContact() const { return Has(object_flag::StopOnContact); }
    bool FacesMovement() const { return Has(object_flag::FaceMovement); }
    bool IsFrozen() const { return Has(object_flag::Frozen); }
    bool IsAnimationPaused() const { return Has(object_flag::AnimationPaused); }
    bool HasFlag04() const { return Has(object_flag::ReportsContacts); }
    bool HasFlag08() const { return Has(object_flag::Quiet); }
    // On a static object this flag is stored but does not count: SetFlag40(true) leaves the answer
    // false until Static is cleared.
    bool HasFlag40() const { return Has(object_flag::Flag40) && !IsStatic(); }
    bool HasFlag100() const { return Has(object_flag::Flag100); }
    bool HasFlag400() const { return Has(object_flag::Flag400); }
    bool HasFlag4000() const { return Has(object_flag::Flag4000); }
    bool HasFlag8000() const { return Has(object_flag::StaysOnGround); }
    bool HasFlag10000000() const { return Has(object_flag::CountsAsInWorld); }

    void SetSimulated(bool on) { SetFlag(object_flag::Simulated, on); }
    void SetGravity(bool on) { SetFlag(object_flag::Gravity, on); }
    void SetStopOnContact(bool on) { SetFlag(object_flag::StopOnContact, on); }
    void SetFaceMovement(bool on) { SetFlag(object_flag::FaceMovement, on); }
    void SetFrozen(bool on) { SetFlag(object_flag::Frozen, on); }
    void SetAnimationPaused(bool on) { SetFlag(object_flag::AnimationPaused, on); }
    void SetIgnoreContactPlane(bool on) { SetFlag(object_flag::IgnoreContactPlane, on); }
    void SetFlag04(bool on) { SetFlag(object_flag::ReportsContacts, on); }
    void SetFlag08(bool on) { SetFlag(object_flag::Quiet, on); }
    void SetFlag20(bool on) { SetFlag(object_flag::Flag20, on); }
    void SetFlag40(bool on) { SetFlag(object_flag::Flag40, on); }
    void SetFlag100(bool on) { SetFlag(object_flag::Flag100, on); }
    void SetFlag400(bool on) { SetFlag(object_flag::Flag400, on); }
    void SetFlag8000(bool on) { SetFlag(object_flag::StaysOnGround, on); }
    void SetFlag100000(bool on) { SetFlag(object_flag::DrawnB, on); }
    void SetFlag10000000(bool on) { SetFlag(object_flag::CountsAsInWorld, on); }

    // --- how it is to be seen (seen_flag) ---
    bool TestStateFlags(uint32_t mask) const { return (stateFlags & mask) == mask; }
    // Bits outside the mask keep their values. With 0101 stored and the mask 0011, on gives 0111
    // and off gives 0100.
    void SetStateFlags(uint32_t mask, bool on) { stateFlags = on ? stateFlags | mask : stateFlags & ~mask; }

    // --- which updates it asks for; false for what is static ---
    bool SetUpdateAnimation(bool on) { return SetUpdate(state_bit::WantsAnimationUpdate, on); }
    bool SetUpdateContacts(bool on) { return SetUpdate(state_bit::WantsContactUpdate, on); }
    bool WantsMotionUpdate() const { return Is(state_bit::WantsMotionUpdate); }
    bool WantsAnimationUpdate() const { return Is(state_bit::WantsAnimationUpdate); }
    bool WantsContactUpdate() const { return Is(state_bit::WantsContactUpdate); }
    bool WantsAnyUpdate() const { return Is(state_bit::WantsAnyUpdate); }
    bool WantsNoUpdate() const { return !WantsAnyUpdate(); }

protected:
    bool Is(uint32_t bit) const { return stateBits & bit; }
    // Changes the bit without asking whether the object is static; requests for updates belong in
    // SetUpdate, which does ask.
    void SetState(uint32_t bit, bool on) { stateBits = on ? stateBits | bit : stateBits & ~bit; }
    void SetFlag(uint32_t flag, bool on) { objectFlags = on ? objectFlags | flag : objectFlags & ~flag; }
    // The answer says whether the request was taken, not what the bit is now: switching off on a
    // moving object also gives true. A static object keeps the bit as it was, even when asked to
    // switch it off.
    bool SetUpdate(uint32_t bit, bool on) {
        if (!IsStatic()) SetState(bit, on);
        return !IsStatic();
    }

    // This word is given out whole by GetObjectFlags and replaced nearly whole by
    // WorldObject::SetObjectFlags, so inner state belongs in stateBits, where such a change does
    // not reach it.
    uint32_t objectFlags = object_flag::Initial;
    uint32_t stateBits = state_bit::Initial;
    uint32_t stateFlags = seen_flag::Initial;
};
