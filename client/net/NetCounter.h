#pragma once

// A statistic of the connection, for whoever reads the program's counters.

#include "core/config/PerfCounter.h"

class NetCounter final : public PerfCounter {
public:
    // The one that goes by this name, made when it is missing.
    static RefHandle<NetCounter> Named(uint32_t kind, const char* name, const char* help) {
        constexpr uint16_t English = 9;
        const wpstring wideName = PString(name).ToWide();
        if (const RefHandle<PerfCounter> known = CounterRegistry::Find(wideName, English))
            return RefHandle<NetCounter>::Share(static_cast<NetCounter*>(known.Get()));
        return MakeRef<NetCounter>(kind, wideName, PString(help).ToWide(), English);
    }

    using PerfCounter::PerfCounter;

    int64_t GetValue() const override { return value; }
    void Add(int64_t amount) { value += amount; }

private:
    int64_t value = 0;
};
