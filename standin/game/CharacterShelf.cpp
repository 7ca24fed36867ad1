#include "standin/game/CharacterShelf.h"

#include "core/PackFields.h"

namespace standin {

namespace {

constexpr uint16_t GlueQueue = 1, DataQueue = 5;
constexpr uint64_t IdsOfCharacters = uint64_t{0x2301} << 48;  // are heard before the player is in the world
enum Opcode : uint32_t {
    Delete = 0x10029,
    Deleted = 0x10029,
    Restore = 0x10051,
    Added = 0x10057,
    DataFinished = 0x1003B
};
constexpr uint32_t Done = 1, NoSuchCharacter = 5;

}  // namespace

void CharacterShelf::ListenTo(GameServer& server) {
    server.hear = [this, &server, others = server.hear](Session& client, Message& heard) {
        const bool hasAllData = heard.queue == DataQueue && Reader(heard.data).Take<uint32_t>() == DataFinished;
        if (!Hear(server, client, heard)) others(client, heard);
        if (hasAllData) TellSet(client, server.AccountOf(client));  // who he can play
    };
}

bool CharacterShelf::Hear(GameServer& server, Session& client, const Message& message) {
    PackCursor cursor = PackCursor::ToUnPack(message.data);
    uint32_t opcode = 0;
    if (message.queue == DataQueue || !PackFields(cursor, opcode)) return false;
    InstanceID id = InstanceID::Null;
    PString account;
    if (opcode == Delete && PackFields(cursor, account, id)) {
        const CharacterEntry* const character = Mark(server, client, id, true);
        Tell(client, Deleted, character ? Done : NoSuchCharacter, 0u);
        if (character) TellSet(client, server.AccountOf(client));
        return true;
    }
    if (opcode != Restore || !PackFields(cursor, id)) return false;
    const CharacterEntry* const character = Mark(server, client, id, false);
    Tell(client, Added, character ? Done : NoSuchCharacter, character ? *character : CharacterEntry(), 0u);
    return true;
}

CharacterSet& CharacterShelf::SetOf(const std::string& account) {
    CharacterSet& set = accounts.try_emplace(account, characters).first->second;
    set.account = PString(account);
    return set;
}

const CharacterEntry* CharacterShelf::Find(const std::string& account, InstanceID id) {
    const CharacterSet& set = SetOf(account);
    const int32_t index = set.FindEntry(id);
    const CharacterEntry* const found = index < 0 ? nullptr : &set.entries[static_cast<size_t>(index)];
    return found && !found->waitsForDeletion ? found : nullptr;
}

CharacterEntry* CharacterShelf::Mark(GameServer& server, Session& client, InstanceID id, bool waitsForDeletion) {
    CharacterSet& set = SetOf(server.AccountOf(client));
    const int32_t index = set.FindEntry(id);
    if (index < 0) return nullptr;
    CharacterEntry& character = set.entries[static_cast<size_t>(index)];
    character.waitsForDeletion = waitsForDeletion;
    server.tell(server.AccountOf(client),
                (waitsForDeletion ? "deletes " : "restores ") + std::string(character.name.ToNarrow().Text()));
    return &character;
}

template <class... Fields>
void CharacterShelf::Tell(Session& client, uint32_t message, Fields... fields) {
    PackCursor measure;
    PackFields(measure, message, fields...);
    Message said;
    said.id = IdsOfCharacters | ++messages;
    said.queue = GlueQueue;
    said.data.resize(static_cast<size_t>(measure.Position()));
    PackCursor cursor = PackCursor::ToPack(said.data);
    PackFields(cursor, message, fields...);
    client.Send(said);
}

}  // namespace standin
