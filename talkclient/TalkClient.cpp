/*
 * Turns the host's requests into datagrams and pairs the engine's replies with them by number.
 * SubmitRequest enters a request in the table and sends it; from there it ends through Complete,
 * by a reply in HandleMessage, by age in Update or by LetGo, while a failed send takes it out
 * again. The network and the sinks may call back or release the client, so local references hold
 * whichever of them is being called, and the entry points hold the client too.
 */
#include "talkclient/TalkClient.h"

#include "online/HighResClock.h"
#include "online/Startup.h"
#include "talkclient/ChatNetwork.h"
#include "talkclient/StoragePool.h"

namespace online {

namespace {

// Bytes that somebody else keeps as long as they are looked at.
SmartBuffer View(const uint8_t* bytes, uint32_t length) {
    return SmartBuffer::WrapExternal(const_cast<uint8_t*>(bytes), length);
}

}  // namespace

bool TalkClient::Create(void** out, bool isHostReporting, uint32_t debugFlagsToClear) {
    StartGlobalClock();
    // Makes the pool the buffers' source before there is a client to use them.
    StoragePool::Get();
    const Ref client(new TalkClient);
    // QueryInterface gives the host its own reference; the local one ends here, and with it a
    // client whose start failed.
    return client && (isHostReporting || StartDebugging(debugFlagsToClear)) &&
           client->QueryInterface(ITalkClient::Id, out) == Ok;
}

Result TalkClient::Initialize(IChatNetwork* chatNetwork, ITalkEventSink* events, ITalkResultSink* results,
                              const char16_t* engineText) {
    // A null sink leaves the one held before, so a later call may supply what was missing.
    if (events) eventSink = Ref<ITalkEventSink>::Share(events);
    if (results) resultSink = Ref<ITalkResultSink>::Share(results);
    if (chatNetwork) {
        network = Ref<IChatNetwork>::Share(chatNetwork);
    } else if (const Ref own(new ChatNetwork(*this)); own) {
        (void)own->SetEngineAddress("", 0);
        (void)own->Open();
        // A null network, unlike a null sink, replaces what was held. The new one points back by a
        // plain reference, so the two do not keep each other alive.
        network = own;
    }
    SetName(engineText);
    return network && eventSink && resultSink ? Ok : Unexpected;
}

Result TalkClient::Shutdown() {
    const Ref self = Ref<TalkClient>::Share(this);
    LetGo();
    return Ok;
}

// Without a network nothing new can be asked while the rest ends.
void TalkClient::LetGo() {
    network = {};
    // First is read anew each time, since the sink may change the table from within Complete. The
    // result sink has to outlast this loop.
    while (const PendingRequest* const first = pending.First())
        Complete(first->key, Aborted);
    eventSink = {};
    resultSink = {};
}

Result TalkClient::Update() {
    const Ref self = Ref<TalkClient>::Share(this);
    PublishGlobalTime();
    const Ref<IChatNetwork> used = network;
    const Result result = used ? used->Pump() : Unexpected;
    // After Pump, so that a reply that has just arrived counts before its request can expire. It
    // runs even when Pump fails or there is no network.
    ExpireRequests();
    return result;
}

Result TalkClient::SetTime(double seconds) {
    constexpr double Least = 1e-9;
    std::atomic<double>& offset = GetGlobalClock().offset;
    double before = offset;
    // At 10, a call for 12 adds 2 to the shared offset, and one for 9 adds nothing. When another
    // thread changes the offset in between, the exchange fails, `before` is reloaded and the
    // distance is measured again.
    for (double ahead; (ahead = seconds - GlobalNow()) > Least;) {
        if (offset.compare_exchange_weak(before, before + ahead)) break;
    }
    return Ok;
}

Result TalkClient::SetName(const char16_t* newName) {
    name.Assign(newName);
    return Ok;
}

// --- requests ---

Result TalkClient::SendRequest(uint32_t, uint32_t, uintptr_t context1, uintptr_t context2, uint32_t payloadLength,
                               const uint8_t* payload) {
    return SubmitRequest({.kind = TalkKind::Plain}, context1, context2, payloadLength, payload);
}

Result TalkClient::SendRequestEx(int32_t value, const char16_t* text, uintptr_t context1, uintptr_t context2,
                                 uint32_t payloadLength, const uint8_t* payload) {
    return SubmitRequest({.kind = TalkKind::Extended, .value = value, .text = text}, context1, context2, payloadLength,
                         payload);
}

Result TalkClient::SubmitRequest(TalkRequest request, uintptr_t context1, uintptr_t context2, uint32_t payloadLength,
                                 const uint8_t* payload) {
    if (payloadLength > 0 && !payload) return InvalidArgument;
    request.payload = View(payload, payloadLength);
    if (request.payload.Size() != payloadLength) return OutOfMemory;
    const Ref self = Ref<TalkClient>::Share(this);
    request.id = ++lastRequestId;
    auto* const record = new PendingRequest(request.id);
    // Entered before it is sent, because a network may deliver the reply from within Send, and
    // Complete must find the record then.
    if (!record || !pending.Insert(record)) {
        delete record;
        return Unexpected;
    }
    record->kind = request.kind;
    record->value = request.value;
    record->text = request.text;
    record->contexts[0] = context1;
    record->contexts[1] = context2;
    // With one wait for all, the order of entry is the order of ending: requests sent at 5 and 8
    // end at 65 and 68.
    record->end = GlobalNow() + LongestWait;
    if (SendMessage(request)) return Ok;
    // The caller knows. But a network that answers at once may have ended the request all the same.
    return TakePendingRequest(request.id) ? Unexpected : Ok;
}

bool TalkClient::SendMessage(TalkRequest& request) {
    if (!network || !WriteDatagram(writer, request)) return false;
    // Send may lead to Shutdown, which clears `network`; the local reference keeps the object
    // until the call returns.
    const Ref<IChatNetwork> used = network;
    const SmartBuffer datagram = writer.Written();
    return !Failed(used->Send(datagram.Size(), reinterpret_cast<const uint8_t*>(datagram.Data())));
}

void TalkClient::ExpireRequests() {
    // Read once: a request that a sink sends from here ends later than `now` and so stops the
    // loop. With ends at 65 and 68, a pass at 66 completes the first and leaves the second.
    const double now = GlobalNow();
    for (const PendingRequest* oldest; (oldest = pending.First()) && oldest->end <= now;)
        Complete(oldest->key, NotAnswered);
}

void TalkClient::Complete(uint32_t id, Result result) {
    // The local pointer keeps the record's text valid during the sink's call. An unknown id, as
    // from a second reply, ends quietly below; without a sink the request is dropped untold.
    const std::unique_ptr<PendingRequest> request = TakePendingRequest(id);
    const Ref<ITalkResultSink> sink = resultSink;
    if (!request || !sink) return;
    const auto [context1, context2] = request->contexts;
    if (request->kind == TalkKind::Plain) {
        sink->OnRequestDone(result, u"", u"", context1, context2);
    } else {
        sink->OnRequestExDone(result, request->value, request->text.CString(), context1, context2);
    }
}

// --- what comes from the engine ---

Result TalkClient::HandleMessage(uint32_t length, const uint8_t* bytes) {
    TalkEnvelope envelope;
    SmartBuffer message;
    if (!bytes || !ReadEnvelope(View(bytes, length), envelope, message)) return InvalidArgument;
    const Ref self = Ref<TalkClient>::Share(this);
    bool isUnderstood = false;
    switch (envelope.type) {
        case TalkType::Notification:
            // Notifications of other kinds are passed over and still answer Ok.
            isUnderstood = envelope.kind != TalkKind::Plain || ReceiveNotification(message);
            break;
        case TalkType::Reply: isUnderstood = CreateReply(envelope.kind, message); break;
        case TalkType::Request: break;  // engines ask nothing
        default: return Failure;
    }
    return isUnderstood ? Ok : Unexpected;
}

bool TalkClient::ReceiveNotification(const SmartBuffer& message) {
    TalkNotification notification;
    if (!OrvelleArchive(true).Read(notification, message)) return false;
    const Ref<ITalkEventSink> sink = eventSink;
    if (sink) {
        // The texts are locals of this call, so the pointers hold until the sink returns and no
        // longer.
        sink->OnNotification(notification.value, notification.text1.CString(), notification.text2.CString(),
                             notification.payload.Size(),
                             reinterpret_cast<const uint8_t*>(notification.payload.Data()));
    }
    return true;
}

bool TalkClient::CreateReply(TalkKind kind, const SmartBuffer& message) {
    TalkReply reply;
    if (kind != TalkKind::Plain && kind != TalkKind::Extended) return false;
    if (!OrvelleArchive(true).Read(reply, message)) return false;
    // The kind in the record chooses the callback, not the reply's. A reply to an unknown id still
    // counts as understood.
    Complete(reply.id, reply.result);
    return true;
}

}  // namespace online
