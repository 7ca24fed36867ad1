#pragma once

// The driver whose device draws.

#include "client/render/RenderDriver.h"
#include "client/render/ShaderLibrary.h"

class D3DRenderDriver final : public RenderDriver {
public:
    D3DRenderDriver() : RenderDriver(DriverKind::D3D) {}
    std::unique_ptr<RenderDevice> CreateDevice() override;

    // The one in use.
    uint32_t Adapter() const { return adapter; }

    // What is known about this machine's graphics, for the report of a crash; empty when such reports are off.
    static PString WriteDxDiagReport();
    static void SetReportsEnabled(bool on) { reportsAreOn = on; }

protected:
    bool Init() override;
    void Shutdown() override;

private:
    // The preferred adapter if it will do, else the first that does.
    bool SelectAdapter();
    void EnumDisplayModes();

    static inline bool reportsAreOn = true;

    uint32_t adapter = 0;
    ShaderLibrary shaders;
};
