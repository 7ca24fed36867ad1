// Two players at the stand-in service.

#include <filesystem>
#include <gtest/gtest.h>

#include "client/outside/presence/VaskClient.h"
#include "client/qualities/records/Presence.h"
#include "core/PackedBytes.h"
#include "standin/presence/PresenceSeal.h"
#include "standin/presence/PresenceServer.h"
#include "tests/support/HttpThread.h"
#include "tests/support/Patience.h"

namespace standin {

namespace {

// A server with its three hooks filled in, driven without any network. Time is whatever number a
// test passes as now, so sessions grow old without waiting.
class PresenceServerTest : public testing::Test {
protected:
    PresenceServerTest() {
        server.issueTicket = [](const std::string& name, const std::string&) { return "ticket of " + name; };
        // The hooks are given names in lower case: Kim enters as "Kim" and is still found to be a
        // keeper here.
        server.isKeeper = [](const std::string& name, const std::string&) { return name == "kim"; };
        server.tell = [this](const std::string& what) { log += what + "\n"; };
    }

    // Sends one note as a client would and returns the answer. Both posts go through Write and
    // Read on the way, so a field that is lost in writing makes the tests fail too. Since now is 0
    // by default, a test that has moved on must pass its own time.
    PresencePost Ask(uint64_t session, PresenceNote note, double now = 0) {
        PresencePost travelled;
        EXPECT_TRUE(travelled.Read(PresencePost{session, {std::move(note)}}.Write()));
        PresencePost answer;
        EXPECT_TRUE(answer.Read(server.Answer(travelled, now).Write()));
        return answer;
    }
    // Brings a player in and returns his session. Hello in session 0 opens the session and brings
    // back a block, and that block is the right ticket to show. On the way it checks that a
    // request before the ticket is refused, and that a wrong ticket does not spoil the session for
    // the right one.
    uint64_t Enter(const std::u16string& name) {
        const PresencePost hello = Ask(0, {.kind = PresenceNote::Hello, .name = name});
        EXPECT_EQ(Ask(hello.session, {.kind = PresenceNote::AddFriend}).notes.at(0).result,
                  PresenceServer::NotLoggedIn);
        EXPECT_EQ(Ask(hello.session, {.kind = PresenceNote::ShowTicket, .block = {'x'}}).notes.at(0).result,
                  PresenceServer::WrongTicket);
        Ask(hello.session, {.kind = PresenceNote::ShowTicket, .block = hello.notes.at(0).block});
        return hello.session;
    }

    PresenceServer server;
    std::string log;
};

TEST_F(PresenceServerTest, FriendsSeeEachOtherComeAndGo) {
    const uint64_t ada = Enter(u"Ada");
    const PresencePost added = Ask(ada, {.kind = PresenceNote::AddFriend, .name = u"Bo@home"});
    // The first note is the result of the request, the second tells how the new friend is: Bo has
    // not entered yet, so his presence is 0.
    ASSERT_EQ(added.notes.size(), 2u);
    EXPECT_EQ(added.notes[0].result, 0u);
    EXPECT_EQ(added.notes[1].people.at(0).presence, 0u);
    const uint64_t bo = Enter(u"Bo");
    // Any post brings along the news that has gathered, after the results of its own notes. So
    // note 0 answers SetLocation and note 1 says that Bo has come.
    PresencePost news = Ask(ada, {.kind = PresenceNote::SetLocation, .text = u"Ada of the Mill"});
    EXPECT_EQ(news.notes.at(1).kind, PresenceNote::Friend);
    EXPECT_EQ(news.notes.at(1).number, 1u);

    EXPECT_EQ(Ask(bo, {.kind = PresenceNote::SendToUser, .name = u"ada of the mill", .text = u"hi"}).notes[0].result,
              0u);
    // A post without notes only fetches news. This one also shows at time 6 that Ada is still
    // there, while Bo is last heard at time 0. That is why Turn(7) drops him and keeps her.
    news = server.Answer({ada, {}}, 6);
    EXPECT_EQ(news.notes.at(0).text, u"hi");
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::AddIgnored, .name = u"bo"}, 6).notes[0].result, 0u);
    EXPECT_EQ(Ask(bo, {.kind = PresenceNote::SendToUser, .name = u"ada"}).notes[0].result, PresenceServer::Denied);
    // Ignoring goes one way only, and a name that never entered ignores nobody.
    EXPECT_TRUE(server.Ignores("Ada", "Bo") && !server.Ignores("Bo", "Ada") && !server.Ignores("Cy", "Ada"));
    server.Turn(7);
    news = server.Answer({ada, {}}, 7);
    EXPECT_EQ(news.notes.at(0).kind, PresenceNote::Friend);
    EXPECT_EQ(news.notes.at(0).number, 0u);
    EXPECT_EQ(server.Answer({bo, {}}, 7).session, 0u) << "he has to come in anew";
}

