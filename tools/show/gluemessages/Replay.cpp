// Plays what a server says (sample/messages/disorder.txt) to the register of objects, and shows what becomes of it:
// which message is handled when, which objects come, and who is there in the end.

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/objects/ObjectMaintainer.h"
#include "core/document/PFileParser.h"
#include "platform/CodePage.h"
#include "tools/show/Verb.h"
#include "tools/show/gluemessages/MessageTape.h"
#include "tools/show/qualities/Delivery.h"
#include "tools/show/qualities/Stage.h"
#include "tools/show/sound/TurnedClock.h"

namespace {

template <class... Arguments>
void Tell(const char* format, const Arguments&... arguments) {
    PString text;
    text.Format(format, arguments...);
    std::printf("%7.2f  %s\n", GameClock::GameTime(), platform::ToUtf8(text.ToWide().AsView()).c_str());
}

// A message's place in the text stands in its id.
PString NameOf(const NetBlob& message) {
    // The id is the first number packed in the data; the place comes from the low half of the
    // blob's id, where Replay puts it.
    uint32_t id = 0;
    PackCursor cursor = PackCursor::ToUnPack(message.GetData());
    PackUInt32(cursor, id);
    PString name;
    name.Format("%u. 0x%X", static_cast<uint32_t>(message.GetID()), id);
    return name;
}

class ToldRouter final : public GlueMessageRouter {
public:
    using GlueMessageRouter::GlueMessageRouter;
    // Tells first and then hands on, so that whatever the handling itself tells stands below this
    // line.
    bool DispatchBlob(NetBlob& message) override {
        Tell("    %s is handled", NameOf(message));
        return GlueMessageRouter::DispatchBlob(message);
    }
    // Takes the place of the router's own request: the wish is only printed.
    void AskForObject(InstanceID id) override { Tell("    the server is asked for %s", ToString(id)); }
};

class Comings final : public GameEventListener {
public:
    Comings() { registry.Register(game_event::ObjectAppeared, *this); }
    void OnObjectAppeared(InstanceID id) override { Tell("    %s has come", ToString(id)); }

private:
    GameEventRegistry registry;
};

int Replay(Verb::Arguments arguments) {
    if (arguments.size() != 3) return Verb::Misused;
    const Stage stage(arguments[1], arguments[2]);
    PFileNode document;
    if (!stage.IsReady() || !PFileParser().ParseFile(document, arguments[0])) return 1;
    const RecordText text([&](std::string_view name) { return stage.IdOf(name); });
    const std::vector<TapedMessage> tape = ReadMessageTape(document, text);
    // ReadMessageTape leaves its complaints in the document, so this has to come after it. One bad
    // message keeps the whole tape from being played.
    if (!IsSound(document)) return 1;

    TurnedClock clock;
    // Stands before the router, so that it already listens when the first message is handled.
    const Comings comings;
    ObjectMaintainer objects;
    ReceiverData received;
    ToldRouter router(received);
    router.SetObjects(&objects);
    router.OnEnterWorld();

    // Lets time go by in frames of 50 ms, each with one turn of the clock, the database and the
    // objects. A pause is rounded up to whole frames: 0.12 takes three, and 0 takes none. The
    // router is not pumped here.
    const auto pass = [&](double seconds) {
        constexpr double Frame = 0.05;
        for (double left = seconds; left > 0; left -= Frame) {
            clock.Sleep(static_cast<uint32_t>(Frame * 1000));
            GameClock::Update();
            GetDatabase()->Service(true);
            objects.Update();
        }
    };
    uint32_t place = 0;
    for (const TapedMessage& each : tape) {
        pass(each.pause);
        // The kind fills the upper half of the id and the place, counted from 1, the lower: the
        // fifth message, in order, has 0x0200000000000005.
        const auto message = MakeRef<NetBlob>(each.data, queue_id::Glue, blob_id::BlobID{each.kind} << 32 | ++place);
        Tell("%s", NameOf(*message));
        received.Append(message);
        // One pump for each message, after it was appended. What the router holds back can show up
        // as handled under a later message.
        router.Pump();
    }
    // A last second for the database and the objects, before the list of who is there is printed.
    pass(1);
    std::printf("%s", platform::ToUtf8(objects.Dump().ToWide().AsView()).c_str());
    return 0;
}

const Verb replay("replay", "TEXT DATA SOURCES: how objects come and go by what a server says", Replay);

}  // namespace
