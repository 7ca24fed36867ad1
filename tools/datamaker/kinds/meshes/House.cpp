// Houses: walls with openings, turf roofs that sag with age, chimneys.

#include <cmath>

#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/meshes/MeshBuilder.h"
#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

// The height in metres where a wall changes from the lower material to the upper one, and from
// which the windows above are measured.
constexpr float Storey = 2.6f;
constexpr float Foundation = 0.7f;  // below the ground, which is not even

// Measured on the wall as seen from outside: left and right from its left corner, low and high
// from the ground.
struct Opening {
    float left, right, low, high;
    bool isDoor;
};

// The order counts, for "house" fills it without naming the members. A Wall keeps only a reference
// to it.
struct Materials {
    DataID wall, upper, gable, roof, wood, door, window;
};

// A wall as seen from outside, from its lower left corner.
class Wall {
public:
    // The outward direction is "along" crossed with up. For the front, (-1, 0, 0) x (0, 0, 1) =
    // (0, 1, 0). A wall that ran the other way would have its outside within the house.
    Wall(MeshBuilder& to, const Materials& with, const Vector& from, const Vector& along, float width, float height,
         float highestRoom)
        : builder(to),
          materials(with),
          origin(from),
          right(along),
          out(along.Cross({0, 0, 1})),
          wide(width),
          high(height),
          roomsUpTo(highestRoom) {}

    // Cuts the wall into a grid along the edges of all openings, and draws the cells that lie in
    // none. A wall 9 wide with a door from 3.15 to 4.25 has cuts at 0, 3.15, 4.25 and 9; in the
    // middle column, the cells up to the door's height stay empty. The storey is a cut as well, so
    // that no cell needs two materials.
    void Draw(const std::vector<Opening>& openings) {
        std::vector<float> across{0, wide}, upwards{-Foundation, std::min(high, Storey), high};
        for (const Opening& each : openings) {
            across.insert(across.end(), {each.left, each.right});
            upwards.insert(upwards.end(), {each.low, each.high});
        }
        std::ranges::sort(across);
        std::ranges::sort(upwards);
        builder.brush.material = materials.wall;
        for (size_t i = 0; i + 1 < across.size(); i++) {
            for (size_t j = 0; j + 1 < upwards.size(); j++) {
                // The middle of a cell is tested, since its corners lie on the edges of openings,
                // where rounding would decide.
                const float x = (across[i] + across[i + 1]) / 2, z = (upwards[j] + upwards[j + 1]) / 2;
                const bool isOpen = std::ranges::any_of(openings, [&](const Opening& each) {
                    return x > each.left && x < each.right && z > each.low && z < each.high;
                });
                builder.brush.material = z < Storey ? materials.wall : materials.upper;
                if (!isOpen) DrawPiece(openings, across[i], across[i + 1], upwards[j], upwards[j + 1]);
            }
        }
        for (const Opening& each : openings)
            DrawOpening(each);
    }

private:
    // "depth" counts into the wall, so a negative one lies in front of it.
    Vector At(float x, float z, float depth = 0) const { return origin + right * x - out * depth + Vector{0, 0, z}; }

