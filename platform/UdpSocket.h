#pragma once

// Datagrams between IPv4 addresses. Whoever speaks by datagrams is handed a DatagramPort: the system's socket, or a
// link that a test plays in its own time.

#include <compare>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace platform {

// Both as numbers: 127.0.0.1 is 0x7F000001.
struct SocketAddress {
    uint32_t host = 0;
    uint16_t port = 0;

    auto operator<=>(const SocketAddress&) const = default;
};

constexpr uint32_t LocalHost = 0x7F000001;

std::string ToText(const SocketAddress& address);  // "127.0.0.1:80"

enum class Arrival : uint8_t { Nothing, Datagram, Failure };

class DatagramPort {
public:
    virtual ~DatagramPort() = default;

    // False when the datagram did not go out. That it went out does not mean that it arrives.
    virtual bool Send(const SocketAddress& to, std::span<const uint8_t> datagram) = 0;
    // Never waits. What is longer than the room is cut.
    virtual Arrival Receive(std::span<uint8_t> room, size_t& size, SocketAddress& from) = 0;
};

class UdpSocket final : public DatagramPort {
public:
    UdpSocket() = default;
    UdpSocket(const UdpSocket&) = delete;
    UdpSocket& operator=(const UdpSocket&) = delete;
    ~UdpSocket() override { Close(); }

    [[nodiscard]] bool Open();
    void Close();
    bool IsOpen() const { return descriptor >= 0; }

    // Host 0 is any of this machine's addresses, port 0 any that is free.
    [[nodiscard]] bool Bind(const SocketAddress& own);
    uint16_t Port() const;  // 0 before Bind
    // Asks for room for so many bytes that wait to be received; the system may grant less.
    void EnlargeReceiveBuffer(uint32_t bytes);

    bool Send(const SocketAddress& to, std::span<const uint8_t> datagram) override;
    Arrival Receive(std::span<uint8_t> room, size_t& size, SocketAddress& from) override;

    // Until something arrived, the time is over or another thread calls Wake.
    void Wait(uint32_t milliseconds);
    void Wake();

private:
    int descriptor = -1;
    int wakeDescriptor = -1;
};

// A dotted address, or a name that the system resolves.
[[nodiscard]] bool ResolveHost(const std::string& name, uint32_t& host);
// This machine's own addresses, without the loopback's.
std::vector<uint32_t> LocalHosts();

}  // namespace platform
