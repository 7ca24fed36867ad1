#pragma once

// Connections that other programs open to this one. Nothing waits but Wait.

#include <cstdint>
#include <memory>
#include <string>

namespace platform {

class TcpConnection {
public:
    explicit TcpConnection(int acceptedDescriptor) : descriptor(acceptedDescriptor) {}
    TcpConnection(const TcpConnection&) = delete;
    TcpConnection& operator=(const TcpConnection&) = delete;
    ~TcpConnection();

    // Appends what came, but hardly more than so many bytes. False when the other end is gone.
    [[nodiscard]] bool Receive(std::string& in, size_t most);
    // Takes away what went, which may be a part.
    [[nodiscard]] bool Send(std::string& out);

private:
    const int descriptor;
};

class TcpServer {
public:
    TcpServer() = default;
    TcpServer(const TcpServer&) = delete;
    TcpServer& operator=(const TcpServer&) = delete;
    ~TcpServer() { Close(); }

    // At the given port of all this machine's addresses, or of the loopback's alone; 0 is any port that is free.
    [[nodiscard]] bool Open(uint16_t port, bool isLocal = false);
    void Close();  // accepted connections stay
    uint16_t Port() const;
    std::unique_ptr<TcpConnection> Accept();  // null when nobody waits
    // Until something happens at any of the connections, or the time is over.
    void Wait(uint32_t milliseconds) const;

private:
    int listener = -1;
    int events = -1;
};

}  // namespace platform
