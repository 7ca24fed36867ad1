/*
 * Prepares a message for sending and packs it. EncryptAndSend picks the server by queue, gives the
 * message an id, enciphers it if its queue demands that, and hands it to the packet controller.
 */
#include "client/net/NetBlob.h"

#include "client/net/ClientNet.h"
#include "client/net/PacketController.h"
#include "core/PackFields.h"

bool NetBlob::EncryptAndSend() {
    constexpr uint32_t UsualPriority = 5;
    PacketController* const packets = PacketController::Get();
    if (!packets) return false;
    ClientNet& net = packets->GetNet();
    const bool isForCharacters =
        queueId == queue_id::Chat || queueId == queue_id::Data || queueId == queue_id::SecretCharacter;
    const uint16_t recipient = isForCharacters ? net.ServerB() : net.ServerA();
    // All refusals that depend on the connection or the size come before the id and the cipher, so
    // a refused message uses up no sequence number and its data stays readable.
    if (net.ServerA() == 0 || !net.FindPeer(recipient) || FragmentCount() > MostFragments) return false;

    if (id == 0) {
        const bool isAboutObjects = queueId == queue_id::ObjectGlue || queueId == queue_id::SecretObjectGlue;
        const uint32_t kind = isAboutObjects ? 0x01000000 : queueId == queue_id::Data ? 0x23000000 : 0x03000000;
        id = blob_id::MakeBlobID(kind, net.NextSequence(queueId), packets->NextBlobStamp());
    }
    // The data is enciphered in place, so from here on GetData no longer gives the plain bytes.
    if (queueId >= queue_id::SecretGlue) net.GetSessionKey().Apply(data);
    state = State::Queued;
    priority = UsualPriority;
    return packets->SendBlob(RefHandle<NetBlob>::Share(this), recipient);
}

void NetBlob::Complete(uint16_t from) {
    state = State::Complete;
    sender = from;
}

// A header of fixed size, then the data.
bool NetBlob::Serialize(PackCursor& cursor) {
    auto length = static_cast<uint32_t>(data.size());
    // Only a complete message reports its fragments as received: 449 bytes make two, so the count
    // is 2 then and 0 in other states.
    uint32_t count = FragmentCount(), received = state == State::Complete ? count : 0;
    return PackFields(cursor, id, state, length, sender, queueId, priority, received, count, id) &&
           PackElements(cursor, data, length);
}
