// Who the player is, and which objects come and go.

#include "client/events/GameEventRegistry.h"
#include "client/glue/messages/GlueMessageRouter.h"
#include "client/objects/ObjectMaintainer.h"

namespace {

// Both events go out before SetReady, because that routes the held messages at once, and their
// handlers may count on the player being known.
void IdentifyPlayer(GlueMessageRouter& router, InstanceID player, uint32_t region) {
    GameEventRegistry::Tell(game_event::PlayerIdentified, player);
    GameEventRegistry::Tell(game_event::RegionKnown, region);
    router.SetReady();
}

// Physics and weenie are moved out of the decoded fields, which are empty shells afterwards.
bool CreateObject(GlueMessageRouter& router, NetBlob& message, InstanceID id, const VisualDesc& visual,
                  PhysicsDesc& physics, gmWeenieDesc& weenie) {
    if (!router.Objects()) return false;
    auto body = std::make_unique<CreateObjectBody>();
    body->id = id;
    body->visual = visual;
    body->physics = std::move(physics);
    body->weenie = std::move(weenie);
    (void)router.Objects()->CreateFromMessage(message, std::move(body));  // it may wait for another object
    // True even if the object has to wait: the body has been handed over.
    return true;
}

// The player's own only goes with the world.
bool DeleteObject(GlueMessageRouter& router, NetBlob& message, const GlueMessageHeader& header) {
    ObjectMaintainer* const objects = router.Objects();
    // Nothing to do still counts as handled, so no report is made.
    if (!objects || header.id == objects->PlayerID()) return true;
    ObjectEntry* const entry = router.Resolve(header, message);
    // Resolve has by now either kept the message for later or dropped it.
    if (!entry) return false;
    entry->MarkDeleted();
    objects->RemoveSoon(header.id);
    return true;
}

// The words name the fields in the order of the handler's parameters, after router and message.
constexpr GlueMessage Messages[] = {
    {glue_message::PlayerIdentified, GlueHandler<IdentifyPlayer>, "player region"},
    {glue_message::CreateObject, GlueHandler<CreateObject>, "id visual physics weenie"},
    {0x100C2, GlueHandler<DeleteObject>, "header"},
};
const GlueMessageRows arrivalMessages(Messages);

}  // namespace
