#include "core/config/TimedObjectTable.h"

#include <bit>

#include "core/GameClock.h"

namespace {

double GameTimeNow() {
    return GameClock::Now() + GameClock::Offset();
}

int64_t ToMicroseconds(double seconds) {
    constexpr double Most = 9e18;
    const double microseconds = seconds * 1e6;
    return microseconds > -Most && microseconds < Most ? static_cast<int64_t>(microseconds) : 0;
}

}  // namespace

TimedValue::TimedValue(uint32_t kind) {
    using enum RawValue;
    constexpr struct {
        uint32_t kind;
        RawValue rawValue;
    } kinds[] = {{0x40000005, Seconds}, {0x4000001B, Seconds}, {0x4000000F, Int64}, {0x40000017, Int64},
                 {0x40000010, Int32},   {0x40000018, Int32},   {0x40000011, Int16}, {0x40000019, Int16},
                 {0x40000012, Int8},    {0x4000001A, Int8}};
    for (const auto& known : kinds) {
        if (known.kind == kind) rawValue = known.rawValue;
    }
}

int64_t TimedValue::ToInternal(uint64_t raw) const {
    switch (rawValue) {
        case RawValue::Seconds: return ToMicroseconds(std::bit_cast<double>(raw));
        case RawValue::Int64: return static_cast<int64_t>(raw);
        case RawValue::Int32: return static_cast<int32_t>(raw);
        case RawValue::Int16: return static_cast<int16_t>(raw);
        case RawValue::Int8: return static_cast<int8_t>(raw);
        case RawValue::None: break;
    }
    return 0;
}

void TimedValue::Set(uint64_t raw) {
    if (nesting > 0) return;
    current = raw;
    if (rawValue != RawValue::Seconds) current = static_cast<uint64_t>(total = ToInternal(raw));
}

uint32_t TimedValue::Add(uint64_t raw) {
    if (nesting > 0) return nesting;
    const auto given = static_cast<uint64_t>(ToInternal(raw));
    const auto before = static_cast<uint64_t>(ToInternal(current));
    if (rawValue == RawValue::Seconds) {
        total = static_cast<int64_t>(static_cast<uint64_t>(total) + given - before);
        current = raw;
    } else {
        total = static_cast<int64_t>(given + before);
        current = static_cast<uint64_t>(total);
    }
    return static_cast<uint32_t>(raw);
}

void TimedValue::Start(double now) {
    Set(std::bit_cast<uint64_t>(now));
    nesting++;
}

uint32_t TimedValue::Stop(double now) {
    if (nesting > 0) nesting--;
    return Add(std::bit_cast<uint64_t>(now));
}

TimedObjectTable::Table& TimedObjectTable::Values() {
    static Table values(32);
    return values;
}

TimedValue* TimedObjectTable::Find(uint32_t id) {
    const auto* found = Values().Find(id);
    return found ? found->get() : nullptr;
}

void TimedObjectTable::Start(uint32_t id) {
    if (TimedValue* value = Find(id)) value->Start(GameTimeNow());
}

uint32_t TimedObjectTable::Stop(uint32_t id) {
    TimedValue* value = Find(id);
    return value ? value->Stop(GameTimeNow()) : 0;
}

void TimedObjectTable::Add(uint32_t id, uint64_t raw) {
    if (TimedValue* value = Find(id)) value->Add(raw);
}

int32_t TimedObjectTable::GetNesting(uint32_t id) {
    const TimedValue* value = Find(id);
    return value ? static_cast<int32_t>(value->Nesting()) : -1;
}

void TimedObjectTable::Notify(uint32_t id) {
    if (TimedValue* value = Find(id)) value->OnNotify(id);
}

void TimedObjectTable::NotifyOther(uint32_t id) {
    if (TimedValue* value = Find(id)) value->OnNotifyOther(id);
}
