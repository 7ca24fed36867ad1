#pragma once

// What data objects are called in their sources. Whoever keeps the names installs them here; until then, and in a
// client that was not given any, no object has a name.

#include "client/data/DataID.h"
#include "core/PString.h"

class DataNames {
public:
    virtual ~DataNames() = default;

    // Empty when there is none.
    virtual PString NameOf(DataID id, uint32_t type) const = 0;
    // 0 when there is no object of that type with this name.
    virtual DataID Find(const PString& name, uint32_t type) const = 0;

    // Null takes the installed ones out.
    static void Install(const DataNames* names) { installed = names; }
    static const DataNames* Get() { return installed; }

private:
    static inline const DataNames* installed = nullptr;
};

inline PString GetDataIDNameOfType(DataID id, uint32_t type) {
    return id && DataNames::Get() ? DataNames::Get()->NameOf(id, type) : PString();
}
inline DataID FindDataIDByNameOfType(const PString& name, uint32_t type) {
    return DataNames::Get() ? DataNames::Get()->Find(name, type) : 0;
}
