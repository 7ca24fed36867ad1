// The whole land in one picture, which lies over the far ground. It shows what has no room between the far vertices:
// cliffs and gullies, snow that lies in them, the ragged edges of woods, roads.
//
//     picture [ lanthorp_afar.texture ]       # under which name others find it
//     land [ lanthorp.land ]
//     ground [ lanthorp.ground ]              # whose colours it has
//     side [ 2048 ]                           # of the picture that is seen at the best quality
//     rugged [ rock.mat [ 1 ] scree.mat [ 0.7 ] ]    # by the ground's paint: 1 is a broken wall
//     road [ A08C66 5 ]                       # colour and width
//
// It covers the land's longer side, so the ground lays it once in so many metres. Like all textures it has a first
// level that is shown only where there are data of high resolution; here it says nothing more.

#include <cmath>

#include "client/data/FetchData.h"
#include "client/render/Texture.h"
#include "client/scene/land/SfdData.h"
#include "core/math/LandDefs.h"
#include "tools/datamaker/kinds/land/FarGround.h"
#include "tools/datamaker/kinds/land/LandNoise.h"
#include "tools/datamaker/kinds/land/LandPlan.h"
#include "tools/datamaker/kinds/land/TextFields.h"
#include "tools/datamaker/kinds/render/Map.h"
#include "tools/datamaker/kinds/render/TextureLevel.h"

namespace {

// Picture, land and ground must be given. Without a road the width stays 0, and as no distance is
// below 0, no pixel becomes road.
struct PictureText {
    DataID picture = 0;
    PString land, ground;
    uint32_t side = 2048;
    std::map<std::string, float> rugged;
    RGBAColor road;
    float roadWidth = 0;
};

// Works in two passes over the pixels: the first fills broad and fine, the second derives slopes,
// ground, light and colour from them. It keeps references to its three arguments, which must
// outlive it.
class Painter {
public:
    Painter(const PictureText& pictureText, const LandPlan& landPlan, const FarGrounds& farGrounds)
        : text(pictureText),
          plan(landPlan),
          grounds(farGrounds),
          metres(landPlan.grid.spacing * static_cast<float>(std::max(landPlan.grid.rows, landPlan.grid.columns) - 1) /
                 static_cast<float>(pictureText.side)),
          heights(landPlan.grid),
          rugged(landPlan.grid),
          broad(Map::Kind::Field, pictureText.side, pictureText.side),
          fine(broad) {
        // The plan holds indices into the height table, not metres. The slopes below need the real
        // heights, so this comes first.
        std::ranges::transform(plan.heights, heights.values.begin(),
                               [](uint8_t index) { return LandDefs::LandHeightTable()[index]; });
        for (int32_t x = 0; x < plan.grid.rows; x++) {
            for (int32_t y = 0; y < plan.grid.columns; y++) {
                const FarGround::Band* const band =
                    BandAt(plan.cover.kinds[plan.grid.Index(x, y)], heights.SlopeAt(x, y));
                const auto found = band ? text.rugged.find(band->paint) : text.rugged.end();
                // A paint that the source does not name is still a little rugged, so no ground
                // comes out quite smooth.
                rugged.At(x, y) = found == text.rugged.end() ? 0.06f : found->second;
            }
        }
        rugged = rugged.Blurred(1);
    }

    // Each line goes east, and the first one lies in the south.
    std::vector<uint32_t> Paint() {
        std::vector<uint32_t> pixels(fine.Count());
        ForEachRow(text.side, [this](uint32_t row) { ShapeRow(row); });
        // ColourAt looks up to two pixels to each side, into other rows too, so the first pass
        // must be complete before this one starts.
        ForEachRow(text.side, [&](uint32_t row) {
            for (uint32_t x = 0; x < text.side; x++)
                pixels[size_t{row} * text.side + x] = ColourAt(static_cast<int32_t>(x), static_cast<int32_t>(row));
        });
        return pixels;
    }

private:
    const FarGround::Band* BandAt(uint8_t kind, float slope) const {
        const auto found = grounds.kinds.find(kind);
        if (found == grounds.kinds.end()) return nullptr;
        // The bands go from flat to steep, so the first that reaches the slope is the right one.
        // With a first band up to 27 degrees, squared sines up to 0.206 fall in it. Null when the
        // kind is unknown or no band reaches so far.
        const auto band = std::ranges::find_if(found->second.bands,
                                               [slope](const FarGround::Band& each) { return slope <= each.steepest; });
        return band == found->second.bands.end() ? nullptr : &*band;
    }
    // The middle of the pixel, hence the half: where a pixel is 3 metres wide, the first lies 1.5
    // metres from the corner.
    LandPoint PlaceOf(int32_t x, int32_t y) const {
        return {plan.grid.corner.x + (static_cast<float>(x) + 0.5f) * metres,
                plan.grid.corner.y + (static_cast<float>(y) + 0.5f) * metres};
    }

