#pragma once

// Somebody who walks about by chance, as keys lead him, and how another client sees him: his reports come there over a
// line that delays them, and move a second figure.

#include <algorithm>
#include <cfloat>
#include <random>

#include "client/objects/PlayerReports.h"
#include "client/qualities/motion/PositionUpdate.h"
#include "core/ids/Actions.h"
#include "tools/show/objects/PlayerStage.h"

class Stroll : public PlayerStage {
public:
    struct Start {
        const char* name;
        Vector place;  // metres from the land's corner; without a height, on the ground
        float heading;
    };
    static constexpr Start Starts[] = {
        {"the green", {1655, 1300, 0}, 0},
        {"a long house", {1618, 1328.5f, 0}, 280},
        {"the hall", {1655, 1222, 0}, 0},
        {"the inn", {1586, 1366, 0}, 90},
        {"the river", {1790, 1255, 0}, 0},
        {"the ferry's jetty", {1512, 1440, 0}, 350},
        {"the tower", {2173.4f, 1173.4f, 0}, 45},
        {"the lower gallery", {744, 2004, 61.6f}, 0},
        {"the smithy", {1731, 1310, 0}, 205},
        {"the mill's bridge", {1785, 1354, 0}, 90},
        {"a small house", {1639, 1339, 0}, 172},
        {"the upper gallery", {925, 2172, 106.5f}, 90},
        {"the pier", {2052, 330, 0}, 180},
        {"a cliff", {1450.2f, 2424, 0}, 170},
        {"the upper mine", {902, 2172, 0}, 90},
        {"the lower mine", {744, 1985, 0}, 0},
        {"the hermit's island", {1175, 1720, 0}, 0},
        {"the lake", {1300, 1665, 0}, 0},
        {"the wreck", {752, 280, 0}, 0},
    };
    struct Sight {
        int leaps = 0;       // of more than a metre from one picture to the next, beside those that he made himself
        float longest = 0;   // how much farther than he himself the other one went at once
        Vector where;        // that was
        double when = 0;     // seconds after the start
        float aside = 0;     // the farthest from the way that he had gone before
        double strayed = 0;  // then
        float apart = 0;     // at the end, if he stood there
    };

    // He goes first, and then he is seen. Pictures take so many seconds, here and there.
    Sight Watch(const Start& start, uint32_t seed, double seconds, double frame, double otherFrame) {
        random.seed(seed);
        Walk(start, seconds, frame);
        return See(otherFrame, otherFrame / frame);
    }

private:
    struct Moment {
        double time;
        Vector place;
        float step;  // to there
    };

    float Chance(float least, float most) { return std::uniform_real_distribution<float>(least, most)(random); }

    void PressByChance(bool isOver) {
        static constexpr struct {
            uint32_t key;
            float share;  // of the time
        } Keys[] = {{action::MOVE_FORWARD, 0.75f}, {action::MOVE_BACKWARD, 0.08f}, {action::STEP_LEFT, 0.08f},
                    {action::STEP_RIGHT, 0.08f},   {action::TURN_LEFT, 0.15f},     {action::TURN_RIGHT, 0.15f},
                    {action::JUMP, 0.25f}};
        InputActionDispatcher& input = *InputActionDispatcher::Get();
        for (const auto& [key, share] : Keys) {
            const bool isDown = !isOver && Chance(0, 1) < share;
            if (input.IsInputHeld(key) != isDown) input.OnInput(key, isDown ? 1.0f : 0.0f, 0, key, 1);
        }
    }

