// The online libraries' connection with the stand-in server, in a time of the test's own; the test plays the owner.

#include <gtest/gtest.h>

#include "online/ThreadLogRegistry.h"
#include "online/net/Net.h"
#include "online/net/NetworkLog.h"
#include "platform/Clock.h"
#include "standin/online/OnlineServer.h"
#include "tests/support/BadServer.h"

using namespace online;
using standin::Message;
using standin::Session;

namespace {

SmartBuffer BufferOf(std::span<const uint8_t> bytes) {
    SmartBuffer buffer;
    EXPECT_TRUE(buffer.Resize(static_cast<uint32_t>(bytes.size())));
    if (!bytes.empty()) std::memcpy(buffer.Data(), bytes.data(), bytes.size());
    return buffer;
}
std::span<const uint8_t> BytesOf(const SmartBuffer& buffer) {
    return {reinterpret_cast<const uint8_t*>(buffer.Data()), buffer.Size()};
}

// Turns every bit, and counts how often it was asked.
class Flipper final : public SessionCipher {
public:
    bool SetUp(const SmartBuffer&) override { return true; }
    bool ApplyToLogin(SmartBuffer& data) override { return Flip(data); }
    bool Encipher(SmartBuffer& data) override { return Flip(data); }
    bool Decipher(SmartBuffer& data) override { return Flip(data); }

private:
    static bool Flip(SmartBuffer& data) {
        for (std::byte& each : data.Bytes())
            each = ~each;
        return true;
    }
};

class NetTest : public testing::Test, protected platform::TimeSource {
protected:
    static constexpr uint32_t ServerHost = 0x0A000001;
    static constexpr platform::SocketAddress Server{ServerHost, 7308}, Other{ServerHost, 7310},
        Client{0x0A000002, 4000};

    void SetUp() override {
        platform::SetTimeSource(this);
        server = std::make_unique<standin::OnlineServer>(uint16_t{1}, network.Attach(Server));
        net = std::make_unique<Net>(queues, Ref<SessionCipher>(new Flipper), network.Attach(Client));
    }
    void TearDown() override {
        net.reset();
        platform::SetTimeSource(nullptr);
    }
    uint32_t Ticks() override { return static_cast<uint32_t>(network.now * 1000); }
    uint64_t Counter() override { return static_cast<uint64_t>(network.now * 1e6); }
    uint64_t CounterFrequency() override { return 1'000'000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 1'047'027'900 + static_cast<int64_t>(network.now); }

    ErrorId Connect() {
        ConnectParameters parameters;
        parameters.server = "10.0.0.1,spare:7308";
        const std::vector<uint8_t> login(20);
        parameters.loginData = BufferOf(login);
        return net->Connect(parameters);
    }
    void Turn(double seconds = 0.005) {
        network.Pass(seconds);
        net->Iterate();
        if (server) server->Turn(network.now);
        if (other) other->Turn(network.now);
        ThreadMessage message;
        while (queues.toOwner.Pop(message)) {
            if (auto* const blob = std::get_if<Ref<NetBlob>>(&message)) {
                hear(**blob);
            } else if (const auto* const event = std::get_if<NetworkEvent>(&message)) {
                events.push_back(event->kind);
                if (event->kind == NetEventKind::LoginFailed) failure = {event->a, event->b};
            } else if (const auto* const closed = std::get_if<ConnectionClosed>(&message)) {
                closures.push_back(closed->why);
            } else if (std::holds_alternative<StatisticsTaken>(message)) {
                statistics++;
            }
        }
    }
    template <class Condition>
    bool Until(Condition holds, double seconds = 60) {
        for (const double end = network.now + seconds; network.now < end;) {
            if (holds()) return true;
            Turn();
        }
        return holds();
    }
    void Wait(double seconds, double step = 0.005) {
        for (const double end = network.now + seconds; network.now < end;)
            Turn(step);
    }
    bool Happened(NetEventKind kind) const { return std::ranges::find(events, kind) != events.end(); }
    void Send(std::span<const uint8_t> bytes, const BlobID& id, uint64_t target = 0, uint32_t type = 5) {
        const Ref blob(new NetBlob);
        blob->recipient = Net::CurrentServer;
        blob->id = id;
        blob->target = target;
        blob->messageType = type;
        blob->payload = BufferOf(bytes);
        queues.toThread.Push(blob);
    }

    SimulatedNet network;
    NetQueues queues;
    std::unique_ptr<standin::OnlineServer> server, other;
    std::unique_ptr<Net> net;
    std::function<void(NetBlob&)> hear = [](NetBlob&) {};
    std::vector<NetEventKind> events;
    std::vector<ErrorId> closures;
    ErrorId failure;
    int statistics = 0;
};

TEST_F(NetTest, LogsInTalksAndLeaves) {
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }, 2));
    std::vector<uint8_t> heard;
    hear = [&](NetBlob& blob) {
        heard.assign(BytesOf(blob.payload).begin(), BytesOf(blob.payload).end());
        EXPECT_EQ(blob.messageType, 5u);
    };
    uint16_t number = 0;
    for (const size_t size : {0, 1, 432, 433, 100'000}) {
        std::vector<uint8_t> bytes(size);
        for (size_t i = 0; i < size; i++)
            bytes[i] = static_cast<uint8_t>(i * 3 + i / 256);
        for (BlobID id : {BlobID{}, BlobID::MakeOrdered(number++)}) {
            for (const bool isSecret : {false, true}) {
                if (isSecret && id.type != BlobType::Unordered) continue;
                id.flags |= isSecret ? blob_flag::Enciphered : 0;
                heard = {99};
                Send(bytes, id, 77);
                EXPECT_TRUE(Until([&] { return heard == bytes; }, 5)) << size;
            }
        }
    }

    // Referred to a second server, which then becomes the current one. It has had many clients.
    other = std::make_unique<standin::OnlineServer>(uint16_t{2}, network.Attach(Other));
    other->StartAt(0x9000);
    server->Refer(*server->Clients().begin()->second, *other, Other);
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::ServerConnected); }, 2));
    Wait(5);
    EXPECT_GE(statistics, 2);
    queues.toThread.Push(CloseOthers{});
    EXPECT_TRUE(Until([&] { return server->Clients().empty(); }, 2.5)) << "once it has confirmed everything";
    queues.toThread.Push(ShutDown{});
    EXPECT_TRUE(Until([&] { return other->Clients().empty() && Happened(NetEventKind::AllGone); }, 2));
    ASSERT_EQ(closures.size(), 2u);
    EXPECT_EQ(closures[0], ErrorId::Named("ID_ConnectionError_EndCharacterSession"));
    EXPECT_EQ(closures[1], ErrorId::Named("ID_ConnectionError_ClientExit"));
}