    // Round between the vertices, where the land itself has edges.
    float HeightAt(const LandPoint& place) const {
        const float row = (place.x - plan.grid.corner.x) / plan.grid.spacing,
                    column = (place.y - plan.grid.corner.y) / plan.grid.spacing;
        // Cutting off the fraction rounds down only because no pixel lies south or west of the
        // corner.
        const auto x = static_cast<int32_t>(row), y = static_cast<int32_t>(column);
        // The weights of a uniform cubic B-spline, which sum to 1. At t = 0 they are 1/6, 4/6, 1/6
        // and 0, so the surface passes near the vertices, not through them: a single row of 6
        // metres between rows of 0 comes out as 4.
        const auto weights = [](float t, float(&out)[4]) {
            const float s = 1 - t;
            out[0] = s * s * s / 6;
            out[1] = (3 * t * t * t - 6 * t * t + 4) / 6;
            out[2] = (3 * s * s * s - 6 * s * s + 4) / 6;
            out[3] = t * t * t / 6;
        };
        float across[4], down[4], height = 0;
        weights(row - static_cast<float>(x), across);
        weights(column - static_cast<float>(y), down);
        // Takes the vertices from one before the cell to two after its start, which goes beyond
        // the grid at the land's edges; so the heights are read with Clamped.
        for (int32_t i = 0; i < 4; i++) {
            for (int32_t j = 0; j < 4; j++)
                height += heights.Clamped(x + i - 1, y + j - 1) * across[i] * down[j];
        }
        return height;
    }

    // Writes to its own row alone, so the rows can be done in whatever order.
    void ShapeRow(uint32_t row) {
        for (uint32_t x = 0; x < text.side; x++) {
            const LandPoint place = PlaceOf(static_cast<int32_t>(x), static_cast<int32_t>(row));
            const size_t pixel = size_t{row} * text.side + x;
            broad.planes[0][pixel] = HeightAt(place);
            // Shifts the place by a slow noise before the ridges are looked up, so that the crests
            // wind.
            const float bend = HillNoise(place.x / 130, place.y / 130, 2, 71) * 22;
            const float crests = RidgeNoise((place.x + bend) / 95, (place.y - bend) / 95, 5, 29);
            // Centres the crests about 0: 0.45 becomes 0 and 0.95 becomes 1. This has no unit
            // until ColourAt multiplies it by a height in metres.
            fine.planes[0][pixel] = (crests - 0.45f) * 2;
        }
    }

    // The far land is painted at twice the brightness of its vertices times that of the picture.
    uint32_t ShownAs(const RGBAColor& colour, float light) const {
        const RGBAColor& painted = grounds.painted;
        // Divides out what the game multiplies in. A colour of 0.4 over vertices of 0.8 is stored
        // as 0.25, and 2 * 0.8 * 0.25 is 0.4 again.
        return PackClamped(
            {colour.r * light / painted.r / 2, colour.g * light / painted.g / 2, colour.b * light / painted.b / 2, 1});
    }

    // Metres up for each metre east and north, so Square is the squared tangent of the slope.
    struct Rise {
        float east, north;
        float Square() const { return east * east + north * north; }
    };
    // The difference across the pixel, from reach pixels before it to reach pixels after it. A
    // longer reach gives a smoother slope.
    Rise RiseOf(const Map& map, int32_t x, int32_t y, int32_t reach) const {
        const auto at = [&](int32_t i, int32_t j) { return map.planes[0][map.Place(i, j)]; };
        const float length = 2 * metres * static_cast<float>(reach);
        return {(at(x + reach, y) - at(x - reach, y)) / length, (at(x, y + reach) - at(x, y - reach)) / length};
    }

    // Of the sun, high in the south-west, and of the sky.
    static float LightOn(const Rise& rise) {
        constexpr float Sky = 0.5f;
        // The normal of the ground times the direction to the sun, whose length is about 1. Ground
        // that rises to the east faces west and gets more sun; level ground gets 0.67. The sky's
        // share keeps the result at 0.5 or more, so ColourAt can divide by it.
        const float sun = (rise.east * 0.5f + rise.north * 0.55f + 0.67f) / std::sqrt(1 + rise.Square());
        return Sky + std::max(sun, 0.0f);
    }

