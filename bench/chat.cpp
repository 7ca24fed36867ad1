// The chat client's tick. What it costs must not depend on how many requests are open: the peer is the client itself
// with a single one.

#include "bench/Bench.h"
#include "talkclient/TalkClient.h"

using namespace online;

namespace {

// Counting references does nothing, as the objects are members of Client and no count may delete
// them. The answer is always 1.
template <class Interface>
struct Sink : Interface {
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
};
struct SilentNetwork final : Sink<IChatNetwork> {
    // Takes each message and brings no reply, so none can close the requests that are to stay
    // open.
    Result Send(uint32_t, const uint8_t*) override { return Ok; }
    Result Pump() override { return Ok; }
};
struct Events final : Sink<ITalkEventSink> {
    void OnNotification(int32_t, const char16_t*, const char16_t*, uint32_t, const uint8_t*) override {}
};
struct Results final : Sink<ITalkResultSink> {
    void OnRequestDone(Result, const char16_t*, const char16_t*, uintptr_t, uintptr_t) override {}
    void OnRequestExDone(Result, int32_t, const char16_t*, uintptr_t, uintptr_t) override {}
};

class Client {
public:
    explicit Client(int openRequests) {
        void* made = nullptr;
        if (!TalkClient::Create(&made, true, 0)) std::abort();
        client = Ref(static_cast<ITalkClient*>(made));
        client->Initialize(&network, &events, &results, u"");
        for (int i = 0; i < openRequests; i++)
            client->SendRequestEx(1, u"Good evening", 0, 0, 0, nullptr);
    }
    ~Client() { client->Shutdown(); }

    // The ticks are run in bulk, as a single one is too short to time.
    void Tick() const {
        for (int i = 0; i < 100'000; i++)
            client->Update();
    }

private:
    // These three stand before the client so that they are destroyed after it, since it was given
    // their addresses.
    SilentNetwork network;
    Events events;
    Results results;
    Ref<ITalkClient> client;
};

}  // namespace

int main() {
    const Client many(10'000), one(1);
    // Both sides run the same number of ticks, so a ratio near 1 shows that open requests cost
    // nothing extra.
    bench::Compare(
        "100,000 chat ticks, 10,000 requests open", [&] { many.Tick(); }, [&] { one.Tick(); });
}
