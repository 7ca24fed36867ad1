// The database's own work, over records that lie in memory: requests, what they depend on, caches.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <mutex>
#include <random>

#include "client/data/DataErrorReporter.h"
#include "client/data/DataObjectCache.h"
#include "client/data/Database.h"
#include "client/data/file/DatFile.h"
#include "core/PackFields.h"
#include "platform/Thread.h"
#include "tests/core/FakeTime.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint32_t NodeType = data_type::Cdb;  // of the main file, without a class; unused objects: 32, at most 64
// IDs from here on belong to NodeType, so a bare ID is enough to fetch a Node.
constexpr DataID First = 0x52000000;

// An object that depends on others, and counts what is done to it.
class Node : public DataObject {
public:
    static constexpr uint32_t Type = NodeType;
    // Counts constructions less destructions. Tests compare it with the number of objects that
    // ought to exist, which shows both leaks and early deletion.
    static inline int alive = 0;

    Node() { alive++; }
    ~Node() override { alive--; }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return DataObject::Serialize(cursor) && PackFields(cursor, needs); }
    // Names what has to be loaded along with this object but takes no handles. Holding the others
    // is left to PostLoad.
    void CollectDependencies(uint32_t, QualifiedDataIDSet& out) const override {
        for (const DataID each : needs)
            out.Add(each);
    }
    // Runs when the object is first made ready and again when it comes back from being unused, so
    // it begins by dropping old handles. Without the habit of holding, the list stays empty and
    // the object is ready at once. Otherwise each needed object must exist and be ready itself.
    bool PostLoad() override {
        postLoads++;
        held.clear();
        for (const DataID each : holdsNeeds ? needs : std::vector<DataID>())
            held.push_back(FetchData<Node>(each));
        return std::ranges::all_of(held, [](const auto& each) { return each && each->IsReady(); });
    }
    // Letting go here can make the needed objects unused in turn, while the cache is still busy
    // with this one.
    void OnUnused() override {
        if (letsGoWhenUnused) held.clear();
    }
    void Reset() override { needs.clear(); }

    // While it lives, nodes hold what they need.
    struct Habit {
        explicit Habit(bool letGoWhenUnused) { holdsNeeds = true, letsGoWhenUnused = letGoWhenUnused; }
        // The flags are shared by all nodes. If they were not put back, the nodes of the next test
        // would hold what they need too.
        ~Habit() { holdsNeeds = false, letsGoWhenUnused = true; }
    };

    std::vector<DataID> needs;
    std::vector<RefHandle<Node>> held;
    int postLoads = 0;

private:
    static inline bool holdsNeeds = false, letsGoWhenUnused = true;
};
// Registers the class for its type before any test runs. A type without such an entry cannot be
// loaded, as the Lbo case below shows.
const DataClass nodes(NodeType, NewDataObject<Node>);

// Puts a map in the place of the data files and a set in the place of the server. The loader
// thread calls the overridden functions while the test puts records in, so the lock guards the
// map.
class MemoryDatabase : public Database {
public:
    MemoryDatabase() { CreateTypeCaches(); }
    // Close has to be called here and not left to the base. By the time the base's destructor
    // runs, the map and the overrides that a loader may still use are gone.
    ~MemoryDatabase() override { Close(); }

    // The node that is packed here dies at the end of the call, so it leaves the count of living
    // nodes as it was.
    void Put(DataID id, std::vector<DataID> needs = {}) {
        Node node;
        node.SetID(id);
        node.needs = std::move(needs);
        std::vector<uint8_t> bytes(node.GetPackSize());
        node.Pack(bytes);
        const std::lock_guard guard(lock);
        records[id] = std::move(bytes);
    }
    // Takes no lock, so use it only while no loader thread runs.
    void PutRaw(DataID id, std::vector<uint8_t> bytes) { records[id] = std::move(bytes); }
    bool Has(DataID id) { return HasInFile(QualifiedDataID(id)); }
    // A test decides when the thread begins. What is requested before then waits, so several
    // requests can be lined up first.
    void Start() { StartLoader(); }
    using Database::Close;
    using Database::PauseLoader;
    using Database::ResumeLoader;

