/*
 * Runs the HTTP client and its worker against local servers, then a sink list host by itself. The
 * fixture's server knows three paths and starts before each of its tests; what a call did shows in
 * its result, its buffer or file, and the sink. The worker takes requests in one thread and hands
 * out their outcomes only in Pump. Sinks and providers live on the stack, so their counts never
 * delete anything and only show who still holds a reference.
 */
#include "online/TextTools.h"
#include "online/component/HttpClient.h"
#include "online/component/HttpWorker.h"
#include "online/component/SinkListHost.h"
#include "platform/Clock.h"
#include "tests/online/Folder.h"
#include "tests/support/HttpThread.h"
#include "tests/support/SharedSeconds.h"

using namespace online;

namespace {

struct Sink final : HttpClientSink {
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override { return --references; }
    bool OnProgress(int32_t totalSize, uint32_t received) override {
        total = totalSize;
        // False stops the transfer: with most at 10, the first report of 10 or more bytes ends it.
        return received < most;
    }
    void OnError(Result result) override { errors.push_back(result); }

    uint32_t references = 1, most = UINT32_MAX;
    int32_t total = 0;
    std::vector<Result> errors;
};

class HttpClientTest : public Folder {
protected:
    void SetUp() override {
        Folder::SetUp();
        server.Serve("/file", [](const auto&) { return standin::HttpReply{.body = std::string(100'000, 'x')}; });
        server.Serve("/echo", [](const auto& request) { return standin::HttpReply{.body = request.body}; });
        // Sent raw, so the body is the whole answer: a header that promises 2'000'000'000 bytes,
        // and then five.
        server.Serve("/liar", [](const auto&) {
            return standin::HttpReply{.body = "HTTP/1.1 200 OK\r\nContent-Length: 2000000000\r\n\r\nshort",
                                      .isRaw = true};
        });
        server.Start();
    }
    PSWideString Url(const char* path) const { return ToWide(server.Url(path)); }

    static constexpr Result Done = 0x000440C8, Part = 0x000440CE;
    HttpThread server;
};

TEST_F(HttpClientTest, AnswersAsHostsExpect) {
    Sink sink;
    {
        // The inner scope destroys the client before the sink's references are counted.
        HttpClient client;
        client.SetSink(Ref<HttpClientSink>::Share(&sink));
        SmartBuffer body = HexToBuffer("0102"), response;
        EXPECT_EQ(client.PostToBuffer(Url("/echo"), body, response), Done);
        EXPECT_EQ(HexText(response), "0102");
        EXPECT_EQ(client.GetToBuffer(Url("/none"), response), 0x80044194);
        // The buffer still held the two echoed bytes, so a failed request must empty it.
        EXPECT_EQ(response.Size(), 0u);
        EXPECT_EQ(client.GetToBuffer(Url("/liar"), response), HttpClient::Lost);
        // A broken transfer keeps what came, here "short".
        EXPECT_EQ(response.Size(), 5u);
        // The buffer grows with the bytes received; reserving the promised length at once would go
        // far past this 2 MiB bound.
        EXPECT_LT(response.Storage()->Capacity(), 2u << 20) << "not on the server's word";

        platform::File file;
        ASSERT_TRUE(file.Open("got", {platform::Access::ReadWrite, {}, platform::Creation::CreateAlways}));
        // Starts at byte 1000 of 100'000, so 99'000 remain. The file holds just these, with no gap
        // of 1000 bytes in front, and the total told to the sink is that of the part.
        EXPECT_EQ(client.GetToFile(Url("/file"), file, 1000), Part);
        EXPECT_EQ(file.Size(), 99'000u);
        EXPECT_EQ(sink.total, 99'000);
        sink.most = 10;
        EXPECT_EQ(client.GetToBuffer(Url("/file"), response), Aborted);
    }
    // Stopping by the sink's own wish is no error to report, so the aborted request adds no third
    // entry.
    EXPECT_EQ(sink.errors, (std::vector<Result>{0x80044194, HttpClient::Lost}));
    EXPECT_EQ(sink.references, 1u);
}

// Each byte takes a second.
TEST(HttpPatienceTest, ASlowAnswerHasAnEnd) {
    // Declared before the server, whose handler refers to it, so it is destroyed after the server.
    SharedSeconds time;
    HttpThread slow;
    slow.Serve("/drip", [&](const auto&) {
        // Each call moves the shared time on by a second and gives one byte. The whole body would
        // take 1'000'000 seconds, so the client has to give up first, although bytes never stop
        // coming.
        return standin::HttpReply{.goesOn = [&] { return time.passed++, "x"; }, .size = 1'000'000};
    });
    slow.Start();
    HttpClient client;
    client.SetAnswerPatience(30'000);
    SmartBuffer response;
    EXPECT_EQ(client.GetToBuffer(ToWide(slow.Url("/drip")), response), HttpClient::TimedOut);
    EXPECT_LT(response.Size(), 1'000'000u);
}

struct Results final : WorkerResultSink {
    void OnData(const SmartBuffer&, uint32_t id, Result) override { ids.push_back(id); }
    // Failures go into the same list as data, raised by 1000. As the ids stay below 500, the two
    // cannot be confused, and one comparison checks both order and outcome.
    void OnError(Result, uint32_t id) override { ids.push_back(id + 1000); }
    std::vector<uint32_t> ids;
};

TEST_F(HttpClientTest, AWorkerKeepsTheOrder) {
    Results results;
    HttpWorker worker;
    EXPECT_EQ(worker.QueueGet(Url("/echo"), 1), Failure) << "it does not run";
    ASSERT_TRUE(worker.Start(results));
    EXPECT_FALSE(worker.Start(results));
    std::vector<uint32_t> expected;
    for (uint32_t id = 0; id < 500; id++) {
        // Ids 0, 100, 200, 300 and 400 ask for a path that is not served, so they are expected as
        // 1000, 1100 and so on, in their places among the others.
        ASSERT_EQ(worker.QueueGet(Url(id % 100 ? "/echo" : "/none"), id), Ok);
        expected.push_back(id % 100 ? id : id + 1000);
    }
    // Stop refuses new requests but drops none: all 500 outcomes still have to come out of Pump,
    // which returns true as long as more may follow.
    worker.Stop();
    EXPECT_EQ(worker.QueueGet(Url("/echo"), 1), Failure);
    while (worker.Pump())
        platform::YieldThread();
    EXPECT_EQ(results.ids, expected);
}

// --- what a component offers besides ---

class Provider final : public IObject {
public:
    Result QueryInterface(const InterfaceId& id, void** out) override {
        if (id.first != 7) return NoInterface;
        *out = this;
        return Ok;
    }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
};

class Listed final : public ListedSink {
public:
    explicit Listed(uint32_t sinksKey, int sinksValue) : key(sinksKey), value(sinksValue) {}
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override { return --references; }
    uint32_t TypeKey() const override { return key; }
    // The cast needs the query to be a Listed, as every sink in this test is.
    bool Accepts(const ListedSink& query) const override { return static_cast<const Listed&>(query).value == value; }
    const uint32_t key;
    const int value;
    uint32_t references = 1;
};

class HostObject final : public SinkListHost {
public:
    Result QueryInterface(const InterfaceId& id, void** out) override { return FindInterface(id, out); }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override { return --references; }
    uint32_t references = 1;
};

TEST(SinkListTest, AnswersForOthers) {
    Listed first(1, 5), second(2, 5), third(2, 6);  // longer there than the host, which keeps them
    Provider provider;
    HostObject host;
    void* out = nullptr;
    EXPECT_EQ(host.QueryInterface({7}, &out), NoInterface);
    EXPECT_EQ(out, nullptr);
    host.AddProvider(provider);
    EXPECT_EQ(host.QueryInterface({7}, &out), Ok);
    EXPECT_EQ(out, &provider);
    EXPECT_EQ(host.RemoveProvider(provider), Ok);
    EXPECT_EQ(host.RemoveProvider(provider), SinkListHost::NotThere);

    ListedSink* found = nullptr;
    EXPECT_EQ(host.FindSink(third, found), SinkListHost::NotFound);
    for (Listed* const each : {&first, &second, &third})
        host.AddSink(Ref<ListedSink>::Share(each));
    // The query is a temporary that only describes what is wanted; the answer is the listed sink
    // that accepts it. The value 6 rules out the first two.
    EXPECT_EQ(host.FindSink(Listed(2, 6), found), Ok);
    EXPECT_EQ(found, &third);
    EXPECT_EQ(host.FirstSink(), &first);
    host.RemoveSink(first);
    // The list's own reference is gone, and only the initial one is left.
    EXPECT_EQ(first.references, 1u);
    EXPECT_EQ(host.FirstSink(), &second);

    // Setting the same list twice holds one reference, not two. The null below gives it back,
    // which has to happen before the host leaves the stack.
    SinkListHost::SetCurrentSinkList(&host);
    SinkListHost::SetCurrentSinkList(&host);
    EXPECT_EQ(host.references, 2u);
    SinkListHost::SetCurrentSinkList(nullptr);
    EXPECT_EQ(host.references, 1u);
}

}  // namespace
