/*
 * Reads a data file through a mapped window and gathers writes in memory, so that neighbouring
 * ones go out in one call. WriteAt extends the current run and sends it when the next bytes do not
 * fit; Replace holds bytes of a new file that are rewritten in place. WriteRun passes a run to the
 * file through Send or, for a read-only file, into the window through Keep. WriteAt itself reports
 * nothing: the first failure is remembered and surfaces in Flush, Finish or Close.
 */
#include "client/data/file/DiskFile.h"

#include <algorithm>
#include <cstring>
#include <utility>

using platform::FileWindow;

namespace {

// Neighbours with no more than this between them are written together with it: a call costs more than the bytes do.
constexpr size_t LargestGap = 4096;
constexpr size_t LargestRun = 1 << 20;

}  // namespace

DatFilePreamble::DatFilePreamble() : text{} {
    constexpr std::string_view Title = "\nFile Header Structure Default Constructor v1.3\n";
    std::copy(Title.begin(), Title.end(), text.begin());
    text.back() = 0x1A;
}

PString DiskFile::JoinPath(const PString& directory, const PString& name) {
    PString path = directory;
    const bool isEnded = directory.AsView().ends_with('/') || directory.AsView().ends_with('\\');
    if (!directory.IsEmpty() && !name.IsEmpty() && !isEnded) path.Append("/");
    path.AppendString(name);
    return path;
}

DatResult DiskFile::Open(const PString& name, const PString& directory, DatFileHeader* preamble, uint32_t flags) {
    CloseIfOpen();
    isReadOnly = flags & DatReadOnly;
    isNew = flags & DatCreate;
    const platform::FileMode mode{
        .access = isReadOnly ? platform::Access::Read : platform::Access::ReadWrite,
        .sharing = platform::Sharing::Readers,
        .creation = flags & DatCreate ? platform::Creation::CreateAlways : platform::Creation::OpenExisting,
    };
    if (!file.Open(JoinPath(directory, name).Text(), mode)) return DatResult::NotOpened;
    size = file.Size();
    DatResult result = MapWindow();
    if (result == DatResult::Ok && preamble) result = OpenPreamble(*preamble, flags & DatCreate);
    return result;
}

DatResult DiskFile::OpenPreamble(DatFileHeader& header, bool create) {
    DatFilePreamble preamble;
    if (create) {
        preamble.header = header;
        WriteAt(&preamble, sizeof(preamble), 0);
        // For a new file this sends nothing and only reports a failure; the preamble waits in the
        // run.
        return Flush();
    }
    const DatResult result = ReadAt(&preamble, sizeof(preamble), 0);
    if (result == DatResult::Ok) {
        preamble.header.unused = header.unused;
        header = preamble.header;
    }
    return result;
}

// A writer's window has room for all that the file may become.
DatResult DiskFile::MapWindow() {
    // Keep copies a reader's changes into the window, so that needs private writing; a writer's
    // changes go through the file.
    const auto writing = isReadOnly ? FileWindow::Writing::Private : FileWindow::Writing::None;
    const size_t room = isReadOnly ? std::max<size_t>(size, 1) : size_t{DatMostBytes} + 1;
    if (!window.Map(file, room, writing)) {
        CloseIfOpen();
        return DatResult::NotOpened;
    }
    size = std::min<uint64_t>(size, room);
    bytes = reinterpret_cast<uint8_t*>(window.View().data());
    return DatResult::Ok;
}

DatResult DiskFile::MakeReadOnly() {
    run.bytes.clear();
    replaced.bytes.clear();
    failure = DatResult::Ok;
    isReadOnly = true;
    return MapWindow();
}

DatResult DiskFile::Close() {
    if (!file.IsOpen()) return DatResult::CloseFailed;
    // Finish comes first, since Sync has to flush what it sends. Both run whatever the first
    // returns, and the file is closed in any case.
    const DatResult finished = Finish();
    const DatResult synced = Sync();
    window.Close();
    file.Close();
    bytes = nullptr;
    size = 0;
    return finished == DatResult::Ok && synced == DatResult::Ok ? DatResult::Ok : DatResult::CloseFailed;
}

DatResult DiskFile::Sync() {
    // Bytes still gathered are not sent here, so Flush must come first. With a gate, or without a
    // change since the last call, file.Flush is skipped.
    const bool isSafe = !std::exchange(isChanged, false) || gate || file.Flush();
    return isSafe ? DatResult::Ok : DatResult::WriteFailed;
}

