#pragma once

// A port at the end of a bad line, on which packets take their time, overtake one another, get lost and come twice,
// both ways.

#include <map>
#include <memory>
#include <random>
#include <vector>

#include "platform/UdpSocket.h"

namespace standin {

class BadLine final : public platform::DatagramPort {
public:
    struct Faults {
        int delay = 0, jitter = 0;  // milliseconds
        int lost = 0, doubled = 0;  // of a hundred
    };

    BadLine(std::unique_ptr<platform::DatagramPort> goodPort, const Faults& told)
        : port(std::move(goodPort)), faults(told) {}

    bool Send(const platform::SocketAddress& to, std::span<const uint8_t> datagram) override;
    platform::Arrival Receive(std::span<uint8_t> room, size_t& size, platform::SocketAddress& from) override;

private:
    struct Datagram {
        platform::SocketAddress other;
        std::vector<uint8_t> bytes;
    };
    using Way = std::multimap<double, Datagram>;  // by when they arrive

    void Begin(Way& way, const platform::SocketAddress& other, std::span<const uint8_t> datagram);
    int Below(int limit) { return limit > 0 ? static_cast<int>(numbers() % static_cast<uint32_t>(limit)) : 0; }

    const std::unique_ptr<platform::DatagramPort> port;
    const Faults faults;
    Way going, coming;
    std::minstd_rand numbers{1};
};

}  // namespace standin
