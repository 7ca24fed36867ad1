#pragma once

// The parts of a mesh that are drawn for themselves, by their indices or as a range of its vertices. A level of detail
// has such an array.

#include "client/render/geometry/VertexBuffer.h"

struct DynamicBuffer {
    uint32_t id = 0xFFFFFFFF;
    std::unique_ptr<IndexBuffer> indices;
    // Without indices.
    uint32_t firstVertex = 0;
    uint32_t vertexCount = 0;
    platform::Primitive primitiveType = platform::Primitive::TriangleList;
    DrawCache cache;

    // False when there are indices already.
    [[nodiscard]] bool CreateIndexed(platform::Primitive type, uint32_t count, uint32_t indexSize, bool isStatic);
    [[nodiscard]] bool SetRange(platform::Primitive type, uint32_t first, uint32_t count);

    // Draws its part of the vertices. The draw's type and cache do not count.
    bool Draw(VertexBuffer& vertices, GeometryDraw draw);
};

class DynamicBufferArray final : public PackObj {
public:
    // Fresh entries, unless there are so many already. False for none.
    bool Resize(uint32_t count);
    void Clear() { entries.clear(); }

    // Entries without indices cannot be packed. All that are read are lists of triangles.
    bool Serialize(PackCursor& cursor) override;

    uint32_t valueA = 1;  // nothing heeds it
    uint32_t lists = 7;   // in which of its owner's it is, by bits
    std::vector<DynamicBuffer> entries;
};
