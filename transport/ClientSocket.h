#pragma once

// How a client finds its server and opens its own end.

#include <functional>
#include <optional>
#include <string>

#include "platform/UdpSocket.h"

namespace transport {

// Where the client's own end lies.
struct SocketBinding {
    std::string addressMask;   // "10.1.0.0/16": chooses among this machine's addresses; empty for any
    bool searchesPort = true;  // for a free one, in the place of `port`
    uint16_t port = 0;
};

enum class SocketFault : uint8_t { None, BadServerAddress, CantSocket, CantBind };

// "host", "host:port"; what stands behind a comma does not count. `port` is taken where none is named, `portForZero`
// where it is 0 or no number.
SocketFault FindServer(const std::string& text, uint16_t port, uint16_t portForZero, platform::SocketAddress& server);
SocketFault OpenClientSocket(platform::UdpSocket& socket, const SocketBinding& binding);

// An address and the part of it that counts.
struct AddressMask {
    uint32_t address = 0;
    uint32_t mask = 0;

    bool Matches(uint32_t host) const { return (host & mask) == address; }
};
// The mask behind the slash is a length or an address itself.
std::optional<AddressMask> ParseAddressMask(const std::string& text);
// One to four numbers; missing ones at the end are 0.
std::optional<uint32_t> ParseDottedQuad(std::string_view text);

// Tries the ports that a client with this address may have, until `bind` takes one.
bool SearchPort(uint32_t host, const std::function<bool(uint16_t port)>& bind);

}  // namespace transport
