/*
 * Routes messages by the way their envelope names and keeps those for local recipients until Pump
 * hands them over. A broadcast becomes a multiple message and that becomes single ones, each going
 * through HandleMessage again. A waiting delivery stands in two places, its recipient's pending
 * list and the heap that all recipients share, and it knows its place in both. Whatever takes it
 * out for good must clear both; unregistering clears only the heap, so that the recipient can come
 * back with its messages.
 */
#include "online/message/MessageSystem.h"

#include <utility>

#include "platform/Clock.h"

namespace online {

using namespace message_result;

bool Delivery::IsBefore(const Delivery& other) const {
    const bool isTimed = due >= 0, isOtherTimed = other.due >= 0;
    if (isTimed != isOtherTimed) return isOtherTimed;
    if (isTimed && due != other.due) return due < other.due;
    return sequence < other.sequence;
}

MessageSystem::~MessageSystem() {
    while (!recipients.empty())
        UnregisterRecipient(Ref(recipients.begin()->second));
}

// --- sending ---

Result MessageSystem::HandleMessage(MessageSender* sender, const Ref<NetMessage>& message,
                                    const MessageEnvelope& envelope) {
    if (!message) return NullPointer;
    // A message from the owner itself ends the ownership and then goes its way here. Otherwise one
    // addressed to ownerId would be handed straight back.
    if (owner && sender == owner) {
        ClearOwner();
    } else if (IsOwnerTarget(envelope)) {
        // The owner's result is not passed on: the caller gets Ok. This system goes along as the
        // sender, so a rejection can come back to it.
        owner->HandleMessage(this, message, envelope);
        return Ok;
    }
    Result result = Failure;
    switch (envelope.way) {
        case MessageEnvelope::Way::Direct: result = SendDirect(message, envelope); break;
        case MessageEnvelope::Way::Broadcast: result = SendBroadcast(message, envelope); break;
        case MessageEnvelope::Way::Multi: result = SendMulti(message, envelope); break;
        case MessageEnvelope::Way::Fourth: result = SendType4(message, envelope); break;
        case MessageEnvelope::Way::Remote: result = SendType5(message, envelope); break;
    }
    if (Failed(result) && sender) sender->OnRejected(envelope);
    return result;
}

Result MessageSystem::SendDirect(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    const TargetId target = envelope.target.Normalized();
    if (const Ref<MessageRecipient> recipient = FindRecipient(target)) {
        const Ref delivery(new Delivery(recipient, message, envelope));
        return delivery ? Post(delivery, envelope.isImmediate) : OutOfMemory;
    }
    // Without a recipient only Loopback is served, at once and with a null recipient; the message
    // never enters the queue.
    if (target != Loopback) return NoRecipient;
    const Ref delivery(new Delivery({}, message, envelope));
    if (!delivery) return OutOfMemory;
    message->Handle(nullptr, *delivery);
    return Ok;
}

Result MessageSystem::SendBroadcast(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    const auto& [target, mask] = std::pair(envelope.target, envelope.mask);
    MessageEnvelope multiple = envelope;
    multiple.way = MessageEnvelope::Way::Multi;
    multiple.targets.clear();
    for (const auto& [id, recipient] : recipients) {
        // The target is not masked itself. With mask.low 0xFF00, target.low 0x1200 matches an id
        // whose low is 0x1234, but target.low 0x1234 matches none. The ids are gathered before
        // anything is sent, because an immediate delivery may change the recipients while the map
        // is being walked.
        const bool matches =
            id.Kind() == target.Kind() && (id.low & mask.low) == target.low && (id.high & mask.high) == target.high;
        if (matches && (envelope.includesSender || id != envelope.senderId)) multiple.targets.push_back(id);
    }
    return multiple.targets.empty() ? NobodyMatched : HandleMessage(nullptr, message, multiple);
}

Result MessageSystem::SendMulti(const Ref<NetMessage>& message, const MessageEnvelope& envelope) {
    if (envelope.targets.empty()) return NobodyMatched;
    MessageEnvelope single = envelope;
    single.way = envelope.isRemote ? MessageEnvelope::Way::Remote : MessageEnvelope::Way::Direct;
    size_t sent = 0;
    for (const TargetId& target : envelope.targets) {
        single.target = target;
        // No sender is given, so a refused target is not reported singly; the outer call reports
        // once by its own result. If two of three targets succeed, that is SomeFailed; if none
        // does, Failure.
        sent += !Failed(HandleMessage(nullptr, message, single));
    }
    return sent == envelope.targets.size() ? Ok : sent > 0 ? SomeFailed : Failure;
}

Result MessageSystem::SetOwner(MessageSystem& newOwner, TargetId itsId) {
    if (owner) return HasOwner;
    owner = &newOwner;
    ownerId = itsId;
    return Ok;
}

void MessageSystem::ClearOwner() {
    owner = nullptr;
    ownerId = {};
}

bool MessageSystem::IsOwnerTarget(const MessageEnvelope& envelope) const {
    return owner && !ownerId.IsNull() && envelope.way == MessageEnvelope::Way::Direct && envelope.target == ownerId;
}

// --- recipients ---

Result MessageSystem::RegisterRecipient(const Ref<MessageRecipient>& recipient) {
    if (!recipient) return NullPointer;
    if (recipient->id.IsNull()) return InvalidArgument;
    const auto [place, isNew] = recipients.emplace(recipient->id, recipient);
    if (!isNew) return place->second == recipient ? AlreadyThere : IdTaken;
    // Messages kept from an earlier registration enter the heap again with their old due times and
    // sequences, so their order holds.
    for (const Ref<Delivery>& each : recipient->pending) {
        each->recipient = recipient;
        Push(each);
    }
    return Ok;
}

Result MessageSystem::UnregisterRecipient(const Ref<MessageRecipient>& recipient) {
    if (!recipient) return NullPointer;
    const auto found = recipients.find(recipient->id);
    if (found == recipients.end() || found->second != recipient) return AlreadyThere;
    // Keeps the recipient alive while its deliveries and the map let go of it. Clearing
    // each->recipient also breaks the ring between a recipient and its pending deliveries.
    const Ref holder = recipient;
    for (const Ref<Delivery>& each : holder->pending) {
        Remove(*each);
        each->recipient = {};
    }
    recipients.erase(found);
    return Ok;
}

Ref<MessageRecipient> MessageSystem::FindRecipient(TargetId id) const {
    const auto found = recipients.find(id);
    return found != recipients.end() ? found->second : Ref<MessageRecipient>();
}

// --- deliveries ---

Result MessageSystem::Post(const Ref<Delivery>& delivery, bool isImmediate) {
    if (!delivery->recipient) return NoRecipient;
    MessageRecipient& recipient = *delivery->recipient;
    // Numbered before the merge, since IsBefore may need the sequence to compare the new delivery
    // with a pending one. An immediate delivery takes a number too, but overtakes all that is
    // pending.
    delivery->sequence = recipient.nextSequence++;
    if (isImmediate) {
        recipient.Receive(*delivery);
        return Ok;
    }
    if (delivery->merge != Merge::None && Merges(*delivery)) return Merged;
    delivery->place = recipient.pending.insert(recipient.pending.end(), delivery);
    Push(delivery);
    return Ok;
}

// True when the new one is not needed.
bool MessageSystem::Merges(Delivery& added) {
    std::list<Ref<Delivery>>& pending = added.recipient->pending;
    for (const Ref<Delivery>& each : pending) {
        if (!added.recipient->IsSameKind(*each, added)) continue;
        // The first pending delivery of the same kind decides. If it is due at 5 and the new one
        // at 3, KeepEarlier replaces it and KeepLater keeps it.
        const bool stays = added.merge == Merge::KeepPending ||
                           (added.merge == Merge::KeepEarlier && !added.IsBefore(*each)) ||
                           (added.merge == Merge::KeepLater && !each->IsBefore(added));
        if (stays) return true;
        Remove(*each);
        // Out of the heap first, while the list still holds the delivery; after the erase `each`
        // refers to nothing, so the loop must end here.
        pending.erase(each->place);
        return false;
    }
    return false;
}

void MessageSystem::Pump() {
    constexpr uint32_t LongestPump = 200;
    const double now = clock->Read(false) + clock->offset;
    const uint32_t start = platform::Ticks();
    // The front is the earliest, so if it is not due, nothing behind it is. The limit of 200 ticks
    // is tested between deliveries and does not cut a long one short; the unsigned difference
    // stays right when the counter wraps.
    while (!queue.empty() && queue.front()->due <= now && platform::Ticks() - start < LongestPump) {
        const Ref delivery = queue.front();
        // Taken out of both places before Receive, which may post, unregister or pump again
        // without meeting this delivery. The local Ref keeps it alive meanwhile.
        Remove(*delivery);
        delivery->recipient->pending.erase(delivery->place);
        delivery->recipient->Receive(*delivery);
    }
}

void MessageSystem::Push(Ref<Delivery> delivery) {
    delivery->heapIndex = queue.size();
    queue.push_back(std::move(delivery));
    Sift(queue.size() - 1);
}

void MessageSystem::Remove(Delivery& delivery) {
    // Copied first, because pop_back may drop the last reference to the delivery. The last entry
    // fills the gap and may belong higher or lower there; if the removed one was itself last,
    // nothing needs sorting.
    const size_t index = delivery.heapIndex;
    std::swap(queue[index], queue.back());
    queue[index]->heapIndex = index;
    queue.pop_back();
    if (index < queue.size()) Sift(index);
}

// To where it belongs, up or down.
void MessageSystem::Sift(size_t index) {
    const auto exchange = [this](size_t a, size_t b) {
        std::swap(queue[a], queue[b]);
        queue[a]->heapIndex = a;
        queue[b]->heapIndex = b;
    };
    // Entry 5 has its parent at 2 and its children at 11 and 12. An entry that has risen is
    // already before its new children, so the second loop then ends at once.
    for (size_t parent; index > 0 && queue[index]->IsBefore(*queue[parent = (index - 1) / 2]); index = parent)
        exchange(index, parent);
    for (;;) {
        size_t first = index;
        for (size_t child = 2 * index + 1; child < queue.size() && child <= 2 * index + 2; child++)
            if (queue[child]->IsBefore(*queue[first])) first = child;
        if (first == index) return;
        exchange(index, first);
        index = first;
    }
}

}  // namespace online
