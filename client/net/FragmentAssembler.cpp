/*
 * Collects fragments by message id and hands out a NetBlob once the last missing one has come.
 * Stale ordered fragments are turned away before they can touch a partial message.
 */
#include "client/net/FragmentAssembler.h"

using namespace blob_id;

RefHandle<NetBlob> FragmentAssembler::ReceiveAddFragment(const BlobFragHeader& header, std::span<const uint8_t> data,
                                                         uint16_t sender, double now) {
    const bool isOrdered = IsOrderedBlob(header.blobId);
    if (isOrdered && !seen.Note(header.blobId, now)) return {};

    const auto finish = [&](std::vector<uint8_t> bytes) {
        RefHandle<NetBlob> blob = MakeRef<NetBlob>(std::move(bytes), header.queueId, header.blobId);
        blob->Complete(sender);
        return blob;
    };
    // The key leaves out sequence and kind, so two versions of an ordered message meet in one
    // entry: sequence 6 replaces an unfinished 5, and a late 5 is dropped.
    const BlobID key = isOrdered ? BlobOrderKey(header.blobId) : header.blobId;
    auto found = partials.find(key);
    if (found != partials.end() && found->second.id != header.blobId) {
        if (!IsNewerBlob(header.blobId, found->second.id)) return {};
        partials.erase(found);
        found = partials.end();
    }
    if (found == partials.end()) {
        if (header.count == 1 && header.index == 0) return finish({data.begin(), data.end()});
        found =
            partials.emplace(key, Partial{header.blobId, header.queueId, {header.count, NetBlob::FragmentSize}}).first;
    }
    Partial& partial = found->second;
    if (partial.queueId != header.queueId || !partial.message.Add(header.index, header.count, data) ||
        !partial.message.IsComplete()) {
        // A refused first fragment must not leave an empty entry behind.
        if (partial.message.Received() == 0) partials.erase(found);
        return {};
    }
    std::vector<uint8_t> whole = partial.message.Take();
    partials.erase(found);
    return finish(std::move(whole));
}
