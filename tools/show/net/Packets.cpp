// The packets of the game connection, and what the server's game messages in them say.

#include <cstdio>
#include <cstring>
#include <map>

#include "client/net/BlobFragment.h"
#include "tools/show/gluemessages/MessageFields.h"
#include "tools/show/transport/PacketRelay.h"

namespace {

// Tells the header of each fragment that the relay passes on, and joins those of the Glue queue
// into whole messages. Messages whose id the table knows are printed and, if a recording was asked
// for, written to it as hex. ShowPackets opens that file before the relay starts, and Print keeps
// unfinished messages between its calls.
std::FILE* recording = nullptr;

// What came of one that is not whole yet.
struct Part {
    std::vector<uint8_t> bytes;
    std::vector<bool> isHere;
};

void PrintWhole(std::span<const uint8_t> message) {
    static const GlueMessageTable table;
    uint32_t id = 0;
    PackCursor cursor = PackCursor::ToUnPack(message);
    if (!PackUInt32(cursor, id) || !table.Find(id)) return;  // the client's own
    PrintMessage(table, message);
    if (!recording) return;
    std::fprintf(recording, "recorded [ \"");
    for (const uint8_t byte : message)
        std::fprintf(recording, "%02x", byte);
    std::fprintf(recording, "\" ]\n");
    // What has come so far is then in the file even if the relay is stopped from outside.
    std::fflush(recording);
}

void Print(std::span<const uint8_t> fragment) {
    BlobFragHeader header;
    std::memcpy(&header, fragment.data(), sizeof(header));
    std::printf("    message %016llx to queue %d, part %d of %d, %zu bytes\n",
                static_cast<unsigned long long>(header.blobId), header.queueId, header.index + 1, header.count,
                header.size - sizeof(header));
    if (header.queueId != queue_id::Glue || header.index >= header.count) return;

    static std::map<blob_id::BlobID, Part> parts;
    Part& part = parts[header.blobId];
    part.isHere.resize(header.count);
    // A part that comes twice is counted and copied once.
    if (part.isHere[header.index]) return;
    part.isHere[header.index] = true;
    const auto data = fragment.subspan(sizeof(header), header.size - sizeof(header));
    // The place follows from the index alone, so parts may come in any order, and the bytes grow
    // to the farthest end seen so far.
    const size_t begin = size_t{header.index} * NetBlob::FragmentSize;
    part.bytes.resize(std::max(part.bytes.size(), begin + data.size()));
    std::ranges::copy(data, part.bytes.begin() + static_cast<ptrdiff_t>(begin));
    if (std::ranges::count(part.isHere, false) > 0) return;
    PrintWhole(part.bytes);
    parts.erase(header.blobId);
}

int ShowPackets(Verb::Arguments arguments) {
    if (arguments.size() < 2 || arguments.size() > 3) return Verb::Misused;
    if (arguments.size() == 3) {
        recording = std::fopen(arguments[2], "w");
        if (!recording) return std::fprintf(stderr, "%s cannot be written\n", arguments[2]), 1;
    }
    return RelayPackets(arguments.first(2), GameDialect, Print);
}

const Verb packets("packets",
                   "PORT SERVER [RECORDING]: what a client that connects to PORT and the server say to each other",
                   ShowPackets);

}  // namespace
