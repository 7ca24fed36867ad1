// A component logs in to our own service and talks to it, over either protocol.

#include <algorithm>

#include "tests/online/Folder.h"
#include "tests/online/component/Host.h"
#include "tests/support/LoginThread.h"

using namespace online;
using namespace component_result;

namespace {

// Runs its tests once for each protocol. The service is declared before the host and so destroyed
// after it: the component never outlives its server. The port is read from the service and
// therefore comes last.
class ComponentTest : public Folder, public testing::WithParamInterface<Protocol> {
protected:
    LoginThread service;
    Host host{GetParam()};
    const uint16_t port = GetParam() == Protocol::Stateless ? service.HttpPort() : service.UdpPort();
};

TEST_P(ComponentTest, LogsInAsksAndLeaves) {
    ASSERT_EQ(host.Initialize(), Ok);
    // No ticket has been set yet, so connecting is refused before anything is sent for.
    EXPECT_EQ(host.component->Connect("127.0.0.1", port), NoAuthenticator);
    ASSERT_EQ(host.Connect(port, u"miller", "wheel"), Started);
    ASSERT_TRUE(host.WaitFor("in"));
    EXPECT_TRUE(host.component->IsConnected());
    EXPECT_EQ(host.component->Connect("127.0.0.1", port), AlreadyConnected);
    // Drops the "in", so the count below covers answers alone.
    host.Take();
    // All 100 questions are open before the first answer is awaited, so answers must be matched by
    // their number.
    for (uint32_t i = 0; i < 100; i++)
        EXPECT_EQ(host.Ask(i), Started);
    for (uint32_t i = 0; i < 100; i++)
        ASSERT_TRUE(host.WaitFor(std::to_string(i) + ":LanthorpSaltmarsh")) << i;
    const std::string notes = host.Take();
    // Each note ends in a blank and these answers contain none, so 100 blanks mean 100 notes.
    EXPECT_EQ(std::ranges::count(notes, ' '), 100) << "each once";
    host.component->Disconnect();
    EXPECT_TRUE(host.WaitFor("out"));
    // The refusal shows twice, as the result of the call and as a note to the sink.
    EXPECT_EQ(host.Ask(1), Failure);
    EXPECT_EQ(host.Take(), "out 1:failed ");
}

TEST_P(ComponentTest, IsToldWhyItMayNotComeIn) {
    ASSERT_EQ(host.Initialize(), Ok);
    ASSERT_EQ(host.Connect(port, u"miller", "stone"), Started);
    EXPECT_TRUE(host.WaitFor("8004100E"));
    // The old note must go, or the next wait would be satisfied by it at once.
    host.Take();
    ASSERT_EQ(host.Connect(port, u"nobody", ""), Started);
    // An unknown name gets the same code as a wrong password.
    EXPECT_TRUE(host.WaitFor("8004100E"));
    host.Take();
    ASSERT_EQ(host.Connect(port, u"miller", "wheel"), Started) << "and may try again";
    EXPECT_TRUE(host.WaitFor("in"));
    EXPECT_EQ(host.Take(), "in ");
}

// Whatever it is told, the host may let go of the component.
TEST_P(ComponentTest, ASinkMayReleaseWhatCallsIt) {
    for (const std::string when : {"in", "1:LanthorpSaltmarsh", "out"}) {
        Host guest(GetParam());
        ASSERT_EQ(guest.Initialize(), Ok);
        guest.onNote = [&](const std::string& what) {
            // Checked first, so nothing is asked of a component that has just been released.
            // Otherwise the notes lead on from "in" to the question and from the answer to "out",
            // until the chosen moment comes.
            if (what == when) return guest.Release();
            if (what == "in") guest.Ask(1);
            if (what.starts_with("1:")) guest.component->Disconnect();
        };
        ASSERT_EQ(guest.Connect(port, u"miller", "wheel"), Started);
        EXPECT_TRUE(guest.WaitFor(when));
        EXPECT_TRUE(guest.isGone) << when;
    }
    Host stranger(GetParam());
    ASSERT_EQ(stranger.Initialize(), Ok);
    stranger.onNote = [&](const std::string&) { stranger.Release(); };
    // The failure is noted from within the call itself, so the component is let go while its own
    // method runs and must still return properly.
    EXPECT_EQ(stranger.Ask(1), Failure) << "it is not connected";
    EXPECT_TRUE(stranger.isGone);

    ASSERT_EQ(host.Initialize(), Ok);
    ASSERT_EQ(host.Connect(port, u"miller", "wheel"), Started);
    ASSERT_TRUE(host.WaitFor("in"));
    host.Take();
    host.Ask(7);
    host.Release();
    EXPECT_EQ(host.Take(), "7:failed ") << "what is open ends with the component";
}

INSTANTIATE_TEST_SUITE_P(Protocols, ComponentTest, testing::Values(Protocol::Stateless, Protocol::Clinet));

class ClinetTest : public Folder {
protected:
    LoginThread service;
    Host host{Protocol::Clinet};
};

class StatelessTest : public Folder {
protected:
    void LogIn() {
        ASSERT_EQ(host.Initialize(), Ok);
        ASSERT_EQ(host.Connect(service.HttpPort(), u"traveller", "lantern"), Started);
        ASSERT_TRUE(host.WaitFor("in"));
        host.Take();
    }

