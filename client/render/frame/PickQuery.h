#pragma once

// Asks what is drawn within a rectangle of the picture. While it is active, whoever draws tells what there is of it:
// triangles exactly, by what is left of them inside the rectangle.

#include <vector>

#include "client/render/frame/FrameView.h"
#include "client/render/geometry/VertexBuffer.h"
#include "platform/win/Geometry.h"

struct ViewportRect;

struct PickEntry {
    uint64_t id = 0;     // of what was hit
    uint32_t value = 0;  // two that the drawer knows the meaning of
    uint32_t part = 0;
    float depth = 0;  // from 0, before the eye, to 1
};

class PickQuery {
public:
    // In pixels of the back buffer, which the view fills, or else only that part of it. With a value that is not 0 there
    // is a ray through the corner, too.
    void SetPickRect(const FrameView& view, const platform::PixelRect& rect, uint32_t value,
                     const ViewportRect* part = nullptr);
    bool IsActive() const { return isActive; }
    uint32_t Value() const { return value; }
    const Ray& PickRay() const { return ray; }

    // The triangles as the world matrix places them.
    void AddGeometry(const FrameView& view, const VertexBuffer& vertices, const IndexBuffer& indices, PickEntry entry);
    // What is only pending counts where nothing else is hit.
    void AddPickCandidate(const PickEntry& entry, bool isPending);
    // True when there is something.
    bool FinishPickRect();
    // Nearest first.
    const std::vector<PickEntry>& Results() const { return results; }

private:
    // The nearest depth of what lies within the rectangle; false for nothing.
    struct Point {
        float x, y, z, w;
    };
    bool DepthWithin(const Point (&triangle)[3], float& depth);

    bool isActive = false;
    uint32_t value = 0;
    ClipPoint least, most;
    Ray ray;
    std::vector<PickEntry> results, pending;
    std::vector<Point> piece, rest;
};
