#pragma once

// Bytes in shared, counted storage, seen through a view. Copying and slicing a view copies no bytes. The counts are
// safe among threads, the bytes are not guarded.

#include <cstddef>
#include <cstdint>
#include <span>

#include "online/Counted.h"

namespace online {

// Where bytes of buffers come from and go back to, in the place of the shared heap: `take` may answer more than was
// asked for, or null.
struct ByteSource {
    std::byte* (*take)(uint32_t& capacity);
    void (*give)(std::byte* bytes, uint32_t capacity);
};

class SmartBufferStorage : public Counted {
public:
    // For all buffers of the library that calls it. The bytes themselves are the heap's all the same.
    static void SetSource(const ByteSource& source);
    // Up to 256 KB the next power of two, then steps of 256 KB. 0 when there is no such capacity.
    static uint32_t CapacityFor(uint64_t size);

    SmartBufferStorage() = default;
    SmartBufferStorage(std::byte* foreignData, uint32_t size) : data(foreignData), capacity(size), ownsData(false) {}

    [[nodiscard]] bool Grow(uint64_t size);
    std::byte* Data() const { return data; }
    bool OwnsData() const { return ownsData; }
    uint32_t Capacity() const { return capacity; }

protected:
    ~SmartBufferStorage() override;

private:
    bool MoveTo(uint32_t newCapacity);
    void FreeData();

    std::byte* data = nullptr;
    uint32_t capacity = 0;
    bool ownsData = true;
};

class SmartBuffer {
public:
    SmartBuffer() = default;
    // A view of bytes that belong to somebody else and stay there as long as the view.
    static SmartBuffer WrapExternal(void* data, uint32_t size);

    std::byte* Data() const { return storage ? storage->Data() + offset : nullptr; }
    uint32_t Size() const { return size; }
    std::span<std::byte> Bytes() const { return {Data(), size}; }
    const Ref<SmartBufferStorage>& Storage() const { return storage; }
    // Whether the bytes can grow where they are.
    bool IsGrowable() const { return !storage || storage->OwnsData(); }

    // Views of the same bytes, cut to what this one has.
    SmartBuffer Slice(uint32_t start, uint32_t length) const;
    SmartBuffer Tail(uint32_t start) const { return Slice(start, size); }
    // A copy with bytes of its own; empty when there is no memory.
    SmartBuffer Clone() const;
    void Release() { *this = SmartBuffer(); }

    // Makes the view longer, never shorter. The new bytes are not set. False when there is no memory.
    [[nodiscard]] bool Resize(uint32_t length);

private:
    SmartBuffer(Ref<SmartBufferStorage> storage, uint32_t offset, uint32_t size)
        : storage(std::move(storage)), offset(offset), size(size) {}

    Ref<SmartBufferStorage> storage;
    uint32_t offset = 0;
    uint32_t size = 0;
};

}  // namespace online
