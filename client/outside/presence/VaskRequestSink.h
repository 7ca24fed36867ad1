#pragma once

// Who waits for the end of a request to the presence service. The client keeps him for the library, which only repeats
// in its answer whom it was given, until that comes or the client goes.

#include <span>
#include <vector>

#include "client/outside/presence/IVaskClient.h"
#include "client/outside/presence/VaskResult.h"
#include "core/RefCounted.h"

class VaskRequestSink : public RefCounted {
public:
    // On the client's own thread. After a failure the event's numbers and lists are 0.
    virtual void OnDone(online::Result result, const VaskEvent& event) = 0;
};

// Made of what is to be done: (uint32_t error, const VaskEvent&), where the error is the number that scripts know.
template <class Tell>
class VaskReplySink final : public VaskRequestSink {
public:
    explicit VaskReplySink(Tell whatToDo) : tell(std::move(whatToDo)) {}
    void OnDone(online::Result result, const VaskEvent& event) override {
        tell(vask_result::ErrorNumberOf(result), event);
    }

private:
    const Tell tell;
};

// The proof of who the player is, and what the service says of it.
class VaskAuthSink final : public VaskRequestSink {
public:
    explicit VaskAuthSink(std::vector<uint8_t> ownTicket = {}) : ticket(std::move(ownTicket)) {}

    void OnDone(online::Result result, const VaskEvent& event) override;

    bool IsDone() const { return isDone; }
    online::Result GetResult() const { return result; }
    // For the log.
    PString ErrorText() const { return vask_result::NameOf(result); }
    // Secret.
    std::span<const uint8_t> GetTicket() const { return ticket; }

private:
    std::vector<uint8_t> ticket;
    online::Result result = vask_result::NotAuthenticated;
    bool isDone = false;
};
