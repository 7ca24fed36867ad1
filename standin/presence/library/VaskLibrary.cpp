// The presence service's library, as small as it can be: asks the service ten times a second, on a thread of its own,
// and keeps what comes for whoever dispatches it.

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "client/outside/presence/IVaskClient.h"
#include "platform/CodePage.h"
#include "platform/Http.h"
#include "platform/Process.h"
#include "standin/presence/PresenceSeal.h"

namespace standin {

namespace {

using online::Result;

constexpr Result BufferTooSmall = 0xC1120002, InvalidStatus = 0xC1120004, ConnectionDropped = 0xC1120409,
                 ProtocolError = 0xC1120C04;
constexpr uint32_t Disconnected = 0x1301, NotConnected = 0x1302;
constexpr std::chrono::milliseconds Pause(100), PauseAfterFailure(1000);

// For whom the program was started.
std::u16string AccountOfProgram() {
    const std::vector<std::string> arguments = platform::ProgramArguments();
    for (size_t i = 1; i + 1 < arguments.size(); i++) {
        if (arguments[i] == "-a" || arguments[i] == "--account") return platform::FromUtf8(arguments[i + 1]);
    }
    return platform::FromUtf8(platform::UserName());
}

std::u16string TextOf(const char16_t* text) {
    return text ? text : std::u16string();
}

// Posts what waits, again and again, until it is stopped or the service is gone.
class Line {
public:
    Line(std::string serviceUrl, Bytes ownProof)
        : url(std::move(serviceUrl)), proof(std::move(ownProof)), thread([this] { Run(); }) {}
    ~Line() {
        {
            const std::lock_guard lock(mutex);
            isStopped = true;
        }
        wake.notify_all();
        client.Wake();
        thread.join();
    }

    void Send(PresenceNote note) {
        const std::lock_guard lock(mutex);
        out.push_back(std::move(note));
        wake.notify_all();
    }
    std::deque<PresenceNote> Take() {
        const std::lock_guard lock(mutex);
        return std::exchange(in, {});
    }

private:
    struct Receiver final : platform::HttpReceiver {
        explicit Receiver(const std::atomic<bool>& stop) : isStopped(stop) {}
        bool Take(std::span<const std::byte> piece) override {
            constexpr size_t Longest = 1 << 22;
            body.append(reinterpret_cast<const char*>(piece.data()), piece.size());
            return body.size() <= Longest;
        }
        bool GoesOn() override { return !isStopped; }

        const std::atomic<bool>& isStopped;
        std::string body;
    };

    void Run() {
        client.connectPatience = client.silencePatience = 5000;
        PresencePost post;
        post.notes.push_back({.kind = PresenceNote::Hello, .name = AccountOfProgram(), .block = proof});
        uint64_t session = 0;
        uint32_t posts = 0;
        while (!isStopped) {
            if (!Exchange(post)) break;
            session = post.session;
            std::unique_lock lock(mutex);
            std::ranges::move(post.notes, std::back_inserter(in));
            wake.wait_for(lock, Pause, [&] { return isStopped || !out.empty(); });
            post = {session, std::exchange(out, {}), ++posts};
        }
        std::unique_lock lock(mutex);
        if (session == 0) wake.wait_for(lock, PauseAfterFailure, [&] { return isStopped.load(); });
        in.push_back({.kind = session ? Disconnected : NotConnected});
    }

    bool Exchange(PresencePost& post) {
        platform::CipherKey key;
        const std::string body = SealPost(post, key);
        Receiver receiver(isStopped);
        platform::HttpAnswer answer;
        platform::HttpRequest request{.url = url};
        request.post = std::as_bytes(std::span(body));
        return !body.empty() && client.Run(request, receiver, answer) && answer.status == 200 &&
               OpenAnswer(receiver.body, post, key) && post.session != 0;
    }

