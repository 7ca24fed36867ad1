// The land from some place, in its own colours and light, without things or textures: enough to judge its shape by.
//
//     show view DATA 1 view.png 1835 1160 2.4 1400 2300 80 0.8
//
// The eye in metres from the land's origin (block 9, 9), so high above the ground, towards a point of that height above
// the sea, at an hour of the clear day.

#include <bit>
#include <cmath>
#include <cstdlib>

#include "client/scene/sky/DydData.h"
#include "client/scene/sky/SkdData.h"
#include "client/scene/sky/SunPlaces.h"
#include "core/math/Frame.h"
#include "tools/show/Verb.h"
#include "tools/show/land/Canvas.h"
#include "tools/show/land/RegionReader.h"

namespace {

// Casts one ray for each pixel over the height grid of a region and saves what it meets as a
// picture. ShowView opens the region, an Hour gathers light, fog and sky colours for one time, and
// a Painter lights the vertices with it once, before the first ray. Trace then walks a ray until
// it dips under land or water, narrows down the crossing and lets ColorAt mix vertex light, water,
// mirrored sky and fog. The region must be open before the Hour and the Painter are built.
constexpr float SeaLevel = 32, OriginBlock = 9;

// A share of 0 gives a and 1 gives b. The share is not clamped here, so callers keep it between 0
// and 1. The result is opaque whatever alpha came in.
RGBAColor Blend(const RGBAColor& a, const RGBAColor& b, float share) {
    return {std::lerp(a.r, b.r, share), std::lerp(a.g, b.g, share), std::lerp(a.b, b.b, share), 1};
}

struct Hour {
    LightRecord light;
    FogRecord fog;
    Vector rays;
    RGBAColor dome;
    uint32_t sunBit = 0;  // of the vertices' sunlight; 0: no shadows

    // Goes from the sky of the current region to its schedule and that schedule's first day. If
    // one of them is missing, the members keep their defaults and there are no shadows.
    explicit Hour(float time) {
        const auto schedule = FetchData<SkdData>(GetRegionSkyId());
        const auto day = FetchData<DydData>(schedule ? schedule->DayDescriptionAt(0) : 0);
        if (!day) return;
        day->GetLight(time, light, rays);
        day->GetFog(time, fog);
        std::vector<SkyObjectState> things;
        day->ComputeSkyObjects(time, things);
        if (!things.empty()) dome = things[0].color;
        // Vertices store sunlight as one bit for each place of the sun, so the real direction is
        // rounded to the nearest such place. If that place has no shadows, sunBit stays 0 and
        // Light treats the vertices as lit.
        const uint32_t place = NearestSunPlace(rays);
        if (place != PlaceWithoutShadows) sunBit = SunlightBit(place);
    }

    RGBAColor Light(const RegionReader::Vertex& vertex) const {
        const bool isLit = !sunBit || vertex.sunlight & sunBit;
        // The rays point the way the light travels, hence the minus: a normal of (0, 0, 1) under
        // rays of (0, 0, -1) gets the full sun. Slopes turned away get 0, not negative light, and
        // keep the ambient part.
        const float sun = isLit ? light.sunIntensity * std::max(-vertex.normal.Dot(rays), 0.0f) : 0;
        const float shade = light.ambientIntensity;
        return {vertex.color.r * (light.sunColor.r * sun + light.ambientColor.r * shade),
                vertex.color.g * (light.sunColor.g * sun + light.ambientColor.g * shade),
                vertex.color.b * (light.sunColor.b * sun + light.ambientColor.b * shade), 1};
    }
    RGBAColor Sky(const Vector& way) const {
        const float height = std::clamp(way.z / way.Length(), 0.0f, 1.0f);
        // Height is the sine of the angle above the horizon, so the dome's colour comes in
        // quickly: 0 at the horizon, about 0.42 at 0.1 and 0.94 at 0.5. Ways below the horizon
        // count as 0.
        const float share = 1 - std::exp(-height * 5.5f);
        return Blend(light.backgroundColor, dome, share);
    }
    RGBAColor Fogged(const RGBAColor& color, float distance) const {
        return Blend(color, fog.color, std::clamp((distance - fog.start) / (fog.end - fog.start), 0.0f, 1.0f));
    }
};

class Painter {
public:
    Painter(const RegionReader& land, const Hour& time) : region(land), hour(time) {
        lit.reserve(static_cast<size_t>(land.Rows()) * static_cast<size_t>(land.Columns()));
        // Columns run fastest, so vertex (x, y) lies at x * Columns() + y. ColorAt reads the list
        // by that rule.
        for (int32_t x = 0; x < land.Rows(); x++) {
            for (int32_t y = 0; y < land.Columns(); y++)
                lit.push_back(time.Light(land.At(x, y)));
        }
        FindHighest();
    }

