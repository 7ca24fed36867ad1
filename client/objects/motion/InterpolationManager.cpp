/*
 * Holds the reported way as a queue of nodes, ordered by time, each with its distance along the
 * way from the first. Append adds at the end and joins reports of one place; Prune, PruneBefore
 * and SkipTo take from the front. What lies between nodes is found by time or by distance, and
 * past the last node his last input leads on. Markers are numbered and passed in order, and one
 * still ahead holds up pruning and the search by distance. Apart from TotalLength, the lookups
 * need at least one node.
 */
#include "client/objects/motion/InterpolationManager.h"

#include "client/objects/motion/MotionController.h"
#include "core/GameClock.h"
#include "core/PackFields.h"

bool InterpolationNode::Serialize(PackCursor& cursor) {
    uint32_t isMarker = marker != 0;
    // A marker's number and velocity follow only when the flag is set. Time and distance are
    // tested by their sum, which is not finite if either of them is not.
    return PackFields(cursor, distance, place, time, isOwnMove, input, isMarker) &&
           (!isMarker || PackFields(cursor, marker, velocity)) && std::isfinite(time + static_cast<double>(distance)) &&
           input.IsFinite() && velocity.IsFinite();
}

void InterpolationManager::Clear() {
    nodes.clear();
    passed = markers = 0;
}

void InterpolationManager::Append(InterpolationNode node, bool isMarker) {
    constexpr size_t Most = 256;  // of whom nobody moves meanwhile, only the last ones count
    // Times never fall along the path, and the search by time relies on that.
    if (!nodes.empty() && node.time < nodes.back().time) return;
    // Of one moment there is one report, so this one came twice.
    if (isMarker && !nodes.empty() && nodes.back().marker && node.time == nodes.back().time) return;
    // Numbers begin at 1, as 0 means no marker. Repeated reports are dropped before this, for
    // MarkerAt waits for exactly the next number and a gap would stop it.
    if (isMarker) node.marker = ++markers;
    if (!nodes.empty()) {
        InterpolationNode& last = nodes.back();
        const float way = last.place.Distance(node.place);
        node.distance = last.distance + way;
        // Whoever stands still renews the last node instead of filling the path. Two markers at
        // one place stay apart, as each has to be passed.
        if (way < Tolerance && !(last.marker && isMarker)) {
            node.distance = last.distance;
            // A marker not yet passed lives on in the node that replaces it, or its event would be
            // lost.
            if (IsAhead(last)) {
                node.marker = last.marker;
                node.event = last.event;
                node.velocity = last.velocity;
            }
            last = node;
            return;
        }
    }
    if (nodes.size() == Most) {
        // The oldest node goes even if its marker was never passed. Counting it as passed keeps
        // MarkerAt from waiting for it.
        passed = std::max(passed, nodes.front().marker);
        nodes.pop_front();
        // Distances begin at the first node, so losing it shifts them: 0, 3, 7 become 0, 4. The
        // new node's distance was reckoned from the old beginning and has to be found again.
        MeasureAgain();
        node.distance = nodes.back().distance + nodes.back().place.Distance(node.place);
    }
    nodes.push_back(node);
}

// Any distance taken from the path before this no longer fits it.
void InterpolationManager::MeasureAgain() {
    float distance = 0;
    for (size_t i = 0; i < nodes.size(); i++) {
        if (i > 0) distance += nodes[i - 1].place.Distance(nodes[i].place);
        nodes[i].distance = distance;
    }
}

uint32_t InterpolationManager::Prune(float distance) {
    uint32_t removed = 0;
    // The node before the given distance stays, as its segment begins there: of 0, 2, 5 with 3
    // asked for, just the first goes. Distances are measured again after the loop, so that it
    // compares with the old ones throughout.
    while (nodes.size() > 1 && nodes[1].distance <= distance && !IsAhead(nodes.front())) {
        nodes.pop_front();
        removed++;
    }
    if (removed > 0) MeasureAgain();
    return removed;
}

void InterpolationManager::PruneBefore(double time) {
    bool isShorter = false;
    for (; nodes.size() > 1 && nodes[1].time <= time && !IsAhead(nodes.front()); isShorter = true)
        nodes.pop_front();
    if (isShorter) MeasureAgain();
}

bool InterpolationManager::SkipTo(double time) {
    const uint32_t before = passed;
    for (const InterpolationNode& node : nodes) {
        // Markers up to that time count as passed before the pruning, which would otherwise halt
        // at them. The answer tells TakeAlong that a leap was skipped, so it launches him.
        if (node.time <= time) passed = std::max(passed, node.marker);
    }
    PruneBefore(time);
    return passed > before;
}

size_t InterpolationManager::FindSegment(double time) const {
    size_t segment = 0;
    // Markers do not hold this search, unlike the one by distance. With times 1, 2, 4 and 3 asked
    // for, it answers segment 1; a time before the first node gives 0.
    while (segment + 1 < nodes.size() && nodes[segment + 1].time <= time)
        segment++;
    return segment;
}

Position InterpolationManager::PlaceAt(double time) const {
    const size_t segment = FindSegment(time);
    Position place = nodes[segment].place;
    if (segment + 1 == nodes.size()) return place;
    const InterpolationNode &node = nodes[segment], &next = nodes[segment + 1];
    const double share = (time - node.time) / (next.time - node.time);
    // Halfway from 2 to 4, a time of 3 gives 0.5. Before the first node the share is negative,
    // even infinite if both times are equal, and counts as 0.
    place.Interpolate(node.place, next.place, share > 0 ? static_cast<float>(std::min(share, 1.0)) : 0);
    return place;
}

