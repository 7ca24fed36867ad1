/*
 * Turns a document of rooms into a list of rooms whose doors, windows and shafts are joined in
 * pairs. Read takes the rooms one after another into RoomText, since a door may name a room that
 * comes later, and refuses floors that are not convex. The plain Room parts are then copied out,
 * and Joiner finds the wall of an opening, checks that it fits on both sides and enters it in both
 * rooms. Rooms and their texts share one index. Texts and shapes point at nodes of `document`,
 * which therefore has to outlive them.
 */
#include "tools/datamaker/kinds/meshes/RoomPlan.h"

#include <cmath>

#include "tools/datamaker/kinds/land/TextFields.h"

namespace {

constexpr float NearWall = 0.3f;  // metres; so exactly a text has to tell where a door stands
// Metres. Walls of two rooms that are this close count as one, and an opening may pass the end of
// its wall, or overlap another sideways, by as much.
constexpr float SameWall = 0.02f;

// As the text tells it, before all rooms are known.
struct OpeningText {
    PFileNode* node;
    // For a door x, y, width and top; for a window x, y, width, bottom and top. ReadOpening has
    // checked their count, so Joiner takes them by index.
    std::vector<float> numbers;
    std::string room;
    bool isPane;
};

struct RoomText : Room {
    std::vector<OpeningText> texts;
    PFileNode* below = nullptr;

    // First come `count` numbers, then perhaps the name of the room behind. Of "0.8 2.7 1.1 2.1
    // cellar" a door takes four as numbers and "cellar" as the room. It fails with a value too
    // many, or when one of the first four is no number.
    static auto ReadOpening(size_t count, bool isPane) {
        return [count, isPane](RoomText& room, PFileNode& node) {
            OpeningText& text = room.texts.emplace_back(OpeningText{&node, {}, {}, isPane});
            for (const RefHandle<PFileNode>& value : node.Children()) {
                if (text.numbers.size() == count) {
                    text.room = value->GetString().Text();
                } else if (!value->GetFloat(text.numbers.emplace_back())) {
                    return false;
                }
            }
            return text.numbers.size() == count && node.ChildCount() <= count + 1;
        };
    }
    static bool ReadLamp(RoomText& room, PFileNode& node) {
        Lamp& lamp = room.lamps.emplace_back();
        // The keyword itself tells a fire from a lamp, as both come here.
        lamp.flickers = node.ValueIs("fire");
        return ReadValues(node, lamp.color, lamp.range, lamp.place.x, lamp.place.y, lamp.place.z);
    }
    static bool ReadThing(RoomText& room, PFileNode& node) {
        Thing& thing = room.things.emplace_back();
        // These names follow the order in which Thing declares its members, so a change there has
        // to be made here too.
        auto& [source, place, heading, plays] = thing;
        return ReadValues(node, source, place.x, place.y, place.z, heading) ||
               ReadValues(node, source, place.x, place.y, place.z, heading, plays);
    }
};

bool IsConvex(const Room& room) {
    for (uint32_t i = 0; i < room.CornerCount(); i++) {
        const Vector side = room.Corner(i + 1, 0) - room.Corner(i, 0);
        // Each turn has to go left, seen from above. Sides of (8.4, 0) and (0, 5.4) give 45.36;
        // three corners in one line give 0 and are refused, as is a floor told clockwise.
        if (side.Cross(room.Corner(i + 2, 0) - room.Corner(i + 1, 0)).z <= 0) return false;
    }
    return room.CornerCount() >= 3;
}

// The nearest wall, and how far along it the point lies; false when there is none near by.
bool FindWall(const Room& room, const Vector& point, float within, uint32_t& wall, float& along) {
    // The caller has to set `wall` to a number that belongs to no wall, such as CornerCount(): if
    // it is still there at the end, none was near.
    float nearest = within;
    for (uint32_t i = 0; i < room.CornerCount(); i++) {
        const Vector from = room.Corner(i, 0), way = (room.Corner(i + 1, 0) - from).Normalized();
        const float at = (point - from).Dot(way), away = std::fabs(way.Cross(point - from).z);
        // The point may lie past either end of the wall by `within`. Of two walls equally near the
        // first one stays.
        if (away >= nearest || at < -within || at > room.WallLength(i) + within) continue;
        nearest = away;
        wall = i;
        along = at;
    }
    return wall < room.CornerCount();
}

// A door is told in one of its rooms alone.
bool IsFree(const Room& room, const Room::Opening& wanted) {
    // Two openings clash if they overlap both along the wall and in height, so one window may
    // stand above another. A door told again in its second room meets its twin here and is
    // refused.
    return std::ranges::none_of(room.openings, [&](const Room::Opening& each) {
        return each.wall == wanted.wall && each.begin + SameWall < wanted.end && wanted.begin + SameWall < each.end &&
               each.low < wanted.high && wanted.low < each.high;
    });
}

void Join(std::vector<Room>& rooms, uint32_t a, Room::Opening inA, uint32_t b, Room::Opening inB) {
    inA.room = b;
    // Both twins are numbered before either list grows, as each is the place its partner is about
    // to take. The numbers hold as long as openings are neither removed nor sorted.
    inA.twin = static_cast<uint32_t>(rooms[b].openings.size());
    inB.room = a;
    inB.twin = static_cast<uint32_t>(rooms[a].openings.size());
    rooms[a].openings.push_back(inA);
    rooms[b].openings.push_back(inB);
}

class Joiner {
public:
    Joiner(std::vector<Room>& all, const std::vector<RoomText>& from) : rooms(all), texts(from) {}

