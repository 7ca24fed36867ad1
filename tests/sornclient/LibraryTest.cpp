// The library as its host has it, loaded by its name, and our own service: over either protocol.

#include <filesystem>

#include "online/Debug.h"
#include "platform/Process.h"
#include "sornclient/ISornClient.h"
#include "standin/login/LoginRequests.h"
#include "tests/online/Folder.h"
#include "tests/support/LoginThread.h"
#include "tests/support/Patience.h"

using namespace online;

namespace {

constexpr uint32_t Quiet = ~(Debug::NotStarted | Debug::WritesToLog);

// Notes what it is told, each as a word.
class Host final : public ISornClientAsyncResultSink, public ISornClientEventSink {
public:
    Result QueryInterface(const InterfaceId& id, void** out) override {
        if (id != ISornClientAsyncResultSink::Id) return NoInterface;
        AddRef();
        *out = static_cast<ISornClientAsyncResultSink*>(this);
        return Ok;
    }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override { return --references; }

    void OnConnectResult(Result result) override { Note(Failed(result) ? Code(result) : "in"); }
    void OnDisconnectResult() override { Note("out"); }
    void OnConnectionLost() override { Note("lost"); }
    void OnWorldListResult(Result result, IWorldEnumerator* worlds, int32_t context) override {
        std::string text = std::to_string(context) + ":";
        if (Failed(result)) return Note(text + Code(result));
        IWorldItem* items[5];
        uint32_t fetched = 9;
        EXPECT_EQ(worlds->Next(0, items, &fetched), Ok);
        EXPECT_EQ(fetched, 0u);
        EXPECT_EQ(worlds->Next(1, nullptr, &fetched), NullPointer);
        EXPECT_EQ(worlds->Next(5, items, &fetched), IWorldEnumerator::Fewer);
        EXPECT_EQ(fetched, worlds->GetCount());
        for (IWorldItem* const each : std::span(items, fetched)) {
            text += platform::Format("%ls,%d,", each->GetName(), each->GetValue()) + each->GetText();
            each->Release();
        }
        EXPECT_EQ(worlds->Skip(7), Ok);
        EXPECT_EQ(worlds->Next(1, items, &fetched), IWorldEnumerator::Fewer);
        EXPECT_EQ(worlds->Reset(), Ok);
        EXPECT_EQ(worlds->Next(1, items, &fetched), Ok);
        items[0]->Release();
        Note(text);
    }
    void OnServerInfoResult(Result result, const char16_t* host, const char* newTicket,
                            const char16_t* subscriptionName, int32_t context) override {
        const std::string text = std::to_string(context) + ":";
        if (Failed(result)) return Note(text + Code(result));
        ticket = newTicket;
        Note(text + platform::Format("%ls,%ls", host, subscriptionName));
    }

    std::string notes, ticket;
    uint32_t references = 1;

private:
    static std::string Code(Result result) { return platform::Format("%08X", result); }
    void Note(const std::string& what) { notes += what + " "; }
};

class SornLibraryTest : public Folder, public testing::WithParamInterface<bool> {
protected:
    void SetUp() override {
        Folder::SetUp();
        const uint16_t port = GetParam() ? service.HttpPort() : service.UdpPort();
        WriteFile("launcher.ini", std::string("[sornclient]\nserveraddress=127.0.0.1\nserverport=") +
                                      std::to_string(port) + (GetParam() ? "\nserverprotocol=stateless\n" : "\n"));
        void* made = nullptr;
        ASSERT_EQ(Create(&made, ISornClient::Id, Quiet), Ok);
        client = static_cast<ISornClient*>(made);
        ASSERT_EQ(client->Initialize(&host, &host, nullptr, nullptr), Ok);
    }
    void TearDown() override {
        Release();
        EXPECT_EQ(host.references, 1u);
        Folder::TearDown();
    }
    void Release() {
        if (!client) return;
        EXPECT_EQ(std::exchange(client, nullptr)->Release(), 0u);
    }
    bool WaitFor(const std::string& what) {
        for (const Patience patience; !patience.IsOver();) {
            if ((" " + host.notes).find(" " + what + " ") != std::string::npos) return true;
            client->Update();
            platform::YieldThread();
        }
        ADD_FAILURE() << what << " did not come, but " << host.notes;
        return false;
    }
    bool LogIn(const char16_t* name, const char16_t* password, const char* verdict) {
        EXPECT_EQ(client->SetCredentials(name, password), Ok);
        EXPECT_EQ(client->Connect(nullptr, 0), 0x00041101u);
        return WaitFor(verdict);
    }

