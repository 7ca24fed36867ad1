// What everything is built of: boxes, what is round, what is bent, stones, and groups of them.

#include <array>
#include <cmath>
#include <numbers>

#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/meshes/MeshBuilder.h"
#include "tools/datamaker/kinds/meshes/ShapeText.h"

namespace {

// Turns the words of a recipe into grids of corners on a MeshBuilder. DrawShapes takes the
// children of a node, DrawShape finds the ShapeWord for a child, and DrawOnce sets the builder's
// brush and place for it, calls its draw function and puts both back. Groups and borrowed parts
// call DrawShapes again, so material, tint and place are handed down through the builder. A
// ShapeText notes which keywords were asked for; what is left over is told as an error after
// drawing, so a keyword has to be asked for before that.
constexpr float Pi = std::numbers::pi_v<float>;

// So that neighbours differ, and each is the same on all levels.
float ChanceOf(const MeshBuilder& builder) {
    // Takes the moved place alone, not the turn: a shape at 1 0 2 gets 3.1 + 14.6 = 17.7, and two
    // shapes on the same spot get the same number.
    return builder.place.Row(3).Dot({3.1f, 5.7f, 7.3f});
}

}  // namespace

// Rows are multiplied from the left, so a shape is first stretched, then leaned, then turned. The
// place is put into row 3 last, so neither lean nor turn moves it.
Matrix4 PlaceOf(ShapeText& text) {
    Matrix4 lean, turn;
    const std::vector<float> angles = text.List("lean");  // forward, to the right
    // A lean with one number or three is passed over, and the shape stands upright.
    if (angles.size() == 2) {
        Matrix4 right;
        lean.SetRotationX(-angles[0] * Pi / 180);
        right.SetRotationY(angles[1] * Pi / 180);
        lean = lean * right;
    }
    turn.SetRotationZ(-text.Value("turn", 0) * Pi / 180);
    const Vector wider = text.Point("stretch", {1, 1, 1});
    Matrix4 stretch;
    stretch.SetScale(wider.x, wider.y, wider.z);
    Matrix4 place = stretch * lean * turn;
    place.SetRow(3, text.Point("at", {}));
    return place;
}

