/*
 * Keeps one list of counters for the whole process, in the order in which they were made. A single
 * lock guards the list, while the values are atomic and change without it. Counters are added and
 * not removed, so an index stays valid.
 */
#include "online/net/PerfCounter.h"

#include <algorithm>

#include "online/CriticalSection.h"

namespace online {

namespace {

struct Registry {
    CriticalSection lock;
    std::vector<Ref<PerfCounter>> counters;
};

// Never destroyed: threads may count to the end.
Registry& GetRegistry() {
    static Registry& registry = *new Registry;
    return registry;
}

template <class Number, class Read>
void Fill(std::span<Number> out, Read read) {
    std::ranges::fill(out, 0);
    Registry& registry = GetRegistry();
    const Guard guard(registry.lock);
    // Counters may have been added since the caller counted them, so both sizes limit the loop.
    // With 3 counters, a span of 5 ends in two zeros.
    for (size_t i = 0; i < std::min(out.size(), registry.counters.size()); i++)
        out[i] = static_cast<Number>(read(*registry.counters[i]));
}

}  // namespace

Ref<PerfCounter> PerfCounter::Named(PerfCounterType type, const char16_t* name, const char16_t* help) {
    Registry& registry = GetRegistry();
    const Guard guard(registry.lock);
    for (const Ref<PerfCounter>& each : registry.counters) {
        // The first maker's type and help stay; those given for an existing name are ignored.
        if (each->Name() == name) return each;
    }
    return registry.counters.emplace_back(new PerfCounter(type, name, help));
}

uint32_t CountCounters() {
    Registry& registry = GetRegistry();
    const Guard guard(registry.lock);
    return static_cast<uint32_t>(registry.counters.size());
}

void ReadCounterTypes(std::span<uint32_t> types) {
    Fill(types, [](const PerfCounter& counter) { return counter.Type(); });
}

void ReadCounterValues(std::span<uint64_t> values) {
    Fill(values, [](const PerfCounter& counter) { return counter.Value(); });
}

}  // namespace online
