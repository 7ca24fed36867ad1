#pragma once

// The chat client: sends requests to the chat engine by its host's network, and tells the host's sinks what comes back.
//
// Every request that was sent ends once: with the engine's answer, unanswered after a while, or when the host lets go.
// It leaves the table before its end is told, so whatever comes later under its number finds nothing. All wait equally
// long; the oldest in the table is the next to end.

#include <memory>

#include "online/InterfaceObject.h"
#include "online/OEHashTable.h"
#include "talkclient/ITalkClient.h"
#include "talkclient/TalkMessages.h"

namespace online {

class TalkClient final : public InterfaceObject<ITalkClient> {
public:
    static constexpr double LongestWait = 60;          // seconds
    static constexpr Result NotAnswered = 0x80041014;  // what online services call it

    // The library's entry: starts what all its clients share, and makes one.
    static bool Create(void** out, bool isHostReporting, uint32_t debugFlagsToClear);

    Result HandleMessage(uint32_t length, const uint8_t* bytes) override;
    Result Initialize(IChatNetwork* chatNetwork, ITalkEventSink* events, ITalkResultSink* results,
                      const char16_t* engineText) override;
    Result Shutdown() override;
    Result Update() override;
    Result SetTime(double seconds) override;
    Result SetName(const char16_t* newName) override;
    Result SendRequest(uint32_t, uint32_t, uintptr_t context1, uintptr_t context2, uint32_t payloadLength,
                       const uint8_t* payload) override;
    Result SendRequestEx(int32_t value, const char16_t* text, uintptr_t context1, uintptr_t context2,
                         uint32_t payloadLength, const uint8_t* payload) override;

    Result Reserved9(uint32_t, uint32_t) override { return NotImplemented; }
    Result Reserved10(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) override { return NotImplemented; }
    Result Reserved11(uint32_t) override { return NotImplemented; }
    Result Reserved12(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) override { return NotImplemented; }
    Result Reserved15(uint32_t) override { return NotImplemented; }
    Result Reserved16(uint32_t) override { return NotImplemented; }

private:
    // Without its payload, which is sent and forgotten.
    struct PendingRequest : SharedHeapObject, OEHashNode<PendingRequest, uint32_t> {
        using OEHashNode::OEHashNode;

        TalkKind kind{};
        int32_t value = 0;
        PSWideString text;
        uintptr_t contexts[2]{};
        double end = 0;  // when it has waited long enough
    };

    ~TalkClient() override { LetGo(); }

    Result SubmitRequest(TalkRequest request, uintptr_t context1, uintptr_t context2, uint32_t payloadLength,
                         const uint8_t* payload);
    bool SendMessage(TalkRequest& request);
    bool ReceiveNotification(const SmartBuffer& message);
    bool CreateReply(TalkKind kind, const SmartBuffer& message);
    void ExpireRequests();
    std::unique_ptr<PendingRequest> TakePendingRequest(uint32_t id) {
        return std::unique_ptr<PendingRequest>(pending.Remove(id));
    }
    // Tells the request's end. There may be no such request any more.
    void Complete(uint32_t id, Result result);
    void LetGo();

    Ref<IChatNetwork> network;
    Ref<ITalkEventSink> eventSink;
    Ref<ITalkResultSink> resultSink;
    PSWideString name;  // the host's own; the engine is not told

    uint32_t lastRequestId = 0;
    OEHashTable<PendingRequest, uint32_t> pending{100};
    OrvelleArchive writer{true};
};

}  // namespace online