    float HeightAt(float x, float y) const {
        return Between(x, y, [this](int32_t i, int32_t j) { return region.At(i, j).height; });
    }
    // The surface of the water there, or far below everything.
    float WaterAt(float x, float y) const {
        // Water is flat over a whole block and is not blended with the neighbours, unlike the
        // heights.
        const RegionReader::Block& block = region.BlockOf(Row(x), Column(y));
        return block.hasWater ? block.waterLevel : -1e6f;
    }

    // What the ray meets; the sky when it leaves the land.
    RGBAColor Trace(const Vector& eye, const Vector& way, bool isReflection = false) const {
        const float horizontal = way.HorizontalLength();
        // Scaled so that "at" counts metres over the ground, not along the ray: a way of (3, 4,
        // -1) becomes (0.6, 0.8, -0.2). The lower bound keeps a vertical way from dividing by
        // zero.
        const Vector step = way / std::max(horizontal, 1e-4f);
        constexpr float Farthest = 1750;  // no land is drawn beyond
        // A mirrored ray starts just above the water, so its first test is made farther out.
        float before = isReflection ? 3.0f : 0.5f;
        for (float at = before; at < Farthest;) {
            const Vector point = eye + step * at;
            if (point.z > 420) break;
            // High above everything around, the way is clear for a while.
            const float room = point.z - Highest(point.x, point.y);
            // Above the highest point around, the exact heights need not be blended at all, which
            // spares most of the work for high rays.
            if (room > 0 || point.z > std::max(HeightAt(point.x, point.y), WaterAt(point.x, point.y))) {
                before = at;
                // How far the ray can go before it may touch anything: with 10 m of room and a
                // fall of 0.5 per metre that is 20 m. It is capped at Clear, because Highest knows
                // only the near surroundings.
                const float clear = room <= 0 ? 0 : step.z < 0 ? std::min(room / -step.z, Clear) : Clear;
                // Steps grow with distance, where errors show less: 0.4 m near the eye, 1 m at 200
                // m, or 2.4 m there for a mirrored ray.
                at += std::max({0.4f, at * (isReflection ? 0.012f : 0.005f), clear});
                continue;
            }
            // "before" was the last point above the surface and "at" is the first one not above
            // it, so the crossing lies between them. Eight halvings leave 1/256 of the gap, about
            // 4 mm of a 1 m step.
            float low = before, high = at;
            for (int i = 0; i < 8; i++) {
                const float middle = (low + high) / 2;
                const Vector there = eye + step * middle;
                (there.z > std::max(HeightAt(there.x, there.y), WaterAt(there.x, there.y)) ? low : high) = middle;
            }
            return ColorAt(eye, eye + step * high, way, isReflection);
        }
        return hour.Sky(way);
    }

private:
    static constexpr int32_t Coarse = 4;  // vertices
    static constexpr float Clear = 40;    // metres, less than so many vertices are long

    // For every few vertices the highest point there and around.
    void FindHighest() {
        // One cell more than the division gives, for the vertices left over: 9 columns need cells
        // 0 to 2.
        coarseColumns = region.Columns() / Coarse + 1;
        const int32_t coarseRows = region.Rows() / Coarse + 1;
        // Starting from 0 can only make a cell too high, never too low. Too high costs a few
        // steps; too low would let rays jump through a hill.
        highest.assign(static_cast<size_t>(coarseRows * coarseColumns), 0);
        for (int32_t x = 0; x < region.Rows(); x++) {
            for (int32_t y = 0; y < region.Columns(); y++) {
                const RegionReader::Block& block = region.BlockOf(x, y);
                const float height = std::max(region.At(x, y).height, block.hasWater ? block.waterLevel : 0);
                // Each vertex raises its own cell and the neighbours, so a ray near the edge of a
                // cell also knows of the hill next door. Vertex 9 is in cell 2 and reaches cells 1
                // to 3.
                for (int32_t i = std::max(x / Coarse - 1, 0); i <= std::min(x / Coarse + 1, coarseRows - 1); i++) {
                    for (int32_t j = std::max(y / Coarse - 1, 0); j <= std::min(y / Coarse + 1, coarseColumns - 1);
                         j++) {
                        float& top = highest[static_cast<size_t>(i * coarseColumns + j)];
                        top = std::max(top, height);
                    }
                }
            }
        }
    }
    float Highest(float x, float y) const {
        // The division has to come before the multiplication: it cuts the vertex down to its cell.
        return highest[static_cast<size_t>(Row(x) / Coarse * coarseColumns + Column(y) / Coarse)];
    }

    // Stops at the last vertex but one, because Between also reads the next. Points outside the
    // land fall on its edge.
    int32_t Row(float x) const { return std::clamp(static_cast<int32_t>(x / Spacing()), 0, region.Rows() - 2); }
    int32_t Column(float y) const { return std::clamp(static_cast<int32_t>(y / Spacing()), 0, region.Columns() - 2); }
    static float Spacing() { return LandDefs::VertexSpacing(); }

