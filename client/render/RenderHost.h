#pragma once

// What drawing asks of the floors above it. The application implements what it has and hands it to the driver; without
// one, nothing happens.

class RenderHost {
public:
    virtual ~RenderHost() = default;

    // The display's settings have changed: the device is to be made anew from the options.
    virtual void ApplyDisplayMode() {}
    virtual void RebuildLandscape() {}
    // Around the life of every device: what holds on to one lets go of it, or takes up the new one.
    virtual void OnDeviceMade() {}
    virtual void OnDeviceGoing() {}
};
