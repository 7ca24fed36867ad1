// The packets of the online libraries.

#include <cstdio>

#include "online/net/BlobFragment.h"
#include "tools/show/transport/PacketRelay.h"

namespace {

void Print(std::span<const uint8_t> fragment) {
    online::BlobFragHeader header;
    header.Read(fragment);
    // The index counts from zero: index 0 of 3 is told as part 1 of 3.
    std::printf("    message %d/%d of stream %04x to %016llx, part %u of %u, %u bytes\n", header.id.epoch,
                header.id.sequence, header.id.stream, static_cast<unsigned long long>(header.target), header.index + 1,
                header.count, header.size);
}

// RelayPackets does the work; this verb hands it the dialect of these libraries and the printer
// for their fragments.
const Verb packets("onlinepackets", "PORT SERVER: the same for the log-in, patch and chat libraries",
                   [](Verb::Arguments arguments) { return RelayPackets(arguments, online::OnlineDialect, Print); });

}  // namespace
