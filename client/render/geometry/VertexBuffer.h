#pragma once

// Vertices that a render device draws.
//
// They are kept once, in the game's own layout and axes, where picking and collision read them too. On their way to the
// device they change into its layout, with the height as the second coordinate. Static ones go there when they have
// changed. All others, and those that follow bones, are written into a ring that they share with others, and stay there
// as long as it has room.

#include <memory>
#include <span>
#include <vector>

#include "client/render/DeviceVertexBuffer.h"
#include "client/render/IndexBuffer.h"
#include "client/render/RenderDevice.h"
#include "client/render/materials/Material.h"
#include "core/math/Ray.h"
#include "core/math/VertexArray.h"

// Where vertices stand in the ring, for the next draw of the same ones. Their user keeps it.
struct DrawCache {
    static constexpr uint32_t None = 0xFFFFFFFF;
    uint32_t generation = None;
    uint32_t version = 0;
    uint32_t first = 0, count = 0;  // which of the vertices they are
    uint32_t start = 0;
};

struct GeometryDraw {
    Material& material;
    uint32_t pass = 0;  // of those that the material's layers may ask for
    RGBAColor color = {};
    RGBAColor light = {};  // how much comes there of that of lamps and the sun
    platform::Primitive type = platform::Primitive::TriangleList;
    uint32_t baseVertex = 0;             // added to every index
    uint32_t highestIndex = UINT32_MAX;  // of those that are drawn, where the caller knows it
    DrawCache* cache = nullptr;
    bool updatesBounds = false;  // of vertices that follow bones
    bool fades = false;          // is seen through as the colour's alpha says, however opaque its material is
};

struct RayHit {
    Vector point;
    Vector normal;
    float fraction = 0;  // of the ray's length
};

class VertexWriter;

class VertexBuffer final : public VertexArray {
public:
    [[nodiscard]] bool Init(uint32_t vertexCount, uint32_t format, bool wantsStatic = true) override;
    void Clear() override;
    uint8_t* LockVertices(uint32_t first, uint32_t vertexCount) override;
    void UnlockVertices(bool updateBounds) override;
    // The device gets one set of texture coordinates, however many there are. Before the first draw.
    void SetSingleTextureSet(bool on) { hasSingleTextureSet = on; }
    // Vertices that the device has to hear of. False when they do not all exist.
    bool AddDirtyRange(uint32_t first, uint32_t vertexCount);

    // Once for each layer of the material that is drawn in this pass. False when something could not be drawn.
    bool DrawIndexed(IndexBuffer& indices, const GeometryDraw& draw) {
        return DrawIndexedRange(indices, 0, UINT32_MAX, draw);
    }
    // As many primitives as there are, or fewer.
    bool DrawIndexedRange(IndexBuffer& indices, uint32_t firstIndex, uint32_t primitives, const GeometryDraw& draw);
    bool DrawRange(uint32_t first, uint32_t primitives, const GeometryDraw& draw);
    // For the time of loading: prepares the driver for all draws with this material in scenes that have one sun, and a
    // lamp at the most.
    void DrawAhead(Material& material);

    bool FollowsBones() const { return layout.extras != 0; }
    // Where all of them stand, as the bones are now.
    BBox FindPlaces(std::vector<Vector>& out) const;
    // The nearest triangle that the ray meets, from its front, or from both sides; of all, or of those with some
    // indices.
    [[nodiscard]] bool IntersectRay(const Ray& ray, const IndexBuffer& indices, bool isTwoSided, RayHit& out,
                                    uint32_t first = 0, uint32_t indexCount = UINT32_MAX) const;
    // The colour of each vertex becomes its second colour in this light. That one's alpha tells how much of the sun
    // reaches the vertex.
    void LightVertices(const Vector& direction, const RGBAColor& sun, const RGBAColor& ambient);

private:
    struct Range {
        uint32_t first, count;
    };
    VertexWriter Places() const;
    uint32_t DeviceFormat() const;
    // What the device is to hold, as the bones stand now.
    void WriteVertices(uint32_t first, uint32_t vertexCount, uint8_t* target, BBox* bones) const;
    DeviceVertexBuffer* Upload(uint32_t first, uint32_t vertexCount, const GeometryDraw& draw, uint32_t& start);
    DeviceVertexBuffer* UploadStatic();
    template <class Draw>
    bool DrawLayers(const GeometryDraw& draw, const Draw& drawOnce);

    bool hasSingleTextureSet = false;
    static inline uint32_t lastVersion = 0;
    uint32_t version = ++lastVersion;  // of the vertices as they are; no two buffers share one
    bool isTooLong = false;            // which the log knows
    DrawId drawnAs;                    // the bones of this version
    std::vector<Range> dirtyRanges;
    std::unique_ptr<DeviceVertexBuffer> own;  // of static vertices
    uint32_t ownGeneration = 0;
};

// How many primitives so many vertices or indices make.
uint32_t PrimitiveCount(platform::Primitive type, uint32_t vertices);

// A new one with a reference for the caller.
RefHandle<VertexBuffer> CreateVertexBuffer();