    // Until everything that was asked for has been called back.
    void ServiceUntil(const std::function<bool()>& isDone) {
        // Callbacks come from Service, on the calling thread, so waiting without it would never
        // end. Yielding gives the loader time to supply the next result.
        while (!isDone()) {
            Service();
            platform::YieldThread();
        }
    }

    std::set<DataID> onServer;
    int askedServer = 0;

protected:
    bool HasInFile(const QualifiedDataID& id) override {
        const std::lock_guard guard(lock);
        return records.contains(id.id);
    }
    // The bytes are copied under the lock, so a later Put cannot change what is being unpacked.
    bool ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) override {
        const std::lock_guard guard(lock);
        const auto found = records.find(id.id);
        if (found == records.end()) return false;
        out.length = static_cast<uint32_t>(found->second.size());
        out.data = std::make_unique<uint8_t[]>(out.length);
        std::copy(found->second.begin(), found->second.end(), out.data.get());
        return true;
    }
    bool WriteToFile(const QualifiedDataID& id, uint64_t, std::span<const uint8_t> bytes) override {
        const std::lock_guard guard(lock);
        records[id.id].assign(bytes.begin(), bytes.end());
        return true;
    }
    bool RemoveFromFile(const QualifiedDataID& id) override {
        const std::lock_guard guard(lock);
        // Removing a record that is not there counts as a failure.
        return records.erase(id.id) == 1;
    }
    // True promises that the record will come. The request then stays open until the record is
    // stored or marked as missing. Refused questions are counted too.
    bool RequestFromServer(const QualifiedDataID& id) override {
        askedServer++;
        return onServer.contains(id.id);
    }

private:
    std::mutex lock;
    std::map<DataID, std::vector<uint8_t>> records;
};

// OnComplete comes once for a handle, OnObject once for each object the handle asked for.
struct Listener : RequestCallback {
    void OnComplete(uint32_t handle, RequestStatus status, uint32_t userValue) override {
        completed.push_back(userValue);
        lastHandle = handle;
        lastStatus = status;
    }
    void OnObject(const QualifiedDataID&, RequestStatus, uint32_t) override { objects++; }

    std::vector<uint32_t> completed;
    uint32_t lastHandle = 0;
    RequestStatus lastStatus = RequestStatus::Pending;
    int objects = 0;
};

class DatabaseTest : public testing::Test {
protected:
    ~DatabaseTest() override {
        // The test's own handles are gone by now and the database goes here, so a node that still
        // lives is held by somebody who should have let go.
        database.reset();
        EXPECT_EQ(Node::alive, 0) << "somebody still holds an object";
    }

    // The number counts from the start of the test, not from this call.
    void Wait(size_t completions) {
        database->ServiceUntil([&] { return listener.completed.size() >= completions; });
    }
    DataObjectCache& Cache() { return *database->GetTypeCache(NodeType); }

    std::unique_ptr<MemoryDatabase> database = std::make_unique<MemoryDatabase>();
    Listener listener;
};

TEST_F(DatabaseTest, GetsSharesAndForgets) {
    database->Put(First);
    auto object = FetchData<Node>(First);
    ASSERT_TRUE(object);
    EXPECT_EQ(FetchData<Node>(First), object);
    EXPECT_EQ(object->postLoads, 1);
    EXPECT_EQ(object->References(), 2);  // this one, and the cache's

    // Unused it stays, and is made ready again when it comes back.
    Node* const where = object.Get();
    object.Release();
    EXPECT_EQ(Cache().UnusedCount(), 1u);
    object = FetchData<Node>(First);
    EXPECT_EQ(object.Get(), where);
    EXPECT_EQ(object->postLoads, 2);
    EXPECT_EQ(Cache().UnusedCount(), 0u);

    // Counting alone, as a plain pointer's owner does, takes an object back as well.
    object.Release();
    // The plain pointer is still good because the cache keeps the unused object. Share adds a
    // reference, and that alone must take the object off the unused list.
    object = RefHandle<Node>::Share(where);
    // A flush throws out unused objects. Had the object still been listed as unused, it would have
    // gone here.
    database->FlushCaches();
    EXPECT_TRUE(object->IsCached());
}

