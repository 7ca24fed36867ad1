/*
 * Paints an evening over a landscape, one picture for each call of Paint. The constructor prepares
 * what does not depend on the time: the outlines of five ranges, the lights on them and the cover
 * of the title. Paint then lays sky, ranges, lights and title over one another in `colors`, from
 * back to front, and turns the result into `pixels`. Ranges are wider than the picture and slide
 * to the left, the near ones faster. Chance comes from fixed seeds, so the same story gives the
 * same pictures.
 */
#include "tools/datamaker/kinds/sound/MoviePainter.h"

#include <algorithm>
#include <cmath>

#include "platform/win/FontObject.h"
#include "tools/datamaker/kinds/sound/Ease.h"

namespace {

// Always the same for the same numbers, between 0 and 1.
float Noise(uint32_t seed, int at) {
    // Unsigned numbers wrap around on overflow, which the mixing relies on; a negative `at` is
    // fine for the same reason. The low 16 bits become the result, both 0 and 1 included.
    uint32_t word = seed * 374761393u + static_cast<uint32_t>(at) * 668265263u;
    word = (word ^ word >> 13) * 1274126177u;
    return static_cast<float>((word ^ word >> 16) & 0xFFFF) / 65535;
}
// Blends the noise of the two whole numbers around `at`: 2.5 gives the mean of those at 2 and 3.
// Ease is flat at both ends, so the curve has no kinks where two pieces meet.
float SmoothNoise(uint32_t seed, float at) {
    const auto first = static_cast<int>(std::floor(at));
    const float a = Noise(seed, first), b = Noise(seed, first + 1);
    return a + (b - a) * Ease(at - static_cast<float>(first));
}

}  // namespace

// Gives a for 0 and b for 1. The part is not limited here; Blend does that for its callers.
MoviePainter::Color MoviePainter::Mix(const Color& a, const Color& b, float part) {
    return {a.r + (b.r - a.r) * part, a.g + (b.g - a.g) * part, a.b + (b.b - a.b) * part};
}

// Members are initialized in the order of their declaration, so the class must declare width and
// height before colors, and colors before pixels and title.
MoviePainter::MoviePainter(int pictureWidth, int pictureHeight, const Story& told)
    : width(pictureWidth),
      height(pictureHeight),
      story(told),
      colors(static_cast<size_t>(width * height)),
      pixels(colors.size()),
      title(colors.size()) {
    const auto high = static_cast<float>(height);
    // From far to near: the base moves down, the speed grows and the haze thins. Paint finds the
    // tower's range at index 2 and the village's at index 3, so a range added or moved here needs
    // a change there.
    ranges.push_back(MakeRange(high * 0.62f, high * 0.30f, 0.55f, 1.5f, 0.74f, 3));
    AddPeak(ranges.back());
    ranges.push_back(MakeRange(high * 0.66f, high * 0.20f, 0.55f, 3.0f, 0.62f, 8));
    ranges.push_back(MakeRange(high * 0.74f, high * 0.16f, 0.45f, 6.0f, 0.40f, 21));
    AddTower(ranges.back());
    ranges.push_back(MakeRange(high * 0.83f, high * 0.08f, 0.40f, 11.0f, 0.20f, 14));
    AddVillage(ranges.back());
    ranges.push_back(MakeRange(high * 0.97f, high * 0.10f, 0.45f, 24.0f, 0.04f, 30));
    AddTrees(ranges.back(), 5);

    const platform::FontObject font({.height = -height / 7, .face = "Liberation Serif"});
    int32_t x = (width - font.Width(story.text)) / 2;
    for (std::u16string_view rest = story.text; !rest.empty();) {
        const platform::Glyph& glyph = font.Find(platform::TakeCharacter(rest));
        for (int32_t row = 0; row < glyph.size.height; row++) {
            for (int32_t column = 0; column < glyph.size.width; column++) {
                const int32_t px = x + glyph.offset.x + column, py = height / 5 + glyph.offset.y + row;
                // A title wider than the picture starts at a negative x and is cut at both sides.
                if (px < 0 || px >= width || py < 0 || py >= height) continue;
                title[static_cast<size_t>(py * width + px)] =
                    static_cast<float>(glyph.cover[static_cast<size_t>(row * glyph.size.width + column)]) / 255;
            }
        }
        x += glyph.advance;
    }
}

// --- the land ---

