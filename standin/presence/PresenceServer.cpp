/*
 * Opens posts, does what their notes ask, and answers with the results and whatever has gathered
 * for the sender. A session begins with a Hello, which brings a ticket, and stays unknown to
 * others until ShowTicket gives that ticket back; other requests are refused before that. Nothing
 * is pushed to clients: what one person does is put into the waiting notes of others and leaves
 * with their next post, so they have to keep posting. Sessions end by silence, in Turn, while
 * friends, ignored people and names borne in the game belong to the account and outlast them.
 * Names are compared in their plain form, so they must go through PlainName before any lookup.
 */
#include "standin/presence/PresenceServer.h"

#include <algorithm>
#include <utility>

#include "platform/CodePage.h"
#include "platform/Format.h"
#include "platform/RandomBytes.h"
#include "platform/Text.h"
#include "standin/login/LoginData.h"
#include "standin/presence/PresenceSeal.h"
#include "standin/udp/SpokenNote.h"

namespace standin {

namespace {

constexpr double LongestSilence = 5;  // seconds
constexpr size_t LongestName = 32, LongestText = 2000, MostFriends = 200, MostPeople = 1000, MostWaiting = 1000,
                 MostNames = 20;
constexpr uint32_t KeepersRoom = 4;  // in which nobody can speak: those who call for help are heard there
constexpr uint32_t LastRoom = 1000;
constexpr uint32_t LoggedIn = 1;
// Deciphering takes its time, in which nobody else is served.
constexpr size_t LongestPost = 1 << 17;

// Without its domain, as it is compared.
std::u16string PlainName(const std::u16string& name) {
    // "Anna@Home" becomes "anna". Without an @ the whole name stays, and "@Home" becomes empty,
    // which Answer refuses as a name.
    std::u16string plain = name.substr(0, name.find(u'@'));
    std::ranges::transform(plain, plain.begin(), [](char16_t unit) { return platform::ToLower(unit); });
    return plain;
}

// For a log, in which each has a line of his own.
std::string LineOf(std::u16string text) {
    std::ranges::replace_if(
        text, [](char16_t unit) { return unit < u' '; }, u' ');
    return platform::ToUtf8(text);
}

}  // namespace

std::string PresenceServer::Hear(std::string_view sealed, double now) {
    platform::CipherKey key;
    PresencePost post;
    if (sealed.size() > LongestPost || !OpenPost(sealed, ServerPair(), post, key)) return {};
    // Numbers must grow within a session, though they may skip: after 7, another 7 or a 5 is
    // dropped and a 9 is heard. This comes before Answer, so a repeated post cannot say or change
    // anything twice. An unknown session has no number to compare with, and Answer decides about
    // it.
    if (const auto found = people.find(post.session); found != people.end()) {
        if (post.number <= found->second.lastPost) return {};
        found->second.lastPost = post.number;
    }
    return SealAnswer(Answer(post, now), key);
}

PresencePost PresenceServer::Answer(const PresencePost& post, double now) {
    PresencePost reply{.session = post.session};
    auto found = people.find(post.session);
    if (found == people.end()) {
        const bool isHello = !post.notes.empty() && post.notes[0].kind == PresenceNote::Hello;
        const std::u16string name = isHello ? PlainName(post.notes[0].name) : std::u16string();
        uint64_t session = 0;
        // Random bytes are drawn last, once the name and the number of people have passed. A
        // session of 0 is refused below, since 0 stands for having none.
        const bool isNew = !name.empty() && name.size() <= LongestName && people.size() < MostPeople &&
                           platform::RandomBytes(std::as_writable_bytes(std::span(&session, 1)));
        if (!isNew || session == 0) return {};
        const std::string called = platform::ToUtf8(name);
        const std::string proof(post.notes[0].block.begin(), post.notes[0].block.end());
        // An empty ticket still gets a session, but one that can never become known, and isKeeper
        // is not even asked.
        const std::string ticket = issueTicket(called, proof);
        const Person person{.name = name, .ticket = ticket, .isKeeper = !ticket.empty() && isKeeper(called, proof)};
        found = people.try_emplace(session, person).first;
        reply.session = session;
        reply.notes.push_back({.kind = PresenceNote::Hello, .block = {ticket.begin(), ticket.end()}});
    }
    Person& person = found->second;
    // Any post counts as a sign of life, even one without notes.
    person.lastHeard = now;
    for (const PresenceNote& each : post.notes) {
        if (each.kind == PresenceNote::Hello) continue;
        PresenceNote answer{.kind = each.kind, .request = each.request};
        answer.result = Do(person, each, answer);
        reply.notes.push_back(std::move(answer));
    }
    // Moved after the notes are done, so what they have put there for the sender himself, such as
    // his list of friends after ShowTicket, goes out with this same reply and behind the answers.
    std::ranges::move(person.waiting, std::back_inserter(reply.notes));
    person.waiting.clear();
    return reply;
}

void PresenceServer::Turn(double now) {
    WriteLists();
    for (auto each = people.begin(); each != people.end();) {
        if (now - each->second.lastHeard < LongestSilence) {
            ++each;
            continue;
        }
        // Taken out before the erase, because his name is still needed to tell the others.
        const Person gone = std::move(each->second);
        each = people.erase(each);
        if (!gone.isKnown) continue;
        tell(LineOf(gone.name) + " leaves");
        // With another session of the same account he is still there, so his friends hear nothing.
        if (Find(gone.name)) continue;
        TellFriends(gone, 0);
        // Mere lookups make empty entries, and MayBeCalled takes any name in lists for that of an
        // account. Left here, an empty one would keep the name from others for no reason.
        if (const auto his = lists.find(gone.name); his != lists.end() && his->second.AreEmpty()) lists.erase(his);
    }
}

uint32_t PresenceServer::Do(Person& asker, const PresenceNote& request, PresenceNote& answer) {
    using enum PresenceNote::Kind;
    if (request.name.size() > LongestName * 2 || request.text.size() > LongestText) return TooLong;
    if (request.kind == ShowTicket) {
        // Without the first test an empty block would match the empty ticket of somebody who was
        // refused.
        if (asker.ticket.empty() || !std::ranges::equal(request.block, asker.ticket)) return WrongTicket;
        // Showing the ticket again succeeds but does nothing more, so friends are not told twice.
        if (std::exchange(asker.isKnown, true)) return 0;
        tell(LineOf(asker.name) + " comes");
        TellFriends(asker, LoggedIn);
        PresenceNote list{.kind = Friends, .people = DescribeAll(lists[asker.name].friends)};
        if (!list.people.empty()) asker.waiting.push_back(std::move(list));
        return 0;
    }
    if (!asker.isKnown) return NotLoggedIn;
    // A reference into a map stays good while other entries are added, as Call and TellFriends may
    // do below.
    Lists& own = lists[asker.name];
    // What was said may be a name from the game; other is the account behind it, which is what the
    // lists hold.
    const Name said = PlainName(request.name), other = AccountOf(said);
    // A name may have been taken in before anybody bore it.
    const auto inList = [&](const std::set<Name>& list) { return list.contains(said) ? said : other; };
    switch (request.kind) {
        case ListFriends: answer.people = DescribeAll(own.friends); return 0;
        case AddFriend: {
            const uint32_t result = Change(own.friends, other, true);
            if (result == 0) asker.waiting.push_back({.kind = Friends, .people = DescribeAll(own.friends)});
            return result;
        }
        case RemoveFriend: return Change(own.friends, inList(own.friends), false);
        case ListIgnored:
            for (const Name& each : own.ignored)
                answer.people.push_back({each});
            return 0;
        case AddIgnored: return other == asker.name ? InvalidUser : Change(own.ignored, other, true);
        case RemoveIgnored: return Change(own.ignored, inList(own.ignored), false);
        case SetFlags:
            asker.flags = request.number;
            if (!asker.hasLeftWorld) TellFriends(asker, LoggedIn | asker.flags);
            return 0;
        case SetLocation:
            // Telling a place brings him back into the world; an empty text leaves this as it was.
            asker.hasLeftWorld &= request.text.empty();
            // Zero keeps the old flags. The bit of LoggedIn is taken out and added again when
            // friends are told: 5 is stored as 4 and told as 5.
            if (request.number) asker.flags = request.number & ~uint32_t{LoggedIn};
            if (!asker.hasLeftWorld) TellFriends(asker, LoggedIn | asker.flags);
            // Whoever only tells how he is, stays where he is.
            return request.text.empty() ? 0 : Call(asker, request.text);
        case SendToRoom:
        case SendToUser: return SayTo(asker, request);
        case CallForHelp: answer.number = TellKeepers(asker, request); return 0;
        default: return 0xC112000F;  // there is no such request
    }
}

uint32_t PresenceServer::Change(std::set<Name>& list, const Name& name, bool adds) {
    areListsNews = true;
    if (!adds) return list.erase(name) ? uint32_t{0} : NotInList;
    if (name.empty() || !FitsIntoLine(name) || name.size() > LongestName || !isAccount(platform::ToUtf8(name)))
        return InvalidUser;
    // Asked before looking for duplicates, so in a full list of 200 even a name that is already
    // there gets this answer.
    if (list.size() >= MostFriends) return 0xC112001A;  // too many
    return list.insert(name).second ? uint32_t{0} : AlreadyInList;
}

uint32_t PresenceServer::Call(Person& person, const std::u16string& place) {
    if (place.size() > LongestName * 2) return TooLong;
    // A name that is taken costs him the one he had as well: his place becomes empty, and his
    // friends see that.
    const bool isFree = MayBeCalled(person, PlainName(place));
    const std::u16string now = isFree ? place : std::u16string();  // he is not any more who he was before
    if (now != person.place) {
        person.place = now;
        if (isFree) NoteCalled(person.name, PlainName(place));
        // Friends get their whole list anew, as the short note of TellFriends carries no place.
        ForEachFriendOf(person, [this](Person& each) {
            each.waiting.push_back({.kind = PresenceNote::Friends, .people = DescribeAll(lists[each.name].friends)});
        });
    }
    return isFree ? uint32_t{0} : NameTaken;
}

// Who bore it before is not meant by it any more.
void PresenceServer::NoteCalled(const Name& account, const Name& name) {
    if (name.empty() || !FitsIntoLine(name)) return;
    // Oldest first. Names here and in bearers have to stay in step: what is taken from one is
    // taken from or handed on in the other.
    std::vector<Name>& his = lists[account].called;
    if (!his.empty() && his.back() == name) return;
    const auto [bearer, isNew] = bearers.try_emplace(name, account);
    // The earlier bearer may be the same account, and then the name just moves to the end: a, b, c
    // becomes b, c, a when he is called a again.
    if (!isNew) std::erase(lists[std::exchange(bearer->second, account)].called, name);
    his.push_back(name);
    if (his.size() > MostNames) {
        bearers.erase(his.front());
        his.erase(his.begin());
    }
    areListsNews = true;
}

uint32_t PresenceServer::TellKeepers(const Person& asker, const PresenceNote& request) {
    const std::u16string about = request.name.empty() ? std::u16string() : u"(" + request.name + u") ";
    // Anna, playing as Bella, is shown as "anna[Bella]".
    const std::u16string called = asker.place.empty() ? asker.name : asker.name + u"[" + asker.place + u"]";
    tell(LineOf(called) + platform::Format(" calls for help, %04x: ", request.number) + LineOf(about + request.text));
    for (auto& [session, each] : people) {
        if (!each.isKnown || !each.isKeeper || each.waiting.size() >= MostWaiting) continue;
        each.waiting.push_back({.kind = PresenceNote::RoomSays,
                                .number = KeepersRoom,
                                .name = called,
                                .text = about + request.text,
                                .block = NoteWith(request.number)});
    }
    // Counts from 1 since the server began, and also when no keeper was there to hear.
    return ++calls;
}

bool PresenceServer::MayBeCalled(const Person& person, const Name& place) const {
    if (place.empty() || place == person.name) return true;
    // Accounts with an entry in lists keep their names even while they are away. A name from the
    // game is kept from others only while its bearer is there with it; later NoteCalled hands it
    // on.
    return !lists.contains(place) && std::ranges::none_of(people, [&](const auto& each) {
        return each.second.isKnown && each.second.name != person.name && PlainName(each.second.place) == place;
    });
}

// Rooms have everybody in them.
uint32_t PresenceServer::SayTo(Person& speaker, const PresenceNote& request) {
    const bool isRoom = request.kind == PresenceNote::SendToRoom;
    PresenceNote said{.kind = isRoom ? PresenceNote::RoomSays : PresenceNote::UserSays,
                      .number = request.number,
                      .name = speaker.place.empty() ? speaker.name : speaker.place,
                      .text = request.text,
                      .block = WithoutName(request.block)};
    if (!isRoom) {
        Person* const listener = Find(PlainName(request.name));
        if (!listener || listener->hasLeftWorld) return NotLoggedIn;
        // Being ignored and having too much waiting give the same answer, so the speaker cannot
        // tell which it was.
        if (Ignores(listener->name, speaker.name) || listener->waiting.size() >= MostWaiting) return Denied;
        listener->waiting.push_back(std::move(said));
        return 0;
    }
    if (request.number == 0 || request.number > LastRoom || request.number == KeepersRoom) return InvalidRoom;
    for (auto& [session, each] : people) {
        // Compares sessions, not accounts: a second session of the speaker hears him too.
        const bool hears = &each != &speaker && each.isKnown && !Ignores(each.name, speaker.name);
        if (hears && each.waiting.size() < MostWaiting) each.waiting.push_back(said);
    }
    return 0;
}

bool PresenceServer::Ignores(const Name& listener, const Name& speaker) const {
    const auto found = lists.find(listener);
    return found != lists.end() && found->second.ignored.contains(speaker);
}

bool PresenceServer::Ignores(const std::string& listener, const std::string& speaker) const {
    return Ignores(PlainName(platform::FromUtf8(listener)), PlainName(platform::FromUtf8(speaker)));
}

void PresenceServer::LeaveWorld(const std::string& account) {
    Person* const person = Find(PlainName(platform::FromUtf8(account)));
    // Only the first call tells his friends; the session itself lives on.
    if (!person || std::exchange(person->hasLeftWorld, true)) return;
    // Frees the name for others, and nobody finds him by it any more.
    person->place.clear();
    TellFriends(*person, 0);
}

// Goes through the people twice, by account and then by the name in the game, and passes over
// those who have not shown their ticket. The pointer is good until Turn drops that session.
PresenceServer::Person* PresenceServer::Find(const Name& name) {
    if (name.empty()) return nullptr;  // so are those called who have not told
    const auto find = [&](auto nameOf) {
        const auto found = std::ranges::find_if(
            people, [&](const auto& each) { return each.second.isKnown && nameOf(each.second) == name; });
        return found == people.end() ? nullptr : &found->second;
    };
    // An account that is made later may bear the name by which somebody has been called for long.
    Person* const known = find([](const Person& each) { return each.name; });
    return known ? known : find([](const Person& each) { return PlainName(each.place); });
}

PresenceServer::Name PresenceServer::AccountOf(const Name& name) {
    if (const Person* const there = Find(name)) return there->name;
    // An account with lists goes before an earlier bearer. When anna was last called bella and is
    // gone, "bella" gives "anna", unless there are lists for bella herself. A name that nobody
    // knows comes back as it is.
    if (name.empty() || lists.contains(name)) return name;
    const auto bearer = bearers.find(name);
    return bearer == bearers.end() ? name : bearer->second;
}

PresenceNote::Person PresenceServer::Describe(const Name& name) {
    const Person* const known = Find(name);
    // Somebody out of the world is shown like one who is gone, with 0 and no place, though his
    // flags are kept.
    const Person* const person = known && !known->hasLeftWorld ? known : nullptr;
    return {name, person ? LoggedIn | person->flags : 0, person ? person->place : std::u16string()};
}

std::vector<PresenceNote::Person> PresenceServer::DescribeAll(const std::set<Name>& names) {
    std::vector<PresenceNote::Person> people;
    for (const Name& each : names)
        people.push_back(Describe(each));
    return people;
}

// A presence of 0 means that he is gone or out of the world; otherwise LoggedIn is set in it.
void PresenceServer::TellFriends(const Person& about, uint32_t presence) {
    ForEachFriendOf(about, [&](Person& each) {
        each.waiting.push_back({.kind = PresenceNote::Friend, .number = presence, .name = about.name});
    });
}

// Friendship goes one way here: what counts is that he is in their list, not that they are in his.
// What is called must not remove anybody from people, as the loop is still running over it.
void PresenceServer::ForEachFriendOf(const Person& whom, const std::function<void(Person&)>& tell) {
    for (auto& [session, each] : people) {
        if (each.isKnown && lists[each.name].friends.contains(whom.name)) tell(each);
    }
}

}  // namespace standin
