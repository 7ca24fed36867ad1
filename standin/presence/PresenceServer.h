#pragma once

// Who is there, who are friends, and who says what to whom. People are known by the names of their accounts, whatever
// domain stands behind them, and may be spoken to by the name that they bear in the game, too, which they tell as the
// place where they are. That may not be the name of another account.

#include <functional>
#include <map>
#include <set>

#include "standin/presence/PresenceWire.h"

namespace standin {

class PresenceServer {
public:
    enum Result : uint32_t {
        NotLoggedIn = 0xC1120011,
        InvalidUser = 0xC1120012,
        Denied = 0xC1120018,
        WrongTicket = 0xC1121006,
        NameTaken = 0xC1120014,
        AlreadyInList = 0xC1121009,
        NotInList = 0xC1121401,
        InvalidRoom = 0xC1121800,
        TooLong = 0xC1120005,
    };

    // For who says a name; the proof that he shows with it may be empty. Without a ticket he is nobody. It is good for
    // his session alone.
    std::function<std::string(const std::string& name, const std::string& proof)> issueTicket;
    std::function<bool(const std::string& name)> isAccount = [](const std::string&) { return true; };
    // Whether the proof is that of somebody to whom players who call for help are shown.
    std::function<bool(const std::string& name, const std::string& proof)> isKeeper = [](const auto&, const auto&) {
        return false;
    };
    // What happens, for whoever keeps a log. No ticket is among it.
    std::function<void(const std::string& what)> tell = [](const auto&) {};

    // Who is whose friend is there again when the server begins anew. What changes is written with the next turn.
    void KeepListsIn(const std::string& file);

    // A post as it travels, and so its answer. Empty for what makes no sense, or was heard before.
    std::string Hear(std::string_view post, double now);
    // What waits for the session, after its notes have been answered. One that is not known any more gets a post
    // without a session.
    PresencePost Answer(const PresencePost& post, double now);
    // Whoever is silent for long has left.
    void Turn(double now);
    // By the names of their accounts, whether they are there or not.
    bool Ignores(const std::string& listener, const std::string& speaker) const;
    // He looks at his characters, where he reads nothing. So he is away for the others until he tells again who he is.
    void LeaveWorld(const std::string& account);

private:
    using Name = std::u16string;  // in small letters

    struct Person {
        Name name;
        std::string ticket{};
        std::u16string place{};
        uint32_t flags = 0;
        bool isKnown = false;  // has shown his ticket
        bool isKeeper = false;
        bool hasLeftWorld = false;
        double lastHeard = 0;
        uint32_t lastPost = 0;
        std::vector<PresenceNote> waiting{};
    };
    struct Lists {
        std::set<Name> friends, ignored;
        std::vector<Name> called;  // in the game, the last name at the end

        bool AreEmpty() const { return friends.empty() && ignored.empty() && called.empty(); }
    };

    uint32_t Do(Person& asker, const PresenceNote& request, PresenceNote& answer);
    uint32_t Change(std::set<Name>& list, const Name& name, bool adds);
    static bool FitsIntoLine(const Name& name);
    void WriteLists();
    uint32_t SayTo(Person& speaker, const PresenceNote& request);
    // By the name that he bears in the game.
    uint32_t Call(Person& person, const std::u16string& place);
    void NoteCalled(const Name& account, const Name& name);
    // Of a player who calls for help. Answers the call's number.
    uint32_t TellKeepers(const Person& asker, const PresenceNote& request);
    // False for a name by which others know somebody else.
    bool MayBeCalled(const Person& person, const Name& place) const;
    Person* Find(const Name& name);
    // Whom others know by that name, though he may have gone.
    Name AccountOf(const Name& name);
    PresenceNote::Person Describe(const Name& name);
    std::vector<PresenceNote::Person> DescribeAll(const std::set<Name>& names);
    // Those who count him among their friends.
    void ForEachFriendOf(const Person& whom, const std::function<void(Person&)>& tell);
    void TellFriends(const Person& about, uint32_t presence);
    bool Ignores(const Name& listener, const Name& speaker) const;

    std::map<uint64_t, Person> people;  // by their sessions
    std::map<Name, Lists> lists;
    std::map<Name, Name> bearers;  // the accounts of all who are called something
    std::string listsFile;
    bool areListsNews = false;
    uint32_t calls = 0;  // for help
};

}  // namespace standin
