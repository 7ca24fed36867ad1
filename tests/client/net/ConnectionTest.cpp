#include <filesystem>

#include "standin/game/DataShelf.h"
#include "tests/client/net/Stage.h"
#include "tests/support/BadServer.h"
#include "tests/support/ClientPair.h"

// The counter is kept per thread; ConnectionMemory compares its value before and after a transfer.
extern thread_local size_t allocations;  // see Allocations.cpp

using standin::Message;
using standin::Session;

namespace {

using ConnectionTest = Stage;

// The content follows from the arguments alone, so a test can build the same blob again to
// compare. The i / 256 keeps the pattern from repeating every 256 bytes: byte 0 is 0, but byte 256
// is 1, so a piece moved by that distance is noticed. The mark tells blobs of one size apart.
RefHandle<NetBlob> MakeBlob(size_t size, uint16_t queue, uint8_t mark = 0) {
    std::vector<uint8_t> bytes(size);
    for (size_t i = 0; i < size; i++)
        bytes[i] = static_cast<uint8_t>(i * 7 + i / 256 + mark);
    return MakeRef<NetBlob>(std::move(bytes), queue);
}

TEST_F(ConnectionTest, GoesIntoTheWorldAndComesBack) {
    characters->SetWorld(*world, {ServerHost, WorldPort});
    std::vector<std::string> told;
    for (const auto& server : {characters.get(), world.get()})
        server->tell = [&](const std::string& account, const std::string& what) {
            told.push_back(account + " " + what);
        };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }, 2));
    // Three rounds show that a switch can be repeated. ResetAfterSwitch has to bring ServerA back
    // to 1 and drop peer 2, and the world must not keep a session from the round before, so it
    // counts one client each time.
    for (int i = 0; i < 3; i++) {
        client->ResetAfterSwitch();
        EXPECT_EQ(client->ServerA(), 1);
        EXPECT_FALSE(client->FindPeer(2));
        client->EnterWorld();
        characters->SendIntoWorld(*characters->Clients().begin()->second);
        ASSERT_TRUE(Until([&] { return client->ServerA() == 2; }, 2));
        EXPECT_EQ(client->ServerB(), 1);
        EXPECT_EQ(world->Clients().size(), 1u);
    }
    // Later rounds add lines of their own, so the first three are compared. Had there been fewer,
    // resize would add empty strings and the comparison would fail.
    told.resize(3);
    EXPECT_EQ(told,
              (std::vector<std::string>{"traveller logs in", "traveller is connected", "traveller is in the world"}));

    // Each queue has its server, and comes back from there.
    std::string heard;
    characters->hear = [&](Session& from, Message& message) { heard += "c", from.Send(message); };
    world->hear = [&](Session& from, Message& message) { heard += "w", from.Send(message); };
    // The next blob waits until this one is heard, so the letter at queue - 1 belongs to that
    // queue. In the result below, queues 4, 5 and 8 go to the character server and the others to
    // the world.
    for (uint16_t queue = 1; queue <= queue_id::Last; queue++) {
        ASSERT_TRUE(MakeBlob(1000, queue)->EncryptAndSend());
        ASSERT_TRUE(Until([&] { return heard.size() == queue; }, 2)) << queue;
    }
    EXPECT_EQ(heard, "wwwccwwc");
    Wait(1);
    for (uint16_t queue = 1; queue <= queue_id::Last; queue++) {
        const RefHandle<NetBlob> back = queues[queue].TakeFirst();
        ASSERT_TRUE(back) << queue;
        EXPECT_TRUE(std::ranges::equal(back->GetData(), MakeBlob(1000, queue)->GetData())) << queue;
        EXPECT_EQ(back->GetSender(), heard[queue - 1] == 'w' ? 2 : 1);
    }
    // The servers forget the client, but lost stays 0, because a connection the client ends itself
    // does not count as lost.
    client->DisconnectAll();
    Turn(), Wait(1);
    EXPECT_TRUE(characters->Clients().empty() && world->Clients().empty());
    EXPECT_EQ(lost, 0);
}