namespace {

// Starts from the brush of what the shape belongs to. Material, tile and rough take the place of
// the inherited ones, while tint is multiplied: 0.5 within 0.5 gives 0.25. Once something is thin,
// what stands in it is thin too, as no keyword turns that back.
Brush BrushOf(ShapeText& text, const MeshBuilder& builder, DataMaker& maker) {
    Brush brush = builder.brush;
    brush.material = MaterialOf(text, "material", builder, maker);
    brush.tint = brush.tint.ScaledBy(text.Point("tint", {1, 1, 1}));
    brush.tile = text.Value("tile", brush.tile);
    brush.rough = text.Value("rough", brush.rough);
    if (text.Has("thin")) brush.isSolid = false;
    const std::vector<float> passage = text.List("passage");
    if (passage.size() == 6)
        brush.passage = BBox{{passage[0], passage[1], passage[2]}, {passage[3], passage[4], passage[5]}};
    // Asked for before the skeleton is looked at, so that the word counts as known on a thing
    // without bones, too.
    const PFileNode* const bones = text.Find("bones");  // which a statue has not
    if (!bones || !builder.skeleton) return brush;
    // Named bones replace the inherited ones, they do not add to them. On the mirrored side the
    // index of the bone's counterpart is taken, so that what is drawn for one arm goes with the
    // other.
    brush.bones.clear();
    for (const RefHandle<PFileNode>& name : bones->Children()) {
        const Skeleton::Bone* const bone = builder.skeleton->Find(*name);
        if (bone) brush.bones.push_back(builder.isOtherSide ? bone->other : builder.skeleton->IndexOf(*bone));
    }
    return brush;
}

void DrawOnce(const ShapeWord& word, ShapeText& text, MeshBuilder& builder, DataMaker& maker) {
    // Kept to be put back at the end, as the brush and place set here are for this shape and what
    // stands in it, not for the next one beside it.
    const Brush brush = builder.brush;
    const Matrix4 place = builder.place;
    builder.brush = BrushOf(text, builder, maker);
    const Matrix4 own = PlaceOf(text);
    const bool isNear = text.Has("near"), isFar = text.Has("far");
    // Level 0 is the finest. A "near" shape is left out from level 1 on, a "far" one on level 0.
    const bool isUnseen = builder.Level() > 0 ? isNear : isFar;
    // Noted even on level 0, where the far shape itself is not drawn.
    builder.growsAfar |= isFar;
    // How often, and from one to the next x, y, z and the degrees around the middle of what it belongs to.
    const std::vector<float> repeat = text.List("repeat");
    // At least one and at most 500 copies, so a 0 still draws the shape once. The shift needs four
    // numbers and the turn a fifth; with fewer they are left out.
    const auto times = repeat.empty() ? 1 : static_cast<uint32_t>(std::clamp(repeat[0], 1.0f, 500.0f));
    Matrix4 step, steps;
    if (repeat.size() > 4) step.SetRotationZ(-repeat[4] * Pi / 180);
    if (repeat.size() > 3) step.SetRow(3, {repeat[1], repeat[2], repeat[3]});
    for (uint32_t i = 0; i < times && !isUnseen; i++) {
        builder.BeginShape();
        // First the shape's own place, then the steps so far, then the place of what it belongs
        // to. So the steps turn around the parent's origin: with repeat [ 4 0 0 0 90 ] a box at 2
        // 0 0 comes to stand four times on a circle of radius 2.
        builder.place = own * steps * place;
        word.draw(text, builder, maker);
        // Begins without a step, so the first copy stands where "at" puts it, and the one after n
        // steps has n shifts and turns.
        steps = steps * step;
    }
    builder.brush = brush;
    builder.place = place;
    // The draw function asks for the keywords of its own shape. Where it was not called, those
    // would look unknown, so an unseen shape is not checked on this level.
    if (!isUnseen) text.TellUnknown();
}

// Looks through the chain that the ShapeWord objects form as they are constructed. An unknown word
// becomes an error at its node, on which MakeMesh gives up.
void DrawShape(const PFileNode& node, MeshBuilder& builder, DataMaker& maker) {
    const ShapeWord* word = ShapeWord::first;
    while (word && !node.ValueIs(word->name))
        word = word->next;
    if (!word) return node.ReportError("nobody knows this shape");

    ShapeText text(node);
    // Asked for before DrawOnce, which ends with TellUnknown and would otherwise report "both" as
    // a word without meaning.
    const bool isOnBothSides = text.Has("both");
    DrawOnce(*word, text, builder, maker);
    if (!isOnBothSides) return;
    const Matrix4 place = builder.place;
    Matrix4 mirror;
    mirror.SetScale(-1, 1, 1);
    // The mirror comes after the place, so it acts across x = 0 of the space the place leads to,
    // not of the group around the shape. A box at x 0.5 in a group at x 1 stands at 1.5 and at
    // -1.5.
    builder.place = place * mirror;
    // Switched over rather than set, in step with the mirror: in a group that is itself on the
    // other side, a second mirroring leads back to the first side and its bones.
    builder.isOtherSide = !builder.isOtherSide;
    DrawOnce(*word, text, builder, maker);
    builder.isOtherSide = !builder.isOtherSide;
    builder.place = place;
}

// group [ at [ ... ] of [ box [ ... ] lathe [ ... ] ] ]
const ShapeWord group("group", [](ShapeText& text, MeshBuilder& builder, DataMaker& maker) {
    if (const PFileNode* const shapes = text.Find("of")) DrawShapes(*shapes, builder, maker);
});

// parts [ from [ people.shapes ] of [ head boots ] ]: shapes that another text has under these names.
const ShapeWord parts("parts", [](ShapeText& text, MeshBuilder& builder, DataMaker& maker) {
    // Both are asked for before the check, so neither is told as unknown when the other is
    // missing.
    const PFileNode *const from = text.Find("from"), *const names = text.Find("of");
    PFileNode document;
    if (!from || !names || !maker.ReadDocument(from->GetChildString(0).AsView(), document))
        return text.node.ReportError("parts come \"from\" a text, and are some \"of\" its shapes");
    for (const RefHandle<PFileNode>& name : names->Children()) {
        const PFileNode* const shapes = document.FindChild(name->GetString().AsView());
        if (shapes) {
            DrawShapes(*shapes, builder, maker);
        } else {
            name->ReportError("there is no such part");
        }
    }
    // Errors within the borrowed shapes are noted in the document read here, which ends with this
    // function. They are handed on to the recipe's own node, because MakeMesh looks for errors
    // there.
    const PFileDiagnostics* const diagnostics = document.Diagnostics();
    if (!diagnostics || !diagnostics->errors) return;
    for (const PString& message : diagnostics->messages)
        text.node.ReportError("%s", message);
});

// Of a body also head, hat and feet are missed: its shadow begins there.
bool IsTooSmall(ShapeText& text, const MeshBuilder& builder, float size) {
    // A shape that names bones is judged as if 2.4 times as large: 0.1 counts as 0.24. It has to
    // name them itself; bones inherited from a group do not count here.
    constexpr float OfBody = 2.4f;
    return builder.IsTooSmall(text.Has("bones") ? OfBody * size : size);
}

// box [ x y z taper [ 0.8 1 ] ]: stands on its place; its top may be smaller, along x and along y.
const ShapeWord box("box", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    const Vector size{text.Number(0, 1), text.Number(1, 1), text.Number(2, 1)};
    // Read before the box may be left out as too small, so that TellUnknown knows the word on that
    // level as well.
    const std::vector<float> taper = text.List("taper");
    if (builder.IsTooSmall(std::max({size.x, size.y, size.z}))) return;
    // Boards and beams have their grain along the longest side.
    const int longest = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    // Shifts the texture by the box's place, so that equal boards side by side do not show the
    // same piece of it.
    const float u = ChanceOf(builder) * 0.37f, v = ChanceOf(builder) * 0.61f;
    const auto face = [&](int axis, float side) {
        // Right and up on the face, as seen from its front.
        const int right = axis == 0 ? 1 : 0, up = axis == 2 ? 1 : 2;
        // Turns right around on the faces at +y, -x and -z, so that right, up and outward are
        // related alike on all six faces and the grids have the same side in front.
        const float mirror = (axis == 1) == (side > 0) ? -1.0f : 1.0f;
        // Rough boxes are cut into pieces of 0.6, but a long one gets larger pieces: with a
        // longest side of 48 they are 2, so the count along it stays near 24.
        const float piece = builder.brush.rough > 0 ? std::max(0.6f, size[longest] / 24) : builder.brush.piece;
        builder.Grid(builder.Steps(size[right], piece), builder.Steps(size[up], piece), [&](float x, float y) {
            Vector p;
            p[axis] = side * size[axis] / 2;
            p[right] = mirror * (x - 0.5f) * size[right];
            p[up] = (y - 0.5f) * size[up];
            const auto narrow = [&](size_t i) {
                // Goes from 1 at the foot to the taper at the top: with taper [ 0.8 ] it is 0.9 at
                // half height. A single number serves for x and y alike.
                return taper.empty() ? 1 : 1 + (taper[std::min(i, taper.size() - 1)] - 1) * (p.z / size.z + 0.5f);
            };
            const float across = x * size[right] / builder.brush.tile, along = y * size[up] / builder.brush.tile;
            // Lifts the box by half its height, so that it stands on its place. On faces that have
            // the longest side, u runs along it: for a post of 0.2 0.2 3 that is upward, for a
            // board of 1.6 0.35 0.08 it is sideways on the front.
            return Corner{{p.x * narrow(0), p.y * narrow(1), p.z + size.z / 2},
                          u + (longest == up ? along : across),
                          v - (longest == up ? across : along)};
        });
    };
    for (int axis = 0; axis < 3; axis++) {
        face(axis, 1);
        face(axis, -1);
    }
});

