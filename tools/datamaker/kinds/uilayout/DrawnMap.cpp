// A land as somebody would draw it who has walked through it: the sheets of the player's map. Relief is washed in the
// ground's own colours; coasts, woods, ways and houses stand on it in ink.
//
//     land [ lanthorp.land ]  ground [ lanthorp.ground ]  things [ lanthorp.things ]
//     known [ 0 0 3072 3072 ]                      # what lies farther out fades into the paper
//     woods [ pine_wood [ 3F4F3A ] ]               # kinds of ground that are drawn as trees
//     planks [ bridge.set ]                        # things that are drawn besides houses
//     sheets
//     [
//         map_world.dds [ at [ -1728 -1728 4800 4800 ] size [ 304 304 ] ]
//         map_south.dds [ at [ -1728 -1728 1536 1536 ] size [ 323 323 ] area [ 1 ] ]
//         coast [ at [ 0 0 1600 1200 ] size [ 640 480 ] ]
//     ]
//     areas [ map_areas.bmd ]                      # where the land blocks of a sheet with an area have its number
//
// Places are metres, from west and south to east and north. The land's region names its sheets before there is a land,
// so those have names of their own; others are found as "lanthorp.chart/coast".

#include <cmath>
#include <cstring>
#include <numbers>

#include "client/data/FetchData.h"
#include "client/render/PixelFormat.h"
#include "client/render/Surface.h"
#include "client/scene/land/BmdData.h"
#include "client/scene/land/TrdData.h"
#include "core/math/LandDefs.h"
#include "tools/datamaker/kinds/land/FarGround.h"
#include "tools/datamaker/kinds/land/LandNoise.h"
#include "tools/datamaker/kinds/land/LandPlan.h"
#include "tools/datamaker/kinds/land/TextFields.h"
#include "tools/datamaker/kinds/land/Things.h"
#include "tools/datamaker/kinds/render/Map.h"

namespace {

// The four places are west, south, east and north, in metres; the size is width and height in
// pixels, as stored. An area of 0 means that the sheet marks no land blocks.
struct Sheet {
    std::string name;
    std::array<float, 4> at{};
    std::array<uint32_t, 2> size{};
    uint32_t area = 0;
};

struct ChartText {
    PString land, ground, things;
    std::array<float, 4> known{};
    std::map<std::string, RGBAColor> woods;
    std::vector<PString> planks;
    std::vector<Sheet> sheets;
    DataID areas = 0;
};

// Of which a chart is made.
struct Country {
    // Held by reference, so the text must outlive the country. In the chart's maker both are
    // locals, and the text is declared first.
    const ChartText& text;
    std::shared_ptr<const LandPlan> plan;
    std::shared_ptr<const FarGrounds> grounds;
    std::map<uint8_t, RGBAColor> trees;  // by the kind of ground
    std::vector<Thing> things;
    // Heights and water are kept at the vertices of the plan's grid, and must be filled before a
    // sheet is drawn.
    LandField heights;
    LandField water;  // its surface, where there is any
};

const RGBAColor Paper{0.85f, 0.79f, 0.65f, 1}, Ink{0.16f, 0.12f, 0.09f, 1}, Way{0.80f, 0.69f, 0.50f, 1},
    Shallow{0.47f, 0.61f, 0.62f, 1}, Deep{0.21f, 0.38f, 0.45f, 1}, Roof{0.50f, 0.22f, 0.17f, 1},
    Plank{0.36f, 0.28f, 0.21f, 1};

// A share of 0 leaves what is under, 1 covers it wholly. The share is not clamped here, so callers
// keep it within that range. The result is opaque.
RGBAColor Mixed(const RGBAColor& under, const RGBAColor& over, float share) {
    return {std::lerp(under.r, over.r, share), std::lerp(under.g, over.g, share), std::lerp(under.b, over.b, share), 1};
}

// Draws one sheet at twice its size each way and averages it down at the end, which smooths the
// edges of the ink. Ground height, water depth and colour are kept for each fine pixel, row by row
// from the north. First the relief is measured, then washed in colour, and after that each step
// paints over what the earlier ones left in the colours. Lengths inside are in fine pixels unless
// they are called metres.
class Draughtsman {
public:
    Draughtsman(const Country& drawnCountry, const Sheet& drawnSheet)
        : country(drawnCountry),
          sheet(drawnSheet),
          width(static_cast<int32_t>(sheet.size[0]) * Fineness),
          height(static_cast<int32_t>(sheet.size[1]) * Fineness),
          metres((sheet.at[2] - sheet.at[0]) / static_cast<float>(width)),
          ground(Count()),
          depth(Count()),
          colours(Count()) {}