    // Roads go from vertex to vertex.
    bool IsRoad(const LandPoint& place) const {
        const LandGrid& grid = plan.grid;
        const int32_t row = grid.RowOf(place.x), column = grid.ColumnOf(place.y);
        const auto hasRoad = [&](int32_t x, int32_t y) { return grid.Has(x, y) && plan.cover.roads[grid.Index(x, y)]; };
        for (int32_t x = row - 1; x <= row + 1; x++) {
            for (int32_t y = column - 1; y <= column + 1; y++) {
                if (!hasRoad(x, y)) continue;
                // Four of the eight directions are enough, as the other four are the same
                // stretches seen from their far ends.
                constexpr struct { int32_t x, y; } ways[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}};
                for (const auto& way : ways) {
                    if (!hasRoad(x + way.x, y + way.y)) continue;
                    const LandPoint from = grid.PlaceOf(x, y), to = grid.PlaceOf(x + way.x, y + way.y);
                    const float east = to.x - from.x, north = to.y - from.y;
                    // How far along the stretch the nearest point lies, held between its two ends.
                    // On a stretch of 24 metres to the east, a place 6 metres along and 2 aside
                    // has the part 0.25 and the distance 2, which is within a road 5 metres wide.
                    const float part = std::clamp(
                        ((place.x - from.x) * east + (place.y - from.y) * north) / (east * east + north * north), 0.0f,
                        1.0f);
                    if (std::hypot(place.x - from.x - east * part, place.y - from.y - north * part) <
                        text.roadWidth / 2)
                        return true;
                }
            }
        }
        return false;
    }

    // The slopes come first, since they decide from where the ground is taken, which band it has
    // and how it is lit.
    uint32_t ColourAt(int32_t x, int32_t y) const {
        const LandPoint place = PlaceOf(x, y);
        const size_t pixel = fine.Place(x, y);
        const float broken = rugged.Between(place.x, place.y), crest = fine.planes[0][pixel];
        const Rise slope = RiseOf(broad, x, y, 2), detail = RiseOf(fine, x, y, 1);
        // The height in metres of a crest of 1: 11 on a broken wall, 0.66 on ground with the
        // default of 0.06.
        const float tall = broken * 11;
        const Rise all{slope.east + detail.east * tall, slope.north + detail.north * tall};

        // What lies higher up reaches down in gullies, what lies below climbs on crests.
        const float steep = std::sqrt(slope.Square()), away = -crest * broken * 46 / std::max(steep, 0.3f);
        const float ragged = 9 + broken * 4;
        // Looks up the ground at a shifted place. On a crest away is negative, which leads
        // downhill: with a slope of 1 to the east, broken 1 and crest 0.5 it goes 23 metres west.
        // Below a slope of 0.3 the shift shrinks, so level land has only the noise. The two noises
        // differ in their last argument, so that east and north do not shift alike.
        const LandPoint from{place.x + slope.east * away + HillNoise(place.x / 21, place.y / 21, 3, 5) * ragged,
                             place.y + slope.north * away + HillNoise(place.x / 21, place.y / 21, 3, 17) * ragged};
        const uint8_t kind = plan.cover.kinds[plan.grid.Index(plan.grid.RowOf(from.x), plan.grid.ColumnOf(from.y))];
        const float rise = all.Square();
        // Turns the squared tangent into the squared sine that the bands are measured in: 45
        // degrees has 1, which becomes 0.5. The detail counts too, so the sides of crests can get
        // a steeper band.
        const FarGround::Band* const band = BandAt(kind, rise / (1 + rise));
        // Plain grey where no band fits. This also keeps an empty list from being indexed below.
        if (!band || band->colours.empty()) return 0xFF808080;
        // Asks for the place itself, not the shifted one, so the road's edges are not made ragged.
        if (IsRoad(place)) return ShownAs(text.road, 1);

        // Held below 1 so that the index stays in the list: of four colours 0.999 gives the last,
        // index 3, while 1 would give 4. Ground.cpp repeats a colour by its whole weight, so
        // weights of 3 and 1 give the first colour all patches below 0.75.
        const float patch = std::clamp(0.5f + 0.6f * HillNoise(place.x / 46, place.y / 46, 4, 41), 0.0f, 0.999f);
        const RGBAColor& colour = band->colours[static_cast<size_t>(patch * static_cast<float>(band->colours.size()))];
        // Only what the detail adds to the light of the broad slope; without detail it is 1. The
        // power softens it a little: twice the light becomes 1.87.
        float light = std::pow(LightOn(all) / LightOn(slope), 0.9f);
        light *= 1 + broken * 0.16f * std::clamp(crest, -1.0f, 1.0f);
        // Beds of rock.
        if (broken > 0.3f) {
            // The beds follow this height, to which the crests and a slow noise are added so that
            // they do not run dead level.
            const float height =
                broad.planes[0][pixel] + crest * tall + 7 * HillNoise(place.x / 240, place.y / 240, 2, 3);
            // The noise changes quickly with height and slowly to the east, which makes layers.
            // They fade in from a ruggedness of 0.3 and with the slope, so there is no seam where
            // they begin.
            light *= 1 + (broken - 0.3f) * std::min(rise, 1.5f) * 0.2f * Noise2D(height / 9, place.x / 900, 9);
        }
        return ShownAs(colour, std::clamp(light, 0.5f, 1.45f));
    }

