// A hundred thousand stored files of 100 bytes to 20 KB, loaded into a new data file and read at random, beside SQLite
// (one table of blobs) and LMDB. A load is one transaction for the peers, and for us a new file that is closed at the
// end; nobody waits for the disk. Then single changes to the full file, each of which is kept when the program dies.

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <lmdb.h>
#include <malloc.h>
#include <memory>
#include <numeric>
#include <random>
#include <sqlite3.h>
#include <string>
#include <unistd.h>

#include "bench/Bench.h"
#include "client/data/file/DatFile.h"

namespace {

// Puts one set of generated files through three stores and times them in pairs, ours against each
// peer. The store classes share Close, Load and Read, so one template can time the loads of any
// peer. Close also deletes the store's file, which lets each Load begin with a new one. Reads and
// changes work on what the last load left behind, so the loads have to come first. Any failed step
// ends the program through Require.
constexpr uint32_t Count = 100000;
// The changes take the first 10,000 entries of the read order, which are distinct files in random
// order.
constexpr uint32_t Changes = 10000;
constexpr uint32_t Shortest = 100, Longest = 20 * 1024;

// std::exit does not unwind the stack, so after a failure the temporary folder stays behind.
void Require(bool isDone, const char* what) {
    if (isDone) return;
    std::fprintf(stderr, "%s failed\n", what);
    std::exit(1);
}

// The same files and the same order of reads for all.
struct Workload {
    // All files are windows into this one pool. A window starts at 255 at most and is at most
    // 20,479 long, so it ends by 20,734 of 20,736 bytes.
    std::vector<uint8_t> bytes;
    std::vector<uint32_t> lengths, readOrder;

    Workload() : bytes(Longest + 256), lengths(Count), readOrder(Count) {
        // The fixed seed gives the same bytes and lengths in every run.
        std::mt19937 random(1);
        for (uint8_t& byte : bytes)
            byte = static_cast<uint8_t>(random());
        for (uint32_t& length : lengths)
            length = Shortest + random() % (Longest - Shortest);
        // IDs start at 1, which is why File subtracts one to find the length.
        std::iota(readOrder.begin(), readOrder.end(), 1);
        std::shuffle(readOrder.begin(), readOrder.end(), random);
    }
    // File 300 starts at byte 44 and has the length at index 299. ID 0 would reach outside the
    // lengths.
    std::span<const uint8_t> File(uint32_t id) const { return std::span(bytes).subspan(id % 256, lengths[id - 1]); }
    // Only the length and the first byte are compared, which costs little beside the read. The
    // length comes first, so an empty result is never dereferenced.
    void Check(uint32_t id, const void* read, size_t length) const {
        const auto expected = File(id);
        Require(length == expected.size() && *static_cast<const uint8_t*>(read) == expected[0], "reading back");
    }
};

// Whoever stands between the program and the disk need not wait for it.
class Unhurried : public DiskGate {
public:
    Unhurried() { DiskFile::SetGate(this); }
    ~Unhurried() override { DiskFile::SetGate(nullptr); }
    // Admits the whole length at once, so no write is held back.
    size_t Admit(uint64_t, size_t length) override { return length; }
};

class Ours {
public:
    Ours(const Workload& files, const std::string& path) : files(files), path(path) {}

    // Also called before the first load, when there is neither an object nor a file; both steps
    // then do nothing.
    void Close() {
        file.reset();
        std::filesystem::remove(path);
    }
    void Load() {
        Open(DatCreate | DatMayGrow | DatNameAtClose);
        for (uint32_t id = 1; id <= Count; id++)
            Require(file->WriteFile(id, files.File(id)), "writing");
        // Closing belongs to the timed load, since the file is complete only after it. Reading
        // needs a new Open.
        Require(file->Close(), "closing");
    }
    void Change() {
        for (uint32_t i = 0; i < Changes; i++) {
            const uint32_t id = files.readOrder[i];
            // Writes the same contents again, so the length of a file never changes.
            Require(file->WriteFile(id, files.File(id)), "writing");
        }
    }
    void Read() {
        for (const uint32_t id : files.readOrder) {
            DatFileBuffer read;
            Require(file->ReadFile(id, read), "reading");
            files.Check(id, read.data.get(), read.length);
        }
    }