// picture [ 44 44 ]: a whole texture, upright around its place. It looks along y.
const ShapeWord picture("picture", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    const float wide = text.Number(0, 1), high = text.Number(1, 1);
    builder.brush.isSolid = false;
    // Starts at +x and runs to -x, which is from left to right for someone who stands on the +y
    // side and looks back at it.
    builder.Picture({wide / 2, 0, -high / 2}, {-wide, 0, 0}, {0, 0, high});
});

// Of a lathe's outline: how far each place lies from the top on a cloth over it, of the way to the edge.
std::vector<float> WaysOverCloth(const ShapeText& text) {
    // Places come in pairs of radius and height, and the first missing or negative radius ends
    // them. So ways[i] is the slanted length from place i to the one above it.
    std::vector<float> radii, ways;
    for (size_t i = 0; text.Number(i, -1) >= 0; i += 2) {
        const float radius = text.Number(i, 0);
        if (i > 0) ways.push_back(std::hypot(radius - radii.back(), text.Number(i + 1, 0) - text.Number(i - 1, 0)));
        radii.push_back(radius);
    }
    if (radii.size() < 2) return {};
    std::vector<float> out(radii.size());
    out.back() = radii.back();
    // It grows as the circles around the top do.
    for (size_t i = radii.size() - 1; i-- > 0;) {
        const float low = radii[i], high = radii[i + 1], wider = low - high;
        // Keeps the scale along the slope equal to the scale around it, which means that the
        // distance grows by its own share of way / radius. Summed up over a cone this gives the
        // power, and over an upright wall, where the power would divide by nearly 0, the
        // exponential. At a pointed top the way itself is the start. For 0.8 0 0.4 0.3 0 0.3 the
        // distances from the top are 0, 0.4 and 0.4 * 2^1.25 = 0.95.
        out[i] = high <= 0                  ? ways[i]
                 : std::fabs(wider) < 0.01f ? out[i + 1] * std::exp(ways[i] / high)
                                            : out[i + 1] * std::pow(low / high, ways[i] / wider);
    }
    // The first place is taken as the edge and becomes 1; in the example above the middle one
    // becomes 0.42. The lower bound keeps an outline of no size from dividing by 0.
    const float edge = std::max(out.front(), 0.01f);
    for (float& each : out)
        each /= edge;
    return out;
}

