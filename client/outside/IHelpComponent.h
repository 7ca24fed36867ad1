#pragma once

// What the client asks of the help component and its plug-ins, which others make. The component draws pages over the
// game and has a say in the window's messages. It lies beside the program as mirewell.dll, its plug-ins in the folder
// "plugins" there.
//
// The tables of operations are the border, so their order stays.

#include <cstdint>

class IHelpObject {
public:
    virtual void Release() = 0;

protected:
    ~IHelpObject() = default;
};

struct HelpMessage {
    uintptr_t window;
    uint32_t number;
    uintptr_t first;
    intptr_t second;
};

class IHelpComponent : public IHelpObject {
public:
    // By the name of its window; null while it has none. It stays the component's own.
    virtual IHelpObject* FindPlugin(const char16_t* window) = 0;
    // At the end of each frame's drawing.
    virtual void Update() = 0;
    // An object, to be released, when the component has handled the message. Where `second` is given, the component
    // clears it to keep the window from handling the message as well.
    virtual IHelpObject* OnMessage(const HelpMessage& message, intptr_t* second) = 0;
    virtual void CloseWindow(int32_t) = 0;
    // To be released; null when no help is open.
    virtual IHelpObject* GetActiveWindow() = 0;
    virtual void SetSetting(uint32_t setting, uint32_t kind, uint32_t value) = 0;
    // A click. True when it was on the help.
    virtual bool ForwardInput(int32_t x, int32_t y) = 0;
    // True when the message is a key combination of the help's.
    virtual bool TranslateAccelerator(const HelpMessage& message) = 0;

protected:
    ~IHelpComponent() = default;
};

// The component's export MirewellCreate. The last four are 0.
using MirewellCreateFunction = IHelpComponent*(uintptr_t window, void* renderDevice, const char16_t* folder, uint32_t,
                                               uint32_t, uint32_t, uint32_t);

// A plug-in's exports ExecutePlugin and TerminatePlugin. It shows the topic, or its index without one.
using HelpPluginCallback = int32_t();
using ExecutePluginFunction = void(IHelpComponent* component, HelpPluginCallback* callback, const char16_t* topic);
using TerminatePluginFunction = void();
