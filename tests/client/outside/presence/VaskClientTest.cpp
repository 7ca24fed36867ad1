// The client's end of the presence library: what becomes of events, requests and lost connections.

#include <gtest/gtest.h>

#include "client/outside/presence/VaskClient.h"
#include "tests/client/outside/presence/standin/Standin.h"

namespace {

class VaskClientTest : public testing::Test, protected VaskListener {
protected:
    void SetUp() override {
        // Clears what an earlier test may have left in the library's static object. It has to come
        // before Connect, which returns the answer set there.
        standin = PresenceStandin();
        ASSERT_TRUE(client->LoadLibrary("presence_standin.dll"));
        client->AddListener(*this);
        ASSERT_TRUE(client->Connect(u"there", 7, 0));
        Happen({.id = 0x1300});
    }
    // Queues an event and has it delivered before returning, so whatever it points to need only
    // live for this call.
    void Happen(const VaskEvent& event) {
        standin.events.push_back(event);
        client->DispatchEvents();
    }
    // Hands over what was told and leaves the string empty, so each check sees only what is new.
    std::string Take() { return std::exchange(told, {}); }

    void OnLine(Line line) override { told += "line " + std::to_string(static_cast<int>(line)) + "; "; }
    void OnFriends(const std::vector<BraskenUserStatus>& friends) override {
        for (const BraskenUserStatus& each : friends)
            OnFriend(each);
    }
    void OnFriend(const BraskenUserStatus& status) override {
        told += std::string(status.name.ToNarrow().Text()) + " " + std::to_string(status.presence) + "; ";
    }
    void OnRoomText(uint32_t room, const wpstring& user, const wpstring& text, std::span<const uint8_t> note) override {
        told += std::to_string(room) + " " + user.ToNarrow().Text() + ": " + text.ToNarrow().Text() + " " +
                std::to_string(note.size()) + "; ";
    }
    void OnPrivateText(const wpstring& user, const wpstring& text, std::span<const uint8_t>) override {
        told += std::string(user.ToNarrow().Text()) + " whispers " + text.ToNarrow().Text() + "; ";
    }

    // Makes a sink that writes down the error number and the event's field a when its request is
    // answered. It holds a pointer to the fixture, so it must not be answered after the test has
    // ended.
    VaskClient::Sink Waiting() {
        auto tell = [this](uint32_t error, const VaskEvent& event) {
            told += "error " + std::to_string(error) + " with " + std::to_string(event.a) + "; ";
        };
        return MakeRef<VaskReplySink<decltype(tell)>>(tell);
    }

