/*
 * Brings vertices from the processor's copy to the device and draws them, and also answers rays
 * and computes light on that copy. A draw works out which vertices it needs, has them uploaded,
 * and then draws once for each material layer that takes part in the pass. Static vertices have a
 * device buffer of their own that is patched by dirty ranges; others go through a shared ring,
 * where a caller's DrawCache can save the writing. Version numbers from one shared counter tell
 * whether such a cache still fits, so whatever changes the vertices has to raise them.
 */
#include "client/render/geometry/VertexBuffer.h"

#include <algorithm>
#include <utility>

#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/geometry/VertexWriter.h"
#include "client/services/CrashReporter.h"

using platform::Primitive;

namespace {

// What shaders read: position, normal, colour and three vectors; fixed functions do without the vectors.
constexpr uint32_t ShaderFormat = 0x70000052;
constexpr uint32_t FixedFormat = 0x12;

// Every array of vertices that is made while this library is there can be drawn.
const bool isInstalled = [] {
    VertexArray::InstallDeviceForm([]() -> RefHandle<VertexArray> { return CreateVertexBuffer(); });
    return true;
}();

// Null without a device or with one of another kind. DeviceFormat and DrawLayers use the answer
// unchecked, so the drawing methods test it before they get there.
D3DRenderDevice* DrawingDevice() {
    return RenderDevice::Get() ? RenderDevice::Get()->AsD3DDevice() : nullptr;
}

// The reverse of PrimitiveCount: a strip of 4 triangles takes 6 vertices. For strips and fans,
// zero primitives would still give one or two vertices, so callers rule out zero themselves.
uint32_t VerticesOf(Primitive type, uint32_t primitives) {
    switch (type) {
        case Primitive::PointList: return primitives;
        case Primitive::LineList: return 2 * primitives;
        case Primitive::LineStrip: return primitives + 1;
        case Primitive::TriangleList: return 3 * primitives;
        case Primitive::TriangleStrip:
        case Primitive::TriangleFan: return primitives + 2;
    }
    return 0;
}

}  // namespace

// Leftover vertices are ignored, so 8 of them make 2 triangles in a list. For strips and fans
// std::max comes before the subtraction, since one vertex less two would wrap around to a huge
// unsigned count.
uint32_t PrimitiveCount(Primitive type, uint32_t vertices) {
    switch (type) {
        case Primitive::PointList: return vertices;
        case Primitive::LineList: return vertices / 2;
        case Primitive::LineStrip: return std::max(vertices, 1u) - 1;
        case Primitive::TriangleList: return vertices / 3;
        case Primitive::TriangleStrip:
        case Primitive::TriangleFan: return std::max(vertices, 2u) - 2;
    }
    return 0;
}

RefHandle<VertexBuffer> CreateVertexBuffer() {
    return MakeRef<VertexBuffer>();
}

// --- the vertices ---------------------------------------------------------------------------------------------------

bool VertexBuffer::Init(uint32_t vertexCount, uint32_t format, bool wantsStatic) {
    if (!VertexArray::Init(vertexCount, format, wantsStatic)) return false;
    own.reset();
    dirtyRanges.clear();
    // A new version makes every DrawCache that was filled from the old vertices miss.
    version = ++lastVersion;
    return true;
}

void VertexBuffer::Clear() {
    VertexArray::Clear();
    own.reset();
    dirtyRanges.clear();
    version = ++lastVersion;
}

uint8_t* VertexBuffer::LockVertices(uint32_t first, uint32_t vertexCount) {
    uint8_t* const locked = VertexArray::LockVertices(first, vertexCount);
    // Only static vertices need ranges. For the others the new version at unlocking is enough, as
    // the next draw then writes them to the ring again.
    if (locked && isStatic) AddDirtyRange(first, vertexCount);
    return locked;
}

void VertexBuffer::UnlockVertices(bool updateBounds) {
    VertexArray::UnlockVertices(updateBounds);
    version = ++lastVersion;
}

bool VertexBuffer::AddDirtyRange(uint32_t first, uint32_t vertexCount) {
    // Comparing with count - first, once first is known to be smaller, avoids a sum that could
    // overflow.
    if (first >= count || vertexCount > count - first) return false;
    const auto covers = [](const Range& a, const Range& b) {
        return a.first <= b.first && a.first + a.count >= b.first + b.count;
    };
    const Range added{first, vertexCount};
    // A range inside a pending one adds nothing, and a larger one replaces those it covers. With
    // {0, 10} pending, {2, 3} changes nothing and {0, 20} takes its place. Ranges that overlap
    // only in part both stay, and their common vertices are written twice.
    if (std::ranges::any_of(dirtyRanges, [&](const Range& each) { return covers(each, added); })) return true;
    std::erase_if(dirtyRanges, [&](const Range& each) { return covers(added, each); });
    dirtyRanges.push_back(added);
    return true;
}