TEST_F(PresenceServerTest, WhoeverLooksAtHisCharactersIsAway) {
    const uint64_t ada = Enter(u"Ada"), bo = Enter(u"Bo");
    Ask(bo, {.kind = PresenceNote::SetLocation, .text = u"The Smith"});
    Ask(ada, {.kind = PresenceNote::AddFriend, .name = u"Bo"});
    server.LeaveWorld("Bo");
    EXPECT_EQ(server.Answer({ada, {}}, 1).notes.at(0).number, 0u);
    // Neither flags nor a location without text brings him back into the world. Only a location
    // with a text does, as the end of the test shows.
    for (const auto kind : {PresenceNote::SetFlags, PresenceNote::SetLocation})
        Ask(bo, {.kind = kind, .number = 1});
    EXPECT_TRUE(server.Answer({ada, {}}, 1).notes.empty()) << "he tells how he is, and not that he has come";
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::ListFriends}).notes.at(0).people.at(0).presence, 0u);
    // Away means out of reach under both names, his own and that of the character he played.
    for (const char16_t* const name : {u"Bo", u"The Smith"}) {
        const PresencePost told = Ask(ada, {.kind = PresenceNote::SendToUser, .name = name, .text = u"hi"});
        EXPECT_EQ(told.notes.at(0).result, PresenceServer::NotLoggedIn);
    }
    Ask(bo, {.kind = PresenceNote::SetLocation, .text = u"The Weaver"});
    const PresencePost news = server.Answer({ada, {}}, 2);
    EXPECT_EQ(news.notes.at(0).number, 1u);
    EXPECT_EQ(news.notes.at(1).people.at(0).text, u"The Weaver");
}

TEST_F(PresenceServerTest, FriendsAreReadBackFromTheirFile) {
    const std::string folder = testing::TempDir() + "kept-friends";
    // A run that broke off may have left its file behind, and its lists would be read back here.
    std::filesystem::remove_all(folder);
    server.KeepListsIn(folder + "/friends.txt");
    const uint64_t ada = Enter(u"Ada");
    // The third name carries a line break and tabs. Written as it stands, it could pass for a line
    // of its own in the file, so it must not turn up among the friends that are read back.
    for (const char16_t* const name : {u"Bo", u"K\u00e4the Two", u"x\nbo\tfriend\tada"})
        Ask(ada, {.kind = PresenceNote::AddFriend, .name = name});
    Ask(ada, {.kind = PresenceNote::AddIgnored, .name = u"Cy"});
    Ask(ada, {.kind = PresenceNote::RemoveFriend, .name = u"Bo"});
    // The lists are written during Turn, so what is on disk now is the state after Bo was removed.
    server.Turn(1);

    // This removal comes after the last Turn and is not in the file. Reading the file again puts
    // its lists in place of those in memory, so the friend is back. Had the list merely been left
    // as it was, it would be empty.
    Ask(ada, {.kind = PresenceNote::RemoveFriend, .name = u"K\u00e4the Two"}, 1);
    server.KeepListsIn(folder + "/friends.txt");
    const PresencePost friends = Ask(ada, {.kind = PresenceNote::ListFriends}, 1);
    ASSERT_EQ(friends.notes.at(0).people.size(), 1u);
    EXPECT_EQ(friends.notes[0].people[0].name, u"k\u00e4the two");
    std::filesystem::remove_all(folder);
}

