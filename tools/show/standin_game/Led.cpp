// Whether a second click on somebody leads the player to him, from places all around.

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "client/physics/paths/PathCache.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "standin/game/Ground.h"
#include "standin/game/ThingBook.h"
#include "standin/game/Visitor.h"
#include "tools/show/Verb.h"
#include "tools/show/objects/PlayerStage.h"

namespace {

// His own client walks him there, from rest.
class Led : public PlayerStage {
public:
    // The last one is no outcome but their count, and gives the arrays in Lead their size.
    enum Outcome { Arrived, NoWay, Stuck, TurnedAway, Outcomes };
    struct Walk {
        // Stays so when no way is found or the client refuses the motion.
        Outcome outcome = NoWay;
        Vector begin, end;  // metres from the land's corner
        float apart = 0;    // from whom he was to come to
        float seconds = 0;
    };

    // To somebody who stands there, and so many metres aside.
    Walk LeadTo(const Position& his, Position from, float aside, double frame) {
        constexpr float SameLand = 100, Patience = 150, Reach = 3, Ahead = 60;  // metres, seconds, degrees
        constexpr double Rest = 0.4;
        // The pointer is emptied before he leaves, so that the next line lets a new player arrive.
        // Within 100 metres the same one is only set down again.
        if (player && player->GetPosition().Distance(from) > SameLand) Leave(*std::exchange(player, nullptr));
        if (!player) player = &ArriveAt(from, frame);
        from.frame.origin.z += 0.1f;
        (void)player->PlaceAt(from, true);
        // He comes to rest first, so that the walk begins where he really stands and not where he
        // was put.
        Run(Rest, frame);
        Walk walk;
        walk.begin = Seen(*player);
        // Read again after the walk for distance and heading, so it has to follow him and must not
        // be a copy.
        const Position& here = player->GetPosition();
        const auto way = standin::Visitor::WayTo(here, his, aside);
        // Each motion gets a new number; where there is no way none is used up.
        if (way && player->HandlePlayerMotion(*way, ++stamp)) {
            const double begun = GameClock::GameTime();
            while (player->GetMovementController()->IsMovingTo() && walk.seconds < Patience) {
                Step(frame);
                walk.seconds = static_cast<float>(GameClock::GameTime() - begun);
            }
            Run(Rest, frame);
            const bool faces = here.frame.GetHeading().WithinDelta(here.HeadingTo(his), Heading(Ahead));
            // Distance counts first: 3.5 m away he is stuck even if he looks at him, while 2 m
            // away with his heading 90 degrees off he has turned away. Running out of patience
            // does not decide it by itself.
            walk.outcome = here.Distance(his) > Reach ? Stuck : faces ? Arrived : TurnedAway;
        }
        walk.end = Seen(*player);
        walk.apart = here.Distance(his);
        return walk;
    }

private:
    WorldObject* player = nullptr;
    uint16_t stamp = 0;
};

// As the maker of the data files knows them.
DataID IdOfSource(std::string_view name) {
    // Kept after the first reading. Without the file it stays empty, and every name gives 0.
    static std::string sources;
    if (sources.empty()) (void)platform::ReadWholeFile("sample/data/names.txt", sources);
    // The space before and the line's end behind make the whole name match, not a part of it. The
    // eight hexadecimal digits before the space are the number: "0000001F bell" gives 0x1F for
    // "bell".
    const size_t end = sources.find(" " + std::string(name) + "\n");
    return end == sources.npos ? 0 : static_cast<DataID>(std::stoul(sources.substr(end - 8, 8), nullptr, 16));
}

std::vector<Position> PlacesOf(const standin::ThingText& text) {
    std::vector<Position> places;
    for (const auto& [x, y, heading, above] : text.at)
        places.push_back(standin::ground::PlaceAt(x, y, heading, above));
    for (const auto& [room, point, heading] : text.inside)
        places.push_back(standin::ground::PlaceInRoom(room, point, heading));
    return places;
}

// On the ground all around, and in each part of the rooms there.
std::vector<Position> StartsAround(const Position& his, float step, float range) {
    std::vector<Position> starts;
    // His origin counts from his own block, PlaceAt from the land's corner.
    const Vector middle = his.frame.origin + LandDefs::BlockOffset(land_places::Corner, his.cellId);
    for (float x = -range; x <= range; x += step) {
        for (float y = -range; y <= range; y += step) {
            const Position place = standin::ground::PlaceAt(middle.x + x, middle.y + y, 0);
            // The corners of the square are dropped, and so are spots without a cell. With a step
            // of 5 and a range of 10, 13 of the 25 spots lie within the circle.
            if (std::hypot(x, y) <= range && place.cellId) starts.push_back(place);
        }
    }
    const auto map = FetchData<PathMap>(PathMap::IdForCell(his.cellId));
    // Nodes are numbered from 1 on, and the first number without a node ends the search. Without a
    // map there are no starts in rooms. Nodes outdoors are left out, as the grid covers the
    // ground.
    for (uint32_t number = 1; map; number++) {
        const PathMapNode* const node = map->FindNode((map->GetID() & LandDefs::BlockMask) | number);
        if (!node) break;
        const Position place = node->location.ToPosition();
        if (!LandDefs::IsOutdoor(place.cellId) && place.Distance(his) <= range) starts.push_back(place);
    }
    return starts;
}

int Lead(Verb::Arguments arguments) {
    constexpr double Frames[] = {1.0 / 20, 1.0 / 60};
    constexpr const char* Names[Led::Outcomes] = {"arrived", "no way", "stuck", "turned away"};
    if (arguments.size() < 3) return Verb::Misused;
    platform::WriteEnvironment("PROJECT_DAT", arguments[0]);
    Led led;
    if (!led.Open()) return std::fprintf(stderr, "%s has no data files\n", arguments[0]), 1;
    standin::ThingBook book(IdOfSource);
    for (const auto& file : std::filesystem::directory_iterator("sample/scripts/realm")) {
        if (file.path().extension() == ".things" && !book.ReadFile(file.path())) return 1;
    }
    const float step = std::strtof(arguments[1], nullptr), range = std::strtof(arguments[2], nullptr);
    const auto wanted = arguments.subspan(3);
    int failed = 0;
    for (const auto& [name, text] : book.All()) {
        const auto isHe = [&name](const char* each) { return name == each; };
        // Without names on the command line everybody in the book has his turn.
        if (!wanted.empty() && std::ranges::none_of(wanted, isHe)) continue;
        for (const Position& his : PlacesOf(text)) {
            int counts[Led::Outcomes] = {}, number = 0;
            float farthest = 0;
            for (const Position& start : StartsAround(his, step, range)) {
                // Four starts in a row get -1.2, -0.4, 0.4 and 1.2 metres.
                const float aside =
                    (static_cast<float>(number % 4) - 1.5f) * 0.8f;  // as players are led who come together
                // The frame time changes after every four starts: 0 to 3 run at 20 frames a
                // second, 4 to 7 at 60, 8 to 11 at 20 again. So each distance aside is tried with
                // both.
                const Led::Walk walk = led.LeadTo(his, start, aside, Frames[number++ / 4 % 2]);
                counts[walk.outcome]++;
                if (walk.outcome == Led::Arrived) {
                    farthest = std::max(farthest, walk.apart);
                    continue;
                }
                const Vector &from = walk.begin, &to = walk.end;
                std::printf("  %s from %.1f %.1f %.1f at %.1f %.1f %.1f, %.1f m apart after %.0f s\n",
                            Names[walk.outcome], from.x, from.y, from.z, to.x, to.y, to.z, walk.apart, walk.seconds);
            }
            std::printf("%s: %d arrived, as near as %.1f m; %d found no way, %d got stuck, %d turned away\n",
                        name.Text(), counts[Led::Arrived], farthest, counts[Led::NoWay], counts[Led::Stuck],
                        counts[Led::TurnedAway]);
            std::fflush(stdout);
            // Finding no way is no failure by itself, as a start may be cut off. Only if nobody at
            // all arrives does the place count one failure more.
            failed += counts[Led::Stuck] + counts[Led::TurnedAway] + (counts[Led::Arrived] == 0);
        }
    }
    return failed > 0;
}

const Verb verb("led", "DATA STEP RANGE [NAME...]: leads somebody to all others, from places so many metres apart",
                Lead);

}  // namespace