MoviePainter::Range MoviePainter::MakeRange(float base, float size, float roughness, float speed, float haze,
                                            uint32_t seed) const {
    Range range{{}, {}, speed, haze};
    // Room for the whole slide: 960 pixels at speed 24 for 12 seconds need 960 + 288 + 2 = 1250
    // columns. PaintRange reads up to column 1248 at the end, as it also looks at the next column.
    // Times past story.seconds are not provided for.
    const int columns = width + static_cast<int>(speed * story.seconds) + 2;
    for (int x = 0; x < columns; x++) {
        float sum = 0, weight = 1, whole = 0;
        // Adds ever finer and weaker waves. A width of 960 gives steps of 320, 160 and so on down
        // to 2.5. Dividing by the summed weights keeps the height independent of their number.
        for (float step = static_cast<float>(width) / 3; step > 2; step /= 2, weight *= roughness) {
            // Sharp above and soft below, as mountains are.
            const float value = SmoothNoise(seed, static_cast<float>(x) / step);
            // With a roughness of 0.55, a value of 0 gives 0.45, 0.5 gives the crest of 0.775, and
            // 1 gives 0.
            sum += weight * (1 - std::fabs(2 * value - 1) * roughness - value * (1 - roughness));
            whole += weight;
        }
        range.ground.push_back(base - size * sum / whole);
    }
    // Trees, houses and the tower change just the tops. The ground stays bare, because PaintRange
    // measures the mist from it.
    range.tops = range.ground;
    return range;
}

// Cold Anvil, which stands above all others.
void MoviePainter::AddPeak(Range& range) const {
    const auto wide = static_cast<float>(width), high = static_cast<float>(height);
    for (size_t x = 0; x < range.tops.size(); x++) {
        const float away = std::fabs(static_cast<float>(x) / wide - 0.62f);
        const float rough = 0.75f + 0.5f * SmoothNoise(9, static_cast<float>(x) / wide * 24);
        // A broad shoulder reaches 0.30 widths to each side, a steep horn 0.09. Where both are 1
        // they lift the top by 0.24 of the height, times a roughness between 0.75 and 1.25. Rows
        // count downward, so lifting means subtracting.
        const float shoulder = std::max(1 - away / 0.30f, 0.0f), horn = std::max(1 - away / 0.09f, 0.0f);
        range.tops[x] -= high * (0.13f * shoulder * shoulder * rough + 0.11f * std::pow(horn, 1.3f) * rough);
    }
}

void MoviePainter::AddTrees(Range& range, uint32_t seed) const {
    const auto count = static_cast<int>(range.tops.size());
    for (int x = 0, tree = 0; x < count; tree++) {
        const float size = static_cast<float>(height) * (0.06f + 0.13f * Noise(seed, tree));
        const int half = std::max(static_cast<int>(size * 0.2f), 2);
        // The foot lies 4 pixels below the ground, so that the outer branches vanish in it; min
        // keeps whichever outline is higher.
        const float foot = range.tops[static_cast<size_t>(x)] + 4;
        for (int side = -half; side <= half; side++) {
            if (x + side < 0 || x + side >= count) continue;
            // Branches hang in tiers.
            const float out = std::fabs(static_cast<float>(side)) / static_cast<float>(half);
            // Cuts notches of up to 0.07 of the tree's size into the slope. At the trunk the sine
            // is 0 and the tree has its full size.
            const float tier = 0.07f * std::fabs(std::sin(out * 16));
            float& top = range.tops[static_cast<size_t>(x + side)];
            top = std::min(top, foot - size * std::max(1 - std::pow(out, 0.8f) - tier, 0.0f));
        }
        // Moves past this tree's last branch, so the next foot is measured on bare ground. With a
        // half of 10, the next tree comes 12 to 27 columns on, or up to 102 at the gaps that about
        // a quarter of the trees leave.
        x += half + static_cast<int>(static_cast<float>(half) * (Noise(seed + 1, tree) < 0.25f ? 9 : 1.5f) *
                                     Noise(seed + 2, tree));
        x += 2;
    }
}

void MoviePainter::AddVillage(Range& range) {
    constexpr Color Warm{1.0f, 0.72f, 0.35f};
    // The houses' measure: 9 pixels at a height of 540. Houses then stand 45 pixels apart, shifted
    // by up to 27, and are 37 columns wide.
    const int unit = height / 60;
    for (int house = 0; house < 9; house++) {
        const int x =
            width * 2 / 5 + house * unit * 5 + static_cast<int>(Noise(40, house) * 3 * static_cast<float>(unit));
        const int half = unit * 2;
        const float foot = range.tops[static_cast<size_t>(x)] + static_cast<float>(unit) / 2;
        const float wall = static_cast<float>(unit) * 1.3f, roof = static_cast<float>(unit) * 1.5f;
        for (int side = -half; side <= half; side++) {
            const float out = std::fabs(static_cast<float>(side)) / static_cast<float>(half);
            float& top = range.tops[static_cast<size_t>(x + side)];
            // The roof falls from the middle to the top of the wall at both edges.
            top = std::min(top, foot - wall - roof * (1 - out));
        }
        if (Noise(41, house) < 0.25f) continue;  // nobody is at home
        // The window sits left, in the middle or right in turn, halfway up the wall, and lights up
        // between 1.5 and 6 seconds. Its x is a column of the range; PaintLights takes off the
        // slide.
        windows.push_back({static_cast<float>(x + (house % 3 - 1) * unit), foot - wall / 2,
                           1.5f + 4.5f * Noise(42, house), static_cast<float>(unit) * 0.35f, Warm});
    }
}

