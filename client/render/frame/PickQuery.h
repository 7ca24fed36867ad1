#pragma once

// Asks what is drawn within a rectangle of the picture. While it is active, whoever draws tells what there is of it:
// triangles exactly, by what is left of them inside the rectangle.
//
// What has no id is never found, but hides what lies behind it. That is looked up in the middle of the rectangle, which
// is one pixel for the mouse.

#include <vector>

#include "client/render/frame/FrameView.h"
#include "client/render/geometry/VertexBuffer.h"
#include "platform/win/Geometry.h"

struct ViewportRect;

struct PickEntry {
    uint64_t id = 0;     // of what was hit; 0: it is only in the way
    uint32_t value = 0;  // two that the drawer knows the meaning of
    uint32_t part = 0;
    float depth = 0;  // from 0, before the eye, to 1
};

class PickQuery {
public:
    // In pixels of the back buffer, which the view fills, or else only that part of it. With a value that is not 0
    // there is a ray through the corner, too.
    void SetPickRect(const FrameView& view, const platform::PixelRect& rect, uint32_t value,
                     const ViewportRect* part = nullptr);
    bool IsActive() const { return isActive; }
    uint32_t Value() const { return value; }
    const Ray& PickRay() const { return ray; }
    ClipPoint Middle() const { return {(whole.least.x + whole.most.x) / 2, (whole.least.y + whole.most.y) / 2}; }

    // The triangles as the world matrix and the current bones place them, but those that `cull` leaves out.
    void AddGeometry(const FrameView& view, const VertexBuffer& vertices, const IndexBuffer& indices, PickEntry entry,
                     platform::CullMode cull = platform::CullMode::None);
    // What is only pending counts where nothing else is hit.
    void AddPickCandidate(const PickEntry& entry, bool isPending);
    // True when there is something.
    bool FinishPickRect();
    // Nearest first.
    const std::vector<PickEntry>& Results() const { return results; }

private:
    struct Area {
        ClipPoint least, most;
    };
    struct Point {
        float x, y, z, w;
    };
    static bool IsCulled(const Point (&triangle)[3], platform::CullMode cull);
    static bool Reaches(const FrameView& view, const BBox& box, const Area& area);
    // The nearest depth of what lies within the area; false for nothing.
    bool DepthWithin(const Area& area, const Point (&triangle)[3], float& depth);

    bool isActive = false;
    uint32_t value = 0;
    Area whole, middle;
    Ray ray;
    std::vector<PickEntry> results, pending;
    std::vector<Vector> places;
    std::vector<Point> piece, rest;
};