    // The order of these members matters. They are destroyed from the last to the first, so the
    // client goes while told and the library are still there, and the library is let go last.
    const platform::Library keeper{"presence_standin.dll"};
    PresenceStandin& standin = *keeper.Find<decltype(TheStandin)>("TheStandin")();
    std::string told;
    std::unique_ptr<VaskClient> client = std::make_unique<VaskClient>();
};

// Event fields are plain numbers, and pointers travel in them as such.
uintptr_t Word(const void* pointer) {
    return reinterpret_cast<uintptr_t>(pointer);
}

TEST_F(VaskClientTest, TellsWhatHappens) {
    client->SetName(u"Home");
    // The second name changes nothing: below, "@Home" is cut from names and "@Elsewhere" stays.
    client->SetName(u"Elsewhere");
    const uint8_t bytes[3] = {};
    const VaskBlock note{3, bytes};
    const VaskFriend friends[] = {{u"Eva@Home", 9, nullptr}, {u"Bo@Elsewhere", 0, u""}};
    // Each row is an event and what the listener hears of it. A friend event without data must not
    // have its fields read: 1 is no address, so an empty name with presence 0 is told. The line
    // break in "one\ntwo" becomes a space. Ids that mean nothing to the client are passed over in
    // silence.
    const std::pair<VaskEvent, std::string> rows[] = {
        {{.id = 0x430C, .first = 2, .second = Word(friends)}, "Eva 9; Bo@Elsewhere 0; "},
        {{.id = 0x430C}, ""},
        {{.id = 0x430D, .first = Word(u"Eva@Home"), .second = 1}, "Eva 1; "},
        {{.hasData = false, .id = 0x430D, .first = 1, .second = 1}, " 0; "},
        {{.id = 0x5316, .first = 4, .second = Word(u"Eva"), .b = Word(u"one\ntwo"), .c = Word(&note)},
         "4 Eva: one two 3; "},
        {{.id = 0x5317, .first = Word(u"Eva"), .a = Word(u"hush")}, "Eva whispers hush; "},
        {{.id = 0x5318, .first = 4}, ""},
        {{.id = 0x9999}, ""},
        {{.id = 0x1305}, "line 0; "},
    };
    Take();
    for (const auto& [event, expected] : rows) {
        Happen(event);
        EXPECT_EQ(Take(), expected) << std::hex << event.id;
    }
}

TEST_F(VaskClientTest, ARequestIsAnsweredOnceOrNotAtAll) {
    client->SetName(u"Home");
    Take();
    ASSERT_TRUE(client->FriendAdd(u"Eva", Waiting()));
    ASSERT_TRUE(client->GetFriendsList(Waiting()));
    EXPECT_TRUE(standin.calls.ends_with("add Eva@Home; friends; ")) << standin.calls;
    const VaskEvent failure{.id = 0x4201, .first = Word(standin.sinks[0]), .second = 0xC1121009, .a = 5};
    // A completion without data is dropped and leaves the request waiting, as the next event shows
    // by still reaching the sink. When a request fails, the sink gets 0 for a, not the 5 of the
    // event.
    Happen({.hasData = false, .id = 0x4201, .first = Word(standin.sinks[0])});
    EXPECT_EQ(Take(), "");
    Happen(failure);
    EXPECT_EQ(Take(), "error 51008 with 0; ");
    Happen(failure);
    EXPECT_EQ(Take(), "") << "its sink has gone";
    Happen({.id = 0x4200, .first = Word(standin.sinks[1]), .a = 5});
    EXPECT_EQ(Take(), "error 0 with 5; ");

    standin.answer = 0xC1120005;
    // References show who holds a sink. A request refused at once leaves only the test's own, 1.
    // One that has started is held by the client too, 2, until the client is destroyed.
    const VaskClient::Sink refused = Waiting();
    EXPECT_FALSE(client->SendToRoomEx(3, u"hello", {}, refused));
    EXPECT_EQ(refused->References(), 1);
    standin.answer = IVaskClient::Started;
    const VaskClient::Sink forgotten = Waiting();
    EXPECT_TRUE(client->SendToRoomEx(3, u"hello", {}, forgotten));
    EXPECT_EQ(forgotten->References(), 2);
    client.reset();
    EXPECT_EQ(forgotten->References(), 1);
    // Each interface taken from the library has been given back.
    EXPECT_EQ(standin.references, 0u);
}

TEST_F(VaskClientTest, ALostConnectionIsMadeAgain) {
    EXPECT_EQ(Take(), "line 1; ");
    standin.calls.clear();
    Happen({.id = 0x1301});
    EXPECT_EQ(Take(), "line 3; ");
    EXPECT_EQ(standin.calls, "connect there 7; ");
    EXPECT_FALSE(client->FriendAdd(u"Eva", Waiting())) << "nobody would hear it";
    Happen({.id = 0x1302});
    EXPECT_EQ(Take(), "line 4; ");
    Happen({.id = 0x1300});
    EXPECT_EQ(Take(), "line 2; ");
    standin.answer = 0xC1120401;
    Happen({.id = 0x1301});
    EXPECT_EQ(Take(), "line 3; line 4; ") << "it is not even tried";
    standin.answer = IVaskClient::Started;
    Happen({.id = 0x1300});
    client.reset();
    EXPECT_EQ(standin.calls, "connect there 7; connect there 7; connect there 7; disconnect; ");
}

TEST_F(VaskClientTest, ShowsTheLibrarysTicket) {
    const auto proof = MakeRef<VaskAuthSink>(client->GetTicket());
    EXPECT_EQ(std::string(proof->GetTicket().begin(), proof->GetTicket().end()), "abc");
    ASSERT_TRUE(client->Authenticate(proof));
    // Each row is the service's answer and the result the sink keeps. They are the same but for
    // the last, 0xC1120011, which is kept as 0xC1121006.
    const std::pair<online::Result, online::Result> rows[] = {
        {0, 0}, {0xC1121005, 0xC1121005}, {0xC112080C, 0xC112080C}, {0xC1120011, 0xC1121006}};
    for (const auto& [answer, kept] : rows) {
        const auto sink = MakeRef<VaskAuthSink>();
        ASSERT_TRUE(client->Authenticate(sink));
        Happen({.id = 0xF200, .first = Word(standin.sinks.back()), .second = answer});
        EXPECT_TRUE(sink->IsDone());
        EXPECT_EQ(sink->GetResult(), kept) << std::hex << answer;
    }
    // Only the latest sink was answered each time, so the first one is still waiting.
    EXPECT_FALSE(proof->IsDone());
    // The service may bring another one before it answers, or fail to.
    const uint8_t bytes[] = {'n', 'e', 'w'};
    const VaskBlock brought{3, bytes};
    const auto sink = MakeRef<VaskAuthSink>();
    ASSERT_TRUE(client->Authenticate(sink));
    // A ticket that is brought replaces the sink's own but does not end the request. Only the
    // completion after it does, unless the bringing itself fails.
    Happen({.id = 0xF203, .first = Word(standin.sinks.back()), .a = Word(&brought)});
    EXPECT_FALSE(sink->IsDone());
    Happen({.id = 0xF200, .first = Word(standin.sinks.back())});
    EXPECT_TRUE(sink->IsDone());
    EXPECT_EQ(sink->GetTicket().size(), 3u);
    ASSERT_TRUE(client->Authenticate(proof));
    Happen({.id = 0xF203, .first = Word(standin.sinks.back()), .second = 0xC1120010});
    EXPECT_TRUE(proof->IsDone()) << "nobody waits for ever";
}

TEST(VaskResult, HasNamesAndNumbers) {
    // A result without a name still gets a number: 0xC112080A has an empty name and 51009. The row
    // 0x4112001B lacks the top bit that marks failure and has both all the same.
    const std::tuple<online::Result, const char*, uint32_t> rows[] = {
        {0, "", 0},
        {0xC112000C, "QX_E_INVALID_CHARACTER", 200},
        {0xC112001A, "QX_E_TOO_MANY", 51009},
        {0x4112001B, "QX_S_ALREADY_EXISTS", 51012},
        {0xC112040F, "QX_E_CONNECTION_DROPPED_LOST", 51009},
        {0xC112080A, "", 51009},
        {0xC112080E, "QX_E_KELLET_NAME_CHANGED", 51009},
        {0xC1121C04, "QX_E_NOT_FOUND", 51017},
        {0xC1122004, "QX_E_INVALID_OWNERID", 51009},
        {0xC1122005, "", 51009},
    };
    for (const auto& [result, name, number] : rows) {
        EXPECT_EQ(vask_result::NameOf(result), name);
        EXPECT_EQ(vask_result::ErrorNumberOf(result), number) << name;
    }
}

}  // namespace
