#pragma once

// Puts the messages of one peer together again. Of ordered messages only the newest is built, and what is older than
// one that was seen lately is dropped.

#include <unordered_map>

#include "client/net/BlobFragment.h"
#include "client/net/NewestBlobs.h"
#include "transport/PartialMessage.h"

class FragmentAssembler {
public:
    // The message that became whole with this fragment; null when none did. Each fragment comes once.
    RefHandle<NetBlob> ReceiveAddFragment(const BlobFragHeader& header, std::span<const uint8_t> data, uint16_t sender,
                                          double now);

private:
    struct Partial {
        blob_id::BlobID id;
        uint16_t queueId;
        transport::PartialMessage message;
    };

    std::unordered_map<blob_id::BlobID, Partial> partials;  // by their ids, ordered ones by their keys
    NewestBlobs seen{5};
};
