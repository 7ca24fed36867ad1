// What scripts ask of the player and for him: questions to him, the presence service, and who he is.

#include "client/events/GameEventRegistry.h"
#include "client/glue/game/GameServices.h"
#include "client/glue/natives/WeenieNatives.h"
#include "client/objects/ObjectMaintainer.h"
#include "client/script/ScriptHost.h"
#include "core/DeferredCallQueue.h"
#include "core/GameClock.h"
#include "core/ids/TextProperties.h"

// The cast is made on a pointer so that services of another kind give null. On a reference it
// would throw std::bad_cast instead.
GameServices* GameServices::Of(const OrnContext& context) {
    return dynamic_cast<GameServices*>(&context.Machine().Services());
}

// For callers without a context. Null has two causes here: no machine is running, or its services
// are not those of a game.
GameServices* GameServices::OfGame() {
    OrnInterpreter* const machine = ScriptHost::Machine();
    return machine ? dynamic_cast<GameServices*>(&machine->Services()) : nullptr;
}

namespace {

// --- a question, and the script that waits for its answer ------------------------------------------------------------

// Looks each second whether somebody still waits, and whether there can still be an answer.
class AnswerWait final : public DeferredCall, public GameEventListener {
public:
    // The services are kept by reference and must outlive the wait. Their questions pointer is
    // read afresh at each look, so a screen that has gone since the question was shown is noticed.
    AnswerWait(const GameServices& gameServices, uint32_t shownPopup, const ScriptWait& whoWaits, OrnLater<bool> where)
        : services(gameServices), popup(shownPopup), script(whoWaits), into(where) {}

