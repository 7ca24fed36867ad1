/*
 * Carries out the server's messages about data: Service takes them from the connection, and Handle
 * gives each to its method. OnFile hands an object to the loader, and OnComplete hears when it is
 * written. A download list first starts the removal of what it deletes; when that ends,
 * StartFetching notes in missing which records wait for which objects. Each stored object is then
 * struck off, and a record with nothing left enters its file's history. Once missing is empty the
 * server is told, and its answer ends the round.
 */
#include "client/data/DataDownload.h"

#include <algorithm>
#include <zlib.h>

#include "client/data/ClientDatabase.h"
#include "client/data/DataErrorReporter.h"
#include "client/services/CrashReporter.h"
#include "client/services/EmergencyCleanup.h"
#include "client/services/ResourceStrings.h"
#include "core/PackedBytes.h"

namespace {

namespace opcode {
constexpr uint32_t Request = 0x10034;
constexpr uint32_t File = 0x10035;
constexpr uint32_t Missing = 0x10036;
constexpr uint32_t HistoriesWanted = 0x10037;
constexpr uint32_t Histories = 0x10038;
constexpr uint32_t Announced = 0x10039;
constexpr uint32_t DownloadList = 0x1003A;
constexpr uint32_t Finished = 0x1003B;
}  // namespace opcode

// For the id 0x12345678 it leaves the block 0x12340000.
constexpr uint32_t BlockMask = 0xFFFF0000;  // ids of one land block

// Of the file's set an id without a type of its own has another meaning.
uint32_t TypeIn(uint64_t fileSetId, DataID id) {
    // The set 0x0000000200000007 gives 2, a cell file, where the type of an id is told by other
    // rules than elsewhere.
    const auto setType = static_cast<uint32_t>(fileSetId >> 32);
    const uint32_t type = setType == 2 ? TypeOfCellDataID(id) : TypeOfDataID(id);
    return type == 0 && setType == 2 ? data_type::LandBlock : type;
}

// Without a length of their own, the data are as they were sent, and 4 bytes less than was told. False when they are
// damaged.
bool ReadData(const PackCursor& message, uint32_t storedLength, uint32_t length, DatFileBuffer& out) {
    constexpr uint32_t MostBytes = 256 << 20;
    // A stored length below 4 wraps around: 3 - 4 becomes 0xFFFFFFFF, which the test against the
    // remaining bytes then turns away.
    const uint32_t sent = length ? storedLength : storedLength - 4;
    // Both lengths come from the message, so they are tested before memory is taken for them; 256
    // << 20 is 268435456 bytes.
    if (sent > message.Remaining() || length > MostBytes) return false;
    if (length == 0) {
        std::copy_n(message.Next(), sent, out.Resize(sent));
        return true;
    }
    std::fill_n(out.Resize(length), length, uint8_t{0});  // there may be less of them than was told
    uLongf size = length;
    // Data that unpack to more than was told give Z_BUF_ERROR and count as damaged; fewer bytes
    // pass, and the zeros fill the rest.
    return uncompress(out.data.get(), &size, message.Next(), sent) == Z_OK;
}

[[noreturn]] void EndProgram(uint16_t why) {
    CrashReporter::Log(LoadResourceString(why).ToNarrow());
    ShowErrorMessage(why);
    QuickExit(1);
}
constexpr uint16_t CannotOpen = 201;
constexpr uint16_t CannotSave = 207;

}  // namespace

DownloadObserver::~DownloadObserver() {
    if (download) download->RemoveObserver(*this);
}

DataDownload::~DataDownload() {
    // The observers may live longer. With the pointer cleared, their destructors do not call back
    // into a download that is gone.
    for (DownloadObserver* const observer : observers)
        observer->download = nullptr;
}

void DataDownload::AddObserver(DownloadObserver& observer) {
    // An observer belongs to one download at a time and stands in its list once; adding it again
    // does nothing.
    if (observer.download) return;
    observer.download = this;
    observers.push_back(&observer);
}

void DataDownload::RemoveObserver(DownloadObserver& observer) {
    std::erase(observers, &observer);
    observer.download = nullptr;
}

