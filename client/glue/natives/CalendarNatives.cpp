// What scripts ask the current calendar, and how they move it. Without one there is nothing to tell.

#include "client/data/text/StringInfo.h"
#include "client/scene/sky/GameTime.h"
#include "client/script/NativeCall.h"

namespace {

// Receiver only shapes the signature that scripts see. The parameter has no name and is not used:
// even when called on a GameTime, the answer is that of the current calendar.
template <class Result, Result (*ask)(const GameTime&), class Receiver = const GameTime&>
constexpr NativeFunction CalendarAsk = Plain<[](Receiver) {
    const GameTime* const calendar = GameTime::Current().Get();
    // Without a calendar the answer is a zero of the result's type, which scripts cannot tell from
    // a real 0.
    return calendar ? ask(*calendar) : Result();
}>;

// The word of the time of day, whatever scripts call it.
uint32_t PeriodWord(const GameTime& calendar) {
    // The cast lets one comparison cover both ends. With four periods, 3 yields the last one's
    // word and 4 yields 0; a negative number would become a huge one and yield 0 too.
    const auto period = static_cast<size_t>(calendar.Now().period);
    return period < calendar.periods.size() ? calendar.periods[period].word : 0;
}
double DayFraction(const GameTime& calendar) {
    return calendar.DayFraction();
}
float DayLength(const GameTime& calendar) {
    return calendar.DayLength();
}
int32_t DayOfYear(const GameTime& calendar) {
    return calendar.Now().day;
}
int32_t DaysPerYear(const GameTime& calendar) {
    return calendar.DaysPerYear();
}
int32_t Year(const GameTime& calendar) {
    return calendar.Now().year;
}

// As texts of the player's language.
template <class Format>
bool WriteTexts(wpstring& date, wpstring& time, Format&& format) {
    // The texts are made only after format has succeeded, so on failure both of the caller's
    // strings keep what they held. Format must take the date first and the time second.
    StringInfo dateInfo, timeInfo;
    if (!format(dateInfo, timeInfo)) return false;
    date = dateInfo.ToString();
    time = timeInfo.ToString();
    return true;
}

// GetSeasonValue is the only question here asked without a receiver, and it answers with the word
// of the time of day.
constexpr NativeMethod Methods[] = {
    {1, "GetSeasonValue", CalendarAsk<uint32_t, PeriodWord, StaticReceiver>},
    {2, "GetDayFraction", CalendarAsk<double, DayFraction>},
    {3, "GetDayLength", CalendarAsk<float, DayLength>},
    {4, "GetDayOfYear", CalendarAsk<int32_t, DayOfYear>},
    {5, "GetDaysPerYear", CalendarAsk<int32_t, DaysPerYear>},
    {6, "GetYear", CalendarAsk<int32_t, Year>},
    {7, "FormatTimeAt", Plain<[](StaticReceiver, OrnReferred<wpstring> date, OrnReferred<wpstring> time, double at) {
         // The lambda binds the moment, so that FormatTimeAt with its three arguments fits the two
         // that WriteTexts passes.
         return WriteTexts(*date, *time,
                           [at](StringInfo& d, StringInfo& t) { return GameTime::FormatTimeAt(d, t, at); });
     }>},
    {8, "FormatTime", Plain<[](StaticReceiver, OrnReferred<wpstring> date, OrnReferred<wpstring> time) {
         return WriteTexts(*date, *time, GameTime::FormatTime);
     }>},
    {9, "SetDayFraction", Plain<[](StaticReceiver, float fraction) {
         // False means either that there is no calendar or that SetDayFraction itself answered so;
         // scripts cannot tell which. SetRate below does the same.
         return GameTime::Current() && GameTime::Current()->SetDayFraction(fraction);
     }>},
    {10, "SetRate",
     Plain<[](StaticReceiver, float rate) { return GameTime::Current() && GameTime::Current()->SetRate(rate); }>},
};

const NativesOf<GameTime> calendars(Methods);

}  // namespace
