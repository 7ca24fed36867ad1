/*
 * Names and creates the event logs of the process. Share keeps the helper behind a pointer stored
 * under SharedName, so the program's name and instance number are settled when the helper is made.
 */
#include "online/EventLogHelper.h"

#include "online/InstanceNumber.h"
#include "online/ProcessPointers.h"
#include "online/TextTools.h"

namespace online {

constexpr char SharedName[] = "OELogFileHelperConfig";

EventLogHelper::EventLogHelper() : program(StripExtension(ExecutableFileName())) {
    InstanceNumber number;
    instance.AppendNumber(number.Acquire());
}

EventLogHelper::~EventLogHelper() {
    SetProcessEnvPointer(SharedName, nullptr);
}

Ref<EventLogHelper> EventLogHelper::Share() {
    return ShareInProcess<EventLogHelper>(SharedName, [] { return new EventLogHelper; });
}

Ref<LogFile> EventLogHelper::CreateEventLog(const char* name, const PSString& description, int32_t sizeLimit) const {
    // LogFile cuts the name at its last dot. The dot added here is the one it cuts, so "Net.v2"
    // stays whole.
    const PSString baseName = PSString::Format("%s_%s.", program, name);
    return Ref(new LogFile(baseName, instance, description, TimeStamps::On, sizeLimit));
}

Ref<LogFile> EventLogHelper::CreateNetworkLog() {
    PSString name = "NetThread";
    if (const int number = ++networkLogs; number > 1) name.AppendFormat("_%d", number);
    return CreateEventLog(name.CString(), "Network thread log file", UsualLimit);
}

}  // namespace online