// lathe [ 0.3 0  0.5 0.4  0 0.8  sides [ 20 ] ]: radius and height, from below to above. With gap [ 0 14 ] it is open at that
// heading, so many degrees wide. light [ 1 1 0.8 ] tells for each place how bright it is. With cloth [ 2 ] the texture
// lies over it from above, as often from edge to edge, and what is round in it stays round.
const ShapeWord lathe("lathe", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    const uint32_t sides = builder.Sides(static_cast<uint32_t>(text.Value("sides", 18)));
    float widest = 0, lowest = text.Number(1, 0), highest = lowest, length = 0;
    for (size_t i = 0; text.Number(i, -1) >= 0; i += 2) {
        widest = std::max(widest, text.Number(i, 0));
        lowest = std::min(lowest, text.Number(i + 1, 0));
        highest = std::max(highest, text.Number(i + 1, 0));
    }
    if (IsTooSmall(text, builder, std::max(widest * 2, highest - lowest))) return;
    // A whole number of textures around, and at least one, so that the end meets the beginning
    // without a seam: a radius of 0.5 with tile 1 gives 3 instead of 3.14.
    const float around = std::max(1.0f, std::round(2 * Pi * widest / builder.brush.tile));
    const std::vector<float> gap = text.List("gap"), light = text.List("light");
    const float cloths = text.Value("cloth", 0);
    const std::vector<float> fromTop = cloths > 0 ? WaysOverCloth(text) : std::vector<float>();
    const auto lightAt = [&light](size_t place) { return place < light.size() ? light[place] : 1; };
    const float open = gap.size() == 2 ? gap[1] * Pi / 180 : 0;
    // Headings count from +y towards +x, while angles count from +x towards +y. With gap [ 0 14 ]
    // the wall begins at 97 degrees and goes on for 346, up to 83, which leaves 14 open around +y.
    const float begin = gap.size() == 2 ? Pi / 2 - gap[0] * Pi / 180 + open / 2 : 0;
    for (size_t i = 0; text.Number(i + 2, -1) >= 0; i += 2) {
        const float r0 = text.Number(i, 0), z0 = text.Number(i + 1, 0);
        const float r1 = text.Number(i + 2, 0), z1 = text.Number(i + 3, 0);
        const float way = std::hypot(r1 - r0, z1 - z0);
        // A straight piece needs one row. Rough surfaces get rows in between, so that there are
        // corners to move.
        const uint32_t rows = builder.brush.rough > 0 ? builder.Steps(way, 0.8f) : 1;
        builder.Grid(sides, rows, [&](float x, float y) {
            const float r = r0 + (r1 - r0) * y, angle = begin + x * (2 * Pi - open);
            Corner corner{{std::cos(angle) * r, std::sin(angle) * r, z0 + (z1 - z0) * y},
                          x * around,
                          -(length + way * y) / builder.brush.tile,
                          std::lerp(lightAt(i / 2), lightAt(i / 2 + 1), y)};
            if (!fromTop.empty()) {
                // From the middle of the texture outward: with cloth [ 2 ] the edge lies at 1 from
                // it, so two textures fit from edge to edge.
                const float out = std::lerp(fromTop[i / 2], fromTop[i / 2 + 1], y) * cloths / 2;
                corner.u = 0.5f + std::cos(angle) * out;
                corner.v = 0.5f - std::sin(angle) * out;
            }
            return corner;
        });
        // Carried on from piece to piece, so that the texture does not start anew at each bend.
        length += way;
    }
});

