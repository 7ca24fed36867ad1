#pragma once

// Everything that owns memory of the graphics device: surfaces, textures, buffers, shaders. All of them stand in one
// list, so that the device can take back what it is about to lose, and what has not been used for long when memory runs
// short. A resource that was released comes back when it is next used.

#include <cstdint>
#include <vector>

class DeviceResource {
public:
    DeviceResource();
    DeviceResource(const DeviceResource&) = delete;
    DeviceResource& operator=(const DeviceResource&) = delete;
    virtual ~DeviceResource();

    // What is known about the resource, but for its place in the list.
    bool CopyState(DeviceResource& to) const;
    // Gives the device's object up; false when that cannot be.
    [[nodiscard]] virtual bool ReleaseDeviceObject() { return true; }
    // Makes it again. False also when nothing was released.
    virtual bool Restore() { return false; }
    bool IsReleased() const { return isReleased; }

protected:
    // The device's object is there, and takes that many bytes.
    void MarkLive(uint32_t bytes) {
        isReleased = false;
        size = bytes;
    }
    void MarkUsed();
    // Ready to be used, restored where needed.
    [[nodiscard]] bool Use() {
        MarkUsed();
        return !isReleased || Restore();
    }
    void SetEvictable(bool evictable) { isEvictable = evictable; }

private:
    friend class DeviceResourceList;

    bool isReleased = false;
    bool isEvictable = false;
    uint32_t size = 0;
    double lastUse = 0;  // in seconds of the local game time
    int32_t index = -1;
};

class DeviceResourceList {
public:
    static void Remove(DeviceResource& resource);
    static void ReleaseAll();
    // Those that may go and were not used for that many seconds.
    static void ReleaseUnused(double seconds);
    // Those that may go, beginning with the one unused for longest, until they make up for the bytes. False when they
    // do not.
    [[nodiscard]] static bool FreeBytes(uint64_t bytes);
    static uint32_t Count();

private:
    friend class DeviceResource;

    template <class Visit>
    static void Walk(bool oldestFirst, Visit&& visit);
    static void Sort();
    static bool Release(DeviceResource& resource);
    static std::vector<DeviceResource*>& All();
};
