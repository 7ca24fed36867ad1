#pragma once

// A controller without a machine: to the program it is plugged in like any other, and a test or a replay plays it.

#include "platform/input/InputDevice.h"

struct _SDL_Joystick;

namespace platform {

class PlayedController {
public:
    explicit PlayedController(DeviceKind kind) : kind(kind) { Plug(); }
    PlayedController(const PlayedController&) = delete;
    PlayedController& operator=(const PlayedController&) = delete;
    ~PlayedController() { Unplug(); }

    void Plug();
    void Unplug();
    void SetAxis(int axis, double place);  // from -1 to 1
    void SetButton(int button, bool isDown);

private:
    const DeviceKind kind;
    _SDL_Joystick* joystick = nullptr;
};

}  // namespace platform