TEST_F(ConnectionTest, KeepsTimeAndMeasuresTheWay) {
    // The network's clock starts far from zero, so a game time that merely counted up from the
    // start would be off by 5000.
    network.now = 5000;
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    Wait(20);
    EXPECT_NEAR(GameClock::GameTime(), network.now, 0.2);
    EXPECT_NEAR(client->FindPeer(1)->roundTrip, 0.04, 0.021);
    EXPECT_NEAR(characters->Clients().begin()->second->roundTrip, 0.04, 0.031);

    // A time that makes no sense would stop the clock for good.
    characters->Clients().begin()->second->Send(standin::kind::TimeSync, standin::Writer().Put(1e300).bytes);
    Wait(20);
    EXPECT_NEAR(GameClock::GameTime(), network.now, 0.2);
    EXPECT_EQ(lost, 0);
}

TEST_F(ConnectionTest, TellsWhyItCannotConnect) {
    characters.reset();
    // Connect succeeds although no server is there, since it only begins the attempt. The failure
    // arrives later through failures, after twenty attempts. A host name that cannot be resolved,
    // in contrast, is refused by Connect itself.
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return !failures.empty(); }, 100));
    EXPECT_EQ(attempts, 20u);
    EXPECT_EQ(failures.front(), net_error::ClientTimedOutServer);
    EXPECT_FALSE(isConnected);
    EXPECT_FALSE(MakeBlob(1, queue_id::Chat)->EncryptAndSend());
    EXPECT_EQ(client->Connect(1, PString("no.such.host.invalid").ToWide(),
                              std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::AccountOnly, "x"), {}),
              net_error::BadServerAddress);
}

TEST_F(ConnectionTest, ShowsItsTicket) {
    characters->isTicketOf = [](const std::string& account, const std::string& ticket) {
        return account == "traveller" && ticket == "lamp";
    };
    // The wrong ticket goes first and the same client then tries again with the right one. Both
    // words have four letters, so eight bytes of proof hold either.
    for (const PString ticket : {"lamb", "lamp"}) {
        std::vector<uint8_t> proof(8);
        PackCursor cursor = PackCursor::ToPack(proof);
        PString packed = ticket;
        PackString(cursor, packed);
        auto login = std::make_unique<NetAuthenticator>(NetAuthenticator::Kind::LauncherTicket, "traveller", proof);
        ASSERT_TRUE(client->Connect(CharactersPort, PString("10.0.0.1").ToWide(), std::move(login), {}).IsSuccess());
        ASSERT_TRUE(Until([&] { return isConnected || !failures.empty(); }));
        EXPECT_EQ(isConnected, ticket == "lamp");
        // Without this the second round's Until would end at once on the first round's failure.
        failures.clear();
    }
}

// What shares a packet, and what waits for another one.
TEST_F(ConnectionTest, PacksAsAgreed) {
    using Content = std::vector<std::vector<uint32_t>>;  // of each packet: kinds of headers, then sizes of fragments
    Content sent;
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    transport::Peer& peer = *client->FindPeer(1);
    peer.nextInterval = peer.lastAnswered = 1e9;  // no probes and answers of its own
    Wait(0.1);
    // Nothing arrives any more, but overhear still sees what is sent, so the packets can be
    // examined while no answer changes what the client sends next.
    network.weather.lost = 1000;
    network.overhear = [&](const platform::SocketAddress&, std::span<const uint8_t> bytes) {
        standin::Packet packet;
        ASSERT_TRUE(standin::Read(bytes, standin::Speech::Game, packet));
        std::vector<uint32_t>& content = sent.emplace_back();
        for (const standin::Header& each : packet.headers)
            content.push_back(each.kind);
        for (const standin::Fragment& each : packet.fragments)
            content.push_back(static_cast<uint32_t>(each.data.size()));
    };
    // overhear hears both directions, so the server has to go, or its packets would be counted
    // among the client's.
    characters.reset();
    // The bodies hold zeros, as only kinds and sizes are looked at. The remainder leaves sizes
    // below 0xFE as they are and turns 0xFE itself into an empty body.
    const auto queue = [&](std::initializer_list<transport::HeaderKind> kinds) {
        for (const transport::HeaderKind kind : kinds)
            client->QueueHeader(peer, kind, std::vector<uint8_t>(transport::RowOf(kind).size[0] % 0xFE));
    };
    const auto turn = [&] {
        sent.clear();
        Turn(1);
        return sent;
    };
    using enum transport::HeaderKind;
    constexpr uint32_t Ack = 0x4000, Time = 0x1000000, Echo = 0x2000000, Bye = 0x200000, Role = 0x100;
    queue({AckSequence, AckSequence});
    EXPECT_EQ(turn(), (Content{{Ack}, {Ack}})) << "a kind once in a packet";
    // The two probes stay queued through a turn that sends nothing. The acknowledgement queued
    // next takes them along, and the packet lists its headers by ascending kind, not in the order
    // of queueing.
    queue({TimeSync, EchoRequest});
    EXPECT_EQ(turn(), Content{}) << "probes wait for company";
    queue({AckSequence});
    EXPECT_EQ(turn(), (Content{{Ack, Time, Echo}}));
    // The farewell overtakes the acknowledgement queued before it, and the rest follows in a
    // second packet of the same turn. The state is set to Connected by hand so that the packing
    // for a connected peer goes on.
    queue({AckSequence, NetErrorDisconnect, TimeSync});
    peer.state = transport::PeerState::Connected;
    EXPECT_EQ(turn(), (Content{{Bye}, {Ack, Time}})) << "a farewell has its packet for itself";
    peer.state = transport::PeerState::Connected;
    // Unlike the farewell, this header ends the turn's sending: the acknowledgement queued before
    // it has to wait for the next turn.
    queue({AckSequence, RecipientRole});
    EXPECT_EQ(turn(), (Content{{Role}})) << "the end of a batch";
    EXPECT_EQ(turn(), (Content{{Ack}}));
    // 1000 bytes make two full fragments of 448 and a rest of 104. The rest shares the first
    // packet with the acknowledgement and the small message, while the full fragments get a packet
    // each.
    ASSERT_TRUE(MakeBlob(1000, queue_id::Chat)->EncryptAndSend());
    ASSERT_TRUE(MakeBlob(40, queue_id::Chat)->EncryptAndSend());
    queue({AckSequence});
    EXPECT_EQ(turn(), (Content{{Ack, 104, 40}, {448}, {448}}));
}