    // The order matters. Distances to the shore need the depth of the whole sheet, and the wash
    // looks at the ground of neighbouring rows, so measuring must be finished first. Trees cover
    // ways, houses cover trees, and the fading comes last so that it takes the ink along with the
    // colours.
    std::vector<uint32_t> Draw() {
        ForEachRow(static_cast<uint32_t>(height), [this](uint32_t row) { MeasureRow(static_cast<int32_t>(row)); });
        const std::vector<float> shore = DistancesToShore();
        ForEachRow(static_cast<uint32_t>(height), [&](uint32_t row) { WashRow(static_cast<int32_t>(row), shore); });
        DrawWays();
        DrawTrees();
        DrawThings();
        FadeOut();
        return Reduced();
    }

private:
    static constexpr int32_t Fineness = 2;  // pixels that one of the sheet is made of, each way

    // Multiplied as size_t, and used by the constructor for its fields, so width and height have
    // to be set before them.
    size_t Count() const { return static_cast<size_t>(width) * static_cast<size_t>(height); }
    size_t Index(int32_t x, int32_t y) const {
        return static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x);
    }
    // Places beyond the border take the nearest pixel within, so slopes and smears can reach over
    // the edge of the sheet.
    float At(const std::vector<float>& field, int32_t x, int32_t y) const {
        return field[Index(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1))];
    }
    // The middle of a pixel. Rows run southward while places count northward, hence the
    // subtraction from the north edge.
    LandPoint PlaceOf(int32_t x, int32_t y) const {
        return {sheet.at[0] + (static_cast<float>(x) + 0.5f) * metres,
                sheet.at[3] - (static_cast<float>(y) + 0.5f) * metres};
    }
    // The inverse of PlaceOf, but without rounding: the middle of pixel 0, 0 comes back as 0.5,
    // 0.5. ForEachNear measures from the same middles.
    LandPoint PixelOf(const LandPoint& place) const {
        return {(place.x - sheet.at[0]) / metres, (sheet.at[3] - place.y) / metres};
    }
    // In the land's grid, rows count eastward and columns northward, so x chooses the row, unlike
    // in the pictures here.
    uint8_t KindAt(const LandPoint& place) const {
        const LandGrid& grid = country.plan->grid;
        return country.plan->cover.kinds[grid.Index(grid.RowOf(place.x), grid.ColumnOf(place.y))];
    }
    // As large as so many pixels of the sheet, but no smaller than it is.
    float InPixels(float pixels, float length) const {
        // The result is in fine pixels. At 1.25 metres a pixel, 4.4 pixels or 16 metres give the
        // larger of 8.8 and 12.8, so 12.8. On a coarse sheet the first number wins and keeps small
        // things visible.
        return std::max(pixels * static_cast<float>(Fineness), length / metres);
    }

    // --- relief and water -------------------------------------------------------------------------------------------

    // The mean around a place is round where the land itself has edges.
    void MeasureRow(int32_t y) {
        // Nine samples, a third of the grid's spacing apart, cover two thirds of a spacing each
        // way.
        const float step = country.plan->grid.spacing / 3;
        for (int32_t x = 0; x < width; x++) {
            const LandPoint place = PlaceOf(x, y);
            float sum = 0;
            for (int i = -1; i <= 1; i++) {
                for (int j = -1; j <= 1; j++)
                    sum += country.heights.Between(place.x + static_cast<float>(i) * step,
                                                   place.y + static_cast<float>(j) * step);
            }
            const LandGrid& grid = country.plan->grid;
            ground[Index(x, y)] = sum / 9;
            // Above 0 means water, and the later steps tell water from land by that alone. The
            // surface is taken from a single vertex rather than averaged like the ground, so the
            // shoreline follows the smoothed relief.
            depth[Index(x, y)] = country.water.At(grid.RowOf(place.x), grid.ColumnOf(place.y)) - sum / 9;
        }
    }

    // In pixels, of all water.
    std::vector<float> DistancesToShore() const {
        // Land starts at 0 and water at a distance larger than any sheet. If a sheet shows no
        // land, its water stays that far, and gets no shore lines.
        constexpr float Far = 1e6f, Slanted = std::numbers::sqrt2_v<float>;
        std::vector<float> distances(Count());
        std::ranges::transform(depth, distances.begin(), [](float each) { return each > 0 ? Far : 0; });
        // Each pixel takes the shortest way through neighbours that this pass has already visited:
        // the one before it in its row, and three in the row before. That is why the rows must run
        // one after another, and not through ForEachRow.
        const auto pass = [&](int32_t first, int32_t end, int32_t step) {
            const int32_t firstX = step > 0 ? 0 : width - 1, endX = step > 0 ? width : -1;
            for (int32_t y = first; y != end; y += step) {
                for (int32_t x = firstX; x != endX; x += step) {
                    float& here = distances[Index(x, y)];
                    const auto from = [&](int32_t nextX, int32_t nextY, float length) {
                        // The sheet's border is no shore; neighbours outside are left out.
                        if (nextX >= 0 && nextX < width && nextY >= 0 && nextY < height)
                            here = std::min(here, distances[Index(nextX, nextY)] + length);
                    };
                    from(x - step, y, 1);
                    from(x, y - step, 1);
                    from(x - step, y - step, Slanted);
                    from(x + step, y - step, Slanted);
                }
            }
        };
        // The first pass carries distances south and east, the second north and west; both are
        // needed for water with land on any side. Two pixels across and one down from the nearest
        // land makes 1 + 1.41 = 2.41, a little more than the true 2.24.
        pass(0, height, 1);
        pass(height - 1, -1, -1);
        return distances;
    }

    void WashRow(int32_t y, const std::vector<float>& shore) {
        for (int32_t x = 0; x < width; x++) {
            const size_t pixel = Index(x, y);
            // Sets each pixel of the row, so the later steps can mix with what is there.
            colours[pixel] = depth[pixel] > 0 ? WaterColour(pixel, shore[pixel]) : LandColour(x, y);
        }
    }

    // Lines run along the shore, ever fainter.
    RGBAColor WaterColour(size_t pixel, float shore) const {
        // From fine pixels to those of the sheet, so the lines keep their distance from the shore
        // on the finished sheet, whatever its scale.
        const float away = shore / static_cast<float>(Fineness);
        // Water 8 metres deep is half way to the deep colour; from 13.6 metres on it stays at
        // 0.85.
        RGBAColor colour = Mixed(Shallow, Deep, std::clamp(depth[pixel] / 16, 0.0f, 0.85f));
        // The coast itself. Fine distances of 1 and 1.41 become 0.5 and 0.71 and are inked, while
        // 2 becomes 1 and is not.
        if (away < 0.8f) return Mixed(colour, Ink, 0.75f);
        constexpr struct { float away, strength; } lines[] = {{3.2f, 0.30f}, {6.2f, 0.20f}, {9.8f, 0.11f}};
        for (const auto& line : lines) {
            // Each line is 0.8 of a sheet's pixel wide. The first covers fine distances between
            // 5.6 and 7.2.
            if (std::fabs(away - line.away) < 0.4f) colour = Mixed(colour, Ink, line.strength);
        }
        return colour;
    }

    RGBAColor LandColour(int32_t x, int32_t y) const {
        const LandPoint place = PlaceOf(x, y);
        // Slopes are measured over about 9 metres to each side, or one pixel where pixels are
        // larger. At 1.25 metres a pixel the reach is 7, and the length between both ends 17.5
        // metres.
        const int32_t reach = std::max(1, static_cast<int32_t>(9 / metres));
        const float length = 2 * metres * static_cast<float>(reach);
        // Climb per metre toward the east and toward the north. The row above is the northern one,
        // so it comes first in the second difference.
        const float east = (At(ground, x + reach, y) - At(ground, x - reach, y)) / length,
                    north = (At(ground, x, y - reach) - At(ground, x, y + reach)) / length;
        // The square of the gradient, so 1 on a slope of 45 degrees.
        const float rise = east * east + north * north;

        // The kind of ground is looked up a little beside the pixel, so that borders between kinds
        // waver instead of following the grid. The two noises differ in their last number, which
        // moves the place independently in each direction.
        const LandPoint astray{place.x + 9 * HillNoise(place.x / 24, place.y / 24, 3, 5),
                               place.y + 9 * HillNoise(place.x / 24, place.y / 24, 3, 17)};
        // This turns the squared gradient into the squared sine of the slope's angle, from 0 when
        // flat towards 1 for a cliff: 45 degrees gives 0.5, 30 degrees 0.25. The bands of the
        // ground are compared with that.
        RGBAColor colour = GroundColour(KindAt(astray), rise / (1 + rise));
        colour = Mixed(colour, Paper, 0.26f);

        // Light from the upper left, as on all maps.
        const float light = (east * 0.62f - north * 0.62f + 0.75f) / std::sqrt(1 + rise) / 0.75f;
        // Level ground has a light of exactly 1 and keeps its colour. Where it climbs 0.5 a metre
        // eastward, it faces the light: 1.06 / 1.118 / 0.75 is 1.26, softened to 1.19. Falling as
        // steeply it gets 0.53, softened to 0.66. The clamp keeps cliffs from turning black or
        // glaring.
        const float shade = std::clamp(std::lerp(1.0f, light, 0.72f), 0.42f, 1.32f);
        // Counted in pixels rather than metres, so the grain of the paper looks alike at each
        // scale.
        const float grain = 1 + 0.035f * HillNoise(place.x / metres / 5, place.y / metres / 5, 2, 71);
        // Blue follows the shade a little less, which makes shadows cooler and bright slopes
        // warmer.
        colour = {colour.r * shade * grain, colour.g * shade * grain, colour.b * std::lerp(1.0f, shade, 0.9f) * grain,
                  1};

        // Lines of one height, where there is room for them.
        constexpr float Step = 20;
        // Height in units of 20 metres, and how many such units the ground climbs within one
        // pixel. With a gradient of 0.5 at 1.25 metres a pixel that is 0.03, so lines lie 32
        // pixels apart.
        const float above = ground[Index(x, y)] / Step, steps = std::sqrt(rise) * metres / Step;
        // Measuring nearness in climb per pixel keeps a line about 1.2 pixels wide on gentle and
        // steep slopes alike. Level ground has no climb and gets no line, even at a height of
        // exactly 20. Lines are left out where they would be 5 pixels apart or closer, and on
        // sheets whose pixels show 7 metres or more.
        if (metres * Fineness < 7 && std::fabs(above - std::round(above)) < 0.6f * steps && steps < 0.2f)
            colour = Mixed(colour, Ink, 0.16f);
        return colour;
    }

    // The slope is the squared sine that LandColour works out. Bands are tried in their order, and
    // the first that allows this slope and has colours wins, so gentler bands have to come before
    // steeper ones.
    RGBAColor GroundColour(uint8_t kind, float slope) const {
        const auto found = country.grounds->kinds.find(kind);
        if (found == country.grounds->kinds.end()) return Paper;
        for (const FarGround::Band& band : found->second.bands) {
            if (slope > band.steepest || band.colours.empty()) continue;
            // The plain mean of the band's colours; their number is above 0 here, as empty bands
            // were passed over.
            RGBAColor sum{0, 0, 0, 1};
            const float share = 1 / static_cast<float>(band.colours.size());
            for (const RGBAColor& each : band.colours)
                sum = {sum.r + each.r * share, sum.g + each.g * share, sum.b + each.b * share, 1};
            return sum;
        }
        // Too steep for each band that has colours, so the paper shows, as for an unknown kind.
        return Paper;
    }

    // --- what stands on it ------------------------------------------------------------------------------------------

    // Calls for each pixel of a box that has to do with some place.
    template <class Call>
    void ForEachNear(const LandPoint& middle, float reach, Call call) const {
        // Both ends are cut to the sheet, so a middle outside of it is allowed, and a box wholly
        // outside calls nothing. The call gets the pixel's index and its middle's offset from the
        // given place, east and south positive.
        const auto from = [](float value) { return std::max(static_cast<int32_t>(std::floor(value)), 0); };
        const auto to = [](float value, int32_t most) {
            return std::min(static_cast<int32_t>(std::ceil(value)), most);
        };
        for (int32_t y = from(middle.y - reach); y < to(middle.y + reach, height); y++) {
            for (int32_t x = from(middle.x - reach); x < to(middle.x + reach, width); x++)
                call(Index(x, y), static_cast<float>(x) + 0.5f - middle.x, static_cast<float>(y) + 0.5f - middle.y);
        }
    }

    // Ways go from vertex to vertex, and are rounded by smearing them and keeping what is dense.
    void DrawWays() {
        const LandGrid& grid = country.plan->grid;
        const auto& roads = country.plan->cover.roads;
        std::vector<float> cover(Count());
        // Half the width of a way: 5 metres, or 1.1 pixels of the sheet where that is more.
        const float wide = InPixels(1.1f, 5) / 2;
        // Half of the eight neighbours. The other four are met from the far end, so each pair of
        // vertices is joined once.
        constexpr LandGrid::Vertex ways[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}};
        for (int32_t x = 0; x < grid.rows; x++) {
            for (int32_t y = 0; y < grid.columns; y++) {
                for (const LandGrid::Vertex& way : ways) {
                    const LandGrid::Vertex next{x + way.x, y + way.y};
                    // The grid is asked whether it has the neighbour before its index is used.
                    if (!roads[grid.Index(x, y)] || !grid.Has(next.x, next.y) || !roads[grid.Index(next.x, next.y)])
                        continue;
                    const LandPoint from = PixelOf(grid.PlaceOf(x, y)), to = PixelOf(grid.PlaceOf(next.x, next.y));
                    // One step more than the whole pixels of the distance keeps the stamps less
                    // than a pixel apart, so no gaps appear; it also keeps the division below from
                    // meeting 0.
                    const int32_t steps = 1 + static_cast<int32_t>(std::hypot(to.x - from.x, to.y - from.y));
                    for (int32_t i = 0; i <= steps; i++) {
                        const float part = static_cast<float>(i) / static_cast<float>(steps);
                        // The offsets are ignored, so each stamp is a square, and overlapping
                        // stamps stay at 1 instead of adding up.
                        ForEachNear({std::lerp(from.x, to.x, part), std::lerp(from.y, to.y, part)}, wide,
                                    [&](size_t pixel, float, float) { cover[pixel] = 1; });
                    }
                }
            }
        }
        // The smear grows with the way. Its second round turns the steps left by the first into
        // slopes, from which the outline is cut.
        const int32_t reach = std::max(1, static_cast<int32_t>(wide));
        for (int i = 0; i < 2; i++)
            cover = Smeared(cover, reach);
        for (size_t i = 0; i < cover.size(); i++) {
            // Ways stop at the water, and what is too thin after smearing is left alone.
            if (depth[i] > 0 || cover[i] < 0.2f) continue;
            // Dense cover gets the colour of the way and thinner cover stays ink, with the change
            // beginning at 0.42: that draws a dark rim on both sides. The second factor blends the
            // rim's outer edge into the ground, starting from 0.2.
            colours[i] = Mixed(colours[i], Mixed(Ink, Way, Smooth((cover[i] - 0.42f) / 0.12f)),
                               0.85f * Smooth((cover[i] - 0.2f) / 0.2f));
        }
    }
    // The mean over a square of 2 * reach + 1 pixels, taken along rows and then along columns,
    // which costs two short sums a pixel instead of a whole square. With a reach of 1, a lone
    // pixel of 1 becomes nine of 1/9.
    std::vector<float> Smeared(const std::vector<float>& field, int32_t reach) const {
        std::vector<float> across(Count()), both(Count());
        const float share = 1 / static_cast<float>(2 * reach + 1);
        const auto smear = [&](const std::vector<float>& from, std::vector<float>& to, int32_t dx, int32_t dy) {
            // A row writes its own pixels of the target and reads from another field, so the order
            // of rows doesn't matter.
            ForEachRow(static_cast<uint32_t>(height), [&](uint32_t row) {
                const auto y = static_cast<int32_t>(row);
                for (int32_t x = 0; x < width; x++) {
                    float sum = 0;
                    for (int32_t i = -reach; i <= reach; i++)
                        sum += At(from, x + dx * i, y + dy * i);
                    to[Index(x, y)] = sum * share;
                }
            });
        };
        // The second smear reads across several rows of the first one's result, so it has to wait
        // until that is complete.
        smear(field, across, 1, 0);
        smear(across, both, 0, 1);
        return both;
    }

    // From the north to the south, so that the nearer tree stands before the farther one.
    void DrawTrees() {
        // The sheet is divided into cells with one possible tree in each, 16 metres apart or 4.4
        // pixels of the sheet.
        const float apart = InPixels(4.4f, 16);
        // Rows are closer together than columns, by 1.25, so that crowns overlap the row behind. A
        // sheet of 640 by 480 at 1.25 metres a fine pixel has cells of 12.8, thus 100 columns and
        // 93 rows.
        const auto rows = static_cast<uint32_t>(static_cast<float>(height) / apart * 1.25f),
                   columns = static_cast<uint32_t>(static_cast<float>(width) / apart);
        for (uint32_t row = 0; row < rows; row++) {
            for (uint32_t column = 0; column < columns; column++) {
                // Shifted within its cell by chance drawn from row and column. Southward the shift
                // is held to 0.6 of a row, which keeps the rows in their order from north to
                // south.
                const LandPoint foot{(static_cast<float>(column) + Chance::Of(row, column, 1)) * apart,
                                     (static_cast<float>(row) + 0.6f * Chance::Of(row, column, 2)) * apart / 1.25f};
                const auto tree =
                    country.trees.find(KindAt(PlaceOf(static_cast<int32_t>(foot.x), static_cast<int32_t>(foot.y))));
                // Kinds of ground that the text doesn't name as woods get no tree, nor does water.
                if (tree == country.trees.end() ||
                    At(depth, static_cast<int32_t>(foot.x), static_cast<int32_t>(foot.y)) > 0)
                    continue;
                const float size = apart * (0.42f + 0.16f * Chance::Of(row, column, 3));
                DrawTree(foot, size, tree->second);
            }
        }
    }
    void DrawTree(const LandPoint& foot, float size, const RGBAColor& colour) {
        // The shadow, a flat ellipse half as high as it is wide. It lies to the lower right, away
        // from the light, and is drawn first so that the crown covers part of it.
        ForEachNear({foot.x + size * 0.5f, foot.y + size * 0.35f}, size, [&](size_t pixel, float x, float y) {
            if (x * x + 4 * y * y < size * size) colours[pixel] = Mixed(colours[pixel], Ink, 0.16f);
        });
        // The crown stands above its foot and is slightly taller than wide: 1 / 0.85 is 1.18,
        // which is why the box reaches 1.2 sizes.
        ForEachNear({foot.x, foot.y - size * 0.3f}, size * 1.2f, [&](size_t pixel, float x, float y) {
            const float away = std::hypot(x, y * 0.85f) / size;
            if (away > 1) return;
            // Brighter to the upper left and darker to the lower right, in keeping with the light
            // on the relief.
            const float light = 1.12f - 0.45f * (x + y) / size;
            const RGBAColor crown{colour.r * light, colour.g * light, colour.b * light, 1};
            // The outer fifth is darkened as an outline. A tenth of what lies beneath shows
            // through.
            colours[pixel] = Mixed(colours[pixel], Mixed(crown, Ink, away > 0.8f ? 0.4f : 0), 0.9f);
        });
    }

    // A front looks along the heading, and the longer side lies across it.
    void DrawThings() {
        for (const Thing& thing : country.things) {
            // A thing with rooms and more besides them counts as a house; others are drawn if the
            // text lists them among its planks.
            const bool isHouse = !thing.rooms.IsEmpty() && !thing.HasOnlyRooms();
            if (!isHouse &&
                std::ranges::find(country.text.planks, PString(thing.name.c_str())) == country.text.planks.end())
                continue;
            // Half sizes in pixels. A house 6 metres wide and 10 long, at 1.25 metres a pixel,
            // gives 2.4 and 4. On coarse sheets the least sizes take over, and the side across is
            // never shorter than the other.
            const float deep = InPixels(isHouse ? 1.5f : 0.8f, thing.wide) / 2,
                        wide = std::max(deep, InPixels(isHouse ? 2.1f : 0.8f, thing.length) / 2);
            for (const Thing::Spot& spot : thing.spots) {
                const float heading = spot.heading * std::numbers::pi_v<float> / 180;
                const float sine = std::sin(heading), cosine = std::cos(heading);
                // The half diagonal holds the rectangle at any heading, and 3 more pixels leave
                // room for its outline.
                ForEachNear(PixelOf({spot.x, spot.y}), std::hypot(wide, deep) + 3, [&](size_t pixel, float x, float y) {
                    // Turns the offset into the thing's own directions. With a heading of 0, along
                    // points north, with 90 east, so headings run clockwise on the sheet.
                    const float across = x * cosine + y * sine, along = x * sine - y * cosine;
                    // How far beyond the nearest sides the pixel lies; 0 or less is inside. Up to
                    // 1.6 pixels beyond is inked as the outline.
                    const float outside = std::max(std::fabs(across) - wide, std::fabs(along) - deep);
                    if (outside > 1.6f) return;
                    // The half of the roof toward the heading is darker, which shows a ridge and
                    // where the front is.
                    const RGBAColor colour = isHouse ? Mixed(Roof, Ink, along > 0 ? 0.25f : 0) : Plank;
                    colours[pixel] = outside > 0 ? Mixed(colours[pixel], Ink, 0.7f) : colour;
                });
            }
        }
    }

    // Where nobody walks, the paper is left as it was.
    void FadeOut() {
        constexpr float Soft = 1300;
        const std::array<float, 4>& known = country.text.known;
        for (int32_t y = 0; y < height; y++) {
            for (int32_t x = 0; x < width; x++) {
                const LandPoint place = PlaceOf(x, y);
                // The distance to the known rectangle, and 0 within it. For one that begins at 0,
                // 0, a place at -300, -400 is 500 metres away.
                const float away = std::hypot(std::max({known[0] - place.x, place.x - known[2], 0.0f}),
                                              std::max({known[1] - place.y, place.y - known[3], 0.0f}));
                if (away <= 0) continue;
                // Noise makes the edge of the fading ragged instead of running parallel to the
                // rectangle.
                const float rough = 130 * HillNoise(place.x / 400, place.y / 400, 4, 91);
                RGBAColor& colour = colours[Index(x, y)];
                colour = Mixed(colour, Paper, 0.86f * Smooth((away + rough) / Soft));
            }
        }
    }

    // Averages each square of fine pixels into one of the sheet, row by row from the north. Width
    // and height are multiples of Fineness, so the squares never reach outside.
    std::vector<uint32_t> Reduced() const {
        std::vector<uint32_t> pixels;
        pixels.reserve(Count() / (Fineness * Fineness));
        for (int32_t top = 0; top < height; top += Fineness) {
            for (int32_t left = 0; left < width; left += Fineness) {
                RGBAColor sum{0, 0, 0, 1};
                for (int32_t i = 0; i < Fineness * Fineness; i++) {
                    // The remainder counts columns and the quotient rows: 0 to 3 give the upper
                    // two, then the lower two.
                    const RGBAColor& each = colours[Index(left + i % Fineness, top + i / Fineness)];
                    sum = {sum.r + each.r, sum.g + each.g, sum.b + each.b, 1};
                }
                constexpr float Share = 1.0f / (Fineness * Fineness);
                pixels.push_back(PackClamped({sum.r * Share, sum.g * Share, sum.b * Share, 1}));
            }
        }
        return pixels;
    }

    // Both are referred to, and must live as long as the drawing goes on.
    const Country& country;
    const Sheet& sheet;
    // Fields are initialised in the order they stand here. The scale needs the width, and the
    // vectors need both sizes through Count, so these have to come first.
    const int32_t width, height;
    // Taken from west to east and used in both directions. For the sheet of 1600 metres on 640
    // pixels it is 1600 / 1280, so 1.25.
    const float metres;  // a pixel
    std::vector<float> ground, depth;
    std::vector<RGBAColor> colours;
};

