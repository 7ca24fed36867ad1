#include "client/glue/library/ScriptLibraryData.h"

#include "client/data/FetchData.h"
#include "client/data/names/DataIDNameDirectory.h"

static const DataClass scriptLibraryData(ScriptLibraryData::Type, NewDataObject<ScriptLibraryData>);

DataID ScriptLibraryData::FindByName(PString name) {
    const std::string_view ending = GetDataTypeInfo(Type).OwnExtension();
    if (TypeOfExtension(name) != Type) name.Append(ending);
    const auto directory = FetchData<DataIDNameDirectory>(GetDataTypeInfo(DataIDNameDirectory::Type).first);
    return directory ? directory->names.FindDataID(name) : 0;
}

// The library takes all that is left of the object.
bool ScriptLibraryData::Serialize(PackCursor& cursor) {
    if (!DataObject::Serialize(cursor)) return false;
    if (!cursor.IsUnPacking()) {
        std::vector<uint8_t> bytes = library ? library->WriteBytestream() : std::vector<uint8_t>();
        return cursor.Copy(bytes.data(), bytes.size());
    }
    auto read = std::make_shared<OrnLibraryLoader>();
    std::vector<uint8_t> bytes(static_cast<size_t>(cursor.Remaining()));
    if (!cursor.Copy(bytes.data(), bytes.size()) || !read->ReadBytestream(bytes)) return false;
    library = std::move(read);
    return true;
}
