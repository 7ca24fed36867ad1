/*
 * Logs the first chat room message that arrives; for later ones it does nothing.
 */
#include "client/app/RoomReport.h"

#include <utility>

#include "client/services/CrashReporter.h"

void RoomReport::OnRoomMessage(int32_t room, const wpstring&, const wpstring&, std::span<const uint8_t>) {
    if (!std::exchange(isHeard, true)) CrashReporter::DebugPrint("Chat: room %d is heard", room);
}