Vector InterpolationManager::VelocityAt(double time) const {
    const size_t segment = FindSegment(time);
    if (segment + 1 == nodes.size()) return {};
    const InterpolationNode &node = nodes[segment], &next = nodes[segment + 1];
    constexpr double Soonest = 0.01;
    // The mean speed over the segment. Nodes closer in time than 0.01 seconds count as that far
    // apart, so nodes of one moment do not divide by 0.
    return node.place.GetOffset(next.place) / static_cast<float>(std::max(next.time - node.time, Soonest));
}

size_t InterpolationManager::FindSegment(float distance) const {
    size_t segment = 0;
    // Nothing beyond a marker is found until it has been passed.
    while (segment + 1 < nodes.size() && nodes[segment + 1].distance <= distance && !IsAhead(nodes[segment]))
        segment++;
    return segment;
}

float InterpolationManager::FractionAt(size_t segment, float distance) const {
    if (segment + 1 >= nodes.size() || IsAhead(nodes[segment])) return 0;
    const float length = nodes[segment + 1].distance - nodes[segment].distance;
    // Between 2 and 6, a distance of 3 gives 0.25. Two markers at one place make a segment without
    // length, which gives 0.
    return length > 0 ? std::clamp((distance - nodes[segment].distance) / length, 0.0f, 1.0f) : 0;
}

Position InterpolationManager::PointAt(float distance) const {
    const size_t segment = FindSegment(distance);
    const InterpolationNode& node = nodes[segment];
    Position point = node.place;
    if (IsAhead(node)) return point;
    if (segment + 1 < nodes.size()) {
        point.Interpolate(node.place, nodes[segment + 1].place, FractionAt(segment, distance));
    } else {
        // A wish of none comes as a 255th: it leads nowhere.
        constexpr float Least = 0.01f;
        const Vector speed = controller.ScaleInput(node.input, false);
        // Only the direction of the wish counts here: with the last node at 7 and 9 asked for, the
        // point lies 2 beyond it.
        if (node.input.Length() > Least) point.TranslateLocal(speed.Normalized() * (distance - node.distance));
    }
    return point;
}

Vector InterpolationManager::InputAt(float distance) const {
    const size_t segment = FindSegment(distance);
    const Vector& input = nodes[segment].input;
    const float fraction = FractionAt(segment, distance);
    // At the last node the fraction is 0, so no node past the end is read.
    return fraction > 0 ? input + (nodes[segment + 1].input - input) * fraction : input;
}

bool InterpolationManager::IsOwnMoveAt(float distance) const {
    return nodes[FindSegment(distance)].isOwnMove != 0;
}

const InterpolationNode* InterpolationManager::MarkerAt(float distance, float near) const {
    const size_t segment = FindSegment(distance);
    // Both ends of the segment are tried: he may be just short of the marker, or held at it. The
    // answer points into the path, so ConsumeMarker copies it before anything can be pruned.
    for (size_t i = segment; i < std::min(segment + 2, nodes.size()); i++) {
        if (nodes[i].marker == passed + 1 && std::fabs(distance - nodes[i].distance) < near) return &nodes[i];
    }
    return nullptr;
}

Vector InterpolationManager::WaySinceLast() const {
    const InterpolationNode& last = nodes.back();
    // A last report later than the clock counts as just made, so the way never leads backwards.
    const auto seconds = static_cast<float>(std::max(GameClock::GameTime() - last.time, 0.0));
    return last.place.LocalToGlobalVec(controller.ScaleInput(last.input, false) * seconds);
}

InterpolationManager::Closest InterpolationManager::ClosestPoint(const Position& from) const {
    Closest closest{nodes.front().place, nodes.front().distance, nodes.front().time};
    float nearest = FLT_MAX;
    // The way ends at a marker still ahead; if the first node is one, its own place is the answer.
    for (size_t i = 0; i < nodes.size() && !IsAhead(nodes[i]); i++) {
        const InterpolationNode& node = nodes[i];
        const bool isLast = i + 1 == nodes.size();
        const Vector begin = from.GetOffset(node.place);
        const Vector way = isLast ? WaySinceLast() : node.place.GetOffset(nodes[i + 1].place);
        const float length = way.Length();
        // Where the perpendicular from him meets the segment, kept within its ends. With a way of
        // (4, 0, 0) and a begin of (-1, 2, 0) that is 4 / 16 = 0.25.
        const float fraction = length < Tolerance ? 0 : std::clamp(-begin.Dot(way) / (length * length), 0.0f, 1.0f);
        const float distance = (begin + way * fraction).LengthSquared();
        // Of two equally near segments the later one wins, so at a shared node he counts as
        // further on.
        if (distance > nearest) continue;
        nearest = distance;
        // Past the last node the time runs on to the present, so the answer can be later than the
        // last report; Update takes that as a sign of silence.
        const double seconds = (isLast ? std::max(GameClock::GameTime(), node.time) : nodes[i + 1].time) - node.time;
        closest = {node.place, node.distance + length * fraction, node.time + seconds * static_cast<double>(fraction)};
        if (!isLast) closest.place.frame.InterpolateRotation(node.place.frame, nodes[i + 1].place.frame, fraction);
        closest.place.frame.origin = node.place.frame.origin + way * fraction;
    }
    return closest;
}

float InterpolationManager::TotalLength() const {
    // This grows while no report comes, since the way he would have gone meanwhile is part of it.
    return nodes.empty() ? 0 : nodes.back().distance + WaySinceLast().Length();
}

bool InterpolationManager::Serialize(PackCursor& cursor) {
    // The counters go along with the nodes, as MarkerAt compares the markers' numbers with them.
    return PackFields(cursor, passed, markers, nodes);
}
