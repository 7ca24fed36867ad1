/*
 * Keeps the vertices of a mesh in one zeroed block, whose size is the count times the stride of
 * the layout. Init must succeed before a lock can, since an empty array refuses every range.
 * Unpacking runs through the same Init and lock, then takes the bounds from the data.
 */
#include "core/math/VertexArray.h"

#include <cstring>
#include <new>

RefHandle<VertexArray> VertexArray::Create(bool isPlain) {
    struct Plain final : VertexArray {};
    if (deviceForm && !isPlain) return deviceForm();
    return MakeRef<Plain>();
}

bool VertexArray::Init(uint32_t vertexCount, uint32_t format, bool wantsStatic) {
    const VertexLayout wanted = VertexLayout::Decode(format);
    if (vertexCount == 0 || wanted.stride < sizeof(Vector)) return false;
    const size_t bytes = size_t{vertexCount} * wanted.stride;
    // Memory is obtained before Clear, so a failed Init keeps the old vertices.
    std::unique_ptr<uint8_t[]> memory(new (std::nothrow) uint8_t[bytes]);
    if (!memory) return false;
    std::memset(memory.get(), 0, bytes);
    VertexArray::Clear();
    layout = wanted;
    count = vertexCount;
    vertices = std::move(memory);
    // Set after Clear, which makes every array static again.
    isStatic = wantsStatic && wanted.extras == 0;
    return true;
}

void VertexArray::Clear() {
    layout = {};
    count = 0;
    vertices.reset();
    isStatic = true;
    isLocked = false;
    bounds.Reset();
    savedBounds.Reset();
}

uint8_t* VertexArray::LockVertices(uint32_t first, uint32_t vertexCount) {
    // Subtracting avoids the overflow that `first + vertexCount` could have; `first` is known to
    // be below `count` by then.
    if (isLocked || first >= count || vertexCount > count - first) return nullptr;
    isLocked = true;
    return vertices.get() + size_t{first} * layout.stride;
}

void VertexArray::UnlockVertices(bool updateBounds) {
    isLocked = false;
    if (!updateBounds) return;
    bounds.Reset();
    // All vertices are gone through, even after a partial lock, so the bounds can also shrink.
    for (uint32_t i = 0; i < count; i++)
        bounds.AddPoint(Position(i));
    savedBounds = bounds;
}

bool VertexArray::Serialize(PackCursor& cursor) {
    uint32_t format = layout.format;
    uint32_t packedCount = count;
    if (!PackUInt32(cursor, format) || !PackUInt32(cursor, packedCount)) return false;
    if (cursor.IsUnPacking()) {
        const int64_t bytes = int64_t{packedCount} * VertexLayout::Decode(format).stride;
        // The size is held against the data left before Init allocates, so a wrong count cannot
        // demand a huge block.
        if (bytes > cursor.Remaining() || !Init(packedCount, format, isStatic)) return false;
        uint8_t* const target = LockVertices(0, count);
        if (!target || !cursor.Copy(target, static_cast<size_t>(bytes))) return false;
        UnlockVertices(false);
    } else {
        cursor.Copy(vertices.get(), size_t{count} * layout.stride);
    }
    cursor.Align();
    if (!bounds.Serialize(cursor)) return false;
    savedBounds = bounds;
    return true;
}
