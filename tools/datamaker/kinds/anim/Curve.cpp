/*
 * Turns a text into keys sorted by time and joins neighbouring ones with cubic pieces that share
 * their slope at each key. Read has to come first: it fills the keys and works out the slopes
 * once, which At then uses. Both rely on KeyAt for what lies beyond the first and last key,
 * whether the curve goes round or stops.
 */
#include "tools/datamaker/kinds/anim/Curve.h"

#include <algorithm>
#include <cmath>

void Curve::Read(const PFileNode& node, bool goesRound) {
    keys.clear();
    isRound = goesRound;
    // Plain numbers have no children, so this is one value for the whole movement; a single key
    // makes At give it at any time.
    if (!node.GetChild(0) || node.GetChild(0)->ChildCount() == 0) {
        Vector value;
        if (value.ReadFromNode(node)) keys.push_back({0, value, {}});
        return;
    }
    for (const RefHandle<PFileNode>& child : node.Children()) {
        Key key{};
        if (!child->GetFloat(key.time) || key.time < 0 || key.time > 1) {
            child->ReportError("a time is a part of the movement, from 0 to 1");
        } else if (key.value.ReadFromNode(*child)) {
            keys.push_back(key);
        }
    }
    // The end is the beginning.
    if (isRound) std::erase_if(keys, [](const Key& key) { return key.time == 1; });
    std::ranges::stable_sort(keys, {}, &Key::time);
    const auto isSame = [](const Key& a, const Key& b) { return a.time == b.time; };
    if (std::ranges::adjacent_find(keys, isSame) != keys.end()) return node.ReportError("a time is told twice");
    FindSlopes();
}

Curve::Key Curve::KeyAt(int index) const {
    const int count = static_cast<int>(keys.size());
    if (!isRound) return keys[static_cast<size_t>(std::clamp(index, 0, count - 1))];
    // With three keys, index -1 gives place 2 and a time one less, so a key at 0.8 comes back at
    // -0.2; index 3 gives place 0 and a time one more. The remainder alone would stay negative.
    const int place = (index % count + count) % count;
    Key key = keys[static_cast<size_t>(place)];
    key.time += static_cast<float>((index - place) / count);
    return key;
}

// Flat wherever a number turns back, else between the slopes on both sides: so nothing swings over.
void Curve::FindSlopes() {
    for (int i = 0; i < static_cast<int>(keys.size()); i++) {
        const Key before = KeyAt(i - 1), key = KeyAt(i), after = KeyAt(i + 1);
        const float left = key.time - before.time, right = after.time - key.time;
        // The ends of a curve that stops have themselves as neighbours, so they stay flat.
        if (left <= 0 || right <= 0) continue;
        for (int axis = 0; axis < 3; axis++) {
            const float rise = (key.value[axis] - before.value[axis]) / left;
            const float next = (after.value[axis] - key.value[axis]) / right;
            // The harmonic mean, which leans to the smaller slope: 2 and 6 give 3.
            if (rise * next > 0) keys[static_cast<size_t>(i)].slope[axis] = 2 * rise * next / (rise + next);
        }
    }
}

Vector Curve::At(float time) const {
    if (keys.empty()) return {};
    if (isRound) time -= std::floor(time);
    int index = -1;
    while (index + 1 < static_cast<int>(keys.size()) && keys[static_cast<size_t>(index + 1)].time <= time)
        index++;
    const Key from = KeyAt(index), to = KeyAt(index + 1);
    const float length = to.time - from.time;
    // Before the first key or behind the last one of a curve that stops, both are the same key.
    if (length <= 0) return from.value;
    const float t = (time - from.time) / length, back = 1 - t;
    return from.value * (back * back * (1 + 2 * t)) + from.slope * (t * back * back * length) +
           to.value * (t * t * (3 - 2 * t)) - to.slope * (t * t * back * length);
}
