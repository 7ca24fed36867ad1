#pragma once

// What the kinds of ground look like from afar, for the picture of the far land.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/math/RGBAColor.h"

struct FarGround {
    struct Band {
        float steepest = 1;  // the squared sine
        std::string paint;   // the first
        std::vector<RGBAColor> colours;
    };
    std::vector<Band> bands;
};

struct FarGrounds {
    RGBAColor painted;                    // what the vertices of the far land have, where there is a picture of it
    std::map<uint32_t, FarGround> kinds;  // by their types
};

class DataMaker;

// As a source of grounds tells it. Null, after telling why, when it makes no sense.
std::shared_ptr<const FarGrounds> FindFarGrounds(DataMaker& maker, const std::string& source);
