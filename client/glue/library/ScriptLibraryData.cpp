/*
 * Finds compiled script libraries by name and carries them between data files and memory.
 * FindByName looks the name up in the directory of names, and Serialize reads or writes the
 * library as raw bytes.
 */
#include "client/glue/library/ScriptLibraryData.h"

#include "client/data/FetchData.h"
#include "client/data/names/DataIDNameDirectory.h"
#include "client/services/CrashReporter.h"

static const DataClass scriptLibraryData(ScriptLibraryData::Type, NewDataObject<ScriptLibraryData>);

DataID ScriptLibraryData::FindByName(PString name) {
    const std::string_view ending = GetDataTypeInfo(Type).OwnExtension();
    // A name that already has the right ending is left alone, so both forms lead to the same
    // entry.
    if (TypeOfExtension(name) != Type) name.Append(ending);
    const auto directory = FetchData<DataIDNameDirectory>(GetDataTypeInfo(DataIDNameDirectory::Type).first);
    return directory ? directory->names.FindDataID(name) : 0;
}

// The library takes all that is left of the object.
bool ScriptLibraryData::Serialize(PackCursor& cursor) {
    if (!DataObject::Serialize(cursor)) return false;
    if (!cursor.IsUnPacking()) {
        // Without a library nothing follows the base fields.
        std::vector<uint8_t> bytes = library ? library->WriteBytestream() : std::vector<uint8_t>();
        return cursor.Copy(bytes.data(), bytes.size());
    }
    auto read = std::make_shared<OrnLibraryLoader>();
    // Id 0x1234 gives "0x00001234".
    read->fileName.Format("0x%08x", GetID());
    std::vector<uint8_t> bytes(static_cast<size_t>(cursor.Remaining()));
    const bool isRead = cursor.Copy(bytes.data(), bytes.size()) && read->ReadBytestream(bytes);
    // Printed whether or not the reading succeeded, as a failure is when they matter most.
    for (const PString& message : read->messages)
        CrashReporter::DebugPrint("Scripts: %s", message);
    // A failed read leaves the earlier library in place, and whoever shares the old one keeps it
    // alive.
    if (isRead) library = std::move(read);
    return isRead;
}
