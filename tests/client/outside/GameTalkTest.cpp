// Chat through the game connection: the chat library, the client's connection, the game's server and the chat engine.

#include "client/outside/TalkClientLoader.h"
#include "standin/chat/ChatServer.h"
#include "standin/game/TalkRelay.h"
#include "tests/client/net/Stage.h"

namespace {

class GameTalkTest : public Stage, protected TalkListener {
protected:
    static constexpr platform::SocketAddress Engine{ServerHost, 7312};

    void OnRoomMessage(int32_t room, const wpstring& speaker, const wpstring& text, std::span<const uint8_t>) override {
        heard.AppendFormat("%d %s: %s\n", room, speaker.ToNarrow(), text.ToNarrow());
    }
    // Takes everything one stage further per round: the relay, then the engine, then the blobs
    // that wait in the chat queue, which reach the loader only here. The condition is asked last,
    // so it sees what this round brought. Waiting in any other way would leave the talk standing
    // still.
    bool Passes(const std::function<bool()>& holds) {
        return Until([&] {
            relay->Turn();
            engine.Turn();
            while (const RefHandle<NetBlob> blob = queues[queue_id::Chat].TakeFirst())
                loader.HandleBlob(*blob);
            return holds();
        });
    }
    void SetUp() override {
        Stage::SetUp();
        // Made only after the base has set up, because it needs the characters. Each connection
        // gets a port of its own, the first 5001.
        relay.emplace(*characters, Engine, [this] { return network.Attach({ServerHost, ++lastPort}); });
    }

    PString heard;
    uint16_t lastPort = 5000;
    standin::ChatServer engine{network.Attach(Engine)};
    std::optional<standin::TalkRelay> relay;
    TalkClientLoader loader;
};

struct Request final : TalkRequest {
    // Holds a reference to the test's list, which must live until the last answer has come.
    explicit Request(std::vector<online::Result>& where) : ends(where) {}
    void OnDone(online::Result result) override { ends.push_back(result); }
    std::vector<online::Result>& ends;
};

TEST_F(GameTalkTest, WordsGoBothWays) {
    ASSERT_TRUE(loader.Load("talkclient.dll", this, u"M\u00FCller"));
    ASSERT_TRUE(Connect("M\xFCller").IsSuccess());
    ASSERT_TRUE(Passes([&] { return !heard.IsEmpty(); }));
    EXPECT_EQ(heard, "1 : Welcome, M\xFCller. Nobody else is here.\n");

    std::vector<online::Result> ends;
    const auto say = [&](int32_t room) {
        // The cast to the base comes first, because a number made from a pointer may only be
        // turned back into the type it was made from.
        const auto request = reinterpret_cast<uintptr_t>(static_cast<TalkRequest*>(new Request(ends)));
        return TalkClientLoader::GetClient()->SendRequestEx(room, u"Hello", request, 0, 0, nullptr);
    };
    // Ok says only that the words were sent off. The engine's verdict comes through OnDone(), and
    // for room 4 it is NotInRoom.
    EXPECT_EQ(say(1), online::Ok);
    EXPECT_EQ(say(4), online::Ok);
    ASSERT_TRUE(Passes([&] { return ends.size() == 2; }));
    EXPECT_EQ(ends, (std::vector{online::Ok, standin::ChatServer::NotInRoom}));

    // Somebody who speaks to the engine itself.
    const auto eva = network.Attach({ClientHost, 1});
    eva->Send(Engine, standin::Write(standin::MakeEnter(1, 1, u"Eva")));
    heard.Clear();
    ASSERT_TRUE(Passes([&] { return !heard.IsEmpty(); }));
    EXPECT_EQ(heard, "1 : Eva comes in.\n");

    // She hears by which name the server knows him now.
    relay->nameOf = [](const std::string&) { return "Bo"; };
    EXPECT_EQ(say(1), online::Ok);
    ASSERT_TRUE(Passes([&] { return ends.size() == 3; }));
    std::string told;
    std::array<uint8_t, 1024> room;
    size_t size = 0;
    for (platform::SocketAddress from; eva->Receive(room, size, from) == platform::Arrival::Datagram;)
        told.append(room.begin(), room.begin() + static_cast<std::ptrdiff_t>(size));
    // The text travels in characters of two bytes. Without the zero bytes its plain letters can be
    // searched for as a narrow string.
    std::erase(told, '\0');
    EXPECT_NE(told.find("Bo\5Hello"), told.npos) << told;

    // Whoever plays under a name that he ignores is silent for him.
    characters->ignores = [](const auto&, const std::string& speaker) { return speaker == "M\u00FCller"; };
    heard.Clear();
    // Bo speaks before Eva, so his words would have been heard by the time hers arrive. Her line
    // standing alone shows that his was held back.
    for (const char16_t* const name : {u"Bo", u"Eva"}) {
        eva->Send(Engine, standin::Write(standin::MakeEnter(2, 2, name)));
        eva->Send(Engine, standin::Write({.id = 3, .kind = standin::ChatRequest::Say, .number = 2, .text = u"Hi"}));
    }
    ASSERT_TRUE(Passes([&] { return !heard.IsEmpty(); }));
    EXPECT_EQ(heard, "2 Eva: Hi\n");
}

}  // namespace
