#include "online/component/HttpWorker.h"

namespace online {

class HttpWorker::Job final : public WorkerRequest {
public:
    Job(HttpWorker& jobsWorker, uint32_t id, uint32_t jobNumber, const PSWideString& jobUrl, uint32_t jobPatience,
        bool isPost, const SmartBuffer& jobBody)
        : WorkerRequest(id),
          worker(jobsWorker),
          number(jobNumber),
          url(jobUrl),
          patience(jobPatience),
          posts(isPost),
          body(jobBody) {}

    void Run() override {
        // Whoever drops jobs raises the number first and the flag afterwards.
        worker.isDropping = false;
        if (number <= worker.dropped) return;
        worker.client.SetAnswerPatience(patience);
        SmartBuffer response;
        const Result result =
            posts ? worker.client.PostToBuffer(url, body, response) : worker.client.GetToBuffer(url, response);
        if (Failed(result)) {
            worker.PostError(result, id);
        } else {
            worker.PostData(std::move(response), id, result);
        }
    }

private:
    HttpWorker& worker;
    const uint32_t number;
    const PSWideString url;
    const uint32_t patience;
    const bool posts;
    const SmartBuffer body;
};

HttpWorker::~HttpWorker() {
    DropPending();
    End();
}

Result HttpWorker::Queue(const PSWideString& url, uint32_t id, uint32_t patience, bool posts, const SmartBuffer& body) {
    Ref<WorkerRequest> job(new Job(*this, id, ++queued, url, patience, posts, body));
    return job && Post(std::move(job)) ? Ok : Failure;
}

void HttpWorker::DropPending() {
    dropped = queued.load();
    isDropping = true;
    client.Wake();
}

}  // namespace online
