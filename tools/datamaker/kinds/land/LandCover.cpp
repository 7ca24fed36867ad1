/*
 * Gives each vertex of a land its kind of ground, its growth and its road number. CoverLand reads
 * all the rules first, then tries them against the height, slope, water and place of each vertex.
 * LayRoads turns a named line into a chain of vertices, and paints the ground under and around it
 * over what the rules chose. CoverLand clears the roads as well, so it has to run before LayRoads.
 * Both stop at the first mistake, when LayRoads may already have painted some roads.
 */
#include "tools/datamaker/kinds/land/LandCover.h"

#include <cmath>
#include <limits>
#include <numbers>
#include <set>

#include "core/math/LandDefs.h"
#include "tools/datamaker/kinds/land/LandNoise.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

// Stands for a bound that a rule leaves open.
constexpr float Anything = std::numeric_limits<float>::max();

// Rules give slopes in degrees, while LandField::SlopeAt answers the squared sine. That grows with
// the angle from 0 to 90 degrees, so the two can be compared directly: 30 degrees become 0.25.
float SquaredSine(float degrees) {
    const float sine = Sine(static_cast<double>(degrees * RadiansPerDegree));
    return sine * sine;
}

// Whether a vertex has room for the number.
bool HasRoom(TerrainField field, uint32_t number) {
    // The cover keeps bytes, so the smaller of the two limits counts. The casts to uint8_t further
    // down rely on this check.
    return number <= std::min<uint64_t>(LandDefs::Field(field).Mask(), UINT8_MAX);
}

// The defaults of the bounds shut nothing out, so a rule is narrowed only by the keywords it has.
struct Rule {
    uint8_t kind = 0;
    uint32_t growth = 0;
    LandPlace place;
    std::array<float, 2> patches{0, 1};
    float above = -Anything;
    float below = Anything;
    float overWater = Anything;
    float underWater = -Anything;
    float steeper = 0;
    float flatter = 90;
    uint32_t seed = 0;

    // The table holds references to the rule's own fields, so reading a number writes straight
    // into the rule. A keyword that is neither in the table nor one of the two after it goes to
    // the place, and is reported if that refuses it too.
    bool Read(PFileNode& node, const LandLines& lines) {
        const struct {
            const char* name;
            float& number;
        } numbers[] = {{"above", above},          {"below", below},
                       {"over_water", overWater}, {"under_water", underWater},
                       {"steeper", steeper},      {"flatter", flatter}};
        for (const RefHandle<PFileNode>& keyword : node.Children()) {
            const auto number =
                std::ranges::find_if(numbers, [&](const auto& each) { return keyword->ValueIs(each.name); });
            const bool isGood = number != std::end(numbers) ? ReadField(*keyword, number->number)
                                : keyword->ValueIs("grows")
                                    ? ReadField(*keyword, growth) && HasRoom(TerrainField::Scene, growth)
                                : keyword->ValueIs("patches") ? ReadField(*keyword, patches)
                                                              : place.Read(*keyword, lines);
            if (!isGood) return keyword->ReportError("this makes no sense in a rule"), false;
        }
        return true;
    }

    // The plain bounds come first, then the share of the ground that the rule claims here. Noise
    // decides only where that share lies between 0 and 1.
    bool Fits(LandPoint point, float height, float water, float slope) const {
        if (height < above || height > below || slope < SquaredSine(steeper) || slope > SquaredSine(flatter))
            return false;
        // This must be skipped without a bound, as it also shuts out all that lies below the
        // water. With over_water 1.5 and water at 2, heights from 2 to 3.5 fit.
        if (overWater != Anything && (height < water || height > water + overWater)) return false;
        if (underWater != -Anything && height > water - underWater) return false;
        const float share = place.At(point).share * patches[1];
        if (share <= 0) return false;
        if (share >= 1) return true;
        // About evenly spread from 0 to 1.
        const float length = patches[0] > 0 ? patches[0] : 60;
        // With a share of 0.7 the vertex fits while the noise is below about 0.32, as 0.5 + 0.62 *
        // 0.32 is nearly 0.7.
        const float chance = 0.5f + 0.62f * HillNoise(point.x / length, point.y / length, 3, seed);
        return chance < share;
    }
};

}  // namespace

// The first record of that name counts, and `kind` is written only on success.
bool FindKind(PFileNode& name, const TrdData& terrains, uint8_t& kind) {
    const PString wanted = name.GetString();
    for (const TerrainTypeEntry& each : terrains.entries.records) {
        if (each.name != wanted) continue;
        if (!HasRoom(TerrainField::Terrain, each.key)) return name.ReportError("its type is too large a number"), false;
        return kind = static_cast<uint8_t>(each.key), true;
    }
    return name.ReportError("there is no ground \"%s\"", wanted), false;
}

