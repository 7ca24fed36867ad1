#pragma once

// Decides from where the player sees his character: how far off and at what angle, out of its eyes, or from high above
// like a map. His keys, his mouse and his options change that; events in the game add their effects (CameraEffectStack)
// and may have him look elsewhere for a while (CameraRig).
//
// All of it goes by time, and keys and mouse count from the end of the last frame on. So the camera takes the same way
// however many frames there are.

#include <memory>

#include "client/scene/camera/CameraEffectStack.h"
#include "client/scene/camera/CameraRig.h"
#include "client/scene/world/ICameraSubject.h"
#include "core/config/Preferences.h"

class CameraManager final : private PreferenceListener {
public:
    // There is one at a time.
    CameraManager();
    CameraManager(const CameraManager&) = delete;
    CameraManager& operator=(const CameraManager&) = delete;
    ~CameraManager();

    // Null when there is none.
    static CameraManager* Get() { return current; }

    // --- whom it follows ---
    void SetTarget(InstanceID object);
    InstanceID Target() const { return rig.OwnTarget(); }
    // Follows nobody any more, and sees as in the beginning.
    void Reset();

    // --- what happens in the game ---
    // Looks at a thing, or out of one, for so many seconds (CameraRig).
    void LookAt(InstanceID object, float hold, float transition) { rig.SetLookAt({object}, hold, transition); }
    void LookFrom(InstanceID object, float hold, float transition) { rig.SetLookFrom({object}, hold, transition); }
    // Out of it, whither it looks itself.
    void ViewFrom(InstanceID object, float hold, float transition);
    // Of one thing, from a certain part of it at another. One without such parts is looked at as a whole, but not by
    // who sees out of his own eyes.
    void LookFromAndAt(InstanceID object, uint32_t fromHook, uint32_t atHook, float hold, float transition);
    // At a part of its own target, or out of one, that is there for this. Nothing when he has none.
    void LookAtAnchor(float hold, float transition);
    void LookFromAnchor(float hold, float transition);
    void ReturnToTarget();
    // Effects of an event, and looks at its source. Nothing without such settings.
    void ApplySettings(DataID settings, float scale, InstanceID source);
    void ClearEffects() { effects.Clear(); }

    // --- the player's ways to see ---
    void SetFreeLook(bool on);  // the mouse turns the view, and not the character
    void SetFirstPerson(bool on);
    void SetOverhead(bool on);
    bool IsFreeLook() const { return isFreeLook; }
    bool IsFirstPerson() const { return isFirstPerson; }
    bool IsOverhead() const { return isOverhead; }
    // Out of his character's eyes: no event has him look from elsewhere now.
    bool IsInHead() const { return isFirstPerson && !rig.IsElsewhere(); }
    void ResetView();
    void ToggleRaisedView();
    void ToggleFrontView();
    void ToggleSideView(bool isRight);
    void ToggleCloseDistance();
    void ZoomIn();
    void ZoomOut();

    // `value` tells how strongly.
    void OnAction(uint32_t action, float value);
    void OnActionEnd(uint32_t action);
    void OnMouseLook(int32_t x, int32_t y);

    // --- what the player chose ---
    void RegisterOptions();
    // While he looks around freely, his character goes where he looks.
    bool SteersPlayer() const { return steersPlayer; }

    // --- every frame ---
    // Where the camera is wanted. `view` is where it was; one that snaps is there at once.
    Position ComputeCamera(float seconds, const Position& view, bool snaps = false);
    const CameraEffectStack::Sums& Effects() const { return effects.GetSums(); }
    Vector ShakeOffset() const;
    float FieldOfView() const;
    // An event shows something, whatever stands in the way.
    bool IsLed() const { return rig.LookAt().object != Target(); }
    bool IsFromAbove() const { return isOverhead || (rig.LookAt().hook && rig.LookFrom().object != InstanceID::Null); }
    // Not out of his own eyes, unless the player wants that.
    bool ShowsTarget() const;
    // Whither it looks.
    Heading GetViewHeading() const;

    float Distance() const { return distance; }
    float Pitch() const { return pitch; }
    CameraRig& Rig() { return rig; }

private:
    struct Setting;
    static const Setting settings[];

    void OnPreferencesChanged(const OptionList& options) override;
    void OnOptionAnnounced(const Option& option) override { Follow(option); }
    void Follow(const Option& option);
    ICameraSubject* FindTarget() const;
    void TurnTo(float newHeading, float newPitch);
    void Toggle(float newHeading, float newPitch);
    bool HasChaseView() const { return !isFreeLook && !isFirstPerson && !isOverhead; }
    void TurnByMouse(float x, float y);
    void FollowSlope(float seconds, const ICameraSubject& target);
    void FollowSide(float seconds, const ICameraSubject& target);
    float EffectiveDistance() const;

    static inline CameraManager* current = nullptr;

    CameraRig rig;
    CameraEffectStack effects;

    // As the target sees it, or in free look the world.
    float heading = CameraAim::Behind, pitch = 0;
    float distance = 3.5f;
    bool isFreeLook = false, isFirstPerson = false, isOverhead = false;
    struct View {
        float heading, pitch, distance;
    };
    View beforeOverhead{};

    // By held keys: radians a second, and the share of the distance that is left after one.
    struct Rates {
        float turn = 0, tilt = 0, zoom = 1;
    };
    Rates held;
    struct {
        float x = 0, y = 0;
    } mouseTrail;  // degrees that the view has still to turn

    float slopePitch = 0, slopeRate = 0, lastHeight = 0;
    bool knowsHeight = false;
    float side = 0;

    float defaultDistance = 4.5f, tilt = 0.15f;
    float rotateSpeed = 1, zoomSpeed = 1, sensitivity = 1;
    bool isInverted = false, steersPlayer = true, followsSlope = true;
    Gaze gaze;
};
