#include "standin/online/OnlineServer.h"

#include <algorithm>

#include "transport/Constants.h"

namespace standin {

namespace {

// The hash by which the online libraries know an error's name.
constexpr uint32_t VersionMismatch = 0x00A7E948;

}  // namespace

// A suffix may follow the version's number.
uint32_t OnlineServer::OnLogin(Session&, std::span<const uint8_t> version, Reader) {
    constexpr std::string_view Known = transport::OnlineVersion;
    const bool isKnown = version.size() >= Known.size() && std::equal(Known.begin(), Known.end(), version.begin());
    return isKnown ? 0 : VersionMismatch;
}

void OnlineServer::OnConnected(Session& client) {
    client.Send(kind::RecipientRole, Writer().Put(++switches).bytes);
}

}  // namespace standin
