/*
 * Takes a folder's data files from the iteration that all of them have had to the newest one
 * offered. Init reads how far the data files have come, GetIterationList tells the lowest of these
 * numbers, and Prepare turns the server's answer into the range from `last` + 1 to `newest` and
 * finds out what of it is not stored yet. ApplyIterationData checks and stores one iteration per
 * call. Once nothing is missing, a manager that applies goes on to ApplyAll, which has Renew bring
 * up the data files that lag. The calls need this order, since later ones build on what earlier
 * ones left in `last`, `newest` and `missing`.
 */
#include "mendclient/datfiles/PatchingManager.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "mendclient/IMendClient.h"
#include "mendclient/PatchData.h"
#include "platform/CodePage.h"
#include "platform/FileAttributes.h"
#include "platform/FileExchange.h"
#include "platform/Text.h"

namespace online {

using namespace patch_result;

namespace {

constexpr std::string_view DataEnding = ".dat";

// A step can fail without a system error to tell, so a last error that is no failure becomes
// Failure.
Result LastFailure() {
    const Result result = ResultOf(platform::LastError());
    return Failed(result) ? result : Failure;
}

// The game keeps other files under that ending, too.
bool IsDataFile(const std::string& path) {
    platform::File file;
    uint32_t magic = 0;
    return file.Open(path, {.sharing = platform::Sharing::All}) &&
           file.ReadAt(DatHeaderOffset, &magic, sizeof(magic)) == sizeof(magic) && magic == DatFileHeader::Magic;
}

// Ends at the first change that fails. Empty contents mean removal, and removing a file that is
// not there counts as done.
bool Apply(DatFile& file, const Iteration::DataFile& changed) {
    return std::ranges::all_of(changed.changes, [&file](const Iteration::Change& each) {
        const std::span<const std::byte> bytes = each.contents.Bytes();
        if (bytes.empty()) return !file.FindFile(each.fileId) || file.RemoveFile(each.fileId);
        return file.WriteFile(each.fileId, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    });
}

bool NoteIterations(DatFile& file, uint32_t newest) {
    DatFileHistory history;
    if (file.FindFile(DatFile::HistoryId) && !file.ReadHistory(history)) return false;
    // All numbers from 1 on go in, also those of iterations that did not concern this data file,
    // so that its history has no gaps.
    for (uint32_t i = 1; i <= newest; i++)
        history.Add(static_cast<int32_t>(i));
    return file.WriteHistory(history);
}

}  // namespace

uint32_t PatchingManager::AddRef() {
    owners.Add();
    return static_cast<uint32_t>(owners.Owners());
}

uint32_t PatchingManager::Release() {
    const int32_t left = owners.Release();
    if (left == 0) delete this;
    return static_cast<uint32_t>(left);
}

bool PatchingManager::Open(DatFile& file, const std::string& inFolder, const std::string& name, uint32_t flags) {
    DatFileOpenDesc desc;
    desc.name = name.c_str();
    desc.directory = inFolder.c_str();
    desc.flags = flags;
    if (file.Open(desc)) return true;
    openFailure = file.GetOpenFailure().Text();
    // What the system would open is damaged.
    platform::File there;
    return there.Open(inFolder + "/" + name, {}) && platform::Fail(platform::Error::FileInvalid);
}

Result PatchingManager::Init(const char16_t* gameDirectory, int32_t, int32_t) {
    folder = platform::FullPath(platform::ToUtf8(gameDirectory));
    std::vector<platform::FolderEntry> entries;
    if (!platform::ListFolder(folder, entries)) return LastFailure();
    LoadSeen();
    for (const platform::FolderEntry& each : entries) {
        // Where the ending would begin: 6 for "client.dat", and 0 for a name shorter than the
        // ending, so that the pointer stays within the name.
        const size_t stem = each.name.size() - std::min(each.name.size(), DataEnding.size());
        if (each.isFolder || platform::CompareNoCase(each.name.c_str() + stem, DataEnding.data()) != 0) continue;
        if (!IsDataFile(folder + "/" + each.name)) continue;
        DatFile file;
        if (!Open(file, folder, each.name, DatReadOnly)) return LastFailure();
        dataFiles[each.name] = seen.Reach(each.name, LastIteration(file));
    }
    return Ok;
}

Result PatchingManager::GetIterationList(IPatchData** list) {
    if (!list) return NullPointer;
    SmartBuffer word;
    if (!dataFiles.empty()) {
        // The data file that lags furthest decides: with data files at 7, 9 and 12, `last` becomes
        // 7.
        last = std::ranges::min_element(dataFiles, {}, [](const auto& each) { return each.second; })->second;
        if (!word.Resize(sizeof(last))) return OutOfMemory;
        std::memcpy(word.Data(), &last, sizeof(last));
    }
    *list = new PatchData(word);
    return *list ? Ok : OutOfMemory;
}

// The word holds the count in its upper 10 bits and the size in pages in the lower 22. So
// 0x00C00005 means 3 iterations and 5 * 4096 = 20480 bytes, and with `last` at 7 the loop looks
// for 8, 9 and 10.
Result PatchingManager::Prepare(uint32_t word, IPatchWaiter* waiter, uint32_t) {
    if (!waiter) return NullPointer;
    const IterationPlan plan(word);
    newest = last + plan.count;
    wanted.clear();
    missing.clear();
    bytes = plan.bytes;
    for (uint32_t number = last + 1; number <= newest; number++) {
        platform::FileAttributes attributes;
        if (platform::ReadFileAttributes(Path(Iteration::NameOf(number)), attributes)) {
            // Stops at zero, as the sizes on disk need not add up to the plan's whole pages and an
            // unsigned number would wrap.
            bytes -= std::min(bytes, attributes.size);
        } else {
            wanted.push_back(number);
        }
    }
    missing.insert(wanted.begin(), wanted.end());
    // When all iterations are stored already, no ApplyIterationData is due that could set off the
    // applying, so it happens here.
    const Result result = plan.count > 0 && wanted.empty() && applies ? ApplyAll() : Ok;
    waiter->Set();
    return result;
}

Result PatchingManager::GetIterationCount(int32_t* count) {
    if (!count) return NullPointer;
    *count = static_cast<int32_t>(wanted.size());
    return Ok;
}

Result PatchingManager::GetByteCount(int64_t* size) {
    if (!size) return NullPointer;
    *size = static_cast<int64_t>(wanted.empty() ? 0 : bytes);
    return Ok;
}

Result PatchingManager::GetIterationName(int32_t index, char* name, uint32_t capacity) {
    if (!name) return NullPointer;
    if (index < 0 || static_cast<size_t>(index) >= wanted.size()) return InvalidArgument;
    const PSString text = Iteration::NameOf(wanted[static_cast<size_t>(index)]);
    if (text.Length() >= capacity) return InvalidArgument;
    std::memcpy(name, text.CString(), text.Length() + 1);
    return Ok;
}

Result PatchingManager::ApplyIterationData(const char* name, IPatchData* data, uint32_t* detail) {
    if (!name || !data) return NullPointer;
    // The name has to be that of an iteration still missing, so nothing is written under another
    // name and a second delivery is refused.
    const auto number =
        std::ranges::find_if(missing, [name](uint32_t each) { return Iteration::NameOf(each) == name; });
    if (number == missing.end()) return InvalidArgument;
    if (detail) *detail = *number;
    Iteration iteration;
    const SmartBuffer packed = SmartBuffer::WrapExternal(const_cast<void*>(data->GetData()), data->GetSize());
    if (!iteration.UnPack(packed) || iteration.number != *number) return HashMismatch;
    const std::string path = Path(name);
    if (!platform::IsFolder(Path(Iteration::Folder)) && !platform::CreateFolder(Path(Iteration::Folder)))
        return LastFailure();
    if (!platform::WriteWholeFile(path, {static_cast<const char*>(data->GetData()), data->GetSize()}))
        return LastFailure();
    // Struck off after it is stored, so that the same name can be delivered again when the check
    // or the write has failed.
    missing.erase(number);
    return missing.empty() && applies ? ApplyAll() : Ok;
}

// What was kept is checked again: it may have lain there for long.
Result PatchingManager::Load(uint32_t number, Iteration& iteration) const {
    const std::string path = Path(Iteration::NameOf(number));
    std::string packed;
    if (!platform::ReadWholeFile(path, packed)) return LastFailure();
    const SmartBuffer view = SmartBuffer::WrapExternal(packed.data(), static_cast<uint32_t>(packed.size()));
    if (iteration.UnPack(view) && iteration.number == number) return Ok;
    (void)platform::DeleteFile(path);  // to be fetched again
    return HashMismatch;
}

void PatchingManager::LoadSeen() {
    std::string packed;
    SeenIterations read;
    if (!platform::ReadWholeFile(Path(SeenIterations::File), packed)) return;
    if (read.UnPack(SmartBuffer::WrapExternal(packed.data(), static_cast<uint32_t>(packed.size()))))
        seen = std::move(read);
}

Result PatchingManager::ApplyAll() {
    seen.Extend(last + 1, newest);
    // The first failure ends the loop before the stored iterations are cleared away. Data files
    // renewed by then keep their new state, and a later run takes up the others from where their
    // histories end.
    for (const auto& [name, had] : dataFiles)
        if (const Result renewed = had < newest ? Renew(name, had + 1) : Ok; Failed(renewed)) return renewed;
    const SmartBuffer packed = seen.Pack();
    (void)platform::WriteWholeFile(Path(SeenIterations::File),
                                   {reinterpret_cast<const char*>(packed.Data()), packed.Size()});
    for (uint32_t number = last + 1; number <= newest; number++)
        (void)platform::DeleteFile(Path(Iteration::NameOf(number)));
    (void)platform::RemoveFolder(Path(Iteration::Folder));
    return Ok;
}

Result PatchingManager::Renew(const std::string& name, uint32_t first) {
    const std::string live = Path(name), copy = Path(std::string(Iteration::Folder) + "/" + name);
    platform::File claim;  // nobody may use the old file until it has been replaced
    DatFile file;
    Result result = Ok;
    const auto openCopy = [&] {
        (void)platform::DeleteFile(copy);
        // The claim comes before the copying, or somebody could change the old file after it was
        // copied and lose that change in the replacement.
        return platform::ClaimFile(live, claim) && platform::CopyFile(live, copy, true) &&
               platform::WriteFileFlags(copy, platform::FileAttributes::Normal) &&
               Open(file, Path(Iteration::Folder), name, DatMayGrow);
    };
    for (uint32_t number = first; number <= newest && !Failed(result); number++) {
        Iteration iteration;
        result = Load(number, iteration);
        // The data file that lags furthest begins at `last` + 1, so by the end of ApplyAll the
        // whole range has been noted.
        if (!Failed(result)) seen.Note(iteration);
        for (const Iteration::DataFile& each : iteration.files) {
            if (Failed(result) || platform::CompareNoCase(each.name.CString(), name.c_str()) != 0) continue;
            if ((!file.IsOpen() && !openCopy()) || !Apply(file, each)) result = LastFailure();
        }
    }
    // No iteration named this data file, so its history is extended in place, which spares copying
    // it. If that fails, the copy is made after all.
    if (!Failed(result) && !file.IsOpen()) {
        // Nothing has changed but the number.
        if (Open(file, folder, name, DatMayGrow) && NoteIterations(file, newest) && file.Close()) return Ok;
        file.Close();
        if (!openCopy()) result = LastFailure();
    }
    const bool isNoted = !Failed(result) && NoteIterations(file, newest);
    // Close stands first so that it runs whatever happened before, and its own failure also keeps
    // the copy from replacing the live file.
    const bool isWhole = file.Close() && isNoted;
    if (isWhole && platform::MoveIntoPlace(copy, live)) return Ok;
    if (!Failed(result)) result = LastFailure();
    (void)platform::DeleteFile(copy);
    return result;
}

}  // namespace online
