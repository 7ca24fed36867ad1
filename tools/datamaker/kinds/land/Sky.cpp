// The sky of a region: its calendar, its schedule and its days.
//
// lanthorp.gmt: years of so many days, and what their parts are called; texts are tokens of the table of the calendar.
//
//     day_length [ 5400 ]  days_per_year [ 96 ]  first_year [ 412 ]  year_text [ YearSpec ]
//     begins [ 40.8 ]                                        # days from the first midnight to game time 0
//     periods [ 0 [ Night ] 0.22 [ Morning ] ]  seasons [ 0 [ Thaw ] 24 [ Summer ] ]
//
// lanthorp.skd: which days there are, by weights.
//
//     calendar [ lanthorp.gmt ]  update [ 4 6 ]  refresh [ 20 40 ]  days [ clear.dyd [ 4 ] rain.dyd [ 1 ] ]
//
// clear.dyd: the day by its hours, as parts of a day. What stands in the sky is brought to its colours then.
//
//     hours [ 0.8 [ sun [ 276 12 0.9 FFC98A ]                # heading and height in degrees, strength, colour
//                   shade [ 0.6 8C96B4 ]                     # the light that comes from everywhere
//                   fog [ 1200 1750 D6C6B2 ]                 # from, to
//                   back [ ECD0AA ]  wind [ 1 2 0 ]
//                   paints [ sky_dome.set [ 7FA3BF 1 ] ] ] ] # colour, and how much of it is seen
//     things [ sky_dome.set [ ]
//              moon.set [ from [ 0.9 ] to [ 0.2 ] headings [ 90 250 ] heights [ 5 40 ] part [ 1 ] ]
//              sun.set [ follows_sun flare [ 2 flare_ring.texture [ 0.4 0.1 ] ] ] ]

#include "client/scene/sky/DydData.h"
#include "client/scene/sky/GameTime.h"
#include "client/scene/sky/SkdData.h"
#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

// --- the calendar ---

struct CalendarText {
    GameTime& made;
    float dayLength = 0;
    int32_t daysPerYear = 0;
    double begins = 0;
};

uint32_t TokenOf(PFileNode& node) {
    return StringHash(node.GetChildString(0).Text());
}

const RecordKind<GameTime> calendar([](DataMaker& maker, PFileNode& document, GameTime& made) {
    Fields<CalendarText> fields(maker);
    fields.Add("day_length", &CalendarText::dayLength, Needed)
        .Add("days_per_year", &CalendarText::daysPerYear, Needed)
        .Add("begins", &CalendarText::begins)
        .AddWith("first_year", [](CalendarText& text, PFileNode& node) { return ReadField(node, text.made.firstYear); })
        .AddWith("year_text",
                 [](CalendarText& text, PFileNode& node) { return (text.made.yearText = TokenOf(node)) != 0; })
        .AddWith("periods",
                 [](CalendarText& text, PFileNode& node) {
                     return std::ranges::all_of(node.Children(), [&](const auto& each) {
                         GameTime::Period& period = text.made.periods.emplace_back();
                         period.word = static_cast<uint32_t>(text.made.periods.size());
                         period.name = TokenOf(*each);
                         return each->GetFloat(period.start);
                     });
                 })
        .AddWith("seasons", [](CalendarText& text, PFileNode& node) {
            return std::ranges::all_of(node.Children(), [&](const auto& each) {
                GameTime::Season& season = text.made.seasons.emplace_back();
                season.name = TokenOf(*each);
                return each->GetInt(season.startDay);
            });
        });
    CalendarText text{made};
    if (!fields.Read(document, text)) return false;
    made.SetDayAndYearLength(text.dayLength, text.daysPerYear);
    made.zeroOffset = text.begins * static_cast<double>(text.dayLength);
    return true;
});

// --- the schedule ---

bool ReadRange(SkdData::Range& range, PFileNode& node) {
    return node.ChildCount() == 2 && ReadValue(*node.GetChild(0), range.least) &&
           ReadValue(*node.GetChild(1), range.most);
}

const RecordKind<SkdData> schedule([](DataMaker& maker, PFileNode& document, SkdData& made) {
    Fields<SkdData> fields(maker);
    fields.AddId("calendar", &SkdData::gameTime, Needed)
        .AddWith("update", [](SkdData& target, PFileNode& node) { return ReadRange(target.update, node); })
        .AddWith("refresh", [](SkdData& target, PFileNode& node) { return ReadRange(target.refresh, node); })
        .AddList(
            "days", &SkdData::days,
            [&maker](PFileNode& node, WeightedId& day) {
                day.id = maker.IdOf(node.GetString().AsView());
                return ReadField(node, day.weight);
            },
            Needed);
    return fields.Read(document, made);
});

// --- days ---

// Things are known by the order in which they stand in the text.
using KeyByThing = std::map<std::string, uint32_t, std::less<>>;

bool ReadPaints(const KeyByThing& keys, DayKeyframe& hour, PFileNode& node) {
    for (const RefHandle<PFileNode>& each : node.Children()) {
        KeyframeItem& item = hour.items.emplace_back();
        const auto key = keys.find(each->GetString().AsView());
        float seen = 0;
        if (key == keys.end() || !ReadValues(*each, item.color, seen)) return false;
        item.key = key->second;
        item.color.a = seen;
    }
    return true;
}