TEST_F(PresenceServerTest, NobodyIsCalledLikeAnother) {
    const uint64_t ada = Enter(u"Ada"), bo = Enter(u"Bo");
    // Asks to be known by the name of a character and returns the result, 0 if the name was free.
    const auto call = [&](uint64_t session, const char16_t* place) {
        return Ask(session, {.kind = PresenceNote::SetLocation, .text = place}).notes.at(0).result;
    };
    // The name a player entered with is taken as well as the names of characters, and case makes
    // no difference.
    EXPECT_EQ(call(bo, u"ADA"), PresenceServer::NameTaken);
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::AddFriend}).notes.at(0).result, PresenceServer::InvalidUser);
    EXPECT_EQ(call(ada, u"The Miller"), 0u);
    EXPECT_EQ(call(bo, u"the miller"), PresenceServer::NameTaken);
    // Her own name still reaches her while she plays as The Miller.
    Ask(bo, {.kind = PresenceNote::SendToUser, .name = u"ada", .text = u"hi"});
    EXPECT_EQ(server.Answer({ada, {}}, 0).notes.at(0).text, u"hi");
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::AddFriend, .name = u"Bo"}).notes.at(0).result, 0u);
    EXPECT_EQ(call(bo, u"The Smith"), 0u);
    // The change of Bo's character is the latest news, hence the last note. He was added as Bo and
    // can be removed by the name he bears now.
    EXPECT_EQ(server.Answer({ada, {}}, 0).notes.back().people.at(0).text, u"The Smith");
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::RemoveFriend, .name = u"the smith"}).notes.at(0).result, 0u);
}

// Whatever he says himself: friends and neighbours know him by that name, and reach him by it.
TEST_F(PresenceServerTest, TellsWhoSpeaksByWhatItKnows) {
    const uint64_t ada = Enter(u"Ada"), bo = Enter(u"Bo");
    Ask(bo, {.kind = PresenceNote::SetLocation, .text = u"The Smith"});
    // Bo claims to be Ada in the note that goes with his words. The server has to drop that claim
    // and name him itself, but keep the flags of a private message.
    SpeakerNote note;
    note.flags = 7;
    note.speaker = u"Ada";
    const std::vector<uint8_t> bytes = PackToBytes(note);
    Ask(bo, {.kind = PresenceNote::SendToUser, .name = u"ada", .text = u"hi", .block = bytes});
    Ask(bo, {.kind = PresenceNote::SendToRoom, .number = 1, .text = u"hi", .block = {1, 0}});
    const PresencePost heard = server.Answer({ada, {}}, 0);
    ASSERT_EQ(heard.notes.size(), 2u);
    // Note 0 is the private message and note 1 the one to the room. Both name The Smith and leave
    // the speaker in the block empty. The flags 7 come through in the first, while the room's
    // block, sent as {1, 0}, arrives with flags 0.
    for (const PresenceNote& each : heard.notes) {
        EXPECT_EQ(each.name, u"The Smith");
        PackCursor cursor = PackCursor::ToUnPack(each.block);
        ASSERT_TRUE(note.Serialize(cursor));
        EXPECT_TRUE(note.speaker.IsEmpty());
        EXPECT_EQ(note.flags, &each == &heard.notes[0] ? 7u : 0u);
    }
    (void)server.Answer({ada, {}}, 6);
    server.Turn(7);  // he has gone, and is still known
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::AddIgnored, .name = u"the smith"}, 7).notes.at(0).result, 0u);
    // The list holds the name he entered with, not the one she typed, so it still fits when he
    // changes character.
    EXPECT_EQ(Ask(ada, {.kind = PresenceNote::ListIgnored}, 7).notes.at(0).people.at(0).name, u"bo");
}

