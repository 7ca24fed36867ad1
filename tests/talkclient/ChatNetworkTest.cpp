// Chat clients and the engine of standin on a network in memory.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

#include "online/HighResClock.h"
#include "standin/chat/ChatServer.h"
#include "talkclient/ChatNetwork.h"
#include "talkclient/StoragePool.h"
#include "tests/support/SimulatedNet.h"
#include "tests/talkclient/Host.h"

using namespace online;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr platform::SocketAddress Engine{0x0A000001, 7312};

class ChatNetworkTest : public testing::Test {
protected:
    struct End : Host {
        End(SimulatedNet& net, uint16_t port) {
            EXPECT_TRUE(link->SetEngineAddress("10.0.0.1", Engine.port));
            link->Open(net.Attach({0x0A000002, port}));
            EXPECT_TRUE(Begin(*link));
        }
        Result Enter(const std::u16string& name) {
            const standin::Bytes block = standin::MakeEnter(0, 1, name).block;
            return client->SendRequest(0, 0, 0, 0, static_cast<uint32_t>(block.size()), block.data());
        }
        const Ref<ChatNetwork> link{new ChatNetwork(*client)};
    };

    void Turn() {
        // Twenty steps make 0.2 seconds. A request and its answer take 0.04, or 0.14 when both are
        // late, so one Turn sees them through.
        for (int i = 0; i < 20; i++) {
            ann.client->Update();
            ben.client->Update();
            engine.Turn();
            net.Pass(0.01);
        }
    }

    SimulatedNet net;
    standin::ChatServer engine{net.Attach(Engine)};
    End ann{net, 4001}, ben{net, 4002};
};

TEST_F(ChatNetworkTest, TwoTalkInARoom) {
    // Said before Ann has entered: the engine refuses it, and the sink gets her text back with the
    // error.
    ann.Say(1, u"Is this the inn?");
    ann.Enter(u"Ann");
    Turn();
    ben.Enter(u"Ben");
    Turn();
    ann.Say(1, u"Good evening");
    Turn();
    // An empty name leaves the room. Ann hears of it by a notice, Ben by the end of his request.
    ben.Enter({});
    Turn();
    EXPECT_THAT(
        ann.Heard(),
        ElementsAre("said c1121800 Is this the inn?||0,0", "notice 1 |Welcome, Ann. Nobody else is here.|",
                    "done 0 ||0,0", "notice 1 |Ben comes in.|", "said 0 Good evening||0,0", "notice 1 |Ben leaves.|"));
    EXPECT_THAT(ben.Heard(), ElementsAre("notice 1 |Welcome, Ben. 1 more is here.|", "done 0 ||0,0",
                                         "notice 1 Ann|Good evening|", "done 0 ||0,0"));
}

TEST_F(ChatNetworkTest, OnABadLineEachRequestEndsOnce) {
    ann.Enter(u"Ann");
    Turn();
    // Empties the list, so that what entering brought is not counted below.
    ann.Heard();
    net.weather = {.lost = 300, .doubled = 300, .late = 300};
    constexpr size_t Requests = 500;
    for (size_t i = 0; i < Requests; i++)
        ASSERT_EQ(ann.Say(1, u"x", i), Ok);
    Turn();
    std::vector<std::string> ends = ann.Heard();
    // Seven in ten requests arrive, and seven in ten of their answers, which is 0.49 or about 245
    // of 500, and somewhat more where a doubled request is answered twice. The bounds of 100 and
    // 400 leave wide room for chance.
    EXPECT_GT(ends.size(), Requests / 5);
    EXPECT_LT(ends.size(), Requests * 4 / 5);
    // Makes all that still wait too old, so that the next Update ends them without an answer.
    ann.client->SetTime(GlobalNow() + TalkClient::LongestWait);
    Turn();
    for (const std::string& each : ann.Heard())
        ends.push_back(each);
    EXPECT_EQ(ends.size(), Requests);
    std::set<std::string> ended;
    // Keeps the part from the last bar on, such as "|17,0", which holds the context given to Say.
    // The count alone would also be right if one request ended twice and another not at all.
    for (const std::string& each : ends)
        ended.insert(each.substr(each.rfind('|')));
    EXPECT_EQ(ended.size(), Requests);
}

