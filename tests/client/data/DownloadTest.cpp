// Data that a server brings while the game runs.

#include <deque>
#include <gmock/gmock.h>
#include <zlib.h>

#include "client/data/ClientDatabase.h"
#include "client/data/DIDMapper.h"
#include "client/data/DataErrorReporter.h"
#include "core/GameClock.h"
#include "tests/client/data/DataFolder.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using Bytes = std::vector<uint8_t>;

// The upper 32 bits of a file-set id are its type and the lower 32 its number. The 7 in Cells is
// the same one that the 0x10037 message and OpenCellDat are given further down.
constexpr uint64_t Main = uint64_t{1} << 32, Cells = uint64_t{2} << 32 | 7;
constexpr uint32_t Word = 0;

// The type of an argument decides how many bytes it takes, which is why plain numbers carry a u
// and Main is a uint64_t. The buffer is the room for one message, and it is cut to where the
// cursor stopped.
template <class... Fields>
Bytes Pack(Fields... fields) {
    Bytes bytes(100'000);
    PackCursor cursor = PackCursor::ToPack(bytes);
    PackFields(cursor, fields...);
    bytes.resize(static_cast<size_t>(cursor.Position()));
    return bytes;
}
Bytes Join(Bytes head, const Bytes& tail) {
    head.insert(head.end(), tail.begin(), tail.end());
    return head;
}
// As they are, or packed.
Bytes File(uint64_t fileSetId, uint32_t type, DataID id, const Bytes& data, bool isPacked = false) {
    const auto size = static_cast<uint32_t>(data.size());
    // A last word of 0 stands for data that are not packed, and the length counts four bytes more
    // than the data: three bytes are sent as 7, the number that the observer hears.
    if (!isPacked) return Join(Pack(0x10035u, fileSetId, type, id, size + 4, 0u), data);
    Bytes packed(compressBound(size));
    // Goes in as the room there is and comes back as the bytes used, so the vector has to be cut
    // to it afterwards.
    uLongf packedSize = packed.size();
    compress(packed.data(), &packedSize, data.data(), size);
    packed.resize(packedSize);
    // Here the length is that of the packed bytes alone, and the last word tells the size before
    // packing.
    return Join(Pack(0x10035u, fileSetId, type, id, static_cast<uint32_t>(packedSize), size), packed);
}

// Plays the other end of the connection: a test puts messages into says, and what the client sends
// gathers in heard, in order.
class Server final : public DataServer {
public:
    bool IsConnected() const override { return isConnected; }
    bool Send(Bytes message) override {
        if (isConnected) heard.push_back(std::move(message));
        return isConnected;
    }
    bool TakeNext(std::span<const uint8_t>& message) override {
        // Looks at the queue alone, so messages queued before a connection is lost can still be
        // taken.
        if (says.empty()) return false;
        // The span points into current, so the bytes last until the next message is taken. They
        // are moved out first because pop_front destroys the element.
        current = std::move(says.front());
        says.pop_front();
        message = current;
        return true;
    }

    bool isConnected = true;
    std::deque<Bytes> says;
    std::vector<Bytes> heard;

private:
    Bytes current;
};

class Progress final : public DownloadObserver {
public:
    void OnNotify(DownloadStep step, uint32_t value) override { steps.emplace_back(step, value); }
    std::vector<std::pair<DownloadStep, uint32_t>> steps;
};

class Answer final : public RequestCallback {
public:
    void OnComplete(uint32_t, RequestStatus result, uint32_t) override { status = result; }
    // Keeps this value until OnComplete is called, which tells a request that still waits from one
    // that failed.
    RequestStatus status = RequestStatus::Pending;
};

class Download : public DataFolder {
protected:
    void SetUp() override {
        DataFolder::SetUp();
        GameClock::Init();
        // The downloads start from history 1 and these two surfaces. The first test's list deletes
        // 0x41000001 and brings a new 0x41000002.
        Make("vantor.dat", 1, 0, [](DatFile& file) {
            for (const DataID id : {0x41000001u, 0x41000002u})
                ASSERT_TRUE(file.WriteFile(id, Bytes(9)));
            DatFileHistory history;
            history.Add(1);
            ASSERT_TRUE(file.WriteHistory(history));
        });
    }
    std::unique_ptr<ClientDatabase> Open(bool isReadOnly = false) {
        auto database = std::make_unique<ClientDatabase>();
        EXPECT_TRUE(database->OpenDatFiles("vantor.dat", isReadOnly));
        database->Download().SetServer(&server);
        return database;
    }
    // All that can be done now.
    static void Settle(ClientDatabase& database) {
        // The tests count on three rounds to take in everything queued and what follows from it,
        // such as new requests after damaged files.
        for (int i = 0; i < 3; i++)
            database.Service(true);
    }

    Server server;
};

// Runs a whole download: the announcement, files that come before the list, the list, the last
// file and the end. Then the files are opened again to see that the disk holds the same.
TEST_F(Download, EndsWhenAllChangesLieInTheFiles) {
    auto database = Open();
    Progress progress;
    database->Download().AddObserver(progress);
    server.says = {Pack(0x10037u, 7u, Word)};
    Settle(*database);
    // The answer names two file sets with their histories: Main has one value, 1, and Cells has
    // none.
    EXPECT_THAT(server.heard, ElementsAre(Pack(0x10038u, 0u, 2u, Main, 1u, 1u, Cells, 0u)));

    // A block of land that the list makes anew has come already, and so has a surface.
    constexpr DataID Block = 0x1234FFFF, Cell = 0x12340100, Other = 0x12340101, Surface = 0x41000002;
    const Bytes small{1, 2, 3}, large(5000, 7);
    server.heard.clear();
    // This cell shares 0x1234 with Block, which the list deletes, and the list does not want it,
    // so it must be gone at the end. Cell lies in the same block but is wanted, and stays.
    database->StoreAsync(QualifiedDataID(Other, data_type::WorldCell), {3, std::make_unique<uint8_t[]>(3)});
    server.says = {Pack(0x10039u, 9000u), File(Cells, data_type::WorldCell, Cell, small),
                   File(Main, data_type::Surface, Surface, large, true)};
    Settle(*database);
    struct Change {
        uint64_t file;
        uint32_t iteration;
        std::vector<DataID> wanted, deleted;
    };
    Bytes list = Pack(0x1003Au, 9000u, 5u);
    // The five changes hold the odd cases: a surface wanted twice in one change, 0x41000003 wanted
    // by two changes, a change with nothing to do, and a file set, 99, that is not open. Only
    // 0x41000003 has yet to come.
    for (const Change& each :
         {Change{Main, 5, {Surface, 0x41000003, Surface}, {0x41000001}}, Change{Main, 6, {0x41000003}, {}},
          Change{Main, 7, {}, {}}, Change{Cells, 2, {Cell}, {Block}}, Change{99, 3, {1}, {2}}})
        list = Join(list, Pack(each.file, each.iteration, each.wanted, each.deleted));
    server.says = {list};
    Settle(*database);
    EXPECT_TRUE(server.heard.empty()) << "one is missing";
    // Iteration 7 wants nothing and is entered at once, while 5 and 6 both wait for 0x41000003. A
    // history may therefore have gaps, and its highest value does not prove that the earlier ones
    // are done.
    EXPECT_EQ(database->FindFile(Main)->history.Values(), (std::vector<int32_t>{1, 7}));

    server.says = {File(Main, data_type::Surface, 0x41000003, small)};
    Settle(*database);
    EXPECT_THAT(server.heard, ElementsAre(Pack(0x1003Bu)));
    server.says = {Pack(0x1003Bu)};
    Settle(*database);
    using enum DownloadStep;
    // The packed size is up to zlib, so it is taken from the third step. With too few steps it
    // becomes 0, and the comparison below fails instead of reading past the end.
    const uint32_t packed = progress.steps.size() > 2 ? progress.steps[2].second : 0;
    EXPECT_THAT(progress.steps, ElementsAre(std::pair(Announced, 9000u), std::pair(FileReceived, 7u),
                                            std::pair(FileReceived, packed), std::pair(Remaining, 9000 - 7 - packed),
                                            std::pair(FileReceived, 7u), std::pair(Finished, 0u)));

    // The old database must go before the new one is opened. The assignment alone would open first
    // and drop the old one afterwards, while its files are still held for writing.
    database.reset();
    database = Open(true);
    // OpenDatFiles does not open a cell file, so it is asked for by its number.
    ASSERT_TRUE(database->OpenCellDat(7));
    LockedDatFile& main = *database->FindFile(Main);
    EXPECT_EQ(main.history.Values(), (std::vector<int32_t>{1, 5, 6, 7}));
    EXPECT_THAT(main.GetFileIds(), ElementsAre(Surface, 0x41000003, DatFile::HistoryId));
    DatFileBuffer stored;
    ASSERT_TRUE(main.ReadFile(Surface, stored));
    // The surface was sent packed but is read back as its 5000 plain bytes.
    EXPECT_EQ(Bytes(stored.Bytes().begin(), stored.Bytes().end()), large);
    EXPECT_THAT(database->FindFile(Cells)->GetFileIds(), ElementsAre(Cell, DatFile::HistoryId));
}

TEST_F(Download, FetchesWhatNoFileHas) {
    auto database = Open();
    QualifiedDataID id(0x28000005);
    Bytes request;
    const auto ask = [&](Answer& answer) {
        // A fresh id for each question keeps an earlier result from answering it. The callers use
        // id and request after the call, so both are captured by reference.
        id.id++;
        request = Pack(0x10034u, id.type, id.id);
        server.heard.clear();
        database->Request(request_kind::Ordinary, id, &answer);
        Settle(*database);
        // One request and no more, although Settle makes several rounds: a waiting request is not
        // sent again.
        EXPECT_THAT(server.heard, ElementsAre(request));
        EXPECT_EQ(answer.status, RequestStatus::Pending);
    };
    Answer damaged, missing, found, lost;
    ask(damaged);
    Bytes file = File(Main, id.type, id.id, Bytes(100), true);
    // The fields before the data take 28 bytes, one of 64 bits and five of 32, so byte 32 lies
    // inside the packed data. The message keeps its form, and the damage shows only on unpacking.
    file[32] ^= 0xFF;
    server.says = {file, file, file};
    Settle(*database);
    // The first request is the one from ask, and the first two damaged files bring one more each.
    // The third ends it.
    EXPECT_THAT(server.heard, ElementsAre(request, request, request)) << "three tries";
    EXPECT_EQ(damaged.status, RequestStatus::Failed);

    ask(missing);
    // The server says that it has no such file, which fails the request without another try.
    server.says = {Pack(0x10036u, id.type, id.id)};
    Settle(*database);
    EXPECT_EQ(missing.status, RequestStatus::Failed);

    ask(found);
    DIDMapper mapper;
    mapper.IDs().Insert(7, 8);
    mapper.SetID(id.id);
    Bytes body(mapper.GetPackSize());
    mapper.Pack(body);
    server.says = {File(Main, id.type, id.id, body)};
    Settle(*database);
    // The mapper itself has arrived and can be fetched, and only the object it refers to is
    // lacking. Incomplete is therefore not a failure.
    EXPECT_EQ(found.status, RequestStatus::Incomplete) << "there is no object 8";
    EXPECT_EQ(FetchData<DIDMapper>(id.id)->MapID(7), 8u);

    ask(lost);
    // The request has already been sent and waits for its answer. Losing the connection must end
    // it, or the caller would wait forever.
    server.isConnected = false;
    Settle(*database);
    EXPECT_EQ(lost.status, RequestStatus::Failed);
}

// One is damaged before the list comes, one while it is fetched, one is empty, and one is not there at all.
TEST_F(Download, EndsWithoutWhatStaysDamaged) {
    auto database = Open();
    const auto damaged = [](DataID id) {
        Bytes file = File(Main, data_type::Surface, id, Bytes(100), true);
        file[32] ^= 0xFF;
        return file;
    };
    // The three differ in when they are given up: early has used its three tries before the list
    // comes, late uses them while the list is worked on, and absent is damaged once and then
    // reported as not there.
    const Bytes early = damaged(0x41000005), late = damaged(0x41000006), absent = damaged(0x41000008);
    server.says = {Pack(0x10037u, 7u, Word), early, early, early};
    Settle(*database);
    Bytes list = Pack(0x1003Au, 9000u, 2u);
    list = Join(list, Pack(Main, 5u, std::vector<DataID>{0x41000005, 0x41000006, 0x41000007, 0x41000008},
                           std::vector<DataID>()));
    server.says = {Join(list, Pack(Main, 6u, std::vector<DataID>{0x41000009}, std::vector<DataID>()))};
    Settle(*database);
    server.heard.clear();
    server.says = {File(Main, data_type::Surface, 0x41000009, Bytes(5)), late,  late, late,
                   File(Main, data_type::Surface, 0x41000007, {}),       absent};
    Settle(*database);
    // One damaged copy of 0x41000008 leaves tries over, so the download must not end yet.
    EXPECT_THAT(server.heard, Not(Contains(Pack(0x1003Bu))));
    server.says = {Pack(0x10036u, data_type::Surface, 0x41000008u)};
    Settle(*database);
    EXPECT_EQ(server.heard.back(), Pack(0x1003Bu));
    // Iteration 5 lacks files and stays out of the history, while 6 has its one file and is
    // entered. The gap is what lets the next download bring 5 again.
    EXPECT_EQ(database->FindFile(Main)->history.Values(), (std::vector<int32_t>{1, 6})) << "the rest comes next time";
}

TEST_F(Download, BearsAnyMessageAndAsksNobodyAboutIt) {
    auto database = Open();
    int asked = 0;
    DataErrorReporter::SetDialog([&](const PString&, bool) { return asked++, ReportAnswer::Ignore; });
    // In this mode an error reported on this thread would reach the dialog above and be counted.
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Dialog));
    // The first two are sound files for an open file set. Among the others are the history's own
    // id, id 0, a size of 0xFFFFFFFF with eight bytes behind it, and a list that wants a file no
    // message brings, so its iteration 9 must not be entered.
    const Bytes messages[] = {File(Main, data_type::Surface, 0x41000005, Bytes(50)),
                              File(Main, data_type::Surface, 0x41000006, Bytes(50), true),
                              File(Cells, data_type::WorldCell, 0x12340100, Bytes(5)),  // not open
                              File(Main, data_type::Surface, DatFile::HistoryId, Bytes(5)),
                              File(Main, data_type::Surface, 0, Bytes(5)),
                              Pack(0x10035u, Main, data_type::Surface, 0x41000007u, 100u, 0xFFFFFFFFu, Main),
                              Pack(0x10036u, 1u, 2u),
                              Pack(0x1003Au, 1u, 1u, Main, 9u, std::vector<DataID>{1}, std::vector<DataID>{~0u})};
    for (const Bytes& message : messages) {
        // Sends each message at every length from nothing to whole, so that it breaks off inside
        // each of its fields.
        for (size_t size = 0; size <= message.size(); size++)
            server.says.emplace_back(message.begin(), message.begin() + static_cast<ptrdiff_t>(size));
    }
    Settle(*database);
    SetThreadReporter(nullptr);
    // The dialog refers to asked, a local variable, so it must be gone before the test returns.
    DataErrorReporter::SetDialog({});
    EXPECT_EQ(asked, 0);
    EXPECT_EQ(database->FindFile(Main)->history.Values(), (std::vector<int32_t>{1}));
    EXPECT_THAT(database->FindFile(Main)->GetFileIds(),
                ElementsAre(0x41000001, 0x41000002, 0x41000005, 0x41000006, DatFile::HistoryId));
}

TEST_F(Download, LeavesAHistoryThatCanBeRead) {
    DatFileHistory history;
    for (uint32_t i = 0; i < DatFileHistory::MostValues; i++)
        history.Add(static_cast<int32_t>(i));
    Make("vantor.dat", 1, 0, [&](DatFile& file) { ASSERT_TRUE(file.WriteHistory(history)); });
    auto database = Open();
    const std::vector<DataID> none;
    // The history already holds 0 to MostValues - 1, and a change without files is entered at
    // once. This value is one more than the most a history may hold.
    server.says = {Pack(0x1003Au, 0u, 1u, Main, DatFileHistory::MostValues, none, none)};
    Settle(*database);
    database.reset();
    // The check is inside Open, which expects the files to open again after the write.
    Open();
}

TEST_F(Download, EndsTheProgramWhenNothingCanBeSaved) {
    // In this style the child process runs the test from its start instead of going on from a
    // fork, so threads of the parent do no harm.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    EXPECT_EXIT(
        {
            auto database = Open(true);
            server.says = {File(Main, data_type::Surface, 0x41000005, Bytes(50))};
            Settle(*database);
        },
        testing::ExitedWithCode(1), "");
}

}  // namespace