void MoviePainter::AddTower(Range& range) {
    constexpr Color Brass{1.0f, 0.82f, 0.48f};
    // The tower stands on the highest point between the middle and nine tenths of the width.
    // Highest means the smallest row, hence min_element.
    const auto begin = range.tops.begin() + width / 2, end = range.tops.begin() + width * 9 / 10;
    const auto x = static_cast<int>(std::min_element(begin, end) - range.tops.begin());
    const float foot = range.tops[static_cast<size_t>(x)], size = static_cast<float>(height) * 0.13f;
    const int half = std::max(height / 90, 3);
    for (int side = -half; side <= half; side++) {
        const bool isWall = std::abs(side) < half - 1;
        float& top = range.tops[static_cast<size_t>(x + side)];
        // At a height of 540 the size is 70 and the half 6: columns up to 4 from the middle form
        // the wall, the middle one rises to 1.12 sizes, and the outer two on each side reach 0.3.
        top = std::min(top, isWall ? foot - size * (side == 0 ? 1.12f : 1) : foot - size * 0.3f);
    }
    lamp.push_back({static_cast<float>(x), foot - size * 0.93f, story.lamp, static_cast<float>(half) * 0.7f, Brass});
}

// --- a picture ---

void MoviePainter::Blend(int x, int y, const Color& color, float part) {
    // Lights reach past the edges and parts can exceed 1, so both are limited here and not by the
    // callers.
    if (x < 0 || x >= width || y < 0 || y >= height || part <= 0) return;
    Color& pixel = colors[static_cast<size_t>(y * width + x)];
    pixel = Mix(pixel, color, std::min(part, 1.0f));
}

// Sets the whole picture anew, so nothing is left of the one before. With dusk going from 0 to 1
// the sun sinks from 0.36 to 0.56 of the height and its glow at the center weakens from 0.9 to
// 0.315.
void MoviePainter::PaintSky(float dusk) {
    constexpr Color DayTop{0.38f, 0.55f, 0.68f}, DayLow{0.98f, 0.83f, 0.62f};
    constexpr Color NightTop{0.05f, 0.08f, 0.16f}, NightLow{0.46f, 0.31f, 0.33f}, Sun{1.0f, 0.78f, 0.50f};
    const float sunX = static_cast<float>(width) * 0.24f;
    const float sunY = static_cast<float>(height) * (0.36f + 0.2f * dusk);
    const float reach = static_cast<float>(width) * 0.22f;
    for (int y = 0; y < height; y++) {
        const float part = std::min(static_cast<float>(y) / (static_cast<float>(height) * 0.42f), 1.0f);
        const Color row = Mix(Mix(DayTop, DayLow, part * part), Mix(NightTop, NightLow, part * part), dusk);
        const float dy = static_cast<float>(y) - sunY;
        for (int x = 0; x < width; x++) {
            const float dx = static_cast<float>(x) - sunX;
            const float away = (dx * dx + dy * dy * 2) / (reach * reach);
            colors[static_cast<size_t>(y * width + x)] = Mix(row, Sun, (1 - 0.65f * dusk) * 0.9f / (1 + 6 * away));
        }
    }
    for (int star = 0; star < 130; star++) {
        const auto x = static_cast<int>(Noise(70, star) * static_cast<float>(width));
        const auto y = static_cast<int>(Noise(71, star) * static_cast<float>(height) * 0.5f);
        const float shine = Noise(72, star);
        // Stars show once dusk passes 0.45. Squaring the shine leaves few bright ones. The ranges
        // are painted later and hide those behind them.
        Blend(x, y, {0.9f, 0.92f, 1}, std::max(dusk - 0.45f, 0.0f) * 1.6f * shine * shine);
    }
}