    const std::string url;
    const Bytes proof;
    platform::HttpClient client{"VaskDll/1.0"};
    std::mutex mutex;
    std::condition_variable wake;
    std::atomic<bool> isStopped = false;
    std::vector<PresenceNote> out;
    std::deque<PresenceNote> in;
    std::thread thread;  // last: it uses the others
};

class VaskLibrary final : public IVaskClient,
                          public IVaskFriends,
                          public IVaskRooms,
                          public IVaskCalls,
                          public IVaskTicket {
public:
    Result QueryInterface(const online::InterfaceId& id, void** out) override {
        *out = nullptr;
        if (id == IVaskFriends::Id) *out = static_cast<IVaskFriends*>(this);
        if (id == IVaskRooms::Id) *out = static_cast<IVaskRooms*>(this);
        if (id == IVaskCalls::Id) *out = static_cast<IVaskCalls*>(this);
        if (id == IVaskTicket::Id) *out = static_cast<IVaskTicket*>(this);
        const bool isHeld = std::ranges::find(VaskHeldInterfaces, id) != std::end(VaskHeldInterfaces);
        if (isHeld || id == IVaskClient::Id) *out = static_cast<IVaskClient*>(this);
        if (!*out) return online::NoInterface;
        AddRef();
        return online::Ok;
    }
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override {
        const uint32_t left = --references;
        if (left == 0) delete this;
        return left;
    }

    Result Init(const online::InterfaceId&, const char16_t*, uint32_t, const char16_t*, uint16_t) override {
        return online::Ok;
    }
    Result Connect(const char16_t* host, uint16_t port) override {
        line.reset();
        const std::string url = "http://" + platform::ToUtf8(host) + ":" + std::to_string(port) + "/presence";
        line = std::make_unique<Line>(url, proof);
        return Started;
    }
    Result Disconnect() override {
        line.reset();
        return online::Ok;
    }
    Result DispatchQueue(IVaskEventSink* sink) override {
        if (!line) return online::Ok;
        for (const PresenceNote& each : line->Take())
            Tell(*sink, each);
        return online::Ok;
    }

    Result GetFriendsList(VaskRequestSink* sink) override { return Ask({.kind = PresenceNote::ListFriends}, sink); }
    Result FriendAdd(const char16_t* name, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::AddFriend, .name = TextOf(name)}, sink);
    }
    Result FriendDelete(const char16_t* name, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::RemoveFriend, .name = TextOf(name)}, sink);
    }
    Result GetIgnoredList(VaskRequestSink* sink) override { return Ask({.kind = PresenceNote::ListIgnored}, sink); }
    Result IgnoredAdd(const char16_t* name, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::AddIgnored, .name = TextOf(name)}, sink);
    }
    Result IgnoredDelete(const char16_t* name, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::RemoveIgnored, .name = TextOf(name)}, sink);
    }
    Result Flags(uint32_t, uint32_t, uint32_t flags, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::SetFlags, .number = flags}, sink);
    }
    Result SetLocation(uint32_t number, const char16_t* text, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::SetLocation, .number = number, .text = TextOf(text)}, sink);
    }
    Result SendToRoomEx(uint32_t room, const char16_t* text, const VaskBlock& note, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::SendToRoom,
                    .number = room,
                    .text = TextOf(text),
                    .block = {note.bytes, note.bytes + note.size}},
                   sink);
    }
    Result SendToUserEx(const char16_t* user, const char16_t* text, const VaskBlock& note,
                        VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::SendToUser,
                    .name = TextOf(user),
                    .text = TextOf(text),
                    .block = {note.bytes, note.bytes + note.size}},
                   sink);
    }
    Result CallCreate(uint32_t number, const char16_t* user, const char16_t* text, const VaskBlock&, uint32_t,
                      VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::CallForHelp, .number = number, .name = TextOf(user), .text = TextOf(text)},
                   sink);
    }

    Result GetTicket(VaskRoom& room) override {
        if (ticket.empty()) return InvalidStatus;
        const uint32_t given = std::exchange(room.size, static_cast<uint32_t>(ticket.size()));
        if (!room.bytes || given < room.size) return BufferTooSmall;
        std::ranges::copy(ticket, room.bytes);
        return online::Ok;
    }
    Result SetTicket(const VaskBlock& given) override {
        proof.assign(given.bytes, given.bytes + given.size);
        return online::Ok;
    }
    Result Authenticate(const VaskBlock& shown, VaskRequestSink* sink) override {
        return Ask({.kind = PresenceNote::ShowTicket, .block = {shown.bytes, shown.bytes + shown.size}}, sink);
    }
    // The answer then finds nobody.
    Result Cancel(VaskRequestSink* sink) override {
        std::erase_if(sinks, [&](const auto& each) { return each.second.sink == sink; });
        return online::Ok;
    }

