/*
 * Turns calls by file id into steps on one data file: the directory finds or changes the entry,
 * and the block layer below it moves the bytes. Both work on the one header that this object
 * holds. A new file is built under a temporary name and gets its real one in Close, which Open
 * calls by itself unless DatNameAtClose is set. Writes and removals must have enough free blocks
 * before they change the directory.
 */
#include "client/data/file/DatFile.h"

#include <algorithm>
#include <cstdio>

#include "core/Paths.h"
#include "core/RegistryValues.h"
#include "platform/Error.h"

namespace {

constexpr uint32_t GrowBytes = 0x100000;
constexpr uint32_t SpareBlocks = 51;  // that a file keeps beside those for new contents, at least

constexpr const char* Unfinished = ".new";

bool IsAbsent() {
    const platform::Error error = platform::LastError();
    return error == platform::Error::FileNotFound || error == platform::Error::PathNotFound;
}

// Why the system did not open a file.
PString TellLastError() {
    const platform::Error error = platform::LastError();
    PString text;
    if (IsAbsent()) {
        text = "there is none";
    } else if (error == platform::Error::SharingViolation) {
        text = "another program is using it";
    } else if (error == platform::Error::AccessDenied) {
        text = "the system does not allow it";
    } else {
        text.Format("the system answers with error %u", static_cast<uint32_t>(error));
    }
    return text;
}

}  // namespace

DatFile::~DatFile() {
    // A newPath that is still set belongs to a file that never got its name, so it is thrown away.
    // Close is called by its qualified name, because an override in a derived class can no longer
    // run here.
    if (newPath.empty()) {
        DatFile::Close();
    } else {
        DiscardNew();
    }
}

bool DatFile::Open(DatFileOpenDesc& desc) {
    if (isOpen) return false;
    canGrow = desc.flags & DatMayGrow;
    bool isReplaceable = false;
    DatResult result = desc.flags & DatCreate ? DatResult::NotOpened : OpenExisting(desc, isReplaceable);
    if (result != DatResult::Ok && isReplaceable && desc.flags & DatCreateIfUnusable) desc.flags |= DatCreate;
    if (desc.flags & DatCreate) {
        result = CreateNew(desc);
        if (result != DatResult::Ok) {
            DiscardNew();
        } else if (!(desc.flags & DatNameAtClose)) {
            // Close finishes the new file and names it, then OpenExisting opens it like any old
            // one. This needs the isOpen that CreateNew has set, without which Close does nothing
            // and answers false.
            result = DatFile::Close() ? OpenExisting(desc, isReplaceable) : Fail(DatResult::NotOpened, desc);
        }
    }
    isOpen = result == DatResult::Ok;
    if (isOpen) openFailure.Clear();
    return isOpen;
}

DatResult DatFile::Fail(DatResult result, const DatFileOpenDesc& desc) {
    PString reason;
    switch (result) {
        case DatResult::Ok: return result;
        // The system's last error must still be that of the failed open when this runs.
        case DatResult::NotOpened: reason = TellLastError(); break;
        case DatResult::WriteFailed: reason = "it cannot be written"; break;
        case DatResult::OtherVersion:
            reason.Format("it has engine version %d and data version %d, and %d and %d are wanted",
                          header.engineVersion, header.dataVersion, desc.engineVersion, desc.dataVersion);
            break;
        default: reason = "it is damaged, or no data file"; break;
    }
    openFailure.Format("The data file '%s' cannot be opened: %s.", DiskFile::JoinPath(desc.directory, desc.name),
                       reason);
    return result;
}

// A file may be replaced when it is not there, or was read and is of no use. One that another program holds, or that
// this one may not touch, stays.
DatResult DatFile::OpenExisting(DatFileOpenDesc& desc, bool& isReplaceable) {
    name = desc.name;
    DatJournalRecord journal;
    DatResult result = blocks.Open(desc.name, desc.directory, desc.flags, journal);
    // IsAbsent must be asked here, before another system call can change the last error.
    isReplaceable = result != DatResult::NotOpened || IsAbsent();
    if (result != DatResult::Ok) return Fail(result, desc);
    header.keepsRecent = 0;
    desc.dataSetType = header.dataSetType;
    desc.dataSetId = header.dataSetId;
    if (IsOtherVersion(desc)) {
        result = DatResult::OtherVersion;
        if (!(desc.flags & DatCreateIfUnusable)) {
            std::printf("ERROR datfile \"%s\" incompatible with runtime executable! \n (see log file for details)\n\n",
                        desc.name.Text());
        }
    } else {
        result = directory.Open(journal);
    }
    if (result != DatResult::Ok) (void)blocks.Close();
    return Fail(result, desc);
}