    // Each wait that is registered hears of each answered popup, so the number picks out its own.
    // Only the first answer counts.
    void OnPopupAnswered(uint32_t answered, bool isYes) override {
        if (answered != popup || isAnswered) return;
        // Set before the script is answered, so that anything the answer sets off finds this wait
        // already finished.
        isAnswered = true;
        script.Answer(into, isYes);
    }
    // Where it returns without LookAgain, the wait is not queued again and the looking stops. This
    // happens once the answer has come or the script no longer waits.
    void Run(double due) override {
        if (isAnswered || !script.IsAwaited()) return;
        if (services.questions && services.questions->IsOpen(popup)) return LookAgain(due);
        // The popup or the whole screen is gone without an answer. The script's wait is ended, and
        // nothing is written to its variable here.
        script.End();
    }
    // The queue gets a counted handle to this very object, which keeps it alive until the next
    // look. The object must therefore be held by handles from the start, as MakeRef does. A look
    // due at 101 puts the next one at 102.
    void LookAgain(double now) { DeferredCalls().Push(RefHandle<DeferredCall>::Share(this), now + 1); }

private:
    const GameServices& services;
    const uint32_t popup;
    const ScriptWait script;
    const OrnLater<bool> into;
    bool isAnswered = false;
};

// Either answers false at once and lets the script go on, or suspends it until AnswerWait answers
// or ends the wait.
OrnResult AskPlayer(OrnContext& context, WeenieObject&, const StringInfo& question, OrnLater<bool> isYes) {
    GameServices* const services = GameServices::Of(context);
    GameEventRegistry* const game = GameEventRegistry::Get();
    // ShowQuestion is reached only when the event registry exists too, so no question appears
    // whose answer could not be heard. Each missing part gives 0, the same as a popup that was not
    // shown.
    const uint32_t popup = services && services->questions && game ? services->questions->ShowQuestion(question) : 0;
    if (popup == 0) {
        isYes.Set(context, false);
        return OrnResult::Continue;
    }
    // The popup's number must be known first, so the question is already on screen when the
    // listener is made and registered. This handle ends with the function; the one that LookAgain
    // queues lasts beyond it.
    const auto wait = MakeRef<AnswerWait>(*services, popup, ScriptWait(context), isYes);
    game->Register(game_event::PopupAnswered, *wait);
    wait->LookAgain(GameClock::GameTime());
    return OrnResult::Suspend;
}

// --- the presence service --------------------------------------------------------------------------------------------

Presence& PresenceOf(const OrnContext& context) {
    // One default Presence stands in for a missing service, so callers get a reference and need no
    // null check. It is static because the reference outlives this call.
    static Presence missing;
    GameServices* const services = GameServices::Of(context);
    return services && services->presence ? *services->presence : missing;
}

SpeakerNote NoteOf(const WeenieObject& speaker, uint32_t flags) {
    SpeakerNote note;
    note.flags = flags;
    StringInfo name;
    // Where the speaker has no name, the note's speaker stays empty.
    if (speaker.InqStringInfo(text_property::Name, name)) note.speaker = name.ToString();
    return note;
}

template <auto ask, class... Arguments>
constexpr NativeFunction Ask = Plain<[](OrnContext& context, WeenieObject&, Arguments... arguments) {
    // The script's object is only the receiver and is not used. The argument types are spelled out
    // in each row, since they decide how the script's values are unpacked.
    return (PresenceOf(context).*ask)(arguments...);
}>;
template <auto ask>
constexpr NativeFunction AskAbout = Ask<ask, const wpstring&>;

// CallForHelp takes an object that it does not use; the parameter has to stay so that the ones
// behind it keep their places.
constexpr NativeMethod PlayerMethods[] = {
    {50, "SendToUser",
     Plain<[](OrnContext& context, WeenieObject& speaker, const wpstring& user, const wpstring& text, uint32_t flags) {
         // An empty user or text is answered with 0 before the service is asked. The u matters:
         // both returns must have the same type for the lambda's return type to be deduced.
         if (user.IsEmpty() || text.IsEmpty()) return 0u;
         return PresenceOf(context).SendToUser(user, text, NoteOf(speaker, flags));
     }>},
    {51, "SendToRoom",
     Plain<[](OrnContext& context, WeenieObject& speaker, uint32_t room, const wpstring& text, uint32_t flags) {
         if (room == 0 || text.IsEmpty()) return 0u;
         return PresenceOf(context).SendToRoom(room, text, NoteOf(speaker, flags));
     }>},
    {52, "SetPresenceFlags", Ask<&Presence::SetFlags, uint32_t>},
    {53, "AddFriend", AskAbout<&Presence::AddFriend>},
    {54, "RemoveFriend", AskAbout<&Presence::RemoveFriend>},
    {55, "ListFriends", Ask<&Presence::ListFriends, uint32_t>},
    {56, "AddIgnored", AskAbout<&Presence::AddIgnored>},
    {57, "RemoveIgnored", AskAbout<&Presence::RemoveIgnored>},
    {58, "ListIgnored", Ask<&Presence::ListIgnored, uint32_t>},
    {59, "CallForHelp",
     Plain<[](OrnContext& context, WeenieObject&, uint32_t number, OrnObject, const wpstring& user,
              const wpstring& text) { return PresenceOf(context).CallForHelp(number, user, text); }>},
    {243, "SetPresenceLocation", Ask<&Presence::SetLocation, uint32_t, const wpstring&>},
    {244, "AskPlayer", Native<AskPlayer>},
};
const NativeType weenie(180, "Weenie", PlayerMethods, NativeType::OfScriptClass);

// Needs no object, only the context that leads to the service.
template <auto get>
constexpr NativeFunction GetIdentity =
    Plain<[](OrnContext& context, StaticReceiver) { return (PresenceOf(context).*get)(); }>;

constexpr NativeMethod IdentityMethods[] = {
    {1, "GetAccount", GetIdentity<&Presence::GetAccount>},
    {2, "GetDomain", GetIdentity<&Presence::GetDomain>},
};
const NativeType identity(6869, "PresenceIdentity", IdentityMethods);

// --- who he is -------------------------------------------------------------------------------------------------------

constexpr NativeMethod RegisterMethods[] = {
    {1, "GetPlayerID", Plain<[](StaticReceiver) {
         const ObjectMaintainer* const objects = ObjectMaintainer::Get();
         return objects ? objects->PlayerID() : InstanceID::Null;
     }>},
    {2, "GetPlayer", Plain<[](StaticReceiver) {
         const ObjectMaintainer* const objects = ObjectMaintainer::Get();
         // Null both without a maintainer and without a player; the script gets NullHandle in
         // either case.
         const WeenieObject* const player = objects ? objects->GetPlayerWeenie() : nullptr;
         return OrnObject{player ? player->GetScriptHandle() : NullHandle};
     }>},
    {3, "Dump", Plain<[](StaticReceiver, OrnReferred<wpstring> out) {
         // Without a maintainer the script's string keeps what it held before.
         if (const ObjectMaintainer* const objects = ObjectMaintainer::Get()) *out = objects->Dump().ToWide();
     }>},
};
const NativeType objectRegister(149, "ObjectMaintainer", RegisterMethods);

}  // namespace
