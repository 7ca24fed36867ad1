/*
 * Works out where an object's box, and a label above it, fall on the screen. LookThrough has to
 * store the viewer's place and the picture's proportions before anything is projected. Project
 * smooths the box through the caller's BoxHistory, turns its corners into the viewer's space and
 * puts a rectangle around them; ProjectLabel builds on that and keeps the label inside Room.
 */
#include "client/gameui/play/ObjectSight.h"

#include <algorithm>
#include <cmath>

#include "client/objects/world/WorldObject.h"
#include "client/render/ScreenRegion.h"
#include "client/scene/WorldView.h"

BBox BoxHistory::Add(const BBox& newest, int32_t most) {
    const auto room = static_cast<size_t>(std::max(most, 1));
    if (boxes.size() < room) {
        boxes.push_back(newest);
    } else {
        // Once full, the boxes are used as a ring. With room for 3, the fourth box replaces index
        // 0, the fifth index 1, and so on.
        boxes[oldest++ % room] = newest;
    }
    BBox mean{{}, {}};
    for (const BBox& each : boxes) {
        mean.min += each.min;
        mean.max += each.max;
    }
    const float share = 1 / static_cast<float>(boxes.size());
    return {mean.min * share, mean.max * share};
}

void ObjectSight::LookThrough(WorldView& view, platform::Size screenSize) {
    eye = view.GetViewPosition();
    screen = screenSize;
    // A field of view of 90 degrees gives tan(45°) = 1, so the picture reaches one metre up at one
    // metre away. At 1920 by 1080 halfWidth is then about 1.78.
    halfHeight = std::tan(view.Camera().FieldOfView() * RadiansPerDegree / 2);
    halfWidth = halfHeight * static_cast<float>(screen.width) / static_cast<float>(std::max(screen.height, 1));
}

bool ObjectSight::IsDrawn(const WorldObject* object) {
    return object && object->IsInWorld() && !object->IsHidden() && !object->HasNoVisual() &&
           (object->Has(object_flag::DrawnA) || object->Has(object_flag::DrawnB));
}

bool ObjectSight::Project(const WorldObject& object, const BBox& newest, BoxHistory& history,
                          platform::PixelRect& seen) const {
    constexpr float Nearest = 0.05f;  // metres
    constexpr float Farthest = 8;     // beside the picture, in halves of it
    const Position& place = object.GetWorldPosition();
    if (place.cellId == 0 || eye.cellId == 0) return false;
    const BBox box = history.Add(newest, averagedFrames);

    // Its own axes, as the viewer sees them: to the right, ahead, and up.
    const auto turned = [&](const Vector& axis) { return eye.GlobalToLocalVec(place.LocalToGlobalVec(axis)); };
    // The axes are turned once, so each of the eight corners below needs just a weighted sum of
    // them.
    const Vector origin = eye.LocalToLocal(place, {}), x = turned({1, 0, 0}), y = turned({0, 1, 0}),
                 z = turned({0, 0, 1});
    // The bounds start inside out. Every corner is clamped to the same limits, so the first one
    // already replaces them.
    ClipPoint least{Farthest, Farthest}, most{-Farthest, -Farthest};
    bool isInFront = false;
    for (int i = 0; i < 8; i++) {
        const Vector corner = box.GetCorner(i);
        const Vector point = origin + x * corner.x + y * corner.y + z * corner.z;
        isInFront |= point.y > Nearest;
        // What is behind stays on its side.
        const float distance = std::max(std::fabs(point.y), Nearest);
        const ClipPoint shown{std::clamp(point.x / (distance * halfWidth), -Farthest, Farthest),
                              std::clamp(point.z / (distance * halfHeight), -Farthest, Farthest)};
        least = {std::min(least.x, shown.x), std::min(least.y, shown.y)};
        most = {std::max(most.x, shown.x), std::max(most.y, shown.y)};
    }
    const auto width = static_cast<uint32_t>(screen.width), height = static_cast<uint32_t>(screen.height);
    // Up is positive in clip space but rows count downwards, so the top left pixel comes from the
    // least x and the most y.
    ClipToPixel({least.x, most.y}, width, height, seen.left, seen.top);
    ClipToPixel({most.x, least.y}, width, height, seen.right, seen.bottom);
    // `seen` is filled in before this test, so a caller can use its side even when the answer is
    // false.
    return isInFront && least.x <= 1 && most.x >= -1 && least.y <= 1 && most.y >= -1;
}

bool ObjectSight::ProjectLabel(const WorldObject& object, BoxHistory& history, platform::Size size, int32_t rise,
                               platform::PixelRect& place) const {
    platform::PixelRect seen;
    if (!Project(object, object.GetScaledBox(), history, seen)) return false;
    const platform::PixelRect room = Room();
    const auto within = [](int32_t wanted, int32_t least, int32_t most) {
        // std::clamp needs its lower bound not to exceed the upper. A label 120 wide in a room of
        // 0 to 100 would have -20 as its upper bound; raised to 0, it keeps the label at the left
        // edge.
        return std::clamp(wanted, least, std::max(least, most));
    };
    place = platform::PixelRect::Of(
        {within(seen.left + seen.Width() / 2 - size.width / 2, room.left, room.right - size.width),
         within(seen.top - size.height - rise, room.top, room.bottom - size.height)},
        size);
    return true;
}