    // Replaces the previous object, if there is one, by a fresh one for the same path.
    void Open(uint32_t flags) {
        DatFileOpenDesc desc;
        desc.name = path.c_str();
        desc.flags = flags;
        desc.blockSize = 256;
        file = std::make_unique<DatFile>();
        Require(file->Open(desc), "opening");
    }

private:
    const Workload& files;
    std::string path;
    std::unique_ptr<DatFile> file;
};

class Sqlite {
public:
    Sqlite(const Workload& files, const std::string& path) : files(files), path(path) {}
    ~Sqlite() { Close(); }

    void Close() {
        // The pointer becomes null, so the destructor may close again after an explicit Close;
        // SQLite ignores null.
        sqlite3_close(std::exchange(database, nullptr));
        std::filesystem::remove(path);
    }
    void Load() {
        Require(sqlite3_open(path.c_str(), &database) == SQLITE_OK, "opening SQLite");
        // Holds for this connection, which stays open after the last load, so the single changes
        // do not wait for the disk either.
        Run("pragma synchronous=off");
        Run("create table files (id integer primary key, bytes blob)");
        // Without a transaction around them, each of the 100,000 inserts would be committed on its
        // own.
        Run("begin");
        sqlite3_stmt* insert = Prepare("insert into files values (?, ?)");
        for (uint32_t id = 1; id <= Count; id++) {
            const auto bytes = files.File(id);
            sqlite3_bind_int64(insert, 1, id);
            // SQLITE_STATIC makes SQLite use the bytes in place. The pool outlives the statement,
            // so no copy is needed.
            sqlite3_bind_blob(insert, 2, bytes.data(), static_cast<int>(bytes.size()), SQLITE_STATIC);
            Require(sqlite3_step(insert) == SQLITE_DONE, "writing to SQLite");
            // A statement that has been stepped must be reset before new values can be bound to
            // it.
            sqlite3_reset(insert);
        }
        // sqlite3_close refuses to close while statements are open, so each one prepared is
        // finalized.
        sqlite3_finalize(insert);
        Run("commit");
    }
    // No transaction is begun here, so each update is committed by itself.
    void Change() {
        sqlite3_stmt* update = Prepare("update files set bytes = ? where id = ?");
        for (uint32_t i = 0; i < Changes; i++) {
            const uint32_t id = files.readOrder[i];
            const auto bytes = files.File(id);
            sqlite3_bind_blob(update, 1, bytes.data(), static_cast<int>(bytes.size()), SQLITE_STATIC);
            sqlite3_bind_int64(update, 2, id);
            Require(sqlite3_step(update) == SQLITE_DONE, "writing to SQLite");
            sqlite3_reset(update);
        }
        sqlite3_finalize(update);
    }
    void Read() {
        sqlite3_stmt* select = Prepare("select bytes from files where id = ?");
        for (const uint32_t id : files.readOrder) {
            sqlite3_bind_int64(select, 1, id);
            Require(sqlite3_step(select) == SQLITE_ROW, "reading from SQLite");
            const auto length = static_cast<size_t>(sqlite3_column_bytes(select, 0));
            const std::unique_ptr<uint8_t[]> read(new uint8_t[length]);
            // The column's memory is valid only until the statement is reset or stepped, so it is
            // copied first. That also gives the caller its own buffer, as our own read does.
            std::memcpy(read.get(), sqlite3_column_blob(select, 0), length);
            files.Check(id, read.get(), length);
            sqlite3_reset(select);
        }
        sqlite3_finalize(select);
    }

private:
    void Run(const char* statement) {
        Require(sqlite3_exec(database, statement, nullptr, nullptr, nullptr) == SQLITE_OK, statement);
    }
    // The caller owns the statement and must finalize it.
    sqlite3_stmt* Prepare(const char* text) {
        sqlite3_stmt* statement = nullptr;
        Require(sqlite3_prepare_v2(database, text, -1, &statement, nullptr) == SQLITE_OK, text);
        return statement;
    }

    const Workload& files;
    std::string path;
    sqlite3* database = nullptr;
};

class Lmdb {
public:
    Lmdb(const Workload& files, const std::string& path) : files(files), path(path) {}
    ~Lmdb() { Close(); }

