#pragma once

// Moves messages among the parts of a component. Parts that take messages register under an id; a sender hands over a
// message and an envelope that says for whom it is and how it is to be delivered: at once, in the next Pump, or at a
// certain time. A connection is a message system as well, which carries messages for remote services away.
//
// All on one thread.

#include <list>
#include <map>
#include <vector>

#include "online/HighResClock.h"
#include "online/message/NetMessage.h"
#include "online/message/TargetId.h"

namespace online {

// Results of these operations.
namespace message_result {
constexpr Result NoRecipient = 0x81960001, IdTaken = 0x81960002, HasOwner = 0x81960003;
constexpr Result NobodyMatched = 0x01960003, SomeFailed = 0x01960004, Merged = 0x01960005;
constexpr Result AlreadyThere = 1;
}  // namespace message_result

// What becomes of a delivery when one of the same kind still waits for the recipient.
enum class Merge : uint8_t {
    None = 0,         // both are delivered
    KeepPending = 1,  // the new one is dropped
    Replace = 2,      // the pending one is, as with 5 to 7
    KeepEarlier = 3,
    KeepLater = 4,
};

struct MessageEnvelope {
    enum class Way : uint8_t { Direct = 1, Broadcast = 2, Multi = 3, Fourth = 4, Remote = 5 };

    Way way = Way::Direct;
    TargetId target{};
    bool isImmediate = false;
    Merge merge = Merge::None;
    double due = -1;                  // by the clock; below 0 as soon as possible
    uint16_t sender = 0;              // its number on the other side of a connection
    TargetId senderId{};              // null when it has none
    TargetId mask{};                  // of a broadcast: which bits of an id must be those of the target
    bool includesSender = false;      // in a broadcast
    std::vector<TargetId> targets{};  // of a multiple one
    bool isRemote = false;            // and whether each of them is

    // Of a remote one
    TargetId peer{};       // the service's own id, when it has one
    uint8_t ordering = 2;  // see BlobType
};

class Delivery : public Counted {
public:
    Delivery(Ref<MessageRecipient> deliveredTo, Ref<NetMessage> delivered, const MessageEnvelope& envelope)
        : recipient(std::move(deliveredTo)),
          message(std::move(delivered)),
          merge(envelope.merge),
          due(envelope.due),
          sender(envelope.sender),
          senderId(envelope.senderId) {}

    Ref<MessageRecipient> recipient;  // null for messages to Loopback, and while the recipient has no system
    const Ref<NetMessage> message;
    const Merge merge;
    const double due;
    const uint16_t sender;
    const TargetId senderId;

    // What has no time before what has one, then the earlier time, then the order of sending.
    bool IsBefore(const Delivery& other) const;

private:
    friend class MessageSystem;

    uint32_t sequence = 0;
    size_t heapIndex = 0;
    std::list<Ref<Delivery>>::iterator place{};  // in the recipient's queue
};

// Who may send. Told within HandleMessage that it came to nothing.
class MessageSender {
public:
    virtual void OnRejected(const MessageEnvelope&) {}

protected:
    ~MessageSender() = default;
};

class MessageRecipient : public Counted, public MessageSender {
public:
    explicit MessageRecipient(TargetId ownId) : id(ownId) {}

    const TargetId id;

    virtual void Receive(const Delivery& delivery) = 0;
    // Whether a new delivery is to be merged with one that waits.
    virtual bool IsSameKind(const Delivery& pending, const Delivery& added) const {
        return pending.message->type == added.message->type;
    }

private:
    friend class MessageSystem;

    std::list<Ref<Delivery>> pending;
    uint32_t nextSequence = 0;
};

class MessageSystem : public MessageSender {
public:
    explicit MessageSystem(Ref<HighResClock> systemClock) : clock(std::move(systemClock)) {}
    MessageSystem(const MessageSystem&) = delete;
    MessageSystem& operator=(const MessageSystem&) = delete;
    virtual ~MessageSystem();

    Result HandleMessage(MessageSender* sender, const Ref<NetMessage>& message, const MessageEnvelope& envelope);
    Result Post(const Ref<Delivery>& delivery, bool isImmediate);
    // Delivers what is due, for about 200 ms at most.
    void Pump();

    Result RegisterRecipient(const Ref<MessageRecipient>& recipient);
    // Deliveries that wait stay with the recipient.
    Result UnregisterRecipient(const Ref<MessageRecipient>& recipient);
    Ref<MessageRecipient> FindRecipient(TargetId id) const;

    // Another system, which gets what is for its id. It clears itself by sending.
    Result SetOwner(MessageSystem& newOwner, TargetId itsId);
    void ClearOwner();

protected:
    virtual Result SendDirect(const Ref<NetMessage>& message, const MessageEnvelope& envelope);
    virtual Result SendBroadcast(const Ref<NetMessage>& message, const MessageEnvelope& envelope);
    virtual Result SendMulti(const Ref<NetMessage>& message, const MessageEnvelope& envelope);
    virtual Result SendType4(const Ref<NetMessage>&, const MessageEnvelope&) { return NotImplemented; }
    virtual Result SendType5(const Ref<NetMessage>&, const MessageEnvelope&) { return NotImplemented; }

    const Ref<HighResClock> clock;

private:
    bool IsOwnerTarget(const MessageEnvelope& envelope) const;
    bool Merges(Delivery& added);

    // The time queue: a heap whose deliveries know their places.
    void Push(Ref<Delivery> delivery);
    void Remove(Delivery& delivery);
    void Sift(size_t index);

    std::vector<Ref<Delivery>> queue;
    std::map<TargetId, Ref<MessageRecipient>> recipients;
    MessageSystem* owner = nullptr;
    TargetId ownerId;
};

}  // namespace online
