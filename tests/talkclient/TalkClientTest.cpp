/*
 * Drives a TalkClient without a network: Letterbox keeps the datagrams it sends, and Receive gives
 * it datagrams as if an engine had sent them. Requests are numbered from 1 in the order of
 * sending, and Answer names one by that number, with kind 1 for SendRequest and kind 2 for
 * SendRequestEx. What the client makes of it is read from the lines of Host.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

#include "online/HighResClock.h"
#include "online/TextTools.h"
#include "platform/Process.h"
#include "standin/chat/ChatWire.h"
#include "tests/talkclient/Host.h"

using namespace online;
using standin::Bytes;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Keeps what is sent.
struct Letterbox final : Lent<IChatNetwork> {
    Result Send(uint32_t length, const uint8_t* bytes) override {
        sent.emplace_back(bytes, bytes + length);
        // Runs before the result is known, so a test can have the answer arrive while the client
        // is still sending.
        onSend(sent.back());
        return answer;
    }
    // The same result as Send, so a failing box makes Update fail too.
    Result Pump() override { return answer; }

    Result answer = Ok;
    std::function<void(const Bytes&)> onSend = [](const Bytes&) {};
    std::vector<Bytes> sent;
};

class TalkClientTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(host.Begin(box)); }

    Result Receive(const Bytes& datagram) {
        return host.client->HandleMessage(static_cast<uint32_t>(datagram.size()), datagram.data());
    }
    Result Answer(uint32_t id, uint32_t kind, uint32_t result = 0) {
        return Receive(standin::WriteAnswer({.id = id, .kind = kind}, result));
    }

    // Declared before host, whose destructor shuts the client down and so lets go of the box.
    Letterbox box;
    Host host;
};

TEST(TalkLibraryTest, MakesClientsForWhoeverLoadsIt) {
    // Must outlive both clients, whose code is in it; they are released inside the loop.
    const platform::Library library("talkclient.dll");
    const auto create = library.Find<CreateTalkClientFunction>("CreateTalkClient");
    ASSERT_TRUE(create);
    EXPECT_FALSE(create(nullptr, 1, 0));
    void *first = nullptr, *second = nullptr;
    ASSERT_TRUE(create(&first, 1, 0) && create(&second, 1, 0));
    EXPECT_NE(first, second);
    for (void* const each : {first, second}) {
        auto* const client = static_cast<ITalkClient*>(each);
        // Starts as something other than null, so that the check below proves that a refused query
        // clears it.
        void* other = first;
        EXPECT_EQ(client->QueryInterface(IObject::Id, nullptr), NullPointer);
        EXPECT_EQ(client->QueryInterface(IChatNetwork::Id, &other), NoInterface);
        EXPECT_EQ(other, nullptr);
        EXPECT_EQ(client->QueryInterface(IObject::Id, &other), Ok);
        EXPECT_EQ(other, each);
        // The query has added a second reference, and this gives it back.
        EXPECT_EQ(client->Release(), 1u);
        EXPECT_EQ(client->Update(), Unexpected) << "there is no network";
        EXPECT_EQ(client->Initialize(nullptr, nullptr, nullptr, u""), Unexpected);
        EXPECT_EQ(client->Release(), 0u) << "its own network does not hold it";
    }
}

TEST_F(TalkClientTest, LaysRequestsOutAsEnginesReadThem) {
    const uint8_t payload[] = {1, 2, 3};
    EXPECT_EQ(host.client->SendRequestEx(7, u"ab", 0, 0, 0, nullptr), Ok);
    EXPECT_EQ(host.client->SendRequest(0, 0, 0, 0, sizeof(payload), payload), Ok);
    // Compares the raw bytes once, for the reader in standin could share a mistake with the
    // writer. The requests after it are checked through that reader.
    EXPECT_EQ(HexText(SmartBuffer::WrapExternal(box.sent[0].data(), static_cast<uint32_t>(box.sent[0].size()))),
              "03000000020000000100000000000000000000000000000000000000"
              "1C000000"
              "010000000200000002000000070000000261006200"
              "000000"
              "00000000");
    standin::ChatRequest request;
    ASSERT_TRUE(standin::Read(box.sent[1], request));
    EXPECT_EQ(request.id, 2u);
    EXPECT_EQ(request.kind, 1u);
    EXPECT_EQ(request.block, Bytes({1, 2, 3}));
    // 127 and 128 stand at the edge of 7 bits, 0x3FFF and 0x4000 at that of 14. The negative
    // number has to come through as well.
    for (const size_t length : {0, 127, 128, 0x3FFF, 0x4000, 0x12345}) {
        const std::u16string text(length, u'x');
        EXPECT_EQ(host.Say(-5, text.c_str()), Ok);
        ASSERT_TRUE(standin::Read(box.sent.back(), request));
        EXPECT_TRUE(request.text == text && request.number == -5) << length;
    }
    // A length without bytes is refused, while a length of 0 may come with a null pointer.
    EXPECT_EQ(host.client->SendRequest(0, 0, 0, 0, 3, nullptr), InvalidArgument);
}

TEST_F(TalkClientTest, TellsWhatTheEngineSays) {
    EXPECT_EQ(Receive(standin::WriteNotice(7, u"Eva", u"Hello", {'h', 'i'})), Ok);
    EXPECT_THAT(host.Heard(), ElementsAre("notice 7 Eva|Hello|hi"));
    // The number that counts the second text finds its place behind an odd one.
    const std::u16string longText(0x4001, u'y');
    EXPECT_EQ(Receive(standin::WriteNotice(7, u"x", longText, {})), Ok);
    // The text itself plus what Note puts around it, so nothing was cut off.
    EXPECT_EQ(host.Heard().at(0).size(), longText.size() + std::string("notice 7 x||").size());

    Bytes other = standin::WriteNotice(7, u"", u"", {});
    other[4] = 2;
    EXPECT_EQ(Receive(other), Ok) << "a kind that nobody knows";
    EXPECT_EQ(Receive(standin::Write({.id = 1, .kind = 1})), Unexpected) << "engines ask nothing";
    // Byte 4 still has the unknown kind, which alone gave Ok, so the first byte decides before the
    // kind does.
    other[0] = 4;
    EXPECT_EQ(Receive(other), Failure);
    EXPECT_EQ(host.client->HandleMessage(0, other.data()), InvalidArgument);
    EXPECT_EQ(host.client->HandleMessage(32, nullptr), InvalidArgument);
    EXPECT_THAT(host.Heard(), IsEmpty());
    // Not even a wrong datagram is answered.
    EXPECT_EQ(box.sent.size(), 0u);
}

TEST_F(TalkClientTest, EndsEachRequestOnce) {
    // This becomes request 1, "one" becomes 2 and "two" becomes 3. They are answered out of order,
    // and the contexts show which one ended.
    host.client->SendRequest(0, 0, 1, 2, 0, nullptr);
    host.Say(9, u"one", 3);
    host.Say(9, u"two", 4);
    EXPECT_EQ(Answer(3, 2, 0x80004005), Ok);
    // The answer does not carry the room, so the client has kept it with the request.
    EXPECT_EQ(host.lastValue, 9);
    EXPECT_EQ(Answer(1, 1), Ok);
    EXPECT_EQ(Answer(1, 1), Ok) << "twice";
    EXPECT_EQ(Answer(77, 2), Ok) << "to nobody";
    // The kind is refused and request 2 goes on waiting; it ends further down by its age.
    EXPECT_EQ(Answer(2, 3), Unexpected) << "of an unknown kind";
    EXPECT_THAT(host.Heard(), ElementsAre("said 80004005 two||4,0", "done 0 ||1,2"));

    // Whoever has waited long enough goes; the others stay.
    const double now = GlobalNow();
    host.client->SetTime(now + 40);
    // Setting an earlier time does not turn the clock back.
    host.client->SetTime(now);
    EXPECT_GE(GlobalNow(), now + 40);
    host.Say(9, u"three", 5);
    host.client->Update();
    EXPECT_THAT(host.Heard(), IsEmpty());
    // By now "one" has waited at least 61 seconds and "three", sent at 40, only about 21.
    host.client->SetTime(now + 61);
    host.client->Update();
    EXPECT_THAT(host.Heard(), ElementsAre("said 80041014 one||3,0"));
    EXPECT_EQ(Answer(2, 2), Ok) << "too late";
    EXPECT_THAT(host.Heard(), IsEmpty());
    host.client->Shutdown();
    // Shutdown ends what still waits, with a code other than that for age.
    EXPECT_THAT(host.Heard(), ElementsAre("said 80004004 three||5,0"));
    EXPECT_EQ(host.Say(9, u"four"), Unexpected);
    EXPECT_EQ(Answer(5, 2), Ok);
    EXPECT_THAT(host.Heard(), IsEmpty());
    // Shutdown lets go of the network and both sinks although the client itself still lives.
    EXPECT_EQ(box.references + host.events.references + host.results.references, 0u);
}

TEST_F(TalkClientTest, AFailedRequestHasNoOtherEnd) {
    box.answer = Failure;
    EXPECT_EQ(host.Say(9, u"lost"), Unexpected);
    // The failed request was number 1. Neither an answer to it nor Shutdown may bring a second
    // end, as Say has already reported the failure.
    EXPECT_EQ(Answer(1, 2), Ok);
    host.client->Shutdown();
    EXPECT_THAT(host.Heard(), IsEmpty());

    // Unless the network had the answer already.
    ASSERT_TRUE(host.Begin(box));
    // The numbers run on over the failure and the Shutdown, so this request is 2. Send still
    // returns Failure, but the answer has come from within it, so Say reports Ok and the sink has
    // heard the end.
    box.onSend = [this](const Bytes&) { Answer(2, 2); };
    EXPECT_EQ(host.Say(9, u"quick"), Ok);
    EXPECT_THAT(host.Heard(), ElementsAre("said 0 quick||0,0"));
}

// From within a sink the host asks again, lets go of everything, and releases the client.
TEST_F(TalkClientTest, SinksMayDoAsTheyPlease) {
    host.Say(9, u"one");
    host.Say(9, u"two");
    host.onCall = [this] {
        // Goes out before the first Shutdown, which then has to end this request together with
        // "two".
        host.Say(9, u"more");
        if (!host.client) return;
        host.client->Shutdown();
        host.client = {};
    };
    // A bare pointer adds no reference, so the host's hold on the client is gone while
    // HandleMessage still runs.
    auto* const client = host.client.Get();
    const Bytes answer = standin::WriteAnswer({.id = 1, .kind = 2}, 0);
    EXPECT_EQ(client->HandleMessage(static_cast<uint32_t>(answer.size()), answer.data()), Ok);
    // "one" by its answer, "two" and the first "more" by Shutdown.
    EXPECT_EQ(host.Heard().size(), 3u);
    EXPECT_EQ(host.results.references, 0u) << "the client is gone";
}

// Cut short, or with any byte changed: nothing but a result.
TEST_F(TalkClientTest, DamagedDatagramsDoNoHarm) {
    const Bytes datagrams[] = {standin::WriteNotice(7, u"Eva", u"Hello", {'h', 'i'}),
                               standin::WriteAnswer({.id = 1, .kind = 2}, 0)};
    for (const Bytes& whole : datagrams) {
        for (size_t length = 0; length < whole.size(); length++)
            EXPECT_EQ(Receive({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length)}), InvalidArgument);
        for (size_t at = 0; at < whole.size(); at++) {
            // Turns over the lowest bit, all but the highest, the highest, and all of them. The
            // result is not checked, as some changes leave a valid datagram.
            for (const uint8_t change : {0x01, 0x7F, 0x80, 0xFF}) {
                Bytes damaged = whole;
                damaged[at] ^= change;
                Receive(damaged);
            }
        }
    }
    // A length that only the message tells.
    Bytes notice = datagrams[0];
    // Some of the damaged notices were readable and have been noted.
    host.Heard();
    notice[notice.size() - 3] = 0x7F;
    // The datagram has its full length, so it is not refused as the cut ones were; the fault shows
    // when the message is read, and the sink hears nothing of it.
    EXPECT_EQ(Receive(notice), Unexpected);
    EXPECT_THAT(host.Heard(), IsEmpty());
}

}  // namespace
