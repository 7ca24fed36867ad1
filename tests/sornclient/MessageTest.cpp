// What travels: the bodies of all kinds of messages, and the classes by which they are made again.

#include <gtest/gtest.h>

#include "online/TextTools.h"
#include "sornclient/ClassRegistry.h"
#include "sornclient/LoginMessage.h"

using namespace online;

namespace {

// Ids as they travel
PSString HexOf(InterfaceId id) {
    OrvelleArchive archive;
    archive.BeginWrite();
    SerializeId(archive, id);
    return HexText(archive.Written());
}

Ref<MessageBody> Read(const SmartBuffer& bytes, bool* hasFailed = nullptr) {
    OrvelleArchive archive;
    archive.BeginRead(bytes);
    Ref<MessageBody> body;
    SerializeInterface(archive, body);
    if (hasFailed) *hasFailed = archive.HasFailed();
    return body;
}

SmartBuffer Write(Ref<MessageBody> body) {
    OrvelleArchive archive;
    archive.BeginWrite();
    SerializeInterface(archive, body);
    return archive.Written().Clone();
}

// Each kind's fields as bytes: a wide text "w", a narrow one "n", the number 5, and lists of them.
constexpr const char *W = "017700", *N = "016E", *I = "05000000";
const std::string Record = std::string("0700000007000000") + "010000007700" + "010000006E" + "0100000000000000" +
                           "00000000" + "010000007700" + "0200000000000000";
const std::string Records = "01000000" + Record;

const struct {
    const char* name;
    std::string request, response;
} Layouts[] = {
    {"Kind1", std::string(W) + N + W + N + N, std::string(I) + N + I + W + N},
    {"Kind2", std::string(W) + I + W, I},
    {"Kind3", std::string(N) + I, I},
    {"Kind4", std::string(W) + N, W},
    {"ServerInfo", std::string(W) + N + N, std::string(W) + N + W},
    {"WorldList", N, "0201770005000000016E00000000000100"},
    {"Kind7", "", N},
    {"Kind8", Records, I + ("01" + Records)},
    {"Kind9", "02016E00", "02016E00"},
    {"Kind10", std::string(W) + W + I, I},
    {"Kind11", std::string(W) + W, I},
    {"Kind12", W, std::string(W) + I + I},
};

TEST(LoginMessageTest, BodiesAreReadAndWrittenAsTheyTravel) {
    ASSERT_EQ(std::size(Layouts), MessageKinds.size());
    for (size_t i = 0; i < MessageKinds.size(); i++) {
        const MessageKind& kind = MessageKinds[i];
        ASSERT_STREQ(kind.name, Layouts[i].name);
        for (const auto& [body, fields] :
             {std::pair(&kind.request, Layouts[i].request), {&kind.response, Layouts[i].response}}) {
            const std::string text = std::string("01") + HexOf(body->classId).CString() + fields;
            const SmartBuffer bytes = HexToBuffer(text.c_str());
            bool hasFailed = true;
            const Ref<MessageBody> read = Read(bytes, &hasFailed);
            ASSERT_TRUE(read && !hasFailed) << kind.name << " " << text;
            EXPECT_EQ(HexText(Write(read)), text.c_str()) << kind.name;
            // However little comes of it, it ends well.
            for (uint32_t size = 0; size < bytes.Size(); size++)
                Read(bytes.Slice(0, size));
        }
    }
}

TEST(LoginMessageTest, OlderServicesLeaveTheLastTextOut) {
    const BodyKind& kind = MessageKinds[0].response;
    const std::string head = std::string("01") + HexOf(kind.classId).CString() + I + N + I + W;
    const Ref<MessageBody> body = Read(HexToBuffer(head.c_str()));
    ASSERT_TRUE(body);
    EXPECT_EQ(body->Get<PSString>(1), "n");
    EXPECT_TRUE(body->Get<PSString>(4).IsEmpty());
    bool hasFailed = false;
    Read(HexToBuffer((head + "05").c_str()), &hasFailed);
    EXPECT_TRUE(hasFailed) << "but not a part of it";
}

TEST(LoginMessageTest, NothingIsReservedOnAClaim) {
    const auto read = [](const BodyKind& kind, const char* fields) {
        bool hasFailed = false;
        const Ref<MessageBody> body =
            Read(HexToBuffer((std::string("01") + HexOf(kind.classId).CString() + fields).c_str()), &hasFailed);
        return hasFailed && !body;
    };
    EXPECT_TRUE(read(WorldListKind.response, "83E8000000000000000000000000")) << "1000 worlds";
    EXPECT_TRUE(read(WorldListKind.response, "FFFFFFFF"));
    EXPECT_TRUE(read(MessageKinds[8].response, "FFFFFFFF6E6E6E6E"));
    EXPECT_TRUE(read(MessageKinds[7].request, "FFFFFFFF00000000"));
    EXPECT_TRUE(read(MessageKinds[7].response, "0500000002")) << "neither there nor missing";
    EXPECT_TRUE(read(ServerInfoKind.response, "FFFFFFFF7700"));
}

TEST(LoginMessageTest, OnlyBodiesComeOutOfAnArchive) {
    bool hasFailed = true;
    EXPECT_FALSE(Read(HexToBuffer("00"), &hasFailed));
    EXPECT_FALSE(hasFailed);
    EXPECT_FALSE(Read(HexToBuffer("0100000000000000000000000000000000"), &hasFailed));
    EXPECT_FALSE(hasFailed) << "an empty id means none";
    EXPECT_FALSE(Read(HexToBuffer("0101000000000000000000000000000000"), &hasFailed));
    EXPECT_TRUE(hasFailed) << "nobody knows the class";
    const std::string message = std::string("01") + HexOf(WorldListKind.classId).CString();
    EXPECT_FALSE(Read(HexToBuffer(message.c_str()), &hasFailed));
    EXPECT_TRUE(hasFailed) << "a message is no body";
    EXPECT_EQ(HexText(Write({})), "00");
}

TEST(LoginMessageTest, ObjectsAreKnownByTheirInterfaces) {
    const ClassRegistry& registry = GetClassRegistry();
    void* made = nullptr;
    ASSERT_EQ(registry.CreateInstance(ServerInfoKind.classId, nullptr, LoginMessage::Id, &made), Ok);
    const Ref message(static_cast<LoginMessage*>(made));
    const Ref<MessageBody> response = message->GetResponse();
    for (const auto& [object, id, answers] :
         {std::tuple(static_cast<IObject*>(message.Get()), InterfaceId(ServerInfoKind.interfaceId), true),
          {message.Get(), WorldListKind.interfaceId, false},
          {message.Get(), MessageBody::Id, false},
          {response.Get(), ServerInfoKind.response.interfaceId, true},
          {response.Get(), ServerInfoKind.request.interfaceId, false},
          {response.Get(), ServerInfoKind.interfaceId, false},
          {response.Get(), AnyObjectId, true}}) {
        void* found = nullptr;
        EXPECT_EQ(object->QueryInterface(id, &found), answers ? Ok : NoInterface);
        EXPECT_EQ(found, answers ? object : nullptr);
        if (!found) continue;
        EXPECT_EQ(object->Release(), object == message.Get() ? 1u : 2u);
    }
    EXPECT_EQ(message->SetResponse(message->GetRequest()), NoInterface);
    EXPECT_EQ(message->SetResponse({}), NoInterface);
    EXPECT_EQ(message->GetResponse(), response);

    EXPECT_EQ(registry.CreateInstance(ServerInfoKind.classId, message.Get(), LoginMessage::Id, &made),
              IClassFactory::NoAggregation);
    EXPECT_EQ(registry.CreateInstance(ServerInfoKind.classId, nullptr, LoginMessage::Id, nullptr), NullPointer);
    EXPECT_EQ(registry.CreateInstance(ServerInfoKind.classId, nullptr, MessageBody::Id, &made), NoInterface);
    EXPECT_EQ(made, nullptr);
    EXPECT_EQ(registry.CreateInstance(ServerInfoKind.interfaceId, nullptr, LoginMessage::Id, &made),
              ClassRegistry::NotRegistered);
}

TEST(LoginMessageTest, TheLatestFactoryHolds) {
    ClassRegistry registry;
    Ref<IObject> first, second, previous;
    ASSERT_EQ(registry.GetFactory(WorldListKind.classId, first), Ok);
    ASSERT_EQ(registry.GetFactory(ServerInfoKind.classId, second), Ok);
    EXPECT_EQ(registry.RegisterFactory(WorldListKind.classId, {}), Failure);
    EXPECT_EQ(registry.RegisterFactory(WorldListKind.classId, second, &previous), Ok);
    EXPECT_EQ(previous, first);
    EXPECT_EQ(registry.GetFactory(WorldListKind.classId, previous), Ok);
    EXPECT_EQ(previous, second);
}

TEST(LoginMessageTest, ARecordHasItsNumber) {
    RecordSet set;
    EXPECT_EQ(set.AddRecord({.id1 = 0, .id2 = 0}), RecordSet::EmptyRecord);
    EXPECT_EQ(set.AddRecord({.value = 7, .narrowText = "a"}), Ok);
    EXPECT_EQ(set.AddRecord({.value = 7, .narrowText = "b"}), Ok);
    EXPECT_TRUE(set.Contains(7) && !set.Contains(0));
    EXPECT_EQ(set.Records().size(), 1u);
    EXPECT_EQ(set.Records().at(7).narrowText, "b");
}

}  // namespace
