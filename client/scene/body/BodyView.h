#pragma once

// From where a body is seen, and in which light.

#include "core/InstanceID.h"
#include "core/math/Matrix4.h"
#include "core/math/Position.h"
#include "core/math/RGBAColor.h"

class RenderFrame;

struct BodyView {
    Position position = {};
    Vector scale{1, 1, 1};  // with those of whom it hangs on, but without the body's own
    RGBAColor color = {};   // multiplies its materials; the alpha is how much of it is seen
    RGBAColor light = {};   // how much of that of lamps and the sun comes to where it stands
    float distance = 0;     // from the viewer
    bool isDynamic = false;
    bool isOwn = false;                // out of its eyes: its head is not drawn
    InstanceID id = InstanceID::Null;  // by which it is picked
};

// How the player wants things to be drawn, and how quickly this machine does it.
struct BodyDetail {
    uint32_t row = 0;       // of a setup's distances
    uint32_t material = 0;  // the passes that materials have near by
    float share = 1;        // of all distances

    static BodyDetail Chosen(bool isDynamic, double framesPerSecond);
};

// From the axes of a body that stands there, and is stretched so, into those of its block.
Matrix4 ToBlock(const Position& position, const Vector& scale);

// One drawing of a body, for all that it consists of.
struct BodyDraw {
    BodyDraw(RenderFrame& inFrame, const BodyView& ofView, const Vector& ownScale, const RGBAColor& withColor);

    RenderFrame& frame;
    const BodyView& view;
    Vector scale;
    float size;  // by which its distances are stretched
    RGBAColor color;
    Matrix4 matrix;  // ToBlock
    BodyDetail detail;
};
