/*
 * Accepts TCP connections and moves bytes without blocking, while one epoll instance watches the
 * listener and all accepted sockets. Wait tells that something changed but not where, so after it
 * the caller tries Accept and its connections in turn. Changes are reported once, so input left
 * unread brings no new wake by itself.
 */
#include "platform/TcpServer.h"

#include <cerrno>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

#include "platform/Error.h"

namespace platform {

namespace {

// Edge-triggered, because a socket that can be written to would otherwise end every Wait at once.
bool Watch(int events, int descriptor) {
    epoll_event event{.events = EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET, .data = {}};
    return epoll_ctl(events, EPOLL_CTL_ADD, descriptor, &event) == 0;
}

}  // namespace

TcpConnection::~TcpConnection() {
    close(descriptor);
}

// The limit is checked between reads: with `most` 20000, two full reads may append 32768 bytes.
// True may therefore mean that more is waiting.
bool TcpConnection::Receive(std::string& in, size_t most) {
    char room[16384];
    for (const size_t before = in.size(); in.size() - before < most;) {
        const ssize_t size = recv(descriptor, room, sizeof(room), 0);
        if (size < 0) return errno == EAGAIN || errno == EINTR;
        // Zero bytes mean that the other end has finished sending; what came before stays in `in`.
        if (size == 0) return false;
        in.append(room, static_cast<size_t>(size));
    }
    return true;
}

bool TcpConnection::Send(std::string& out) {
    size_t sent = 0;
    while (sent < out.size()) {
        // Without the flag, writing to a closed connection would raise SIGPIPE, which ends the
        // process by default.
        const ssize_t size = send(descriptor, out.data() + sent, out.size() - sent, MSG_NOSIGNAL);
        if (size < 0 && errno != EAGAIN && errno != EINTR) return false;
        if (size < 0) break;
        sent += static_cast<size_t>(size);
    }
    out.erase(0, sent);
    return true;
}

void TcpServer::Close() {
    // The -1 makes a second Close harmless, as when the destructor follows.
    if (listener >= 0) close(std::exchange(listener, -1));
    if (events >= 0) close(std::exchange(events, -1));
}

bool TcpServer::Open(uint16_t port, bool isLocal) {
    listener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    events = epoll_create1(EPOLL_CLOEXEC);
    const int on = 1;
    // Lets a restarted server bind its port while old connections still linger in the system.
    setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(isLocal ? INADDR_LOOPBACK : INADDR_ANY);
    const bool isBound = bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0;
    return (isBound && listen(listener, SOMAXCONN) == 0 && Watch(events, listener)) || FailWithErrno();
}

// Asks the system, so it also tells the port chosen when Open was given 0.
uint16_t TcpServer::Port() const {
    sockaddr_in address{};
    socklen_t size = sizeof(address);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}

std::unique_ptr<TcpConnection> TcpServer::Accept() {
    const int descriptor = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (descriptor < 0) return {};
    const int on = 1;
    // Small messages go out at once instead of being gathered.
    setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
    Watch(events, descriptor);
    return std::make_unique<TcpConnection>(descriptor);
}

void TcpServer::Wait(uint32_t milliseconds) const {
    // One slot is enough, since its content is not used.
    epoll_event event;
    epoll_wait(events, &event, 1, static_cast<int>(milliseconds));
}

}  // namespace platform