// --- the text -------------------------------------------------------------------------------------------------------

bool ReadSheets(DataMaker& maker, PFileNode& node, std::vector<Sheet>& sheets) {
    // With two fine pixels each way, the largest sheet is drawn on 2048 by 2048.
    constexpr uint32_t Largest = 1024;
    Fields<Sheet> fields(maker);
    fields.Add("at", &Sheet::at, Needed).Add("size", &Sheet::size, Needed).Add("area", &Sheet::area);
    // Stops at the first bad sheet, and the whole chart fails with it.
    return std::ranges::all_of(node.Children(), [&](const auto& each) {
        Sheet& sheet = sheets.emplace_back();
        sheet.name = each->GetString().Text();
        if (!fields.Read(*each, sheet)) return false;
        const auto& [west, south, east, north] = sheet.at;
        // West before east keeps the scale above 0, and an area has to fit the single byte that
        // StoreAreas writes.
        const bool isGood = west < east && south < north && sheet.area < 256 && std::ranges::min(sheet.size) > 0 &&
                            std::ranges::max(sheet.size) <= Largest;
        return isGood || (each->ReportError("a sheet shows some land, on up to 1024 pixels"), false);
    });
}

bool StoreSheet(DataMaker& maker, const Country& country, const Sheet& sheet) {
    const std::vector<uint32_t> pixels = Draughtsman(country, sheet).Draw();
    std::vector<uint8_t> bytes(pixels.size() * 4);
    std::memcpy(bytes.data(), pixels.data(), bytes.size());
    Surface surface;
    surface.SetStored(sheet.size[0], sheet.size[1], static_cast<uint32_t>(platform::PixelCode::A8R8G8B8),
                      std::move(bytes));
    // A name with a dot is a file whose id was planned beforehand; one without is stored as a part
    // of this chart.
    const bool isPart = sheet.name.find('.') == sheet.name.npos;
    return isPart ? maker.StorePart(sheet.name, surface) != 0 : maker.Store(maker.PlannedIdOf(sheet.name), surface);
}