    bool JoinAll() {
        for (uint32_t i = 0; i < rooms.size(); i++) {
            for (const OpeningText& text : texts[i].texts) {
                if (!AddOpening(i, text)) return false;
            }
            if (texts[i].below && !AddShaft(i, *texts[i].below)) return false;
        }
        return true;
    }

private:
    bool FindRoom(const std::string& name, uint32_t& index) const {
        const auto found = std::ranges::find(rooms, name, &Room::name);
        // Without a room of that name this is the number of rooms, which must not be used as an
        // index.
        index = static_cast<uint32_t>(found - rooms.begin());
        return found != rooms.end();
    }

    bool AddOpening(uint32_t index, const OpeningText& text) {
        // This reference stays good because joining adds to the openings of rooms, but not to the
        // list of rooms.
        const Room& room = rooms[index];
        const Vector middle{text.numbers[0], text.numbers[1], 0};
        const float half = text.numbers[2] / 2;
        Room::Opening opening{.wall = room.CornerCount(), .isPane = text.isPane};
        float along = 0;
        if (!FindWall(room, middle, NearWall, opening.wall, along))
            return text.node->ReportError("there is no wall"), false;
        // A door in the middle of 0.8 2.7, on a wall from 4.2 2.7 to -4.2 2.7, lies 3.4 along it;
        // with a width of 1.1 it goes from 2.85 to 3.95.
        opening.begin = along - half;
        opening.end = along + half;
        // Heights are not counted from the floor: with the floor at 0.1 and a lintel at 2.1 a door
        // is 2 metres high.
        opening.low = text.isPane ? text.numbers[3] : room.from;
        opening.high = text.numbers.back();
        if (opening.begin < -SameWall || opening.end > room.WallLength(opening.wall) + SameWall ||
            opening.low < room.from || opening.high > room.to)
            return text.node->ReportError("the wall is too small for it"), false;
        if (half <= 0 || opening.low >= opening.high) return text.node->ReportError("it has no size"), false;
        if (!IsFree(room, opening)) return text.node->ReportError("there is an opening already"), false;
        if (text.room.empty()) return rooms[index].openings.push_back(opening), true;

        uint32_t other;
        if (!FindRoom(text.room, other)) return text.node->ReportError("there is no such room"), false;
        Room::Opening behind = opening;
        float begin = 0, end = 0;
        uint32_t endWall = behind.wall = rooms[other].CornerCount();
        // The other room's wall runs the opposite way, so what ends here begins there. If it goes
        // from -4.2 2.7 to 4.2 2.7, the door from 2.85 to 3.95 lies there from 4.45 to 5.55. Both
        // ends have to meet the same wall; one that runs the same way gives begin >= end and is
        // refused.
        if (!FindWall(rooms[other], room.OnWall(opening.wall, opening.end, 0), SameWall, behind.wall, begin) ||
            !FindWall(rooms[other], room.OnWall(opening.wall, opening.begin, 0), SameWall, endWall, end) ||
            endWall != behind.wall || begin >= end || opening.low < rooms[other].from || opening.high > rooms[other].to)
            return text.node->ReportError("the other room has no wall there"), false;
        behind.begin = begin;
        behind.end = end;
        if (!IsFree(rooms[other], behind)) return text.node->ReportError("the other room has an opening there"), false;
        Join(rooms, index, opening, other, behind);
        return true;
    }

    bool AddShaft(uint32_t index, PFileNode& below) {
        uint32_t other;
        const Room& room = rooms[index];
        // Outlines are compared number by number, so the same floor begun at another corner does
        // not match. The search comes first because `other` is a good index only if it succeeds.
        if (!FindRoom(below.GetChildString(0).Text(), other) || rooms[other].outline != room.outline ||
            std::fabs(rooms[other].to - room.from) > SameWall)
            return below.ReportError("no room of that outline ends there"), false;
        Join(rooms, index, {.wall = Room::Opening::Floor}, other, {.wall = Room::Opening::Ceiling});
        return true;
    }

