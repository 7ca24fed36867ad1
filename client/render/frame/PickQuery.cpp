/*
 * Finds what is drawn within a rectangle of the picture by clipping triangles against it.
 * SetPickRect opens a query and brings the rectangle into clip space, drawers then hand in
 * geometry or ready candidates, and FinishPickRect closes it and cuts off what is hidden. Both
 * lists stay sorted by depth on the way, since the cut depends on that order.
 */
#include "client/render/frame/PickQuery.h"

#include <algorithm>

#include "client/render/RenderDevice.h"

namespace {

constexpr float RayLength = 100000;

void Insert(std::vector<PickEntry>& list, const PickEntry& entry) {
    // Goes behind entries of equal depth, so what was added first stays first.
    list.insert(std::ranges::upper_bound(list, entry.depth, {}, &PickEntry::depth), entry);
}

void DropHidden(std::vector<PickEntry>& list) {
    // With depths 0.2, 0.4 (id 0) and 0.6, only the entry at 0.2 is left. Without an id 0 nothing
    // goes.
    list.erase(std::ranges::find(list, 0u, &PickEntry::id), list.end());
}

}  // namespace

void PickQuery::SetPickRect(const FrameView& view, const platform::PixelRect& rect, uint32_t newValue,
                            const ViewportRect* part) {
    const RenderDevice* const device = RenderDevice::Get();
    results.clear();
    pending.clear();
    isActive = device && !rect.IsEmpty();
    if (!isActive) return;
    const ViewportRect room =
        part ? *part : ViewportRect{0, 0, device->GetBackBufferWidth(), device->GetBackBufferHeight()};
    const uint32_t width = room.width, height = room.height;
    const auto left = static_cast<int32_t>(room.x), top = static_cast<int32_t>(room.y);
    whole.least =
        PixelToClip(rect.left - left, rect.bottom - 1 - top, width, height);  // that pixel's lower left border
    whole.most = PixelToClip(rect.right - left, rect.top - 1 - top, width, height);
    const ClipPoint halfPixel{1 / static_cast<float>(width), 1 / static_cast<float>(height)}, centre = Middle();
    // Clip space is 2 wide, so 1 / width is half a pixel, and this area reaches half of that to
    // either side: at a width of 800 it is 0.00125 wide.
    middle.least = {centre.x - halfPixel.x / 2, centre.y - halfPixel.y / 2};
    middle.most = {centre.x + halfPixel.x / 2, centre.y + halfPixel.y / 2};
    value = newValue;
    if (value == 0) return;
    const ClipPoint corner{whole.least.x + halfPixel.x, whole.most.y - halfPixel.y};
    ray.origin = view.UnprojectPoint(corner);
    ray.direction = view.UnprojectDirection(corner);
    ray.length = RayLength;
}

bool PickQuery::DepthWithin(const Area& area, const Point (&triangle)[3], float& depth) {
    // Not negative on the inner side. The borders are multiplied by w, as dividing the point by a
    // negative w would turn the signs round.
    const auto distance = [&area](const Point& p, int side) {
        switch (side) {
            case 0: return p.z;
            case 1: return p.x - area.least.x * p.w;
            case 2: return area.most.x * p.w - p.x;
            case 3: return p.y - area.least.y * p.w;
            case 4: return area.most.y * p.w - p.y;
            default: return p.w - p.z;
        }
    };
    piece.assign(std::begin(triangle), std::end(triangle));
    for (int side = 0; side < 6 && !piece.empty(); side++) {
        rest.clear();
        for (size_t i = 0; i < piece.size(); i++) {
            const Point &a = piece[i], &b = piece[(i + 1) % piece.size()];
            const float atA = distance(a, side), atB = distance(b, side);
            if (atA >= 0) rest.push_back(a);
            if ((atA < 0) == (atB < 0)) continue;
            // One of the two is negative and the other is not, so the divisor is never 0. With 3
            // at a and -1 at b, t is 0.75.
            const float t = atA / (atA - atB);
            rest.push_back(
                {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t, a.z + (b.z - a.z) * t, a.w + (b.w - a.w) * t});
        }
        std::swap(piece, rest);
    }
    // Depth is linear across the picture, so the nearest point of what is left is one of its
    // corners.
    depth = 1;
    for (const Point& each : piece) {
        if (each.w > 0) depth = std::min(depth, each.z / each.w);
    }
    return !piece.empty();
}

// By the way round in which the picture has its corners, wherever they lie.
bool PickQuery::IsCulled(const Point (&triangle)[3], platform::CullMode cull) {
    if (cull == platform::CullMode::None) return false;
    const auto& [a, b, c] = triangle;
    // The corners (0, 0), (1, 0), (0, 1) with w 1 give 1, which Clockwise keeps. A triangle seen
    // edge-on gives 0 and is left out in either mode.
    const float way = a.x * (b.y * c.w - c.y * b.w) - a.y * (b.x * c.w - c.x * b.w) + a.w * (b.x * c.y - c.x * b.y);
    return cull == platform::CullMode::Clockwise ? way <= 0 : way >= 0;
}

bool PickQuery::Reaches(const FrameView& view, const BBox& box, const Area& area) {
    ClipPoint least, most;
    return view.IsBoxVisible(box, least, most) && least.x <= area.most.x && least.y <= area.most.y &&
           most.x >= area.least.x && most.y >= area.least.y;
}

void PickQuery::AddGeometry(const FrameView& view, const VertexBuffer& vertices, const IndexBuffer& indices,
                            PickEntry entry, platform::CullMode cull) {
    const Area& area = entry.id != 0 ? whole : middle;
    // Bounds at rest do not tell where bones take the vertices, so those are placed first and
    // tested below by the bounds that come of it.
    if (!isActive || (!vertices.FollowsBones() && !Reaches(view, vertices.Bounds(), area))) return;
    const BBox bounds = vertices.FindPlaces(places);
    if (vertices.FollowsBones() && !Reaches(view, bounds, area)) return;
    const Matrix4 toPicture = view.ToPicture();
    const float* const m = toPicture.m;
    // More than the greatest depth of 1, so it still stands if no triangle was hit.
    float nearest = 2;
    for (uint32_t i = 0; i + 2 < indices.Count(); i += 3) {
        Point triangle[3];
        bool isThere = true;
        for (uint32_t j = 0; j < 3; j++) {
            const uint32_t index = indices.Index(i + j);
            isThere &= index < places.size();
            if (!isThere) break;
            const Vector& p = places[index];  // the height is the device's second coordinate
            triangle[j] = {p.x * m[0] + p.z * m[4] + p.y * m[8] + m[12], p.x * m[1] + p.z * m[5] + p.y * m[9] + m[13],
                           p.x * m[2] + p.z * m[6] + p.y * m[10] + m[14],
                           p.x * m[3] + p.z * m[7] + p.y * m[11] + m[15]};
        }
        float depth;
        if (isThere && !IsCulled(triangle, cull) && DepthWithin(area, triangle, depth))
            nearest = std::min(nearest, depth);
    }
    if (nearest > 1) return;
    entry.depth = nearest;
    AddPickCandidate(entry, false);
}

void PickQuery::AddPickCandidate(const PickEntry& entry, bool isPending) {
    // Firm entries go in here as well, so that they still hide pending ones when FinishPickRect
    // falls back to this list.
    Insert(pending, entry);
    if (!isPending) Insert(results, entry);
}

bool PickQuery::FinishPickRect() {
    isActive = false;
    DropHidden(results);
    DropHidden(pending);
    if (results.empty()) std::swap(results, pending);
    return !results.empty();
}
