/*
 * Keeps the texts of each counter by text id, and a list through which named counters can be found
 * and read. The constructor stores the first text and then registers the counter, which the
 * registry identifies by that name and id. Snapshots and Describe go through the list in order and
 * ask each counter for its current value or type.
 */
#include "core/config/PerfCounter.h"

#include <algorithm>

PerfCounter::PerfCounter(uint32_t kind, const wpstring& name, const wpstring& help, uint16_t textId)
    : type(kind == 1   ? PerfCounterType::Hexadecimal
           : kind == 2 ? PerfCounterType::Rate
                       : PerfCounterType::Total) {
    AddText(textId, name, help);
    // Must follow AddText, because Register reads the first text. A counter without a name works
    // but is not listed.
    if (!name.IsEmpty()) CounterRegistry::Register(*this);
}

bool PerfCounter::AddText(uint16_t textId, const wpstring& name, const wpstring& help) {
    return texts.try_emplace(textId, Text{name, help}).second;
}

bool PerfCounter::GetName(uint16_t textId, wpstring& name) const {
    const auto found = texts.find(textId);
    name = found == texts.end() ? wpstring() : found->second.name;
    return found != texts.end();
}

// The first is the one with the lowest id, not the oldest: after 9 and then 7 were added, it is 7.
// There is always one, since the constructor adds it.
void PerfCounter::GetFirstText(uint16_t& textId, wpstring& name) const {
    textId = texts.begin()->first;
    name = texts.begin()->second.name;
}

bool CounterRegistry::Register(PerfCounter& counter) {
    uint16_t textId;
    wpstring name;
    counter.GetFirstText(textId, name);
    // A duplicate stays unlisted, and the constructor does not tell its maker.
    if (Find(name, textId)) return false;
    Counters().push_back(RefHandle<PerfCounter>::Share(&counter));
    return true;
}

RefHandle<PerfCounter> CounterRegistry::Find(const wpstring& name, uint16_t textId) {
    for (const RefHandle<PerfCounter>& counter : Counters()) {
        wpstring known;
        if (counter->GetName(textId, known) && known == name) return counter;
    }
    return {};
}

void CounterRegistry::SnapshotTypes(std::span<PerfCounterType> types) {
    std::fill(types.begin(), types.end(), PerfCounterType());
    // With five slots and three counters, the last two slots keep the zero from the fill.
    for (size_t i = 0; i < std::min(types.size(), Counters().size()); i++)
        types[i] = Counters()[i]->Type();
}

void CounterRegistry::SnapshotValues(std::span<int64_t> values) {
    std::fill(values.begin(), values.end(), 0);
    for (size_t i = 0; i < std::min(values.size(), Counters().size()); i++)
        values[i] = Counters()[i]->GetValue();
}

PString CounterRegistry::Describe() {
    PString text;
    for (const RefHandle<PerfCounter>& counter : Counters()) {
        uint16_t textId = 0;
        wpstring name;
        counter->GetFirstText(textId, name);
        text.AppendFormat("%s: %I64d\n", name.ToNarrow(), counter->GetValue());
    }
    return text;
}

// Never destroyed: counters may be globals in any file.
std::vector<RefHandle<PerfCounter>>& CounterRegistry::Counters() {
    static auto& counters = *new std::vector<RefHandle<PerfCounter>>;
    return counters;
}
