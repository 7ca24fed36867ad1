// Game controllers through SDL. They are looked at when someone polls one, and tell what they have to say during that
// call. Controllers of one make have the same id, so those that are open are known by SDL's number of the connection.

#include <SDL.h>
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/Clock.h"
#include "platform/input/DeviceBuffer.h"
#include "platform/input/PlayedController.h"

namespace platform {

namespace {

constexpr int Axes = 6;

// Connect adds to it and Close removes, so two Controllers with the same id end up on two
// different connections.
std::vector<SDL_JoystickID> openControllers;

// Begun with the first call and ended with the program.
bool StartControllers() {
    // The result of the first try is kept, a failure too: later calls do not try again.
    static const bool isStarted = [] {
        SDL_SetHint(SDL_HINT_AUTO_UPDATE_JOYSTICKS, "0");  // else whoever waits for windows' events looks all the time
        // SDL may otherwise hold back input while none of its own windows has the focus; here
        // ForegroundWindow decides in Acquire and Poll.
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        return SDL_InitSubSystem(SDL_INIT_JOYSTICK) == 0;
    }();
    return isStarted;
}

// KindOf searches this by SDL's type and Plug by kind. Several types share Gamepad, so the order
// counts: Plug takes the first match, SDL_JOYSTICK_TYPE_GAMECONTROLLER.
constexpr std::pair<SDL_JoystickType, DeviceKind> Kinds[] = {
    {SDL_JOYSTICK_TYPE_GAMECONTROLLER, DeviceKind::Gamepad}, {SDL_JOYSTICK_TYPE_WHEEL, DeviceKind::Driving},
    {SDL_JOYSTICK_TYPE_FLIGHT_STICK, DeviceKind::Flight},    {SDL_JOYSTICK_TYPE_THROTTLE, DeviceKind::Supplemental},
    {SDL_JOYSTICK_TYPE_DANCE_PAD, DeviceKind::Gamepad},      {SDL_JOYSTICK_TYPE_GUITAR, DeviceKind::Gamepad},
    {SDL_JOYSTICK_TYPE_DRUM_KIT, DeviceKind::Gamepad},       {SDL_JOYSTICK_TYPE_ARCADE_PAD, DeviceKind::Gamepad}};

DeviceKind KindOf(SDL_JoystickType type) {
    for (const auto& [sdlType, kind] : Kinds) {
        if (sdlType == type) return kind;
    }
    return DeviceKind::Joystick;
}

std::string IdAt(int index) {
    // A GUID is written as 32 hexadecimal digits, and one more place is for the closing zero.
    char text[33];
    SDL_JoystickGetGUIDString(SDL_JoystickGetDeviceGUID(index), text, sizeof(text));
    return text;
}

// Cuts out the middle tenth and spreads the rest over 16 steps, so that there is no jump at its
// edge. A raw 16384 is about 0.5, (0.5 - 0.1) / 0.9 is 0.44, and times 16 that is cut to 7. The
// clamp is for -32768, which would come out slightly below -1.
int32_t AxisPlace(int16_t raw) {
    constexpr double Middle = 0.1;
    const double place = std::clamp(raw / 32767.0, -1.0, 1.0);
    const double beyond = std::max(0.0, std::abs(place) - Middle) / (1 - Middle);
    const auto steps = static_cast<int32_t>(beyond * 16);
    return place < 0 ? -steps : steps;
}

// One controller of a given id. Poll makes SDL look at the hardware, SDL calls Hear for what it
// finds, Take puts that into the buffer, and Read hands it out. SDL holds a pointer to this object
// from constructor to destructor, so it must not move.
class Controller : public InputDevice {
public:
    Controller(DeviceKind deviceKind, std::string deviceId, Window inWindow)
        : kind(deviceKind), id(std::move(deviceId)), window(inWindow) {
        SDL_AddEventWatch(Hear, this);
    }
    ~Controller() override {
        SDL_DelEventWatch(Hear, this);
        Close();
    }

    // False when it is not plugged in.
    bool Connect() {
        // Does nothing when a joystick is already open. Each candidate overwrites `connection`, so
        // that number means something only while `joystick` is set, which is why IsOwn asks for
        // both.
        for (int index = 0; !joystick && index < SDL_NumJoysticks(); index++) {
            connection = SDL_JoystickGetDeviceInstanceID(index);
            const bool isOpen = std::count(openControllers.begin(), openControllers.end(), connection) > 0;
            if (isOpen || IdAt(index) != id) continue;
            joystick = SDL_JoystickOpen(index);
            if (joystick) openControllers.push_back(connection);
        }
        return joystick != nullptr;
    }