void DataDownload::Notify(DownloadStep step, uint32_t value) {
    // Backwards by index, for OnNotify may change the list. With three observers, one that removes
    // itself at index 2 leaves 1 and 0 in their places; if two go, index 1 is past the end and is
    // skipped.
    for (size_t i = observers.size(); i-- > 0;) {
        if (i < observers.size()) observers[i]->OnNotify(step, value);  // some may have left meanwhile
    }
}

void DataDownload::Reset() {
    BeginAnew(State::Idle);
    stores.clear();
    requested.clear();
}

// Leaves stores and requested alone: objects on their way into the files still report to
// OnComplete, and single requests still wait for answers. With removal at 0, the end of an older
// removal is no longer recognised and starts no fetching.
void DataDownload::BeginAnew(State newState) {
    state = newState;
    records.clear();
    missing.clear();
    received.clear();
    lost.clear();
    receivedBytes = 0;
    removal = 0;
}

// --- what the server says -------------------------------------------------------------------------------------------

void DataDownload::Service() {
    std::span<const uint8_t> bytes;
    while (server && server->TakeNext(bytes)) {
        PackCursor message = PackCursor::ToUnPack(bytes);
        uint32_t code = 0;
        if (PackUInt32(message, code) && !Handle(code, message)) {
            CrashReporter::DebugPrint("The server's message 0x%x about data is damaged (%u bytes)", code,
                                      static_cast<uint32_t>(bytes.size()));
        }
    }
    // Whom nobody will answer any more does not wait.
    if (requested.empty() || (server && server->IsConnected())) return;
    // The map is emptied before the loop, so that whatever MarkMissing sets off may make new
    // requests without disturbing the walk.
    for (const auto& [id, asked] : std::exchange(requested, {}))
        database.MarkMissing(id);
}

bool DataDownload::Handle(uint32_t code, PackCursor& message) {
    switch (code) {
        case opcode::File: return OnFile(message);
        case opcode::Missing: return OnMissing(message);
        case opcode::HistoriesWanted: return OnHistoriesWanted(message);
        case opcode::Announced: return OnAnnounced(message);
        case opcode::DownloadList: return OnDownloadList(message);
        case opcode::Finished: return OnFinished();
        // An unknown code is not a damaged message, so it is passed over without a word in the
        // log.
        default: return true;
    }
}

bool DataDownload::OnFile(PackCursor& message) {
    Place place;
    uint32_t type = 0, storedLength = 0, length = 0;
    if (!PackFields(message, place.fileSetId, type, place.id, storedLength, length)) return false;
    const QualifiedDataID id(place.id, type);
    // The player may have gone to another region since.
    const LockedDatFile* const file = database.FindFile(place.fileSetId);
    DatFileBuffer data;
    // The history is an object in the file too, but it is written by AddToHistory alone; an object
    // sent under its id is not stored.
    const bool isForUs = file && id.id != 0 && id.id != DatFile::HistoryId;
    if (isForUs && !ReadData(message, storedLength, length, data)) return AskAgain(id, place), false;
    // The message itself was sound, hence true. An unpacked object with a stored length of 4 ends
    // here too, for 4 - 4 leaves no data.
    if (!isForUs || data.length == 0) return GiveUp(id, place), true;
    requested.erase(id);

    // Before the list there are no records to count against, so the place is kept for
    // StartFetching, and the bytes for the amount that remains.
    if (state == State::Comparing) {
        received.insert(place);
        receivedBytes += storedLength;
    }
    // Arrival alone does not count: the place waits under the handle until OnComplete hears that
    // the object is in the file.
    stores[database.StoreAsync(id, std::move(data), place.fileSetId, this)] = place;
    Notify(DownloadStep::FileReceived, storedLength);
    return true;
}

void DataDownload::AskAgain(const QualifiedDataID& id, const Place& place) {
    constexpr uint32_t MostTries = 3;
    // Makes the entry when the server sent the object unasked. Request leaves an existing entry as
    // it is, so the count lives on: the first and second failures ask again, the third gives up.
    Asked& asked = requested[id];
    asked.place = place;
    if (++asked.failures >= MostTries || !Request(id)) GiveUp(id, place);
}