bool ReadHour(DataMaker& maker, const KeyByThing& keys, PFileNode& node, DayKeyframe& hour) {
    Fields<DayKeyframe> fields(maker);
    fields
        .AddWith(
            "sun",
            [](DayKeyframe& made, PFileNode& each) {
                return ReadValues(each, made.sunHeading, made.sunPitch, made.sunIntensity, made.sunColor);
            },
            Needed)
        .AddWith(
            "shade",
            [](DayKeyframe& made, PFileNode& each) {
                return ReadValues(each, made.ambientIntensity, made.ambientColor);
            },
            Needed)
        .AddWith(
            "fog",
            [](DayKeyframe& made, PFileNode& each) {
                return ReadValues(each, made.fogStart, made.fogEnd, made.fogColor);
            },
            Needed)
        .Add("back", &DayKeyframe::backgroundColor, Needed)
        .Add("wind", &DayKeyframe::values)
        .AddWith("paints", [&keys](DayKeyframe& made, PFileNode& each) { return ReadPaints(keys, made, each); });
    return node.GetFloat(hour.time) && fields.Read(node, hour);
}

struct SkyThing {
    SkyObjectEntry entry;
    std::array<float, 2> headings{};
    std::array<float, 2> heights{};
    bool followsSun = false;
};

bool ReadFlare(DataMaker& maker, SkyLayerSet& flare, PFileNode& node) {
    if (node.ChildCount() == 0 || !ReadValue(*node.GetChild(0), flare.fadeRate)) return false;
    for (uint32_t i = 1; i < node.ChildCount(); i++) {
        PFileNode& each = *node.GetChild(i);
        SkyLayer& layer = flare.layers.emplace_back();
        layer.texture = maker.PlannedIdOf(each.GetString().AsView());
        if (!ReadValues(each, layer.place, layer.size)) return false;
    }
    return true;
}

bool ReadThing(DataMaker& maker, PFileNode& node, SkyThing& thing) {
    const auto entry = [](auto SkyObjectEntry::*field) {
        return [field](SkyThing& made, PFileNode& each) { return ReadField(each, made.entry.*field); };
    };
    Fields<SkyThing> fields(maker);
    fields.AddWith("from", entry(&SkyObjectEntry::start))
        .AddWith("to", entry(&SkyObjectEntry::end))
        .AddWith("part", entry(&SkyObjectEntry::part))
        .Add("headings", &SkyThing::headings)
        .Add("heights", &SkyThing::heights)
        .AddWith("follows_sun", [](SkyThing& made, PFileNode&) { return made.followsSun = true; })
        .AddWith("flare",
                 [&maker](SkyThing& made, PFileNode& each) { return ReadFlare(maker, made.entry.layerSet, each); });
    return fields.Read(node, thing);
}

// A thing of the sky lies to the right in its shape, and is turned there: its heading is that of the shape's forward
// axis.
//
// Both angles grow, or both shrink. What sinks while its heading grows is told from the other side, over the top of the
// sky: it stands at the same place, on its head.
void AddThing(SkyThing thing, DydData& day) {
    constexpr float RightOfForward = 90;
    SkyObjectEntry& entry = thing.entry;
    entry.isBackwards = thing.headings[1] < thing.headings[0];
    const bool isSinking = thing.heights[1] < thing.heights[0];
    if (thing.heights[0] != thing.heights[1] && isSinking != (entry.isBackwards != 0)) {
        for (size_t i = 0; i < 2; i++) {
            thing.headings[i] += 180;
            thing.heights[i] = 180 - thing.heights[i];
        }
    }
    entry.headingStart = thing.headings[0] - RightOfForward;
    entry.headingEnd = thing.headings[1] - RightOfForward;
    entry.pitchStart = thing.heights[0];
    entry.pitchEnd = thing.heights[1];
    day.skyObjects.push_back(std::move(entry));
}

// From hour to hour, as the light does, while it has a colour: at night the light is the moon's.
void AddSun(const SkyThing& sun, DydData& day) {
    const auto shines = [&sun](const DayKeyframe& hour) {
        const KeyframeItem* const paint = hour.FindItem(sun.entry.key);
        return !paint || paint->color.r + paint->color.g + paint->color.b > 0;
    };
    for (size_t i = 0; i + 1 < day.keyframes.size(); i++) {
        const DayKeyframe &from = day.keyframes[i], &to = day.keyframes[i + 1];
        if (from.sunPitch < -6 || to.sunPitch < -6 || !shines(from) || !shines(to)) continue;
        SkyThing part = sun;
        part.entry.start = from.time;
        part.entry.end = to.time;
        part.headings = {from.sunHeading, to.sunHeading};
        part.heights = {from.sunPitch, to.sunPitch};
        AddThing(std::move(part), day);
    }
}

const RecordKind<DydData> dayKind([](DataMaker& maker, PFileNode& document, DydData& made) {
    PFileNode *const things = document.FindChild("things"), *const hours = document.FindChild("hours");
    if (!things || !hours) return maker.Fail("a day has hours, and things in its sky");
    KeyByThing keys;
    for (const RefHandle<PFileNode>& each : things->Children())
        keys.emplace(each->GetString().Text(), static_cast<uint32_t>(keys.size() + 1));
    for (const RefHandle<PFileNode>& each : hours->Children()) {
        if (!ReadHour(maker, keys, *each, made.keyframes.emplace_back())) return false;
    }
    if (!std::ranges::is_sorted(made.keyframes, {}, &DayKeyframe::time))
        return hours->ReportError("hours come in their order"), false;
    for (const RefHandle<PFileNode>& each : things->Children()) {
        SkyThing thing;
        if (!ReadThing(maker, *each, thing)) return false;
        thing.entry.key = keys.find(each->GetString().AsView())->second;
        thing.entry.visual = maker.PlannedIdOf(each->GetString().AsView());
        thing.followsSun ? AddSun(thing, made) : AddThing(std::move(thing), made);
    }
    return true;
});

}  // namespace
