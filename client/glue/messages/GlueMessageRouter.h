#pragma once

// Brings the server's game messages to those whom they concern, once they may be handled. Those about one object reach
// it in the order in which the server sent them, and wait until it is there; the register of objects keeps them.
//
// Before the player has asked to enter the world, none may be handled, and they are dropped. Until the server has told
// who he is they are held, and then, until his own object is there, all wait for it but those that make objects. Only a
// message that is marked to pass through is handled at once in any case.

#include "client/glue/messages/GlueMessageHeader.h"
#include "client/glue/messages/GlueMessageTable.h"
#include "client/net/NetworkListener.h"
#include "client/net/ReceiverData.h"
#include "client/objects/HeldMessages.h"
#include "client/objects/IMessageRouter.h"

class ObjectEntry;
class ObjectMaintainer;

namespace glue_message {
constexpr uint32_t CharacterError = 0x10056;
constexpr uint32_t CreateObject = 0x10058;
constexpr uint32_t PlayerIdentified = 0x10060;
}  // namespace glue_message

class GlueMessageRouter : public IMessageRouter, public NetworkListener {
public:
    enum class State : uint32_t { Outside, Entering, Ready };

    explicit GlueMessageRouter(ReceiverData& receivedBlobs) : received(receivedBlobs) {}
    GlueMessageRouter(const GlueMessageRouter&) = delete;
    GlueMessageRouter& operator=(const GlueMessageRouter&) = delete;
    ~GlueMessageRouter() override;

    // The register comes and goes with the world; null when there is none.
    void SetObjects(ObjectMaintainer* newObjects);
    ObjectMaintainer* Objects() const { return objects; }
    // To which object a message is addressed. Null when it is not there: the message then waits for it, or is dropped
    // if it has gone, and its handler answers false.
    ObjectEntry* Resolve(const GlueMessageHeader& header, NetBlob& message) const;

    // Once a frame, after the network.
    void Pump();
    // Now, or when it may be handled.
    void Route(NetBlob& message) override;
    // To the handler of the id that it begins with; one that is too short for an id has 0.
    bool DispatchBlob(NetBlob& message) override;
    void AskForObject(InstanceID id) override;

    State GetState() const { return state; }
    // The player asks to enter the world.
    void OnEnterWorld() override { state = State::Entering; }
    // The server has told who he is: what was held is handled.
    void SetReady();
    void ClearHeld() override;

private:
    bool HoldBack(NetBlob& message);
    void DispatchObjectMessage(NetBlob& message);
    void DispatchObjectUpdate(NetBlob& message);
    void ReleaseHeld();

    ReceiverData& received;
    ObjectMaintainer* objects = nullptr;
    State state = State::Outside;
    HeldMessages held;  // for whoever the player will be
    GlueMessageTable table;
};
