// What the server says of characters and to the player, and which events tell it.

#include <gtest/gtest.h>

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "core/PackedBytes.h"

namespace {

// Writes down each event it hears as a line of words, so a test can compare what a message led to
// with plain text. Dispatch packs a message and hands it to a router, the router fires events, and
// the log collects them until Take. The registry is not passed to the router; it has to exist
// while messages are dispatched, which is why a test makes its Log first.
class Log final : public GameEventListener {
public:
    Log() {
        const auto listen = [this](const auto&... events) { (registry.Register(events, *this), ...); };
        listen(game_event::CharacterSet, game_event::CharacterAdded, game_event::CharacterDeleted,
               game_event::CharacterError, game_event::WorldLeft, game_event::PlayerNamed);
    }
    // Empties the log as it returns it, so the next check sees just what came since.
    std::string Take() { return std::exchange(text, {}); }

private:
    bool IsDead() const override { return true; }  // who is hears the server all the same
    void OnCharacterSet(const CharacterSet& set) override {
        // Reads the first entry without a check, so a set sent in these tests needs at least one
        // character.
        Add("set of", set.account, set.entries.size(), set.GetEntry(0)->name.ToNarrow(), set.usesRoomChat);
    }
    void OnCharacterAdded(uint32_t result, const CharacterEntry& character, uint32_t detail) override {
        Add("added", result, character.name.ToNarrow(), detail);
    }
    void OnCharacterDeleted(uint32_t result, uint32_t detail) override { Add("deleted", result, detail); }
    void OnCharacterError(uint32_t code, const StringInfo& message) override {
        Add("error", code, message.GetLiteral().ToNarrow());
    }
    void OnWorldLeft() override { Add("left"); }
    void OnPlayerNamed(const StringInfo& name) override { Add("named", name.ToString().ToNarrow()); }

    // Numbers and bools are written as unsigned, other words as text, with a space after each. An
    // empty text leaves its space behind, hence the two spaces in \"error 7  \".
    template <class... Words>
    void Add(Words... words) {
        PString line;
        const auto add = [&](const auto& word) {
            if constexpr (std::is_arithmetic_v<std::remove_cvref_t<decltype(word)>>) {
                line.AppendFormat("%u ", static_cast<uint32_t>(word));
            } else {
                line.AppendFormat("%s ", PString(word));
            }
        };
        (add(words), ...);
        // Appended, not replaced, so an event told twice would show up twice.
        text += line.Text();
    }

    GameEventRegistry registry;
    std::string text;
};

// The fields are packed in the order given, right after the id, so their types must match the
// message: 1u is packed as a uint32_t. Receiver and router are new for each call, so nothing
// carries over between messages.
template <class... Fields>
bool Dispatch(uint32_t id, Fields... fields) {
    ReceiverData received;
    GlueMessageRouter router(received);
    return router.DispatchBlob(*MakeRef<NetBlob>(PackToBytes(id, fields...), queue_id::Glue));
}

TEST(CharacterMessages, AreToldAsEvents) {
    Log log;
    StringInfo text;
    text.SetLiteral(u"Anna");
    CharacterEntry anna;
    anna.id = InstanceID{7};
    anna.name = u"Anna";
    CharacterSet set;
    set.entries.push_back(anna);
    set.account = "traveller";
    set.usesRoomChat = 1;

    EXPECT_TRUE(Dispatch(0x10055, set));
    EXPECT_EQ(log.Take(), "set of traveller 1 Anna 1 ");
    EXPECT_TRUE(Dispatch(0x10057, 1u, anna, 3u));
    EXPECT_EQ(log.Take(), "added 1 Anna 3 ");
    EXPECT_TRUE(Dispatch(0x10029, 1u, 2u));
    EXPECT_EQ(log.Take(), "deleted 1 2 ");
    // This message brings a code and no text, while 0x100B4 below brings a text and no code and is
    // told with code 20. Both end in the same event.
    EXPECT_TRUE(Dispatch(0x10056, 7u));
    EXPECT_EQ(log.Take(), "error 7  ");
    EXPECT_TRUE(Dispatch(0x100B4, text));
    EXPECT_EQ(log.Take(), "error 20 Anna ");
    EXPECT_TRUE(Dispatch(0x10027));
    EXPECT_EQ(log.Take(), "left ");
    EXPECT_TRUE(Dispatch(0x100CE, text));
    EXPECT_EQ(log.Take(), "named Anna ");
    EXPECT_FALSE(Dispatch(0x100B4, 1u)) << "this is no text";
    // A message that cannot be read must not lead to an event, not even one with an empty text.
    EXPECT_EQ(log.Take(), "");
}

}  // namespace
