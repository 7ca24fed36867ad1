#pragma once

// One file of the system, read and written by place.
//
// Reading is looking: the file lies in memory. Written bytes are gathered until Flush, so that neighbours go out in one
// call, and are seen by readers only after it. What is flushed outlives this program, even if the program is killed at
// once; what is flushed later is never there earlier.
//
// A new file is nobody's until Finish, so the order of its writes means nothing: they are gathered beyond a Flush, and
// readers see them at once.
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
    bool IsNew() const { return isNew; }
    // A new file is there for everybody from now on.
    DatResult Finish();
    // Waits until all that was flushed would outlive the power, too.
    DatResult Sync();
    // From here on nothing reaches the disk any more.
    DatResult MakeReadOnly();
    uint64_t Size() const { return size; }

    DatResult ReadAt(void* buffer, uint32_t length, uint64_t offset);
    void WriteAt(const void* buffer, size_t length, uint64_t offset);
    // The same for a few bytes of which others will not be neighbours.
    void Replace(const void* buffer, size_t length, uint64_t offset);
    // Tells the first failure since the last Flush. Nothing more is written after one.
    DatResult Flush();
    // Cuts off what lies behind, or adds zeros.
    DatResult Resize(uint64_t newSize);

    // The bytes in place, null where the file has none. Only to be read within platform::FileWindow::Guard.
    const uint8_t* At(uint64_t offset, size_t length) {
        if (isNew && !isReadOnly) Show(offset, length);
        return offset <= size && length <= size - offset ? bytes + offset : nullptr;
    }
    std::span<const uint8_t> Contents() const { return {bytes, static_cast<size_t>(size)}; }

    static void SetGate(DiskGate* newGate) { gate = newGate; }

private:
    // Gathered bytes, all in a row.
    struct Run {
        uint64_t start = 0;
        std::vector<uint8_t> bytes;

        uint64_t End() const { return start + bytes.size(); }
        bool Meets(uint64_t offset, size_t length) const { return offset < End() && start < offset + length; }
        // Writes over what is there, and goes on behind it.
        void Put(uint64_t offset, const void* buffer, size_t length);
    };

    DatResult MapWindow();
    DatResult OpenPreamble(DatFileHeader& header, bool create);
    bool BridgeGap(uint64_t offset);
    void Show(uint64_t offset, size_t length);
    void WriteRun(Run& gathered);
    bool Keep(const Run& gathered);
    bool Send(const Run& gathered);

    static inline DiskGate* gate = nullptr;

    platform::File file;
    platform::FileWindow window;
    uint8_t* bytes = nullptr;  // the window's
    uint64_t size = 0;
    bool isReadOnly = false;
    bool isNew = false;
    bool isChanged = false;

    Run run;
    Run replaced;  // in a new file: the same few bytes often change many times in a row
    DatResult failure = DatResult::Ok;
};
