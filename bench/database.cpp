// Fetching what is in memory beside one look-up in std::unordered_map, and loading in the background beside the same
// reads in a plain loop.

#include <cstdio>
#include <unordered_map>

#include "bench/Bench.h"
#include "client/data/ClientDatabase.h"
#include "client/data/file/DiskFile.h"
#include "core/GameClock.h"
#include "platform/File.h"

namespace {

// Objects of some hundred bytes, and large ones.
struct Batch {
    const char* name;
    // The IDs run on from here without gaps. Small ends at 0x5200C350, well below the first of
    // Large, so the batches never share an ID.
    DataID first;
    uint32_t count;
    // The upper bound itself is not reached: Small has 20 to 419 words, Large 2,900 to 3,099.
    uint32_t leastWords, mostWords;
};
constexpr Batch Small{"50,000 loads in the background", 0x52000001, 50'000, 20, 420};
constexpr Batch Large{"10,000 loads of 12 KB", 0x52100001, 10'000, 2'900, 3'100};

class Record : public DataObject {
public:
    static constexpr uint32_t Type = data_type::Cdb;  // has no class of its own
    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override {
        // In packing this is the count that gets written. In unpacking the cursor replaces it, and
        // the words are resized to fit before they are copied; in packing that resize changes
        // nothing.
        uint32_t count = static_cast<uint32_t>(words.size());
        if (!DataObject::Serialize(cursor) || !PackCount(cursor, count, 4)) return false;
        words.resize(count);
        return cursor.Copy(words.data(), count * sizeof(uint32_t));
    }
    std::vector<uint32_t> words;
};
// Constructed before main runs, so the type is tied to its maker before the database is opened.
const DataClass records(Record::Type, NewDataObject<Record>);

void MakeFile(const std::string& folder) {
    DatFile file;
    DatFileOpenDesc desc;
    desc.name = "vantor.dat";
    desc.directory = folder.c_str();
    desc.flags = DatMayGrow | DatCreate;
    desc.dataSetType = 1;
    desc.dataVersion = 3;
    desc.blockSize = 1024;
    desc.fileSize = 1 << 20;
    if (!file.Open(desc)) std::abort();
    for (const Batch& batch : {Small, Large}) {
        for (uint32_t i = 0; i < batch.count; i++) {
            Record record;
            record.SetID(batch.first + i);
            // Lengths are scattered but the same in each run: in Small, i = 3 gives 20 + 23757 %
            // 400 = 177 words, each holding 3.
            record.words.resize(batch.leastWords + i * 7919 % (batch.mostWords - batch.leastWords), i);
            std::vector<uint8_t> bytes(record.GetPackSize());
            record.Pack(bytes);
            if (!file.WriteFile(record.GetID(), bytes)) std::abort();
        }
    }
}

struct Counter : RequestCallback {
    // The status is not looked at. A failed load counts as completed too, so the waiting loop
    // comes to its end.
    void OnComplete(uint32_t handle, RequestStatus, uint32_t) override {
        GetDatabase()->CancelHandle(handle);
        completed++;
    }
    uint32_t completed = 0;
};

void FetchCached() {
    // These handles keep the objects referenced while they are fetched, and the bare pointers in
    // the map depend on them.
    std::vector<RefHandle<DataObject>> held;
    std::unordered_map<DataID, DataObject*> map;
    constexpr uint32_t Cached = 500;  // as many as a busy type has
    for (uint32_t i = 0; i < Cached; i++) {
        held.push_back(GetDataObject(QualifiedDataID(Small.first + i * 7)));
        map.emplace(Small.first + i * 7, held.back().Get());
    }
    // Evaluated from left to right in 32 bits: i = 1 gives 261 * 7 = 1827 past the first ID. The
    // result is always one of the 500 held, so the look-up in the map never misses.
    const auto ids = [](uint32_t i) { return Small.first + i * 2654435761u % Cached * 7; };
    bench::Compare(
        "fetch a cached object",
        [&] {
            for (uint32_t i = 0; i < 2'000'000; i++) {
                bench::Keep(GetDataObject(QualifiedDataID(ids(i), Record::Type)).Get());
            }
        },
        [&] {
            for (uint32_t i = 0; i < 2'000'000; i++)
                bench::Keep(map.find(ids(i))->second);
        });
}

void LoadInBackground(ClientDatabase& database, const Batch& batch) {
    LockedDatFile& file = *database.FindFile(uint64_t{1} << 32);
    // Declared outside the closures, so it keeps the maximum over all repetitions of the
    // background run.
    double longestPause = 0;
    const auto timed = [&longestPause](auto&& work) { longestPause = std::max(longestPause, bench::Seconds(work)); };
    bench::Compare(
        batch.name,
        [&] {
            Counter counter;
            for (uint32_t i = 0; i < batch.count; i++) {
                timed([&] { database.Request(request_kind::Ordinary, QualifiedDataID(batch.first + i), &counter); });
                // Serviced along the way, so that completions need not pile up until all requests
                // are made.
                if (i % 64 == 0) timed([&] { database.Service(); });
            }
            // The counter is local and the database holds its address, so this must not be left
            // before all requests have reported.
            while (counter.completed < batch.count)
                timed([&] { database.Service(); });
        },
        [&] {
            for (uint32_t i = 0; i < batch.count; i++) {
                // The peer reads and unpacks on the calling thread, with no request, callback or
                // cache.
                DatFileBuffer bytes;
                Record record;
                (void)file.ReadFile(batch.first + i, bytes);
                record.PackObj::UnPack(bytes.Bytes());
                bench::Keep(record.words.size());
            }
        });
    std::printf("    longest pause of the calling thread: %.2f ms\n", longestPause * 1e3);
}

}  // namespace

int main() {
    const std::string folder = platform::TemporaryFolder() + "/bench-database/";
    (void)platform::CreateFolder(folder);
    // Must be set before the database looks for its files.
    platform::WriteEnvironment("PROJECT_DAT", folder.c_str());
    MakeFile(folder);
    GameClock::Init();

    ClientDatabase database;
    if (!database.OpenDatFiles("vantor.dat", true)) return 1;
    FetchCached();
    // The fetches above loaded 500 objects of Small, which would otherwise be answered from memory
    // in the next comparison.
    database.FlushCaches();
    for (const Batch& batch : {Small, Large})
        LoadInBackground(database, batch);
    return platform::DeleteFile(folder + "vantor.dat") ? 0 : 1;
}
