#pragma once

// A request to play a motion on an object: which, how fast, with which effects, and what concerns the camera meanwhile.
// Members whose use is not told here travel with the request, for whoever asks for them.

#include "client/data/DataID.h"
#include "core/FlatTable.h"
#include "core/InstanceID.h"
#include "core/PresentMembers.h"
#include "core/math/Vector.h"

class BehaviorParams : public PackObj {
public:
    BehaviorParams() = default;
    explicit BehaviorParams(uint32_t wantedMotion) : motion(wantedMotion) {}

    uint32_t motion = 0;
    float speed = 1;
    uint32_t style = 0;        // that it takes with it; 0 for none
    uint32_t repeatCount = 1;  // a cyclic motion is complete after so many cycles
    DataID effectScript = 0;
    uint32_t effect = 0;  // lasts as long as the motion
    InstanceID subject = InstanceID::Null;
    InstanceID focusTarget = InstanceID::Null;  // what the camera looks at
    uint32_t focusPart = 0;
    uint32_t clearsTarget = 0;  // when it stops, as a subject does
    uint32_t word56 = 0;        // nothing heeds it, nor the table
    FlatTable<uint32_t, uint32_t> extra{32};
    Vector offset;
    // Switches: 0 is off.
    uint32_t reportAtFadeOut = 0;
    uint32_t clearable = 0;  // it ends when its player moves it
    uint32_t cameraMove1 = 0;
    uint32_t cameraMove2 = 0;
    uint32_t cameraFixedRate = 0;
    uint32_t cameraReset = 0;
    uint32_t fadeParts = 0;
    uint32_t movesCarried = 0;  // those whom it carries do the same
    uint32_t hold = 0;          // its player cannot move it meanwhile
    uint32_t listed = 1;
    uint32_t refusal = 0;        // a reason for which its script may refuse it
    uint32_t notCounted = 0;     // does not hold its layer open
    uint32_t resetMovement = 0;  // afterwards it is gone
    uint32_t requestId = 0;      // under which the outcome is told, if it is not 0

    bool IsSet() const { return motion != 0; }
    uint32_t GetRequestId() const { return requestId; }
    uint32_t ComputeChangeFlags() const;
    // When reading, members that the bytes lack stay as they are. A speed or offset that is no number is refused.
    bool Serialize(PackCursor& cursor) override;

    template <class Each>
    static void Members(Each each);
};

using BehaviorList = std::vector<BehaviorParams>;

template <class Each>
void BehaviorParams::Members(Each each) {
    each("motion", 0x1, &BehaviorParams::motion);
    each("speed", 0x4, &BehaviorParams::speed);
    each("style", 0x2, &BehaviorParams::style);
    each("repeat_count", 0x10, &BehaviorParams::repeatCount);
    each("effect_script", 0x1000, &BehaviorParams::effectScript);
    each("effect", 0x100000, &BehaviorParams::effect);
    each("subject", 0x2000, &BehaviorParams::subject);
    each("focus_target", 0x200000, &BehaviorParams::focusTarget);
    each("focus_part", 0x200000, &BehaviorParams::focusPart);
    each("clears_target", 0x10000, &BehaviorParams::clearsTarget);
    each("word_56", 0x10000, &BehaviorParams::word56);
    each("extra", 0x10000, &BehaviorParams::extra);
    each("offset", 0x4000, &BehaviorParams::offset);
    each("report_at_fade_out", 0x8, &BehaviorParams::reportAtFadeOut);
    each("clearable", 0x20, &BehaviorParams::clearable);
    each("camera_move_1", 0x80, &BehaviorParams::cameraMove1);
    each("camera_move_2", 0x40, &BehaviorParams::cameraMove2);
    each("camera_fixed_rate", 0x40000, &BehaviorParams::cameraFixedRate);
    each("camera_reset", 0x80000, &BehaviorParams::cameraReset);
    each("fade_parts", 0x100, &BehaviorParams::fadeParts);
    each("moves_carried", 0x400, &BehaviorParams::movesCarried);
    each("hold", 0x800, &BehaviorParams::hold);
    each("listed", 0x200, &BehaviorParams::listed);
    each("not_counted", 0x20000, &BehaviorParams::notCounted);
    each("reset_movement", 0x8000, &BehaviorParams::resetMovement);
    each("refusal", 0x800000, &BehaviorParams::refusal);
    each("request_id", 0x400000, &BehaviorParams::requestId);
}
