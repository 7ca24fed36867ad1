/*
 * Hands out data objects by id and keeps them in one cache per type. A fetch that the cache cannot
 * answer at once goes through BringIntoUse, which takes the object from the cache, a finished
 * background load or the file and then makes it ready, which may fetch further objects in the same
 * way. A derived class supplies the files: it creates the caches and starts the loader before use,
 * and calls Close at the end. Background work is passed on to the loader.
 */
#include "client/data/Database.h"

#include <algorithm>

#include "client/data/DIDMapper.h"
#include "client/data/DataErrorReporter.h"
#include "client/data/DataLoader.h"
#include "client/data/DataNames.h"
#include "core/GameClock.h"

namespace {

// Nobody who watches dependencies cares for these.
bool IsReported(uint32_t type) {
    switch (type) {
        case data_type::RgnData:
        case data_type::SodData:
        case data_type::ScdData:
        case data_type::TrdData:
        case data_type::SfdData:
        case data_type::EndData:
        case data_type::SkdData:
        case data_type::PrdData:
        case data_type::WtdData:
        case data_type::FgdData:
        case data_type::BmdData:
        case data_type::DydData:
        case data_type::Qualities:
        case data_type::WeenieFilterTable:
        case data_type::Cdb:
        case data_type::EnumMapper:
        case data_type::DIDMapper:
        case data_type::ScriptClassData:
        case data_type::FmtDataType:
        case data_type::PropertyDescriptorTable:
        case data_type::DataIDNameDirectory:
        case data_type::ScriptLibraryData:
        case data_type::PlacesTable:
        case data_type::DBCategories: return false;
        default: return GetDataTypeInfo(type).file != DataFileKind::Cell;
    }
}

}  // namespace

RefHandle<DataObject> MapAndGetDataObject(uint32_t key, uint32_t map, uint32_t type) {
    const DataID id = MapDataID(key, map);
    return id ? GetDataObject(QualifiedDataID(id, type)) : RefHandle<DataObject>();
}

DataID MapDataID(uint32_t key, uint32_t map) {
    return GetDatabase() ? GetDatabase()->MapDataID(key, map) : 0;
}

bool DatabaseIsRuntime() {
    return GetDatabase() && GetDatabase()->isRuntime;
}

bool DatabaseIsDatFile() {
    return GetDatabase();
}

// Starts no thread and makes no caches: the file operations are pure virtual here, so the loader
// may run only once the derived class exists. The loader is declared last, so the other members
// are there before it and go after it.
Database::Database(bool isForGame) : isRuntime(isForGame), loader(std::make_unique<DataLoader>(*this)) {
    current = this;
}

Database::~Database() {
    // A database made later may have taken this place already and must keep it.
    if (current == this) current = nullptr;
}

void Database::CreateTypeCaches() {
    for (const DataTypeInfo& type : AllDataTypes()) {
        const DataClass::Create create = DataClass::Find(type.type);
        // A type without a class leaves its place null, which GetTypeCache passes on. The index is
        // not checked here, so types with a class have to lie from First up to, but not including,
        // End.
        if (create) caches[type.type - data_type::First] = std::make_unique<DataObjectCache>(type.type, create);
    }
}

RefHandle<DataObject> GetDataObject(const QualifiedDataID& id) {
    return GetDatabase() ? GetDatabase()->Get(request_kind::Ordinary, id) : RefHandle<DataObject>();
}

// While an object is made ready it fetches others. One that thereby leads back to itself gets nothing there.
RefHandle<DataObject> Database::BringIntoUse(uint32_t requestKind, const QualifiedDataID& id, DataObjectCache* cache) {
    if (id.id == 0) return {};
    if (!cache) return ReportUnknown(id), RefHandle<DataObject>();
    constexpr size_t DeepestNesting = 64;
    // The list is the path of fetches under way. If A needs B and B needs A, it holds A and B when
    // A is asked for again, and the answer is null. With 64 objects on it, a 65th is refused as
    // well, which bounds the recursion.
    if (comingIntoUse.size() >= DeepestNesting || std::ranges::count(comingIntoUse, id) != 0) return {};
    // No return may come between this and pop_back: an id left here would be refused from then on
    // and use up one of the 64 places.
    comingIntoUse.push_back(id);
    RefHandle<DataObject> object = RefHandle<DataObject>::Adopt(cache->Find(id.id));
    if (!object) object = LoadNow(id, *cache);
    // A failure is told but does not make the answer null. Whoever needs a ready object has to ask
    // IsReady, as GetCachedObject does.
    if (object && requestKind != request_kind::WithoutPostLoad && !DataObjectCache::EnsurePostLoaded(*object)) {
        Report(id, "it lacks something that it needs");
    }
    comingIntoUse.pop_back();
    loader->OnFetched(id);
    return object;
}

