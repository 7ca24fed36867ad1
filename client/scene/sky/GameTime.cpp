/*
 * Turns the seconds of the game clock into a date, an hour and a period of the day, and into texts
 * that show them. Time scales the clock by the rate and adds the offset; Tick compares the result
 * with the cached start of the day and the next change, so that most of the work is done only when
 * a period or day ends. SetRate and SetDayFraction move the calendar through the offset, then set
 * dayStart to -1 and call Tick, which works everything out anew. Dates for other times go through
 * ComputeCalendarAt and leave the current one alone.
 */
#include "client/scene/sky/GameTime.h"

#include "client/data/FetchData.h"
#include "client/data/text/StringInfo.h"
#include "core/GameClock.h"
#include "core/PackFields.h"
#include "core/ids/StringTables.h"
#include "core/math/Scalar.h"

static const DataClass gameTime(GameTime::Type, NewDataObject<GameTime>);

// The last entry that has begun; the first has always.
template <class List, class Begun>
static int32_t LastBegun(const List& list, Begun&& hasBegun) {
    // Entries must be in ascending order, as the search stops at the first that has not begun. An
    // empty list also gives 0, so callers must check the index before using it.
    int32_t index = 0;
    while (static_cast<size_t>(index) + 1 < list.size() && hasBegun(list[static_cast<size_t>(index) + 1]))
        index++;
    return index;
}

int32_t GameTime::PeriodAt(double fraction) const {
    return LastBegun(periods, [fraction](const Period& each) { return static_cast<double>(each.start) <= fraction; });
}

// With days of 100 seconds and years of 10 days, no zeroOffset and firstYear 0, the time 2350 is
// 350 into year 2: day 3, which began at 2300. The period is left at 0 for the caller to fill in.
GameTime::Date GameTime::DateAt(double time, double& start) const {
    const double sinceZero = time + zeroOffset;
    // Rounding down, not towards 0, keeps inYear from going negative for times before the zero
    // point.
    const double years = std::floor(sinceZero / YearLength());
    const double inYear = sinceZero - years * YearLength();
    Date date;
    date.year = WholePart(years + firstYear, INT32_MIN, INT32_MAX);
    date.day = WholePart(inYear / static_cast<double>(dayLength), 0, daysPerYear - 1);
    date.season = LastBegun(seasons, [&date](const Season& each) { return each.startDay <= date.day; });
    // Counted back from the time itself, so the start is in calendar time, without zeroOffset.
    start = time - (inYear - date.day * static_cast<double>(dayLength));
    return date;
}

GameTime::Date GameTime::ComputeCalendarAt(double time) const {
    double start;
    Date date = DateAt(time, start);
    date.period = PeriodAt((time - start) / static_cast<double>(dayLength));
    return date;
}

// Also false for a time that is infinite or not a number, since the comparison then fails.
bool GameTime::IsInYears(double time) const {
    return std::abs(std::floor((time + zeroOffset) / YearLength()) + firstYear) < INT32_MAX;
}

double GameTime::Time() const {
    return GameClock::GameTime() * rate + offset;
}

void GameTime::StartDay(double time) {
    // DateAt knows no period, so the old one is kept until Tick sets it.
    const int32_t period = now.period;
    now = DateAt(time, dayStart);
    now.period = period;
    // Already reached, so that Tick goes on to work out the period instead of returning early.
    nextChange = dayStart;
}

void GameTime::Tick() {
    const double time = Time();
    const auto length = static_cast<double>(dayLength);
    if (dayStart < 0) StartDay(time);
    dayFraction = static_cast<float>((time - dayStart) / length);
    // The fraction above is renewed on each call; the rest waits for the next change.
    if (time < nextChange) return;
    if (dayFraction >= 1) {
        StartDay(time);
        dayFraction = static_cast<float>((time - dayStart) / length);
    }
    now.period = PeriodAt((time - dayStart) / length);
    const size_t next = static_cast<size_t>(now.period) + 1;
    // After the last period the next change is the end of the day. With a day of 100 seconds begun
    // at 2300 and periods at 0 and 0.25, it is 2325 first and then 2400.
    nextChange = dayStart + (next < periods.size() ? static_cast<double>(periods[next].start) : 1) * length;
}