    // Damp at its foot, and in the shade of the roof.
    float ShadeAt(float z) const {
        // Two factors, multiplied. The first is 0.7 at the ground and reaches 1 some 0.67 above
        // it; the second is 0.62 at the top and reaches 1 some 0.76 below. A wall 2.4 high is 0.7
        // at its foot and 0.62 under the roof.
        return std::clamp(0.7f + z * 0.45f, 0.6f, 1.0f) * std::clamp(0.62f + (high - z) * 0.5f, 0.62f, 1.0f);
    }
    // Nobody stumbles over the wall below a door.
    static float RoughAt(const std::vector<Opening>& openings, float x, float z) {
        // Depends on the place alone, so pieces that meet in a corner get the same value there.
        // Zero keeps the sill straight over the width of the door, with a little tolerance for
        // rounding.
        return std::ranges::any_of(openings,
                                   [&](const Opening& each) {
                                       return each.isDoor && NearlyEqual(z, each.low) && x > each.left - Tolerance &&
                                              x < each.right + Tolerance;
                                   })
                   ? 0
                   : 1;
    }
    void DrawPiece(const std::vector<Opening>& openings, float left, float end, float low, float top) {
        const float tile = builder.brush.tile;
        // Texture coordinates come from the place on the wall and not from the piece, so the
        // pattern runs on across the cuts.
        builder.Grid(builder.Steps(end - left, 0.7f), builder.Steps(top - low, 0.6f), [&](float x, float y) {
            const float s = left + (end - left) * x, z = low + (top - low) * y;
            return Corner{.place = At(s, z),
                          .u = s / tile,
                          .v = -z / tile,
                          .shade = ShadeAt(z),
                          .rough = RoughAt(openings, s, z)};
        });
    }
    // A block that starts "ahead" in front of the wall and ends "depth" within it: 0.05 and 0.1
    // make it 0.15 thick. Its roughness is zero meanwhile, so it stays straight, and is put back
    // afterwards.
    void Beam(float left, float end, float low, float top, float depth, float ahead) {
        const float rough = std::exchange(builder.brush.rough, 0.0f);
        builder.BeginShape();
        DrawBlock(builder, At(left, low, -ahead), right * (end - left), {0, 0, top - low}, out * (-depth - ahead));
        builder.brush.rough = rough;
    }
    // Lines the hole that Draw has left: two sides, the top and the sill, then the door or window
    // at its back, then the beams around it. Roughness, tint and isSolid are put back; the
    // material is left at wood, so whoever draws next sets their own.
    void DrawOpening(const Opening& each) {
        constexpr float depth = 0.24f;
        const float width = each.right - each.left, height = each.high - each.low;
        const float rough = std::exchange(builder.brush.rough, 0.0f);
        const Vector in = out * -depth, up{0, 0, height}, way = right * width;
        const Vector corner = At(each.left, each.low);
        builder.BeginShape();
        const Vector tint = builder.brush.tint;
        builder.brush.tint = tint * 0.6f;
        builder.brush.material = each.low < Storey ? materials.wall : materials.upper;
        // In all four faces the first edge crossed with the second points into the opening.
        // Exchange the two edges of one, and it faces the wall instead. Only the sill below gets
        // the full tint.
        builder.Face(corner, in, up);
        builder.Face(corner + way + in, in * -1, up);
        builder.Face(corner + up + in, way, in * -1);
        builder.brush.tint = tint;
        builder.Face(corner, way, in);
        // Who is near sees the rooms behind it, if there are any.
        const bool hasRooms = each.low < roomsUpTo, wasSolid = builder.brush.isSolid;
        // An opening leads to rooms when its lower edge is below roomsUpTo. With 2.4, a door at 0
        // does and an upper window at 3.4 does not; with -1, none does. At level 0 such an opening
        // stays empty. At the other levels it gets its picture, which is not solid.
        if (!hasRooms || builder.Level() > 0) {
            builder.brush.isSolid = wasSolid && !hasRooms;
            builder.brush.material = each.isDoor ? materials.door : materials.window;
            builder.BeginShape();
            builder.Picture(corner + in, way, up);
            builder.brush.isSolid = wasSolid;
        }
        builder.brush.material = materials.wood;
        // Beams are left out from level 2 on. A door gets only the upper one, for a lower one
        // would lie across its sill.
        if (builder.Level() < 2) {
            constexpr float into = 0.01f;  // the opening, where its stones would flicker through them
            Beam(each.left - 0.22f, each.right + 0.22f, each.high - into, each.high + 0.17f, 0.1f, 0.05f);
            if (!each.isDoor) Beam(each.left - 0.1f, each.right + 0.1f, each.low - 0.07f, each.low + into, 0.1f, 0.08f);
        }
        builder.brush.rough = rough;
    }

