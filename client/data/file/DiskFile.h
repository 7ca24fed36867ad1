#pragma once

// One file of the system, read and written by place.
//
// Reading is looking: the file lies in memory. Written bytes are gathered until Flush, so that neighbours go out in one
// call, and are seen by readers only after it. What is flushed outlives this program, even if the program is killed at
// once; what is flushed later is never there earlier.
//
// A file opened read-only takes writes too, but keeps them in memory: that is how a reader finishes a change that
// another program began.

#include <cstdint>
#include <span>
#include <vector>

#include "client/data/file/DatFileLayout.h"
#include "core/PString.h"
#include "platform/FileWindow.h"

enum DatOpenFlags : uint32_t {
    DatMayGrow = 2,
    DatReadOnly = 4,
    DatCreate = 8,
    DatCreateIfUnusable = 16,
    DatNameAtClose = 32,  // a new file takes its name, and another's place, only when it is closed
};

// Where a test stands between the program and the disk. It need not wait for the disk then.
class DiskGate {
public:
    virtual ~DiskGate() = default;
    // The number of bytes, from the first, that may pass.
    virtual size_t Admit(uint64_t offset, size_t length) = 0;
};

class DiskFile {
public:
    DiskFile() = default;
    DiskFile(const DiskFile&) = delete;
    DiskFile& operator=(const DiskFile&) = delete;
    ~DiskFile() { CloseIfOpen(); }

    static PString JoinPath(const PString& directory, const PString& name);

    // Of the flags, DatReadOnly and DatCreate matter here. With a header, a new file begins with its preamble, and from
    // an old one the header is read.
    DatResult Open(const PString& name, const PString& directory, DatFileHeader* preamble, uint32_t flags);
    DatResult Close();
    void CloseIfOpen() { (void)Close(); }
    bool IsOpen() const { return file.IsOpen(); }
    bool IsReadOnly() const { return isReadOnly; }
    // From here on nothing reaches the disk any more.
    DatResult MakeReadOnly();
    uint64_t Size() const { return size; }

    DatResult ReadAt(void* buffer, uint32_t length, uint64_t offset) const;
    void WriteAt(const void* buffer, size_t length, uint64_t offset);
    // Tells the first failure since the last Flush. Nothing more is written after one.
    DatResult Flush();
    // Cuts off what lies behind.
    void Truncate(uint64_t newSize);

    // The bytes in place, null where the file has none. Only to be read within platform::FileWindow::Guard.
    const uint8_t* At(uint64_t offset, size_t length) const {
        return offset <= size && length <= size - offset ? bytes + offset : nullptr;
    }
    std::span<const uint8_t> Contents() const { return {bytes, static_cast<size_t>(size)}; }

    static void SetGate(DiskGate* newGate) { gate = newGate; }

private:
    DatResult MapWindow();
    DatResult OpenPreamble(DatFileHeader& header, bool create);
    bool BridgeGap(uint64_t offset);
    void WriteRun();
    bool KeepRun();
    bool SendRun();

    static inline DiskGate* gate = nullptr;

    platform::File file;
    platform::FileWindow window;
    uint8_t* bytes = nullptr;  // the window's
    uint64_t size = 0;
    bool isReadOnly = false;
    bool isChanged = false;

    std::vector<uint8_t> run;  // gathered bytes, all in a row
    uint64_t runStart = 0;
    DatResult failure = DatResult::Ok;
};