// Writes a map with one byte for each land block, its rows counting eastward like those of the
// grid.
bool StoreAreas(DataMaker& maker, const ChartText& text, const LandPlan& plan) {
    BmdData map;
    map.Resize(static_cast<uint32_t>(plan.blocks.rows), static_cast<uint32_t>(plan.blocks.columns));
    for (uint32_t x = 0; x < map.Rows(); x++) {
        for (uint32_t y = 0; y < map.Columns(); y++) {
            // The middle of the block decides, so a block that a sheet's edge cuts belongs to the
            // side where its middle lies.
            const float east = plan.grid.corner.x + (static_cast<float>(x) + 0.5f) * LandDefs::BlockLength(),
                        north = plan.grid.corner.y + (static_cast<float>(y) + 0.5f) * LandDefs::BlockLength();
            for (const Sheet& sheet : text.sheets) {
                const bool isWithin =
                    east > sheet.at[0] && north > sheet.at[1] && east < sheet.at[2] && north < sheet.at[3];
                // Where sheets with areas overlap, the later one in the text wins. Sheets without
                // an area leave the number as it is.
                if (sheet.area && isWithin) map.SetByte(x, y, static_cast<uint8_t>(sheet.area));
            }
        }
    }
    return maker.Store(text.areas, map);
}

