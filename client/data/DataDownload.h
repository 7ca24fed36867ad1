#pragma once

// Brings the data files up to date over the game connection, and fetches single objects that no file has.
//
//     Idle       the server asks which changes the files have had (their histories)
//     Comparing  it may send files already; then the list of what else changed
//     Fetching   what the list deletes goes first; what it names arrives
//     Finished   nothing is missing any more: the server says the last word
//
// Whatever arrives is stored, in any state. A change enters its file's history when all that belongs to it lies in the
// file, never before: who is interrupted, or gets nothing but damaged data, gets the rest next time.
//
// When a file cannot be written the program ends, for what it would show is not what the server means.

#include <map>
#include <set>

#include "client/data/DataServer.h"
#include "client/data/DownloadObserver.h"
#include "client/data/RequestCallback.h"
#include "core/PackFields.h"

class ClientDatabase;
class LockedDatFile;
struct DatFileBuffer;

// A change of one data file.
struct DownloadRecord {
    uint64_t fileSetId = 0;
    uint32_t iteration = 0;
    std::vector<DataID> wanted;
    std::vector<DataID> deleted;
    size_t left = 0;  // of what is wanted; not packed

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, fileSetId, iteration, wanted, deleted); }
};

class DataDownload final : private RequestCallback {
public:
    explicit DataDownload(ClientDatabase& owner) : database(owner) {}
    DataDownload(const DataDownload&) = delete;
    DataDownload& operator=(const DataDownload&) = delete;
    ~DataDownload() override;

    // It lives longer; null when there is none.
    void SetServer(DataServer* newServer) { server = newServer; }
    // The last one hears first.
    void AddObserver(DownloadObserver& observer);
    void RemoveObserver(DownloadObserver& observer);

    // Once a frame: does what the server says.
    void Service();
    // The answer comes as a file, or says that there is none. False when nobody can be asked.
    [[nodiscard]] bool Request(const QualifiedDataID& id);
    // The connection has ended.
    void Reset();

private:
    enum class State : uint32_t { Idle, Comparing, Fetching, Finished };
    // An object in one of the files.
    struct Place {
        uint64_t fileSetId = 0;
        DataID id = 0;

        auto operator<=>(const Place&) const = default;
    };

    void BeginAnew(State newState);
    bool Handle(uint32_t opcode, PackCursor& message);
    bool OnFile(PackCursor& message);
    bool OnMissing(PackCursor& message);
    bool OnHistoriesWanted(PackCursor& message);
    bool OnAnnounced(PackCursor& message);
    bool OnDownloadList(PackCursor& message);
    bool OnFinished();

    void AskAgain(const QualifiedDataID& id, const Place& place);
    void GiveUp(const QualifiedDataID& id, const Place& place);
    bool RemoveFiles(const std::vector<DownloadRecord>& listed, const std::set<Place>& spared) const;
    void StartFetching();
    // True when a record has waited for it.
    bool MarkReceived(const Place& place);
    void AddToHistory(const DownloadRecord& record);
    void FinishIfComplete();
    void Notify(DownloadStep step, uint32_t value);
    void OnComplete(uint32_t handle, RequestStatus status, uint32_t userValue) override;

    ClientDatabase& database;
    DataServer* server = nullptr;
    std::vector<DownloadObserver*> observers;

    State state = State::Idle;
    std::vector<DownloadRecord> records;
    std::multimap<Place, size_t> missing;  // with the records that wait for it
    std::set<Place> received;              // before the list came
    std::set<Place> lost;                  // nobody waits for them, and their changes stay out of the histories
    uint32_t receivedBytes = 0;
    std::map<uint32_t, Place> stores;  // on their way into the files, by their handles
    uint32_t removal = 0;              // the handle of what the list deletes; 0 once it is gone
    struct Asked {
        uint32_t failures = 0;  // how often the data were damaged
        Place place;            // of those that the server sent unasked
    };
    std::map<QualifiedDataID, Asked> requested;
};
