#pragma once

// A data file whose users are on two threads, and the history of what the server has changed in it.
//
// Every operation that reaches the file holds its lock. Whoever needs several in a row to belong together, or the
// history with them, holds it himself meanwhile.

#include <mutex>

#include "client/data/file/DatFile.h"
#include "core/CriticalSection.h"

class LockedDatFile : public DatFile {
    template <class Operation>
    auto Locked(Operation operation) const {
        const std::lock_guard guard(lock);
        return operation();
    }

public:
    mutable CriticalSection lock;
    DatFileHistory history;

    // Fails also when the history cannot be read, and then shows the user which file is damaged.
    [[nodiscard]] bool Open(DatFileOpenDesc& desc) override;
    bool Close() override {
        return Locked([&] { return DatFile::Close(); });
    }

    [[nodiscard]] bool ReadFile(uint32_t fileId, DatFileBuffer& out) override {
        return Locked([&] { return DatFile::ReadFile(fileId, out); });
    }
    [[nodiscard]] bool WriteFile(uint32_t fileId, Bytes bytes) override {
        return Locked([&] { return DatFile::WriteFile(fileId, bytes); });
    }
    bool RemoveFile(uint32_t fileId) override {
        return Locked([&] { return DatFile::RemoveFile(fileId); });
    }
    bool RemoveFilesMatching(uint32_t value, uint32_t mask) override {
        return Locked([&] { return DatFile::RemoveFilesMatching(value, mask); });
    }
    bool FindFile(uint32_t fileId, Found* out = nullptr) override {
        return Locked([&] { return DatFile::FindFile(fileId, out); });
    }
    int32_t GetFileLength(uint32_t fileId) override {
        return Locked([&] { return DatFile::GetFileLength(fileId); });
    }
    uint32_t GetFileStamp(uint32_t fileId) override {
        return Locked([&] { return DatFile::GetFileStamp(fileId); });
    }
    std::vector<uint32_t> GetFileIds() override {
        return Locked([&] { return DatFile::GetFileIds(); });
    }

    uint32_t GetOwnerWord() const override {
        return Locked([&] { return DatFile::GetOwnerWord(); });
    }
    uint32_t SetOwnerWord(uint32_t word) override {
        return Locked([&] { return DatFile::SetOwnerWord(word); });
    }
    Uuid GetStamp() const override {
        return Locked([&] { return DatFile::GetStamp(); });
    }
    [[nodiscard]] bool SetStamp(const Uuid& stamp) override {
        return Locked([&] { return DatFile::SetStamp(stamp); });
    }
};
