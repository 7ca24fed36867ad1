// What 10,000 open requests to the log-in service cost a turn of the component. The peer is the same turn with no
// others open than those that are due in it.

#include "bench/Bench.h"
#include "platform/Clock.h"
#include "sornclient/RequestDispatcher.h"

using namespace online;

namespace {

constexpr int Due = 1'000, Open = 10'000;

class Time final : public platform::TimeSource {
public:
    uint32_t Ticks() override { return ticks; }
    uint64_t Counter() override { return ticks; }
    uint64_t CounterFrequency() override { return 1000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }
    uint32_t ticks = 0;
};

// Takes whatever is sent, and answers nothing.
class Nowhere final : public MessageSystem {
public:
    Nowhere() : MessageSystem(Ref(new HighResClock)) {}

private:
    Result SendType5(const Ref<NetMessage>&, const MessageEnvelope&) override { return Ok; }
};

class Handler final : public ResultHandler {
public:
    void OnResponse(LoginMessage&) override {}
    void OnFailure(LoginMessage&, Result) override {}
};

// A component, in a time of its own.
class Client {
public:
    Client() { dispatcher->SetChannel(&system); }
    ~Client() { dispatcher->SetChannel(nullptr); }

    void Ask(int requests) {
        platform::SetTimeSource(&time);
        for (int i = 0; i < requests; i++)
            dispatcher->SendRequest(Ref(new LoginMessage(WorldListKind)), handler);
    }
    void TakeTurns(int turns) {
        platform::SetTimeSource(&time);
        for (int i = 0; i < turns; i++)
            dispatcher->ExpireRequests(platform::Ticks());
    }
    // Asks anew, and ends what was asked a minute ago.
    void Replace(uint32_t milliseconds) {
        Ask(Due);
        time.ticks += milliseconds;
        TakeTurns(1);
    }

private:
    Time time;
    Nowhere system;
    const Ref<Handler> handler{new Handler};
    const Ref<RequestDispatcher> dispatcher{new RequestDispatcher};
};

}  // namespace

int main() {
    constexpr uint32_t Minute = RequestDispatcher::Patience + 1;
    constexpr int Turns = 1'000'000;
    Client many, few;
    many.Ask(Open);
    few.Ask(1);
    bench::Compare(
        "1,000,000 turns, 10,000 open beside 1", [&] { many.TakeTurns(Turns); }, [&] { few.TakeTurns(Turns); });

    many.Replace(Minute);
    few.Replace(Minute);
    for (int i = 0; i < Open / Due; i++)
        many.Replace(Minute / (Open / Due));
    bench::Compare(
        "1,000 end, 10,000 open beside 1,000", [&] { many.Replace(Minute / (Open / Due)); },
        [&] { few.Replace(Minute); }, 101);
}