// So many pieces from each place to the next, in a bow that leads through all of them and never beyond.
std::vector<TubePoint> Softened(const std::vector<TubePoint>& path, uint32_t pieces) {
    using Numbers = std::array<float, 5>;
    const auto numbersOf = [&path](size_t i) {
        const auto& [place, radius, depth] = path[i];
        return Numbers{place.x, place.y, place.z, radius, depth};
    };
    // Two places on the same spot would otherwise divide by 0 in riseTo.
    const auto lengthTo = [&path](size_t i) { return std::max((path[i + 1].place - path[i].place).Length(), 1e-4f); };
    const auto riseTo = [&](size_t i, size_t k) { return (numbersOf(i + 1)[k] - numbersOf(i)[k]) / lengthTo(i); };
    const size_t last = path.size() - 1;
    const auto slopeAt = [&](size_t i, size_t k) {
        const float before = riseTo(i ? i - 1 : 0, k), behind = riseTo(std::min(i, last - 1), k);
        // The harmonic mean stays near the gentler side: rises of 1 and 3 give 1.5. Where the
        // direction changes or one side is level it is 0, and this is what keeps the bow from
        // swinging beyond its places. At both ends the two rises are the same one, and the slope
        // is just that.
        return before * behind > 0 ? 2 * before * behind / (before + behind) : 0;
    };
    std::vector<TubePoint> soft;
    for (size_t i = 0; i < last; i++) {
        for (uint32_t piece = 0; piece < pieces; piece++) {
            const float t = static_cast<float>(piece) / static_cast<float>(pieces), back = 1 - t, length = lengthTo(i);
            Numbers now;
            for (size_t k = 0; k < now.size(); k++) {
                now[k] = numbersOf(i)[k] * back * back * (1 + 2 * t) + slopeAt(i, k) * t * back * back * length +
                         numbersOf(i + 1)[k] * t * t * (3 - 2 * t) - slopeAt(i + 1, k) * t * t * back * length;
            }
            soft.push_back({{now[0], now[1], now[2]}, now[3], now[4]});
        }
    }
    soft.push_back(path[last]);
    return soft;
}

void DrawAlong(const std::vector<TubePoint>& path, ShapeText& text, MeshBuilder& builder, float usualSides) {
    const uint32_t sides = builder.Sides(static_cast<uint32_t>(text.Value("sides", usualSides)));
    // Halved with each level: soft [ 8 ] makes 8, 4 and 2 pieces on the first three. At 1 or 0 the
    // path is drawn as it is given.
    const auto pieces = static_cast<uint32_t>(std::clamp(text.Value("soft", 1), 1.0f, 8.0f)) >> builder.Level();
    // The size is the distance between both ends or the thickest diameter, whichever is larger,
    // not the length along the bends.
    float size = path.empty() ? 0 : (path.back().place - path[0].place).Length();
    for (const TubePoint& each : path)
        size = std::max(size, 2 * each.radius);
    if (path.size() < 2 || IsTooSmall(text, builder, size)) return;
    DrawTube(builder, pieces > 1 ? Softened(path, pieces) : path, sides);
}