// Many messages each way through bad weather, among them some that replace each other.
TEST_F(ConnectionTest, LosesNothingInBadWeather) {
    constexpr uint32_t Count = 100'000;
    network.weather = {.lost = 20, .doubled = 50, .late = 50};
    // Only 4096 numbers are left before the sequence wraps to 0, so the wrap happens early in the
    // transfer. It has to be set before Connect.
    firstSequence = 0xFFFFF000;
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    struct Side {
        uint32_t sent = 0;
        std::vector<bool> received = std::vector<bool>(Count);
        uint32_t count = 0, broken = 0, doubled = 0;
        int32_t newest = -1;  // of the values that replace each other
        uint32_t older = 0;

        // One number in a thousand gives 3000 bytes, which need seven fragments of up to 448; the
        // others give 8 to 57 bytes. Number 1007 is such a long one, filled with 239, its lowest
        // byte, behind the four bytes of the number itself.
        static size_t SizeOf(uint32_t number) { return number % 1000 == 7 ? 3000 : 8 + number % 50; }
        static std::vector<uint8_t> Make(uint32_t number) {
            std::vector<uint8_t> bytes(SizeOf(number), static_cast<uint8_t>(number));
            std::memcpy(bytes.data(), &number, sizeof(number));
            return bytes;
        }
        // Values may be skipped, so only their order is checked: one that does not exceed the
        // newest counts as older. Messages must arrive whole and once. The range is tested first
        // because number comes from the received bytes and indexes the vector. Repeats raise count
        // as well, so reaching Count proves that nothing is missing only together with doubled
        // being 0.
        void Take(std::span<const uint8_t> bytes, bool isValue) {
            uint32_t number;
            std::memcpy(&number, bytes.data(), sizeof(number));
            if (isValue) {
                older += static_cast<int32_t>(number) <= newest;
                newest = static_cast<int32_t>(number);
            } else if (number >= Count || !std::ranges::equal(bytes, Make(number))) {
                broken++;
            } else {
                doubled += received[number];
                received[number] = true;
                count++;
            }
        }
    } up, down;
    constexpr uint64_t Value = uint64_t{0x83} << 56 | 0xFFFFFFFF;  // one that newer ones replace
    // The top bit of the id tells the two sorts apart: it is set in 0x83, which begins a value's
    // id, and clear in the 3 of a message's.
    characters->hear = [&](Session&, Message& message) { up.Take(message.data, message.id >> 63); };
    const auto& [id, session] = *characters->Clients().begin();
    uint16_t version = 0;

    while (up.count < Count || down.count < Count) {
        // Bounds the loop in network time, so a transfer that stalls fails instead of running for
        // ever.
        ASSERT_LT(network.now, 3600) << up.count << " " << down.count;
        for (int i = 0; i < 500 && up.sent < Count; i++)
            ASSERT_TRUE(MakeRef<NetBlob>(Side::Make(up.sent++), queue_id::Glue)->EncryptAndSend());
        for (int i = 0; i < 500 && down.sent < Count; i++) {
            Message message;
            message.id = uint64_t{3} << 56 | down.sent;
            message.queue = queue_id::Glue;
            message.data = Side::Make(down.sent++);
            session->Send(message);
        }
        // The content is the version before the increment and the id holds the one after it. The
        // first value is therefore 0, under the id 0x83000001FFFFFFFF, and passes as newer than
        // the initial -1.
        const uint32_t value = version++;
        const uint64_t valueId = Value | uint64_t{version} << 32;
        ASSERT_TRUE(MakeRef<NetBlob>(Side::Make(value), queue_id::Glue, valueId)->EncryptAndSend());
        Message message;
        message.id = valueId;
        message.queue = queue_id::Unread;
        message.data = Side::Make(value);
        session->Send(message);
        Turn();
        while (const RefHandle<NetBlob> blob = queues[queue_id::Glue].TakeFirst())
            down.Take(blob->GetData(), false);
        while (const RefHandle<NetBlob> blob = queues[queue_id::Unread].TakeFirst())
            down.Take(blob->GetData(), true);
    }
    EXPECT_LT(client->FindPeer(1)->lastSequence, 0x80000000) << "the numbers have wrapped";
    for (const Side& side : {up, down}) {
        EXPECT_EQ(side.broken, 0u);
        EXPECT_EQ(side.doubled, 0u);
        EXPECT_EQ(side.older, 0u);
        EXPECT_GT(side.newest, 100);
    }
    EXPECT_TRUE(Until([&] { return session->IsIdle(); }, 30));
    EXPECT_EQ(lost, 0);
}

