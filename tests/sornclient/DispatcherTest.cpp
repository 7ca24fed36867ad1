// Requests and their answers, between two ends that a line in memory connects.

#include <functional>
#include <gtest/gtest.h>

#include "platform/Clock.h"
#include "sornclient/ClassRegistry.h"
#include "sornclient/ISornClient.h"
#include "sornclient/RequestDispatcher.h"

using namespace online;

namespace {

// Sends requests through a dispatcher and checks how each one ends, on a clock that moves only
// when a test moves it. Each End joins a dispatcher to a Line, which keeps outgoing messages as
// letters; a test carries them to the other end with Take, changes them or loses them. Handlers
// write how their request ended into one string of notes, which the tests compare. Answers come
// either from letters that the fixture writes itself or from a service registered for the second
// end.
class Time final : public platform::TimeSource {
public:
    Time() { platform::SetTimeSource(this); }
    ~Time() override { platform::SetTimeSource(nullptr); }
    uint32_t Ticks() override { return ticks; }
    uint64_t Counter() override { return ticks; }
    // One count is one tick, so both clocks agree at 1000 a second.
    uint64_t CounterFrequency() override { return 1000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }

    // The count is 256 short of starting again: 1000 ticks later it stands at 744. Time limits
    // therefore have to work with differences, not with plain comparison.
    uint32_t ticks = 0xFFFFFF00;  // which soon begin anew
};

// Keeps what one end sends until the test brings it to the other.
class Line final : public MessageSystem {
public:
    Line() : MessageSystem(Ref(new HighResClock)) {}

    struct Letter {
        uint32_t type;
        SmartBuffer payload;
    };
    std::vector<Letter> letters;
    // Set to a failure, it makes each send fail, and then no letter is kept.
    Result result = Ok;

private:
    Result SendType5(const Ref<NetMessage>& message, const MessageEnvelope&) override {
        SmartBuffer payload;
        if (Failed(result) || !message->GetPayload(payload, true)) return Failure;
        letters.push_back({message->type, payload.Clone()});
        return Ok;
    }
};

struct End {
    End() { dispatcher->SetChannel(&line); }
    // The dispatcher is counted by reference and may outlive this object, so it has to let go of
    // the line first.
    ~End() { dispatcher->SetChannel(nullptr); }
    // True means that the letter could be read as a message, not that the dispatcher had any use
    // for it.
    bool Take(const Line::Letter& letter) {
        const Ref message = NetMessage::Create(letter.type, letter.payload);
        if (!message) return false;
        dispatcher->Receive(Delivery(dispatcher, message, {}));
        return true;
    }

    Line line;
    const Ref<RequestDispatcher> dispatcher{new RequestDispatcher};
};

class DispatcherTest : public testing::Test {
protected:
    // Notes its name and how it ended: "a" for a response, "a!" for a failure.
    class Handler final : public ResultHandler {
    public:
        Handler(DispatcherTest& handlersTest, const char* handlersName) : test(handlersTest), name(handlersName) {}
        void OnResponse(LoginMessage& message) override {
            // Here the note comes before the response is stored, so onNote still sees the old
            // response; in OnFailure the result is stored first.
            test.Note(name);
            test.response = message.GetResponse();
        }
        void OnFailure(LoginMessage&, Result result) override {
            test.failure = result;
            test.Note(name + "!");
        }

    private:
        DispatcherTest& test;
        const std::string name;
    };

    Result Ask(const char* name, const MessageKind& kind = WorldListKind) {
        // Kept so that a test can learn the id that an answer must carry. It is replaced even when
        // sending fails.
        last = Ref(new LoginMessage(kind));
        return client.dispatcher->SendRequest(last, Ref(new Handler(*this, name)));
    }
    void Note(const std::string& what) {
        notes += what + " ";
        // Runs inside the handler, after the note is written, so whatever it sets off is noted
        // behind it.
        if (onNote) onNote();
    }
    // Empties the notes, so each check sees only what has happened since the one before.
    std::string Take() { return std::exchange(notes, {}); }