    std::vector<Room>& rooms;
    const std::vector<RoomText>& texts;
};

}  // namespace

bool Room::HasSide(uint32_t side) const {
    // A shaft is an opening whose wall is Floor or Ceiling, and it takes the place of that side.
    return std::ranges::find(openings, side, &Opening::wall) == openings.end();
}

std::vector<Vector> Room::FloorCorners() const {
    std::vector<Vector> corners;
    for (uint32_t i = 0; i < CornerCount(); i++)
        corners.push_back(Corner(i, from));
    return corners;
}

std::vector<Vector> Room::CeilingCorners() const {
    std::vector<Vector> corners;
    // Backwards, so that the ceiling faces down, while the floor's own order faces up.
    for (uint32_t i = CornerCount(); i-- > 0;)
        corners.push_back(Corner(i, to));
    return corners;
}

std::vector<Vector> Room::WallCorners(uint32_t wall, float begin, float end, float low, float high) const {
    // Against the clock for somebody inside, who has the end of the wall on his left.
    return {OnWall(wall, end, low), OnWall(wall, begin, low), OnWall(wall, begin, high), OnWall(wall, end, high)};
}

std::vector<Vector> Room::CornersOf(const Opening& opening) const {
    if (opening.wall == Opening::Floor) return FloorCorners();
    if (opening.wall == Opening::Ceiling) return CeilingCorners();
    return WallCorners(opening.wall, opening.begin, opening.end, opening.low, opening.high);
}

bool RoomPlan::Read(DataMaker& maker) {
    constexpr KeywordRules needed{.isRequired = true}, many{.isRepeatable = true};
    Fields<RoomText> fields(maker);
    fields.AddWith(
        "floor", [](RoomText& room, PFileNode& node) { return ReadField(node, room.outline); }, needed);
    fields.AddWith("from", [](RoomText& room, PFileNode& node) { return ReadField(node, room.from); });
    fields.AddWith(
        "to", [](RoomText& room, PFileNode& node) { return ReadField(node, room.to); }, needed);
    fields.AddWith("rough", [](RoomText& room, PFileNode& node) { return ReadField(node, room.rough); });
    fields.AddWith("tile", [](RoomText& room, PFileNode& node) { return ReadField(node, room.tile); });
    fields.AddWith("door", RoomText::ReadOpening(4, false), many);
    fields.AddWith("window", RoomText::ReadOpening(5, true), many);
    // Only kept for Joiner, since the room it names may not be read yet; the comparison lets the
    // field succeed.
    fields.AddWith("below", [](RoomText& room, PFileNode& node) { return (room.below = &node) != nullptr; });
    fields.AddWith("lamp", RoomText::ReadLamp, many);
    fields.AddWith("fire", RoomText::ReadLamp, many);
    fields.AddWith("put", RoomText::ReadThing, many);
    fields.AddWith("of", [](RoomText& room, PFileNode& node) { return (room.shapes = &node) != nullptr; });
    const auto material = [&](const char* keyword, uint32_t Room::*field, KeywordRules rules) {
        // `field` is copied because the function runs when this lambda has long returned.
        fields.AddWith(
            keyword,
            [&maker, field](RoomText& room, PFileNode& node) {
                // 0 means no material: it is an error for a name that was told, and what an absent
                // frame or leaf keeps.
                return (room.*field = maker.IdOf(node.GetChildString(0).AsView())) != 0;
            },
            rules);
    };
    material("walls", &Room::walls, needed);
    material("ground", &Room::ground, needed);
    material("ceiling", &Room::ceiling, needed);
    material("frame", &Room::frame, {});
    material("leaf", &Room::leaf, {});

    std::vector<RoomText> texts;
    for (const RefHandle<PFileNode>& node : document.Children()) {
        RoomText& room = texts.emplace_back();
        room.name = node->GetString().Text();
        if (!fields.Read(*node, room)) return false;
        if (room.outline.size() % 2 || !IsConvex(room) || room.to <= room.from)
            return node->ReportError(
                       "a room's floor is convex, its corners against the clock, and its ceiling above it"),
                   false;
    }
    // Copies the Room part of each text, in the same order, which Joiner relies on.
    rooms.assign(texts.begin(), texts.end());
    return !rooms.empty() && Joiner(rooms, texts).JoinAll();
}

bool RoomPlan::ReadFrom(DataMaker& maker, const std::string& source) {
    const bool isRead = maker.ReadDocument(source, document) && Read(maker);
    // TellReports stands first, so that reports are told even when reading failed.
    return TellReports(document) && isRead;
}
