#include "online/SmartBuffer.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>

namespace online {

namespace {

constexpr ByteSource Heap{[](uint32_t& capacity) { return static_cast<std::byte*>(OrvelleAllocArray(capacity)); },
                          [](std::byte* bytes, uint32_t) { OrvelleFreeArray(bytes); }};
constinit std::atomic<const ByteSource*> currentSource = &Heap;

}  // namespace

void SmartBufferStorage::SetSource(const ByteSource& source) {
    currentSource = &source;
}

uint32_t SmartBufferStorage::CapacityFor(uint64_t size) {
    constexpr uint64_t Smallest = 16, Step = 0x40000;
    const uint64_t capacity = size > Step ? (size + Step - 1) / Step * Step : std::max(std::bit_ceil(size), Smallest);
    return capacity <= UINT32_MAX ? static_cast<uint32_t>(capacity) : 0;
}

SmartBufferStorage::~SmartBufferStorage() {
    FreeData();
}

void SmartBufferStorage::FreeData() {
    if (ownsData && data) currentSource.load()->give(data, capacity);
}

bool SmartBufferStorage::Grow(uint64_t size) {
    if (size <= capacity) return true;
    // By half at least, so that bytes which come piece by piece are not copied over and over.
    return MoveTo(CapacityFor(std::max(size, uint64_t{capacity} + capacity / 2))) || MoveTo(CapacityFor(size));
}

bool SmartBufferStorage::MoveTo(uint32_t newCapacity) {
    std::byte* const grown = newCapacity ? currentSource.load()->take(newCapacity) : nullptr;
    if (!grown) return false;
    if (capacity) memcpy(grown, data, capacity);
    FreeData();
    data = grown;
    capacity = newCapacity;
    ownsData = true;
    return true;
}

SmartBuffer SmartBuffer::WrapExternal(void* data, uint32_t size) {
    Ref storage(new SmartBufferStorage(static_cast<std::byte*>(data), size));
    return storage ? SmartBuffer(std::move(storage), 0, size) : SmartBuffer();
}

SmartBuffer SmartBuffer::Slice(uint32_t start, uint32_t length) const {
    start = std::min(start, size);
    return {storage, offset + start, std::min(length, size - start)};
}

SmartBuffer SmartBuffer::Clone() const {
    SmartBuffer copy;
    if (size && copy.Resize(size)) memcpy(copy.Data(), Data(), size);
    return copy;
}

bool SmartBuffer::Resize(uint32_t length) {
    if (length <= size) return true;
    if (!storage) storage = Ref(new SmartBufferStorage);
    if (!storage || !storage->Grow(uint64_t{offset} + length)) return false;
    size = length;
    return true;
}

}  // namespace online