    void Walk(const Start& start, double seconds, double frame) {
        constexpr double Rest = 1;  // at the end
        WorldObject& player = ArriveAt(PlaceAt(start.place, Heading(start.heading)), frame);

        begin = player.GetPosition();
        way = {{GameClock::GameTime(), Seen(player), 0}};
        told.clear();
        PlayerReports reports;
        reports.Begin(&player);
        double next = 0;
        for (double time = 0; time < seconds; time += frame) {
            const bool isOver = time > seconds - Rest;
            if (time >= next || isOver) {
                PressByChance(isOver);
                next = time + static_cast<double>(Chance(0.1f, 1.2f));
            }
            Step(frame);
            const Vector now = Seen(player);
            way.push_back({GameClock::GameTime(), now, (now - way.back().place).Length()});
            if (const PlayerMovementRecord* const news = reports.NextMovement(player, 0, !isOver)) Tell(*news);
        }
        Leave(player);
    }

    // As the server does.
    void Tell(const PlayerMovementRecord& report) {
        PositionUpdate news;
        news.time = report.time;
        news.cellId = report.place.cellId;
        news.origin = report.place.frame.origin;
        news.SetFacing(report.heading, report.wish);
        news.flags = (report.hasJumped ? PositionUpdate::Moves : 0u) | (report.hasMoved ? PositionUpdate::OwnMove : 0u);
        news.velocity = report.velocity;
        news.positionStamp = static_cast<uint16_t>(told.size() + 1);
        told.push_back(news);
    }

    Sight See(double frame, double ratio) {
        constexpr double Delay = 0.08, Jitter = 0.1, After = 3;
        WorldObject& other = Arrive(begin);
        ObjectMaintainer::Get()->SetPlayerID(InstanceID::Null);
        Run(1, frame);
        const double later = GameClock::GameTime() - way.front().time;
        std::vector<double> arrivals;
        for (PositionUpdate& news : told) {
            news.time += later;
            const double arrives = news.time + Delay + Jitter * static_cast<double>(Chance(0, 1));
            arrivals.push_back(arrivals.empty() ? arrives : std::max(arrives, arrivals.back()));
        }

        Sight sight;
        size_t next = 0;
        Vector last = Seen(other);
        for (double now = 0; now < way.back().time + later + After;) {
            now = GameClock::GameTime();
            for (; next < told.size() && arrivals[next] <= now; next++)
                (void)other.ApplyServerPosition(told[next]);
            Step(frame);
            const Vector place = Seen(other);
            const float farther = (place - last).Length() - LongestOwnStep(now - later, static_cast<float>(ratio));
            sight.leaps += farther > Leap;
            if (farther > sight.longest) {
                sight.longest = farther;
                sight.where = place;
                sight.when = now - later - way.front().time;
            }
            const float aside = AsideOfOwnWay(now - later, place);
            if (aside > sight.aside) {
                sight.aside = aside;
                sight.strayed = now - later - way.front().time;
            }
            last = place;
        }
        if (way.back().step < Tolerance) sight.apart = (last - way.back().place).Length();
        Leave(other);
        return sight;
    }

    // A little earlier. What is no leap takes as long as a picture there.
    float LongestOwnStep(double time, float ratio) const {
        constexpr double Earlier = 3;
        float longest = 0;
        for (auto each = std::ranges::lower_bound(way, time - Earlier, {}, &Moment::time);
             each != way.end() && each->time <= time; ++each)
            longest = std::max(longest, each->step > Leap ? each->step : each->step * ratio);
        return longest;
    }

    // Of the last seconds. At first he has yet to float, and he may slide on when he is told of no more.
    float AsideOfOwnWay(double time, const Vector& place) const {
        constexpr double Earlier = 3, First = 2;
        if (time < way.front().time + First || time > way.back().time) return 0;
        float nearest = FLT_MAX;
        for (auto each = std::ranges::lower_bound(way, time - Earlier, {}, &Moment::time);
             each != way.end() && each->time <= time; ++each)
            nearest = std::min(nearest, (place - each->place).Length());
        return nearest;
    }

    static constexpr float Leap = 1;

    std::mt19937 random;
    Position begin;
    std::vector<Moment> way;
    std::vector<PositionUpdate> told;
};
