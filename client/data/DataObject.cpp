/*
 * Keeps the table of creators that DataClass objects fill at start-up and Clone reads by type, and
 * does the rarer work of a data object. AddReference and Release stay inline and come here only
 * when a count is low. A cached object is then left to its cache; any other deletes itself at
 * zero.
 */
#include "client/data/DataObject.h"

#include "client/data/DataObjectCache.h"
#include "client/data/Database.h"

namespace {

// Classes join before the program begins, in any order of files.
HashTable<uint32_t, DataClass::Create>& Classes() {
    // Built at the first call, so it exists however early a DataClass in another file registers.
    static HashTable<uint32_t, DataClass::Create> classes(128);
    return classes;
}

}  // namespace

DataClass::DataClass(uint32_t type, Create create) {
    platform::Require(Classes().Insert(type, create), "two classes stand for one type of data objects");
}

DataClass::Create DataClass::Find(uint32_t type) {
    const Create* create = Classes().Find(type);
    return create ? *create : nullptr;
}

bool DataObject::Serialize(PackCursor& cursor) {
    return PackUInt32(cursor, id) &&
           (!GetDataTypeInfo(GetType()).HasExtraPackWord() || PackUInt32(cursor, extraHeaderWord));
}

void DataObject::LeaveUnused() {
    cache->TakeFromUnused(*this);
}

void DataObject::OnFewReferences() {
    if (cache) {
        // The one reference left is the cache's own. OnLastRelease may delete this object, so no
        // member may be touched after it.
        if (references == 1) cache->OnLastRelease(*this);
    } else if (references == 0) {
        delete this;
    }
}

RefHandle<DataObject> DataObject::Clone() const {
    const DataClass::Create create = DataClass::Find(GetType());
    RefHandle<DataObject> copy = RefHandle<DataObject>::Adopt(create ? create() : nullptr);
    if (copy && !CopyTo(*copy)) copy.Release();
    return copy;
}

bool DataObject::Reload() {
    Database* database = GetDatabase();
    return database && id != 0 && database->Reload(QualifiedDataID(id, GetType()));
}

void DataObject::ReportDependencies(DependencyObserver& observer) const {
    if (!cache) return;
    observer.BeginObject(id);
    QualifiedDataIDSet dependencies;
    CollectDependencies(request_kind::Ordinary, dependencies);
    for (const QualifiedDataID& each : dependencies)
        observer.AddDependency(id, each.id);
}
