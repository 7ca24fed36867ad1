// How a piece of music is played:
//
//     music [ village.sgt ]
//     loops [ 1 ]  track [ 1 ]  unique [ 1 ]  control [ 1 ]    # left out: none of it
//     starts [ measure ]  stops [ measure ]    # or beat, grid, marker, end; left out: at once
//     distance [ 12 ]                          # metres at which it is heard in full; left out: it comes from nowhere

#include "client/sound/MifData.h"
#include "tools/datamaker/DataMaker.h"
#include "tools/datamaker/kinds/sound/NumberFields.h"

namespace {

struct Music {
    float loops = 0, track = 0, unique = 0, control = 0, distance = 0, priority = 0;
};
constexpr NumberField<Music> MusicFields[] = {
    {"loops", {&Music::loops}},     {"track", {&Music::track}},       {"unique", {&Music::unique}},
    {"control", {&Music::control}}, {"distance", {&Music::distance}}, {"priority", {&Music::priority}},
};

constexpr struct {
    const char* name;
    uint32_t starts, stops;
} Places[] = {
    {"end", MifData::StartsAtEnd, MifData::StopsAtEnd},
    {"beat", MifData::StartsAtBeat, MifData::StopsAtBeat},
    {"grid", MifData::StartsAtGrid, MifData::StopsAtGrid},
    {"measure", MifData::StartsAtMeasure, MifData::StopsAtMeasure},
    {"marker", MifData::StartsAtMarker, MifData::StopsAtMarker},
};

bool ReadPlace(const PFileNode& node, MifData& info) {
    const bool isStart = node.ValueIs("starts");
    const PString name = node.GetChildString(0);
    const auto* const place = std::ranges::find_if(Places, [&](const auto& each) { return name == each.name; });
    if (place == std::end(Places) || (!isStart && !node.ValueIs("stops"))) return false;
    info.flags |= isStart ? place->starts : place->stops;
    return true;
}

const RecordKind<MifData> music([](DataMaker& maker, PFileNode& document, MifData& info) {
    Music how;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        if (ReadNumberField<Music>(*node, MusicFields, how)) continue;
        if (node->ValueIs("music")) {
            info.music = maker.IdOf(node->GetChildString(0).AsView());
        } else if (!ReadPlace(*node, info)) {
            node->ReportError("\"%s\" has no meaning here", node->GetString());
        }
    }
    const auto add = [&](float isWanted, uint32_t flag) { info.flags |= isWanted != 0 ? flag : 0; };
    add(how.loops, MifData::Loops);
    add(how.track, MifData::Track);
    add(how.unique, MifData::Unique);
    add(how.control, MifData::Control);
    add(how.distance, MifData::Positioned);
    if (how.distance > 0) info.minDistance = how.distance;
    info.priority = how.priority;
    return info.music || maker.Fail("there is no music");
});

}  // namespace
