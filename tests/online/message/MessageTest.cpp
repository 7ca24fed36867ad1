/*
 * Sends messages through a MessageSystem and checks who gets them, when and in what order, then
 * how messages and credentials survive being written and read, and last how requests are matched
 * with replies. An immediate message arrives within the send itself; others wait for Pump, which
 * delivers those due by the clock. Tests move that clock by its offset instead of waiting. What
 * messages note about themselves goes into static strings, which outlive them and have to be
 * compared or emptied with that in mind.
 */
#include <gtest/gtest.h>
#include <string>

#include "online/TextTools.h"
#include "online/message/OEAuthenticator.h"
#include "online/message/RequestTracker.h"

using namespace online;
using namespace message_result;
using Way = MessageEnvelope::Way;

namespace {

class Word final : public NetMessage {
public:
    static constexpr uint32_t Type = 0x2D000001;
    // The default text lets a registered Word be made empty and then filled from a payload.
    explicit Word(const char* said = "") : NetMessage(Type), text(said) {}
    void Serialize(OrvelleArchive& archive) override {
        NetMessage::Serialize(archive);
        archive.Fields(text);
    }
    Result Handle(MessageRecipient*, const Delivery&) override {
        handled += text.CString();
        return Ok;
    }
    PSString text;
    static inline std::string handled;
};

class Listener final : public MessageRecipient {
public:
    using MessageRecipient::MessageRecipient;
    void Receive(const Delivery& delivery) override {
        // The cast holds only as long as nothing but a Word is sent to a Listener.
        heard += static_cast<const Word&>(*delivery.message).text.CString();
    }
    std::string heard;
};

class MessageTest : public testing::Test {
protected:
    Result Send(const char* text, MessageEnvelope envelope) {
        return system.HandleMessage(nullptr, Ref<NetMessage>(new Word(text)), envelope);
    }
    Ref<Listener> Register(TargetId id) {
        const Ref listener(new Listener(id));
        EXPECT_EQ(system.RegisterRecipient(listener), Ok);
        return listener;
    }

