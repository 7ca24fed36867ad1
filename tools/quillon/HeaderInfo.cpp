/*
 * Collects short texts about a generated file in fixed slots and gives them out as prefixed lines
 * or as document nodes, leaving out the slots that are empty.
 */
#include "tools/quillon/HeaderInfo.h"

#include "platform/Clock.h"
#include "platform/Process.h"

// Indexed by Slot, so the order must be that of the enumeration; these spellings end up in the
// output.
static constexpr const char* Labels[HeaderInfo::Count] = {
    "USER_NAME",    "MACHINE_NAME",     "PREPROC_TIME",   "COMPATABILITY_VERSION",
    "TOOL_VERSION", "SOURCE_FILE_NAME", "PREPROC_OPTIONS"};

// Sets the first three slots only; the others keep what Set gave them.
void HeaderInfo::Fill() {
    char time[32];
    platform::FormatLocalTime(time, sizeof(time), "%a %b %e %H:%M:%S %Y", platform::CalendarSeconds());
    Set(UserName, PString(platform::UserName()));
    Set(MachineName, PString(platform::ComputerName()));
    Set(PreprocTime, time);
}

PString HeaderInfo::Format(const PString& prefix) const {
    PString lines;
    for (uint32_t slot = 0; slot < Count; slot++) {
        if (!texts[slot].IsEmpty()) lines.AppendFormat("%s%s: %s\n", prefix, Labels[slot], texts[slot]);
    }
    return lines;
}

void HeaderInfo::WriteToNode(PFileNode& node) const {
    PFileNode& header = *node.AddStringChild("PREPROC_HEADER");
    for (uint32_t slot = 0; slot < Count; slot++) {
        if (!texts[slot].IsEmpty()) header.AddStringChild(Labels[slot])->AddStringChild(texts[slot]);
    }
}
