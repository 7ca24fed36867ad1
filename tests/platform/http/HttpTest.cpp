// Requests to a server of our own, which behaves as well or badly as each case wants.

#include "platform/Http.h"
#include "tests/support/HttpThread.h"

namespace {

using platform::Error;
using platform::HttpAnswer;
using standin::HttpReply;

// Collects an answer as text. The client calls Begin with the head of the answer, then Take for
// each piece, and a false from Take or GoesOn ends the transfer as cancelled.
class Receiver : public platform::HttpReceiver {
public:
    bool Begin(const HttpAnswer& answer) override {
        begun++;
        // Empty when the server did not announce a length, as with the endless answers below.
        size = answer.size;
        return true;
    }
    bool Take(std::span<const std::byte> piece) override {
        text.append(reinterpret_cast<const char*>(piece.data()), piece.size());
        // The piece is kept before the limit is checked, so the text may end up longer than the
        // limit.
        return text.size() < most;
    }
    bool GoesOn() override { return !isStopped; }

    std::string text;
    std::optional<uint64_t> size;
    int begun = 0;
    size_t most = 10 << 20;
    // Atomic because another thread sets it while the client asks GoesOn.
    std::atomic<bool> isStopped = false;
};

class HttpTest : public testing::Test {
protected:
    // Answers the error; none when the answer came whole.
    Error Run(platform::HttpRequest request) {
        // Just the text and the count start afresh. The limit, the stop flag and the last size
        // stay from the run before, so a test that changes them must mind their order.
        receiver.text.clear();
        receiver.begun = 0;
        // Tests pass a path, which becomes a full address of the local server. Requests to other
        // addresses have to call the client directly.
        request.url = server.Url(request.url);
        return client.Run(request, receiver, answer) ? Error::None : platform::LastError();
    }

