/*
 * Blends the keyframes of a day into light, fog, three further values and the states of the sky
 * objects at a given time. The getters ask Find for the keyframes on both sides of that time and
 * how far it lies between them, then mix field by field: plain numbers straight, the sun's angles
 * by the shorter way, colours by hue. A sky object first follows its own path from start to end,
 * and the keyframe before then shifts it or gives it another visual. None of this changes the
 * data; what lasts from call to call lies in the caller's vector of states.
 */
#include "client/scene/sky/DydData.h"

#include <algorithm>

#include "core/math/Scalar.h"

static const DataClass dydData(DydData::Type, NewDataObject<DydData>);

namespace {

float Lerp(float from, float to, float fraction) {
    return from + (to - from) * fraction;
}

// By the shorter way around a circle of this length.
float AngleLerp(float from, float to, float fraction, float period) {
    // Both angles must lie within one turn. From 350 to 10 with a period of 360 the target becomes
    // 370, so halfway is 360, which the last line brings back to 0.
    if (std::fabs(to - from) < period / 2) return Lerp(from, to, fraction);
    const float angle = Lerp(from, to < from ? to + period : to - period, fraction);
    return angle >= period ? angle - period : angle < 0 ? angle + period : angle;
}

// Alpha takes no part in this; whoever needs it blended must do so apart.
RGBAColor HsvLerp(const RGBAColor& from, const RGBAColor& to, float fraction) {
    // Hue is a circle of length 6 here: from 5.5 to 0.5 the blend passes through 0 instead of
    // running back through the other hues.
    constexpr float FullHue = 6;
    float hue1, saturation1, value1, hue2, saturation2, value2;
    from.ToHSV(hue1, saturation1, value1);
    to.ToHSV(hue2, saturation2, value2);
    RGBAColor blend;
    blend.FromHSV(AngleLerp(hue1, hue2, fraction, FullHue), Lerp(saturation1, saturation2, fraction),
                  Lerp(value1, value2, fraction));
    return blend;
}

// How much of the time from one hour to another has gone; the way may lead over midnight.
float TimeFraction(float from, float to, float time) {
    if (from == to) return 0;
    // A time outside the span gets the middle, not a value beyond either end.
    if (from < to) return from <= time && time <= to ? (time - from) / (to - from) : 0.5f;
    // From 0.9 to 0.1 the span is 0.2. At 0.95 a quarter of it has gone; at 0.05, past midnight,
    // 0.05 - 0.9 + 1 = 0.15 has gone, which is three quarters.
    const float gone = time < from ? time - from + 1 : time - from;
    const float span = to - from + 1;
    // From 1 to 0 is the same midnight, and would divide by 0.
    return span == 0 ? 0 : gone / span;
}

bool IsSeen(const SkyObjectEntry& object, float time) {
    if (object.start == object.end) return true;
    if (object.end < object.start) return time < object.end || time > object.start;
    return object.start <= time && time <= object.end;
}

// Unlike AngleLerp, this keeps the direction asked for, however long the way. Forwards from 350 to
// 10 starts at -10 and is at 0 halfway; backwards from 10 to 350 ends at -10, and at three
// quarters is at -5, given back as 355.
float AngleAt(float start, float end, float fraction, bool isBackwards) {
    if (!isBackwards && end < start) start -= 360;
    if (isBackwards && start < end) end -= 360;
    const float angle = Lerp(start, end, fraction);
    return angle < 0 ? angle + 360 : angle;
}

// Writes heading and pitch afresh, so that a keyframe's share can be added afterwards. The colour
// and the layers are left to ComputeSkyObjects.
void Show(const SkyObjectEntry& object, float time, SkyObjectState& state) {
    state.visual = object.visual;
    state.part = object.part;
    state.pass = object.pass;
    state.valueS = object.valueS;
    state.valueU = object.valueU;
    state.valueV = WholePart(object.valueV, INT32_MIN, INT32_MAX);
    state.valueW = WholePart(object.valueW, INT32_MIN, INT32_MAX);
    // An object that is seen all day has no span to move along and stands at its starting angles.
    if (object.start == object.end) {
        state.heading = object.headingStart;
        state.pitch = object.pitchStart;
        return;
    }
    const float fraction = TimeFraction(object.start, object.end, time);
    state.heading = AngleAt(object.headingStart, object.headingEnd, fraction, object.isBackwards);
    state.pitch = AngleAt(object.pitchStart, object.pitchEnd, fraction, object.isBackwards);
}

}  // namespace

const KeyframeItem* DayKeyframe::FindItem(uint32_t key) const {
    const auto found = std::ranges::find(items, key, &KeyframeItem::key);
    return found == items.end() ? nullptr : &*found;
}

// Relies on the keyframes being sorted by time. With keyframes at 0.25 and 0.75, the time 0.9 has
// none later and lies between the last and the first, at 0.15 / 0.5 = 0.3; the time 0.1 lies
// between the same two, at 0.7. A single keyframe is both neighbours, with fraction 0.
DydData::Between DydData::Find(float time) const {
    const auto later = std::ranges::find_if(keyframes, [time](const DayKeyframe& each) { return each.time > time; });
    const DayKeyframe& to = later == keyframes.end() ? keyframes.front() : *later;
    const DayKeyframe& from = &to == &keyframes.front() ? keyframes.back() : *(&to - 1);
    return {&from, &to, TimeFraction(from.time, to.time, time)};
}