// A negative version in desc accepts whatever the file has. With 5 and -1 wanted, a file of engine
// version 5 and data version 12 fits; with 5 and 13 it does not, unless anyDataVersion is set.
bool DatFile::IsOtherVersion(const DatFileOpenDesc& desc) const {
    return (desc.engineVersion >= 0 && desc.engineVersion != header.engineVersion) ||
           (desc.dataVersion >= 0 && !desc.anyDataVersion && desc.dataVersion != header.dataVersion);
}

DatResult DatFile::CreateNew(const DatFileOpenDesc& desc) {
    if (desc.flags & DatReadOnly) return Fail(DatResult::WriteFailed, desc);
    header.Reset();
    header.blockSize = desc.blockSize;
    header.fileSize = desc.fileSize;
    header.dataSetType = desc.dataSetType;
    header.dataSetId = desc.dataSetId;
    header.engineVersion = desc.engineVersion;
    header.dataVersion = desc.dataVersion;
    name = desc.name;
    newPath = DiskFile::JoinPath(desc.directory, desc.name).Text();
    DatResult result = blocks.Create((newPath + Unfinished).c_str(), "", desc.flags, sizeof(DatStoredNode));
    if (result == DatResult::Ok) result = directory.Create();
    // WriteFile refuses a file that is not open, so this must be set before the history is
    // written.
    isOpen = result == DatResult::Ok;
    if (isOpen) (void)WriteHistory(DatFileHistory());  // a small file that may not grow has no room for it
    return Fail(result, desc);
}

// A new file takes its name before it is let go, so nobody else can have it in between.
bool DatFile::Close() {
    if (!isOpen) return false;
    isOpen = false;
    directory.Shutdown();
    if (!newPath.empty()) {
        if (blocks.Finish() != DatResult::Ok || !NameNew()) return DiscardNew(), false;
        newPath.clear();
    }
    return blocks.Close() == DatResult::Ok;
}

// Another file of that name stays until the new one is complete, and for good if somebody has it open.
bool DatFile::NameNew() {
    platform::File old;
    // Opening the old file for writing shows whether somebody holds it. When that fails, IsAbsent
    // must see the error of this very attempt.
    const bool isFree = old.Open(newPath, {platform::Access::ReadWrite, platform::Sharing::Readers}) || IsAbsent();
    return isFree && platform::RenameFile(newPath + Unfinished, newPath);
}

// Removes what has not taken its name, unless another program is making it.
void DatFile::DiscardNew() {
    if (blocks.IsOpen()) (void)platform::DeleteFile(newPath + Unfinished);
    (void)blocks.Close();
    newPath.clear();
}

bool DatFile::ReadFile(uint32_t fileId, DatFileBuffer& out) {
    out.length = 0;
    const DatDirEntry* const entry = directory.Lookup(fileId);
    // A length beyond the file's size can only come from a damaged entry. Refusing it here avoids
    // asking for up to 4 GiB of memory.
    if (!entry || entry->length > header.fileSize) return false;
    if (!blocks.ReadChain({out.Resize(entry->length), entry->length}, entry->firstBlock)) {
        out.length = 0;
        return false;
    }
    directory.TouchFile(fileId);
    return true;
}

bool DatFile::WriteFile(uint32_t fileId, Bytes bytes) {
    if (!isOpen || IsReadOnly() || fileId == 0 || bytes.empty() || bytes.size() > DatMostBytes) return false;
    // Rounded down, which is enough because EnsureFreeBlocks wants more than its count. With 1000
    // bytes of payload in a block, 2500 bytes give 2, and 51 spare ones make it 53. At least 54
    // blocks are then free: 3 for the bytes and 51 beside them.
    const auto whole = static_cast<uint32_t>(bytes.size() / header.Payload());
    if (!EnsureFreeBlocks(whole + std::max(SpareBlocks, directory.BlocksToInsert()))) return false;
    // Looked up only after room was made: evicting entries changes the directory, and an earlier
    // answer could be stale.
    DatBTreeNode* node;
    const DatResult result =
        directory.Lookup(fileId, &node) ? directory.UpdateEntry(*node, fileId, bytes) : directory.Insert(fileId, bytes);
    return result == DatResult::Ok;
}

// More blocks than `count`.
bool DatFile::EnsureFreeBlocks(uint32_t count) {
    if (!blocks.CheckFreeList()) return false;
    while (header.freeCount <= count) {
        // A file that may grow loses no entries here. One that may not gives them up until enough
        // blocks are free or nothing more can be evicted.
        if (canGrow ? blocks.Grow(GrowBytes) != DatResult::Ok : !directory.EvictOldest()) return false;
    }
    return true;
}

