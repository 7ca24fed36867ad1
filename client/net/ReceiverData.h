#pragma once

// The received messages of one queue, from the oldest on. The packet controller fills it, and its reader empties it
// once a frame.

#include <deque>

#include "client/net/NetBlob.h"

class ReceiverData {
public:
    void Append(RefHandle<NetBlob> blob) { blobs.push_back(std::move(blob)); }
    // Null when there is none left.
    RefHandle<NetBlob> TakeFirst() {
        if (blobs.empty()) return {};
        RefHandle<NetBlob> first = std::move(blobs.front());
        blobs.pop_front();
        return first;
    }
    void Clear() { blobs.clear(); }

private:
    std::deque<RefHandle<NetBlob>> blobs;
};
