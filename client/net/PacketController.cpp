#include "client/net/PacketController.h"

bool PacketController::RegisterReceiver(uint16_t queueId, ReceiverData& receiver) {
    if (queueId == 0 || queueId > queue_id::Last) return false;
    receivers[queueId] = &receiver;
    return true;
}

void PacketController::Deliver(RefHandle<NetBlob> blob) {
    const uint16_t queueId = blob->GetQueueID();
    if (queueId <= queue_id::Last && receivers[queueId]) receivers[queueId]->Append(std::move(blob));
}

void PacketController::Service() {}