TEST_F(ConnectionTest, OutlivesSilenceOnlyWithACookie) {
    const auto silence = [this](double seconds) {
        network.weather.lost = 1000;
        Wait(seconds, 100);
        network.weather.lost = 0;
    };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    // A server that comes back in time has missed nothing.
    ASSERT_TRUE(MakeBlob(5000, queue_id::Chat)->EncryptAndSend());
    // The blob was sent just before, so it gets through only if it is sent again once the silence
    // is over.
    silence(100);
    EXPECT_TRUE(
        Until([&] { return characters->Clients().begin()->second->IsIdle() && queues[queue_id::Chat].TakeFirst(); }));
    // A client that stood still has not heard it, but does not blame it.
    Turn(200'000);
    Wait(5);
    EXPECT_EQ(lost, 0);

    // The limit lies between the 100 seconds survived above and these 160. The long single turn
    // before did not count, as the client was not running to notice a silence.
    silence(160);
    EXPECT_EQ(lost, 1);
    EXPECT_FALSE(MakeBlob(1, queue_id::Chat)->EncryptAndSend());

    // A new client finds the server where it was. With a cookie it is taken in again.
    BeginClient();
    // Cleared by hand so that Until waits for the new client and cannot end on the value the old
    // one left.
    isConnected = false;
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    characters = MakeServer(standin::GameServer::Role::Characters, CharactersPort);  // which knows nobody any more
    // Both sides must know the same number. The new server has no session for this client and
    // takes it in again by the cookie alone; lost stays at 1, which is from the first half.
    client->FindPeer(1)->cookie = 77;
    characters->Expect(77);
    Wait(150, 100);
    EXPECT_TRUE(
        Until([&] { return client->FindPeer(1) && client->FindPeer(1)->state == transport::PeerState::Connected; }));
    EXPECT_EQ(lost, 1);
    ASSERT_TRUE(MakeBlob(5000, queue_id::Chat)->EncryptAndSend());
    EXPECT_TRUE(Until([&] { return bool(queues[queue_id::Chat].TakeFirst()); }));
}

// Whoever has no world yet has nothing without it. In one, he hears of others without harm.
TEST_F(ConnectionTest, GivesUpSilentServers) {
    constexpr double GivenUp = 350;
    const platform::SocketAddress nobody{ServerHost, 9999};
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    characters->SetWorld(*world, {ServerHost, WorldPort});
    client->EnterWorld();
    characters->SendIntoWorld(*characters->Clients().begin()->second);
    ASSERT_TRUE(Until([&] { return client->ServerA() == 2; }));
    // The referral names an address where nobody listens. As the client is already in a world,
    // giving up on it adds one failure but breaks nothing.
    const transport::Referral referral{.cookie = 7, .address = transport::WireAddress::Of(nobody), .recipientId = 9};
    const std::span<const uint8_t> body = transport::BytesOf(referral);
    characters->Clients().begin()->second->Send(standin::kind::Referral, {body.begin(), body.end()});
    Wait(GivenUp, 100);
    EXPECT_EQ(failures.size(), 1u);
    EXPECT_EQ(lost, 0);

    // Back to having no world. This time the silent address is the world he waits for, so the same
    // wait costs him the connection.
    client->ResetAfterSwitch();
    client->EnterWorld();
    characters->SetWorld(*world, nobody);
    characters->SendIntoWorld(*characters->Clients().begin()->second);
    Wait(GivenUp, 100);
    EXPECT_EQ(lost, 1);
}

TEST_F(ConnectionTest, EndsSoonWhenTheServerBeginsAnew) {
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    // The new servers have no session for the client and it holds no cookie, so the end comes
    // within 5, long before the silence limit would bring it.
    MakeServers();
    EXPECT_TRUE(Until([&] { return lost == 1; }, 5));
}

// The player hears of it although not even a farewell can be sent.
TEST_F(ConnectionTest, TellsThatItsOwnNetworkIsGone) {
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    // EncryptAndSend still succeeds below, so its result does not tell that the network is gone.
    // The loss shows after the same 160 seconds as with a silent server.
    network.isUnreachable = true;
    ASSERT_TRUE(MakeBlob(5000, queue_id::Chat)->EncryptAndSend());
    Wait(160, 100);
    EXPECT_EQ(lost, 1);
}

TEST_F(ConnectionTest, ServersSayFarewell) {
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    // What the server is given is the hash of the name, and the client has to find the full error
    // record that belongs to it.
    characters->Dismiss(*characters->Clients().begin()->second, StringHash("ID_ConnectionError_SecondLogon"));
    ASSERT_TRUE(Until([&] { return lost == 1; }, 15));
    EXPECT_EQ(failures, std::vector{net_error::Named("ID_ConnectionError_SecondLogon")});
    Wait(0.1);
    EXPECT_TRUE(characters->Clients().empty());
}

TEST_F(ConnectionTest, ServersTellWhatIsWrongWithAConnection) {
    constexpr NetErrorRecord Why = net_error::RunningSpeedhack;
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    // The record travels as two numbers, token and then table, from which the client has to arrive
    // at an equal record.
    characters->Clients().begin()->second->Send(standin::kind::NetErrorReport,
                                                standin::Writer().Put(Why.token).Put(Why.table).bytes);
    ASSERT_TRUE(Until([&] { return lost == 1; }, 2));
    EXPECT_EQ(failures, std::vector{Why});
}

// Anybody can send log-ins from addresses that are not his.
TEST_F(ConnectionTest, NobodyCrowdsOthersOut) {
    std::vector<uint8_t> login;
    // Keeps the first packet overheard, the client's log-in, to be sent again from a thousand
    // other ports.
    network.overhear = [&](const auto&, std::span<const uint8_t> bytes) {
        if (login.empty()) login.assign(bytes.begin(), bytes.end());
    };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }, 2));
    for (uint16_t port = 10000; port < 11000; port++) {
        (void)network.Attach({ClientHost, port})->Send({ServerHost, CharactersPort}, login);
        if (port % 500 == 0) Turn();
    }
    Wait(1);
    // A thousand copies were sent and 300 sessions exist. The real client is among them, as its
    // blob still comes back below.
    EXPECT_EQ(characters->Clients().size(), 300u);
    ASSERT_TRUE(MakeBlob(10, queue_id::Chat)->EncryptAndSend());
    EXPECT_TRUE(Until([&] { return bool{queues[queue_id::Chat].TakeFirst()}; }, 2));
}

