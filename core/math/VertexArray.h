#pragma once

// The vertices of a mesh, in the game's own axes and in the layout that their format word names. Drawing, picking and
// collision read the same array; polygons point into it.
//
// Contents are changed between LockVertices and UnlockVertices, and nobody else locks meanwhile. An array that a render
// device draws has a class of its own: the device installs its maker, and Create then answers that form.

#include <memory>

#include "core/PackObj.h"
#include "core/RefCounted.h"
#include "core/math/BBox.h"
#include "core/math/VertexLayout.h"

class VertexArray : public RefCounted, public PackObj {
public:
    using Maker = RefHandle<VertexArray> (*)();

    // Without a device, or when it is told so, the plain form, which lives in memory alone.
    static RefHandle<VertexArray> Create(bool isPlain = false);
    static void InstallDeviceForm(Maker maker) { deviceForm = maker; }

    // An array of zeros in place of what was there. One that is static is uploaded once and changed rarely; vertices
    // that follow bones are never static. False without vertices, for an unknown layout or without memory.
    [[nodiscard]] virtual bool Init(uint32_t vertexCount, uint32_t format, bool wantsStatic = true);
    virtual void Clear();
    // The first of `vertexCount` vertices; null while somebody else has locked, and when they do not all exist.
    virtual uint8_t* LockVertices(uint32_t first, uint32_t vertexCount);
    virtual void UnlockVertices(bool updateBounds);

    uint32_t Count() const { return count; }
    const VertexLayout& Layout() const { return layout; }
    bool IsStatic() const { return isStatic; }
    const BBox& Bounds() const { return bounds; }
    // The bounds as they were told last; `Bounds` may follow bones.
    const BBox& SavedBounds() const { return savedBounds; }

    const uint8_t* Vertex(uint32_t index) const {
        platform::Require(index < count, "a vertex lies behind the end of its array");
        return vertices.get() + size_t{index} * layout.stride;
    }
    Vector Position(uint32_t index) const {
        Vector position;
        std::memcpy(&position, Vertex(index), sizeof(position));
        return position;
    }

    // Format and count, the vertices as they stand, and the bounds.
    bool Serialize(PackCursor& cursor) override;

protected:
    VertexArray() = default;

    VertexLayout layout;
    uint32_t count = 0;
    std::unique_ptr<uint8_t[]> vertices;
    bool isStatic = true;
    bool isLocked = false;
    BBox bounds;
    BBox savedBounds;

private:
    static inline Maker deviceForm = nullptr;
};
