/*
 * Stores early messages by object and limits their total size. The map, the times and the byte
 * count must change together: Hold adds to all three, Take and Discard remove what they release,
 * and Clear resets everything.
 */
#include "client/objects/HeldMessages.h"

#include <algorithm>

#include "client/services/CrashReporter.h"
#include "core/MessageStamp.h"

// The fixed share makes small messages count as well: of empty ones, 335544 fit into the 64 MiB.
static size_t SizeOf(const HeldMessages::Message& message) {
    constexpr size_t Besides = 200;  // its data
    return message.blob->GetData().size() + Besides;
}

void HeldMessages::Hold(InstanceID id, Message message, double now) {
    constexpr size_t MostBytes = 64 << 20;
    if (bytes + SizeOf(message) > MostBytes) {
        // The loss is logged once; only Clear allows another report.
        if (!std::exchange(hasLost, true)) CrashReporter::Log("Game messages are lost: too many wait for an object");
        return;
    }
    bytes += SizeOf(message);
    Waiting& own = waiting[id];
    // One message without the NotMissed bit is enough, and the mark lasts until the object's entry
    // goes.
    own.isMissed |= !(message.blob->GetID() & blob_id::NotMissed);
    own.messages.push_back(std::move(message));
    times.Set(id, now);
}

HeldMessages::Messages HeldMessages::Take(InstanceID id) {
    const auto found = waiting.find(id);
    if (found == waiting.end()) return {};
    Messages taken = std::move(found->second.messages);
    waiting.erase(found);
    times.Remove(id);
    for (const Message& each : taken)
        bytes -= SizeOf(each);
    return taken;
}

void HeldMessages::Discard(InstanceID id, uint16_t instanceStamp) {
    const auto found = waiting.find(id);
    if (found == waiting.end()) return;
    // Messages without a stamp go too. The predicate runs exactly once for each message, so the
    // byte count can be lowered in it.
    std::erase_if(found->second.messages, [&](const Message& each) {
        const bool isForSuccessor = each.instanceStamp && IsNewerStamp(*each.instanceStamp, instanceStamp);
        if (!isForSuccessor) bytes -= SizeOf(each);
        return !isForSuccessor;
    });
    if (!found->second.messages.empty()) return;
    waiting.erase(found);
    times.Remove(id);
}

void HeldMessages::Clear() {
    waiting.clear();
    times.Clear();
    bytes = 0;
    hasLost = false;
}

const std::vector<InstanceID>& HeldMessages::FindStale(double now) {
    constexpr double LongWait = 25;  // seconds
    stale.clear();
    // Popped ids have no time any more, which is why the caller must take their messages or call
    // WaitAnew. The result is valid until the next call.
    for (InstanceID id; times.PopDue(now - LongWait, id);)
        stale.push_back(id);
    std::ranges::sort(stale);
    return stale;
}

bool HeldMessages::IsMissed(InstanceID id) const {
    const auto found = waiting.find(id);
    return found != waiting.end() && found->second.isMissed;
}
