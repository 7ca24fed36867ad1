/*
 * Turns the texts that name a server or a local address into numbers, and opens the client's UDP
 * socket with them. OpenClientSocket picks the own address by the mask, then binds either the
 * given port or the first free one that SearchPort finds. Text that cannot be read gives an empty
 * optional, and a mask of that kind merely leaves the choice of address open.
 */
#include "transport/ClientSocket.h"

#include <algorithm>
#include <charconv>

#include "platform/Number.h"

namespace transport {

namespace {

constexpr uint32_t ReceiveBuffer = 131072;

template <class Number>
std::optional<Number> ReadNumber(std::string_view text, Number most) {
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text has to be digits: an empty one, "25x" and a number too large for the type all
    // fail.
    if (error != std::errc() || end != text.data() + text.size() || number > most) return {};
    return number;
}

}  // namespace

SocketFault FindServer(const std::string& text, uint16_t port, uint16_t portForZero, platform::SocketAddress& server) {
    // Only the first entry of a list with commas is used.
    const std::string first = text.substr(0, text.find(','));
    const size_t colon = first.find(':');
    server.port = port;
    if (colon != std::string::npos) {
        server.port = static_cast<uint16_t>(platform::ParseUInt32(first.c_str() + colon + 1, 0));
        if (server.port == 0) server.port = portForZero;
    }
    // Without a colon this is the whole entry, as substr takes npos for the rest.
    return platform::ResolveHost(first.substr(0, colon), server.host) ? SocketFault::None
                                                                      : SocketFault::BadServerAddress;
}

SocketFault OpenClientSocket(platform::UdpSocket& socket, const SocketBinding& binding) {
    if (!socket.Open()) return SocketFault::CantSocket;
    const std::vector<uint32_t> hosts = platform::LocalHosts();
    uint32_t own = 0;  // any
    if (const auto mask = ParseAddressMask(binding.addressMask)) {
        const auto found = std::ranges::find_if(hosts, [&](uint32_t host) { return mask->Matches(host); });
        // If no local address matches, the socket is bound to any.
        if (found != hosts.end()) own = *found;
    }
    const auto bind = [&](uint16_t port) { return socket.Bind({own, port}); };
    const bool isBound =
        binding.searchesPort ? SearchPort(hosts.empty() ? 0 : hosts.front(), bind) : bind(binding.port);
    if (!isBound) return SocketFault::CantBind;
    socket.EnlargeReceiveBuffer(ReceiveBuffer);
    return SocketFault::None;
}

std::optional<uint32_t> ParseDottedQuad(std::string_view text) {
    uint32_t address = 0;
    for (int shift = 24; shift >= 0; shift -= 8) {
        const size_t dot = text.find('.');
        const auto number = ReadNumber<uint32_t>(text.substr(0, dot), 255);
        if (!number) return {};
        address |= *number << shift;
        // Fewer than four parts are allowed and fill from the top: "1.2" gives 0x01020000. A fifth
        // part ends the loop without an answer, and a dot at the end fails on the empty part
        // behind it.
        if (dot == std::string_view::npos) return address;
        text.remove_prefix(dot + 1);
    }
    return {};
}

std::optional<AddressMask> ParseAddressMask(const std::string& text) {
    const size_t slash = text.find('/');
    // Three dots are required here, so the short forms of ParseDottedQuad count only for the mask.
    if (slash == std::string::npos || std::count(text.begin(), text.begin() + static_cast<ptrdiff_t>(slash), '.') != 3)
        return {};
    const std::string_view behind = std::string_view(text).substr(slash + 1);
    const auto address = ParseDottedQuad(std::string_view(text).substr(0, slash));
    if (!address) return {};
    if (behind.find('.') != std::string_view::npos) {
        const auto mask = ParseDottedQuad(behind);
        return mask ? std::optional(AddressMask{*address, *mask}) : std::nullopt;
    }
    const auto length = ReadNumber<uint32_t>(behind, 32);
    if (!length) return {};
    // 24 gives 0xFFFFFF00. Zero stands apart because a shift by all 32 bits is undefined.
    return AddressMask{*address, *length == 0 ? 0 : ~uint32_t{0} << (32 - *length)};
}

bool SearchPort(uint32_t host, const std::function<bool(uint16_t port)>& bind) {
    constexpr uint32_t Spread = 64007;
    constexpr uint16_t Step = 256, FirstFree = 1024;
    const auto start = static_cast<uint16_t>(host % Spread);
    // The port wraps at 65536, a multiple of the step, so the search comes back to `start` and
    // ends; `start` itself is not tried. Host 0 passes over 256, 512 and 768, then tries 1024 and
    // so on up to 65280.
    for (auto port = static_cast<uint16_t>(start + Step); port != start; port = static_cast<uint16_t>(port + Step)) {
        if (port >= FirstFree && bind(port)) return true;
    }
    return false;
}

}  // namespace transport
