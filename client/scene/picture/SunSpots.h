#pragma once

// Where the sun shines through a door or a window onto the floor, the walls and what stands there. A spot is made of
// the pieces of the room's own triangles that the opening's beam meets, and brightens what they show: in the dark more
// than beside a door, where it is light already. All are made anew when the sun has moved.

#include <map>
#include <vector>

#include "client/render/materials/MaterialInstance.h"
#include "client/scene/picture/RoomView.h"

class RenderFrame;

class SunSpots {
public:
    // The way of its rays, and its colour as strong as it shines.
    void SetSun(const Vector& newRays, const RGBAColor& newColor);
    // Over the rooms.
    void Draw(RenderFrame& frame, const std::vector<RoomView::SeenRoom>& seen);
    void Clear() { rooms.clear(); }
    // Those of one room, in its own axes; null where there are none.
    RefHandle<VertexBuffer> Make(const WorldCell& room) const;

private:
    struct Vertex {
        Vector place;
        uint32_t color;
        float u, v;
    };
    // In the axes of the room.
    struct Beam {
        Vector corner, right, up;  // of the opening
        Vector rays, inwards;
    };
    struct Triangle {
        Vector corners[3], normal;
        float lit[3];  // the light in which its corners lie already
        // At a place on it.
        float LitAt(const Vector& place) const;
    };

    static std::vector<Triangle> FindLit(const WorldCell& room, const Beam& beam);
    void AddPieces(const WorldCell& room, const Beam& beam, const RGBAColor& light, std::vector<Vertex>& out) const;

    Vector rays;
    RGBAColor color;
    std::map<uint32_t, RefHandle<VertexBuffer>> rooms;  // null where there is none
    RefHandle<MaterialInstance> material;
};