TEST_F(DatabaseTest, TellsOnceWhyThereIsNothing) {
    database->PutRaw(First + 2, {1, 2, 3});
    const struct {
        QualifiedDataID id;
        const char* line;
    } cases[] = {
        {QualifiedDataID(0), ""},
        {QualifiedDataID(0xFFFFFFFF), "Data object ffffffff cannot be used: the id belongs to no type\n"},
        {QualifiedDataID(1, data_type::Lbo), "Lbo 00000001 cannot be used: its type has no class\n"},
        {QualifiedDataID(First + 1), "Cdb 52000001 cannot be used: no data file has it\n"},
        {QualifiedDataID(First + 2), "Cdb 52000002 cannot be used: its record makes no sense\n"},
    };
    SetThreadReporter(std::make_unique<DataErrorReporter>(ReportMode::Print));
    // Each case is tried twice, by a direct fetch and by a request, yet the line may appear once.
    // ID 0 means no object and is passed over in silence.
    for (const auto& [id, line] : cases) {
        testing::internal::CaptureStdout();
        EXPECT_FALSE(GetDataObject(id));
        database->Request(request_kind::Ordinary, id, &listener);
        // No loader thread was started, so this pair has the request worked off here, while the
        // output is still captured.
        database->PauseLoader();
        database->ResumeLoader();
        EXPECT_EQ(testing::internal::GetCapturedStdout(), line);
    }
    SetThreadReporter(nullptr);
}

// Takes its time over each object.
struct SlowListener : Listener {
    explicit SlowListener(FakeTime& clock) : time(clock) {}
    void OnComplete(uint32_t handle, RequestStatus status, uint32_t userValue) override {
        Listener::OnComplete(handle, status, userValue);
        // Each callback moves the clock on by 1, so the number of callbacks in one Service shows
        // how much time it allows itself.
        time.Pass(1);
    }
    FakeTime& time;
};

TEST_F(DatabaseTest, TakesMoreTimeWhileThePlayerWaits) {
    FakeTime time;
    SlowListener slow(time);
    for (DataID id = First; id < First + 200; id++) {
        database->Put(id);
        database->Request(request_kind::Ordinary, QualifiedDataID(id), &slow);
    }
    database->Service();
    // After two callbacks the clock has moved by 2 and the call stops. The 200 requests are enough
    // that neither call runs out of work.
    EXPECT_EQ(slow.completed.size(), 2u);
    database->Service(true);
    EXPECT_GE(slow.completed.size(), 2u + 25);
    EXPECT_LT(slow.completed.size(), 2u + 30);
}

TEST_F(DatabaseTest, KeepsNoMoreUnusedObjectsThanTheHardLimit) {
    for (DataID id = First; id < First + 70; id++) {
        database->Put(id);
        FetchData<Node>(id);
    }
    EXPECT_EQ(Cache().UnusedCount(), 64u);
    EXPECT_EQ(Node::alive, 64);
    // Of 70 objects 64 may stay, so the six oldest, First to First + 5, are gone and First + 6 is
    // the oldest left.
    EXPECT_FALSE(database->GetCachedObject(QualifiedDataID(First + 5))) << "the oldest went first";
    EXPECT_TRUE(database->GetCachedObject(QualifiedDataID(First + 6)));
    for (const uint32_t left : {64, 63, 62}) {
        database->Service();
        EXPECT_EQ(Cache().UnusedCount(), left) << "above the soft limit one goes each frame, after a while";
        // The first Service removes nothing, as no object has been unused for long. Each jump of
        // 31 lets the next call remove one, from 64 to 63 to 62.
        GameClock::AdvanceTo(GameClock::GameTime() + 31);
    }

    const auto used = FetchData<Node>(First + 69);
    // Switching caching off throws out the unused objects but leaves the one in use. What is
    // fetched from then on does not enter the cache, so the count stays at 1.
    database->SetCachingEnabled(false);
    EXPECT_EQ(Cache().Count(), 1u);
    FetchData<Node>(First);
    EXPECT_EQ(Cache().Count(), 1u);
}

