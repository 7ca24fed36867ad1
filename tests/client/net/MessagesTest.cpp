// What is sent, kept and counted beside the packets themselves.

#include "client/net/CryptoContainerSetup.h"
#include "client/net/GlueMessages.h"
#include "client/net/MessageDump.h"
#include "client/net/NetOperationTable.h"
#include "platform/FileAttributes.h"
#include "tests/client/net/Stage.h"

using standin::Message;
using standin::Session;

namespace {

using MessagesTest = Stage;

// A minimal record of one word. It is easy to find in a message, where it appears as 44 33 22 11,
// lowest byte first.
struct Character : PackObj {
    uint32_t hair = 0x11223344;
    bool Serialize(PackCursor& cursor) override { return PackUInt32(cursor, hair); }
};

TEST_F(MessagesTest, SayWhatThePlayerDoesBeforeHeIsInTheWorld) {
    ASSERT_TRUE(Connect().IsSuccess());
    Character character;
    EXPECT_FALSE(SendCreateCharacter("Ann", character, true)) << "nobody is connected yet";
    ASSERT_TRUE(Until([&] { return isConnected; }));
    std::vector<Message> heard;
    characters->hear = [&](Session&, Message& message) { heard.push_back(message); };

    // Just one message is sent between the two SetPath calls, so the dump checked below holds five
    // words, although two more messages follow.
    MessageDump::SetPath(In("template").c_str());
    EXPECT_TRUE(SendCreateCharacter("Ann", character, true));
    MessageDump::SetPath("");
    constexpr auto Id = static_cast<InstanceID>(0x0102030405060708);
    EXPECT_TRUE(SendEnterWorld(Id, "traveller"));
    EXPECT_TRUE(SendLeaveWorld(Id));
    ASSERT_TRUE(Until([&] { return heard.size() == 3; }, 5));
    // Copied out with memcpy because the bytes of a message need not be aligned for a uint32_t.
    const auto first = [](const Message& message) {
        uint32_t word;
        std::memcpy(&word, message.data.data(), sizeof(word));
        return word;
    };
    EXPECT_EQ(heard[0].queue, queue_id::SecretCharacter);
    EXPECT_EQ(first(heard[0]), 0x1002Au) << "deciphered";
    EXPECT_EQ(first(heard[1]), 0x1002Bu);
    // The numbers go out lowest byte first: 0x00010027 for the kind of message, then the eight
    // bytes of Id from 08 up to 01.
    EXPECT_EQ(heard[2].data, (standin::Bytes{0x27, 0, 1, 0, 8, 7, 6, 5, 4, 3, 2, 1}));

    // Marks for the name and the record, then the end.
    const std::string words = Contents("template");
    ASSERT_EQ(words.size(), 20u);
    const std::vector<uint32_t> expected{0x10000, 4, 2, 3, 0};
    EXPECT_EQ(std::memcmp(words.data(), expected.data(), words.size()), 0);
}

TEST_F(MessagesTest, AreNumberedByTheirKind) {
    ASSERT_TRUE(Connect().IsSuccess());
    ASSERT_TRUE(Until([&] { return isConnected; }));
    std::vector<uint64_t> kinds;  // each with its number, in front of the serial
    characters->hear = [&](Session&, Message& message) { kinds.push_back(message.id >> 32); };
    using namespace queue_id;
    for (const uint16_t queue : {Chat, Data, ObjectGlue, SecretGlue, Data, SecretObjectGlue, SecretCharacter})
        ASSERT_TRUE(GlueMessageSender({1}, queue));
    ASSERT_TRUE(Until([&] { return kinds.size() == 7; }, 5));
    // The queues share three counters, told apart by the top byte. Chat, SecretGlue and
    // SecretCharacter count together under 0x03, the two object queues under 0x01, and Data by
    // itself under 0x23. That is why SecretGlue, the fourth message sent, has number 2.
    EXPECT_EQ(kinds, (std::vector<uint64_t>{0x03000001, 0x23000001, 0x01000001, 0x03000002, 0x23000002, 0x01000002,
                                            0x03000003}));
}

TEST_F(MessagesTest, SayWhatBecomesOfObjects) {
    ASSERT_TRUE(Connect().IsSuccess());
    EXPECT_FALSE(SendSceneDrawn()) << "nobody is connected yet";
    ASSERT_TRUE(Until([&] { return isConnected; }));
    std::vector<Message> heard;
    characters->hear = [&](Session&, Message& message) { heard.push_back(message); };

    struct : PackObj {
        std::vector<uint8_t> bytes;
        bool Serialize(PackCursor& cursor) override { return PackField(cursor, bytes); }
    } blob;
    Character movement;
    // With nothing in it the blob still sends its length, 0, which makes twelve bytes. The second
    // call has three bytes, which follow the length without padding, and its last argument moves
    // it from queue 3 to queue 7.
    EXPECT_TRUE(SendToScript(5, blob, false));
    blob.bytes = {1, 2, 3};
    EXPECT_TRUE(SendToScript(5, blob, true));
    EXPECT_TRUE(SendSceneDrawn());
    EXPECT_TRUE(SendObjectRequest(static_cast<InstanceID>(0x0102030405060708)));
    EXPECT_TRUE(SendTarget(InstanceID::Null));
    // The two numbers travel as floats: 1 is 00 00 80 3F and -2 is 00 00 00 C0.
    EXPECT_TRUE(SendLook(1, -2));
    EXPECT_TRUE(SendMovement(movement));

    const struct {
        uint16_t queue;
        standin::Bytes data;
    } Wanted[] = {
        {3, {0x53, 0, 1, 0, 5, 0, 0, 0, 0, 0, 0, 0}},
        {7, {0xD0, 0, 1, 0, 5, 0, 0, 0, 3, 0, 0, 0, 1, 2, 3}},
        {3, {0xD1, 0, 1, 0}},
        {3, {0x8F, 0, 1, 0, 8, 7, 6, 5, 4, 3, 2, 1}},
        {3, {0xC7, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
        {3, {0xC8, 0, 1, 0, 0, 0, 0x80, 0x3F, 0, 0, 0, 0xC0}},
        {3, {0x8E, 0, 1, 0, 0x44, 0x33, 0x22, 0x11}},
    };
    ASSERT_TRUE(Until([&] { return heard.size() == std::size(Wanted); }, 5));
    for (size_t i = 0; i < heard.size(); i++) {
        EXPECT_EQ(heard[i].queue, Wanted[i].queue);
        EXPECT_EQ(heard[i].data, Wanted[i].data) << i;
    }
}

TEST_F(MessagesTest, ABrokenKeyContainerIsMadeAnew) {
    ASSERT_TRUE(Connect().IsSuccess());
    const std::string name = "Brasken_Entertainment", file = platform::ConfigFolder() + "/" + name + ".keys";
    EXPECT_TRUE(platform::FileExists(file));
    // Creating a container that exists gives 0 and leaves it to be deleted. The first deletion
    // gives 0 too, and the second gives 1 because nothing is left.
    EXPECT_EQ(CryptoContainerSetup(name, false, ContainerMode::Create), 0) << "it is there";
    EXPECT_EQ(CryptoContainerSetup(name, false, ContainerMode::Delete), 0);
    EXPECT_EQ(CryptoContainerSetup(name, false, ContainerMode::Delete), 1);
    // A file is there again, but without a usable key. The new client connects all the same and
    // keeps the trouble as a nonzero error code.
    ASSERT_TRUE(platform::WriteWholeFile(file, "no key"));
    BeginClient();
    EXPECT_TRUE(Connect().IsSuccess());
    EXPECT_NE(client->GetCryptoErrorCode(), 0u);
}

TEST(NetStatistics, ForgetWhatIsOld) {
    transport::NetStatistics statistics;
    // An old burst that must no longer count. Over all entries, 540 resent of 2200 sent would be
    // about 0.25, far from the ratio expected below.
    statistics.Add({.packetsSent = 1000, .packetsResent = 500, .bytesReceived = 1}, 2);
    for (int i = 0; i < 40; i++)
        statistics.Add(
            {.packetsSent = 30, .packetsResent = 1, .packetsReceived = 10, .bytesReceived = 400, .interval = 2},
            4 + i * 2);
    EXPECT_DOUBLE_EQ(statistics.ResendRatio(), 0.05);
    // Each later entry has 400 bytes in an interval of 2, hence 200.
    EXPECT_DOUBLE_EQ(statistics.ReceiveRate(), 200);
    // The 9 has dropped out: 1, 2, 3 and 4 average 2.5, while with it the result would be 3.8.
    for (const float trip : {9.f, 1.f, 2.f, 3.f, 4.f})
        statistics.AddRoundTrip(trip);
    EXPECT_DOUBLE_EQ(statistics.Latency(), 2.5);
}

// Writes its calls into a diary shared with the other worker, so their order can be compared as
// one string: + for a start, - for a stop and ! for the end, the last two with their code. It
// keeps references, so table and diary must outlive it.
class Worker : public NetOperationHandler {
public:
    Worker(NetOperationTable& whole, std::string& diary, char mark) : table(whole), told(diary), name(mark) {}

    // The start is written down before the table is called, because Complete and Cancel may lead
    // to further entries from within this call.
    void OnStart(uint32_t id) override {
        told += std::string{'+', name};
        if (passesOn) table.Complete(id, NetOperationTable::Next);
        if (cancels) table.Cancel(id);
    }
    void OnStop(uint32_t, int32_t code) override { told += std::string{'-', name} + std::to_string(code); }
    void OnComplete(uint32_t, int32_t code) override { told += std::string{'!', name} + std::to_string(code); }

    bool passesOn = false, cancels = false;

private:
    NetOperationTable& table;
    std::string& told;
    const char name;
};

TEST(NetOperationTable, HandsOperationsOn) {
    NetOperationTable table;
    std::string told;
    Worker a(table, told, 'a'), b(table, told, 'b');
    ASSERT_TRUE(table.AddHandler(b, 9));
    // The worker with the lower number starts first although it was added second. Adding it again
    // fails, as it is already in and 9 is taken.
    ASSERT_TRUE(table.AddHandler(a, 2));
    EXPECT_FALSE(table.AddHandler(a, 9));
    // Reads and empties the diary, so each comparison sees just what happened since the one
    // before.
    const auto diary = [&] { return std::exchange(told, {}); };

    const uint32_t first = table.CreateAndRun();
    EXPECT_EQ(diary(), "+a");
    // Handing on stops the present worker with 1 before the next one starts. When nobody is left,
    // both hear the end with 2, and completing the same id once more does nothing.
    table.Complete(first, 5);
    EXPECT_EQ(diary(), "-a1+b");
    table.Complete(first, NetOperationTable::Next);
    EXPECT_EQ(diary(), "-b1!a2!b2") << "nobody is left";
    table.Complete(first, 0);
    EXPECT_EQ(diary(), "");

    a.passesOn = true;
    const uint32_t second = table.CreateAndRun();
    EXPECT_EQ(diary(), "+a-a1+b") << "from within its own call";
    // The end goes to both workers, also to the one that was stopped earlier; the stop goes to the
    // one at work.
    table.Cancel(second);
    EXPECT_EQ(diary(), "-b4!a4!b4");
    b.passesOn = true;
    table.CreateAndRun();
    EXPECT_EQ(diary(), "+a-a1+b-b1!a2!b2") << "it ends before it is known";
    b.passesOn = false;
    b.cancels = true;
    table.CreateAndRun();
    EXPECT_EQ(diary(), "+a-a1+b-b4!a4!b4") << "once its own call is over";
    b.cancels = false;
    table.CreateAndRun();
    diary();
    // The worker removed is the one at work, so the operation ends with 5, and it still hears both
    // its stop and the end.
    table.RemoveHandler(b);
    EXPECT_EQ(diary(), "-b5!a5!b5");
}

}  // namespace
