#pragma once

// The statistics of the libraries in this process, by their names. The network thread writes them and others read them,
// without a lock.

#include <atomic>
#include <span>
#include <vector>

#include "online/Counted.h"
#include "online/PSString.h"

namespace online {

enum class PerfCounterType : uint32_t {
    Hexadecimal = 0x100,
    Total = 0x10100,
    Rate = 0x10410400,  // what was added in each second
};

class PerfCounter : public Counted {
public:
    // The one that goes by this English name, made when it is missing.
    static Ref<PerfCounter> Named(PerfCounterType type, const char16_t* name, const char16_t* help);

    PerfCounterType Type() const { return type; }
    const PSWideString& Name() const { return name; }
    const PSWideString& Help() const { return help; }
    int64_t Value() const { return value; }
    void Add(int64_t amount) { value.fetch_add(amount, std::memory_order_relaxed); }
    void Set(int64_t newValue) { value = newValue; }

private:
    PerfCounter(PerfCounterType counterType, const char16_t* counterName, const char16_t* helpText)
        : type(counterType), name(counterName), help(helpText) {}

    const PerfCounterType type;
    const PSWideString name;
    const PSWideString help;
    std::atomic<int64_t> value = 0;
};

// For readers that know no names: all counters, in the order in which they were made. Entries without one become 0.
uint32_t CountCounters();
void ReadCounterTypes(std::span<uint32_t> types);
void ReadCounterValues(std::span<uint64_t> values);

}  // namespace online
