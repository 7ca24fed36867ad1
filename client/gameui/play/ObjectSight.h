#pragma once

// Where things of the world appear on the screen.

#include <vector>

#include "core/math/BBox.h"
#include "core/math/Position.h"
#include "platform/win/Geometry.h"

class WorldObject;
class WorldView;

// The mean of the last boxes that an object had, so that what hangs on it does not tremble.
class BoxHistory {
public:
    // Of so many; at least the newest counts.
    BBox Add(const BBox& newest, int32_t most);
    void Clear() { boxes.clear(); }

private:
    std::vector<BBox> boxes;
    size_t oldest = 0;
};

class ObjectSight {
public:
    // As the next picture is taken. It is told once a frame.
    void LookThrough(WorldView& view, platform::Size screenSize);
    void SetAveragedFrames(int32_t frames) { averagedFrames = frames; }
    // Rows above and below in which nothing is shown.
    void SetTopInset(uint32_t height) { topInset = static_cast<int32_t>(height); }
    void SetBottomInset(uint32_t height) { bottomInset = static_cast<int32_t>(height); }
    platform::Size Screen() const { return screen; }
    platform::PixelRect Room() const { return {0, topInset, screen.width, screen.height - bottomInset}; }

    // Whether it could be seen at all: it stands in the world, and is not hidden.
    static bool IsDrawn(const WorldObject* object);
    // The rectangle around the mean of its boxes. False when that lies beside the screen: then it tells on which side,
    // also of what is behind the viewer.
    bool Project(const WorldObject& object, const BBox& newest, BoxHistory& history, platform::PixelRect& seen) const;
    // Where a label of that size hangs above it, or so much higher. It is not cut by the edge of the screen.
    bool ProjectLabel(const WorldObject& object, BoxHistory& history, platform::Size size, int32_t rise,
                      platform::PixelRect& place) const;

private:
    Position eye;
    platform::Size screen;
    float halfWidth = 1, halfHeight = 1;  // of the picture, a metre away
    int32_t averagedFrames = 1;
    int32_t topInset = 0, bottomInset = 0;
};
