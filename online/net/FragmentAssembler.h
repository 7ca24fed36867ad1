#pragma once

// Puts the messages of all connections together again, and hands them on in the order that their streams require.
//
// A stream expects the numbers of its messages one after the other; what is whole before its turn waits. When the turn
// does not come for half a minute, the missing ones are given up, unless that is forbidden. A stream without anything
// to wait for goes after as long.

#include <functional>
#include <map>
#include <set>

#include "online/net/BlobFragment.h"
#include "transport/PartialMessage.h"

namespace online {

class FragmentAssembler {
public:
    using Delivery = std::function<void(Ref<NetBlob> blob)>;

    explicit FragmentAssembler(Delivery whereTo) : deliver(std::move(whereTo)) {}
    FragmentAssembler(const FragmentAssembler&) = delete;
    FragmentAssembler& operator=(const FragmentAssembler&) = delete;

    void AllowDrops(bool allow) { mayDrop = allow; }
    // Each fragment comes once.
    void ReceiveAddFragment(BlobFragHeader header, std::span<const uint8_t> data, uint16_t sender, double now);
    // The sender's connection has ended: what it has told by halves, no other may complete.
    void Forget(uint16_t sender, double now);
    void Tick(double now);

    size_t StreamCount() const { return streams.size(); }

private:
    using Key = std::pair<uint64_t, uint16_t>;  // target and stream id

    struct Record {
        Ref<NetBlob> blob;  // without its payload until it is whole
        transport::PartialMessage message;
        bool isWhole = false;
    };
    struct Stream {
        bool isOrdered = false;
        bool isKept = true;  // stays without messages until its sender closes it
        bool isUsed = true;
        uint16_t epoch = 0;
        uint16_t expected = 0;
        uint32_t wholeCount = 0;             // of messages that wait for their turn
        std::map<uint16_t, Record> records;  // by the messages' numbers
        double expiry = 0;                   // 0: none
        double patience = 0;                 // until when the next message may come
    };
    using Due = std::set<std::pair<double, Key>>;

    static bool IsStale(const Stream& stream, const BlobID& id);
    Stream& FindStream(const Key& key, const BlobID& id);
    void DeliverExpected(Stream& stream);
    void Deliver(Stream& stream, Record& record);
    void SetTimers(const Key& key, Stream& stream, bool hasDelivered, double now);
    void SkipMissing(const Key& key, Stream& stream, double now);
    static void SetDue(Due& due, double& time, const Key& key, double newTime);

    const Delivery deliver;
    bool mayDrop = true;
    std::map<Key, Stream> streams;
    Due expiries, patiences;
};

}  // namespace online
