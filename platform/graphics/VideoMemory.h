#pragma once

// What a device has in video memory, and how much of it may be taken. When the device is lost or goes, everything in
// here dies at once; its owners' objects stay and answer DeviceLost.

#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

#include "platform/graphics/Gl.h"

namespace platform {

class VideoObject;

class VideoMemory {
public:
    // `onLeave` hears of everything that dies, while its name still counts.
    VideoMemory(size_t budget, std::function<void(const VideoObject&)> onLeave)
        : whenLeft(std::move(onLeave)), free(budget) {}
    VideoMemory(const VideoMemory&) = delete;
    VideoMemory& operator=(const VideoMemory&) = delete;
    ~VideoMemory() { Drop(); }

    size_t Free() const { return free; }
    void Drop();

private:
    friend class VideoObject;

    std::function<void(const VideoObject&)> whenLeft;
    std::vector<VideoObject*> objects;
    size_t free;
};

class VideoObject {
public:
    VideoObject(const VideoObject&) = delete;
    VideoObject& operator=(const VideoObject&) = delete;

    GLuint Name() const { return name; }
    bool IsAlive() const { return memory != nullptr; }

protected:
    VideoObject() = default;
    virtual ~VideoObject() = default;

    // From now on `name` is in this memory and takes `size` of it.
    void Enter(VideoMemory& into, GLuint newName, size_t size);
    // Ends the life in video memory, if there is one. Destructors of the derived classes call it.
    void Leave();
    virtual void DeleteName() = 0;

    GLuint name = 0;

private:
    friend class VideoMemory;

    VideoMemory* memory = nullptr;
    size_t index = 0;
    size_t taken = 0;
};

}  // namespace platform