// What else the server has to say does not wait for it.
void DataDownload::GiveUp(const QualifiedDataID& id, const Place& place) {
    requested.erase(id);
    database.MarkMissing(id);
    // The records that want it keep their count in left, which thus never reaches 0, and they stay
    // out of the history. While the removal runs missing is not filled yet; StartFetching then
    // takes the place out by way of lost.
    lost.insert(place);
    if (state == State::Fetching && removal == 0 && missing.erase(place)) FinishIfComplete();
}

bool DataDownload::Request(const QualifiedDataID& id) {
    // Noted only after it was sent, so that nothing waits for an answer to a question that never
    // left.
    if (!server || !server->Send(PackToBytes(opcode::Request, id.type, id.id))) return false;
    requested.try_emplace(id);
    return true;
}

bool DataDownload::OnMissing(PackCursor& message) {
    uint32_t type = 0, id = 0;
    if (!PackFields(message, type, id)) return false;
    const QualifiedDataID wanted(id, type);
    const auto asked = requested.find(wanted);
    // The conditional yields a copy of the place. GiveUp erases the entry it came from and still
    // needs the place afterwards.
    GiveUp(wanted, asked == requested.end() ? Place() : asked->second.place);
    return true;
}

bool DataDownload::OnHistoriesWanted(PackCursor& message) {
    uint32_t cellFile = 0, word = 0;
    if (!PackFields(message, cellFile, word)) return false;
    BeginAnew(State::Comparing);
    // Must come before OpenCellDat, which changes the number compared here.
    if (cellFile != database.GetCellFileNumber()) database.ForgetCellData();
    if (!database.OpenCellDat(cellFile)) EndProgram(CannotOpen);

    std::vector<std::pair<uint64_t, DatFileHistory>> histories;
    bool isWhole = true;
    for (LockedDatFile* const file : database.OpenFiles()) {
        auto& [fileSetId, history] = histories.emplace_back(file->GetFileSetId(), DatFileHistory());
        if (file->ReadHistory(history)) continue;
        DataErrorPrintf("Could not get history from datfile 0x%016I64X!\n", fileSetId);
        // The loop goes on, so that the log names each file whose history cannot be read; but then
        // no histories are sent at all.
        isWhole = false;
    }
    if (isWhole && server) (void)server->Send(PackToBytes(opcode::Histories, database.GetLocalLanguage(), histories));
    return true;
}

bool DataDownload::OnAnnounced(PackCursor& message) {
    uint32_t amount = 0;
    if (!PackUInt32(message, amount)) return false;
    Notify(DownloadStep::Announced, amount);
    return true;
}

bool DataDownload::OnDownloadList(PackCursor& message) {
    uint32_t total = 0;
    std::vector<DownloadRecord> listed;
    if (!PackFields(message, total, listed)) return false;
    // Not through BeginAnew: received, receivedBytes and lost were gathered while comparing and
    // are needed now.
    state = State::Fetching;
    records = std::move(listed);
    missing.clear();
    // Of a total of 5000 with 1200 received, 3800 remain. The test keeps the unsigned difference
    // from wrapping.
    if (total > receivedBytes) Notify(DownloadStep::Remaining, total - receivedBytes);
    // The work gets copies of both, since the main thread goes on using records and received while
    // the loader removes.
    removal =
        database.RunInBackground([this, all = records, spared = received] { return RemoveFiles(all, spared); }, this);
    return true;
}

bool DataDownload::OnFinished() {
    BeginAnew(State::Finished);
    Notify(DownloadStep::Finished, 0);
    return true;
}

// --- what becomes of it ---------------------------------------------------------------------------------------------

