#include "client/net/ClientNet.h"

#include "core/StringHash.h"

namespace {

constexpr uint32_t ErrorTexts = 0x40000005;
constexpr NetErrorRecord ConnectionFailed{StringHash("ID_ConnectionError_Generic"), ErrorTexts};

}  // namespace

NetErrorRecord ClientNet::Connect(uint16_t, const wpstring&, std::unique_ptr<NetAuthenticator>, const LocalBinding&) {
    return ConnectionFailed;  // connections are not made yet
}

void ClientNet::Tick() {}

void ClientNet::DisconnectAll() {}