RefHandle<DataObject> Database::GetCachedObject(const QualifiedDataID& id) {
    DataObjectCache* const cache = GetTypeCache(id.type);
    // Keeps this id from being read from a file. Making the object ready may still fetch others
    // that it needs.
    if (!cache || !cache->Contains(id.id)) return {};
    RefHandle<DataObject> object = Get(request_kind::Ordinary, id);
    if (object && !object->IsReady()) object.Release();
    return object;
}

bool Database::AllExist(const QualifiedDataIDSet& ids) {
    // Asks the files, not the caches, so an object known through Keep alone does not count. An
    // empty set gives true.
    return std::all_of(ids.begin(), ids.end(), [this](const QualifiedDataID& each) { return Exists(each); });
}

// From a request that has loaded it, or from the file.
RefHandle<DataObject> Database::LoadNow(const QualifiedDataID& id, DataObjectCache& cache) {
    RefHandle<DataObject> object = loader->FindLoaded(id);
    if (!object) {
        DatFileBuffer bytes;
        if (ReadOrReport(id, bytes)) object = MakeObject(id, cache, bytes);
    }
    // Comes before Add, so that an object that could not be finished is never found in the cache.
    if (!object || !object->FinishLoad()) return {};
    cache.Add(*object);
    return object;
}

bool Database::ReadOrReport(const QualifiedDataID& id, DatFileBuffer& out) {
    if (ReadFromFile(id, out)) return true;
    HasInFile(id) ? ReportUnreadable(id) : ReportAbsent(id);
    return false;
}

// Null when the bytes are no such object.
RefHandle<DataObject> Database::MakeObject(const QualifiedDataID& id, DataObjectCache& cache,
                                           const DatFileBuffer& bytes) {
    RefHandle<DataObject> object = RefHandle<DataObject>::Adopt(cache.CreateForLoad());
    if (object && !UnPack(id, *object, bytes)) object.Release();
    return object;
}

// The object keeps the id by which it is known, whatever its record says.
bool Database::UnPack(const QualifiedDataID& id, DataObject& object, const DatFileBuffer& bytes) {
    const bool isGood = object.PackObj::UnPack(bytes.Bytes());
    // Has to follow the unpacking, which may set the id found in the record.
    object.SetID(id.id);
    if (!isGood) Report(id, "its record makes no sense");
    return isGood;
}

void Database::ReportUnknown(const QualifiedDataID& id) {
    Report(id, id.type ? "its type has no class" : "the id belongs to no type");
}

// The server fills the cell file while the player walks: what is missing there is no fault.
void Database::ReportAbsent(const QualifiedDataID& id) {
    if (GetDataTypeInfo(id.type).file != DataFileKind::Cell) Report(id, "no data file has it");
}

void Database::Report(const QualifiedDataID& id, const char* reason) {
    constexpr size_t MostReports = 1000;
    DataErrorReporter* const reporter = GetThreadReporter();
    // The reporter is tested first, so an id is not used up while nobody listens. An id is told
    // with its first reason alone, and after 1000 ids there is silence. Noting it before the name
    // is looked up also ends a report on the same id from within that lookup.
    if (!reporter || reported.size() >= MostReports || !reported.insert(id).second) return;
    const PString name = GetDataIDNameOfType(id.id, id.type);
    PString line;
    line.Format("%s %08x", id.type ? GetDataTypeInfo(id.type).name : "Data object", id.id);
    if (!name.IsEmpty()) line.AppendFormat(" (%s)", name);
    line.AppendFormat(" cannot be used: %s", reason);
    reporter->Log(line);
}

bool Database::Reload(const QualifiedDataID& id) {
    DataObjectCache* const cache = GetTypeCache(id.type);
    const RefHandle<DataObject> object = RefHandle<DataObject>::Adopt(cache ? cache->Find(id.id) : nullptr);
    if (!object) return false;
    // The same object is filled again in place, so those who hold it see the new contents without
    // fetching it.
    DataObjectCache::Empty(*object);
    DatFileBuffer bytes;
    if (ReadOrReport(id, bytes) && UnPack(id, *object, bytes)) {
        return object->FinishLoad() && DataObjectCache::EnsurePostLoaded(*object);
    }
    cache->Remove(*object);
    loader->ForgetLoaded(id);  // nor does it come from there
    return false;
}

void Database::ReloadAllOfType(uint32_t type) {
    const DataObjectCache* const cache = GetTypeCache(type);
    if (!cache) return;
    // Reload may take an object out of this cache, so Ids must not be a view that changes with it.
    for (const DataID id : cache->Ids())
        Reload(QualifiedDataID(id, type));
}