// Also by those under which he played before, and after the server has begun anew.
TEST_F(PresenceServerTest, WhoHasGoneIsKnownByAllHisNames) {
    const std::string folder = testing::TempDir() + "kept-names";
    std::filesystem::remove_all(folder);
    server.KeepListsIn(folder + "/friends.txt");
    const uint64_t cy = Enter(u"Cy");
    // Nobody bears this name yet, so the entry is kept under the name as given. Bo takes it later,
    // and Cy must still be able to remove the entry by it.
    Ask(cy, {.kind = PresenceNote::AddFriend, .name = u"The Smith"});
    const uint64_t bo = Enter(u"Bo");
    for (const char16_t* const name : {u"The Smith", u"The Miller"})
        Ask(bo, {.kind = PresenceNote::SetLocation, .text = name});
    EXPECT_EQ(Ask(cy, {.kind = PresenceNote::RemoveFriend, .name = u"The Smith"}).notes.at(0).result, 0u);
    // Ends the sessions, last heard at time 0, and writes the file from which the next server
    // starts.
    server.Turn(7);

    PresenceServer next;
    next.issueTicket = server.issueTicket;
    next.KeepListsIn(folder + "/friends.txt");
    const PresencePost hello = next.Answer({0, {{.kind = PresenceNote::Hello, .name = u"Ada"}}}, 0);
    const auto ask = [&](PresenceNote note) { return next.Answer({hello.session, {std::move(note)}}, 0).notes.at(0); };
    (void)ask({.kind = PresenceNote::ShowTicket, .block = hello.notes.at(0).block});
    // The new server has never seen Bo. It can find him by a former name only because the names
    // were kept in the file, and it ignores him as Bo, so any other of his names lifts it again.
    EXPECT_EQ(ask({.kind = PresenceNote::AddIgnored, .name = u"The Smith"}).result, 0u);
    EXPECT_TRUE(next.Ignores("Ada", "Bo"));
    EXPECT_EQ(ask({.kind = PresenceNote::RemoveIgnored, .name = u"The Miller"}).result, 0u);
    std::filesystem::remove_all(folder);
}

TEST_F(PresenceServerTest, KeepersHearWhoCallsForHelp) {
    const uint64_t ada = Enter(u"Ada"), kim = Enter(u"Kim"), bo = Enter(u"Bo");
    // The line break in the text becomes a space, so that one call stays one line in the log. The
    // number is logged in hexadecimal: 0xE000 appears as e000.
    const PresencePost called =
        Ask(ada, {.kind = PresenceNote::CallForHelp, .number = 0xE000, .name = u"Bo", .text = u"he\nshouts"});
    EXPECT_EQ(called.notes.at(0).number, 1u);
    EXPECT_TRUE(log.ends_with("ada calls for help, e000: (Bo) he shouts\n")) << log;
    const PresencePost heard = server.Answer({kim, {}}, 0);
    ASSERT_EQ(heard.notes.size(), 1u);
    EXPECT_EQ(heard.notes[0].name, u"ada");
    SpeakerNote note;
    PackCursor cursor = PackCursor::ToUnPack(heard.notes[0].block);
    EXPECT_TRUE(note.Serialize(cursor));
    EXPECT_EQ(note.flags, 0xE000u);
    // Bo is named in the call but is no keeper, so he hears nothing of it, and he may not speak in
    // the room from which the keepers heard it.
    EXPECT_TRUE(server.Answer({bo, {}}, 0).notes.empty());
    const PresenceNote falseCall{.kind = PresenceNote::SendToRoom, .number = heard.notes[0].number, .text = u"x"};
    EXPECT_EQ(Ask(bo, falseCall).notes.at(0).result, PresenceServer::InvalidRoom);
}