    const platform::Library library{"SornClient.dll"};
    CreateSornClientFunction* const Create = library.Find<CreateSornClientFunction>("CreateSornClient");
    LoginThread service{"patches:1"};
    Host host;
    ISornClient* client = nullptr;
};

TEST_P(SornLibraryTest, LeadsIntoAWorld) {
    ASSERT_TRUE(LogIn(u"miller", u"wheel", "in"));
    host.notes.clear();
    EXPECT_EQ(client->RequestWorldList("zr2", 0), InvalidArgument);
    EXPECT_EQ(client->RequestWorldList("zr2", 4), Ok);
    EXPECT_EQ(client->RequestWorldList(nullptr, 5), Ok);
    const std::string worlds =
        "Lanthorp,4,{5B0C2F1E-8B1D-4E0A-9C55-3A7D4C1E9A01}Saltmarsh,0,{5B0C2F1E-8B1D-4E0A-9C55-3A7D4C1E9A02}";
    WaitFor("4:" + worlds);
    WaitFor("5:" + worlds);

    host.notes.clear();
    EXPECT_EQ(client->RequestServerInfo("zr2", u"Lanthorp", server_kind::Game, 0), InvalidArgument);
    EXPECT_EQ(client->RequestServerInfo("zr2", u"Lanthorp", server_kind::Game, 1), Ok);
    WaitFor("1:127.0.0.1:7304,miller");
    const std::string ticket = host.ticket;
    client->RequestServerInfo("zr2", u"Saltmarsh", server_kind::Game, 2);
    WaitFor("2:8004D010");
    client->RequestServerInfo("zr2", u"Elsewhere", server_kind::Game, 3);
    WaitFor("3:8004D003");
    client->RequestServerInfo("zr2", server_kind::NoWorld, server_kind::Patch, 4);
    WaitFor("4:patches:1,miller");

    // What nobody else may know: neither who listens on the line nor who reads the logs.
    service.Stop();
    Release();
    EXPECT_TRUE(standin::Accounts::IsTicketOf("miller", ticket));
    EXPECT_FALSE(standin::Accounts::IsTicketOf("traveller", ticket));
    const std::string heard = service.Overheard();
    std::string told = heard;
    EXPECT_GT(told.size(), 500u);
    for (const auto& each : std::filesystem::directory_iterator("."))
        told += Contents(each.path());
    for (const std::string& secret : {ticket, std::string("wheel"), std::string("w\0h\0e\0e\0l", 9)})
        EXPECT_EQ(told.find(secret), told.npos) << secret;

    // Nor is the log-in, which came first, heard again from whoever wrote it down.
    if (GetParam()) {
        standin::HttpRequest again;
        again.body = heard;
        EXPECT_EQ(service.door.Answer(again).status, 400);
    } else {
        constexpr size_t PacketHeader = 20;
        standin::Reader reader({reinterpret_cast<const uint8_t*>(heard.data()) + PacketHeader, heard.size() / 2});
        reader.TakeBytes(reader.TakeCompact());  // the version
        reader.Take<uint32_t>();                 // the size
        EXPECT_FALSE(standin::ReadLoginData(reader));
    }
}

// Who hears the line may speak on it as well. If he chose what is enciphered there, he could read the log-in by trying.
TEST_P(SornLibraryTest, IsAskedByNobodyInPlainWords) {
    using namespace standin;
    if (GetParam()) return;  // posts are enciphered whole
    const Bytes words(40);
    std::atomic<int> asked = 0, askedByOther = 0;
    {
        const std::lock_guard guard(service.lock);
        service.desk.Add(LoginRequestKind, [&](const auto&, const Note& note) {
            (note.data == words ? askedByOther : asked)++;
            return std::optional<Note>();
        });
    }
    ASSERT_TRUE(LogIn(u"miller", u"wheel", "in"));

    // The log-in comes first, then the service's welcome.
    const std::string heard = service.Overheard();
    const std::span line(reinterpret_cast<const uint8_t*>(heard.data()), heard.size());
    const auto packetAt = [&](size_t at) { return line.subspan(at, 20 + (line[at + 16] | line[at + 17] << 8)); };
    Packet welcome, forged;
    ASSERT_TRUE(Read(packetAt(packetAt(0).size()), Speech::Online, welcome));
    Reader told(welcome.headers.at(0).body);
    told.TakeBytes(16);
    forged.recipient = static_cast<uint16_t>(told.Take<uint32_t>());
    forged.iteration = welcome.iteration;
    forged.flags = flag::Sequenced | flag::Fragments;
    forged.sequence = 101;
    told.Take<uint32_t>();
    KeyBook keys(told.Take<uint32_t>());
    Message question;
    question.type = question.flags = 1;
    question.kind = LoginRequestKind;
    question.data = words;
    const Piece piece = Cut(question, Speech::Online).at(0);
    const uint32_t sum = (Sum(piece.header) + Sum(piece.data)) ^ keys.Word(99);
    platform::UdpSocket other;
    ASSERT_TRUE(other.Open() &&
                other.Send({platform::LocalHost, service.UdpPort()},
                           Write(forged, Writer().PutBytes(piece.header).PutBytes(piece.data).bytes, sum)));

    client->RequestWorldList("zr2", 1);
    for (const Patience patience; asked == 0 && !patience.IsOver(); platform::YieldThread())
        client->Update();
    EXPECT_EQ(askedByOther, 0);
}

TEST_P(SornLibraryTest, TellsNobodyWithoutTheServersKey) {
    Release();
    WriteFile("launcher.ini", Contents("launcher.ini") + "serverkey=none.key\n");
    void* made = nullptr;
    ASSERT_EQ(Create(&made, ISornClient::Id, Quiet), Ok);
    client = static_cast<ISornClient*>(made);
    ASSERT_EQ(client->Initialize(&host, &host, nullptr, nullptr), Ok);
    EXPECT_EQ(client->SetCredentials(u"miller", u"wheel"), Ok);
    EXPECT_TRUE(Failed(client->Connect(nullptr, 0)));
    service.Stop();
    EXPECT_EQ(service.Overheard(), "");
}

TEST_P(SornLibraryTest, SaysWhoIsRefused) {
    EXPECT_EQ(client->Connect(nullptr, 0), 0x8004100A);
    EXPECT_EQ(client->SetCredentials(u"miller", u""), 0x8004100A);
    EXPECT_EQ(client->SetCredentials(nullptr, u"wheel"), 0x8004100A);
    EXPECT_TRUE(LogIn(u"miller", u"lantern", "8004100E"));
    host.notes.clear();
    EXPECT_TRUE(LogIn(u"nobody", u"wheel", "8004100E"));
    EXPECT_TRUE(Failed(client->RequestWorldList("zr2", 1)));
    EXPECT_EQ(host.notes, "8004100E ");
    EXPECT_TRUE(LogIn(u"miller", u"wheel", "in"));
}

TEST_P(SornLibraryTest, WhatIsOpenEndsWithTheConnection) {
    ASSERT_TRUE(LogIn(u"miller", u"wheel", "in"));
    host.notes.clear();
    client->RequestWorldList("zr2", 1);
    client->Disconnect();
    WaitFor("1:80041001");
    WaitFor("out");
    host.notes.clear();
    ASSERT_TRUE(LogIn(u"miller", u"wheel", "in"));
    host.notes.clear();
    client->RequestWorldList("zr2", 1);
    client->RequestServerInfo("zr2", u"Lanthorp", server_kind::Game, 2);
    Release();
    EXPECT_EQ(host.notes, "1:80004004 2:80004004 ");
}

// The service sends every request back as one of its own, and its refusal likewise.
TEST_P(SornLibraryTest, AnswersTheServicesRequests) {
    for (const uint32_t kind : {0x2F00F001, 0x2F00F003}) {
        const std::lock_guard guard(service.lock);
        service.desk.Add(kind, [](const auto&, const standin::Note& note) {
            return standin::Note{note.kind, note.id + 1, note.data};
        });
    }
    ASSERT_TRUE(LogIn(u"miller", u"wheel", "in"));
    client->RequestWorldList("zr2", 1);
    WaitFor("1:8004D007");
}

TEST_P(SornLibraryTest, ShowsItselfToItsHost) {
    const auto isCompatible = library.Find<IsVersionCompatibleFunction>("IsVersionCompatible");
    EXPECT_TRUE(isCompatible(1, 0, 1, 22) && isCompatible(1, 0, 0, 0));
    EXPECT_FALSE(isCompatible(1, 1, 1, 22) || isCompatible(2, 0, 1, 22) || isCompatible(0, 0, 1, 22));
    EXPECT_EQ(Create(nullptr, ISornClient::Id, Quiet), InvalidArgument);
    void* made = nullptr;
    EXPECT_EQ(Create(&made, ISornClientAsyncResultSink::Id, Quiet), NoInterface);
    EXPECT_EQ(made, nullptr);
    EXPECT_EQ(client->GetResultSink(), &host);
    SmartBuffer key;
    client->GetServerPublicKey(&key);
    EXPECT_EQ(key.Size(), GetParam() ? 0u : 148u);
}

INSTANTIATE_TEST_SUITE_P(Protocols, SornLibraryTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "Stateless" : "Clinet"; });

}  // namespace