const SourceKind chart(
    {".chart"},
    [](DataMaker& maker, const Source&) {
        PFileNode* const document = maker.Document();
        Fields<ChartText> fields(maker);
        fields.Add("land", &ChartText::land, Needed)
            .Add("ground", &ChartText::ground, Needed)
            .Add("things", &ChartText::things, Needed)
            .Add("known", &ChartText::known, Needed)
            .Add("planks", &ChartText::planks)
            .AddId("areas", &ChartText::areas, Needed)
            .AddWith("woods",
                     [](ChartText& made, PFileNode& node) {
                         return std::ranges::all_of(node.Children(), [&](const auto& each) {
                             PackedColor colour;
                             const bool isGood = ReadField(*each, colour);
                             // Stored even if the colour is bad, which does no harm as the false
                             // result ends the reading.
                             made.woods[each->GetString().Text()] = colour;
                             return isGood;
                         });
                     })
            .AddWith(
                "sheets", [&maker](ChartText& made, PFileNode& node) { return ReadSheets(maker, node, made.sheets); },
                Needed);
        ChartText text;
        if (!document || !fields.Read(*document, text)) return false;

        const auto plan = LandPlan::Of(maker, text.land.Text());
        const auto terrains = FetchData<TrdData>(maker.IdOf(text.ground.Text() + std::string("/terrains")));
        const auto grounds = FindFarGrounds(maker, text.ground.Text());
        if (!plan || !terrains || !grounds) return maker.Fail("there is no such land or ground");
        Country country{text, plan, grounds, {}, {}, LandField(plan->grid), LandField(plan->grid)};
        if (!ReadThings(maker, text.things.Text(), country.things)) return false;
        for (const auto& [name, colour] : text.woods) {
            // FindKind takes its name from a node, so one is made for each name of the woods.
            PFileNode kind;
            kind.SetString(name.c_str());
            uint8_t number = 0;
            if (!FindKind(kind, *terrains, number)) return maker.Fail("there is no ground " + name);
            // From here on the woods are known by the number that the land's cover uses, which
            // DrawTrees looks up for each tree.
            country.trees[number] = colour;
        }
        const auto table = LandDefs::LandHeightTable();
        const std::vector<uint8_t>& levels = plan->maps.at("water_level");
        for (int32_t x = 0; x < plan->grid.rows; x++) {
            for (int32_t y = 0; y < plan->grid.columns; y++) {
                // The plan keeps heights as steps of a table; here they become heights that can be
                // averaged and compared with the water.
                country.heights.At(x, y) = table[plan->heights[plan->grid.Index(x, y)]];
                // Water levels are given for blocks, so the vertices of one block share a level.
                // WaterRise is added to the surface before depths are taken from it.
                country.water.At(x, y) = table[levels[plan->blocks.OfVertex(x, y)]] + WaterRise;
            }
        }

        // The areas are stored before the sheets, and the first failure ends the work.
        return StoreAreas(maker, text, *plan) &&
               std::ranges::all_of(text.sheets, [&](const Sheet& sheet) { return StoreSheet(maker, country, sheet); });
    },
    SourceKind::Results::Kept);

}  // namespace
