#pragma once

// Keeps the camera on this side of whatever stands between it and the one whom it follows.
//
// What comes in the way brings the camera nearer at once. When it is gone, the camera moves off again in its own time.
// But from posts that he runs past, it steps aside, and stays below beams.

#include <optional>

#include "client/qualities/motion/LOSParameters.h"
#include "core/math/Position.h"

class ICameraSubject;

class CameraSight {
public:
    // How the picture is seen: its window stands a little before the eye, and must not be in a wall either.
    struct Window {
        float nearDistance = 0.1f;
        float fieldOfView = 65;  // degrees, from bottom to top
    };

    // Through whom one sees.
    void SetTarget(InstanceID target);
    // The camera came here at once, and not by a way.
    void Settle() {
        isKeptNear = false;
        aside = wantedAside = below = 0;
    }

    // Brings the place where the camera is wanted nearer to the target, as seen from that height of his. Things may be
    // seen through, walls and ground never. False when it cannot be told.
    bool Keep(const ICameraSubject& target, float height, bool throughThings, const Window& window, float seconds,
              Position& wanted);
    // The same for who looks out of his own eyes. They may be ahead of him by more than a wall is.
    bool KeepEyes(const ICameraSubject& target, float height, const Window& window, Position& wanted);
    // How far one gets from a place before anything stands in the way.
    float FreeWay(const Position& from, const Vector& way);

private:
    bool Trace(uint32_t cell, const Vector& from, const Vector& way);
    bool TraceSeen(uint32_t cell, const Vector& from, const Vector& way, float beside = 0);
    bool FindHead(const ICameraSubject& target, float height, uint32_t& cell, Vector& from);
    bool SeesWindow(uint32_t cell, const Vector& from, const Vector& eye, const Frame& facing, const Window& window);
    void StepAside(uint32_t cell, const Vector& from, const Vector& way, const Frame& facing, const Window& window,
                   float seconds);
    float StayBelowBeams(uint32_t cell, const Vector& from, const Vector& way, float free, float seconds);
    void StepBack(const Window& window, Position& eye);
    float FreeWayOfWindow(uint32_t cell, const Vector& from, const Vector& way, const Frame& facing,
                          const Window& window);

    std::optional<LOSParameters> query;
    float seenDistance = 0;
    bool isKeptNear = false;
    float aside = 0, wantedAside = 0;  // to the right of where the camera is wanted
    float timeAside = 0, hiddenTime = 0;
    float below = 0, timeBelow = 0;  // so much nearer than wanted
    float hidesLittle = 0;           // what only the camera heeds and is as near to him as that
};
