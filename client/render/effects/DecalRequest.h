#pragma once

// What a mark is to be, for who asks for one (DecalManager.h).

#include "client/data/DataID.h"
#include "core/math/RGBAColor.h"
#include "core/math/Vector.h"

struct DecalRequest {
    DataID materialId = 0;  // of an instance
    float lifetime = 1;     // seconds
    Vector size{1, 1, 1};   // along the direction, across it, and how far above and below the place it reaches
    Vector direction{1, 0, 0};
    RGBAColor color = {};
    uint32_t isForOnePicture = 0;  // what is asked for anew in every frame, as shadows under feet: it does not fade
};
