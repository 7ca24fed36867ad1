/*
 * Puts the newest chat line, with its speaker if there is one, on the first screen, and logs the
 * first message alone.
 */
#include "client/app/start/RoomReport.h"

#include <utility>

#include "client/app/start/StartScreen.h"
#include "client/services/CrashReporter.h"

// Rooms speak for themselves, too: such words have no speaker.
void RoomReport::OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text, std::span<const uint8_t>) {
    constexpr uint32_t LongestLine = 80;
    wpstring line = speaker;
    if (!line.IsEmpty()) line.Append(u": ");
    line.AppendString(text);
    // At most 79 characters are shown, speaker and colon included.
    screen.SetLine("talk", line.Substring(0, LongestLine - 1));
    if (!std::exchange(isHeard, true)) CrashReporter::DebugPrint("Chat: room %d is heard", room);
}
