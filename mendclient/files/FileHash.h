#pragma once

// The text by which files are compared: 32 hexadecimal digits in capitals, their MD5.

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <vector>

#include "online/Thread.h"
#include "online/crypto/CryptProvider.h"
#include "platform/File.h"
#include "platform/Text.h"

namespace online {

// Letters' case does not matter. No hash is like no other.
inline bool IsSameHash(const PSWideString& a, const PSWideString& b) {
    return !a.IsEmpty() && platform::CompareNoCase(a.CString(), b.CString()) == 0;
}

class FileHash {
public:
    explicit FileHash(const Ref<CryptProvider>& provider);

    // Takes in what follows, up to a place in the file.
    [[nodiscard]] bool Take(const platform::File& file, uint64_t end);
    uint64_t Taken() const { return taken; }
    PSWideString Finish();  // once; empty when there is none

private:
    const Ref<CryptHash> hash;
    uint64_t taken = 0;
};

// A file that is being written, and the hash of what is there.
class FollowedFile {
public:
    FollowedFile(platform::File writtenFile, const Ref<CryptProvider>& provider)
        : file(std::move(writtenFile)), hash(provider) {}

    platform::File file;

private:
    friend class HashFollower;
    static constexpr uint64_t Piece = 128 * 1024;

    bool HasWork() const { return written - taken >= (isWhole ? 1 : Piece); }
    void TakePiece();

    std::atomic<uint64_t> written = 0, taken = 0;
    std::atomic<bool> isWhole = false;
    std::mutex mutex;  // for the hash
    FileHash hash;
    bool isGood = true;
};

// Computes hashes on a thread of its own, behind whoever writes the files. What it has not reached when a hash is
// wanted, the other thread does himself: on a busy machine that costs no more than having no such thread.
class HashFollower final : private Thread {
public:
    // `stop` ends the work, without a hash.
    explicit HashFollower(const std::atomic<bool>& stop) : isUnwanted(stop) {}
    ~HashFollower() override;

    void Begin(FollowedFile& file);
    void Advance(FollowedFile& file, uint64_t size);  // so much of it is written
    void End(FollowedFile& file);                     // it is whole
    // Once for each file that was begun. Closes it.
    PSWideString Finish(FollowedFile& file);

private:
    uint32_t Run() override;
    void OnStopRequested() override;
    FollowedFile* FindWork() const;

    const std::atomic<bool>& isUnwanted;
    bool isRunning = false;
    std::mutex mutex;  // for the list; taken before a file's own
    std::condition_variable changed;
    std::vector<FollowedFile*> files;
};

}  // namespace online
