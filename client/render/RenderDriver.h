#pragma once

// Stands between the client and the graphics platform: chooses the adapter, knows its display modes, hears of changed
// settings and makes the render device. There is one; it outlives every device that it makes.

#include <memory>
#include <vector>

#include "client/render/DisplaySettings.h"
#include "client/render/RenderHost.h"
#include "client/render/SharedVertexBuffers.h"
#include "core/config/Preferences.h"
#include "platform/graphics/GraphicsAdapter.h"

class RenderDevice;

class RenderDriver : public PreferenceListener {
public:
    // False when there is a driver already, or none of that kind can work here. Messages tell why.
    [[nodiscard]] static bool Create(const DisplaySettings& settings);
    static RenderDriver* Get() { return current.get(); }
    static void Destroy();

    virtual ~RenderDriver() = default;
    RenderDriver(const RenderDriver&) = delete;
    RenderDriver& operator=(const RenderDriver&) = delete;

    virtual std::unique_ptr<RenderDevice> CreateDevice() = 0;

    DriverKind Kind() const { return kind; }
    const std::vector<platform::DisplayMode>& DisplayModes() const { return displayModes; }
    SharedVertexBuffers& SharedBuffers() { return sharedBuffers; }
    void SetHost(RenderHost* newHost) { host = newHost ? newHost : &noHost; }
    RenderHost& Host() const { return *host; }

    void OnPreferencesChanged(const OptionList& options) override;

protected:
    explicit RenderDriver(DriverKind ofKind) : kind(ofKind) {}
    [[nodiscard]] virtual bool Init() { return RegisterPreferenceListeners(); }
    virtual void Shutdown() { UnregisterPreferenceListeners(); }

    bool RegisterPreferenceListeners();
    void UnregisterPreferenceListeners();

    std::vector<platform::DisplayMode> displayModes;

private:
    static inline std::unique_ptr<RenderDriver> current;
    static inline RenderHost noHost;

    const DriverKind kind;
    SharedVertexBuffers sharedBuffers;
    RenderHost* host = &noHost;
};

// Draws nothing: for tools and servers, whose pictures and geometry stay in memory.
class NullRenderDriver final : public RenderDriver {
public:
    NullRenderDriver() : RenderDriver(DriverKind::Null) {}
    std::unique_ptr<RenderDevice> CreateDevice() override;
};