// --- their way to the device ----------------------------------------------------------------------------------------

uint32_t VertexBuffer::DeviceFormat() const {
    // Having no texture sets at all stays that way; the switch only lowers a larger number to one.
    const uint32_t sets = hasSingleTextureSet && layout.textureSets ? 1 : layout.textureSets;
    const uint32_t base = DrawingDevice()->Capabilities().vertexShaders ? ShaderFormat : FixedFormat;
    // The shader format has a colour in any case, so the layout's diffuse bit makes a difference
    // only for fixed functions.
    return base | (layout.format & platform::VertexDiffuse) | sets << platform::VertexSetShift;
}

void VertexBuffer::WriteVertices(uint32_t first, uint32_t vertexCount, uint8_t* target, BBox* bones) const {
    VertexWriter(layout, DeviceFormat(), RenderDevice::Get()->CurrentDrawId())
        .Write(Vertex(first), vertexCount, target, bones);
}

DeviceVertexBuffer* VertexBuffer::UploadStatic() {
    // The format depends on the layout and on the device's capabilities; when it differs, the old
    // buffer has the wrong stride and is replaced as a whole.
    if (!own || own->Format() != DeviceFormat()) {
        own = std::make_unique<DeviceVertexBuffer>();
        ownGeneration = 0;
        if (!own->Init(count, DeviceFormat(), false)) return own.reset(), nullptr;
    }
    if (!own->GetBuffer()) return nullptr;
    // Another generation means that earlier writes no longer count, so one range over everything
    // replaces the pending ones.
    if (ownGeneration != own->Generation()) {
        ownGeneration = own->Generation();
        dirtyRanges = {{0, count}};
    }
    // A range is removed only after it has been written. If BeginWriteAt gives no room, it stays
    // pending and the next draw tries again.
    while (!dirtyRanges.empty()) {
        const Range range = dirtyRanges.back();
        uint8_t* const room = own->BeginWriteAt(range.first, range.count);
        if (!room) return nullptr;
        WriteVertices(range.first, range.count, room, nullptr);
        own->EndWrite();
        dirtyRanges.pop_back();
    }
    return own.get();
}

// Answers the buffer that the vertices stand in; `start` is the place of the first one.
DeviceVertexBuffer* VertexBuffer::Upload(uint32_t first, uint32_t vertexCount, const GeometryDraw& draw,
                                         uint32_t& start) {
    // A static buffer holds all vertices at their own places, so the first one is found at its own
    // index.
    start = first;
    if (isStatic) return UploadStatic();

    const DrawId& now = RenderDevice::Get()->CurrentDrawId();
    // Bones can move vertices that nobody has locked. A new version for each new draw id keeps a
    // cache from showing an old pose, while draws with the same id may share what was written.
    if (FollowsBones() && drawnAs != now) {
        drawnAs = now;
        version = ++lastVersion;
    }
    DeviceVertexBuffer* const ring = RenderDriver::Get()->SharedBuffers().Find(DeviceFormat(), vertexCount);
    if (!ring || !ring->GetBuffer()) return nullptr;
    const DrawCache* const old = draw.cache;
    // The cache serves any part of what it recorded. If it has vertices 100 to 149 at place 400, a
    // draw of 10 from 120 finds them at 400 + 120 - 100 = 420. A draw that updates bounds must
    // write anyway, because the bounds are gathered while writing.
    if (old && old->generation == ring->Generation() && old->version == version && !draw.updatesBounds &&
        old->first <= first && first + vertexCount <= old->first + old->count) {
        start = old->start + first - old->first;
        return ring;
    }
    uint8_t* const room = ring->BeginWrite(vertexCount, start);
    if (!room) {
        // The buffer grows behind this frame, unless it never could.
        if (vertexCount <= DeviceVertexBuffer::MostVertices) {
            DrawingDevice()->SkipNextPresent();
        } else if (!std::exchange(isTooLong, true)) {
            // Reported once for each buffer, as neither Init nor Clear resets the flag.
            CrashReporter::DebugPrint("A shape stays unseen, for it changes and has %u vertices at once", vertexCount);
        }
        return nullptr;
    }
    BBox moved;
    const bool findsBounds = draw.updatesBounds && FollowsBones();
    WriteVertices(first, vertexCount, room, findsBounds ? &moved : nullptr);
    ring->EndWrite();
    if (findsBounds) bounds = moved;
    // Recorded only after the write has succeeded, so a failed one leaves the caller's cache as it
    // was.
    if (draw.cache) *draw.cache = {ring->Generation(), version, first, vertexCount, start};
    return ring;
}