private:
    struct Asked {
        VaskRequestSink* sink;
        uint32_t kind;
    };

    Result Ask(PresenceNote note, VaskRequestSink* sink) {
        if (!line) return InvalidStatus;
        note.request = ++lastRequest;
        sinks[note.request] = {sink, note.kind};
        line->Send(std::move(note));
        return Started;
    }

    void Tell(IVaskEventSink& sink, const PresenceNote& note) {
        using enum PresenceNote::Kind;
        const VaskBlock block{static_cast<uint32_t>(note.block.size()), note.block.data()};
        const auto text = reinterpret_cast<uintptr_t>(note.text.c_str());
        const auto name = reinterpret_cast<uintptr_t>(note.name.c_str());
        std::vector<VaskFriend> people;
        std::vector<const char16_t*> names;
        for (const PresenceNote::Person& each : note.people) {
            people.push_back({each.name.c_str(), each.presence, each.text.c_str()});
            names.push_back(each.name.c_str());
        }
        const auto list = note.kind == ListIgnored ? reinterpret_cast<uintptr_t>(names.data())
                                                   : reinterpret_cast<uintptr_t>(people.data());

        VaskEvent event{.id = note.kind};
        switch (note.kind) {
            case Hello: ticket = note.block; break;
            case Disconnected:
            case NotConnected: break;
            case Friends: event.first = people.size(), event.second = list; break;
            case Friend: event.first = name, event.second = note.number; break;
            case RoomSays:
                event.first = note.number, event.second = name;
                event.b = text, event.c = reinterpret_cast<uintptr_t>(&block);
                break;
            case UserSays: event.first = name, event.a = text, event.b = reinterpret_cast<uintptr_t>(&block); break;
            default: {
                const auto found = sinks.find(note.request);
                if (found == sinks.end()) return;
                const Asked asked = found->second;
                sinks.erase(found);
                event.first = reinterpret_cast<uintptr_t>(asked.sink), event.second = note.result;
                // Whoever asked reads the answer as one to his question.
                if (asked.kind != note.kind) event.id = asked.kind, event.second = ProtocolError;
                const bool isList = note.kind == ListFriends || note.kind == ListIgnored;
                event.a = isList ? people.size() : note.number, event.b = isList ? list : 0;
            }
        }
        // Nobody will answer what was asked before the line ended. Its end comes first, so that nobody asks there
        // again.
        const bool isEnd = note.kind == Disconnected || note.kind == NotConnected;
        const std::map<uint32_t, Asked> unanswered = isEnd ? std::exchange(sinks, {}) : std::map<uint32_t, Asked>();
        sink.OnEvent(event);
        for (const auto& [request, asked] : unanswered) {
            sink.OnEvent(
                {.id = asked.kind, .first = reinterpret_cast<uintptr_t>(asked.sink), .second = ConnectionDropped});
        }
    }

    std::atomic<uint32_t> references{1};
    std::unique_ptr<Line> line;
    Bytes ticket;                     // the service's
    Bytes proof;                      // what the program had for one; the service may ask for none
    std::map<uint32_t, Asked> sinks;  // by their requests
    uint32_t lastRequest = 0;
};

class VaskFactory final : public IVaskFactory {
public:
    Result QueryInterface(const online::InterfaceId&, void**) override { return online::NoInterface; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    Result CreateInstance(online::IObject* outer, const online::InterfaceId& id, void** out) override {
        if (outer) return online::InvalidArgument;
        auto* const made = new VaskLibrary;
        const Result result = made->QueryInterface(id, out);
        made->Release();
        return result;
    }
    Result LockServer(int32_t) override { return online::Ok; }
};

}  // namespace

extern "C" [[gnu::visibility("default")]] Result DllGetClassObject(const online::InterfaceId& objectClass,
                                                                   const online::InterfaceId& id, void** out) {
    static VaskFactory factory;
    if (objectClass != IVaskFactory::ObjectClass || id != IVaskFactory::Id) return online::NoInterface;
    *out = &factory;
    return online::Ok;
}

}  // namespace standin
