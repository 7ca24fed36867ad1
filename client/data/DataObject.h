#pragma once

// The base of everything that is loaded from the data files.
//
// Users share an object by counting. One that lies in a cache is counted there too: while the count is 1 nobody but the
// cache has it, and the cache keeps it or lets it go. Data objects live on the main thread only, so the count is a
// plain number.
//
// An object is made empty, filled by Serialize, completed by FinishLoad, and made ready for its users by PostLoad: at
// its first use, and again whenever it comes back from being unused. Both may fetch other objects, but whoever is
// thereby led back to this one gets null.

#include "client/data/DataTypes.h"
#include "core/List.h"
#include "core/PackObj.h"
#include "core/RefCounted.h"

class DataObjectCache;

// What is being asked for; a type may depend on different things for different requests.
namespace request_kind {
constexpr uint32_t WithoutPostLoad = 0x40000006;
constexpr uint32_t Ordinary = 0x40000007;
}  // namespace request_kind

class DependencyObserver {
public:
    virtual ~DependencyObserver() = default;
    virtual void BeginObject(DataID id) = 0;
    virtual void AddDependency(DataID id, DataID dependency) = 0;
};

class DataObject : public PackObj {
public:
    DataObject() = default;
    DataObject(const DataObject&) = delete;
    DataObject& operator=(const DataObject&) = delete;

    virtual uint32_t GetType() const = 0;
    DataID GetID() const { return id; }
    void SetID(DataID newId) { id = newId; }

    // The header of every record: the id, and for surfaces a word of their own. Types go on with their fields.
    bool Serialize(PackCursor& cursor) override;

    virtual void CollectDependencies(uint32_t /*requestKind*/, QualifiedDataIDSet& /*out*/) const {}
    virtual bool FinishLoad() { return true; }
    virtual bool PostLoad() { return true; }
    virtual void OnUnused() {}
    // Into an object of the same class; false when the type cannot be copied.
    virtual bool CopyTo(DataObject& /*target*/) const { return false; }
    // Back to an empty object, to be filled anew.
    virtual void Reset() {}
    virtual void ReportDependencies(DependencyObserver& observer) const;

    int32_t AddReference() {
        if (references == 1 && cache) LeaveUnused();
        return ++references;
    }
    // The references that are left; the last one of an object without a cache deletes it.
    int32_t Release() {
        const int32_t left = --references;
        if (left <= 1) OnFewReferences();
        return left;
    }
    int32_t References() const { return references; }

    bool IsCached() const { return cache != nullptr; }
    bool IsReady() const { return isPostLoaded; }
    // A copy in no cache; null when the type cannot be copied.
    RefHandle<DataObject> Clone() const;
    // Reads the object anew from its file while its users keep it.
    bool Reload();

protected:
    bool keepWhenUnused = true;
    uint32_t extraHeaderWord = 0;

private:
    friend class DataObjectCache;
    friend struct IntrusiveList<DataObject>;

    void LeaveUnused();
    void OnFewReferences();

    DataID id = 0;
    int32_t references = 1;
    DataObjectCache* cache = nullptr;
    bool isPostLoaded = false;
    double releaseTime = 0;  // game time at which it became unused
    DataObject* next = nullptr;
    DataObject* previous = nullptr;
};

// How the class of a type joins the data layer, from whatever folder it lives in: by one such object beside its code.
//
//     static const DataClass didMapper(data_type::DIDMapper, NewDataObject<DIDMapper>);
//
// A type without a class is known, but cannot be fetched. Two classes for one type end the program at its start.
class DataClass {
public:
    // A new empty object with one reference; null when it cannot be made now.
    using Create = DataObject* (*)();

    DataClass(uint32_t type, Create create);

    // Null when there is none.
    static Create Find(uint32_t type);
};

template <class T>
DataObject* NewDataObject() {
    return new T;
}
