#pragma once

// Lamps as they shine into the air around them. Those outside are seen at night, as far as the land is drawn: what a
// lamp hangs on may be too small to be drawn from there, but its light is not.

#include <span>
#include <vector>

#include "client/render/IndexBuffer.h"
#include "client/render/Light.h"
#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"
#include "client/scene/picture/LandscapeDrawObject.h"

class LampGlows {
public:
    // Finds what lamps there are around the viewer, some blocks at a time.
    void Update(const LandscapeDrawObject& land);
    // The darkness outside is 0 by day, and 1 at the most. In rooms, lamps shine at all times.
    void Draw(RenderFrame& frame, float darkness, std::span<const Light* const> inRooms = {});
    void Clear() {
        centre = 0;
        lamps.clear();
    }

    size_t Count() const { return lamps.size(); }

private:
    static constexpr uint32_t Most = 256;
    struct Lamp {
        Position place;
        RGBAColor color;
    };

    void Look(DataID block);
    bool Prepare();

    uint32_t centre = 0;
    int32_t ring = 0;  // of blocks around it, which is looked at next
    std::vector<Lamp> lamps, found;
    RefHandle<MaterialInstance> material;
    VertexBuffer vertices;
    IndexBuffer quads;
};