    const PictureText& text;
    const LandPlan& plan;
    const FarGrounds& grounds;
    const float metres;  // a pixel
    LandField heights, rugged;
    // Members are initialised in this order, and fine starts as a copy of broad, so broad must
    // stay before it.
    Map broad, fine;
};

// Twice as wide and high, or half.
std::vector<uint32_t> Enlarge(const std::vector<uint32_t>& from, uint32_t side) {
    std::vector<uint32_t> pixels(from.size() * 4);
    for (size_t i = 0; i < pixels.size(); i++)
        pixels[i] = from[i / (2 * side) / 2 * side + i % (2 * side) / 2];
    return pixels;
}
std::vector<uint32_t> Halve(const std::vector<uint32_t>& from, uint32_t side) {
    std::vector<uint32_t> pixels(from.size() / 4);
    for (size_t i = 0; i < pixels.size(); i++) {
        // The first of the four pixels that become one. From a side of 4, pixel 3 of the result
        // begins at index 10, in the third line and third column.
        const size_t corner = i / (side / 2) * 2 * side + i % (side / 2) * 2;
        pixels[i] = 0;
        for (uint32_t shift = 0; shift < 32; shift += 8) {
            // Starts at 2 so that the division by 4 rounds to the nearest. Four times 255 gives
            // 1022 / 4 = 255, so no channel runs over into the next.
            uint32_t sum = 2;
            for (const size_t at : {corner, corner + 1, corner + side, corner + side + 1})
                sum += from[at] >> shift & 0xFF;
            pixels[i] |= sum / 4 << shift;
        }
    }
    return pixels;
}

const SourceKind farLand(
    {".farland"},
    [](DataMaker& maker, const Source&) {
        PFileNode* const document = maker.Document();
        Fields<PictureText> fields(maker);
        fields.AddId("picture", &PictureText::picture, {.isRequired = true})
            .Add("land", &PictureText::land, {.isRequired = true})
            .Add("ground", &PictureText::ground, {.isRequired = true})
            .Add("side", &PictureText::side)
            .AddWith("rugged",
                     [](PictureText& made, PFileNode& node) {
                         return std::ranges::all_of(node.Children(), [&](const auto& each) {
                             return ReadField(*each, made.rugged[each->GetString().Text()]);
                         });
                     })
            .AddWith("road", [](PictureText& made, PFileNode& node) {
                PackedColor color;
                const bool isGood = ReadValues(node, color, made.roadWidth);
                made.road = color;
                return isGood;
            });
        PictureText text;
        if (!document || !fields.Read(*document, text)) return false;
        // A power of two has a single bit, so 2048 & 2047 is 0 while 96 & 95 is 64. Halve needs
        // it, for every level down to 4 must have an even side.
        const auto isSide = [](uint32_t value) { return value >= 64 && value <= 4096 && (value & (value - 1)) == 0; };
        if (!isSide(text.side)) return maker.Fail("the side is a power of two from 64 to 4096");
        const auto plan = LandPlan::Of(maker, text.land.Text());
        const auto surfaces = FetchData<SfdData>(maker.IdOf(text.ground.Text() + std::string("/surfaces")));
        const auto grounds = FindFarGrounds(maker, text.ground.Text());
        if (!plan || !surfaces || !grounds) return maker.Fail("there is no such land or ground");

        std::vector<uint32_t> pixels = Painter(text, *plan, *grounds).Paint();
        std::vector<DataID> ids;
        // The name is made from the count before the new id is added, so the levels are level0,
        // level1 and so on, from the largest down.
        const auto store = [&](uint32_t side, std::vector<uint32_t> level) {
            ids.push_back(StoreLevel(maker, platform::Format("level%u", ids.size()), side, side, std::move(level),
                                     platform::PixelCode::Dxt1));
            return ids.back() != 0;
        };
        if (!store(text.side * 2, Enlarge(pixels, text.side))) return false;
        // Stops at 4, the side of one Dxt1 block. A side of 2048 makes eleven levels with the
        // enlarged one, from 4096 to 4.
        for (uint32_t side = text.side; side >= 4; side /= 2) {
            if (!store(side, pixels)) return false;
            pixels = Halve(pixels, side);
        }
        Texture picture;
        picture.SetLevels(std::move(ids));
        return maker.Store(text.picture, picture);
    },
    SourceKind::Results::Kept);

}  // namespace
