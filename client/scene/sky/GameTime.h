#pragma once

// The calendar: years of some days, seasons that begin on a day of the year, and periods that begin at an hour of the
// day. Its time is that of the game clock, at a rate and with an offset of its own.
//
// One calendar is current. Tick moves it on; year, day and season are worked out only when a day ends.

#include <tuple>
#include <vector>

#include "client/data/DataObject.h"

class StringInfo;

class GameTime : public DataObject {
public:
    static constexpr uint32_t Type = data_type::GameTime;

    // Both begin with an entry for the first part of the day or the year, whose own beginning is 0 whatever it says.
    struct Period {
        float start = 0;    // a fraction of the day
        uint32_t word = 0;  // by which scripts know it
        uint32_t name = 0;  // token of a text

        bool Serialize(PackCursor& cursor);
    };
    struct Season {
        uint32_t name = 0;
        int32_t startDay = 0;

        bool Serialize(PackCursor& cursor);
    };
    struct Date {
        int32_t year = 0;
        int32_t season = 0;  // index
        int32_t day = 0;     // of the year, from 0
        int32_t period = 0;  // index

        bool operator==(const Date&) const = default;
    };

    double zeroOffset = 0;
    int32_t firstYear = 0;
    uint32_t yearText = 0;
    std::vector<Period> periods;
    std::vector<uint32_t> spare;
    std::vector<Season> seasons;

    float DayLength() const { return dayLength; }  // seconds
    int32_t DaysPerYear() const { return daysPerYear; }
    double YearLength() const { return static_cast<double>(dayLength) * daysPerYear; }
    void SetDayAndYearLength(float secondsPerDay, int32_t days) {
        dayLength = secondsPerDay;
        daysPerYear = days;
    }

    // As of the last Tick.
    const Date& Now() const { return now; }
    float DayFraction() const { return dayFraction; }
    // Days since the beginning of year 0, as a word.
    uint32_t DayNumber() const {
        return static_cast<uint32_t>(now.year) * static_cast<uint32_t>(daysPerYear) + static_cast<uint32_t>(now.day);
    }
    double Rate() const { return rate; }

    // Once a frame, from the game clock.
    void Tick();
    // The calendar goes on from where it is. False, and nothing changes, for a rate that hardly moves, and for whatever
    // leads out of the years that can be counted.
    bool SetRate(double newRate);
    bool SetDayFraction(float fraction);
    // Set by SetDayFraction; whoever reads it takes it back.
    bool isTimeSet = false;

    Date ComputeCalendarAt(double time) const;
    void FormatDateTime(StringInfo& date, StringInfo& time, const Date& of) const;

    static const RefHandle<GameTime>& Current() { return current; }
    // Null takes it away.
    static void SetCurrent(RefHandle<GameTime> calendar) { current = std::move(calendar); }
    // False, and the one before stays, when there is none of that id.
    [[nodiscard]] static bool LoadCurrent(DataID id);
    // Without a calendar the rate is 1, and the others answer false.
    static double GetRate() { return current ? current->rate : 1; }
    static bool FormatTime(StringInfo& date, StringInfo& time);
    static bool FormatTimeAt(StringInfo& date, StringInfo& time, double at);

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    bool CopyTo(DataObject& target) const override;
    void Reset() override;

private:
    // Everything that a calendar says and where it stands, apart from what makes it a data object.
    auto Members() {
        return std::tie(zeroOffset, firstYear, yearText, periods, spare, seasons, isTimeSet, dayLength, daysPerYear,
                        now, dayFraction, dayStart, nextChange, rate, offset);
    }
    // In calendar time. `dayStart` is where that day began.
    Date DateAt(double time, double& dayStart) const;
    int32_t PeriodAt(double fraction) const;
    bool IsInYears(double time) const;
    double Time() const;
    void StartDay(double time);

    static inline RefHandle<GameTime> current;

    float dayLength = 100000;
    int32_t daysPerYear = 1;

    Date now;
    float dayFraction = 0;
    double dayStart = -1;  // below 0 while nothing is known
    double nextChange = 0;
    double rate = 1;
    double offset = 0;
};
