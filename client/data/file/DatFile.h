#pragma once

// One data file as its users see it: stored files by their 32-bit ids.
//
// One writer, or any number of readers, may have a file open. Every change is there when its function returns and
// survives the program; one that is cut short has happened wholly or not at all. DatBlockFile.h tells how.
//
// One thread at a time: reading, too, moves nodes of the directory in and out of memory.

#include <memory>
#include <vector>

#include "client/data/file/DatBTree.h"
#include "client/data/file/DatFileHistory.h"
#include "client/data/file/DatFileLocation.h"
#include "core/Uuid.h"

// The bytes of a stored file, and room for them. One that is read into again keeps its memory if that is enough.
struct DatFileBuffer {
    uint32_t length = 0;
    std::unique_ptr<uint8_t[]> data;
    uint32_t capacity = 0;

    // The bytes are to be written anew.
    uint8_t* Resize(uint32_t newLength) {
        if (newLength > capacity) {
            data = std::make_unique_for_overwrite<uint8_t[]>(newLength);
            capacity = newLength;
        }
        length = newLength;
        return data.get();
    }
    std::span<const uint8_t> Bytes() const { return {data.get(), length}; }
};

struct DatFileOpenDesc {
    PString name;
    PString directory;
    uint32_t dataSetType = 0;  // of a new file; those of the file after opening one
    uint32_t dataSetId = 0;
    uint32_t flags = 0;          // DatOpenFlags
    uint32_t fileSize = 0;       // of a new file
    uint32_t blockSize = 0;      // of a new file
    int32_t engineVersion = -1;  // expected of an old file, where not negative, and written into a new one
    int32_t dataVersion = -1;
    bool anyDataVersion = false;
};

class DatFile {
public:
    using Bytes = std::span<const uint8_t>;

    // What was found of a file.
    struct Found {
        uint32_t fileId;
        uint32_t firstBlock;
        uint32_t length;
    };

    static constexpr uint32_t HistoryId = 0xFFFF0001;  // under which the file keeps its own history

    DatFile() = default;
    DatFile(const DatFile&) = delete;
    DatFile& operator=(const DatFile&) = delete;
    virtual ~DatFile();

    // A file that does not open stays closed, and this object free for another try.
    [[nodiscard]] virtual bool Open(DatFileOpenDesc& desc);
    // Which file the last Open could not open, and why, as a sentence for a log; empty when it could.
    const PString& GetOpenFailure() const { return openFailure; }
    // False also when not everything could be brought to the disk. A file that is to take its name at the end takes it
    // here: one that is destroyed without being closed never was.
    virtual bool Close();

    [[nodiscard]] virtual bool ReadFile(uint32_t fileId, DatFileBuffer& out);
    // Neither id 0 nor an empty file can be stored.
    [[nodiscard]] virtual bool WriteFile(uint32_t fileId, Bytes bytes);
    virtual bool RemoveFile(uint32_t fileId);
    // All files whose ids equal `value` in the bits of `mask`; true when there were some. A mask of 0 names none.
    virtual bool RemoveFilesMatching(uint32_t value, uint32_t mask);
    virtual bool FindFile(uint32_t fileId, Found* out = nullptr);
    // -1 when there is no such file.
    virtual int32_t GetFileLength(uint32_t fileId);
    // When it was written, in seconds since 1970; 0 when there is no such file.
    virtual uint32_t GetFileStamp(uint32_t fileId);
    [[nodiscard]] virtual bool ReadHistory(PackObj& history);
    [[nodiscard]] virtual bool WriteHistory(const PackObj& history);
    // The ids of all stored files, ascending.
    virtual std::vector<uint32_t> GetFileIds();

    // A word that the data layer keeps for the file's owner. Setting it answers the old one, and 0 on a read-only file.
    virtual uint32_t GetOwnerWord() const { return header.ownerWord; }
    virtual uint32_t SetOwnerWord(uint32_t word);
    virtual Uuid GetStamp() const;
    [[nodiscard]] virtual bool SetStamp(const Uuid& stamp);

    bool IsOpen() const { return isOpen; }
    bool IsReadOnly() const { return blocks.IsReadOnly(); }
    bool CanGrow() const { return canGrow; }
    const PString& GetName() const { return name; }
    uint32_t GetDataSetType() const { return header.dataSetType; }
    uint32_t GetDataSetId() const { return header.dataSetId; }
    uint64_t GetFileSetId() const { return uint64_t{header.dataSetType} << 32 | header.dataSetId; }
    uint32_t GetFreeBytes() const { return header.freeCount * header.blockSize; }
    // The whole file as it lies on the disk, any interrupted change finished.
    Bytes Contents() const { return blocks.Contents(); }

    // Looks for a file in `directory` and, when `searchFurther`, in the current folder, in that of the environment
    // variable PROJECT_DAT and in that of the location's registry value. The location learns the folder.
    [[nodiscard]] static bool Locate(DatFileLocation& location, const PString& name, const PString& directory,
                                     bool searchFurther);

protected:
    // Keeps the reason of a failure for GetOpenFailure, and answers `result`.
    DatResult Fail(DatResult result, const DatFileOpenDesc& desc);

private:
    DatResult OpenExisting(DatFileOpenDesc& desc, bool& mayReplace);
    DatResult CreateNew(const DatFileOpenDesc& desc);
    bool NameNew();
    void DiscardNew();
    bool IsOtherVersion(const DatFileOpenDesc& desc) const;
    bool EnsureFreeBlocks(uint32_t count);

    bool isOpen = false;
    bool canGrow = false;
    PString name;
    PString openFailure;
    std::string newPath;  // of a file that has not taken its name yet
    DatFileHeader header;
    DatBlockFile blocks{header};
    DatBTree directory{header, blocks};
};