    MeshBuilder& builder;
    const Materials& materials;
    const Vector origin, right, out;
    const float wide, high;
    const float roomsUpTo;
};

// The line of the rafters. An old ridge sags between its gables, and the eaves curve out.
struct Roof {
    // "walls" and "ridge" are heights above the ground; "over" is how far the roof reaches beyond
    // the walls on all sides.
    float length, width, walls, ridge, over;

    // x runs along the ridge and y across it, both from the middle of the house. With length 9,
    // width 6, walls 2.4 and ridge 5.2, the ridge is at 5.2 over the gables and at about 5.05 in
    // the middle. Over the wall, at y = 3, "away" is 0.89 and not 1, which puts the rafters near
    // 2.71, some 0.3 above the wall.
    float HeightAt(float x, float y) const {
        const float half = width / 2, round = 0.35f;
        // The root rounds off the ridge, where the plain distance would leave a sharp crease.
        const float away = (std::sqrt(y * y + round * round) - round) / half;
        // Is 1 in the middle and 0 at the gables. Beyond them, in the overhang, the limit keeps it
        // from going negative, which would bend the ridge upwards.
        const float along = 2 * x / length, middle = std::max(0.0f, 1 - along * along);
        return walls + (ridge - walls) * (1 - away) - 0.028f * length * 0.6f * middle * std::max(0.0f, 1 - away) +
               0.12f * std::max(0.0f, away - 0.75f);
    }
};

// Draws the turf, its hanging edges, the boards below and those along the gables. All of them take
// their points from "at", so they follow the same sagging line. It leaves its own material and
// roughness in the brush; "house" restores them.
void DrawRoof(MeshBuilder& builder, const Materials& materials, const Roof& roof, float thick) {
    const float x0 = -roof.length / 2 - roof.over, across = roof.width / 2 + roof.over,
                way = roof.length + 2 * roof.over;
    // The rows go 14, 7, 4 with the level; fewer than four would lose the curve.
    const uint32_t columns = builder.Steps(way, 0.8f), rows = std::max(4u, 14u >> builder.Level());
    const float tile = 2.6f;
    // From the front's eaves over the ridge to those at the back; seen from above, right is west there.
    const auto at = [&](float x, float y, float above) {
        const float px = -x0 - way * x, py = across * (1 - 2 * y);
        return Vector{px, py, roof.HeightAt(px, py) + above};
    };
    // Metres along the slope for one metre across: a rise of 2.8 over 3 gives about 1.37. Without
    // it, the turf's pattern would be stretched on steep roofs.
    const float slope = std::hypot(1.0f, (roof.ridge - roof.walls) / (roof.width / 2));
    const auto turf = [&](float x, float y) {
        const float down = std::fabs(1 - 2 * y) * across * slope;
        return Corner{at(x, y, thick), x * way / tile, down / tile, 0.84f + 0.16f * (1 - std::fabs(1 - 2 * y))};
    };
    builder.BeginShape();
    builder.brush.material = materials.roof;
    builder.brush.rough = 0.07f;
    builder.Grid(columns, rows, turf);
    for (const float eaves : {0.0f, 1.0f}) {  // what hangs over them
        builder.BeginShape();
        builder.Grid(columns, 1, [&](float x, float y) {
            // At the back the strip runs the other way, so that it too faces outwards. Its upper
            // edge is made of the turf's own points, with the same columns, so no gap opens
            // between them.
            const float along = eaves > 0 ? 1 - x : x;
            Corner corner = turf(along, eaves);
            corner.place.z -= (1 - y) * (thick + 0.06f);
            corner.v += (1 - y) * 0.16f;
            corner.shade = 0.55f + 0.3f * y;
            return corner;
        });
    }
    builder.brush.material = materials.wood;
    builder.BeginShape();
    builder.brush.tint = builder.brush.tint * 0.62f;
    builder.Grid(columns, rows, [&](float x, float y) {
        // Mirrored along the ridge against the turf, which makes this side face down.
        const Vector p = at(1 - x, y, 0);
        return Corner{p, p.x / 2, p.y / 2};
    });
    builder.brush.tint = builder.brush.tint * (1 / 0.62f);
    for (const float end : {0.0f, 1.0f}) {  // boards along the gables
        builder.BeginShape();
        builder.Grid(rows, 1, [&](float x, float y) {
            const float along = end > 0 ? x : 1 - x;
            // From 0.1 below the rafters up to the top of the turf, so the boards cover the open
            // end of the roof.
            const Vector p = at(end, along, -0.1f + y * (thick + 0.1f));
            return Corner{p, along * across, y * 0.15f};
        });
    }
}