TEST_F(NetTest, SaysWhyItCannotLogIn) {
    server.reset();
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoginFailed); }, 60));
    EXPECT_EQ(std::ranges::count(events, NetEventKind::LoginSent), 20);
    EXPECT_EQ(failure, ErrorId::Named("ID_ConnectionError_ClientTimedOutServer"));
    EXPECT_EQ(net->Connect({}), ErrorId::Named("ID_ConnectionError_Generic")) << "without log-in data";
}

TEST_F(NetTest, WhatWasHalfToldEndsWithItsConnection) {
    const auto pieces = [](uint8_t filling) {
        Message message;
        message.type = 1;
        message.sequence = 1;
        message.data.assign(1000, filling);
        return standin::Cut(message, standin::Speech::Online);
    };
    std::vector<uint8_t> heard;
    hear = [&](NetBlob& blob) { heard.assign(BytesOf(blob.payload).begin(), BytesOf(blob.payload).end()); };
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
    Session& before = *server->Clients().begin()->second;
    const std::vector<standin::Piece> old = pieces('o');
    before.Send(old[0]);
    before.Send(old[1]);
    Wait(1);
    before.Send(standin::kind::Disconnect, {});
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::AllGone); }));

    events.clear();
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
    for (const standin::Piece& each : pieces('n'))
        server->Clients().rbegin()->second->Send(each);
    EXPECT_TRUE(Until([&] { return !heard.empty(); }, 5));
    EXPECT_EQ(heard, std::vector<uint8_t>(1000, 'n'));
}

// It comes by itself: its fellow told it where the client is.
TEST_F(NetTest, MessagesWaitForAServerThatWasAnnounced) {
    constexpr uint64_t Cookie = 5;
    constexpr uint8_t IsExpected = 4, IsCurrent = 1;
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
    other = std::make_unique<standin::OnlineServer>(uint16_t{2}, network.Attach(Other));
    other->Expect(Cookie);
    const transport::Referral referral{Cookie, transport::WireAddress::Of(Other), 2, IsExpected | IsCurrent};
    server->Clients().begin()->second->Send(standin::kind::Referral, standin::Writer().Put(referral).bytes);
    Wait(1);
    bool isHeard = false;
    hear = [&](NetBlob& blob) { isHeard = blob.recipient == 2; };
    Send(std::vector<uint8_t>(9), BlobID());
    Wait(1);
    const standin::Bytes body = standin::Writer().Put(Cookie).bytes;
    standin::Packet packet;
    packet.flags = standin::kind::ReferralConnect;
    network.Attach(Client)->Send(Other, Write(packet, body, standin::Sum(body)));
    EXPECT_TRUE(Until([&] { return isHeard; }, 5));
}