// --- drawing --------------------------------------------------------------------------------------------------------

template <class Draw>
bool VertexBuffer::DrawLayers(const GeometryDraw& draw, const Draw& drawOnce) {
    D3DRenderDevice& device = *DrawingDevice();
    const uint32_t format = DeviceFormat();
    bool isGood = true;
    for (MaterialLayer& layer : draw.material.layers) {
        if (!layer.IsDrawn(draw.pass, device.IsIntoTexture())) continue;
        // A layer whose setup fails is not drawn, but the later ones still get their turn. Layers
        // that sit out this pass do not count as failures.
        isGood &= SetupMaterialPass(device, layer, format, layout.format & platform::VertexDiffuse, draw.color,
                                    draw.light, draw.fades) &&
                  drawOnce(device);
    }
    return isGood;
}

bool VertexBuffer::DrawIndexedRange(IndexBuffer& indices, uint32_t firstIndex, uint32_t primitives,
                                    const GeometryDraw& draw) {
    if (!DrawingDevice() || firstIndex >= indices.Count()) return false;
    // DrawIndexed asks for UINT32_MAX primitives and relies on this limit to get all that the
    // indices make.
    primitives = std::min(primitives, PrimitiveCount(draw.type, indices.Count() - firstIndex));
    // Only the window of vertices that the indices can reach is uploaded. Indices from 10 to 40
    // with a baseVertex of 100 need vertices 110 to 140, which is 31 of them. The sums have 64
    // bits so that a large baseVertex cannot wrap past the check against count.
    const uint64_t first = uint64_t{indices.MinIndex()} + draw.baseVertex;
    const uint64_t last = uint64_t{std::min(indices.MaxIndex(), draw.highestIndex)} + draw.baseVertex;
    if (primitives == 0 || last >= count) return false;

    uint32_t start;
    DeviceVertexBuffer* const buffer =
        Upload(static_cast<uint32_t>(first), static_cast<uint32_t>(last - first + 1), draw, start);
    if (!buffer) return false;
    // Indices on the device are counted from their base, which the window may begin before.
    const uint32_t base = start - (indices.MinIndex() - indices.Base());
    return DrawLayers(draw, [&](D3DRenderDevice& device) {
        device.SetStreamSource(buffer);
        return device.SetIndices(indices, base) && device.DrawIndexed(draw.type, firstIndex, primitives);
    });
}

bool VertexBuffer::DrawRange(uint32_t first, uint32_t primitives, const GeometryDraw& draw) {
    const uint64_t vertexCount = VerticesOf(draw.type, primitives);
    if (!DrawingDevice() || primitives == 0 || first + vertexCount > count) return false;
    uint32_t start;
    DeviceVertexBuffer* const buffer = Upload(first, static_cast<uint32_t>(vertexCount), draw, start);
    return buffer && DrawLayers(draw, [&](D3DRenderDevice& device) {
               device.SetStreamSource(buffer);
               // Here start replaces first, since vertices in the ring stand at other places than
               // in this buffer.
               return device.Draw(draw.type, start, primitives);
           });
}

void VertexBuffer::DrawAhead(Material& material) {
    D3DRenderDevice* const device = DrawingDevice();
    // The triangle below reaches vertex 2, so fewer than three vertices cannot serve.
    if (!device || count < 3) return;
    IndexBuffer triangle;
    triangle.Init(3);
    triangle.SetIndex(1, 1);
    triangle.SetIndex(2, 2);
    // Two sets of lights and three passes make six trial draws. They take the ordinary way through
    // DrawIndexed, so each layer is set up as it would be in a scene.
    for (const LightCounts& lights : {LightCounts{1, 0}, LightCounts{1, 1}}) {
        device->BeginTrial(lights);
        for (uint32_t pass = 0; pass < 3; pass++)
            (void)DrawIndexed(triangle, {.material = material, .pass = pass});
        device->EndTrial();
    }
}

// --- on the processor -----------------------------------------------------------------------------------------------

VertexWriter VertexBuffer::Places() const {
    // Static because the writer keeps a reference to it, which has to outlive this call.
    static const DrawId still;
    return {layout, FixedFormat, RenderDevice::Get() ? RenderDevice::Get()->CurrentDrawId() : still};
}

BBox VertexBuffer::FindPlaces(std::vector<Vector>& out) const {
    const VertexWriter places = Places();
    BBox box;
    out.resize(count);
    for (uint32_t i = 0; i < count; i++)
        box.AddPoint(out[i] = places.Position(Vertex(i)));
    return box;
}

