#pragma once

// Stopwatches and sums that scripts and game objects reach by an id. An id that stands for nothing does nothing.

#include <cstdint>
#include <memory>

#include "core/HashTable.h"

// Adds up times, or whole numbers, by its kind. While it is started, only the outermost pair of start and stop counts.
class TimedValue {
public:
    // The kinds of values that scripts have; any but times and whole numbers counts as 0.
    explicit TimedValue(uint32_t kind);
    virtual ~TimedValue() = default;

    // Raw values are as wide as their kind: seconds as the bits of a double, or a whole number in the lowest bits.
    void Set(uint64_t raw);
    // The nesting while it is started; else what was given, cut to 32 bits.
    uint32_t Add(uint64_t raw);
    void Start(double now);
    uint32_t Stop(double now);
    int64_t Total() const { return total; }  // microseconds, for times
    uint32_t Nesting() const { return nesting; }

    virtual void OnNotify(uint32_t /*id*/) {}
    virtual void OnNotifyOther(uint32_t /*id*/) {}

private:
    enum class RawValue : uint8_t { None, Seconds, Int64, Int32, Int16, Int8 };

    int64_t ToInternal(uint64_t raw) const;

    RawValue rawValue = RawValue::None;
    int64_t total = 0;
    uint64_t current = 0;  // a time's last raw value, or a number's total
    uint32_t nesting = 0;
};

class TimedObjectTable {
public:
    static void Register(uint32_t id, std::unique_ptr<TimedValue> value) { Values().Set(id, std::move(value)); }
    static void Unregister(uint32_t id) { Values().Erase(id); }

    // By the game's time.
    static void Start(uint32_t id);
    static uint32_t Stop(uint32_t id);
    static void Add(uint32_t id, uint64_t raw);
    static int32_t GetNesting(uint32_t id);  // -1 without a value
    static void Notify(uint32_t id);
    static void NotifyOther(uint32_t id);

private:
    using Table = HashTable<uint32_t, std::unique_ptr<TimedValue>>;

    static Table& Values();
    static TimedValue* Find(uint32_t id);
};