TEST_F(DatabaseTest, ReloadsUnderItsUsers) {
    database->Put(First, {1});
    const auto object = FetchData<Node>(First);
    database->Put(First, {1, 2});
    // The new record is read into the same object, so handles taken earlier see the new contents.
    EXPECT_TRUE(object->Reload());
    EXPECT_THAT(object->needs, ElementsAre(1, 2));

    // What cannot be read any more leaves the cache, but not its users.
    database->PutRaw(First, {1});
    EXPECT_FALSE(object->Reload());
    EXPECT_FALSE(object->IsCached());
    // The cache has given up its reference; the test's own is left.
    EXPECT_EQ(object->References(), 1);
}

// More than the cache keeps unused. They are let go when their holder becomes unused, or only when it is deleted, which
// at the latest the cache's end brings; the holder stands first in its table.
TEST_F(DatabaseTest, ObjectsMayHoldManyOthers) {
    constexpr DataID Holder = First + 18;
    std::vector<DataID> needs;
    for (DataID id = First + 20; id < First + 120; id++) {
        database->Put(id);
        needs.push_back(id);
    }
    database->Put(Holder, needs);
    for (const bool letsGo : {true, false}) {
        const Node::Habit habit(letsGo);
        FetchData<Node>(Holder);
        // The handle from the fetch is dropped at once, so the holder becomes unused. If it lets
        // go, its 100 objects join it and the hard limit cuts 101 down to 64. If not, they are
        // still in use and the holder is the one unused object.
        EXPECT_EQ(Cache().UnusedCount(), letsGo ? 64u : 1u);
        if (letsGo) database->FlushCaches();
        // Here the cache's end has to delete the holder and with it the last handles to the
        // others. The database is gone after that, so this has to be the last round.
        if (!letsGo) database.reset();
    }
}

TEST_F(DatabaseTest, WhatLeadsBackToItselfIsNotReady) {
    database->Put(First, {First + 1});
    database->Put(First + 1, {First});
    const Node::Habit habit(true);
    // Making First ready fetches First + 1, which fetches First again. First is still in the
    // middle of its PostLoad and not ready, so First + 1 is not ready and neither is First.
    const auto object = FetchData<Node>(First);
    ASSERT_TRUE(object);
    EXPECT_FALSE(object->IsReady());
    // FetchData hands out the object even so; FetchReadyData refuses it.
    EXPECT_FALSE(FetchReadyData<Node>(First));
    EXPECT_FALSE(database->GetCachedObject(QualifiedDataID(First)));
}

TEST_F(DatabaseTest, LoadsWithAllThatIsNeeded) {
    // A chain of many levels, two objects that need one another, and one that is missing.
    constexpr DataID Levels = 5000;
    // Each level needs itself and the next one. An object that waited for itself would never be
    // complete.
    for (DataID level = 0; level < Levels; level++)
        database->Put(First + level, {First + level, First + level + 1});
    database->Put(First + Levels);
    database->Put(First + 0x10000, {First + 0x10001});
    database->Put(First + 0x10001, {First + 0x10000});
    database->Put(First + 0x20000, {First + 0x20001});
    database->Start();

    const uint32_t chain = database->Request(request_kind::Ordinary, QualifiedDataID(First), &listener, 1);
    Wait(1);
    EXPECT_EQ(listener.lastStatus, RequestStatus::Loaded);
    // The 5000 levels and the last object, which needs nothing.
    EXPECT_EQ(Node::alive, static_cast<int>(Levels) + 1);

    const uint32_t ring = database->Request(request_kind::Ordinary, QualifiedDataID(First + 0x10000), &listener, 2);
    Wait(2);
    // Two objects that need each other do load. Nodes hold nothing in this test, so readiness does
    // not depend on the ring, unlike in the test before.
    EXPECT_EQ(listener.lastStatus, RequestStatus::Loaded);

    const uint32_t broken = database->Request(request_kind::Ordinary, QualifiedDataID(First + 0x20000), &listener, 3);
    Wait(3);
    // The object asked for is there, but First + 0x20001, which it needs, has no record.
    EXPECT_EQ(listener.lastStatus, RequestStatus::Incomplete);
    EXPECT_EQ(listener.lastHandle, broken);

    // What was never fetched goes with its handle.
    for (const uint32_t handle : {chain, ring, broken})
        database->CancelHandle(handle);
    EXPECT_EQ(Node::alive, 0);
}

