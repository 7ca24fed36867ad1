/*
 * Paints rooms from above, with a way and marks, into an array of colours and packs it as a PNG.
 * The constructor measures the rooms, steps and marks are gathered afterwards, and Write sizes a
 * canvas to hold it all and paints in layers, each over the one before: ground, block borders,
 * rooms, marks and way. All places are reckoned from the block of the first room, so there must be
 * at least one. The plan keeps a reference to the rooms, which must outlive it.
 */
#include "tools/show/physics/Plan.h"

#include "platform/File.h"
#include "platform/ImageFile.h"

namespace {

constexpr float Scale = 45;  // pixels for a metre

}  // namespace

// The origin is the corner with the least x and the greatest y, since rows run downwards; an area
// of 4 by 3 m becomes 180 by 135 pixels. The members must stay declared in this order, as the
// pixels are counted from the width and height.
struct Plan::Canvas {
    Canvas(const BBox& shown)
        : origin{shown.min.x, shown.max.y, 0},
          width(static_cast<int>((shown.max.x - shown.min.x) * Scale)),
          height(static_cast<int>((shown.max.y - shown.min.y) * Scale)),
          pixels(static_cast<size_t>(width * height)) {}

    // The half leads to the middle of the pixel rather than to its corner.
    Vector PlaceOf(int x, int y) const {
        return origin + Vector{(static_cast<float>(x) + 0.5f) / Scale, -(static_cast<float>(y) + 0.5f) / Scale, 0};
    }
    Color& At(int x, int y) { return pixels[static_cast<size_t>(y * width + x)]; }

    // Round at its ends. The width counts in pixels.
    void Line(const Vector& from, const Vector& to, float thickness, const Color& color) {
        const auto pixel = [&](const Vector& place) {
            return Vector{(place.x - origin.x) * Scale, (origin.y - place.y) * Scale, 0};
        };
        const Vector a = pixel(from), way = pixel(to) - a;
        // The extra pixel leaves room for the soft edge; a tighter box would cut it off.
        const float reach = thickness / 2 + 1;
        const auto clamp = [](float value, int last) { return WholePart(value, 0, last); };
        for (int y = clamp(a.y + std::min(way.y, 0.0f) - reach, height);
             y < clamp(a.y + std::max(way.y, 0.0f) + reach, height); y++) {
            for (int x = clamp(a.x + std::min(way.x, 0.0f) - reach, width);
                 x < clamp(a.x + std::max(way.x, 0.0f) + reach, width); x++) {
                const Vector offset = Vector{static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0} - a;
                // A line without length, as Disc draws it, would divide by zero here. With the
                // tolerance its part is 0 and the distance is measured from the centre.
                const float length = std::max(way.LengthSquared(), Tolerance);
                // How far along the line its nearest point lies. Keeping it between 0 and 1 makes
                // the ends round.
                const float part = std::clamp(offset.Dot(way) / length, 0.0f, 1.0f);
                // Full colour inside, fading out over one pixel at the edge. For a thickness of 3,
                // a pixel 1.5 away is covered by a half, one at 1.75 by a quarter, and one at 2
                // not at all.
                const float cover = std::clamp(thickness / 2 + 0.5f - (offset - way * part).Length(), 0.0f, 1.0f);
                Color& at = At(x, y);
                at = {at.red + (color.red - at.red) * cover, at.green + (color.green - at.green) * cover,
                      at.blue + (color.blue - at.blue) * cover};
            }
        }
    }
    // A line from the centre to itself, as thick as the disc is wide: a radius of 0.1 m gives 9
    // pixels.
    void Disc(const Vector& center, float radius, const Color& color) {
        Line(center, center, radius * 2 * Scale, color);
    }

    const Vector origin;
    const int width, height;
    std::vector<Color> pixels;
};

Plan::Plan(const Rooms& shownRooms) : rooms(shownRooms), block(rooms.All().front()->GetCellId()) {
    for (const auto& room : rooms.All()) {
        // Each room may lie in another block, so its corners go through the room's frame and then
        // by the offset into the first room's block.
        for (const Polygon& polygon : room->shell) {
            for (const Vector& corner : polygon.Corners())
                bounds.AddPoint(room->position.frame.LocalToGlobal(corner) +
                                LandDefs::BlockOffset(block, room->GetCellId()));
        }
    }
}

