#include "client/render/IndexBuffer.h"

#include <algorithm>
#include <cstring>

#include "client/render/RenderSurface.h"
#include "platform/graphics/GraphicsDevice.h"

using platform::GraphicsBuffer;
using platform::GraphicsResult;

void IndexBuffer::Init(uint32_t newCount, uint32_t bytesPerIndex, bool wantsStatic, bool wantsRange) {
    buffer.reset();
    CountBytes(0);
    indexSize = bytesPerIndex == 2 ? 2 : 4;
    indices.assign(size_t{newCount} * indexSize, 0);
    count = newCount;
    isStatic = wantsStatic;
    tracksRange = wantsRange;
    isDirty = true;
    isRangeDirty = false;
    minIndex = maxIndex = 0;
    SetEvictable(true);
}

void IndexBuffer::CopyFrom(const IndexBuffer& other) {
    Init(other.Capacity(), other.indexSize, other.isStatic, other.tracksRange);
    indices = other.indices;
    count = other.count;
    UnlockIndices();
}

std::unique_ptr<IndexBuffer> IndexBuffer::Clone() const {
    auto copy = std::make_unique<IndexBuffer>();
    copy->CopyFrom(*this);
    return copy;
}

uint32_t IndexBuffer::Index(uint32_t place) const {
    platform::Require(place < Capacity(), "an index lies behind the end of its buffer");
    uint32_t value = 0;
    std::memcpy(&value, &indices[size_t{place} * indexSize], indexSize);
    return value;
}

void IndexBuffer::SetIndex(uint32_t place, uint32_t value) {
    platform::Require(place < Capacity(), "an index lies behind the end of its buffer");
    std::memcpy(&indices[size_t{place} * indexSize], &value, indexSize);
    UnlockIndices();
}

bool IndexBuffer::SetCount(uint32_t newCount) {
    if (newCount > Capacity()) return false;
    count = newCount;
    UnlockIndices();
    return true;
}

void IndexBuffer::ComputeRange() {
    if (!isRangeDirty) return;
    isRangeDirty = false;
    minIndex = count ? UINT32_MAX : 0;
    maxIndex = 0;
    const auto scan = [this](const auto* values) {
        for (uint32_t i = 0; i < count; i++) {
            minIndex = std::min<uint32_t>(minIndex, values[i]);
            maxIndex = std::max<uint32_t>(maxIndex, values[i]);
        }
    };
    indexSize == 2 ? scan(LockIndices<uint16_t>()) : scan(LockIndices<uint32_t>());
}

bool IndexBuffer::Serialize(PackCursor& cursor) {
    uint32_t packed = count;
    if (!PackCount(cursor, packed, 2)) return false;
    if (cursor.IsUnPacking()) Init(packed);
    if (indexSize == 2) {
        if (!cursor.Copy(indices.data(), size_t{packed} * 2)) return false;
    } else {
        for (uint32_t i = 0; i < packed; i++) {
            auto value = static_cast<uint16_t>(Index(i));
            if (value != Index(i) || !PackUInt16(cursor, value)) return false;
        }
    }
    cursor.Align();
    if (cursor.IsUnPacking()) UnlockIndices();
    return true;
}

// --- on the device --------------------------------------------------------------------------------------------------

void IndexBuffer::CountBytes(uint64_t bytes) {
    totalBytes += bytes - countedBytes;
    countedBytes = bytes;
}

bool IndexBuffer::Make() {
    platform::GraphicsDevice* const graphics = CurrentGraphics();
    if (!graphics || indices.empty()) return false;
    const auto create = [&] {
        return graphics->CreateBuffer(
            indexSize == 2 ? GraphicsBuffer::Kind::Indices16 : GraphicsBuffer::Kind::Indices32, indices.size(), buffer);
    };
    GraphicsResult result = create();
    if (result == GraphicsResult::OutOfVideoMemory && DeviceResourceList::FreeBytes(indices.size())) result = create();
    if (result != GraphicsResult::Ok) return false;
    isDirty = true;
    CountBytes(indices.size());
    MarkLive(static_cast<uint32_t>(indices.size()));
    return true;
}

bool IndexBuffer::Upload() {
    const uint32_t base = Base();
    void* room;
    if (count == 0 ||
        buffer->Lock(0, size_t{count} * indexSize, isStatic ? 0 : platform::LockDiscard, room) != GraphicsResult::Ok) {
        return false;
    }
    const auto write = [&]<class Index>(const Index* from) {
        auto* const to = static_cast<Index*>(room);
        for (uint32_t i = 0; i < count; i++)
            to[i] = static_cast<Index>(from[i] - base);
    };
    if (base == 0) {
        std::memcpy(room, indices.data(), size_t{count} * indexSize);
    } else {
        indexSize == 2 ? write(LockIndices<uint16_t>()) : write(LockIndices<uint32_t>());
    }
    isDirty = buffer->Unlock() != GraphicsResult::Ok;
    return !isDirty;
}

GraphicsBuffer* IndexBuffer::GetDeviceBuffer() {
    if (!Use() || (!buffer && !Make()) || (isDirty && !Upload())) return nullptr;
    return buffer.get();
}

bool IndexBuffer::ReleaseDeviceObject() {
    buffer.reset();
    CountBytes(0);
    return true;
}
