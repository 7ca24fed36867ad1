// A talk at the chat engine of standin, through the chat library as the game loads it.

#include <cstdio>
#include <cstdlib>
#include <deque>
#include <iostream>
#include <mutex>
#include <random>
#include <thread>

#include "online/PSString.h"
#include "platform/Clock.h"
#include "platform/Process.h"
#include "talkclient/ChatNetwork.h"
#include "talkclient/TalkClient.h"
#include "tools/show/Verb.h"

using namespace online;

namespace {

constexpr unsigned Utf8 = 65001;

// A bad line: of a thousand datagrams some get lost on either way.
class LossyPort final : public platform::DatagramPort {
public:
    explicit LossyPort(uint32_t share) : lost(share) {}
    bool Open() { return socket.Open(); }

    bool Send(const platform::SocketAddress& to, std::span<const uint8_t> datagram) override {
        // A lost datagram is reported as sent, since on a real line the sender would not learn of
        // it either.
        return IsLost() || socket.Send(to, datagram);
    }
    platform::Arrival Receive(std::span<uint8_t> room, size_t& size, platform::SocketAddress& from) override {
        platform::Arrival arrival;
        // After a loss the next datagram is fetched at once, so that the caller does not take the
        // port for empty. Any other arrival is passed on as it is.
        do {
            arrival = socket.Receive(room, size, from);
        } while (arrival == platform::Arrival::Datagram && IsLost());
        return arrival;
    }

private:
    // The remainder is 0 to 999, so 0 loses nothing, 50 one in twenty, and 1000 everything.
    bool IsLost() { return chance() % 1000 < lost; }

    platform::UdpSocket socket;
    const uint32_t lost;
    std::mt19937 chance{std::random_device()()};
};

// What is typed, line by line.
class Typist {
public:
    // The thread ends only with the input, so this waits until then. Talk leaves its loop only
    // after IsDone.
    ~Typist() { thread.join(); }

    // False means that no line is there now, not that none will come; that is for IsDone to say.
    bool Next(std::string& line) {
        const std::lock_guard guard(lock);
        if (lines.empty()) return false;
        line = std::move(lines.front());
        lines.pop_front();
        return true;
    }
    bool IsDone() {
        const std::lock_guard guard(lock);
        return isDone && lines.empty();
    }

private:
    void Read() {
        // The wait for input happens without the lock, so Next and IsDone do not have to wait for
        // somebody typing.
        for (std::string line; std::getline(std::cin, line);) {
            const std::lock_guard guard(lock);
            lines.push_back(line);
        }
        const std::lock_guard guard(lock);
        isDone = true;
    }

    std::mutex lock;
    std::deque<std::string> lines;
    bool isDone = false;
    // Must stay last: the thread starts as soon as it is made, and uses the members above.
    std::thread thread{[this] { Read(); }};
};

// Counts no references. The sinks are part of Guest, so a Release must not delete them.
template <class Interface>
struct Sink : Interface {
    Result QueryInterface(const InterfaceId&, void**) override { return NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
};

class Guest final : Sink<ITalkEventSink>, Sink<ITalkResultSink> {
public:
    // The library is loaded by its name, as hosts do it.
    bool Begin(uint16_t port, const char* ownName, uint32_t lost) {
        const auto create = library.Find<CreateTalkClientFunction>("CreateTalkClient");
        void* made = nullptr;
        if (!create || !create(&made, 1, 0)) return false;
        client = Ref(static_cast<ITalkClient*>(made));
        name = ToWide(std::string_view(ownName), Utf8);
        // Opened here and then handed to the network, which owns it from there on.
        auto line = std::make_unique<LossyPort>(lost);
        const Ref network(new ChatNetwork(*client));
        if (!line->Open() || !network->SetEngineAddress("127.0.0.1", port)) return false;
        network->Open(std::move(line));
        return client->Initialize(network.Get(), this, this, name.CString()) == Ok;
    }
    // Without a name he leaves.
    void Enter(const PSWideString& as) {
        // The block is the room's number in two units, then the name without an end mark: "Ann"
        // makes 5 units, 10 bytes. With an empty name only the number is sent.
        const PSWideString block = PSWideString(Room) + as;
        // Only requests that were accepted are counted, because only for them does End count one
        // down again.
        open += client->SendRequest(0, 0, 0, 0, static_cast<uint32_t>(block.Length() * sizeof(char16_t)),
                                    reinterpret_cast<const uint8_t*>(block.CString())) == Ok;
    }
    void Enter() { Enter(name); }
    void Say(const std::string& line) {
        open += client->SendRequestEx(Room[0], ToWide(line, Utf8).CString(), 0, 0, 0, nullptr) == Ok;
    }
    // A minute without an answer is played quickly: after a second in which nothing happens the clock is set on.
    void Update() {
        client->Update();
        platform::Sleep(10);
        // A hundred turns of 10 ms make the second. Only an answer or a notification sets
        // idleTurns back, so until one comes the clock jumps again on every turn.
        if (++idleTurns >= TurnsOfPatience && open > 0) client->SetTime(time += TalkClient::LongestWait + 1);
    }
    void Leave() {
        // The update lets the request go out before the client is shut down; its answer is not
        // awaited.
        Enter({});
        client->Update();
        client->Shutdown();
    }