// house [ 9 6                     # along its front, and deep
//         walls [ 2.4 ] ridge [ 5.2 ] over [ 0.5 ]
//         doors [ 0.8 ] windows [ -2.6 2.9 ]                 # from its middle
//         back [ 1 ] east [ 0 ] west [ 0 ] above [ -2 2 ]    # more windows; those above on each side of the house
//         loft                                               # a window in each gable
//         open [ 2.4 0 ]                                     # up to there are rooms behind its doors and windows; in
//                                                            # the gables' walls, when that is told, up to there
//         chimneys [ 2.5 ]
//         material, upper, chimney, gable, roof, wood, door, window   # sources ]
const ShapeWord house("house", [](ShapeText& text, MeshBuilder& builder, DataMaker& maker) {
    // The brush is shared with the shapes that follow. This copy also gives the lower walls their
    // material, is where the chimneys start from, and is put back at the end.
    const Brush kept = builder.brush;
    const auto material = [&](const char* keyword) { return MaterialOf(text, keyword, builder, maker); };
    const Materials materials{kept.material,    material("upper"), material("gable"), material("roof"),
                              material("wood"), material("door"),  material("window")};
    const float length = text.Number(0, 9), width = text.Number(1, 6), walls = text.Value("walls", 2.4f);
    const Roof roof{length, width, walls, text.Value("ridge", walls + width * 0.45f), text.Value("over", 0.5f)};
    const float thick = text.Value("thick", 0.26f);
    const std::vector<float> chimneys = text.List("chimneys");
    const std::vector<float> above = text.List("above");
    const std::vector<float> open = text.List("open");
    // A single number serves all four walls, since it is both first and last. open [ 2.4 0 ] opens
    // front and back only: no opening lies lower than 0.
    const float roomsUpTo = open.empty() ? -1 : open.front(), gableRoomsUpTo = open.empty() ? -1 : open.back();
    builder.brush.rough = 0.035f;

    // Turns places counted from the middle of a wall into distances from its left corner. "side"
    // is 1 where the wall runs against its axis and -1 where it runs with it. On a front 9 long,
    // doors [ 0.8 ] has its middle at 4.5 - 0.8 = 3.7, and so reaches from 3.15 to 4.25.
    const auto openings = [&](const char* doors, const char* windows, float wide, float side) {
        std::vector<Opening> all;
        for (const float x : doors ? text.List(doors) : std::vector<float>())
            all.push_back({wide / 2 - x * side - 0.55f, wide / 2 - x * side + 0.55f, 0, 2.1f, true});
        for (const float x : text.List(windows))
            all.push_back({wide / 2 - x * side - 0.42f, wide / 2 - x * side + 0.42f, 0.95f, 1.75f, false});
        for (const float x : walls > Storey + 1 ? above : std::vector<float>()) {
            // One list serves all four walls, so what comes too near a corner is left out: on a
            // gable wall 6 wide, whatever is more than 2.2 from the middle.
            if (std::fabs(x) > wide / 2 - 0.8f) continue;
            all.push_back({wide / 2 - x - 0.42f, wide / 2 - x + 0.42f, Storey + 0.8f, Storey + 1.6f, false});
        }
        return all;
    };
    const float x = length / 2, y = width / 2;
    const auto wall = [&](const Vector& from, const Vector& along, float wide, const std::vector<Opening>& all) {
        // The front and back run along x, and their direction has a y of exactly 0; the others are
        // the gables' walls.
        Wall(builder, materials, from, along, wide, walls, along.y == 0 ? roomsUpTo : gableRoomsUpTo).Draw(all);
    };
    builder.BeginShape();
    // Each wall starts at its left corner as seen from outside, and the last argument of
    // "openings" has to fit its direction. The front lies towards positive y.
    wall({x, y, 0}, {-1, 0, 0}, length, openings("doors", "windows", length, 1));
    wall({-x, -y, 0}, {1, 0, 0}, length, openings(nullptr, "back", length, -1));
    wall({x, -y, 0}, {0, 1, 0}, width, openings(nullptr, "east", width, -1));
    wall({-x, y, 0}, {0, -1, 0}, width, openings(nullptr, "west", width, 1));

    const bool hasLoft = text.Has("loft");
    for (const float side : {1.0f, -1.0f}) {
        builder.BeginShape();
        builder.brush.material = materials.gable;
        builder.brush.rough = 0;
        builder.Grid(builder.Sides(12), 1, [&](float s, float up) {
            // "side" also turns the direction around, so that both gables face outwards. The top
            // ends half the turf's thickness above the rafters, which hides its edge within the
            // roof.
            const float across = (2 * s - 1) * y * side, top = roof.HeightAt(x * side, across) + thick * 0.5f;
            const float z = walls + std::max(0.0f, top - walls) * up;
            // The factor sets the gable slightly before the wall: 13.5 millimetres for a house 9
            // long.
            return Corner{{x * side * 1.003f, across, z}, across / 2, -z / 2, 0.95f - 0.3f * up};
        });
        builder.BeginShape();  // and on behind the rough edge of the wall
        builder.Grid(builder.Sides(12), 1, [&](float s, float up) {
            const float across = (2 * s - 1) * y * side, behind = std::lerp(x - 0.06f, x * 1.003f, up);
            return Corner{{behind * side, across, walls - 0.1f * (1 - up)}, across / 2, (1 - up) * 0.05f, 0.6f};
        });
        if (!hasLoft) continue;
        builder.brush.material = materials.window;
        builder.BeginShape();
        // Centred under the ridge and 0.05 before the gable, so that it does not flicker with it.
        builder.Picture({(x + 0.05f) * side, -0.36f * side, walls + 0.5f}, {0, 0.72f * side, 0}, {0, 0, 0.7f});
    }
    // The rafters lie a hand above the walls. Boards close what is between, or one would look through the loft.
    builder.brush.material = materials.gable;
    for (const float side : {1.0f, -1.0f}) {
        builder.BeginShape();
        builder.Grid(builder.Steps(length, 0.8f), 1, [&](float s, float up) {
            constexpr float Inside = 0.06f, BehindWall = 0.1f;  // rough as that is
            const float along = (1 - 2 * s) * x * side, across = (y - Inside) * side;
            // Starts below the top of the wall and ends within the turf, so that neither edge
            // shows a gap.
            const float low = walls - BehindWall, top = roof.HeightAt(along, across) + thick * 0.5f;
            return Corner{{along, across, std::lerp(low, top, up)}, along / 2, (low - top) * up / 2, 0.6f - 0.2f * up};
        });
    }
    DrawRoof(builder, materials, roof, thick);

    for (const float at : chimneys) {
        // The roof, or the chimney before this one, has changed the brush.
        builder.brush = kept;
        builder.brush.material = material("chimney");
        builder.brush.rough = 0.02f;
        builder.BeginShape();
        // Starts 1 below the ridge, where the turf hides its open foot, and ends 0.95 above it.
        const float top = roof.ridge + 0.95f, low = roof.ridge - 1;
        const auto box = [&](float half, float from, float to) {
            for (int i = 0; i < 4; i++) {
                const Vector out = i == 0   ? Vector{1, 0, 0}
                                   : i == 1 ? Vector{0, 1, 0}
                                   : i == 2 ? Vector{-1, 0, 0}
                                            : Vector{0, -1, 0};
                // "out" after a quarter turn. Each side then starts at its left corner as seen
                // from outside; the bottom is not drawn.
                const Vector along{-out.y, out.x, 0};
                builder.Face(Vector{at, 0, from} + (out - along) * half, along * (2 * half), {0, 0, to - from}, half,
                             from);
            }
            builder.Face({at - half, -half, to}, {2 * half, 0, 0}, {0, 2 * half, 0});
        };
        box(0.42f, low, top);
        builder.BeginShape();
        // A collar near the top that stands out by 0.08 all round.
        box(0.5f, top - 0.28f, top - 0.12f);
    }
    builder.brush = kept;
});

