#pragma once

// Descriptions of performance counters. The client can load them and asks for none by itself.

#include <vector>

#include "client/data/DataObject.h"

struct PerfCounterDesc {
    uint32_t kind = 0;
    uint32_t id = 0;
    PString name;
    PString help;

    bool Serialize(PackCursor& cursor);
};

class PerfMonitorTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::PerfMonitorTable;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override { counters.clear(); }

    std::vector<PerfCounterDesc> counters;
};