TEST_F(NetTest, TellsTheServerThatTheClockRunsTooFast) {
    int notices = 0;
    network.overhear = [&](const platform::SocketAddress& to, std::span<const uint8_t> bytes) {
        notices += to == Server && bytes.size() == 28 && bytes[6] == 0x10;
    };
    ASSERT_TRUE(Connect().IsNull());
    Wait(20);
    EXPECT_EQ(notices, 0) << "nobody looks";
    net->SetClockCheck([](double peerTime, double ownTime) { return peerTime > 0 && ownTime > 0; });
    Wait(20);
    EXPECT_GT(notices, 0);
}

// All kinds of messages each way through bad weather.
TEST_F(NetTest, KeepsEveryOrderInBadWeather) {
    constexpr uint32_t Count = 100'000;  // of ordered and unordered ones, each way
    network.weather = {.lost = 20, .doubled = 50, .late = 50};
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
    struct Side {
        uint32_t sent = 0;
        uint32_t ordered = 0, unordered = 0;
        std::vector<bool> seen = std::vector<bool>(Count);
        uint32_t faults = 0;
        int64_t version = -1;

        static std::vector<uint8_t> Make(uint32_t number) {
            std::vector<uint8_t> bytes(number % 1000 == 7 ? 2000 : 4 + number % 40, static_cast<uint8_t>(number));
            std::memcpy(bytes.data(), &number, sizeof(number));
            return bytes;
        }
        void Take(uint8_t type, std::span<const uint8_t> bytes) {
            uint32_t number;
            std::memcpy(&number, bytes.data(), sizeof(number));
            if (!std::ranges::equal(bytes, Make(number))) {
                faults++;
            } else if (type == 2) {
                faults += number != ordered++;
            } else if (type == 3) {
                faults += number <= version;
                version = number;
            } else {
                faults += seen[number];
                seen[number] = true;
                unordered++;
            }
        }
        bool HasAll() const { return ordered == Count && unordered == Count; }
    } up, down;
    server->hear = [&](Session&, Message& message) { up.Take(message.type, message.data); };
    hear = [&](NetBlob& blob) { down.Take(static_cast<uint8_t>(blob.id.type), BytesOf(blob.payload)); };
    Session& session = *server->Clients().begin()->second;
    uint16_t counter = 0;
    const auto answer = [&](uint8_t type, uint32_t number, uint16_t sequence, uint16_t epoch) {
        Message message;
        message.type = type;
        message.flags = type == 3 ? 1 : 0;
        message.stream = 7;
        message.epoch = epoch;
        message.sequence = sequence;
        message.data = Side::Make(number);
        session.Send(message);
    };

    uint32_t version = 0;
    while (!up.HasAll() || !down.HasAll()) {
        ASSERT_LT(network.now, 3600) << up.ordered << " " << up.unordered << " " << down.ordered << " "
                                     << down.unordered;
        // Slowly enough for the server's numbers, see BlobQueue.h; the client sees to its own.
        for (int i = 0; i < 50 && up.sent < Count; i++, up.sent++) {
            const auto sequence = static_cast<uint16_t>(up.sent);
            Send(Side::Make(up.sent), BlobID::MakeOrdered(sequence));
            Send(Side::Make(up.sent), BlobID());
            answer(2, up.sent, sequence, 0);
            if (++counter == 0) counter = 1;
            answer(1, up.sent, counter, 0);
        }
        Send(Side::Make(version), BlobID::MakeNewestOnly(static_cast<uint16_t>(version), 7), 3);
        answer(3, version, 0, static_cast<uint16_t>(version));
        version++;
        Turn();
    }
    EXPECT_EQ(up.faults, 0u);
    EXPECT_EQ(down.faults, 0u);
    EXPECT_GT(up.version, 100);
    EXPECT_GT(down.version, 100);
    EXPECT_TRUE(closures.empty());
}