// tube [ 0 0 0 0.1  0 0 2 0.08  sides [ 8 ] ]: places along it, each with its radius.
const ShapeWord tube("tube", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    std::vector<TubePoint> path;
    // The radius decides whether there is another place, as coordinates may well be negative. A
    // last group without its radius is dropped.
    for (size_t i = 0; text.Number(i + 3, -1) >= 0; i += 4)
        path.push_back({{text.Number(i, 0), text.Number(i + 1, 0), text.Number(i + 2, 0)}, text.Number(i + 3, 0)});
    DrawAlong(path, text, builder, 8);
});

// loft [ 0 0 0.9 0.16 0.11  0 0 1.3 0.19 0.13  sides [ 14 ] ]: a tube that is wider than deep, or the other way: a body, a head.
const ShapeWord loft("loft", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    std::vector<TubePoint> path;
    // Five numbers for each place, and here the depth, the fifth, ends the list when it is missing
    // or negative.
    for (size_t i = 0; text.Number(i + 4, -1) >= 0; i += 5) {
        path.push_back({{text.Number(i, 0), text.Number(i + 1, 0), text.Number(i + 2, 0)},
                        text.Number(i + 3, 0),
                        text.Number(i + 4, 0)});
    }
    DrawAlong(path, text, builder, 12);
});

// rock [ x y z square [ 0.4 ] bumps [ 0.2 ] seed [ 3 ] ]: stands on its place, its foot in the ground.
const ShapeWord rock("rock", [](ShapeText& text, MeshBuilder& builder, DataMaker&) {
    const Vector half = Vector{text.Number(0, 1), text.Number(1, 1), text.Number(2, 1)} * 0.5f;
    const float square = text.Value("square", 0.4f), bumps = text.Value("bumps", 0.2f);
    const float seed = text.Value("seed", 1) * 11.3f + ChanceOf(builder);
    const float largest = std::max({half.x, half.y, half.z}) * 2;
    if (builder.IsTooSmall(largest)) return;
    // People run against the roughest level, and nobody shall vanish in a large one.
    const uint32_t least = largest > 5 ? 5 : 2;
    // Halved with each level, but not below the least: a rock of size 1 has 5, 2 and 2 steps, one
    // of size 6 has 10, 5 and 5.
    const uint32_t steps =
        std::max(least, static_cast<uint32_t>(std::clamp(largest * 5, 4.0f, 10.0f)) >> builder.Level());
    // Moves a point of a cube from -1 to 1 towards the ball by 1 - square, then dents it. The
    // result depends on the point alone, so faces that share an edge of the cube come to the same
    // places there, and no crack opens.
    const auto place = [&](const Vector& cube) {
        const Vector ball = cube.Normalized();
        const Vector p = ball * (1 - square) + cube * square;
        // Broad dents, sharp where they meet, and grit.
        const auto dent = [&](float a, float b, float c) {
            // Lies between 0 and 2, and the fold of the absolute value makes the sharp lines. With
            // bumps at 0.2 the size below stays between 0.77 and 1.13.
            return std::fabs(std::sin(a + seed) + std::sin(b + seed * 2) * std::sin(c));
        };
        const float size = 1 + bumps * (0.45f - 0.7f * dent(p.x * 2.1f + p.z, p.y * 2.7f, p.z * 2.3f + p.x) +
                                        0.2f * std::sin(p.x * 9 + seed) * std::sin(p.y * 8 + p.z * 7));
        // Lifted by 0.66 of half the height instead of all of it, so about a third of the lower
        // half is below the ground: a rock 2 high reaches down to about -0.34.
        return (p * size).ScaledBy(half) + Vector{0, 0, half.z * 0.66f};
    };
    for (int axis = 0; axis < 3; axis++) {
        for (const float side : {1.0f, -1.0f}) {
            const int right = axis == 0 ? 1 : 0, up = axis == 2 ? 1 : 2;
            const float mirror = (axis == 1) == (side > 0) ? -1.0f : 1.0f;
            builder.Grid(steps, steps, [&](float x, float y) {
                Vector cube;
                cube[axis] = side;
                cube[right] = mirror * (2 * x - 1);
                cube[up] = 2 * y - 1;
                const Vector p = place(cube);
                // Darker towards the ground: 0.72 at height 0, full light from half the rock's
                // height on, and not below 0.5 underneath.
                const float low = std::clamp(0.72f + 0.28f * p.z / half.z, 0.5f, 1.0f);
                return Corner{p, x * half[right] * 2 / builder.brush.tile + seed,
                              -y * half[up] * 2 / builder.brush.tile, low};
            });
        }
    }
});

}  // namespace