void Plan::DrawGround(Canvas& canvas) const {
    for (int y = 0; y < canvas.height; y++) {
        for (int x = 0; x < canvas.width; x++) {
            const Vector place = canvas.PlaceOf(x, y);
            Color& color = canvas.At(x, y);
            color = rooms.HasLand() ? Color{0.62f, 0.66f, 0.46f} : Color{0.9f, 0.9f, 0.9f};
            for (const auto& room : rooms.All()) {
                // The opposite direction to the constructor: from the first room's block into this
                // room's, and from there into the room's own axes.
                const Vector offset = LandDefs::BlockOffset(room->GetCellId(), block);
                const Vector foot = room->position.frame.GlobalToLocal(place + offset);
                // Asked a centimetre above the room's zero height. The loop does not stop at a
                // match, so where rooms overlap the last one gives the colour.
                if (!room->inside.ContainsPoint({foot.x, foot.y, 0.01f})) continue;
                float top = 0;
                for (const Polygon& polygon : room->surfaces) {
                    // Leaves out walls and whatever faces down, such as a ceiling, since nobody
                    // stands on those.
                    if (polygon.plane.normal.z < 0.1f) continue;
                    Vector point{foot.x, foot.y, 0};
                    polygon.plane.SolveZ(point);
                    // Surfaces from 1.2 m upwards would hide the floor and are passed over. Of the
                    // rest the highest counts, and anything below zero counts as zero.
                    if (point.z < 1.2f && polygon.PointInside(point)) top = std::max(top, point.z);
                }
                // The floor at zero gets 0.62, a step of 0.5 m gets 0.77, and just under 1.2 m it
                // comes near 0.98, so no channel overflows.
                const float light = 0.62f + 0.3f * top;
                color = {light, light * 0.96f, light * 0.88f};
            }
        }
    }
}

void Plan::DrawRooms(Canvas& canvas) const {
    constexpr Color Wall{0.2f, 0.18f, 0.16f}, Above{0.45f, 0.4f, 0.36f}, Thing{0.5f, 0.36f, 0.24f};
    for (const auto& room : rooms.All()) {
        const auto place = [&](const Vector& point) {
            return room->position.frame.LocalToGlobal(point) + LandDefs::BlockOffset(block, room->GetCellId());
        };
        for (const Polygon& polygon : room->surfaces) {
            if (std::fabs(polygon.plane.normal.z) > 0.1f) continue;
            // An upright polygon is a line, from one end to the other.
            const Vector along = polygon.plane.normal.Cross({0, 0, 1});
            const auto [first, last] =
                std::minmax_element(polygon.Corners().begin(), polygon.Corners().end(),
                                    [&](const Vector& a, const Vector& b) { return a.Dot(along) < b.Dot(along); });
            float low = FLT_MAX, high = -FLT_MAX;
            for (const Vector& corner : polygon.Corners()) {
                low = std::min(low, corner.z);
                high = std::max(high, corner.z);
            }
            // A wall begins below 1 m and ends above 1.2 m. The side of a table from 0 to 0.8 m,
            // or a shelf from 1.5 to 1.8 m, is drawn thin, and what begins at 2 m or higher is not
            // drawn.
            const bool isWall = low < 1 && high > 1.2f;
            if (low < 2) canvas.Line(place(*first), place(*last), isWall ? 5.0f : 1.5f, isWall ? Wall : Above);
        }
        for (const Cylinder& post : room->posts)
            canvas.Disc(place(post.base), post.radius, Thing);
        for (const Sphere& ball : room->balls)
            canvas.Disc(place(ball.center), ball.radius, Thing);
    }
}

bool Plan::Write(const std::string& path) const {
    constexpr Color Border{0.85f, 0.85f, 0.8f}, Mark{0.8f, 0.2f, 0.15f}, OnGround{0.1f, 0.35f, 0.7f},
        InAir{0.95f, 0.55f, 0.1f};
    // A copy, widened by the steps, because the way may lead out of the rooms.
    BBox shown = bounds;
    for (const Step& step : way)
        shown.AddPoint(step.place);
    shown.min -= {1, 1, 0};
    shown.max += {1, 1, 0};
    Canvas canvas(shown);
    DrawGround(canvas);
    // A block length of zero would never bring x to its end, so the loop does not start then.
    for (float x = 0; LandDefs::BlockLength() > 0 && x <= shown.max.x; x += LandDefs::BlockLength()) {
        if (x >= shown.min.x) canvas.Line({x, shown.min.y, 0}, {x, shown.max.y, 0}, 2, Border);
    }
    DrawRooms(canvas);
    for (const Vector& mark : marks)
        canvas.Disc(mark, 0.1f, Mark);
    for (size_t i = 1; i < way.size(); i++)
        canvas.Line(way[i - 1].place, way[i].place, 3, way[i].isOnGround ? OnGround : InAir);

    platform::Picture picture{static_cast<uint32_t>(canvas.width), static_cast<uint32_t>(canvas.height), 3, {}};
    for (const Color& color : canvas.pixels) {
        // The picture takes three bytes for a pixel, blue first. Clamping comes before the
        // conversion, as a value past 255 does not fit a byte.
        for (const float channel : {color.blue, color.green, color.red})
            picture.bits.push_back(static_cast<std::byte>(std::clamp(channel, 0.0f, 1.0f) * 255));
    }
    std::string file;
    return platform::EncodePng(picture.View(), file) && platform::WriteWholeFile(path, file);
}
