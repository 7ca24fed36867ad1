/*
 * Works the steps of the text into the height field, one after the other, each on what the last
 * one left. A step is read into a Step, whose LandPlace tells for each vertex how much of the step
 * counts there and where the nearest part of the line is; from that comes the wanted height, which
 * a Change blends with the ground. Rain goes to LetItRain instead. The lines must be read before
 * the steps and outlive them, since a LandPlace keeps a pointer into their map.
 */
#include "tools/datamaker/kinds/land/LandShape.h"

#include <cmath>

#include "tools/datamaker/kinds/land/LandNoise.h"
#include "tools/datamaker/kinds/land/LandRain.h"
#include "tools/datamaker/kinds/land/TextFields.h"
#include "tools/datamaker/kinds/render/Map.h"

namespace {

// One step as read. Hills and ridges are either empty or have three numbers, and ReadStep sees to
// it that several heights match the points of the line; the methods index them without asking
// again.
struct Step {
    LandPlace place;
    std::vector<float> heights;
    std::vector<std::pair<float, float>> across;
    std::vector<float> hills;
    std::vector<float> ridges;
    float over = 60;
    uint32_t seed = 0;

    // At a place along the line, whose end may also be its beginning.
    float HeightAt(float along) const {
        // The whole part of the place is a point, the rest the way to the next: with heights 12 30
        // 8, place 1.25 gives 24.5. The remainder leads a closed line from its last point back to
        // the first.
        const auto before = static_cast<size_t>(along);
        return std::lerp(heights[before % heights.size()], heights[(before + 1) % heights.size()],
                         along - std::floor(along));
    }
    float Across(float distance) const {
        if (across.empty()) return 0;
        // The first entry beyond the distance, so the two entries blended below are never equally
        // far and the division holds. With -9 [ 0 ] 9 [ 5 ] a distance of 0 gives 2.5; outside the
        // list its first or last height goes on.
        const auto after = std::ranges::find_if(across, [distance](const auto& each) { return each.first > distance; });
        if (after == across.begin()) return after->second;
        if (after == across.end()) return across.back().second;
        const auto& before = after[-1];
        return std::lerp(before.second, after->second, (distance - before.first) / (after->first - before.first));
    }
    float Height(LandPoint point, const LandLine::Near& near) const {
        // Ridges come last because they scale the sum of the others. With a ridge share of 0.8, a
        // height of 100 becomes 20 where the crest is 0, 60 where it is 0.5, and stays 100 where
        // it is 1.
        float height = heights.size() > 1 ? HeightAt(near.place) : heights.empty() ? 0 : heights[0];
        height += Across(near.distance);
        if (!hills.empty())
            height +=
                hills[0] * HillNoise(point.x / hills[1], point.y / hills[1], static_cast<uint32_t>(hills[2]), seed);
        if (!ridges.empty()) {
            const float crest =
                RidgeNoise(point.x / ridges[1], point.y / ridges[1], static_cast<uint32_t>(ridges[2]), seed + 50);
            height *= 1 - ridges[0] + ridges[0] * crest;
        }
        return height;
    }
};

// The value of a node is the distance and its child the height. Step::Across searches from the
// front, so the distances must not fall; a second "across" goes on with the same list.
bool ReadAcross(PFileNode& node, Step& step) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        auto& [distance, height] = step.across.emplace_back();
        if (!each->GetFloat(distance) || !ReadField(*each, height)) return false;
    }
    return std::ranges::is_sorted(step.across) && !step.across.empty();
}

bool ReadStep(PFileNode& node, const LandLines& lines, Step& step) {
    for (const RefHandle<PFileNode>& keyword : node.Children()) {
        const bool isGood = keyword->ValueIs("height") || keyword->ValueIs("heights")
                                ? ReadField(*keyword, step.heights)
                            : keyword->ValueIs("across") ? ReadAcross(*keyword, step)
                            : keyword->ValueIs("hills")  ? ReadField(*keyword, step.hills) && step.hills.size() == 3
                            : keyword->ValueIs("ridges") ? ReadField(*keyword, step.ridges) && step.ridges.size() == 3
                            : keyword->ValueIs("over")   ? ReadField(*keyword, step.over)
                                                         : step.place.Read(*keyword, lines);
        if (!isGood) return keyword->ReportError("this makes no sense in a step"), false;
    }
    const LandLine* const line = step.place.Line();
    // Asked after the last keyword, since "heights" may stand before "along". One height or none
    // needs no line.
    if (step.heights.size() > 1 && (!line || line->points.size() != step.heights.size()))
        return node.ReportError("there is one height, or one for each point of the line"), false;
    return true;
}

// The new height, of what there is and what the step wants.
using Change = float (*)(float there, float wanted, float share);
// With 10 there, 30 wanted and a share of 0.5, "add" gives 25, "set" and "raise" give 20, and
// "lower" leaves 10. "smooth" blends like "set", but ShapeLand gives it the mean as the wanted
// height.
constexpr struct {
    const char* name;
    Change change;
} Changes[] = {
    {"add", [](float there, float wanted, float share) { return there + wanted * share; }},
    {"set", [](float there, float wanted, float share) { return std::lerp(there, wanted, share); }},
    {"raise", [](float there, float wanted, float share) { return std::lerp(there, std::max(there, wanted), share); }},
    {"lower", [](float there, float wanted, float share) { return std::lerp(there, std::min(there, wanted), share); }},
    {"smooth", [](float there, float wanted, float share) { return std::lerp(there, wanted, share); }},
};