// After a frame that hung, say. Rules may wait before they answer, so nobody is heard without end.
TEST_F(ConnectionTest, WhoSaysMuchAtOnceIsHeardByAndBy) {
    constexpr size_t Count = 5000;
    size_t heard = 0;
    characters->hear = [&](Session&, Message&) { heard++; };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }, 2));
    // No turn runs in between, so the server gets the whole heap at once. After a while it has
    // heard less than half, and in the end the full number, so the rest was put off and not
    // dropped.
    for (size_t i = 0; i < Count; i++)
        ASSERT_TRUE(MakeBlob(10, queue_id::Chat)->EncryptAndSend());
    Wait(1);
    EXPECT_LT(heard, Count / 2);
    EXPECT_TRUE(Until([&] { return heard == Count; }, 20)) << heard;
}

// A run of changes is told by two words, however long it is.
TEST_F(ConnectionTest, NobodyHasMoreChangesThanTheServerCanHold) {
    std::filesystem::create_directories(In("changes/7"));
    std::filesystem::create_directories(In("changes/2000000000"));
    const standin::DataShelf data(*characters, In("changes"));
    std::string told;
    characters->tell = [&](const auto&, const std::string& what) { told = what; };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }, 2));
    constexpr uint32_t Histories = 0x10038, Language = 1, Files = 1;
    // The first run covers 1'999'999'990 changes from 7 on and so ends at 1'999'999'996; the
    // second begins at 2'000'000'001. Of the two changes on the shelf, 7 is covered and
    // 2'000'000'000 lies in the gap, hence one is lacking. The total of both lengths,
    // 4'147'483'638, still fits 32 bits, but stepping through such runs would take far too long.
    constexpr int32_t First = 7, Length = 1'999'999'990, Last = 2'000'000'001;
    standin::Writer said;
    said.Put(Histories).Put(Language).Put(Files).Put(uint64_t{1} << 32).Put(uint32_t{Length} + 0x80000000);
    said.Put(-Length).Put(First).Put(INT32_MIN).Put(Last);
    ASSERT_TRUE(MakeRef<NetBlob>(std::move(said.bytes), queue_id::Data)->EncryptAndSend());
    EXPECT_TRUE(Until([&] { return told == "lacks 1 changes of the data"; }, 2)) << told;
}

