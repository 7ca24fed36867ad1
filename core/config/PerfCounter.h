#pragma once

// A named statistic. What it counts is its derived class's matter.
//
// A counter with a name registers itself, and the registry holds a reference until Shutdown: whoever wants to see the
// program's counters finds them there. Counters are made and read on the main thread.

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "core/PString.h"
#include "core/RefCounted.h"

// By which readers of statistics know how to show a value.
enum class PerfCounterType : uint32_t {
    Hexadecimal = 0x100,
    Total = 0x10100,
    Rate = 0x10410500,  // what was added in each second
};

class PerfCounter : public RefCounted {
public:
    // Kind 0 is a total, 1 one that is shown in hexadecimal, 2 a rate; others are totals. The text id tells the
    // language.
    PerfCounter(uint32_t kind, const wpstring& name, const wpstring& help, uint16_t textId);

    virtual int64_t GetValue() const = 0;

    PerfCounterType Type() const { return type; }
    // False when there is a text of this id.
    bool AddText(uint16_t textId, const wpstring& name, const wpstring& help);
    // False, with an empty name, when there is none.
    bool GetName(uint16_t textId, wpstring& name) const;
    void GetFirstText(uint16_t& textId, wpstring& name) const;

private:
    struct Text {
        wpstring name;
        wpstring help;
    };

    PerfCounterType type;
    std::map<uint16_t, Text> texts;
};

class CounterRegistry {
public:
    // False when there is a counter with the same first name and text id.
    static bool Register(PerfCounter& counter);
    static RefHandle<PerfCounter> Find(const wpstring& name, uint16_t textId);
    static uint32_t GetCount() { return static_cast<uint32_t>(Counters().size()); }
    // In the order of registration; zeros where there are no more counters.
    static void SnapshotTypes(std::span<PerfCounterType> types);
    static void SnapshotValues(std::span<int64_t> values);
    static PString Describe();  // a line for each
    static void Shutdown() { Counters().clear(); }

private:
    static std::vector<RefHandle<PerfCounter>>& Counters();
};
