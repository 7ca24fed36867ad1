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
    run.clear();
    failure = DatResult::Ok;
    isReadOnly = true;
    return MapWindow();
}

DatResult DiskFile::Close() {
    if (!file.IsOpen()) return DatResult::CloseFailed;
    const DatResult flushed = Flush();
    // A change that is finished is worth a wait: the power may fail as well as the program.
    const bool isSafe = !std::exchange(isChanged, false) || gate || file.Flush();
    window.Close();
    file.Close();
    bytes = nullptr;
    size = 0;
    return flushed == DatResult::Ok && isSafe ? DatResult::Ok : DatResult::CloseFailed;
}

DatResult DiskFile::ReadAt(void* buffer, uint32_t length, uint64_t offset) const {
    if (!file.IsOpen()) return DatResult::NoSuchPlace;
    const uint8_t* found = At(offset, length);
    const bool isRead = found && FileWindow::Guard([&] { std::memcpy(buffer, found, length); });
    return isRead ? DatResult::Ok : DatResult::ReadFailed;
}

void DiskFile::WriteAt(const void* buffer, size_t length, uint64_t offset) {
    if (run.size() >= LargestRun || !BridgeGap(offset)) WriteRun();
    if (run.empty()) runStart = offset;
    const auto* from = static_cast<const uint8_t*>(buffer);
    const size_t start = offset - runStart;
    const size_t replaced = std::min(length, run.size() - start);
    std::copy_n(from, replaced, run.begin() + static_cast<ptrdiff_t>(start));
    run.insert(run.end(), from + replaced, from + length);
}

// Fills the run up to `offset` with what the file holds there. False when the run cannot go on so.
bool DiskFile::BridgeGap(uint64_t offset) {
    const uint64_t end = runStart + run.size();
    if (offset <= end) return offset >= runStart;
    const size_t gap = offset - end;
    const uint8_t* between = gap <= LargestGap && !run.empty() ? At(end, gap) : nullptr;
    if (!between) return false;
    run.resize(run.size() + gap);
    uint8_t* const to = run.data() + run.size() - gap;
    if (FileWindow::Guard([&] { std::memcpy(to, between, gap); })) return true;
    run.resize(run.size() - gap);
    return false;
}

void DiskFile::WriteRun() {
    if (!run.empty() && failure == DatResult::Ok && !(isReadOnly ? KeepRun() : SendRun())) {
        failure = DatResult::WriteFailed;
    }
    run.clear();
}

bool DiskFile::KeepRun() {
    auto* const to = const_cast<uint8_t*>(At(runStart, run.size()));
    return to && FileWindow::Guard([&] { std::memcpy(to, run.data(), run.size()); });
}

bool DiskFile::SendRun() {
    isChanged = true;
    const size_t admitted = gate ? gate->Admit(runStart, run.size()) : run.size();
    const size_t written = file.WriteAt(runStart, run.data(), admitted);
    size = std::max(size, runStart + written);
    return written == run.size();
}

DatResult DiskFile::Flush() {
    WriteRun();
    return std::exchange(failure, DatResult::Ok);
}

void DiskFile::Truncate(uint64_t newSize) {
    if (file.Resize(newSize)) size = newSize;
}
