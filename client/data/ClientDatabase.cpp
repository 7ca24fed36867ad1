/*
 * Keeps the open data files in four slots and sends each read, write and removal of an object to
 * one of them by its type. OpenDatFiles comes first: it sets the mode in which the later files
 * open and starts the loader, which Open pauses around each change of a slot. FileFor then picks
 * the slot for the hooks that read and write; an empty slot gives null, and the hook answers
 * false. A write that names a set of data goes to the file of that set instead.
 */
#include "client/data/ClientDatabase.h"

#include "client/data/DataErrorReporter.h"
#include "client/data/DataNames.h"
#include "client/data/EnumNames.h"
#include "client/data/file/DiskFile.h"
#include "client/services/ResourceStrings.h"
#include "core/BuildSettings.h"
#include "core/Services.h"
#include "core/ids/Enumerations.h"

namespace {

constexpr int32_t DataVersion = 3;
constexpr int32_t CellDataVersion = 0;
constexpr uint32_t HighResolutionSet = 0x69466948;  // "HiFi"

// The folder in which a data file lies; false when there is none.
bool Locate(const PString& name, PString& folder) {
    DatFileLocation location;
    // The folder is handed out even when nothing was found, so a caller that goes on regardless,
    // as OpenDatFiles does, works with what the search left there.
    const bool found = DatFile::Locate(location, name, {}, true);
    folder = location.directory;
    return found;
}

void Log(const PString& text) {
    if (DataErrorReporter* const reporter = GetThreadReporter()) reporter->Log(text);
}

// A developer's machine has the sources of the data.
void FindSources() {
    BuildSettings settings;
    if (!settings.Load(false)) return;
    SetDataRootFolders(PString::Concat(settings.Get(BuildSettings::GameDataLocal), "/"),
                       PString::Concat(settings.Get(BuildSettings::EngineDataLocal), "/"));
}

// What the core asks of the data.
class DataServices : public Services {
public:
    // The leading colons reach the free functions. Without them each method would find its own
    // name first and call itself without end.
    bool EnumValueToName(uint32_t group, uint32_t value, PString& name) const override {
        return ::EnumValueToName(group, value, name);
    }
    bool EnumNameToValue(uint32_t group, const PString& name, uint32_t& value) const override {
        return ::EnumNameToValue(group, name, value);
    }
    PString FindSourceFile(const PString& name) const override { return GetNamePath(name); }
};
// It outlives every ClientDatabase, so the address given to Services::Install stays good until the
// destructor takes it back.
const DataServices dataServices;

}  // namespace

// Close has to run here: in the base class's destructor the files and the overrides of this class
// would be gone already.
ClientDatabase::~ClientDatabase() {
    Services::Install(nullptr);
    Close();
}

bool ClientDatabase::Open(Slot slot, DatFileOpenDesc desc) {
    if (isReadOnly) desc.flags |= DatReadOnly;
    // The loader works with bare pointers from FileFor, so it must rest before the slot is
    // emptied. Both outcomes come past ResumeLoader; a return in between would leave it paused.
    PauseLoader();
    auto& place = files[static_cast<size_t>(slot)];
    place.reset();  // first: the new file may be the same one
    auto opened = std::make_unique<LockedDatFile>();
    const bool isOpen = opened->Open(desc);
    if (isOpen) {
        place = std::move(opened);
    } else {
        Log(opened->GetOpenFailure());
    }
    ResumeLoader();
    return isOpen;
}

bool ClientDatabase::OpenDatFiles(const PString& mainName, bool readOnly) {
    // The order counts: Open reads isReadOnly, and it pauses a loader that must have been started.
    isReadOnly = readOnly;
    FindSources();
    CreateTypeCaches();
    StartLoader();

    DatFileOpenDesc desc;
    desc.name = mainName;
    desc.dataSetType = 1;
    desc.flags = DatMayGrow;
    desc.dataVersion = DataVersion;
    (void)Locate(mainName, desc.directory);  // opening tells that there is none
    if (!Open(Slot::Main, desc)) return false;
    // The id of the root map stands in the main file itself, so it can be set only once that is
    // open.
    SetRootMapID(InSlot(Slot::Main)->GetOwnerWord());

    // Folder, type, flags and data version stay those of the main file; only name and set differ.
    // If this one does not open, its slot stays empty and FileFor falls back to the main file.
    desc.name = "highres.dat";
    desc.dataSetId = HighResolutionSet;
    // Nobody needs it.
    if (platform::FileExists(DiskFile::JoinPath(desc.directory, desc.name).Text())) {
        (void)Open(Slot::HighResolution, desc);
    }
    Services::Install(&dataServices);
    return true;
}

