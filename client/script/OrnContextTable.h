#pragma once

// The register of the script processes that live, and so of every context that one owns. A process knows its own place.

#include <cstdint>

#include "core/DynArray.h"
#include "core/PString.h"

class OrnProcess;

class OrnContextTable {
public:
    static constexpr uint32_t FirstCapacity = 128;

    OrnContextTable() { (void)processes.Reserve(FirstCapacity); }

    void Register(OrnProcess& process);
    void Unregister(OrnProcess& process);
    // Null when there is no such process.
    OrnProcess* Get(int32_t index) const {
        return static_cast<uint32_t>(index) < processes.Count() ? processes[static_cast<uint32_t>(index)] : nullptr;
    }
    uint32_t Count() const { return processes.Count(); }

    const OrnProcess* const* begin() const { return processes.begin(); }
    const OrnProcess* const* end() const { return processes.end(); }

    // Reports for scripts.
    PString ProcessText() const;
    PString ContextText() const;
    static PString PerformanceText() { return "perf:\n\n"; }

private:
    DynArray<OrnProcess*> processes;
};
