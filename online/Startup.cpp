#include "online/Startup.h"

#include "online/Debug.h"
#include "online/EventLogHelper.h"
#include "online/HighResClock.h"
#include "online/OrvelleConfig.h"
#include "online/OrvelleLog.h"

namespace online {

bool StartDebugging(uint32_t debugFlagsToClear) {
    static bool isDone = false;
    if (isDone) return true;
    isDone = true;
    const PSWideString reportAddress = OrvelleConfig(u"debug").GetString(u"crashreportaddress", {});
    const bool isStarted = Debug::Start("Orvelle", FromWide(reportAddress), debugFlagsToClear);
    StartGlobalClock();
    return isStarted;
}

bool StartLogging(const char* componentName) {
    static bool isDone = false;
    if (isDone) return true;
    isDone = true;
    OrvelleLog::RemoveChannel(DefaultChannel);
    if (const Ref<EventLogHelper> helper = EventLogHelper::Share()) {
        OrvelleLog::AddSink(DefaultChannel, helper->CreateEventLog(componentName));
    }
    return true;
}

}  // namespace online
