#include "standin/udp/BadLine.h"

#include <algorithm>

#include "platform/Clock.h"

namespace standin {

namespace {

double Now() {
    return static_cast<double>(platform::Counter()) / static_cast<double>(platform::CounterFrequency());
}

}  // namespace

void BadLine::Begin(Way& way, const platform::SocketAddress& other, std::span<const uint8_t> datagram) {
    if (Below(100) < faults.lost) return;
    for (int copies = Below(100) < faults.doubled ? 2 : 1; copies > 0; copies--) {
        const double arrives = Now() + (faults.delay + Below(faults.jitter)) / 1000.0;
        way.emplace(arrives, Datagram{other, {datagram.begin(), datagram.end()}});
    }
}

bool BadLine::Send(const platform::SocketAddress& to, std::span<const uint8_t> datagram) {
    Begin(going, to, datagram);
    return true;
}

// The server asks some hundred times a second, so what is due goes out here as well.
platform::Arrival BadLine::Receive(std::span<uint8_t> room, size_t& size, platform::SocketAddress& from) {
    for (; !going.empty() && going.begin()->first <= Now(); going.erase(going.begin()))
        (void)port->Send(going.begin()->second.other, going.begin()->second.bytes);
    while (port->Receive(room, size, from) == platform::Arrival::Datagram)
        Begin(coming, from, room.first(size));
    if (coming.empty() || coming.begin()->first > Now()) return platform::Arrival::Nothing;
    const Datagram arrived = std::move(coming.extract(coming.begin()).mapped());
    size = std::min(arrived.bytes.size(), room.size());
    std::ranges::copy_n(arrived.bytes.begin(), static_cast<std::ptrdiff_t>(size), room.begin());
    from = arrived.other;
    return platform::Arrival::Datagram;
}

}  // namespace standin
