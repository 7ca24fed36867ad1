/*
 * Queues copies of outgoing datagrams and moves them in Pump, which first sends the queue to the
 * engine and then hands what has arrived to the client. A client that sends from within
 * HandleMessage fills the queue again, so that datagram leaves with the next Pump. Nothing moves
 * before a port is open, and datagrams from addresses other than the engine's are dropped.
 */
#include "talkclient/ChatNetwork.h"

#include <cstring>

#include "online/OrvelleLog.h"
#include "platform/Error.h"
#include "transport/ClientSocket.h"

namespace online {

namespace {

// The constant false lets a caller log and fail in one expression.
template <class... Arguments>
bool Fail(const char* format, const Arguments&... arguments) {
    OrvelleLog::Report({1, DefaultChannel}, format, arguments...);
    return false;
}

}  // namespace

bool ChatNetwork::SetEngineAddress(const char* text, uint16_t enginePort) {
    constexpr uint32_t Everybody = 0xFFFFFFFF;
    const std::optional<uint32_t> host = transport::ParseDottedQuad(text);
    // Set even when the text is refused; host 0 then stands for one that cannot be parsed.
    engine = {host.value_or(0), enginePort};
    return (host && *host != Everybody) || Fail("Invalid engine net address passed to IChatNetwork: %s", text);
}

bool ChatNetwork::Open() {
    auto socket = std::make_unique<platform::UdpSocket>();
    if (!socket->Open()) return Fail("Cannot create chat socket: %ld", static_cast<int32_t>(platform::LastError()));
    Open(std::move(socket));
    return true;
}

// What no reader takes is not sent.
Result ChatNetwork::Send(uint32_t length, const uint8_t* bytes) {
    SmartBuffer datagram;
    if (length > LongestDatagram) return InvalidArgument;
    if (!datagram.Resize(length)) return OutOfMemory;
    if (length > 0) std::memcpy(datagram.Data(), bytes, length);
    return queue.Push(std::move(datagram)) ? Ok : OutOfMemory;
}

Result ChatNetwork::Pump() {
    // Receiving runs even when sending has failed, so arrivals do not wait for a working send.
    const bool isSent = port && SendQueued(), isReceived = port && ReceiveWaiting();
    return isSent && isReceived ? Ok : Failure;
}

bool ChatNetwork::SendQueued() {
    for (SmartBuffer datagram; queue.Pop(datagram);) {
        // The failed datagram has already left the queue; those behind it stay for the next Pump.
        if (!port->Send(engine, {reinterpret_cast<const uint8_t*>(datagram.Data()), datagram.Size()})) return false;
    }
    return true;
}

// A flood ends the pass, too; the rest waits for the next one.
bool ChatNetwork::ReceiveWaiting() {
    constexpr uint32_t MostAtOnce = 1000;
    size_t size = 0;
    platform::SocketAddress from;
    for (uint32_t count = 0; count < MostAtOnce; count++) {
        const platform::Arrival arrival = port->Receive(room, size, from);
        if (arrival == platform::Arrival::Nothing) break;
        const bool isFaulty = arrival == platform::Arrival::Failure;
        // Strangers' datagrams count towards the 1000 as well, so a stream of them cannot prolong
        // the pass.
        if (!isFaulty && from != engine) continue;
        if (isFaulty || size > LongestDatagram) {
            const auto error = isFaulty ? platform::LastError() : platform::Error::MoreData;
            return Fail("Error reading data from chat engine: %ld", static_cast<int32_t>(error));
        }
        client.HandleMessage(static_cast<uint32_t>(size), room.data());
    }
    return true;
}

}  // namespace online
