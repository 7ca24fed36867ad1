#include "client/objects/HeldMessages.h"

#include <algorithm>

#include "core/MessageStamp.h"

void HeldMessages::Hold(InstanceID id, Message message, double now) {
    Waiting& own = waiting[id];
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
    return taken;
}

void HeldMessages::Discard(InstanceID id, uint16_t instanceStamp) {
    const auto found = waiting.find(id);
    if (found == waiting.end()) return;
    std::erase_if(found->second.messages, [&](const Message& each) {
        return !each.instanceStamp || !IsNewerStamp(*each.instanceStamp, instanceStamp);
    });
    if (!found->second.messages.empty()) return;
    waiting.erase(found);
    times.Remove(id);
}

const std::vector<InstanceID>& HeldMessages::FindStale(double now) {
    constexpr double LongWait = 25;  // seconds
    stale.clear();
    for (InstanceID id; times.PopDue(now - LongWait, id);)
        stale.push_back(id);
    std::ranges::sort(stale);
    return stale;
}

bool HeldMessages::IsMissed(InstanceID id) const {
    const auto found = waiting.find(id);
    return found != waiting.end() && found->second.isMissed;
}
