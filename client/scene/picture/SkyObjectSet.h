#pragma once

// What stands in the sky: the dome itself, sun and moon, stars and clouds. Things of the world like others, but always
// around the eye, and coloured by the hour.

#include <memory>
#include <optional>
#include <vector>

#include "client/render/frame/SunFlare.h"
#include "client/scene/body/LooseBody.h"
#include "client/scene/sky/DydData.h"

class SkyObjectSet {
public:
    // As the day has them at that part of it.
    void Update(const DydData& day, float time);
    void PlaceAtCamera(const Position& camera);
    // Lies over the whole picture, that much of it. Who has one is under water.
    void SetTint(float share, const RGBAColor& color) { tint = {color.r, color.g, color.b, share}; }
    // Those of one part of the sky, as far as they are seen in that pass. The first part, 0, lies behind everything, so
    // it is drawn last, where there is nothing else. The others lie over it, and with them the tint, or else what the
    // sun throws onto the lens.
    void Draw(RenderFrame& frame, uint32_t part, uint32_t pass);
    void Clear();

private:
    struct Thing {
        DataID visual = 0;
        std::unique_ptr<LooseBody> object;
        std::unique_ptr<SunFlare> flare;
    };
    static void Place(const SkyObjectState& state, Thing& thing);
    static Vector WayTo(const Thing& thing);

    DataID dayId = 0;
    std::vector<SkyObjectState> states;
    std::vector<Thing> things;  // one for each state
    RGBAColor tint{0, 0, 0, 0};
};