    LoginThread service;
    Host host{Protocol::Stateless};
};

TEST_F(StatelessTest, RequestsWaitForTheRenewedSession) {
    service.door.sessionSeconds = 100;  // so that it is renewed at once
    // The service handles one post, the login, and holds the next one, so the renewal hangs until
    // the number is raised below.
    service.mostPosts = 1;
    LogIn();
    EXPECT_EQ(host.Ask(1), Started) << "and the caller does not wait";
    // The component gets on with its work in Update. The second post has arrived when the loop
    // ends, but it is not counted as a login yet.
    while (service.posts < 2)
        host.component->Update();
    EXPECT_EQ(service.door.logins, 1u);
    service.mostPosts = 10;
    EXPECT_TRUE(host.WaitFor("1:Lanthorp"));
    EXPECT_EQ(service.door.logins, 2u);
    for (int i = 0; i < 1000; i++)
        host.component->Update();
    // The three posts are the login, its renewal and the question that waited for it.
    EXPECT_EQ(service.posts, 3u) << "the next renewal is not due yet";
}

TEST_F(StatelessTest, SaysOnceThatTheConnectionIsLost) {
    LogIn();
    service.isBroken = true;
    for (uint32_t i = 1; i <= 3; i++)
        host.Ask(i);
    EXPECT_TRUE(host.WaitFor("lost"));
    for (int i = 0; i < 100; i++)
        host.component->Update();
    // One "lost" comes before the failures, which keep the order of the questions. The 100 further
    // updates would bring out a second one.
    EXPECT_EQ(host.Take(), "lost 1:failed 2:failed 3:failed ");
    host.component->Disconnect();
    service.Stop();
    // Starting succeeds although the server is gone; the error follows as a note.
    ASSERT_EQ(host.Connect(service.HttpPort(), u"traveller", "lantern"), Started);
    EXPECT_TRUE(host.WaitFor("80041003"));
}

TEST_F(StatelessTest, AnExpiredSessionIsLost) {
    service.door.sessionSeconds = 0;
    ASSERT_EQ(host.Initialize(), Ok);
    ASSERT_EQ(host.Connect(service.HttpPort(), u"traveller", "lantern"), Started);
    // The login itself succeeds, and the session is over as soon as it begins. The updates below
    // show that this is told once.
    EXPECT_TRUE(host.WaitFor("lost"));
    for (int i = 0; i < 100; i++)
        host.component->Update();
    EXPECT_EQ(host.Take(), "in lost ");
}

TEST_F(ClinetTest, SaysThatTheServerHasClosedTheConnection) {
    ASSERT_EQ(host.Initialize(), Ok);
    EXPECT_EQ(host.component->Disconnect(), NothingConnected);
    ASSERT_EQ(host.Connect(service.UdpPort(), u"traveller", "lantern"), Started);
    // While an attempt is under way, neither a second one nor a disconnect is accepted.
    EXPECT_EQ(host.component->Connect(nullptr, 0), ConnectPending);
    EXPECT_EQ(host.component->Disconnect(), ConnectPending);
    ASSERT_TRUE(host.WaitFor("in"));
    service.leaves = true;
    EXPECT_TRUE(host.WaitFor("lost"));
    EXPECT_EQ(host.Take(), "in lost ");
    // After the loss the same component can connect again without a Disconnect in between.
    EXPECT_EQ(host.Connect(service.UdpPort(), u"traveller", "lantern"), Started);
    EXPECT_TRUE(host.WaitFor("in"));
}

// It is looked for while the host goes on.
TEST_F(ClinetTest, SaysThatThereIsNoSuchServer) {
    ASSERT_EQ(host.Initialize(), Ok);
    EXPECT_EQ(host.component->SetTicket(u"traveller", "lantern"), Ok);
    // The address cannot be used, but the call does not wait to find out; the error comes later as
    // a note.
    EXPECT_EQ(host.component->Connect(":1", 1), Started);
    EXPECT_TRUE(host.WaitFor("80041008"));
}

class SettingsTest : public Folder {};

TEST_F(SettingsTest, TheIniFileNamesTheServer) {
    LoginThread service;
    WriteFile("own.ini", "[other]\nserveraddress=127.0.0.1\nserverport=" + std::to_string(service.HttpPort()) + "\n");
    WriteFile("empty.ini", "");
    std::string names;
    // Enough names, about 54000 letters in all, to make the list of sections too long to be read.
    for (int i = 0; i < 5000; i++)
        names += "[section" + std::to_string(i) + "]\n";
    WriteFile("long.ini", names);
    Host host(Protocol::Stateless);
    // Calls the component directly, because path and section have to differ from case to case.
    const auto initialize = [&](const char16_t* path, const char16_t* section) {
        return host.component->Initialize(&host.results, &host.events, path, section);
    };
    EXPECT_EQ(host.component->Initialize(nullptr, &host.events, nullptr, nullptr), NullPointer);
    EXPECT_EQ(initialize(u"none.ini", nullptr), BadIniFile);
    EXPECT_EQ(initialize(u"empty.ini", u"other"), BadIniFile);
    // The names of sections are compared with their case.
    EXPECT_EQ(initialize(u"own.ini", u"Other"), NoIniSection);
    // "section1" is in the file, yet the overlong list is reported rather than a missing section.
    EXPECT_EQ(initialize(u"long.ini", u"section1"), OutOfMemory);
    // The failed attempts have left nothing behind, so the next one can still succeed.
    EXPECT_EQ(host.component->GetResultSink(), nullptr);
    ASSERT_EQ(initialize(u"own.ini", u"other"), Ok);
    EXPECT_NE(initialize(u"own.ini", u"other"), Ok) << "once";
    EXPECT_EQ(host.component->GetResultSink(), &host.results);
    EXPECT_EQ(host.component->SetTicket(u"", "x"), InvalidArgument);
    EXPECT_EQ(host.component->SetTicket(u"traveller", "lantern"), Ok);
    // Without an address and a port, those of the chosen section are used.
    EXPECT_EQ(host.component->Connect(nullptr, 0), Started);
    EXPECT_TRUE(host.WaitFor("in"));
}

}  // namespace