TEST_F(DatabaseTest, RequestsForOneObjectAreOne) {
    database->Put(First);
    QualifiedDataIDSet ids;
    ids.Add(First);
    ids.Add(First + 1);  // missing
    const uint32_t first = database->RequestSet(request_kind::Ordinary, ids, &listener, 1);
    const uint32_t second = database->Request(request_kind::Ordinary, QualifiedDataID(First), &listener, 2);
    const uint32_t cancelled = database->Request(request_kind::Ordinary, QualifiedDataID(First), &listener, 3);
    // Without a callback there is no handle to cancel, and 0 says so.
    EXPECT_EQ(database->Request(request_kind::Ordinary, QualifiedDataID(First)), 0u);
    // Cancelled before the loader starts, so user value 3 is never called back and two completions
    // are all there are.
    database->CancelHandle(cancelled);
    database->Start();
    Wait(2);
    EXPECT_THAT(listener.completed, testing::UnorderedElementsAre(1, 2));
    // The first handle asked for two objects and the second for one. The missing object is
    // reported as well.
    EXPECT_EQ(listener.objects, 3);
    // Four requests named First, and one node was made.
    EXPECT_EQ(Node::alive, 1);

    database->CancelHandle(first);
    const auto object = FetchData<Node>(First);
    EXPECT_TRUE(object->IsCached()) << "the second handle still held it";
    database->CancelHandle(second);

    // Asked for again, it is there at once; the callback comes with the next service.
    database->Request(request_kind::Ordinary, QualifiedDataID(First), &listener, 4);
    // A request never calls back from within itself, even when the object is there. Callers can
    // store the handle before they hear of it.
    EXPECT_EQ(listener.completed.size(), 2u);
    database->Service();
    EXPECT_EQ(listener.completed.back(), 4u);

    // Even ID 0 gets a handle, and its failure comes through the callback like any other result.
    EXPECT_NE(database->Request(request_kind::Ordinary, QualifiedDataID(0), &listener, 5), 0u);
    database->Service();
    EXPECT_EQ(listener.completed.back(), 5u);
    EXPECT_EQ(listener.lastStatus, RequestStatus::Failed);
}

// Without a callback an object waits for whoever fetches it, and for nobody after that.
TEST_F(DatabaseTest, MayBeAskedToLoadAheadOfTime) {
    database->Put(First);
    for (const bool isCached : {false, true}) {
        // In the second round the object is still in the cache, unused since the first. The
        // request has to take it from there instead of loading another.
        EXPECT_EQ(Cache().Count(), isCached ? 1u : 0u);
        database->Request(request_kind::Ordinary, QualifiedDataID(First));
        database->PauseLoader();  // there is no thread yet
        database->ResumeLoader();
        EXPECT_EQ(Node::alive, 1);
        FetchData<Node>(First);
        // The fetch used up the request, so dropping the handle makes the object unused. If the
        // request still held it, the count would be 0.
        EXPECT_EQ(Cache().UnusedCount(), 1u);
    }
}

