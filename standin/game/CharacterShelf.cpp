/*
 * Keeps the characters of all accounts in memory, answers what clients ask about them, and turns
 * them into text files and back. The constructor reads the files, ListenTo puts Hear before the
 * server's other listeners, and Turn writes whoever is marked as news. An account nobody knew gets
 * beginners from Of and stays a guest until Find, Make or Mark settles it; a guest who leaves
 * before that is forgotten. Names and ids lie in two sets shared by all accounts, and whatever
 * adds or drops a character has to keep both in step with the lists.
 */
#include "standin/game/CharacterShelf.h"

#include <algorithm>
#include <cstdio>

#include "client/qualities/records/gmCharGenResult.h"
#include "core/document/PFileParser.h"
#include "platform/CodePage.h"
#include "standin/game/Said.h"
#include "tools/datamaker/kinds/qualities/QualitiesText.h"
#include "tools/show/qualities/QualitiesPrinter.h"

namespace standin {

namespace {

constexpr uint16_t GlueQueue = 1, DataQueue = 5;
constexpr uint64_t IdsOfCharacters = uint64_t{0x2301} << 48;  // are heard before the player is in the world
// What clients ask and what they are told share one range of numbers. Deletion even has the same
// number in both directions, and Added answers Restore as well as Create.
enum ShelfOpcode : uint32_t {
    LeaveWorld = 0x10027,
    Delete = 0x10029,
    Deleted = 0x10029,
    Create = 0x1002A,
    Enter = 0x1002B,
    Restore = 0x10051,
    AllCharacters = 0x10055,
    Refused = 0x10056,
    Added = 0x10057,
    DataFinished = 0x1003B
};
enum Result : uint32_t { Done = 1, NameInUse = 3, NameRefused = 4, NoSuchCharacter = 5, NoMoreRoom = 8 };
constexpr uint32_t CannotEnter = 9;                // of a refusal
constexpr uint64_t FirstId = 0x20000000'00000001;  // of players (core/InstanceID.h)

// Files are UTF-8, whatever the clients' texts are.
class TextsAreUtf8 {
public:
    TextsAreUtf8() { platform::SetDefaultCodePage(65001); }
    TextsAreUtf8(const TextsAreUtf8&) = delete;
    TextsAreUtf8& operator=(const TextsAreUtf8&) = delete;
    ~TextsAreUtf8() { platform::SetDefaultCodePage(before); }

private:
    // Initialized before the constructor's body runs, so it holds the page that was set earlier,
    // and the destructor can bring that back.
    const unsigned before = platform::DefaultCodePage();
};

// As kings count themselves.
std::u16string NumberOf(int number) {
    // The pairs with a smaller sign in front have rows of their own, and the values must fall from
    // row to row. So 14 takes X, passes IX and V, and takes IV: XIV. Zero gives an empty text.
    constexpr std::pair<int, std::u16string_view> Signs[] = {
        {100, u"C"}, {90, u"XC"}, {50, u"L"}, {40, u"XL"}, {10, u"X"}, {9, u"IX"}, {5, u"V"}, {4, u"IV"}, {1, u"I"}};
    std::u16string signs;
    for (const auto& [value, sign] : Signs) {
        for (; number >= value; number -= value)
            signs += sign;
    }
    return signs;
}

// From 2 on, when 1 is taken. It lies behind one that is taken, too, and is found without trying all of them.
int FreeNumber(auto isTaken) {
    // Two bounds are kept: taken is in use, open is free once the first loop ends. With 2 to 5 in
    // use, open goes 2, 4, 8 while taken becomes 4; then 6 is free, 5 is not, and 6 is the answer.
    // Gaps may be passed over: with only 2 and 4 in use it finds 5, not 3.
    int taken = 1, open = 2;
    for (; isTaken(open); open *= 2)
        taken = open;
    while (open - taken > 1) {
        const int middle = (taken + open) / 2;
        (isTaken(middle) ? taken : open) = middle;
    }
    return open;
}

}  // namespace

// The files get the member, since the parameter has been moved from by then. This relies on the
// folder being declared before the files in the class.
CharacterShelf::CharacterShelf(CharacterSet first, std::string ownFolder)
    : beginners(std::move(first)), folder(std::move(ownFolder)), files(folder) {
    ReadAll();
}

// --- files ---

void CharacterShelf::ReadAll() {
    const TextsAreUtf8 texts;
    const RecordText text([](std::string_view) { return 0; });
    for (const std::string& name : files.List()) {
        const std::string path = folder + "/" + name;
        // When there is a newer text for this name, it is read in place of what the folder has.
        const std::string* const newer = files.FindNewer(name);
        PFileNode document;
        auto character = std::make_unique<Character>();
        PString account, keeper;
        const bool isRead = newer ? PFileParser().ParseString(document, newer->c_str())
                                  : PFileParser().ParseFile(document, path.c_str());
        for (const RefHandle<PFileNode>& node : document.Children()) {
            if (node->ValueIs("account")) text.ReadBelow(*node, account);
            if (node->ValueIs("keeper")) text.ReadBelow(*node, keeper);
            if (node->ValueIs("character")) text.Read(*node, character->entry);
            if (node->ValueIs("place")) text.ReadBelow(*node, character->place);
            if (node->ValueIs("properties")) ReadProperties(text, *node, character->qualities);
            for (uint32_t i = 0; node->ValueIs("things") && i < node->ChildCount(); i++) {
                PFileNode& block = *node->GetChild(i);
                KeptThing& thing = character->things.emplace_back();
                thing.name = block.GetString();
                // The id is looked for only as the first child, where Write puts it. It is taken
                // out of the block so that what remains is properties alone.
                if (block.GetChild(0) && block.GetChild(0)->ValueIs("id"))
                    text.ReadBelow(*block.RemoveChild(0), thing.id);
                thing.qualities = std::make_unique<Qualities>();
                ReadProperties(text, block, *thing.qualities);
            }
            if (node->ValueIs("kept")) character->kept.CopyFrom(*node);
        }
        const PFileDiagnostics* const diagnostics = document.Diagnostics();
        for (const PString& message : diagnostics ? diagnostics->messages : std::vector<PString>())
            std::fprintf(stderr, "%s\n", message.Text());
        // This comes before the checks below, so the ids of things count as taken even when the
        // file itself is then passed over.
        for (const KeptThing& thing : character->things)
            ids.insert(thing.id);
        // A keeper goes by his name alone: he enters neither the names nor the ids, and a later
        // file with the same name replaces him.
        if (isRead && !keeper.IsEmpty()) {
            keepers[keeper.Text()] = std::move(character);
            continue;
        }
        // The insertion is test and reservation in one. It is reached only when the file was read
        // and names an account; an id that another character or a thing already has leaves this
        // one out.
        if (!isRead || account.IsEmpty() || !ids.insert(character->entry.id).second) {
            std::fprintf(stderr, "%s tells of no character\n", path.c_str());
            continue;
        }
        character->account = account.Text();
        names.insert(character->entry.name);
        accounts[character->account].push_back(std::move(character));
    }
}

void CharacterShelf::Write(Character& character, const std::string& keeper) {
    const bool isNews = std::exchange(character.isNews, false);
    // Empty places of an account have the null id and get no file. A keeper has no id either, but
    // is written under his name. The mark is cleared in any case, so whoever changes a character
    // later must set it again.
    if (!isNews || (keeper.empty() && character.entry.id == InstanceID::Null)) return;
    const TextsAreUtf8 texts;
    PFileNode document;
    if (keeper.empty()) {
        document.AddStringChild("account")->NewChild()->SetString(character.account.c_str());
        RecordPrinter::AddField(document, "character", character.entry);
    } else {
        document.AddStringChild("keeper")->NewChild()->SetString(keeper.c_str());
    }
    // Left out while he has been nowhere; on reading, the place then keeps its cell 0.
    if (character.place.cellId) RecordPrinter::AddField(document, "place", character.place);
    PrintProperties(*document.AddStringChild("properties"), character.qualities);
    PFileNode& things = *document.AddStringChild("things");
    for (const KeptThing& thing : character.things) {
        PFileNode& block = *things.AddStringChild(thing.name);
        RecordPrinter::AddField(block, "id", thing.id);
        PrintProperties(block, *thing.qualities);
    }
    // A copy, because it becomes part of the document and must bear the name that ReadAll looks
    // for. What the character holds stays as it is.
    const auto kept = MakeRef<PFileNode>(character.kept);
    kept->SetString("kept");
    document.AddChild(kept);
    PString written;
    PFileParser().WriteToString(document, written);
    // Sixteen hexadecimal digits and the closing zero: the first player's file is
    // 2000000000000001. A keeper's file is called as he is.
    char number[17];
    std::snprintf(number, sizeof(number), "%016llx", static_cast<unsigned long long>(character.entry.id));
    files.Set(keeper.empty() ? number : keeper, written.Text());
}

void CharacterShelf::Turn() {
    for (auto& [account, characters] : accounts) {
        for (const auto& character : characters)
            Write(*character, {});
    }
    for (auto& [name, keeper] : keepers)
        Write(*keeper, name);
    // Comes last, so that the files already have this turn's texts.
    files.Turn();
}

// --- who belongs to whom ---

InstanceID CharacterShelf::NewId(InstanceID wanted) {
    // Number 1 is the first id of players, so 2 gives 0x2000000000000002. The search begins there,
    // which suits Make: it wants the first id, and lands here only when that is taken.
    const auto numbered = [](int number) { return static_cast<InstanceID>(FirstId - 1 + number); };
    if (ids.contains(wanted)) wanted = numbered(FreeNumber([&](int number) { return ids.contains(numbered(number)); }));
    ids.insert(wanted);
    return wanted;
}

// Names are taken once in a world: for who is there already comes one of the others, and in the end another of the
// name.
CharacterEntry CharacterShelf::ReplaceTaken(const CharacterEntry& wanted) const {
    // An empty place has no name to defend and stays as it is.
    if (wanted.id == InstanceID::Null || !names.contains(wanted.name)) return wanted;
    CharacterEntry other = wanted;
    for (const CharacterEntry& each : beginners.moreEntries) {
        other.name = each.name;
        other.visual = each.visual;
        if (!names.contains(other.name)) return other;
    }
    // The loop has put other names and looks into the entry, so it starts afresh from the wanted
    // one. If Anna is taken and no spare name is free, she becomes Anna II, with her own looks.
    other = wanted;
    const auto numbered = [&](int number) { return wpstring::Concat(wanted.name, (u" " + NumberOf(number)).c_str()); };
    other.name = numbered(FreeNumber([&](int number) { return names.contains(numbered(number)); }));
    return other;
}

CharacterShelf::Characters& CharacterShelf::Of(const std::string& account) {
    // Only an account that is not in the map yet becomes a guest and gets beginners. One that was
    // read from files is found here and keeps just what it had.
    const auto [found, isNew] = accounts.try_emplace(account);
    Characters& characters = found->second;
    if (isNew) guests.insert(account);
    for (const CharacterEntry& entry : isNew ? beginners.entries : CharacterSet::Entries()) {
        auto character = std::make_unique<Character>();
        character->account = account;
        character->entry = ReplaceTaken(entry);
        if (entry.id != InstanceID::Null) {
            character->entry.id = NewId(entry.id);
            // Entered before the next beginner is looked at, so that two of the same account
            // cannot get one name either.
            names.insert(character->entry.name);
        }
        characters.push_back(std::move(character));
    }
    return characters;
}

// Who is never played is there the next time, too.
void CharacterShelf::Settle(const std::string& account) {
    // Only the first call for a guest does anything. From then on each change has to mark its own
    // character.
    if (guests.erase(account) == 0) return;
    for (const auto& each : accounts[account])
        each->isNews = true;
}

void CharacterShelf::Forget(const std::string& guest) {
    guests.erase(guest);
    // Gives back the names and ids that Of reserved, for other accounts to use. No character that
    // Find has handed out can be destroyed here, because Find settles the account first, and only
    // guests are forgotten.
    for (const auto& each : accounts[guest]) {
        if (each->entry.id == InstanceID::Null) continue;
        ids.erase(each->entry.id);
        names.erase(each->entry.name);
    }
    accounts.erase(guest);
}

Character* CharacterShelf::Find(const std::string& account, InstanceID id) {
    // Empty places have the null id, too, and would otherwise be found as characters.
    if (id == InstanceID::Null) return nullptr;
    Characters& characters = Of(account);
    const auto found = std::ranges::find(characters, id, [](const auto& each) { return each->entry.id; });
    if (found == characters.end() || (*found)->entry.waitsForDeletion) return nullptr;
    Settle(account);
    return found->get();
}

Character& CharacterShelf::FindKeeper(const std::string& name) {
    std::unique_ptr<Character>& keeper = keepers[name];
    // A new keeper is not news yet: he gets no file until somebody sets his mark.
    if (!keeper) keeper = std::make_unique<Character>();
    return *keeper;
}

// --- what clients ask ---

void CharacterShelf::ListenTo(GameServer& server) {
    // The earlier listener is captured before it is replaced, and hears whatever Hear does not
    // answer. The opcode is read beforehand, as the others may change the message. The list goes
    // out after them, so it shows what they have done to the characters.
    server.hear = [this, &server, others = server.hear](Session& client, Message& heard) {
        const bool hasAllData = heard.queue == DataQueue && Reader(heard.data).Take<uint32_t>() == DataFinished;
        const bool hasLeft = heard.queue != DataQueue && Reader(heard.data).Take<uint32_t>() == LeaveWorld;
        if (!Hear(server, client, heard)) others(client, heard);
        if (hasAllData || hasLeft) TellSet(client, server.AccountOf(client));  // who he can play
    };
    server.left = [this, &server, others = server.left](Session& client) {
        others(client);
        const std::string& account = server.AccountOf(client);
        // The one who leaves is not counted, whether or not he is still among the clients. Another
        // session of the same account keeps the guest alive.
        const auto isHis = [&](const auto& each) {
            return each.second.get() != &client && server.AccountOf(*each.second) == account;
        };
        if (guests.contains(account) && std::ranges::none_of(server.Clients(), isHis)) Forget(account);
    };
}

bool CharacterShelf::Hear(GameServer& server, Session& client, const Message& message) {
    PackCursor cursor = PackCursor::ToUnPack(message.data);
    uint32_t opcode = 0;
    if (message.queue == DataQueue || !PackFields(cursor, opcode)) return false;
    InstanceID id = InstanceID::Null;
    PString account;
    // The session decides whose characters are meant. The account that Create and Delete carry is
    // unpacked only to reach what follows it.
    const std::string& player = server.AccountOf(client);
    switch (opcode) {
        case Create: {
            gmCharGenResult choices;
            CharacterEntry made;
            const bool isWhole = PackFields(cursor, account, choices);
            const uint32_t result = isWhole ? Make(server, client, choices, made) : NoSuchCharacter;
            Tell(client, Added, result, made, 0u);
            if (result == Done) TellSet(client, player);
            return true;
        }
        case Delete: {
            CharacterEntry marked;
            const uint32_t result =
                PackFields(cursor, account, id) ? Mark(server, client, id, true, marked) : NoSuchCharacter;
            TellSet(client, player);  // whoever asks for somebody who is not there has an old one
            Tell(client, Deleted, result, 0u);
            return true;
        }
        case Restore: {
            CharacterEntry marked;
            const uint32_t result = PackFields(cursor, id) ? Mark(server, client, id, false, marked) : NoSuchCharacter;
            TellSet(client, player);
            Tell(client, Added, result, marked, 0u);
            return true;
        }
        // The account's own are let in by the world.
        case Enter:
            // False passes the message on to the world. Find has settled the account by then, so a
            // guest's beginners are written once he enters with one of them.
            if (PackFields(cursor, id) && Find(player, id)) return false;
            TellSet(client, player);
            Tell(client, Refused, CannotEnter);
            return true;
        default: return false;
    }
}

// Who waits for his deletion takes nobody's place, and comes back only where one is free.
bool CharacterShelf::IsFull(const Characters& characters) const {
    const auto isHere = [](const auto& each) {
        return each->entry.id != InstanceID::Null && !each->entry.waitsForDeletion;
    };
    // A limit of 0 means none. With 5 places, 4 characters here and 2 that wait, there is room for
    // one more.
    return beginners.slotLimit > 0 && std::ranges::count_if(characters, isHere) >= beginners.slotLimit;
}

uint32_t CharacterShelf::Make(GameServer& server, Session& client, const gmCharGenResult& choices,
                              CharacterEntry& made) {
    constexpr size_t MostCharacters = 50;  // who waits for his deletion counts, too
    const std::string& account = server.AccountOf(client);
    Characters& characters = Of(account);
    auto character = std::make_unique<Character>();
    if (IsFull(characters) || characters.size() >= MostCharacters) return NoMoreRoom;
    if (!judge(choices, *character)) return NameRefused;  // the client lets him choose nothing else that could not be
    // Tests the name and reserves it at once. It comes after all other refusals, and nothing below
    // turns back, so no name stays reserved for somebody who was not made.
    if (!names.insert(choices.name).second) return NameInUse;
    // Marks the beginners as news, too. The new one is not in the list yet and gets his mark
    // below.
    Settle(account);
    character->account = account;
    character->entry.id = NewId(static_cast<InstanceID>(FirstId));
    character->entry.name = choices.name;
    made = character->entry;
    character->isNews = true;
    characters.push_back(std::move(character));
    server.tell(account, "makes " + std::string(made.name.ToNarrow().Text()));
    return Done;
}

uint32_t CharacterShelf::Mark(GameServer& server, Session& client, InstanceID id, bool waitsForDeletion,
                              CharacterEntry& marked) {
    Characters& characters = Of(server.AccountOf(client));
    const auto found = std::ranges::find(characters, id, [](const auto& each) { return each->entry.id; });
    // The null id finds an empty place, which is nobody to delete or restore.
    if (found == characters.end() || id == InstanceID::Null) return NoSuchCharacter;
    Character& character = **found;
    // Only a real return needs a free place. Restoring somebody who does not wait, or deleting one
    // who already does, changes nothing and still succeeds.
    if (character.entry.waitsForDeletion && !waitsForDeletion && IsFull(characters)) return NoMoreRoom;
    Settle(server.AccountOf(client));
    // Nothing but the flag changes: he stays in the list, and his name and id stay taken, so he
    // can come back as he was.
    character.entry.waitsForDeletion = waitsForDeletion;
    character.isNews = true;
    server.tell(server.AccountOf(client),
                (waitsForDeletion ? "deletes " : "restores ") + std::string(character.entry.name.ToNarrow().Text()));
    marked = character.entry;
    return Done;
}

void CharacterShelf::TellSet(Session& client, const std::string& account) {
    // The copy brings the limit and other settings along. The entries are replaced by the
    // account's own, and the spare ones are not sent.
    CharacterSet set = beginners;
    set.account = PString(account);
    set.entries.clear();
    set.moreEntries.clear();
    // Who waits for his deletion takes the place of nobody new.
    for (const auto& character : Of(account)) {
        set.entries.push_back(character->entry);
        // With a limit of 5, 4 characters here and 2 waiting, the client is told 7 places for 6
        // entries, which leaves the one that IsFull would allow. A limit of 0 must stay 0, or it
        // would turn into a real one.
        if (set.slotLimit > 0) set.slotLimit += character->entry.waitsForDeletion != 0;
    }
    Tell(client, AllCharacters, set);
}

template <class... Fields>
void CharacterShelf::Tell(Session& client, uint32_t message, Fields... fields) {
    Message said;
    // The count fills at most the lower 32 bits and cannot reach the mark in the top 16. It runs
    // on across all clients, beginning with 1.
    said.id = IdsOfCharacters | ++messages;
    said.queue = GlueQueue;
    said.data = Said(message, fields...);
    client.Send(said);
}

}  // namespace standin