    Ref<HighResClock> clock{new HighResClock};
    MessageSystem system{clock};
    // The ids b and c share the low byte 2, which the masked broadcasts rely on.
    const TargetId a = TargetId::Endpoint(1), b = TargetId::Endpoint(2), c = TargetId::Endpoint(0x102);
};

TEST_F(MessageTest, KnowsItsRecipients) {
    const Ref<Listener> listener = Register(a);
    // Each reason for refusal has its own result: the same recipient again, another with a used
    // id, one with an empty id, and none at all.
    EXPECT_EQ(system.RegisterRecipient(listener), AlreadyThere);
    EXPECT_EQ(system.RegisterRecipient(Ref<MessageRecipient>(new Listener(a))), IdTaken);
    EXPECT_EQ(system.RegisterRecipient(Ref<MessageRecipient>(new Listener(TargetId()))), InvalidArgument);
    EXPECT_EQ(system.RegisterRecipient({}), NullPointer);

    EXPECT_EQ(Send("x", {.target = b}), NoRecipient);
    EXPECT_EQ(Send("own", {.target = Loopback}), Ok);
    // A message to Loopback needs no recipient; its own Handle is called.
    EXPECT_EQ(Word::handled, "own");
    // The additional high bits do not keep the message from reaching a. It is immediate and so
    // heard at once, while "2" waits for a Pump.
    EXPECT_EQ(Send("1", {.target = {a.low, a.high | 0x00120000}, .isImmediate = true}), Ok);
    EXPECT_EQ(Send("2", {.target = a}), Ok);
    EXPECT_EQ(listener->heard, "1");
    // What waits goes with its recipient, from one system to the next.
    EXPECT_EQ(system.UnregisterRecipient(listener), Ok);
    EXPECT_EQ(system.UnregisterRecipient(listener), AlreadyThere);
    // The first system has nothing left to deliver, because the waiting "2" stays with the
    // listener until another system takes it in.
    system.Pump();
    EXPECT_EQ(listener->heard, "1");
    MessageSystem other(clock);
    other.RegisterRecipient(listener);
    other.Pump();
    EXPECT_EQ(listener->heard, "12");
}

TEST_F(MessageTest, DeliversInTheOrderOfTime) {
    const Ref<Listener> listener = Register(a);
    // At 10, the two without a time (-1) come first in the order they were sent, then "3", which
    // is due exactly now. "4" waits for 11, and "5" and "6", both due at 12, keep their order too.
    clock->offset = 10;
    for (const auto& [text, due] :
         {std::pair("5", 12.0), {"3", 10.0}, {"1", -1.0}, {"4", 11.0}, {"2", -1.0}, {"6", 12.0}})
        Send(text, {.target = a, .due = due});
    system.Pump();
    EXPECT_EQ(listener->heard, "123");
    clock->offset = 12;
    system.Pump();
    EXPECT_EQ(listener->heard, "123456");
    // 7919 and 1000 have no common factor, so each time from 0 to 999 occurs once. For example, i
    // = 3 gives 23757 and the time 757, with the text "b".
    for (int i = 0; i < 1000; i++)
        Send(i % 2 ? "b" : "a", {.target = a, .due = static_cast<double>(i * 7919 % 1000)});
    clock->offset = 2000;
    listener->heard.clear();
    system.Pump();
    EXPECT_EQ(listener->heard.size(), 1000u);
    for (int i = 0; i < 1000; i++)  // 7919 is odd, so even times have even numbers
        ASSERT_EQ(listener->heard[i], i % 2 ? 'b' : 'a');
}

TEST_F(MessageTest, MergesWithWhatWaits) {
    const Ref<Listener> listener = Register(a);
    // Later than all the times below, so whatever is left after merging is due at the next Pump.
    clock->offset = 100;
    // A time of 5 or 6 only decides which message stays. KeepEarlier with 6 and then 5 takes the
    // second, with 5 and then 6 the first. A value outside the named ones acts like Replace.
    const struct {
        Merge merge;
        double first, second;
        const char* heard;
    } cases[] = {
        {Merge::None, -1, -1, "12"},     {Merge::KeepPending, -1, -1, "1"},  {Merge::Replace, -1, -1, "2"},
        {Merge::KeepEarlier, 5, 6, "1"}, {Merge::KeepEarlier, 6, 5, "2"},    {Merge::KeepLater, 5, 6, "2"},
        {Merge::KeepLater, 6, 5, "1"},   {static_cast<Merge>(6), 6, 5, "2"},
    };
    for (const auto& [merge, first, second, heard] : cases) {
        Send("1", {.target = a, .due = first});
        const Result result = Send("2", {.target = a, .merge = merge, .due = second});
        // Merged says that the new message was given up for the waiting one. When the new one
        // stays, the result is Ok, even if it displaced the other.
        EXPECT_EQ(result, heard == std::string("1") ? Merged : Ok);
        listener->heard.clear();
        // Also empties the queue, so the next case starts with nothing to merge with.
        system.Pump();
        EXPECT_EQ(listener->heard, heard) << static_cast<int>(merge) << " " << first;
    }
}

TEST_F(MessageTest, ReachesMany) {
    const Ref<Listener> first = Register(a), second = Register(b), third = Register(c);
    const TargetId lowByteTwo = TargetId::Endpoint(2);
    // Only the low byte of the low half is compared, so 2 and 0x102 match and 1 does not.
    EXPECT_EQ(Send("x", {.way = Way::Broadcast, .target = lowByteTwo, .isImmediate = true, .mask = {0xFF, 0xFFFFFFFF}}),
              Ok);
    EXPECT_EQ(Send("y", {.way = Way::Broadcast,
                         .target = lowByteTwo,
                         .isImmediate = true,
                         .senderId = c,
                         .mask = {0xFF, 0xFFFFFFFF}}),
              Ok);
    // A broadcast does not come back to its sender: c hears "x" but not its own "y".
    EXPECT_EQ(first->heard + "," + second->heard + "," + third->heard, ",xy,x");
    // The full mask leaves only a, which is the sender, so nobody is left.
    EXPECT_EQ(Send("z", {.way = Way::Broadcast, .target = a, .senderId = a, .mask = {~0u, ~0u}}), NobodyMatched);
    EXPECT_EQ(Send("z", {.way = Way::Multi}), NobodyMatched);
    // With a list, the result tells some failures from nothing but failures; an empty list counts
    // as nobody matched.
    EXPECT_EQ(Send("z", {.way = Way::Multi, .targets = {a, TargetId::Endpoint(9)}}), SomeFailed);
    EXPECT_EQ(Send("z", {.way = Way::Multi, .targets = {TargetId::Endpoint(9)}}), Failure);
    // A plain system cannot send to a remote side; Wire below overrides that step.
    EXPECT_EQ(Send("z", {.way = Way::Remote, .target = RequestService}), NotImplemented);
}

TEST_F(MessageTest, AnOwnerGetsWhatIsForItsId) {
    MessageSystem above(clock);
    const Ref boss(new Listener(TargetId::Endpoint(9)));
    above.RegisterRecipient(boss);
    EXPECT_EQ(system.SetOwner(above, boss->id), Ok);
    EXPECT_EQ(system.SetOwner(above, boss->id), HasOwner);
    EXPECT_EQ(Send("up", {.target = boss->id, .isImmediate = true}), Ok);
    EXPECT_EQ(boss->heard, "up");
    // Its own messages are for the system below.
    EXPECT_EQ(system.HandleMessage(&above, Ref<NetMessage>(new Word("down")), {.target = boss->id}), NoRecipient);
}

TEST_F(MessageTest, AMessageIsMadeAnewFromItsPayload) {
    NetMessage::Register<Word>();
    Word word("hi");
    word.SetHighPriority(true);
    SmartBuffer payload;
    ASSERT_TRUE(word.GetPayload(payload, true));
    // The first byte carries the priority, 02 counts the letters, and 68 69 are "hi".
    EXPECT_EQ(HexText(payload), "80026869");
    const Ref<NetMessage> read = NetMessage::Create(Word::Type, payload);
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->HasHighPriority() && static_cast<Word&>(*read).text == "hi");
    // The count still says two letters, but only one is there, so no message is made.
    EXPECT_FALSE(NetMessage::Create(Word::Type, payload.Slice(0, 3)));
    EXPECT_FALSE(NetMessage::Create(0x12345678));
}