TEST_F(DatabaseTest, WaitsForTheServer) {
    database->onServer = {First, First + 1};
    database->Start();
    database->Request(request_kind::Ordinary, QualifiedDataID(First), &listener, 1);
    database->Request(request_kind::Ordinary, QualifiedDataID(First + 1), &listener, 2);
    database->PauseLoader();  // both have come back without a file
    database->ResumeLoader();
    database->Service();
    EXPECT_THAT(listener.completed, IsEmpty());

    Node node;
    node.SetID(First);
    DatFileBuffer bytes{node.GetPackSize(), std::make_unique<uint8_t[]>(node.GetPackSize())};
    node.Pack({bytes.data.get(), bytes.length});
    // Storing the record also completes the request that was waiting for it.
    database->StoreAsync(QualifiedDataID(First), std::move(bytes));
    Wait(1);
    EXPECT_EQ(listener.lastStatus, RequestStatus::Loaded);
    EXPECT_TRUE(database->Has(First));
    // A record has arrived in the meantime, so the mark must not turn the object into a missing
    // one.
    database->MarkMissing(QualifiedDataID(First));  // which is not true any more
    database->MarkMissing(QualifiedDataID(First + 1));
    Wait(2);
    EXPECT_EQ(listener.lastStatus, RequestStatus::Failed);

    // A load that nobody waits for is forgotten; whoever comes later asks anew.
    database->onServer = {First + 2};
    // Two questions went to the server above. Each round cancels its handle, so the next request
    // has to ask again: 3, then 4.
    for (const int asked : {3, 4}) {
        const uint32_t handle = database->Request(request_kind::Ordinary, QualifiedDataID(First + 2), &listener);
        database->PauseLoader();
        database->ResumeLoader();
        EXPECT_EQ(database->askedServer, asked);
        database->CancelHandle(handle);
    }
}

TEST_F(DatabaseTest, StoresAreWrittenBeforeTheEnd) {
    QualifiedDataIDSet removed;
    for (DataID id = First; id < First + 3000; id++) {
        // A third of the IDs has a record and loses it, a third is stored, and a third is
        // requested without having a record.
        if (id % 3 == 0) database->Put(id);
        if (id % 3 == 0) removed.Add(id);
        if (id % 3 == 1) database->StoreAsync(QualifiedDataID(id), {4, std::make_unique<uint8_t[]>(4)});
        if (id % 3 == 2) database->Request(request_kind::Ordinary, QualifiedDataID(id), &listener);
    }
    database->RemoveAsync(removed);
    database->Start();
    // Close comes right after the start, with thousands of jobs still waiting. Stores and removals
    // must be carried out, but requests end without a callback.
    database->Close();
    for (DataID id = First; id < First + 3000; id++)
        ASSERT_EQ(database->Has(id), id % 3 == 1) << id;
    EXPECT_EQ(listener.objects, 0) << "who asked may be gone by now";
}

// Users of the database who ask, fetch, drop and cancel in whatever order, also from within their callbacks.
class Crowd : public RequestCallback {
public:
    // The first 4000 IDs have records. The next 20 are known to the server alone and stay open
    // until they are marked as missing.
    static constexpr DataID Present = 4000, Missing = 20;

    explicit Crowd(MemoryDatabase& database) : database(database) {}

    void Act() {
        const DataID id = AnyId();
        switch (random() % 8) {
            case 0:
            case 1:
            case 2: Ask(); break;
            case 3: database.Request(request_kind::Ordinary, QualifiedDataID(id)); break;
            case 4: used.push_back(FetchData<Node>(id)); break;
            case 5:
                // The chosen handle changes places with the last and is dropped, so objects are
                // let go in an order unrelated to that of the fetches.
                if (!used.empty()) std::swap(used[random() % used.size()], used.back()), used.pop_back();
                break;
            case 6:
                // The random number is smaller than the largest handle, so lower_bound always
                // finds an entry. With handles 3 and 7 it lies between 0 and 6: up to 3 picks the
                // first, above that the second.
                if (!handles.empty()) Cancel(handles.lower_bound(random() % handles.rbegin()->first));
                break;
            // For an ID that has a record the mark has no effect. For one of the 20 others it ends
            // the waiting.
            case 7: database.MarkMissing(QualifiedDataID(id)); break;
        }
    }
    void Leave() {
        // A handle stays in the map after its callback, so this also cancels those that are
        // complete and still hold their objects.
        while (!handles.empty())
            Cancel(handles.begin());
        used.clear();
    }
    bool IsWaiting() const { return !waiting.empty(); }