// arches [ 54 4.4 4.5  spans [ 2 17 ] ]: a bridge, its length, width and height; how many arches, and how wide each is.
const ShapeWord arches("arches", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    const float length = text.Number(0, 20), wide = text.Number(1, 4), high = text.Number(2, 4), low = -3;
    const std::vector<float> spans = text.List("spans");
    const float count = spans.empty() ? 1 : spans[0], span = spans.size() > 1 ? spans[1] : length / 2;
    // An arch takes 1.16 times its span, and the rest is pillar: for 17, a field of 19.72 with
    // 2.72 between two arches.
    const float tile = builder.brush.tile, field = span * 1.16f;
    // The roadway is highest in the middle and 0.9 lower at both ends: 4.5 and 3.6.
    const auto top = [&](float x) { return high - 0.9f * std::pow(2 * x / length, 2.0f); };
    const auto bottom = [&](float x) {
        const float from = x + field * count / 2;
        // The distance from the middle of the field that x lies in. With two arches of 17, x =
        // 9.86 is the middle of the second and gives 0, so the arch is at its highest there, 3.75
        // for a height of 4.5. x = 0 lies 9.86 from the middle of its field, beyond the 8.5 of the
        // half span, and is pillar.
        const float inArch = from - field * std::floor(from / field) - field / 2;
        // Pillars and ends go down to "low". This also keeps the root below from getting a
        // negative number.
        if (from < 0 || from > field * count || std::fabs(inArch) >= span / 2) return low;
        return low + (high - 0.75f - low) * std::sqrt(1 - std::pow(2 * inArch / span, 2.0f));
    };
    const uint32_t columns = std::max(24u, 108u >> builder.Level());
    const auto along = [&](float x) { return (x - 0.5f) * length; };
    for (const float side : {1.0f, -1.0f}) {
        builder.BeginShape();
        // Between the curve of the arches and that of the road, a single row fills the whole side.
        // The sign turns the far side around, so that both face outwards.
        builder.Grid(columns, 1, [&](float s, float y) {
            const float x = -along(s) * side, z = bottom(x) + (top(x) - bottom(x)) * y;
            return Corner{{x, side * wide / 2, z}, x / tile, -z / tile, std::clamp(0.75f + z * 0.06f, 0.6f, 1.0f)};
        });
    }
    builder.BeginShape();
    builder.Grid(columns, 1, [&](float s, float y) {
        const float x = along(s);
        return Corner{{x, (y - 0.5f) * wide, top(x)}, x / tile, y * wide / tile};
    });
    builder.BeginShape();
    builder.Grid(columns, 1, [&](float s, float y) {
        // Runs against the roadway above, so that it faces down.
        const float x = -along(s);
        return Corner{{x, (y - 0.5f) * wide, bottom(x)}, x / tile, y * wide / tile, 0.55f};
    });
});

