#pragma once

// The newest of ordered messages, for each key that was met lately.

#include <unordered_map>

#include "client/net/BlobID.h"

class NewestBlobs {
public:
    // A key that nobody met for so many seconds is forgotten.
    explicit NewestBlobs(double seconds) : memory(seconds) {}

    // False when a newer one of its key is known.
    bool Note(blob_id::BlobID id, double now) {
        if (now - lastPurge >= memory) {
            std::erase_if(newest, [&](const auto& each) { return now - each.second.when > memory; });
            lastPurge = now;
        }
        const auto [entry, isNew] = newest.try_emplace(blob_id::BlobOrderKey(id), Met{id, now});
        if (isNew || entry->second.id == id) return true;
        if (!blob_id::IsNewerBlob(id, entry->second.id)) return false;
        entry->second = {id, now};
        return true;
    }
    bool KnowsNewer(blob_id::BlobID id) const {
        const auto entry = newest.find(blob_id::BlobOrderKey(id));
        return entry != newest.end() && blob_id::IsNewerBlob(entry->second.id, id);
    }

private:
    struct Met {
        blob_id::BlobID id;
        double when;
    };

    const double memory;
    double lastPurge = 0;
    std::unordered_map<blob_id::BlobID, Met> newest;
};