// The lookup comes first, so an unknown id neither grows the file nor evicts another. A removal
// needs free blocks too, since the log of its step lies in them.
bool DatFile::RemoveFile(uint32_t fileId) {
    return isOpen && !IsReadOnly() && directory.Lookup(fileId) && EnsureFreeBlocks(directory.BlocksToRemove()) &&
           directory.RemoveFile(fileId) == DatResult::Ok;
}

bool DatFile::RemoveFilesMatching(uint32_t value, uint32_t mask) {
    if (!isOpen || IsReadOnly()) return false;
    if (mask == 0) return true;
    const uint32_t base = value & mask;
    std::vector<uint32_t> ids;
    // Every match lies within these bounds, but not everything within them matches. Mask
    // 0xFF000000 and base 0x06000000 give just the ids up to 0x06FFFFFF. Mask 0x0000FFFF and base
    // 0x1234 reach up to 0xFFFF1234, and the test in the loop must leave out the others in
    // between.
    if (!directory.CollectRange(ids, base, base | ~mask)) return false;
    bool isAnyRemoved = false;
    // The ids are gathered beforehand because each removal changes the tree. One that fails does
    // not stop the rest, and HistoryId is not spared when it matches.
    for (const uint32_t fileId : ids) {
        if ((fileId & mask) == base) isAnyRemoved |= RemoveFile(fileId);
    }
    return isAnyRemoved;
}

bool DatFile::FindFile(uint32_t fileId, Found* out) {
    const DatDirEntry* const entry = directory.Lookup(fileId);
    if (entry && out) *out = {entry->fileId, entry->firstBlock, entry->length};
    return entry != nullptr;
}

int32_t DatFile::GetFileLength(uint32_t fileId) {
    const DatDirEntry* const entry = directory.Lookup(fileId);
    return entry ? static_cast<int32_t>(entry->length) : -1;
}

uint32_t DatFile::GetFileStamp(uint32_t fileId) {
    const DatDirEntry* const entry = directory.Lookup(fileId);
    return entry ? entry->timeWritten : 0;
}

// A failure of the walk is not told: the list is then what CollectAll left in it.
std::vector<uint32_t> DatFile::GetFileIds() {
    std::vector<uint32_t> ids;
    (void)directory.CollectAll(ids);
    return ids;
}

bool DatFile::ReadHistory(PackObj& history) {
    DatFileBuffer packed;
    return ReadFile(HistoryId, packed) && history.UnPack(packed.Bytes());
}

bool DatFile::WriteHistory(const PackObj& history) {
    std::vector<uint8_t> packed(history.GetPackSize());
    history.Pack(packed);
    return WriteFile(HistoryId, packed);
}

// On a closed file only the header in memory changes. When the flush fails, the old word is put
// back, yet the answer is the same, so only GetOwnerWord shows whether the new one holds.
uint32_t DatFile::SetOwnerWord(uint32_t word) {
    if (isOpen && IsReadOnly()) return 0;
    const uint32_t old = std::exchange(header.ownerWord, word);
    if (isOpen && directory.Flush() != DatResult::Ok) header.ownerWord = old;
    return old;
}

Uuid DatFile::GetStamp() const {
    Uuid stamp;
    stamp.guid = header.stampGuid;
    stamp.count = header.stampCount;
    return stamp;
}

bool DatFile::SetStamp(const Uuid& stamp) {
    if (isOpen && IsReadOnly()) return false;
    header.stampGuid = stamp.guid;
    header.stampCount = stamp.count;
    return !isOpen || directory.Flush() == DatResult::Ok;
}

// The folders are tried in order, and the first that has the file wins. `directory` must bring its
// own trailing separator, as the name is simply put behind it; the other folders get theirs from
// isBelow. When nothing is found, location.directory stays empty.
bool DatFile::Locate(DatFileLocation& location, const PString& name, const PString& directory, bool searchFurther) {
    location.directory.Clear();
    const auto isIn = [&](PString folder) {
        if (folder.IsEmpty() || name.IsEmpty()) return false;
        // A writer may have the file open: looking for it claims nothing.
        platform::File found;
        if (!found.Open(PString::Concat(folder, name).Text(), {.sharing = platform::Sharing::All})) return false;
        location.directory = std::move(folder);
        return true;
    };
    const auto isBelow = [&](PString folder) {
        PathAddTrailingSeparator(folder);
        return isIn(std::move(folder));
    };
    if (isIn(directory)) return true;
    if (!searchFurther) return false;

    PString variable;
    if (isBelow(GetCurrentDirectoryPath())) return true;
    if (GetEnvironmentString("PROJECT_DAT", variable) && isBelow(variable)) return true;
    char value[256];
    return !location.registryKey.IsEmpty() && !location.registryValue.IsEmpty() &&
           RegistryReadValue(location.registryKey, location.registryValue, value, platform::Hive::LocalMachine) &&
           isBelow(value);
}