// hull [ 6.5 2.1 0.9  stripe [ blue-paint.mi ] painted [ 1 ] ]: a boat, its length, width and height; the stripe covers so
// many of its six strakes, from above.
const ShapeWord hull("hull", [](ShapeText& text, MeshBuilder& builder, DataMaker& maker) {
    const float length = text.Number(0, 6), wide = text.Number(1, 2), high = text.Number(2, 0.9f);
    const DataID wood = builder.brush.material, stripe = MaterialOf(text, "stripe", builder, maker);
    const uint32_t columns = std::max(6u, 18u >> builder.Level());
    // Along it from stern to bow, and from the keel, 0, to the rail.
    const auto at = [&](float along, float up, float inset) {
        // "t" is -1 at the stern, 0 in the middle and 1 at the bow. "full" is 1 in the middle and
        // 0 at both ends, where the sides meet.
        const float t = 2 * along - 1, full = std::pow(std::max(0.0f, 1 - std::pow(std::fabs(t), 2.6f)), 0.75f);
        // The exponent below 1 makes the hull widen quickly above the keel, which rounds its
        // belly. An inset larger than the half width would cross to the other side, hence the
        // limit.
        const float half = std::max(0.0f, wide / 2 * full * std::pow(up, 0.55f) - inset);
        // Rail and keel both rise towards the ends: with a height of 0.9, the rail to 1.215 and
        // the keel to 0.27.
        const float sheer = 0.35f * t * t * high, keel = 0.3f * std::pow(std::fabs(t), 4.0f) * high;
        return Vector{half, t * length / 2 * (0.93f + 0.07f * up),
                      keel + (high + sheer - keel) * up + inset * (1 - up)};
    };
    constexpr int strakes = 6;
    const auto painted = static_cast<int>(text.Value("painted", 1));
    for (int i = 0; i < strakes; i++) {
        const float low = static_cast<float>(i) / strakes, top = static_cast<float>(i + 1) / strakes;
        for (const float side : {1.0f, -1.0f}) {
            for (const bool isInside : {false, true}) {
                builder.BeginShape();
                // Strakes count from the keel, so painted [ 1 ] is the one with i = 5, and only on
                // its outside.
                builder.brush.material = !isInside && i + painted >= strakes ? stripe : wood;
                // Each strake laps over the one below it.
                const float foot = isInside ? low : std::max(0.0f, low - 0.03f);
                builder.Grid(columns, 1, [&](float x, float y) {
                    // Outside and inside run in opposite directions, as do the two halves of the
                    // boat; that turns each skin the right way.
                    const float along = (side > 0) == isInside ? 1 - x : x, up = foot + (top - foot) * y;
                    // The inner skin lies 0.035 within. Outside, only the lower edge stands out,
                    // by 0.012, over the strake below; with a single row, y is 0 or 1, and 0.5
                    // tells them apart.
                    Vector p = at(along, up, isInside ? 0.035f : y < 0.5f ? -0.012f : 0.0f);
                    p.x *= side;
                    return Corner{p, along * length / 2, -up / 2, isInside ? 0.55f + 0.4f * low : 0.8f + 0.2f * low};
                });
            }
        }
    }
    builder.brush.material = wood;
    for (const float side : {1.0f, -1.0f}) {  // the rail
        std::vector<TubePoint> rail;
        // One point more than there are columns, so the rail bends where the planks do.
        for (uint32_t i = 0; i <= columns; i++) {
            Vector p = at(static_cast<float>(i) / static_cast<float>(columns), 1, 0);
            p.x *= side;
            rail.push_back({p, 0.035f});
        }
        builder.BeginShape();
        DrawTube(builder, rail, 5);
    }
});

}  // namespace
