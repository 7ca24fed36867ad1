#pragma once

// What data objects are called: the file names of their sources. Whoever keeps the names installs them here; until
// then, and in a client that was not given any, no object has a name.

#include "client/data/DataTypes.h"

class DataNames {
public:
    virtual ~DataNames() = default;

    // Empty when there is none.
    virtual PString NameOf(DataID id, uint32_t type) const = 0;
    // 0 when there is no object of that type with this name.
    virtual DataID Find(const PString& name, uint32_t type) const = 0;
    // Where the source with this name lies, on a developer's machine; empty when that is not known.
    virtual PString PathOf(const PString& /*name*/) const { return {}; }

    // Null takes the installed ones out.
    static void Install(const DataNames* names) { installed = names; }
    static const DataNames* Get() { return installed; }

private:
    static inline const DataNames* installed = nullptr;
};

inline PString GetDataIDNameOfType(DataID id, uint32_t type) {
    return id && DataNames::Get() ? DataNames::Get()->NameOf(id, type) : PString();
}
inline PString GetDataIDName(DataID id) {
    return GetDataIDNameOfType(id, TypeOfDataID(id));
}
// White space around the name does not count.
inline DataID FindDataIDByNameOfType(PString name, uint32_t type) {
    name.Trim(" \n\r\t\f");
    return DataNames::Get() ? DataNames::Get()->Find(name, type) : 0;
}
inline DataID FindDataIDByName(PString name) {
    name.Trim(" \n\r\t\f");
    return FindDataIDByNameOfType(name, TypeOfExtension(name));
}
inline PString GetNamePath(const PString& name) {
    return DataNames::Get() ? DataNames::Get()->PathOf(name) : PString();
}
inline PString GetDataIDPath(DataID id) {
    return GetNamePath(GetDataIDName(id));
}
