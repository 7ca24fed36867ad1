/*
 * Paints the recorded tracks into three panels, one below the other: the way from above, the way
 * from the side, and speed over time. For each panel Save first finds the range of all tracks
 * together, so that they share one scale and can be compared, and then draws them as rows of round
 * dots. The panels differ only in the two functions that take a number from a step.
 */
#include "tools/show/worldobjects/Tracks.h"

#include <cfloat>

#include "tools/show/land/Canvas.h"

namespace {

constexpr int32_t Width = 1500, Smooth = 2, Margin = 12;  // drawn twice as large

// A part of the picture that shows one number over another one.
struct Panel {
    int32_t top, height;
    float least[2], most[2];
    bool isEven;  // both in the same measure

    void Dot(Canvas& canvas, float x, float y, float radius, const RGBAColor& color) const {
        const float wide = static_cast<float>(Width - 2 * Margin), high = static_cast<float>(height - 2 * Margin);
        // The lower limit keeps a way without extent, such as one straight to the north, from
        // dividing by zero.
        float scaleX = wide / std::max(most[0] - least[0], 0.01f), scaleY = high / std::max(most[1] - least[1], 0.01f);
        // The smaller scale serves both, so that shapes are not stretched. In the upper panel 20 m
        // by 10 m would allow 73.8 and 87.6 pixels per metre, and both become 73.8.
        if (isEven) scaleX = scaleY = std::min(scaleX, scaleY);
        const float column = (x - least[0]) * scaleX + static_cast<float>(Margin);
        // Rows count downwards, so the least value lies at the bottom margin.
        const float row = static_cast<float>(top + height - Margin) - (y - least[1]) * scaleY;
        const auto from = [&](float middle) { return static_cast<int32_t>(middle - radius); };
        // The square around the dot is one pixel wider than needed because its start is rounded;
        // the distance test below cuts it round.
        for (int32_t i = from(row); i <= from(row) + static_cast<int32_t>(2 * radius) + 1; i++) {
            for (int32_t j = from(column); j <= from(column) + static_cast<int32_t>(2 * radius) + 1; j++) {
                const float aside = static_cast<float>(j) - column, below = static_cast<float>(i) - row;
                if (aside * aside + below * below > radius * radius || i < 0 || i >= canvas.Height() || j < 0 ||
                    j >= Width)
                    continue;
                canvas.At(j, i) = color;
            }
        }
    }
};

}  // namespace

int Tracks::Save(const std::string& path) const {
    constexpr RGBAColor Paper{0.96f, 0.95f, 0.92f, 1}, Border{0.7f, 0.68f, 0.62f, 1};
    const auto fit = [&](Panel panel, auto&& x, auto&& y) {
        // Starts inside out, so the first step sets all four limits. Without any step they stay
        // so, but then nothing is drawn either.
        panel.least[0] = panel.least[1] = FLT_MAX;
        panel.most[0] = panel.most[1] = -FLT_MAX;
        for (const Track& track : tracks) {
            for (const Step& step : track.steps) {
                panel.least[0] = std::min(panel.least[0], x(step));
                panel.least[1] = std::min(panel.least[1], y(step));
                panel.most[0] = std::max(panel.most[0], x(step));
                panel.most[1] = std::max(panel.most[1], y(step));
            }
        }
        return panel;
    };
    constexpr int32_t Above = 900, Side = 300, Speed = 400;
    Canvas canvas(Width, Above + Side + Speed);
    canvas.Fill(0, 0, canvas.Width(), canvas.Height(), Paper);
    canvas.Fill(0, Above, Width, 2, Border);
    canvas.Fill(0, Above + Side, Width, 2, Border);

    const auto draw = [&](const Panel& panel, auto&& x, auto&& y) {
        for (const Track& track : tracks) {
            for (size_t i = 0; i < track.steps.size(); i++) {
                const Step& step = track.steps[i];
                // The last step is its own successor, so its small dots all fall on one point.
                const Step& next = track.steps[std::min(i + 1, track.steps.size() - 1)];
                // Small dots are 2.4 pixels wide, so 24 of them make an unbroken line between
                // steps up to about 57 pixels apart.
                constexpr int32_t Parts = 24;
                for (int32_t part = 0; part < Parts; part++) {
                    const float share = static_cast<float>(part) / Parts;
                    panel.Dot(canvas, std::lerp(x(step), x(next), share), std::lerp(y(step), y(next), share), 1.2f,
                              track.color);
                }
                // The larger dot marks the step itself, so wide gaps between them show where he
                // was fast.
                panel.Dot(canvas, x(step), y(step), 3, track.color);
            }
        }
    };
    const auto show = [&](int32_t top, int32_t height, bool isEven, auto&& x, auto&& y) {
        draw(fit({top, height, {}, {}, isEven}, x, y), x, y);
    };
    const auto east = [](const Step& step) { return step.place.x; };
    const auto north = [](const Step& step) { return step.place.y; };
    show(0, Above, true, east, north);
    // North runs to the right, as seen by somebody who looks from the east.
    show(Above, Side, true, north, [](const Step& step) { return step.place.z; });
    // Seconds and speed have no common measure, so each axis fills its own length.
    show(
        Above + Side, Speed, false, [](const Step& step) { return step.time; },
        [](const Step& step) { return step.speed; });
    return canvas.Save(path, Smooth);
}
