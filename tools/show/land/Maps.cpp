// Maps of a region as the client reads it: heights.png, surfaces.png, water.png, scenes.png, sun.png, and sky.png with
// the colours of its days.

#include <cstdlib>

#include "client/scene/sky/DydData.h"
#include "client/scene/sky/SkdData.h"
#include "tools/show/Verb.h"
#include "tools/show/land/Canvas.h"
#include "tools/show/land/RegionReader.h"

namespace {

// The result may exceed 1; Canvas::Save clamps it.
RGBAColor Scaled(const RGBAColor& color, float factor) {
    return {color.r * factor, color.g * factor, color.b * factor, 1};
}

RGBAColor Blend(const RGBAColor& a, const RGBAColor& b, float share) {
    return {std::lerp(a.r, b.r, share), std::lerp(a.g, b.g, share), std::lerp(a.b, b.b, share), 1};
}

// As if the light came from the north-west.
float ShadeOf(const Vector& normal) {
    // Slopes that face away keep 0.35, those that face the light reach 1.15, and flat ground gets
    // about 0.91.
    return 0.35f + 0.8f * std::max(normal.Dot(Vector{-0.5f, 0.5f, 0.7f}.Normalized()), 0.0f);
}

// Each number its own colour.
RGBAColor ColorOfNumber(uint32_t number) {
    RGBAColor color;
    // The product wraps at 32 bits, which throws neighbouring numbers far apart, so that kinds
    // with close numbers get unlike colours. The same number gives the same colour in every
    // picture.
    const uint32_t hash = number * 2654435761u;
    // The upper 16 bits become a hue from 0 to just below 6, the next ones a saturation from 0.35
    // to 0.85.
    color.FromHSV(static_cast<float>(hash >> 16 & 0xFFFF) / 10923, 0.35f + static_cast<float>(hash >> 8 & 0x7F) / 255,
                  0.55f + static_cast<float>(hash & 0x6F) / 255);
    return color;
}

RGBAColor Height(const RegionReader& region, int32_t x, int32_t y) {
    constexpr struct {
        float height;
        RGBAColor color;
    } Steps[] = {{0, {0.1f, 0.2f, 0.35f, 1}},   {31, {0.35f, 0.55f, 0.65f, 1}}, {33, {0.45f, 0.6f, 0.35f, 1}},
                 {60, {0.65f, 0.7f, 0.4f, 1}},  {110, {0.7f, 0.55f, 0.35f, 1}}, {200, {0.55f, 0.45f, 0.4f, 1}},
                 {405, {0.97f, 0.97f, 1.0f, 1}}};
    const float height = region.At(x, y).height;
    // The search leaves out the first step and stops at the last, which it answers when no step is
    // higher. So there is always a step below, even for heights under 0 or over 405; for those the
    // blend runs on past its end colours.
    const auto above =
        std::ranges::find_if(Steps + 1, std::end(Steps) - 1, [&](const auto& each) { return each.height > height; });
    const auto& below = above[-1];
    // A height of 46.5 lies between 33 and 60: 13.5 of 27, so half of each colour.
    return Scaled(Blend(below.color, above->color, (height - below.height) / (above->height - below.height)),
                  ShadeOf(region.At(x, y).normal));
}

RGBAColor Surface(const RegionReader& region, int32_t x, int32_t y) {
    const RegionReader::Vertex& vertex = region.At(x, y);
    // A road of any kind hides the ground's own colour.
    const RGBAColor ground =
        Scaled(vertex.road ? RGBAColor{0.85f, 0.75f, 0.55f, 1} : vertex.color, ShadeOf(vertex.normal));
    if (!region.IsUnderWater(x, y)) return ground;
    const RegionReader::Block& block = region.BlockOf(x, y);
    // The deeper, the less ground shines through: 3 below the level the water has a share of 0.75,
    // and from 6 on it stays at 0.95.
    return Blend(ground, Scaled(block.waterColor, 0.8f),
                 std::min(0.55f + (block.waterLevel - vertex.height) / 15, 0.95f));
}

// Blocks without water stay dark; kinds of water differ in colour, levels in lightness.
RGBAColor Water(const RegionReader& region, int32_t x, int32_t y) {
    const RegionReader::Block& block = region.BlockOf(x, y);
    // Dry blocks still show whether one may enter them, by the lighter grey.
    const float base = block.mayEnter ? 0.22f : 0.12f;
    if (!block.hasWater) return {base, base, base, 1};
    // Water belongs to whole blocks, but land can rise out of it. Such vertices keep the hue of
    // the block's water and are dimmed to 0.4.
    const RGBAColor color = Scaled(ColorOfNumber(block.waterType + 40u), region.IsUnderWater(x, y) ? 1.0f : 0.4f);
    return Scaled(color, 0.7f + block.waterLevel / 300);
}

RGBAColor Scene(const RegionReader& region, int32_t x, int32_t y) {
    const DataID scene = region.At(x, y).scene;
    // No scene is dark grey, as a number of 0 would otherwise get a colour like the rest.
    return scene ? ColorOfNumber(scene) : RGBAColor{0.1f, 0.1f, 0.1f, 1};
}

// Lit at most of the eight places of the sun: bright; in the evening's alone dark: reddish.
RGBAColor Sun(const RegionReader& region, int32_t x, int32_t y) {
    const uint8_t lit = region.At(x, y).sunlight;
    // Red follows the count of lit places; green and blue fall back to 0.6 of it when the highest
    // or the lowest bit is not set. 0x7E has six places, a share of 0.75: red 0.8, green and blue
    // 0.56.
    const float share = static_cast<float>(std::popcount(lit)) / 8;
    return {0.2f + 0.8f * share, 0.2f + 0.8f * (lit >> 7 ? share : share * 0.6f),
            0.2f + 0.8f * (lit & 1 ? share : share * 0.6f), 1};
}

int SaveMap(const RegionReader& region, const std::string& path,
            RGBAColor (*colorOf)(const RegionReader& region, int32_t x, int32_t y)) {
    constexpr int32_t Zoom = 2;
    Canvas canvas(region.Rows() * Zoom, region.Columns() * Zoom);
    for (int32_t x = 0; x < region.Rows(); x++) {
        for (int32_t y = 0; y < region.Columns(); y++)
            canvas.Fill(x * Zoom, (region.Columns() - 1 - y) * Zoom, Zoom, Zoom, colorOf(region, x, y));
    }
    return canvas.Save(path);
}

// A stripe for each day, from midnight to midnight: sky, horizon, fog, what sun and shade make of white ground, shade.
int SaveSky(const std::string& path) {
    const auto schedule = FetchData<SkdData>(GetRegionSkyId());
    constexpr int32_t Width = 960, Line = 22, Gap = 14;
    Canvas canvas(Width, schedule ? static_cast<int32_t>(schedule->days.size()) * (5 * Line + Gap) : 1);
    for (uint32_t i = 0; schedule && i < schedule->days.size(); i++) {
        const auto day = FetchData<DydData>(schedule->DayDescriptionAt(i));
        // The day's stripe stays black, and the later days keep their places.
        if (!day) continue;
        std::vector<SkyObjectState> things;
        for (int32_t x = 0; x < Width; x++) {
            // From 0 to just below 1: column 480 is noon.
            const float time = static_cast<float>(x) / Width;
            LightRecord light;
            FogRecord fog;
            Vector rays;
            day->GetLight(time, light, rays);
            day->GetFog(time, fog);
            day->ComputeSkyObjects(time, things);
            const RGBAColor shade = Scaled(light.ambientColor, light.ambientIntensity);
            // Rays point away from the sun, so a negative z shines down on flat ground. With rays
            // that point upwards only the shade is left.
            const float sun = light.sunIntensity * std::max(-rays.z, 0.0f);
            const RGBAColor ground{shade.r + light.sunColor.r * sun, shade.g + light.sunColor.g * sun,
                                   shade.b + light.sunColor.b * sun, 1};
            // The lit ground is taken at 0.7, so that light up to about 1.4 can still be told
            // apart before Save clamps it. A day without sky objects gets the default colour in
            // the first line.
            const RGBAColor lines[] = {things.empty() ? RGBAColor() : things[0].color, light.backgroundColor, fog.color,
                                       Scaled(ground, 0.7f), shade};
            for (int32_t line = 0; line < 5; line++)
                canvas.Fill(x, static_cast<int32_t>(i) * (5 * Line + Gap) + line * Line, 1, Line, lines[line]);
        }
    }
    return canvas.Save(path);
}

int ShowMaps(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    RegionReader region;
    if (!region.Open(arguments[0], static_cast<uint32_t>(std::atoi(arguments[1])))) return 1;
    const std::string folder = std::string(arguments[2]) + "/";
    // With | instead of || all six are saved even when one fails; the exit code is 1 if any did.
    return SaveMap(region, folder + "heights.png", Height) | SaveMap(region, folder + "surfaces.png", Surface) |
           SaveMap(region, folder + "water.png", Water) | SaveMap(region, folder + "scenes.png", Scene) |
           SaveMap(region, folder + "sun.png", Sun) | SaveSky(folder + "sky.png");
}

const Verb maps("maps", "DATA REGION FOLDER: maps of a region and the colours of its days, as pictures", ShowMaps);

}  // namespace