// A client goes on as if there were none.
TEST_F(ConnectionTest, GarbageChangesNothing) {
    Garbage garbage(network, ServerHost);
    characters->SetWorld(*world, {ServerHost, WorldPort});
    characters->entered = [this](Session& session) { characters->SendIntoWorld(session); };
    network.overhear = [&](const platform::SocketAddress& to, std::span<const uint8_t> bytes) {
        if (to.host == ClientHost) garbage.Collect(bytes);
    };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return client->ServerA() == 2; }));
    // Each talk gets another mark, so an echo of an earlier blob cannot pass for the present one.
    uint8_t mark = 0;
    const auto talk = [&] {
        ASSERT_TRUE(MakeBlob(1500, queue_id::Chat, ++mark)->EncryptAndSend());
        EXPECT_TRUE(Until(
            [&] {
                const RefHandle<NetBlob> back = queues[queue_id::Chat].TakeFirst();
                return back && std::ranges::equal(back->GetData(), MakeBlob(1500, 1, mark)->GetData());
            },
            5))
            << int{mark};
    };
    talk();
    // From here on the garbage draws on what was collected during the log-in, the way into the
    // world and the first talk.
    network.overhear = nullptr;
    for (uint32_t i = 0; i < 1'000'000; i++) {
        garbage.Send({ClientHost, clientPort});
        if (i % 2000 == 0) Turn();
        if (i % 100'000 == 0) talk();
    }
    Wait(5);
    talk();
    EXPECT_EQ(client->ServerA(), 2);
    EXPECT_EQ(client->ServerB(), 1);
    EXPECT_EQ(client->FindPeer(1)->received.MissingCount(), 0u);
    EXPECT_EQ(lost, 0);
    EXPECT_TRUE(failures.empty());
}

// The connection may break, no more.
TEST_F(ConnectionTest, SurvivesAHostileServer) {
    Hostility hostility;
    uint32_t connections = 0;
    for (uint32_t i = 0; i < 30'000; i++) {
        // Once the connection has broken, client and servers are both made anew, with flags and
        // failures cleared so that the waiting starts afresh. The long blob gives the new
        // connection something to be busy with.
        if (characters->Clients().empty() || client->ServerB() == 0) {
            connections++;
            isConnected = false;
            failures.clear();
            BeginClient();
            MakeServers();
            ASSERT_TRUE(Connect().IsSuccess());
            ASSERT_TRUE(Until([&] { return isConnected; }));
            ASSERT_TRUE(MakeBlob(3000, queue_id::Chat)->EncryptAndSend());
            Turn();
        }
        hostility.SendTo(*characters->Clients().begin()->second);
        if (i % 4 == 0) Turn();
        // Nobody reads these queues here, so they are emptied each round to keep them from
        // growing.
        for (ReceiverData& queue : queues)
            queue.Clear();
    }
    // Shows that connections did break and were made again, so the rounds were not spent on a dead
    // one.
    EXPECT_GT(connections, 10u);
}

