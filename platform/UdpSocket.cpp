/*
 * Carries IPv4 datagrams over one non-blocking socket and keeps an eventfd beside it, by which
 * another thread can end a wait. Open makes both descriptors or leaves neither, and the socket's
 * other work needs it first. Addresses and ports are in host byte order for the caller and turn
 * into network order at the system calls. Receive does not block, so a caller that gets Nothing
 * can turn to Wait.
 */
#include "platform/UdpSocket.h"

#include <algorithm>
#include <arpa/inet.h>
#include <ifaddrs.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <utility>

#include "platform/Descriptor.h"
#include "platform/Error.h"

namespace platform {

namespace {

sockaddr_in SystemAddress(const SocketAddress& address) {
    sockaddr_in out{};
    out.sin_family = AF_INET;
    out.sin_port = htons(address.port);
    out.sin_addr.s_addr = htonl(address.host);
    return out;
}

uint32_t HostOf(const sockaddr* address) {
    return ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr);
}

}  // namespace

std::string ToText(const SocketAddress& address) {
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8)
        text += std::to_string(address.host >> shift & 0xFF) + (shift ? "." : ":");
    return text + std::to_string(address.port);
}

bool UdpSocket::Open() {
    Close();
    descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    wakeDescriptor = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
    if (descriptor >= 0 && wakeDescriptor >= 0) return true;
    // This stands before Close, since closing the descriptor that did open may overwrite errno.
    FailWithErrno();
    Close();
    return false;
}

void UdpSocket::Close() {
    // Each descriptor becomes -1 as it is closed, so a second Close, such as the destructor's,
    // does nothing.
    for (int* const each : {&descriptor, &wakeDescriptor}) {
        if (*each >= 0) close(std::exchange(*each, -1));
    }
}

bool UdpSocket::Bind(const SocketAddress& own) {
    const sockaddr_in address = SystemAddress(own);
    return bind(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0 || FailWithErrno();
}

// Asks the system instead of remembering the port, so it gives the one chosen when Bind was given
// port 0.
uint16_t UdpSocket::Port() const {
    sockaddr_in own{};
    socklen_t size = sizeof(own);
    return getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size) == 0 ? ntohs(own.sin_port) : 0;
}

void UdpSocket::EnlargeReceiveBuffer(uint32_t bytes) {
    int granted = 0;  // twice what was asked for: the system counts its own records
    socklen_t size = sizeof(granted);
    getsockopt(descriptor, SOL_SOCKET, SO_RCVBUF, &granted, &size);
    const int wanted = static_cast<int>(bytes);
    // The buffer is not made smaller: with 212992 reported and 100000 wanted, half is 106496 and
    // nothing changes.
    if (granted / 2 < wanted) setsockopt(descriptor, SOL_SOCKET, SO_RCVBUF, &wanted, sizeof(wanted));
}

bool UdpSocket::Send(const SocketAddress& to, std::span<const uint8_t> datagram) {
    const sockaddr_in address = SystemAddress(to);
    const ssize_t sent = Uninterrupted([&] {
        return sendto(descriptor, datagram.data(), datagram.size(), MSG_NOSIGNAL,
                      reinterpret_cast<const sockaddr*>(&address), sizeof(address));
    });
    return sent == static_cast<ssize_t>(datagram.size()) || FailWithErrno();
}

Arrival UdpSocket::Receive(std::span<uint8_t> room, size_t& size, SocketAddress& from) {
    sockaddr_in source{};
    socklen_t sourceSize = sizeof(source);
    const ssize_t got = Uninterrupted([&] {
        return recvfrom(descriptor, room.data(), room.size(), 0, reinterpret_cast<sockaddr*>(&source), &sourceSize);
    });
    if (got < 0) {
        // An empty queue is no error. Here and on Failure, size and from stay as they were; an
        // empty datagram is a Datagram of size 0.
        if (errno == EAGAIN || errno == EWOULDBLOCK) return Arrival::Nothing;
        FailWithErrno();
        return Arrival::Failure;
    }
    size = static_cast<size_t>(got);
    from = {ntohl(source.sin_addr.s_addr), ntohs(source.sin_port)};
    return Arrival::Datagram;
}

void UdpSocket::Wait(uint32_t milliseconds) {
    pollfd waited[] = {{descriptor, POLLIN, 0}, {wakeDescriptor, POLLIN, 0}};
    if (poll(waited, std::size(waited), static_cast<int>(milliseconds)) <= 0 || !waited[1].revents) return;
    // Reading sets the eventfd back to zero, so several Wakes end one Wait, and a Wake that came
    // before the Wait ends it at once. Left unread, it would end the following waits too.
    eventfd_t calls;
    eventfd_read(wakeDescriptor, &calls);
}

void UdpSocket::Wake() {
    eventfd_write(wakeDescriptor, 1);
}

bool ResolveHost(const std::string& name, uint32_t& host) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    addrinfo* found = nullptr;
    if (name.empty() || getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return false;
    host = HostOf(found->ai_addr);
    freeaddrinfo(found);
    return true;
}

std::vector<uint32_t> LocalHosts() {
    std::vector<uint32_t> hosts;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return hosts;
    for (const ifaddrs* each = interfaces; each; each = each->ifa_next) {
        if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET) continue;
        // Comparing the top byte leaves out all of 127.x.x.x, not just 127.0.0.1.
        if (const uint32_t host = HostOf(each->ifa_addr); host >> 24 != LocalHost >> 24) hosts.push_back(host);
    }
    freeifaddrs(interfaces);
    return hosts;
}

}  // namespace platform
