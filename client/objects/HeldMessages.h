#pragma once

// The server's messages about objects that are not there yet, or not the ones that are meant: an id can have a
// successor. They wait in the order in which they came, each object's by themselves. There is an end to how many can:
// what comes then is lost, and the log says so.

#include <map>
#include <optional>
#include <vector>

#include "client/net/NetBlob.h"
#include "client/objects/UpdateTimeHeap.h"

class HeldMessages {
public:
    // Without a stamp it is for whoever comes.
    struct Message {
        RefHandle<NetBlob> blob;
        std::optional<uint16_t> instanceStamp;
    };
    using Messages = std::vector<Message>;

    void Hold(InstanceID id, Message message, double now);
    // They are the caller's then.
    Messages Take(InstanceID id);
    // All that are not for a successor of the object with that stamp.
    void Discard(InstanceID id, uint16_t instanceStamp);
    void Clear();

    // Objects whose last message has waited for too long, in the order of their ids. Their messages must be taken, or
    // wait anew.
    const std::vector<InstanceID>& FindStale(double now);
    void WaitAnew(InstanceID id, double now) { times.Set(id, now); }
    // Whether the server is to tell of the object again.
    bool IsMissed(InstanceID id) const;

private:
    struct Waiting {
        Messages messages;
        bool isMissed = false;
    };

    std::map<InstanceID, Waiting> waiting;
    UpdateTimeHeap times;  // of the last message
    std::vector<InstanceID> stale;
    size_t bytes = 0;  // of all messages
    bool hasLost = false;
};