TEST_F(MessageTest, CredentialsTravelPlainOrForTheServerAlone) {
    const Ref<CryptProvider> provider = CryptProvider::GetShared();
    for (const bool isSecret : {false, true}) {
        OEAuthenticator sent, read(provider);
        sent.SetAccount(OEAuthenticator::AccountWithTicket, u"ann");
        EXPECT_TRUE(sent.SetBlock(HexToBuffer("0102")));
        // The block can be set only once, and encryption needs a key. Both calls run, since the
        // second is skipped only if the first succeeds.
        EXPECT_FALSE(sent.SetBlock(HexToBuffer("03")) || sent.EnableEncryption({}));
        const Ref key = CryptKey::Create(KeyKind::Rc4, provider);
        ASSERT_TRUE(!isSecret || (key->Generate() && sent.EnableEncryption(key)));
        OrvelleArchive archive;
        ASSERT_TRUE(archive.Write(sent));
        const SmartBuffer bytes = archive.Written();
        // Near the end, 03 counts the letters of "ann" at two bytes each, then 02000000 is the
        // block's size and 0102 the block. The encrypted form depends on a generated key, so only
        // its reading is checked.
        EXPECT_TRUE(isSecret || HexText(bytes) == "0200004004000000000000000361006E006E00020000000102");
        ASSERT_TRUE(archive.Read(read, bytes));
        EXPECT_TRUE(read.Account() == u"ann" && HexText(read.Block()) == "0102");
        for (uint32_t size = 0; size < bytes.Size(); size++) {
            // A fresh object each time, so nothing read before can make a cut-off form seem
            // complete.
            OEAuthenticator part(provider);
            EXPECT_FALSE(archive.Read(part, bytes.Slice(0, size))) << size;
        }
    }
}