DatResult DiskFile::ReadAt(void* buffer, uint32_t length, uint64_t offset) {
    if (!file.IsOpen()) return DatResult::NoSuchPlace;
    const uint8_t* found = At(offset, length);
    const bool isRead = found && FileWindow::Guard([&] { std::memcpy(buffer, found, length); });
    return isRead ? DatResult::Ok : DatResult::ReadFailed;
}

void DiskFile::Run::Put(uint64_t offset, const void* buffer, size_t length) {
    if (bytes.empty()) start = offset;
    const auto* from = static_cast<const uint8_t*>(buffer);
    const size_t place = offset - start;
    // The offset must lie between the run's start and its end, or the subtraction wraps. 8 bytes
    // put at 106 into a run of 100 to 109 overwrite 4 and append 4.
    const size_t known = std::min(length, bytes.size() - place);
    std::copy_n(from, known, bytes.begin() + static_cast<ptrdiff_t>(place));
    bytes.insert(bytes.end(), from + known, from + length);
}

void DiskFile::WriteAt(const void* buffer, size_t length, uint64_t offset) {
    // Otherwise the older bytes in replaced would go out later, over these.
    if (replaced.Meets(offset, length)) WriteRun(replaced);
    if (run.bytes.size() >= LargestRun || !BridgeGap(offset)) WriteRun(run);
    run.Put(offset, buffer, length);
}

void DiskFile::Replace(const void* buffer, size_t length, uint64_t offset) {
    if (!isNew || run.Meets(offset, length) || run.End() == offset) return WriteAt(buffer, length, offset);
    // New bytes that cover all the held ones take their place unsent. Shorter ones would leave an
    // old tail, so the held run goes out first.
    if (replaced.start != offset || replaced.bytes.size() > length) WriteRun(replaced);
    replaced.Put(offset, buffer, length);
}

// Fills the run up to `offset` with what the file holds there. False when the run cannot go on so.
bool DiskFile::BridgeGap(uint64_t offset) {
    if (offset <= run.End()) return offset >= run.start;
    const size_t gap = offset - run.End();
    // In a new file the bytes of the gap may still be waiting in replaced, so the gap is not
    // filled from the file.
    const uint8_t* between = gap <= LargestGap && !isNew && !run.bytes.empty() ? At(run.End(), gap) : nullptr;
    if (!between) return false;
    run.bytes.resize(run.bytes.size() + gap);
    uint8_t* const to = run.bytes.data() + run.bytes.size() - gap;
    if (FileWindow::Guard([&] { std::memcpy(to, between, gap); })) return true;
    run.bytes.resize(run.bytes.size() - gap);
    return false;
}

void DiskFile::Show(uint64_t offset, size_t length) {
    for (Run* each : {&run, &replaced}) {
        if (each->Meets(offset, length)) WriteRun(*each);
    }
}

void DiskFile::WriteRun(Run& gathered) {
    // As long as a failure stands, further runs are dropped unsent.
    if (!gathered.bytes.empty() && failure == DatResult::Ok && !(isReadOnly ? Keep(gathered) : Send(gathered))) {
        failure = DatResult::WriteFailed;
    }
    gathered.bytes.clear();
}

bool DiskFile::Keep(const Run& gathered) {
    auto* const to = const_cast<uint8_t*>(At(gathered.start, gathered.bytes.size()));
    return to && FileWindow::Guard([&] { std::memcpy(to, gathered.bytes.data(), gathered.bytes.size()); });
}

bool DiskFile::Send(const Run& gathered) {
    isChanged = true;
    const size_t length = gathered.bytes.size();
    // If the gate admits 30 of 50 bytes at 1000, size becomes at least 1030 and the result is
    // false.
    const size_t admitted = gate ? gate->Admit(gathered.start, length) : length;
    const size_t written = file.WriteAt(gathered.start, gathered.bytes.data(), admitted);
    size = std::max(size, gathered.start + written);
    return written == length;
}

DatResult DiskFile::Flush() {
    if (isNew) return failure;
    WriteRun(run);
    return std::exchange(failure, DatResult::Ok);
}

DatResult DiskFile::Finish() {
    WriteRun(replaced);
    // Without this, Flush would return before it sends the run.
    isNew = false;
    return Flush();
}

DatResult DiskFile::Resize(uint64_t newSize) {
    // Gathered runs are not looked at: one that reaches past the new end makes the file longer
    // again when it is sent.
    if (!file.Resize(newSize)) return DatResult::WriteFailed;
    size = newSize;
    return DatResult::Ok;
}
