#include "client/data/Database.h"

#include <algorithm>

#include "client/data/DIDMapper.h"
#include "core/GameClock.h"

namespace {

// Nobody who watches dependencies cares for these: landscape records, name tables and the like.
constexpr uint32_t unreportedTypes[] = {
    0x4000000B, 0x4000000C, 0x4000000D, 0x4000000E, 0x4000000F, 0x40000010, 0x40000011, 0x40000012,
    0x40000013, 0x40000014, 0x40000015, 0x40000016, 0x40000019, 0x4000001D, 0x4000001F, 0x40000028,
    0x4000002A, 0x4000002F, 0x40000036, 0x40000042, 0x40000046, 0x4000004F, 0x40000054, 0x4000005D,
};

}  // namespace

RefHandle<DataObject> MapAndGetDataObject(uint32_t key, uint32_t map, uint32_t type) {
    const DataID id = MapDataID(key, map);
    return id ? GetDataObject(QualifiedDataID(id, type)) : RefHandle<DataObject>();
}

DataID MapDataID(uint32_t key, uint32_t map) {
    return GetDatabase() ? GetDatabase()->MapDataID(key, map) : 0;
}

Database::Database() {
    current = this;
}

Database::~Database() {
    if (current == this) current = nullptr;
}

void Database::CreateTypeCaches() {
    for (const DataTypeInfo& type : AllDataTypes()) {
        const DataClass::Create create = DataClass::Find(type.type);
        if (create) caches[type.type - FirstType] = std::make_unique<DataObjectCache>(type.type, create);
    }
}

// While an object is made ready it fetches others. One that thereby leads back to itself gets nothing there.
RefHandle<DataObject> Database::BringIntoUse(uint32_t requestKind, const QualifiedDataID& id, DataObjectCache& cache) {
    constexpr size_t DeepestNesting = 64;
    if (comingIntoUse.size() >= DeepestNesting || std::ranges::count(comingIntoUse, id) != 0) return {};
    comingIntoUse.push_back(id);
    RefHandle<DataObject> object = RefHandle<DataObject>::Adopt(cache.Find(id.id));
    if (!object) object = LoadNow(id, cache);
    if (object && requestKind != request_kind::WithoutPostLoad) DataObjectCache::EnsurePostLoaded(*object);
    comingIntoUse.pop_back();
    if (const auto* pending = pendingRequests.Find(id)) {
        (*pending)->isUnclaimed = false;  // somebody has come for it
        DropIfUnused(**pending);
    }
    return object;
}

RefHandle<DataObject> Database::GetCachedObject(const QualifiedDataID& id) {
    DataObjectCache* const cache = GetTypeCache(id.type);
    if (!cache || !cache->Contains(id.id)) return {};
    RefHandle<DataObject> object = Get(request_kind::Ordinary, id);
    if (object && !object->IsReady()) object.Release();
    return object;
}

bool Database::AllExist(const QualifiedDataIDSet& ids) {
    return std::all_of(ids.begin(), ids.end(), [this](const QualifiedDataID& each) { return Exists(each); });
}

// From a request that has loaded it, or from the file.
RefHandle<DataObject> Database::LoadNow(const QualifiedDataID& id, DataObjectCache& cache) {
    RefHandle<DataObject> object;
    if (const auto* pending = pendingRequests.Find(id)) object = (*pending)->object;
    if (!object) {
        DatFileBuffer bytes;
        if (id.id != 0 && ReadFromFile(id, bytes)) object = MakeObject(id, cache, bytes);
    }
    if (!object || !object->FinishLoad()) return {};
    cache.Add(*object);
    return object;
}

// Null when the bytes are no such object.
RefHandle<DataObject> Database::MakeObject(const QualifiedDataID& id, DataObjectCache& cache,
                                           const DatFileBuffer& bytes) {
    RefHandle<DataObject> object = RefHandle<DataObject>::Adopt(cache.CreateForLoad());
    if (!object) return {};
    object->SetID(id.id);
    if (!UnPack(*object, bytes)) object.Release();
    return object;
}

// The object keeps the id by which it is known, whatever its record says.
bool Database::UnPack(DataObject& object, const DatFileBuffer& bytes) {
    const DataID id = object.GetID();
    const bool isGood = object.PackObj::UnPack(bytes.Bytes());
    object.SetID(id);
    return isGood;
}

bool Database::Reload(const QualifiedDataID& id) {
    DataObjectCache* const cache = GetTypeCache(id.type);
    const RefHandle<DataObject> object = RefHandle<DataObject>::Adopt(cache ? cache->Find(id.id) : nullptr);
    if (!object) return false;
    DataObjectCache::Empty(*object);
    DatFileBuffer bytes;
    if (ReadFromFile(id, bytes) && UnPack(*object, bytes)) {
        return object->FinishLoad() && DataObjectCache::EnsurePostLoaded(*object);
    }
    cache->Remove(*object);
    if (const auto* pending = pendingRequests.Find(id)) (*pending)->object.Release();  // nor does it come from there
    return false;
}

void Database::ReloadAllOfType(uint32_t type) {
    const DataObjectCache* const cache = GetTypeCache(type);
    if (!cache) return;
    for (const DataID id : cache->Ids())
        Reload(QualifiedDataID(id, type));
}

DataID Database::MapDataID(uint32_t key, uint32_t map) {
    const RefHandle<DIDMapper> root = FetchData<DIDMapper>(rootMap);
    const RefHandle<DIDMapper> inner = FetchData<DIDMapper>(root ? root->MapID(map) : 0);
    return inner ? inner->MapID(key) : 0;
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
        isEmpty = isEmpty && cache->Count() == 0;
    }
    return isEmpty;
}

void Database::OnObjectCached(const DataObject& object) {
    if (!dependencyObserver || GetDataTypeInfo(object.GetType()).file == DataFileKind::Cell) return;
    if (std::ranges::binary_search(unreportedTypes, object.GetType())) return;
    object.ReportDependencies(*dependencyObserver);
}

// Results and callbacks take turns, so that an object which its user only looks at is gone before the next ones need
// memory.
void Database::Service() {
    constexpr double MostSeconds = 0.0015;  // nobody sees that in a frame
    const double end = GameClock::Now() + MostSeconds;
    bool hasMore = true;
    while (hasMore && GameClock::Now() < end) {
        const bool hasResult = TakeOneFromLoader();
        hasMore = CallBackOne() || hasResult;
    }
    for (const auto& cache : caches) {
        if (cache) cache->Trim(GameClock::GameTime());
    }
}