    bool IsInside() const { return isInside; }
    bool IsWaiting() const { return open > 0; }
    // The quiet second after the last answer leaves time to hear what others say.
    bool IsIdle() const { return !IsWaiting() && idleTurns >= TurnsOfPatience; }

private:
    static constexpr int TurnsOfPatience = 100;
    // The length is given because the literal would otherwise end at its zero.
    static constexpr std::u16string_view Room{u"\1\0", 2};  // a number of 32 bits

    void OnNotification(int32_t, const char16_t* speaker, const char16_t* text, uint32_t, const uint8_t*) override {
        const char* const behind = *speaker ? ": " : "";
        std::printf("%s%s%s\n", FromWide(speaker, Utf8).CString(), behind, FromWide(text, Utf8).CString());
        idleTurns = 0;
    }
    void OnRequestDone(Result result, const char16_t*, const char16_t*, uintptr_t, uintptr_t) override {
        isInside = result == Ok;
        End(u"to enter", result);
    }
    void OnRequestExDone(Result result, int32_t, const char16_t* text, uintptr_t, uintptr_t) override {
        End(text, result);
    }
    void End(const char16_t* what, Result result) {
        // Requests cut off by the end are not printed, but still counted down.
        if (result != Aborted) std::printf("(%s: 0x%08x)\n", FromWide(what, Utf8).CString(), result);
        open--;
        idleTurns = 0;
    }

    // Stands before the client so that it is destroyed after it, for the client's code lies in the
    // library.
    const platform::Library library{"talkclient.dll"};
    Ref<ITalkClient> client;
    PSWideString name;
    bool isInside = false;
    int open = 0;  // requests
    int idleTurns = 0;
    double time = 0;
};

int Talk(Verb::Arguments arguments) {
    if (arguments.size() < 2 || arguments.size() > 3) return Verb::Misused;
    const auto numberOf = [&](size_t index) { return std::atoi(arguments[index]); };
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    Guest guest;
    if (!guest.Begin(static_cast<uint16_t>(numberOf(0)), arguments[1],
                     static_cast<uint32_t>(arguments.size() == 3 ? numberOf(2) : 0))) {
        std::fputs("The chat library cannot be had\n", stderr);
        return 1;
    }
    // Enters up to ten times, one request after the other, and turns the client in between until
    // it is answered.
    for (int tries = 10; !guest.IsInside(); guest.Update()) {
        if (guest.IsWaiting()) continue;
        if (tries-- == 0) return 1;
        guest.Enter();
    }
    Typist typist;
    // The end of the input is not enough: the last lines must be answered and the room quiet.
    while (!typist.IsDone() || !guest.IsIdle()) {
        for (std::string line; typist.Next(line);)
            guest.Say(line);
        guest.Update();
    }
    guest.Leave();
    return 0;
}

const Verb talk(
    "talk",
    "PORT NAME [LOST]: enters the chat room of standin, says the lines of the input there and tells what is "
    "heard; LOST of a thousand datagrams do not arrive",
    Talk);

}  // namespace
