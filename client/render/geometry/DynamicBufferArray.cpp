/*
 * Holds the separately drawn parts of a mesh and draws each from a vertex buffer that the caller
 * passes in. Whether an entry has an index buffer decides how it is drawn: by all its indices, or
 * as a plain range of vertices.
 */
#include "client/render/geometry/DynamicBufferArray.h"

bool DynamicBuffer::CreateIndexed(platform::Primitive type, uint32_t count, uint32_t indexSize, bool isStatic) {
    if (indices) return false;
    indices = std::make_unique<IndexBuffer>();
    indices->Init(count, indexSize, isStatic);
    primitiveType = type;
    firstVertex = vertexCount = 0;
    return true;
}

bool DynamicBuffer::SetRange(platform::Primitive type, uint32_t first, uint32_t count) {
    // An entry with indices refuses a range, as Draw would never look at it.
    if (indices) return false;
    primitiveType = type;
    firstVertex = first;
    vertexCount = count;
    return true;
}

bool DynamicBuffer::Draw(VertexBuffer& vertices, GeometryDraw draw) {
    // The draw came by value, so the caller's own type and cache stay as they were.
    draw.type = primitiveType;
    draw.cache = &cache;
    if (indices) return vertices.DrawIndexed(*indices, draw);
    return vertices.DrawRange(firstVertex, PrimitiveCount(primitiveType, vertexCount), draw);
}

bool DynamicBufferArray::Resize(uint32_t count) {
    if (count == 0) return false;
    if (count == entries.size()) return true;
    // Clearing first makes every entry new, even those that a larger count could have kept.
    entries.clear();
    entries.resize(count);
    return true;
}

bool DynamicBufferArray::Serialize(PackCursor& cursor) {
    auto count = static_cast<uint32_t>(entries.size());
    if (!PackFields(cursor, valueA, lists) || !PackCount(cursor, count, 8)) return false;
    if (cursor.IsUnPacking()) {
        entries.clear();
        entries.resize(count);
    }
    for (DynamicBuffer& each : entries) {
        if (!PackUInt32(cursor, each.id)) return false;
        if (cursor.IsUnPacking()) each.indices = std::make_unique<IndexBuffer>();
        if (!each.indices || !each.indices->Serialize(cursor)) return false;
    }
    return true;
}
