/*
 * Passes messages between the connection and the queues. The constructor makes the controller the
 * connection's receiver and the current one, so the connection must outlive it. Arrivals go by
 * queue id to a registered ReceiverData; departures join the flow of the addressed peer.
 */
#include "client/net/PacketController.h"

#include "client/net/ClientNet.h"

PacketController::PacketController(ClientNet& clientNet)
    : net(clientNet),
      sendCalls(NetCounter::Named(0, "Net - PacketController::SendBlob calls",
                                  "Number of NetBlobs that have passed through PacketController::SendBlob.")) {
    net.SetReceiver(this);
    current = this;
}

PacketController::~PacketController() {
    net.SetReceiver(nullptr);
    // A controller made later may have become current by now, and it must stay so.
    if (current == this) current = nullptr;
}

bool PacketController::RegisterReceiver(uint16_t queueId, ReceiverData& receiver) {
    if (queueId == 0 || queueId > queue_id::Last) return false;
    receivers[queueId] = &receiver;
    return true;
}

void PacketController::Deliver(RefHandle<NetBlob> blob) {
    const uint16_t queueId = blob->GetQueueID();
    // The range is checked before the id serves as an index, since the array ends at Last.
    if (queueId <= queue_id::Last && receivers[queueId]) receivers[queueId]->Append(std::move(blob));
}

void PacketController::Service() {
    net.Send();
}

bool PacketController::SendBlob(RefHandle<NetBlob> blob, uint16_t recipient) {
    sendCalls->Add(1);
    transport::Peer* const peer = net.FindPeer(recipient);
    if (!peer || blob->FragmentCount() > NetBlob::MostFragments) return false;
    // Past Connected the message is dropped, yet the caller hears success.
    if (peer->state > transport::PeerState::Connected) return true;
    static_cast<BlobFlow&>(*peer->messages).Enqueue(std::move(blob));
    peer->isDue = true;
    return true;
}

uint64_t PacketController::NextBlobStamp() {
    return stamp++;
}