void DydData::GetLight(float time, LightRecord& light, Vector& direction) const {
    // Without keyframes there is nothing for Find to return, so a fixed dim light stands in.
    if (keyframes.empty()) {
        light = {};
        light.ambientIntensity = 0.7f;
        light.sunIntensity = 0.1f;
        direction = {1, 0, -0.4f};
        return;
    }
    const auto [from, to, fraction] = Find(time);
    light.ambientIntensity = Lerp(from->ambientIntensity, to->ambientIntensity, fraction);
    light.sunIntensity = Lerp(from->sunIntensity, to->sunIntensity, fraction);
    light.ambientColor = HsvLerp(from->ambientColor, to->ambientColor, fraction);
    light.sunColor = HsvLerp(from->sunColor, to->sunColor, fraction);
    light.backgroundColor = HsvLerp(from->backgroundColor, to->backgroundColor, fraction);
    const float heading = AngleLerp(from->sunHeading, to->sunHeading, fraction, 360);
    const float pitch = AngleLerp(from->sunPitch, to->sunPitch, fraction, 360);
    // The angles say where the sun stands; its rays run the opposite way.
    direction = -VectorFromAngles(1, heading, pitch);
}

void DydData::GetFog(float time, FogRecord& fog) const {
    if (keyframes.empty()) {
        // The assignment below would overwrite value4, so it is carried across; isOn goes back to
        // its default of 1.
        const float value4 = fog.value4;
        fog = {};
        fog.value4 = value4;
        return;
    }
    const auto [from, to, fraction] = Find(time);
    fog.start = Lerp(from->fogStart, to->fogStart, fraction);
    fog.end = Lerp(from->fogEnd, to->fogEnd, fraction);
    fog.tint = Lerp(from->tint, to->tint, fraction);
    fog.color = HsvLerp(from->fogColor, to->fogColor, fraction);
}

std::array<float, 3> DydData::GetValues(float time) const {
    std::array<float, 3> values{};
    if (keyframes.empty()) return values;
    const auto [from, to, fraction] = Find(time);
    for (size_t i = 0; i < values.size(); i++)
        values[i] = Lerp(from->values[i], to->values[i], fraction);
    return values;
}

void DydData::ComputeSkyObjects(float time, std::vector<SkyObjectState>& states) const {
    // States that were there before survive this, which is how an unseen object keeps its last
    // angles.
    states.resize(skyObjects.size());
    for (size_t i = 0; i < skyObjects.size(); i++) {
        const SkyObjectEntry& object = skyObjects[i];
        SkyObjectState& state = states[i];
        const bool isSeen = IsSeen(object, time);
        if (isSeen) Show(object, time, state);
        if (!isSeen) state.visual = 0;
        // Whoever reads a state must ask hasLayers first: an old layerSet is not cleared when the
        // object has none.
        state.hasLayers = !object.layerSet.layers.empty();
        if (state.hasLayers) state.layerSet = object.layerSet;

        if (keyframes.empty()) continue;
        const auto [from, to, fraction] = Find(time);
        const KeyframeItem* const before = from->FindItem(object.key);
        // Without an item in the keyframe before, the object stays as its own entry has it, even
        // if the keyframe after has one.
        if (!before) continue;
        if (before->visual) state.visual = before->visual;
        if (isSeen) {  // else they would grow each time
            state.heading += before->heading;
            state.pitch += before->pitch;
        }
        // The colour is written only when both keyframes have an item for the object; otherwise
        // the state keeps the one it held.
        if (const KeyframeItem* const after = to->FindItem(object.key)) {
            state.color = HsvLerp(before->color, after->color, fraction);
            state.color.a = Lerp(before->color.a, after->color.a, fraction);
        }
    }
}

// --- packing ---

bool KeyframeItem::Serialize(PackCursor& cursor) {
    // The order of the arguments is the packed layout, here with pitch before heading, unlike the
    // declaration. Reordering them would misread existing data.
    return PackFields(cursor, key, visual, pitch, heading, color);
}

bool DayKeyframe::Serialize(PackCursor& cursor) {
    return PackFields(cursor, time, fogStart, fogEnd, tint, fogColor, sunIntensity, sunHeading, sunPitch, sunColor,
                      ambientIntensity, ambientColor, backgroundColor, items, values);
}

bool SkyLayer::Serialize(PackCursor& cursor) {
    return PackFields(cursor, place, texture, size);
}

bool SkyLayerSet::Serialize(PackCursor& cursor) {
    return PackFields(cursor, fadeRate, layers);
}

bool SkyObjectEntry::Serialize(PackCursor& cursor) {
    return PackFields(cursor, key, visual, start, end, pitchStart, pitchEnd, headingStart, headingEnd, valueS, part,
                      valueU, pass, valueV, valueW, isBackwards, layerSet);
}

bool DydData::Serialize(PackCursor& cursor) {
    // The word comes ahead of what the base class packs, so these calls must keep their order.
    return PackField(cursor, word) && DataObject::Serialize(cursor) && PackFields(cursor, keyframes, skyObjects);
}

// The kind of request makes no difference: visuals that keyframes put in place of others count as
// much as the objects' own, and so do the layers' textures.
void DydData::CollectDependencies(uint32_t, QualifiedDataIDSet& out) const {
    for (const DayKeyframe& keyframe : keyframes) {
        for (const KeyframeItem& item : keyframe.items)
            out.Add(item.visual);
    }
    for (const SkyObjectEntry& object : skyObjects) {
        out.Add(object.visual);
        for (const SkyLayer& layer : object.layerSet.layers)
            out.Add(layer.texture);
    }
}

void DydData::Reset() {
    word = 0;
    keyframes.clear();
    skyObjects.clear();
}