    // Declared before the client, so the client and its open connections go first at the end of a
    // test.
    HttpThread server;
    platform::HttpClient client{"Tester/1.0"};
    Receiver receiver;
    HttpAnswer answer;
};

TEST_F(HttpTest, FetchesPostsAndKeepsItsConnection) {
    server.Serve("/echo", [](const standin::HttpRequest& request) {
        return HttpReply{.body = request.method + " " + request.headers.at("user-agent") + " " + request.body};
    });
    // The server knows the path in its escaped form: the client has to turn the space into %20 and
    // the two bytes of the accented letter into %C3%A9.
    server.Serve("/a%20b%C3%A9", [](const auto&) { return HttpReply{.body = "named"}; });
    server.Serve("/old", [](const auto&) { return HttpReply{.status = 302, .headers = {"Location: /echo"}}; });
    server.Serve("/empty", [](const auto&) { return HttpReply{}; });
    server.Start();
    // Three mebibytes do not fit in one read or write, so this body also has to travel in pieces
    // both ways.
    const std::string large(3 << 20, 'x');
    for (const std::string& body : {std::string(), std::string("body"), large}) {
        // The request holds a view of the body, which must live until Run returns. An empty body
        // still makes a POST, as the echo shows.
        ASSERT_EQ(Run({.url = "/echo", .post = std::as_bytes(std::span(body))}), Error::None);
        EXPECT_EQ(receiver.text, "POST Tester/1.0 " + body);
        EXPECT_EQ(receiver.size, receiver.text.size());
    }
    EXPECT_EQ(Run({.url = "/a b\xC3\xA9"}), Error::None);
    EXPECT_EQ(receiver.text, "named");
    EXPECT_EQ(Run({.url = "/old"}), Error::None);
    EXPECT_EQ(receiver.text, "GET Tester/1.0 ");
    // After a redirection the answer names the address that was reached in the end, not the one
    // that was asked for.
    EXPECT_EQ(answer.url, server.Url("/echo"));
    EXPECT_EQ(Run({.url = "/empty"}), Error::None);
    // Begin is called for an answer without a body too, so a receiver can rely on it.
    EXPECT_EQ(receiver.begun, 1);
    // An error status is still a whole answer: Run succeeds and the caller has to look at the
    // status.
    EXPECT_EQ(Run({.url = "/nothing"}), Error::None);
    EXPECT_EQ(answer.status, 404);
    server.Stop();
    // One connection served everything above, the redirection and the 404 included.
    EXPECT_EQ(server.Connections(), 1u);
}

TEST_F(HttpTest, GetsJustThePartThatIsWanted) {
    // The numbers 0 to 49999 in a row make 238,890 characters. They hardly repeat at a distance,
    // so a part taken from a wrong offset shows.
    std::string file;
    for (int i = 0; i < 50'000; i++)
        file += std::to_string(i);
    const auto serve = [&](const std::string& path, bool ignoresRange) {
        server.Serve(path, [=](const auto&) { return HttpReply{.body = file, .ignoresRange = ignoresRange}; });
    };
    serve("/ranges", false);
    // This server sends the whole file whatever is asked. The client must drop the first 1000
    // bytes and stop after the last wanted one, so the receiver cannot tell the difference.
    serve("/whole", true);
    server.Serve("/other", [](const auto&) {
        return HttpReply{.status = 206, .body = "x", .headers = {"Content-Range: bytes 5-5/9"}};
    });
    server.Start();
    for (const char* const path : {"/ranges", "/whole"}) {
        EXPECT_EQ(Run({.url = path, .first = 1000}), Error::None) << path;
        EXPECT_EQ(receiver.text, file.substr(1000)) << path;
        EXPECT_EQ(receiver.size, file.size() - 1000) << path;
        // Both ends are included: 1000 to 1999 is 1000 bytes.
        EXPECT_EQ(Run({.url = path, .first = 1000, .last = 1999}), Error::None) << path;
        EXPECT_EQ(receiver.text, file.substr(1000, 1000)) << path;
        EXPECT_EQ(receiver.size, 1000u) << path;
    }
    // The answer claims byte 5 where byte 1000 was wanted. Nothing of it may reach the receiver,
    // which would put it in the wrong place.
    EXPECT_EQ(Run({.url = "/other", .first = 1000}), Error::BadAnswer);
    EXPECT_EQ(receiver.text, "");
}

TEST_F(HttpTest, SaysWhatWentWrong) {
    server.Serve("/cut", [](const auto&) { return HttpReply{.body = "half", .isCut = true}; });
    server.Serve("/ring", [](const auto&) { return HttpReply{.status = 301, .headers = {"Location: /ring"}}; });
    // A redirection must not lead from the web to a local file; the same address is refused below
    // when asked for directly.
    server.Serve("/file",
                 [](const auto&) { return HttpReply{.status = 301, .headers = {"Location: file:///etc/passwd"}}; });
    server.Serve("/junk", [](const auto&) { return HttpReply{.body = "junk\r\n\r\n", .isRaw = true}; });
    server.Start();
    EXPECT_EQ(Run({.url = "/cut"}), Error::ConnectionLost);
    // What came before the connection broke was already handed over, so a receiver has to expect a
    // part even when Run fails.
    EXPECT_EQ(receiver.text, "half");
    EXPECT_EQ(Run({.url = "/ring"}), Error::TooManyRedirections);
    EXPECT_EQ(Run({.url = "/file"}), Error::UnknownProtocol);
    EXPECT_EQ(Run({.url = "/junk"}), Error::UnknownProtocol);
    server.Stop();
    EXPECT_EQ(Run({.url = "/cut"}), Error::CannotConnect);
    // Names under "invalid" are reserved and do not resolve, so this needs no outside server.
    EXPECT_FALSE(client.Run({.url = "http://no.such.host.invalid/"}, receiver, answer));
    EXPECT_EQ(platform::LastError(), Error::UnknownHost);
    EXPECT_FALSE(client.Run({.url = "file:///etc/passwd"}, receiver, answer));
    EXPECT_EQ(platform::LastError(), Error::UnknownProtocol);
}

TEST_F(HttpTest, EndsWhatHasNoEnd) {
    server.Serve("/endless", [](const auto&) { return HttpReply{.goesOn = [] { return std::string(100'000, 'x'); }}; });
    std::atomic<bool> isAsked = false;
    server.Serve("/silent", [&](const auto&) {
        isAsked = true;
        return HttpReply{.isSilent = true};
    });
    server.Start();
    // The limit is 10,485,760 bytes, so at 100,000 each the server has to produce at least 105
    // pieces before Take says stop.
    EXPECT_EQ(Run({.url = "/endless"}), Error::Cancelled);
    EXPECT_GE(receiver.text.size(), receiver.most);
    EXPECT_EQ(receiver.size, std::nullopt);

    client.silencePatience = 20;
    EXPECT_EQ(Run({.url = "/silent"}), Error::ServerSilent);
    // With long patience the silence cannot end the second request in time; it takes the wake-up
    // from the other thread.
    client.silencePatience = 30'000;
    // The earlier request has set the flag already. Without the reset the thread would not wait
    // for the new one.
    isAsked = false;
    std::thread other([&] {
        while (!isAsked)
            std::this_thread::yield();
        // The flag must be set before Wake, so that the woken client finds it when it asks GoesOn.
        receiver.isStopped = true;
        client.Wake();
    });
    EXPECT_EQ(Run({.url = "/silent"}), Error::Cancelled);
    other.join();
}

// However many others come meanwhile, and stay.
TEST_F(HttpTest, WhoIsServedStays) {
    constexpr int Pieces = 30;
    server.Serve("/long", [](const auto&) {
        // The counter lives in the closure of one answer: 30 pieces of one mebibyte, then an empty
        // string, which ends the body.
        return HttpReply{.goesOn = [left = Pieces]() mutable { return std::string(left-- > 0 ? 1 << 20 : 0, 'x'); }};
    });
    server.Serve("/", [](const auto&) { return HttpReply{}; });
    server.Start();
    // The first piece starts 150 further clients from inside Take, while the long answer is under
    // way. They are kept in the vector, so their connections can stay open until the test ends.
    // The pieces are counted instead of stored.
    struct Crowd : Receiver {
        bool Take(std::span<const std::byte> piece) override {
            while (others.size() < 150) {
                Receiver one;
                HttpAnswer none;
                others.push_back(std::make_unique<platform::HttpClient>("Tester/1.0"));
                EXPECT_TRUE(others.back()->Run({.url = url}, one, none));
            }
            length += piece.size();
            return true;
        }
        std::string url;
        std::vector<std::unique_ptr<platform::HttpClient>> others;
        size_t length = 0;
    } crowd;
    crowd.url = server.Url("/");
    EXPECT_TRUE(client.Run({.url = server.Url("/long")}, crowd, answer));
    EXPECT_EQ(crowd.length, size_t{Pieces} << 20);
}

TEST_F(HttpTest, HoldsTheRate) {
    server.Serve("/endless", [](const auto&) { return HttpReply{.goesOn = [] { return std::string(10'000, 'x'); }}; });
    server.Start();
    receiver.most = 3 << 20;
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(Run({.url = "/endless", .bytesPerSecond = 30 << 20}), Error::Cancelled);
    // Three mebibytes at thirty a second take 100 milliseconds; 90 leaves room for a limiter that
    // lets a little through at the start.
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(90));
}

}  // namespace