// Without the keyword it depends on when it is called: BrushOf calls it while the builder still
// has the inherited brush, but a draw function already finds the shape's own.
DataID MaterialOf(ShapeText& text, const char* keyword, const MeshBuilder& builder, DataMaker& maker) {
    const PFileNode* const found = text.Find(keyword);
    return found ? maker.IdOf(found->GetChildString(0).AsView()) : builder.brush.material;
}

void DrawShapes(const PFileNode& node, MeshBuilder& builder, DataMaker& maker) {
    // Setup reads these from the same node, so they are passed over here. Another such word has to
    // be added to this list, or DrawShape reports it as an unknown shape.
    constexpr const char* OfSetup[] = {"bones", "body", "stiff", "like", "holds", "part"};
    for (const RefHandle<PFileNode>& each : node.Children()) {
        const auto isWord = [&each](const char* word) { return each->ValueIs(word); };
        if (std::ranges::none_of(OfSetup, isWord)) DrawShape(*each, builder, maker);
    }
}

// Lays one band of sides from each place to the next and closes both ends. The path must not be
// empty, since the ends are drawn from its first and last place.
void DrawTube(MeshBuilder& builder, std::span<const TubePoint> path, uint32_t sides) {
    std::vector<Axes> axes(path.size());
    float length = 0, widest = 0;
    for (size_t i = 0; i < path.size(); i++) {
        // From the place before to the one behind, so that a ring at a bend stands halfway between
        // both directions. At the ends there is one neighbour, and the place itself stands in for
        // the other.
        const Vector way = path[std::min(i + 1, path.size() - 1)].place - path[i ? i - 1 : 0].place;
        // The axes turn as little as they can from place to place.
        (void)axes[i].SetFacing(way, i ? axes[i - 1].up : Vector{0, 1, 0});
        widest = std::max(widest, path[i].radius);
    }
    const float around = std::max(1.0f, std::round(2 * Pi * widest / builder.brush.tile));
    const auto ring = [&](size_t i, float x, float size, float v) {
        // Without a depth above 0 the ring is round, with the radius both ways.
        const float deep = path[i].depth > 0 ? path[i].depth : path[i].radius;
        const Vector out =
            axes[i].right * (std::cos(x * 2 * Pi) * path[i].radius) - axes[i].up * (std::sin(x * 2 * Pi) * deep);
        return Corner{path[i].place + out * size, x * around, v};
    };
    for (size_t i = 0; i + 1 < path.size(); i++) {
        const float way = (path[i + 1].place - path[i].place).Length() / builder.brush.tile;
        builder.Grid(sides, 1, [&](float x, float y) {
            // With a single row y is 0 or 1, which picks the ring at one end or the other.
            const size_t end = y > 0.5f ? i + 1 : i;
            return ring(end, x, 1, -length - way * y);
        });
        length += way;
    }
    const size_t last = path.size() - 1;
    // The rings shrink to a point in the middle. At the far end this goes with y and at the near
    // end against it, so that both caps face outward.
    builder.Grid(sides, 1, [&](float x, float y) { return ring(last, x, 1 - y, -length - y * 0.1f); });
    builder.Grid(sides, 1, [&](float x, float y) { return ring(0, x, y, y * 0.1f); });
}