    DeviceKind Kind() const override { return kind; }
    bool Acquire() override {
        if (ForegroundWindow() != window || !Connect()) return false;
        buffer.Open();
        return true;
    }
    void Unacquire() override { buffer.Close(); }
    DeviceStatus Poll() override {
        // Calls Hear before it returns, so the newest events are in the buffer before the checks
        // below can close it to more.
        SDL_JoystickUpdate();
        const bool isGone = joystick && !SDL_JoystickGetAttached(joystick);
        // Lose comes before Close and queues the releases. It acts only on a buffer that is Ready,
        // so polling on in the background queues nothing twice.
        if (isGone || ForegroundWindow() != window) buffer.Lose(DeviceStatus::Lost);
        if (isGone) Close();
        const DeviceStatus status = buffer.Status();
        // While there is something to read, Ready is returned without a search. After that Connect
        // looks for the id again: once it is plugged back in, the answer changes from Unplugged to
        // the buffer's own status, and Acquire can succeed.
        return status == DeviceStatus::Ready || Connect() ? status : DeviceStatus::Unplugged;
    }
    std::span<DeviceEvent> Read(std::span<DeviceEvent> room) override { return buffer.Read(room); }
    std::string ControlName(uint32_t offset) const override {
        constexpr const char* AxisNames[Axes] = {"X Axis",     "Y Axis",     "Z Axis",
                                                 "X Rotation", "Y Rotation", "Z Rotation"};
        // Offset 8 is "Z Axis" and 50 is "Button 2"; what lies between the axes and the buttons
        // has no name.
        if (offset < 4 * Axes && offset % 4 == 0) return AxisNames[offset / 4];
        if (offset < device_offset::ControllerButton || offset >= device_offset::End) return {};
        return "Button " + std::to_string(offset - device_offset::ControllerButton);
    }

private:
    static int SDLCALL Hear(void* self, SDL_Event* event) {
        static_cast<Controller*>(self)->Take(*event);
        return 0;
    }
    // Keys and windows are heard on the desktop's thread, and so the kind of event is looked at first: controllers are
    // heard only on the thread that polls them.
    void Take(const SDL_Event& event) {
        // Further axes must be dropped: number 12 would land on 4 * 12 = 48, the offset of the
        // first button.
        if (event.type == SDL_JOYAXISMOTION && IsOwn(event.jaxis.which) && event.jaxis.axis < Axes) {
            buffer.Set(4u * event.jaxis.axis, AxisPlace(event.jaxis.value), Ticks());
        } else if ((event.type == SDL_JOYBUTTONDOWN || event.type == SDL_JOYBUTTONUP) && IsOwn(event.jbutton.which)) {
            const int32_t data = event.jbutton.state == SDL_PRESSED ? DeviceEvent::Down : 0;
            // Buttons above 207 would pass the last offset, 255, and Set ignores them.
            buffer.Set(device_offset::ControllerButton + event.jbutton.button, data, Ticks());
        }
    }
    bool IsOwn(SDL_JoystickID which) const { return joystick && which == connection; }
    void Close() {
        if (!joystick) return;
        SDL_JoystickClose(std::exchange(joystick, nullptr));
        std::erase(openControllers, connection);
    }

    const DeviceKind kind;
    const std::string id;
    const Window window;
    DeviceBuffer buffer;
    SDL_Joystick* joystick = nullptr;
    SDL_JoystickID connection = -1;
};

}  // namespace

bool ListControllers(std::vector<ControllerInfo>& out) {
    if (!StartControllers()) return false;
    // Lets SDL notice what was plugged in or pulled out since the last look. The entries are
    // appended to what `out` already holds.
    SDL_JoystickUpdate();
    for (int index = 0; index < SDL_NumJoysticks(); index++) {
        const char* const name = SDL_JoystickNameForIndex(index);
        out.push_back({KindOf(SDL_JoystickGetDeviceType(index)), name ? name : "", IdAt(index)});
    }
    return true;
}

std::unique_ptr<InputDevice> OpenController(const ControllerInfo& info, Window window) {
    auto controller = std::make_unique<Controller>(info.kind, info.id, window);
    if (!controller->Connect()) return nullptr;
    return controller;
}

void PlayedController::Plug() {
    const auto isOwn = [this](const auto& entry) { return entry.second == kind; };
    const auto* const type = std::find_if(std::begin(Kinds), std::end(Kinds), isOwn);
    if (joystick || !StartControllers()) return;
    // Joystick is not in the table and becomes UNKNOWN, which KindOf turns back into Joystick. The
    // device has 16 buttons and no hats.
    const int index =
        SDL_JoystickAttachVirtual(type == std::end(Kinds) ? SDL_JOYSTICK_TYPE_UNKNOWN : type->first, Axes, 16, 0);
    if (index >= 0) joystick = SDL_JoystickOpen(index);
}

void PlayedController::Unplug() {
    if (!joystick) return;
    // Has to be asked before the close. Detaching wants an index, and indices shift as devices
    // come and go, so the device is found again by its connection.
    const SDL_JoystickID connection = SDL_JoystickInstanceID(joystick);
    SDL_JoystickClose(std::exchange(joystick, nullptr));
    for (int index = 0; index < SDL_NumJoysticks(); index++) {
        if (SDL_JoystickGetDeviceInstanceID(index) != connection) continue;
        SDL_JoystickDetachVirtual(index);
        return;
    }
}

// SDL passes the new place on with its next update, as in Poll. 0.5 becomes 16383, which a
// Controller reports as 7.
void PlayedController::SetAxis(int axis, double place) {
    SDL_JoystickSetVirtualAxis(joystick, axis, static_cast<int16_t>(place * 32767));
}

void PlayedController::SetButton(int button, bool isDown) {
    SDL_JoystickSetVirtualButton(joystick, button, isDown ? SDL_PRESSED : SDL_RELEASED);
}

}  // namespace platform