    // What the other end would say.
    template <class Envelope>
    Line::Letter Write(Envelope& envelope) {
        SmartBuffer payload;
        EXPECT_TRUE(envelope.GetPayload(payload, true));
        return {Envelope::Type, payload.Clone()};
    }
    // Another kind of body may be given, to answer the right id with the wrong content.
    Line::Letter Respond(const Uuid& id, const BodyKind& kind = WorldListKind.response) {
        const Ref envelope(new ResponseEnvelope);
        envelope->requestId = id;
        envelope->response = Ref(new MessageBody(kind));
        return Write(*envelope);
    }
    Line::Letter Refuse(const Uuid& id, Result result) {
        const Ref envelope(new FailureEnvelope);
        envelope->requestId = id;
        envelope->result = result;
        return Write(*envelope);
    }

    // Stands before the two ends, so that their clocks find this time source when they are built
    // and it outlasts them.
    Time time;
    End client, server;
    Ref<LoginMessage> last;
    Ref<MessageBody> response;
    Result failure = Ok;
    std::string notes;
    std::function<void()> onNote;
};

TEST_F(DispatcherTest, EveryRequestEndsOnce) {
    std::vector<Uuid> ids;
    for (const char* const name : {"a", "b", "c", "d", "e"}) {
        ASSERT_EQ(Ask(name), Ok);
        ids.push_back(last->GetMessageId());
        // Moves on after "d" is asked, so that "e" alone is 1000 ticks younger than the others.
        time.ticks += name[0] == 'd' ? 1000 : 0;
    }
    client.Take(Respond(ids[1]));
    client.Take(Respond(ids[1]));
    // The first answer has closed the request; the second response and the refusal find nothing
    // open.
    client.Take(Refuse(ids[1], Failure));
    EXPECT_EQ(Take(), "b ");
    // A refusal ends the request as a failure even if the result it carries is Ok.
    client.Take(Refuse(ids[2], Ok));
    EXPECT_EQ(Take(), "c! ") << "whatever the reason";
    EXPECT_EQ(failure, Ok);

    time.ticks += RequestDispatcher::Patience - 1000;
    client.dispatcher->ExpireRequests(time.ticks);
    EXPECT_EQ(Take(), "") << "the time is not up";
    // At exactly Patience a request still waits; one tick more ends it. "a" and "d" are then too
    // old, while "e" has 999 ticks left.
    time.ticks++;
    client.dispatcher->ExpireRequests(time.ticks);
    EXPECT_EQ(Take(), "a! d! ");
    EXPECT_EQ(failure, sorn_result::NotAnswered);
    client.Take(Respond(ids[0]));
    client.Take(Refuse(ids[3], Failure));
    EXPECT_EQ(Take(), "") << "too late";
    client.Take(Respond(ids[4]));
    EXPECT_EQ(Take(), "e ");
    EXPECT_EQ(client.dispatcher->CompleteRequest(ids[4]), InvalidArgument);
}

TEST_F(DispatcherTest, WhatCannotBeSentIsNotOpen) {
    client.line.result = Failure;
    EXPECT_TRUE(Failed(Ask("a")));
    client.dispatcher->SetChannel(nullptr);
    EXPECT_TRUE(Failed(Ask("b")));
    EXPECT_EQ(client.dispatcher->SendRequest({}, Ref(new Handler(*this, "c"))), NullPointer);
    EXPECT_EQ(client.dispatcher->SendRequest(last, {}), NullPointer);
    client.dispatcher->DropRequests(Aborted);
    // Whoever asks learns of a failed send from the returned result alone. The handler is not
    // called, and nothing stays behind for DropRequests to end.
    EXPECT_EQ(Take(), "");
}

TEST_F(DispatcherTest, AnAnswerToAnotherQuestionIsNone) {
    ASSERT_EQ(Ask("a"), Ok);
    // The id is right but the body is of another kind, and then a request instead of a response.
    // Both are passed over and the request stays open for the proper answer.
    client.Take(Respond(last->GetMessageId(), ServerInfoKind.response));
    client.Take(Respond(last->GetMessageId(), WorldListKind.request));
    EXPECT_EQ(Take(), "");
    client.Take(Respond(last->GetMessageId()));
    EXPECT_EQ(Take(), "a ");
}

TEST_F(DispatcherTest, DamagedAnswersDoNoHarm) {
    int answers = 0;
    onNote = [&answers] { answers++; };
    Line::Letter letter{0, {}};
    for (uint32_t i = 0; i == 0 || i < 2 * letter.payload.Size(); i++) {
        ASSERT_EQ(Ask("a"), Ok);
        answers = 0;
        letter = Respond(last->GetMessageId());
        const uint32_t place = i / 2;
        if (i % 2) {
            letter.payload.Data()[place] ^= std::byte{0x81};
        } else {
            letter.payload = letter.payload.Slice(0, place);
        }
        client.Take(letter);
        ASSERT_LE(answers, 1);
        // If the letter was not accepted as an answer, the request is still open and ends here; if
        // it was, nothing is left to drop. Either way the handler has been called once.
        client.dispatcher->DropRequests(Aborted);
        ASSERT_EQ(answers, 1) << i;
    }
}

TEST_F(DispatcherTest, HandlersMayAskAgain) {
    ASSERT_EQ(Ask("a"), Ok);
    ASSERT_EQ(Ask("b"), Ok);
    onNote = [this] { Ask("again"); };
    client.dispatcher->DropRequests(Aborted);
    // Requests made by the handlers during the call are not dropped by it, or it would go on for
    // ever. They stay open until the next call.
    EXPECT_EQ(Take(), "a! b! ");
    // Otherwise the two new handlers would ask yet again.
    onNote = nullptr;
    client.dispatcher->DropRequests(Aborted);
    EXPECT_EQ(Take(), "again! again! ");
}

// Answers one kind of request; others are refused.
class Service final : public InterfaceObject<IMessageHandler> {
public:
    Result Handle(LoginMessage& message, const Ref<Responder>& responder) override {
        if (message.GetClassId() != MessageKinds[2].classId) return Failure;
        // Doubles the second value of the request into the first of the response: 21 comes back as
        // 42.
        message.GetResponse()->Get<int32_t>(0) = 2 * message.GetRequest()->Get<int32_t>(1);
        return responder->SendResponse(message);
    }

private:
    bool HasInterface(const InterfaceId& id) const override { return id == MessageKinds[2].service.interfaceId; }
};

TEST_F(DispatcherTest, RequestsThatArriveAreAnswered) {
    GetClassRegistry().RegisterFactory(MessageKinds[2].service.id, Ref<IObject>(new Service));
    // One full round: requests to the server, then its answers to the client. Each list is taken
    // out before it is walked, so letters written meanwhile go into a new one.
    const auto exchange = [this] {
        for (const Line::Letter& each : std::exchange(client.line.letters, {}))
            EXPECT_TRUE(server.Take(each));
        for (const Line::Letter& each : std::exchange(server.line.letters, {}))
            EXPECT_TRUE(client.Take(each));
    };
    ASSERT_EQ(Ask("a", MessageKinds[2]), Ok);
    client.line.letters.clear();  // lost
    // Built without Ask, because the value has to be in the request before it is sent.
    last = Ref(new LoginMessage(MessageKinds[2]));
    last->GetRequest()->Get<int32_t>(1) = 21;
    ASSERT_EQ(client.dispatcher->SendRequest(last, Ref(new Handler(*this, "b"))), Ok);
    exchange();
    EXPECT_EQ(Take(), "b ");
    EXPECT_EQ(response->Get<int32_t>(0), 42);

    ASSERT_EQ(Ask("c", MessageKinds[1]), Ok);
    exchange();
    EXPECT_EQ(failure, Failure) << "the service's own word";
    ASSERT_EQ(Ask("d", WorldListKind), Ok);
    exchange();
    EXPECT_EQ(failure, sorn_result::NoHandler);

    // Opens a real request, throws its letter away and sends another under the same id, with a
    // class and a body that need not fit each other. The refusal then finds the open request and
    // reaches its handler.
    const auto send = [&](InterfaceId messageClass, const BodyKind& body) {
        const Ref envelope(new RequestEnvelope);
        ASSERT_EQ(Ask("x"), Ok);
        client.line.letters.clear();
        envelope->requestId = last->GetMessageId();
        envelope->messageClass = messageClass;
        envelope->request = Ref(new MessageBody(body));
        client.line.letters.push_back(Write(*envelope));
        exchange();
    };
    send(WorldListKind.classId, ServerInfoKind.request);
    EXPECT_EQ(failure, InvalidArgument);
    // The id of an interface is given where that of a message class belongs, so no class is found
    // for it.
    send(WorldListKind.interfaceId, WorldListKind.request);
    EXPECT_EQ(failure, ClassRegistry::NotRegistered);
    // The lost request "a" is missing here, since nothing has ended it yet.
    EXPECT_EQ(Take(), "c! d! x! x! ");
}

}  // namespace