bool GameTime::SetRate(double newRate) {
    constexpr double LongestStay = 1e6;  // nobody plays for so many seconds
    // Written as a negation so that a rate that is not a number is refused too.
    if (!(static_cast<float>(newRate) > Tolerance)) return false;
    if (!IsInYears((GameClock::GameTime() + LongestStay) * newRate + offset)) return false;
    const float fraction = dayFraction;
    const uint32_t day = DayNumber();
    rate = newRate;
    dayStart = -1;
    // Shows how far the new rate alone would throw the calendar. With days of 100 seconds, no
    // offset and the clock at 1050, going from rate 1 to 2 leads from day 10.5 to day 21; the
    // offset then takes back those 10.5 days, 1050 seconds.
    Tick();
    // Day numbers are words that may wrap; their difference as a signed number still comes out
    // right.
    const auto days = static_cast<int32_t>(DayNumber() - day);
    offset -= static_cast<double>(dayLength) * (static_cast<double>(dayFraction - fraction) + days);
    dayStart = -1;
    Tick();  // whoever sets the hour next, in the same frame, counts from it
    return true;
}

// One of 1 and more is on a later day, one below 0 on an earlier one.
bool GameTime::SetDayFraction(float fraction) {
    const double ahead = static_cast<double>(fraction - dayFraction) * static_cast<double>(dayLength);
    if (!IsInYears(Time() + ahead)) return false;
    offset += ahead;
    // A whole day more keeps the hour, and lifts a time less than a day below 0 out of the range
    // that dayStart uses for unknown.
    if (Time() < 0) offset += static_cast<double>(dayLength);
    isTimeSet = true;
    dayStart = -1;
    Tick();
    return true;
}

// --- for people ---

void GameTime::FormatDateTime(StringInfo& date, StringInfo& time, const Date& of) const {
    const auto season = static_cast<size_t>(of.season), period = static_cast<size_t>(of.period);
    // The index is 0 even for an empty list; a blank season then stands in, and days count from
    // the start of the year.
    const Season inSeason = season < seasons.size() ? seasons[season] : Season();
    time.Set(StringHash("ID_TimeString"), string_table::Calendar);
    time.SetVariableToken(StringHash("TIME"), period < periods.size() ? periods[period].name : 0);
    date.Set(StringHash("ID_DateString"), string_table::Calendar);
    date.SetVariableInt(StringHash("YEAR"), of.year);
    date.SetVariableToken(StringHash("YEARSPEC"), yearText);
    // Counted from 1 within the season: day 95 of a season that starts on day 90 is shown as 6.
    date.SetVariableInt(StringHash("DAY"), of.day - inSeason.startDay + 1);
    date.SetVariableToken(StringHash("SEASON"), inSeason.name);
}

bool GameTime::FormatTime(StringInfo& date, StringInfo& time) {
    if (current) current->FormatDateTime(date, time, current->now);
    return static_cast<bool>(current);
}

// The time is in calendar seconds, with rate and offset already applied, not that of the game
// clock.
bool GameTime::FormatTimeAt(StringInfo& date, StringInfo& time, double at) {
    if (current) current->FormatDateTime(date, time, current->ComputeCalendarAt(at));
    return static_cast<bool>(current);
}

bool GameTime::LoadCurrent(DataID id) {
    RefHandle<GameTime> loaded = id ? FetchData<GameTime>(id) : RefHandle<GameTime>();
    if (!loaded) return false;
    current = std::move(loaded);
    return true;
}

// --- packing ---

bool GameTime::Period::Serialize(PackCursor& cursor) {
    return PackFields(cursor, start, word, name);
}

bool GameTime::Season::Serialize(PackCursor& cursor) {
    return PackFields(cursor, startDay, name);
}

// A calendar without days is none.
bool GameTime::Serialize(PackCursor& cursor) {
    // The length checks apply only to reading. They keep YearLength above 0, by which DateAt and
    // IsInYears divide.
    return DataObject::Serialize(cursor) &&
           PackFields(cursor, zeroOffset, firstYear, dayLength, daysPerYear, yearText, periods, spare, seasons) &&
           (!cursor.IsUnPacking() || (std::isfinite(dayLength) && dayLength > 0 && daysPerYear > 0));
}

bool GameTime::CopyTo(DataObject& target) const {
    // Members gives references that can be written, hence the cast; the source is only read. A new
    // field must be added there or it is not copied. The target must be a GameTime.
    static_cast<GameTime&>(target).Members() = const_cast<GameTime&>(*this).Members();
    return true;
}

// All goes back to the values of a new calendar except yearText and isTimeSet, which are carried
// through.
void GameTime::Reset() {
    const uint32_t text = yearText;
    const bool wasSet = isTimeSet;
    zeroOffset = 0;
    firstYear = 0;
    SetDayAndYearLength(100000, 1);
    periods.clear();
    spare.clear();
    seasons.clear();
    now = {};
    dayFraction = 0;
    dayStart = -1;
    nextChange = 0;
    rate = 1;
    offset = 0;
    yearText = text;
    isTimeSet = wasSet;
}
