// The packets of the game connection.

#include <cstdio>
#include <cstring>

#include "client/net/BlobFragment.h"
#include "tools/show/transport/PacketRelay.h"

namespace {

void Print(std::span<const uint8_t> fragment) {
    BlobFragHeader header;
    std::memcpy(&header, fragment.data(), sizeof(header));
    std::printf("    message %016llx to queue %d, part %d of %d, %zu bytes\n",
                static_cast<unsigned long long>(header.blobId), header.queueId, header.index + 1, header.count,
                header.size - sizeof(header));
}

const Verb packets("packets", "PORT SERVER: what a client that connects to PORT and the server say to each other",
                   [](Verb::Arguments arguments) { return RelayPackets(arguments, GameDialect, Print); });

}  // namespace
