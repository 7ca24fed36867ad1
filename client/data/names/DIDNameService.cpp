/*
 * Joins the name table, its file and the search for source files into one object that answers for
 * the program. It installs itself when made and takes itself out before it stores anything.
 * Lookups go to the table, with the type as a filter. AssignDataID asks the table first, then the
 * source files where they are known, and only then lets the file give a new id.
 */
#include "client/data/names/DIDNameService.h"

#include "client/data/DataErrorReporter.h"
#include "client/data/EnumNames.h"
#include "core/BuildSettings.h"
#include "core/ids/Enumerations.h"
#include "platform/Clock.h"
#include "platform/Process.h"

namespace {

// "v12 06/30/26 14:05:59: eva"
PString FormatRevisionComment(const Uuid& version) {
    char time[32];
    platform::FormatLocalTime(time, sizeof(time), "%m/%d/%y %H:%M:%S", platform::CalendarSeconds());
    PString comment;
    comment.Format("v%lu %s: %s", version.count, time, platform::UserName());
    return comment;
}

// Without a reporter for this thread the line is dropped.
template <class... Arguments>
void Log(const char* format, const Arguments&... arguments) {
    PString line;
    line.Format(format, arguments...);
    if (DataErrorReporter* const reporter = GetThreadReporter()) reporter->Log(line);
}

}  // namespace

DIDNameService::~DIDNameService() {
    // Taken out first, so that nobody is sent to an object that is being destroyed. A destructor
    // can return nothing, so a failed save is only logged.
    Install(nullptr);
    if (!file.SaveIfDirty()) Log("New names of data cannot be stored");
    if (files) (void)files->SaveFilePathCache();
}

bool DIDNameService::Verify() const {
    bool isGood = !names.Types().empty();
    for (const auto& [type, record] : names.Types()) {
        PString known;
        // A type that the enumeration does not know passes. The loop goes on after a mismatch, so
        // that the log gets each of them.
        if (!EnumValueToName(enumeration::DataTypes, type, known) || known.EqualsCase(record.typeName, false)) continue;
        Log("%s calls the type %08x \"%s\", and the data call it \"%s\"", FileName, type, record.typeName, known);
        isGood = false;
    }
    return isGood;
}

void DIDNameService::FindSourceFiles() {
    BuildSettings settings;
    PString cacheFolder;
    // Without settings the folder stays empty, and the path cache is neither read nor written.
    if (settings.Load(false))
        cacheFolder.Format("%s/%s", settings.Get(BuildSettings::Base), settings.Get(BuildSettings::Variant));
    files = std::make_unique<DIDSourceNameTable>(cacheFolder);
    files->LoadFilePathCache();
}

DataID DIDNameService::Find(const PString& name, uint32_t type) const {
    const DataID id = DIDNameTable::IsNameOf(name, type) ? names.FindDataID(name) : 0;
    // Type 0 stands for an ending that tells none.
    return !type || !names.GetName(id, type).IsEmpty() ? id : 0;
}

DataID DIDNameService::AssignDataID(PString name) {
    name.Trim(" \n\r\t\f");
    const uint32_t type = TypeOfExtension(name);
    const DataID known = Find(name, type);
    if (known || !type || (files && files->GetPathByName(name).IsEmpty())) return known;
    // The version goes up once in the life of this object, before the first new id, so that all
    // its new ids are logged under the same version.
    if (!std::exchange(hasNewIds, true)) file.version.Increment();
    names.RegisterType(type, NameOfDataType(type));
    return file.AssignDataID(name, type, FormatRevisionComment(file.version));
}

PString NameOfDataType(uint32_t type) {
    // Names of these are needed before there are any.
    if (type == data_type::EnumMapper) return "ENUM_MAPPER";
    if (type == data_type::DIDMapper) return "DID_MAPPER";
    PString name;
    return EnumValueToName(enumeration::DataTypes, type, name) ? name : GetDataTypeInfo(type).name;
}