bool CoverLand(PFileNode& node, const CoverGround& ground, LandCover& cover) {
    std::vector<Rule> rules;
    for (const RefHandle<PFileNode>& each : node.Children()) {
        Rule& rule = rules.emplace_back();
        // Seeds are 7919, 15838 and so on, far enough apart that the seeds which HillNoise counts
        // up for its octaves never meet those of the next rule. A rule put in before others
        // changes their patches.
        rule.seed = static_cast<uint32_t>(rules.size()) * 7919;
        if (!FindKind(*each, ground.terrains, rule.kind) || !rule.Read(*each, ground.lines)) return false;
    }
    const LandGrid& grid = ground.heights.grid;
    // A vertex that no rule fits keeps these zeros.
    cover.kinds.assign(grid.Size(), 0);
    cover.growths.assign(grid.Size(), 0);
    cover.roads.assign(grid.Size(), 0);
    for (int32_t x = 0; x < grid.rows; x++) {
        for (int32_t y = 0; y < grid.columns; y++) {
            const size_t vertex = grid.Index(x, y);
            const float height = ground.heights.values[vertex], slope = ground.heights.SlopeAt(x, y);
            const auto fits = [&](const Rule& rule) {
                return rule.Fits(grid.PlaceOf(x, y), height, ground.water.values[vertex], slope);
            };
            // Searched from the back, so the last rule that fits wins.
            const auto rule = std::find_if(rules.rbegin(), rules.rend(), fits);
            if (rule == rules.rend()) continue;
            cover.kinds[vertex] = rule->kind;
            cover.growths[vertex] = static_cast<uint8_t>(rule->growth);
        }
    }
    return true;
}

// --- roads ---

