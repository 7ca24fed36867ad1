#pragma once

// A shader of the device. It goes with its owner, or with the device.

#include "client/render/DeviceResource.h"
#include "client/render/RenderDevice.h"

class ShaderHandle : public DeviceResource {
public:
    using Delete = void (RenderDevice::*)(uint32_t handle);

    ShaderHandle(uint32_t shader, Delete deleteShader) : handle(shader), deletion(deleteShader) {}
    ~ShaderHandle() override {
        if (!IsReleased()) (void)ReleaseDeviceObject();
    }

    uint32_t Handle() const { return handle; }
    bool ReleaseDeviceObject() override {
        if (RenderDevice* device = RenderDevice::Get()) (device->*deletion)(handle);
        return true;
    }

private:
    const uint32_t handle;
    const Delete deletion;
};
