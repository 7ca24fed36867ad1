/*
 * Keeps each process's index equal to its place in an unordered array, so that a lookup is one
 * bounds check and a removal moves at most one entry.
 */
#include "client/script/OrnContextTable.h"

#include "client/script/OrnProcess.h"

void OrnContextTable::Register(OrnProcess& process) {
    if (processes.Add(&process)) process.index = static_cast<int32_t>(processes.Count() - 1);
}

void OrnContextTable::Unregister(OrnProcess& process) {
    if (Get(process.index) != &process) return;
    processes.RemoveAtUnordered(static_cast<uint32_t>(process.index));
    // The last entry now fills the gap and must learn its new place; when the removed one was
    // itself the last, Get answers null here.
    if (OrnProcess* const moved = Get(process.index)) moved->index = process.index;
    process.index = -1;
}

PString OrnContextTable::ProcessText() const {
    PString text;
    text.Format("process table:\n  total: %lu, size: %lu\n", processes.Count(), processes.Capacity());
    return text;
}

PString OrnContextTable::ContextText() const {
    uint32_t total = 0;
    for (const OrnProcess* const process : *this)
        total += static_cast<uint32_t>(process->Contexts().size());
    PString text;
    text.Format("contexts:\n  total: %lu\n", total);
    return text;
}