// --- requests ---

constexpr uint32_t Family = 0x0F000000;

class Question final : public RequestMessage {
public:
    explicit Question(uint32_t type = 0x2F000002) : RequestMessage(type) {}
};

class Reply final : public ReplyMessage {
public:
    static constexpr uint32_t Type = 0x2F100002;
    Reply() : ReplyMessage(Type) {}
    void OnCompleted(OperationStatus status, IObject&) override {
        // The number is the one the caller queued with the request, not the request's id, followed
        // by the status.
        told += std::to_string(localBlob.first) + ":" + std::to_string(static_cast<int>(status)) + " ";
    }
    static inline std::string told;
};

struct Component final : IObject {
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
};

// A system whose remote side is the test.
class Wire final : public MessageSystem {
public:
    using MessageSystem::MessageSystem;
    Result SendType5(const Ref<NetMessage>& message, const MessageEnvelope& envelope) override {
        // Requests leave for the service, with the tracker's peer in the envelope.
        EXPECT_TRUE(envelope.target == RequestService && envelope.peer == TargetId::Endpoint(401));
        if (isDown) return Failure;
        // Keeps the id that the tracker gave the request, which a reply must repeat to be matched.
        sent.push_back(static_cast<RequestMessage&>(*message).requestId);
        return Ok;
    }
    std::vector<uint32_t> sent;
    bool isDown = false;
};

TEST_F(MessageTest, EveryRequestIsAnsweredOnce) {
    NetMessage::Register<Reply>();
    Component component;
    Wire wire(clock);
    const Ref tracker(
        new RequestTracker(TargetId::Endpoint(402), TargetId::Endpoint(401), Family, wire, component, clock));
    wire.RegisterRecipient(tracker);
    const auto answer = [&](uint32_t id) {
        const Ref reply(new Reply);
        reply->requestId = id;
        wire.HandleMessage(nullptr, reply, {.target = TargetId::Endpoint(402), .isImmediate = true});
    };
    // All four are sent at once, without waiting for an answer to the one before.
    for (uint32_t i = 1; i <= 4; i++)
        EXPECT_EQ(tracker->QueueRequest(Ref<RequestMessage>(new Question), {i}), RequestTracker::Started);
    ASSERT_EQ(wire.sent.size(), 4u);
    answer(wire.sent[1]);
    answer(wire.sent[1]);
    answer(99);
    // The second answer to the same request and the one with an unknown id tell nothing. The
    // exchange empties the string for the next check.
    EXPECT_EQ(std::exchange(Reply::told, {}), "2:2 ");
    tracker->DropAllRequests();
    // Dropping completes each open request with status 4, in the order they were queued; the
    // answered 2 is not told again.
    EXPECT_EQ(std::exchange(Reply::told, {}), "1:4 3:4 4:4 ");
    answer(wire.sent[0]);
    wire.isDown = true;
    EXPECT_EQ(tracker->QueueRequest(Ref<RequestMessage>(new Question), {5}), Failure);
    // A failed send is both returned and told to the reply, with status 5. That nothing else is
    // here shows that the late answer to the dropped request 1 was ignored.
    EXPECT_EQ(std::exchange(Reply::told, {}), "5:5 ");
    wire.isDown = false;
    tracker->QueueRequest(Ref<RequestMessage>(new Question), {6});
    // Request 6 is still open here. The tracker is destroyed before the wire and the component it
    // refers to, as it is declared after them.
    wire.UnregisterRecipient(tracker);
}

}  // namespace
