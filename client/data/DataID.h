#pragma once

// Data objects are named by 32-bit numbers; the range of a number tells its type (DataTypes.h). 0 names nothing.
// Numbers inside a landblock mean different things in different types, so a request names both.

#include <compare>
#include <cstdint>
#include <set>

using DataID = uint32_t;

// 0 when there is none.
uint32_t TypeOfDataID(DataID id);

struct QualifiedDataID {
    uint32_t type = 0;
    DataID id = 0;

    QualifiedDataID() = default;
    // The type is looked up when it is not given.
    explicit QualifiedDataID(DataID dataId, uint32_t dataType = 0)
        : type(dataType || !dataId ? dataType : TypeOfDataID(dataId)), id(dataId) {}

    // By id, then by type.
    friend std::strong_ordering operator<=>(const QualifiedDataID& a, const QualifiedDataID& b) {
        return a.id != b.id ? a.id <=> b.id : a.type <=> b.type;
    }
    friend bool operator==(const QualifiedDataID&, const QualifiedDataID&) = default;
};

inline uint32_t HashOf(const QualifiedDataID& key) {
    return key.type + key.id;
}

// What a data object depends on, in order.
class QualifiedDataIDSet {
public:
    // Id 0 is ignored. True when the pair is new.
    bool Add(DataID id, uint32_t type = 0) { return Add(QualifiedDataID(id, type)); }
    bool Add(const QualifiedDataID& each) { return each.id != 0 && ids.insert(each).second; }
    void Merge(const QualifiedDataIDSet& other) { ids.insert(other.ids.begin(), other.ids.end()); }

    uint32_t Count() const { return static_cast<uint32_t>(ids.size()); }
    auto begin() const { return ids.begin(); }
    auto end() const { return ids.end(); }

private:
    std::set<QualifiedDataID> ids;
};
