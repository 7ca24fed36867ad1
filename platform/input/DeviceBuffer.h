#pragma once

// What a device has told and nobody has read yet. Whoever feeds it may be on another thread.
//
// There is room for 128 events. What finds no room is not lost: `now` is how each control stands and `told` how the
// reader last heard of it, and once the buffer is empty again the reader is told the difference. So no key stays down
// for a reader who looked away too long.

#include <array>
#include <cstddef>
#include <mutex>

#include "platform/input/InputDevice.h"

namespace platform {

class DeviceBuffer {
public:
    // Ready also as long as something is left to read.
    DeviceStatus Status() const;
    void Open();
    void Close();
    // Lets go of everything that is held; the events stay to be read.
    void Lose(DeviceStatus why);

    // A key, a button, or an axis that stands somewhere.
    void Set(uint32_t offset, int32_t data, uint32_t time);
    // A mouse's axis. Ways without anything else between them are added up.
    void Move(uint32_t offset, int32_t way, uint32_t time);

    std::span<DeviceEvent> Read(std::span<DeviceEvent> room);

private:
    static constexpr size_t Size = 128;

    void Tell(uint32_t offset, uint32_t time);
    void Push(const DeviceEvent& event) { events[(first + count++) % Size] = event; }

    mutable std::mutex mutex;
    DeviceStatus status = DeviceStatus::NotAcquired;
    std::array<DeviceEvent, Size> events{};
    size_t first = 0;
    size_t count = 0;
    std::array<int32_t, device_offset::End> now{};
    std::array<int32_t, device_offset::End> told{};
    bool hasMissed = false;
};

}  // namespace platform
