#pragma once

// Windows of houses that are seen from outside. Far away they are painted on the wall, and mirror the sky; nearby one
// looks into the room. On the way from one to the other, that picture of them lies over the opening and fades.

#include <vector>

#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"
#include "client/scene/picture/RoomView.h"

class LightingEnvironment;
class RenderFrame;

class WindowPanes {
public:
    // Over the rooms. The houses are among the things. At night, when `darkness` is 1, lamps shine through the windows
    // from afar and from near.
    void Draw(RenderFrame& frame, const std::vector<RoomView::SeenRoom>& rooms, const std::vector<DrawItem>& things,
              const LightingEnvironment& environment, float darkness);

private:
    static constexpr uint32_t Most = 128, Format = 0x142;  // place, colour and texture
    struct Vertex {
        Vector place;
        uint32_t color;
        float u, v;
    };

    bool Prepare();
    static float OpacityOf(const WorldCell& room, const std::vector<DrawItem>& things);

    Material material;
    VertexBuffer vertices;
    IndexBuffer quads;
};