    template <class Get>
    float Between(float x, float y, Get&& get) const {
        const int32_t i = Row(x), j = Column(y);
        const float u = std::clamp(x / Spacing() - static_cast<float>(i), 0.0f, 1.0f);
        const float v = std::clamp(y / Spacing() - static_cast<float>(j), 0.0f, 1.0f);
        // Blends along x on both sides of the square, then along y between the two results.
        // Outside the land u and v are clamped, so the edge goes on level.
        return std::lerp(std::lerp(get(i, j), get(i + 1, j), u), std::lerp(get(i, j + 1), get(i + 1, j + 1), u), v);
    }

    RGBAColor ColorAt(const Vector& eye, const Vector& point, const Vector& way, bool isReflection) const {
        RGBAColor color{0, 0, 0, 1};
        for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b}) {
            color.*channel = Between(point.x, point.y, [&](int32_t i, int32_t j) {
                return lit[static_cast<size_t>(i * region.Columns() + j)].*channel;
            });
        }
        const float depth = WaterAt(point.x, point.y) - HeightAt(point.x, point.y);
        if (depth > 0) {
            const RegionReader::Block& block = region.BlockOf(Row(point.x), Column(point.y));
            RGBAColor water = block.waterColor;
            for (const auto channel : {&RGBAColor::r, &RGBAColor::g, &RGBAColor::b})
                water.*channel *= 0.75f * hour.light.ambientIntensity + 0.3f * hour.light.sunIntensity;
            // Even the thinnest water covers 0.45 of the ground's colour, and from 1.5 m of depth
            // it reaches the limit of 0.95.
            color = Blend(color, water, std::min(0.45f + depth / 3, 0.95f));
            // Only a ray from the eye is mirrored. Without this test two waters could call Trace
            // for each other without end.
            if (!isReflection) {
                const float grazing = 1 - std::fabs(way.z) / way.Length();
                // Looking straight down mirrors 0.05, looking flat over the water 0.9. With a sine
                // of 0.1 grazing is 0.9 and the share about 0.55.
                const float mirror = 0.05f + 0.85f * std::pow(grazing, 5.0f);
                color = Blend(color, Trace(point + Vector{0, 0, 0.1f}, {way.x, way.y, std::fabs(way.z)}, true), mirror);
            }
        }
        // Fog comes last, over the mirrored part as well. For a mirrored ray the distance counts
        // from the water, not from the eye.
        return hour.Fogged(color, (point - eye).Length());
    }

    // Both are borrowed, so they must outlive the Painter.
    const RegionReader& region;
    const Hour& hour;
    std::vector<RGBAColor> lit;
    std::vector<float> highest;
    int32_t coarseColumns = 0;
};

int ShowView(Verb::Arguments arguments) {
    if (arguments.size() != 10) return Verb::Misused;
    RegionReader region;
    if (!region.Open(arguments[0], static_cast<uint32_t>(std::atoi(arguments[1])))) return 1;
    float numbers[7];
    for (size_t i = 0; i < std::size(numbers); i++)
        numbers[i] = std::strtof(arguments[i + 3], nullptr);
    // Places are given from the corner of block 9, but the region counts from block 0, so eye and
    // target are both shifted.
    const float origin = OriginBlock * LandDefs::BlockLength();
    const Hour hour(numbers[6]);
    const Painter painter(region, hour);
    Vector eye{numbers[0] + origin, numbers[1] + origin, 0};
    // The higher of land and water, so that over a lake the eye is above its surface and not its
    // bed.
    eye.z = std::max(painter.HeightAt(eye.x, eye.y), painter.WaterAt(eye.x, eye.y)) + numbers[2];
    const Vector target{numbers[3] + origin, numbers[4] + origin, numbers[5] + SeaLevel};

    constexpr int32_t Smooth = 1, Width = 1024 * Smooth, Height = 576 * Smooth;
    constexpr float HalfWidth = 0.7002f;  // the tangent of half of 70 degrees
    Frame camera(eye, {});
    camera.SetFacing(target - eye);
    Canvas canvas(Width, Height);
    for (int32_t y = 0; y < Height; y++) {
        for (int32_t x = 0; x < Width; x++) {
            const float right = (static_cast<float>(x) / Width * 2 - 1) * HalfWidth;
            // Rows run downwards and "up" runs upwards, hence the reversal. The factor Height /
            // Width keeps pixels square: the top row gets about 0.394 and the left column -0.7002.
            const float up = (1 - static_cast<float>(y) / Height * 2) * HalfWidth * Height / Width;
            canvas.At(x, y) = painter.Trace(eye, camera.LocalToGlobalVec({right, 1, up}));
        }
    }
    return canvas.Save(arguments[2], Smooth);
}

const Verb view("view", "DATA REGION PICTURE X Y ABOVE X Y HEIGHT HOUR: the land from one point towards another",
                ShowView);

}  // namespace