TEST_F(ChatNetworkTest, CarriesEverythingInOrderFromTheEngineAlone) {
    std::vector<uint8_t> numbers;
    // Notes the first byte of what is sent to the engine. The numbers stop at 149, so a byte holds
    // them without starting over, and sorted means in order.
    net.overhear = [&](const platform::SocketAddress& to, std::span<const uint8_t> bytes) {
        if (to == Engine) numbers.push_back(bytes[0]);
    };
    for (uint8_t i = 0; i < 150; i++)
        ASSERT_EQ(ann.link->Send(1, &i), Ok);
    EXPECT_EQ(ann.link->Pump(), Ok);
    ASSERT_EQ(numbers.size(), 150u);
    EXPECT_TRUE(std::ranges::is_sorted(numbers));

    const standin::Bytes notice = standin::WriteNotice(1, u"Eva", u"I am the engine", {});
    // The right host but the wrong port. The same notice is heard further down when it comes from
    // Engine, so it is the sender that counts here.
    net.Attach({Engine.host, 1})->Send({0x0A000002, 4001}, notice);
    net.Pass(1);
    EXPECT_EQ(ann.link->Pump(), Ok);
    EXPECT_THAT(ann.Heard(), IsEmpty());

    // What is too long for a reader is refused on either side, and what comes behind it stays.
    const standin::Bytes tooLong(ChatNetwork::LongestDatagram + 1);
    EXPECT_EQ(ann.link->Send(static_cast<uint32_t>(tooLong.size()), tooLong.data()), InvalidArgument);
    net.Attach(Engine)->Send({0x0A000002, 4001}, tooLong);
    net.Attach(Engine)->Send({0x0A000002, 4001}, notice);
    net.Pass(1);
    // One Pump fails on the long datagram and uses it up; the next one reaches the notice behind
    // it.
    EXPECT_EQ(ann.link->Pump(), Failure);
    EXPECT_EQ(ann.link->Pump(), Ok);
    EXPECT_EQ(ann.Heard().size(), 1u);
    net.isUnreachable = true;
    // Say succeeds although nothing can leave; the failure shows when Update works the network.
    EXPECT_EQ(ann.Say(1, u"lost"), Ok);
    EXPECT_EQ(ann.client->Update(), Failure);
}

TEST_F(ChatNetworkTest, KnowsAddressesOnly) {
    for (const char* const text : {"", "256.0.0.1", "255.255.255.255", "localhost", "10.0.0.1.1"})
        EXPECT_FALSE(ann.link->SetEngineAddress(text, 1)) << text;
}

TEST(StoragePoolTest, KeepsTheLargestOfWhatComesBack) {
    StoragePool pool;
    // Take writes the true size of the block over capacity, and that is what comes back. The block
    // is given back at once, so the pool is as full as before.
    const auto take = [&pool](uint32_t capacity) {
        std::byte* const bytes = pool.Take(capacity);
        pool.Give(bytes, capacity);
        return capacity;
    };
    std::vector<std::byte*> blocks;
    uint32_t size = 4096;
    // Fills the pool to its limit, so that from here on a block can stay only in place of another.
    for (uint32_t i = 0; i < StoragePool::MostBlocks; i++)
        blocks.push_back(pool.Take(size));
    for (std::byte* const each : blocks)
        pool.Give(each, size);
    EXPECT_EQ(take(16), 4096u);
    pool.Give(static_cast<std::byte*>(OrvelleAllocArray(1024)), 1024);
    EXPECT_EQ(take(1024), 4096u) << "the small one is gone";
    // The larger block pushes out one of 4096 and then serves the request for 5000, which those
    // could not.
    pool.Give(static_cast<std::byte*>(OrvelleAllocArray(8192)), 8192);
    EXPECT_EQ(take(5000), 8192u);
    pool.Give(static_cast<std::byte*>(OrvelleAllocArray(0x200000)), 0x200000);
    // The largest block kept has 8192 bytes, so a new one is made of just the size asked for.
    EXPECT_EQ(take(10000), 10000u) << "too large to be kept";
}

}  // namespace