// Others hear nothing of it.
TEST_F(ConnectionTest, ServersSurviveAHostileClient) {
    std::vector<uint8_t> login;
    network.overhear = [&](const auto&, std::span<const uint8_t> bytes) {
        if (login.empty()) login.assign(bytes.begin(), bytes.end());
    };
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }, 2));
    const auto port = network.Attach({ClientHost, 9998});
    Hostility hostility;
    std::optional<ForgedClient> forged;
    uint32_t connections = 0;
    for (uint32_t i = 0; i < 30'000; i++) {
        // The real client is in the same list, so the forged one is picked out by its port.
        const auto known = std::ranges::find_if(characters->Clients(),
                                                [](const auto& each) { return each.second->address.port == 9998; });
        if (known == characters->Clients().end()) {
            port->Send({ServerHost, CharactersPort}, login);
            // The forged client was built from the session that is now gone, so it has to be built
            // again from the next one.
            forged.reset();
            Wait(0.05);
            continue;
        }
        if (!forged) {
            connections++;
            forged.emplace(*known->second, *port, platform::SocketAddress{ServerHost, CharactersPort});
            // Gives the server packets of its own to be asked for again. The request below names
            // two numbers, 21 and then 6, in descending order.
            for (int packet = 0; packet < 50; packet++)
                known->second->Send(standin::kind::TimeSync, standin::Bytes(8));
            Wait(0.1);
            // What he says that he misses should ascend.
            forged->Send(standin::kind::RequestRetransmit, standin::Writer().Put(2u).Put(21u).Put(6u).bytes);
        }
        hostility.SendTo(*forged);
        if (i % 4 == 0) Turn();
    }
    EXPECT_GT(connections, 10u);
    ASSERT_TRUE(MakeBlob(10, queue_id::Chat)->EncryptAndSend());
    EXPECT_TRUE(Until([&] { return bool{queues[queue_id::Chat].TakeFirst()}; }, 2));
}

// Its packets are sound, but more than anybody needs, and it confirms nothing in time.
TEST_F(ConnectionTest, OutlivesAFloodOfQuestions) {
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    for (int i = 0; i < 1500 && !characters->Clients().empty(); i++) {
        for (int question = 0; question < 64; question++)
            characters->Clients().begin()->second->Send(standin::kind::EchoRequest, standin::Bytes(4));
        Turn(1);
    }
    // Up to 96'000 questions were asked, 64 a turn, so the answers waiting to be sent must be
    // limited in number.
    EXPECT_LT(client->FindPeer(1)->headers.size(), 200u);

    // Nor does it make a connection that has no place.
    standin::Packet packet;
    packet.flags = standin::kind::ConnectResponse;
    packet.recipient = 300;
    packet.iteration = 1;
    const standin::Bytes response(32, 1);
    const auto port = network.Attach({ServerHost, 9999});
    // The checksum is right, so the response is not turned away as damaged. It has to fail because
    // nobody asked recipient 300 for a connection.
    port->Send({ClientHost, clientPort}, standin::Write(packet, response, standin::Sum(response)));
    Wait(0.1);
    EXPECT_FALSE(client->FindPeer(300));
}

TEST(ConnectionMemory, TakesNoneForAPacketOnceItRuns) {
    ClientPair pair;
    ASSERT_TRUE(pair.Connect());
    size_t taken = 0;
    // The second transfer overwrites taken, so the first merely lets buffers grow to their size.
    // 5'000'000 bytes make 11'161 fragments of up to 448, against fewer than a hundred
    // allocations.
    for (int transfer = 0; transfer < 2; transfer++) {
        for (int i = 0; i < 300; i++)
            pair.Turn();  // until all is confirmed
        const size_t before = allocations;
        ASSERT_TRUE(pair.a.packets.SendBlob(MakeBlob(5'000'000, queue_id::Glue), 1));
        while (!pair.b.received.TakeFirst())
            pair.Turn();
        taken = allocations - before;
    }
    EXPECT_LT(taken, 100u) << "for eleven thousand packets";
}

}  // namespace
