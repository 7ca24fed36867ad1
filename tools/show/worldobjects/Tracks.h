#pragma once

// Ways as a picture: from above, from the side, and how fast they are gone.

#include <string>
#include <vector>

#include "core/math/RGBAColor.h"
#include "core/math/Vector.h"

class Tracks {
public:
    struct Step {
        float time;
        Vector place;
        float speed;
    };

    // In the order of their colours; the first lies lowest.
    void Begin(const RGBAColor& color) { tracks.push_back({color, {}}); }
    void Add(size_t track, const Step& step) { tracks[track].steps.push_back(step); }
    // Answers the program's exit code.
    int Save(const std::string& path) const;

private:
    struct Track {
        RGBAColor color;
        std::vector<Step> steps;
    };
    std::vector<Track> tracks;
};