void MoviePainter::PaintRange(const Range& range, float time, float dusk) {
    constexpr Color Near{0.14f, 0.15f, 0.12f}, Dark{0.03f, 0.04f, 0.06f};
    constexpr Color DayHaze{0.84f, 0.72f, 0.60f}, NightHaze{0.24f, 0.22f, 0.30f};
    const Color haze = Mix(DayHaze, NightHaze, dusk);
    const Color body = Mix(Mix(Near, Dark, dusk), haze, range.haze);
    const float shift = range.speed * time;
    const auto whole = static_cast<size_t>(shift);
    // The slide is split into whole columns and a rest, so that slow ranges glide instead of
    // jumping: a shift of 1.5 takes the mean of two neighboring columns.
    const float part = shift - static_cast<float>(whole);
    const float depth = static_cast<float>(height) * 0.22f;
    for (int x = 0; x < width; x++) {
        const size_t column = static_cast<size_t>(x) + whole;
        const float top = range.tops[column] * (1 - part) + range.tops[column + 1] * part;
        const int first = std::max(static_cast<int>(top), 0);
        for (int y = first; y < height; y++) {
            // Mist lies in the valleys.
            const float below = std::max(static_cast<float>(y) - range.ground[column], 0.0f) / depth;
            // Mist thickens with the square of the depth below the ground, up to 0.22 of the
            // height. At most it covers 0.62 on the farthest range and 0.27 on the nearest.
            const Color color = Mix(body, haze, std::min(below * below, 1.0f) * (0.25f + 0.5f * range.haze));
            // The first row is covered in part, which smooths the outline: a top of 100.3 covers
            // 0.7 of row 100.
            Blend(x, y, color, y == first ? static_cast<float>(first + 1) - top : 1);
        }
    }
}

// Must follow the PaintRange of the same range, so that nearer ranges cover the lights. The same
// speed and time keep a light at its place on the land.
void MoviePainter::PaintLights(const Range& range, const std::vector<Light>& lights, float time) {
    for (const Light& light : lights) {
        const float lit = Ease((time - light.lit) / 0.9f);
        if (lit <= 0) continue;
        // The light's x shifts the phase, so that lights do not flicker in step.
        const float flicker = 0.93f + 0.07f * std::sin(time * 9 + light.x);
        const float x = light.x - range.speed * time, reach = light.size * 16;
        for (int py = static_cast<int>(light.y - reach); py <= static_cast<int>(light.y + reach); py++) {
            for (int px = static_cast<int>(x - reach); px <= static_cast<int>(x + reach); px++) {
                const float dx = static_cast<float>(px) - x, dy = static_cast<float>(py) - light.y;
                const float away = std::sqrt(dx * dx + dy * dy) / light.size;
                const float rim = std::max(1 - away / 16, 0.0f);
                // The core is full up to 0.6 sizes from the center and gone at 1.6. Beyond it the
                // rim glows faintly, about 0.07 at 8 sizes, and ends at 16, where the loops stop
                // as well.
                const float core = std::clamp(1.6f - away, 0.0f, 1.0f);
                Blend(px, py, light.color, lit * flicker * std::max(core, 0.55f * rim * rim * rim));
            }
        }
    }
}

void MoviePainter::PaintTitle(float part) {
    constexpr Color Gold{0.93f, 0.80f, 0.52f};
    for (size_t i = 0; part > 0 && i < title.size(); i++) {
        if (title[i] > 0) colors[i] = Mix(colors[i], Gold, title[i] * part);
    }
}

const std::vector<uint32_t>& MoviePainter::Paint(float time) {
    // Night is complete after 0.8 of the story, at 9.6 of 12 seconds.
    const float dusk = Ease(time / (story.seconds * 0.8f));
    PaintSky(dusk);
    for (size_t i = 0; i < ranges.size(); i++) {
        PaintRange(ranges[i], time, dusk);
        if (i == 2) PaintLights(ranges[i], lamp, time);
        if (i == 3) PaintLights(ranges[i], windows, time);
    }
    PaintTitle(Ease((time - story.title) / 1.8f));

    // Fades in from black over the first 1.2 seconds and out again over the last 1.2.
    const float light = Ease(time / 1.2f) * Ease((story.seconds - time) / 1.2f);
    const auto byte = [light](float value) {
        return static_cast<uint32_t>(std::clamp(value * light, 0.0f, 1.0f) * 255 + 0.5f);
    };
    for (size_t i = 0; i < colors.size(); i++)
        pixels[i] = 0xFF000000 | byte(colors[i].r) << 16 | byte(colors[i].g) << 8 | byte(colors[i].b);
    // The buffer is used again: the next call overwrites what this reference shows.
    return pixels;
}
