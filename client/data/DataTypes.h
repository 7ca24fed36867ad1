#pragma once

// All types of data objects: by which endings and in which folder their sources are known, which ids are theirs, which
// data file holds them, and how many unused objects are worth keeping.

#include <cstdint>
#include <span>

#include "client/data/DataID.h"
#include "core/PString.h"

// Types are numbers from 0x40000000 on, in the space that enumerations share. These are named in code of this floor.
namespace data_type {
constexpr uint32_t EnumMapper = 0x40000028;
constexpr uint32_t DIDMapper = 0x4000002A;
constexpr uint32_t Surface = 0x4000003C;
constexpr uint32_t Cell = 0x40000052;
constexpr uint32_t LocalSurface = 0x40000061;
constexpr uint32_t LandBlock = 0x40000050;
constexpr uint32_t LandBlockInfo = 0x40000051;
constexpr uint32_t LightInfo = 0x40000059;
constexpr uint32_t PathMap = 0x40000035;
constexpr uint32_t ReservedIds = 0x40000053;
constexpr uint32_t Categories = 0x4000005D;
}  // namespace data_type

enum class DataFileKind : uint8_t { None, Main, Cell, Local };

struct DataTypeInfo {
    uint32_t type;
    const char* extensions;  // with their dots, parted by blanks; the first is the type's own
    const char* folder;
    DataID first;  // of the ids of this type; 0 for types without a range
    DataID last;   // is no id itself, unless it is the only one
    DataFileKind file;
    uint16_t softLimit;  // more unused objects than this are let go one by one
    uint16_t hardLimit;  // more are never kept

    // A second word stands in the header of their records.
    bool HasExtraPackWord() const { return type == data_type::Surface || type == data_type::LocalSurface; }
    // Loading reuses the oldest unused object.
    bool RecyclesObjects() const { return type == data_type::LandBlock; }
};

std::span<const DataTypeInfo> AllDataTypes();
// A type that nobody knows lies in no file and may keep 16 unused objects.
const DataTypeInfo& GetDataTypeInfo(uint32_t type);

// By the last 16 bits of an id inside a landblock; 0 when there is none.
uint32_t TypeOfCellDataID(DataID id);
// By everything from the first dot on, without regard to case; 0 when there is none.
uint32_t TypeOfExtension(const PString& fileName);

// Where developers keep the sources: folders of the game and of the engine, with a separator at the end.
void SetDataRootFolders(const PString& game, const PString& engine);
// The type's folders below them; empty for a type without sources.
PString DataTypeFolderPath(uint32_t type);
PString DataTypeSecondFolderPath(uint32_t type);
// Without regard to case. A type without a folder has its sources anywhere.
bool IsPathInTypeFolder(const PString& path, uint32_t type);