namespace {

using Vertex = LandGrid::Vertex;

// A chain of vertices without corners, so that a road is nowhere wider than one.
std::vector<Vertex> FollowLine(const LandLine& line, const LandGrid& grid) {
    std::vector<Vertex> chain;
    for (size_t i = 0; i + 1 < line.points.size(); i++) {
        const LandPoint &from = line.points[i], &to = line.points[i + 1];
        // At least four samples to a grid spacing, so each lands on the vertex of the one before
        // or on one that touches it: 48 m at a spacing of 24 m make 9 steps. The added 1 keeps a
        // piece without length from dividing by 0.
        const int steps = static_cast<int>(std::hypot(to.x - from.x, to.y - from.y) / grid.spacing * 4) + 1;
        for (int step = 0; step <= steps; step++) {
            const float part = static_cast<float>(step) / static_cast<float>(steps);
            const Vertex next{grid.RowOf(std::lerp(from.x, to.x, part)), grid.ColumnOf(std::lerp(from.y, to.y, part))};
            if (!chain.empty() && chain.back() == next) continue;
            // If the last vertex but one already touches the next, the one between is a corner:
            // after (0,0) and (1,0) comes (1,1), and (1,0) goes.
            if (chain.size() > 1 && chain[chain.size() - 2].Touches(next)) chain.pop_back();
            chain.push_back(next);
        }
    }
    return chain;
}

// Of all such chains within so many metres of the line the one with the fewest bends. Empty when there is none.
std::vector<Vertex> FollowLoosely(const LandLine& line, const LandGrid& grid, float strays) {
    constexpr Vertex Ways[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
    constexpr size_t WayCount = std::size(Ways);
    constexpr float Bend = 4;       // squares that a road goes farther to save one
    constexpr float Astray = 0.5f;  // of its length, where it is as far off as it may be
    struct Step {
        float cost;
        size_t vertex, way, before;  // the step before
    };
    const auto vertexAt = [&grid](const LandPoint& point) {
        return grid.Index(grid.RowOf(point.x), grid.ColumnOf(point.y));
    };
    const size_t end = vertexAt(line.points.back());
    // A search by lowest cost over pairs of a vertex and the way that led there, since the price
    // of a bend depends on that way. Steps are never removed, so their indices serve as links
    // back.
    std::vector<Step> steps;
    std::set<std::pair<float, size_t>> open;      // by their costs
    std::set<std::pair<size_t, size_t>> settled;  // vertices, and ways that lead there
    const auto add = [&](const Step& step) {
        open.emplace(step.cost, steps.size());
        steps.push_back(step);
    };
    // Starting in all eight ways at no cost leaves the first step free to go anywhere without
    // paying for a bend.
    for (size_t way = 0; way < WayCount; way++)
        add({0, vertexAt(line.points.front()), way, SIZE_MAX});
    while (!open.empty()) {
        size_t at = open.begin()->second;
        open.erase(open.begin());
        // A copy, because `add` may move the steps while this one is still in use.
        const Step from = steps[at];
        const Vertex here = grid.VertexOf(from.vertex);
        if (from.vertex == end) {
            std::vector<Vertex> chain;
            for (; at != SIZE_MAX; at = steps[at].before)
                chain.push_back(grid.VertexOf(steps[at].vertex));
            std::ranges::reverse(chain);
            return chain;
        }
        // The same pair may wait in `open` several times; the first to come out is the cheapest,
        // and the others are dropped.
        if (!settled.emplace(from.vertex, from.way).second) continue;
        for (size_t way = 0; way < WayCount; way++) {
            // Eighths of a turn, by the shorter way round. The unsigned difference may wrap, which
            // does no harm as 8 divides its range: from way 7 to way 1 it is 2.
            const size_t turn = std::min((way - from.way) % WayCount, (from.way - way) % WayCount);
            const Vertex next{here.x + Ways[way].x, here.y + Ways[way].y};
            const bool isSlanted = from.way % 2 == 1;
            // A sharper turn would make a corner: (1,0) and then (0,1) ends on a vertex that
            // touches the start. After a slanted step a right angle is still fine.
            if (turn > (isSlanted ? 2u : 1u) || !grid.Has(next.x, next.y)) continue;
            const size_t vertex = grid.Index(next.x, next.y);
            const float off = std::fabs(line.Find(grid.PlaceOf(next.x, next.y)).distance) / strays;
            // The end is let through at any distance, since rounding to the grid may put it beyond
            // the limit.
            if (off > 1 && vertex != end) continue;
            const float length = way % 2 == 1 ? std::numbers::sqrt2_v<float> : 1;
            // A straight step costs 1 on the line and 1.5 at the limit; each eighth of a turn adds
            // 4.
            add({from.cost + Bend * static_cast<float>(turn) + length * (1 + Astray * off), vertex, way, at});
        }
    }
    return {};
}

}  // namespace

bool LayRoads(PFileNode& roads, const CoverGround& ground, LandCover& cover) {
    const LandGrid& grid = ground.heights.grid;
    for (const RefHandle<PFileNode>& node : roads.Children()) {
        const auto line = ground.lines.find(node->GetString().AsView());
        PFileNode *const code = node->FindChild("type"), *const under = node->FindChild("under"),
                         *const beside = node->FindChild("beside");
        uint32_t number = 0;
        uint8_t kindUnder = 0, kindBeside = 0;
        if (line == ground.lines.end() || !code || !ReadField(*code, number) || !HasRoom(TerrainField::Road, number) ||
            !under || !under->GetSingleChild() || !beside || !beside->GetSingleChild() ||
            !FindKind(*under->GetSingleChild(), ground.terrains, kindUnder) ||
            !FindKind(*beside->GetSingleChild(), ground.terrains, kindBeside)) {
            return node->ReportError("a road has a line, a type, and ground under it and beside it"), false;
        }
        PFileNode* const loosely = node->FindChild("strays");
        float strays = 0;
        // Must be above 0, because FollowLoosely divides by it.
        if (loosely && (!ReadField(*loosely, strays) || strays <= 0))
            return node->ReportError("a road strays some metres from its line"), false;
        const std::vector<Vertex> chain =
            loosely ? FollowLoosely(line->second, grid, strays) : FollowLine(line->second, grid);
        // A line of a single point ends here too, as FollowLine has no piece to follow.
        if (chain.empty()) return node->ReportError("no road keeps so near to this line"), false;
        for (const Vertex& each : chain) {
            for (int32_t x = each.x - 1; x <= each.x + 1; x++) {
                for (int32_t y = each.y - 1; y <= each.y + 1; y++) {
                    if (!grid.Has(x, y)) continue;
                    const size_t vertex = grid.Index(x, y);
                    const bool isRoad = each == Vertex{x, y};
                    if (isRoad) cover.roads[vertex] = static_cast<uint8_t>(number);
                    // Ground beside a road never covers a road vertex, be it of this road or an
                    // earlier one. The next vertex of the chain may be painted as beside at first,
                    // and gets its own ground when its turn comes.
                    if (!isRoad && cover.roads[vertex]) continue;
                    cover.kinds[vertex] = isRoad ? kindUnder : kindBeside;
                    cover.growths[vertex] = 0;
                }
            }
        }
    }
    return true;
}