// Nor does he get in by saying once more what he has heard, or a little else.
TEST_F(PresenceServerTest, AListenerLearnsNothing) {
    std::vector<std::string> posts;
    std::string heard, proof;
    // Keeps what the client has shown in proof, then gives out a ticket. Both strings are searched
    // for in the traffic afterwards.
    server.issueTicket = [&](const std::string&, const std::string& shown) { return proof = shown, "a ticket"; };
    HttpThread service;
    // heard collects both directions, as a listener on the line would have them. posts keeps the
    // requests alone, to be sent again later.
    service.Serve("/presence", [&](const HttpRequest& request) {
        const std::string answer = server.Hear(request.body, 0);
        heard += request.body + answer;
        posts.push_back(request.body);
        return HttpReply{.body = answer};
    });
    service.Start();
    {
        VaskClient client;
        ASSERT_TRUE(client.LoadLibrary({}) && client.SetTicket("tower") &&
                    client.Connect(u"127.0.0.1", service.Port(), 0));
        // Events arrive only through DispatchEvents, so the loop has to keep calling it. Patience
        // ends the wait if nothing comes, and the checks after the loops then fail instead of the
        // test hanging.
        for (const Patience patience; !client.IsConnected() && !patience.IsOver();)
            client.DispatchEvents();
        const auto shown = MakeRef<VaskAuthSink>(client.GetTicket());
        ASSERT_TRUE(client.Authenticate(shown));
        for (const Patience patience; !shown->IsDone() && !patience.IsOver();)
            client.DispatchEvents();
        EXPECT_FALSE(online::Failed(shown->GetResult()));
    }
    // The handler writes to heard, posts and proof while the service runs, so it is stopped before
    // they are read.
    service.Stop();
    EXPECT_EQ(proof, "tower");
    EXPECT_EQ(heard.find("tower"), heard.npos);
    EXPECT_EQ(heard.find("a ticket"), heard.npos);

    // Only the first post gets an answer when it is sent again, since it merely opens a session.
    // The later ones belong to a session that has moved on and get an empty string.
    for (const std::string& each : posts)
        EXPECT_EQ(server.Hear(each, 0).empty(), &each != &posts[0]) << "each begins anew, and gets no further";
    // By time 100 the old sessions are dropped. Sent again in order, the posts must not log anyone
    // in, which would show in the log.
    server.Turn(100);
    log.clear();
    for (const std::string& each : posts)
        server.Hear(each, 100);
    EXPECT_EQ(log, "");
    // Turns over the lowest bit of one byte at a time, and does so for every byte of the post:
    // 0x61 would become 0x60. No such post may be answered.
    for (size_t i = 0; i < posts[0].size(); i++) {
        std::string changed = posts[0];
        changed[i] ^= 1;
        EXPECT_EQ(server.Hear(changed, 100), "") << i;
    }
}

TEST_F(PresenceServerTest, NobodyAnswersAPostWithItself) {
    platform::CipherKey key;
    PresencePost post{.session = 5};
    const std::string sealed = SealPost(post, key);
    ASSERT_TRUE(OpenAnswer(SealAnswer(post, key), post, key));
    // Starting at 0 offers the whole post as its own answer, later starts offer each of its tails.
    // None may open, though the key is the right one.
    for (size_t start = 0; start < sealed.size(); start++)
        EXPECT_FALSE(OpenAnswer(std::string_view(sealed).substr(start), post, key)) << start;
}

TEST_F(PresenceServerTest, ReadsNothingThatIsCut) {
    const std::string whole =
        PresencePost{5, {{.kind = 1, .name = u"Eva", .block = {1, 2}, .people = {{u"Bo", 1, u"x"}}}}}.Write();
    PresencePost post;
    EXPECT_TRUE(post.Read(whole));
    // Tries each length from 13 up to one byte short of the whole, so a cut inside any later field
    // has to be noticed.
    for (size_t length = 13; length < whole.size(); length++)
        EXPECT_FALSE(post.Read(std::string_view(whole).substr(0, length))) << length;
}

}  // namespace

}  // namespace standin
