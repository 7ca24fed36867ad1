#pragma once

// One message of the game connection, whole. It goes to whoever receives its queue on the other side.

#include <span>
#include <vector>

#include "core/RefCounted.h"

namespace queue_id {
constexpr uint16_t Glue = 1;  // what happens in the game
constexpr uint16_t Unread = 2;
constexpr uint16_t Chat = 4;
constexpr uint16_t Data = 5;  // changes of the data files
constexpr uint16_t Last = 8;
}  // namespace queue_id

class NetBlob : public RefCounted {
public:
    NetBlob(std::vector<uint8_t> bytes, uint16_t queue) : data(std::move(bytes)), queueId(queue) {}

    std::span<const uint8_t> GetData() const { return data; }
    uint16_t GetQueueID() const { return queueId; }

    // False when no server is connected.
    [[nodiscard]] bool EncryptAndSend();

private:
    std::vector<uint8_t> data;
    uint16_t queueId;
};