// Tests each triangle against the ray, first by its plane and then by its edges, and keeps the
// nearest hit. `first` must not lie beyond the number of indices, as the subtraction below is
// unsigned.
bool VertexBuffer::IntersectRay(const Ray& ray, const IndexBuffer& indices, bool isTwoSided, RayHit& out,
                                uint32_t first, uint32_t indexCount) const {
    const VertexWriter places = Places();
    const Vector end = ray.GetEnd();
    const uint32_t last = first + std::min(indices.Count() - first, indexCount);
    float nearest = -1;
    // An incomplete triple at the end is left out: 7 indices give two triangles.
    for (uint32_t i = first; i + 2 < last; i += 3) {
        Vector corners[3];
        bool isThere = true;
        for (uint32_t j = 0; j < 3; j++) {
            const uint32_t index = indices.Index(i + j);
            isThere &= index < count;
            // After one index out of range no further corner is read, and the triangle is skipped
            // below.
            if (isThere) corners[j] = places.Position(Vertex(index));
        }
        const Vector side = corners[1] - corners[0], otherSide = corners[2] - corners[0];
        const Vector cross = side.Cross(otherSide);
        // A triangle with hardly any area has no usable normal, and normalizing would divide by
        // almost nothing.
        if (!isThere || cross.Length() < Tolerance) continue;
        const Vector normal = cross.Normalized();
        // Signed distances of the ray's ends from the plane, positive in front. With 2 and 1 both
        // ends are in front and the plane is never reached, so the costlier test is spared.
        const float fromOrigin = normal.Dot(ray.origin - corners[0]), fromEnd = normal.Dot(end - corners[0]);
        const bool isBehind = fromOrigin < -Tolerance;
        if ((isBehind && !isTwoSided) || (fromOrigin > Tolerance && fromEnd > Tolerance) ||
            (isBehind && fromEnd < -Tolerance)) {
            continue;
        }

        const Vector p = ray.direction.Cross(otherSide);
        const float determinant = side.Dot(p);
        if (std::abs(determinant) <= Tolerance) continue;
        const Vector toOrigin = ray.origin - corners[0], q = toOrigin.Cross(side);
        // u and v are the shares of the two sides that lead from the first corner to the hit. It
        // is inside when neither is negative and their sum is at most 1; 0.25 and 0.25 are inside,
        // 0.7 and 0.6 are not.
        const float u = toOrigin.Dot(p) / determinant, v = ray.direction.Dot(q) / determinant;
        const float distance = otherSide.Dot(q) / determinant;
        if (u < 0 || u > 1 || v < 0 || u + v > 1 || (nearest >= 0 && distance >= nearest)) continue;
        nearest = distance;
        out.point = corners[0] + side * u + otherSide * v;
        out.normal = normal;
    }
    // Without a hit this is negative while point and normal keep what they had, so the caller must
    // go by the result.
    out.fraction = nearest / ray.length;
    return nearest >= 0;
}

void VertexBuffer::LightVertices(const Vector& direction, const RGBAColor& sun, const RGBAColor& ambient) {
    constexpr uint32_t needed = platform::VertexNormal | platform::VertexDiffuse | platform::VertexSpecular;
    if ((layout.format & needed) != needed) return;
    uint8_t* vertex = LockVertices(0, count);
    if (!vertex) return;
    for (uint32_t i = 0; i < count; i++, vertex += layout.stride) {
        Vector normal;
        uint32_t packed;
        std::memcpy(&normal, vertex + layout.normal, sizeof normal);
        // The unlit colour is read from the specular field and the lit one goes to diffuse. The
        // source stays as it is, so the vertices can be lit again in another light.
        std::memcpy(&packed, vertex + layout.specular, sizeof packed);
        RGBAColor color;
        color.FromARGB(packed);
        // The direction is the way the light travels, so a normal against it gives a positive
        // strength. Facing the sun fully with an alpha of 0.5 gives 0.5; with sun.r 1, ambient.r
        // 0.2 and color.r 0.5, red becomes (0.5 + 0.2) * 0.5 = 0.35.
        const float strength = std::max(0.0f, -normal.Dot(direction) * color.a);
        const RGBAColor lit{(strength * sun.r + ambient.r) * color.r, (strength * sun.g + ambient.g) * color.g,
                            (strength * sun.b + ambient.b) * color.b, color.a};
        packed = PackClamped(lit);
        std::memcpy(vertex + layout.diffuse, &packed, sizeof packed);
    }
    // No position has changed, so the bounds can stay.
    UnlockVertices(false);
}
