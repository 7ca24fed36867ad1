// What the server says of the account's characters, and to the player. Most of it is told as a game event.

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueTargets.h"
#include "client/glue/messages/NameIdListRecord.h"
#include "client/objects/WeenieObject.h"
#include "client/qualities/appearance/CharacterSet.h"

namespace {

constexpr uint32_t ErrorInWords = 20;  // a code that only says that a text comes with it

// The message has the fields that its event tells.
template <const auto& event, class... Arguments>
constexpr GlueCall Telling(const GameEvent<Arguments...>&) {
    return GlueHandler<[](Arguments... arguments) { GameEventRegistry::Tell(event, arguments...); }>;
}
template <const auto& event>
constexpr GlueCall Tells = Telling<event>(event);

// He is told by his own script first, when he is there.
void TellPlayer(GlueMessageRouter& router, uint32_t kind, const StringInfo& text) {
    WeenieObject* const player = router.Objects() ? router.Objects()->GetPlayerWeenie() : nullptr;
    if (player) player->ShowText(kind, text);
    GameEventRegistry::Tell(game_event::TextArrived, kind, text);
}

constexpr GlueMessage CharacterRows[] = {
    {0x10055, Tells<game_event::CharacterSet>, "characters"},
    {0x10057, Tells<game_event::CharacterAdded>, "result character detail"},
    {0x10029, Tells<game_event::CharacterDeleted>, "result detail"},
    {0x10056, GlueHandler<[](uint32_t code) { GameEventRegistry::Tell(game_event::CharacterError, code, {}); }>,
     "code"},
    {0x100B4, GlueHandler<[](const StringInfo& text) {
         GameEventRegistry::Tell(game_event::CharacterError, ErrorInWords, text);
     }>,
     "text"},
    {0x10027, Tells<game_event::WorldLeft>},
    {0x100C6, GlueHandler<TellPlayer>, "kind text"},
    {0x100CE, Tells<game_event::PlayerNamed>, "name"},
    {0x100B8, GlueHandler<[](const NameIdListRecord&) {}>, "list"},
};
const GlueMessageRows characterMessages(CharacterRows);

}  // namespace
