/*
 * Answers what clients say on one message queue about changes to their main data file. The
 * constructor puts Hear in front of the server's hear function, so messages of other queues go on
 * to whoever heard them before. Turn asks a confirmed connection once for its histories; the
 * answer leads Hear to SendChanges, which sends the changes that the client lacks. The folder is
 * read anew for a request, so a change put there while the server runs is found. Whatever is sent
 * goes through Say, which numbers it.
 */
#include "standin/game/DataShelf.h"

#include <algorithm>

#include "platform/File.h"

namespace standin {

namespace {

constexpr uint16_t PatchQueue = 5;
constexpr uint64_t IdsOfData = uint64_t{0x23} << 56;
constexpr uint64_t MainFile = uint64_t{1} << 32;
constexpr uint32_t CellFile = 1;

enum DataOpcode : uint32_t {
    Request = 0x10034,
    Object = 0x10035,
    Missing = 0x10036,
    HistoriesWanted = 0x10037,
    Histories = 0x10038,
    Announced = 0x10039,
    Announcements = 0x1003A,
    Finished = 0x1003B,
};

// Numbers, or runs of them: a word -n, and the first. They stay runs, which may be as long as somebody likes.
DataShelf::History TakeHistory(Reader& reader) {
    DataShelf::History history;
    // Left counts numbers, not words. With 5 left, the words -3 and 10 give the run from 10 to
    // before 13, and 20 and 21 then give one number each. A count larger than the message holds
    // ends when the reader fails.
    for (int64_t left = reader.Take<uint32_t>(); left > 0 && !reader.HasFailed();) {
        const int64_t word = reader.Take<int32_t>();
        const int64_t first = word < 0 ? reader.Take<int32_t>() : word, length = word < 0 ? -word : 1;
        // The last run is cut to what is left, whatever length it claims. In 64 bits neither the
        // negated word nor the end of the run can overflow.
        history.push_back({first, first + std::min(length, left)});
        left -= length;
    }
    return history;
}

bool Contains(const DataShelf::History& history, int32_t number) {
    return std::ranges::any_of(history, [=](const auto& run) { return number >= run.first && number < run.second; });
}

}  // namespace

DataShelf::DataShelf(GameServer& gameServer, std::string changesFolder)
    : server(gameServer), folder(std::move(changesFolder)) {
    // The former hear is copied into the capture before the assignment replaces it, so the new
    // function can still call it. It also holds this, so the shelf must not go away while messages
    // are heard.
    server.hear = [this, others = server.hear](Session& client, Message& message) {
        message.queue == PatchQueue ? Hear(client, Reader(message.data)) : others(client, message);
    };
}

void DataShelf::Turn() {
    std::set<uint64_t> present;
    for (const auto& [id, client] : server.Clients()) {
        if (!client->isConfirmed) continue;
        present.insert(client->cookie);
        if (!asked.contains(client->cookie)) Say(*client, Writer().Put(HistoriesWanted).Put(CellFile).Put(0u));
    }
    // Cookies of connections that are gone drop out here, so the set does not grow. A client who
    // is not confirmed yet is not in it and is asked at a later turn.
    asked = std::move(present);
}

std::map<int32_t, DataShelf::Objects> DataShelf::ReadChanges() const {
    std::map<int32_t, Objects> changes;
    std::vector<platform::FolderEntry> numbers, objects;
    (void)platform::ListFolder(folder, numbers);
    for (const platform::FolderEntry& number : numbers) {
        const std::string path = folder + "/" + number.name;
        if (!number.isFolder || !platform::ListFolder(path, objects)) continue;
        // A folder name that does not begin with a number counts as 0. Names with the same value,
        // such as 7 and 07, share one change.
        Objects& change = changes[std::atoi(number.name.c_str())];
        for (const platform::FolderEntry& object : objects) {
            std::string bytes;
            if (!platform::ReadWholeFile(path + "/" + object.name, bytes)) continue;
            // The names of objects are read as hexadecimal: 41000002 becomes 0x41000002.
            change[static_cast<uint32_t>(std::strtoul(object.name.c_str(), nullptr, 16))].assign(bytes.begin(),
                                                                                                 bytes.end());
        }
    }
    return changes;
}

void DataShelf::Hear(Session& client, Reader message) {
    switch (message.Take<uint32_t>()) {
        case Request: {
            const auto type = message.Take<uint32_t>(), id = message.Take<uint32_t>();
            const Bytes* newest = nullptr;
            const std::map<int32_t, Objects> changes = ReadChanges();
            // The map goes up by number, so the last one found is the newest: an object in changes
            // 7 and 8 is taken from 8. The pointer leads into this map, which must therefore live
            // until the object is sent.
            for (const auto& [number, change] : changes) {
                if (const auto found = change.find(id); found != change.end()) newest = &found->second;
            }
            newest ? SendObject(client, id, *newest) : Say(client, Writer().Put(Missing).Put(type).Put(id));
            break;
        }
        case Histories: {
            message.Take<uint32_t>();  // the language
            History known;
            for (auto files = message.Take<uint32_t>(); files > 0 && !message.HasFailed(); files--) {
                // Histories of other files are read too, since the next one begins where they end.
                // Without one for the main file, known stays empty and the client gets all
                // changes.
                const auto file = message.Take<uint64_t>();
                History history = TakeHistory(message);
                if (file == MainFile) known = std::move(history);
            }
            // Numbers from a message that breaks off are not used, because the client would seem
            // to lack what he has.
            if (!message.HasFailed()) SendChanges(client, known);
            break;
        }
        case Finished:
            server.tell(server.AccountOf(client), "has all data");
            Say(client, Writer().Put(Finished));
            break;
        default: break;
    }
}

// First how much it is, then the objects, and last what they belong to.
void DataShelf::SendChanges(Session& client, const History& known) {
    Writer list;
    uint32_t total = 0, count = 0;
    // Both passes use this one reading of the folder, so the total announced first fits the
    // objects sent after it, even if the folder changes meanwhile.
    const std::map<int32_t, Objects> changes = ReadChanges();
    for (const auto& [number, change] : changes) {
        if (Contains(known, number)) continue;
        count++;
        list.Put(MainFile).Put(number).Put(static_cast<uint32_t>(change.size()));
        for (const auto& [id, object] : change) {
            list.Put(id);
            // The same length that SendObject states: an object of 100 bytes counts 104.
            total += static_cast<uint32_t>(object.size() + sizeof(uint32_t));
        }
        list.Put(0u);  // nothing is deleted
    }
    server.tell(server.AccountOf(client), "lacks " + std::to_string(count) + " changes of the data");
    Say(client, Writer().Put(Announced).Put(total));
    for (const auto& [number, change] : changes) {
        if (Contains(known, number)) continue;
        for (const auto& [id, object] : change)
            SendObject(client, id, object);
    }
    Say(client, Writer().Put(Announcements).Put(total).Put(count).PutBytes(list.bytes));
}

// The client knows the type by the id. Data that are not compressed count a word more than they have.
void DataShelf::SendObject(Session& client, uint32_t id, const Bytes& object) {
    const auto length = static_cast<uint32_t>(object.size() + sizeof(uint32_t));
    Say(client, Writer().Put(Object).Put(MainFile).Put(0u).Put(id).Put(length).Put(0u).PutBytes(object));
}

void DataShelf::Say(Session& client, const Writer& said) {
    Message message;
    // The counter has 32 bits and the mark lies in the highest byte, so they cannot meet: the
    // first id is 0x2300000000000001. All clients share the counter.
    message.id = IdsOfData | ++messages;
    message.queue = PatchQueue;
    message.data = said.bytes;
    client.Send(message);
}

}  // namespace standin
