#pragma once

// The devices of the player: read once a frame, and turned into actions by the key maps.
//
// An event goes this way: its control gets an input code; the newest key map that binds the code under the held
// modifiers names an action; those who listen for actions are told. While a text entry has the focus, keys come as
// window messages instead, because those repeat and know the layout's characters.
//
// Who was told of a press is told of its release: the press chooses the action, and nothing that happens meanwhile
// changes it.
//
// Nothing on this way allocates memory.

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "client/input/ActionLog.h"
#include "client/input/DoubleClicks.h"
#include "client/input/InputDeviceManager.h"
#include "client/input/KeyMapLayers.h"
#include "client/input/PressedInputs.h"
#include "platform/input/InputDevice.h"
#include "platform/win/MessageLoop.h"

// What the application lends the input side of the floors above and beside it.
class InputHost {
public:
    virtual ~InputHost() = default;

    virtual platform::Size GetBackBufferSize() const = 0;
    virtual void ShowCursor(bool /*show*/) {}
    // The help window takes the input while it is in front, and clicks on it always.
    virtual bool IsHelpActive() const { return false; }
    virtual bool ForwardToHelp(platform::Point /*cursor*/) { return false; }
};

class DirectInputManager final : public InputDeviceManager {
public:
    // There is one at a time.
    explicit DirectInputManager(InputHost& inputHost);
    DirectInputManager(const DirectInputManager&) = delete;
    DirectInputManager& operator=(const DirectInputManager&) = delete;
    ~DirectInputManager() override;

    // Finds the devices and loads the key map on which all others lie. False when that one is missing.
    [[nodiscard]] bool Initialize(platform::Window mainWindow);
    void Shutdown();
    // Once a frame.
    void Poll();
    // With the window when the player comes back to it, with none when he leaves.
    void Activate(platform::Window window);

    // Asked before a message is translated. True for a key that is done with: it opens a text entry, or has been held
    // since before, and writes nothing there. What is typed behind it is written, however long a picture takes.
    bool IsDoneWith(const platform::Message& waiting);
    // From the window procedure. True when the key did something, or a text entry took the character.
    bool OnWindowKey(uint16_t virtualKey, uint32_t keyData, bool isDown);
    bool OnWindowChar(char16_t character);
    // In the client area. The interface knows already.
    void MoveCursor(platform::Point place);
    // Forgets the keys that were pressed and wait in the window's queue, up to that one or all.
    void DropKeyMessages(uint32_t lastCode = 0);

    // The layer counts while the modifier key is held; 0 for always. Defaults that a file lacks are written into it.
    [[nodiscard]] bool LoadKeyMapFile(const PString& path, uint32_t modifierCode,
                                      std::span<const KeyMapDefault> defaults = {});
    [[nodiscard]] bool LoadKeyMapData(uint32_t key, uint32_t modifierCode);
    bool PopKeyMapLayer() { return layers.Pop(); }
    // Takes away what was loaded since Initialize.
    void PopToDefaultKeyMap();

    // How an action is reached, and what the player calls a control; empty for what no device has.
    uint32_t GetBindings(uint32_t action, DynArray<KeyBinding>& out) const { return layers.GetBindings(action, out); }
    wpstring GetInputName(uint32_t inputCode) { return NameOf(inputCode); }
    static bool IsModifierKey(uint32_t inputCode);

protected:
    platform::Size GetBackBufferSize() const override { return host.GetBackBufferSize(); }
    void OnMouseLookChanged(bool on) override;
    void OnTextFocusChanged(const void* entry) override;

private:
    struct Device {
        std::unique_ptr<platform::InputDevice> device;
        platform::DeviceKind kind;
        bool isPolled;
    };
    struct Input {
        uint32_t code;
        int32_t data;
        uint32_t time;
        uint32_t device;
        platform::DeviceKind kind;

        bool IsPress() const { return data != 0; }
    };

    void FindDevices();
    void AddDevice(std::unique_ptr<platform::InputDevice> device, bool isPolled = true);
    static bool IsReady(platform::InputDevice& device);
    void ReadDevice(uint32_t index);
    void Handle(uint32_t index, const platform::DeviceEvent& event);
    uint32_t ChooseAction(const Input& input, uint32_t modifiers) const;
    void HandleAction(uint32_t action, const Input& input);
    void HandleClick(uint32_t action, const Input& input);
    void HandleWheel(const Input& input);
    void TellCursor();
    void TellCapture(uint32_t code, uint32_t modifiers);
    bool TellText(char16_t character, uint16_t virtualKey);
    void Deliver(uint32_t action, float value, uint32_t time, uint32_t code, uint32_t device);

    const wpstring& NameOf(uint32_t inputCode);
    void FindTextKeys();
    void ReleaseKeys();
    void DropKeys();
    bool EndTyped(uint32_t inputCode);

    InputHost& host;
    platform::Window window;
    std::vector<Device> devices;
    uint32_t sharedMouse = 0;  // the mouse that has a cursor; the other one keeps the pointer during mouse look
    uint32_t exclusiveMouse = 0;
    KeyMapLayers layers;
    PressedInputs pressed;
    uint32_t handledCode = 0;                 // of the input that is being told
    bool isWindowAtIt = false;                // the window tells it at this moment, too
    std::vector<uint8_t> textKeys;            // that may open a text entry, by their scan codes
    HashTable<uint32_t, uint32_t> typed{32};  // keys that went down in a text entry, and their actions
    uint32_t lastTyped = 0;                   // of these: the only one that can repeat
    DoubleClicks doubleClicks;
    HashTable<uint32_t, wpstring> names{256};  // of input codes, as far as they were asked for
    platform::Point delta;                     // of this frame
    std::optional<platform::Point> toldCursor;
    platform::Point savedCursor;  // on the screen, while the mouse looks
    int32_t wheelRest = 0;        // what is left of a notch
    bool skipsMouse = false;      // until the next frame, after the cursor was taken or given back
    std::unique_ptr<ActionLog> actionLog;
};

// Null before there is one.
DirectInputManager* GetInputManager();