    void OnComplete(uint32_t handle, RequestStatus, uint32_t user) override {
        // The user value is taken out by the callback or by Cancel, whichever comes first. A
        // second callback, or one after cancelling, finds nothing to erase.
        EXPECT_EQ(waiting.erase(user), 1u) << "called back twice, or though it was cancelled";
        // In half of the cases the handle is cancelled while the database is still calling back
        // for it.
        if (random() % 2) Cancel(handles.find(handle));
        Act();
    }
    void OnObject(const QualifiedDataID&, RequestStatus, uint32_t) override {
        if (random() % 16 == 0) Act();
    }

private:
    DataID AnyId() { return First + random() % (Present + Missing); }
    void Ask() {
        QualifiedDataIDSet ids;
        for (uint32_t count = 1 + random() % 5; count > 0; count--)
            ids.Add(AnyId());
        const uint32_t user = nextUser++;
        waiting.insert(user);
        // The handle enters the map after RequestSet has returned. A callback from within
        // RequestSet would not find its handle there.
        handles.emplace(database.RequestSet(request_kind::Ordinary, ids, this, user), user);
    }
    void Cancel(std::map<uint32_t, uint32_t>::iterator entry) {
        // The pair is copied, because erasing the entry ends its life and both numbers are still
        // needed.
        const auto [handle, user] = *entry;
        handles.erase(entry);
        waiting.erase(user);
        database.CancelHandle(handle);
    }

    MemoryDatabase& database;
    // The fixed seed gives the same draws in each run, though the loader thread's timing can still
    // change what they lead to.
    std::mt19937 random{11};
    uint32_t nextUser = 0;
    std::set<uint32_t> waiting;            // user values that are still to be called back
    std::map<uint32_t, uint32_t> handles;  // and their user values
    std::vector<RefHandle<Node>> used;
};

// All handles that live are called back once, and nothing is left in the end.
TEST_F(DatabaseTest, HoldsUnderEverythingAtOnce) {
    std::mt19937 random(11);
    const auto forAll = [](DataID first, DataID count, auto&& work) {
        for (DataID id = first; id < first + count; id++)
            work(id);
    };
    forAll(First, Crowd::Present, [&](DataID id) {
        // Up to three needs are drawn from present and missing IDs alike, so rings, objects that
        // need themselves and incomplete ones can all occur.
        std::vector<DataID> needs(random() % 4);
        for (DataID& each : needs)
            each = First + random() % (Crowd::Present + Crowd::Missing);
        database->Put(id, needs);
    });
    forAll(First + Crowd::Present, Crowd::Missing, [&](DataID id) { database->onServer.insert(id); });
    database->Start();

    Crowd crowd(*database);
    for (int i = 0; i < 6000; i++) {
        crowd.Act();
        // One Service for eight actions lets requests, cancellations and finished loads pile up
        // between the calls.
        if (i % 8 == 0) database->Service();
    }
    database->ServiceUntil([&] {
        // The marks are repeated on every turn, because a load may reach the server and begin to
        // wait after an earlier mark has passed.
        forAll(First + Crowd::Present, Crowd::Missing, [&](DataID id) { database->MarkMissing(QualifiedDataID(id)); });
        return !crowd.IsWaiting();
    });
    crowd.Leave();
    database->PauseLoader();
    database->ResumeLoader();
    // Fetching takes over the objects that still wait for somebody and drops them at once. They
    // are unused then, and the flush can remove them.
    forAll(First, Crowd::Present, [](DataID id) { FetchData<Node>(id); });  // what was asked for without a callback
    database->FlushCaches();
    EXPECT_EQ(Node::alive, 0);
}

}  // namespace
