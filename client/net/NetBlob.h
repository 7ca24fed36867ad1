#pragma once

// One message of the game connection, whole. It goes to whoever receives its queue on the other side.

#include <span>
#include <vector>

#include "client/net/BlobID.h"
#include "core/PackObj.h"
#include "core/RefCounted.h"

namespace queue_id {
constexpr uint16_t Glue = 1;  // what happens in the game
constexpr uint16_t Unread = 2;
constexpr uint16_t ObjectGlue = 3;
constexpr uint16_t Chat = 4;
constexpr uint16_t Data = 5;        // changes of the data files
constexpr uint16_t SecretGlue = 6;  // from here on what the client sends is enciphered
constexpr uint16_t SecretObjectGlue = 7;
constexpr uint16_t SecretCharacter = 8;
constexpr uint16_t Last = 8;
}  // namespace queue_id

class NetBlob : public RefCounted, public PackObj {
public:
    enum class State : uint32_t { New, Queued, Partial, Complete, Cut };

    static constexpr uint32_t FragmentSize = 448;  // of data, in all but the last
    static constexpr uint32_t MostFragments = 0xFFFF;

    NetBlob() = default;
    NetBlob(std::vector<uint8_t> bytes, uint16_t queue, blob_id::BlobID blobId = 0)
        : id(blobId), queueId(queue), data(std::move(bytes)) {}

    std::span<const uint8_t> GetData() const { return data; }
    uint16_t GetQueueID() const { return queueId; }
    blob_id::BlobID GetID() const { return id; }
    uint16_t GetSender() const { return sender; }
    uint32_t GetPriority() const { return priority; }
    uint32_t FragmentCount() const { return static_cast<uint32_t>((data.size() + FragmentSize - 1) / FragmentSize); }

    // To the server that its queue belongs to. False, with nothing done, when no server is connected.
    [[nodiscard]] bool EncryptAndSend();

    // As received from a peer, with all its fragments.
    void Complete(uint16_t from);
    void SetState(State newState) { state = newState; }
    // It has had its turn among the messages of its kind. Whoever keeps it longer handles it without an order.
    void LeaveOrder() { id |= blob_id::Plain; }

    bool Serialize(PackCursor& cursor) override;

private:
    blob_id::BlobID id = 0;  // 0: gets one when it is sent
    State state = State::New;
    uint16_t sender = 0;
    uint16_t queueId = 0;
    uint32_t priority = 1;  // the smallest goes first
    std::vector<uint8_t> data;
};