bool ClientDatabase::OpenLocalDat(uint32_t wantedLanguage) {
    PString languageName, problem;
    DatFileOpenDesc desc;
    if (EnumValueToName(enumeration::Languages, wantedLanguage, languageName)) {
        desc.name.Format("local_%s.dat", languageName);
        if (!Locate(desc.name, desc.directory)) problem.Format("There is no data file '%s'.", desc.name);
    } else {
        problem.Format("There is no language %08x.", wantedLanguage);
    }
    // For an unknown language desc.name is still empty: the log tells the number, and the message
    // to the user names no file.
    if (!problem.IsEmpty()) {
        Log(problem);
        ShowErrorMessage(202, desc.name.ToWide());
        return false;
    }
    desc.dataSetType = 3;
    desc.dataSetId = wantedLanguage;
    desc.flags = DatMayGrow;
    // Of any data version: texts may be older than the other data.
    const bool isOpen = Open(Slot::Local, desc);
    language = isOpen ? wantedLanguage : 0;
    return isOpen;
}

bool ClientDatabase::OpenCellDat(uint32_t number) {
    if (number == cellNumber) return true;
    DatFileOpenDesc desc;
    desc.name.Format("cell_%lu.dat", number);
    desc.dataSetType = 2;
    desc.dataSetId = number;
    desc.flags = DatMayGrow;
    desc.dataVersion = CellDataVersion;
    desc.fileSize = 0x100000;
    desc.blockSize = 256;
    // Creation is asked for only where the search found nothing, so a file that exists is not
    // asked to be made anew.
    if (!Locate(desc.name, desc.directory)) desc.flags |= DatCreate;
    const bool isOpen = Open(Slot::Cell, desc);
    // After a failure the slot is empty. The 0 keeps the next call with the same nonzero number
    // from taking it for open.
    cellNumber = isOpen ? number : 0;
    return isOpen;
}

// The upper half of the id is the type of the set, the lower half its number: the high resolution
// file, type 1, is 0x0000000169466948.
LockedDatFile* ClientDatabase::FindFile(uint64_t fileSetId) const {
    for (const auto& each : files) {
        if (each && each->GetFileSetId() == fileSetId) return each.get();
    }
    return nullptr;
}

std::vector<LockedDatFile*> ClientDatabase::OpenFiles() const {
    // The pointers are borrowed, and good until Open next replaces the slot.
    std::vector<LockedDatFile*> open;
    for (const auto& each : files) {
        if (each) open.push_back(each.get());
    }
    return open;
}

void ClientDatabase::Service(bool playerOnlyWaits) {
    download.Service();
    Database::Service(playerOnlyWaits);
}

void ClientDatabase::Reset() {
    // The download forgets its stores first. Should cancelling report one of them as failed,
    // OnComplete no longer knows the handle and does not end the program.
    download.Reset();
    CancelAll();
}

LockedDatFile* ClientDatabase::FileFor(const QualifiedDataID& id) const {
    switch (GetDataTypeInfo(id.type).file) {
        case DataFileKind::Cell: return InSlot(Slot::Cell);
        case DataFileKind::Local: return InSlot(Slot::Local);
        case DataFileKind::None: return nullptr;
        case DataFileKind::Main: break;
    }
    LockedDatFile* const better = InSlot(Slot::HighResolution);
    // Asked anew for each object, so that one which the better file lacks still comes from the
    // main file.
    return better && better->FindFile(id.id) ? better : InSlot(Slot::Main);
}

bool ClientDatabase::HasInFile(const QualifiedDataID& id) {
    LockedDatFile* const target = FileFor(id);
    return target && target->FindFile(id.id);
}

bool ClientDatabase::ReadFromFile(const QualifiedDataID& id, DatFileBuffer& out) {
    LockedDatFile* const target = FileFor(id);
    return target && target->ReadFile(id.id, out);
}

bool ClientDatabase::WriteToFile(const QualifiedDataID& id, uint64_t fileSetId, std::span<const uint8_t> bytes) {
    // A set that is not open makes the write fail. It does not fall back to the type, which could
    // put the object into another file.
    LockedDatFile* const target = fileSetId ? FindFile(fileSetId) : FileFor(id);
    return target && target->WriteFile(id.id, bytes);
}

bool ClientDatabase::RemoveFromFile(const QualifiedDataID& id) {
    LockedDatFile* const target = FileFor(id);
    return target && target->RemoveFile(id.id);
}
