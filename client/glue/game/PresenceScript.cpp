/*
 * Passes each reply of the presence service on to the player's script, as a call on the player's
 * object. Each method looks up that object at the moment of the reply, through Listener, and hands
 * it with the reply's values to the matching function in weenie_call. Nothing is kept between
 * replies, so they may come in any order. Spoken messages are reshaped on the way: the speaker's
 * account and game names are joined into one text. Errors, tags and flags go through unchanged for
 * the script to judge.
 */
#include "client/glue/game/PresenceScript.h"

#include "client/data/text/StringInfo.h"
#include "client/glue/calls/PresenceCalls.h"
#include "client/objects/ObjectMaintainer.h"

namespace {

// May be null, and the methods below pass it on unchecked. It is not stored, because the player's
// object can appear or change between two replies.
const WeenieObject* Listener() {
    const ObjectMaintainer* const objects = ObjectMaintainer::Get();
    return objects ? objects->GetPlayerWeenie() : nullptr;
}

// Who speaks, with the name that he bears in the game. Nothing in it is more than text.
StringInfo NameOf(const wpstring& user, const SpeakerNote& note) {
    wpstring name = user;
    // User "guest" with speaker "Guard" becomes "guest[Guard]"; with an empty speaker it stays
    // "guest".
    if (!note.speaker.IsEmpty()) name.AppendFormat(u"[%s]", note.speaker);
    StringInfo text;
    text.SetLiteral(name, true);
    return text;
}

}  // namespace

void PresenceScript::FriendAdded(uint32_t error, const wpstring& name) {
    weenie_call::FriendAdded(Listener(), error, name);
}
void PresenceScript::FriendRemoved(uint32_t error, const wpstring& name) {
    weenie_call::FriendRemoved(Listener(), error, name);
}
void PresenceScript::FriendsListed(uint32_t error, uint32_t tag, const std::vector<BraskenUserStatus>& friends) {
    weenie_call::FriendsListed(Listener(), error, tag, friends);
}
void PresenceScript::FriendsChanged(const std::vector<BraskenUserStatus>& friends) {
    weenie_call::FriendsChanged(Listener(), friends);
}
void PresenceScript::FriendChanged(const BraskenUserStatus& status) {
    weenie_call::FriendChanged(Listener(), status);
}
void PresenceScript::IgnoredAdded(uint32_t error, const wpstring& name) {
    weenie_call::IgnoredAdded(Listener(), error, name);
}
void PresenceScript::IgnoredRemoved(uint32_t error, const wpstring& name) {
    weenie_call::IgnoredRemoved(Listener(), error, name);
}
void PresenceScript::IgnoredListed(uint32_t error, uint32_t tag, const std::vector<wpstring>& names) {
    weenie_call::IgnoredListed(Listener(), error, tag, names);
}

// Both the name and the words go out as literal StringInfo. The id is InstanceID::Null because the
// speaker is known here only by name.
void PresenceScript::UserSpoke(const wpstring& user, const wpstring& text, const SpeakerNote& note) {
    StringInfo words;
    words.SetLiteral(text, true);
    weenie_call::UserSpoke(Listener(), InstanceID::Null, NameOf(user, note), words, note.flags);
}
// The words stay a plain string here, unlike in UserSpoke, and the room moves behind them in the
// call.
void PresenceScript::RoomSpoke(uint32_t room, const wpstring& user, const wpstring& text, const SpeakerNote& note) {
    weenie_call::RoomSpoke(Listener(), NameOf(user, note), text, room, note.flags);
}
void PresenceScript::SentToUser(const wpstring& user, const wpstring& text, uint32_t error) {
    weenie_call::SentToUser(Listener(), user, text, error);
}
// The call takes the text before the room, the reverse of this method's own order.
void PresenceScript::SentToRoom(uint32_t room, const wpstring& text, uint32_t error) {
    weenie_call::SentToRoom(Listener(), text, room, error);
}

void PresenceScript::HelpCalled(uint32_t error, uint32_t number, const wpstring& user, const wpstring& text,
                                uint32_t first, uint32_t second) {
    weenie_call::HelpCalled(Listener(), error, number, user, text, first, second);
}