    void Close() {
        mdb_env_close(std::exchange(environment, nullptr));
        std::filesystem::remove(path);
    }
    void Load() {
        mdb_env_create(&environment);
        // The map limits how large the database can grow. The files average about 10,290 bytes, so
        // about 1 GB is stored, well within these 4 GiB.
        mdb_env_set_mapsize(environment, size_t{4} << 30);
        // MDB_NOSUBDIR makes the path the data file itself, which Close can then remove.
        // MDB_NOLOCK leaves locking to the caller, which is enough for one thread.
        Require(mdb_env_open(environment, path.c_str(), MDB_NOSUBDIR | MDB_NOSYNC | MDB_NOLOCK, 0600) == 0,
                "opening LMDB");
        MDB_txn* transaction = Begin(0);
        // Keys compare as integers. Compared as bytes on a little-endian machine, 256 would sort
        // before 1 and the appending below would fail.
        Require(mdb_dbi_open(transaction, nullptr, MDB_INTEGERKEY | MDB_CREATE, &table) == 0,
                "opening a table of LMDB");
        for (uint32_t id = 1; id <= Count; id++) {
            const auto bytes = files.File(id);
            MDB_val key{sizeof(id), &id}, value{bytes.size(), const_cast<uint8_t*>(bytes.data())};
            // MDB_APPEND skips the search for the place and accepts only ascending keys, which the
            // loop supplies.
            Require(mdb_put(transaction, table, &key, &value, MDB_APPEND) == 0, "writing to LMDB");
        }
        // The commit also keeps the table handle valid for later transactions, and Read relies on
        // that.
        Require(mdb_txn_commit(transaction) == 0, "committing to LMDB");
    }
    void Read() {
        // One transaction spans all reads, so starting it costs nothing per file.
        MDB_txn* transaction = Begin(MDB_RDONLY);
        for (uint32_t id : files.readOrder) {
            MDB_val key{sizeof(id), &id}, value;
            Require(mdb_get(transaction, table, &key, &value) == 0, "reading from LMDB");
            const std::unique_ptr<uint8_t[]> read(new uint8_t[value.mv_size]);
            // The value points into the map and lasts only as long as the transaction, hence the
            // copy.
            std::memcpy(read.get(), value.mv_data, value.mv_size);
            files.Check(id, read.get(), value.mv_size);
        }
        // Ends the read transaction; there is nothing to undo.
        mdb_txn_abort(transaction);
    }

private:
    // The caller must end the transaction by a commit or an abort.
    MDB_txn* Begin(unsigned flags) {
        MDB_txn* transaction = nullptr;
        Require(mdb_txn_begin(environment, nullptr, flags, &transaction) == 0, "a transaction of LMDB");
        return transaction;
    }

    const Workload& files;
    std::string path;
    MDB_env* environment = nullptr;
    MDB_dbi table = 0;
};

template <class Peer>
void CompareLoads(const char* name, Ours& ours, Peer& peer) {
    constexpr int Rounds = 5;
    std::vector<double> ourTimes, peerTimes;
    for (int round = 0; round < Rounds; round++) {
        // Removing the previous file stays outside the timing. Both sides alternate, so a slow
        // spell of the machine tends to touch both.
        ours.Close();
        ourTimes.push_back(bench::Seconds([&] { ours.Load(); }));
        peer.Close();
        peerTimes.push_back(bench::Seconds([&] { peer.Load(); }));
    }
    bench::Print(name, bench::Median(ourTimes), bench::Median(peerTimes));
}

}  // namespace

int main() {
    // All keep their memory from round to round: LMDB would be slowed twentyfold by giving it back and asking anew.
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    mallopt(M_MMAP_THRESHOLD, INT_MAX);
    // mkdtemp replaces the six X in place, so they must stand at the end of a writable string.
    std::string folder = platform::TemporaryFolder() + "/bench-datafile-XXXXXX";
    Require(mkdtemp(folder.data()) != nullptr, "making a folder");
    {
        // Declared first and so destroyed last: the gate and the files outlive the stores that use
        // them.
        const Unhurried gate;
        const Workload files;
        Ours ours(files, folder + "/ours.dat");
        Sqlite sqlite(files, folder + "/sqlite.db");
        Lmdb lmdb(files, folder + "/lmdb.db");
        CompareLoads("bulk load, SQLite", ours, sqlite);
        CompareLoads("bulk load, LMDB", ours, lmdb);
        sync();  // what is still on its way to the disk would slow whoever comes first
        // Load left our file closed, while the two peers are still open from their last round.
        ours.Open(DatMayGrow);
        bench::Compare(
            "random reads, SQLite", [&] { ours.Read(); }, [&] { sqlite.Read(); });
        bench::Compare(
            "random reads, LMDB", [&] { ours.Read(); }, [&] { lmdb.Read(); });
        bench::Compare(
            "single changes, SQLite", [&] { ours.Change(); }, [&] { sqlite.Change(); }, 3);
    }
    // The stores were closed at the end of the block, before their folder goes.
    std::filesystem::remove_all(folder);
}