// On the loader's thread. Objects that came before the list belong to what it describes, and stay.
bool DataDownload::RemoveFiles(const std::vector<DownloadRecord>& listed, const std::set<Place>& spared) const {
    for (const DownloadRecord& record : listed) {
        LockedDatFile* const file = database.FindFile(record.fileSetId);
        if (!file) continue;
        for (const DataID id : record.deleted) {
            // Passes over the whole block in which the history's id lies, so no list can delete
            // the history.
            if ((id & BlockMask) == (DatFile::HistoryId & BlockMask)) continue;
            if (TypeIn(record.fileSetId, id) != data_type::LandBlock) {
                if (!spared.contains({record.fileSetId, id})) file->RemoveFile(id);
                continue;
            }
            // A land block goes with all that lies in it.
            const auto first = spared.lower_bound({record.fileSetId, id & BlockMask});
            // Places are ordered by file, then by id, so the first spared one from the block's
            // start on decides. For 0xABCDFFFF the block runs from 0xABCD0000 to 0xABCDFFFF; if
            // nothing in it is spared, it goes in one call, otherwise object by object.
            if (first == spared.end() || *first > Place{record.fileSetId, id | ~BlockMask}) {
                file->RemoveFilesMatching(id, BlockMask);
                continue;
            }
            for (const DataID each : file->GetFileIds()) {
                if ((each & BlockMask) == (id & BlockMask) && !spared.contains({record.fileSetId, each}))
                    file->RemoveFile(each);
            }
        }
    }
    return true;
}

void DataDownload::OnComplete(uint32_t handle, RequestStatus status, uint32_t) {
    database.CancelHandle(handle);
    if (handle == removal) {
        removal = 0;
        return StartFetching();
    }
    const auto store = stores.find(handle);
    // Handles from before a Reset, or of a removal since given up, are in no list and need nothing
    // more.
    if (store == stores.end()) return;
    const Place place = store->second;
    stores.erase(store);
    if (status != RequestStatus::Loaded) EndProgram(CannotSave);
    // What comes while files are still removed is counted afterwards.
    if (state == State::Fetching && removal == 0 && MarkReceived(place)) FinishIfComplete();
}

void DataDownload::StartFetching() {
    for (size_t i = 0; i < records.size(); i++) {
        DownloadRecord& record = records[i];
        // A record of a file that is not open is not waited for, and does not hold up the end.
        if (!database.FindFile(record.fileSetId)) continue;
        std::ranges::sort(record.wanted);
        // left must equal the number of entries made in missing: {7, 3, 7} becomes {3, 7}, and
        // left is 2. A double would be counted down twice by one arrival.
        record.wanted.erase(std::unique(record.wanted.begin(), record.wanted.end()), record.wanted.end());
        record.left = record.wanted.size();
        for (const DataID id : record.wanted)
            missing.emplace(Place{record.fileSetId, id}, i);
        // A record that wants nothing has no arrival to wait for. What it deletes has had its turn
        // already, so it is entered at once.
        if (record.left == 0) AddToHistory(record);
    }
    for (const Place& place : received)
        MarkReceived(place);
    // Received places were struck off before, so one that is in both sets counts as received.
    for (const Place& place : lost)
        missing.erase(place);
    FinishIfComplete();
}

bool DataDownload::MarkReceived(const Place& place) {
    // Several records may want the same object; one arrival counts down each of them.
    const auto [first, last] = missing.equal_range(place);
    for (auto each = first; each != last; ++each) {
        DownloadRecord& record = records[each->second];
        if (--record.left == 0) AddToHistory(record);
    }
    // Must be taken before the erase, after which first is no longer valid.
    const bool wasMissing = first != last;
    missing.erase(first, last);
    return wasMissing;
}

void DataDownload::AddToHistory(const DownloadRecord& record) {
    LockedDatFile* const file = database.FindFile(record.fileSetId);
    if (!file) return;
    // The loader's thread uses the same file, so the lock covers both the change of the history
    // and its writing.
    const std::lock_guard guard(file->lock);
    file->history.Add(static_cast<int32_t>(record.iteration));
    if (!file->WriteHistory(file->history)) EndProgram(CannotSave);
}

void DataDownload::FinishIfComplete() {
    if (missing.empty() && server) (void)server->Send(PackToBytes(opcode::Finished));
}
