#pragma once

// The characters of those who play. Each has a file of its own, which a person can read and edit; there he is again
// with all he has when the server begins anew. A new account has some already, and makes others; before it has played or
// made one, nothing of it is written.

#include <functional>
#include <map>
#include <set>

#include "client/qualities/Qualities.h"
#include "client/qualities/appearance/CharacterSet.h"
#include "core/document/PFileNode.h"
#include "standin/game/GameServer.h"
#include "standin/game/KeptFiles.h"

class gmCharGenResult;

namespace standin {

// What he carries with him, and what it is like.
struct KeptThing {
    PString name;                      // of its text (ThingBook.h)
    InstanceID id = InstanceID::Null;  // the same again when he comes back: his shortcuts name it
    std::unique_ptr<Qualities> qualities;
};

struct Character {
    std::string account;
    CharacterEntry entry;
    Position place;       // where he stood last; cell 0 before he has been in the world
    Qualities qualities;  // his own
    std::vector<KeptThing> things;
    PFileNode kept;       // what scripts keep of him, by its names (KeptValues.h)
    bool isNews = false;  // his file is older
};

class CharacterShelf {
public:
    // Those whom each account has in the beginning. Without a folder, all are forgotten in the end.
    explicit CharacterShelf(CharacterSet first, std::string folder = {});
    CharacterShelf(const CharacterShelf&) = delete;
    CharacterShelf& operator=(const CharacterShelf&) = delete;

    // Some of what concerns them is sent to the server of the world. Both must live as long.
    void ListenTo(GameServer& server);
    // Null when the account has none of that id, or one that waits for its deletion.
    Character* Find(const std::string& account, InstanceID id);
    // Whoever plays nobody, but keeps things for others, has a file under his own name. He is made when there is none.
    Character& FindKeeper(const std::string& name);
    // A character, or a thing that somebody had when the server began, has it.
    bool IsTaken(InstanceID id) const { return ids.contains(id); }
    // Writes what is news.
    void Turn();

    // Whether somebody may be made, and how he looks then.
    std::function<bool(const gmCharGenResult& choices, Character& made)> judge = [](const auto&, auto&) {
        return false;
    };

private:
    using Characters = std::vector<std::unique_ptr<Character>>;
    struct WithoutCase {
        bool operator()(const wpstring& a, const wpstring& b) const { return a.CompareCase(b, false) < 0; }
    };

    // False for what does not concern them.
    bool Hear(GameServer& server, Session& client, const Message& message);
    uint32_t Make(GameServer& server, Session& client, const gmCharGenResult& choices, CharacterEntry& made);
    uint32_t Mark(GameServer& server, Session& client, InstanceID id, bool waitsForDeletion, CharacterEntry& marked);
    bool IsFull(const Characters& characters) const;
    CharacterEntry ReplaceTaken(const CharacterEntry& wanted) const;
    Characters& Of(const std::string& account);
    void Settle(const std::string& account);  // no guest any more
    void Forget(const std::string& guest);
    InstanceID NewId(InstanceID wanted);
    void TellSet(Session& client, const std::string& account);
    template <class... Fields>
    void Tell(Session& client, uint32_t message, Fields... fields);

    void ReadAll();
    // The character is his whose account is told, or else a keeper.
    void Write(Character& character, const std::string& keeper);

    const CharacterSet beginners;
    const std::string folder;
    KeptFiles files;
    std::map<std::string, Characters> accounts;
    std::set<std::string> guests;           // accounts that have played and made nobody yet
    std::set<wpstring, WithoutCase> names;  // of all characters
    std::map<std::string, std::unique_ptr<Character>> keepers;
    std::set<InstanceID> ids;  // of characters, and of what was kept of things when the server began
    uint32_t messages = 0;
};

}  // namespace standin