// A mean, when there is one, stands in for the step's own height. Each vertex changes nothing but
// its own height and the mean is a separate field, so the order of the rows does not matter.
void Take(const Step& step, Change change, const LandField* mean, LandField& heights) {
    ForEachRow(static_cast<uint32_t>(heights.grid.rows), [&](uint32_t row) {
        const auto x = static_cast<int32_t>(row);
        for (int32_t y = 0; y < heights.grid.columns; y++) {
            const LandPoint point = heights.grid.PlaceOf(x, y);
            const auto [share, near] = step.place.At(point);
            if (share <= 0) continue;
            float& height = heights.At(x, y);
            height = change(height, mean ? mean->At(x, y) : step.Height(point, near), share);
        }
    });
}

}  // namespace

bool LandPlace::Read(PFileNode& keyword, const LandLines& lines) {
    std::vector<float> numbers;
    // Handled before the numbers are read, because its child is a name.
    if (keyword.ValueIs("along")) {
        const auto found = lines.find(keyword.GetChildString(0).AsView());
        if (found == lines.end()) return keyword.ReportError("there is no such line"), false;
        line = &found->second;
        return true;
    }
    if (!ReadField(keyword, numbers) || numbers.empty()) return false;
    if (keyword.ValueIs("wide")) {
        // A single number is both first and last, and so holds for both sides.
        wide[0] = numbers[0];
        wide[1] = numbers.back();
        return numbers.size() <= 2;
    }
    if (keyword.ValueIs("soft")) {
        soft = numbers[0];
        return numbers.size() == 1;
    }
    if (!keyword.ValueIs("bend") || numbers.size() != 2) return false;
    bend = numbers[0];
    bendLength = numbers[1];
    // LandPlace::At divides by this length.
    return bendLength > 0;
}

LandPlace::Share LandPlace::At(LandPoint point) const {
    if (!line) return {1, {}};
    if (bend != 0) {
        // Worked out before the point moves, so both shifts come from the same spot. Their
        // different seeds let the point stray along x and y independently.
        const float x = point.x / bendLength, y = point.y / bendLength;
        point.x += bend * HillNoise(x, y, 3, 901);
        point.y += bend * HillNoise(x, y, 3, 977);
    }
    const LandLine::Near near = line->Find(point);
    // In a closed line, a distance of 0 or more counts as no way off; the share fades on the
    // negative side alone.
    const float away = line->isClosed ? std::max(-near.distance, 0.0f) : std::fabs(near.distance);
    const float beyond = away - wide[near.distance < 0 ? 0 : 1];
    if (beyond <= 0) return {1, near};
    // Also catches a "soft" of 0, which would otherwise be divided by below.
    if (beyond >= soft) return {0, near};
    // A straight fade, eased at both ends so that no crease shows in the ground. With "wide" 60
    // and "soft" 40, 80 m away gives 0.5, and 70 m gives 0.75, eased to about 0.84.
    const float share = 1 - beyond / soft;
    return {share * share * (3 - 2 * share), near};
}

bool ReadLines(PFileNode& node, LandLines& lines) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        LandLine line;
        std::vector<float> numbers;
        PFileNode* const closed = each->FindChild("closed");
        line.isClosed = closed;
        if (!ReadField(closed ? *closed : *each, numbers) || numbers.size() % 2 != 0 || numbers.empty())
            return each->ReportError("a line is a list of points"), false;
        for (size_t i = 0; i < numbers.size(); i += 2)
            line.points.push_back({numbers[i], numbers[i + 1]});
        // A name that is already there keeps its first line.
        lines.emplace(each->GetString().Text(), std::move(line));
    }
    return true;
}

bool ShapeLand(PFileNode& steps, const LandLines& lines, uint32_t seed, LandField& heights) {
    for (const RefHandle<PFileNode>& node : steps.Children()) {
        uint32_t drops = 0;
        // Each step gets noise of its own, rain included. A step put in or taken out therefore
        // changes the noise of those after it.
        seed += 101;
        if (node->ValueIs("rain")) {
            if (!ReadField(*node, drops) || drops > 10'000'000) return node->ReportError("how many drops?"), false;
            LetItRain(heights, drops, seed);
            continue;
        }
        const auto* const change =
            std::ranges::find_if(Changes, [&](const auto& each) { return node->ValueIs(each.name); });
        if (change == std::end(Changes)) return node->ReportError("there is no such step"), false;
        Step step;
        step.seed = seed;
        if (!ReadStep(*node, lines, step)) return false;
        const bool isMean = node->ValueIs("smooth");
        // Half the width, in vertices: 60 m with vertices 10 m apart reaches 3 to each side. The
        // limits keep a small width from doing nothing and a large one from taking too long.
        const auto reach = static_cast<int32_t>(std::clamp(step.over / heights.grid.spacing / 2, 1.0f, 50.0f));
        // Taken from the whole field before Take changes it; otherwise vertices would be averaged
        // with neighbours already smoothed.
        const LandField mean = isMean ? heights.Blurred(reach) : LandField(LandGrid());
        Take(step, change->change, isMean ? &mean : nullptr, heights);
    }
    return true;
}