// A server that comes back in time has missed nothing; one that does not is given up.
TEST_F(NetTest, WaitsForASilentServer) {
    const auto silence = [this](double seconds) {
        network.weather.lost = 1000;
        Wait(seconds, 0.05);
        network.weather.lost = 0;
    };
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
    int answers = 0;
    hear = [&](NetBlob&) { answers++; };
    Send(std::vector<uint8_t>(3000), BlobID());
    silence(100);
    EXPECT_TRUE(Until([&] { return answers == 1; }));
    silence(150);
    EXPECT_EQ(closures, std::vector{ErrorId::Named("ID_ConnectionError_ClientTimedOutServer")});
    EXPECT_TRUE(Happened(NetEventKind::AllGone));
}

TEST_F(NetTest, GarbageChangesNothing) {
    Garbage garbage(network, ServerHost);
    network.overhear = [&](const platform::SocketAddress& to, std::span<const uint8_t> bytes) {
        if (to == Client) garbage.Collect(bytes);
    };
    ASSERT_TRUE(Connect().IsNull());
    ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
    uint16_t sent = 0, answered = 0;
    hear = [&](NetBlob& blob) { answered += blob.id.sequence == answered; };
    const auto talk = [&] {
        Send(std::vector<uint8_t>(1500), BlobID::MakeOrdered(sent++));
        EXPECT_TRUE(Until([&] { return answered == sent; }, 5)) << sent;
    };
    talk();
    network.overhear = nullptr;
    for (uint32_t i = 0; i < 1'000'000; i++) {
        garbage.Send(Client);
        if (i % 2000 == 0) Turn();
        if (i % 100'000 == 0) talk();
    }
    Wait(5);
    talk();
    EXPECT_TRUE(closures.empty());
}

TEST_F(NetTest, SurvivesAHostileServer) {
    Hostility hostility;
    uint32_t connections = 0;
    for (uint32_t i = 0; i < 30'000; i++) {
        if (server->Clients().empty() || Happened(NetEventKind::AllGone) || Happened(NetEventKind::LoginFailed)) {
            connections++;
            events.clear();
            server = std::make_unique<standin::OnlineServer>(uint16_t{1}, network.Attach(Server));
            net = std::make_unique<Net>(queues, Ref<SessionCipher>(new Flipper), network.Attach(Client));
            Turn();
            events.clear();
            ASSERT_TRUE(Connect().IsNull());
            ASSERT_TRUE(Until([&] { return Happened(NetEventKind::LoggedIn); }));
        }
        hostility.SendTo(*server->Clients().begin()->second);
        if (i % 4 == 0) Turn();
    }
    EXPECT_GT(connections, 10u);
}

TEST(FragmentAssemblerTest, GivesUpWhatNeverComes) {
    std::vector<uint16_t> heard;
    FragmentAssembler assembler([&](Ref<NetBlob> blob) { heard.push_back(blob->id.sequence); });
    double now = 1;
    for (const std::vector<uint16_t>& numbers : {std::vector<uint16_t>{30'000}, {60'000}, {50, 65'000, 65'001}}) {
        for (const uint16_t number : numbers)
            assembler.ReceiveAddFragment({.id = BlobID::MakeOrdered(number)}, {}, 1, now);
        now += 29;
        assembler.Tick(now);
        now += 2;
        assembler.Tick(now);
    }
    const std::vector<uint16_t> expected{30'000, 60'000, 65'000, 65'001};
    EXPECT_EQ(heard, expected);
    assembler.Tick(now + 31);
    EXPECT_EQ(heard.back(), 50) << "behind the end of all numbers";
}

TEST_F(NetTest, StrangersCannotFillTheThreadsLog) {
    struct Recorder final : LogSink {
        int Write(uint32_t, uint32_t, const char* text) override { return told += text, 1; }
        std::string told;
    };
    OrvelleLog::Start(true);
    network_log::Attach();
    const Ref log(new Recorder);
    ThreadLogRegistry::Share()->SetThreadLog(log);
    for (uint32_t i = 0; i < 9; i++) {
        network.Pass(0.25);
        network_log::Report(network_log::Hacker, "header 0x%x\n", i);
    }
    ThreadLogRegistry::Share()->SetThreadLog({});
    OrvelleLog::Stop();
    EXPECT_EQ(log->told,
              "header 0x0\n3 more lines were like the next one\nheader 0x4\n"
              "3 more lines were like the next one\nheader 0x8\n");
}

}  // namespace
