/*
 * Holds events in a ring behind one mutex: Set and Move append, Read takes from the front. Set
 * passes through Tell, which drops what the reader already knows, while Move has only distances
 * and queues them directly. Tell and Push expect the caller to hold the lock, which cannot be
 * taken twice.
 */
#include "platform/input/DeviceBuffer.h"

#include "platform/Clock.h"

namespace platform {

DeviceStatus DeviceBuffer::Status() const {
    const std::lock_guard lock(mutex);
    return count > 0 || hasMissed ? DeviceStatus::Ready : status;
}

void DeviceBuffer::Open() {
    const std::lock_guard lock(mutex);
    status = DeviceStatus::Ready;
}

void DeviceBuffer::Close() {
    const std::lock_guard lock(mutex);
    status = DeviceStatus::NotAcquired;
    count = 0;
    now.fill(0);
    told.fill(0);
    hasMissed = false;
}

void DeviceBuffer::Lose(DeviceStatus why) {
    const std::lock_guard lock(mutex);
    if (status != DeviceStatus::Ready) return;
    status = why;
    // With all controls at 0, Tell queues a release for just those the reader believes held.
    now.fill(0);
    for (uint32_t offset = 0; offset < now.size(); offset++)
        Tell(offset, Ticks());
}

void DeviceBuffer::Set(uint32_t offset, int32_t data, uint32_t time) {
    const std::lock_guard lock(mutex);
    if (status != DeviceStatus::Ready || offset >= now.size()) return;
    now[offset] = data;
    Tell(offset, time);
}

void DeviceBuffer::Tell(uint32_t offset, uint32_t time) {
    if (told[offset] == now[offset]) return;
    if (count == Size) {
        hasMissed = true;
        return;
    }
    told[offset] = now[offset];
    Push({offset, now[offset], time});
}

void DeviceBuffer::Move(uint32_t offset, int32_t way, uint32_t time) {
    const std::lock_guard lock(mutex);
    if (status != DeviceStatus::Ready || way == 0) return;
    // Looks back over the latest run of mouse movement: X 3, Y 1, X 2 is kept as X 5, Y 1. A
    // button or the wheel ends the run, so movement never slips past a click.
    for (size_t back = 1; back <= count; back++) {
        DeviceEvent& earlier = events[(first + count - back) % Size];
        if (earlier.offset != device_offset::X && earlier.offset != device_offset::Y) break;
        if (earlier.offset != offset) continue;
        earlier.data += way;
        earlier.time = time;
        return;
    }
    if (count < Size) Push({offset, way, time});
}

std::span<DeviceEvent> DeviceBuffer::Read(std::span<DeviceEvent> room) {
    const std::lock_guard lock(mutex);
    size_t read = 0;
    for (; read < room.size() && count > 0; count--) {
        room[read++] = events[first];
        first = (first + 1) % Size;
    }
    if (hasMissed && count == 0) {
        // Cleared first, because Tell sets it again if the differences overfill the ring. What it
        // queues waits for the next Read.
        hasMissed = false;
        for (uint32_t offset = 0; offset < now.size(); offset++)
            Tell(offset, Ticks());
    }
    return room.first(read);
}

}  // namespace platform
