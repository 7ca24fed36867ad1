#pragma once

// HTTP requests on a thread of their own.

#include "online/PSString.h"
#include "online/component/HttpClient.h"
#include "online/component/WorkerBridge.h"

namespace online {

class HttpWorker final : public WorkerBridge {
public:
    HttpWorker() { client.SetStopFlag(&isDropping); }
    ~HttpWorker() override;

    // The sink hears the answer with the id, or the error. Failure when the worker does not run. The patience is for
    // the whole answer, see HttpClient.
    Result QueueGet(const PSWideString& url, uint32_t id) { return Queue(url, id, 0, false, {}); }
    Result QueuePost(const PSWideString& url, const SmartBuffer& body, uint32_t id, uint32_t patience) {
        return Queue(url, id, patience, true, body);
    }
    // Nothing that was queued before is sent any more. What is on its way ends as an error.
    void DropPending();
    // Bytes of answers.
    uint32_t CountReceived() const { return client.CountReceived(); }

private:
    class Job;
    Result Queue(const PSWideString& url, uint32_t id, uint32_t patience, bool posts, const SmartBuffer& body);

    HttpClient client;
    std::atomic<bool> isDropping = false;
    std::atomic<uint32_t> queued = 0;   // jobs so far, ours
    std::atomic<uint32_t> dropped = 0;  // how many of them are not wanted
};

}  // namespace online