DataID Database::MapDataID(uint32_t key, uint32_t map) {
    // Two steps: for key 3 in map 7, the root's entry for 7 is the id of the inner mapper, and
    // that one's entry for 3 is the answer.
    const RefHandle<DIDMapper> root = FetchData<DIDMapper>(rootMap);
    const RefHandle<DIDMapper> inner = FetchData<DIDMapper>(root ? root->MapID(map) : 0);
    return inner ? inner->MapID(key) : 0;
}

void Database::Keep(RefHandle<DataObject> object) {
    const DataID id = object->GetID();
    // The object must not be null, and its type must have a cache: neither is checked.
    DataObjectCache& cache = *GetTypeCache(object->GetType());
    if (const auto old = RefHandle<DataObject>::Adopt(cache.Find(id))) cache.Remove(*old);
    cache.Add(*object);
    // This reference holds the object for good. The move comes last because Add still needs the
    // handle.
    kept[id] = std::move(object);
}

void Database::FlushCaches(uint32_t type) {
    for (const auto& cache : caches) {
        if (cache && (type == 0 || cache->Type().type == type)) cache->Flush();
    }
}

void Database::SetCachingEnabled(bool on, uint32_t type) {
    for (const auto& cache : caches) {
        if (cache && (type == 0 || cache->Type().type == type)) cache->SetEnabled(on);
    }
}

bool Database::FlushCellCaches() {
    bool isEmpty = true;
    for (const auto& cache : caches) {
        if (!cache || cache->Type().file != DataFileKind::Cell) continue;
        cache->Flush();
        // A flush can leave objects behind, hence the count. With counts of 0, 2 and 0 the answer
        // is false, yet all three caches have been flushed.
        isEmpty = isEmpty && cache->Count() == 0;
    }
    return isEmpty;
}

void Database::ForgetCellData() {
    // LoadNow asks the loader before the file, so a load left there would bring back a record of
    // the old cell file.
    loader->DropCellLoads();
    for (const auto& cache : caches) {
        if (cache && cache->Type().file == DataFileKind::Cell) cache->RemoveAll();
    }
}

void Database::OnObjectCached(const DataObject& object) {
    if (dependencyObserver && IsReported(object.GetType())) object.ReportDependencies(*dependencyObserver);
}

void Database::Service(bool playerOnlyWaits) {
    constexpr double Unnoticed = 0.0015, Waiting = 0.025;
    loader->Service(playerOnlyWaits ? Waiting : Unnoticed, playerOnlyWaits);
    for (const auto& cache : caches) {
        if (cache) cache->Trim(GameClock::GameTime());
    }
}

// --- in the background ---

uint32_t Database::Request(uint32_t requestKind, const QualifiedDataID& id, RequestCallback* callback,
                           uint32_t userValue) {
    return loader->Request(requestKind, id, callback, userValue);
}

uint32_t Database::RequestSet(uint32_t requestKind, const QualifiedDataIDSet& ids, RequestCallback* callback,
                              uint32_t userValue) {
    return loader->RequestSet(requestKind, ids, callback, userValue);
}

uint32_t Database::RemoveAsync(const QualifiedDataIDSet& ids, RequestCallback* callback, uint32_t userValue) {
    return loader->RemoveAsync(ids, callback, userValue);
}

uint32_t Database::StoreAsync(const QualifiedDataID& id, DatFileBuffer bytes, uint64_t fileSetId,
                              RequestCallback* callback, uint32_t userValue) {
    return loader->StoreAsync(id, std::move(bytes), fileSetId, callback, userValue);
}

uint32_t Database::RunInBackground(std::function<bool()> work, RequestCallback* callback, uint32_t userValue) {
    return loader->RunInBackground(std::move(work), callback, userValue);
}

void Database::CancelHandle(uint32_t handle) {
    loader->CancelHandle(handle);
}

void Database::CancelAll() {
    loader->CancelAll();
}

void Database::MarkMissing(const QualifiedDataID& id) {
    loader->MarkMissing(id);
}

// For the derived class to call once it can serve files, since the loader's thread calls its file
// operations.
void Database::StartLoader() {
    (void)loader->Start();
}

void Database::PauseLoader() {
    loader->Pause();
}

void Database::ResumeLoader() {
    loader->Resume();
}

void Database::Close() {
    // Comes first, as stores still to be finished need the derived class's WriteToFile. Once the
    // caches are gone, GetTypeCache gives null for all types.
    loader->Close();
    for (auto& cache : caches)
        cache.reset();
}
