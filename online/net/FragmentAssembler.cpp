/*
 * Gathers fragments into records by stream and message number and hands each message on through
 * deliver once it is complete and its turn has come. ReceiveAddFragment finds or makes the stream
 * and the record; unordered messages leave at once, ordered ones through DeliverExpected when
 * their number equals the stream's expected one. The times in a stream are mirrored in two sets
 * sorted by time, expiries and patiences, so that Tick needs to look only at their front. SetDue
 * keeps field and set in step. Tick must be called regularly, with the same clock as the other
 * methods, or gaps are never given up and idle streams stay.
 */
#include "online/net/FragmentAssembler.h"

#include <cstring>

#include "online/net/NetworkLog.h"
#include "transport/PacketHeader.h"

namespace online {

namespace {

constexpr double HalfMinute = 30;
// In bytes. Divided by the fragment size it bounds the count of fragments that a header may
// announce.
constexpr uint32_t LargestMessage = 64 << 20;

template <class... Arguments>
void ReportNetwork(const char* format, const Arguments&... arguments) {
    network_log::Report(network_log::Network, format, arguments...);
}

}  // namespace

void FragmentAssembler::ReceiveAddFragment(BlobFragHeader header, std::span<const uint8_t> data, uint16_t sender,
                                           double now) {
    BlobID& id = header.id;
    // The header came by value, so this changes our copy alone; the blob later takes the changed
    // id.
    if (id.type == BlobType::Unordered) id.stream = sender;  // each sender has its own
    const Key key{id.flags & blob_flag::HasTarget ? header.target : 0, id.stream};
    Stream& stream = FindStream(key, id);
    if (stream.isOrdered) {
        // Late copies and messages already delivered or skipped end here, before they can make a
        // record.
        if (IsStale(stream, id)) return;
        // Older epochs are gone by now, so a different one is newer. The stream starts again from
        // message 0, and what waited from the old epoch is dropped undelivered, together with its
        // patience.
        if (id.epoch != stream.epoch) {
            stream.records.clear();
            stream.wholeCount = 0;
            SetDue(patiences, stream.patience, key, 0);
            stream.epoch = id.epoch;
            stream.expected = 0;
        }
    }
    stream.isUsed = true;

    auto found = stream.records.find(id.sequence);
    if (found == stream.records.end()) {
        // Tested before a message is allocated for it; an implausible count leaves the blob null
        // and the fragment is dropped.
        const bool isPlausible = header.count <= LargestMessage / BlobFragHeader::FragmentSize;
        Ref<NetBlob> blob(isPlausible ? new NetBlob : nullptr);
        if (!blob) return;
        blob->id = id;
        // In a received message this field holds the sender. The check below and Forget depend on
        // it.
        blob->recipient = sender;
        found =
            stream.records.emplace(id.sequence, Record{std::move(blob), {header.count, BlobFragHeader::FragmentSize}})
                .first;
    }
    Record& record = found->second;
    // A record belongs to whoever sent its first fragment, and one that is whole takes no more
    // while it waits for its turn.
    if (record.isWhole || record.blob->recipient != sender || !record.message.Add(header.index, header.count, data)) {
        ReportNetwork(
            "HACKER ALERT: FragmentAssembler::ReceiveAddFragment: Fragment is bogus, yet it made it past the checksum "
            "stage.  This is most likely hacked data from someone trying to crash the server.");
        // Nothing received means that the record was made for this refused fragment. It must not
        // stay and occupy the number.
        if (record.message.Received() == 0) stream.records.erase(found);
        return;
    }
    // Fragments may come in any order; target and type are taken from the first one of the
    // message, whenever that arrives.
    if (header.index == 0) {
        record.blob->target = header.target;
        record.blob->messageType = header.messageType;
    }
    if (!record.message.IsComplete()) return SetDue(expiries, stream.expiry, key, 0);

    record.isWhole = true;
    bool hasDelivered = true;
    if (!stream.isOrdered) {
        Deliver(stream, record);
        stream.records.erase(found);
    } else {
        // Counted even when it is delivered at once, since DeliverExpected counts down for each
        // message it takes. With 6 and 7 waiting for 5, the arrival of 5 makes the count 3, then
        // all three leave and 8 is expected.
        stream.wholeCount++;
        hasDelivered = id.sequence == stream.expected;
        if (hasDelivered) DeliverExpected(stream);
    }
    SetTimers(key, stream, hasDelivered, now);
}

bool FragmentAssembler::IsStale(const Stream& stream, const BlobID& id) {
    // Both comparisons allow for numbers that wrap. The epoch decides first; sequences mean
    // something only within the same epoch.
    if (id.epoch != stream.epoch) return transport::IsNewer(stream.epoch, id.epoch);
    return transport::IsNewer(stream.expected, id.sequence);
}

FragmentAssembler::Stream& FragmentAssembler::FindStream(const Key& key, const BlobID& id) {
    constexpr uint16_t FirstLasting = 65280;  // streams with smaller numbers go as soon as they are empty
    const auto [found, isNew] = streams.try_emplace(key);
    Stream& stream = found->second;
    // The first message decides whether the stream is ordered. Its epoch is adopted but its number
    // is not: a stream that begins with message 7 still expects 0 and waits.
    if (isNew && id.type != BlobType::Unordered) {
        stream.isOrdered = true;
        stream.epoch = id.epoch;
        stream.isKept = key.second == 0 || key.second >= FirstLasting;
    }
    return stream;
}

void FragmentAssembler::Forget(uint16_t sender, double now) {
    // Whole messages of this sender stay and are delivered in their turn. The gaps left by the
    // others are skipped in time, as SetTimers gets false and so leaves a running patience alone.
    const auto isHalf = [sender](const auto& each) {
        return !each.second.isWhole && each.second.blob->recipient == sender;
    };
    for (auto& [key, stream] : streams)
        if (std::erase_if(stream.records, isHalf) > 0) SetTimers(key, stream, false, now);
}

// The expected message, and all behind it that are whole already.
void FragmentAssembler::DeliverExpected(Stream& stream) {
    // Looked up afresh each time, because after 65535 comes 0, which stands at the other end of
    // the map.
    for (auto next = stream.records.find(stream.expected); next != stream.records.end() && next->second.isWhole;
         next = stream.records.find(stream.expected)) {
        // Taken out and counted before it is delivered, so that Deliver can tell from the empty
        // records whether a closing message was the last.
        Record record = std::move(next->second);
        stream.records.erase(next);
        stream.wholeCount--;
        stream.expected++;
        Deliver(stream, record);
    }
}

void FragmentAssembler::Deliver(Stream& stream, Record& record) {
    const std::vector<uint8_t> data = record.message.Take();
    NetBlob& blob = *record.blob;
    if (!blob.payload.Resize(static_cast<uint32_t>(data.size()))) return;
    if (!data.empty()) std::memcpy(blob.payload.Data(), data.data(), data.size());
    // A closing message ends the stream only if nothing else is stored in it. SetTimers then lets
    // even a kept stream expire, unless a new fragment marks it used again.
    if (blob.id.flags & blob_flag::ClosesStream && stream.records.empty()) stream.isUsed = false;
    deliver(std::move(record.blob));
}

void FragmentAssembler::SetTimers(const Key& key, Stream& stream, bool hasDelivered, double now) {
    const bool isWaiting = stream.isOrdered && stream.wholeCount > 0;
    if (!isWaiting) {
        SetDue(patiences, stream.patience, key, 0);
    } else if (hasDelivered || stream.patience == 0) {
        SetDue(patiences, stream.patience, key, now + HalfMinute);
    }
    const bool isIdle = stream.records.empty() && !(stream.isKept && stream.isUsed);
    SetDue(expiries, stream.expiry, key, isIdle ? now + HalfMinute : 0);
}

void FragmentAssembler::SetDue(Due& due, double& time, const Key& key, double newTime) {
    // The old time is part of the entry's key. A time changed elsewhere would leave an entry
    // behind that Tick could not match to its stream.
    if (time != 0) due.erase({time, key});
    time = newTime;
    if (time != 0) due.emplace(time, key);
}

void FragmentAssembler::Tick(double now) {
    while (!expiries.empty() && expiries.begin()->first <= now) {
        // A copy, as the entry it comes from is erased below. The patience must go before the
        // stream does, or the second loop would look for a stream that no longer exists.
        const Key key = expiries.begin()->second;
        const auto found = streams.find(key);
        SetDue(patiences, found->second.patience, key, 0);
        expiries.erase(expiries.begin());
        streams.erase(found);
    }
    // Ends because both branches move the time to half a minute from now or clear it.
    while (!patiences.empty() && patiences.begin()->first < now) {
        const Key key = patiences.begin()->second;
        Stream& stream = streams.find(key)->second;
        ReportNetwork("Ordering Timeout: Target {0x%016I64X, %d} has timed out.  ES=%d, OS=%d.\n", key.first,
                      key.second, stream.epoch, stream.expected);
        if (mayDrop) {
            SkipMissing(key, stream, now);
        } else {
            ReportNetwork("Ignoring ordering timeout due to -nodrop flag.\n");
            SetDue(patiences, stream.patience, key, now + HalfMinute);
        }
    }
}

// Gives up the messages before the next one that is whole. There is one, or nobody would wait. Of a gap only the first
// is told: whoever sends may make it as wide as it likes.
void FragmentAssembler::SkipMissing(const Key& key, Stream& stream, double now) {
    std::map<uint16_t, Record>& records = stream.records;
    for (auto next = records.find(stream.expected); next == records.end() || !next->second.isWhole;
         next = records.find(stream.expected)) {
        if (next == records.end()) {
            ReportNetwork("Skipping missing blob %d.\n", stream.expected);
            // Jumps to the next stored number, past the end to the smallest: with 65534 expected
            // and only 2 stored, 2 is next.
            next = records.lower_bound(stream.expected);
            stream.expected = (next != records.end() ? next : records.begin())->first;
            continue;
        }
        const BlobID& id = next->second.blob->id;
        uint64_t idBits;
        std::memcpy(&idBits, &id, sizeof(idBits));
        const transport::PartialMessage& partial = next->second.message;
        ReportNetwork(
            "Skipping partial data. Got %d of %d frags, BlobID: 0x%016I64X, Target: 0x%016I64XSender: 0x%016I64X\n",
            partial.Received(), partial.Expected(), idBits, key.first, uint64_t{next->second.blob->recipient});
        records.erase(next);
        stream.expected++;
    }
    // The loop stopped at a whole message with the expected number, so at least one is delivered
    // here and the wait starts anew.
    DeliverExpected(stream);
    SetTimers(key, stream, true, now);
}

}  // namespace online
